#include "pdf_engine/text_edit/room.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/layout.h"
#include "pdf_engine/text_edit/line_texts.h"
#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {
namespace {

/// What small letters fill.
constexpr double small_letters = 0.45;
/// How far large brackets and roots hang down from their place.
constexpr double deepest_sign = 2.4;
/// How high the pieces of large brackets are that stand on their place.
constexpr double highest_piece = 1.4;
/// From below the line to the top of a capital.
constexpr double on_base = 0.05, capitals = 0.7;

/// Or they call it a letter.
bool is_sign(const PageText& page, size_t glyph) {
  const std::u32string& text = page.glyphs[glyph].text;
  return text.empty() || !u_isUAlphabetic(static_cast<UChar32>(text.front()));
}

/// "⎛", "⎢", "⎦"
bool is_standing_piece(const PageText& page, size_t glyph) {
  const std::u32string& text = page.glyphs[glyph].text;
  return text.size() == 1 && text[0] >= U'\u239b' && text[0] <= U'\u23ad';
}

/// "i" is as wide as "m".
bool is_typewritten(const PageText& page, const Line& line) {
  constexpr size_t enough = 5;
  const auto& font = page.shown[page.glyphs[line.glyphs[0]].shown].state.font;
  if (pdf::fonts::generic_look({.base_name = font->name()}).generic ==
      pdf::fonts::GenericClass::Monospace)
    return true;
  std::set<char32_t> letters;
  double width = 0;
  for (const size_t glyph : line.glyphs) {
    const Glyph& it = page.glyphs[glyph];
    if (it.text.size() != 1 || is_sign(page, glyph)) continue;
    if (width > 0 && std::abs(it.width - width) > 0.01 * width) return false;
    width = it.width;
    letters.insert(it.text[0]);
  }
  return letters.size() >= enough;
}

/// Long lines may have been drawn in pieces, one for each cell.
void join_pieces(std::vector<pdf::Rect>& lines) {
  constexpr double same_height = 0.5, gap = 0.5;
  std::ranges::sort(lines, [](const pdf::Rect& a, const pdf::Rect& b) {
    return std::pair(a.bottom, a.left) < std::pair(b.bottom, b.left);
  });
  size_t count = 0;
  for (const pdf::Rect& line : lines) {
    if (count > 0 && std::abs(lines[count - 1].bottom - line.bottom) < same_height &&
        line.left < lines[count - 1].right + gap && line.left > lines[count - 1].left - gap)
      lines[count - 1].right = std::max(lines[count - 1].right, line.right);
    else
      lines[count++] = line;
  }
  lines.resize(count);
}

}  // namespace

