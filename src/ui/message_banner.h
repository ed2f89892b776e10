#pragma once

#include "framework/element.h"
#include "ui/notice.h"

namespace ui {

/// One line that tells how something went, with a button for what to do about it.
struct MessageBanner {
  SharedString text;
  Notice::Tone tone = Notice::Tone::Hint;
  std::optional<Notice::Action> action = {};
  std::function<void()> on_close = {};  ///< without it there is no close button
  framework::Element render(framework::Window& window) const;
};

/// The program's present notice, over the bottom of the window. The last child of its content:
///   div().fill().child(...).child(NoticeBanner{})
struct NoticeBanner {
  float bottom = 16;
  framework::Element render(framework::Window& window) const;
};

}  // namespace ui
