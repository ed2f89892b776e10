#pragma once

#include "framework/element.h"

namespace ui {

/// What is wrong, in words and with an icon: at its field, or above the buttons.
struct ErrorLine {
  SharedString text;
  framework::Element render(framework::Window& window) const;
};

/// What the user should know before going on.
struct WarningLine {
  SharedString text;
  framework::Element render(framework::Window& window) const;
};

/// The last child of a box with a control and what is said about it: when Tab reaches the control,
/// all of the box comes into view.
framework::Element shows_whole_box();

/// A control with its label above it, and below it a hint or what is wrong:
///   Field{.label = tr("protect.repeat"), .control = Input{...}, .error = mismatch()}
struct Field {
  SharedString label;
  framework::Element control;
  SharedString hint = {};
  SharedString error = {};  ///< in place of the hint
  framework::Element render(framework::Window& window) const;
};

}  // namespace ui
