#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace pdf_editor::translation {

enum class Language : uint8_t { English, Hungarian, Romanian, German, French, Spanish };
inline constexpr size_t language_count = 6;

/// "en", "hu"
std::string_view code_of(Language language);

/// What a text is written in, by its small words and its accents; none when that does not tell.
std::optional<Language> detect_language(std::string_view text);

}  // namespace pdf_editor::translation
