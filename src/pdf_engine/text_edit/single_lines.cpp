#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

namespace pdf_editor::text_edit {

/// The name of a part of a drawing: a line that comes from there ends at the very middle of it. The
/// side of a box does not end where it meets the next one.
bool ParagraphFinder::is_pointed_at(const Line& line) const {
  constexpr double exact = 0.06, shortest = 1.5, longest_name = 15;
  if (line.right - line.left > longest_name * line.size) return false;
  const Matrix turn = line.turn();
  const double centre = (line.left + line.right) / 2, top = line.base + 0.7 * line.size;
  const auto is_corner = [&](double end) {
    return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
      const pdf::Rect box = content::bounds(turn, obstacle.box);
      return box.width() > line.size && box.left < centre + exact * line.size &&
             box.right > centre - exact * line.size && std::abs(box.top - end) < 0.1 * line.size;
    });
  };
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Rule) return false;
    const pdf::Rect rule = content::bounds(turn, obstacle.box);
    const double above = rule.bottom - top, below = line.base - rule.top;
    if (rule.height() < shortest * line.size || std::abs(rule.left - centre) > exact * line.size ||
        std::abs(rule.right - centre) > exact * line.size)
      return false;
    // Or goes on behind its ground.
    if (above < 0 && below < 0) return true;
    return std::max(above, below) > 0 && std::max(above, below) < line.size &&
           !is_corner(above > 0 ? rule.bottom : rule.top);
  });
}

/// A line of a tree or another drawing ends right above or below its middle, or would meet that if
/// it went on.
bool ParagraphFinder::is_led_to(const Line& line) const {
  constexpr double exact = 0.05, farthest = 1.2, shortest = 0.8, flattest = 2, longest_name = 15;
  if (line.right - line.left > longest_name * line.size || has_text_beside(line)) return false;
  const double centre = (line.left + line.right) / 2, top = line.base + 0.7 * line.size,
               middle = line.base + 0.3 * line.size;
  // It ends at the corner of a box, or at its side.
  const auto touches_rule = [&](Place at) {
    constexpr double near = 0.1;
    return std::ranges::any_of(page_.obstacles, [&](const Obstacle& it) {
      return it.box.left < at.x + near && it.box.right > at.x - near &&
             it.box.bottom < at.y + near && it.box.top > at.y - near &&
             it.box.width() != it.box.height();
    });
  };
  // The lines of a grid or a hatching end everywhere.
  const auto is_one_of_many = [&](const LineEnd& end) {
    constexpr long many = 4;
    return std::ranges::count_if(page_.ends, [&](const LineEnd& other) {
             const Place apart = other.at - end.at;
             return std::abs(line.y(apart)) < 0.1 * line.size && line.x(other.at) > line.left &&
                    line.x(other.at) < line.right &&
                    (other.from - end.from - apart).length() < 0.1 * line.size;
           }) >= many;
  };
  return std::ranges::any_of(page_.ends, [&](const LineEnd& end) {
    const double x = line.x(end.at), y = line.y(end.at);
    const double above = y - top, below = line.base - y;
    const double right = x - line.x(end.from), up = y - line.y(end.from);
    if (std::max(above, below) < 0 || std::max(above, below) > farthest * line.size ||
        (above > 0 ? -up : up) < shortest * line.size ||
        std::abs(right) > flattest * std::abs(up) || is_one_of_many(end))
      return false;
    if (std::abs(x - centre) < exact * line.size) return true;
    const double slant = right / up, meets = x + slant * (middle - y);
    return std::abs(meets - centre) < exact * (1 + std::abs(slant)) * line.size &&
           !touches_rule(end.at);
  });
}

/// Closer than the names in a drawing.
bool ParagraphFinder::has_text_beside(const Line& line) const {
  constexpr double close = 1.2, lifted = 0.5;
  return std::ranges::any_of(near(line.base, line.base, lifted * line.size), [&](size_t i) {
    const Line& other = lines_[i];
    return &other != &line && same_frame(line, other) && !other.hidden &&
           other.left < line.right + close * line.size &&
           other.right > line.left - close * line.size;
  });
}

/// "The title | 13", at the foot or the head of a page: its number stands at the edge.
bool ParagraphFinder::ends_with_page_number(const Line& line) const {
  constexpr double apart = 3, exact = 0.05;
  constexpr size_t longest = 4;
  const size_t number = line.text.rfind(U' ') + 1;
  if (number == 0 || line.text.size() - number > longest || line.along.x < 0.99 ||
      line.text.find_first_not_of(U"0123456789", number) != line.text.npos)
    return false;
  bool is_above = false, is_below = false, is_indented = false;
  for (const Line& other : lines_) {
    if (&other == &line || other.hidden || (other.along - line.along).length() > 0.01) continue;
    const double distance = other.base - line.base;
    if (std::abs(distance) < apart * line.size || other.right > line.right + exact * line.size)
      return false;
    (distance > 0 ? is_above : is_below) = true;
    is_indented |= other.left < line.left - apart * line.size;
  }
  return is_above != is_below && is_indented;
}

/// A number, or what a sheet shows where there is none.
bool ParagraphFinder::is_value(const Line& line) {
  constexpr std::u32string_view errors[] = {U"#VALUE!", U"#DIV/0!", U"#N/A",  U"#NAME?",
                                            U"#REF!",   U"#NUM!",   U"#NULL!"};
  return is_figure(line) || std::ranges::find(errors, line.text) != std::end(errors);
}

/// Of a line that was changed by itself.
const std::string& ParagraphFinder::noted_alignment(const Line& line) const {
  static const std::string none;
  for (const size_t glyph : line.glyphs)
    if (const std::string& noted = page_.shown[page_.glyphs[glyph].shown].alignment; !noted.empty())
      return noted;
  return none;
}

/// "2  Section"
bool ParagraphFinder::stands_behind_number(const Line& line) const {
  constexpr double widest = 2;
  return !is_figure(line) &&
         std::ranges::any_of(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && is_figure(other) && other.size == line.size &&
                  other.right < line.left && other.right > line.left - widest * line.size;
         });
}

/// Names and dates at the right of a letter or a report: at least four lines end there, one below
/// the other, and begin anywhere.
bool ParagraphFinder::ends_block(const Line& line) const {
  constexpr double directly = 1.5, exact = 0.05, clearly = 0.5;
  constexpr size_t several = 4;
  const auto next_of = [&](const Line& from, double direction) -> const Line* {
    for (const size_t i : near(from.base, from.base, directly * line.size)) {
      const double distance = direction * (lines_[i].base - from.base);
      if (distance > 0.5 * line.size && same_frame(from, lines_[i]) && overlap(from, lines_[i]) > 0)
        return &lines_[i];
    }
    return nullptr;
  };
  size_t ending = 1;
  bool is_ragged = false;
  for (const double direction : {1., -1.})
    for (const Line* it = next_of(line, direction); it; it = next_of(*it, direction)) {
      if (std::abs(it->right - line.right) > exact * line.size) return false;
      is_ragged |= std::abs(it->left - line.left) > clearly * line.size;
      ++ending;
    }
  return is_ragged && ending >= several;
}

