#pragma once

#include "pdf_engine/joining/join_pages.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::joining {

/// Adds all readable pages of the files, with their fields, bookmarks and layers, to an existing
/// document.
/// The pages have `page_root` as their parent; it is for the caller to list them there.
Result<std::vector<pdf::Reference>, engine::EngineError> append_files(
    pdf::update::IncrementalUpdate& update, pdf::Reference page_root,
    std::span<const InputFile> files);

}  // namespace pdf_editor::joining
