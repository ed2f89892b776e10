/*
 * Writes the building blocks of the Compact Font Format: programs of letters, lists with their
 * places, and dictionaries. In programs and dictionaries alike, numbers go out first and the
 * operator that uses them last. LetterWriter writes the width, then all stems, then the path,
 * where it puts runs of lines or curves under one operator and leaves out differences known to be
 * zero. It keeps the place of the pen and the count of waiting numbers from one step to the next,
 * so the order of its calls matters.
 */
#include "pdf_engine/fonts/compact_writer.h"

#include <fmt/format.h>

#include <algorithm>

namespace pdf_editor::pdf::fonts {
namespace {

/// A whole number as programs and dictionaries of this format both write it.
bool add_short_number(std::string& bytes, int64_t value) {
  if (value >= -107 && value <= 107) {
    add_bytes(bytes, static_cast<uint64_t>(value + 139), 1);
  } else if (value >= 108 && value <= 1131) {
    // The first byte, 247 to 250, carries the upper part: 500 leaves 392 and becomes f8 88.
    add_bytes(bytes, static_cast<uint64_t>(value - 108 + (247 << 8)), 2);
  } else if (value >= -1131 && value <= -108) {
    add_bytes(bytes, static_cast<uint64_t>(-value - 108 + (251 << 8)), 2);
  } else if (value >= INT16_MIN && value <= INT16_MAX) {
    bytes += '\x1c';
    add_bytes(bytes, static_cast<uint64_t>(value), 2);
  } else {
    // Nothing has been added at this point, so the caller can write the number in another form.
    return false;
  }
  return true;
}

/// Writes a letter's program in the new format.
class LetterWriter {
 public:
  /// Nothing when it has more stems than the format can hold, or does not fit its numbers.
  static std::optional<std::string> write(const CompactLetter& letter, Fixed usual_width) {
    LetterWriter writer(letter);
    // The width stands in front of the numbers of whichever operator comes first, be it for stems,
    // a move or the end.
    if (letter.width != usual_width) writer.push(letter.width - usual_width);
    if (!writer.write_stems()) return std::nullopt;
    writer.write_path();
    writer.finish(14);
    return writer.fits_ ? std::optional(std::move(writer.program_)) : std::nullopt;
  }

 private:
  using Piece = CompactLetter::Piece;
  using Kind = Piece::Kind;
  /// Operators take no more than 48 numbers, and the first one has the width.
  static constexpr size_t most_numbers = 40;

  explicit LetterWriter(const CompactLetter& letter) : letter_(letter) {}

  void push(Fixed value) {
    ++numbers_;
    if (value % fixed_one == 0 && add_short_number(program_, value / fixed_one)) return;
    // Five bytes, with 16 bits on either side of the point: 0.5 is ff 00 00 80 00. A value too
    // large for this is cut, and fits_ then makes `write` drop the program.
    program_ += '\xff';
    add_bytes(program_, static_cast<uint64_t>(value), 4);
    if (value > INT32_MAX || value < INT32_MIN) fits_ = false;
  }
  void push(FixedPoint point) { push(point.x), push(point.y); }
  void finish(int operation) {
    program_ += static_cast<char>(operation);
    numbers_ = 0;
  }

  bool write_stems() {
    Stems all;
    for (const Stems& some : letter_.stems) all.insert(some.begin(), some.end());
    // Horizontal stems come first, as false sorts before true. The bits of a mask count in this
    // order.
    stems_.assign(all.begin(), all.end());
    // The set that counts when the pen first touches the paper
    const auto drawn = std::ranges::find_if(
        letter_.pieces, [](const Piece& piece) { return piece.kind != Kind::Stems; });
    size_t first = 0;
    for (auto piece = letter_.pieces.begin(); piece != drawn; ++piece) first = piece->stems;
    // Each set is part of the union, so one of equal size is the same. Empty sets, like the one a
    // letter starts with, do not make masks necessary.
    changes_stems_ = std::ranges::any_of(letter_.stems, [&](const Stems& some) {
      return !some.empty() && some.size() != stems_.size();
    });
    for (const bool vertical : {false, true}) {
      Fixed end = 0;
      size_t count = 0;
      for (const Stem& stem : stems_) {
        if (stem.is_vertical != vertical) continue;
        // Counts from the end of the stem before: 0 to 20 and 700 to 715 become 0 20 680 15.
        push(stem.at - end), push(stem.width);
        end = stem.at + stem.width;
        if (++count > most_numbers / 2) return false;
      }
      // When masks follow, the operators are 18 and 23 in place of 1 and 3.
      if (count > 0) finish((vertical ? 3 : 1) + (!changes_stems_ ? 0 : vertical ? 20 : 17));
    }
    if (changes_stems_) choose_stems(first);
    return true;
  }

