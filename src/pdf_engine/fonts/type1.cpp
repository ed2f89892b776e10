#include "pdf_engine/fonts/type1.h"

#include <algorithm>
#include <cstdlib>

#include "pdf_engine/fonts/encodings.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/fonts/type1_runner.h"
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

/// Draws one letter.
class Pen : public Type1Runner<float> {
 public:
  Pen(const Type1Letters& font, float scale) : Type1Runner(font), scale_(scale) {}

  LetterShape shape;

 private:
  using Kind = LetterShape::Step::Kind;

  void move_to(Point to) override { shape.steps.push_back({Kind::Move, {scaled(to)}}); }
  void line_to(Point to) override { shape.steps.push_back({Kind::Line, {scaled(to)}}); }
  void curve_to(Point first, Point second, Point to) override {
    shape.steps.push_back({Kind::Curve, {scaled(first), scaled(second), scaled(to)}});
  }
  void close() override { shape.steps.push_back({Kind::Close}); }
  void set_advance(float advance) override { shape.advance = advance * scale_; }
  LetterShape::Point scaled(Point point) const { return {point.x * scale_, point.y * scale_}; }

  float scale_;
};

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
  Pen pen(*this, scale_);
  pen.run(program->second);
  return std::move(pen.shape);
}

}  // namespace pdf_editor::pdf::fonts
