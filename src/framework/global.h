#pragma once

#include <utility>

#include "framework/app.h"

// Globals: one value per type, for the whole application.
//
//   set_global(Theme::light());
//   const Theme& theme = global<Theme>();
//   update_global<Theme>([](Theme& theme) { theme.dark = true; });
//
// Setting and updating tell the observers when the current update ends, changed or not. A reference
// is good only until the next update.

namespace framework {

template <class T>
const T* find_global() {
  return static_cast<const T*>(app().global_slot(type_id<T>()).get());
}
template <class T>
bool has_global() {
  return find_global<T>() != nullptr;
}
template <class T>
const T& global() {
  const T* value = find_global<T>();
  if (!value) [[unlikely]]
    fatal("no global of type {}", type_id<T>()->name);
  return *value;
}
template <class T>
void set_global(T value) {
  // The observers run when this update ends, at once if there is none.
  detail::UpdateScope scope;
  app().global_slot(type_id<T>()) = std::make_shared<T>(std::move(value));
  app().notify_global(type_id<T>());
}
/// Runs `f(T&)` and returns its result. The value is made by `T()` if there is none yet.
template <class T, class F>
decltype(auto) update_global(F&& f) {
  detail::UpdateScope scope;
  auto& slot = app().global_slot(type_id<T>());
  if (!slot) {
    if constexpr (std::is_default_constructible_v<T>)
      slot = std::make_shared<T>();
    else
      fatal("no global of type {}", type_id<T>()->name);
  }
  std::shared_ptr<void> keep = slot;
  app().notify_global(type_id<T>());
  return f(*static_cast<T*>(keep.get()));
}
template <class T>
const T& global_or_make() {
  auto& slot = app().global_slot(type_id<T>());
  if (!slot) slot = std::make_shared<T>();
  return *static_cast<const T*>(slot.get());
}
/// `f()` after each change.
template <class T, class F>
Subscription observe_global(F f) {
  return app().observe_global(type_id<T>(), std::move(f));
}

}  // namespace framework
