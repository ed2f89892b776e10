/*
 * Splits a content stream into words, one for each call, each with the span of its bytes.
 * next_token skips blanks and hands over to read_token, which chooses by the first byte; an inline
 * picture becomes one word, so that its data is not read as operators. Where strict reading fails,
 * the position stays on the bad spot, and the caller may try next_broken_string there or step on.
 * Between calls nothing is kept but the position and the token, which the caller owns.
 */
#include "pdf_engine/walk/lexer.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "foundation/read_number.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::content::lexer {
namespace {

using pdf::Object;
using pdf::parse::Cursor;

// Nothing for a word with more than digits, signs and points in it, which read_token then takes
// for an operator. The second way drops signs: "--5" gives -5, "1-2" gives 12 and "1.2.3" gives
// 1.2. A lone "-" or "." leaves from_chars without digits, and the number stays 0.
std::optional<double> read_number(std::string_view word) {
  if (word.find_first_not_of("0123456789+-.") != word.npos) return std::nullopt;
  word = foundation::without_plus(word);
  if (auto number = foundation::read_number<double>(word, std::chars_format::fixed)) return number;
  // "--5", "1-2" or "1.2.3": a number for all readers. More signs count for nothing, and a second
  // point ends it.
  std::string plain = word.starts_with('-') ? "-" : "";
  for (const char c : word)
    if (c == '.' && plain.contains('.'))
      break;
    else if (c != '+' && c != '-')
      plain += c;
  double number = 0;
  std::from_chars(plain.data(), plain.data() + plain.size(), number, std::chars_format::fixed);
  return number;
}

bool is_space_or_end(std::string_view content, size_t position) {
  return position >= content.size() || pdf::parse::is_space(content[position]);
}

/// How many bytes a picture without a filter has, which its dictionary tells.
std::optional<uint64_t> data_length(const pdf::Dictionary& picture) {
  auto value = [&](std::string_view key, std::string_view short_key) {
    auto found = std::ranges::find_if(picture.entries, [&](const pdf::DictEntry& entry) {
      return entry.key == key || entry.key == short_key;
    });
    return found == picture.entries.end() ? nullptr : &found->value;
  };
  auto number = [&](std::string_view key, std::string_view short_key) -> std::optional<uint64_t> {
    const Object* object = value(key, short_key);
    auto found = object ? object->number() : std::nullopt;
    if (!found || *found < 0 || *found > std::numeric_limits<int32_t>::max()) return std::nullopt;
    return static_cast<uint64_t>(*found);
  };
  // A length that is written down goes before the sums below. Filtered data has no other, as its
  // size does not follow from width and height.
  if (auto length = number("Length", "L")) return length;
  if (value("Filter", "F")) return std::nullopt;

  uint64_t components = 1, bits = 1;
  const Object* mask = value("ImageMask", "IM");
  if (!mask || !mask->boolean().value_or(false)) {
    const Object* space = value("ColorSpace", "CS");
    if (space && space->array() && !space->array()->empty()) space = &space->array()->front().value;
    const std::string* name = space ? space->name() : nullptr;
    auto depth = number("BitsPerComponent", "BPC");
    if (!name || !depth) return std::nullopt;
    bits = *depth;
    if (*name == "RGB" || *name == "DeviceRGB")
      components = 3;
    else if (*name == "CMYK" || *name == "DeviceCMYK")
      components = 4;
    else if (*name != "G" && *name != "DeviceGray" && *name != "I" && *name != "Indexed")
      return std::nullopt;
  }
  auto width = number("Width", "W"), height = number("Height", "H");
  if (!width || !height || bits > 64) return std::nullopt;
  // Rows are filled up to whole bytes: 3 pixels of 1 bit take 1 byte, 10 pixels of RGB with 8 bits
  // take 30. This product cannot overflow, since a width below 2^31, at most 4 components and at
  // most 64 bits stay below 2^39.
  uint64_t row = (*width * components * bits + 7) / 8;
  if (*height && row > std::numeric_limits<uint64_t>::max() / *height) return std::nullopt;
  return row * *height;
}

/// Moves the cursor from behind "BI" to behind "EI".
bool skip_inline_image(Cursor& cursor) {
  pdf::Dictionary picture;
  while (true) {
    pdf::parse::skip_space(cursor);
    if (!cursor.rest().starts_with('/')) break;
    ++cursor.position;
    pdf::DictEntry& entry = picture.entries.emplace_back();
    entry.key = pdf::parse::read_token(cursor);
    auto value = pdf::parse::parse_value(cursor);
    if (!value) return false;
    entry.value = std::move(value->value);
  }
  std::string_view content = cursor.buffer;
  if (pdf::parse::read_token(cursor) != "ID" || !is_space_or_end(content, cursor.position))
    return false;
  size_t data = std::min(cursor.position + 1, content.size());

  // The length counts only when "EI" follows that many bytes, blanks aside. Otherwise the search
  // below decides, so a wrong length need not lose the picture.
  if (auto length = data_length(picture); length && *length <= content.size() - data) {
    Cursor behind{content, data + *length};
    pdf::parse::skip_space(behind);
    if (pdf::parse::read_token(behind) == "EI") {
      cursor = behind;
      return true;
    }
  }
  // Data may hold the letters "EI" by chance, so a blank must stand in front and a delimiter or
  // the end behind. For data of no bytes the blank behind "ID" serves as the one in front.
  for (size_t end = data; (end = content.find("EI", end)) != content.npos; ++end) {
    bool ends = end + 2 >= content.size() || pdf::parse::is_delimiter(content[end + 2]);
    if (!ends || !pdf::parse::is_space(content[end - 1])) continue;
    cursor.position = end + 2;
    return true;
  }
  return false;
}

// Needs at least one byte left, which next_token sees to. The branches that parse have already
// moved the cursor, so they mark a length of 0. On false the cursor may have moved too, but
// next_token then keeps its own position.
bool read_token(Cursor& cursor, Token& token) {
  using enum Token::Kind;
  std::string_view rest = cursor.rest();
  auto mark = [&](Token::Kind kind, size_t length) {
    token.kind = kind;
    cursor.position += length;
    return true;
  };
  switch (rest.front()) {
    case '[':
      return mark(ArrayStart, 1);
    case ']':
      return mark(ArrayEnd, 1);
    case '>':
      return rest.starts_with(">>") && mark(DictEnd, 2);
    case '<':
      if (rest.starts_with("<<")) return mark(DictStart, 2);
      [[fallthrough]];
    case '(': {
      auto string = pdf::parse::parse_value(cursor);
      if (!string || !string->value.string()) return false;
      token.text = *string->value.string();
      return mark(String, 0);
    }
    case '/':
      mark(Name, 1);
      token.text = pdf::parse::read_token(cursor);
      return true;
    default:
      break;
  }
  std::string_view word = pdf::parse::read_token(cursor);
  if (word.empty()) return false;
  if (auto number = read_number(word)) {
    token.number = *number;
    return mark(Number, 0);
  }
  if (word == "BI") return skip_inline_image(cursor) && mark(InlineImage, 0);
  token.text = word;
  return mark(Operator, 0);
}

}  // namespace

