#pragma once

#include <optional>
#include <vector>

#include "framework/window.h"
#include "ui_component/handler.h"

namespace ui::widgets {

/// A drop-down list: the choice in force, and below it all of them.
///   ChoiceList{.id = "zoom", .options = {tr("zoom.automatic"), ...}, .selected = 0,
///              .on_choose = [](size_t index) { ... }}
struct ChoiceList {
  framework::ElementId id;
  std::vector<SharedString> options;
  std::optional<size_t> selected = {};  ///< none when what is in force is not among them
  float width = 120;                    ///< at least
  SharedString name = {};               ///< for screen readers
  bool disabled = false;
  ui_component::Handler<size_t, framework::Window&> on_choose = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::widgets
