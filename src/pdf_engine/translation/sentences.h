#pragma once

#include <string_view>
#include <vector>

namespace pdf_editor::translation {

/// The sentences of a line, each with the blanks behind it: together they are the line.
std::vector<std::string_view> sentences_of(std::string_view line);

/// At least two letters in a row: something that can be translated.
bool has_words(std::string_view text);

/// Whether a formula, an amount or a symbol is not complete any more: models drop signs that they
/// do not know.
bool has_lost_signs(std::string_view text, std::string_view translation);

/// Where a sentence that is too long can best be parted: behind a comma or the like, else behind a
/// blank, near its middle. 0 if it can't.
size_t middle_of(std::string_view sentence);

}  // namespace pdf_editor::translation