/// Names in front of other texts, as in the margin, however far apart: all end at one place,
/// whatever they begin with.
bool ParagraphFinder::ends_names(const Line& line) const {
  // What they name may begin a row below.
  constexpr double around = 40, exact = 0.05, clearly = 0.4, directly = 3, next_row = 1.6;
  constexpr size_t several = 4;
  if (std::ranges::none_of(near(line.base, line.base, next_row * line.size), [&](size_t i) {
        return same_frame(line, lines_[i]) && lines_[i].left > line.right &&
               lines_[i].left < line.right + directly * line.size;
      }))
    return false;
  const Entry& entry = entries_[static_cast<size_t>(&line - lines_.data())];
  size_t names = 0;
  double leftmost = INFINITY, rightmost = -INFINITY;
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    if (!same_frame(line, other) || overlap(line, other) <= 0 || entries_[i].font != entry.font)
      continue;
    if (std::abs(other.right - line.right) > exact * line.size) return false;
    leftmost = std::min(leftmost, other.left), rightmost = std::max(rightmost, other.left);
    ++names;
  }
  return names >= several && rightmost - leftmost > clearly * line.size;
}

/// The same of what stands in the middle of the page, as the one above or below it does.
bool ParagraphFinder::is_middle_of_page(const Line& line) const {
  constexpr double directly = 1.5, exact = 0.05, clearly = 0.2;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const auto is_there = [&](const Line& it) {
    return std::abs(it.left + it.right - area.left - area.right) < 2 * exact * line.size;
  };
  return is_there(line) &&
         std::ranges::any_of(near(line.base, line.base, directly * line.size), [&](size_t i) {
           return same_frame(line, lines_[i]) && is_there(lines_[i]) &&
                  std::abs(lines_[i].left - line.left) > clearly * line.size;
         });
}

/// Headers and footers stand between the margins, wherever these are.
bool ParagraphFinder::is_middle_of_texts(const Line& line) const {
  constexpr double exact = 0.02, shortest = 20;
  double left = INFINITY, right = -INFINITY;
  bool is_above = true, is_below = true;
  for (const size_t i : near(line.base, line.base, INFINITY)) {
    const Line& other = lines_[i];
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    left = std::min(left, other.left), right = std::max(right, other.right);
    is_above &= other.base < line.base + 0.5 * line.size;
    is_below &= other.base > line.base - 0.5 * line.size;
    if (!is_above && !is_below) return false;
  }
  return right - left > shortest * line.size &&
         std::abs(left + right - line.left - line.right) < 2 * exact * line.size;
}

/// Where a long line above or below it does, or another text of the header and the footer.
bool ParagraphFinder::begins_at_rule(const Line& line) const {
  constexpr double farthest = 6, exact = 0.03, shortest = 10;
  if (std::ranges::any_of(near(line.base, line.base, INFINITY), [&](size_t i) {
        const Line& other = lines_[i];
        return std::abs(other.left - line.left) < exact * line.size && &other != &line &&
               other.size == line.size && std::abs(other.right - line.right) > line.size &&
               same_frame(line, other);
      }))
    return true;
  const Matrix turn = line.turn();
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge)
      return false;
    const pdf::Rect rule = content::bounds(turn, obstacle.box);
    return rule.width() > shortest * line.size && rule.height() < rule.width() &&
           rule.right > line.right + line.size &&
           std::abs(rule.left - line.left) < exact * line.size &&
           std::abs(rule.bottom - line.base) < farthest * line.size;
  });
}

/// A word as long as the one above or below it, in a row where others stand in the middle of
/// theirs.
bool ParagraphFinder::is_middle_as_its_row(const Line& line) const {
  constexpr double directly = 2.6, exact = 0.05, clearly = 0.2;
  constexpr size_t a_few = 2;
  const auto are_in_row = [&](const Line& a, const Line& b) {
    return &a != &b && same_frame(a, b) && std::abs(a.base - b.base) < exact * line.size;
  };
  const auto around = near(line.base, line.base, directly * line.size);
  return std::ranges::any_of(around, [&](size_t i) {
    const Line& twin = lines_[i];
    if (!same_frame(line, twin) || std::abs(twin.base - line.base) < 0.5 * line.size ||
        std::abs(twin.left + twin.right - line.left - line.right) > 2 * exact * line.size)
      return false;
    size_t centred = 0;
    for (const size_t k : around) {
      if (!are_in_row(line, lines_[k])) continue;
      for (const size_t other : around) {
        const Line &a = lines_[k], &b = lines_[other];
        if (!are_in_row(twin, b) || overlap(a, b) <= 0) continue;
        const double left = std::abs(a.left - b.left), right = std::abs(a.right - b.right);
        if (std::abs(a.left + a.right - b.left - b.right) > 2 * exact * line.size) return false;
        centred += left > clearly * line.size && right > clearly * line.size;
      }
    }
    return centred >= a_few;
  });
}

/// Program code is indented by whole letters, so that other edges often meet by accident.
bool ParagraphFinder::is_indented_code(const Line& line) const {
  constexpr double around = 6;
  const auto number = static_cast<size_t>(&line - lines_.data());
  if (!entries_[number].is_typewriter || cells_[number]) return false;
  // But not what stands in the middle of its cell, or of a box with round corners.
  const auto [start, end] = cell_of(line);
  if (std::abs(start + end - line.left - line.right) < 0.1 * line.size || is_middle_of_shape(line))
    return false;
  const double letter = page_.glyphs[line.glyphs[0]].width;
  return std::ranges::any_of(near(line.base, line.base, around * line.size), [&](size_t i) {
    const Line& other = lines_[i];
    const double indent = std::abs(line.left - other.left) / letter;
    return entries_[i].is_typewriter && same_frame(line, other) && overlap(line, other) > 0 &&
           std::abs(line.size - other.size) < 0.01 * line.size &&
           std::abs(line.right - other.right) > 0.5 * letter &&
           std::abs(indent - std::round(indent)) < 0.02;
  });
}

/// The next line begins further left, and is no text at the right itself.
bool ParagraphFinder::is_indented(const Line& line) const {
  constexpr double directly = 1.4, least = 0.7, most = 3;
  return std::ranges::any_of(near(line.base - directly * line.size, line.base, 0), [&](size_t i) {
    const Line& next = lines_[i];
    const double indent = (line.left - next.left) / line.size;
    return next.base < line.base - 0.8 * line.size && same_frame(line, next) && indent > least &&
           indent < most && std::abs(next.size - line.size) < 0.01 * line.size &&
           line.right - line.left > 15 * line.size &&
           (next.right < line.right - line.size || begins_column(next));
  });
}

/// Long lines around begin a little further left, all at one place.
bool ParagraphFinder::is_indented_from_column(const Line& line) const {
  constexpr double around = 40, long_line = 15, least = 0.7, most = 3;
  constexpr size_t several = 3;
  if (line.right - line.left < long_line * line.size) return false;
  std::vector<double> lefts;
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    const double indent = (line.left - other.left) / line.size;
    const double off_centre = other.left + other.right - line.left - line.right;
    // But not from the text below a large title.
    if (same_frame(line, other) && indent > least && indent < most &&
        other.size > 0.85 * line.size && other.right - other.left > long_line * line.size &&
        std::abs(off_centre) > 0.2 * line.size)
      lefts.push_back(other.left);
  }
  return common_edge(lefts, 0.05 * line.size).second >= several;
}

