#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

namespace pdf_editor::text_edit {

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

}  // namespace pdf_editor::text_edit
