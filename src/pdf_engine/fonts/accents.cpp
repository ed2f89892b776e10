#include "pdf_engine/fonts/accents.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::pdf::fonts {
namespace {

using Step = LetterShape::Step;

/// A closed part of a letter.
struct Contour {
  std::vector<Step> steps;
  float left = INFINITY, bottom = INFINITY, right = -INFINITY, top = -INFINITY;
};

std::vector<Contour> contours_of(const LetterShape& shape) {
  std::vector<Contour> contours;
  for (const Step& step : shape.steps) {
    if (contours.empty() || step.kind == Step::Kind::Move) contours.emplace_back();
    Contour& contour = contours.back();
    contour.steps.push_back(step);
    if (step.kind == Step::Kind::Close) continue;
    const auto& [x, y] = step.points[step.kind == Step::Kind::Curve ? 2 : 0];
    contour.left = std::min(contour.left, x), contour.right = std::max(contour.right, x);
    contour.bottom = std::min(contour.bottom, y), contour.top = std::max(contour.top, y);
  }
  std::erase_if(contours, [](const Contour& it) { return it.steps.size() < 3; });
  return contours;
}

Contour box_of(const std::vector<Contour>& contours) {
  Contour box;
  for (const Contour& it : contours) {
    box.left = std::min(box.left, it.left), box.right = std::max(box.right, it.right);
    box.bottom = std::min(box.bottom, it.bottom), box.top = std::max(box.top, it.top);
  }
  return box;
}

/// An accent takes the place of the dot of an "i".
void drop_dot(std::vector<Contour>& letter) {
  if (letter.size() != 2) return;
  const auto [low, high] = std::ranges::minmax(letter, {}, &Contour::bottom);
  if (high.bottom > low.top) letter = {low};
}

}  // namespace

std::optional<LetterShape> with_accent(const LetterShape& letter, const AccentedLetter& other) {
  auto own = contours_of(letter), plain = contours_of(other.plain),
       accent = contours_of(other.whole);
  const size_t all = accent.size();
  constexpr float touching = 0.01f;
  const auto is_above = [&](const Contour& it) { return it.bottom > box_of(plain).top + touching; };
  const auto is_below = [&](const Contour& it) { return it.top < box_of(plain).bottom - touching; };
  auto dotless = plain;
  drop_dot(dotless);
  if (dotless.size() < plain.size() && std::ranges::none_of(accent, is_below))
    plain = std::move(dotless), drop_dot(own);
  if (own.empty() || plain.empty()) return std::nullopt;
  const bool stands_above = std::ranges::any_of(accent, is_above);
  std::erase_if(accent, [&](const Contour& it) { return !is_above(it) && !is_below(it); });
  if (accent.empty() || accent.size() + plain.size() != all) return std::nullopt;

  const Contour from = box_of(plain), to = box_of(own);
  const float from_y = stands_above ? from.top : from.bottom,
              to_y = stands_above ? to.top : to.bottom;
  LetterShape result{.advance = letter.advance};
  for (const Contour& it : own)
    result.steps.insert(result.steps.end(), it.steps.begin(), it.steps.end());
  for (const Contour& it : accent)
    for (Step step : it.steps) {
      for (auto& [x, y] : step.points) {
        x = (to.left + to.right) / 2 + (x - (from.left + from.right) / 2) * other.width;
        y = to_y + (y - from_y) * other.height;
      }
      result.steps.push_back(step);
    }
  return result;
}

}  // namespace pdf_editor::pdf::fonts
