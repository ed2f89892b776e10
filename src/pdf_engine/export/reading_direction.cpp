#include "pdf_engine/export/reading_direction.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "pdf_engine/export/reading_order.h"

namespace pdf_editor::exports {
namespace {

bool is_mark(char32_t code) {
  return code >= 0x300 && u_charType(static_cast<UChar32>(code)) == U_NON_SPACING_MARK;
}

bool has_leftward_letters(const TextLine& line) {
  return std::ranges::any_of(line.letters,
                             [](const Letter& it) { return runs_leftwards(it.code); });
}

/// Letters that change places together: with its accents, or what one glyph stands for.
using Cluster = std::vector<Letter>;

bool is_same_glyph(const Letter& a, const Letter& b) {
  return a.width > 0 && std::abs(a.x - b.x) < 0.01f && std::abs(a.width - b.width) < 0.01f;
}

std::vector<Cluster> clusters_of(std::vector<Letter> letters) {
  std::vector<Cluster> clusters;
  std::vector<Letter> marks;
  for (Letter& letter : letters) {
    if (is_mark(letter.code)) {
      marks.push_back(letter);
    } else if (!clusters.empty() && (letter.code == 0x200c || letter.code == 0x200d)) {
      clusters.back().push_back(letter);  // it says how that letter joins the next one
    } else if (!clusters.empty() && runs_leftwards(letter.code) &&
               is_same_glyph(clusters.back().front(), letter)) {
      clusters.back().push_back(letter);
    } else {
      clusters.push_back({letter});
    }
  }
  // Some programs tell the letters of this ligature in the order in which they stand.
  for (Cluster& cluster : clusters) {
    constexpr std::u32string_view alefs = U"\u0622\u0623\u0625\u0627";
    constexpr char32_t lam = 0x644;
    if (cluster.size() == 2 && alefs.contains(cluster[0].code) && cluster[1].code == lam)
      std::swap(cluster[0], cluster[1]);
  }
  for (const Letter& mark : marks) {
    Cluster* nearest = nullptr;
    float distance = INFINITY;
    const float at = mark.x + mark.width / 2;
    for (Cluster& cluster : clusters) {
      const Letter& base = cluster.front();
      if (base.is_blank()) continue;
      const float away = std::max({0.f, base.x - at, at - base.right()});
      if (away < distance) nearest = &cluster, distance = away;
    }
    if (nearest) nearest->push_back(mark);
  }
  return clusters;
}

/// Brackets are mirrored in such text, and programs disagree on what to call them: ")a(" is "(a)".
void mend_brackets(std::vector<Letter>& letters) {
  const auto is_bracket = [](const Letter& it) {
    return u_charMirror(static_cast<UChar32>(it.code)) != static_cast<UChar32>(it.code);
  };
  constexpr std::u32string_view opening = U"([{<\u00ab", closing = U")]}>\u00bb";
  for (size_t i = 0; i < letters.size(); ++i) {
    if (!is_bracket(letters[i])) continue;
    const size_t kind = std::min(opening.find(letters[i].code), closing.find(letters[i].code));
    if (kind == opening.npos) continue;
    // The next one of its kind closes what this one opens.
    for (size_t k = i + 1; k < letters.size(); ++k) {
      if (letters[k].code != opening[kind] && letters[k].code != closing[kind]) continue;
      const bool is_inside = std::any_of(letters.begin() + static_cast<ptrdiff_t>(i),
                                         letters.begin() + static_cast<ptrdiff_t>(k),
                                         [](const Letter& it) { return runs_leftwards(it.code); });
      const bool is_beside = (i > 0 && runs_leftwards(letters[i - 1].code)) ||
                             (i > 1 && runs_leftwards(letters[i - 2].code)) ||
                             (k + 1 < letters.size() && runs_leftwards(letters[k + 1].code)) ||
                             (k + 2 < letters.size() && runs_leftwards(letters[k + 2].code));
      if (is_inside || is_beside) letters[i].code = opening[kind], letters[k].code = closing[kind];
      i = k;
      break;
    }
  }
}

/// Below 0: leftwards, above 0: the other way. 0: it only has numbers and signs.
int direction_of(const TextLine& line) {
  int votes = 0;
  for (const Letter& letter : line.letters) {
    if (runs_leftwards(letter.code))
      --votes;
    else if (u_isalpha(static_cast<UChar32>(letter.code)))
      ++votes;
  }
  return votes;
}

/// The pieces of a line: PDFium cuts it where the direction changes.
bool belong_together(const LineBox& a, const LineBox& b) {
  const float size = std::max(a.size, b.size);
  const float shared = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
  const float gap = std::max(a.left - b.right, b.left - a.right);
  return shared > 0.5f * std::min(a.height(), b.height()) && gap < 0.8f * size;
}

}  // namespace

bool runs_leftwards(const TextLine& line) {
  return direction_of(line) < 0;
}

std::vector<Letter> as_read(std::vector<Letter> letters) {
  if (std::ranges::none_of(letters, [](const Letter& it) { return runs_leftwards(it.code); }))
    return letters;
  const bool leftwards = runs_leftwards(TextLine{letters});
  // Blanks that nobody drew stand where the line had been cut: the gaps tell better.
  std::erase_if(letters, [](const Letter& it) { return it.is_blank(); });
  std::vector<Cluster> clusters = clusters_of(std::move(letters));
  std::ranges::stable_sort(clusters, {}, [](const Cluster& it) { return it.front().x; });
  for (size_t i = 1; i < clusters.size(); ++i) {
    const Letter &last = clusters[i - 1].front(), &next = clusters[i].front();
    if (last.is_blank() || next.x - last.right() <= 0.12f * std::max(last.size, next.size))
      continue;
    Letter blank = last;
    blank.code = ' ', blank.x = last.right(), blank.width = next.x - last.right();
    clusters.insert(clusters.begin() + static_cast<ptrdiff_t>(i++), {blank});
  }

  std::u16string text;
  for (const Cluster& cluster : clusters)
    text += cluster.front().code < 0x10000 ? static_cast<char16_t>(cluster.front().code) : u'a';
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setReorderingMode(order.get(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
  ubidi_setPara(order.get(), text.data(), static_cast<int32_t>(text.size()), leftwards ? 1 : 0,
                nullptr, &error);
  std::vector<int32_t> places(text.size());
  ubidi_getVisualMap(order.get(), places.data(), &error);
  std::vector<Letter> result;
  for (size_t i = 0; i < clusters.size(); ++i) {
    const size_t at = U_SUCCESS(error) ? static_cast<size_t>(places[i]) : i;
    result.insert(result.end(), clusters[at].begin(), clusters[at].end());
  }
  mend_brackets(result);
  return result;
}

void put_in_reading_direction(std::vector<TextLine>& lines) {
  if (std::ranges::none_of(lines, has_leftward_letters)) return;
  std::vector<LineBox> boxes;
  for (const TextLine& line : lines) boxes.push_back(box_of(line));
  // Each line takes in the pieces around it, which may take a few rounds.
  constexpr size_t reach = 40;
  for (size_t i = 0; i < lines.size(); ++i) {
    if (boxes[i].size == 0 || !has_leftward_letters(lines[i])) continue;
    for (bool found = true; found;) {
      found = false;
      for (size_t k = i > reach ? i - reach : 0; k < std::min(lines.size(), i + reach); ++k) {
        if (k == i || boxes[k].size == 0 || lines[k].turn != lines[i].turn ||
            !belong_together(boxes[i], boxes[k]))
          continue;
        std::ranges::move(lines[k].letters, std::back_inserter(lines[i].letters));
        lines[k].letters.clear(), boxes[k] = {};
        boxes[i] = box_of(lines[i]);
        found = true;
      }
    }
    lines[i].letters = as_read(std::move(lines[i].letters));
  }
  std::erase_if(lines, [](const TextLine& line) { return line.letters.empty(); });

  // Columns beside each other are read from the right one on.
  const auto leftwards =
      std::ranges::count_if(lines, [](const TextLine& it) { return direction_of(it) < 0; });
  const auto others =
      std::ranges::count_if(lines, [](const TextLine& it) { return direction_of(it) > 0; });
  if (leftwards <= others) return;
  const auto before = [](const TextLine& a, const TextLine& b) {
    const LineBox left = box_of(a), right = box_of(b);
    const float shared = std::min(left.bottom, right.bottom) - std::max(left.top, right.top);
    return a.turn == b.turn && left.right < right.left && direction_of(a) <= 0 &&
           direction_of(b) <= 0 && shared > 0.5f * std::min(left.height(), right.height());
  };
  for (size_t i = 1; i < lines.size(); ++i)
    for (size_t k = i; k > 0 && before(lines[k - 1], lines[k]); --k)
      std::swap(lines[k - 1], lines[k]);
}

bool join_columns(std::vector<TextLine>& lines, float page_width) {
  // Large brackets are made of pieces above each other, too, with codes for private use.
  const auto is_single = [](const TextLine& line) {
    if (line.turn != 0 || line.letters.size() != 1) return false;
    const char32_t code = line.letters[0].code;
    return code >= 0x2e80 && u_charType(static_cast<UChar32>(code)) != U_PRIVATE_USE_CHAR;
  };
  const auto goes_on = [](const Letter& above, const Letter& below) {
    const float size = std::max(above.size, below.size), gap = below.top - above.bottom();
    return std::abs(above.x + above.width / 2 - below.x - below.width / 2) < 0.4f * size &&
           gap > -0.5f * size && gap < 0.8f * size;
  };
  std::vector<TextLine> others, columns;
  for (size_t i = 0; i < lines.size();) {
    size_t end = i + 1;
    while (is_single(lines[i]) && end < lines.size() && is_single(lines[end]) &&
           goes_on(lines[end - 1].letters[0], lines[end].letters[0]))
      ++end;
    constexpr size_t fewest = 3;
    if (end - i < fewest) {
      others.push_back(std::move(lines[i++]));
      continue;
    }
    TextLine column{{}, 1};
    for (; i < end; ++i) {
      Letter letter = lines[i].letters[0];
      letter.x = std::exchange(letter.top, page_width - letter.right());
      std::swap(letter.width, letter.height);
      letter.base = letter.bottom();
      column.letters.push_back(letter);
    }
    columns.push_back(std::move(column));
  }
  lines = std::move(others);
  if (columns.empty()) return false;
  // One page may have several rows of columns.
  std::vector<std::pair<float, float>> rows;
  const auto start_of = [](const TextLine& it) { return it.letters.front().x; };
  std::ranges::stable_sort(columns, {}, start_of);
  for (const TextLine& column : columns) {
    if (rows.empty() || start_of(column) > rows.back().second)
      rows.emplace_back(start_of(column), column.letters.back().right());
    rows.back().second = std::max(rows.back().second, column.letters.back().right());
  }
  std::ranges::stable_sort(columns, {}, [&](const TextLine& it) {
    const auto row =
        std::ranges::find_if(rows, [&](auto& ends) { return start_of(it) <= ends.second; });
    return std::pair(row - rows.begin(), it.letters[0].top);
  });
  std::ranges::move(columns, std::back_inserter(lines));
  return true;
}

}  // namespace pdf_editor::exports
