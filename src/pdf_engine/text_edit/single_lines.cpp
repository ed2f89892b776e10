#include "pdf_engine/text_edit/paragraph_finder.h"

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

}  // namespace pdf_editor::text_edit
