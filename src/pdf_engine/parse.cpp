/*
 * Reads PDF syntax from a byte buffer into objects. parse_value skips white space and comments,
 * parse_here picks the reader by the first byte, and arrays and dictionaries call parse_value
 * again for their contents, one level deeper. They share a Cursor, whose position moves forward
 * past what was read. Under Syntax::Strict an unclosed string or container gives nothing; under
 * Syntax::Forgiving it ends at the latest with the object or the buffer, and bytes that start no
 * value are skipped inside containers.
 */
#include "pdf_engine/parse.h"

#include <array>
#include <charconv>

namespace pdf_editor::pdf::parse {
namespace {

enum : uint8_t { Space = 1, Delimiter = 2 };

constexpr std::array<uint8_t, 256> make_classes() {
  std::array<uint8_t, 256> classes{};
  // White space also counts as a delimiter, so read_token needs one test to stop at either.
  for (unsigned char byte : {0x00, 0x09, 0x0A, 0x0C, 0x0D, 0x20}) classes[byte] = Space | Delimiter;
  for (unsigned char byte : {'%', '(', ')', '/', '<', '>', '[', ']', '{', '}'})
    classes[byte] = Delimiter;
  return classes;
}
constexpr auto byte_classes = make_classes();

int hex_digit(char byte) {
  if (byte >= '0' && byte <= '9') return byte - '0';
  if (byte >= 'a' && byte <= 'f') return byte - 'a' + 10;
  if (byte >= 'A' && byte <= 'F') return byte - 'A' + 10;
  return -1;
}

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
  // Covers escaped brackets and the escaped backslash as well as a needless backslash: the byte
  // stands for itself.
  if (!is_octal(byte)) {
    bytes += byte;
    return;
  }
  int value = byte - '0';
  // At most three octal digits count: \1012 is 1, then 8, then 65, the letter A, and the 2 stays
  // as text.
  for (int digits = 1; digits < 3 && position < buffer.size() && is_octal(buffer[position]);
       ++digits)
    value = value * 8 + (buffer[position++] - '0');
  bytes += static_cast<char>(value);
}

/// Where a string or container that never closes ends at the latest.
size_t end_of_object(const Cursor& cursor) {
  // find gives npos when there is no endobj, which is the largest size_t, so min picks the end of
  // the buffer.
  return std::min(cursor.buffer.find("endobj", cursor.position), cursor.buffer.size());
}

bool is_end_keyword(const Cursor& cursor) {
  const std::string_view rest = cursor.rest();
  return rest.starts_with("endobj") || rest.starts_with("stream") || rest.starts_with("endstream");
}

// Counts open brackets, since balanced ones need no backslash: (a(b)c) is the string a(b)c. An
// unescaped line end of any kind inside becomes one \n.
std::optional<Object> parse_literal_string(Cursor& cursor) {
  const std::string_view buffer = cursor.buffer;
  size_t position = cursor.position + 1;
  std::string bytes;
  for (int open = 1; position < buffer.size();) {
    const char byte = buffer[position++];
    if (byte == '(') {
      ++open;
    } else if (byte == ')') {
      if (--open == 0) {
        cursor.position = position;
        return Object(Object::String{std::move(bytes)});
      }
    } else if (byte == '\\') {
      if (position >= buffer.size()) break;
      read_escape(buffer, position, bytes);
      continue;
    } else if (byte == '\r') {
      if (position < buffer.size() && buffer[position] == '\n') ++position;
      bytes += '\n';
      continue;
    }
    bytes += byte;
  }
  if (cursor.syntax == Syntax::Strict) return std::nullopt;
  // The string never closed: the raw bytes up to the end of the object are taken, with backslashes
  // left as they are.
  const size_t start = cursor.position + 1;
  cursor.position = std::max(end_of_object(cursor), start);
  return Object(Object::String{std::string(buffer.substr(start, cursor.position - start))});
}

std::optional<Object> parse_hex_string(Cursor& cursor) {
  const size_t end = cursor.syntax == Syntax::Strict ? cursor.buffer.size() : end_of_object(cursor);
  std::string bytes;
  int high = -1;
  for (size_t position = cursor.position + 1; position < end; ++position) {
    const char byte = cursor.buffer[position];
    if (byte == '>') {
      // A missing last digit counts as 0: <4> is the byte 0x40.
      if (high >= 0) bytes += static_cast<char>(high * 16);
      cursor.position = position + 1;
      return Object(Object::String{std::move(bytes)});
    }
    if (is_space(byte)) continue;
    const int digit = hex_digit(byte);
    if (digit < 0 && cursor.syntax == Syntax::Forgiving) continue;
    if (digit < 0) return std::nullopt;
    if (high < 0) {
      high = digit;
    } else {
      bytes += static_cast<char>(high * 16 + digit);
      high = -1;
    }
  }
  if (cursor.syntax == Syntax::Strict) return std::nullopt;
  cursor.position = std::max(end, cursor.position + 1);
  return Object(Object::String{std::move(bytes)});
}

/// "0 R" behind an object number.
std::optional<uint16_t> parse_rest_of_reference(Cursor& cursor) {
  const auto generation = read_unsigned(cursor);
  if (!generation || *generation > 65535) return std::nullopt;
  skip_space(cursor);
  // R must be the whole token, so "1 0 RG" in page content stays two numbers and an operator.
  if (read_token(cursor) != "R") return std::nullopt;
  return static_cast<uint16_t>(*generation);
}

std::optional<Object> parse_number(Cursor& cursor) {
  const std::string_view token = read_token(cursor);
  std::string_view digits = token;
  if (digits.front() == '+') digits.remove_prefix(1);
  int64_t integer = 0;
  const char* end = digits.data() + digits.size();
  const auto [stop, error] = std::from_chars(digits.data(), end, integer);
  // from_chars stops at the point of 1.5, so reals are kept as text too, like integers too large
  // for int64_t.
  if (error != std::errc() || stop != end || digits.empty()) {
    // Real files hold numbers like "0.-5" and "--3": the text is kept, whoever needs the number
    // finds none.
    return Object(Object::Other{std::string(token)});
  }
  if (token.front() != '+' && integer >= 0 && integer <= UINT32_MAX) {
    // Tried on a copy: in [12 0 5] the text behind 12 makes no reference, and the cursor must
    // still stand behind 12 to read the 0 next.
    Cursor ahead = cursor;
    if (auto generation = parse_rest_of_reference(ahead)) {
      cursor = ahead;
      return Object(Reference{static_cast<uint32_t>(integer), *generation});
    }
  }
  return Object(integer);
}

std::optional<Object> parse_array(Cursor& cursor, int depth) {
  const bool forgiving = cursor.syntax == Syntax::Forgiving;
  Object::Array array;
  ++cursor.position;
  while (true) {
    skip_space(cursor);
    if (cursor.rest().starts_with(']')) {
      ++cursor.position;
      return Object(std::move(array));
    }
    if (forgiving && (cursor.at_end() || is_end_keyword(cursor))) return Object(std::move(array));
    if (cursor.at_end()) return std::nullopt;
    if (auto element = parse_value(cursor, depth + 1)) {
      array.elements.push_back(std::move(*element));
    } else if (forgiving) {
      // Steps over one byte that starts no value, such as a stray ), so that the loop moves on.
      ++cursor.position;
    } else {
      return std::nullopt;
    }
  }
}

std::optional<Object> parse_dictionary(Cursor& cursor, int depth) {
  const bool forgiving = cursor.syntax == Syntax::Forgiving;
  Dictionary dictionary;
  dictionary.start = cursor.position;
  cursor.position += 2;
  while (true) {
    skip_space(cursor);
    if (cursor.rest().starts_with(">>")) {
      cursor.position += 2;
      dictionary.end = cursor.position;
      return Object(std::move(dictionary));
    }
    if (forgiving && (cursor.at_end() || is_end_keyword(cursor))) {
      dictionary.end = cursor.position;
      return Object(std::move(dictionary));
    }
    if (!cursor.rest().starts_with('/')) {
      if (!forgiving) return std::nullopt;
      // Text where a key belongs is read as a value and dropped; if it is no value either, one
      // byte is skipped.
      if (!parse_value(cursor, depth + 1)) ++cursor.position;
      continue;
    }
    DictEntry entry;
    // entry_start is the offset of the slash, which the key itself leaves out.
    entry.entry_start = cursor.position++;
    entry.key = read_token(cursor);
    auto value = parse_value(cursor, depth + 1);
    if (!value && !forgiving) return std::nullopt;
    // A key without a value, as in << /A >>, gets an empty object with a span of no length, and
    // the next round finds the >>.
    if (!value) value = Spanned{Object(), {cursor.position, cursor.position}};
    entry.value = std::move(value->value);
    entry.value_start = value->span.start;
    entry.value_end = entry.entry_end = value->span.end;
    dictionary.entries.push_back(std::move(entry));
  }
}

std::optional<Object> parse_here(Cursor& cursor, int depth) {
  const char byte = cursor.buffer[cursor.position];
  switch (byte) {
    case '(':
      return parse_literal_string(cursor);
    case '[':
      return parse_array(cursor, depth);
    case '<':
      return cursor.rest().starts_with("<<") ? parse_dictionary(cursor, depth)
                                             : parse_hex_string(cursor);
    case '/':
      ++cursor.position;
      return Object(Object::Name{std::string(read_token(cursor))});
    default:
      break;
  }
  if (byte == '+' || byte == '-' || byte == '.' || (byte >= '0' && byte <= '9'))
    return parse_number(cursor);
  // Words such as true, null or an operator end here. A closing bracket gives an empty word, hence
  // nothing, and stays unread for the caller.
  const std::string_view word = read_token(cursor);
  if (word.empty()) return std::nullopt;
  return Object(Object::Other{std::string(word)});
}

}  // namespace