/// At the foot of a page or a column: the full lines above begin a little further left and end
/// where it does.
bool ParagraphFinder::begins_paragraph(const Line& line) const {
  constexpr double around = 20, long_line = 15, least = 0.7, most = 3, exact = 0.05;
  constexpr size_t several = 3;
  if (line.right - line.left < long_line * line.size) return false;
  std::vector<double> lefts;
  for (const size_t i : near(line.base, line.base + around * line.size, 0)) {
    const Line& other = lines_[i];
    const double indent = (line.left - other.left) / line.size;
    if (same_frame(line, other) && indent > least && indent < most &&
        std::abs(other.right - line.right) < exact * line.size)
      lefts.push_back(other.left);
  }
  return common_edge(lefts, exact * line.size).second >= several;
}

double ParagraphFinder::blank_behind(const Line& line) const {
  const size_t last = line.glyphs.back();
  // The mark of a footnote hangs out of a title.
  if (line.y(page_.glyphs[last].origin) > line.base + 0.2 * line.size)
    return -page_.glyphs[last].width;
  return last + 1 < page_.glyphs.size() && page_.glyphs[last + 1].is_blank() &&
                 page_.glyphs[last + 1].shown == page_.glyphs[last].shown
             ? page_.glyphs[last + 1].width
             : 0;
}

/// Texts of one length below each other stand alike: where the last ones are that touch each other.
/// What is above and below them tells of all.
std::pair<double, double> ParagraphFinder::equals_around(const Line& line) const {
  constexpr double directly = 2.6, exact = 0.05;
  std::pair<double, double> ends{line.base, line.base};
  const auto go_on = [&](double& end, double direction) {
    for (bool has_next = true; has_next;) {
      has_next = false;
      for (const size_t i : near(end, end, directly * line.size)) {
        const Line& other = lines_[i];
        if (direction * (other.base - end) > 0.5 * line.size && same_frame(line, other) &&
            std::abs(other.left - line.left) < exact * line.size &&
            std::abs(other.right - line.right) < exact * line.size) {
          end = other.base;
          has_next = true;
          break;
        }
      }
    }
  };
  go_on(ends.first, -1), go_on(ends.second, 1);
  return ends;
}

/// A column of numbers of one length tells nothing: but longer and shorter ones in the columns
/// beside it end below each other.
bool ParagraphFinder::is_among_numbers_at_right(const Line& line) const {
  constexpr double around = 8, exact = 0.05, apart = 0.3;
  const auto lines = near(line.base, line.base, around * line.size);
  const auto is_digit = [](char32_t c) { return c >= U'0' && c <= U'9'; };
  const auto end_below = [&](bool behind) {
    const Line* cell = &line;
    while (true) {
      const Line* next = nullptr;
      for (const size_t i : near(line.base, line.base, exact * line.size)) {
        const Line& other = lines_[i];
        if (same_frame(line, other) &&
            (behind ? other.left > cell->right && (!next || other.left < next->left)
                    : other.right < cell->left && (!next || other.right > next->right)))
          next = &other;
      }
      if (!next || !is_figure(*next)) return false;
      cell = next;
      size_t ending = 0, others = 0;
      for (const size_t i : lines) {
        const Line& other = lines_[i];
        if (!same_frame(line, other) || !is_figure(other) || overlap(*cell, other) <= 0 ||
            std::abs(other.right - other.left - cell->right + cell->left) < apart * line.size)
          continue;
        if (std::abs(other.right - cell->right) < exact * line.size)
          ++ending;
        else if (std::ranges::any_of(other.text, is_digit))  // not the head of a column: "€"
          ++others;
      }
      if (ending + others > 0) return others == 0;
    }
  };
  return end_below(true) || (std::ranges::any_of(line.text, is_digit) && end_below(false));
}

/// "€29" in front of a small "/month", which it must go on touching, and nothing in front of it.
bool ParagraphFinder::has_unit_behind(const Line& line) const {
  constexpr double small = 0.8, exact = 0.02, closest = 0.1, free = 1;
  bool has_unit = false;
  for (const size_t i : near(line.base, line.base, exact * line.size)) {
    const Line& other = lines_[i];
    if (&other == &line || !same_frame(line, other)) continue;
    if (other.left < line.left && other.right > line.left - free * line.size) return false;
    has_unit |= other.size < small * line.size &&
                std::abs(other.left - line.right) < closest * line.size &&
                is_letter(other.text.back());
  }
  return has_unit;
}

/// The date above a printed web page, or the address below it: both begin in the margin.
bool ParagraphFinder::begins_at_edge_of_print(const Line& line) const {
  constexpr double apart = 0.8, exact = 0.02;
  const Matrix turn = line.turn();
  const double height = content::bounds(turn, page_.area).height();
  bool has_other = false;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other)) continue;
    if (other.left < line.left - exact * line.size) return false;
    has_other |= other.left < line.left + exact * line.size &&
                 std::abs(other.base - line.base) > apart * height;
  }
  return has_other;
}

/// "5  Menu        34", above "5.1  File . . . . . 35"
bool ParagraphFinder::heads_entries(const Line& line) const {
  constexpr double farthest = 2.2, exact = 0.1;
  const auto has_dots = [](const Line& it) {
    return it.text.contains(U"....") || it.text.contains(U". . . .");
  };
  // An entry of the next column is no number.
  const auto stands_behind = [&](size_t i) {
    const Line& other = lines_[i];
    return is_figure(other) && !has_dots(other) && same_frame(line, other) &&
           other.left > line.right && std::abs(other.base - line.base) < exact * line.size;
  };
  const auto is_entry = [&](size_t i) {
    const Line& other = lines_[i];
    return other.base < line.base - 0.5 * line.size && same_frame(line, other) &&
           other.left > line.left - exact * line.size && has_dots(other);
  };
  return !is_figure(line) &&
         std::ranges::any_of(near(line.base, line.base, exact * line.size), stands_behind) &&
         std::ranges::any_of(near(line.base, line.base, farthest * line.size), is_entry);
}

/// Numbers at the left begin where the name of their column does. `highest` is the base of the
/// first of them.
bool ParagraphFinder::stands_off_head(const Line& line, double highest) const {
  constexpr double directly = 2.6, longest = 12, clearly = 0.5;
  const auto is_digit = [](char32_t c) { return c >= U'0' && c <= U'9'; };
  if (std::ranges::none_of(line.text, is_digit)) return false;  // a blank to fill in
  return std::ranges::any_of(near(highest, highest, directly * line.size), [&](size_t i) {
    const Line& head = lines_[i];
    return head.base > highest + 0.5 * line.size && same_frame(line, head) && !is_value(head) &&
           overlap(line, head) > 0 && head.right - head.left < longest * line.size &&
           head.left < line.left - clearly * line.size;
  });
}

