#pragma once

#include <any>
#include <functional>
#include <initializer_list>
#include <optional>
#include <vector>

#include "framework/accessibility.h"
#include "framework/action.h"
#include "framework/element.h"
#include "framework/focus.h"
#include "framework/input.h"
#include "framework/keymap.h"
#include "framework/scroll.h"
#include "framework/style.h"

// The container: the element that nearly everything is made of. `div()` stacks its children,
// `row()` and `column()` line them up.
//
//   Element toolbar_button(SharedString icon, std::function<void()> press) {
//     return row().id(icon).size(28).center().radius(6)
//         .hover(style().background(black(0.07)))
//         .pressed(style().background(black(0.12)))
//         .focusable().role(Role::Button)
//         .child(svg(icon).size(16))
//         .on_click(press);
//   }

namespace framework {

/// What the system would do in a title bar. Elements on top that take the pointer come first.
enum class WindowArea : uint8_t { None, Drag, Close, Maximize, Minimize };

/// A drag that is under way inside the program.
struct DragPayload {
  std::any value;
  TypeId type = nullptr;
};

namespace detail {

/// The pointer has come over an element, or left it.
struct HoverChange {
  bool inside = false;
};
/// A ClickEvent of the middle or right button.
struct OtherClick : ClickEvent {};

/// Everything a container can react to; made only when something is set.
struct Interactivity {
  struct Listener {
    TypeId event = nullptr;  ///< of input.h, or one of those above
    Phase phase = Phase::Bubble;
    PointerButton button = PointerButton::None;  ///< None: any
    bool outside = false;                        ///< hears it when the pointer is elsewhere
    std::function<void(const void*, Window&)> run;
  };
  std::vector<Listener> listeners;

  /// `f` takes (const E&, Window&), only the event, or nothing.
  template <class E, class F>
  Listener& listen(F f) {
    auto run = [f = std::move(f)](const void* event, Window& window) mutable {
      call_with(f, *static_cast<const E*>(event), window);
    };
    return listeners.emplace_back(Listener{.event = type_id<E>(), .run = std::move(run)});
  }

  struct ActionEntry {
    Phase phase;
    TypeId type;
    std::function<void(const AnyAction&, Window&)> run;
  };
  std::vector<ActionEntry> actions;

  struct DropEntry {
    TypeId type;
    std::function<void(const std::any&, Window&)> drop;
    std::function<void(const std::any&, const MoveEvent&, const Bounds&, Window&)> move;
    std::optional<StyleBuilder> over;
  };
  std::vector<DropEntry> drops;
  DragPayload drag;
  std::function<Entity<View>(Point grabbed_at, Window&)> drag_view;

  std::optional<StyleBuilder> hover_style, pressed_style, focus_style, drag_style;
  struct GroupStyle {
    SharedString group;
    StyleBuilder style;
  };
  std::vector<GroupStyle> group_styles;
  SharedString group;

  std::function<Element(Window&)> tooltip;
  std::optional<KeyContext> key_context;
  FocusHandle focus;
  bool focusable = false;     ///< with a focus handle kept by element id
  bool contains_tab = false;  ///< Tab stays inside while the focus is here
  bool leaves_keys = false;   ///< what nobody hears here is for the window
  int tab_index = 0;
  bool tab_stop = true;
  bool blocks_pointer = false;
  bool ignores_pointer = false;
  WindowArea area = WindowArea::None;

  std::unique_ptr<AccessNode> access;
};

}  // namespace detail

struct ContainerNode;

/// The words for reacting. Listeners may take (event, window), only (event), or nothing.
template <class Self>
class Interactive {
 public:
  /// Hover, pressed, focus and click need the element to be the same one in the next frame: give
  /// elements in lists and conditions an id.
  Self id(ElementId id) { return self().set_id(std::move(id)), self(); }

