#include "pdf_editor/ai/arguments.h"

namespace pdf_editor::ai {

Choices choices(Direction) {
  static constexpr Choice all[] = {{"clockwise"}, {"counterclockwise"}};
  return all;
}

Choices choices(ExportFormat) {
  static constexpr Choice all[] = {{"png"},
                                   {"jpeg"},
                                   {"text", "Plain text."},
                                   {"word", "A Word document (.docx)."},
                                   {"table", "A table for spreadsheets (.csv)."}};
  return all;
}

Choices choices(Level) {
  static constexpr Choice all[] = {
      {"light", "Best picture quality."}, {"medium"}, {"strong", "Smallest file."}};
  return all;
}

Choices choices(Corner) {
  static constexpr Choice all[] = {{"top_left"},    {"top_center"},    {"top_right"},
                                   {"bottom_left"}, {"bottom_center"}, {"bottom_right"}};
  return all;
}

Choices choices(NumberStyle) {
  static constexpr Choice all[] = {{"number", "\"7\""},
                                   {"page", "\"Page 7\""},
                                   {"page_of_total", "\"Page 7 of 12\""},
                                   {"fraction", "\"7 / 12\""}};
  return all;
}

}  // namespace pdf_editor::ai
