/*
 * Lays out a visible signature in its box and draws it: the handwriting or the large name in one
 * part, the remaining lines in the other. Sizes come from the font's measures, and text too small
 * to read is wrapped to gain size. Coordinates grow downwards, so later lines have a larger y. The
 * drawing and the font are filled as it goes, and only a picture that fails ends it with false.
 */
#include "pdf_engine/signatures/appearance.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace pdf_editor::sign {

using content::marks::Colour;
using content::marks::Drawing;
using content::marks::DrawnSignature;
using content::marks::Image;
using content::marks::Path;
using engine::Rect;
using pdf::fonts::AppearanceFont;

namespace {

constexpr Colour ink{28, 31, 38};
constexpr float line_height = 1.25f;

/// The largest part of `box` with these proportions, in its middle.
Rect fitted(const Rect& box, float width, float height) {
  // The tighter side decides: 100 x 50 in a box of 200 x 50 gives min(2, 1) = 1 and stands 50 from
  // the left edge. Sides below 1 count as 1, which avoids a division by zero.
  const float scale =
      std::min(box.width / std::max(width, 1.f), box.height / std::max(height, 1.f));
  const float w = width * scale, h = height * scale;
  return {box.x + (box.width - w) / 2, box.y + (box.height - h) / 2, w, h};
}

bool draw_hand(const SignatureLook::Hand& hand, const Rect& box, Drawing& drawing,
               pdf::update::IncrementalUpdate& update) {
  if (const auto* picture = std::get_if<std::shared_ptr<const Image>>(&hand)) {
    const Image& image = **picture;
    return drawing.image(image, fitted(box, static_cast<float>(image.width), image.shown_height()),
                         update);
  }
  const auto& drawn = std::get<DrawnSignature>(hand);
  const Rect place = fitted(box, drawn.width, drawn.height);
  const float scale = place.width / std::max(drawn.width, 1.f);
  // The stroke is a copy, since its points are moved into the box while the look stays unchanged.
  for (auto stroke : drawn.strokes) {
    if (stroke.empty()) continue;
    for (auto& point : stroke) point = {place.x + point.x * scale, place.y + point.y * scale};
    // A single point has no length to stroke; a tiny second step makes it a dot.
    if (stroke.size() == 1) stroke.push_back({stroke[0].x + 0.01f, stroke[0].y});
    drawing.stroke(Path::polyline(stroke), drawn.ink, std::max(drawn.pen * scale, 0.3f));
  }
  return true;
}

struct FittedLines {
  std::vector<std::string> lines;
  float size;
};

/// As large as they fit into the box. Those that would be too small to read are broken between
/// words, where that lets them be larger.
FittedLines fit_lines(const AppearanceFont& font, std::vector<std::string> lines, const Rect& box) {
  constexpr float readable = 5, largest = 11;
  auto room_for = [&](size_t count) {
    return box.height / (line_height * static_cast<float>(count));
  };
  // Widths are measured at size 1 and grow with the size, so box width / `widest` is the largest
  // size that fits across. The start value keeps empty lines from dividing by zero.
  float widest = 0.01f;
  for (const std::string& line : lines) widest = std::max(widest, font.line_width(line, 1));
  const float size = std::min({box.width / widest, room_for(lines.size()), largest});
  for (float larger = largest; size < readable && larger > size; larger -= 0.25f) {
    std::vector<std::string> broken;
    bool is_word_broken = false;
    for (const std::string& line : lines) {
      const auto parts = font.wrap(line, larger, box.width);
      // If the parts joined by blanks do not give the line again, the wrapping cut into a word,
      // and this size is refused.
      is_word_broken |= fmt::format("{}", fmt::join(parts, " ")) != line;
      broken.insert(broken.end(), parts.begin(), parts.end());
    }
    if (!is_word_broken && larger <= room_for(broken.size())) return {std::move(broken), larger};
  }
  return {std::move(lines), size};
}

void draw_lines(const FittedLines& text, const Rect& box, Drawing& drawing, AppearanceFont& font) {
  const float step = line_height * text.size;
  // Centres the block: two lines of size 10 in a height of 50 take 25, so the baselines lie 22.5
  // and 35 below the top.
  float baseline =
      box.y + (box.height - step * static_cast<float>(text.lines.size())) / 2 + text.size;
  for (const std::string& line : text.lines) {
    drawing.text(font, line, {box.x, baseline}, text.size, ink);
    baseline += step;
  }
}

}  // namespace

bool draw_signature(const SignatureLook& look, const Rect& box, Drawing& drawing,
                    AppearanceFont& font, pdf::update::IncrementalUpdate& update) {
  // Nothing to draw is no failure.
  if (box.width < 1 || box.height < 1 || look.lines.empty()) return true;
  const float margin = std::clamp(0.06f * std::min(box.width, box.height), 2.f, 6.f);
  // Side by side where there is room, otherwise one above the other.
  const bool wide = box.width >= 1.6f * box.height;
  const float across = wide ? 0.42f : 1, down = wide ? 1 : 0.5f;
  const Rect upper =
      content::marks::grown({box.x, box.y, across * box.width, down * box.height}, -margin);
  const Rect lower = content::marks::grown(
      wide ? Rect{box.x + across * box.width, box.y, (1 - across) * box.width, box.height}
           : Rect{box.x, box.y + down * box.height, box.width, (1 - down) * box.height},
      -margin);

  // With handwriting, `first` stays on the name, which then leads the details; otherwise the name
  // is drawn large and skipped there.
  auto first = look.lines.begin();
  if (look.hand) {
    if (!draw_hand(*look.hand, upper, drawing, update)) return false;
  } else {
    const float size = std::clamp(
        std::min(0.55f * upper.height, upper.width / std::max(font.text_width(*first, 1), 0.01f)),
        3.f, 28.f);
    // Used only if the name had to be broken. A name on one line takes `size`, which may go up to
    // 28, while `fit_lines` stops at 11.
    if (FittedLines name = fit_lines(font, {*first}, upper); name.lines.size() > 1)
      draw_lines(name, upper, drawing, font);
    else
      drawing.text(font, *first, {upper.x, upper.y + (upper.height + 0.72f * size) / 2}, size, ink);
    ++first;
  }
  if (first == look.lines.end()) return true;

  FittedLines details = fit_lines(font, {first, look.lines.end()}, lower);
  // This lower limit wins over the fit into the box.
  details.size = std::max(details.size, 2.5f);
  draw_lines(details, lower, drawing, font);
  return true;
}

}  // namespace pdf_editor::sign
