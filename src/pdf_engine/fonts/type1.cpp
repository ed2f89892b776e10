#include "pdf_engine/fonts/type1.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "pdf_engine/fonts/encodings.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::fonts {
namespace {

using parse::Cursor;

uint32_t next_key(uint32_t key, uint8_t cipher) {
  return ((cipher + key) * 52845 + 22719) & 0xffff;
}

/// The first `random` bytes mean nothing.
std::string decipher(std::string_view bytes, uint32_t key, size_t random) {
  std::string clear = type1_decipher(bytes, key);
  return clear.erase(0, std::min(random, clear.size()));
}

std::string from_hex(std::string_view digits) {
  std::string bytes;
  int half = -1;
  for (const char digit : digits) {
    const size_t value = std::string_view("0123456789abcdef").find(static_cast<char>(digit | 0x20));
    if (value == std::string_view::npos) continue;
    if (half < 0)
      half = static_cast<int>(value);
    else
      bytes += static_cast<char>(half << 4 | static_cast<int>(value)), half = -1;
  }
  return bytes;
}

/// "15 RD " and 15 bytes; nothing for anything else.
std::optional<std::string_view> read_bytes(std::string_view text, size_t& position) {
  Cursor cursor{text, position};
  parse::skip_space(cursor);
  const auto length = parse::read_unsigned(cursor);
  if (!length) return std::nullopt;
  parse::skip_space(cursor);
  parse::read_token(cursor);
  const size_t start = std::min(text.size(), cursor.position + 1);
  if (*length > text.size() - start) return std::nullopt;
  position = start + *length;
  return text.substr(start, *length);
}

}  // namespace

std::string type1_decipher(std::string_view bytes, uint32_t key) {
  std::string clear;
  clear.reserve(bytes.size());
  for (const char byte : bytes) {
    const auto cipher = static_cast<uint8_t>(byte);
    clear += static_cast<char>(cipher ^ (key >> 8));
    key = next_key(key, cipher);
  }
  return clear;
}

std::string type1_encipher(std::string_view clear, uint32_t key) {
  std::string bytes;
  bytes.reserve(clear.size());
  for (const char byte : clear) {
    const auto cipher = static_cast<uint8_t>(static_cast<uint8_t>(byte) ^ (key >> 8));
    bytes += static_cast<char>(cipher);
    key = next_key(key, cipher);
  }
  return bytes;
}

std::string type1_private_part(std::string_view font) {
  constexpr std::string_view border = "eexec", spaces = " \r\n\t";
  const size_t found = font.find(border);
  if (found == font.npos) return {};
  font.remove_prefix(found + border.size());
  font.remove_prefix(std::min(font.size(), font.find_first_not_of(spaces)));
  const bool is_hex = font.size() >= 4 && font.substr(0, 4).find_first_not_of(
                                              "0123456789abcdefABCDEF \r\n") == font.npos;
  return is_hex ? decipher(from_hex(font), 55665, 4) : decipher(font, 55665, 4);
}