Room::Room(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph,
           std::span<const pdf::Rect> own_rules)
    : page_(page), lines_(lines), paragraph_(paragraph) {
  const Line& first = lines[paragraph.lines[0]];
  size_ = first.size;
  edge_ = (is_drawing(page, first) ? 0.05 : 0.5) * size_;
  const Matrix turn = first.turn();
  turn_ = turn;
  area_ = content::bounds(turn, page.area);
  pdf::Rect own{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (size_t i : paragraph.lines) {
    const Line& line = lines[i];
    own = {std::min(own.left, line.left), std::min(own.bottom, line.base),
           std::max(own.right, line.right), std::max(own.top, line.base + 0.6 * line.size)};
  }
  for (const pdf::Rect& letter : large_letters(lines[paragraph.lines.back()]))
    above_.push_back(letter);
  for (size_t i = 0; i < lines.size(); ++i) {
    const Line& line = lines[i];
    if (dot(line.along, first.along) > 0.99) {
      text_left_ = std::min(text_left_, std::max(line.left, area_.left));
      // Dates and numbers of pages may stand in the margin.
      constexpr double edge = 0.04;
      const double height = edge * area_.height();
      if (std::ranges::find(paragraph.lines, i) != paragraph.lines.end() ||
          (line.base < area_.top - height && line.base > area_.bottom + height))
        text_right_ = std::max(text_right_, std::min(line.right, area_.right));
    }
    if (!line.hidden && std::ranges::find(paragraph.lines, i) == paragraph.lines.end())
      add_text(line);
  }
  // As high as letters are.
  for (const pdf::Rect& shape : page.shapes)
    if (const pdf::Rect box = content::bounds(turn, shape);
        box.left > own.left - 0.1 * size_ && box.right < own.right + 0.1 * size_ &&
        box.bottom > own.bottom - 0.35 * size_ && box.top < own.top + 0.3 * size_ &&
        box.height() > 0.4 * size_ && box.height() < 1.2 * size_)
      traces_.push_back(box);
  for (const pdf::Rect& shape : page.shapes)
    if (const pdf::Rect box = content::bounds(turn, shape);
        box.left > own.left - 1.2 * size_ && box.right < own.right + 1.2 * size_ &&
        box.bottom > own.bottom - 0.3 * size_ && box.top < own.top + 0.4 * size_ &&
        box.height() > 0.4 * size_ && box.width() > 0.2 * size_ && box.width() < 1.1 * size_)
      drawn_letters_.push_back(box);
  add_signs_between_letters();
  for (const pdf::Rect& shape : page.shapes) {
    const pdf::Rect box = content::bounds(turn, shape);
    if (box.left < own.left || box.left > own.right + 0.4 * size_ || box.bottom < own.bottom ||
        box.top > own.top + 0.4 * size_)
      continue;
    const bool is_ring = std::min(box.width(), box.height()) > 0.1 * size_ &&
                         std::max(box.width(), box.height()) < 0.4 * size_;
    const bool are_dots = box.width() > 0.5 * size_ && box.width() < 1.1 * size_ &&
                          box.height() > 0.06 * size_ && box.height() < 0.2 * size_;
    if (is_ring || are_dots) drawn_signs_.push_back(box);
  }
  own_left_ = own.left, own_right_ = own.right;
  add_white_between_lines();
  find_frames();
  find_surroundings(own);
  find_neighbours(own);
  find_fraction(own);
  stay_in_round(own);
  find_backgrounds();
  find_ground();
  stay_on_block(own);
  find_column(own.left);
  find_borders(own);
  stay_on_line(own);
  stay_in_table(own);
  // However close to the letters it is, another row would be on its other side.
  const auto add_floor = [&](const pdf::Rect& rule) {
    above_.push_back({rule.left, rule.bottom - 0.3 * size_, rule.right, rule.top});
  };
  double crossing = 0;
  std::vector<pdf::Rect> pattern;
  std::vector<pdf::Rect> dashes;        // right below the text,
  std::set<int64_t> heights_of_dashes;  // and beside it
  constexpr double exact = 4;
  auto add = [&](const pdf::Rect& on_page, bool is_area, double part = 1) {
    const pdf::Rect box = content::bounds(turn, on_page);
    // What the text already stands on is its background, or its underline.
    bool under_text = box.left < own.right && box.right > own.left && box.bottom < own.top &&
                      box.top > own.bottom - 0.3 * size_;
    // It goes no further into a picture that it barely reaches, which may be empty there.
    constexpr double barely = 1.5;
    if (under_text && is_area && box.left > own.right - barely * size_ && box.left > own.left &&
        box.right > own.right)
      boxes_.push_back({{own.right, box.bottom, box.right, box.top}, 0});
    if (under_text && is_area && box.right < own.left + barely * size_ && box.right < own.right &&
        box.left < own.left)
      boxes_.push_back({{box.left, box.bottom, own.left, box.top}, 0});
    // Nor does another row.
    constexpr double below_letters = 0.3;
    if (under_text && is_area && box.top < own.bottom + barely * size_ &&
        box.bottom < own.bottom - size_)
      boxes_.push_back({{box.left, box.bottom, box.right, own.bottom - below_letters * size_}, 0});
    // But no more text goes below a line that is much longer.
    const Line& last = lines[paragraph.lines.back()];
    if (under_text && !is_area && box.width() > box.height() && box.top < own.bottom &&
        (box.left < last.left - size_ || box.right > last.right + size_))
      add_floor(box);
    if (!is_area && box.width() > box.height() && box.width() < size_) {
      if (under_text && box.top < own.bottom) dashes.push_back(box);
      if (!under_text) heights_of_dashes.insert(std::llround(exact * box.bottom));
    }
    const bool is_own = std::ranges::any_of(own_rules, [&](const pdf::Rect& rule) {
      constexpr double slack = 0.1;
      return rule.left < on_page.left + slack && rule.right > on_page.right - slack &&
             rule.bottom < on_page.bottom + slack && rule.top > on_page.top - slack;
    });
    // The text may take half of a blank behind it, or of the dots that lead to it.
    const double taken = is_own ? 0.5 * box.width() : 0;
    const bool is_before = box.right < own.right;
    if (is_own && is_minus(first, box)) {
      has_minus_ = true;
      return;
    }
    // Large pictures have white around them.
    constexpr double large = 4;
    const bool is_large = is_area && std::min(box.width(), box.height()) > large * size_;
    if (!under_text)
      boxes_.push_back({{is_before ? box.left : box.left + taken, box.bottom,
                         is_before ? box.right - taken : box.right, box.top},
                        (is_large ? 0.5 : 0.15) * size_});
    if (!is_area && (is_own || is_underscore(box))) return;
    drawn_.push_back({box, is_area});
    if (under_text && !is_area && was_touched(box)) crossing += part, pattern.push_back(box);
  };
  // Seen from a slanted text, the box around a long line would be all of the page.
  const bool is_slanted = std::min(std::abs(first.along.x), std::abs(first.along.y)) > 0.02;
  const auto add_line = [&](const pdf::Rect& line) {
    constexpr double most = 500;
    const double length = std::max(line.width(), line.height());
    const double count = std::clamp(std::ceil(length / (0.15 * size_)), 1., most);
    const double x = line.width() > line.height() ? line.width() / count : 0;
    const double y = line.width() > line.height() ? 0 : line.height() / count;
    for (double i = 0; i < count; ++i)
      add({line.left + i * x, line.bottom + i * y, x > 0 ? line.left + (i + 1) * x : line.right,
           y > 0 ? line.bottom + (i + 1) * y : line.top},
          false, 1 / count);
  };
  for (const Obstacle& obstacle : page.obstacles) {
    if (obstacle.unseen) continue;
    const bool is_area =
        obstacle.kind == Obstacle::Kind::Picture || obstacle.kind == Obstacle::Kind::Field;
    if (is_slanted && !is_area)
      add_line(obstacle.box);
    else
      add(obstacle.box, is_area);
  }
  for (const pdf::Rect& piece : page.drawings) add(piece, false, 0.2);
  // A dashed line that is longer than the text.
  for (const pdf::Rect& dash : dashes)
    if (heights_of_dashes.contains(std::llround(exact * dash.bottom))) add_floor(dash);
  // Squared paper, or a pattern.
  constexpr double many = 3;
  if (crossing < many) return;
  std::erase_if(drawn_, [](const Drawn& it) { return !it.is_area; });
  std::erase_if(boxes_, [&](const Box& it) {
    constexpr double thin = 6, similar = 0.1;
    return !it.base && std::min(it.box.width(), it.box.height()) < thin &&
           std::ranges::any_of(pattern, [&](const pdf::Rect& line) {
             return std::abs(line.width() - it.box.width()) < similar * size_ &&
                    std::abs(line.height() - it.box.height()) < similar * size_;
           });
  });
}

/// Many tables have no sides, but long lines above and below that end where their rows have to.
void Room::stay_in_table(const pdf::Rect& own) {
  constexpr double shortest = 15, around = 30, same = 0.05;
  const double base = lines_[paragraph_.lines[0]].base;
  std::vector<pdf::Rect> above, below;
  for (const Obstacle& obstacle : page_.obstacles) {
    const pdf::Rect rule = content::bounds(turn_, obstacle.box);
    if (obstacle.kind == Obstacle::Kind::Rule && !obstacle.unseen &&
        rule.width() > shortest * size_ && rule.height() < size_ / 2 && rule.left < own.left &&
        rule.right > own.right && std::abs(rule.bottom - base) < around * size_)
      (rule.bottom > base ? above : below).push_back(rule);
  }
  for (const pdf::Rect& rule : above)
    if (std::ranges::any_of(below, [&](const pdf::Rect& it) {
          return std::abs(it.left - rule.left) + std::abs(it.right - rule.right) < same * size_;
        }))
      border_right_ = std::min(border_right_, rule.right);
}

/// A long line to write on, right below a short text, ends where that has to. The upper side of a
/// box says nothing about what stands above it.
void Room::stay_on_line(const pdf::Rect& own) {
  constexpr double shortest = 15, closest = 0.3, farthest = 1, margin = 0.5;
  if (paragraph_.lines.size() > 1) return;
  const auto has_side_below = [&](const pdf::Rect& rule) {
    constexpr double exact = 0.1;
    return std::ranges::any_of(page_.obstacles, [&](const Obstacle& it) {
      const pdf::Rect side = content::bounds(turn_, it.box);
      return side.height() > 0.5 * size_ && side.height() > side.width() &&
             std::abs(side.top - rule.top) < exact * size_ &&
             std::abs(side.right - rule.right) < exact * size_;
    });
  };
  const double base = lines_[paragraph_.lines[0]].base;
  for (const Obstacle& obstacle : page_.obstacles) {
    const pdf::Rect rule = content::bounds(turn_, obstacle.box);
    if (obstacle.kind == Obstacle::Kind::Rule && !obstacle.unseen &&
        rule.width() > shortest * size_ && rule.height() < margin * size_ &&
        rule.top < base - closest * size_ && rule.top > base - farthest * size_ &&
        rule.left < own.left - margin * size_ && rule.right > own.right && !has_side_below(rule))
      border_right_ = std::min(border_right_, rule.right);
  }
}

/// Three long lines do not begin or end at the very same place by accident: text stays between
/// these edges. Lines of a typewriter do.
void Room::find_borders(const pdf::Rect& own) {
  constexpr double around = 15, shortest = 12, exact = 0.05, clearly = 0.3;
  constexpr long several = 3;
  const Line& first = lines_[paragraph_.lines[0]];
  const auto has_one_width = [&](const Line& line) {
    const auto [narrowest, widest] = std::ranges::minmax(
        line.glyphs, {}, [&](size_t glyph) { return page_.glyphs[glyph].width; });
    return page_.glyphs[widest].width < 1.01 * page_.glyphs[narrowest].width;
  };
  // But not those behind other words of a line.
  constexpr double widest_gap = 2.5;
  const auto stands_before = [&](const Line& line) {
    return dot(line.along, first.along) > 0.99 && !line.hidden && line.right < first.left &&
           line.right > first.left - widest_gap * size_ &&
           std::abs(line.base - first.base) < exact * size_ && !has_one_width(line);
  };
  const bool is_code = has_one_width(first) && std::ranges::none_of(lines_, stands_before);
  std::vector<const Line*> around_it;
  for (size_t i = 0; i < lines_.size(); ++i)
    if (const Line& line = lines_[i];
        dot(line.along, first.along) > 0.99 && !line.hidden && line.left < own.right &&
        line.right > own.left && std::abs(line.base - first.base) < around * size_ &&
        line.right - line.left > shortest * line.size &&
        std::ranges::find(paragraph_.lines, i) == paragraph_.lines.end() && !has_one_width(line))
      around_it.push_back(&line);
  // Lines that begin alike and have equally wide letters end at one place by themselves.
  const auto width_of_letters = [&](const Line& line) {
    double width = 0;
    for (const size_t glyph : line.glyphs) width += page_.glyphs[glyph].width;
    return width;
  };
  const auto is_shared = [&](double Line::*edge, double at) {
    long count = 0;
    double least = INFINITY, most = 0;
    for (const Line* line : around_it) {
      if (std::abs(line->*edge - at) >= exact * size_) continue;
      ++count;
      const double letters = width_of_letters(*line);
      least = std::min(least, letters), most = std::max(most, letters);
    }
    return count >= several && (edge == &Line::left || most - least > clearly * size_);
  };
  bool is_full = false;
  double left = INFINITY, shared_left = INFINITY, right = -INFINITY;
  for (const Line* line : around_it) {
    // First lines may be indented: the others say where the edge is.
    left = std::min(left, line->left);
    if (is_shared(&Line::left, line->left)) shared_left = std::min(shared_left, line->left);
    if (!is_shared(&Line::right, line->right)) continue;
    right = std::max(right, line->right);
    is_full |= std::abs(line->right - own.right) < exact * size_;
  }
  // Programs stay out of the next column only.
  constexpr double widest_gutter = 4;
  const auto begins_behind = [&](const Line& line) {
    return dot(line.along, first.along) > 0.99 && !line.hidden && line.left > right &&
           line.left < right + widest_gutter * size_ &&
           std::abs(line.base - first.base) < around * size_;
  };
  if (is_code && std::ranges::none_of(lines_, begins_behind)) return;
  // Nor do titles above several columns, with another one that runs across them close by.
  double nearest = INFINITY;
  for (const Line* line : around_it)
    if (std::abs(line->right - right) < exact * size_)
      nearest = std::min(nearest, std::abs(line->base - first.base));
  if (std::ranges::any_of(lines_, [&](const Line& line) {
        return dot(line.along, first.along) > 0.99 && !line.hidden &&
               std::abs(line.base - first.base) < nearest && line.right > right + size_ &&
               line.left < std::min(shared_left, own.left) - size_;
      }))
    return;
  const double slack = exact * size_;
  // Titles in the middle may begin anywhere.
  if (shared_left < own.left + slack ||
      (std::isfinite(shared_left) && std::abs(left - own.left) < slack))
    border_left_ = left;
  // Signs at the end of a line may hang out a little.
  // The rest of a sentence has no second row.
  constexpr std::u32string_view within_sentence = U",;.:)";
  const bool goes_on = within_sentence.contains(first.text.front());
  if (is_full || right > own.right - (goes_on ? 0 : clearly * size_))
    border_right_ = is_full ? own.right : std::max(right, own.right);
}

void Room::find_column(double left) {
  constexpr double indent = 3, shortest = 15, exact = 0.12;
  constexpr long many = 4;
  std::vector<double> ends;
  // "Defined at line 12 of main.c" and "Defined at line 34 of main.c" end there by themselves.
  std::set<std::u32string> texts;
  const auto without_numbers = [](std::u32string text) {
    std::ranges::replace_if(
        text, [](char32_t c) { return c >= U'0' && c <= U'9'; }, U'0');
    return text;
  };
  for (const Line& line : lines_)
    if (dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 && !line.hidden &&
        std::abs(line.left - left) < indent * size_ &&
        line.right - line.left > shortest * line.size &&
        texts.insert(without_numbers(line.text)).second)
      ends.push_back(line.right);
  long most = many - 1;
  for (const double end : ends)
    if (const auto same = std::ranges::count_if(
            ends, [&](double other) { return std::abs(other - end) < exact * size_; });
        same > most)
      most = same, column_right_ = end;
  // Of ragged lines, only a few of the long ones end there.
  constexpr double full = 3;
  const auto long_ones = std::ranges::count_if(
      ends, [&](double end) { return column_right_ && end > *column_right_ - full * size_; });
  const auto begins_with_text = [&](const Line& line) {
    return std::abs(line.right - *column_right_) < exact * size_ &&
           std::abs(line.left - left) < exact * size_ && &line != &lines_[paragraph_.lines[0]];
  };
  is_justified_column_ =
      column_right_ && 5 * most >= 3 * long_ones && std::ranges::any_of(lines_, begins_with_text);
  // A title that runs across it does not stand in it.
  if (column_right_ && std::ranges::any_of(paragraph_.lines, [&](size_t i) {
        return lines_[i].right > *column_right_ + size_;
      }))
    column_right_.reset();
}

/// Letters of other scripts may be much larger than those beside them, with signs above and below.
std::vector<pdf::Rect> Room::large_letters(const Line& line) const {
  constexpr double large = 1.2, with_signs = 1.4;
  std::vector<pdf::Rect> boxes;
  for (const size_t glyph : line.glyphs)
    if (const double size = page_.shown[page_.glyphs[glyph].shown].size; size > large * line.size) {
      Line letter = line;
      letter.left = text_edit::left_of(page_, line, glyph);
      letter.right = text_edit::right_of(page_, line, glyph);
      letter.size = with_signs * size;
      boxes.push_back(content::bounds(turn_, letter.box()));
    }
  return boxes;
}

/// Large letters that run across the page, as "DRAFT" does: all texts may lie over them.
bool Room::is_watermark(const Line& line) const {
  constexpr double large = 2.5, slanted = 0.1;
  const Line& own = lines_[paragraph_.lines[0]];
  const double along = std::abs(dot(line.along, own.along));
  if (line.size > large * size_ && along > slanted && along < 1 - slanted) return true;
  // A picture may be drawn with the letters of a font, and have the text on it.
  constexpr double huge = 8;
  return line.size > huge * size_ && along > 1 - slanted && line.text[0] == unreadable &&
         line.left < own.left && line.right > own.right && line.base < own.base &&
         line.base + 0.5 * line.size > own.base + size_;
}

/// The next line of a label, however close, is no limit of a sum: it begins at the same place or
/// has several words.
bool Room::reads_alone(const Line& line) const {
  constexpr size_t shortest = 4;
  size_t letters = 0, longest = 0;
  for (const char32_t c : line.text) {
    letters = u_isUAlphabetic(static_cast<UChar32>(c)) ? letters + 1 : 0;
    longest = std::max(longest, letters);
  }
  if (longest >= shortest && (line.text.contains(U' ') ||
                              std::abs(line.left - lines_[paragraph_.lines[0]].left) < 0.1 * size_))
    return true;
  // The raised number of the next note belongs to its first word.
  constexpr double near = 0.35, small = 0.85, least = 0.15, highest = 0.6;
  constexpr size_t long_line = 20;
  return line.text.find_first_not_of(U"0123456789") == line.text.npos &&
         std::ranges::any_of(lines_, [&](const Line& other) {
           const double lift = line.base - other.base;
           return !other.hidden && (other.along - line.along).length() < 0.01 &&
                  line.size < small * other.size && other.text.size() > long_line &&
                  std::abs(other.left - line.right) < near * other.size &&
                  lift > least * other.size && lift < highest * other.size &&
                  std::ranges::none_of(paragraph_.lines,
                                       [&](size_t own) { return &lines_[own] == &other; });
         });
}

void Room::add_text(const Line& line) {
  if (is_watermark(line)) return;
  const Line& first = lines_[paragraph_.lines[0]];
  // "9  Garden" becomes "10 Garden", also in front of dots.
  const bool is_number_of_words = paragraph_.lines.size() == 1 && is_figure(first) &&
                                  line.text.size() > 1 && is_letter(line.text[0]) &&
                                  is_letter(line.text[1]) && line.left > first.right &&
                                  std::abs(line.base - first.base) < 0.1 * size_;
  const double distance = (is_number_of_words ? 0.3 : 0.6) * size_;
  std::optional<double> base;
  if (std::abs(dot(line.along, first.along)) > 0.99) base = dot(line.up, first.up) * line.base;
  const bool hangs = line.glyphs.size() == 1 && is_sign(page_, line.glyphs[0]) &&
                     hangs_down(page_, line.glyphs[0]);
  pdf::Rect box = content::bounds(turn_, line.box());
  // Rings and dots of a drawing are much lower than letters.
  constexpr std::u32string_view rings = U"◦•∘○● ";
  constexpr double ring_bottom = 0.05, ring_top = 0.45, other_row = 0.3;
  if (base && std::abs(*base - first.base) > other_row * size_ &&
      line.text.find_first_not_of(rings) == line.text.npos) {
    boxes_.push_back(
        {{box.left, *base + ring_bottom * line.size, box.right, *base + ring_top * line.size},
         0.15 * size_});
    return;
  }
  constexpr double usual_depth = 1.8;
  if (hangs && base) box.top = *base, box.bottom = *base - usual_depth * line.size;
  constexpr std::u32string_view sums = U"∑∏∐∫∮⋃⋂";
  const bool is_root = hangs && line.text.find_first_of(sums) == line.text.npos;
  boxes_.push_back({box, distance, base, hangs, reads_alone(line), is_root});
  for (const pdf::Rect& letter : large_letters(line)) boxes_.push_back({letter, distance, base});
}

/// The label of a row stands in the middle beside two lines: what lies between them is not free.
void Room::add_white_between_lines() {
  constexpr double farthest = 2.6, exact = 0.05, own_row = 0.95;
  if (paragraph_.lines.size() > 1) return;
  const Line& own = lines_[paragraph_.lines[0]];
  const auto is_beside = [&](const Line& line) {
    return !line.hidden && dot(line.along, own.along) > 0.99 &&
           std::abs(line.base - own.base) < farthest * size_ &&
           (line.left > own.right || line.right < own.left);
  };
  for (const Line& upper : lines_) {
    if (upper.base <= own.base + exact * size_ || !is_beside(upper)) continue;
    for (const Line& lower : lines_)
      if (lower.base < own.base - exact * size_ && is_beside(lower) &&
          std::abs(lower.left - upper.left) < exact * size_ &&
          std::abs(lower.size - upper.size) < exact * size_ &&
          upper.base - lower.base < farthest * upper.size &&
          // A term has a row of its own, between two explanations.
          std::min(upper.base - own.base, own.base - lower.base) < own_row * size_)
        boxes_.push_back({{upper.left, lower.base, std::min(upper.right, lower.right), upper.base},
                          0.6 * size_});
  }
}

/// What belongs to a few words of a line, and not to all of it.
void Room::find_frames() {
  constexpr double highest = 2.2, lowest = 0.8;
  const auto add = [&](const pdf::Rect& on_page, bool is_side) {
    const pdf::Rect box = content::bounds(turn_, on_page);
    if (box.height() > highest * size_ || box.height() < lowest * size_) return;
    const double reach = is_side ? 0.6 * size_ : 0;
    for (const size_t i : paragraph_.lines) {
      const Line& line = lines_[i];
      const double middle = line.base + 0.3 * line.size;
      if (box.bottom > middle || box.top < middle) continue;
      const bool is_inside =
          is_side ? box.left > line.left && box.right < line.right
                  : box.left > line.left + line.size || box.right < line.right - line.size;
      if (is_inside && box.right > line.left && box.left < line.right)
        frames_.push_back({box.left - reach, line.base, box.right + reach, middle});
    }
  };
  for (const pdf::Rect& shade : page_.shades) add(shade, false);
  // Some programs make pictures of lines and of underscores.
  constexpr double thin = 0.15, near = 0.5;
  for (const ShownPicture& picture : page_.pictures) {
    const pdf::Rect box = content::bounds(turn_, picture.box());
    if (box.height() > thin * size_) continue;
    for (const size_t i : paragraph_.lines)
      if (const Line& line = lines_[i]; std::abs(box.top - line.base) < near * line.size &&
                                        box.left > line.left && box.right < line.right)
        frames_.push_back({box.left - near * size_, line.base, box.right + near * size_, box.top});
  }
  // A blank to fill in, where a line ends or begins.
  const auto add_blank = [&](const pdf::Rect& box) {
    for (size_t i = 0; i < paragraph_.lines.size(); ++i) {
      const Line& line = lines_[paragraph_.lines[i]];
      const double reach = line.size;
      if (std::abs(box.top - line.base) > near * line.size || box.width() < near * line.size)
        continue;
      const bool ends =
          i + 1 < paragraph_.lines.size() && box.left > line.right && box.left < line.right + reach;
      // The edge of the cell in front of this one begins much farther to the left.
      constexpr double indent = 3;
      const bool begins = i > 0 && box.right < line.left && box.right > line.left - reach &&
                          box.left > lines_[paragraph_.lines[i - 1]].left - indent * reach;
      if (ends) frames_.push_back({line.right - reach, line.base, box.right, box.top});
      if (begins) frames_.push_back({box.left, line.base, line.left + reach, box.top});
    }
  };
  for (const Obstacle& obstacle : page_.obstacles)
    if (obstacle.kind == Obstacle::Kind::Rule && !obstacle.unseen &&
        obstacle.box.width() != obstacle.box.height()) {
      const pdf::Rect box = content::bounds(turn_, obstacle.box);
      box.height() > box.width() ? add(obstacle.box, true) : add_blank(box);
    }
}

/// Two lines that are as long as each other, with the text between them, are the upper and lower
/// edge of a table, or the sides of a frame. It may be open where the page ends.
void Room::find_surroundings(const pdf::Rect& own) {
  constexpr double same = 1;
  const double slack = 0.3 * size_, overrun = 1.2 * size_;
  std::vector<pdf::Rect> lying, standing;
  for (const Obstacle& obstacle : page_.obstacles) {
    if (obstacle.white ||
        (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge))
      continue;
    const pdf::Rect box = content::bounds(turn_, obstacle.box);
    (box.width() > box.height() ? lying : standing).push_back(box);
  }
  join_pieces(lying);

  const auto lies_over = [&](const pdf::Rect& box) {
    return box.left < own.left + slack &&
           box.right > std::max(own.right - overrun, (own.left + own.right) / 2);
  };
  // The lower edge of one box and the upper edge of the next have nothing between them.
  const auto belongs_to_box = [&](const pdf::Rect& edge, bool above) {
    const double at = (edge.bottom + edge.top) / 2;
    bool is_corner = false;
    for (const pdf::Rect& side : standing) {
      if (std::min(std::abs(side.left - edge.left), std::abs(side.right - edge.right)) > same ||
          side.bottom > at + same || side.top < at - same)
        continue;
      const bool goes_up = side.top > at + same, goes_down = side.bottom < at - same;
      if (above ? goes_up : goes_down) return true;
      is_corner = true;
    }
    return !is_corner;
  };
  std::vector<pdf::Rect> above, below;
  for (const pdf::Rect& box : lying) {
    if (!lies_over(box) || box.right >= inside_.right) continue;
    if (box.bottom > own.top - slack) above.push_back(box);
    if (box.top < own.bottom + slack) below.push_back(box);
  }
  const auto is_as_long = [&](const pdf::Rect& a, const pdf::Rect& b) {
    return std::abs(a.left - b.left) < same && std::abs(a.right - b.right) < same;
  };
  for (const pdf::Rect& upper : above) {
    if (upper.right >= inside_.right) continue;
    const auto is_nearer = [&](const pdf::Rect& box) {
      return box.bottom < upper.bottom && is_as_long(box, upper);
    };
    const pdf::Rect* lower = nullptr;
    for (const pdf::Rect& box : below)
      if (is_as_long(box, upper) && (!lower || box.bottom > lower->bottom)) lower = &box;
    // A tight box underlines nothing, however close its edges are to the text.
    const auto has_side_at = [&](double pdf::Rect::*end) {
      return std::ranges::any_of(standing, [&](const pdf::Rect& side) {
        return std::abs(side.*end - upper.*end) < same && side.top > upper.bottom - same &&
               side.bottom < lower->top + same;
      });
    };
    const auto is_underline = [&](const pdf::Rect& edge) {
      return underlines_text(edge) &&
             !(has_side_at(&pdf::Rect::left) && has_side_at(&pdf::Rect::right));
    };
    if (!lower || std::ranges::any_of(above, is_nearer) || is_underline(upper) ||
        is_underline(*lower) || !belongs_to_box(upper, false) || !belongs_to_box(*lower, true))
      continue;
    // What stands between two tables has no sides and much room.
    constexpr double much = 2;
    const bool has_side = std::ranges::any_of(standing, [&](const pdf::Rect& side) {
      return side.bottom < own.bottom && side.top > own.top &&
             std::min(std::abs(side.left - upper.left), std::abs(side.right - upper.right)) < size_;
    });
    if (!has_side && std::max(upper.bottom - own.top, own.bottom - lower->top) > much * size_)
      continue;
    // Lines below the head and above the foot of a page.
    constexpr double nearly_all = 0.7;
    if (upper.bottom - lower->top > nearly_all * area_.height()) continue;
    inside_.left = std::min(upper.left, own.left), inside_.right = std::max(upper.right, own.right);
    // The sides of a box with round corners stand a little further out.
    for (const pdf::Rect& side : standing) {
      if (side.bottom > own.top || side.top < own.bottom) continue;
      if (side.left > upper.right && side.left < upper.right + size_)
        inside_.right = std::max(inside_.right, side.left);
      if (side.right < upper.left && side.right > upper.left - size_)
        inside_.left = std::min(inside_.left, side.right);
    }
  }
  // Every other row of a table may have a colour.
  std::vector<pdf::Rect> rows;
  for (const pdf::Rect& shade : page_.shades)
    if (const pdf::Rect box = content::bounds(turn_, shade);
        lies_over(box) && box.bottom > own.bottom - 2.5 * size_ && box.top < own.top + 2.5 * size_)
      rows.push_back(box);
  for (const pdf::Rect& upper : rows)
    if (upper.bottom > own.top - slack && std::ranges::any_of(rows, [&](const pdf::Rect& lower) {
          return lower.top < own.bottom + slack && is_as_long(lower, upper);
        })) {
      inside_.left = std::max(inside_.left, std::min(upper.left, own.left));
      inside_.right = std::min(inside_.right, std::max(upper.right, own.right));
    }
  const auto stands_beside = [&](const pdf::Rect& box) {
    return box.top > own.top - slack && box.bottom < own.bottom + slack;
  };
  // The last row of a table that is open at its outer side ends where the line between its cells
  // does.
  constexpr double widest_margin = 1.5;
  const auto hangs_from_row = [&](const pdf::Rect& side) {
    return own.left - side.right < widest_margin * size_ &&
           std::ranges::any_of(lying, [&](const pdf::Rect& row) {
             return lies_over(row) && row.left < side.left - size_ &&
                    std::abs((row.bottom + row.top) / 2 - side.top) < 2 * same;
           });
  };
  for (const pdf::Rect& left : standing)
    if (left.right < own.left + slack && stands_beside(left) && left.bottom > inside_.bottom &&
        (hangs_from_row(left) || std::ranges::any_of(standing, [&](const pdf::Rect& right) {
           return right.left > std::max(own.right - overrun, (own.left + own.right) / 2) &&
                  std::abs(right.bottom - left.bottom) < same &&
                  std::abs(right.top - left.top) < same;
         })))
      inside_.bottom = std::min(left.bottom, own.bottom);
}

bool Room::underlines_text(const pdf::Rect& rule) const {
  return std::ranges::any_of(lines_, [&](const Line& line) {
    const pdf::Rect box = content::bounds(turn_, line.box());
    const double slack = 0.3 * line.size;
    return std::abs(box.left - rule.left) < slack && std::abs(box.right - rule.right) < slack &&
           rule.top > box.bottom - slack && rule.bottom < box.top;
  });
}

/// Colours behind all lines, as of a marker pen, or pictures.
void Room::find_backgrounds() {
  const auto has_them = [&](size_t i) {
    const Line& line = lines_[i];
    return has_background(line.left, line.base) && has_background(line.right, line.base);
  };
  for (const pdf::Rect& shade : page_.shades) backgrounds_.push_back(content::bounds(turn_, shade));
  if (std::ranges::all_of(paragraph_.lines, has_them)) return;
  backgrounds_.clear();
  for (const ShownPicture& picture : page_.pictures)
    backgrounds_.push_back(
        content::bounds(turn_, content::common_part(picture.box(), picture.clip)));
  if (!std::ranges::all_of(paragraph_.lines, has_them)) backgrounds_.clear();
}

bool Room::is_on_colour(double x, double y) const {
  const Line& line = lines_[paragraph_.lines[0]];
  const size_t text = page_.glyphs[line.glyphs[0]].shown;
  const Cover* ground = page_.ground_of(text, line.place(x, y));
  return ground && !ground->white;
}

/// Text on a block of colour does not grow out of it.
void Room::stay_on_block(const pdf::Rect& own) {
  constexpr double least = 3, most_of_page = 0.7;
  const Line& last = lines_[paragraph_.lines.back()];
  const size_t text = page_.glyphs[last.glyphs[0]].shown;
  const Place middle = last.place((last.left + last.right) / 2, last.base + 0.3 * last.size);
  const Cover* block = page_.ground_of(text, middle);
  if (!block || block->white) return;
  const pdf::Rect box = content::bounds(turn_, block->box);
  if (box.height() > least * size_ && box.height() < most_of_page * area_.height() &&
      box.left < own.left && box.right > own.right && box.bottom < own.bottom && box.top > own.top)
    inside_.bottom = std::max(inside_.bottom, box.bottom);
}

/// White letters cannot be seen beside the colour that they stand on.
void Room::find_ground() {
  constexpr int bright = 0xe0;
  const auto is_white = [&](const Line& line) {
    const std::string& fill = page_.shown[page_.glyphs[line.glyphs[0]].shown].fill;
    if (fill.empty()) return false;
    const content::marks::Colour colour = seen_colour(fill);
    return std::min({colour.red, colour.green, colour.blue}) >= bright;
  };
  is_white_on_colour_ = std::ranges::all_of(paragraph_.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const double middle = line.base + 0.3 * line.size;
    return is_white(line) && is_on_colour(line.left, middle) && is_on_colour(line.right, middle);
  });
}

