#include "ui_component/menu/context_menu.h"

#include "ui_base/text_selection.h"
#include "ui_component/actions.h"
#include "ui_component/root.h"

namespace ui_component::menu {

using namespace framework;

namespace {

/// The window's context menu: at most one is open.
class ContextMenus : public View {
 public:
  static constexpr int kOverlayRank = 10;
  explicit ContextMenus(Window&) {}

  bool open(Point at, const FillMenu& fill, Window& window) {
    // Another menu that is open passes on whose focus it took.
    FocusHandle context = menu_ ? context_ : window.focused();
    auto menu = PopupMenu::make(fill, context, window);
    if (menu->is_empty()) return false;
    menu_ = menu;
    context_ = context;
    *at_ = {at, {}};
    layer_ = GlobalState::update([](GlobalState& state) { return state.register_overlay(); });
    dismissal_ = framework::subscribe<DismissEvent>(menu, listener([this] { close(); }));
    window.focus(menu->focus());
    // Something else may take the keys, such as a text that was refused: Escape would be for that.
    focus_ =
        window.on_focus_within(menu->focus(), [menu = menu.weak()](bool is_inside, Window& at) {
          if (!is_inside) menu.update([&](PopupMenu& it) { it.dismiss(at); });
        });
    notify();
    return true;
  }

  Element render(Window&) override {
    if (!menu_) return {};
    return ui_base::popup::PlacedOverlay{
        .content = menu_, .anchor = at_, .placement = {.margin = 4}};
  }

 private:
  using GlobalState = ui_base::global_state::GlobalState;

  void close() {
    menu_ = {};
    layer_.reset();
    notify();
  }

  Entity<PopupMenu> menu_;
  FocusHandle context_;
  std::shared_ptr<Bounds> at_ = std::make_shared<Bounds>();
  ui_base::global_state::OverlayToken layer_;
  Subscription dismissal_, focus_;
};

}  // namespace

bool open_context_menu(Point at, const FillMenu& fill, Window& window) {
  return root::WindowState::overlay<ContextMenus>(window).update(
      [&](ContextMenus& menus) { return menus.open(at, fill, window); });
}

namespace {

Point lower_corner(const Bounds& area) {
  return {area.left(), std::max(area.top(), area.bottom() - 1)};
}

Container open_by_key(Container area, std::shared_ptr<const FillMenu> fill,
                      std::function<Point()> place) {
  return area.on_action<::menu::ShowContextMenu>(
      [fill, place](const ::menu::ShowContextMenu&, Window& window) {
        if (!open_context_menu(place(), *fill, window)) window.propagate();
      });
}

/// `bounds` learns where the area stands.
Container with_menu(Container area, FillMenu fill, const std::shared_ptr<Bounds>& bounds,
                    std::function<Point()> by_key) {
  auto open = std::make_shared<FillMenu>(std::move(fill));
  area.on_layout([bounds](const Bounds& now, Window&) { *bounds = now; })
      .on_press(PointerButton::Right,
                [open](const PressEvent& event, Window& window) {
                  if (open_context_menu(event.position, *open, window)) window.stop_propagation();
                })
      .on_touch([open](const TouchEvent& event, Window& window) {
        // On text, a long touch selects.
        bool opens = event.is_hold && event.phase == GesturePhase::Began &&
                     !ui_base::text_selection::is_selectable_at(window, event.start);
        if (opens && open_context_menu(event.start, *open, window)) window.stop_propagation();
      });
  if (!by_key) by_key = [bounds] { return lower_corner(*bounds); };
  return open_by_key(area, open, std::move(by_key));
}

}  // namespace

Container with_context_menu(Container area, FillMenu fill, std::function<Point()> by_key) {
  return with_menu(area, std::move(fill), std::make_shared<Bounds>(), std::move(by_key));
}

Container RowMenus::row(Container row, bool is_selected, FillMenu fill) const {
  return with_menu(row, std::move(fill), is_selected ? selected_ : std::make_shared<Bounds>(), {});
}

Container RowMenus::list(Container list, FillMenu fill) const {
  return open_by_key(list, std::make_shared<FillMenu>(std::move(fill)),
                     [row = selected_] { return lower_corner(*row); });
}

}  // namespace ui_component::menu
