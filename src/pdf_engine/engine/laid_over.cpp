#include "pdf_engine/engine/laid_over.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/askew.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine {
namespace {

/// What one operator wrote, and the blanks and line ends that PDFium put behind it.
struct Piece {
  size_t first = 0, separators = 0, end = 0;  ///< places of letters
  float along = 0, down = 0;                  ///< where its letters go, as far as they are large
  FPDF_PAGEOBJECT writer = nullptr;
  bool is_moved = false;
  enum class Place : uint8_t { Stays, BeforeNext, BeforeNextWord, Below } place = Place::Stays;

  float size() const { return std::hypot(along, down); }
  bool looks_like(const Piece& other) const {
    return std::hypot(along - other.along, down - other.down) < 0.2f * size();
  }
  /// Much larger, or in another direction. Formulas and notes have smaller letters in between.
  bool lies_over(const Piece& other) const {
    const float shared = along * other.along + down * other.down;
    return size() > 1.5f * other.size() || shared < 0.9f * size() * other.size();
  }
};

class Sorter {
 public:
  Sorter(FPDF_TEXTPAGE text, const std::vector<ReadLetter>& letters)
      : text_(text), letters_(letters) {
    for (size_t start = 0, end; start < letters.size(); start = end) {
      end = start + 1;
      if (letters[start].separates) {
        if (!pieces_.empty()) pieces_.back().end = end;
        continue;
      }
      while (end < letters.size() && !letters[end].separates) ++end;
      add_pieces(start, end);
    }
  }

  bool has_askew() const {
    return std::ranges::any_of(pieces_,
                               [](const Piece& it) { return is_askew(it.along, it.down); });
  }

  bool find() {
    bool has_found = false;
    for (size_t i = 2; i < pieces_.size(); ++i)
      has_found |= goes_on_behind_others(i) || goes_on_behind_gap(i);
    return has_found;
  }

  std::vector<ReadLetter> sorted() const {
    std::vector<ReadLetter> sorted, below;
    const auto add = [&](std::vector<ReadLetter>& to, size_t from, size_t end) {
      to.insert(to.end(), letters_.begin() + static_cast<ptrdiff_t>(from),
                letters_.begin() + static_cast<ptrdiff_t>(end));
    };
    const auto separate = [&](std::vector<ReadLetter>& to, char32_t code, size_t at) {
      to.push_back({code, letters_[at].first, letters_[at].first, true});
    };
    add(sorted, 0, std::ranges::min(pieces_, {}, &Piece::first).first);
    bool is_interrupted = false;
    for (const Piece& piece : pieces_) {
      if (piece.place == Piece::Place::Below) {
        separate(below, '\n', piece.first);
        add(below, piece.first, piece.separators);
        continue;
      }
      const size_t start = sorted.size();
      add(sorted, piece.first, piece.separators);
      sorted[start].is_behind_other = is_interrupted || piece.is_moved;
      is_interrupted = piece.place != Piece::Place::Stays;
      if (piece.place == Piece::Place::BeforeNextWord) separate(sorted, ' ', piece.separators - 1);
      if (piece.place != Piece::Place::Stays) continue;
      for (size_t i = piece.separators; i < piece.end; ++i) {
        if (letters_[i].code == '\n' || letters_[i].code == '\r')
          sorted.insert(sorted.end(), below.begin(), below.end()), below.clear();
        sorted.push_back(letters_[i]);
      }
    }
    sorted.insert(sorted.end(), below.begin(), below.end());
    return sorted;
  }

 private:
  FPDF_PAGEOBJECT writer_of(size_t letter) const {
    return pdfium.FPDFText_GetTextObject(text_, letters_[letter].first);
  }

  /// Of letters with nothing between them. Mostly one operator wrote them all: its ends tell.
  void add_pieces(size_t start, size_t end) {
    const FPDF_PAGEOBJECT last = writer_of(end - 1);
    add_piece(start, writer_of(start));
    for (size_t i = start + 1; i < end && writer_ != last; ++i)
      if (const FPDF_PAGEOBJECT writer = writer_of(i); writer != writer_) {
        pieces_.back().separators = pieces_.back().end = i;
        add_piece(i, writer);
      }
    pieces_.back().separators = pieces_.back().end = end;
  }

  void add_piece(size_t first, FPDF_PAGEOBJECT writer) {
    if (pieces_.empty() || writer != writer_) {
      writer_ = writer;
      FS_MATRIX matrix{1, 0, 0, 1, 0, 0};
      pdfium.FPDFText_GetMatrix(text_, letters_[first].first, &matrix);
      const auto size =
          static_cast<float>(pdfium.FPDFText_GetFontSize(text_, letters_[first].first));
      along_ = size * matrix.a, down_ = size * matrix.b;
    }
    pieces_.push_back({.first = first, .along = along_, .down = down_, .writer = writer_});
  }

  /// Around its ends.
  FS_RECTF box_of(size_t first, size_t last) const {
    FS_RECTF a{}, b{};
    pdfium.FPDFText_GetLooseCharBox(text_, letters_[first].first, &a);
    pdfium.FPDFText_GetLooseCharBox(text_, letters_[last].first, &b);
    return {std::min(a.left, b.left), std::max(a.top, b.top), std::max(a.right, b.right),
            std::min(a.bottom, b.bottom)};
  }