  void choose_stems(size_t set) {
    std::string mask((stems_.size() + 7) / 8, '\0');
    // One bit for each stem, the highest first: the tenth stem is 40 in the second byte.
    for (size_t i = 0; i < stems_.size(); ++i)
      if (letter_.stems[set].contains(stems_[i]))
        mask[i / 8] = static_cast<char>(mask[i / 8] | 0x80 >> i % 8);
    if (mask == mask_) return;
    finish(19);
    program_ += mask_ = mask;
  }

  void write_path() {
    for (size_t i = 0; i < letter_.pieces.size();) {
      const Piece& piece = letter_.pieces[i];
      if (piece.kind == Kind::Stems) {
        // Sets named before the first move are already settled by write_stems.
        if (changes_stems_ && at_ != std::nullopt) choose_stems(piece.stems);
        ++i;
      } else if (piece.kind == Kind::Move) {
        const FixedPoint by = piece.points[0] - at_.value_or(FixedPoint());
        // A move to the same place still needs a number, so 0 goes out with operator 22.
        if (by.x != 0 || by.y == 0) push(by.x);
        if (by.y != 0) push(by.y);
        finish(by.y == 0 ? 22 : by.x == 0 ? 4 : 21);
        at_ = piece.points[0];
        ++i;
      } else if (piece.kind == Kind::Line) {
        i = write_lines(i);
      } else {
        i = write_curves(i);
      }
    }
  }

  bool is_next(size_t i, Kind kind) const {
    // Asked before a piece is written, so the count may pass the limit: curves of six numbers go
    // from 36 to 42, still within 48.
    return i < letter_.pieces.size() && letter_.pieces[i].kind == kind && numbers_ < most_numbers;
  }

  // Gives the index of the first piece left over. At least one line is written, as numbers_ is 0
  // after the operator before; without that, write_path would not get on.
  size_t write_lines(size_t i) {
    const auto by = [&] { return letter_.pieces[i].points[0] - *at_; };
    const auto is_straight = [&] { return by().x == 0 || by().y == 0; };
    if (!is_straight()) {
      for (; is_next(i, Kind::Line) && !is_straight(); ++i)
        push(by()), at_ = letter_.pieces[i].points[0];
      finish(5);
      return i;
    }
    // To the side and up in turn
    const bool starts_flat = by().y == 0;
    // 100 right, 50 up and 100 left become 100 50 -100 and operator 6. Two sideways lines in a row
    // end the run, because the reader changes direction after each number.
    for (bool flat = starts_flat; is_next(i, Kind::Line) && (flat ? by().y : by().x) == 0;
         ++i, flat = !flat) {
      push(flat ? by().x : by().y);
      at_ = letter_.pieces[i].points[0];
    }
    finish(starts_flat ? 6 : 7);
    return i;
  }

  size_t write_curves(size_t i) {
    struct Curve {
      FixedPoint first, second, third;
    };
    const auto by = [&] {
      const auto& points = letter_.pieces[i].points;
      return Curve{points[0] - *at_, points[1] - points[0], points[2] - points[1]};
    };
    // Moves the pen and the index together, so that `by` then measures the next curve from the end
    // of this one.
    const auto go_on = [&] { at_ = letter_.pieces[i++].points[2]; };
    const auto start = by();
    const bool leaves_flat = start.first.y == 0, leaves_upright = start.first.x == 0,
               ends_flat = start.third.y == 0, ends_upright = start.third.x == 0;
    if ((leaves_flat && !ends_flat) || (leaves_upright && !ends_upright)) {
      // Flat and upright in turn, until one ends askew
      const bool starts_flat = leaves_flat && !ends_flat;
      for (bool flat = starts_flat, goes_on = true; goes_on && is_next(i, Kind::Curve);
           flat = !flat) {
        const Curve curve = by();
        if ((flat ? curve.first.y : curve.first.x) != 0) break;
        push(flat ? curve.first.x : curve.first.y);
        push(curve.second);
        push(flat ? curve.third.y : curve.third.x);
        const Fixed askew = flat ? curve.third.x : curve.third.y;
        goes_on = askew == 0;
        // A fifth number after the four of the last curve. The reader knows it by the count, so no
        // curve can follow under this operator.
        if (!goes_on) push(askew);
        go_on();
      }
      finish(starts_flat ? 31 : 30);
    } else if (ends_flat || ends_upright) {
      // All end flat, or all upright; the first one may begin askew
      const Fixed askew = ends_flat ? start.first.y : start.first.x;
      // Stands once in front of all curves; a count of 4n + 1 tells the reader that it is there.
      if (askew != 0) push(askew);
      for (bool is_first = true; is_next(i, Kind::Curve); is_first = false) {
        const Curve curve = by();
        if ((ends_flat ? curve.third.y : curve.third.x) != 0 ||
            (!is_first && (ends_flat ? curve.first.y : curve.first.x) != 0))
          break;
        push(ends_flat ? curve.first.x : curve.first.y);
        push(curve.second);
        push(ends_flat ? curve.third.x : curve.third.y);
        go_on();
      }
      finish(ends_flat ? 27 : 26);
    } else {
      while (is_next(i, Kind::Curve)) {
        const Curve curve = by();
        // Leaves curves that begin or end straight to the shorter forms above.
        if (curve.first.x == 0 || curve.first.y == 0 || curve.third.x == 0 || curve.third.y == 0)
          break;
        push(curve.first), push(curve.second), push(curve.third);
        go_on();
      }
      finish(8);
    }
    return i;
  }