std::optional<Type1Letters> Type1Letters::read(std::string_view font) {
  const std::string secret = type1_private_part(font);
  const size_t letters = secret.find("/CharStrings");
  if (letters == secret.npos) return std::nullopt;
  Type1Letters result;
  if (const size_t matrix = font.find("/FontMatrix"); matrix != font.npos) {
    const std::string numbers(font.substr(matrix + 11, 40));
    const size_t first = numbers.find_first_of("0123456789.");
    if (const float scale = first == numbers.npos ? 0 : std::strtof(&numbers[first], nullptr);
        scale > 0 && scale < 1)
      result.scale_ = scale;
  }
  size_t random = 4;
  if (const size_t given = secret.find("/lenIV"); given != secret.npos)
    random = static_cast<size_t>(std::clamp(std::atoi(&secret[given + 6]), 0, 100));
  const auto read_program = [&](size_t& position) -> std::optional<std::string> {
    const auto bytes = read_bytes(secret, position);
    return bytes ? std::optional(decipher(*bytes, 4330, random)) : std::nullopt;
  };
  // "dup 5 15 RD " and 15 bytes, again and again.
  constexpr size_t most = 0xffff;
  size_t at = secret.find("/Subrs");
  while (at < letters) {
    at = secret.find("dup ", at);
    if (at >= letters) break;
    Cursor cursor{secret, at + 4};
    const auto number = parse::read_unsigned(cursor);
    at += 4;
    if (!number || *number > most) continue;
    size_t position = cursor.position;
    auto program = read_program(position);
    if (!program) continue;
    result.parts_.resize(std::max(result.parts_.size(), static_cast<size_t>(*number) + 1));
    result.parts_[static_cast<size_t>(*number)] = std::move(*program);
    at = position;
  }
  at = letters + 1;
  while ((at = secret.find('/', at)) != secret.npos) {
    Cursor cursor{secret, at + 1};
    const std::string name(parse::read_token(cursor));
    size_t position = cursor.position;
    auto program = read_program(position);
    at = program ? position : at + 1;
    if (program) result.letters_.emplace(name, std::move(*program));
  }
  return result;
}

/// Follows the program of one letter.
class Type1Letters::Pen {
 public:
  explicit Pen(const Type1Letters& font) : font_(font) {}

  void run(std::string_view program) {
    constexpr int deepest = 10;
    constexpr size_t most_steps = 100000;  // parts may call each other again and again
    if (depth_ == deepest) return;
    ++depth_;
    size_t at = 0;
    const auto next = [&] { return at < program.size() ? static_cast<uint8_t>(program[at++]) : 0; };
    while (at < program.size() && !is_done_ && ++steps_ < most_steps) {
      const int code = next();
      if (code >= 32) {
        push(static_cast<float>(type1_number(code, next)));
      } else if (code == 10) {
        const float part = pop();
        if (part >= 0 && part < static_cast<float>(font_.parts_.size()))
          run(font_.parts_[static_cast<size_t>(part)]);
      } else if (code == 11) {
        break;
      } else if (code == 12) {
        run_rare(next());
      } else {
        run_one(code);
        stack_.clear();
      }
    }
    --depth_;
  }

  LetterShape shape;

 private:
  using Point = LetterShape::Point;
  using Kind = LetterShape::Step::Kind;

  void push(float value) {
    constexpr size_t most = 100;
    if (stack_.size() < most) stack_.push_back(value);
  }
  float pop() {
    if (stack_.empty()) return 0;
    const float value = stack_.back();
    stack_.pop_back();
    return value;
  }
  float operand(size_t i) const { return i < stack_.size() ? stack_[i] : 0; }
  Point scaled(Point point) const { return {point.x * font_.scale_, point.y * font_.scale_}; }

  void move(float x, float y) {
    at_ = {at_.x + x, at_.y + y};
    if (is_flat_curve_)
      flat_curve_.push_back(at_);
    else
      shape.steps.push_back({Kind::Move, {scaled(at_)}});
  }
  void line(float x, float y) {
    at_ = {at_.x + x, at_.y + y};
    shape.steps.push_back({Kind::Line, {scaled(at_)}});
  }
  void curve(float x1, float y1, float x2, float y2, float x3, float y3) {
    const Point one{at_.x + x1, at_.y + y1}, two{one.x + x2, one.y + y2};
    at_ = {two.x + x3, two.y + y3};
    shape.steps.push_back({Kind::Curve, {scaled(one), scaled(two), scaled(at_)}});
  }

