#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// What the many spellings of a font's name say about it.

namespace pdf_editor::pdf::fonts {

enum class GenericClass : uint8_t { Sans, Serif, Monospace };

struct FontLook {
  bool bold = false;
  bool italic = false;
  GenericClass generic = GenericClass::Sans;
  friend auto operator<=>(const FontLook&, const FontLook&) = default;
};

/// Equal for all spellings of one family: "timesnew" for "ABCDEF+TimesNewRomanPS-BoldMT" and for
/// "Times-Roman".
std::string family_key(std::string_view name);

/// Fonts of many letters have them in groups, and some writers name only one of these:
/// "NotoSansCJKjp-Regular" for "NotoSansCJKjp-Regular-Ideographs".
std::string_view without_group(std::string_view name);

/// For people: "Times New" for "TimesNewRomanPSMT". Expects a name without a subset's tag.
std::string display_family_name(std::string_view name);

/// The family that has the same widths under another name: "helvetica" for "arial".
std::optional<std::string_view> family_alias(std::string_view family);

/// Fonts of TeX are one design under many names, drawn anew for each size: "LMRoman-Italic" and
/// 10.95 for "SFTI1095". No name for other fonts.
struct TexDesign {
  std::string name;
  double size = 10;
  bool is_math = false;  ///< wider than the design's own letters
};
TexDesign tex_design(std::string_view name);
/// "LINE10": its letters are pieces of drawn lines and circles.
bool is_drawing_font(std::string_view name);
/// What the design's family calls the font of another look: "LMRoman10-Bold".
std::string tex_name(const FontLook& look);

/// The family that free systems have in place of another one, with the same letters or at least the
/// same widths: "Carlito" for "ABCDEF+Calibri-Bold". Empty when there is none.
std::string_view twin_family(std::string_view name);

/// What a page or a default appearance calls the font: "HeBo", "Courier-Oblique", "ArialMT".
FontLook classify_font_name(std::string_view name);

/// What a font tells about itself.
struct FontFacts {
  std::string base_name, family_name;
  int flags = 0;                    ///< as its descriptor has them
  int weight = -1;                  ///< 100 to 900; others say nothing
  std::optional<int> italic_angle;  ///< degrees
};
FontLook generic_look(const FontFacts& font);

/// One of the fonts that every PDF reader has.
struct StandardFont {
  FontLook look;

  std::string_view base_font_name() const;  ///< "Helvetica-Bold"
  std::string_view short_name() const;      ///< its usual name among the resources: "HeBo"
  /// By either name.
  static std::optional<StandardFont> find(std::string_view name);
};

}  // namespace pdf_editor::pdf::fonts
