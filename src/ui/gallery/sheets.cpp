/*
 * Builds the gallery pages that show sheets: one page with two buttons, and two that begin with a
 * sheet already open. A sheet class holds the state of its controls and describes its texts, while
 * a coroutine opens the sheet, waits on `answered()` and decides what follows: progress, a refusal
 * or the end. The buttons and the pages that begin with an open sheet spawn the same coroutines.
 * The work is only played: the sizes are fixed texts and the failure is planned.
 */
#include "framework/elements.h"
#include "ui/choice_rows.h"
#include "ui/field.h"
#include "ui/gallery/gallery.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui/sheet.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"

namespace ui::gallery {

using namespace framework;
using ui_base::input::InputBaseState;
using ui_component::button::Button;
using ui_component::input::Input;
using widgets::ChoiceRows;

namespace {

class SizeSheet : public Sheet {
 public:
  SharedString title() const override { return "Reduce file size"; }
  SharedString button() const override { return "Save smaller copy"; }
  SharedString detail() const override {
    return "Large pictures are scaled down and stored more compactly. Text stays as it is. A "
           "smaller copy is saved; the original is kept.";
  }
  Element beside_buttons(Window&) override {
    return div().text(12, 16).text_color(palette().text_muted).child("Current size: 11.8 MB");
  }
  Element render(Window&) override {
    // The rows do not keep the choice. `on_choose` stores the index in `level_` and calls
    // `notify()`, and the next render hands it back as `.selected`.
    return ChoiceRows{.id = "level",
                      .options = {{"Light", "Best picture quality"},
                                  {"Medium", "Recommended balance of size and quality"},
                                  {"Strong", "Smallest file"}},
                      .selected = level_,
                      .name = "Size",
                      .on_choose = listener([this](size_t it) { level_ = it, notify(); })};
  }

 private:
  // An index into the options in `render`, so 1 starts on "Medium".
  size_t level_ = 1;
};

class PasswordSheet : public Sheet {
 public:
  PasswordSheet() {
    // The list copies the handles, not the states behind them, so the mask reaches the very fields
    // that `render` shows.
    for (auto& field : {password_, repeated_})
      field.update([](InputBaseState& it) { it.set_masked(true); });
  }
  SharedString title() const override { return "Protect with a password"; }
  SharedString button() const override { return "Protect and save"; }
  SharedString detail() const override {
    return "Anyone who opens the file needs this password. Keep it safe: it cannot be recovered.";
  }
  // Two empty fields are equal as well, hence the separate test for an empty password.
  bool is_complete() const override {
    return !password_->value().empty() && repeated_->value() == password_->value();
  }
  FocusHandle first_focus() const override { return password_->focus_handle(); }
  Element render(Window&) override {
    // An empty second field is not yet an error, so no message shows before the user has begun to
    // repeat. With "abc" and nothing repeated there is no error, yet `is_complete` is false.
    bool differs = !repeated_->value().empty() && repeated_->value() != password_->value();
    return column()
        .gap(12)
        .child(Field{
            .label = "Password to open",
            .control = Input{.state = password_, .name = "Password to open", .mask_toggle = true}})
        .child(
            Field{.label = "Repeat the password",
                  .control =
                      Input{.state = repeated_, .name = "Repeat the password", .mask_toggle = true},
                  .hint = "Both must be the same.",
                  .error = differs ? "The passwords do not match." : SharedString()});
  }

 private:
  Entity<InputBaseState> password_ = make_entity<InputBaseState>();
  Entity<InputBaseState> repeated_ = make_entity<InputBaseState>();
};

/// Half way it fails, the second time it does not.
Task<void> make_smaller(WindowHandle window) {
  auto sheet = open_sheet<SizeSheet>(window);
  // `fails` is true for the first answer only, as the step of the loop clears it after the
  // refusal.
  for (bool fails = true; co_await sheet.answered(); fails = false) {
    int page = 0;
    // The first try stops at page 20, so `page` can be 40 after the loop only if a later try ran
    // to its end.
    for (; page < (fails ? 20 : 40) && !sheet.job().is_cancelled(); ++page) {
      // The fraction counts finished pages, the text names the one at work: `page` 10 reports 0.25
      // and "page 11 of 40".
      sheet.job().report(static_cast<float>(page) / 40,
                         fmt::format("Making it smaller: page {} of 40", page + 1));
      co_await sleep_for(50ms);
    }
    if (page == 40) {
      Notice::show({.text = "Saved. Before 11.8 MB, now 4.1 MB.", .tone = Notice::Tone::Done});
      break;
    }
    sheet.refuse("The smaller copy could not be saved.");
  }
}

Task<void> protect(WindowHandle window) {
  auto sheet = open_sheet<PasswordSheet>(window);
  // The result is not looked at: one answer of whatever kind ends the coroutine, and the typed
  // password is not read.
  co_await sheet.answered();
}

Element sheets(Window&) {
  // Makes a click handler of a coroutine function. The task outlives the click, so it gets a
  // `WindowHandle` made from the id and not the `Window&`, and it is detached because nothing here
  // keeps it.
  auto open = [](Task<void> (*task)(WindowHandle)) {
    return [task](const ClickEvent&, Window& it) {
      app().spawn(task(WindowHandle(it.id()))).detach();
    };
  };
  return page().child(section(
      "Sheets", row()
                    .gap(8)
                    .child(Button{.id = "choices",
                                  .label = "Choices, progress, failure",
                                  .on_click = open(make_smaller)})
                    .child(Button{.id = "fields", .label = "Fields", .on_click = open(protect)})));
}

// Starts `task` whenever the page is made, then returns the same content as the `sheets` page.
Page opened(const char* name, const char* title, Task<void> (*task)(WindowHandle)) {
  return {name, title, [task](Window& window) {
            app().spawn(task(WindowHandle(window.id()))).detach();
            return show(sheets)(window);
          }};
}

}  // namespace

Page sheets_page() {
  return {"sheets", "Sheets", show(sheets)};
}
Page choice_sheet_page() {
  return opened("choice-sheet", "An open sheet with choices", make_smaller);
}
Page field_sheet_page() {
  return opened("field-sheet", "An open sheet with fields", protect);
}

}  // namespace ui::gallery
