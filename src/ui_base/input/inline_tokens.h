#pragma once

#include <functional>

#include "framework/element.h"
#include "ui_base/input/text.h"

namespace ui_base::input {

/// A part of a text that shows as a small element and stays whole: the caret never stands inside,
/// and deleting takes all of it. An edit that cuts it makes it plain text again.
struct InlineToken {
  TextRange range;
  SharedString kind, id;  ///< for the owner
  SharedString label;     ///< shown in place of the text
  bool operator==(const InlineToken&) const = default;
};

/// What the owner of an input does with its tokens. Nothing of it is needed.
struct TokenPresenter {
  std::function<framework::Element(const InlineToken&, bool is_selected)> render = {};
  std::function<void(const InlineToken&, const framework::Bounds&, framework::Window&)>
      on_activate = {};
  std::function<void(const InlineToken&, bool is_hovered, framework::Window&)> on_hover = {};
};

}  // namespace ui_base::input
