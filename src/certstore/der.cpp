/*
 * Reads and writes ASN.1 elements. Reading starts at read_header; take_element builds on it to cut
 * one element off the front of a view, and split_elements repeats that until nothing is left.
 * to_der uses the same steps recursively to rewrite looser encodings, with the help of the writing
 * functions at the end. Elements that were read are views, so the bytes they came from must
 * outlive them.
 */
#include "certstore/der.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>

namespace certstore::der {

namespace {

// Five set bits announce a tag number that continues in the following octets, a form that is not
// handled here.
constexpr bool is_low_tag(char tag) {
  return (tag & 0x1F) != 0x1F;
}

struct Header {
  size_t size = 0;
  std::optional<size_t> length;  ///< none for an indefinite length
};

// Reads tag and length without checking that the content is there. After the tag, 82 01 0A gives a
// count of 2, a length of 266 and a header of 4 octets, while 80 means an indefinite length.
std::optional<Header> read_header(std::string_view bytes) {
  if (bytes.size() < 2 || !is_low_tag(bytes[0])) return std::nullopt;
  const auto first = static_cast<uint8_t>(bytes[1]);
  if (first < 0x80) return Header{2, first};
  const size_t count = first & 0x7F;
  if (count == 0) return Header{2, std::nullopt};
  // With at most four octets of length, the shifts below cannot overflow.
  if (count > 4 || bytes.size() < count + 2) return std::nullopt;
  size_t length = 0;
  for (char octet : bytes.substr(2, count)) length = length << 8 | static_cast<uint8_t>(octet);
  return Header{count + 2, length};
}

}  // namespace

std::optional<DerElement> take_element(std::string_view& bytes) {
  const auto header = read_header(bytes);
  // read_header has made sure that the header fits, so the subtraction cannot wrap round. On
  // failure `bytes` stays as it was.
  if (!header || !header->length || *header->length > bytes.size() - header->size)
    return std::nullopt;
  const DerElement element{bytes.substr(header->size, *header->length),
                           bytes.substr(0, header->size + *header->length),
                           static_cast<uint8_t>(bytes[0])};
  bytes.remove_prefix(element.whole.size());
  return element;
}

// One bad element discards the whole list. Empty input gives an empty list, not a failure.
std::optional<std::vector<DerElement>> split_elements(std::string_view bytes) {
  std::vector<DerElement> elements;
  while (!bytes.empty()) {
    const auto element = take_element(bytes);
    if (!element) return std::nullopt;
    elements.push_back(*element);
  }
  return elements;
}

std::optional<Oid> Oid::read(std::string_view content) {
  Oid oid;
  // The last octet of each number has no high bit.
  if (content.empty() || content.size() > oid.octets_.size() || content.back() & 0x80)
    return std::nullopt;
  std::ranges::copy(content, oid.octets_.begin());
  oid.size_ = static_cast<uint8_t>(content.size());
  return oid;
}

std::string Oid::dotted() const {
  std::string text;
  uint64_t value = 0;
  for (char octet : content()) {
    value = value << 7 | (octet & 0x7F);
    if (octet & 0x80) continue;
    if (text.empty()) {
      // The first number packs two arcs as 40 * first + second, with first at most 2: 42 gives
      // 1.2, and 96 gives 2.16 because 96 - 80 = 16.
      const uint64_t first = std::min<uint64_t>(value / 40, 2);
      text = fmt::format("{}.{}", first, value - first * 40);
    } else {
      text += fmt::format(".{}", value);
    }
    value = 0;
  }
  return text;
}

std::optional<Oid> read_oid(const DerElement& element) {
  return element.tag == ObjectIdentifier ? Oid::read(element.content) : std::nullopt;
}

std::optional<AlgorithmId> read_algorithm(const DerElement& element) {
  const auto parts = element.tag == Sequence ? split_elements(element.content) : std::nullopt;
  const auto oid = parts && !parts->empty() ? read_oid(parts->front()) : std::nullopt;
  if (!oid) return std::nullopt;
  return AlgorithmId{*oid, parts->size() > 1 ? std::optional((*parts)[1]) : std::nullopt};
}

std::optional<int64_t> parse_asn1_time(const DerElement& element) {
  std::string_view text = element.content;
  if (!text.ends_with('Z')) return std::nullopt;
  text.remove_suffix(1);
  // Takes a fixed count of digits off the front of `text`, so the calls below must stay in the
  // order of the fields.
  const auto number = [&](size_t digits) -> std::optional<int> {
    int value = 0;
    const char* end = text.data() + std::min(digits, text.size());
    if (text.size() < digits || std::from_chars(text.data(), end, value).ptr != end || value < 0)
      return std::nullopt;
    text.remove_prefix(digits);
    return value;
  };

  auto year = number(element.tag == UtcTime ? 2 : 4);
  // Two-digit years turn at 50: 49 becomes 2049 and 50 becomes 1950.
  if (element.tag == UtcTime && year) *year += *year < 50 ? 2000 : 1900;
  const auto month = number(2), day = number(2), hour = number(2), minute = number(2);
  // Seconds may be left out and then count as 0.
  const int second = number(2).value_or(0);
  if (!year || !month || !day || !hour || !minute) return std::nullopt;
  if (*month < 1 || *month > 12 || *day < 1 || *day > 31) return std::nullopt;
  using namespace std::chrono;
  const sys_days date = std::chrono::year(*year) / *month / 1;
  // `date` is the first of the month, hence the - 1: 700102000000Z gives 0 + 2 - 1 = 1 day, or
  // 86400 seconds.
  const int64_t days = date.time_since_epoch().count() + *day - 1;
  return days * 86400 + *hour * 3600 + *minute * 60 + second;
}

namespace {

// Limits the recursion, since foreign bytes could nest deeply enough to exhaust the stack.
constexpr int deepest = 64;

/// Takes one element in any form off `bytes`, and writes it with definite lengths.
bool take_any_form(std::string_view& bytes, std::string& out, int depth);

/// The elements inside one, up to their end or to the mark that ends an indefinite length.
bool take_contents(std::string_view& bytes, bool until_mark, std::string& out, int depth) {
  // When the bytes run out before the mark, take_any_form fails on the empty rest, so the loop
  // still ends.
  while (until_mark ? !bytes.starts_with(std::string_view("\0\0", 2)) : !bytes.empty())
    if (!take_any_form(bytes, out, depth)) return false;
  if (until_mark) bytes.remove_prefix(2);
  return true;
}

bool take_any_form(std::string_view& bytes, std::string& out, int depth) {
  const auto header = read_header(bytes);
  if (!header || depth > deepest) return false;
  const auto tag = static_cast<uint8_t>(bytes[0]);
  const bool constructed = tag & 0x20;
  if (!constructed) {
    const auto element = take_element(bytes);
    if (element) out += element->whole;
    return element.has_value();
  }

  std::string contents;
  if (header->length) {
    const auto element = take_element(bytes);
    if (!element) return false;
    std::string_view inside = element->content;
    if (!take_contents(inside, false, contents, depth + 1)) return false;
    // Unchanged contents keep their original header, so that bytes which were hashed for a
    // signature still give the same hash.
    if (contents == element->content) {  // also when its lengths are longer than they need be
      out += element->whole;
      return true;
    }
  } else {
    bytes.remove_prefix(header->size);
    if (!take_contents(bytes, true, contents, depth + 1)) return false;
  }
  if (tag != (OctetString | 0x20)) {
    out += element(tag, contents);
    return true;
  }
  // A string in pieces
  const auto pieces = split_elements(contents);
  if (!pieces) return false;
  std::string joined;
  // For example, 24 80 04 02 AB CD 04 01 EF 00 00 arrives here as two pieces and is written as 04
  // 03 AB CD EF.
  for (const DerElement& piece : *pieces) joined += piece.content;
  out += element(OctetString, joined);
  return true;
}

}  // namespace

// Converts the first element; bytes after it do not reach the result.
std::optional<std::string> to_der(std::string_view bytes) {
  std::string result;
  if (!take_any_form(bytes, result, 0)) return std::nullopt;
  return result;
}

std::string element(uint8_t tag, std::string_view content) {
  std::string bytes(1, static_cast<char>(tag));
  if (content.size() < 0x80) {
    bytes += static_cast<char>(content.size());
  } else {
    std::string length;
    // Collects the octets lowest first, to be appended in reverse: 300 gives 2C 01 here and 82 01
    // 2C in the output.
    for (size_t rest = content.size(); rest; rest >>= 8) length += static_cast<char>(rest);
    bytes += static_cast<char>(0x80 | length.size());
    bytes.append(length.rbegin(), length.rend());
  }
  return bytes += content;
}

std::string element(uint8_t tag, std::initializer_list<std::string_view> parts) {
  std::string content;
  for (std::string_view part : parts) content += part;
  return element(tag, content);
}

std::string set_of(uint8_t tag, std::vector<std::string> elements) {
  // DER orders a set by its encoded bytes. std::string compares them as unsigned, so 80 sorts
  // after 7F.
  std::ranges::sort(elements);
  return element(tag, fmt::format("{}", fmt::join(elements, "")));
}

std::string_view strip_leading_zeros(std::string_view number) {
  // A number of nothing but zeros, or an empty one, finds no position and gives an empty view.
  return number.substr(std::min(number.find_first_not_of('\0'), number.size()));
}

std::string der_integer(std::string_view number) {
  const std::string_view digits = strip_leading_zeros(number);
  // A set top bit would make the number negative, so a zero octet goes in front: 80 is written as
  // 02 02 00 80. Zero has no digits left and needs that octet too, as 02 01 00.
  const bool looks_negative = digits.empty() || digits.front() & 0x80;
  return element(Integer, {looks_negative ? std::string_view("\0", 1) : "", digits});
}

}  // namespace certstore::der
