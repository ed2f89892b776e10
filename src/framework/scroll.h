#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "framework/geometry.h"

namespace framework {

/// Where a scrolled area stands. Offsets are 0 at the start and negative further on.
class ScrollState {
 public:
  virtual ~ScrollState() = default;
  virtual Point offset() const = 0;
  /// Kept within the content when the area is laid out next.
  virtual void set_offset(Point offset) = 0;
  virtual Point max_offset() const = 0;  ///< how far it can go, as positive numbers
  virtual Bounds viewport() const = 0;   ///< in the window, by the last layout
};

/// A scrolled area, its scrollbar and whoever moves it share one of these. Other things that
/// scroll, such as lists, hand out their own state as a ScrollHandle.
class ScrollHandle {
 public:
  ScrollHandle();  ///< of a scrolling container, see `Container::track_scroll`
  explicit ScrollHandle(std::shared_ptr<ScrollState> state) : state_(std::move(state)) {}

  Point offset() const { return state_->offset(); }
  void set_offset(Point offset) const { state_->set_offset(offset); }
  Point max_offset() const { return state_->max_offset(); }
  Bounds viewport() const { return state_->viewport(); }
  void scroll_to_top() const { set_offset({}); }

  /// For scrolling containers and uniform lists: scrolls as little as needed, in the next frame.
  void show_child(size_t index) const;

  const std::shared_ptr<ScrollState>& state() const { return state_; }
  bool operator==(const ScrollHandle&) const = default;

 private:
  std::shared_ptr<ScrollState> state_;
};

/// The state behind the handle of a scrolling container or uniform list.
struct ContainerScroll : ScrollState {
  Point place;
  Point limit;
  Bounds view;
  std::optional<size_t> wanted_child;

  Point offset() const override { return place; }
  void set_offset(Point offset) override { place = offset; }
  Point max_offset() const override { return limit; }
  Bounds viewport() const override { return view; }
};

}  // namespace framework
