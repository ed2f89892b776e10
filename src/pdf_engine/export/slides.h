#pragma once

#include "pdf_engine/export/office_package.h"
#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// A presentation with a slide for each page: its picture, and over it the text to edit.
class SlideWriter {
 public:
  explicit SlideWriter(DrawText text) : text_(text) {}

  Result<void, std::string> add(const DrawnPage& page);
  Result<std::string, std::string> finish(std::string_view title);

 private:
  void add_frame(std::string_view title);

  DrawText text_;
  OfficePackage package_;
  double width_ = 0, height_ = 0;  ///< of all slides, in points
  int count_ = 0;
};

}  // namespace pdf_editor::exports
