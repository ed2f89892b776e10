#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "foundation/texts.h"
#include "ui/color/rgb.h"
#include "ui_component/theme/theme.h"

// What the user prefers. The shell knows ten settings; the application's record may hold more and
// carries them through every change that the shell makes.

namespace shell::preferences {

using Appearance = ui_component::theme::AppearanceSetting;
using Language = foundation::Language;
enum class OnLaunch : uint8_t { StartScreen, LastDocument };
enum class UiMode : uint8_t { Default, Advanced };
using RecentColor = ui::color::Rgb;

struct ShellPreferences {
  std::array<std::optional<RecentColor>, 6> recent_colors;  ///< the newest first
  uint64_t recent_limit = 10;
  OnLaunch on_launch = OnLaunch::StartScreen;
  bool check_updates = true;
  UiMode mode = UiMode::Default;
  bool welcomed = false;
  bool reduce_motion = false;
  bool show_guides = true;
  Appearance appearance = Appearance::FollowSystem;
  std::optional<Language> language;  ///< none: what the desktop speaks
  bool operator==(const ShellPreferences&) const = default;
};

/// A whole record of settings. It never changes: each change makes a new one.
class AppPreferences {
 public:
  virtual ~AppPreferences() = default;
  virtual ShellPreferences shell() const = 0;
  /// The same record with the shell's settings replaced.
  virtual std::shared_ptr<const AppPreferences> with_shell(const ShellPreferences& shell) const = 0;
  virtual bool same_as(const AppPreferences& other) const = 0;
  /// The content of "preferences.json".
  virtual std::string text() const = 0;
};
using PreferencesPtr = std::shared_ptr<const AppPreferences>;

/// The settings in force; null until the program has started.
struct PreferencesStore {
  PreferencesPtr record;
};
PreferencesPtr current();

/// Puts `next` in force everywhere at once and saves it. An equal record changes nothing.
void set_preferences(PreferencesPtr next);

/// `change_shell([](ShellPreferences& it) { it.appearance = Appearance::Dark; });`
template <class F>
void change_shell(F f) {
  PreferencesPtr record = current();
  if (!record) return;
  ShellPreferences view = record->shell();
  f(view);
  set_preferences(record->with_shell(view));
}

/// The first of the desktop's languages that the program speaks, else English.
Language detect_ui_language();

/// Puts the language and what depends on the record in force, without saving: at the start.
void install(PreferencesPtr record);

}  // namespace shell::preferences