/// By itself in its row, begins where no other text does, and has about as much room on both sides:
/// the margins of the page are not equally wide, or the line has a blank at its end.
bool ParagraphFinder::is_nearly_in_middle(const Line& line) const {
  constexpr double about = 0.04, exact = 0.1, close = 4;
  const double widest = lines_.size() == 1 ? 0.55 : 0.4;  // a title page may have nothing else
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const double off_centre = (line.left + line.right - area.left - area.right) / 2;
  // What has a sign before it, or a box below it, begins there on purpose.
  return line.right - line.left < widest * area.width() &&
         std::abs(off_centre) < about * area.width() &&
         (u_isalnum(static_cast<UChar32>(line.text[0])) || line.text[0] == U'(') &&
         std::ranges::none_of(
             page_.obstacles,
             [&](const Obstacle& it) {
               const pdf::Rect box = content::bounds(turn, it.box);
               const bool is_underline = box.width() > box.height() && box.right < line.right + 1;
               return !is_underline && std::abs(box.left - line.left) < exact * line.size &&
                      box.top > line.base - close * line.size &&
                      box.bottom < line.base + close * line.size;
             }) &&
         std::ranges::none_of(lines_, [&](const Line& other) {
           return &other != &line && same_frame(line, other) && !other.hidden &&
                  (std::abs(other.left - line.left) < exact * line.size ||
                   std::abs(other.base - line.base) < 0.5 * line.size);
         });
}

/// The first letter above the entries of an index: in their middle, whatever stands in other
/// columns.
bool ParagraphFinder::is_middle_of_entries(const Line& line) const {
  constexpr double below = 8, exact = 0.02;
  constexpr size_t several = 3;
  const double centre = (line.left + line.right) / 2;
  double left = centre, right = centre;
  size_t entries = 0;
  // The widest ones first: short ones may end before the letter.
  for (const bool is_wide : {true, false})
    for (const size_t i : near(line.base - below * line.size, line.base - line.size, 0)) {
      const Line& other = lines_[i];
      if (!same_frame(line, other) || other.right < left || other.left > right ||
          (other.left < centre && other.right > centre) != is_wide)
        continue;
      left = std::min(left, other.left), right = std::max(right, other.right), ++entries;
    }
  return entries >= several && line.left - left > line.size &&
         std::abs(left + right - 2 * centre) < 2 * exact * line.size;
}

/// What a picture right above or below the line is called.
bool ParagraphFinder::is_middle_of_picture(const Line& line) const {
  constexpr double narrowest = 3, farthest = 2, exact = 0.05;
  const Matrix turn = line.turn();
  return std::ranges::any_of(page_.pictures, [&](const ShownPicture& picture) {
    const pdf::Rect box = content::bounds(turn, picture.seen());
    const double below = box.bottom - line.base - line.size, above = line.base - box.top;
    return box.width() > narrowest * line.size &&
           std::abs(box.left + box.right - line.left - line.right) < 2 * exact * line.size &&
           std::max(below, above) > -0.5 * line.size &&
           std::max(below, above) < farthest * line.size;
  });
}

/// The number above or below a bar code, or the name above a bar of colours.
bool ParagraphFinder::is_middle_of_bars(const Line& line) const {
  constexpr double farthest = 1.2, shortest = 2, exact = 0.06, clearly = 0.3, apart = 1;
  constexpr double capitals = 0.7, hardly = 0.05;  // figures may be spread over all of the code
  constexpr size_t of_one_bar = 2, of_code = 12;
  const Matrix turn = line.turn();
  std::vector<std::pair<double, double>> sides;
  for (const Obstacle& obstacle : page_.obstacles) {
    if (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge) continue;
    const pdf::Rect side = content::bounds(turn, obstacle.box);
    const double away =
        std::max(line.base - side.top, side.bottom - line.base - capitals * line.size);
    if (side.height() > shortest * line.size && side.width() < 0.5 * line.size && away > 0 &&
        away < farthest * line.size)
      sides.emplace_back(side.left, side.right);
  }
  std::ranges::sort(sides);
  const double centre = (line.left + line.right) / 2;
  for (size_t first = 0, next = 0; first < sides.size(); first = next) {
    for (next = first + 1;
         next < sides.size() && sides[next].first - sides[next - 1].first < apart * line.size;)
      ++next;
    const double left = sides[first].first, right = sides[next - 1].second;
    const bool is_one_bar = right - left < line.right - line.left;
    if (next - first >= (is_one_bar ? of_one_bar : of_code) && right - left > clearly * line.size &&
        std::abs(left - line.left) > (is_one_bar ? clearly : hardly) * line.size &&
        std::abs((left + right) / 2 - centre) < exact * line.size)
      return true;
  }
  return false;
}

/// Parts that touch each other, or nearly, are one figure, too, such as the lines of a grid.
void ParagraphFinder::find_figures() {
  constexpr size_t most = 5000;  // else it is a map
  constexpr double near = 3;
  figures_ = page_.figures;
  if (figures_.size() > most) return;
  std::vector<pdf::Rect> parts = figures_;
  const auto meet = [&](const pdf::Rect& a, const pdf::Rect& b) {
    return a.left < b.right + near && a.right > b.left - near && a.bottom < b.top + near &&
           a.top > b.bottom - near;
  };
  std::vector<pdf::Rect> whole;
  for (pdf::Rect figure : parts) {
    for (auto other = whole.begin(); other != whole.end();) {
      if (!meet(figure, *other)) {
        ++other;
        continue;
      }
      figure = content::united(figure, *other);
      whole.erase(other);
      other = whole.begin();
    }
    whole.push_back(figure);
  }
  figures_.insert(figures_.end(), whole.begin(), whole.end());
}

/// The name of a part of a drawing, right above or below it.
bool ParagraphFinder::is_middle_of_figure(const Line& line) const {
  constexpr double exact = 0.02, farthest = 2.2, clearly = 0.1, smallest = 0.5;
  if (has_text_beside(line)) return false;
  const Matrix turn = line.turn();
  bool is_in_middle = false;
  for (const pdf::Rect& it : figures_) {
    const pdf::Rect figure = content::bounds(turn, it);
    const double away =
        std::max(figure.bottom - line.base - 0.7 * line.size, line.base - figure.top);
    if (figure.width() < smallest * line.size || away < -0.1 * line.size ||
        away > farthest * line.size)
      continue;
    // Or it begins where one does.
    const double left = std::abs(figure.left - line.left),
                 right = std::abs(figure.right - line.right);
    if (left < exact * line.size && right > clearly * line.size) return false;
    is_in_middle |= left > clearly * line.size && std::abs(figure.left + figure.right - line.left -
                                                           line.right) < 2 * exact * line.size;
  }
  return is_in_middle;
}

/// What a circle stands for in the key of a chart, right below it.
bool ParagraphFinder::is_below_disc(const Line& line) const {
  constexpr double exact = 0.1, round = 0.1, highest = 0.3, farthest = 1;
  const Matrix turn = line.turn();
  const double centre = (line.left + line.right) / 2, top = line.base + 0.7 * line.size;
  return std::ranges::any_of(page_.covers, [&](const Cover& cover) {
    if (cover.outline.empty()) return false;
    const pdf::Rect disc = content::bounds(turn, cover.box);
    return disc.width() > line.right - line.left &&
           std::abs(disc.width() - disc.height()) < round * disc.width() &&
           std::abs((disc.left + disc.right) / 2 - centre) < exact * line.size &&
           disc.bottom > top - highest * line.size && disc.bottom < top + farthest * line.size;
  });
}

