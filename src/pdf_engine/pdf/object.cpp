/*
 * Gives typed access to parsed PDF values, and compares, searches and decodes them. The accessors
 * look only at the value's own kind and never follow a reference, so a caller resolves first where
 * an indirect value may stand. Names are kept and compared as written; decoding their escapes is a
 * separate step.
 */
#include "pdf_engine/pdf/object.h"

#include <cmath>

#include "foundation/fatal.h"
#include "foundation/hex_digit.h"
#include "foundation/read_number.h"

namespace pdf_editor::pdf {

using foundation::hex_digit;

// Searches from the back, so in << /A 1 /A 2 >> the key A gives 2. The other look-ups by key rest
// on this choice. The pointer is into `entries` and ends with any change that moves them.
const DictEntry* Dictionary::find(std::string_view key) const {
  // Of a key that stands twice, all readers take the last one.
  for (size_t i = entries.size(); i > 0; --i)
    if (entries[i - 1].key == key) return &entries[i - 1];
  return nullptr;
}

const Object* Dictionary::get(std::string_view key) const {
  const DictEntry* entry = find(key);
  return entry ? &entry->value : nullptr;
}

std::optional<Reference> Dictionary::reference(std::string_view key) const {
  const Object* value = get(key);
  return value && value->reference() ? std::optional(*value->reference()) : std::nullopt;
}

bool Dictionary::has_name(std::string_view key, std::string_view name) const {
  const Object* value = get(key);
  return value && value->is_name(name);
}

// `source` must be the very text that the dictionary was parsed from, since the entry's positions
// count from its start. The text runs from the slash to the end of the value.
std::optional<std::string> Dictionary::entry_text(std::string_view source,
                                                  std::string_view key) const {
  const DictEntry* entry = find(key);
  if (!entry) return std::nullopt;
  expect(entry->entry_start <= entry->entry_end && entry->entry_end <= source.size(),
         "a dictionary entry lies outside its source");
  return std::string(source.substr(entry->entry_start, entry->entry_end - entry->entry_start));
}

const std::vector<Spanned>* Object::array() const {
  const Array* array = std::get_if<Array>(&value_);
  return array ? &array->elements : nullptr;
}

const std::string* Object::name() const {
  const Name* name = std::get_if<Name>(&value_);
  return name ? &name->bytes : nullptr;
}

const std::string* Object::string() const {
  const String* string = std::get_if<String>(&value_);
  return string ? &string->bytes : nullptr;
}

std::optional<int64_t> Object::integer() const {
  const Integer* integer = std::get_if<Integer>(&value_);
  return integer ? std::optional(*integer) : std::nullopt;
}

// Reals are kept as text and read only here. A leading plus is removed first, and a word that is
// no number, or no finite one, gives nothing.
std::optional<double> Object::number() const {
  if (auto whole = integer()) return static_cast<double>(*whole);
  const Other* other = std::get_if<Other>(&value_);
  if (!other) return std::nullopt;
  const auto number = foundation::read_number<double>(foundation::without_plus(other->text));
  return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<bool> Object::boolean() const {
  const Other* other = std::get_if<Other>(&value_);
  if (other && other->text == "true") return true;
  if (other && other->text == "false") return false;
  return std::nullopt;
}

bool Object::is_null() const {
  const Other* other = std::get_if<Other>(&value_);
  return other && other->text == "null";
}

bool Object::is_name(std::string_view bytes) const {
  const std::string* written = name();
  return written && *written == bytes;
}

// References are listed but not followed, so cycles between objects do no harm. One that occurs
// twice is listed twice.
void Object::collect_references(std::vector<Reference>& list) const {
  if (const Reference* id = reference()) {
    list.push_back(*id);
  } else if (const auto* elements = array()) {
    for (const Spanned& element : *elements) element.value.collect_references(list);
  } else if (const Dictionary* entries = dictionary()) {
    for (const DictEntry& entry : entries->entries) entry.value.collect_references(list);
  }
}

// Strict about kind and spelling: integer 1 differs from real 1.0, and 1.0 from 1.00, because
// reals compare as text. Array order counts, the order of dictionary entries does not.
bool values_equal(const Object& a, const Object& b) {
  // Everything below relies on both values being of the same kind: what `a` holds is then read
  // from `b` without a check.
  if (a.value().index() != b.value().index()) return false;
  if (const auto* left = a.array()) {
    const auto& right = *b.array();
    if (left->size() != right.size()) return false;
    for (size_t i = 0; i < left->size(); ++i)
      if (!values_equal((*left)[i].value, right[i].value)) return false;
    return true;
  }
  if (const Dictionary* left = a.dictionary()) {
    const auto& right = b.dictionary()->entries;
    if (left->entries.size() != right.size()) return false;
    for (size_t i = 0; i < right.size(); ++i) {
      // Writers seldom change the order, so the same place is tried first.
      const DictEntry& entry = left->entries[i];
      const Object* other =
          right[i].key == entry.key ? &right[i].value : b.dictionary()->get(entry.key);
      if (!other || !values_equal(entry.value, *other)) return false;
    }
    return true;
  }
  // Tests whether there is an integer, not its value, so 0 is compared here too.
  if (a.integer()) return a.integer() == b.integer();
  if (a.reference()) return *a.reference() == *b.reference();
  if (a.name()) return *a.name() == *b.name();
  if (a.string()) return *a.string() == *b.string();
  return std::get<Object::Other>(a.value()) == std::get<Object::Other>(b.value());
}

// For "A#20B", the sign at index 1 is followed by 2 and 0, which give 2 * 16 + 0 = 32, a blank;
// reading goes on at B. A "#" without two hexadecimal digits after it stays as it is, so "A#2" is
// unchanged.
std::string decode_name(std::string_view written) {
  std::string name;
  name.reserve(written.size());
  for (size_t i = 0; i < written.size(); ++i) {
    if (written[i] == '#' && i + 2 < written.size() && hex_digit(written[i + 1]) >= 0 &&
        hex_digit(written[i + 2]) >= 0) {
      name += static_cast<char>(hex_digit(written[i + 1]) * 16 + hex_digit(written[i + 2]));
      i += 2;
    } else {
      name += written[i];
    }
  }
  return name;
}

}  // namespace pdf_editor::pdf
