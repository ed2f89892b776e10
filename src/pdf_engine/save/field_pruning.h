#pragma once

#include <vector>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::save {

/// Takes the fields out of the form that were only on pages that go. `kept` tells for each page of
/// the tree whether it stays. A form that cannot be read stays as it is.
void prune_removed_page_fields(const pdf::Reader& reader, const pdf::PageTree& tree,
                               const std::vector<bool>& kept,
                               pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::save
