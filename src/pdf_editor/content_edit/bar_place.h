#pragma once

#include <vector>

#include "framework/geometry.h"

namespace pdf_editor::content_edit {

/// What the bar beside an edited text has to do with, in pixels of the window.
struct BarSurroundings {
  framework::Bounds frame;               ///< around the edited text
  framework::Bounds view;                ///< the bar stays inside
  std::vector<framework::Bounds> texts;  ///< and whatever else must stay in sight
};

/// The nearest place where a bar of this size covers no text; `beside` is where it would stand next
/// to the frame. A page full of text loses lines far away from the frame, not those around it.
framework::Point clear_place(const framework::Bounds& beside, const BarSurroundings& around);

/// Whether a bar there covers neither the frame nor a text.
bool is_clear(const framework::Bounds& bar, const BarSurroundings& around);

}  // namespace pdf_editor::content_edit
