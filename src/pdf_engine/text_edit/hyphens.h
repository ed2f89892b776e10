#pragma once

#include <functional>

#include "pdf_engine/text_edit/paragraphs.h"

namespace pdf_editor::text_edit {

/// In lower case, without the punctuation around them.
using Words = std::set<std::u32string>;
void add_words(const std::vector<Line>& lines, Words& words);

/// Whether a word that a hyphen divides there is found to be one again.
bool is_read_as_one(const std::u32string& first, const std::u32string& second, const Words& known);

/// Marks the lines whose last hyphen belongs to their word, as in "photon-" and "like". The other
/// words of the page tell, and those of more pages where they leave it open. Answers whether full
/// lines of the page end inside of words at all.
bool find_own_hyphens(const PageText& page, std::vector<Line>& lines,
                      const std::vector<Paragraph>& paragraphs,
                      const std::function<Words()>& words_of_more_pages);

}  // namespace pdf_editor::text_edit
