#include "ui/notice.h"

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui/gallery/gallery.h"
#include "ui/running_work.h"
#include "ui_component/dialog/dialog.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_kit/open_window.h"

using namespace framework;
using ui::Notice;
using ui::RunningWork;

namespace test {
KELVO_ACTION(test, Undo);
}

namespace {

struct Content : View {
  Element render(Window&) override {
    return div().fill().child(div().id("page").size(40).focusable().role(Role::Button));
  }
};

class Messages : public testing::Test {
 protected:
  Messages() {
    ui::gallery::init(false);
    for (int i = 0; i < 2; ++i)
      ui_kit::open_window({.size = {500, 300}}, [](Window&) { return make_entity<Content>(); });
    desktop.settle();
  }
  bool shows(std::string_view text, size_t window = 0) {
    return desktop.window(window).find(Role::Alert, text).has_value();
  }
  TestApp desktop;
};

TEST_F(Messages, LeaveAfterTheirTimeUnlessTheyLastOrAreLookedAt) {
  Notice::show({.text = "One"});
  desktop.advance(5s);
  Notice::show({.text = "Two"});
  desktop.advance(7s);
  EXPECT_FALSE(shows("One"));
  EXPECT_TRUE(shows("Two") && shows("Two", 1));  // the first one's time is over, not its own
  desktop.window(1).hover("notifications");
  desktop.advance(20s);
  EXPECT_TRUE(shows("Two"));
  desktop.window(1).move_to({10, 10});
  desktop.advance(2s);
  EXPECT_FALSE(shows("Two"));

  int runs = 0;
  Notice::show({.text = "Lasting",
                .action = Notice::Action{"Show", [&] { ++runs; }},
                .kind = Notice::Kind::Lasting});
  Notice::show({.text = "Of the first window", .window = desktop.window(0).handle()});
  desktop.advance(60s);
  EXPECT_TRUE(shows("Lasting") && !shows("Of the first window"));
  EXPECT_EQ(desktop.window().find(Role::Alert, "Lasting")->bounds.bottom(), 300 - 16);
  desktop.window().click("action");
  EXPECT_EQ(runs, 1);
  desktop.advance(1s);
  EXPECT_FALSE(shows("Lasting"));

  const WindowHandle second = desktop.window(1).handle();
  desktop.window(1).close();
  Notice::show({.text = "Of a closed window", .window = second});
  desktop.settle();
  EXPECT_TRUE(shows("Of a closed window"));
}

TEST_F(Messages, StandAboveDialogsAndTakeNoFocus) {
  auto window = desktop.window();
  window.update([](Window& it) {
    ui_component::dialog::open_dialog([](auto& dialog, Window&) { dialog.title = "Crop"; }, it);
  });
  Notice::show({.text = "Saved"});
  desktop.advance(1s);
  window.click("dismiss");
  desktop.advance(1s);
  EXPECT_FALSE(shows("Saved"));
  EXPECT_TRUE(window.has("surface"));
  window.press("escape");
  desktop.advance(1s);
  EXPECT_FALSE(window.has("surface"));
}

TEST_F(Messages, LeaveTheKeysToTheWindow) {
  struct Undoable : View {
    Element render(Window&) override {
      return div().fill().key_context("Page").on_action<test::Undo>([this] { ++undone; });
    }
    int undone = 0;
  };
  app().keymap().add({{"ctrl-z", test::Undo{}, "Page"}});
  const auto view = ui_kit::open_window<Undoable>({.size = {500, 300}},
                                                  [](Window&) { return make_entity<Undoable>(); });
  auto window = desktop.window(2);
  Notice::show({.text = "Failed", .window = window.handle()});
  desktop.advance(1s);
  window.press("tab");
  ASSERT_TRUE(window.element("dismiss").access.focused);
  window.press("ctrl-z");
  EXPECT_EQ(view->undone, 1);
  window.press("enter");
  desktop.advance(1s);
  EXPECT_FALSE(window.has("dismiss"));
}

TEST_F(Messages, DoNotCoverAnOpenMenu) {
  struct WithMenu : View {
    Element render(Window&) override {
      const auto trigger = [](const auto& it) {
        return div().id("trigger").size(400, 20).role(Role::Button).on_click(it.on_click);
      };
      const auto fill = [this](ui_component::menu::PopupMenu& menu, Window&) {
        menu.min_width(400);
        for (std::string_view name : {"1", "2", "3", "4", "5", "6", "7", "8", "9"})
          menu.item({.label = SharedString(name), .on_choose = [this](Window&) { ++chosen; }});
      };
      return div().fill().padding_x(50).child(
          ui_component::menu::DropdownMenu{.id = "menu", .trigger = trigger, .menu = fill});
    }
    int chosen = 0;
  };
  const auto view = ui_kit::open_window<WithMenu>({.size = {500, 300}},
                                                  [](Window&) { return make_entity<WithMenu>(); });
  auto window = desktop.window(2);
  Notice::show({.text = "Saved", .window = window.handle()});
  desktop.advance(1s);
  window.click("trigger");
  desktop.advance(1s);
  const Bounds entry = window.find(Role::MenuItem, "9")->bounds;
  ASSERT_TRUE(window.find(Role::Alert, "Saved")->bounds.contains(entry.center()));
  window.click(entry.center());
  EXPECT_EQ(view->chosen, 1);
}

TEST_F(Messages, WorkShowsItsProgressAndCanBeStopped) {
  auto window = desktop.window();
  auto row = [&] { return window.find(Role::ProgressIndicator, "Export"); };
  std::optional<RunningWork> work;
  window.update([&](Window& it) {
    work.emplace(RunningWork::Options{.title = "Export", .window = WindowHandle(it.id())});
  });
  desktop.advance(100ms);
  EXPECT_FALSE(row());  // it may be over in a moment
  desktop.advance(200ms);
  work->job().report(0.25f);
  desktop.settle();
  EXPECT_EQ(row()->access.number, 25);
  EXPECT_FALSE(desktop.window(1).find(Role::ProgressIndicator, "Export"));
  window.click("stop");
  EXPECT_TRUE(work->job().is_cancelled());
  work->finish({.text = "Stopped"});
  desktop.settle();
  EXPECT_TRUE(shows("Stopped") && !shows("Stopped", 1));
  EXPECT_FALSE(row());

  work.emplace(RunningWork::Options{.title = "Split", .must_finish = true});
  EXPECT_TRUE(RunningWork::keeps_program_open());
  work.reset();
  EXPECT_FALSE(RunningWork::keeps_program_open());
}

TEST_F(Messages, StandWhereTheyAreWantedAndCanBeClicked) {
  int clicks = 0;
  Notice::show({.text = "Some changes are not saved yet.",
                .tone = Notice::Tone::Warning,
                .window = desktop.window().handle(),
                .title = "The disk is full",
                .on_click = [&] { ++clicks; },
                .place = Notice::Place::TopRight,
                .on_desktop = true});
  Notice::show({.text = "Below"});
  desktop.advance(1s);
  Bounds card = desktop.window().find(Role::Alert, "The disk is full")->bounds;
  EXPECT_EQ(card.right(), 500 - 16);
  EXPECT_LT(card.bottom(), desktop.window().find(Role::Alert, "Below")->bounds.top());
  desktop.window().click(card.center());
  desktop.advance(1s);
  EXPECT_EQ(clicks, 1);
  EXPECT_TRUE(!shows("The disk is full") && shows("Below"));
}

}  // namespace
