#pragma once

#include <optional>
#include <string>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::save {

/// The file with these bookmarks, added as an update. Bookmarks that the file has already keep
/// their objects, with their targets and whatever else stands there. `pages` are the pages that new
/// ones may lead to, with their places in the file.
Result<pdf::SourceBytes, engine::EngineError> write_outline(
    const pdf::SourceBytes& file, const std::optional<std::string>& password,
    const std::vector<engine::OutlineItem>& items, const std::vector<engine::PageEntry>& pages);

}  // namespace pdf_editor::save
