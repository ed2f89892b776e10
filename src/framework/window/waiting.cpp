#include "framework/held_input.h"
#include "framework/window/window_impl.h"

// Input that waits until what it is meant for is there.

namespace framework {
namespace {

/// Then a press is for what is in sight: the window must not seem to be dead.
constexpr Duration kPatience = 5s;

template <class... F>
struct Overloaded : F... {
  using F::operator()...;
};
template <class... F>
Overloaded(F...) -> Overloaded<F...>;

}  // namespace

std::shared_ptr<const WindowId> WindowImpl::hold_input() {
  if (auto hold = hold_.lock()) return hold;
  std::shared_ptr<const WindowId> hold(new WindowId(id_), [](const WindowId* id) {
    if (auto* window = detail::find_window(*id))
      static_cast<WindowImpl*>(window)->give_input_soon();
    delete id;
  });
  hold_ = hold;
  return hold;
}

bool WindowImpl::waits(Input event) {
  if (gives_input_ || (hold_.expired() && waiting_.empty() && !gives_input_soon_)) return false;
  const auto is_press = [](const Waiting& it) {
    return std::holds_alternative<PressEvent>(it.event) ||
           std::holds_alternative<ReleaseEvent>(it.event);
  };
  const bool only_moves = std::holds_alternative<MoveEvent>(event) ||
                          std::holds_alternative<LeaveEvent>(event) ||
                          std::holds_alternative<WheelEvent>(event);
  if (only_moves && std::ranges::none_of(waiting_, is_press)) return false;
  if (std::holds_alternative<PressEvent>(event) || std::holds_alternative<CloseRequest>(event))
    app_.executor()->post_at(app_.now() + kPatience, [&app = app_, id = id_, hold = hold_] {
      auto* window = app.find_window(id);
      if (!window || hold.expired() || hold.lock() != window->hold_.lock()) return;
      window->drop_waiting_keys();
      window->hold_.reset();
      window->give_input_soon();
    });
  waiting_.push_back({app_.now(), std::move(event)});
  return true;
}

void WindowImpl::give_input_soon() {
  if (!hold_.expired() || std::exchange(gives_input_soon_, true)) return;
  // As the platform itself tells it: outside of all updates.
  app_.platform().executor()->post([id = id_] {
    if (auto* window = detail::find_window(id)) static_cast<WindowImpl*>(window)->give_input();
  });
}

/// One event, and the next when all that it has started had its turn.
void WindowImpl::give_input() {
  gives_input_soon_ = false;
  if (!hold_.expired() || is_removed()) return;
  frame();  // it shows what has opened
  if (waiting_.empty()) return;
  Waiting next = std::move(waiting_.front());
  waiting_.pop_front();
  gives_input_ = true;
  input_time_ = next.time;
  std::visit(
      Overloaded{
          [&](const KeyDownEvent& it) {
            const auto& [modifiers, key, typed] = it.stroke;
            const bool types = !modifiers.control && !modifiers.alt && !modifiers.platform;
            if (!key_down(it) && types && !typed.empty()) commit_text(typed);
          },
          [&](const KeyUpEvent& it) { key_up(it); },
          [&](const ModifiersEvent& it) { modifiers(it); },
          [&](const std::string& it) { commit_text(it); }, [&](const PressEvent& it) { press(it); },
          [&](const ReleaseEvent& it) { release(it); }, [&](const MoveEvent& it) { move(it); },
          [&](const LeaveEvent&) { leave(); }, [&](const WheelEvent& it) { wheel(it); },
          [&](const CloseRequest&) {
            if (should_close()) remove();
          }},
      next.event);
  input_time_.reset();
  gives_input_ = false;
  give_input_soon();
}

void WindowImpl::drop_waiting_keys() {
  while (!waiting_.empty() && !std::holds_alternative<PressEvent>(waiting_.front().event) &&
         !std::holds_alternative<CloseRequest>(waiting_.front().event))
    waiting_.pop_front();
}

void WindowImpl::drop_held_input() {
  if (hold_.expired()) return;
  hold_.reset();
  waiting_.clear();
}

HeldInput::HeldInput(Window& window) : hold_(static_cast<WindowImpl&>(window).hold_input()) {}

void HeldInput::drop_keys() const {
  if (!hold_) return;
  WindowHandle(*hold_).update([](Window& it) { static_cast<WindowImpl&>(it).drop_waiting_keys(); });
}

void drop_held_input(Window& window) {
  static_cast<WindowImpl&>(window).drop_held_input();
}

}  // namespace framework
