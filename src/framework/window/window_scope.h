#pragma once

#include "framework/application/store.h"

namespace framework::detail {

/// An update on behalf of a window: entities made meanwhile, and by the effects, belong to it.
class WindowScope {
 public:
  explicit WindowScope(uint64_t window) { Store::get().current_window = window; }

 private:
  // The effects run when `update_` ends, before the window is put back.
  struct PutBack {
    uint64_t window = Store::get().current_window;
    ~PutBack() { Store::get().current_window = window; }
  } put_back_;
  UpdateScope update_;
};

}  // namespace framework::detail
