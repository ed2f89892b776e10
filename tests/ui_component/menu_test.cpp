/*
 * Drives popup menus as a user would, with keys, presses, pointer moves and simulated time, and
 * checks what is open, focused or saved afterwards. The fixture opens one window whose view holds
 * two nested context-menu areas and a drop-down trigger, and a Save handler above them counts the
 * commands that arrive. The tests read the window back through its accessibility data: roles count
 * the open menus and names identify the entries. A test that needs another menu replaces the
 * view's fill callback, and notifies the view so that it renders with the new one.
 */
#include <gtest/gtest.h>

#include "framework/elements.h"
#include "framework/testing.h"
#include "ui_component/init.h"
#include "ui_component/menu/context_menu.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_component/theme/theme.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace ui_component::menu;

namespace test_menu {
KELVO_ACTION(test_menu, Save);
KELVO_ACTION(test_menu, Export);
}  // namespace test_menu

namespace {

// Three levels: Save, Export and Send at the root, Word and Pictures under Export, PNG under
// Pictures. The separators at both ends and the doubled one are deliberate input: they must
// neither take the first row nor count as entries. Nothing handles the action of Send, so that
// entry comes out disabled.
void fill_deep(PopupMenu& menu, Window& window) {
  auto formats = [](PopupMenu& it, Window& at) {
    auto pictures = [](PopupMenu& inner, Window&) { inner.item({.label = "PNG"}); };
    it.item({.label = "Word", .disabled = true}).submenu({.label = "Pictures"}, pictures, at);
  };
  menu.separator()
      .item({.label = "Save", .action = test_menu::Save{}})
      .separator()
      .separator()
      .submenu({.label = "Export"}, formats, window)
      .item({.label = "Send", .action = test_menu::Export{}})
      .separator();
}

/// A field that hears Save, and a drop-down menu at some corner.
struct Content : View {
  // The Save handler sits on the outermost element, so the command reaches it from the field as
  // well as from the trigger. The field lies inside the area and both have a context menu, while
  // the menu of plain stays empty, which leaves a right click there to the area.
  Element render(Window&) override {
    auto trigger = [](const DropdownMenu::Trigger& it) {
      return div().id("trigger").size(60, 20).focusable().role(Role::Button).on_click(it.on_click);
    };
    auto field =
        with_context_menu(div().id("field").size(40).focusable(), [](PopupMenu& menu, Window&) {
          menu.item({.label = "Save", .action = test_menu::Save{}});
        });
    auto plain = with_context_menu(div().id("plain").size(40), [](PopupMenu&, Window&) {});
    auto area = with_context_menu(row().id("area").child(field).child(plain),
                                  [](PopupMenu& menu, Window&) { menu.item({.label = "Area"}); });
    return div()
        .fill()
        .on_action<test_menu::Save>([this] { ++saved; })
        .child(area)
        .child(div().absolute().left(at.x).top(at.y).child(
            DropdownMenu{.id = "menu", .trigger = trigger, .menu = fill}));
  }
  Point at{200, 100};
  // Kept as a member so that a test can swap the menu. The trigger gets the new callback at the
  // next render, hence the notify after each change.
  FillMenu fill = fill_deep;
  int saved = 0;
};

class MenuTest : public testing::Test {
 protected:
  // The binding of ctrl-s is also where the menu finds the shortcut it shows beside Save. Settling
  // at the end gives the tests a rendered window to look into.
  MenuTest() {
    ui_component::init();
    app().keymap().add({{"ctrl-s", test_menu::Save{}}});
    content = ui_kit::open_window<Content>({.size = {600, 400}},
                                           [](Window&) { return make_entity<Content>(); });
    desktop.settle();
  }
  TestWindow window() { return desktop.window(); }
  // Gives the accessible name, not the id, and an empty string when nothing has the focus.
  std::string focused() {
    std::string name;
    for (const auto& element : window().elements())
      if (element.access.focused) name = element.access.name.str();
    return name;
  }
  std::optional<TestElement> entry(std::string_view name) {
    return window().find(Role::MenuItem, name);
  }
  // Each open level counts as one menu, so a root with one submenu gives 2.
  size_t menus() {
    return static_cast<size_t>(std::ranges::count_if(
        window().elements(), [](auto& it) { return it.access.role == Role::Menu; }));
  }

