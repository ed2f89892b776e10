#include "pdf_engine/text_edit/room.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <set>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/letter_heights.h"
#include "pdf_engine/text_edit/line_texts.h"
#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {

namespace {

pdf::Rect box_of(const std::vector<Line>& lines, const Paragraph& paragraph) {
  pdf::Rect box{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (const size_t i : paragraph.lines) {
    const Line& line = lines[i];
    box = {std::min(box.left, line.left), std::min(box.bottom, line.base),
           std::max(box.right, line.right), std::max(box.top, line.base + 0.6 * line.size)};
  }
  return box;
}

}  // namespace

/// Finds the lines, pictures and drawings that the text has to keep off.
class Room::DrawingFinder {
 public:
  DrawingFinder(Room& room, const pdf::Rect& own, std::span<const pdf::Rect> own_rules)
      : room_(room), own_(own), own_rules_(own_rules) {}

  void run() {
    // Seen from a slanted text, the box around a long line would be all of the page.
    const bool is_slanted = std::min(std::abs(first_.along.x), std::abs(first_.along.y)) > 0.02;
    for (const Obstacle& obstacle : room_.page_.obstacles) {
      if (obstacle.unseen) continue;
      const bool is_area =
          obstacle.kind == Obstacle::Kind::Picture || obstacle.kind == Obstacle::Kind::Field;
      if (is_slanted && !is_area)
        add_in_pieces(obstacle.box);
      else
        add(obstacle.box, is_area);
    }
    for (const pdf::Rect& piece : room_.page_.drawings) add(piece, false, 0.2);
    // A dashed line that is longer than the text.
    for (const pdf::Rect& dash : dashes_)
      if (heights_of_dashes_.contains(height_of(dash))) add_floor(dash);
    constexpr double many = 3;
    if (crossing_ >= many) forget_pattern();
  }

 private:
  static int64_t height_of(const pdf::Rect& dash) {
    constexpr double exact = 4;
    return std::llround(exact * dash.bottom);
  }
  /// However close to the letters it is, another row would be on its other side.
  void add_floor(const pdf::Rect& rule) {
    room_.above_.push_back({rule.left, rule.bottom - 0.3 * size_, rule.right, rule.top});
  }
  void add(const pdf::Rect& on_page, bool is_area, double part = 1);
  void add_in_pieces(const pdf::Rect& line);
  void add_ends_of_ground(const pdf::Rect& box);
  void add_lying(const pdf::Rect& line, bool under_text);
  void add_beside(const pdf::Rect& box, bool is_area, bool is_own);
  bool is_own(const pdf::Rect& on_page) const;
  void forget_pattern();

