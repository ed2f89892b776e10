#include "pdf_editor/document/password_prompt.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/dialog/dialog.h"
#include "ui_component/input/input.h"
#include "ui_component/root.h"

namespace pdf_editor::document {

using namespace framework;
using ui_base::input::InputBaseState;
using ui_component::button::Button;
using ui_component::button::Variant;
using ui_component::dialog::Dialog;

namespace {

Task<std::optional<std::string>> receive(Receiver<std::string> entered) {
  co_return co_await entered.receive();
}

}  // namespace

PasswordPrompt::PasswordPrompt(Question question)
    : question_(std::move(question)), field_(make_entity<InputBaseState>()) {
  std::tie(answers_, entered_) = channel<std::string>();
  field_.update([](InputBaseState& it) { it.set_masked(true); });
}

Entity<PasswordPrompt> PasswordPrompt::open(Question question, Window& window) {
  auto prompt = make_entity<PasswordPrompt>(std::move(question));
  // The dialog keeps the prompt until it has faded away.
  auto build = [prompt](Dialog& dialog, Window&) {
    const PasswordPrompt& it = prompt.read();
    dialog.title = it.question_.title;
    dialog.content = it.content();
    dialog.closes_on_outside_press = false;
    auto submit = [prompt] { prompt.update([](PasswordPrompt& it) { it.submit(); }); };
    auto cancel = [](const ClickEvent&, Window& window) {
      ui_component::root::close_top_dialog(window);
    };
    dialog.footer = ui_component::dialog::button_row(
        {Button{.id = "cancel", .label = tr("common.cancel"), .on_click = cancel},
         Button{.id = "enter",
                .label = it.question_.button,
                .variant = Variant::Primary,
                .disabled = it.is_trying_,
                .on_click = submit}});
    dialog.allow_confirm = [submit](Window&) {
      submit();
      return false;
    };
    dialog.on_close = [prompt](bool, Window&) {
      prompt.update([](PasswordPrompt& it) { it.answers_ = {}; });
    };
  };
  prompt.update([&](PasswordPrompt& it) {
    it.window_ = WindowHandle(window.id());
    it.layer_ = ui_component::dialog::open_dialog(std::move(build), window);
    it.field_.update([&](InputBaseState& field) { field.focus(window); });
  });
  return prompt;
}

Element PasswordPrompt::content() const {
  const auto& colors = ui::palette();
  auto content = column()
                     .gap(12)
                     .child(div().text_color(colors.text_muted).child(question_.detail))
                     .child(ui_component::input::Input{.state = field_,
                                                       .placeholder = tr("password.label"),
                                                       .mask_toggle = true,
                                                       .is_loading = is_trying_,
                                                       .purpose = InputPurpose::Password});
  if (was_wrong_)
    content.child(row()
                      .id("wrong")
                      .gap(6)
                      .role(Role::Alert)
                      .label(tr("password.wrong"))
                      .child(svg("icons/circle-alert.svg").size(16).text_color(colors.danger))
                      .child(tr("password.wrong")));
  return content;
}

void PasswordPrompt::submit() {
  if (std::exchange(is_trying_, true)) return;
  answers_.send(field_->value());
  notify();
}

Task<std::optional<std::string>> PasswordPrompt::next() {
  return app().spawn(receive(entered_));
}

void PasswordPrompt::refuse() {
  is_trying_ = false;
  was_wrong_ = true;
  field_.update([](InputBaseState& it) { it.select_all(); });
  notify();
}

void PasswordPrompt::close() {
  window_.update([this](Window& window) {
    ui_component::root::WindowState::of(window).update(
        [&](ui_component::root::WindowState& it) { it.close_layer(layer_, window); });
  });
}

}  // namespace pdf_editor::document
