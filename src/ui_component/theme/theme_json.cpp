/*
 * Turns theme JSON into ThemeConfig values and back. Reading is driven by tables that pair a key
 * with a function filling one field, and writing walks the same lists of settings and colour keys,
 * so both directions agree on the names. The text of a set is parsed under a callback that watches
 * for repeated keys, because the parsed value no longer shows them; only then are its records
 * read. The built-in themes take the same path, from an asset.
 */
#include "ui_component/theme/theme_json.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <span>

#include "framework/image.h"
#include "ui_component/theme/highlight_json.h"
#include "ui_component/theme/json_record.h"
#include "ui_component/theme/theme_colors.h"

namespace ui_component::theme {

using namespace json_record;

namespace {

/// In the order of the format: the plain colours come last, by name.
const std::vector<std::string_view>& color_keys() {
  // Built on the first call and shared by reading, writing and the search for duplicates.
  static const auto keys = [] {
    std::vector<std::string_view> all, plain;
    for (std::string_view key : {
#define X(type, name, key) key,
             KELVO_THEME_COLORS(X)
#undef X
         }) {
      (key.starts_with("base.") ? plain : all).push_back(key);
      // Added by hand to fix its place right behind this key.
      if (key == "group_box.foreground") all.push_back("group_box.title.foreground");
    }
    std::ranges::sort(plain);
    all.insert(all.end(), plain.begin(), plain.end());
    return all;
  }();
  return keys;
}

Done read_colors(const Json& value, ThemeConfig& config) {
  std::vector<Member> members;
  for (std::string_view key : color_keys())
    members.push_back({key, [&config, key](const Json& text) -> Done {
                         // Returns before the lookup below, whose operator[] would create an
                         // entry. A null colour thus stays absent from the map, just as
                         // write_theme turns an absent one into null.
                         if (text.is_null()) return {};
                         return read(text, config.colors[std::string(key)]);
                       }});
  return read_record(value, "struct ThemeConfigColors", members, members.size());
}

/// Calls `f(key, value)` for each member but the colours, in order.
void for_each_setting(auto& config, const auto& f) {
  // Reading and writing both pass through here, so a new setting needs one line to be handled in
  // both directions. The config is const when writing and mutable when reading.
  f("is_default", config.is_default);
  f("name", config.name);
  f("mode", config.mode);
  f("font.size", config.font_size);
  f("font.family", config.font_family);
  f("mono_font.family", config.mono_font_family);
  f("mono_font.size", config.mono_font_size);
  f("radius", config.radius);
  f("radius.lg", config.large_radius);
  f("window.radius", config.window_radius);
  f("shadow", config.shadow);
}

// The functions in the result hold references into the config and must not outlive it.
std::vector<Member> theme_members(ThemeConfig& config) {
  std::vector<Member> members;
  for_each_setting(config, [&](std::string_view key, auto& place) {
    // The reference captured is to the field itself, so it stays valid after this callback has
    // returned.
    members.push_back({key, [&place](const Json& value) { return read(value, place); }});
  });
  members.push_back({"colors", [&](const Json& value) { return read_colors(value, config); }});
  members.push_back(
      {"highlight", [&](const Json& value) { return read_highlight(value, config.highlight); }});
  return members;
}

/// Parsing keeps the last of several members with one name. Where a name means something, the
/// author has made a mistake.
class Duplicates {
 public:
  // Keeps a stack of the open objects, outermost first; arrays leave no entry. In {"themes":
  // [{"name": "A", "name": "B"}]} the second "name" comes with two objects open, the outer one at
  // "themes", so it counts as a theme's member and is found.
  void see(Json::parse_event_t event, const Json& parsed) {
    if (event == Json::parse_event_t::object_start) {
      objects_.emplace_back();
    } else if (event == Json::parse_event_t::object_end) {
      objects_.pop_back();
    } else if (event == Json::parse_event_t::key) {
      auto& object = objects_.back();
      object.key = parsed.get<std::string>();
      // The insertion stands first so that it happens for every key. Only the first duplicate that
      // matters is kept.
      if (!object.keys.insert(object.key).second && found.empty() && is_known(object.key))
        found = object.key;
    }
  }
  std::string found;

