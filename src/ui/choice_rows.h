#pragma once

#include <optional>
#include <vector>

#include "framework/window.h"
#include "ui_component/handler.h"

namespace ui::widgets {

/// One of a few choices that need explaining, each in a row. Arrow keys, Home and End choose too.
///   ChoiceRows{.id = "level",
///              .options = {{tr("compress.light"), tr("compress.light_about")}, ...},
///              .selected = level_, .on_choose = listener([this](size_t it) { choose(it); })}
/// The rows reach 8 pixels further out on both sides than their text.
struct ChoiceRows {
  struct Option {
    SharedString label;
    SharedString detail = {};
    SharedString icon = {};
  };
  framework::ElementId id;
  std::vector<Option> options;
  std::optional<size_t> selected = {};
  SharedString name = {};  ///< for screen readers
  ui_component::Handler<size_t, framework::Window&> on_choose = {};

  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::widgets
