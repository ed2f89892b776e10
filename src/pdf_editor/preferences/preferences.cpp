/*
 * Turns the settings into JSON text and back, and wraps them as the object that the shell's
 * preference store holds. each_setting() pairs keys with fields, and both Preferences::read() and
 * text() walk it, so a setting added there is read and written alike. Keys it does not list are
 * kept in `unknown` and written out again. current() and replace() reach the store through Record,
 * which also gives the shell its share of the fields.
 */
#include "pdf_editor/preferences/preferences.h"

#include <algorithm>
#include <limits>

namespace pdf_editor::preferences {
namespace {

using foundation::Json;
using shell::preferences::RecentColor;
using shell::preferences::ShellPreferences;

constexpr uint64_t kMostRecent = 20;

// How choices are spelt in the file, in the order of their values.
constexpr const char* kAppearance[] = {"system", "light", "dark"};
constexpr const char* kLanguage[] = {"en", "de", "fr", "es", "hu", "sk", "ro"};
constexpr const char* kOnLaunch[] = {"start_screen", "last_document"};
constexpr const char* kOpenZoom[] = {"automatic", "fit_width", "fit_page", "actual_size"};

// The index of the name is cast to the enum, so "dark" becomes the Appearance of value 2; names
// and enum must keep the same order. An unknown word leaves the value alone.
template <class T, size_t N>
bool read_choice(const Json& json, const char* const (&names)[N], T& value) {
  for (size_t i = 0; i < N; ++i) {
    if (json != names[i]) continue;
    value = static_cast<T>(i);
    return true;
  }
  return false;
}
bool read(const Json& json, shell::preferences::Appearance& value) {
  return read_choice(json, kAppearance, value);
}
bool read(const Json& json, shell::preferences::OnLaunch& value) {
  return read_choice(json, kOnLaunch, value);
}
bool read(const Json& json, OpenZoom& value) {
  return read_choice(json, kOpenZoom, value);
}
bool read(const Json& json, std::optional<shell::preferences::Language>& value) {
  // Null counts as read and changes nothing. Otherwise emplace() makes a value to read into, which
  // is reset if the word is unknown, so no accidental language is left behind.
  return json.is_null() || read_choice(json, kLanguage, value.emplace()) || (value.reset(), false);
}
bool read(const Json& json, bool& value) {
  return json.is_boolean() && (value = json.get<bool>(), true);
}
bool read(const Json& json, uint64_t& value) {
  // Negative numbers and fractions are refused, and the value stays as it was.
  return json.is_number_unsigned() && (value = json.get<uint64_t>(), true);
}
bool read(const Json& json, std::array<std::optional<RecentColor>, 6>& value) {
  if (!json.is_array() || json.size() != value.size()) return false;
  // Filled apart from `value`, so that one bad entry refuses the whole list and leaves no
  // half-read colors.
  std::array<std::optional<RecentColor>, 6> colors;
  for (size_t i = 0; i < colors.size(); ++i) {
    if (json[i].is_null()) continue;
    if (!json[i].is_array() || json[i].size() != 3) return false;
    // The range is checked before the narrowing to 8 bits, where 256 would turn into 0.
    for (const Json& part : json[i])
      if (!part.is_number_unsigned() || part.get<uint64_t>() > 255) return false;
    colors[i] = {json[i][0].get<uint8_t>(), json[i][1].get<uint8_t>(), json[i][2].get<uint8_t>()};
  }
  value = colors;
  return true;
}

template <class T, size_t N>
Json choice(T value, const char* const (&names)[N]) {
  // The value serves as an index unchecked, so every enum value needs its name in the table.
  return names[static_cast<size_t>(value)];
}
Json write(shell::preferences::Appearance value) {
  return choice(value, kAppearance);
}
Json write(shell::preferences::OnLaunch value) {
  return choice(value, kOnLaunch);
}
Json write(OpenZoom value) {
  return choice(value, kOpenZoom);
}
Json write(std::optional<shell::preferences::Language> value) {
  return value ? choice(*value, kLanguage) : Json(nullptr);
}
Json write(bool value) {
  return value;
}
Json write(uint64_t value) {
  return value;
}
Json write(const std::array<std::optional<RecentColor>, 6>& value) {
  Json colors = Json::array();
  for (const auto& color : value)
    colors.push_back(color ? Json{color->red, color->green, color->blue} : Json(nullptr));
  return colors;
}

/// Every setting that the file holds, in its order.
template <class P, class F>
void each_setting(P& it, F f) {
  f("appearance", it.appearance);
  f("language", it.language);
  f("on_launch", it.on_launch);
  f("recent_limit", it.recent_limit);
  f("open_zoom", it.open_zoom);
  f("sidebar_on_open", it.sidebar_on_open);
  f("dim_pages", it.dim_pages);
  f("backup_on_save", it.backup_on_save);
  f("check_updates", it.check_updates);
  f("print_fit", it.print_fit);
  f("all_tools_panel", it.all_tools_panel);
  f("autosave", it.autosave);
  f("click_to_edit", it.click_to_edit);
  f("form_history", it.form_history);
  f("recent_colors", it.recent_colors);
}

class Record final : public shell::preferences::AppPreferences {
 public:
  explicit Record(Preferences it) : it_(std::move(it)) {}
  const Preferences& settings() const { return it_; }

