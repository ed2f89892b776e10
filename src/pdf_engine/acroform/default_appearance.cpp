/*
 * Reads the font, size and fill colour out of a default appearance string and writes them back as
 * one. The text is cut into tokens, and an operator is found by its name with its operands counted
 * back from it, so other operators are passed over. A font that parse leaves empty becomes Helv in
 * write.
 */
#include "pdf_engine/acroform/default_appearance.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "foundation/read_number.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::acroform {
namespace {

std::vector<std::string_view> tokens_of(std::string_view text) {
  constexpr std::string_view blanks = " \t\n\f\r";
  std::vector<std::string_view> tokens;
  for (size_t start = text.find_first_not_of(blanks); start != std::string_view::npos;) {
    // Nothing need stand before a name: "1 0 0 rg/Helv 12 Tf".
    size_t end = std::min(text.find_first_of(" \t\n\f\r/", start + 1), text.size());
    tokens.push_back(text.substr(start, end - start));
    start = text.find_first_not_of(blanks, end);
  }
  return tokens;
}

std::optional<float> number(std::string_view token) {
  return foundation::read_number<float>(foundation::without_plus(token));
}

/// The last colour for filling counts.
Colour colour_of(const std::vector<std::string_view>& tokens) {
  for (size_t i = tokens.size(); i-- > 0;) {
    size_t count = tokens[i] == "g" ? 1 : tokens[i] == "rg" ? 3 : tokens[i] == "k" ? 4 : 0;
    // With too few operands, or one that is no number, the search goes on to the colour before.
    if (count == 0 || i < count) continue;
    std::vector<float> parts;
    for (size_t j = i - count; j < i; ++j)
      if (auto value = number(tokens[j])) parts.push_back(*value);
    if (parts.size() == count) return *Colour::of(parts);
  }
  // Grey 0, which is black.
  return {};
}

}  // namespace

DefaultAppearance DefaultAppearance::parse(std::string_view text) {
  auto tokens = tokens_of(text);
  DefaultAppearance result{.colour = colour_of(tokens)};
  // In "/Helv 12 Tf" the operator is token 2, the size token 1 and the font token 0.
  size_t font = std::ranges::find(tokens, "Tf") - tokens.begin();
  if (font == tokens.size() || font == 0) return result;
  if (auto size = number(tokens[font - 1]); size && std::isfinite(*size) && *size > 0)
    result.size = *size;
  if (font >= 2 && tokens[font - 2].starts_with('/')) result.font = tokens[font - 2].substr(1);
  return result;
}

std::string DefaultAppearance::write() const {
  return fmt::format("/{} {} Tf {}", font.empty() ? "Helv" : font, write::fmt_number(size),
                     colour.fill());
}

}  // namespace pdf_editor::pdf::acroform