bool Room::has_background(double at, double base) const {
  const double slack = 0.3 * size_, middle = base + 0.3 * size_;
  return std::ranges::any_of(backgrounds_, [&](const pdf::Rect& box) {
    return box.left < at + slack && box.right > at - slack && box.bottom < middle &&
           box.top > middle;
  });
}

bool Room::is_outside(double left, double right, double base) const {
  const double slack = 0.3 * size_;
  if (!backgrounds_.empty() && !(has_background(left, base) && has_background(right, base)))
    return true;
  if (is_white_on_colour_)
    for (const double y : {base - 0.1 * size_, base + small_letters * size_})
      if (!is_on_colour(left, y) || !is_on_colour(right, y)) return true;
  return left < inside_.left - slack || right > inside_.right + slack ||
         base < inside_.bottom - 0.1 * size_;
}

/// No half of a fraction is wider than the line between them.
void Room::find_fraction(const pdf::Rect& own) {
  constexpr double exact = 0.15, close = 1.6, thick = 0.12;
  if (paragraph_.lines.size() > 1) return;
  const auto is_in_middle = [&](const pdf::Rect& bar, double left, double right) {
    return left > bar.left - exact * size_ && right < bar.right + exact * size_ &&
           std::abs(left + right - bar.left - bar.right) < 2 * exact * size_;
  };
  // Or behind a root or a bracket.
  constexpr double high = 2.4;
  const auto ends_there = [&](const pdf::Rect& bar) {
    return paragraph_.is_formula && own.left > bar.left - exact * size_ &&
           std::abs(own.right - bar.right) < exact * size_;
  };
  for (const Obstacle& obstacle : page_.obstacles) {
    const pdf::Rect bar = content::bounds(turn_, obstacle.box);
    if (obstacle.kind != Obstacle::Kind::Rule || bar.height() > thick * size_ ||
        !(is_in_middle(bar, own.left, own.right) || ends_there(bar)))
      continue;
    // Two links below each other: both are underlined.
    const auto is_underlined = [&](double left, double right, double at) {
      constexpr double near = 0.05;
      return std::ranges::any_of(page_.obstacles, [&](const Obstacle& other) {
        const pdf::Rect rule = content::bounds(turn_, other.box);
        return other.kind == Obstacle::Kind::Rule && std::abs(rule.top - at) < near * size_ &&
               std::abs(rule.left - left) < exact * size_ &&
               std::abs(rule.right - right) < exact * size_;
      });
    };
    const auto are_links = [&](const Line& line) {
      const double below = std::max(line.base, own.bottom) - bar.top;
      return is_underlined(line.left, line.right, line.base - below) &&
             is_underlined(own.left, own.right, own.bottom - below);
    };
    const auto is_other_half = [&](const Line& line) {
      const bool is_below = line.base < bar.bottom;
      return dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 && !line.hidden &&
             is_below != (own.bottom < bar.bottom) &&
             std::abs(line.base - own.bottom) < (ends_there(bar) ? high : close) * size_ &&
             is_in_middle(bar, line.left, line.right) && !are_links(line);
    };
    // One of them is as wide as the line.
    const auto half = std::ranges::find_if(lines_, is_other_half);
    if (half == lines_.end()) continue;
    // Two links below each other are underlined both.
    const double upper = std::max(half->base, own.bottom), lower = std::min(half->base, own.bottom);
    if (std::ranges::any_of(page_.obstacles, [&](const Obstacle& other) {
          const pdf::Rect line = content::bounds(turn_, other.box);
          return other.kind == Obstacle::Kind::Rule && line.height() < thick * size_ &&
                 std::abs(line.left + line.right - bar.left - bar.right) < 2 * exact * size_ &&
                 std::abs((upper - bar.top) - (lower - line.top)) < exact * size_;
        }))
      continue;
    inside_.left = std::max(inside_.left, bar.left);
    inside_.right = std::min(inside_.right, bar.right);
  }
}

