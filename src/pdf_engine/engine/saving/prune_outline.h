#pragma once

#include <vector>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::save {

/// Leaves only the bookmarks that lead to kept pages, and those above them. `kept` tells for each
/// page of the tree whether it stays.
void prune_outline(const pdf::Reader& reader, const pdf::PageTree& tree,
                   const std::vector<bool>& kept, pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::save
