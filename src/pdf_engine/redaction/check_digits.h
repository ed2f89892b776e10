#pragma once

#include <optional>
#include <string_view>
#include <vector>

// Numbers whose last digits prove that the others are right.

namespace pdf_editor::redact {

using Digits = std::vector<int>;
/// All other characters are left out.
Digits digits_of(std::string_view text);

/// How much of a text that looks like an IBAN is one; the words behind it may look alike.
std::optional<size_t> iban_length(std::string_view text);

// Hungarian
bool is_bank_account(const Digits& digits);  ///< of 16 or 24 digits
bool is_tax_number(const Digits& digits);
bool is_tax_identifier(const Digits& digits);
bool is_taj(const Digits& digits);
// Romanian
bool is_cnp(const Digits& digits);
bool is_cui(const Digits& digits);

}  // namespace pdf_editor::redact
