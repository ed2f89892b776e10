#pragma once

#include "pdf_engine/text_edit/layout.h"

namespace pdf_editor::text_edit {

double median(std::vector<double> values, double otherwise);

/// Words between two tabs, or all of a row without any. Only they make room for each other.
struct Part {
  size_t first, end;
};

/// Gaps up to this, in sizes of the font, stand inside of formulas.
constexpr double thin_gap = 0.19;

/// A Latin letter or digit beside one of another script: a little white may part them.
bool meet_two_scripts(const Word& a, const Word& b);
bool is_divided_at_end(const Row& row);

/// Between the words of a row: as they stand, or as they stood before the change.
double usual_gap_in(const Row& row, bool before);

}  // namespace pdf_editor::text_edit
