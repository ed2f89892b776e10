#include "pdf_engine/engine/leftward_text.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine {
namespace {

/// Nobody reads a longer line, and each accent looks at all letters.
constexpr size_t longest = 5000;

bool is_mark(char32_t code) {
  return code >= 0x300 && u_charType(static_cast<UChar32>(code)) == U_NON_SPACING_MARK;
}

bool joins_next(char32_t code) {
  return u_getIntPropertyValue(static_cast<UChar32>(code), UCHAR_JOINING_TYPE) == U_JT_DUAL_JOINING;
}

/// Letters that change places together: with its accents, or what one glyph stands for.
struct Cluster {
  std::vector<PlacedLetter> letters;
  float left, right;

  explicit Cluster(const PlacedLetter& letter)
      : letters{letter}, left(letter.x), right(letter.right()) {}

  char32_t code() const { return letters.front().code; }
  float shared_with(float from, float to) const {
    return std::min(right, to) - std::max(left, from);
  }
  void take_in(const Cluster& other) {
    letters.insert(letters.end(), other.letters.begin(), other.letters.end());
    left = std::min(left, other.left), right = std::max(right, other.right);
  }
};

bool is_same_glyph(const PlacedLetter& a, const PlacedLetter& b) {
  return a.width > 0 && std::abs(a.x - b.x) < 0.01f && std::abs(a.width - b.width) < 0.01f;
}

/// PDFium turns all that runs leftwards round, also what a single glyph says: "lam alef" and the
/// name of God are known to be the other way round.
void mend_ligature(Cluster& cluster) {
  constexpr std::u32string_view alefs = U"\u0622\u0623\u0625\u0627";
  constexpr char32_t lam = 0x644, heh = 0x647;
  const char32_t first = cluster.code(), last = cluster.letters.back().code;
  if ((alefs.contains(first) && last == lam) ||
      (first == heh && cluster.letters.size() > 2 && (last == lam || alefs.contains(last))))
    std::ranges::reverse(cluster.letters);
}

void add_mark(std::vector<Cluster>& clusters, const PlacedLetter& mark) {
  Cluster* nearest = nullptr;
  float distance = INFINITY;
  const float at = mark.x + mark.width / 2;
  for (Cluster& cluster : clusters) {
    if (!u_isalpha(static_cast<UChar32>(cluster.code()))) continue;
    const float away = std::max({0.f, cluster.left - at, at - cluster.right});
    if (away < distance) nearest = &cluster, distance = away;
  }
  // Some fonts call a letter with room of its own a mark.
  if (nearest && (distance == 0 || mark.width < 0.1f * mark.size))
    nearest->letters.push_back(mark);
  else
    clusters.emplace_back(mark);
}

/// Letters that stand above each other say nothing about their order: it stays.
void join_stacked(std::vector<Cluster>& clusters) {
  size_t kept = 0;
  for (size_t i = 1; i < clusters.size(); ++i) {
    Cluster &last = clusters[kept], &next = clusters[i];
    const float least = std::min(last.right - last.left, next.right - next.left);
    if (is_read_leftwards(last.code()) && is_read_leftwards(next.code()) &&
        last.shared_with(next.left, next.right) > 0.5f * least)
      last.take_in(next);
    else if (++kept != i)
      clusters[kept] = std::move(next);
  }
  if (!clusters.empty())
    clusters.erase(clusters.begin() + static_cast<ptrdiff_t>(kept) + 1, clusters.end());
}

/// From left to right.
std::vector<Cluster> clusters_of(const std::vector<PlacedLetter>& letters) {
  std::vector<Cluster> clusters;
  std::vector<PlacedLetter> marks;
  for (const PlacedLetter& letter : letters) {
    if (is_mark(letter.code)) {
      marks.push_back(letter);
    } else if (!clusters.empty() &&
               (letter.code == 0x200c || letter.code == 0x200d ||  // how a letter joins the next
                is_same_glyph(clusters.back().letters.front(), letter))) {
      clusters.back().letters.push_back(letter);
    } else {
      clusters.emplace_back(letter);
    }
  }
  // PDFium leaves some lines as they were drawn.
  int steps = 0;
  for (size_t i = 1; i < clusters.size(); ++i)
    if (is_read_leftwards(clusters[i - 1].code()) && is_read_leftwards(clusters[i].code()))
      steps += clusters[i].left < clusters[i - 1].left ? 1 : -1;
  if (steps < 0) std::ranges::reverse(clusters);
  std::ranges::for_each(clusters, mend_ligature);
  for (const PlacedLetter& mark : marks) add_mark(clusters, mark);
  join_stacked(clusters);
  std::ranges::stable_sort(clusters, {}, [](const Cluster& it) { return it.left + it.right; });
  return clusters;
}

/// Brackets are mirrored in such text, and programs disagree on what to call them: ")a(" is "(a)".
void mend_brackets(std::vector<PlacedLetter>& letters) {
  constexpr std::u32string_view opening = U"([{<\u00ab", closing = U")]}>\u00bb";
  const auto runs_leftwards = [&](size_t i) {
    return i < letters.size() && is_read_leftwards(letters[i].code);
  };
  for (size_t i = 0; i < letters.size(); ++i) {
    const size_t kind = std::min(opening.find(letters[i].code), closing.find(letters[i].code));
    if (kind == opening.npos) continue;
    // The next one of its kind closes what this one opens.
    for (size_t k = i + 1; k < letters.size(); ++k) {
      if (letters[k].code != opening[kind] && letters[k].code != closing[kind]) continue;
      bool is_among = runs_leftwards(i - 1) || runs_leftwards(i - 2) || runs_leftwards(k + 1) ||
                      runs_leftwards(k + 2);
      for (size_t inside = i; inside < k; ++inside) is_among |= runs_leftwards(inside);
      if (is_among) letters[i].code = opening[kind], letters[k].code = closing[kind];
      i = k;
      break;
    }
  }
}

/// What only a font knows, such as its accents, takes the direction of what is around it.
char16_t code_for_order(char32_t code) {
  constexpr char16_t sign = u'\ufffc';
  if (u_charType(static_cast<UChar32>(code)) == U_PRIVATE_USE_CHAR) return sign;
  return code < 0x10000 ? static_cast<char16_t>(code) : u'a';
}

/// Whether a word ends between two letters: there is a gap of this width.
bool has_blank_between(const Cluster& left, const Cluster& right, float gap) {
  const float size = right.letters.front().size;
  if (!is_read_leftwards(left.code()) || !is_read_leftwards(right.code()))
    return gap > 0.12f * size;
  // A drawn line may lie between letters that join.
  if (right.letters.front().reach.joins_next && left.letters.front().reach.joins_last) return false;
  // Most Arabic letters join the next one of their word: less room tells that it has ended.
  if (gap > (joins_next(right.code()) ? 0.08f : 0.12f) * size) return true;
  const auto reach_of = [](const Cluster& it) {
    return it.letters.size() == 1 ? it.letters.front().reach : Reach();
  };
  return gap > 0.02f * size && gap + reach_of(left).right + reach_of(right).left > 0.13f * size;
}

bool is_mostly_leftwards(const std::vector<PlacedLetter>& letters) {
  int votes = 0;
  for (const PlacedLetter& letter : letters) {
    if (is_read_leftwards(letter.code))
      ++votes;
    else if (u_isalpha(static_cast<UChar32>(letter.code)))
      --votes;
  }
  return votes > 0;
}

}  // namespace

