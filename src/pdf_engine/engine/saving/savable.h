#pragma once

#include "pdf_engine/engine/engine_document.h"

namespace pdf_editor::save {

/// A document at one moment, with all that saving needs. Any thread may write it: the engine's own
/// goes on, and edits meanwhile do not touch it.
struct SavableDocument {
  engine::DocumentContent content;
  engine::DocumentSnapshot snapshot;
  std::shared_ptr<const engine::ReadFile> file;  ///< for the engine thread alone
  uint64_t revision = 0;
  uint32_t page_count = 0;                 ///< of the pages in `content.bytes`
  std::optional<std::string> password;     ///< opens them
  std::optional<engine::FileStamp> stamp;  ///< of its file when it was opened or last saved
  bool saved_here = false;                 ///< the file is what this program wrote
  std::optional<engine::ChangedProtection> protection;
  std::optional<std::string> file_password;  ///< opens what is written
  bool has_signatures = false;               ///< that are not lost already
  bool bytes_are_signed = false;             ///< even if a save has broken the signatures since
  bool keeps_signatures = true;              ///< a promise: the user has seen it
  bool is_redacted = false;                  ///< no copy of the old file shall stay
  bool has_typed = false;                    ///< also what is still being typed

  static SavableDocument of(const engine::EngineDocument& document,
                            engine::DocumentSnapshot snapshot);
  /// The engine pages in the order shown.
  std::vector<uint32_t> order() const;
};

}  // namespace pdf_editor::save