  Self on_click(auto f) { return add<ClickEvent>(std::move(f)); }
  /// A click with the middle or right button.
  Self on_other_click(auto f) { return add<detail::OtherClick>(std::move(f)); }
  Self on_press(auto f) { return add<PressEvent>(std::move(f), PointerButton::Left); }
  Self on_press(PointerButton button, auto f) { return add<PressEvent>(std::move(f), button); }
  Self on_any_press(auto f) { return add<PressEvent>(std::move(f)); }
  Self on_release(auto f) { return add<ReleaseEvent>(std::move(f), PointerButton::Left); }
  Self on_release(PointerButton button, auto f) { return add<ReleaseEvent>(std::move(f), button); }
  Self on_move(auto f) { return add<MoveEvent>(std::move(f)); }
  Self on_wheel(auto f) { return add<WheelEvent>(std::move(f)); }
  Self on_pinch(auto f) { return add<PinchEvent>(std::move(f)); }
  Self on_touch(auto f) { return add<TouchEvent>(std::move(f)); }
  Self on_key_down(auto f) { return add<KeyDownEvent>(std::move(f)); }
  Self on_modifiers(auto f) { return add<ModifiersEvent>(std::move(f)); }
  Self capture_press(auto f) { return capture<PressEvent>(std::move(f)); }
  Self capture_key_down(auto f) { return capture<KeyDownEvent>(std::move(f)); }
  /// In the capture phase, when the pointer is not over this element.
  Self on_press_outside(auto f) { return outside<PressEvent>(std::move(f)); }
  /// `f(bool hovered, Window&)`
  Self on_hover(auto f) {
    return add<detail::HoverChange>(
        [f = std::move(f)](const detail::HoverChange& change, Window& window) mutable {
          detail::call_with(f, change.inside, window);
        });
  }

  /// A handler consumes the action; `window.propagate()` lets it go on outwards.
  template <class A, class F>
  Self on_action(F f, Phase phase = Phase::Bubble) {
    on().actions.push_back(
        {phase, type_id<A>(), [f = std::move(f)](const AnyAction& action, Window& window) mutable {
           detail::call_with(f, action.template as<A>(), window);
         }});
    return self();
  }
  template <class A, class F>
  Self capture_action(F f) {
    return on_action<A>(std::move(f), Phase::Capture);
  }
  Self key_context(KeyContext context) { return on().key_context = std::move(context), self(); }

  /// A place for the focus that the view keeps itself.
  Self track_focus(const FocusHandle& handle) { return on().focus = handle, self(); }
  /// A place for the focus that goes with the element's id. Enter and Space click it.
  Self focusable(bool value = true) { return on().focusable = value, self(); }
  Self tab_index(int index) { return on().tab_index = index, self(); }
  Self tab_stop(bool stops) { return on().tab_stop = stops, self(); }
  /// While the focus is inside, Tab does not leave.
  Self contain_tab() { return on().contains_tab = true, self(); }
  /// For what floats above the window's content: while the focus is inside, the keys and commands
  /// of the window work as they do without a focus.
  Self leave_keys() { return on().leaves_keys = true, self(); }

  Self hover(StyleBuilder style) { return on().hover_style = std::move(style), self(); }
  Self pressed(StyleBuilder style) { return on().pressed_style = std::move(style), self(); }
  /// When it has the focus and the last input came from the keyboard.
  Self focused(StyleBuilder style) { return on().focus_style = std::move(style), self(); }
  /// Names this element for `group_hover` inside it.
  Self group(SharedString name) { return on().group = std::move(name), self(); }
  Self group_hover(SharedString name, StyleBuilder style) {
    return on().group_styles.push_back({std::move(name), std::move(style)}), self();
  }

  /// Shown near the pointer after it rested here.
  Self tooltip(std::function<Element(Window&)> build) {
    return on().tooltip = std::move(build), self();
  }

  /// Starts with the first movement after a press. `view(Point grabbed_at, Window&)` makes what
  /// follows the pointer, an Entity of a View.
  template <class P, class F>
  Self drag(P payload, F view) {
    on().drag = {std::any(std::move(payload)), type_id<P>()};
    on().drag_view = [view = std::move(view)](Point at, Window& window) mutable -> Entity<View> {
      return detail::call_with(view, at, window);
    };
    return self();
  }
  /// The look of this element while it is dragged.
  Self dragged(StyleBuilder style) { return on().drag_style = std::move(style), self(); }
  /// `f(const P&, Window&)`. Only the innermost element that takes P gets the drop. Files from
  /// outside come as `DraggedFiles`.
  template <class P, class F>
  Self on_drop(F f) {
    drop_entry<P>().drop = [f = std::move(f)](const std::any& value, Window& window) mutable {
      detail::call_with(f, *std::any_cast<P>(&value), window);
    };
    return self();
  }
  /// `f(const P&, const MoveEvent&, const Bounds& of_this_element, Window&)`
  template <class P, class F>
  Self on_drag_move(F f) {
    drop_entry<P>().move = [f = std::move(f)](const std::any& value, const MoveEvent& event,
                                              const Bounds& bounds, Window& window) mutable {
      detail::call_with(f, *std::any_cast<P>(&value), event, bounds, window);
    };
    return self();
  }
  /// The look while a P is dragged over it.
  template <class P>
  Self drag_over(StyleBuilder style) {
    return drop_entry<P>().over = std::move(style), self();
  }

