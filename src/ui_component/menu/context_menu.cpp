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
  Subscription dismissal_;
};

}  // namespace

bool open_context_menu(Point at, const FillMenu& fill, Window& window) {
  return root::WindowState::overlay<ContextMenus>(window).update(
      [&](ContextMenus& menus) { return menus.open(at, fill, window); });
}

Container with_context_menu(Container area, FillMenu fill, std::function<Point()> by_key) {
  auto bounds = std::make_shared<Bounds>();
  auto open = std::make_shared<FillMenu>(std::move(fill));
  return area.on_layout([bounds](const Bounds& now, Window&) { *bounds = now; })
      .on_press(PointerButton::Right,
                [open](const PressEvent& event, Window& window) {
                  if (open_context_menu(event.position, *open, window)) window.stop_propagation();
                })
      .on_touch([open](const TouchEvent& event, Window& window) {
        // On text, a long touch selects.
        bool opens = event.is_hold && event.phase == GesturePhase::Began &&
                     !ui_base::text_selection::is_selectable_at(window, event.start);
        if (opens && open_context_menu(event.start, *open, window)) window.stop_propagation();
      })
      .on_action<::menu::ShowContextMenu>(
          [open, bounds, by_key](const ::menu::ShowContextMenu&, Window& window) {
            const Point corner{bounds->left(), std::max(bounds->top(), bounds->bottom() - 1)};
            const Point at = by_key ? by_key() : corner;
            if (!open_context_menu(at, *open, window)) window.propagate();
          });
}

}  // namespace ui_component::menu
