/*
 * Turns the JSON for source highlighting into a HighlightThemeStyle and back, and tells which keys
 * mean something at which depth. Reading goes from read_highlight through read_syntax and
 * read_style to the readers of single values; each level binds keys to fields and lets read_record
 * walk the JSON. The first error ends the reading and comes back as text, and `to` may then hold a
 * partly filled style, so look at the result first. Null stands for "not set" in both directions,
 * so what write_highlight leaves empty reads back as empty.
 */
#include "ui_component/theme/highlight_json.h"

#include <array>

#include "foundation/trim.h"
#include "ui_component/theme/json_record.h"

namespace ui_component::theme {

using namespace json_record;
using framework::Hsla;
using ui_base::theme::SyntaxColors;
using ui_base::theme::ThemeFontStyle;
using ui_base::theme::ThemeStyle;

namespace {

// In the order of ThemeFontStyle's values: the index is cast to the enum when reading and back
// when writing, so "italic" is value 1.
constexpr std::string_view kFontStyles[] = {"normal", "italic", "underline"};
// read_style takes these by index, and their order is also that of a style written as a list.
// write_highlight spells the same keys out, so a renamed key must change there too.
constexpr std::string_view kStyleKeys[] = {"color", "font_style", "font_weight"};

/// Calls `f(key, colour)` for each colour of the editor, in order.
void for_each_editor_color(auto& style, const auto& f) {
  // The order counts: read_highlight appends its members in it. `style` may be const or not, which
  // lets the reader, the writer and the key check share this list. A key with dots is one flat
  // key, not a path through nested objects.
  f("editor_background", style.editor_background);
  f("editor_foreground", style.editor_foreground);
  f("editor_active_line", style.editor_active_line);
  f("editor_line_number", style.editor_line_number);
  f("editor_active_line_number", style.editor_active_line_number);
  f("editor_invisible", style.editor_invisible);
  f("editor.gutter.background", style.gutter_background);
}

// Null is a success that leaves the colour unset. Blanks around the text are dropped for parsing,
// but the error quotes the text as it was written.
Done read_color(const Json& value, std::optional<Hsla>& to) {
  to.reset();
  if (value.is_null()) return {};
  if (!value.is_string()) return wrong_type(value, "a string in the format #rrggbb or #rrggbbaa");
  auto text = value.get<std::string>();
  to = framework::parse_color(foundation::trimmed(text));
  if (to) return {};
  return Err(fmt::format(
      "invalid RGBA hex color: '{}'. Expected #rgb, #rgba, #rrggbb, or #rrggbbaa", text));
}

// Takes "italic" as well as {"italic": null}, where the single key is the name. {"italic": 1} is a
// wrong type.
Done read_font_style(const Json& value, std::optional<ThemeFontStyle>& to) {
  to.reset();
  if (value.is_null()) return {};
  // The size is tested before front(), which must not be called on an empty object.
  bool is_named = value.is_object() && value.size() == 1 && value.front().is_null();
  if (!value.is_string() && !is_named) return wrong_type(value, "string or map");
  std::string name = is_named ? value.begin().key() : value.get<std::string>();
  auto found = std::ranges::find(kFontStyles, name);
  if (found == std::end(kFontStyles))
    return Err(
        fmt::format("unknown variant `{}`, expected one of `normal`, `italic`, `underline`", name));
  to = static_cast<ThemeFontStyle>(found - kFontStyles);
  return {};
}

// The limit is checked on 64 bits before narrowing: 65936 cut to 16 bits would pass as 400. After
// that, 450 fails for not being a whole hundred and 950 for being above 900.
Done read_font_weight(const Json& value, std::optional<uint16_t>& to) {
  to.reset();
  if (value.is_null()) return {};
  if (!value.is_number_integer()) return wrong_type(value, "u16");
  bool is_negative = !value.is_number_unsigned() && value.get<int64_t>() < 0;
  if (is_negative || value.get<uint64_t>() > UINT16_MAX)
    return Err(fmt::format("invalid value: {}, expected u16", value.dump()));
  auto weight = value.get<uint16_t>();
  if (weight < 100 || weight > 900 || weight % 100 != 0)
    return Err(fmt::format(
        "invalid value: {}, expected one of: 100, 200, 300, 400, 500, 600, 700, 800, 900", weight));
  to = weight;
  return {};
}

// Null leaves the style empty, while {} gives a style with nothing set in it. As a list it needs
// all three elements, with null for those not set: ["#fff", null, 700].
Done read_style(const Json& value, std::optional<ThemeStyle>& to) {
  to.reset();
  if (value.is_null()) return {};
  // Made before the members, whose readers write through this reference.
  ThemeStyle& style = to.emplace();
  Member members[] = {
      {kStyleKeys[0], [&](const Json& it) { return read_color(it, style.color); }},
      {kStyleKeys[1], [&](const Json& it) { return read_font_style(it, style.font_style); }},
      {kStyleKeys[2], [&](const Json& it) { return read_font_weight(it, style.font_weight); }}};
  return read_record(value, "struct ThemeStyle", members, std::size(members));
}

// names[i] belongs to styles[i]. The index is captured by value because the readers run after the
// loop has ended.
Done read_syntax(const Json& value, SyntaxColors& to) {
  std::vector<Member> members;
  for (size_t i = 0; i < to.styles.size(); ++i)
    members.push_back({SyntaxColors::names[i],
                       [&to, i](const Json& it) { return read_style(it, to.styles[i]); }});
  return read_record(value, "struct SyntaxColors", members, members.size());
}

Json written(const std::optional<Hsla>& color) {
  return color ? Json(framework::color_text(*color)) : Json();
}

}  // namespace

Result<void, std::string> read_highlight(const Json& value,
                                         std::optional<HighlightThemeStyle>& to) {
  to.reset();
  if (value.is_null()) return {};
  if (!value.is_object()) return wrong_type(value, "struct HighlightThemeStyle");
  // The key has to be there, and null does not do as its value: read_syntax would refuse it as a
  // wrong type. The editor's colours may be left out.
  if (!value.contains("syntax")) return Err(std::string("missing field `syntax`"));
  HighlightThemeStyle& style = to.emplace();
  std::vector<Member> members{
      {"syntax", [&](const Json& it) { return read_syntax(it, style.syntax); }}};
  // `color` refers to a field of `style`, so the inner lambda may keep the reference after the
  // outer one has returned.
  for_each_editor_color(style, [&](std::string_view key, auto& color) {
    members.push_back({key, [&color](const Json& it) { return read_color(it, color); }});
  });
  return read_record(value, "struct HighlightThemeStyle", members, members.size());
}

Json write_highlight(const HighlightThemeStyle& style) {
  Json value = Json::object();
  for_each_editor_color(style,
                        [&](const char* key, const auto& color) { value[key] = written(color); });
  Json& syntax = value["syntax"] = Json::object();
  for (size_t i = 0; i < style.syntax.styles.size(); ++i) {
    // The lookup creates the key with null, so a name without a style still appears in the output.
    Json& written_style = syntax[std::string(SyntaxColors::names[i])];
    const auto& it = style.syntax.styles[i];
    if (!it) continue;
    written_style["color"] = written(it->color);
    written_style["font_style"] =
        it->font_style ? Json(kFontStyles[static_cast<size_t>(*it->font_style)]) : Json();
    written_style["font_weight"] = it->font_weight ? Json(*it->font_weight) : Json();
  }
  return value;
}

// Depth 0 is inside "highlight", 1 inside "syntax", 2 inside one style. So "font_style" counts at
// depth 2 within "syntax" but not beside it.
bool is_highlight_key(std::string_view key, size_t depth, bool in_syntax) {
  if (depth == 0) {
    bool is_color = false;
    // Serves only to walk the keys; its colours are not looked at.
    const HighlightThemeStyle any;
    for_each_editor_color(any, [&](std::string_view it, const auto&) { is_color |= it == key; });
    return is_color || key == "syntax";
  }
  if (!in_syntax) return false;
  if (depth == 1) return std::ranges::count(SyntaxColors::names, key) > 0;
  return depth == 2 && std::ranges::count(kStyleKeys, key) > 0;
}

}  // namespace ui_component::theme