  // Copies the same fields as with_shell() does in the other direction; one added here only would
  // lose the shell's changes to it.
  ShellPreferences shell() const override {
    ShellPreferences view;
    view.recent_colors = it_.recent_colors;
    view.recent_limit = it_.recent_limit;
    view.on_launch = it_.on_launch;
    view.check_updates = it_.check_updates;
    view.appearance = it_.appearance;
    view.language = it_.language;
    return view;
  }
  shell::preferences::PreferencesPtr with_shell(const ShellPreferences& view) const override {
    // Starts from a copy, so settings the shell does not see, and unknown keys, are carried over
    // while this record stays unchanged.
    Preferences next = it_;
    next.recent_colors = view.recent_colors;
    next.recent_limit = view.recent_limit;
    next.on_launch = view.on_launch;
    next.check_updates = view.check_updates;
    next.appearance = view.appearance;
    next.language = view.language;
    return record(std::move(next));
  }
  bool same_as(const AppPreferences& other) const override {
    // Another kind of preferences gives null here and counts as different.
    auto* record = dynamic_cast<const Record*>(&other);
    return record && record->it_ == it_;
  }
  std::string text() const override { return it_.text(); }

 private:
  Preferences it_;
};

}  // namespace

Preferences Preferences::read(std::string_view text) {
  Preferences it;
  auto file = foundation::parse_json(text);
  // Text that cannot be parsed, or is no object, yields the defaults.
  if (!file || !file->is_object()) return it;
  each_setting(it, [&](const char* key, auto& value) {
    auto found = file->find(key);
    if (found == file->end()) return;
    // The result is ignored: a value of the wrong kind leaves the default. Its key is erased all
    // the same, so the next text() writes the default in its place. The qualified name is needed
    // because the member read() hides the overloads.
    preferences::read(*found, value);
    file->erase(found);
  });
  // A limit of 50 in the file becomes 20.
  it.recent_limit = std::min(it.recent_limit, kMostRecent);
  it.unknown = std::move(*file);
  return it;
}

std::string Preferences::text() const {
  Json file = Json::object();
  each_setting(*this, [&](const char* key, const auto& value) { file[key] = write(value); });
  // Unknown keys are laid over the known ones and would win if a name were in both; read()
  // prevents that by erasing the keys it knows.
  file.update(unknown);
  return foundation::write_json(file, 2);
}

Preferences current() {
  auto now = shell::preferences::current();
  auto* record = dynamic_cast<const Record*>(now.get());
  // If the store holds nothing or another type, the defaults are returned. The result is a copy,
  // so changes take effect only through replace().
  return record ? record->settings() : Preferences();
}

void replace(Preferences next) {
  shell::preferences::set_preferences(record(std::move(next)));
}

shell::preferences::PreferencesPtr record(Preferences preferences) {
  return std::make_shared<Record>(std::move(preferences));
}

}  // namespace pdf_editor::preferences
