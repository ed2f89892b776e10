#pragma once

#include "framework/container.h"

namespace ui_component {

/// One line of text. What is set on the result comes on top of its own look:
///   label({.text = "Total", .secondary = "12 items", .marks = query}).font_weight(600)
struct LabelText {
  SharedString text;
  SharedString secondary = {};  ///< stands behind it, muted
  SharedString marks = {};      ///< words that are marked wherever they occur, in any case
  bool marks_start_only = false;
  bool is_secret = false;  ///< a dot for each character, also for screen readers
  framework::ElementId id = {};
};
framework::Container label(const LabelText& label);

/// The places in `text` that say the same as `words`, as bytes. Places may overlap.
std::vector<std::pair<size_t, size_t>> places_of(std::string_view words, std::string_view text,
                                                 bool at_start_only = false);

}  // namespace ui_component