  /// Nothing beneath is hovered, pressed or scrolled through this element.
  Self block_pointer() { return on().blocks_pointer = true, self(); }
  /// The pointer reaches what lies beneath, but not this element and its children.
  Self ignore_pointer() { return on().ignores_pointer = true, self(); }
  Self window_area(WindowArea area) { return on().area = area, self(); }

  // Accessibility
  Self role(Role role) { return access().role = role, self(); }
  Self label(SharedString name) { return access().name = std::move(name), self(); }
  Self description(SharedString text) { return access().description = std::move(text), self(); }
  Self value_text(SharedString text) { return access().value = std::move(text), self(); }
  Self value_range(double value, double minimum, double maximum, double step) {
    auto& node = access();
    node.number = value, node.minimum = minimum, node.maximum = maximum, node.step = step;
    return self();
  }
  Self toggled(Toggled state) { return access().toggled = state, self(); }
  Self selected(bool value) { return access().selected = value, self(); }
  Self expanded(bool value) { return access().expanded = value, self(); }
  Self disabled(bool value = true) { return access().disabled = value, self(); }
  Self modal(bool value = true) { return access().modal = value, self(); }
  Self position_in_set(uint32_t position, uint32_t size) {
    return access().position_in_set = position, access().size_of_set = size, self();
  }
  /// Anything else of the node.
  template <class F>
  Self describe(F f) {
    return f(access()), self();
  }
  /// Increment, decrement and set value; a press is a click already.
  Self on_access_request(auto f) { return add<AccessRequest>(std::move(f)); }

 private:
  Self& self() { return static_cast<Self&>(*this); }
  detail::Interactivity& on() { return self().interactivity(); }
  AccessNode& access() {
    auto& node = on().access;
    if (!node) node = std::make_unique<AccessNode>();
    return *node;
  }
  template <class E, class F>
  Self add(F f, PointerButton button = PointerButton::None) {
    on().template listen<E>(std::move(f)).button = button;
    return self();
  }
  template <class E, class F>
  Self capture(F f) {
    on().template listen<E>(std::move(f)).phase = Phase::Capture;
    return self();
  }
  template <class E, class F>
  Self outside(F f) {
    auto& listener = on().template listen<E>(std::move(f));
    listener.phase = Phase::Capture;
    listener.outside = true;
    return self();
  }
  template <class P>
  detail::Interactivity::DropEntry& drop_entry() {
    auto& drops = on().drops;
    for (auto& entry : drops)
      if (entry.type == type_id<P>()) return entry;
    return drops.emplace_back(detail::Interactivity::DropEntry{type_id<P>()});
  }
};

/// A handle to a container of this frame: copying it copies no element.
class Container : public Styled<Container>, public Interactive<Container> {
 public:
  Container();

  Container child(Element child);
  Container children(std::vector<Element> children);
  template <class F>
  Container child_if(bool condition, F make) {
    return condition ? child(make()) : *this;
  }

  /// Scrolls by wheel and touch; the place is kept by id, or in the handle.
  Container scroll_x();
  Container scroll_y();
  Container track_scroll(const ScrollHandle& handle);

  /// `f(const Bounds&, Window&)` in each prepaint, when the bounds are known.
  Container on_layout(std::function<void(const Bounds&, Window&)> f);

  operator Element() const;
  Style& style_ref();
  detail::Interactivity& interactivity();
  void set_id(ElementId id);

 private:
  ContainerNode* node_;
};

/// Children one below the other, each as wide as the container.
Container div();
/// Children side by side, centred vertically.
Container row();
/// Children one below the other, with gaps and growing.
Container column();

}  // namespace framework
