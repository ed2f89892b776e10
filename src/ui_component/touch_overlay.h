#pragma once

#include "framework/container.h"
#include "ui_base/touch_selection.h"

namespace ui_component::touch_overlay {

/// The handles and the menu of what a finger has selected. Every window has one.
class TouchOverlay final : public framework::View {
 public:
  static constexpr int kOverlayRank = 5;
  explicit TouchOverlay(framework::Window&) {}

  framework::Element render(framework::Window& window) override;

 private:
  using Handle = ui_base::touch_selection::Handle;
  framework::Container handle(Handle which, const framework::Bounds& caret);
  static framework::Element menu(const ui_base::touch_selection::Ends& ends);
  void drag(Handle which, const framework::Bounds& caret, const framework::TouchEvent& event,
            framework::Window& window);

  std::optional<Handle> dragged_;
  framework::Point grabbed_;  ///< from the finger to the middle of the caret
};

}  // namespace ui_component::touch_overlay
