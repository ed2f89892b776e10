/*
 * Finds the look of a piece of source text by its class name, falling back from a dotted name to
 * its first part. The theme's style is then turned into a text highlight, with unset fields left
 * at their defaults.
 */
#include "ui_base/highlight_theme.h"

#include <algorithm>

#include "ui_base/theme.h"

namespace ui_base::theme {

using framework::FontSlant;
using framework::Highlight;

namespace {

Highlight highlight_of(const ThemeStyle& style) {
  Highlight found{.color = style.color};
  if (style.font_weight) found.weight = *style.font_weight;
  if (style.font_style == ThemeFontStyle::Normal) found.slant = FontSlant::Normal;
  if (style.font_style == ThemeFontStyle::Italic) found.slant = FontSlant::Italic;
  if (style.font_style == ThemeFontStyle::Underline) found.underline = framework::Underline{};
  return found;
}

}  // namespace

std::optional<Highlight> SyntaxColors::style_for(std::string_view name) const {
  // Highlighters write this one with a dot.
  std::string_view key = name == "comment.doc" ? "comment_doc" : name;
  auto found = std::ranges::find(names, key);
  if (found != names.end() && name != "comment_doc")
    if (const auto& style = styles[static_cast<size_t>(found - names.begin())])
      return highlight_of(*style);
  // Cuts at the first dot, so "string.special.symbol" falls back straight to "string" and skips
  // "string.special". A name without a dot ends the recursion with no style.
  size_t dot = name.find('.');
  return dot == std::string_view::npos ? std::nullopt : style_for(name.substr(0, dot));
}

std::optional<Highlight> syntax_style(std::string_view name) {
  const Theme& theme = Theme::current();
  return theme.highlight ? theme.highlight->syntax.style_for(name) : std::nullopt;
}

}  // namespace ui_base::theme
