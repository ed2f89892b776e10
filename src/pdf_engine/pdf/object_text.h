#pragma once

#include <concepts>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "pdf_engine/pdf/object.h"
#include "pdf_engine/pdf/security.h"

namespace pdf_editor::pdf {

/// The text of a value before it is written. Strings stay apart because an encrypted document
/// encrypts them for the object that holds them, and new objects get their numbers late.
///
///   ObjectText("<< /T ").text(name).literal(" /Parent ").new_ref(0).literal(" >>")
class ObjectText {
 public:
  ObjectText() = default;
  template <std::convertible_to<std::string_view> Text>
  ObjectText(const Text& literal_text) {
    literal(literal_text);
  }

  /// Written as it is.
  ObjectText& literal(std::string_view text);
  /// A reference to the new object with this index in the table given to `render`.
  ObjectText& new_ref(size_t index);
  /// A string of these bytes.
  ObjectText& string(std::string_view bytes);
  /// A PDF text string of this UTF-8 text.
  ObjectText& text(std::string_view utf8);

  ObjectText& append(const ObjectText& other);

  bool empty() const { return pieces_.empty(); }

  /// The text as it stands in the object `id`. A new object that the table lacks is "0 0 R".
  std::string render(const security::SecurityHandler& security, Reference id,
                     std::span<const Reference> new_objects = {}) const;

 private:
  struct NewRef {
    size_t index;
  };
  struct String {
    std::string bytes;
  };
  std::vector<std::variant<std::string, NewRef, String>> pieces_;
};

}  // namespace pdf_editor::pdf
