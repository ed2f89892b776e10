#include "pdf_engine/text_edit/page_reader.h"

#include <algorithm>

#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/text_edit/look.h"
#include "pdf_engine/text_edit/named_colour.h"
#include "pdf_engine/text_edit/page_text.h"
#include "pdf_engine/text_edit/path_shapes.h"

namespace pdf_editor::text_edit {

/// "/Pattern cs /P1 scn", which may have holes.
bool PageReader::is_pattern(std::string_view fill) {
  const size_t name = fill.rfind('/');
  return name != fill.npos && fill.find(" cs", name) == fill.npos;
}

/// Upright, and without a mask of its own.
bool PageReader::hides_all(const content::walk::Picture& picture) const {
  const Place along = picture.operation.state.matrix.turn(1, 0),
              up = picture.operation.state.matrix.turn(0, 1);
  if (!picture.object || std::min(std::abs(along.x), std::abs(along.y)) > 0.01 ||
      std::min(std::abs(up.x), std::abs(up.y)) > 0.01)
    return false;
  const auto object = reader_.get_object(*picture.object);
  return object && object->dictionary() &&
         std::ranges::none_of(std::initializer_list<std::string_view>{"SMask", "Mask", "ImageMask"},
                              [&](std::string_view key) { return object->dictionary()->get(key); });
}

bool PageReader::is_opaque() const {
  const State& state = states_.back().back();
  return state.opacity * state.group_opacity >= 1 && !state.is_masked && !state.blends;
}

/// Lines and edges that one area hides, as the menu of a web page does. The key of a chart hides
/// parts of the grid that it lies on.
void PageReader::forget_lines_below(const content::walk::Path& path) {
  constexpr double smallest = 40, slack = 1;
  const pdf::Rect area = content::common_part(path.box(), path.operation.state.clip);
  if (std::min(area.width(), area.height()) < smallest || !is_cut_to_boxes() ||
      page_.obstacles.size() >= most_rules)
    return;
  std::vector<Obstacle> ends;
  std::erase_if(page_.obstacles, [&](const Obstacle& it) {
    const bool stands = it.box.height() > it.box.width();
    const pdf::Rect& box = it.box;
    if (it.kind == Obstacle::Kind::Field || it.kind == Obstacle::Kind::Picture ||
        (stands ? box.left < area.left + slack || box.right > area.right - slack
                : box.bottom < area.bottom + slack || box.top > area.top - slack) ||
        (stands ? box.top < area.bottom || box.bottom > area.top
                : box.right < area.left || box.left > area.right))
      return false;
    Obstacle first = it, last = it;
    if (stands)
      first.box.top = area.bottom, last.box.bottom = area.top;
    else
      first.box.right = area.left, last.box.left = area.right;
    for (const Obstacle& end : {first, last})
      if ((stands ? end.box.height() : end.box.width()) > slack) ends.push_back(end);
    return true;
  });
  page_.obstacles.insert(page_.obstacles.end(), ends.begin(), ends.end());
}

/// Browsers colour each line of a program once more: nobody sees where that ends.
bool PageReader::has_colour_of_ground(const content::walk::Path& path) {
  if (page_.covers.size() > most_fills || path.is_stroked() || !is_box(path) || !is_opaque())
    return false;
  const pdf::Rect box = content::common_part(path.box(), path.operation.state.clip);
  for (size_t i = page_.covers.size(); i-- > 0;) {
    const Cover& cover = page_.covers[i];
    if (cover.box.left >= box.right || cover.box.right <= box.left || cover.box.bottom >= box.top ||
        cover.box.top <= box.bottom)
      continue;
    const std::string& colour = colours_of_covers_[i];
    return !colour.empty() && !colour.starts_with('/') && colour == fill_of(path.operation) &&
           std::ranges::all_of(std::initializer_list<Place>{{box.left, box.bottom},
                                                            {box.left, box.top},
                                                            {box.right, box.bottom},
                                                            {box.right, box.top}},
                               [&](Place corner) { return cover.lies_over(corner); });
  }
  return false;
}

/// Words in a link have the colour of the code that they are part of, inside of its round box.
bool PageReader::repeats_ground(const pdf::Rect& box) const {
  if (page_.rules.empty() || page_.rules.back().ground.empty()) return false;
  const pdf::Rect& around = page_.rules.back().box;
  return text_edit::is_inside(box, around) && around.width() - box.width() < around.height();
}

/// White on white has no edges.
bool PageReader::lies_on_colour(const pdf::Rect& edge) const {
  constexpr size_t most = 2000;  // beyond them, there surely is one
  constexpr double near = 1;
  return coloured_.size() > most || std::ranges::any_of(coloured_, [&](const pdf::Rect& box) {
           return box.left < edge.right + near && box.right > edge.left - near &&
                  box.bottom < edge.top + near && box.top > edge.bottom - near;
         });
}

/// Parts of a pattern that is hardly seen behind the text.
bool PageReader::is_faint(const content::walk::Path& path) {
  constexpr double faint = 0.1;
  const State& state = states_.back().back();
  const double opacity = state.opacity * state.group_opacity;
  const bool has_sides = is_box(path) || is_rounded_box(path);
  if (state.group_opacity < faint && !has_sides) return true;
  if (opacity >= 1 || path.is_stroked() || has_sides) return false;
  const std::string& fill = fill_of(path.operation);
  if (opacity < faint || fill.empty()) return opacity < faint;
  const content::marks::Colour colour = seen_colour(fill);
  const int darkest = std::min({colour.red, colour.green, colour.blue});
  return (255 - darkest) * opacity < faint * 255 && !lies_on_colour(path.box());
}

/// Large letters in a faint grey, such as "DRAFT": all texts may lie over them.
bool PageReader::is_watermark(const content::walk::Path& path) {
  constexpr double lowest = 20;
  constexpr int darkest = 0x70, near = 0x10;
  const std::string& fill = fill_of(path.operation);
  if (path.is_stroked() || fill.empty() || path.box().height() < lowest) return false;
  const content::marks::Colour colour = seen_colour(fill);
  const auto [least, most] = std::minmax({colour.red, colour.green, colour.blue});
  return least >= darkest && most - least < near;
}

const std::string& PageReader::fill_of(const content::walk::Operation& operation) {
  return shown_colour(operation, operation.state.fill);
}

const std::string& PageReader::shown_colour(const content::walk::Operation& operation,
                                            const std::string& colour) {
  constexpr size_t most = 2000;  // pictures may be drawn in many more
  if (!colour.starts_with('/') || named_colours_.size() > most) return colour;
  auto [known, is_new] = named_colours_.try_emplace({open_.back(), colour});
  if (is_new) known->second = with_look(reader_, *operation.stream.resources, colour, tables_);
  return known->second;
}

bool PageReader::is_white(const std::string& fill) {
  return !fill.empty() && seen_colour(fill) == content::marks::Colour{255, 255, 255};
}

}  // namespace pdf_editor::text_edit
