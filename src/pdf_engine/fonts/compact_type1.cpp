#include "pdf_engine/fonts/compact_type1.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>
#include <vector>

#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/type1_runner.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::fonts {
namespace {

/// 65536 is one unit of the letter's grid.
using Fixed = int64_t;
constexpr Fixed one = Type1Runner<Fixed>::one;

struct FixedPoint {
  Fixed x = 0, y = 0;
  FixedPoint operator-(FixedPoint by) const { return {x - by.x, y - by.y}; }
  bool operator==(const FixedPoint&) const = default;
};

/// Where a letter has an edge or a stroke that should fall on whole pixels.
struct Stem {
  bool is_vertical;
  Fixed at, width;
  auto operator<=>(const Stem&) const = default;
};
using Stems = std::set<Stem>;

struct Letter {
  struct Piece {
    enum class Kind : uint8_t { Move, Line, Curve, Stems } kind;
    std::array<FixedPoint, 3> points = {};  ///< the last one used is where it goes
    size_t stems = 0;                       ///< those that count from here on
  };
  Fixed width = 0;
  std::vector<Piece> pieces;
  std::vector<Stems> stems{1};
};

/// Notes what the program of a letter does.
class Recorder : public Type1Runner<Fixed> {
 public:
  using Type1Runner::Type1Runner;

  Letter letter;

 private:
  using Kind = Letter::Piece::Kind;

  static FixedPoint place(Point at) { return {at.x, at.y}; }
  void move_to(Point to) override { letter.pieces.push_back({Kind::Move, {place(to)}}); }
  void line_to(Point to) override { letter.pieces.push_back({Kind::Line, {place(to)}}); }
  void curve_to(Point first, Point second, Point to) override {
    letter.pieces.push_back({Kind::Curve, {place(first), place(second), place(to)}});
  }
  void set_advance(Fixed advance) override { letter.width = advance; }
  void add_stem(bool is_vertical, Fixed at, Fixed width) override {
    letter.stems.back().insert({is_vertical, at, width});
  }
  void start_stems() override {
    letter.pieces.push_back({Kind::Stems, {}, letter.stems.size()});
    letter.stems.emplace_back();
  }
};

void add_bytes(std::string& bytes, uint64_t value, size_t count) {
  while (count-- > 0) bytes += static_cast<char>(value >> (8 * count));
}

/// A whole number as programs and dictionaries of this format both write it.
bool add_short_number(std::string& bytes, int64_t value) {
  if (value >= -107 && value <= 107) {
    add_bytes(bytes, static_cast<uint64_t>(value + 139), 1);
  } else if (value >= 108 && value <= 1131) {
    add_bytes(bytes, static_cast<uint64_t>(value - 108 + (247 << 8)), 2);
  } else if (value >= -1131 && value <= -108) {
    add_bytes(bytes, static_cast<uint64_t>(-value - 108 + (251 << 8)), 2);
  } else if (value >= INT16_MIN && value <= INT16_MAX) {
    bytes += '\x1c';
    add_bytes(bytes, static_cast<uint64_t>(value), 2);
  } else {
    return false;
  }
  return true;
}

/// Writes a letter's program in the new format.
class LetterWriter {
 public:
  /// Nothing when it has more stems than the format can hold, or does not fit its numbers.
  static std::optional<std::string> write(const Letter& letter, Fixed usual_width) {
    LetterWriter writer(letter);
    if (letter.width != usual_width) writer.push(letter.width - usual_width);
    if (!writer.write_stems()) return std::nullopt;
    writer.write_path();
    writer.finish(14);
    return writer.fits_ ? std::optional(std::move(writer.program_)) : std::nullopt;
  }

 private:
  using Piece = Letter::Piece;
  using Kind = Piece::Kind;
  /// Operators take no more than 48 numbers, and the first one has the width.
  static constexpr size_t most_numbers = 40;

  explicit LetterWriter(const Letter& letter) : letter_(letter) {}

  void push(Fixed value) {
    ++numbers_;
    if (value % one == 0 && add_short_number(program_, value / one)) return;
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
    stems_.assign(all.begin(), all.end());
    // The set that counts when the pen first touches the paper
    const auto drawn = std::ranges::find_if(
        letter_.pieces, [](const Piece& piece) { return piece.kind != Kind::Stems; });
    size_t first = 0;
    for (auto piece = letter_.pieces.begin(); piece != drawn; ++piece) first = piece->stems;
    changes_stems_ = std::ranges::any_of(letter_.stems, [&](const Stems& some) {
      return !some.empty() && some.size() != stems_.size();
    });
    for (const bool vertical : {false, true}) {
      Fixed end = 0;
      size_t count = 0;
      for (const Stem& stem : stems_) {
        if (stem.is_vertical != vertical) continue;
        push(stem.at - end), push(stem.width);
        end = stem.at + stem.width;
        if (++count > most_numbers / 2) return false;
      }
      if (count > 0) finish((vertical ? 3 : 1) + (!changes_stems_ ? 0 : vertical ? 20 : 17));
    }
    if (changes_stems_) choose_stems(first);
    return true;
  }

