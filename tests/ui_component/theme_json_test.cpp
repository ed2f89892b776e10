/*
 * Checks how themes are read from and written to JSON: what survives a round trip, what is
 * skipped, what is refused and with which message. The rules are strict about types and repeated
 * names in known fields, but let unknown fields pass whatever they hold. The last test goes one
 * step further and looks up code styles in a theme that was read.
 */
#include "ui_component/theme/theme_json.h"

#include <gmock/gmock.h>

using namespace ui_component::theme;
using testing::HasSubstr;

namespace {

TEST(ThemeJson, ReadsWhatItWrites) {
  for (const ThemeConfig& config : built_in_themes()) {
    Json value = write_theme(config);
    // The number is the same for each built-in theme, so a change to the set of written colours
    // has to change it here too.
    EXPECT_EQ(value["colors"].size(), 141u);
    auto again = read_theme(value);
    ASSERT_TRUE(again) << again.error();
    EXPECT_EQ(*again, config);
  }
}

TEST(ThemeJson, SkipsWhatItDoesNotKnow) {
  // An empty object gives the defaults, and an array fills the fields by position. Names are
  // case-sensitive, so "Radius" and "Border" are unknown and their wrong types do no harm, just
  // like the repeated "$schema". A null colour counts as not given, which leaves one colour, kept
  // as unparsed text.
  auto set = read_theme_set(R"({"$schema": 1, "$schema": 2, "themes": [
      {}, [true, "Positional", "dark"],
      {"mode": {"dark": null}, "radius": 6, "font.size": 15, "shadow": null, "Radius": "x",
       "colors": {"Border": 5, "border": " not a colour", "ring": null}}]} )");
  ASSERT_TRUE(set) << set.error();
  ASSERT_EQ(set->size(), 3u);
  EXPECT_EQ((*set)[0], ThemeConfig());
  EXPECT_EQ((*set)[1], (ThemeConfig{true, "Positional", ThemeMode::Dark}));
  const ThemeConfig& theme = (*set)[2];
  EXPECT_EQ(theme.mode, ThemeMode::Dark);
  EXPECT_EQ(theme.radius, 6u);
  EXPECT_EQ(theme.font_size, 15);
  EXPECT_FALSE(theme.shadow);
  EXPECT_EQ(theme.colors.size(), 1u);
  EXPECT_EQ(theme.colors.at("border"), " not a colour");
}

TEST(ThemeJson, RefusesWrongTypes) {
  // Each row is a single theme and a part of the message it must cause. A whole number written as
  // 6.0 is refused for the radius as well, since only an integer will do.
  struct {
    const char *theme, *error;
  } cases[] = {
      {R"({"name": "a", "name": "b"})", "duplicate field `name`"},
      {R"({"colors": {"border": null, "border": "red"}})", "duplicate field `border`"},
      {R"({"mode": "Dark"})", "Dark"},
      {R"({"radius": 6.0})", "usize"},
      {R"({"radius": -1})", "usize"},
      {R"({"radius": "6"})", "usize"},
      {R"({"is_default": null})", "a boolean"},
      {R"({"colors": null})", "struct ThemeConfigColors"},
      {R"({"colors": {"border": 5}})", "a string"},
      {R"({"colors": ["red"]})", "invalid length 1"},
      {R"({"highlight": {}})", "missing field `syntax`"},
      {R"({"highlight": {"syntax": {"type": 1}}})", "struct ThemeStyle"},
      {R"({"highlight": {"syntax": {"type": {"color": "red"}}}})", "invalid RGBA hex color: 'red'"},
      {R"({"highlight": {"syntax": {"type": {"font_weight": 650}}}})", "expected one of: 100"},
      {R"({"highlight": {"syntax": {"type": {"color": null, "color": null}}}})",
       "duplicate field `color`"},
      {R"({"highlight": {"syntax": {"type": {}, "type": {}}}})", "duplicate field `type`"},
      {R"({} {})", ""},
  };
  for (auto& it : cases) {
    // Doubled braces stand for single ones in the format, so the row for -1 becomes {"themes":
    // [{"radius": -1}]}.
    auto set = read_theme_set(fmt::format(R"({{"themes": [{}]}})", it.theme));
    ASSERT_FALSE(set) << it.theme;
    EXPECT_THAT(set.error(), HasSubstr(it.error)) << it.theme;
  }
}

TEST(ThemeJson, FindsTheStyleOfCode) {
  auto set = read_theme_set(R"({"themes": [{"highlight": {"other": [], "syntax": {
      "comment": {"font_style": "italic"}, "string": {"color": " #FfF "}, "string.special": null,
      "unknown": 5}}}]})");
  ASSERT_TRUE(set) << set.error();
  const auto& syntax = (*set)[0].highlight->syntax;
  // The name is shortened at its dots until a style is found: "string.special" is null, so
  // "string" answers. Without a dot there is nothing to shorten, which is why "comment_doc" and
  // "strings" find no style.
  EXPECT_EQ(syntax.style_for("string.special.symbol")->color, framework::white());
  EXPECT_EQ(syntax.style_for("comment.doc")->slant, framework::FontSlant::Italic);
  EXPECT_FALSE(syntax.style_for("comment_doc"));
  EXPECT_FALSE(syntax.style_for("strings"));
}

}  // namespace
