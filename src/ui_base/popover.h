#pragma once

#include <functional>
#include <memory>
#include <optional>

#include "framework/window.h"
#include "ui_base/global_state.h"
#include "ui_base/popup.h"

namespace ui_base::popover {

/// Whether a popover is open, and where the focus was before. It is kept by the popover's id.
class PopoverState : public framework::Model {
 public:
  explicit PopoverState(bool open = false) : open_(open) {}

  bool is_open() const { return open_; }
  /// Opening takes the focus into the content, closing gives it back if it still is there.
  void set_open(bool open, framework::Window& window);
  /// Closes it when `content` emits DismissEvent.
  template <class V>
  void follow(const framework::Entity<V>& content) {
    dismissal_ = framework::subscribe<framework::DismissEvent>(
        content,
        listener([this] { window().update([this](framework::Window& it) { close(it); }); }));
  }
  /// For the content: as the user would close it.
  void close(framework::Window& window) { change(false, window); }
  /// The same for what the content calls later.
  std::function<void(framework::Window&)> closer() {
    return listener([this](framework::Window& it) { close(it); });
  }

  const framework::FocusHandle& focus() const { return focus_; }
  /// What had the focus before it opened.
  framework::FocusHandle restore_focus() const { return restore_focus_.upgrade(); }

 private:
  friend struct Popover;
  /// Takes the focus when what had it in the content is no longer there: keys such as Escape would
  /// be for the window behind.
  void keep_focus(framework::Window& window);
  /// By the user: the owner hears of it.
  void change(bool open, framework::Window& window);
  static void close_from_outside(const framework::Entity<PopoverState>& state,
                                 framework::Window& window);

  bool open_;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
  framework::WeakFocusHandle restore_focus_, inside_;
  global_state::OverlayToken layer_;
  framework::Subscription dismissal_;
  std::function<void(bool, framework::Window&)> on_open_change_;
};

/// What a trigger needs to know to draw itself.
struct Trigger {
  bool is_open = false;
  /// For the trigger's `on_click`, so that keys and screen readers open it too. The pointer does
  /// that when it presses.
  std::function<void(const framework::ClickEvent&, framework::Window&)> on_click;
  /// For several that take turns: the strip of menus.
  std::function<void(bool open, framework::Window&)> set_open;
};

/// Something that opens floating content beside it when it is pressed:
///   Popover{.id = "colour",
///           .trigger = [](const Trigger& it) { return colour_button().on_click(it.on_click); },
///           .content = [](PopoverState&, Window&) { return colours(); }}
/// Escape and a press outside close it.
struct Popover {
  framework::ElementId id;
  std::function<framework::Element(const Trigger&)> trigger;
  std::function<framework::Element(PopoverState&, framework::Window&)> content;
  popup::Placement placement = {};
  int priority = 100;  ///< above others
  framework::PointerButton button = framework::PointerButton::Left;
  bool close_on_outside_press = true;
  bool content_tracks_focus = false;  ///< it has an element for `PopoverState::focus`
  bool default_open = false;
  std::optional<bool> open = {};  ///< the owner decides, in every frame
  /// Only when the user opens or closes it.
  std::function<void(bool open, framework::Window&)> on_open_change = {};
  framework::Style style = {};  ///< of the box around the trigger

  framework::Element render(framework::Window& window);
};

}  // namespace ui_base::popover
