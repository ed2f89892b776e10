#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// ASN.1 in its DER form, as certificates and signatures are written. Reading gives views of the
// bytes as they stand, because those are what was hashed and signed. Foreign bytes: whatever does
// not fit together gives nothing.

namespace certstore::der {

enum Tag : uint8_t {
  Boolean = 0x01,
  Integer = 0x02,
  BitString = 0x03,
  OctetString = 0x04,
  Null = 0x05,
  ObjectIdentifier = 0x06,
  UtcTime = 0x17,
  GeneralizedTime = 0x18,
  Sequence = 0x30,
  Set = 0x31,
  Context0 = 0xA0,  ///< constructed, as are the next ones
  Context1 = 0xA1,
  Context2 = 0xA2,
  Primitive0 = 0x80,
};

/// Names an algorithm, an attribute, a purpose: Oid("1.2.840.113549.1.1.11").
class Oid {
 public:
  constexpr Oid() = default;
  explicit consteval Oid(std::string_view dotted) {
    uint64_t first = 0;
    for (size_t arc = 0, at = 0; at <= dotted.size(); ++arc, ++at) {
      uint64_t value = 0;
      for (; at < dotted.size() && dotted[at] != '.'; ++at) value = value * 10 + (dotted[at] - '0');
      if (arc == 0) first = value;
      if (arc > 0) push_arc(arc == 1 ? first * 40 + value : value);
    }
  }
  /// From its content octets.
  static std::optional<Oid> read(std::string_view content);

  constexpr std::string_view content() const { return {octets_.data(), size_}; }
  std::string dotted() const;
  friend constexpr bool operator==(const Oid& a, const Oid& b) {
    return a.content() == b.content();
  }

 private:
  constexpr void push_arc(uint64_t value) {
    int groups = 1;
    while (groups < 9 && value >> (7 * groups)) ++groups;
    while (groups-- > 0)
      octets_[size_++] = static_cast<char>((value >> (7 * groups) & 0x7F) | (groups ? 0x80 : 0));
  }

  std::array<char, 39> octets_{};
  uint8_t size_ = 0;
};

struct DerElement {
  std::string_view content;
  std::string_view whole;  ///< with its tag and length
  uint8_t tag = 0;
};

/// Takes the first element off `bytes`.
std::optional<DerElement> take_element(std::string_view& bytes);
/// The first element; whatever follows is ignored.
inline std::optional<DerElement> first_element(std::string_view bytes) {
  return take_element(bytes);
}
/// The elements that fill `bytes` exactly.
std::optional<std::vector<DerElement>> split_elements(std::string_view bytes);

std::optional<Oid> read_oid(const DerElement& element);

struct AlgorithmId {
  Oid oid;
  std::optional<DerElement> parameters;
};
std::optional<AlgorithmId> read_algorithm(const DerElement& element);

/// UTCTime or GeneralizedTime in seconds since 1970.
std::optional<int64_t> parse_asn1_time(const DerElement& element);

/// The same element without indefinite lengths and strings in pieces, which some programs write;
/// everything else is copied byte for byte.
std::optional<std::string> to_der(std::string_view bytes);

// Writing

std::string element(uint8_t tag, std::string_view content);
std::string element(uint8_t tag, std::initializer_list<std::string_view> parts);
/// In the order that DER wants.
std::string set_of(uint8_t tag, std::vector<std::string> elements);
inline std::string oid(const Oid& value) {
  return element(ObjectIdentifier, value.content());
}
/// From a big-endian number without a sign, at least one byte long.
std::string der_integer(std::string_view number);

/// What signatures and nonces are compared without.
std::string_view strip_leading_zeros(std::string_view number);

}  // namespace certstore::der