 private:
  struct Object {
    std::string key;  ///< of the member that is being read
    std::set<std::string> keys;
  };
  bool is_known(std::string_view key) const {
    auto inside = [&](size_t depth, std::string_view name) { return objects_[depth].key == name; };
    if (objects_.size() == 1)
      return key == "name" || key == "author" || key == "url" || key == "themes";
    // Serves only to build the table of keys; its functions are not called here.
    ThemeConfig config;
    if (objects_.size() == 2 && inside(0, "themes"))
      return std::ranges::count(theme_members(config), key, &Member::key) > 0;
    // From here on at least three objects are open, so the subtraction below cannot wrap. A key
    // directly in "highlight" passes depth 0, and one in the "syntax" object within it has four
    // objects open and passes 1.
    if (objects_.size() < 3 || !inside(0, "themes")) return false;
    if (objects_.size() == 3 && inside(1, "colors"))
      return std::ranges::count(color_keys(), key) > 0;
    return inside(1, "highlight") &&
           is_highlight_key(key, objects_.size() - 3, objects_.size() == 3 || inside(2, "syntax"));
  }
  std::vector<Object> objects_;
};

Json written(bool value) {
  return value;
}
Json written(const SharedString& value) {
  return value.str();
}
Json written(float value) {
  // JSON has no notation for infinity or NaN, so these become null.
  return std::isfinite(value) ? Json(value) : Json();
}
Json written(uint64_t value) {
  return value;
}
Json written(ThemeMode value) {
  return value == ThemeMode::Dark ? "dark" : "light";
}
template <class T>
Json written(const std::optional<T>& value) {
  return value ? written(*value) : Json();
}

}  // namespace

Result<ThemeConfig, std::string> read_theme(const Json& value) {
  ThemeConfig config;
  TRY(read_record(value, "struct ThemeConfig", theme_members(config), 0));
  return config;
}

Result<std::vector<ThemeConfig>, std::string> read_theme_set(std::string_view text) {
  Duplicates duplicates;
  Json value;
  try {
    value = Json::parse(text, [&](int, Json::parse_event_t event, Json& parsed) {
      duplicates.see(event, parsed);
      // True tells the parser to keep the value; false would discard it.
      return true;
    });
  } catch (const Json::exception& error) {
    return Err(std::string(error.what()));
  }
  // Comes before the records are read, so a duplicate is reported ahead of a wrong type.
  if (!duplicates.found.empty()) return Err(fmt::format("duplicate field `{}`", duplicates.found));

  // These three are checked for their type and then dropped; only the themes are returned.
  SharedString name;
  std::optional<SharedString> author, url;
  std::vector<ThemeConfig> themes;
  Member members[] = {
      {"name", [&](const Json& it) { return read(it, name); }},
      {"author", [&](const Json& it) { return read(it, author); }},
      {"url", [&](const Json& it) { return read(it, url); }},
      {"themes",
       [&](const Json& list) -> Done {
         if (!list.is_array()) return wrong_type(list, "a sequence");
         // One theme that cannot be read fails the whole set.
         for (const Json& theme : list) themes.push_back(TRY(read_theme(theme)));
         return {};
       }},
  };
  TRY(read_record(value, "struct ThemeSet", members, 0));
  return themes;
}

Json write_theme(const ThemeConfig& config) {
  Json value = Json::object();
  for_each_setting(config,
                   [&](const char* key, const auto& place) { value[key] = written(place); });
  // The reference is done with before "highlight" is added, since an ordered object may move its
  // members when it grows.
  Json& colors = value["colors"] = Json::object();
  for (std::string_view key : color_keys()) {
    auto color = config.colors.find(key);
    // Goes by the known keys, so an entry of the config under some other key is not written.
    colors[std::string(key)] = color == config.colors.end() ? Json() : written(color->second);
  }
  value["highlight"] = config.highlight ? write_highlight(*config.highlight) : Json();
  return value;
}

std::span<const ThemeConfig> built_in_themes() {
  // Loaded on the first call and kept until the program ends, so the returned span stays valid.
  static const std::vector<ThemeConfig> themes = [] {
    auto text = framework::load_asset("themes/default.json");
    auto read = read_theme_set(text.value_or(""));
    if (!read) fatal("failed to parse default theme. {}", read.error());
    return std::move(*read);
  }();
  return themes;
}

}  // namespace ui_component::theme