std::vector<PlacedLetter> as_read(const std::vector<PlacedLetter>& line) {
  if (line.size() > longest) return line;
  const bool leftwards = is_mostly_leftwards(line);
  std::vector<Cluster> clusters = clusters_of(line);
  float right = INFINITY;
  for (size_t i = 0; i < clusters.size(); ++i) {
    const float left = clusters[i].left, size = clusters[i].letters.front().size;
    const float end = clusters[i].right;
    if (i > 0 && has_blank_between(clusters[i - 1], clusters[i], left - right)) {
      const PlacedLetter blank{.code = ' ', .x = right, .width = left - right, .size = size};
      clusters.insert(clusters.begin() + static_cast<ptrdiff_t>(i++), Cluster(blank));
    }
    right = std::isinf(right) ? end : std::max(right, end);
  }

  std::u16string text;
  for (const Cluster& cluster : clusters) text += code_for_order(cluster.code());
  const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), ubidi_close);
  UErrorCode error = U_ZERO_ERROR;
  ubidi_setReorderingMode(order.get(), UBIDI_REORDER_INVERSE_LIKE_DIRECT);
  ubidi_setPara(order.get(), text.data(), static_cast<int32_t>(text.size()), leftwards ? 1 : 0,
                nullptr, &error);
  std::vector<int32_t> places(text.size());
  ubidi_getVisualMap(order.get(), places.data(), &error);
  std::vector<PlacedLetter> result;
  for (size_t i = 0; i < clusters.size(); ++i) {
    const size_t at = U_SUCCESS(error) ? static_cast<size_t>(places[i]) : i;
    result.insert(result.end(), clusters[at].letters.begin(), clusters[at].letters.end());
  }
  mend_brackets(result);
  return result;
}