/// The label of a ball, which may be painted with many circles, does not grow out of the largest.
void Room::stay_in_round(const pdf::Rect& own) {
  constexpr double exact = 0.15, highest = 12;
  pdf::Rect ball;
  for (const pdf::Rect& it : page_.rounds)
    if (const pdf::Rect round = content::bounds(turn_, it);
        round.left < own.left && round.right > own.right && round.bottom < own.bottom &&
        round.top > own.top && round.height() < highest * size_ && round.width() > ball.width() &&
        std::abs(round.left + round.right - own.left - own.right) < 2 * exact * size_)
      ball = round;
  if (!(ball.width() > 0)) return;
  inside_.left = std::max(inside_.left, ball.left);
  inside_.right = std::min(inside_.right, ball.right);
}

/// Cells of one row, and the rest of a line behind a wide gap. What stands in another column begins
/// where more lines do.
void Room::find_neighbours(const pdf::Rect& own) {
  constexpr double widest_gap = 1.4, closest = 0.35, beside = 0.6;
  const Line& first = lines_[paragraph_.lines[0]];
  const auto runs_along = [&](const Line& line) {
    return !line.hidden && dot(line.along, first.along) > 0.99;
  };
  const auto begins_column = [&](const Line& line) {
    return std::ranges::any_of(lines_, [&](const Line& other) {
      return &other != &line && runs_along(other) && std::abs(other.left - line.left) < 0.2 * size_;
    });
  };
  // Beside a note at the foot of the page, in larger letters.
  const auto is_page_number = [&](const Line& line) {
    return line.size > 1.1 * first.size &&
           line.text.find_first_not_of(U"0123456789") == line.text.npos;
  };
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    if (!runs_along(line) || is_page_number(line) ||
        std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end())
      continue;
    for (const size_t own_line : paragraph_.lines) {
      const Line& before = lines_[own_line];
      // What stands beside one of its lines is the next column for all of them.
      if (paragraph_.lines.size() > 1 && line.left > own.right &&
          std::abs(before.base - line.base) < beside * size_)
        next_column_ = std::min(next_column_, line.left - closest * size_);
      if (std::abs(before.base - line.base) > 0.1 * size_ || line.left < before.right) continue;
      if (line.left < own.right - size_ ||
          (line.left < before.right + widest_gap * size_ && !begins_column(line)))
        shared_bases_.push_back(before.base);
    }
  }
}

bool Room::is_beside_text(double right, double base) const {
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    return box.base && std::abs(*box.base - base) < 0.5 * size_ && box.box.left > right &&
           box.box.left < own_right_ - size_;
  });
}

bool Room::goes_on() const {
  const Line& line = lines_[paragraph_.lines[0]];
  const pdf::Rect own = content::bounds(turn_, line.box());
  constexpr double least_overlap = 0.2;
  const auto ends_here = [&](const Line& other) {
    const bool is_large = other.glyphs.size() == 1 && is_large_sign(other.glyphs[0]);
    pdf::Rect box = content::bounds(turn_, other.box());
    if (is_large) box.bottom -= deepest_sign * other.size;
    // Small figures may stand between an integral and what follows, and a blank behind them.
    constexpr double small = 0.8, word_gap = 0.5;
    const double close = is_large ? 1.6 : other.size < small * line.size ? word_gap : 0.3;
    const double overlap = std::min(box.top, own.top) - std::max(box.bottom, own.bottom);
    return &other != &line && !other.hidden && dot(other.along, line.along) > 0.99 &&
           std::abs(own.left - box.right) < close * line.size &&
           overlap > least_overlap * std::min(line.size, other.size) &&
           // Names that fill their boxes nearly touch the next one's.
           !has_side_between(page_, line, box.right, own.left);
  };
  return std::ranges::any_of(lines_, ends_here) ||
         (!has_minus_ && std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
           return is_minus(line, content::bounds(turn_, obstacle.box));
         }));
}

