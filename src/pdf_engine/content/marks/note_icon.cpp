#include "pdf_engine/content/marks/note_icon.h"

#include <cmath>

namespace pdf_editor::content::marks {

namespace {

Colour mixed(Colour colour, int with, float share) {
  const auto part = [&](uint8_t it) {
    const float old = it, other = static_cast<float>(with);
    return static_cast<uint8_t>(std::lround(old + share * (other - old)));
  };
  return {part(colour.red), part(colour.green), part(colour.blue)};
}

bool is_dark(Colour colour) {
  return 299 * colour.red + 587 * colour.green + 114 * colour.blue < 112'000;
}

}  // namespace

NoteIcon note_icon(Point middle, Colour colour) {
  constexpr float side = 19, round = 2, chamfer = 0.6f, folded = 12;
  const auto place = [&](Stroke points) {
    for (Point& it : points) it = {middle.x - side / 2 + it.x, middle.y - side / 2 + it.y};
    return points;
  };
  return {.leaf = place({{round, 0},
                         {side - round, 0},
                         {side - chamfer, chamfer},
                         {side, round},
                         {side, folded},
                         {folded, folded},
                         {folded, side},
                         {round, side},
                         {chamfer, side - chamfer},
                         {0, side - round},
                         {0, round},
                         {chamfer, chamfer}}),
          .fold = place({{folded, folded}, {side, folded}, {folded, side}}),
          .edge = mixed(colour, 0, 0.55f),
          .back = mixed(colour, 255, 0.55f),
          .lines = {place({{4, 5.5f}, {15, 5.5f}}), place({{4, 9}, {11, 9}})},
          .ink = is_dark(colour) ? Colour{255, 255, 255} : mixed(colour, 0, 0.7f)};
}

}  // namespace pdf_editor::content::marks
