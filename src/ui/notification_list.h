#pragma once

#include "framework/window.h"
#include "ui/message_store.h"

namespace ui {

/// The messages and the running work of one window: a pile at its lower edge, above dialogs. The
/// pointer or the focus opens it.
class NotificationList : public framework::View {
 public:
  static constexpr int kOverlayRank = 5;  ///< menus lie above
  static constexpr Duration kComing = 400ms, kLeaving = 200ms;

  explicit NotificationList(framework::Window& window) : window_(window.id()) {}
  ~NotificationList() override;
  framework::Element render(framework::Window& window) override;

 private:
  void look_at(bool hovered);

  framework::WindowId window_;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
  bool is_hovered_ = false;
  bool is_held_ = false;
};

}  // namespace ui