  /// Between two letters of one line. Infinite when they stand on different ones.
  float gap_between(size_t left, size_t right, const Piece& way) const {
    double from_x = 0, from_y = 0, to_x = 0, to_y = 0;
    if (!pdfium.FPDFText_GetCharOrigin(text_, letters_[left].first, &from_x, &from_y) ||
        !pdfium.FPDFText_GetCharOrigin(text_, letters_[right].first, &to_x, &to_y))
      return INFINITY;
    const auto x = static_cast<float>(to_x - from_x), y = static_cast<float>(to_y - from_y);
    const float size = way.size(), along = (x * way.along + y * way.down) / size,
                beside = (x * way.down - y * way.along) / size;
    const FS_RECTF box = box_of(left, left);
    const bool is_upright = std::abs(way.along) >= std::abs(way.down);
    const float width = is_upright ? box.right - box.left : box.top - box.bottom;
    return std::abs(beside) < 0.1f * size ? along - width : INFINITY;
  }

  /// Whether a piece stands right behind one before the last, and what came between has no room
  /// there.
  bool goes_on_behind_others(size_t next) {
    constexpr size_t most_between = 4;
    const Piece& piece = pieces_[next];
    const float size = piece.size();
    float longest = 0;  // of what came between
    for (size_t i = next; i-- > 0 && next - i <= most_between + 1;) {
      Piece& before = pieces_[i];
      if (before.place != Piece::Place::Stays) continue;
      if (!before.looks_like(piece)) {
        if (!before.lies_over(piece)) return false;
        const FS_RECTF box = box_of(before.first, before.separators - 1);
        longest = std::max({longest, box.right - box.left, box.top - box.bottom});
        continue;
      }
      if (longest == 0) return false;
      const float gap = gap_between(before.separators - 1, piece.first, piece);
      if (std::abs(gap) > size || longest < gap + 2 * size) return false;
      for (size_t k = i + 1; k < next; ++k) pieces_[k].place = Piece::Place::Below;
      before.place = gap > 0.15f * size ? Piece::Place::BeforeNextWord : Piece::Place::BeforeNext;
      return true;
    }
    return false;
  }

  /// Whether `right` begins behind `left` on its line.
  bool is_behind(const Piece& left, const Piece& right) const {
    double from_x = 0, from_y = 0, to_x = 0, to_y = 0;
    pdfium.FPDFText_GetCharOrigin(text_, letters_[left.first].first, &from_x, &from_y);
    pdfium.FPDFText_GetCharOrigin(text_, letters_[right.first].first, &to_x, &to_y);
    const double x = to_x - from_x, y = to_y - from_y;
    const float size = left.size();
    return x * left.along + y * left.down > 0 &&
           std::abs(x * left.down - y * left.along) < 0.1f * size * size;
  }

  bool runs_rightwards(const Piece& piece) const {
    return !is_read_leftwards(letters_[piece.first].code) &&
           !is_read_leftwards(letters_[piece.separators - 1].code);
  }

  /// Some programs write the cells of a row at once, with gaps for those that come later: these
  /// then stand between the letters of a word behind the gap. They move before it.
  bool goes_on_behind_gap(size_t next) {
    constexpr size_t most_between = 8, shortest = 3;  // accents and formulas have their own order
    const Piece &piece = pieces_[next], &last = pieces_[next - 1];
    if (piece.writer == last.writer) return false;
    size_t word = next - 1;
    while (word > 0 && pieces_[word].writer == last.writer)
      if (next - --word > most_between) return false;
    Piece& before = pieces_[word];
    if (word == 0 || before.writer != pieces_[word - 1].writer || !before.looks_like(piece) ||
        before.separators - before.first < shortest || last.separators - last.first < shortest ||
        !runs_rightwards(before) || !runs_rightwards(piece) || !is_behind(last, before) ||
        !is_behind(before, piece))
      return false;
    const float size = piece.size();
    if (std::abs(gap_between(before.separators - 1, piece.first, piece)) > 0.15f * size)
      return false;
    for (size_t i = word + 1; i < next; ++i)
      if (pieces_[i].place != Piece::Place::Stays || !is_behind(pieces_[i], before) ||
          !(gap_between(pieces_[i].separators - 1, before.first, piece) > 0.2f * size))
        return false;
    before.place = Piece::Place::BeforeNext;
    before.is_moved = pieces_[word + 1].is_moved = true;
    size_t place = word;
    while (place > 0 && is_behind(pieces_[word + 1], pieces_[place - 1])) --place;
    const auto at = [&](size_t i) { return pieces_.begin() + static_cast<ptrdiff_t>(i); };
    std::rotate(at(place), at(word + 1), at(next));
    return true;
  }

  FPDF_TEXTPAGE text_;
  const std::vector<ReadLetter>& letters_;
  std::vector<Piece> pieces_;
  FPDF_PAGEOBJECT writer_ = nullptr;  // of the last piece, and where its letters go
  float along_ = 0, down_ = 0;
};

}  // namespace

bool take_out_laid_over(FPDF_TEXTPAGE text, std::vector<ReadLetter>& letters) {
  Sorter sorter(text, letters);
  const bool is_askew = sorter.has_askew();
  if (sorter.find()) letters = sorter.sorted();
  return is_askew;
}

}  // namespace pdf_editor::engine
