/*
 * Chooses the size of letters for a text in a widget and tells whether a given size fits. Several
 * lines are wrapped anew at each size tried, a single line starts from the height and is scaled to
 * the width, and cells go by the height alone.
 */
#include "pdf_engine/acroform/letter_size.h"

#include <algorithm>

namespace pdf_editor::pdf::acroform {
namespace {

float size_of_lines(const fonts::AppearanceFont& font, std::string_view text,
                    const TextRoom& room) {
  constexpr float usual = 10, smallest = 6;
  const auto fits = [&](float size) {
    const auto lines = static_cast<float>(font.wrap(text, size, room.line_width()).size());
    return lines * size * line_spacing <= room.height - 2 * room.edge();
  };
  // Where lines break depends on the size, so 10, 9.5, 9 and so on are tried; 6 is returned
  // whether it fits or not.
  float size = usual;
  while (size > smallest && !fits(size)) size -= 0.5f;
  return size;
}

}  // namespace

float letter_size(const fonts::AppearanceFont& font, std::string_view text, const TextRoom& room) {
  if (room.flow == TextFlow::Lines) return size_of_lines(font, text, room);
  constexpr float smallest = 4, largest = 12;
  // A height of 20 with a margin of 1 gives 18 * 0.62 = 11.16; a height of 30 would give 17.36 and
  // is held to 12.
  const float size = std::clamp((room.height - 2 * room.margin) * 0.62f, smallest, largest);
  if (room.flow == TextFlow::Cells) return size;
  const float width = font.line_width(text, size);
  // A text 150 wide at size 12 in a line of 100 gets 12 * 100 / 150 = 8.
  return width > room.line_width() ? std::max(size * room.line_width() / width, smallest) : size;
}

bool has_room(const fonts::AppearanceFont& font, std::string_view text, float size,
              const TextRoom& room) {
  if (room.flow == TextFlow::Cells) return true;
  if (room.flow == TextFlow::Line)
    return font.line_width(text, size) <= room.width - room.edge() - room.margin;
  // Without the room that its letters leave below the last line.
  constexpr float of_last_line = 0.86f;
  const auto lines = static_cast<float>(font.wrap(text, size, room.line_width()).size());
  // One line counts as fitting whatever the height. Three lines at size 10 need (2 * 1.15 + 0.86)
  // * 10 = 31.6.
  return lines <= 1 || ((lines - 1) * line_spacing + of_last_line) * size <=
                           room.height - room.edge() - room.margin;
}

}  // namespace pdf_editor::pdf::acroform