namespace {

class LineTurner {
 public:
  LineTurner(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters, GlyphTexts& glyphs)
      : text_(text), letters_(letters), glyphs_(glyphs) {}

  void run() {
    read_.reserve(letters_.size());
    size_t tried = 0;  // to be read as whole lines
    for (size_t start = 0, end; start < letters_.size(); start = end + 1) {
      end = end_of_line(start);
      const size_t whole = start < tried ? end : end_of_torn_line(start, end);
      tried = std::max(tried, whole);
      if (whole > end && has_leftward(start, whole) && turn(start, whole))
        end = whole;
      else if (!has_leftward(start, end) || !turn(start, end))
        read_.insert(read_.end(), at(start), at(end));
      if (end < letters_.size()) read_.push_back(letters_[end]);
    }
    letters_ = std::move(read_);
  }

 private:
  static bool ends_line(const ReadLetter& letter) {
    return letter.separates && (letter.code == '\n' || letter.code == '\r');
  }
  std::vector<ReadLetter>::iterator at(size_t place) {
    return letters_.begin() + static_cast<ptrdiff_t>(place);
  }
  bool is_blank(size_t place) const {
    return letters_[place].separates || is_white_space(letters_[place].code);
  }
  bool takes_no_room(size_t place) const {
    FS_RECTF box{};
    return letters_[place].separates ||
           (pdfium.FPDFText_GetLooseCharBox(text_, letters_[place].first, &box) &&
            box.left == box.right);
  }
  bool has_leftward(size_t start, size_t end) {
    return std::any_of(at(start), at(end), [](auto& it) { return is_read_leftwards(it.code); });
  }
  /// Or letters that may have them.
  bool has_signs(size_t start, size_t end) {
    return std::any_of(at(start), at(end), [](auto& it) {
      return is_read_leftwards(it.code) || is_vowel_sign(it.code);
    });
  }
  size_t end_of_line(size_t start) const {
    while (start < letters_.size() && !ends_line(letters_[start])) ++start;
    return start;
  }

  /// What PDFium takes for a line.
  struct Piece {
    float left = INFINITY, right = -INFINITY, size = 0;
    std::vector<float> feet;

    /// Vowel signs stand a little higher or lower than their line, and some letters with them.
    float foot() {
      const auto middle = feet.begin() + static_cast<ptrdiff_t>(feet.size() / 2);
      std::ranges::nth_element(feet, middle);
      return *middle;
    }
    bool goes_on_with(Piece& next) {
      return std::abs(next.foot() - foot()) < 0.45f * size &&
             std::max(next.left - right, left - next.right) < size;
    }
    bool is_level() const {
      const auto [lowest, highest] = std::ranges::minmax(feet);
      return highest - lowest < 0.1f * size;
    }
    void take_in(const Piece& next) {
      feet.insert(feet.end(), next.feet.begin(), next.feet.end());
      left = std::min(left, next.left), right = std::max(right, next.right);
      size = std::max(size, next.size);
    }
  };

  Piece piece_at(size_t start, size_t end) const {
    Piece piece;
    for (size_t i = start; i < end; ++i) {
      FS_RECTF box{};
      FS_MATRIX matrix{};
      const int first = letters_[i].first;
      if (is_blank(i) || !pdfium.FPDFText_GetLooseCharBox(text_, first, &box) ||
          !pdfium.FPDFText_GetMatrix(text_, first, &matrix) || !std::isfinite(matrix.f))
        continue;
      const auto size = static_cast<float>(pdfium.FPDFText_GetFontSize(text_, first));
      piece.take_in({box.left, box.right, std::abs(size * matrix.d), {matrix.f}});
    }
    return piece;
  }

  /// PDFium begins a line anew at vowel signs, which programs put up or down a little. What stands
  /// beside each other is one line, of which the pieces come in any order.
  size_t end_of_torn_line(size_t start, size_t end) {
    constexpr int most_pieces = 500;
    if (!has_signs(start, end)) return end;
    Piece line = piece_at(start, end);
    for (int i = 0; i < most_pieces && !line.feet.empty() && end + 1 < letters_.size(); ++i) {
      const size_t next =
          letters_[end].code == '\r' && ends_line(letters_[end + 1]) ? end + 2 : end + 1;
      const size_t next_end = end_of_line(next);
      if (next_end == next || next_end - start > longest) break;
      Piece piece = piece_at(next, next_end);
      if (piece.feet.empty() || !line.goes_on_with(piece)) break;
      // Formulas have their own order.
      if (!piece.is_level() && !has_signs(next, next_end)) break;
      line.take_in(piece);
      end = next_end;
    }
    return end;
  }

