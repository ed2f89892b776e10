#include "pdf_editor/app_settings/app_settings.h"

#include "foundation/log.h"
#include "foundation/texts.h"
#include "framework/app.h"
#include "pdf_editor/form_history/form_history.h"
#include "pdf_editor/preferences/preferences.h"
#include "platform/default_app.h"
#include "shell/identity.h"
#include "shell/settings/settings_window.h"
#include "ui/choice_list.h"
#include "ui/notice.h"
#include "ui_component/button.h"

namespace pdf_editor::app_settings {

using preferences::OpenZoom;
using preferences::Preferences;
using shell::settings::Row;

namespace {

Row switch_for(bool Preferences::*setting, const char* id, SharedString label,
               SharedString help = {}) {
  return shell::settings::switch_row(
      SharedString(std::string_view(id)), std::move(label), std::move(help),
      preferences::current().*setting,
      [setting](bool on) { preferences::update([&](Preferences& it) { it.*setting = on; }); });
}

Row open_zoom_row() {
  // In the order of OpenZoom.
  return {tr("settings.open_zoom"),
          {},
          ui::widgets::ChoiceList{.id = "open-zoom",
                                  .options = {tr("zoom.automatic"), tr("menu.fit_width"),
                                              tr("menu.fit_page"), tr("menu.actual_size")},
                                  .selected = static_cast<size_t>(preferences::current().open_zoom),
                                  .name = tr("settings.open_zoom"),
                                  .on_choose = [](size_t index) {
                                    preferences::update([&](Preferences& it) {
                                      it.open_zoom = static_cast<OpenZoom>(index);
                                    });
                                  }}};
}

Task<void> become_default_app(framework::WindowHandle window) {
  std::string desktop_file = fmt::format("{}.desktop", shell::app().app_id);
  bool done = co_await framework::app().background(
      [desktop_file] { return platform::make_default_app(desktop_file, "application/pdf"); });
  auto name = shell::app().display_name;
  if (done) {
    ui::Notice::show({.text = tr("settings.default_app_done", {{"app", name}}),
                      .tone = ui::Notice::Tone::Done,
                      .window = window});
  } else {
    log_warn("pdf_editor::app_settings", "the desktop did not take {} for PDF files", desktop_file);
    ui::Notice::show({.text = tr("settings.default_app_failed", {{"app", name}}),
                      .tone = ui::Notice::Tone::Failure,
                      .window = window});
  }
}

Row default_app_row() {
  return shell::settings::button_row(
      "default-app", tr("settings.default_app"),
      tr("settings.default_app_help", {{"app", shell::app().display_name}}),
      tr("settings.default_app_button"), [](framework::Window& window) {
        framework::app().spawn(become_default_app(framework::WindowHandle(window.id()))).detach();
      });
}

Row form_entries_row() {
  namespace history = forms::history;
  const size_t count = history::current().entries().size();
  return {
      tr("settings.form_entries"),
      count == 0 ? tr("settings.form_entries_none") : tr_count("settings.form_entries_kept", count),
      ui_component::button::Button{
          .id = "form-history-clear",
          .label = tr("settings.form_entries_clear"),
          .size = ui_component::button::Size::Small,
          .disabled = count == 0,
          .on_click = [](const framework::ClickEvent&, framework::Window& window) {
            history::clear();
            window.refresh();
          }}};
}

}  // namespace

std::vector<shell::settings::Page> pages() {
  return {{"Viewer", "icons/book-open.svg", tr("settings.viewer")},
          {"Files", "icons/files.svg", tr("settings.files")}};
}

std::vector<Row> section_rows(std::string_view page) {
  if (page == shell::settings::appearance)
    return {switch_for(&Preferences::dim_pages, "dim-pages", tr("settings.dim_pages"),
                       tr("settings.dim_pages_help"))};
  if (page == "Viewer")
    return {open_zoom_row(),
            switch_for(&Preferences::sidebar_on_open, "sidebar-on-open",
                       tr("settings.sidebar_on_open")),
            switch_for(&Preferences::form_history, "form-history", tr("settings.form_history"),
                       tr("settings.form_history_help")),
            form_entries_row(),
            switch_for(&Preferences::click_to_edit, "click-to-edit", tr("settings.click_to_edit"),
                       tr("settings.click_to_edit_help"))};
  if (page == "Files")
    return {switch_for(&Preferences::backup_on_save, "backup-on-save", tr("settings.backup"),
                       tr("settings.backup_help")),
            switch_for(&Preferences::autosave, "autosave", tr("settings.autosave"),
                       tr("settings.autosave_help")),
            switch_for(&Preferences::print_fit, "print-fit", tr("settings.print_fit"),
                       tr("settings.print_fit_help")),
            default_app_row()};
  return {};
}

}  // namespace pdf_editor::app_settings
