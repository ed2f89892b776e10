#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/pdf/source_bytes.h"

// The fonts for text that the standard fonts cannot show. They have the widths of Helvetica, Times
// and Courier, and the fonts-liberation2 package installs them.

namespace pdf_editor::pdf::fonts {

enum class LiberationFamily : uint8_t { Sans, Serif, Mono };

struct LiberationFont {
  bool bold = false;
  bool italic = false;
  LiberationFamily family = LiberationFamily::Sans;
  friend auto operator<=>(const LiberationFont&, const LiberationFont&) = default;

  static LiberationFont for_look(const FontLook& look) {
    return {look.bold, look.italic, static_cast<LiberationFamily>(look.generic)};
  }
  std::string_view family_name() const;  ///< "Liberation Sans"
  std::string_view style_name() const;   ///< "Bold Italic"
};

/// By family: regular, bold, italic, both.
std::array<LiberationFont, 12> all_liberation_fonts();

/// The font's file, read once; empty when it is not installed.
const SourceBytes& liberation_font_data(const LiberationFont& font);

/// DejaVu Sans, for what Liberation lacks: Arabic, Armenian, Georgian, Lao, many signs. Empty when
/// it is not installed.
const SourceBytes& many_scripts_font_data(bool bold);

/// "LiberationSans-Regular": what subsets are called.
std::string liberation_postscript_name(const LiberationFont& font);
std::optional<LiberationFont> liberation_font_by_postscript_name(std::string_view name);

}  // namespace pdf_editor::pdf::fonts
