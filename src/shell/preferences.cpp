#include "shell/preferences.h"

#include "framework/global.h"
#include "platform/locale.h"
#include "shell/state_files.h"

namespace shell::preferences {
namespace {

void apply_motion(const ShellPreferences& it) {
  framework::app().set_reduced_motion(it.reduce_motion ? std::optional(true) : std::nullopt);
}

void apply_language(const ShellPreferences& it) {
  foundation::set_language(it.language.value_or(detect_ui_language()));
}

}  // namespace

PreferencesPtr current() {
  auto* store = framework::find_global<PreferencesStore>();
  return store ? store->record : nullptr;
}

Language detect_ui_language() {
  for (const std::string& name : platform::preferred_languages())
    if (auto language = foundation::language_of_locale(name)) return *language;
  return Language::English;
}

void install(PreferencesPtr record) {
  ShellPreferences view = record->shell();
  apply_language(view);
  apply_motion(view);
  framework::set_global(view.mode);
  framework::set_global(PreferencesStore{std::move(record)});
  ui_component::theme::set_appearance(view.appearance);
}

void set_preferences(PreferencesPtr next) {
  framework::detail::UpdateScope scope;
  PreferencesPtr old = current();
  if (old && old->same_as(*next)) return;
  save_state_file("preferences.json", next->text());
  ShellPreferences before = old ? old->shell() : ShellPreferences();
  ShellPreferences after = next->shell();
  framework::set_global(PreferencesStore{std::move(next)});

  if (after.language != before.language) apply_language(after);
  if (after.appearance != before.appearance) ui_component::theme::set_appearance(after.appearance);
  if (after.mode != before.mode) framework::set_global(after.mode);
  if (after.reduce_motion != before.reduce_motion) apply_motion(after);
  framework::app().refresh_windows();
}

}  // namespace shell::preferences
