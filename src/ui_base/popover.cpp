/*
 * Opens and closes floating content beside a trigger and moves the keyboard focus along with it.
 * Rendering fetches the state kept under the popover's id, brings it in line with the owner's
 * `open`, and returns the trigger's box alone or, when open, a popup of box and panel. What the
 * user does goes through `change`, which calls `set_open` and then tells the owner; the owner's
 * own value goes straight to `set_open` and is not reported back.
 */
#include "ui_base/popover.h"

#include "ui_base/actions.h"

namespace ui_base::popover {

using namespace framework;
using global_state::GlobalState;

void PopoverState::set_open(bool open, Window& window) {
  if (open == open_) return;
  open_ = open;
  if (open) {
    // Read before the focus moves below, or the content's own handle would be remembered as the
    // place to return to.
    restore_focus_ = window.focused();
    layer_ = GlobalState::update([](GlobalState& state) { return state.register_overlay(); });
    window.focus(focus_);
  } else {
    layer_.reset();
    dismissal_ = {};
    // Whoever has taken the focus elsewhere meanwhile keeps it.
    if (window.contains_focus(focus_) || !window.focused()) {
      // Empty when the remembered handle no longer exists; the focus is then cleared rather than
      // left in closed content.
      if (FocusHandle before = restore_focus())
        window.focus(before);
      else
        window.clear_focus();
    }
    restore_focus_ = {};
  }
  notify();
}

void PopoverState::change(bool open, Window& window) {
  if (open == open_) return;
  set_open(open, window);
  // Calls a copy, so the function stays alive while it runs even if `on_open_change_` is replaced
  // meanwhile.
  if (auto tell = on_open_change_) tell(open, window);
}

// Remembers the focused handle while it lies in the content. If that same handle still has the
// focus but is no longer inside, the panel takes over; a focus that went anywhere else is left
// alone.
void PopoverState::keep_focus(Window& window) {
  const FocusHandle focused = window.focused();
  if (!open_ || !focused) return;
  if (window.contains_focus(focus_))
    inside_ = focused;
  else if (focused == inside_.upgrade())
    window.focus(focus_);
}

Element Popover::render(Window& window) {
  auto state = window.keyed_entity<PopoverState>(id, default_open);
  state.update([&](PopoverState& it) { it.on_open_change_ = on_open_change; });
  if (open && *open != state->is_open())
    state.update([&](PopoverState& it) { it.set_open(*open, window); });

  bool is_open = state->is_open();
  // Acts only if the state is still the one this frame was drawn with: drawn open, then closed by
  // an outside press, it is not opened again by the same press on the trigger.
  auto toggle = [state, is_open](Window& it) {
    state.update([&](PopoverState& popover) {
      // A press outside of the content may have closed it a moment ago.
      if (popover.is_open() == is_open) popover.change(!is_open, it);
    });
  };
  // The press has already toggled for the pointer; counting its click too would undo that.
  auto by_click = [toggle](const ClickEvent& event, Window& it) {
    if (event.source != ClickEvent::Source::Pointer) toggle(it);
  };

  auto set = [state](bool now, Window& it) {
    state.update([&](PopoverState& popover) { popover.change(now, it); });
  };

  auto box = div()
                 .id(id)
                 .key_context("Popover")
                 .refine(style)
                 .on_action<ui::Confirm>([toggle](const ui::Confirm&, Window& it) { toggle(it); })
                 .on_press(button,
                           [toggle](const PressEvent& event, Window& it) {
                             it.stop_propagation();
                             // The pointer may have opened it already: its content has the focus.
                             it.prevent_default();
                             // Who double-clicks everything means it once.
                             if (event.click_count == 1) toggle(it);
                           })
                 .child(trigger({.is_open = is_open, .on_click = by_click, .set_open = set}));
  if (!is_open) return box;
  window.defer([state](Window& it) {
    state.update([&](PopoverState& popover) { popover.keep_focus(it); });
  });

  auto panel = div()
                   .id("content")
                   .key_context("PopoverContent")
                   .contain_tab()
                   .on_action<ui::Cancel>([state](const ui::Cancel&, Window& it) {
                     state.update([&](PopoverState& popover) { popover.change(false, it); });
                   })
                   .child(state.update([&](PopoverState& it) { return content(it, window); }));
  // `set_open` focuses this handle, so either the panel or an element in the content has to carry
  // it.
  if (!content_tracks_focus) panel.track_focus(state->focus());
  if (close_on_outside_press)
    panel.on_press_outside([state](const PressEvent& event, Window& it) {
      // The end of a double click is where its beginning has opened the panel.
      if (event.click_count == 1) PopoverState::close_from_outside(state, it);
    });
  return popup::Popup{
      .container = box, .content = panel, .placement = placement, .priority = priority};
}

void PopoverState::close_from_outside(const Entity<PopoverState>& state, Window& window) {
  auto close = [state](Window& it) {
    state.update([&](PopoverState& popover) {
      // Asked when the closure runs, not when it is made: if the overlay above has closed by then,
      // this one closes too, otherwise it stays.
      bool is_top = !GlobalState::current().has_overlay_above(popover.layer_);
      if (popover.is_open() && is_top) popover.change(false, it);
    });
  };
  // What lies above hears the same press and may close first.
  if (GlobalState::current().has_overlay_above(state->layer_))
    window.defer(close);
  else
    close(window);
}

}  // namespace ui_base::popover
