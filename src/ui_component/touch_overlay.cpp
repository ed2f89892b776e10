/*
 * Draws the drag handles and the command menu for the current touch target, and passes the
 * finger's movement back to it. Each render asks the target for the ends of its selection, so no
 * positions are kept here except the grip of the finger. The state that lasts between frames is
 * which handle is held: drag sets it and asks for a new frame, and render hides the menu while it
 * is set or the content scrolls.
 */
#include "ui_component/touch_overlay.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui_base/popup.h"
#include "ui_component/theme/theme.h"

namespace ui_component::touch_overlay {

using namespace framework;
using ui_base::touch_selection::Command;
using ui_base::touch_selection::Ends;

namespace {

constexpr float kReach = 44;  // a finger is no pointer
constexpr float kKnob = 10, kStem = 2;

SharedString label_of(Command command) {
  switch (command) {
    case Command::Cut:
      return tr("menu.cut");
    case Command::Copy:
      return tr("menu.copy");
    case Command::Paste:
      return tr("menu.paste");
    case Command::SelectAll:
      return tr("menu.select_all");
  }
  return {};
}

}  // namespace

// Whether a handle is held decides what an event does: if the claim at the start is refused,
// nothing becomes held, and the later moves and the end do not reach the target.
void TouchOverlay::drag(Handle which, const Bounds& caret, const TouchEvent& event,
                        Window& window) {
  auto* target = ui_base::touch_selection::current(window);
  if (!target) return;
  // It may be replaced while it works.
  auto now = *target;
  switch (event.phase) {
    case GesturePhase::Began:
      if (!window.claim_gesture(entity_id())) return;
      dragged_ = which;
      // Keeps the caret from jumping to the finger. With its centre at (100, 50) and a touch at
      // (104, 70) this is (-4, -20), so a move to (134, 70) asks the target for (130, 50).
      grabbed_ = caret.center() - event.start;
      break;
    case GesturePhase::Moved:
      // What the target returns is held from now on, so it can change which handle the finger
      // moves. The handle that received the event matters only at the start.
      if (dragged_) dragged_ = now.move(*dragged_, event.position + grabbed_, window);
      break;
    default:
      // Every other phase ends the drag. The exchange clears the state before the call, so the
      // target is let go once per drag, and not at all if nothing was held.
      if (std::exchange(dragged_, std::nullopt)) now.let_go(window);
  }
  notify();
}

// The knob sits above the stem at the start and below it at the end. For a caret 20 high the area
// is 44 by 30, with the stem 21 and the knob 17 from its left.
Container TouchOverlay::handle(Handle which, const Bounds& caret) {
  bool is_start = which == Handle::Start;
  float knob_top = is_start ? 0 : caret.size.height;
  Hsla color = theme::Theme::global().colors.caret;
  auto area = div()
                  .id(is_start ? ElementId("touch-start") : ElementId("touch-end"))
                  .relative()
                  .size(kReach, caret.size.height + kKnob)
                  .block_pointer()
                  .on_press([](const PressEvent&, Window& it) {
                    it.prevent_default();  // the text keeps the focus, and what is selected
                    it.stop_propagation();
                  })
                  .on_touch(listener([this, which, caret](const TouchEvent& event, Window& it) {
                    drag(which, caret, event, it);
                  }))
                  .child(div()
                             .absolute()
                             .left((kReach - kStem) / 2)
                             .top(is_start ? kKnob : 0)
                             .size(kStem, caret.size.height)
                             .background(color))
                  .child(div()
                             .absolute()
                             .left((kReach - kKnob) / 2)
                             .top(knob_top)
                             .size(kKnob)
                             .radius(kKnob / 2)
                             .background(color));
  // Puts the stem over the caret. For a start caret at (100, 50) the area begins at (78, 40), so
  // the stem covers 99 to 101 across and begins at 50.
  return div().child(
      anchored({.position = Point{caret.left() - kReach / 2, caret.top() - (is_start ? kKnob : 0)},
                .margin = -kReach},
               area));
}

Element TouchOverlay::menu(const Ends& ends) {
  const auto& theme = theme::Theme::global();
  // If just one end has a place, it stands for both, and the menu is placed by that one alone.
  Bounds first = ends.start.value_or(ends.end.value_or(Bounds()));
  Bounds last = ends.end.value_or(first);
  auto bar = row()
                 .id("touch-menu")
                 .block_pointer()
                 .height(40)
                 .padding_x(4)
                 .radius(8)
                 .background(theme.colors.popover_background)
                 .text_color(theme.colors.popover_foreground)
                 .shadow(theme.popover_shadow());
  for (Command command : ends.commands)
    bar.child(row()
                  .id({"touch-command", static_cast<uint64_t>(command)})
                  .height(32)
                  .padding_x(12)
                  .radius(6)
                  .pressed(style().background(theme.pressed()))
                  .role(Role::Button)
                  .label(label_of(command))
                  .on_press([](const PressEvent&, Window& it) {
                    it.prevent_default();  // the text keeps the focus
                    it.stop_propagation();
                  })
                  .on_click([command](const ClickEvent&, Window& it) {
                    if (auto* target = ui_base::touch_selection::current(it)) {
                      // Copied first, because the command may replace the target that owns the
                      // function.
                      auto run = target->run;
                      run(command, it);
                    }
                  })
                  .child(label_of(command)));
  // The last line may end left of where the first begins, hence the minimum and maximum: a start
  // at 200 and an end at 50 still give a proper rectangle.
  auto selected = std::make_shared<Bounds>(
      Bounds::from_edges(std::min(first.left(), last.left()), first.top(),
                         std::max(first.right(), last.right()), last.bottom()));
  using namespace ui_base::popup;
  // Two different ends get a gap of 12 + 10 = 22, which clears the knob above the start; a lone
  // caret gets 8.
  return PlacedOverlay{.content = bar,
                       .anchor = selected,
                       .placement = {.side = OverlaySide::Top,
                                     .align = OverlayAlign::Center,
                                     .gap = first == last ? 8 : 12 + kKnob}};
}

Element TouchOverlay::render(Window& window) {
  auto* target = ui_base::touch_selection::current(window);
  auto ends = target ? target->ends(window) : std::nullopt;
  if (!ends) {
    // With no ends to show the drag is forgotten, so further moves of the finger do nothing.
    dragged_.reset();
    if (!target) return {};
    // Deferred, so that the selection is not taken down in the middle of rendering.
    window.defer([](Window& it) { ui_base::touch_selection::hide(it); });
    return {};
  }
  auto area = div().absolute();
  // Equal ends are a mere caret: it gets no handles but may still have a menu.
  bool is_range = ends->start != ends->end;
  bool is_at_rest = !dragged_ && !ui_base::touch_selection::is_scrolling(window);
  // At least one end must have a place, or the menu would be anchored to empty bounds.
  if (is_at_rest && !ends->commands.empty() && (ends->start || ends->end)) area.child(menu(*ends));
  auto add = [&](Handle which, const std::optional<Bounds>& caret) {
    // One that scrolls away while a finger holds it must still hear the finger.
    if (is_range && (caret || dragged_))
      area.child(handle(which, caret.value_or(Bounds())).opacity(caret ? 1 : 0));
  };
  add(Handle::Start, ends->start);
  add(Handle::End, ends->end);
  return area;
}

}  // namespace ui_component::touch_overlay