bool is_space(char byte) {
  // The cast keeps bytes from 0x80 up from becoming negative indexes where char is signed.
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
  // min guards substr, which throws when the start lies beyond the buffer.
  return cursor.buffer.substr(std::min(start, cursor.buffer.size()), cursor.position - start);
}

// Takes the whole token or nothing: 12a and -1 are refused. The cursor has moved past the token
// even then, so whoever needs to go back must parse on a copy.
std::optional<uint64_t> read_unsigned(Cursor& cursor) {
  skip_space(cursor);
  const std::string_view token = read_token(cursor);
  uint64_t value = 0;
  const char* end = token.data() + token.size();
  const auto [stop, error] = std::from_chars(token.data(), end, value);
  if (token.empty() || error != std::errc() || stop != end) return std::nullopt;
  return value;
}

bool expect_obj(Cursor& cursor) {
  skip_space(cursor);
  return read_token(cursor) == "obj";
}

std::optional<Reference> read_object_header(Cursor& cursor) {
  const auto number = read_unsigned(cursor);
  // The limits here and below are those of the casts: a larger value would be cut to 32 or 16 bits
  // and name another object.
  if (!number || *number > UINT32_MAX) return std::nullopt;
  const auto generation = read_unsigned(cursor);
  if (!generation || *generation > 65535) return std::nullopt;
  if (!expect_obj(cursor)) return std::nullopt;
  return Reference{static_cast<uint32_t>(*number), static_cast<uint16_t>(*generation)};
}

std::optional<Spanned> parse_value(Cursor& cursor, int depth) {
  // Limits the recursion, since a file of nothing but [ would otherwise use up the stack.
  if (depth > max_depth) return std::nullopt;
  skip_space(cursor);
  if (cursor.at_end()) return std::nullopt;
  // Taken after the white space, so the span starts at the value itself.
  const uint64_t start = cursor.position;
  auto value = parse_here(cursor, depth);
  if (!value) return std::nullopt;
  return Spanned{std::move(*value), {start, cursor.position}};
}

}  // namespace pdf_editor::pdf::parse