bool Room::has_neighbours(size_t glyph) const {
  const double base = base_of(glyph);
  return std::ranges::any_of(shared_bases_,
                             [&](double shared) { return std::abs(shared - base) < 0.4 * size_; });
}

template <class Use>
void Room::for_each_beside(double base, Use use) const {
  for (const Box& box : boxes_) {
    // Few letters are as high as a line.
    const double top = box.base ? *box.base + 0.8 * (box.box.top - *box.base) : box.box.top;
    if (top > base - 0.1 * size_ && box.box.bottom < base + 0.65 * size_) use(box);
  }
}

/// Wide brackets and other signs of neighbours may lie over the end of a text.
bool Room::reaches_in(double start, double end, double from) const {
  return start >= from - 0.6 * size_ && end > from;
}

/// A fraction stands inside of its formula: there is no room beside it at all.
bool Room::lies_across(const Box& box, double base, double at) const {
  constexpr double closest_line = 0.75;
  return box.base && std::abs(*box.base - base) < closest_line * size_ &&
         box.box.left < at - size_ && box.box.right > at + size_;
}

double Room::right_end(double base, double from, double wanted) const {
  double end = std::min({wanted, area_.right - edge_, std::max(inside_.right, from)});
  end = std::min({end, border_right_, next_column_});
  for_each_beside(base, [&](const Box& box) {
    if (box.box.left >= from - 0.1 * size_ || reaches_in(box.box.left, box.box.right, from))
      end = std::min(end, box.box.left - box.distance);
    if (lies_across(box, base, from)) end = from;
  });
  return std::max(end, from);
}

double Room::left_end(double base, double from, double wanted) const {
  const double farthest = std::max({wanted, area_.left + edge_, border_left_});
  double end = farthest, closest = farthest;
  for_each_beside(base, [&](const Box& box) {
    if (box.box.right <= from + 0.1 * size_ || reaches_in(-box.box.right, -box.box.left, -from)) {
      end = std::max(end, box.box.right + box.distance);
      closest = std::max(closest, box.box.right + std::min(box.distance, 0.35 * size_));
    }
    if (lies_across(box, base, from)) end = closest = from;
  });
  return std::min({end, std::max(closest, first_of_column(base)), from});
}

double Room::free_beside(double base, double left, double right) const {
  constexpr double to_text = 0.35, to_line = 0.05;
  double side =
      std::min({area_.right - right, left - area_.left, border_right_ - right, next_column_ - right,
                left - border_left_, inside_.right - right, left - inside_.left});
  for_each_beside(base, [&](const Box& box) {
    const bool is_behind = box.box.left + box.box.right > left + right;
    const double gap = is_behind ? box.box.left - right : left - box.box.right;
    // But not closer to the side of its frame.
    const bool is_side = !box.base && box.box.height() > size_;
    const double closest = is_side ? box.distance : (box.base ? to_text : to_line) * size_;
    side = std::min(side, gap - std::min(box.distance, closest));
  });
  return std::max(side, 0.);
}

/// Where the longest of the numbers above and below begins, which end where this one does.
double Room::first_of_column(double base) const {
  constexpr double around = 15, exact = 0.05;
  double left = INFINITY;
  if (paragraph_.lines.size() > 1) return left;
  const Line& own = lines_[paragraph_.lines[0]];
  for (const Line& line : lines_)
    if (!line.hidden && dot(line.along, own.along) > 0.99 &&
        std::abs(line.base - base) < around * size_ &&
        std::abs(line.right - own.right) < exact * size_ &&
        std::abs(line.size - size_) < exact * size_ && line.text.find(U' ') == line.text.npos)
      left = std::min(left, line.left);
  return left;
}

bool Room::is_in_middle(double base, double left, double right) const {
  constexpr double farthest = 8, exact = 0.35;
  constexpr double longest_label = 15;
  const bool is_label = right - left < longest_label * size_;
  if (begins_column(base, left, is_label ? 0 : 2)) return false;
  // Others around it begin where it does, and end elsewhere.
  constexpr double around = 6, same = 0.05, clearly = 0.4;
  if (std::ranges::any_of(lines_, [&](const Line& line) {
        const double distance = std::abs(line.base - base);
        return !line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
               distance > 0.5 * size_ && distance < around * size_ &&
               std::abs(line.left - left) < same * size_ &&
               std::abs(line.right - right) > clearly * size_;
      }))
    return false;
  const double from = left_end(base, left, -INFINITY), to = right_end(base, right, INFINITY);
  // A line that fills the page is as far from both of its edges, too.
  if (from <= area_.left + size_ && to >= area_.right - size_) return false;
  const double before = left - from, after = to - right;
  return std::max(before, after) < farthest * size_ && std::abs(before - after) < exact * size_;
}

bool Room::is_in_middle_of_box() const {
  constexpr double farthest = 4, exact = 0.5;
  const Line &first = lines_[paragraph_.lines.front()], &last = lines_[paragraph_.lines.back()];
  const double middle = (first.left + first.right) / 2, top = first.base + capitals * size_;
  double above = INFINITY, below = INFINITY;
  for (const Box& box : boxes_) {
    if (box.base || box.box.left > middle || box.box.right < middle) continue;
    if (box.box.bottom > first.base) above = std::min(above, box.box.bottom - top);
    if (box.box.top < first.base) below = std::min(below, last.base - box.box.top);
  }
  return std::max(above, below) < farthest * size_ && std::abs(above - below) < exact * size_;
}

/// What stands upright in front of `left`, and behind the text.
std::pair<double, double> Room::sides_around(double left) const {
  const double base = lines_[paragraph_.lines[0]].base;
  double from = -INFINITY, to = INFINITY;
  for (const Box& box : boxes_) {
    if (box.base || box.box.height() < box.box.width() || box.box.bottom > base ||
        box.box.top < base + small_letters * size_)
      continue;
    if (box.box.right <= left) from = std::max(from, box.box.right);
    if (box.box.left >= own_right_) to = std::min(to, box.box.left);
  }
  return {from, to};
}

std::optional<std::pair<double, double>> Room::edges_of_cell() const {
  constexpr double usual = 0.3;
  const auto [from, to] = sides_around(own_left_);
  if (!std::isfinite(from) || !std::isfinite(to)) return std::nullopt;
  // A text that stands at one side tells how far they all keep from it.
  constexpr double widest = 2.5;
  const auto [near, far] = std::minmax({own_left_ - from, to - own_right_});
  const bool is_at_side = near < widest * size_ && 2 * near < far;
  const double padding = is_at_side ? near : std::min(near, usual * size_);
  return std::pair(from + padding, to - padding);
}

/// In a frame, or on the colour of a menu, a text keeps the same distance from both sides.
double Room::margin_in_frame(double left) const {
  constexpr double widest = 4;
  const auto [from, to] = sides_around(left);
  const double before = left - from;
  return before < widest * size_ ? std::max(to - before, own_right_) : INFINITY;
}

std::pair<double, double> Room::ends_of_entries() const {
  constexpr double around = 15;
  const Line& own = lines_[paragraph_.lines[0]];
  const double wall = own_left_ - gap_before(own.base, own_left_, INFINITY);
  std::pair ends(own_left_, own_right_);
  for (const Line& line : lines_)
    if (!line.hidden && dot(line.along, own.along) > 0.99 && line.left > wall &&
        line.left < own_right_ && line.right > own_left_ &&
        std::abs(line.base - own.base) < around * size_)
      ends = {std::min(ends.first, line.left), std::max(ends.second, line.right)};
  return ends;
}

double Room::usual_margin(double left) const {
  if (column_right_) return *column_right_;
  if (const double margin = margin_in_frame(left); margin < INFINITY) return margin;
  // A label that a line leads to is part of a drawing, which has none.
  constexpr double touches = 0.5, thin = 0.2, lowest = 0.15;
  const double base = lines_[paragraph_.lines[0]].base;
  if (std::ranges::any_of(boxes_, [&](const Box& it) {
        return !it.base && it.box.height() < thin * size_ && it.box.width() > size_ &&
               std::abs(it.box.right - left) < touches * size_ &&
               it.box.bottom > base + lowest * size_ && it.box.top < base + capitals * size_;
      }))
    return area_.right - size_;
  // Texts in the middle say nothing about the margins.
  constexpr double widest = 0.2;
  double margin = left - area_.left;
  if (margin > widest * area_.width())
    margin = std::min(text_left_ - area_.left, widest * area_.width());
  return std::max(text_right_, area_.right - std::max(margin, 2 * size_));
}

double Room::farthest_margin() const {
  constexpr double a_little = 0.3, widest = 0.12;
  if (is_typewritten(page_, lines_[paragraph_.lines[0]])) return INFINITY;
  if (column_right_)
    return is_justified_column_ ? std::max(*column_right_, own_right_)
                                : *column_right_ + a_little * size_;
  if (has_margin()) return text_right_ + a_little * size_;
  if (paragraph_.alignment == Alignment::Center) return INFINITY;
  // Elsewhere half of the margin remains.
  const double margin = std::min(text_left_ - area_.left, widest * area_.width());
  return std::max({area_.right - margin / 2, text_right_, own_right_});
}

/// Two long lines that end at the very same place, which no other passes. But a title may.
bool Room::has_margin() const {
  constexpr double shortest = 15, exact = 0.05;
  constexpr long several = 2;
  const Line& own = lines_[paragraph_.lines[0]];
  if (paragraph_.alignment == Alignment::Center) return false;
  return std::ranges::count_if(lines_, [&](const Line& line) {
           return dot(line.along, own.along) > 0.99 && !line.hidden &&
                  line.right - line.left > shortest * line.size &&
                  std::abs(line.right - text_right_) < exact * size_;
         }) >= several;
}

double Room::usual_beginning() const {
  constexpr double widest = 0.12;
  if (is_drawing(page_, lines_[paragraph_.lines[0]])) return area_.left + edge_;
  return area_.left +
         std::max(std::min(text_left_ - area_.left, widest * area_.width()), 2 * size_);
}

std::optional<double> Room::right_below_rule() const {
  constexpr double farthest = 4, exact = 0.1, thin = 0.3;
  const double top = lines_[paragraph_.lines[0]].base;
  for (const Box& box : boxes_)
    if (const pdf::Rect& rule = box.box;
        !box.base && rule.height() < thin * size_ && rule.bottom > top &&
        rule.bottom < top + farthest * size_ && rule.right > own_right_ &&
        std::abs(rule.left + rule.right - own_left_ - own_right_) < 2 * exact * size_)
      return rule.right;
  return std::nullopt;
}

double Room::margin_of_titles() const {
  if (const auto right = right_below_rule()) return *right;
  if (is_drawing(page_, lines_[paragraph_.lines[0]])) return area_.right - edge_;
  constexpr double usual = 0.12;
  return std::max(text_right_, area_.right - usual * area_.width());
}

