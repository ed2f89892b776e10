#pragma once

#include "pdf_engine/text_edit/hyphens.h"

namespace pdf_editor::text_edit {

bool is_hangul(char32_t character);

/// Many programs end Korean lines at any letter, without a hyphen. Finds the lines whose last word
/// goes on in the next one, as the other words of the page and those around it tell.
void find_divided_korean(std::vector<Line>& lines, const std::vector<Paragraph>& paragraphs,
                         const std::function<Words()>& words_of_more_pages);

}  // namespace pdf_editor::text_edit