  void choose_stems(size_t set) {
    std::string mask((stems_.size() + 7) / 8, '\0');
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
        if (changes_stems_ && at_ != std::nullopt) choose_stems(piece.stems);
        ++i;
      } else if (piece.kind == Kind::Move) {
        const FixedPoint by = piece.points[0] - at_.value_or(FixedPoint());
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
    return i < letter_.pieces.size() && letter_.pieces[i].kind == kind && numbers_ < most_numbers;
  }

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
        if (!goes_on) push(askew);
        go_on();
      }
      finish(starts_flat ? 31 : 30);
    } else if (ends_flat || ends_upright) {
      // All end flat, or all upright; the first one may begin askew
      const Fixed askew = ends_flat ? start.first.y : start.first.x;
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
        if (curve.first.x == 0 || curve.first.y == 0 || curve.third.x == 0 || curve.third.y == 0)
          break;
        push(curve.first), push(curve.second), push(curve.third);
        go_on();
      }
      finish(8);
    }
    return i;
  }

  const Letter& letter_;
  std::vector<Stem> stems_;
  std::string program_, mask_;
  std::optional<FixedPoint> at_;
  size_t numbers_ = 0;
  bool changes_stems_ = false, fits_ = true;
};

std::string list_of(const std::vector<std::string>& items) {
  std::string bytes, data;
  add_bytes(bytes, items.size(), 2);
  if (items.empty()) return bytes;
  size_t size = 1;
  for (const std::string& item : items) size += item.size();
  const size_t width = size < 0x100 ? 1 : size < 0x10000 ? 2 : size < 0x1000000 ? 3 : 4;
  add_bytes(bytes, width, 1);
  add_bytes(bytes, 1, width);
  for (const std::string& item : items) add_bytes(bytes, (data += item).size() + 1, width);
  return bytes + data;
}

/// Entries of a dictionary: the numbers, and what they are.
class DictionaryWriter {
 public:
  void add(const std::vector<double>& numbers, int key) {
    for (const double number : numbers) {
      const auto whole = static_cast<int64_t>(std::clamp(number, -1e6, 1e6));
      if (static_cast<double>(whole) != number || !add_short_number(bytes, whole)) add_real(number);
    }
    finish(key);
  }
  /// Always of the same length, as they are known last.
  void add_places(std::initializer_list<size_t> places, int key) {
    for (const size_t place : places) bytes += '\x1d', add_bytes(bytes, place, 4);
    finish(key);
  }

  std::string bytes;

 private:
  void add_real(double number) {
    std::string digits;  // half a byte each
    const std::string text = fmt::format("{:.9g}", number);
    for (size_t i = 0; i < text.size(); ++i) {
      if (text.substr(i, 2) == "e-")
        digits += '\xc', ++i;
      else if (text[i] != '+')
        digits += static_cast<char>(text[i] == '.'   ? 0xa
                                    : text[i] == 'e' ? 0xb
                                    : text[i] == '-' ? 0xe
                                                     : text[i] - '0');
    }
    digits.append(digits.size() % 2 == 0 ? 2 : 1, '\xf');
    bytes += '\x1e';
    for (size_t i = 0; i < digits.size(); i += 2)
      bytes += static_cast<char>(digits[i] << 4 | digits[i + 1]);
  }
  void finish(int key) {
    if (key >= 1200) bytes += '\xc';
    bytes += static_cast<char>(key % 1200);
  }
};

/// What stands behind a key: "/StdHW [31] def" or "/FontBBox {0 0 9 9} def".
std::optional<Object> value_of(std::string_view text, std::string_view key) {
  constexpr size_t longest = 1000;
  for (size_t at = text.find(key); at != text.npos; at = text.find(key, at + 1)) {
    std::string rest(text.substr(at + key.size(), longest));
    if (rest.empty() || !parse::is_delimiter(rest[0])) continue;
    const size_t start = rest.find_first_not_of(" \r\n\t");
    if (start != rest.npos && rest[start] == '{') {
      rest[start] = '[';
      if (const size_t end = rest.find('}'); end != rest.npos) rest[end] = ']';
    }
    parse::Cursor cursor{rest};
    const auto value = parse::parse_value(cursor);
    return value ? std::optional(value->value) : std::nullopt;
  }
  return std::nullopt;
}

