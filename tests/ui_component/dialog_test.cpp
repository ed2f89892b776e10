/*
 * Checks how dialogs, popovers inside them and questions share the focus, the keys and the pointer
 * when they lie above one another. The fixture opens a window with two buttons; `open` puts a
 * dialog with a popover on top, and may be called again to stack another. The tests then press,
 * click or send screen reader requests and look at who has the focus and which ids are left.
 * Questions are awaited in a coroutine, so their answer is read after the desktop has settled.
 */
#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui_component/dialog/dialog.h"
#include "ui_component/init.h"
#include "ui_component/popover.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace ui_component::dialog;
using ui_component::popover::Popover;

namespace {

Element button(SharedString id) {
  // The id is also the label, so `focused` and `has` know such a button by the same text.
  return div().id(id).size(30).focusable().role(Role::Button).label(id);
}

struct Content : View {
  Element render(Window&) override { return column().child(button("first")).child(button("page")); }
};

class DialogTest : public testing::Test {
 protected:
  DialogTest() {
    ui_component::init();
    ui_kit::open_window({.size = {600, 400}}, [](Window&) { return make_entity<Content>(); });
    desktop.set_reduced_motion(true);
    desktop.settle();
  }
  /// With a popover in it.
  void open(std::string name) {
    // The builder may run again after `open` has returned, so it holds its own copy of `name`; a
    // reference to the parameter would dangle.
    window().update([this, name](Window& it) {
      open_dialog(
          [this, name](Dialog& dialog, Window&) {
            dialog.title = name;
            dialog.content = row().child(
                Popover{.id = name + "-popover",
                        .trigger =
                            [name](const Popover::Trigger& trigger) {
                              return div()
                                  .id(name + "-trigger")
                                  .size(30)
                                  .focusable()
                                  .role(Role::Button)
                                  .label(name + " trigger")
                                  .on_click(trigger.on_click);
                            },
                        .content =
                            [this, name](auto&, Window&) {
                              // Read through `this` when the popover is drawn, so a test can take
                              // the button away while the popover is open.
                              return div().child(has_inside ? button(name + "-inside") : Element());
                            }});
          },
          it);
    });
  }
  std::string focused() {
    // Yields the accessible name, not the id: "Two trigger" here, but "Two-trigger" for `has`.
    // Without a focused element it is empty.
    for (const auto& element : window().elements())
      if (element.access.focused) return element.access.name.str();
    return "";
  }
  TestWindow window() { return desktop.window(); }
  TestApp desktop;
  bool has_inside = true;
};

TEST_F(DialogTest, PopoverInADialogOverADialogClosesFromTheTop) {
  // Puts the focus on "page", the place it must return to once both dialogs are closed.
  window().press("tab tab");
  open("One");
  open("Two");
  // Tab reaches the trigger, Enter opens the popover, and the second Tab goes into it.
  window().press("tab enter tab");
  EXPECT_EQ(focused(), "Two-inside");
  window().press("tab tab");
  EXPECT_EQ(focused(), "Two-inside");  // Tab stays inside
  // One Escape closes one layer: first the popover, then the upper dialog, then the lower.
  window().press("escape");
  EXPECT_EQ(focused(), "Two trigger");
  window().press("escape");
  EXPECT_TRUE(window().has("One-trigger") && !window().has("Two-trigger"));
  window().press("escape");
  EXPECT_EQ(focused(), "page");
}

TEST_F(DialogTest, ScreenReadersPressNothingBehindIt) {
  open("One");
  open("Two");
  window().request(Role::Button, "One trigger");
  EXPECT_FALSE(window().has("One-inside"));
  window().request(Role::Button, "Two trigger");
  window().request(Role::Button, "Two-inside", {AccessAction::Focus});
  EXPECT_EQ(focused(), "Two-inside");
  // The first Escape closes the popover and the second its dialog; "One" is on top now, and the
  // request refused before is obeyed.
  window().press("escape escape");
  window().request(Role::Button, "One trigger");
  EXPECT_TRUE(window().has("One-inside"));
}

TEST_F(DialogTest, EscapeClosesAPopoverWhoseFocusedControlIsGone) {
  open("One");
  window().press("tab enter tab");
  ASSERT_EQ(focused(), "One-inside");
  // The redraw removes the very element that has the focus, yet Escape must still find the popover
  // and give the focus back to its trigger.
  has_inside = false;
  window().update([](Window& it) { it.refresh(); });
  desktop.settle();
  window().press("escape");
  EXPECT_EQ(focused(), "One trigger");
}

TEST_F(DialogTest, PressOutsideClosesOnlyTheTopmost) {
  open("One");
  window().click("One-trigger");
  ASSERT_TRUE(window().has("One-inside"));
  // A point at the lower left of the 600 by 400 window, outside the dialog. The first press there
  // closes the popover, a second one the dialog.
  window().click({20, 380});
  EXPECT_FALSE(window().has("One-inside"));
  EXPECT_TRUE(window().has("One-trigger"));
  window().click({20, 20});  // the title bar moves the window
  EXPECT_TRUE(window().has("One-trigger"));
  window().click({20, 380});
  EXPECT_FALSE(window().has("One-trigger"));
}

TEST_F(DialogTest, QuestionsAreAnsweredByKeysAndButtons) {
  using Kind = PromptOptions::Button::Kind;
  PromptOptions question{
      .message = "Save?",
      .detail = "Else it is lost.",
      .buttons = {{Kind::Default, "Save"}, {Kind::Normal, "No"}, {Kind::Cancel, "Cancel"}}};
  // `answer` is the index of a button: Save 0, No 1, Cancel 2. Arrows stop at the ends: three
  // downs and an up go 1, 2, 2, 1, whereas going round would end at 2. Closing by other ways
  // counts as Cancel.
  struct Case {
    std::function<void(TestWindow)> act;
    size_t answer;
  } cases[] = {
      // the last one ends the window
      {[](TestWindow it) { it.press("enter"); }, 0},
      {[](TestWindow it) { it.press("tab enter"); }, 1},
      {[](TestWindow it) { it.press("right enter"); }, 1},
      {[](TestWindow it) { it.press("down down down up enter"); }, 1},
      {[](TestWindow it) { it.press("escape"); }, 2},
      {[](TestWindow it) { it.click("answer-1"); }, 1},
      {[](TestWindow it) { it.click("close"); }, 2},
      {[](TestWindow it) { it.update(ui_component::root::close_top_dialog); }, 2},
      {[](TestWindow it) { it.close(); }, 2},
  };
  for (auto& [act, answer] : cases) {
    std::optional<size_t> heard;
    // Gives the page a focus, so that the loop can check that one is there again after the answer.
    window().press("tab");
    window().update([&](Window& it) {
      // The lambda captures nothing because the coroutine outlives it. The task moves into the
      // coroutine's own frame, and `heard` lasts until the end of this round, after `settle`.
      auto wait = [](Task<std::optional<size_t>> asked,
                     std::optional<size_t>& heard) -> Task<void> {
        heard = co_await std::move(asked);
      };
      app().spawn(wait(ask(question, it), heard)).detach();
    });
    EXPECT_TRUE(window().find(Role::Alert, "Save?"));
    act(window());
    desktop.settle();
    EXPECT_EQ(heard, answer);
    // The last case has closed the window, so there is none left to examine.
    if (desktop.window_count() == 0) break;
    EXPECT_FALSE(window().find(Role::Alert, "Save?"));
    EXPECT_NE(focused(), "");
  }
}

TEST_F(DialogTest, EnterClosesAQuestionWithoutDefaultButton) {
  using Kind = PromptOptions::Button::Kind;
  window().press("tab");
  window().update([](Window& it) {
    ask({.message = "Not saved", .buttons = {{Kind::Normal, "Show"}, {Kind::Cancel, "OK"}}}, it)
        .detach();
  });
  // Without a default button the focus goes to the one of kind Cancel, although it comes second.
  EXPECT_EQ(focused(), "OK");
  window().press("enter");
  desktop.settle();
  EXPECT_FALSE(window().find(Role::Alert, "Not saved"));
}

TEST_F(DialogTest, ButtonsOfAQuestionStandInARowOrOneAboveAnother) {
  for (const std::string about : {"", " all the documents that have changed"}) {
    window().update([&](Window& it) {
      ask({.message = "Save?",
           .buttons = {{{}, "Save" + about}, {{}, "Don’t save" + about}, {{}, "Cancel"}}},
          it)
          .detach();
    });
    desktop.settle();
    // An equal top for the first and last button means a row, an equal left edge means a column.
    const Bounds first = window().bounds("answer-0"), last = window().bounds("answer-2");
    if (about.empty())
      EXPECT_EQ(first.top(), last.top());
    else
      EXPECT_EQ(first.left(), last.left());
    // Closes the question, since the next round looks for the same "answer-" ids.
    window().press("escape");
  }
}

}  // namespace
