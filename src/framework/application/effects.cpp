#include <algorithm>

#include "framework/application/store.h"

namespace framework::detail {

Store& Store::get() {
  // Never destroyed: handles in static variables may go later than everything else.
  static Store* store = new Store;
  return *store;
}

void Store::begin_update() {
  expect(is_ui_thread(), "entities and windows may be used on the UI thread only");
  ++depth_;
}

void Store::end_update() {
  // The queue runs inside the outermost update, so that what it starts only adds to it.
  if (depth_ == 1) run_effects();
  --depth_;
  if (depth_ == 0 && listener_) listener_->settled();
}

void Store::queue(std::function<void()> effect) {
  UpdateScope scope;
  effects_.push_back(std::move(effect));
}

void Store::run_effects() {
  // Released entities go last: what they emitted still reaches its listeners.
  do {
    while (!effects_.empty()) {
      auto effect = std::move(effects_.front());
      effects_.pop_front();
      effect();
    }
  } while (destroy_released());
}

UpdateScope::UpdateScope() {
  Store::get().begin_update();
}

UpdateScope::~UpdateScope() {
  Store::get().end_update();
}

Subscription Watchers::add(const std::shared_ptr<Watchers>& list, TypeId event,
                           std::function<void(const void*)> run) {
  auto watcher = std::make_shared<Watcher>(Watcher{event, std::move(run)});
  list->watchers_.push_back(watcher);
  if (Store::get().is_updating())
    Store::get().queue([watcher] { watcher->active = true; });
  else
    watcher->active = true;
  return Subscription([list = std::weak_ptr(list), watcher = std::weak_ptr(watcher)] {
    auto gone = watcher.lock();
    if (!gone) return;
    gone->dropped = true;
    if (auto alive = list.lock()) std::erase(alive->watchers_, gone);
  });
}

void Watchers::call(TypeId event, const void* value) {
  // A copy: callbacks add and drop watchers, themselves too.
  auto now = watchers_;
  for (auto& watcher : now)
    if (watcher->event == event && watcher->active && !watcher->dropped) watcher->run(value);
}

bool Watchers::call_until(TypeId event, const void* value, FunctionRef<bool()> done) {
  auto now = watchers_;
  for (auto it = now.rbegin(); it != now.rend(); ++it) {
    auto& watcher = **it;
    if (watcher.event != event || !watcher.active || watcher.dropped) continue;
    watcher.run(value);
    if (done()) return true;
  }
  return false;
}

bool Watchers::has(TypeId event) const {
  return std::ranges::any_of(watchers_, [&](auto& watcher) { return watcher->event == event; });
}

}  // namespace framework::detail
