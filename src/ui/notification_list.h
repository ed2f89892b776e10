#pragma once

#include <map>

#include "framework/window.h"
#include "ui/message_store.h"

namespace ui {

/// The messages and the running work of one window: piles at its edges, above dialogs. The pointer
/// or the focus opens them. Work stands at the lower edge.
class NotificationList : public framework::View {
 public:
  static constexpr int kOverlayRank = 5;  ///< menus lie above
  static constexpr Duration kComing = 400ms, kLeaving = 200ms;

  explicit NotificationList(framework::Window& window) : window_(window.id()) {}
  ~NotificationList() override;
  framework::Element render(framework::Window& window) override;

 private:
  using Place = Notice::Place;
  struct Pile {
    framework::FocusHandle focus = framework::FocusHandle::create();
    bool is_hovered = false;
  };
  bool is_here(const framework::WindowHandle& only) const {
    return !only.id() || only.id() == window_;
  }
  framework::Element works() const;
  framework::Element pile(Place place, float width, framework::Window& window);

  framework::WindowId window_;
  std::map<Place, Pile> piles_;
  bool is_held_ = false;
};

}  // namespace ui