/// The title of a key begins where its colours do, which have their names beside them.
bool ParagraphFinder::heads_key(const Line& line) const {
  if (is_value(line)) return false;
  constexpr double exact = 0.05, closest = 0.1, farthest = 1.2, lowest = 0.8, beside = 4,
                   smallest = 0.6;
  const Matrix turn = line.turn();
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Edge && obstacle.kind != Obstacle::Kind::Picture)
      return false;
    const pdf::Rect field = content::bounds(turn, obstacle.box);
    const double below = line.base - field.top;
    return !obstacle.white && std::abs(field.left - line.left) < exact * line.size &&
           below > closest * line.size && below < farthest * line.size &&
           field.height() > lowest * line.size &&
           std::ranges::any_of(near(field.bottom, field.top, 0), [&](size_t i) {
             const Line& name = lines_[i];
             return same_frame(line, name) && name.left > line.left + line.size &&
                    name.left < line.left + beside * line.size && name.size > smallest * line.size;
           });
  });
}

/// In a box with round ends.
bool ParagraphFinder::is_between_equal_rules(const Line& line) const {
  constexpr double highest = 2, exact = 0.03, slack = 0.5;
  const Matrix turn = line.turn();
  std::vector<pdf::Rect> above, below;
  for (const Obstacle& obstacle : page_.obstacles) {
    if (obstacle.kind != Obstacle::Kind::Rule) continue;
    const pdf::Rect rule = content::bounds(turn, obstacle.box);
    if (rule.width() < rule.height() || line.left - rule.left < slack * line.size ||
        std::abs(rule.left + rule.right - line.left - line.right) > 2 * exact * line.size)
      continue;
    if (rule.bottom > line.base && rule.bottom < line.base + highest * line.size)
      above.push_back(rule);
    if (rule.top < line.base && rule.top > line.base - highest * line.size) below.push_back(rule);
  }
  return std::ranges::any_of(above, [&](const pdf::Rect& upper) {
    return std::ranges::any_of(below, [&](const pdf::Rect& lower) {
      return std::abs(upper.left - lower.left) < slack &&
             std::abs(upper.right - lower.right) < slack;
    });
  });
}

/// All other texts begin further right, and nothing stands behind it: a heading, although one of
/// them may end where it does.
bool ParagraphFinder::begins_page(const Line& line) const {
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  return area.right - line.right > 2 * (line.left - area.left) &&
         std::ranges::none_of(lines_, [&](const Line& other) {
           return &other != &line && same_frame(line, other) && !other.hidden &&
                  (other.left < line.left ||
                   (other.left > line.right && std::abs(other.base - line.base) < 0.5 * line.size));
         });
}

/// Far below all other texts, in the middle of the page but for the wider margin at its binding.
bool ParagraphFinder::is_page_number(const Line& line) const {
  constexpr double far = 3, wider = 0.05;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const double off_centre = (line.left + line.right - area.left - area.right) / 2;
  return lines_.size() > 1 && line.text.find_first_not_of(U"0123456789") == line.text.npos &&
         std::abs(off_centre) < wider * area.width() &&
         std::ranges::none_of(lines_, [&](const Line& other) {
           return &other != &line && same_frame(line, other) && !other.hidden &&
                  other.base < line.base + far * line.size;
         });
}

/// Small, in front of the lines of a program or a poem: they end at one place, even if all on the
/// page are equally long.
bool ParagraphFinder::is_number_of_line(const Line& line) const {
  constexpr double around = 4, exact = 0.02, small = 0.95;
  bool counts = false, has_text = false;
  for (const size_t i : near(line.base, line.base, around * line.size)) {
    const Line& other = lines_[i];
    if (other.hidden || !same_frame(line, other)) continue;
    has_text |= other.left > line.right && line.size < small * other.size;
    if (!is_value(other) || std::abs(other.left - line.left) > exact * line.size) continue;
    if (std::abs(other.right - line.right) > exact * line.size) return false;
    counts |= counts_lines(other);
  }
  return counts && has_text;
}

/// "I. Gardens" above "III. Houses": the numbers end below each other, and the words begin there.
bool ParagraphFinder::has_number_at_right(const Line& line) const {
  constexpr double around = 5, exact = 0.05, apart = 0.15;
  constexpr size_t longest = 6;
  const auto words_of = [&](const Line& it) {
    const size_t blank = it.text.find(U' ');
    if (blank == it.text.npos || blank < 2 || blank > longest || blank + 1 == it.text.size() ||
        (it.text[blank - 1] != U'.' && it.text[blank - 1] != U')') ||
        it.sources[blank + 1] == nothing)
      return static_cast<double>(NAN);
    return it.x(page_.glyphs[it.sources[blank + 1]].origin);
  };
  const double words = words_of(line);
  return std::isfinite(words) &&
         std::ranges::any_of(near(line.base, line.base, around * line.size), [&](size_t i) {
           const Line& other = lines_[i];
           return same_frame(line, other) && std::abs(other.left - line.left) > apart * line.size &&
                  std::abs(words_of(other) - words) < exact * line.size;
         });
}

/// Another one begins at the same place, or a line below where its words do. Or it has a sign
/// that nothing else has.
bool ParagraphFinder::is_item(const Line& line) const {
  constexpr double around = 5, directly = 1.6, beside = 0.5;
  constexpr std::u32string_view bullets = U"•◦▪●○■□➢✓";
  if (has_number_at_right(line)) return true;
  // "[7] Who wrote it" above "[8] Who wrote the next one".
  constexpr double next_entry = 8, exact = 0.05;
  const auto has_label = [](const Line& it) {
    constexpr size_t longest = 8;
    const size_t end = it.text.find(U"] ");
    return it.text[0] == U'[' && end < longest;
  };
  if (has_label(line) &&
      std::ranges::any_of(near(line.base, line.base, next_entry * line.size), [&](size_t i) {
        const Line& other = lines_[i];
        return &other != &line && same_frame(line, other) && has_label(other) &&
               std::abs(other.left - line.left) < exact * line.size;
      }))
    return true;
  // The bullet of inner lists is an "o" of another font.
  constexpr double closest = 2;
  constexpr size_t shortest = 3;
  const Line* sign = text_before(line);
  if (sign && sign->text == U"o" && line.text.size() >= shortest && is_letter(line.text[0]) &&
      line.left - sign->right < closest * line.size && !text_before(*sign))
    return true;
  return has_marker(line) &&
         (bullets.find(line.text[0]) != bullets.npos ||
          std::ranges::any_of(near(line.base, line.base, around * line.size), [&](size_t i) {
            const Line& other = lines_[i];
            return &other != &line && same_frame(line, other) &&
                   // Those of an inner list begin further in. But "75.00 kg" is none, nor are the
                   // chapters before and behind this one, at both ends of a row, nor lines that end
                   // at one place and have icons in front.
                   ((has_marker(other) &&
                     (std::abs(other.left - line.left) < 0.05 * line.size ||
                      ((is_letter(line.text[0]) || !is_figure(line)) &&
                       (u_isalnum(static_cast<UChar32>(line.text[0])) ||
                        std::abs(other.right - line.right) > 0.02 * line.size) &&
                       std::abs(other.base - line.base) > beside * line.size &&
                       std::abs(other.base - line.base) < directly * line.size))) ||
                    (other.base < line.base && hangs_behind_marker(line, other)));
          }));
}