  TestApp desktop;
  Entity<Content> content;
};

TEST_F(MenuTest, ThreeLevelsByKeys) {
  // The field takes the focus, Tab goes on to the trigger because plain is not focusable, and
  // Enter opens the menu with its first entry focused.
  window().click("field").press("tab enter");
  EXPECT_EQ(focused(), "Save");
  window().press("down right");
  EXPECT_EQ(focused(), "Pictures");  // the first one is disabled
  window().press("right");
  EXPECT_EQ(focused(), "PNG");
  EXPECT_EQ(menus(), 3u);
  // Left closes one level only, whereas Escape below closes all three at once.
  window().press("left");
  EXPECT_EQ(focused(), "Pictures");
  window().press("right escape");
  EXPECT_EQ(menus(), 0u);
  window().press("enter");  // the trigger has the focus again
  EXPECT_EQ(menus(), 1u);
  window().press("up");
  EXPECT_EQ(focused(), "Export");  // round the end, past what nobody handles
}

TEST_F(MenuTest, StaysInTheWindowAtEveryEdge) {
  for (Point at : {Point{0, 0}, Point{540, 0}, Point{0, 380}, Point{540, 380}, Point{270, 190}}) {
    content.update([&](Content& it) { it.at = at; });
    content.notify();
    desktop.settle();
    // Opened by the pointer, the menu has no current entry yet: the first Down lands on Save, the
    // second on Export. Each Enter then opens a submenu, and the first one starts at Pictures
    // because Word is disabled.
    window().click("trigger").press("down down enter enter");
    ASSERT_EQ(menus(), 3u) << at.x << " " << at.y;
    Bounds view{{0, 0}, {600, 400}};
    // Hides the method of the same name for the rest of the loop body, so the count has to be
    // taken before this line.
    std::vector<Bounds> menus;
    for (const auto& element : window().elements())
      if (element.access.role == Role::Menu) menus.push_back(element.bounds);
    // The intersection equals the menu only if no part of it was cut off. A menu reaching to x =
    // 620 would come back ending at 600.
    for (const Bounds& menu : menus) EXPECT_EQ(menu.intersect(view), menu);
    // The submenu is shrunk first, so a slight overlap with the edge of its parent is accepted,
    // but covering the parent is not.
    EXPECT_FALSE(menus[1].expand(-5).intersects(menus[0]));
    window().press("escape");
  }
}

TEST_F(MenuTest, SendsCommandsToWhatHadTheFocus) {
  window().click("field").click("trigger");
  EXPECT_EQ(window().text("items/row-0"), "Save Ctrl+S");
  EXPECT_TRUE(entry("Send")->access.disabled);
  // Save is 1, Export 2 and Send 3: separators are left out and disabled entries are counted.
  EXPECT_EQ(entry("Send")->access.position_in_set, 3u);
  window().click(entry("Save")->bounds.center());
  EXPECT_EQ(content->saved, 1);
  EXPECT_EQ(menus(), 0u);
  // The shortcut works only if closing the menu left the focus somewhere below the Save handler.
  window().press("ctrl-s");
  EXPECT_EQ(content->saved, 2);
}

TEST_F(MenuTest, ClosesByAPressOutside) {
  window().click("trigger").click("trigger");
  EXPECT_EQ(menus(), 0u);
  window().click("trigger").hover("trigger");
  window().move_to(entry("Export")->bounds.center());
  EXPECT_EQ(menus(), 2u);
  // The press alone closes the submenu. The button is then let go away from Save, so no entry is
  // chosen, and the click out there closes the root menu.
  window().press_at(entry("Save")->bounds.center());  // in the menu around the submenu
  EXPECT_EQ(menus(), 1u);
  window().release_at({500, 350}).click({500, 350});
  EXPECT_EQ(menus(), 0u);
}

TEST_F(MenuTest, OnePressOpensAndChooses) {
  // The button stays down from here until it is released over Save, so one press both opens the
  // menu and chooses from it.
  window().press_at(window().bounds("trigger").center());
  desktop.advance(500ms);
  window().move_to(entry("Save")->bounds.center()).release_at(entry("Save")->bounds.center());
  EXPECT_EQ(content->saved, 1);
  EXPECT_EQ(menus(), 0u);
}

TEST_F(MenuTest, TheWayIntoASubmenuMayCrossOtherRows) {
  window().click("trigger").move_to(entry("Export")->bounds.center());
  // A point on the row of Send, 20 to the right of its centre, such as the pointer crosses on its
  // way from Export to the submenu.
  Point crossed = entry("Send")->bounds.center() + Point{20, 0};
  window().move_to(crossed);
  EXPECT_EQ(menus(), 2u);
  window().move_to(entry("Pictures")->bounds.center());
  desktop.advance(1s);
  EXPECT_EQ(menus(), 3u);
  // The same crossing again, but now the pointer rests on Send for a second, which ends the grace
  // given to a passing pointer and closes both submenus.
  window().move_to(entry("Export")->bounds.center()).move_to(crossed);
  desktop.advance(1s);
  EXPECT_EQ(menus(), 1u);  // it stayed there
}

TEST_F(MenuTest, ContextMenuOfTheInnermostAreaThatHasOne) {
  // The left click comes first to put the focus below the Save handler.
  window().click("field").right_click("field");
  EXPECT_TRUE(entry("Save"));
  EXPECT_FALSE(entry("Area"));
  window().press("down enter");
  EXPECT_EQ(content->saved, 1);
  window().right_click("plain");
  EXPECT_TRUE(entry("Area"));
  // The point lies in the field, which starts at the window's corner and is 40 wide and high.
  window().click({10, 5}, 1, PointerButton::Right);  // one takes the place of the other
  EXPECT_TRUE(entry("Save") && !entry("Area"));
  for (const char* key : {"shift-f10", "menu"}) {
    // Escape removes the menu left from the step before, so the entry found afterwards can only
    // come from this key.
    window().press("escape").press(key);
    EXPECT_TRUE(entry("Save")) << key;
  }
  window().update([](Window& it) { it.clear_focus(); });
  desktop.settle();
  EXPECT_EQ(menus(), 0u) << "what took the keys has them now";
}

TEST_F(MenuTest, FollowsLanguageAndThemeWhileOpen) {
  content.update([](Content& it) {
    // The labels are looked up inside the callbacks, so building the menu again is enough to
    // translate it. Text stored outside would stay in the old language.
    it.fill = [](PopupMenu& menu, Window& window) {
      auto inner = [](PopupMenu& it, Window&) { it.item({.label = tr("menu.save")}); };
      menu.submenu({.label = tr("menu.export")}, inner, window);
    };
  });
  content.notify();
  window().click("trigger").press("down right");
  foundation::set_language(foundation::Language::German);
  ui_component::theme::apply_theme_mode(ui_component::theme::ThemeMode::Dark);
  desktop.settle();
  EXPECT_EQ(focused(), tr("menu.save"));
  // Guards the line above, which would also hold if the language had never changed.
  EXPECT_NE(focused(), "Save");
  // The language is not set on the test desktop, so it is put back for the tests that follow.
  foundation::set_language(foundation::Language::English);
}

TEST_F(MenuTest, LongMenuOpensAtTheCheckedEntryWithinTwoFrames) {
  content.update([](Content& it) {
    it.fill = [](PopupMenu& menu, Window&) {
      for (int i = 0; i < 200; ++i)
        menu.item({.label = "Page " + std::to_string(i), .checked = i == 150});
    };
  });
  content.notify();
  desktop.settle();
  // Taken after settling, so the frame caused by the new menu is not counted against the limit of
  // two.
  auto before = window().frames();
  window().press_at(window().bounds("trigger").center());
  EXPECT_LE(window().frames() - before, 2u);
  Bounds checked = entry("Page 150")->bounds;
  EXPECT_TRUE(checked.top() > 0 && checked.bottom() < 400);
}

TEST_F(MenuTest, KeysBeginAtThePresentChoice) {
  content.update([](Content& it) {
    it.fill = [](PopupMenu& menu, Window&) {
      // Makes the checked entry the starting point. Keys focus Page 3 at once; after a click the
      // first Up goes from there to Page 2.
      menu.choices();
      for (int i = 0; i < 7; ++i)
        menu.item({.label = "Page " + std::to_string(i), .checked = i == 3});
    };
  });
  content.notify();
  desktop.settle();
  window().click("field").press("tab enter");
  EXPECT_EQ(focused(), "Page 3");
  window().press("escape").click("trigger").press("up");
  EXPECT_EQ(focused(), "Page 2");
}

TEST_F(MenuTest, LettersFindAnEntry) {
  content.update([](Content& it) {
    it.fill = [](PopupMenu& menu, Window&) {
      for (std::string_view country : {"Greece", "Germany", "Estonia", "Romania"})
        menu.item({.label = country});
    };
  });
  content.notify();
  desktop.settle();
  // The letters add up to one prefix: "g" alone would fit Greece, "ger" fits only Germany. Each
  // pause of two seconds below starts a new word.
  window().click("trigger").press("g e r");
  EXPECT_EQ(focused(), "Germany");
  desktop.advance(2s);
  // The comma makes the presses happen before the focus is read. From Germany "g" goes round to
  // Greece, and since "gi" and "gir" fit nothing, the focus stays there.
  EXPECT_EQ((window().press("g i r"), focused()), "Greece") << "no word of the list";
  desktop.advance(2s);
  EXPECT_EQ((window().press("r"), focused()), "Romania");
  desktop.advance(2s);
  EXPECT_EQ((window().press("g g"), focused()), "Germany") << "the same letter goes on";
}

TEST_F(MenuTest, ClosesWhenItsWindowIsLeft) {
  window().click("trigger");
  ASSERT_EQ(menus(), 1u);
  window().set_active(false);
  EXPECT_EQ(menus(), 0u);
}

}  // namespace
