#pragma once

namespace pdf_editor::pdf::fonts {

/// Chinese and Japanese are written without blanks: a line may end nearly anywhere.
bool may_break_between(char32_t before, char32_t after);

/// Where a line ends between them, no blank was left out.
bool are_written_together(char32_t before, char32_t after);

}  // namespace pdf_editor::pdf::fonts
