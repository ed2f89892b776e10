#pragma once

#include "pdf_engine/redaction/cut_page.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

/// The places of words in a text of a page or form, on the page.
Areas places_of(const text_edit::PageText& text, const Words& words);
/// Of words that begin at the end of one page or column and go on at the top of the next, by page.
/// `pages` are in the order of reading.
std::map<pdf::Reference, Areas> divided_places(content::walk::Walk& walk,
                                               const std::vector<pdf::PageEntry>& pages,
                                               const Words& words);
/// Without a place: other readers may find words in what this program cannot read.
bool may_hide(const text_edit::PageText& text, const Words& words);

/// What only shapes or fills the things that a page or form draws. Its text is not read there, but
/// letters that are filled with a picture stand in such a mask.
class Unread : public content::walk::Visitor {
 public:
  struct Stream {
    bool is_mask;  ///< or a pattern
    pdf::Reference id;
    content::Matrix around;
  };
  std::vector<Stream> streams;

  bool enter(const content::walk::Stream& stream) override;
};

/// Every drawing that an annotation may show: at rest, pressed, in each of its states.
std::vector<pdf::Reference> looks_of(const pdf::Reader& reader, const pdf::Dictionary& annotation);

/// What the look of a note or form field has lost.
struct LookCut {
  std::vector<std::string> words;  ///< the texts that went
  bool has_look = false;
  /// False: something lies under the areas that cannot be taken out by itself. All is as it was.
  bool is_sure = true;
};

/// Takes what lies under `areas` out of how a note or form field looks, and paints the areas black
/// there, too: its background would cover the page's own boxes. It gets looks of its own then,
/// because others may share them.
LookCut cut_appearance(engine::ObjectEdits& objects, content::walk::Walk& walk, pdf::Reference note,
                       const Areas& areas, const Words& words, PictureCutter& pictures);
/// Takes words out of them, wherever they stand.
void cut_appearance(engine::ObjectEdits& objects, content::walk::Walk& walk,
                    const pdf::Dictionary& annotation, const Words& words, PictureCutter& pictures);

/// The same for any form: `placed` leads from the space around it to the page. It changes itself,
/// or is left alone for a `copy` under that number.
PageCut cut_form(engine::ObjectEdits& objects, content::walk::Walk& walk, pdf::Reference form,
                 const content::Matrix& placed, const Areas& areas, const Words& words,
                 PictureCutter& pictures, std::optional<pdf::Reference> copy = {});

/// The same for a pattern, if a single cell of it is seen: a picture that is painted that way. What
/// repeats itself shows beside the mark what was under it.
void cut_pattern(engine::ObjectEdits& objects, content::walk::Walk& walk,
                 const PageCut::Pattern& pattern, const Areas& areas, const Words& words,
                 PictureCutter& pictures, PageCut& page);

}  // namespace pdf_editor::redact
