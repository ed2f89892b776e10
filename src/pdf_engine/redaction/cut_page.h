#pragma once

#include <set>

#include "pdf_engine/redaction/cut_picture.h"
#include "pdf_engine/text_edit/write.h"

namespace pdf_editor::redact {

/// The /MCID of a page, or of a form that counts by itself.
using MarkedContent = std::pair<pdf::Reference, int64_t>;

/// What a page or form loses.
struct PageCut {
  text_edit::PageChange change;
  /// Marked content that has lost letters or pictures, by the page or form that counts it.
  std::set<MarkedContent> marked_content, marked_pictures;
  std::set<pdf::Reference> properties;  ///< of marked content, where they are objects
  std::set<std::string> spoken;         ///< what others of them say in place of lost letters
  std::vector<std::string> words;       ///< as they were read, one entry for each piece
  /// Pictures, forms, patterns and letters of Type 3 fonts that are drawn no more, or as a copy;
  /// and those that still are.
  std::set<pdf::Reference> replaced, drawn;
  /// A pattern that is covered in part.
  struct Pattern {
    pdf::Reference id;
    content::Matrix around;  ///< to the page, behind the pattern's own /Matrix
    pdf::Rect box;           ///< what is painted with it
  };
  std::vector<Pattern> patterns;
  bool is_sure = true;  ///< otherwise more lies under the areas than could be read
  /// Something in the content made no sense: others may draw it in another way.
  bool is_guessed = false;
};

/// From the base line of a text to the top of its letters. Slanted ones reach over the letter
/// behind them: they count as if they stood upright.
text_edit::Place height_of(const text_edit::ShownText& shown);

/// The letters that lie under `areas`, places on the page, and whatever cannot be read.
PageCut cut_text(const pdf::Reader& reader, const text_edit::PageText& text, const Areas& areas);

/// Adds shapes and pictures, and paints the areas black. Pictures that are covered in part are
/// written anew.
void cut_shapes(content::walk::Walk& walk, pdf::Reference page, const text_edit::PageText& text,
                const Areas& areas, PictureCutter& pictures, PageCut& cut);
/// The same for a form that `matrix` places on the page.
void cut_shapes(content::walk::Walk& walk, pdf::Reference form, const content::Matrix& matrix,
                const text_edit::PageText& text, const Areas& areas, PictureCutter& pictures,
                PageCut& cut);

}  // namespace pdf_editor::redact