  Room& room_;
  const pdf::Rect own_;
  const std::span<const pdf::Rect> own_rules_;
  const double size_ = room_.size_;
  const Line& first_ = room_.lines_[room_.paragraph_.lines[0]];
  double crossing_ = 0;  // lines through the text
  std::vector<pdf::Rect> pattern_;
  std::vector<pdf::Rect> dashes_;        // right below the text,
  std::set<int64_t> heights_of_dashes_;  // and beside it
};

void Room::DrawingFinder::add(const pdf::Rect& on_page, bool is_area, double part) {
  const pdf::Rect box = content::bounds(room_.turn_, on_page);
  // What the text already stands on is its background, or its underline.
  const bool under_text = box.left < own_.right && box.right > own_.left && box.bottom < own_.top &&
                          box.top > own_.bottom - 0.3 * size_;
  if (under_text && is_area) add_ends_of_ground(box);
  if (!is_area && box.width() > box.height()) add_lying(box, under_text);
  const bool is_own_rule = is_own(on_page);
  if (is_own_rule && is_minus(first_, box)) {
    room_.has_minus_ = true;
    return;
  }
  if (!under_text) add_beside(box, is_area, is_own_rule);
  if (!is_area && (is_own_rule || room_.is_underscore(box))) return;
  room_.drawn_.push_back({box, is_area});
  if (under_text && !is_area && room_.was_touched(box)) crossing_ += part, pattern_.push_back(box);
}

void Room::DrawingFinder::add_in_pieces(const pdf::Rect& line) {
  constexpr double most = 500;
  const double length = std::max(line.width(), line.height());
  const double count = std::clamp(std::ceil(length / (0.15 * size_)), 1., most);
  const double x = line.width() > line.height() ? line.width() / count : 0;
  const double y = line.width() > line.height() ? 0 : line.height() / count;
  for (double i = 0; i < count; ++i)
    add({line.left + i * x, line.bottom + i * y, x > 0 ? line.left + (i + 1) * x : line.right,
         y > 0 ? line.bottom + (i + 1) * y : line.top},
        false, 1 / count);
}

/// The text goes no further into a picture that it barely reaches, which may be empty there.
void Room::DrawingFinder::add_ends_of_ground(const pdf::Rect& box) {
  constexpr double barely = 1.5, below_letters = 0.3;
  if (box.left > own_.right - barely * size_ && box.left > own_.left && box.right > own_.right)
    room_.boxes_.push_back({{own_.right, box.bottom, box.right, box.top}, 0});
  if (box.right < own_.left + barely * size_ && box.right < own_.right && box.left < own_.left)
    room_.boxes_.push_back({{box.left, box.bottom, own_.left, box.top}, 0});
  // Nor does another row.
  if (box.top < own_.bottom + barely * size_ && box.bottom < own_.bottom - size_)
    room_.boxes_.push_back(
        {{box.left, box.bottom, box.right, own_.bottom - below_letters * size_}, 0});
}

void Room::DrawingFinder::add_lying(const pdf::Rect& line, bool under_text) {
  // No more text goes below a line that is much longer.
  const Line& last = room_.lines_[room_.paragraph_.lines.back()];
  const bool underlines = under_text && line.top < own_.bottom;
  if (underlines && (line.left < last.left - size_ || line.right > last.right + size_))
    add_floor(line);
  if (line.width() >= size_) return;
  if (underlines) dashes_.push_back(line);
  if (!under_text) heights_of_dashes_.insert(height_of(line));
}

void Room::DrawingFinder::add_beside(const pdf::Rect& box, bool is_area, bool is_own) {
  // The text may take half of a blank behind it, or of the dots that lead to it.
  const double taken = is_own ? 0.5 * box.width() : 0;
  const bool is_before = box.right < own_.right;
  // Large pictures have white around them.
  constexpr double large = 4;
  const bool is_large = is_area && std::min(box.width(), box.height()) > large * size_;
  room_.boxes_.push_back({{is_before ? box.left : box.left + taken, box.bottom,
                           is_before ? box.right - taken : box.right, box.top},
                          (is_large ? 0.5 : 0.15) * size_});
}

bool Room::DrawingFinder::is_own(const pdf::Rect& on_page) const {
  constexpr double slack = 0.1;
  return std::ranges::any_of(own_rules_, [&](const pdf::Rect& rule) {
    return rule.left < on_page.left + slack && rule.right > on_page.right - slack &&
           rule.bottom < on_page.bottom + slack && rule.top > on_page.top - slack;
  });
}

/// Squared paper, for example.
void Room::DrawingFinder::forget_pattern() {
  std::erase_if(room_.drawn_, [](const Drawn& it) { return !it.is_area; });
  std::erase_if(room_.boxes_, [&](const Box& it) {
    constexpr double thin = 6, similar = 0.1;
    return !it.base && std::min(it.box.width(), it.box.height()) < thin &&
           std::ranges::any_of(pattern_, [&](const pdf::Rect& line) {
             return std::abs(line.width() - it.box.width()) < similar * size_ &&
                    std::abs(line.height() - it.box.height()) < similar * size_;
           });
  });
}

Room::Room(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph,
           std::span<const pdf::Rect> own_rules)
    : page_(page), lines_(lines), paragraph_(paragraph) {
  const Line& first = lines[paragraph.lines[0]];
  size_ = first.size;
  edge_ = (is_drawing(page, first) ? 0.05 : 0.5) * size_;
  turn_ = first.turn();
  area_ = content::bounds(turn_, page.area);
  const pdf::Rect own = box_of(lines, paragraph);
  add_texts();
  find_drawn_letters(own);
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
  DrawingFinder(*this, own, own_rules).run();
}

void Room::add_texts() {
  const Line& first = lines_[paragraph_.lines[0]];
  for (const pdf::Rect& letter : large_letters(lines_[paragraph_.lines.back()]))
    above_.push_back(letter);
  for (size_t i = 0; i < lines_.size(); ++i) {
    const Line& line = lines_[i];
    const bool is_own = std::ranges::find(paragraph_.lines, i) != paragraph_.lines.end();
    if (dot(line.along, first.along) > 0.99) {
      text_left_ = std::min(text_left_, std::max(line.left, area_.left));
      // Dates and numbers of pages may stand in the margin.
      constexpr double edge = 0.04;
      const double height = edge * area_.height();
      if (is_own || (line.base < area_.top - height && line.base > area_.bottom + height))
        text_right_ = std::max(text_right_, std::min(line.right, area_.right));
    }
    if (!line.hidden && !is_own) add_text(line);
  }
}

/// Those that are shapes: over its letters, beside them, and signs between them.
void Room::find_drawn_letters(const pdf::Rect& own) {
  std::vector<pdf::Rect> shapes;
  for (const pdf::Rect& shape : page_.shapes) shapes.push_back(content::bounds(turn_, shape));
  for (const pdf::Rect& box : shapes) {
    // As high as letters are.
    if (box.height() <= 0.4 * size_) continue;
    if (box.left > own.left - 0.1 * size_ && box.right < own.right + 0.1 * size_ &&
        box.bottom > own.bottom - 0.35 * size_ && box.top < own.top + 0.3 * size_ &&
        box.height() < 1.2 * size_)
      traces_.push_back(box);
    if (box.left > own.left - 1.2 * size_ && box.right < own.right + 1.2 * size_ &&
        box.bottom > own.bottom - 0.3 * size_ && box.top < own.top + 0.4 * size_ &&
        box.width() > 0.2 * size_ && box.width() < 1.1 * size_)
      drawn_letters_.push_back(box);
  }
  add_signs_between_letters();
  for (const pdf::Rect& box : shapes) {
    if (box.left < own.left || box.left > own.right + 0.4 * size_ || box.bottom < own.bottom ||
        box.top > own.top + 0.4 * size_)
      continue;
    const bool is_ring = std::min(box.width(), box.height()) > 0.1 * size_ &&
                         std::max(box.width(), box.height()) < 0.4 * size_;
    const bool are_dots = box.width() > 0.5 * size_ && box.width() < 1.1 * size_ &&
                          box.height() > 0.06 * size_ && box.height() < 0.2 * size_;
    if (is_ring || are_dots) drawn_signs_.push_back(box);
  }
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

}  // namespace pdf_editor::text_edit
