#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "foundation/job_control.h"
#include "pdf_engine/joining/join_pages.h"

// Joining files of the user's: what the merge window, assistants and batches call.

namespace pdf_editor::joining {

struct FileToJoin {
  std::filesystem::path path;
  std::string password = {};
};

/// What can be said about a file before it is joined.
struct FileFacts {
  uint32_t pages = 1;
  uint32_t lost_pages = 0;         ///< that a damaged file has no more
  uint32_t width = 0, height = 0;  ///< of a picture, in pixels
  bool is_signed = false;          ///< its signatures are not valid in a joined file
  bool is_picture() const { return width > 0; }
};

/// Fails as joining would: for files that are damaged, and for those that their owner does not let
/// others take pages from, unless the password is the owner's.
Result<InputFile, engine::EngineError> read_file(const FileToJoin& file);
Result<FileFacts, engine::EngineError> examine_file(const FileToJoin& file);

/// The bytes of a new document with all pages of the files, one after another.
Result<std::string, engine::EngineError> merge_files(const std::vector<FileToJoin>& files,
                                                     const JobControl& job = {});

}  // namespace pdf_editor::joining