/// Curves or slanted lines stand close by: the text explains them.
bool ParagraphFinder::is_beside_drawing(const Line& line) const {
  const double near = 3 * line.size;
  const pdf::Rect box = line.box();
  return pieces_.any({box.left - near, box.bottom - near, box.right + near, box.top + near},
                     [](const pdf::Rect&) { return true; });
}

/// Charts without marks have their numbers right below the lines of their grid.
bool ParagraphFinder::is_below_grid(const Line& line) const {
  constexpr double exact = 0.02, farthest = 1.2, shortest = 2;
  const Matrix turn = line.turn();
  const double centre = (line.left + line.right) / 2, top = line.base + 0.7 * line.size;
  return is_figure(line) && std::ranges::any_of(page_.obstacles, [&](const Obstacle& it) {
           if (it.kind != Obstacle::Kind::Rule) return false;
           const pdf::Rect rule = content::bounds(turn, it.box);
           return rule.height() > shortest * line.size && rule.bottom > top &&
                  rule.bottom < top + farthest * line.size &&
                  std::abs((rule.left + rule.right) / 2 - centre) < exact * line.size;
         });
}

/// A short upright line above or below the middle of a number: it belongs to an axis.
bool ParagraphFinder::is_at_mark(const Line& line) const {
  constexpr double longest = 1.2, exact = 0.1;
  const double farthest = is_figure(line) ? 1.8 : 1.2;
  const Matrix turn = line.turn();
  const double centre = (line.left + line.right) / 2, top = line.base + 0.7 * line.size;
  const auto is_mark = [&](const pdf::Rect& mark, double slack = exact) {
    const double above = mark.bottom - top, below = line.base - mark.top;
    return mark.height() > mark.width() && mark.height() < longest * line.size &&
           std::abs((mark.left + mark.right) / 2 - centre) < slack * line.size &&
           std::max(above, below) > 0 && std::max(above, below) < farthest * line.size;
  };
  const auto is_rule = [](const Obstacle& it) { return it.kind == Obstacle::Kind::Rule; };
  // Programs may have measured the numbers in another font.
  constexpr double touches = 0.1, nearly = 0.2;
  const double slack = is_figure(line) ? nearly : exact;
  if (std::ranges::any_of(page_.obstacles, [&](const Obstacle& it) {
        return is_rule(it) && is_mark(content::bounds(turn, it.box), slack);
      }))
    return true;
  // Or it is as short as a dot is wide, and stands on its axis.
  const double reach = (farthest + longest) * line.size;
  const pdf::Rect around{line.left, line.base - reach, line.right, top + reach};
  return is_figure(line) && has_piece(line, around, [&](const pdf::Rect& mark) {
           return is_mark(mark, nearly) &&
                  std::ranges::any_of(page_.obstacles, [&](const Obstacle& it) {
                    const pdf::Rect axis = content::bounds(turn, it.box);
                    return is_rule(it) && axis.left < line.left && axis.right > centre &&
                           axis.width() > 2 * line.size && axis.height() < mark.height() &&
                           axis.bottom < mark.top + touches * line.size &&
                           axis.top > mark.bottom - touches * line.size;
                  });
         });
}

/// Names below the bars of a chart: their middles are equally far apart, their edges are not.
bool ParagraphFinder::is_in_even_row(const Line& line, size_t several) const {
  constexpr double exact = 0.1, clearly = 0.25;
  std::vector<const Line*> row;
  for (const size_t i : near(line.base, line.base, 0.05 * line.size))
    if (same_frame(line, lines_[i]) && std::abs(lines_[i].size / line.size - 1) < exact)
      row.push_back(&lines_[i]);
  if (row.size() < several) return false;
  std::ranges::sort(row, {}, &Line::left);
  const auto steps = [&](auto place) {
    double least = INFINITY, most = 0;
    for (size_t i = 1; i < row.size(); ++i) {
      const double step = place(*row[i]) - place(*row[i - 1]);
      least = std::min(least, step), most = std::max(most, step);
    }
    return most - least;
  };
  // Three may stand so by accident, or at the left, in the middle and at the right of a page.
  const auto width = [](const Line& it) { return it.right - it.left; };
  const bool is_triple = row.size() == 3;
  if (is_triple && std::abs(width(*row[0]) - width(*row[2])) < clearly * line.size) return false;
  const double centres = steps([](const Line& it) { return (it.left + it.right) / 2; }),
               edges = std::min(steps([](const Line& it) { return it.left; }),
                                steps([](const Line& it) { return it.right; }));
  // Single letters are nearly as wide as each other, but their middles are exact.
  constexpr double very_exact = 0.015, slightly = 0.05, times = 4;
  return (edges > clearly * line.size && centres < (is_triple ? 0.02 : exact) * line.size) ||
         (!is_triple && edges > std::max(slightly * line.size, times * centres) &&
          centres < very_exact * line.size);
}

/// Words have such a mark by accident, several beside each other don't.
bool ParagraphFinder::is_name_on_axis(const Line& line) const {
  return std::ranges::any_of(near(line.base, line.base, 0.1 * line.size), [&](size_t i) {
    const Line& other = lines_[i];
    return &other != &line && same_frame(line, other) && overlap(line, other) <= 0 &&
           is_at_mark(other);
  });
}

/// The same of an upright axis, whose marks lie at the height of its numbers.
bool ParagraphFinder::is_before_mark(const Line& line) const {
  constexpr double longest = 1.2, farthest = 1.2, exact = 0.15;
  const Matrix turn = line.turn();
  const double middle = line.base + 0.35 * line.size;
  return std::ranges::any_of(page_.obstacles, [&](const Obstacle& obstacle) {
    if (obstacle.kind != Obstacle::Kind::Rule) return false;
    const pdf::Rect mark = content::bounds(turn, obstacle.box);
    return mark.width() > mark.height() && mark.width() < longest * line.size &&
           std::abs((mark.bottom + mark.top) / 2 - middle) < exact * line.size &&
           mark.left > line.right && mark.left < line.right + farthest * line.size;
  });
}

/// As prices do.
bool ParagraphFinder::ends_cell(const Line& line, double left, double right, double times) {
  const double before = line.left - left, after = right - line.right;
  return std::ranges::none_of(line.text, is_letter) && std::isfinite(before + after) &&
         after < 0.6 * line.size && before > std::max(line.size, times * after);
}

/// Drawing programs measure letters in their own way.
bool ParagraphFinder::is_middle_of_frame(const Line& line, double left, double right) {
  constexpr double widest_margin = 1.5, slack = 0.45;
  const double before = line.left - left, after = right - line.right;
  return std::isfinite(before + after) && before > widest_margin * line.size &&
         std::abs(before - after) < slack * line.size;
}