std::vector<double> numbers_of(std::string_view text, std::string_view key) {
  std::vector<double> numbers;
  const auto value = value_of(text, key);
  if (!value) return numbers;
  if (const auto single = value->number()) return {*single};
  if (const auto* list = value->array())
    for (const Spanned& number : *list) numbers.push_back(number.value.number().value_or(0));
  return numbers;
}

/// How all letters are to be fitted to pixels.
std::string shared_hints(std::string_view secret, Fixed usual_width) {
  DictionaryWriter result;
  const std::string_view text =
      secret.substr(0, std::min(secret.find("/Subrs"), secret.find("/CharStrings")));
  const struct {
    std::string_view name;
    int key;
    bool counts_on;  ///< each number from the one before
  } entries[] = {
      {"/BlueValues", 6, true},       {"/OtherBlues", 7, true},    {"/FamilyBlues", 8, true},
      {"/FamilyOtherBlues", 9, true}, {"/BlueScale", 1209, false}, {"/BlueShift", 1210, false},
      {"/BlueFuzz", 1211, false},     {"/StdHW", 10, false},       {"/StdVW", 11, false},
      {"/StemSnapH", 1212, true},     {"/StemSnapV", 1213, true},  {"/LanguageGroup", 1217, false}};
  for (const auto& [name, key, counts_on] : entries) {
    std::vector<double> numbers = numbers_of(text, name);
    if (numbers.empty() || numbers.size() > 14) continue;
    if (counts_on)
      for (size_t i = numbers.size() - 1; i > 0; --i) numbers[i] -= numbers[i - 1];
    else
      numbers.resize(1);
    result.add(numbers, key);
  }
  if (const auto bold = value_of(text, "/ForceBold"); bold && bold->boolean().value_or(false))
    result.add({1}, 1214);
  const auto width = static_cast<double>(usual_width / one);
  result.add({width}, 20);  // of letters that say nothing
  result.add({width}, 21);  // from which the others count
  return result.bytes;
}

/// The outline that is filled, however it was drawn.
std::vector<std::vector<LetterShape::Point>> contours_of(const LetterShape& shape) {
  std::vector<std::vector<LetterShape::Point>> contours;
  using Kind = LetterShape::Step::Kind;
  for (const auto& step : shape.steps) {
    if (step.kind == Kind::Move) contours.emplace_back();
    if (step.kind == Kind::Close || contours.empty()) continue;
    contours.back().insert(contours.back().end(), step.points.begin(),
                           step.points.begin() + (step.kind == Kind::Curve ? 3 : 1));
  }
  for (auto& contour : contours)
    while (contour.size() > 1 && contour.back() == contour.front()) contour.pop_back();
  std::erase_if(contours, [](const auto& contour) { return contour.size() < 2; });
  return contours;
}

bool look_alike(const LetterShape& a, const LetterShape& b) {
  constexpr float tolerance = 0.0006f;
  const auto near = [](LetterShape::Point one, LetterShape::Point other) {
    return std::abs(one.x - other.x) < tolerance && std::abs(one.y - other.y) < tolerance;
  };
  return std::ranges::equal(
      contours_of(a), contours_of(b),
      [&](const auto& one, const auto& other) { return std::ranges::equal(one, other, near); });
}

/// Fonts with other units, outlines in place of areas, or several weights in one stay as they are.
bool is_usual(std::string_view clear, std::vector<double> matrix) {
  const std::vector<double> paint = numbers_of(clear, "/PaintType");
  if (matrix.size() == 6) matrix[2] = 0;  // askew
  return matrix == std::vector<double>{0.001, 0, 0, 0.001, 0, 0} &&
         (paint.empty() || paint[0] == 0) && clear.find("/WeightVector") == clear.npos;
}

/// Answers how wide most letters are; nothing when the new format has no word for what they do.
std::optional<Fixed> record(const Type1Letters& font, const std::vector<std::string_view>& names,
                            std::vector<Letter>& letters) {
  std::map<Fixed, size_t> widths;
  for (size_t i = 0; i < names.size(); ++i) {
    const auto program = font.programs().find(names[i]);
    if (program == font.programs().end()) continue;
    Recorder recorder(font);
    recorder.run(program->second);
    if (!recorder.was_plain()) return std::nullopt;
    letters[i] = std::move(recorder.letter);
    if (const Fixed width = letters[i].width; width % one == 0 && std::abs(width) < INT16_MAX * one)
      ++widths[width];
  }
  const auto usual =
      std::ranges::max_element(widths, {}, [](const auto& entry) { return entry.second; });
  return usual == widths.end() ? 0 : usual->first;
}

}  // namespace

