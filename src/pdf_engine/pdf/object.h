#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "pdf_engine/pdf/source_bytes.h"

// Values of a PDF file. Every parsed value knows the bytes that it was written with, so that a
// change replaces those bytes and leaves everything else as it was.

namespace pdf_editor::pdf {

/// Object number and generation; written "12 0 R".
struct Reference {
  uint32_t number = 0;
  uint16_t generation = 0;
  friend auto operator<=>(const Reference&, const Reference&) = default;
};

struct Spanned;
struct DictEntry;

struct Dictionary {
  std::vector<DictEntry> entries;  ///< in source order; a repeated key stays a second entry
  uint64_t start = 0;              ///< of "<<"
  uint64_t end = 0;                ///< just past ">>"
  /// Of a malformed object: a whole stream stands where a reference to one belongs, its data behind
  /// this dictionary.
  bool is_inner_stream = false;

  /// The first entry with this key (as written, without the slash), or null.
  const DictEntry* find(std::string_view key) const;
  /// The value of that entry, or null.
  const class Object* get(std::string_view key) const;
  /// That value where it is a reference, which is not followed.
  std::optional<Reference> reference(std::string_view key) const;
  /// Whether it is this name: "Type", "Page".
  bool has_name(std::string_view key, std::string_view name) const;
  /// The entry as it stands in `source`: "/Length 12".
  std::optional<std::string> entry_text(std::string_view source, std::string_view key) const;
  Span span() const { return {start, end}; }
};

class Object {
 public:
  /// The bytes after the slash exactly as written: "#20" is not decoded. See decode_name.
  struct Name {
    std::string bytes;
    friend bool operator==(const Name&, const Name&) = default;
  };
  /// The decoded bytes of "(...)" or "<...>"; of an encrypted file, decrypted.
  struct String {
    std::string bytes;
    friend bool operator==(const String&, const String&) = default;
  };
  struct Array {
    std::vector<Spanned> elements;
  };
  /// Reals, true, false, null and any other bare word, held as written.
  struct Other {
    std::string text;
    friend bool operator==(const Other&, const Other&) = default;
  };
  using Integer = int64_t;
  using Reference = pdf::Reference;
  using Dictionary = pdf::Dictionary;
  using Value = std::variant<Other, Integer, Name, String, Reference, Array, Dictionary>;

  Object();  ///< null
  Object(Value value);
  Object(const Object&);
  Object(Object&&) noexcept;
  Object& operator=(const Object&);
  Object& operator=(Object&&) noexcept;
  ~Object();

  const Value& value() const { return value_; }
  Value& value() { return value_; }

  // Each gives nothing when the value is of another kind; none follows references.
  const Reference* reference() const { return std::get_if<Reference>(&value_); }
  const Dictionary* dictionary() const { return std::get_if<Dictionary>(&value_); }
  const std::vector<Spanned>* array() const;
  const std::string* name() const;
  const std::string* string() const;
  std::optional<int64_t> integer() const;
  std::optional<double> number() const;  ///< an integer or a finite real
  std::optional<bool> boolean() const;
  bool is_null() const;
  bool is_name(std::string_view bytes) const;

  /// Appends every reference inside this value, in source order.
  void collect_references(std::vector<Reference>& list) const;

 private:
  Value value_;
};

struct Spanned {
  Object value;
  Span span;
};

struct DictEntry {
  std::string key;  ///< without the slash, as written
  Object value;
  uint64_t entry_start = 0;  ///< of the slash
  uint64_t entry_end = 0;    ///< the end of the value
  uint64_t value_start = 0;
  uint64_t value_end = 0;

  Span entry_span() const { return {entry_start, entry_end}; }
  Span value_span() const { return {value_start, value_end}; }
};

// Here, because a value holds a list of values.
inline Object::Object() : value_(Other{"null"}) {}
inline Object::Object(Value value) : value_(std::move(value)) {}
inline Object::Object(const Object&) = default;
inline Object::Object(Object&&) noexcept = default;
inline Object& Object::operator=(const Object&) = default;
inline Object& Object::operator=(Object&&) noexcept = default;
inline Object::~Object() = default;

/// Same kind and same contents; spans and spacing do not matter.
bool values_equal(const Object& a, const Object& b);

/// Resolves the "#xx" escapes of a name as written: "A#20B" is "A B".
std::string decode_name(std::string_view written);

}  // namespace pdf_editor::pdf

template <>
struct std::hash<pdf_editor::pdf::Reference> {
  size_t operator()(const pdf_editor::pdf::Reference& id) const {
    return std::hash<uint64_t>()(uint64_t{id.number} << 16 | id.generation);
  }
};
