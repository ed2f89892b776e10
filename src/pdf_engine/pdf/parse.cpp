#include "pdf_engine/pdf/parse.h"

#include <array>

#include "foundation/hex_digit.h"
#include "foundation/read_number.h"

namespace pdf_editor::pdf::parse {
namespace {

enum : uint8_t { Space = 1, Delimiter = 2 };

constexpr std::array<uint8_t, 256> make_classes() {
  std::array<uint8_t, 256> classes{};
  for (unsigned char byte : {0x00, 0x09, 0x0A, 0x0C, 0x0D, 0x20}) classes[byte] = Space | Delimiter;
  for (unsigned char byte : {'%', '(', ')', '/', '<', '>', '[', ']', '{', '}'})
    classes[byte] = Delimiter;
  return classes;
}
constexpr auto byte_classes = make_classes();

bool is_octal(char byte) {
  return byte >= '0' && byte <= '7';
}

/// The character behind a backslash; `position` stands on it and is moved past it.
void read_escape(std::string_view buffer, size_t& position, std::string& bytes) {
  const char byte = buffer[position++];
  switch (byte) {
    case 'n':
      bytes += '\n';
      return;
    case 'r':
      bytes += '\r';
      return;
    case 't':
      bytes += '\t';
      return;
    case 'b':
      bytes += '\b';
      return;
    case 'f':
      bytes += '\f';
      return;
    case '\n':
      return;  // a line continued on the next one
    case '\r':
      if (position < buffer.size() && buffer[position] == '\n') ++position;
      return;
    default:
      break;
  }
  if (!is_octal(byte)) {
    bytes += byte;
    return;
  }
  int value = byte - '0';
  for (int digits = 1; digits < 3 && position < buffer.size() && is_octal(buffer[position]);
       ++digits)
    value = value * 8 + (buffer[position++] - '0');
  bytes += static_cast<char>(value);
}

/// Where a string that never closes ends at the latest, when reading forgivingly.
bool ends_here(const Cursor& cursor, size_t position) {
  return cursor.syntax == Syntax::Forgiving && cursor.buffer[position] == 'e' &&
         cursor.buffer.substr(position).starts_with("endobj");
}

/// What ends a value that lost its own end: without the last check it would swallow the objects
/// behind it, up to a stream that is not its own.
bool is_end_keyword(const Cursor& cursor) {
  const std::string_view rest = cursor.rest();
  Cursor ahead = cursor;
  return rest.starts_with("endobj") || rest.starts_with("stream") ||
         rest.starts_with("endstream") || read_object_header(ahead);
}

bool parse_literal_string(Cursor& cursor, std::string& bytes) {
  // Nobody writes a text this long: the end is missing.
  constexpr size_t longest = 16 << 20;
  const std::string_view buffer = cursor.buffer.substr(0, cursor.position + longest);
  size_t position = cursor.position + 1;
  for (int open = 1; position < buffer.size() && !ends_here(cursor, position);) {
    const char byte = buffer[position++];
    if (byte == '(') {
      ++open;
    } else if (byte == ')') {
      if (--open == 0) {
        cursor.position = position;
        return true;
      }
    } else if (byte == '\\') {
      if (position >= buffer.size()) break;
      read_escape(buffer, position, bytes);
      continue;
    } else if (byte == '\r' && !cursor.keeps_line_ends) {
      if (position < buffer.size() && buffer[position] == '\n') ++position;
      bytes += '\n';
      continue;
    }
    bytes += byte;
  }
  cursor.position = position;
  return cursor.syntax == Syntax::Forgiving;
}

bool parse_hex_string(Cursor& cursor, std::string& bytes) {
  const bool forgiving = cursor.syntax == Syntax::Forgiving;
  int high = -1;
  size_t position = cursor.position + 1;
  for (; position < cursor.buffer.size() && !ends_here(cursor, position); ++position) {
    const char byte = cursor.buffer[position];
    if (byte == '>') {
      if (high >= 0) bytes += static_cast<char>(high * 16);
      cursor.position = position + 1;
      return true;
    }
    const int digit = foundation::hex_digit(byte);
    if (digit < 0 && (forgiving || is_space(byte))) continue;
    if (digit < 0) return false;
    if (high < 0) {
      high = digit;
    } else {
      bytes += static_cast<char>(high * 16 + digit);
      high = -1;
    }
  }
  cursor.position = position;
  return forgiving;
}

/// "0 R" behind an object number.
std::optional<uint16_t> parse_rest_of_reference(Cursor& cursor) {
  const auto generation = read_unsigned(cursor);
  if (!generation || *generation > 65535) return std::nullopt;
  skip_space(cursor);
  if (read_token(cursor) != "R") return std::nullopt;
  return static_cast<uint16_t>(*generation);
}

Object::Value parse_number(Cursor& cursor) {
  const std::string_view token = read_token(cursor);
  const auto integer = foundation::read_number<int64_t>(foundation::without_plus(token));
  if (!integer) {
    // Real files hold numbers like "0.-5" and "--3": the text is kept, whoever needs the number
    // finds none.
    return Object::Other{std::string(token)};
  }
  if (token.front() != '+' && *integer >= 0 && *integer <= UINT32_MAX) {
    Cursor ahead = cursor;
    if (auto generation = parse_rest_of_reference(ahead)) {
      cursor = ahead;
      return Reference{static_cast<uint32_t>(*integer), *generation};
    }
  }
  return *integer;
}

bool parse_into(Cursor& cursor, int depth, Object& value, Span& span);

bool parse_array(Cursor& cursor, int depth, std::vector<Spanned>& elements) {
  const bool forgiving = cursor.syntax == Syntax::Forgiving;
  ++cursor.position;
  while (true) {
    skip_space(cursor);
    if (cursor.rest().starts_with(']')) {
      ++cursor.position;
      return true;
    }
    if (cursor.at_end()) return forgiving;
    if (forgiving && is_end_keyword(cursor)) return true;
    Spanned& element = elements.emplace_back();
    if (parse_into(cursor, depth + 1, element.value, element.span)) continue;
    if (!forgiving) return false;
    elements.pop_back();
    ++cursor.position;
  }
}

bool parse_dictionary(Cursor& cursor, int depth, Dictionary& dictionary) {
  const bool forgiving = cursor.syntax == Syntax::Forgiving;
  dictionary.start = cursor.position;
  dictionary.entries.reserve(8);
  cursor.position += 2;
  while (true) {
    skip_space(cursor);
    const bool closed = cursor.rest().starts_with(">>");
    if (closed || (forgiving && (cursor.at_end() || is_end_keyword(cursor)))) {
      if (closed) cursor.position += 2;
      dictionary.end = cursor.position;
      return true;
    }
    if (!cursor.rest().starts_with('/')) {
      if (!forgiving) return false;
      Spanned skipped;
      if (!parse_into(cursor, depth + 1, skipped.value, skipped.span)) ++cursor.position;
      continue;
    }
    DictEntry& entry = dictionary.entries.emplace_back();
    entry.entry_start = cursor.position++;
    entry.key = read_token(cursor);
    Span span;
    if (!parse_into(cursor, depth + 1, entry.value, span)) {
      if (!forgiving) return false;
      entry.value = Object();
      span = {cursor.position, cursor.position};
    }
    entry.value_start = span.start;
    entry.value_end = entry.entry_end = span.end;
  }
}

bool parse_here(Cursor& cursor, int depth, Object::Value& value) {
  const char byte = cursor.buffer[cursor.position];
  switch (byte) {
    case '(':
      return parse_literal_string(cursor, value.emplace<Object::String>().bytes);
    case '[':
      return parse_array(cursor, depth, value.emplace<Object::Array>().elements);
    case '<':
      if (!cursor.rest().starts_with("<<"))
        return parse_hex_string(cursor, value.emplace<Object::String>().bytes);
      return parse_dictionary(cursor, depth, value.emplace<Dictionary>());
    case '/':
      ++cursor.position;
      value.emplace<Object::Name>().bytes = read_token(cursor);
      return true;
    default:
      break;
  }
  if (byte == '+' || byte == '-' || byte == '.' || (byte >= '0' && byte <= '9')) {
    value = parse_number(cursor);
    return true;
  }
  const std::string_view word = read_token(cursor);
  value.emplace<Object::Other>().text = word;
  return !word.empty();
}

/// Some writers put a whole stream in place of a reference to one. What stands behind it belongs to
/// the object.
bool skip_inner_stream(Cursor& cursor) {
  Cursor ahead = cursor;
  skip_space(ahead);
  if (!ahead.rest().starts_with("stream")) return false;
  const size_t end_of_object = ahead.buffer.find("endobj", ahead.position);
  const size_t end = ahead.buffer.substr(0, end_of_object).find("endstream", ahead.position);
  if (end == std::string_view::npos) return false;
  ahead.position = end + 9;
  skip_space(ahead);
  const std::string_view rest = ahead.rest();
  // Otherwise it is the object's own stream, and a dictionary before it was not closed.
  if (!rest.starts_with(">>") && !rest.starts_with('/') && !rest.starts_with(']')) return false;
  cursor = ahead;
  return true;
}

bool parse_into(Cursor& cursor, int depth, Object& value, Span& span) {
  if (depth > max_depth) return false;
  skip_space(cursor);
  if (cursor.at_end()) return false;
  span.start = cursor.position;
  if (!parse_here(cursor, depth, value.value())) return false;
  span.end = cursor.position;
  if (auto* dictionary = std::get_if<Dictionary>(&value.value());
      dictionary && depth > 0 && cursor.syntax == Syntax::Forgiving)
    dictionary->is_inner_stream = skip_inner_stream(cursor);
  return true;
}

}  // namespace

bool is_space(char byte) {
  return byte_classes[static_cast<uint8_t>(byte)] & Space;
}
bool is_delimiter(char byte) {
  return byte_classes[static_cast<uint8_t>(byte)] & Delimiter;
}

void skip_space(Cursor& cursor) {
  const std::string_view buffer = cursor.buffer;
  size_t& position = cursor.position;
  while (position < buffer.size()) {
    if (is_space(buffer[position])) {
      ++position;
    } else if (buffer[position] == '%') {
      while (position < buffer.size() && buffer[position] != '\r' && buffer[position] != '\n')
        ++position;
    } else {
      return;
    }
  }
}

std::string_view read_token(Cursor& cursor) {
  const size_t start = cursor.position;
  while (cursor.position < cursor.buffer.size() && !is_delimiter(cursor.buffer[cursor.position]))
    ++cursor.position;
  return cursor.buffer.substr(std::min(start, cursor.buffer.size()), cursor.position - start);
}

std::optional<uint64_t> read_unsigned(Cursor& cursor) {
  skip_space(cursor);
  return foundation::read_number<uint64_t>(read_token(cursor));
}

bool expect_obj(Cursor& cursor) {
  skip_space(cursor);
  return read_token(cursor) == "obj";
}

std::optional<Reference> read_object_header(Cursor& cursor) {
  const auto number = read_unsigned(cursor);
  if (!number || *number > UINT32_MAX) return std::nullopt;
  const auto generation = read_unsigned(cursor);
  if (!generation || *generation > 65535) return std::nullopt;
  if (!expect_obj(cursor)) return std::nullopt;
  return Reference{static_cast<uint32_t>(*number), static_cast<uint16_t>(*generation)};
}

std::optional<Spanned> parse_value(Cursor& cursor, int depth) {
  std::optional<Spanned> result(std::in_place);
  if (!parse_into(cursor, depth, result->value, result->span)) result.reset();
  return result;
}

std::optional<Spanned> parse_damaged_value(Cursor& cursor) {
  Cursor strict = cursor;
  if (auto value = parse_value(strict)) {
    cursor = strict;
    return value;
  }
  cursor.syntax = Syntax::Forgiving;
  return parse_value(cursor);
}

}  // namespace pdf_editor::pdf::parse
