/*
 * Turns the encoded names of a certificate into UTF-8 text. attributes_of walks the nested DER of
 * a name and yields pairs of type and value; attribute_text picks the first pair of one type, and
 * display_text joins them all into one line. Both pass the values to directory_string_text, which
 * converts according to the string's tag. The pairs hold views of the caller's bytes, so those
 * must outlive them.
 */
#include <fmt/format.h>
#include <unicode/unistr.h>

#include <algorithm>

#include "certstore/certificate.h"

namespace certstore {

using der::DerElement;
using der::Oid;

namespace {

/// Characters of one, two or four octets each.
icu::UnicodeString decode(std::string_view octets, size_t width) {
  icu::UnicodeString text;
  // Octets left over at the end, fewer than `width`, are dropped.
  for (; octets.size() >= width; octets.remove_prefix(width)) {
    char32_t character = 0;
    for (char octet : octets.substr(0, width))
      character = character << 8 | static_cast<uint8_t>(octet);
    // UTF-16 units go in one at a time, so D83D followed by DE00 joins into the single character
    // U+1F600. In the other widths, surrogates and values above 10FFFF are left out.
    if (width == 2)
      text.append(static_cast<char16_t>(character));  // half of a pair, perhaps
    else if (character <= 0x10FFFF && !U_IS_SURROGATE(character))
      text.append(static_cast<UChar32>(character));
  }
  return text;
}

struct Attribute {
  Oid type;
  DerElement value;
};

// A name is a sequence of sets of pairs. If the outer structure is unreadable the list is empty,
// while a set or pair that cannot be read is skipped and the rest kept.
std::vector<Attribute> attributes_of(std::string_view name) {
  std::vector<Attribute> attributes;
  const auto whole = der::first_element(name);
  const auto groups = whole ? der::split_elements(whole->content) : std::nullopt;
  if (!groups) return attributes;
  for (const DerElement& group : *groups) {
    const auto members = der::split_elements(group.content);
    if (!members) continue;
    for (const DerElement& member : *members) {
      const auto parts = der::split_elements(member.content);
      if (!parts || parts->size() < 2) continue;
      if (const auto type = der::read_oid(parts->front()))
        attributes.push_back({*type, (*parts)[1]});
    }
  }
  return attributes;
}

struct Label {
  Oid type;
  std::string_view text;
};
constexpr Label labels[] = {
    {Oid("2.5.4.3"), "CN"},
    {Oid("2.5.4.4"), "SN"},
    {Oid("2.5.4.5"), "SERIALNUMBER"},
    {Oid("2.5.4.6"), "C"},
    {Oid("2.5.4.7"), "L"},
    {Oid("2.5.4.8"), "ST"},
    {Oid("2.5.4.10"), "O"},
    {Oid("2.5.4.11"), "OU"},
    {Oid("2.5.4.12"), "T"},
    {Oid("2.5.4.42"), "G"},
    {Oid("2.5.4.97"), "organizationIdentifier"},
    {Oid("1.2.840.113549.1.9.1"), "E"},
};

}  // namespace

std::optional<std::string> directory_string_text(const DerElement& value) {
  icu::UnicodeString text;
  switch (value.tag) {
    case 0x0C:  // UTF8String
    case 0x13:  // PrintableString
    case 0x16:  // IA5String
    case 0x1A:  // VisibleString
      text = icu::UnicodeString::fromUTF8(
          {value.content.data(), static_cast<int32_t>(value.content.size())});
      break;
    case 0x14:
      text = decode(value.content, 1);
      break;  // TeletexString, in practice Latin-1
    case 0x1E:
      text = decode(value.content, 2);
      break;  // BMPString
    case 0x1C:
      text = decode(value.content, 4);
      break;  // UniversalString
    default:
      return std::nullopt;
  }
  std::string utf8;
  text.toUTF8String(utf8);
  return utf8;
}

std::optional<std::string> attribute_text(std::string_view name, const Oid& type) {
  const auto attributes = attributes_of(name);
  const auto found = std::ranges::find(attributes, type, &Attribute::type);
  return found == attributes.end() ? std::nullopt : directory_string_text(found->value);
}

std::string display_text(std::string_view name) {
  std::string text;
  for (const Attribute& attribute : attributes_of(name)) {
    const auto label = std::ranges::find(labels, attribute.type, &Label::type);
    // Each attribute goes in front of the earlier ones, so the encoded order C, O, CN reads CN, O,
    // C. The separator looks at `text` before the insertion and is empty for the first attribute,
    // which ends up last.
    text.insert(
        0, fmt::format(
               "{}={}{}",
               label == std::end(labels) ? attribute.type.dotted() : std::string(label->text),
               directory_string_text(attribute.value).value_or("?"), text.empty() ? "" : ", "));
  }
  return text;
}

}  // namespace certstore
