/*
 * Holds the optional colours and font styles that a theme gives to source text and to the editor
 * around it. Styles sit in an array parallel to a fixed list of names, and a lookup goes from name
 * to index to style. An empty optional means that the theme says nothing, which lets the lookup
 * fall back to a broader name.
 */
#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "framework/text_system.h"

// The colours of source text, as themes define them.

namespace ui_base::theme {

// Slant and underline share one value, so a style cannot be both italic and underlined. Underline
// leaves the slant unset.
enum class ThemeFontStyle : uint8_t { Normal, Italic, Underline };

// An empty field is not the same as a default value: it is left out when the style becomes a
// highlight. A style with no field set still counts as present and stops the fallback to a broader
// name.
struct ThemeStyle {
  std::optional<framework::Hsla> color = {};
  std::optional<ThemeFontStyle> font_style = {};
  std::optional<uint16_t> font_weight = {};
  bool operator==(const ThemeStyle&) const = default;
};

/// One style for each class of words, such as "keyword" or "string.escape".
struct SyntaxColors {
  // The position of a name here is the index of its style: "boolean" is second, so its style is
  // `styles[1]`. The count in the type has to grow with the list; too small a count does not
  // compile, too large a one leaves empty names at the end. A dotted name needs its first part in
  // the list to have a fallback: "text.code.span" has none, as "text" is not listed.
  static constexpr std::array<std::string_view, 41> names = {"attribute",
                                                             "boolean",
                                                             "comment",
                                                             "comment_doc",
                                                             "constant",
                                                             "constructor",
                                                             "embedded",
                                                             "emphasis",
                                                             "emphasis.strong",
                                                             "enum",
                                                             "function",
                                                             "hint",
                                                             "keyword",
                                                             "label",
                                                             "link_text",
                                                             "link_uri",
                                                             "number",
                                                             "operator",
                                                             "predictive",
                                                             "preproc",
                                                             "primary",
                                                             "property",
                                                             "punctuation",
                                                             "punctuation.bracket",
                                                             "punctuation.delimiter",
                                                             "punctuation.list_marker",
                                                             "punctuation.special",
                                                             "string",
                                                             "string.escape",
                                                             "string.regex",
                                                             "string.special",
                                                             "string.special.symbol",
                                                             "tag",
                                                             "tag.doctype",
                                                             "text.code.span",
                                                             "text.literal",
                                                             "title",
                                                             "type",
                                                             "variable",
                                                             "variable.special",
                                                             "variant"};
  // Sized by `names`, so both arrays keep the same length. An empty slot sends the lookup on to
  // the part before the first dot.
  std::array<std::optional<ThemeStyle>, names.size()> styles = {};

  /// How a piece of code looks that a highlighter has given this name. "string.special.symbol" is
  /// a "string" where it has no style of its own.
  std::optional<framework::Highlight> style_for(std::string_view name) const;
  bool operator==(const SyntaxColors&) const = default;
};

/// The same by the theme in force; most give source text no colours of their own.
std::optional<framework::Highlight> syntax_style(std::string_view name);

// Each colour may be missing on its own, and all are empty until a theme sets them.
struct HighlightThemeStyle {
  using Color = std::optional<framework::Hsla>;
  Color editor_background, editor_foreground, editor_active_line, editor_line_number,
      editor_active_line_number, editor_invisible, gutter_background;
  SyntaxColors syntax;
  bool operator==(const HighlightThemeStyle&) const = default;
};

}  // namespace ui_base::theme
