#pragma once

#include <functional>
#include <vector>

#include "framework/elements.h"

// Selecting text outside of text fields, across the views of a window, to copy it.

namespace ui_base::text_selection {

struct Link {
  size_t start = 0, end = 0;
  SharedString target;
  SharedString title = {};
  bool operator==(const Link&) const = default;
};

/// Text that can be selected. A drag goes on into the other texts of the window, in the order in
/// which they are painted; what is copied has them all.
///   SelectableText{.id = "answer", .text = answer}
struct SelectableText {
  framework::ElementId id;
  SharedString text;
  std::vector<framework::Highlight> looks = {};
  std::vector<Link> links = {};
  std::function<void(const Link&, framework::Window&)> on_link = {};
  SharedString separator = "\n";  ///< what copying puts between the text before and this one
  framework::EntityId view = {};  ///< see `View`

  framework::Element render(framework::Window& window) const;
};

/// Texts that scroll out of sight keep their part of a selection while their view is shown:
///   column().children(...).child(text_selection::shown(entity_id()))
framework::Element shown(framework::EntityId view);

/// What is selected in the window; empty if nothing is.
std::string selected_text(framework::Window& window);
void clear(framework::Window& window);
bool is_selectable_at(framework::Window& window, framework::Point position);

/// Selections stay within a layer: a dialog, or the window's own content (0). This one is in front.
void set_scope(framework::Window& window, uint64_t layer);
/// The texts in `content` belong to the layer.
framework::Element in_scope(uint64_t layer, framework::Element content);

/// Once for each window, above its content: hears the pointer.
framework::Element listener(framework::Window& window);

}  // namespace ui_base::text_selection
