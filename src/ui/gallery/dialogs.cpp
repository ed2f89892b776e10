#include "framework/elements.h"
#include "ui/gallery/gallery.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/dialog/dialog.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_component/popover.h"

namespace ui::gallery {

using namespace framework;
using namespace ui_component::dialog;
using ui_component::button::Button;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;
using ui_component::popover::Popover;

namespace {

PromptOptions question() {
  using Kind = PromptOptions::Button::Kind;
  return {
      .message = "Do you want to save the changes to “Invoice.pdf”?",
      .detail = "Your changes will be lost if you don’t save them.",
      .buttons = {{Kind::Default, "Save"}, {Kind::Normal, "Don’t Save"}, {Kind::Cancel, "Cancel"}}};
}

Element popover_button(SharedString id, Window&) {
  return Popover{.id = id,
                 .trigger =
                     [](const Popover::Trigger& it) {
                       return Button{.id = "open", .label = "Popover", .on_click = it.on_click};
                     },
                 .content = [](auto&, Window&) -> Element {
                   return column()
                       .gap(8)
                       .width(200)
                       .child("A popover keeps Tab inside.")
                       .child(row()
                                  .gap(8)
                                  .child(Button{.id = "one", .label = "One"})
                                  .child(Button{.id = "two", .label = "Two"}));
                 }};
}

/// A dialog that can open more of its kind.
void open_nested(int level, Window& window) {
  auto build = [level](Dialog& dialog, Window& it) {
    dialog.title = fmt::format("Dialog {}", level);
    auto text = column().gap(10);
    for (int line = 0; line < 4 * level; ++line)
      text.child("The committee meets on 12 May at half past seven in the small hall.");
    dialog.content = text.child(row().child(popover_button("popover", it)));
    dialog.footer = button_row(
        {Button{.id = "another",
                .label = "Another",
                .variant = ui_component::button::Variant::Primary,
                .on_click = [level](const ClickEvent&, Window& at) { open_nested(level + 1, at); }},
         Button{.id = "done", .label = "Close", .on_click = [](const ClickEvent&, Window& at) {
                  ui_component::root::close_top_dialog(at);
                }}});
  };
  open_dialog(build, window);
}

class Dialogs : public View {
 public:
  Element render(Window& window) override {
    return page()
        .child(section(
            "Dialogs",
            row()
                .gap(8)
                .child(Button{.id = "ask",
                              .label = "A question",
                              .on_click = listener([this](const ClickEvent&, Window& it) {
                                spawn(wait(ask(question(), it))).detach();
                              })})
                .child(
                    Button{.id = "nested",
                           .label = "Dialogs in dialogs",
                           .on_click = [](const ClickEvent&, Window& it) { open_nested(1, it); }})))
        .child(section("Popover", row().child(popover_button("popover", window))))
        .child(div().text_color(palette().text_muted).child(answer_));
  }

 private:
  Task<void> wait(Task<std::optional<size_t>> asked) {
    auto button = co_await std::move(asked);
    answer_ = button ? SharedString(fmt::format("Button {}", *button)) : SharedString("Dismissed");
    notify();
  }
  SharedString answer_ = "Nothing answered yet";
};

}  // namespace

Page dialogs_page() {
  return {"dialogs", "Dialogs, popovers", [](Window&) { return make_entity<Dialogs>(); }};
}
/// With the question open.
Page question_page() {
  return {"question", "An open question", [](Window& window) {
            window.defer([](Window& it) { ask(question(), it).detach(); });
            return make_entity<Dialogs>();
          }};
}

}  // namespace ui::gallery
