#pragma once

#include "pdf_engine/export/paragraphs.h"

namespace pdf_editor::exports {

/// A Word document of flowing paragraphs and headings.
class WordWriter {
 public:
  void add(PageContent page);
  /// The bytes of the file, or a library's message.
  Result<std::string, std::string> finish(std::string_view title);

 private:
  std::vector<std::vector<PackedLine>> pages_;
};

}  // namespace pdf_editor::exports
