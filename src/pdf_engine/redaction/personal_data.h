#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/engine/form_index.h"
#include "pdf_engine/engine/requests.h"

namespace pdf_editor::redact {

enum class SensitiveKind : uint8_t {
  Names,
  Addresses,
  BirthDates,
  EmailAddresses,
  PhoneNumbers,
  BankAccounts,
  TaxNumbers,
  SocialSecurityNumbers,
  IdNumbers,
};
inline constexpr size_t sensitive_kinds = 9;

struct SensitiveMatch {
  std::string text;
  size_t start = 0, end = 0;  ///< characters, not bytes
  SensitiveKind kind{};
};

/// Personal data in a text, in its order. Numbers with check digits count only with right ones.
/// `line_ends`: bytes of blanks at which lines end, in their order.
/// Nothing when the search itself failed: that is no answer.
std::optional<std::vector<SensitiveMatch>> find_sensitive_text(
    std::string_view text, const std::vector<size_t>& line_ends = {});

struct RedactHit {
  std::string text;
  std::vector<engine::Rect> rects;  ///< one for each line
  uint32_t page = 0;                ///< its place in the page table
  bool ticked = true;
  SensitiveKind kind{};
};
/// In what is printed on the page, and in what was typed into its fields, text boxes and notes. Of
/// those, all that stands in one goes.
std::optional<std::vector<RedactHit>> find_on_page(
    const engine::PageText& page, const std::vector<engine::FormField>& fields = {},
    const std::vector<content::marks::MarkEntry>& comments = {});

}  // namespace pdf_editor::redact
