#pragma once

#include "pdf_engine/content/marks/mark.h"

namespace pdf_editor::content::marks {

/// How a note looks on its page: a leaf with a folded corner.
struct NoteIcon {
  Stroke leaf, fold;  ///< closed outlines
  Colour edge, back;  ///< around the leaf, and of its folded corner
  std::vector<Stroke> lines;
  Colour ink;
  static constexpr float edge_width = 1, line_width = 1.2f;
};
NoteIcon note_icon(Point middle, Colour colour);

}  // namespace pdf_editor::content::marks