  void run_one(int code) {
    switch (code) {
      case 4:
        return move(0, operand(0));
      case 5:
        return line(operand(0), operand(1));
      case 6:
        return line(operand(0), 0);
      case 7:
        return line(0, operand(0));
      case 8:
        return curve(operand(0), operand(1), operand(2), operand(3), operand(4), operand(5));
      case 9:
        shape.steps.push_back({Kind::Close});
        return;
      case 13:
        origin_ = at_ = {offset_.x + operand(0), offset_.y};
        shape.advance = operand(1) * font_.scale_;
        return;
      case 14:
        is_done_ = true;
        return;
      case 21:
        return move(operand(0), operand(1));
      case 22:
        return move(operand(0), 0);
      case 30:
        return curve(0, operand(0), operand(1), operand(2), operand(3), 0);
      case 31:
        return curve(operand(0), 0, operand(1), operand(2), 0, operand(3));
      default:
        return;  // hints
    }
  }

  void run_rare(int code) {
    if (code == 12) {
      const float by = pop(), value = pop();
      return push(by != 0 ? value / by : 0);
    }
    if (code == 16) return call_other();
    if (code == 17) {
      push(others_.empty() ? 0 : others_.back());
      if (!others_.empty()) others_.pop_back();
      return;
    }
    if (code == 6) return join_letters();
    if (code == 7) {
      at_ = {operand(0), operand(1)};
      shape.advance = operand(2) * font_.scale_;
    }
    stack_.clear();
  }

  /// A letter and its accent.
  void join_letters() {
    const float advance = shape.advance;
    const Point accent{origin_.x + operand(1) - operand(0), origin_.y + operand(2)};
    const std::string* programs[] = {font_.standard_letter(static_cast<int64_t>(operand(3))),
                                     font_.standard_letter(static_cast<int64_t>(operand(4)))};
    for (const std::string* program : programs) {
      offset_ = program == programs[0] ? Point() : accent;
      stack_.clear();
      is_done_ = false;
      if (program) run(*program);
    }
    shape.advance = advance;
    is_done_ = true;
  }

  /// Programs outside the font: flat curves, which coarse screens show as lines, and hints.
  void call_other() {
    const auto which = static_cast<int>(pop());
    auto count = static_cast<int>(std::clamp(pop(), 0.f, 100.f));
    others_.clear();
    while (count-- > 0) others_.push_back(pop());
    if (which == 1) is_flat_curve_ = true, flat_curve_.clear();
    if (which == 3) others_ = {3};
    if (which != 0) return;
    is_flat_curve_ = false;
    // The first point is only there to measure from.
    if (flat_curve_.size() == 7)
      for (const size_t i : {1, 4})
        shape.steps.push_back(
            {Kind::Curve,
             {scaled(flat_curve_[i]), scaled(flat_curve_[i + 1]), scaled(flat_curve_[i + 2])}});
  }

  const Type1Letters& font_;
  std::vector<float> stack_, others_;
  std::vector<Point> flat_curve_;
  Point at_, origin_, offset_;
  size_t steps_ = 0;
  int depth_ = 0;
  bool is_flat_curve_ = false, is_done_ = false;
};

bool Type1Letters::looks_like(const Type1Letters& other) const {
  return letters_.size() == other.letters_.size() &&
         std::ranges::all_of(letters_, [&](const auto& letter) {
           const LetterShape here = this->letter(letter.first), there = other.letter(letter.first);
           return other.letters_.contains(letter.first) && here.steps == there.steps &&
                  here.advance == there.advance;
         });
}

const std::string* Type1Letters::standard_letter(int64_t code) const {
  const char32_t character = code >= 0 && code < 256 ? standard_encoding()[code] : 0;
  for (const auto& [name, program] : letters_)
    if (character != 0 && glyph_text(name) == std::u32string(1, character)) return &program;
  return nullptr;
}

LetterShape Type1Letters::letter(std::string_view name) const {
  const auto program = letters_.find(name);
  if (program == letters_.end()) return {};
  Pen pen(*this);
  pen.run(program->second);
  return std::move(pen.shape);
}

}  // namespace pdf_editor::pdf::fonts
