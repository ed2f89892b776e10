#pragma once

#include <string_view>

#include "foundation/json.h"
#include "shell/preferences.h"

namespace pdf_editor::preferences {

enum class OpenZoom : uint8_t { Automatic, FitWidth, FitPage, ActualSize };

/// All settings of the program.
struct Preferences {
  shell::preferences::Appearance appearance = shell::preferences::Appearance::FollowSystem;
  std::optional<shell::preferences::Language> language;
  shell::preferences::OnLaunch on_launch = shell::preferences::OnLaunch::StartScreen;
  uint64_t recent_limit = 10;
  OpenZoom open_zoom = OpenZoom::Automatic;
  bool sidebar_on_open = true;
  bool dim_pages = false;
  bool backup_on_save = false;
  bool check_updates = true;
  bool print_fit = true;
  bool all_tools_panel = true;
  bool autosave = true;  ///< keeps recovery copies of unsaved changes
  bool click_to_edit = true;
  bool form_history = true;
  std::array<std::optional<shell::preferences::RecentColor>, 6> recent_colors;

  /// What another version of the program wrote and this one does not know.
  Json unknown = Json::object();

  bool operator==(const Preferences&) const = default;

  /// Each value that cannot be read takes its default; the others are kept.
  static Preferences read(std::string_view text);
  std::string text() const;
};

/// The settings in force.
Preferences current();
/// Puts them in force and saves them.
void replace(Preferences next);

/// `update([](Preferences& it) { it.dim_pages = true; });`
template <class F>
void update(F f) {
  Preferences next = current();
  f(next);
  replace(std::move(next));
}

/// For the shell, which knows only some of them.
shell::preferences::PreferencesPtr record(Preferences preferences);

}  // namespace pdf_editor::preferences