  const CompactLetter& letter_;
  std::vector<Stem> stems_;
  std::string program_, mask_;
  // Where the pen is; nothing until the first move.
  std::optional<FixedPoint> at_;
  size_t numbers_ = 0;
  bool changes_stems_ = false, fits_ = true;
};

}  // namespace

std::optional<std::string> write_letter(const CompactLetter& letter, Fixed usual_width) {
  return LetterWriter::write(letter, usual_width);
}

// Writes the lowest `count` bytes, the highest of them first, and drops what is above. Negative
// numbers arrive as two's complement.
void add_bytes(std::string& bytes, uint64_t value, size_t count) {
  while (count-- > 0) bytes += static_cast<char>(value >> (8 * count));
}

std::string write_list(const std::vector<std::string>& items) {
  std::string bytes, data;
  add_bytes(bytes, items.size(), 2);
  if (items.empty()) return bytes;
  // Places count from 1, so the last one is the length of the data plus 1 and decides how wide all
  // of them are. "ab" and "c" give 00 02, then 01, then 01 03 04, then abc.
  size_t size = 1;
  for (const std::string& item : items) size += item.size();
  const size_t width = size < 0x100 ? 1 : size < 0x10000 ? 2 : size < 0x1000000 ? 3 : 4;
  add_bytes(bytes, width, 1);
  add_bytes(bytes, 1, width);
  for (const std::string& item : items) add_bytes(bytes, (data += item).size() + 1, width);
  return bytes + data;
}

void DictionaryWriter::add(const std::vector<double>& numbers, int key) {
  for (const double number : numbers) {
    // The clamp keeps the conversion in range. A number changed by it, like a fraction, no longer
    // matches and is written as a real; so is 40000, which is too large for the short form.
    const auto whole = static_cast<int64_t>(std::clamp(number, -1e6, 1e6));
    if (static_cast<double>(whole) != number || !add_short_number(bytes, whole)) add_real(number);
  }
  finish(key);
}

void DictionaryWriter::add_places(std::initializer_list<size_t> places, int key) {
  for (const size_t place : places) bytes += '\x1d', add_bytes(bytes, place, 4);
  finish(key);
}

void DictionaryWriter::add_real(double number) {
  std::string digits;  // half a byte each
  const std::string text = fmt::format("{:.9g}", number);
  // 0.001 gives the half bytes 0 a 0 0 1 and a closing f, so 1e 0a 00 1f in all.
  for (size_t i = 0; i < text.size(); ++i) {
    if (text.substr(i, 2) == "e-")
      digits += '\xc', ++i;
    else if (text[i] != '+')
      digits += static_cast<char>(text[i] == '.'   ? 0xa
                                  : text[i] == 'e' ? 0xb
                                  : text[i] == '-' ? 0xe
                                                   : text[i] - '0');
  }
  // One f ends the number; a second one fills the last byte if needed.
  digits.append(digits.size() % 2 == 0 ? 2 : 1, '\xf');
  bytes += '\x1e';
  for (size_t i = 0; i < digits.size(); i += 2)
    bytes += static_cast<char>(digits[i] << 4 | digits[i + 1]);
}

void DictionaryWriter::finish(int key) {
  // 1207 is written as 0c 07.
  if (key >= 1200) bytes += '\xc';
  bytes += static_cast<char>(key % 1200);
}

}  // namespace pdf_editor::pdf::fonts
