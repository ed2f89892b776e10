#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "framework/element.h"
#include "framework/focus.h"
#include "framework/geometry.h"
#include "framework/path.h"

namespace ui::components::tour {

struct TourStep {
  SharedString anchor;  ///< the name of what it explains
  SharedString title;
  SharedString body;
};

/// The tour has ended.
struct TourFinished {
  bool skipped = false;
};

/// Makes an element one that a tour can point to:
///   row().id("sidebar").on_layout(tour::anchor("sidebar"))
std::function<void(const framework::Bounds&, framework::Window&)> anchor(SharedString name);

/// Explains the parts of a window one after the other: all but the part is dimmed, a card beside it
/// tells about it. Its owner shows it anywhere in the window. Steps wait until their part is shown.
class Tour final : public framework::View {
 public:
  /// Takes the focus until it ends.
  void start(std::vector<TourStep> steps, framework::Window& window);
  bool is_running() const { return !steps_.empty(); }

  void next(framework::Window& window);
  void back();
  void skip(framework::Window& window) { finish(true, window); }

  framework::Element render(framework::Window& window) override;

 private:
  void finish(bool skipped, framework::Window& window);
  framework::Element explain(const framework::Bounds& part, framework::Size window);
  framework::Element card(framework::Point at);

  std::vector<TourStep> steps_;  ///< none while no tour runs
  size_t current_ = 0;
  framework::FocusHandle focus_ = framework::FocusHandle::create();
  framework::FocusHandle return_focus_;

  // What darkens the window is kept while it stays the same.
  std::shared_ptr<const framework::PathShape> shade_;
  framework::Bounds hole_;
  framework::Size window_size_;
};

/// Where the card goes beside a part of the window.
framework::Point place_card(const framework::Bounds& part, framework::Size window);

}  // namespace ui::components::tour
