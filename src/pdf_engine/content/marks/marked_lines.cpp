#include "pdf_engine/content/marks/marked_lines.h"

#include <algorithm>

namespace pdf_editor::content::marks {
namespace {

/// The corners of the first line begin at its upper left, as its text is read.
int turns_of(const pdf::Reader& reader, const pdf::Dictionary& annotation, const ShownPage& page) {
  const auto corners = pdf::read_numbers(reader, reader.resolve(annotation, "QuadPoints"));
  if (!corners || corners->size() < 4) return 0;
  const Point from = page.to_shown((*corners)[0], (*corners)[1]);
  const Point to = page.to_shown((*corners)[2], (*corners)[3]);
  const float right = to.x - from.x, down = to.y - from.y;
  if (std::abs(right) >= std::abs(down)) return right >= 0 ? 0 : 2;
  return down > 0 ? 1 : 3;
}

/// As a half-transparent mark looks on white paper.
Colour seen_colour(const pdf::Reader& reader, const pdf::Dictionary& annotation) {
  Rgb colour = read_colour(reader, annotation, "C").value_or(Rgb{0, 0, 0});
  const auto opacity = reader.resolve(annotation, "CA").number();
  const float shown = opacity ? static_cast<float>(std::clamp(*opacity, 0., 1.)) : 1;
  for (float& part : colour) part = 1 - (1 - part) * shown;
  return to_colour(colour);
}

/// How strong an appearance draws: the forms in it may say so, too.
std::optional<float> drawn_opacity(const pdf::Reader& reader, const pdf::Object& form,
                                   int depth = 0) {
  constexpr int deepest = 3;
  const auto dictionary = reader.resolve_dictionary(form);
  if (!dictionary || depth == deepest) return std::nullopt;
  const auto resources = reader.resolve_dictionary(reader.resolve(*dictionary, "Resources"));
  if (!resources) return std::nullopt;
  std::optional<float> opacity;
  if (const auto states = reader.resolve_dictionary(reader.resolve(*resources, "ExtGState")))
    for (const pdf::DictEntry& entry : states->entries)
      if (const auto state = reader.resolve_dictionary(entry.value))
        if (const auto said = reader.resolve(*state, "ca").number())
          opacity = std::min(opacity.value_or(1), static_cast<float>(std::clamp(*said, 0., 1.)));
  if (const auto forms = reader.resolve_dictionary(reader.resolve(*resources, "XObject")))
    for (const pdf::DictEntry& entry : forms->entries)
      if (const auto inner = drawn_opacity(reader, entry.value, depth + 1))
        opacity = opacity.value_or(1) * *inner;
  return opacity;
}

/// Lines that only moved, all of them together, keep the look that they have, whoever drew it. A
/// single one may also become longer or shorter: what was drawn is as wide as its box.
std::optional<Entries> moved_along(const pdf::Reader& reader, const pdf::Dictionary& annotation,
                                   const std::vector<pdf::Rect>& lines) {
  constexpr size_t each = 8;
  constexpr double exact = 0.1;
  auto corners = pdf::read_numbers(reader, reader.resolve(annotation, "QuadPoints"));
  auto box = pdf::read_box(reader, reader.resolve(annotation, "Rect"));
  if (!corners || !box || lines.empty() || corners->size() != each * lines.size())
    return std::nullopt;
  double from[2] = {0, 0}, to[2] = {0, 0}, scale[2] = {1, 1};  // to the right, and up
  for (size_t i = 0; i < lines.size(); ++i) {
    const pdf::Rect& line = lines[i];
    const double now[2][2] = {{line.left, line.right}, {line.bottom, line.top}};
    for (const size_t axis : {0, 1}) {
      const double* at = &(*corners)[each * i + axis];
      const auto [least, most] = std::minmax({at[0], at[2], at[4], at[6]});
      if (i == 0) from[axis] = least, to[axis] = now[axis][0];
      if (lines.size() == 1 && most - least > exact)
        scale[axis] = (now[axis][1] - now[axis][0]) / (most - least);
      else if (std::abs(least - from[axis] + to[axis] - now[axis][0]) > exact ||
               std::abs(most - from[axis] + to[axis] - now[axis][1]) > exact)
        return std::nullopt;
    }
  }
  const auto place = [&](double at, size_t axis) {
    return to[axis] + (at - from[axis]) * scale[axis];
  };
  for (size_t i = 0; i < corners->size(); ++i) (*corners)[i] = place((*corners)[i], i % 2);
  std::vector<double> edges(box->begin(), box->end());
  for (size_t i = 0; i < edges.size(); ++i) edges[i] = place(edges[i], i % 2);
  return Entries{{"Rect", number_list(edges)}, {"QuadPoints", number_list(*corners)}};
}

}  // namespace

Entries marked_anew(const pdf::Dictionary& annotation, const std::vector<pdf::Rect>& lines,
                    const pdf::PageEntry& page, pdf::update::IncrementalUpdate& update) {
  const pdf::Reader& reader = update.reader();
  if (auto moved = moved_along(reader, annotation, lines)) return std::move(*moved);
  const ShownPage shown(page);
  const int turns = turns_of(reader, annotation, shown);
  std::vector<LineBox> boxes;
  for (const pdf::Rect& line : lines)
    boxes.push_back(
        {shown.to_shown(pdf::Box{line.left, line.bottom, line.right, line.top}), turns});
  const auto subtype = reader.resolve(annotation, "Subtype");
  Colour colour = seen_colour(reader, annotation);
  Shape shape = Highlight{boxes, 1};
  // Others draw them in other strengths, whatever they say besides.
  if (const auto looks = reader.resolve_dictionary(reader.resolve(annotation, "AP"));
      looks && looks->get("N") && subtype.is_name("Highlight")) {
    shape = Highlight{boxes, drawn_opacity(reader, *looks->get("N")).value_or(1)};
    colour = to_colour(read_colour(reader, annotation, "C").value_or(Rgb{0, 0, 0}));
  }
  const bool is_wavy = subtype.is_name("Squiggly");
  if (subtype.is_name("Underline") || is_wavy) shape = Underline{boxes};
  if (subtype.is_name("StrikeOut")) shape = StrikeOut{boxes};
  auto entries = annotation_entries(shape, colour, shown, update);
  if (!entries) return {};
  std::erase_if(*entries, [](const auto& entry) { return entry.first == "C"; });
  // Whoever shows it draws the waves.
  for (auto& [key, value] : *entries)
    if (is_wavy && key == "AP") value.reset();
  return std::move(*entries);
}

}  // namespace pdf_editor::content::marks