std::optional<std::string> compact_type1(std::string_view font) {
  const std::string_view clear = font.substr(0, font.find("eexec"));
  const auto program = FontProgram::read(font);
  const auto letters = Type1Letters::read(font);
  const std::vector<double> matrix = numbers_of(clear, "/FontMatrix");
  if (!program || !letters || !is_usual(clear, matrix)) return std::nullopt;

  // Letters with a code of their own come first.
  std::map<std::string_view, std::vector<uint8_t>> codes;
  std::vector<std::string_view> names{".notdef"};
  for (const auto& [code, name] : program->encoding)
    if (name != ".notdef" && letters->programs().contains(name)) {
      if (!codes.contains(name)) names.push_back(name);
      codes[name].push_back(code);
    }
  const size_t encoded = names.size() - 1;
  for (const auto& [name, text] : letters->programs())
    if (name != ".notdef" && !codes.contains(name)) names.push_back(name);
  if (names.size() > UINT16_MAX || encoded > UINT8_MAX) return std::nullopt;

  std::vector<Letter> drawn(names.size());
  const auto usual_width = record(*letters, names, drawn);
  if (!usual_width) return std::nullopt;
  std::vector<std::string> programs;
  for (const Letter& letter : drawn) {
    auto written = LetterWriter::write(letter, *usual_width);
    if (!written) return std::nullopt;
    programs.push_back(std::move(*written));
  }

  std::vector<std::string> strings;
  const auto& standard = standard_strings();
  const auto number_of = [&](std::string_view text) {
    const auto known = std::ranges::find(standard, text);
    if (known == standard.end()) strings.emplace_back(text);
    return known != standard.end() ? static_cast<size_t>(known - standard.begin())
                                   : standard.size() + strings.size() - 1;
  };
  std::string charset(1, '\0'), encoding, more_codes;
  for (size_t i = 1; i < names.size(); ++i) {
    const size_t number = number_of(names[i]);
    add_bytes(charset, number, 2);
    if (i > encoded) continue;
    const auto& own = codes[names[i]];
    encoding += static_cast<char>(own[0]);
    for (size_t k = 1; k < own.size(); ++k)
      add_bytes(more_codes, own[k], 1), add_bytes(more_codes, number, 2);
  }
  if (!program->encoding.empty()) {
    std::string head{static_cast<char>(more_codes.empty() ? 0 : 0x80), static_cast<char>(encoded)};
    encoding.insert(0, head);
    if (!more_codes.empty()) encoding += static_cast<char>(more_codes.size() / 3) + more_codes;
  }

  const auto name = value_of(clear, "/FontName");
  const auto notice = value_of(clear, "/Notice");
  std::optional<size_t> notice_number;
  if (notice && notice->string()) notice_number = number_of(*notice->string());
  const std::vector<double> box = numbers_of(clear, "/FontBBox");
  const std::string hints = shared_hints(type1_private_part(font), *usual_width);
  const std::string list = list_of(programs);
  // Its length does not depend on the places in it.
  const auto whole = [&](size_t start) {
    DictionaryWriter top;
    if (notice_number) top.add({static_cast<double>(*notice_number)}, 1);
    if (matrix[2] != 0) top.add(matrix, 1207);
    if (box.size() == 4) top.add(box, 5);
    if (!encoding.empty()) top.add_places({start + charset.size()}, 16);
    top.add_places({start}, 15);
    top.add_places({start + charset.size() + encoding.size()}, 17);
    top.add_places({hints.size(), start + charset.size() + encoding.size() + list.size()}, 18);
    return std::string("\1\0\4\4", 4) +
           list_of({name && name->name() && name->name()->size() < 128 ? *name->name() : "Font"}) +
           list_of({top.bytes}) + list_of(strings) + list_of({});
  };
  std::string result = whole(whole(0).size()) + charset + encoding + list + hints;

  const auto check = Outlines::open(SourceBytes::own(std::string(result)));
  if (!check) return std::nullopt;
  for (size_t i = 0; i < names.size(); ++i)
    if (!look_alike(letters->letter(names[i]), check->glyph(static_cast<uint32_t>(i))))
      return std::nullopt;
  return result;
}

}  // namespace pdf_editor::pdf::fonts
