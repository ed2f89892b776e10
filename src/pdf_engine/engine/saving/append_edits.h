#pragma once

#include <optional>
#include <vector>

#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/byte_chain.h"

namespace pdf_editor::save {

struct AppendedEdits {
  pdf::ByteChain bytes;
  std::vector<uint32_t> pages;  ///< the engine pages whose annotations changed
};

/// For a document that was only changed by ObjectEdits: the file as it was opened, and after it
/// what the edits come to. That takes a moment however large the file is, keeps signatures valid,
/// and leaves out what was made and taken back meanwhile. Nothing when the changes do not fit
/// there, or when a mark of an unsigned file was deleted, which must not stay in the old bytes.
std::optional<AppendedEdits> append_edits(const engine::EngineDocument& document,
                                          const std::vector<uint32_t>& order);

}  // namespace pdf_editor::save