// On false, `position` stands at the end of the content or on the first byte of the bad word.
// Callers tell the two apart by comparing it with the size.
bool next_token(std::string_view content, size_t& position, Token& token) {
  // All readers take a bare line end in a text for the letter that it is the code of.
  Cursor cursor{.buffer = content, .position = position, .keeps_line_ends = true};
  pdf::parse::skip_space(cursor);
  position = cursor.position;
  if (cursor.at_end()) return false;
  token.text.clear();
  token.number = 0;
  token.span.start = cursor.position;
  if (!read_token(cursor, token)) return false;
  token.span.end = position = cursor.position;
  return true;
}

// Has to start right on the bracket, as next_token leaves `position`. "<<" opens a dictionary and
// is refused. On false neither `position` nor the token has changed.
bool next_broken_string(std::string_view content, size_t& position, Token& token) {
  const std::string_view rest = content.substr(position);
  if (!rest.starts_with('(') && (!rest.starts_with('<') || rest.starts_with("<<"))) return false;
  Cursor cursor{content, position, pdf::parse::Syntax::Forgiving, true};
  const auto string = pdf::parse::parse_value(cursor);
  if (!string || !string->value.string()) return false;
  token.kind = Token::Kind::String;
  token.text = *string->value.string();
  token.span = {position, cursor.position};
  position = cursor.position;
  return true;
}

std::optional<std::vector<Token>> tokenize(std::string_view content) {
  std::vector<Token> tokens;
  size_t position = 0;
  for (Token token; next_token(content, position, token);) tokens.push_back(token);
  if (position < content.size()) return std::nullopt;
  return tokens;
}

// Counts words and not values: "[(a)] TJ" has three operands. More than needed does no harm, and
// an operator that the table lacks is not judged by its count. So "1 0 rg" gives true and "0 1 0
// rg" false.
bool stops_readers(std::string_view operation, std::span<const Token> operands) {
  static constexpr std::pair<std::string_view, size_t> fewest[] = {
      {"Tj", 1}, {"TJ", 1}, {"'", 1},  {"\"", 3}, {"Tf", 2}, {"Td", 2}, {"TD", 2}, {"Tm", 6},
      {"Tc", 1}, {"Tw", 1}, {"Tz", 1}, {"TL", 1}, {"Ts", 1}, {"Tr", 1}, {"cm", 6}, {"re", 4},
      {"m", 2},  {"l", 2},  {"c", 6},  {"v", 4},  {"y", 4},  {"w", 1},  {"d", 2},  {"gs", 1},
      {"Do", 1}, {"g", 1},  {"G", 1},  {"rg", 3}, {"RG", 3}, {"k", 4},  {"K", 4},  {"cs", 1},
      {"CS", 1}, {"J", 1},  {"j", 1},  {"M", 1},  {"i", 1},  {"ri", 1}, {"sh", 1}};
  const auto count = [&](Token::Kind kind) {
    return std::ranges::count(operands, kind, &Token::kind);
  };
  using enum Token::Kind;
  if (count(DictStart) > count(DictEnd) || count(ArrayStart) > count(ArrayEnd)) return true;
  const auto* found =
      std::ranges::find(fewest, operation, &std::pair<std::string_view, size_t>::first);
  return found != std::end(fewest) && operands.size() < found->second;
}

}  // namespace pdf_editor::content::lexer
