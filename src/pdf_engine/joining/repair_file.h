#pragma once

#include <string>

#include "pdf_engine/joining/join_pages.h"

namespace pdf_editor::joining {

struct RepairedFile {
  std::string pdf;  ///< protected as the damaged file was
  size_t pages = 0;
  size_t lost = 0;        ///< pages that could not be read
  size_t incomplete = 0;  ///< of `pages`
};

/// How many pages lack a part of what they draw, of those that can be read in a damaged file.
size_t count_incomplete(const InputFile& file);

/// Builds a new file of everything that can be read in a damaged one.
Result<RepairedFile, engine::EngineError> repair_file(std::string name, pdf::SourceBytes bytes,
                                                      std::string password = "");

}  // namespace pdf_editor::joining
