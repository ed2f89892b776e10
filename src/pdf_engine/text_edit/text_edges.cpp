#include "pdf_engine/text_edit/paragraph_finder.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"

namespace pdf_editor::text_edit {

/// Where the text of a cell ends, with the same margin at both sides.
double ParagraphFinder::cell_right(const Line& upper, const Line& lower) const {
  const auto [start, end] = cell_around(upper, lower);
  return end - (upper.left - start);
}

/// A circle to tick, which is no field.
bool ParagraphFinder::has_circle_before(const Line& line) const {
  constexpr int fewest = 4;
  constexpr double widest = 2.2;
  const pdf::Rect beside{line.left - widest * line.size, line.base - 0.4 * line.size, line.left,
                         line.base + 1.1 * line.size};
  double left = line.left;
  int parts = 0;
  has_piece(line, beside, [&](const pdf::Rect& box) {
    if (box.left <= beside.left || box.right >= beside.right || box.bottom <= beside.bottom ||
        box.top >= beside.top)
      return false;
    left = std::min(left, box.left), ++parts;
    return false;
  });
  if (parts < fewest) return false;
  // The side of a larger drawing, such as the sign beside a warning, is none.
  return !has_piece(line, {left - 0.3 * line.size, line.base, left, line.base + line.size},
                    [&](const pdf::Rect& box) { return box.left < left; });
}

/// The lines of an explanation begin below its first word, which stands behind a bold term.
bool ParagraphFinder::hangs_behind_term(const Line& upper, const Line& lower) const {
  constexpr double exact = 0.02;
  const size_t blank = upper.text.find(U' ');
  for (size_t i = blank; i != upper.text.npos; i = upper.text.find(U' ', i + 1)) {
    const size_t last = upper.sources[i - 1], next = upper.sources[i + 1];
    if (last == nothing || next == nothing || font_of(last) == font_of(next)) continue;
    return std::abs(left_of(page_, upper, next) - lower.left) < exact * upper.size;
  }
  return false;
}

/// East Asian stops may hang out of the column, but no letters.
void ParagraphFinder::pull_in_stops(const Paragraph& paragraph, std::vector<double>& ends) const {
  constexpr double least = 0.4, most = 1.1;
  const auto has_stop = [&](size_t i) { return ends_with_square_stop(lines_[paragraph.lines[i]]); };
  double letters = -INFINITY;
  for (size_t i = 0; i < ends.size(); ++i)
    if (!has_stop(i)) letters = std::max(letters, ends[i]);
  const double size = lines_[paragraph.lines[0]].size;
  for (size_t i = 0; i < ends.size(); ++i)
    if (has_stop(i) && ends[i] > letters + least * size && ends[i] < letters + most * size)
      ends[i] = letters;
}

/// The longest by far, in the same font as all others.
bool ParagraphFinder::has_one_stretched_line(const Paragraph& paragraph) const {
  constexpr double shorter = 2, long_line = 25, wider = 1.4;
  const size_t full =
      *std::ranges::max_element(paragraph.lines, {}, [&](size_t i) { return lines_[i].right; });
  const Line& line = lines_[full];
  const double gap = word_gap_of(line, 5);
  double widest = 0;  // of the others
  for (const size_t i : paragraph.lines) {
    if (i == full) continue;
    if (entries_[i].font != entries_[full].font || entries_[i].is_typewriter ||
        lines_[i].right > line.right - shorter * line.size)
      return false;
    widest = std::max(widest, word_gap_of(lines_[i], 1));
  }
  return widest > 0 && gap > wider * widest && line.right - line.left > long_line * line.size;
}

/// Where the texts at its right begin, if more than one of its lines has such a neighbour. Short
/// names in front of them were not made to fill a column.
double ParagraphFinder::next_column(const Paragraph& paragraph) const {
  constexpr double narrowest = 8;
  constexpr size_t several = 2;
  double left = INFINITY, right = -INFINITY, width = 0;
  for (const size_t i : paragraph.lines) {
    right = std::max(right, lines_[i].right);
    width = std::max(width, (lines_[i].right - lines_[i].left) / lines_[i].size);
  }
  size_t beside = 0;
  for (const size_t i : paragraph.lines) {
    double next = INFINITY;
    for (const size_t k : near(lines_[i].base, lines_[i].base, 0.3 * lines_[i].size))
      if (same_frame(lines_[i], lines_[k]) && lines_[k].left > right)
        next = std::min(next, lines_[k].left);
    beside += std::isfinite(next);
    left = std::min(left, next);
  }
  return beside < several || width < narrowest ? INFINITY : left;
}

/// Where the lines of a text end, and those around it that begin where it does: its column is as
/// wide as they are.
class ParagraphFinder::ColumnEnd {
 public:
  ColumnEnd(const ParagraphFinder& finder, Paragraph& paragraph, double left);
  void find();
  double longest() const { return longest_; }

