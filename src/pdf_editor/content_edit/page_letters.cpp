#include "pdf_editor/content_edit/page_letters.h"

#include <cmath>

#include "foundation/utf8.h"
#include "framework/app.h"
#include "framework/elements.h"
#include "pdf_editor/content_edit/colours.h"

namespace pdf_editor::content_edit {

using namespace framework;
using text_edit::LetterShape;

namespace {

using Matrix = std::array<float, 6>;

Point placed(const Matrix& m, LetterShape::Point p) {
  return {m[0] * p.x + m[2] * p.y + m[4], m[1] * p.x + m[3] * p.y + m[5]};
}

void add(PathBuilder& path, const LetterShape& shape, const Matrix& matrix) {
  for (const LetterShape::Step& step : shape.steps) {
    auto at = [&](size_t i) { return placed(matrix, step.points[i]); };
    switch (step.kind) {
      case LetterShape::Step::Kind::Move:
        path.move_to(at(0));
        break;
      case LetterShape::Step::Kind::Line:
        path.line_to(at(0));
        break;
      case LetterShape::Step::Kind::Curve:
        path.cubic_to(at(0), at(1), at(2));
        break;
      case LetterShape::Step::Kind::Close:
        path.close();
    }
  }
}

/// A letter that is a picture begins and ends on whole dots of the screen.
Matrix on_dots(const LetterShape& shape, Matrix m) {
  constexpr float level = 0.01f;
  if (m[0] <= 0 || std::abs(m[1]) > level * m[0] || std::abs(m[2]) > level * std::abs(m[3]))
    return m;
  float left = INFINITY, right = -INFINITY, bottom = INFINITY, top = -INFINITY;
  for (const LetterShape::Step& step : shape.steps) {
    if (step.kind == LetterShape::Step::Kind::Close) continue;
    left = std::min(left, step.points[0].x), right = std::max(right, step.points[0].x);
    bottom = std::min(bottom, step.points[0].y), top = std::max(top, step.points[0].y);
  }
  const auto fit = [](float& scale, float& start, float from, float to, float size) {
    const float begin = std::round(start) + std::round(scale * from);
    scale = size / (to - from);
    start = begin - scale * from;
  };
  if (const float width = std::trunc(m[0] * (right - left)); width > 0)
    fit(m[0], m[4], left, right, width);
  if (const float height = std::round(m[3] * top) - std::round(m[3] * bottom); height != 0)
    fit(m[3], m[5], bottom, top, height);
  return m;
}

/// Where the page draws something that reaches from one place to another, in dots: an area has
/// whole ones, a line is at least one thick.
std::pair<float, float> dots_of(float from, float to, bool is_line) {
  if (is_line) {
    const float more = std::max(1 - (to - from), 0.f) / 2;
    return {from - more, to + more};
  }
  float first = std::floor(from), last = std::ceil(to);
  if (last - first > std::max(std::ceil(to - from), 1.f))
    from - first > last - to ? ++first : --last;
  return {first, std::max(last, first + 1)};
}

}  // namespace

float dots_of_page(float zoom, float density) {
  return std::round(1000 * zoom * density) / 1000;
}

/// False if the font has no such letter, or one whose shape is unknown.
bool PageLetters::add_shape(PathBuilder& path, const Drawn& letter) const {
  auto font = letter.font ? fonts_.find(letter.font->name()) : fonts_.end();
  if (!letter.shape && font == fonts_.end()) return false;
  Matrix matrix = letter.matrix;
  for (size_t i = 0; i < 6; ++i) matrix[i] *= i % 2 == 0 ? state_.dots.width : state_.dots.height;
  // As on the page: small letters begin at thirds of a dot, on a whole one.
  constexpr float large = 50;
  const bool is_program = letter.font && letter.font->kind() == pdf::fonts::ShownFont::Kind::Type3;
  if (letter.shape && letter.shape->is_dotted) {
    matrix = on_dots(*letter.shape, matrix);
  } else if (!is_program && letter.size * state_.dots.height <= large) {
    matrix[4] = std::floor(matrix[4] * 3) / 3;
    matrix[5] = std::round(matrix[5]);
  }
  for (float& value : matrix) value /= state_.density;

  if (letter.shape) return add(path, *letter.shape, matrix), true;
  const auto& shapes = font->second;
  static constexpr std::pair<std::u32string_view, char32_t> ligatures[] = {
      {U"ff", 0xfb00}, {U"fi", 0xfb01}, {U"fl", 0xfb02}, {U"ffi", 0xfb03}, {U"ffl", 0xfb04}};
  std::u32string text = letter.text;
  for (auto [parts, whole] : ligatures)
    if (text == parts && shapes.contains(whole)) text = {whole};
  for (char32_t character : text)
    if (!shapes.contains(character)) return false;
  for (char32_t character : text) {
    const LetterShape& shape = shapes.at(character);
    add(path, shape, matrix);
    matrix[4] += matrix[0] * shape.advance, matrix[5] += matrix[1] * shape.advance;
  }
  return true;
}

void PageLetters::add_run(const Drawn& letter) {
  std::string text = foundation::to_utf8(letter.text);
  const float x = letter.matrix[4], y = letter.matrix[5];
  auto goes_on = [&](const Run& run) {
    return run.look.matrix[5] == y && run.look.look == letter.look &&
           run.look.size == letter.size && run.look.colour == letter.colour &&
           std::abs(run_end_ - x) < 0.05f * letter.size;
  };
  if (runs_.empty() || !goes_on(runs_.back()))
    runs_.push_back({"", {x * state_.zoom, y * state_.zoom}, letter});
  runs_.back().text += text;
  auto& system = app().text_system();
  run_end_ = x;
  for (char32_t character : letter.text)
    run_end_ += system.advance(system.resolve(built_in_font(letter.look)), letter.size, character);
}

void PageLetters::draw(const TextOnPage::Rows& rows) {
  shapes_.clear();
  runs_.clear();
  for (const EditablePage::Row& row : rows) {
    // By colour and width of the line, in the order in which they are drawn: shadows first.
    std::vector<std::pair<std::pair<uint32_t, float>, PathBuilder>> paths;
    const auto path_of = [&](uint32_t colour, float width) -> PathBuilder& {
      for (auto& [look, path] : paths)
        if (look == std::pair(colour, width)) return path;
      auto path = width > 0 ? PathBuilder::stroke({.width = width}) : PathBuilder::fill();
      return paths.emplace_back(std::pair(colour, width), std::move(path)).second;
    };
    for (const Drawn& letter : row.drawn) {
      const auto [red, green, blue] = letter.colour;
      const uint32_t colour = uint32_t{red} << 16 | uint32_t{green} << 8 | blue;
      if (!add_shape(path_of(colour, 0), letter))
        add_run(letter);
      else if (letter.outline > 0)  // on the page, no line is thinner than a dot
        add_shape(path_of(colour, std::max(letter.outline * state_.zoom, 1 / state_.density)),
                  letter);
    }
    for (auto& [look, path] : paths)
      if (auto shape = std::move(path).build())
        shapes_.push_back({std::move(shape), rgb(look.first)});
  }
}

Element PageLetters::render(TextOnPage& text, std::string_view value, const viewer::PagePlace& page,
                            float density) {
  const float zoom = page.zoom;
  const TextOnPage::Rows& rows = text.rows(value);
  // The picture of the page has a whole number of dots.
  const float scale = dots_of_page(zoom, density);
  auto dots = [&](float side) { return std::round(side * scale) / std::max(side, 1.f); };
  const State now{text.revision(), zoom, density, {dots(page.size.width), dots(page.size.height)}};
  if (now != state_) {
    state_ = now;
    draw(rows);
  }
  auto all = div().absolute().inset(0).ignore_pointer();
  all.child(
      canvas([](const Bounds&, Window&) {},
             [shapes = shapes_, rules = text.rules(), dots = state_.dots, density](
                 const Bounds& bounds, Window& window) {
               for (const auto& [box, colour, stroked] : rules) {
                 const auto [left, right] =
                     dots_of(box.x * dots.width, (box.x + box.width) * dots.width, stroked);
                 const auto [top, bottom] =
                     dots_of(box.y * dots.height, (box.y + box.height) * dots.height, stroked);
                 window.paint(Quad{.bounds = {bounds.origin + Point{left, top} * (1 / density),
                                              Size{right - left, bottom - top} * (1 / density)},
                                   .fill = shown_colour(colour)});
               }
               for (const Shape& it : shapes)
                 window.paint(PaintedPath{it.path, bounds.origin, it.colour});
             })
          .fill());
  auto& system = app().text_system();
  for (const Run& run : runs_) {
    const Font font = built_in_font(run.look.look);
    const float size = run.look.size * zoom, line = 1.2f * size;
    auto letters = div()
                       .absolute()
                       .left(run.start.x)
                       .top(run.start.y - system.baseline_offset(system.resolve(font), size, line))
                       .font_family(font.family)
                       .font_weight(font.weight)
                       .text(size, line)
                       .text_color(shown_colour(run.look.colour))
                       .child(run.text);
    if (font.slant != FontSlant::Normal) letters.italic();
    all.child(letters);
  }
  return all;
}

}  // namespace pdf_editor::content_edit
