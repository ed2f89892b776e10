#pragma once

#include <memory>

#include "framework/entity.h"

namespace framework {

class Window;

/// Stands for one place that can have the keyboard focus. An element shows where it is with
/// `track_focus(handle)`; it may be focused before it was ever shown.
class FocusHandle {
 public:
  struct Data;

  FocusHandle() = default;  ///< empty
  static FocusHandle create();

  explicit operator bool() const { return data_ != nullptr; }
  bool operator==(const FocusHandle&) const = default;

  /// Tab reaches only handles that are stops; a new one is none. Lower indexes come first.
  FocusHandle& tab_index(int index);
  FocusHandle& tab_stop(bool stops);
  int tab_index() const;
  bool is_tab_stop() const;

  void focus(Window& window) const;
  bool is_focused(const Window& window) const;
  /// The focus is here or inside, by the last frame.
  bool contains_focused(const Window& window) const;

  const std::shared_ptr<Data>& data() const { return data_; }
  explicit FocusHandle(std::shared_ptr<Data> data) : data_(std::move(data)) {}

 private:
  std::shared_ptr<Data> data_;
};

class WeakFocusHandle {
 public:
  WeakFocusHandle() = default;
  WeakFocusHandle(const FocusHandle& handle) : data_(handle.data()) {}
  FocusHandle upgrade() const { return FocusHandle(data_.lock()); }

 private:
  std::weak_ptr<FocusHandle::Data> data_;
};

}  // namespace framework
