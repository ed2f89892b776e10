/*
 * Checks how a window keeps track of dialogs, menus and overlays stacked above its content, mostly
 * by asking where the keyboard focus is. The fixture opens a window with a few buttons and adds
 * dialogs whose buttons carry the dialog's name, so the focused element's id tells which layer has
 * the focus. Closing a dialog gives the focus back at once, while its picture fades over simulated
 * time. That is why several tests look both before and after advancing the clock.
 */
#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui_base/focus_trap.h"
#include "ui_component/init.h"
#include "ui_component/menu/context_menu.h"
#include "ui_component/root.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace ui_component::root;

namespace {

struct Content : View {
  // Empty at first, so the element "late" cannot take the focus and Tab passes it by. Once a test
  // sets it, "late" becomes the first stop of the window.
  FocusHandle late;
  Element render(Window&) override {
    auto more = div().id("late").size(40);
    if (late) more.track_focus(late).role(Role::Button);
    return column()
        .child(more)
        .child(div().id("first").size(40).focusable().role(Role::Button))
        .child(div().id("second").size(40).focusable().role(Role::Button));
  }
};

class WindowStateTest : public testing::Test {
 protected:
  WindowStateTest() {
    ui_component::init();
    ui_kit::open_window({.size = {400, 300}}, [](Window&) { return make_entity<Content>(); });
    desktop.settle();
  }

  /// A dialog with two buttons, named after `name`.
  uint64_t open(std::string name, LayerMotion motion = LayerMotion::Drop) {
    uint64_t id = 0;
    // Name and motion are captured by value because the layer goes on rendering after open has
    // returned.
    auto build = [name, motion](Window&) {
      return LayerContent{
          .motion = motion, .render = [name](const LayerPlace& place, Window&) {
            // Capturing by reference is enough here, as the helper is used only during this one
            // render.
            auto button = [&](const char* which) {
              return div().id(name + which).size(40).focusable().role(Role::Button);
            };
            return Element(ui_base::focus_trap::focus_trap(column()
                                                               .id(name)
                                                               .opacity(place.progress)
                                                               .child(button("-ok"))
                                                               .child(button("-cancel")),
                                                           place.focus));
          }};
    };
    // The id is set two callbacks deep and returned right after, which relies on both updates
    // running before they return.
    window().update([&](Window& it) {
      WindowState::of(it).update([&](WindowState& state) { id = state.open_layer(build, it); });
    });
    return id;
  }
  void close() { window().update(close_top_dialog); }
  // The window's root is a wrapper around the view, so the view has to be fetched through it.
  static Entity<Content> root_content(Window& it) {
    return it.root().as<ui_base::root::Root>()->content().as<Content>();
  }

  TestWindow window() { return desktop.window(); }
  std::string focused() {
    for (const auto& element : window().elements())
      if (element.access.focused) return element.path.substr(element.path.rfind('/') + 1);
    return "";
  }

  TestApp desktop;
};

TEST_F(WindowStateTest, TabGoesRoundTheWindowAndStaysInADialog) {
  window().press("tab");
  EXPECT_EQ(focused(), "first");
  window().press("tab tab");
  EXPECT_EQ(focused(), "first");
  open("save");
  // Opening puts the focus in the dialog but on neither button: the three steps go to ok, cancel
  // and ok again. Shift-Tab then goes round backwards to cancel.
  window().press("tab tab tab");
  EXPECT_EQ(focused(), "save-ok");
  window().press("shift-tab");
  EXPECT_EQ(focused(), "save-cancel");
}

TEST_F(WindowStateTest, AHeldTabMovesTheFocusOnce) {
  window().press("tab", 3);
  EXPECT_EQ(focused(), "first");
  window().press("tab");
  EXPECT_EQ(focused(), "second");
}

TEST_F(WindowStateTest, ClosingGivesTheFocusBackFromTheTop) {
  // Each layer has its own place to return to: "second" for the dialog save, and "save-ok" for the
  // dialog sure opened above it.
  window().press("tab tab");
  open("save");
  window().press("tab");
  open("sure");
  desktop.advance(300ms);
  close();
  EXPECT_EQ(focused(), "save-ok");
  EXPECT_TRUE(window().has("sure"));  // it still fades away
  // The dialog sure is still visible but already closed, so this call must pass over it and close
  // save.
  close();
  EXPECT_EQ(focused(), "second");
  desktop.advance(300ms);
  EXPECT_FALSE(window().has("sure") || window().has("save"));
  // With no dialog left, closing changes nothing and the focus stays put.
  close();
  EXPECT_EQ(focused(), "second");
}

TEST_F(WindowStateTest, TheFocusStaysOnTopWhateverDisappears) {
  window().press("tab tab");
  uint64_t lower = open("lower");
  window().press("tab");
  open("upper");
  window().press("tab");
  window().update([&](Window& it) {
    // Takes away the layer under the top one, so the focus must move neither now nor when the
    // fading ends.
    WindowState::of(it).update([&](WindowState& state) { state.close_layer(lower, it); });
  });
  EXPECT_EQ(focused(), "upper-ok");
  desktop.advance(300ms);
  EXPECT_EQ(focused(), "upper-ok");
  // What asks for the focus beneath a dialog has to wait for it.
  auto first = FocusHandle::create();
  // The handle belongs to the element "late", despite the variable's name. It is set in an update
  // of its own, before the one that asks for the focus.
  window().update(
      [&](Window& it) { root_content(it).update([&](Content& c) { c.late = first; }); });
  window().update([&](Window& it) { it.focus(first); });
  EXPECT_EQ(focused(), "upper-ok");
  // The waiting request wins over the place remembered when the dialogs opened, so the focus goes
  // to "late" and not back to "second".
  close();
  EXPECT_EQ(focused(), "late");
  window().press("tab");  // not into what fades away
  EXPECT_EQ(focused(), "first");
}

TEST_F(WindowStateTest, AMenuClosesWhenALayerOpens) {
  // The focus is on "second" when the menu opens. The dialog must remember that element and not
  // the menu entry, which is gone by the time the dialog closes.
  window().press("tab tab");
  window().update([](Window& it) {
    ui_component::menu::open_context_menu(
        {10, 10}, [](auto& menu, Window&) { menu.item({.label = "Copy"}); }, it);
  });
  ASSERT_TRUE(window().find(Role::MenuItem, "Copy"));
  open("save");
  EXPECT_FALSE(window().find(Role::MenuItem, "Copy"));
  window().press("tab");
  EXPECT_EQ(focused(), "save-ok");
  close();
  EXPECT_EQ(focused(), "second");
}

TEST_F(WindowStateTest, WithoutMotionADialogIsGoneAtOnce) {
  // Both ways of doing without motion are tried: a layer that asks for none, and a layer with the
  // default motion on a desktop set to reduced motion. Time is not advanced in either case.
  open("still", LayerMotion::None);
  close();
  EXPECT_FALSE(window().has("still"));
  desktop.set_reduced_motion(true);
  open("save");
  close();
  EXPECT_FALSE(window().has("save"));
}

struct Note : View {
  static constexpr int kOverlayRank = 1;
  explicit Note(Window&) {}
  Element render(Window&) override { return div().id("note").child("Saved"); }
};

// Asking for the overlay creates it, and asking again returns the same one. It then shows in the
// window although the content never mentions it.
TEST_F(WindowStateTest, AWindowHasEachOverlayOnce) {
  window().update([](Window& it) {
    EXPECT_EQ(WindowState::overlay<Note>(it), WindowState::overlay<Note>(it));
  });
  EXPECT_EQ(window().text("note"), "Saved");
}

}  // namespace
