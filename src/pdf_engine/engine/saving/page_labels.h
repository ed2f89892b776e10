#pragma once

#include <optional>
#include <vector>

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::save {

/// Lets the labels of a file ("iv", "A-3") follow its pages into a new order. For each page shown,
/// `labelled_as` has the one whose label it gets; none for pages that were added since.
void write_page_labels(const pdf::Reader& reader,
                       const std::vector<std::optional<uint32_t>>& labelled_as,
                       pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::save
