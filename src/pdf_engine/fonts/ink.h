#pragma once

#include <utility>
#include <vector>

#include "pdf_engine/fonts/letter_shape.h"

// Where letters have ink, to compare those of different fonts.

namespace pdf_editor::pdf::fonts {

struct Edge {
  LetterShape::Point from, to;
};

/// Curves as a few straight lines; each part of the letter closed.
std::vector<Edge> edges_of(const LetterShape& shape, float scale);

/// Where a line through a letter meets ink.
using Ink = std::vector<std::pair<float, float>>;

Ink ink_at(const std::vector<Edge>& edges, float y);

}  // namespace pdf_editor::pdf::fonts
