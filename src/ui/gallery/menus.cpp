/*
 * Shows popup menus standing open, dropped from buttons, and as context menus inside one another.
 * The fill functions describe the entries and are handed over as callbacks, so one of them can
 * serve several menus. Actions that the page handles write their name to last_, which the bottom
 * line shows after the repaint. The keys are bound before the first render, and the open menu is
 * made only in the second.
 */
#include "framework/elements.h"
#include "ui/gallery/gallery.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/menu/context_menu.h"
#include "ui_component/menu/dropdown_menu.h"

namespace gallery {
// These live in the global namespace gallery, not in ui::gallery. Within ui::gallery a plain
// gallery::Open would be looked up in ui::gallery, hence the leading :: at each use.
KELVO_ACTION(gallery, Open);
KELVO_ACTION(gallery, Save);
KELVO_ACTION(gallery, SaveAs);
KELVO_ACTION(gallery, Print);
}  // namespace gallery

namespace ui::gallery {

using namespace framework;
using namespace ui_component::menu;
using ui_component::button::Button;

namespace {

void fill_recent(PopupMenu& menu, Window&) {
  for (auto name : {"Annual report 2026.pdf", "Membership application.pdf", "Summer evenings.pdf"})
    menu.item({.label = SharedString(std::string(name))});
  menu.separator().item({.label = "Clear Menu"});
}

void fill_file(PopupMenu& menu, Window& window) {
  // Export is three levels deep: formats fills its submenu, and pictures the one inside that. The
  // lambdas capture nothing and use the window they are called with, so they stay valid after
  // fill_file() has returned.
  auto formats = [](PopupMenu& it, Window& at) {
    auto pictures = [](PopupMenu& inner, Window&) {
      inner.item({.label = "PNG"}).item({.label = "JPEG"}).item({.label = "TIFF"});
    };
    it.item({.label = "Word Document"}).submenu({.label = "Pictures"}, pictures, at);
  };
  menu.item({.label = "Open…", .icon = "icons/file-text.svg", .action = ::gallery::Open{}})
      .submenu({.label = "Open Recent", .icon = "icons/clock.svg"}, fill_recent, window)
      .separator()
      .item({.label = "Save", .icon = "icons/save.svg", .action = ::gallery::Save{}})
      .item({.label = "Save As…", .action = ::gallery::SaveAs{}})
      .submenu({.label = "Export"}, formats, window)
      .separator()
      .item({.label = "Print…", .icon = "icons/printer.svg", .action = ::gallery::Print{}})
      .item({.label = "Send by E-mail…", .icon = "icons/mail.svg"})
      .min_width(248);
}

void fill_zoom(PopupMenu& menu, Window&) {
  menu.item({.label = "Automatic"}).item({.label = "Fit Width", .checked = true}).separator();
  for (auto zoom : {"50 %", "75 %", "100 %", "150 %", "200 %"})
    menu.item({.label = SharedString(std::string(zoom))});
}

void fill_page(PopupMenu& menu, Window&) {
  menu.item({.label = "Duplicate", .icon = "icons/copy.svg"})
      .separator()
      .item({.label = "Delete", .icon = "icons/trash.svg", .danger = true});
}

void fill_many(PopupMenu& menu, Window&) {
  // A long list with a single tick far down, at Page 120.
  for (int i = 1; i <= 200; ++i)
    menu.item({.label = fmt::format("Page {}", i), .checked = i == 120});
}

class Menus : public View {
 public:
  explicit Menus(Window&) {
    // The keymap belongs to the application, not to the view. The static initialiser adds the keys
    // once, however many Menus are made; a plain call would add them again with each new view.
    static bool bound = [] {
      app().keymap().add({{"ctrl-o", ::gallery::Open{}},
                          {"ctrl-s", ::gallery::Save{}},
                          {"ctrl-shift-s", ::gallery::SaveAs{}},
                          {"ctrl-p", ::gallery::Print{}}});
      return true;
    }();
    (void)bound;
  }

  Element render(Window& window) override {
    // The listener keeps the bare pointer, so only strings that last may be passed, such as the
    // literals below.
    auto heard = [this](const char* what) {
      return listener([this, what] { last_ = what, notify(); });
    };
    // The focus handle is the one that open_menu() gives to its menu, which ties that menu to the
    // element with these action handlers.
    return page()
        .track_focus(focus_)
        .on_action<::gallery::Open>(heard("Open"))
        .on_action<::gallery::SaveAs>(heard("Save As"))
        .on_action<::gallery::Print>(heard("Print"))
        .child(section("Menu with submenu", div().height(220).child(open_menu(window))))
        .child(section("Drop-down menus", row()
                                              .gap(8)
                                              .child(dropdown("file", "File", fill_file))
                                              .child(dropdown("zoom", "Fit Width", fill_zoom))
                                              .child(dropdown("pages", "200 entries", fill_many))))
        .child(section("Context menus, one inside another", areas()))
        .child(div()
                   .text_color(palette().text_muted)
                   .child(last_.empty() ? SharedString("Nothing chosen yet")
                                        : SharedString("Chosen: " + last_)));
  }

 private:
  /// As it looks with its second entry selected.
  Element open_menu(Window& window) {
    // It takes two renders. In the first is_shown_ is false, so no menu is made, and the exchange
    // below sets the flag and asks for another frame. In the next the menu is made with entry 1,
    // "Open Recent", selected, counting from zero. Later renders reuse menu_ and ask for nothing.
    if (!menu_ && is_shown_) {
      menu_ = PopupMenu::make(fill_file, focus_, window);
      menu_.update([](PopupMenu& it) { it.select(1); });
    }
    // The commands are known once the page has been shown.
    if (!std::exchange(is_shown_, true)) window.request_animation_frame();
    // Until the menu exists an empty element stands in. The caller's box is 220 high either way,
    // so the sections below do not jump.
    return menu_ ? Element(row().child(menu_)) : Element();
  }

  Element dropdown(SharedString id, SharedString label, FillMenu fill) {
    // The button is built in a callback because its click handler comes from the menu's trigger.
    // The callback holds id and label by value, as it may run after this method has returned. The
    // suffix keeps the ids apart: "file" has the button "file-button".
    return DropdownMenu{.id = id,
                        .trigger =
                            [id, label](const DropdownMenu::Trigger& trigger) {
                              return Button{.id = id.str() + "-button",
                                            .label = label,
                                            .on_click = trigger.on_click};
                            },
                        .menu = std::move(fill)};
  }

  Element areas() {
    auto area = [](SharedString id, SharedString label) {
      return column()
          .id(id)
          .padding(12)
          .gap(8)
          .radius(8)
          .background(palette().card)
          .shadow({{.spread = 1, .color = palette().card_ring}})
          .child(label);
    };
    auto inner = with_context_menu(area("inner", "Page"), fill_page);
    // A fill function that adds no entry, for an area without a menu of its own inside one that
    // has entries.
    auto empty = with_context_menu(area("empty", "Nothing of its own"), [](PopupMenu&, Window&) {});
    // The outer area contains both others, so a click on "Page" lies within two areas with menus.
    return with_context_menu(area("outer", "File"), fill_file).width(360).child(inner).child(empty);
  }

  FocusHandle focus_ = FocusHandle::create();
  Entity<PopupMenu> menu_;
  bool is_shown_ = false;
  std::string last_;
};

}  // namespace

Page menus_page() {
  return {"menus", "Menus", [](Window& window) { return make_entity<Menus>(window); }};
}

}  // namespace ui::gallery