/// As in a circle, which no cell of a table is.
bool ParagraphFinder::is_alone_in_round_shape(const Line& line) const {
  constexpr double directly = 2;
  return is_middle_of_shape(line, true) &&
         std::ranges::none_of(near(line.base, line.base, directly * line.size), [&](size_t i) {
           return &lines_[i] != &line && same_frame(line, lines_[i]) &&
                  overlap(line, lines_[i]) > 0;
         });
}

/// A number in a circle that hides whatever lies below it.
bool ParagraphFinder::is_on_disc(const Line& line) const {
  constexpr double exact = 0.2, upright = 0.3, largest = 5, round = 0.1;
  const double centre = (line.left + line.right) / 2, middle = line.base + 0.35 * line.size;
  const size_t text = page_.glyphs[line.glyphs[0]].shown;
  const Cover* disc = page_.ground_of(text, line.place(centre, middle));
  if (!disc || disc->outline.empty()) return false;
  const Matrix turn = line.turn();
  const pdf::Rect box = content::bounds(turn, disc->box);
  return box.width() < largest * line.size &&
         std::abs(box.width() - box.height()) < round * box.width() &&
         std::abs((box.left + box.right) / 2 - centre) < exact * line.size &&
         std::abs((box.bottom + box.top) / 2 - middle) < upright * line.size &&
         std::ranges::none_of(near(box.bottom, box.top, 0), [&](size_t i) {
           const Line& other = lines_[i];
           return &other != &line && !other.hidden && other.left < box.right &&
                  other.right > box.left;
         });
}

/// A key to press, or the name of a function: its frame stays, whatever begins below it. The next
/// cell of a table stands right above or below.
bool ParagraphFinder::is_in_badge(const Line& line) const {
  constexpr double exact = 0.1, widest_margin = 1.5;
  const Matrix turn = line.turn();
  const double middle = line.base + 0.3 * line.size;
  return std::ranges::any_of(page_.badges, [&](const pdf::Rect& badge) {
    const pdf::Rect frame = content::bounds(turn, badge);
    const auto is_inside = [&](const Line& other) {
      return same_frame(line, other) && !other.hidden && other.left < frame.right &&
             other.right > frame.left && other.base > frame.bottom && other.base < frame.top;
    };
    const auto is_next_cell = [&](const pdf::Rect& it) {
      constexpr double near = 1;
      const pdf::Rect other = content::bounds(turn, it);
      const double apart = std::max(other.bottom - frame.top, frame.bottom - other.top);
      return std::abs(apart) < near && (std::abs(other.left - frame.left) < near ||
                                        std::abs(other.right - frame.right) < near);
    };
    const double before = line.left - frame.left, after = frame.right - line.right;
    return frame.bottom < middle && frame.top > middle && before > 0 &&
           before < widest_margin * line.size && std::abs(before - after) < 2 * exact * line.size &&
           std::ranges::count_if(lines_, is_inside) == 1 &&
           std::ranges::none_of(page_.badges, is_next_cell);
  });
}

/// The rule above or below a text, such as that of a header or of a picture's frame, tells what
/// it is to be in line with.
Alignment ParagraphFinder::alignment_at_rule(const Line& line) const {
  constexpr double farthest = 4.7, exact = 0.06, shortest = 5;
  const Matrix turn = line.turn();
  const pdf::Rect area = content::bounds(turn, page_.area);
  const double near = 2.5 * line.size;
  double nearest = farthest * line.size;
  Alignment found = Alignment::Left;
  bool is_below_axis = false;
  for (const Obstacle& obstacle : page_.obstacles) {
    if (obstacle.kind != Obstacle::Kind::Rule && obstacle.kind != Obstacle::Kind::Edge) continue;
    const pdf::Rect rule = content::bounds(turn, obstacle.box);
    const double distance = std::abs((rule.bottom + rule.top) / 2 - line.base);
    // Charts paint all of their page.
    constexpr double edge = 0.5;
    if (rule.bottom < area.bottom + edge || rule.top > area.top - edge) continue;
    // Some of its words are underlined.
    const bool is_own =
        rule.left > line.left + exact * line.size && rule.right < line.right + exact * line.size;
    if (rule.width() < shortest * line.size || rule.height() > rule.width() || is_own ||
        rule.right < line.left || rule.left > line.right)
      continue;
    // The frame around all of a chart may be nearer than its axis.
    constexpr double hardly = 0.01;
    is_below_axis |=
        distance < farthest * line.size && rule.bottom > line.base &&
        line.left - rule.left > line.size &&
        std::abs(rule.left + rule.right - line.left - line.right) < 2 * hardly * line.size;
    const double before = line.left - rule.left, after = rule.right - line.right;
    const bool is_in_middle = std::abs(before - after) < 2 * exact * line.size;
    // The axis may end before the frame that it lies on.
    const bool is_frame = is_in_middle && distance > near && distance < nearest + exact * line.size;
    if (distance >= nearest && !is_frame) continue;
    nearest = distance;
    // The name of an axis stands below its numbers.
    if (distance > near && !is_in_middle) continue;
    // What begins far behind the left end may stand a little off the right one.
    constexpr double far = 5, little = 0.25;
    const double slack = before > far * line.size && after > 0 ? little : exact;
    found = std::abs(before) < line.size                                      ? Alignment::Left
            : std::abs(after) < slack * line.size                             ? Alignment::Right
            : is_in_middle || is_middle_of_frame(line, rule.left, rule.right) ? Alignment::Center
                                                                              : Alignment::Left;
  }
  return found == Alignment::Left && is_below_axis ? Alignment::Center : found;
}

/// As far from the right edge of the page as other texts begin from the left one.
bool ParagraphFinder::is_at_right_margin(const Line& line, const pdf::Rect& area,
                                         double tolerance) const {
  if (line.left < (area.left + area.right) / 2 || is_drawing(page_, line)) return false;
  // The next lines go further.
  constexpr double directly = 1.5, clearly = 0.2;
  if (std::ranges::any_of(near(line.base, line.base, directly * line.size), [&](size_t i) {
        return same_frame(line, lines_[i]) && overlap(line, lines_[i]) > 0 &&
               lines_[i].right > line.right + clearly * line.size;
      }))
    return false;
  double left = INFINITY, right = -INFINITY;
  std::vector<double> ends;
  const auto all = near(line.base, line.base, INFINITY);
  for (const size_t i : all) {
    const Line& other = lines_[i];
    if (!same_frame(line, other) || other.hidden) continue;
    left = std::min(left, other.left), right = std::max(right, other.right);
    if (&other != &line) ends.push_back(other.right);
  }
  if (std::abs(area.right - line.right - (left - area.left)) <= tolerance) return true;
  // An address may begin further left than the letter, whose date ends at the other margin.
  constexpr double very_exact = 0.005;
  if (line.right >= right && std::ranges::any_of(lines_, [&](const Line& other) {
        return same_frame(line, other) && !other.hidden &&
               std::abs(other.left - area.left - (area.right - line.right)) <
                   very_exact * line.size;
      }))
    return true;
  // The header of a print may begin further left than all of the page.
  constexpr double exact = 0.03, apart = 2;
  constexpr long many = 5;
  const Line* before = text_before(line);
  if ((!before || line.left - before->right > apart * line.size) &&
      std::ranges::count_if(all, [&](size_t i) {
        const Line& other = lines_[i];
        return std::abs(other.left - area.left - (area.right - line.right)) < exact * line.size &&
               !other.hidden && same_frame(line, other);
      }) >= many)
    return true;
  // The only text of a page.
  constexpr double widest_margin = 0.12;
  if (ends.empty() && area.right - line.right < widest_margin * area.width()) return true;
  // On a title page, all may begin anywhere and end at one place.
  constexpr long several = 2;
  const auto at_edge = std::ranges::count_if(
      ends, [&](double end) { return std::abs(end - right) < 0.05 * line.size; });
  return at_edge >= several && 2 * at_edge >= static_cast<long>(ends.size()) &&
         right - line.right <= tolerance;
}

