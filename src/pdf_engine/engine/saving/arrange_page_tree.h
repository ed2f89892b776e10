#pragma once

#include <vector>

#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::save {

/// Puts the pages `order` of the tree, and no others, into this order. `targets` are their objects,
/// which differ from those of the tree where one page takes another's place. Whole branches that
/// stay together are moved as they are, so that a page that moves costs a few objects, not
/// thousands.
void arrange_page_tree(const pdf::Reader& reader, const pdf::PageTree& tree,
                       const std::vector<uint32_t>& order,
                       const std::vector<pdf::Reference>& targets,
                       pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::save
