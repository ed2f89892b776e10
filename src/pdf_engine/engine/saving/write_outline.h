#pragma once

#include <optional>
#include <string>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::save {

/// `file`, which is the content's with or without further changes, with the content's own outline
/// added as an update. Bookmarks that the file has already keep their objects, with their targets,
/// unless these were changed, and whatever else stands there.
Result<pdf::SourceBytes, engine::EngineError> write_outline(
    const pdf::SourceBytes& file, const std::optional<std::string>& password,
    const engine::DocumentContent& content);

}  // namespace pdf_editor::save