/// By itself, a little further right than the longest lines of the texts around, which never quite
/// reach the edge of their column.
bool ParagraphFinder::ends_behind_ragged(const Line& line, const pdf::Rect& area) const {
  constexpr double ragged = 1.2, long_line = 20, apart = 8;
  const Line* before = text_before(line);
  if (line.left < (area.left + area.right) / 2 ||
      (before && line.left - before->right < apart * line.size))
    return false;
  double right = -INFINITY;
  int long_ones = 0;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    right = std::max(right, other.right);
    long_ones += other.right - other.left > long_line * line.size &&
                 other.right > line.right - 4 * ragged * line.size;
  }
  return long_ones > 1 && line.right >= right && line.right - right < ragged * line.size;
}

/// The texts of its row begin at equal distances, as cells do. `at_left`: and end anywhere.
bool ParagraphFinder::is_in_even_columns(const Line& line, bool at_left) const {
  constexpr size_t fewest = 3;
  constexpr double exact = 0.02;
  constexpr double clearly = 0.3;
  std::vector<double> lefts;
  double least = INFINITY, most = 0;
  for (const size_t i : near(line.base, line.base, 0.05 * line.size))
    if (const Line& other = lines_[i]; same_frame(line, other)) {
      lefts.push_back(other.left);
      least = std::min(least, other.right - other.left);
      most = std::max(most, other.right - other.left);
    }
  if (lefts.size() < fewest || (at_left && most - least < clearly * line.size)) return false;
  std::ranges::sort(lefts);
  const double step = lefts[1] - lefts[0];
  for (size_t i = 2; i < lefts.size(); ++i)
    if (std::abs(lefts[i] - lefts[i - 1] - step) > exact * line.size) return false;
  return true;
}

/// Two texts in one row: the first begins further left than all others, the second ends further
/// right.
bool ParagraphFinder::ends_header(const Line& line) const {
  if (is_in_even_columns(line)) return false;
  const Line* first = &line;
  constexpr size_t a_few = 2;
  size_t above = 0, below = 0;
  for (const Line& other : lines_) {
    if (!same_frame(line, other) || other.hidden) continue;
    above += other.base > line.base + line.size, below += other.base < line.base - line.size;
    // In the middle of a drawing.
    if (above > a_few && below > a_few) return false;
    if (other.right > line.right) return false;
    if (other.left < first->left) first = &other;
  }
  // The number of the page, and the title of its chapter.
  constexpr double far = 8;
  const bool is_beside_number = first->text.find_first_not_of(U"0123456789") == line.text.npos;
  // The names of drawings stand nearly side by side, too.
  return std::abs(first->base - line.base) < 0.03 * line.size &&
         line.left - first->right > (is_beside_number ? far * line.size : line.right - line.left);
}

/// The numbers of a list of contents: the title above, or the page's number below, stands in the
/// middle between their end and where the page's texts begin.
bool ParagraphFinder::ends_opposite_margin(const Line& line) const {
  constexpr double exact = 0.02, far = 5;
  double left = line.left;
  for (const Line& other : lines_) {
    if (!same_frame(line, other) || other.hidden) continue;
    if (other.right > line.right + exact * line.size) return false;
    left = std::min(left, other.left);
  }
  return std::ranges::any_of(lines_, [&](const Line& other) {
    return same_frame(line, other) && !other.hidden && other.left > left + far * line.size &&
           std::abs(other.left + other.right - left - line.right) < 2 * exact * line.size;
  });
}

/// The last of three in the first or the last row of a page, where the second stands in the middle
/// between the others. What stands in the margins tells nothing.
bool ParagraphFinder::ends_header_of_three(const Line& line) const {
  if (is_drawing(page_, line)) return false;
  constexpr double exact = 0.03, apart = 3, middle = 0.25;
  std::vector<const Line*> row;
  bool is_below = false, is_above = false;
  for (const Line& other : lines_) {
    if (!same_frame(line, other) || other.hidden) continue;
    is_below |= other.base > line.base + line.size;
    is_above |= other.base < line.base - line.size;
    if (std::abs(other.base - line.base) < exact * line.size) row.push_back(&other);
  }
  if (row.size() != 3 || is_below == is_above) return false;
  std::ranges::sort(row, {}, &Line::left);
  const double between = (row[0]->left + row[2]->right) / 2;
  return row[2] == &line && row[1]->left > row[0]->right + apart * line.size &&
         line.left > row[1]->right + apart * line.size &&
         std::abs((row[1]->left + row[1]->right) / 2 - between) < middle * line.size;
}

/// "The title  7" at the end of a header, far from the rest of it.
bool ParagraphFinder::is_before_page_number(const Line& line) const {
  constexpr double exact = 0.2, closest = 2.5, times = 3;
  const Line *before = nullptr, *number = nullptr;
  bool is_below = false, is_above = false, has_others = false;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    is_below |= other.base > line.base + line.size;
    is_above |= other.base < line.base - line.size;
    if (std::abs(other.base - line.base) > exact * line.size) continue;
    if (other.left > line.right)
      has_others |= std::exchange(number, &other) != nullptr;
    else if (!before || other.right > before->right)
      before = &other;
  }
  if (is_below == is_above || has_others || !before || !number ||
      number->text.find_first_not_of(U"0123456789") != number->text.npos)
    return false;
  const double gap = number->left - line.right;
  return gap < closest * line.size && line.left - before->right > times * gap;
}

/// At the foot or the head of a page, behind a text in its very middle; the page's number behind
/// any.
bool ParagraphFinder::ends_row_of_three(const Line& line, const pdf::Rect& area) const {
  if (is_in_even_columns(line)) return false;
  const bool is_number = line.text.find_first_not_of(U"0123456789") == line.text.npos;
  const double middle = (area.left + area.right) / 2;
  bool is_behind_middle = false, is_below = false, is_above = false;
  for (const Line& other : lines_) {
    if (&other == &line || !same_frame(line, other) || other.hidden) continue;
    if (other.right > line.right) return false;
    is_below |= other.base > line.base + line.size;
    is_above |= other.base < line.base - line.size;
    is_behind_middle |=
        std::abs(other.base - line.base) < 0.03 * line.size &&
        other.right + 2 * line.size < line.left &&
        (is_number || std::abs((other.left + other.right) / 2 - middle) < 0.05 * line.size);
  }
  return is_behind_middle && is_below != is_above;
}

}  // namespace pdf_editor::text_edit