bool Room::is_free(double left, double right, double bottom, double top) const {
  if (bottom < area_.bottom + 0.5 * size_) return false;
  const auto meets = [&](const pdf::Rect& box) {
    return box.left < right && box.right > left && box.bottom < top && box.top > bottom;
  };
  return std::ranges::none_of(boxes_, meets, &Box::box) && std::ranges::none_of(above_, meets);
}

bool Room::has_text_below(double left, double right, double old, double bottom) const {
  constexpr double lower = 0.7;
  return std::ranges::any_of(boxes_, [&](const Box& text) {
    return text.base && *text.base < old - lower * size_ && text.box.top > bottom &&
           text.box.left < right && text.box.right > left;
  });
}

bool Room::is_header_above(double left, double last, double leading) const {
  const Line& own = lines_[paragraph_.lines[0]];
  const auto stands_above = [&](const Line& line) {
    return dot(line.along, own.along) > 0.99 && line.base > own.base + 0.5 * size_;
  };
  return std::ranges::none_of(lines_, stands_above) && runs_into_next(left, last, leading);
}

bool Room::is_part_of_header() const {
  constexpr double far = 2.2, exact = 0.1;
  constexpr long several = 2;
  const Line& own = lines_[paragraph_.lines[0]];
  long beside = 0;
  for (const Line& line : lines_) {
    if (&line == &own || dot(line.along, own.along) < 0.99) continue;
    const double lower = own.base - line.base;
    if (std::abs(lower) < exact * size_)
      ++beside;
    else if (lower < -0.5 * size_ || (lower > 0.5 * size_ && lower < far * size_))
      return false;
  }
  return beside >= several;
}

bool Room::runs_into_next(double left, double last, double leading) const {
  constexpr double close = 1.25, exact = 0.1;
  const auto font_of = [&](size_t glyph) {
    return pdf::fonts::family_key(page_.shown[page_.glyphs[glyph].shown].state.font->name());
  };
  const Line& own = lines_[paragraph_.lines[0]];
  // It may begin with a name in another font, a little further in on a ground of its own.
  constexpr double ground = 0.6;
  const auto looks_the_same = [&](const Line& line) {
    const double in = (line.left - left) / size_;
    const std::string font = font_of(own.glyphs[0]);
    return std::abs(in) < exact
               ? std::ranges::any_of(line.glyphs, [&](size_t it) { return font_of(it) == font; })
               : in > 0 && in < ground && font_of(line.glyphs[0]) != font &&
                     font_of(line.glyphs.back()) == font;
  };
  const auto is_parted = [&](double base) {
    return std::ranges::any_of(drawn_, [&](const Drawn& it) {
      return !it.is_area && it.box.width() > it.box.height() && it.box.top < last + size_ &&
             it.box.bottom > base && it.box.left < left + size_ && it.box.right > left + size_;
    });
  };
  return std::ranges::any_of(lines_, [&](const Line& line) {
    const double below = last - line.base;
    return dot(line.along, own.along) > 0.99 && below > 0 && below < close * leading &&
           !has_marker(line) && std::abs(line.size - size_) < exact * size_ &&
           looks_the_same(line) && !is_parted(line.base);
  });
}

bool Room::takes_white(double left, double right, double old, double last, double leading,
                       bool ends_short) const {
  constexpr double blank_line = 1.5, capitals = 0.75, depth = 0.2, apart = 0.3;
  const Line* next = nullptr;
  for (const Line& line : lines_)
    if (dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 && !line.hidden &&
        line.base < old - 0.1 * size_ && (!next || line.base > next->base) && line.left < right &&
        line.right > left)
      next = &line;
  // Numbers and bullets part texts, too, but not from a heading.
  constexpr double larger = 1.05;
  const auto font_of = [&](const Line& line) {
    return page_.shown[page_.glyphs[line.glyphs.back()].shown].state.font;
  };
  const bool is_item = next && has_marker(*next) && next->size < larger * size_ &&
                       font_of(*next) == font_of(lines_[paragraph_.lines[0]]);
  if (!next || is_item || old - next->base < blank_line * leading) return false;
  // Nor does a short last line part a text from one.
  if (ends_short && next->size < larger * size_) return false;
  // So does the lower edge of a cell.
  if (edges_of_cell() && std::ranges::any_of(drawn_, [&](const Drawn& it) {
        return !it.is_area && it.box.width() > it.box.height() && it.box.top < last &&
               it.box.bottom > next->base && it.box.left < left && it.box.right > right;
      }))
    return false;
  const double white = last - next->base - depth * size_ - capitals * next->size;
  return white < leading - (depth + capitals) * size_ + apart * next->size;
}

double Room::left_of(size_t glyph) const {
  return dot({turn_.a, turn_.c}, page_.glyphs[glyph].origin);
}

double Room::right_of(size_t glyph) const {
  return left_of(glyph) + page_.glyphs[glyph].width;
}

double Room::base_of(size_t glyph) const {
  return dot({turn_.b, turn_.d}, page_.glyphs[glyph].origin);
}

bool Room::is_large_sign(size_t glyph) const {
  const std::u32string& text = page_.glyphs[glyph].text;
  return (text.empty() || !u_isalnum(static_cast<UChar32>(text.front()))) &&
         hangs_down(page_, glyph);
}

bool Room::lies_over_letters(size_t glyph) const {
  constexpr double high = 0.5, shared = 0.5;
  const std::u32string& text = page_.glyphs[glyph].text;
  if (!text.empty() && u_isalnum(static_cast<UChar32>(text.front()))) return false;
  const double left = left_of(glyph), right = right_of(glyph), base = base_of(glyph);
  const auto is_below = [&](size_t other) {
    const std::u32string& letter = page_.glyphs[other].text;
    const double from = left_of(other), to = right_of(other);
    return !letter.empty() && u_isalnum(static_cast<UChar32>(letter.front())) &&
           std::abs(base_of(other) - base) < high * size_ &&
           std::min(to, right) - std::max(from, left) > shared * (to - from);
  };
  for (size_t i = 0; i < lines_.size(); ++i)
    if (!lines_[i].hidden && std::ranges::find(paragraph_.lines, i) == paragraph_.lines.end() &&
        std::ranges::any_of(lines_[i].glyphs, is_below))
      return true;
  return false;
}

/// Small boxes that are drawn among the words, such as "■". If some lie on letters, too, they are a
/// pattern behind the text.
void Room::add_signs_between_letters() {
  constexpr double narrowest = 0.15, widest = 1.1, lowest = 0.4, highest = 1, level = 0.15,
                   slack = 0.1;
  std::vector<pdf::Rect> signs;
  for (const pdf::Rect& figure : page_.figures) {
    const pdf::Rect box = content::bounds(turn_, figure);
    if (box.width() < narrowest * size_ || box.width() > widest * size_ ||
        box.height() < lowest * size_ || box.height() > highest * size_)
      continue;
    for (const size_t i : paragraph_.lines) {
      const Line& line = lines_[i];
      if (std::abs(box.bottom - line.base) > level * size_ || line.left > box.left ||
          line.right < box.right)
        continue;
      if (std::ranges::any_of(line.glyphs, [&](size_t glyph) {
            return std::min(right_of(glyph), box.right) - std::max(left_of(glyph), box.left) >
                   slack * size_;
          }))
        return;
      signs.push_back(box);
    }
  }
  drawn_letters_.insert(drawn_letters_.end(), signs.begin(), signs.end());
}

bool Room::is_traced(size_t glyph) const {
  if (page_.is_added(glyph)) return false;
  const Glyph& letter = page_.glyphs[glyph];
  const double size = page_.shown[letter.shown].size;
  const double left = left_of(glyph), right = left + letter.width;
  const double base = base_of(glyph);
  // Or its shadow is a picture.
  const auto is_shadow = [&](const pdf::Rect& on_page) {
    constexpr double blur = 0.8, highest = 2.4;
    const pdf::Rect box = content::bounds(turn_, on_page);
    return box.height() < highest * size && box.bottom < base && box.top > base + 0.5 * size &&
           std::ranges::any_of(paragraph_.lines, [&](size_t i) {
             return std::abs(lines_[i].base - base) < 0.1 * size &&
                    std::abs(box.left - lines_[i].left) < blur * size &&
                    std::abs(box.right - lines_[i].right) < blur * size;
           });
  };
  if (std::ranges::any_of(page_.pictures, is_shadow, &ShownPicture::box) ||
      std::ranges::any_of(page_.blurs, is_shadow))
    return true;
  // The rest of its word would not follow.
  const auto touches = [&](const pdf::Rect& box) {
    constexpr double near = 0.1;
    return box.bottom > base - 0.3 * size && box.bottom < base + 0.2 * size &&
           box.top > base + 0.4 * size && box.top < base + size &&
           std::min(std::abs(box.left - right), std::abs(left - box.right)) < near * size;
  };
  if (std::ranges::any_of(drawn_letters_, touches)) return true;
  return std::ranges::any_of(traces_, [&](const pdf::Rect& box) {
    const double reach = 0.35 * letter.width;  // it may trace more letters
    return box.bottom > base - 0.35 * size && box.bottom < base + 0.1 * size &&
           box.top > base + 0.4 * size && box.left < left + reach && box.right > right - reach;
  });
}

bool Room::leaves_sign(size_t glyph, std::span<const Row> rows) const {
  constexpr double near = 0.35, into = 0.1, lowest = 0.35, highest = 0.95, exact = 0.05;
  if (page_.is_added(glyph)) return false;
  const Glyph& letter = page_.glyphs[glyph];
  const double size = page_.shown[letter.shown].size;
  const double right = left_of(glyph) + letter.width, base = base_of(glyph);
  const auto is_behind = [&](const pdf::Rect& box) {
    const bool is_raised = box.bottom > base + lowest * size && box.top < base + highest * size;
    const bool are_dots = box.width() > box.height() && std::abs(box.bottom - base) < exact * size;
    return box.left > right - into * size && box.left < right + near * size &&
           (is_raised || are_dots);
  };
  if (std::ranges::none_of(drawn_signs_, is_behind)) return false;
  return std::ranges::none_of(rows, [&](const Row& row) {
    return std::abs(row.base - base) < exact * size &&
           std::ranges::any_of(row.words, [&](const Word& word) {
             return std::ranges::any_of(word.letters, [&](const Letter& it) {
               return std::abs(word.left + it.x + it.width - right) < into * size;
             });
           });
  });
}

bool Room::is_piece_of_bracket(size_t glyph) const {
  constexpr double exact = 0.05, highest = 3;
  if (!hangs_down(page_, glyph)) return false;
  const double size = page_.shown[page_.glyphs[glyph].shown].size;
  const double left = left_of(glyph), base = base_of(glyph);
  for (size_t other = 0; other < page_.glyphs.size(); ++other)
    if (const double distance = std::abs(base_of(other) - base);
        distance > exact * size && distance < highest * size &&
        std::abs(left_of(other) - left) < exact * size && hangs_down(page_, other))
      return true;
  return false;
}

