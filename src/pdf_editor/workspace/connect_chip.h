#pragma once

#include "framework/window.h"

namespace pdf_editor::workspace {

/// Tells in the title bar that AI Connect is on, and who uses it. A press leads to its settings.
struct ConnectChip {
  SharedString label;
  framework::Hsla color;
  bool with_label = true;

  /// Nothing while AI Connect is off.
  static std::optional<ConnectChip> now();
  float width(framework::Window& window) const;
  framework::Element render(framework::Window& window) const;
};

}  // namespace pdf_editor::workspace