 private:
  void add_ends_around();
  bool is_repeated(const Line& other) const;
  void find_own_edge();
  bool is_shared() const;
  bool is_stretched_to_edge(bool others_agree) const;
  bool is_as_wide(const Obstacle& obstacle) const;
  bool divides_word_before(double edge) const;
  bool is_usual(double edge, size_t same) const;
  bool is_ragged(double edge) const;

  const ParagraphFinder& finder_;
  const std::vector<Line>& lines_;
  Paragraph& paragraph_;
  const size_t count_;
  const Line &first_, &last_;
  const double size_, left_;
  const bool is_typewriter_;
  std::vector<double> own_, all_;
  double longest_ = 0, own_edge_ = 0;
  size_t own_same_ = 0;  // how many of its lines end there
  bool ends_in_hyphens_ = false;
};

ParagraphFinder::ColumnEnd::ColumnEnd(const ParagraphFinder& finder, Paragraph& paragraph,
                                      double left)
    : finder_(finder),
      lines_(finder.lines_),
      paragraph_(paragraph),
      count_(paragraph.lines.size()),
      first_(lines_[paragraph.lines.front()]),
      last_(lines_[paragraph.lines.back()]),
      size_(first_.size),
      left_(left),
      is_typewriter_(finder.entries_[paragraph.lines[0]].is_typewriter) {
  for (const size_t i : paragraph.lines) own_.push_back(lines_[i].right);
  finder.pull_in_stops(paragraph, own_);
  longest_ = std::ranges::max(own_);
  add_ends_around();
  find_own_edge();
}

void ParagraphFinder::ColumnEnd::add_ends_around() {
  all_ = own_;
  // Lines that would not fit into its cell do not count.
  const double border = count_ > 1 ? std::min(finder_.cell_around(first_, last_).second,
                                              finder_.next_column(paragraph_))
                                   : INFINITY;
  for (const size_t i : finder_.near(last_.base, first_.base, 30 * size_))
    if (const Line& other = lines_[i];
        other.right < border && !is_repeated(other) && !ends_with_square_stop(other) &&
        std::abs(other.left - left_) < 0.5 * size_ && std::abs(other.size / size_ - 1) < 0.12 &&
        same_frame(first_, other) && (is_typewriter_ || !finder_.entries_[i].is_typewriter))
      all_.push_back(other.right);
}

bool ParagraphFinder::ColumnEnd::is_repeated(const Line& other) const {
  return std::ranges::any_of(paragraph_.lines, [&](size_t i) {
    return &lines_[i] != &other && lines_[i].text == other.text;
  });
}

void ParagraphFinder::ColumnEnd::find_own_edge() {
  const std::vector<double> full(own_.begin(), own_.end() - 1);
  std::tie(own_edge_, own_same_) = common_edge(full, 0.12 * size_);
  if (count_ < 3) return;
  // Words that are divided do not end so close to each other by accident: their hyphens may hang
  // out.
  constexpr double hanging = 0.25;
  const auto [nearest, farthest] = std::ranges::minmax(full);
  ends_in_hyphens_ = farthest - nearest < hanging * size_ && finder_.has_divided_word(paragraph_);
  if (ends_in_hyphens_ && own_same_ + 1 < count_) own_edge_ = nearest;
}

void ParagraphFinder::ColumnEnd::find() {
  constexpr double narrowest = 5;  // a column
  auto [edge, same] = common_edge(all_, 0.12 * size_);
  paragraph_.right = std::ranges::max(all_);
  // Where its own lines end says more than all the others around, if some agree.
  const bool is_sure = is_shared() && !finder_.runs_over(paragraph_, own_edge_);
  if (is_sure) edge = own_edge_;
  if (divides_word_before(edge)) {
    paragraph_.right = longest_;
    paragraph_.has_edge = true;
  } else if ((is_sure || is_usual(edge, same)) && edge - left_ > narrowest * size_ &&
             !finder_.ends_there_by_accident(paragraph_)) {
    // Most lines end at one edge, a few run over it.
    paragraph_.right = edge;
    paragraph_.has_edge = true;
    if (paragraph_.alignment == Alignment::Left &&
        finder_.fills_column(paragraph_, left_, longest_))
      paragraph_.alignment = Alignment::Justify;
  }
  // Of several lines only one is full: its gaps are far wider than those of all others.
  if (count_ > 2 && paragraph_.alignment == Alignment::Left &&
      finder_.has_one_stretched_line(paragraph_)) {
    paragraph_.right = longest_;
    paragraph_.has_edge = true;
    paragraph_.alignment = Alignment::Justify;
  }
}

/// By most of its own lines and some around them, or by what only full lines have.
bool ParagraphFinder::ColumnEnd::is_shared() const {
  const auto agreeing =
      std::count_if(all_.begin() + static_cast<long>(count_), all_.end(),
                    [&](double other) { return std::abs(other - own_edge_) <= 0.06 * size_; });
  const auto has_exact_pair = [&] {
    return (finder_.has_exact_gaps(paragraph_) && finder_.is_stretched(paragraph_, 0.004)) ||
           finder_.has_divided_word(paragraph_) ||
           finder_.others_end_at(own_edge_, paragraph_, 0.004) > 1 ||
           std::ranges::any_of(finder_.page_.obstacles,
                               [&](const Obstacle& it) { return is_as_wide(it); });
  };
  return (own_same_ * 4 >= (count_ - 1) * 3 && agreeing >= (own_same_ > 1 ? 3 : 5)) ||
         (own_same_ + 1 == count_ && is_stretched_to_edge(agreeing > 0)) ||
         finder_.ends_exactly(paragraph_) || ends_in_hyphens_ || (count_ == 2 && has_exact_pair());
}

bool ParagraphFinder::ColumnEnd::is_stretched_to_edge(bool others_agree) const {
  return finder_.is_stretched(paragraph_) &&
         (count_ > 2 || others_agree || finder_.others_end_at(own_edge_, paragraph_) > 0 ||
          finder_.is_stretched(paragraph_,
                               finder_.has_usual_gap(paragraph_.lines.back()) ? 0.04 : 0.08));
}

/// A line or a box above or below goes from one side of the column to the other.
bool ParagraphFinder::ColumnEnd::is_as_wide(const Obstacle& obstacle) const {
  constexpr double shortest = 15, closest = 0.6, same = 0.02;
  const pdf::Rect box = content::bounds(first_.turn(), obstacle.box);
  return (obstacle.kind == Obstacle::Kind::Rule || obstacle.kind == Obstacle::Kind::Edge) &&
         box.width() > shortest * size_ && std::abs(box.left - left_) < same * size_ &&
         std::abs(box.right - own_edge_) < same * size_ &&
         (box.top < last_.base - closest * size_ || box.bottom > first_.base + size_);
}

/// Nobody divides a word where there is more room.
bool ParagraphFinder::ColumnEnd::divides_word_before(double edge) const {
  const auto is_divided = [&](size_t upper, size_t lower) {
    return is_joinable_hyphen(lines_[upper].text, lines_[lower].text);
  };
  return edge > longest_ + 0.5 * size_ &&
         std::ranges::adjacent_find(paragraph_.lines, is_divided) != paragraph_.lines.end();
}

bool ParagraphFinder::ColumnEnd::is_usual(double edge, size_t same) const {
  // Signs at the end may hang out where letters are stretched.
  const double exact = finder_.has_stretched_letters(paragraph_) ? 0.3 : 0.12;
  return same >= 3 && longest_ < edge + 3 * size_ &&
         (same * 3 >= all_.size() ||
          (std::abs(longest_ - edge) <= exact * size_ && !is_typewriter_)) &&
         !is_ragged(edge);
}

/// Of ragged lines, some end at one place by accident, and others go further. But not most of them
/// at the very same place.
bool ParagraphFinder::ColumnEnd::is_ragged(double edge) const {
  constexpr double further = 0.25, same_place = 0.002;
  constexpr long several = 2;
  const long count = static_cast<long>(count_);
  const long longer =
      std::ranges::count_if(own_, [&](double end) { return end > edge + further * size_; });
  const long exactly = std::ranges::count_if(
      own_, [&](double end) { return std::abs(end - edge) < same_place * size_; });
  return longer >= several && 4 * longer >= count && 2 * exactly <= count;
}

/// A few short lines that all stand in the middle of what is drawn around them.
bool ParagraphFinder::is_name_in_shape(const Paragraph& paragraph) const {
  constexpr size_t longest_name = 4;
  constexpr double widest_name = 20;
  const Line& first = lines_[paragraph.lines[0]];
  return paragraph.lines.size() > 1 && paragraph.lines.size() <= longest_name &&
         std::ranges::all_of(paragraph.lines, [&](size_t i) {
           const Line& line = lines_[i];
           return line.right - line.left < widest_name * first.size &&
                  std::abs(line.left + line.right - first.left - first.right) < 0.2 * first.size &&
                  is_middle_of_shape(line);
         });
}

void ParagraphFinder::measure(Paragraph& paragraph) const {
  const size_t count = paragraph.lines.size();
  const Line &first = lines_[paragraph.lines.front()], &last = lines_[paragraph.lines.back()];
  paragraph.leading =
      count > 1 ? (first.base - last.base) / static_cast<double>(count - 1) : 1.2 * first.size;
  if (count > 1) paragraph.alignment = alignment_of(paragraph, first.size);
  if (paragraph.alignment == Alignment::Left && is_name_in_shape(paragraph))
    paragraph.alignment = Alignment::Center;
  const double left = count > 1 ? lines_[paragraph.lines[1]].left : first.left;
  ColumnEnd end(*this, paragraph, left);
  end.find();
  keep_on_page(paragraph, left);
  if (count > 1 && cells_[paragraph.lines[0]])
    paragraph.right = std::max(paragraph.right, cell_right(first, last));
  for (const size_t i : paragraph.lines)
    paragraph.width = std::max(paragraph.width, lines_[i].right - lines_[i].left);
  find_early_ends(paragraph, end.longest());
}

/// Whether all lines but the last one end at the edge. Among many, one may have been ended by hand.
bool ParagraphFinder::fills_column(const Paragraph& paragraph, double left, double longest) const {
  const size_t count = paragraph.lines.size();
  const double size = lines_[paragraph.lines[0]].size, edge = paragraph.right;
  size_t full = 0, exact = 0, short_ones = 0;
  for (size_t i = 0; i < count; ++i) {
    const double missing = edge - lines_[paragraph.lines[i]].right;
    full += std::abs(missing) <= 0.25 * size;
    exact += std::abs(missing) <= 0.02 * size;
    short_ones +=
        i + 1 < count && missing > 0.25 * size &&
        !ends_by_hand(lines_[paragraph.lines[i]], lines_[paragraph.lines[i + 1]], missing);
  }
  // The names on a title page: one of a few short lines runs over the others.
  constexpr size_t a_few = 3;
  constexpr double narrow = 15;
  if (full == 0 || stands_on_grid(paragraph) ||
      (count <= a_few && edge - left < narrow * size && longest > edge + size))
    return false;
  // Three lines of one length are no accident, unless all letters are equally wide. Two are
  // none if their words are differently far apart.
  const size_t several = have_different_gaps(paragraph) ? 2 : 3;
  const bool is_typewriter =
      std::ranges::all_of(paragraph.lines, [&](size_t i) { return entries_[i].is_typewriter; });
  if (short_ones * 8 > count && (exact < several || exact <= short_ones || is_typewriter))
    return false;
  // Short lines by themselves often end where others do.
  constexpr double shortest_full = 20;
  return !has_usual_gaps(paragraph, edge) && (count > 1 || edge - left > shortest_full * size);
}

/// A long word may have run off it.
void ParagraphFinder::keep_on_page(Paragraph& paragraph, double left) const {
  const Line &first = lines_[paragraph.lines.front()], &last = lines_[paragraph.lines.back()];
  const Matrix turn = first.turn();
  const double edge_of_page = content::bounds(turn, page_.area).right;
  if (paragraph.right <= edge_of_page) return;
  double column = -INFINITY;
  for (const size_t i : near(last.base, first.base, 30 * first.size))
    if (const Line& other = lines_[i]; same_frame(first, other) && overlap(first, other) > 0 &&
                                       other.right < edge_of_page && !other.hidden)
      column = std::max(column, other.right);
  if (column > left) paragraph.right = column;
}

/// "C-h b    What it does": the font of what stands in front of a gap that no word leaves, if most
/// of the text behind it has another one.
const ShownFont* ParagraphFinder::font_of_term(const Line& line) const {
  constexpr double clearly = 0.7;
  const ShownFont* font = font_of(line.glyphs[0]);
  for (size_t i = 1; i < line.glyphs.size(); ++i) {
    if (left_of(page_, line, line.glyphs[i]) - right_of(page_, line, line.glyphs[i - 1]) <=
        clearly * line.size)
      continue;
    const std::span text = std::span(line.glyphs).subspan(i);
    const auto alike = static_cast<size_t>(
        std::ranges::count_if(text, [&](size_t glyph) { return font_of(glyph) == font; }));
    return font_of(text[0]) != font && 2 * alike < text.size() ? font : nullptr;
  }
  return nullptr;
}

}  // namespace pdf_editor::text_edit
