#pragma once

#include "pdf_engine/redaction/cut_page.h"
#include "pdf_engine/redaction/words.h"

namespace pdf_editor::redact {

/// The places of words in a text of a page or form, on the page.
Areas places_of(const text_edit::PageText& text, const Words& words);
/// Without a place: other readers may find words in what this program cannot read.
bool may_hide(const text_edit::PageText& text, const Words& words);

/// Takes what lies under `areas`, and `words` wherever they stand, out of how a note or form field
/// looks, and paints the areas black there, too: its background would cover the page's own boxes.
/// Answers the texts that went.
std::vector<std::string> cut_appearance(engine::ObjectEdits& objects, content::walk::Walk& walk,
                                        const pdf::Dictionary& annotation, const Areas& areas,
                                        const Words& words, PictureCutter& pictures);

/// The same for any form, which changes itself: `placed` leads from the space around it to the
/// page.
PageCut cut_form(engine::ObjectEdits& objects, content::walk::Walk& walk, pdf::Reference form,
                 const content::Matrix& placed, const Areas& areas, const Words& words,
                 PictureCutter& pictures);

/// The same for a pattern, if a single cell of it is seen: a picture that is painted that way. What
/// repeats itself shows beside the mark what was under it.
void cut_pattern(engine::ObjectEdits& objects, content::walk::Walk& walk,
                 const PageCut::Pattern& pattern, const Areas& areas, const Words& words,
                 PictureCutter& pictures, PageCut& page);

}  // namespace pdf_editor::redact
