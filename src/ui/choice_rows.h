#pragma once

#include <optional>
#include <vector>

#include "framework/container.h"
#include "framework/window.h"
#include "ui_component/handler.h"

namespace ui::widgets {

/// What choices lie in below one another. It has the focus, and takes the keys for all of them.
framework::Container choice_column(framework::ElementId id, SharedString name,
                                   const framework::FocusHandle& focus,
                                   std::optional<size_t> selected, size_t count,
                                   ui_component::Handler<size_t, framework::Window&> on_choose);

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
