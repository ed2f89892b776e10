#pragma once

#include <optional>
#include <vector>

#include "pdf_engine/engine/saving/savable.h"
#include "pdf_engine/pdf/byte_chain.h"

namespace pdf_editor::save {

/// What goes into a file.
struct ComposedFile {
  pdf::ByteChain bytes;
  std::vector<uint32_t> order;  ///< the engine pages that it shows
  /// Those of them that were written anew; none: possibly all.
  std::optional<std::vector<uint32_t>> written_pages;
};

enum class WriteAnew : bool { WhenNeeded, Always };

/// The document as it is shown. What fits is added behind the bytes of its file, which takes a
/// moment however large that is, keeps signatures valid, and leaves out what was made and taken
/// back meanwhile. Otherwise the file is written anew, so that nothing of deleted pages, marks and
/// texts stays in it. It is protected as before, or as the document says.
Result<ComposedFile, engine::EngineError> compose_file(const SavableDocument& document,
                                                       WriteAnew anew = WriteAnew::WhenNeeded);

}  // namespace pdf_editor::save
