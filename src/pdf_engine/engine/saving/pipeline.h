#pragma once

#include <filesystem>

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::save {

/// How closely a written file is compared with the document before it counts.
enum class Comparison : uint8_t {
  EveryPage,   ///< what each page shows, which takes seconds for thousands of them
  PageNumber,  ///< for copies that are made while the user works: it opens and has as many pages
};

/// Writes the pages shown to `target`, which may be the document's own file, a new one or any
/// other. The document stays as it is. Changes that fit are appended to the bytes of the document's
/// file, which keeps its signatures valid; otherwise the file is written anew, under the same
/// password.
Result<void, engine::EngineError> write_document(const engine::EngineDocument& document,
                                                 const std::filesystem::path& target,
                                                 engine::KeepBackup backup,
                                                 Comparison comparison = Comparison::EveryPage);

/// The bytes of a file that holds these engine pages in this order.
Result<std::string, engine::EngineError> chosen_pages(const engine::EngineDocument& document,
                                                      const std::vector<uint32_t>& order);

/// The same as a file, checked as every written file is.
Result<void, engine::EngineError> write_pages(const engine::EngineDocument& document,
                                              const std::vector<uint32_t>& order,
                                              const std::filesystem::path& target);

}  // namespace pdf_editor::save
