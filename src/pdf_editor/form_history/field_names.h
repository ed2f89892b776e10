#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// One form calls a field "Email", another "topmostSubform[0].Page1[0].EmailCim[0]": from such names
// comes the key under which values are remembered, the same for both.

namespace pdf_editor::forms::history {

/// In lower case and without accents: "Zürich" and "zurich" are the same to people who type.
std::string folded(std::string_view text);

/// "firstName_2" is "first", "name".
std::vector<std::string> name_words(std::string_view text);

/// True for names that point to a password, a bank account or a card.
bool is_secret_name(const std::vector<std::string>& words);

/// What is known about a field before anything is typed into it.
struct FieldKey {
  std::string key;                        ///< "email", or the words of the name
  bool short_numbers_are_secret = false;  ///< a security code, perhaps
};
/// Nothing for fields that are never remembered. `name` is the full one.
std::optional<FieldKey> field_key(std::string_view name, std::string_view tooltip);

/// True for the number of a payment card and for an IBAN, by their check digits.
bool is_payment_number(std::string_view text);

}  // namespace pdf_editor::forms::history
