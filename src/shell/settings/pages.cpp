#include "shell/settings/pages.h"

#include <algorithm>

#include "foundation/language_names.h"
#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/global.h"
#include "shell/actions.h"
#include "shell/ai/connect_page.h"
#include "shell/ai/session.h"
#include "shell/folders.h"
#include "shell/hooks.h"
#include "shell/identity.h"
#include "shell/ml/settings_rows.h"
#include "shell/settings/settings_window.h"
#include "shell/update/updates.h"
#include "ui/choice_list.h"
#include "ui/logo.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/switch.h"

namespace shell::settings {

using namespace framework;
using preferences::Appearance;
using preferences::OnLaunch;
using preferences::ShellPreferences;
using ui::widgets::ChoiceList;

namespace {

constexpr float kWideList = 196;

ShellPreferences current() {
  auto record = preferences::current();
  return record ? record->shell() : ShellPreferences();
}

Row language_row() {
  auto name_of = [](preferences::Language it) {
    return foundation::language_names[static_cast<size_t>(it)];
  };
  std::vector<SharedString> options = {
      tr("settings.language_system",
         {{"language", std::string_view(name_of(preferences::detect_ui_language()))}})};
  for (const char* name : foundation::language_names) options.emplace_back(std::string_view(name));
  auto chosen = current().language;
  return {tr("settings.language"), tr("settings.language_help"),
          ChoiceList{.id = "language",
                     .options = std::move(options),
                     .selected = chosen ? static_cast<size_t>(*chosen) + 1 : 0,
                     .width = kWideList,
                     .name = tr("settings.language"),
                     .on_choose = [](size_t index) {
                       preferences::change_shell([&](ShellPreferences& it) {
                         it.language.reset();
                         if (index > 0) it.language = static_cast<preferences::Language>(index - 1);
                       });
                     }}};
}

Row on_launch_row() {
  return {tr("settings.on_launch"),
          {},
          ChoiceList{.id = "on-launch",
                     .options = {tr("settings.launch_start"), tr("settings.launch_last")},
                     .selected = static_cast<size_t>(current().on_launch),
                     .width = kWideList,
                     .name = tr("settings.on_launch"),
                     .on_choose = [](size_t index) {
                       preferences::change_shell([&](ShellPreferences& it) {
                         it.on_launch = static_cast<OnLaunch>(index);
                       });
                     }}};
}

Row recent_row(AppHooks& hooks) {
  static constexpr uint64_t kLimits[] = {0, 5, 10, 15, 20};
  std::vector<SharedString> options;
  for (uint64_t limit : kLimits)
    options.push_back(limit ? SharedString(std::to_string(limit)) : tr("settings.recent_none"));
  auto found = std::ranges::find(kLimits, current().recent_limit);
  std::optional<size_t> selected;
  if (found != std::end(kLimits)) selected = static_cast<size_t>(found - kLimits);

  auto controls = row()
                      .gap(16)
                      .child(ChoiceList{.id = "recent-limit",
                                        .options = std::move(options),
                                        .selected = selected,
                                        .width = 64,
                                        .name = tr("settings.recent"),
                                        .on_choose =
                                            [](size_t index) {
                                              preferences::change_shell([&](ShellPreferences& it) {
                                                it.recent_limit = kLimits[index];
                                              });
                                            }})
                      .child(ui_component::button::Button{
                          .id = "clear-recent-list",
                          .label = tr("settings.clear"),
                          .size = ui_component::button::Size::Small,
                          .disabled = !hooks.has_recent_files(),
                          .on_click = [&hooks] { hooks.clear_recent_files(); }});
  return {tr("settings.recent"), tr("settings.recent_help"), controls};
}

Element appearance_chip(Appearance value, SharedString icon, SharedString label) {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  bool is_chosen = current().appearance == value;
  auto chip = row()
                  .id({"appearance", static_cast<uint64_t>(value)})
                  .no_shrink()
                  .height(28)
                  .padding_x(9)
                  .gap(6)
                  .radius(6)
                  .border(1)
                  .border_color(is_chosen ? colors.primary_text : colors.control_line)
                  .background(is_chosen ? colors.primary_tint : colors.control_raised)
                  .text_color(is_chosen ? colors.primary_text : colors.text)
                  .text(12, 16)
                  .font_weight(500)
                  .focusable()
                  .focused(style().shadow(ui_component::focus_ring()))
                  .role(Role::RadioButton)
                  .label(label)
                  .toggled(is_chosen ? Toggled::On : Toggled::Off)
                  .on_click([value] {
                    preferences::change_shell([&](ShellPreferences& it) { it.appearance = value; });
                  });
  if (!is_chosen) chip.hover(style().background(blend(colors.control_raised, theme.hover())));
  return chip.child(svg(std::move(icon)).size(14)).child(label);
}

Row appearance_row() {
  auto chips =
      row()
          .gap(8)
          .child(appearance_chip(Appearance::FollowSystem, "icons/monitor.svg",
                                 tr("appearance.system")))
          .child(appearance_chip(Appearance::Light, "icons/sun.svg", tr("appearance.light")))
          .child(appearance_chip(Appearance::Dark, "icons/moon.svg", tr("appearance.dark")));
  return {tr("settings.appearance_row"), {}, chips};
}

Row version_row() {
  return {app().display_name, tr("about.version", {{"version", app().version}}),
          ui::logo::BrandLogo{32}};
}

Row updates_row() {
  bool is_checking = std::holds_alternative<update::Updates::Checking>(update::updates()->state());
  auto controls =
      row()
          .gap(20)
          .child(ui_component::switches::Switch{
              .id = "check-updates-auto",
              .checked = current().check_updates,
              .name = tr("settings.updates"),
              .on_change =
                  [](bool on) {
                    preferences::change_shell([&](ShellPreferences& it) { it.check_updates = on; });
                  }})
          .child(ui_component::button::Button{
              .id = "check-updates",
              .label = is_checking ? tr("settings.checking") : tr("settings.check_now"),
              .size = ui_component::button::Size::Small,
              .disabled = is_checking,
              .on_click = [](const ClickEvent&, Window& it) { it.dispatch(CheckForUpdates{}); }});
  return {tr("settings.updates"), tr("settings.updates_help"), controls};
}

Row support_row() {
  SharedString address(app().support_address);
  return button_row(
      "write-support", tr("settings.support"), address, tr("settings.write"),
      [address] { framework::app().platform().open_address("mailto:" + address.str()); });
}

Row logs_row() {
  return button_row("open-logs", tr("settings.logs"), tr("settings.logs_help"),
                    tr("settings.open_folder"), [] {
                      std::error_code error;
                      std::filesystem::create_directories(logs_dir(), error);
                      framework::app().platform().reveal_file(logs_dir() / "app.log");
                    });
}

}  // namespace

std::vector<Page> all_pages() {
  std::vector<Page> pages = {
      {general, "icons/settings-2.svg", tr("settings.general")},
      {appearance, "icons/sun-moon.svg", tr("settings.appearance")},
  };
  if (AppHooks* hooks = app_hooks())
    std::ranges::copy(hooks->settings_pages(), std::back_inserter(pages));
  if (ai::Session::global())
    pages.push_back({ai_connect, "icons/bot.svg", tr("connect.title"),
                     tr("connect.about", {{"app", app().display_name}})});
  pages.push_back({ml::settings_page, "icons/cpu.svg", tr("models.title")});
  pages.push_back({about, "icons/info.svg", tr("settings.about")});
  return pages;
}

std::vector<Row> rows_of(const SharedString& page) {
  AppHooks* hooks = app_hooks();
  std::vector<Row> rows;
  if (page == general) {
    rows.push_back(language_row());
    if (hooks && hooks->offers_start_options()) {
      rows.push_back(on_launch_row());
      rows.push_back(recent_row(*hooks));
    }
  } else if (page == appearance) {
    rows.push_back(appearance_row());
  } else if (page == about) {
    rows = {version_row(), support_row(), logs_row()};
    if (update::updates()->is_configured()) rows.insert(rows.begin() + 1, updates_row());
    std::ranges::move(ml::credit_rows(), std::back_inserter(rows));
  } else if (page == ai_connect) {
    rows = ai::connect_rows();
  } else if (page == ml::settings_page) {
    rows = ml::settings_rows();
  }
  if (hooks) std::ranges::copy(hooks->settings_rows(page), std::back_inserter(rows));
  return rows;
}

}  // namespace shell::settings
