#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

#include "pdf_engine/engine/engine.h"
#include "pdf_engine/engine/engine_document.h"
#include "pdf_engine/pdf/byte_chain.h"

namespace pdf_editor::save {

/// Looks at a written file before it may take the old one's place.
using FileCheck =
    std::function<Result<void, engine::EngineError>(const std::filesystem::path& written)>;

struct WriteOptions {
  engine::KeepBackup backup = engine::KeepBackup::No;
  /// The target as it was when the user decided to replace it, or that there was none. What another
  /// program has written there since is not replaced: `ChangedOutside`.
  struct Seen {
    std::optional<engine::FileStamp> stamp;
  };
  std::optional<Seen> replaces = {};
};

/// The one way in which a PDF reaches a user's path: it is written beside the target, read back,
/// checked, and only then takes its place. Until then the target is as it was; a failure leaves
/// nothing behind.
Result<void, engine::EngineError> write_checked(const std::filesystem::path& target,
                                                const pdf::ByteChain& bytes, const FileCheck& check,
                                                const WriteOptions& options = {});

/// The same for files of other kinds, which nobody checks.
Result<void, engine::EngineError> write_file_atomically(const std::filesystem::path& target,
                                                        std::string_view bytes);

}  // namespace pdf_editor::save
