#include "shell/actions.h"

#include <fmt/format.h>

#include "foundation/texts.h"
#include "framework/framework.h"
#include "shell/ai/session.h"
#include "shell/hooks.h"
#include "shell/identity.h"
#include "shell/settings/settings_window.h"
#include "shell/update/updates.h"
#include "ui_component/dialog/dialog.h"

namespace shell {
namespace {

void quit() {
  framework::app().defer([] {
    if (AppHooks* hooks = app_hooks(); hooks && hooks->main_window().is_open())
      hooks->close_documents_then([] { framework::app().quit(); });
    else
      framework::app().quit();
  });
}

template <class F>
void in_active_window(F f) {
  framework::app().active_window().update(f);
}

void show_about() {
  in_active_window([](framework::Window& window) {
    std::string name(app().display_name);
    framework::PromptOptions about{
        .message = name,
        .detail = tr("about.version", {{"version", app().version}}).str(),
        .buttons = {{framework::PromptOptions::Button::Kind::Default, tr("common.ok").str()}}};
    framework::app().spawn(ui_component::dialog::ask(std::move(about), window)).detach();
  });
}

template <class A, class F>
void handle(F f) {
  framework::app().on_action<A>(std::move(f)).detach();
}

}  // namespace

void install_actions() {
  framework::app().keymap().add({{"ctrl-w", CloseDocument{}},
                                 {"ctrl-q", Quit{}},
                                 {"ctrl-,", OpenSettings{}},
                                 {"ctrl-alt-a", AnswerAssistant{}},
                                 {"ctrl-f", Search{}, "StartScreen"},
                                 {"ctrl-k", Search{}, "StartScreen"}});

  handle<Quit>(quit);
  handle<OpenSettings>(settings::open_window);
  handle<About>(show_about);
  handle<ToggleAiConnect>([] {
    ai::Session::global().update(
        [](ai::Session& it) { it.is_on() ? it.turn_off() : it.turn_on(); });
  });
  handle<AiConnectSettings>([] { settings::show_section(settings::ai_connect); });
  handle<Minimize>([] { in_active_window([](framework::Window& it) { it.minimize(); }); });
  handle<ZoomWindow>(
      [] { in_active_window([](framework::Window& it) { it.toggle_maximized(); }); });
  handle<Hide>([] {
    for (auto window : framework::app().windows())
      window.update([](framework::Window& it) { it.minimize(); });
  });
  handle<CheckForUpdates>(
      [] { update::updates().update([](update::Updates& it) { it.check_for_user(); }); });
  handle<ContactSupport>([] {
    framework::app().platform().open_address(fmt::format("mailto:{}", app().support_address));
  });
  handle<SetAppearance>([](const SetAppearance& action) {
    preferences::change_shell([&](auto& it) { it.appearance = action.appearance; });
  });
}

}  // namespace shell