/// Small figures in the middle above or below a sum, which hangs down from its own place.
bool Room::breaks_bracket(const Row& row) const {
  constexpr double high = 1.8, slack = 0.05;
  if (paragraph_.lines.size() < 2) return false;
  const auto is_high = [&](size_t glyph) {
    const std::u32string& text = page_.glyphs[glyph].text;
    return page_.shown[page_.glyphs[glyph].shown].size > high * size_ &&
           (text.empty() || !u_isalnum(static_cast<UChar32>(text.front())));
  };
  const auto meets = [&](size_t glyph) {
    const double left = left_of(glyph), right = left + page_.glyphs[glyph].width;
    return std::ranges::any_of(row.words, [&](const Word& word) {
      const auto own = std::ranges::find(word.letters, glyph, &Letter::glyph);
      if (own != word.letters.end()) return std::abs(word.left + own->x - left) > slack * size_;
      return word.left < right - slack * size_ && word.left + word.width > left + slack * size_;
    });
  };
  return std::ranges::any_of(paragraph_.lines, [&](size_t line) {
    return std::ranges::any_of(lines_[line].glyphs,
                               [&](size_t glyph) { return is_high(glyph) && meets(glyph); });
  });
}

bool Room::has_limits(size_t glyph) const {
  constexpr double small = 0.85, reach = 0.6, above = 0.9, below = 2.8;
  if (!is_large_sign(glyph) && !takes_limits(page_, glyph)) return false;
  const double size = page_.shown[page_.glyphs[glyph].shown].size;
  const double middle = left_of(glyph) + page_.glyphs[glyph].width / 2, base = base_of(glyph);
  return std::ranges::any_of(lines_, [&](const Line& line) {
    const pdf::Rect box = content::bounds(turn_, line.box());
    const double lift = dot({turn_.b, turn_.d}, page_.glyphs[line.glyphs[0]].origin) - base;
    return !line.hidden && line.size < small * size && lift < above * size &&
           lift > -below * size && std::abs(lift) > 0.1 * size &&
           std::abs((box.left + box.right) / 2 - middle) < reach * size &&
           std::ranges::find(line.glyphs, glyph) == line.glyphs.end();
  });
}

/// A bracket that was read as a text of its own stands among these letters.
bool Room::parts_formula(double left, double right, double base) const {
  constexpr double above = 2.8;
  return std::ranges::any_of(lines_, [&](const Line& line) {
    if (line.hidden || line.glyphs.size() != 1 || !is_large_sign(line.glyphs[0]) ||
        &line == &lines_[paragraph_.lines[0]])
      return false;
    const double from = left_of(line.glyphs[0]), to = from + page_.glyphs[line.glyphs[0]].width;
    const double lift = base_of(line.glyphs[0]) - base;
    return from > left && to < right && lift > -0.5 * size_ && lift < above * size_;
  });
}

bool Room::has_accent(size_t glyph) const {
  constexpr double lowest = 0.15, highest = 0.95, of_sign = 0.6, widest = 1.6, shared = 0.5;
  const double left = left_of(glyph), width = page_.glyphs[glyph].width;
  const auto lies_over = [&](double from, double to, double lift, double most) {
    return lift > lowest * size_ && lift < most * size_ && to - from < widest * width &&
           std::min(to, left + width) - std::max(from, left) > shared * (to - from);
  };
  return std::ranges::any_of(lines_, [&](const Line& line) {
    if (line.hidden || is_large_sign(line.glyphs[0])) return false;
    const auto is_alnum = [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; };
    const pdf::Rect box = content::bounds(turn_, line.box());
    if (std::ranges::none_of(line.text, is_alnum))
      return lies_over(box.left, box.right, base_of(line.glyphs[0]) - base_of(glyph), highest);
    // Or the upper half of "≅", at the end of the text in front.
    const size_t last = line.glyphs.back();
    return last != glyph && is_sign(page_, last) &&
           lies_over(left_of(last), left_of(last) + page_.glyphs[last].width,
                     base_of(last) - base_of(glyph), of_sign);
  });
}

bool Room::touches_next(double right, double base) const {
  constexpr double close = 0.12, high = 0.5;
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    return box.base && std::abs(*box.base - base) < high * size_ &&
           std::abs(box.box.left - right) < close * size_;
  });
}

bool Room::touches_last(double left, double base) const {
  constexpr double close = 0.12, high = 0.3, of_initial = 1.5;
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    return box.base && std::abs(*box.base - base) < high * size_ &&
           std::abs(left - box.box.right) < close * size_ && box.box.height() < of_initial * size_;
  });
}

bool Room::leaves_icon(double right, double next, double base) const {
  constexpr double hole = 0.4, close = 0.5, widest = 3;
  const bool is_own = std::isfinite(next);
  if (!is_own)
    for (const Box& box : boxes_)
      if (box.base && box.box.left > right &&
          (std::abs(*box.base - base) < 0.1 * size_ ||
           (box.hangs && box.box.bottom < base && box.box.top > base)))
        next = std::min(next, box.box.left);
  if (next - right < hole * size_ || !std::isfinite(next)) return false;
  double start = INFINITY, end = -INFINITY;
  const auto add = [&](const pdf::Rect& on_page) {
    const pdf::Rect box = content::bounds(turn_, on_page);
    if (box.left < right || box.right > next + 0.1 * size_ || box.bottom > base + 0.6 * size_ ||
        box.top < base + 0.1 * size_ || box.height() > widest * size_)
      return;
    start = std::min(start, box.left), end = std::max(end, box.right);
  };
  for (const ShownPicture& picture : page_.pictures) add(picture.box());
  for (const pdf::Rect& piece : page_.drawings) add(piece);
  for (const pdf::Rect& shade : page_.shades) add(shade);
  if (start - right < hole * size_ || end - start > widest * size_ || end < start ||
      (!is_own && next - end > close * size_))
    return false;
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return std::abs(lines_[i].base - base) < 0.1 * size_ &&
           std::ranges::any_of(lines_[i].glyphs, [&](size_t glyph) {
             return std::abs(start - left_of(glyph) - page_.glyphs[glyph].width) < close * size_;
           });
  });
}

bool Room::holds(size_t glyph) const {
  const double left = left_of(glyph), right = left + page_.glyphs[glyph].width;
  const double base = base_of(glyph);
  if (is_piece_of_bracket(glyph) || has_limits(glyph)) return true;
  const double middle = (left + right) / 2;
  if (std::ranges::any_of(frames_, [&](const pdf::Rect& frame) {
        return frame.left < middle && frame.right > middle &&
               std::abs(frame.bottom - base) < 0.3 * size_;
      }))
    return true;
  constexpr double nearest = 0.1, farthest = 0.93, longest = 6, slack = 0.05;
  return std::ranges::any_of(boxes_, [&](const Box& box) {
    if (!box.base || box.reads_alone) return false;
    const double distance = std::abs(*box.base - base);
    // Parts of a formula were read as two lines, one in the other.
    const double shared = std::min(box.box.right, right) - std::max(box.box.left, left);
    if (distance <= nearest * size_ && shared > 0.8 * (right - left)) return true;
    if (box.box.width() > longest * size_) return false;
    // What follows a root stands under its line.
    constexpr double follows = 0.35;
    if (box.is_root && *box.base > base && distance < deepest_sign * size_ &&
        left > box.box.right - nearest * size_ && left < box.box.right + follows * size_)
      return true;
    // The bracket of what stands below hangs down from there.
    constexpr double below = 0.5;
    if (box.hangs && base - *box.base > below * size_) return false;
    // A degree sign or a mark stands raised right behind it.
    constexpr double small = 0.8, touches = 0.15;
    if (box.box.height() < small * size_ && *box.base > base + touches * size_ &&
        distance < farthest * size_ && std::abs(box.box.left - right) < touches * size_)
      return true;
    // Or it lies on the letter, as "c" in its circle.
    if (distance <= nearest * size_) return shared > 0.5 * box.box.width();
    return distance > nearest * size_ && distance < farthest * size_ &&
           box.box.left < right - slack * size_ && box.box.right > left + slack * size_;
  });
}

bool Room::has_words(double left, double right, double base) const {
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    if (line.hidden || is_watermark(line) ||
        !meet(content::bounds(turn_, line.box()), {left, base, right, base + 0.5 * size_}, 0) ||
        std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end())
      continue;
    // A minus may touch its number.
    for (const size_t glyph : line.glyphs)
      if (const std::u32string& text = page_.glyphs[glyph].text;
          left_of(glyph) < right && right_of(glyph) > left &&
          std::abs(base_of(glyph) - base) < 0.5 * size_ &&
          (text.size() != 1 || u_charType(static_cast<UChar32>(text[0])) != U_MATH_SYMBOL))
        return true;
  }
  return false;
}

/// "A title   64": the number of a page, which stands in no column.
bool Room::has_page_behind(double base, double right) const {
  constexpr double farthest = 3, exact = 0.1, around = 15;
  constexpr size_t longest = 4;
  const auto is_near = [&](double a, double b) { return std::abs(a - b) < exact * size_; };
  const auto runs_alike = [&](const Line& line) {
    return !line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99;
  };
  return std::ranges::any_of(lines_, [&](const Line& number) {
    return runs_alike(number) && is_near(number.base, base) && number.left > right &&
           number.left < right + farthest * size_ && number.text.size() <= longest &&
           number.text.find_first_not_of(U"0123456789") == number.text.npos &&
           std::ranges::none_of(lines_, [&](const Line& other) {
             return &other != &number && runs_alike(other) &&
                    std::abs(other.base - base) < around * size_ &&
                    (is_near(other.left, number.left) || is_near(other.right, number.right));
           });
  });
}

bool Room::is_followed(double base, double right) const {
  // Typewriters make wider ones, and two of them behind a number.
  constexpr double word_gap = 0.8, next_cell = 12;
  const double gap = is_typewritten(page_, lines_[paragraph_.lines[0]]) ? next_cell : word_gap;
  const auto is_text_behind = [&](double end) {
    return std::ranges::any_of(boxes_, [&](const Box& box) {
      return box.base && std::abs(*box.base - base) < 0.5 * size_ &&
             box.box.left > end - 0.5 * size_ && box.box.left < end + gap * size_;
    });
  };
  // Signs and keys may be pictures among the words.
  constexpr double widest = 6;
  return is_text_behind(right) || has_page_behind(base, right) ||
         std::ranges::any_of(page_.pictures, [&](const ShownPicture& picture) {
           const pdf::Rect box = content::bounds(turn_, picture.box());
           return box.bottom < base + 0.5 * size_ && box.top > base &&
                  box.width() < widest * size_ && box.left > right - 0.5 * size_ &&
                  box.left < right + size_ && is_text_behind(box.right);
         });
}

