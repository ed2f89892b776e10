#pragma once

#include <functional>
#include <memory>
#include <type_traits>

#include "framework/entity.h"

namespace ui_component {

/// What a component calls when something happens. It is made of any function that takes the
/// arguments, the first few of them, or none:
///   Button{.id = "save", .label = "Save", .on_click = listener([this] { save(); })}
template <class... Args>
class Handler {
 public:
  Handler() = default;
  template <class F>
    requires(!std::is_same_v<std::decay_t<F>, Handler>)
  Handler(F f) {
    if constexpr (requires { static_cast<bool>(f); })
      if (!static_cast<bool>(f)) return;
    run_ = [f = std::make_shared<F>(std::move(f))](Args... args) {
      framework::detail::call_with(*f, std::forward<Args>(args)...);
    };
  }
  explicit operator bool() const { return static_cast<bool>(run_); }
  void operator()(Args... args) const {
    if (run_) run_(std::forward<Args>(args)...);
  }

 private:
  std::function<void(Args...)> run_;
};

}  // namespace ui_component
