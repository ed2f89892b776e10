#pragma once

#include <vector>

#include "pdf_engine/redaction/area.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::redact {

/// One piece of a path, from one "m" or "re" to the next: its operators and its points.
struct Outline {
  std::vector<pdf::Span> spans;
  std::vector<content::walk::PathPart> parts;

  pdf::Rect box() const;  ///< without the width of its line
};
std::vector<Outline> outlines_of(const content::walk::Path& path);

/// The same outline without the corners and bends that lie under an area. There it becomes a
/// straight line from edge to edge, so outside of the areas nothing changes, whatever is filled,
/// drawn or clipped with it. False when there was nothing to hide. Without parts, all of it lay
/// there.
bool cut_outline(Outline& outline, const Areas& areas);

/// The operators that build the parts in a stream, whose space `matrix` takes to the page.
std::string write_outline(const Outline& outline, const content::Matrix& matrix);

}  // namespace pdf_editor::redact