bool Room::ends_column(double base, double left, double right) const {
  constexpr double directly = 1.5, exact = 0.05, around = 8;
  const auto is_amount = [](const Line& line) {
    return is_figure(line) && std::ranges::any_of(line.text, [](char32_t c) {
             return u_isdigit(static_cast<UChar32>(c)) != 0;
           });
  };
  const bool has_amount = is_amount(lines_[paragraph_.lines[0]]);
  const size_t several = has_amount ? 1 : 2;
  bool above = false, below = false, is_passed = false, is_shared = false;
  size_t higher = 0, lower = 0;  // amounts that it is the head or the total of
  std::vector<End> ends;         // of entries that it may be the first or the last of
  for (const Line& line : lines_) {
    if (line.hidden || dot(line.along, lines_[paragraph_.lines[0]].along) < 0.99) continue;
    is_passed |= line.right > right + exact * size_;
    if (std::abs(line.right - right) > exact * size_) continue;
    const double distance = line.base - base;
    const bool is_ragged = std::abs(line.left - left) > 2 * exact * size_,
               is_near = std::abs(distance) > 0.5 * size_ && std::abs(distance) < around * size_;
    // Lines of a program end there by accident, but no amounts.
    const bool is_program = is_typewritten(page_, line);
    if (!is_program || has_amount || is_amount(line)) ends.push_back({distance, is_ragged});
    if (is_program && !(is_ragged && (has_amount || is_amount(line)))) continue;
    is_shared |= std::abs(distance) > 0.5 * size_;
    above |= distance > 0.5 * size_ && distance < directly * size_;
    below |= distance < -0.5 * size_ && distance > -directly * size_;
    if (is_near && is_figure(line)) ++(distance > 0 ? higher : lower);
  }
  const bool ends_page = is_shared && !is_passed && right > (area_.left + area_.right) / 2;
  // The end of a full line was read apart from its beginning.
  const Line& own = lines_[paragraph_.lines[0]];
  const bool is_end = paragraph_.lines.size() == 1 && std::isfinite(gap_before(own.base, own.left));
  return (is_end ? above || below : above && below) || ends_page ||
         (std::min(higher, lower) == 0 && higher + lower >= 2) ||
         rows_around(std::move(ends)) >= several;
}

bool Room::passes_column(double base, double left, double old_right, double right) const {
  constexpr double directly = 1.5, exact = 0.05, clearly = 0.3;
  std::vector<double> above, below;
  for (const Line& line : lines_) {
    const double distance = std::abs(line.base - base) / size_;
    if (!line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
        distance > 0.5 && distance < directly && !is_typewritten(page_, line) &&
        line.left > left + size_ && line.left < old_right && line.right > old_right &&
        line.right < right - clearly * size_)
      (line.base > base ? above : below).push_back(line.right);
  }
  return std::ranges::any_of(above, [&](double end) {
    return std::ranges::any_of(below,
                               [&](double other) { return std::abs(end - other) < exact * size_; });
  });
}

bool Room::shares_middle(double base, double left, double right) const {
  // The mark of a note may hang out of its line.
  constexpr double around = 8, exact = 0.2, clearly = 0.4;
  constexpr long several = 2;
  return std::ranges::count_if(lines_, [&](const Line& line) {
           const double distance = std::abs(line.base - base) / size_;
           return !line.hidden && dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
                  distance > 0.5 && distance < around &&
                  std::abs(line.left + line.right - left - right) < 2 * exact * size_ &&
                  std::abs(line.left - left) > clearly * size_;
         }) >= several;
}

/// How many rows stand below each other on either side without a gap; none if all begin where the
/// text itself does.
size_t Room::rows_around(std::vector<End> ends) const {
  constexpr double next_row = 2.5, own_row = 0.5;
  std::ranges::sort(ends, {}, [](const End& end) { return std::abs(end.distance); });
  double highest = 0, lowest = 0;
  size_t rows = 0;
  bool is_ragged = false;
  for (const End& end : ends) {
    double& last = end.distance > 0 ? highest : lowest;
    const double step = std::abs(end.distance - last) / size_;
    if (step > own_row && step < next_row) last = end.distance, is_ragged |= end.is_ragged, ++rows;
  }
  return is_ragged ? rows : 0;
}

bool Room::begins_column(double base, double left, size_t enough) const {
  constexpr double directly = 2.5, slack = 0.05;
  size_t above = 0, below = 0;
  for (const Line& line : lines_) {
    if (line.hidden || dot(line.along, lines_[paragraph_.lines[0]].along) < 0.99 ||
        std::abs(line.left - left) > slack * size_)
      continue;
    const double distance = line.base - base;
    above += distance > 0.5 * size_ && distance < directly * size_;
    below += distance < -0.5 * size_ && distance > -directly * size_;
  }
  return (above > 0 && below > 0) || (enough > 0 && std::max(above, below) >= enough);
}

bool Room::is_like_others() const {
  constexpr double around = 15, exact = 0.05, next_cell = 12;
  const Line& own = lines_[paragraph_.lines[0]];
  bool has_others = false;
  for (const Line& line : lines_) {
    if (&line == &own || line.hidden || dot(line.along, own.along) < 0.99 ||
        std::abs(line.right - own.right) > exact * size_ ||
        std::abs(line.base - own.base) > around * size_)
      continue;
    if (std::abs(line.left - own.left) > exact * size_) return false;
    has_others = true;
  }
  return has_others && !has_words(own.right, own.right + next_cell * size_, own.base);
}

double Room::gap_before(double base, double left, double farthest) const {
  // What stands in another cell is no part of the line.
  double wall = left - farthest * size_;
  for (const Box& box : boxes_)
    if (!box.base && box.box.height() > std::max(box.box.width(), size_) && box.box.right < left &&
        box.box.bottom < base && box.box.top > base + small_letters * size_)
      wall = std::max(wall, box.box.left);
  double gap = INFINITY;
  for (const Box& box : boxes_)
    if (box.base && std::abs(*box.base - base) < 0.8 * size_ &&
        box.box.right < left + 0.1 * size_ && box.box.right > wall)
      gap = std::min(gap, left - box.box.right);
  return gap;
}

bool Room::is_preceded(double base, double left) const {
  return std::isfinite(gap_before(base, left)) || is_labelled(base, left);
}

bool Room::is_labelled(double base, double left) const {
  // "Name:  What it is", or the number of a line.
  constexpr double farthest = 15, longest = 20;
  const auto is_label = [&](const Line& line) {
    const pdf::Rect box = content::bounds(turn_, line.box());
    const bool is_number = line.text.find_first_not_of(U"0123456789") == line.text.npos;
    return !line.hidden && (line.text.ends_with(U':') || is_number || line.text == U"##") &&
           box.right < left && box.right > left - farthest * size_ &&
           box.width() < longest * size_ &&
           dot(line.along, lines_[paragraph_.lines[0]].along) > 0.99 &&
           std::abs(line.base - base) < 0.1 * size_;
  };
  return std::ranges::any_of(lines_, is_label);
}

pdf::Rect Room::core_of(const Line& line, size_t glyph) const {
  const Glyph& letter = page_.glyphs[glyph];
  const double x = line.x(letter.origin), y = line.y(letter.origin);
  const Matrix frame{line.along.x, line.along.y, line.up.x, line.up.y, 0, 0};
  const ShownText& shown = page_.shown[letter.shown];
  double bottom = 0, top = small_letters;
  if (hangs_down(page_, glyph))
    bottom = -deepest_sign, top = 0;
  else if (is_standing_piece(page_, glyph))
    top = highest_piece;
  if (line.mirrored) bottom = -std::exchange(top, -bottom);
  return content::bounds(frame.then(turn_),
                         {x, y + bottom * shown.size, x + letter.width, y + top * shown.size});
}

bool Room::was_touched(const pdf::Rect& core, double slack) const {
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return std::ranges::any_of(lines_[i].glyphs, [&](size_t glyph) {
      return meet(core_of(lines_[i], glyph), core, slack);
    });
  });
}

/// By the upper half of its capitals, too. The star of a note is not as high.
bool Room::was_crossed(const pdf::Rect& box) const {
  const bool is_text = has_letters();
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const double high = is_text ? height_of(line.text) : on_base;
    return meet(box, {line.left, line.base - on_base * size_, line.right, line.base + high * size_},
                0);
  });
}

/// "a" may stand under a line that "d" would cross.
double Room::height_of(std::u32string_view text) {
  constexpr std::u32string_view low = U"acegmnopqrsuvwxyz ";
  return text.find_first_not_of(low) == text.npos ? small_letters : capitals;
}

bool Room::has_letters() const {
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return std::ranges::any_of(lines_[i].text,
                               [](char32_t c) { return u_isalnum(static_cast<UChar32>(c)) != 0; });
  });
}

/// A letter of the text that was drawn as a line: it goes with the others.
bool Room::is_underscore(const pdf::Rect& rule) const {
  constexpr double beside = 0.8;  // "__init__" at the beginning of a line
  return rule.width() < 0.8 * size_ && rule.height() < 0.12 * size_ &&
         std::ranges::any_of(paragraph_.lines, [&](size_t i) {
           const Line& line = lines_[i];
           return rule.left > line.left - beside * size_ &&
                  rule.right < line.right + beside * size_ &&
                  std::abs(rule.top - line.base) < 0.25 * line.size;
         });
}

/// The text stands on this line, and goes on to.
bool Room::runs_under(const pdf::Rect& rule) const {
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    const Line& line = lines_[i];
    const double end = 0.1 * (line.right - line.left);
    return rule.left < line.left + end && rule.right > line.right - end &&
           rule.bottom < line.base + size_ && rule.top > line.base - 0.1 * size_;
  });
}

bool Room::is_taken(double left, double right, double base, std::u32string_view text) const {
  const double slack = 0.08 * size_;
  constexpr double letters = 0.6;
  pdf::Rect core{left, base, right, base + letters * size_};
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    pdf::Rect box = content::bounds(turn_, line.box());
    box.top += highest_piece * line.size, box.bottom -= deepest_sign * line.size;
    if (line.hidden || !meet(core, box, slack) || is_watermark(line) ||
        std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end())
      continue;
    for (const size_t glyph : line.glyphs)
      if (const pdf::Rect other = core_of(line, glyph);
          meet(core, other, slack) &&
          // Nobody knows exactly how far large signs hang down.
          !was_touched(other, hangs_down(page_, glyph) ? 0 : 0.5 * slack))
        return true;
  }
  // Nothing tells how close letters may come to a line in place of a star.
  constexpr double above_capitals = 0.05;
  core.bottom -= on_base * size_;
  core.top = base + (height_of(text) + (has_letters() ? 0 : above_capitals)) * size_;
  return std::ranges::any_of(drawn_, [&](const Drawn& it) {
    if (!meet(core, it.box, 0)) return false;
    if (it.is_area) {
      // Old letters reached into it at the same place, as into the frame above a row of a table.
      const double from = std::max(core.left, it.box.left), to = std::min(core.right, it.box.right);
      const auto reached_it = [&](size_t i) {
        const Line& line = lines_[i];
        if (std::abs(line.base - base) > on_base * size_) return false;
        double covered = 0;
        for (const size_t glyph : line.glyphs)
          if (!page_.glyphs[glyph].is_blank())
            covered += std::max(0., std::min(to, right_of(glyph)) - std::max(from, left_of(glyph)));
        constexpr double most = 0.6;
        return covered > most * (to - from);
      };
      return !was_touched(it.box) && std::ranges::none_of(paragraph_.lines, reached_it);
    }
    if (runs_under(it.box)) return !was_crossed(it.box);
    // A line that ended at the old text may cross the new one.
    const double from = std::max(core.left, it.box.left), to = std::min(core.right, it.box.right);
    const double third = (to - from) / 3;
    const pdf::Rect part{from + third, std::max(core.bottom, it.box.bottom), to - third,
                         std::min(core.top, it.box.top)};
    // As high as capitals are, and right below the line, the old ones reached it, too.
    const bool is_inside = part.bottom <= base + small_letters * size_ && part.top >= base;
    return is_inside ? !was_touched(part) : !was_crossed(part);
  });
}

}  // namespace pdf_editor::text_edit