  /// Adds the line in its new order; false when it stays as it is.
  bool turn(size_t start, size_t end) {
    if (end - start > longest) return false;
    std::vector<PlacedLetter> line;
    for (size_t i = start; i < end; ++i) {
      if (is_blank(i)) continue;
      FS_RECTF box{};
      FS_MATRIX matrix{};
      const int first = letters_[i].first;
      if (!pdfium.FPDFText_GetLooseCharBox(text_, first, &box) ||
          !pdfium.FPDFText_GetMatrix(text_, first, &matrix) ||
          !(std::abs(matrix.b) < 0.01f * matrix.a) ||  // turned
          !std::isfinite(box.left + box.right + matrix.d))
        return false;
      if (letters_[i].code >= 0x590) box = glyphs_.room_with_signs(first).value_or(box);
      const Reach reach = glyphs_.reach_of(first, box);
      const auto size = static_cast<float>(pdfium.FPDFText_GetFontSize(text_, first));
      line.push_back(
          {letters_[i].code, box.left, box.right - box.left, std::abs(size * matrix.d), i, reach});
    }
    const std::vector<PlacedLetter> read = as_read(line);
    std::vector<ReadLetter> turned;
    size_t last = PlacedLetter::no_place;
    bool has_gap = false;
    for (const PlacedLetter& letter : read) {
      if (letter.place == PlacedLetter::no_place) {
        has_gap = true;
        continue;
      }
      if (last != PlacedLetter::no_place && !is_mark(letter.code))
        add_blanks(last, letter.place, has_gap, turned);
      turned.push_back(letters_[letter.place]);
      turned.back().is_own |= turned.back().code != letter.code;
      turned.back().code = letter.code;
      if (!is_mark(letter.code)) last = letter.place;
      has_gap = false;
    }
    for (size_t i = end; i-- > start && is_blank(i);) turned.push_back(letters_[i]);
    for (size_t i = 1; i < turned.size(); ++i)
      turned[i].is_behind_other |= is_elsewhere(turned[i - 1], turned[i]);
    const bool is_turned =
        turned.size() != end - start ||
        !std::equal(turned.begin(), turned.end(), at(start),
                    [](auto& a, auto& b) { return a.first == b.first && a.code == b.code; });
    if (!is_turned) return false;
    if (start > 0) turned.front().is_behind_other |= is_elsewhere(letters_[start - 1], turned[0]);
    if (end < letters_.size())
      letters_[end].is_behind_other |= is_elsewhere(turned.back(), letters_[end]);
    read_.insert(read_.end(), turned.begin(), turned.end());
    return true;
  }

  static bool is_elsewhere(const ReadLetter& last, const ReadLetter& next) {
    return next.first != last.last + 1 && next.first != last.first;
  }

  /// Those that the page has between two letters. What stands beside each other only now may need
  /// one that PDFium does not see.
  void add_blanks(size_t last, size_t next, bool has_gap, std::vector<ReadLetter>& turned) const {
    size_t i = last + 1;
    bool has_mark = false, is_torn = false;
    for (; i < next && (is_blank(i) || is_mark(letters_[i].code)); ++i) {
      has_mark |= !is_blank(i);
      is_torn |= ends_line(letters_[i]);
    }
    // PDFium takes narrow ones for room between letters.
    const bool is_unseen =
        has_gap && next == last + 1 &&
        (is_read_leftwards(letters_[last].code) || is_read_leftwards(letters_[next].code));
    if (i == next && !is_torn && !is_unseen) {
      // PDFium also sees one where only the mark ends before the next letter.
      for (i = last + 1; i < next; ++i)
        if (is_blank(i) &&
            !(takes_no_room(i) && (turned.back().separates || (has_mark && !has_gap))))
          turned.push_back(letters_[i]);
    } else if (has_gap) {
      const int place = letters_[last].last;
      turned.push_back({.code = ' ', .first = place, .last = place, .separates = true});
      turned.back().is_missing = true;
    }
  }

  FPDF_TEXTPAGE text_;
  std::vector<ReadLetter>& letters_;
  GlyphTexts& glyphs_;
  std::vector<ReadLetter> read_;
};

}  // namespace

void read_leftwards(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters, GlyphTexts& glyphs) {
  LineTurner(text, letters, glyphs).run();
}

}  // namespace pdf_editor::engine
