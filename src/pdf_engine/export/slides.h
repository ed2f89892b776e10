#pragma once

#include <map>
#include <optional>
#include <string>

#include "foundation/hash.h"
#include "pdf_engine/export/office_package.h"
#include "pdf_engine/export/page_content.h"
#include "pdf_engine/fonts/font_names.h"

namespace pdf_editor::exports {

/// A font as office programs are to look for it.
struct OfficeFont {
  std::string family;
  std::optional<pdf::fonts::GenericClass> common;  ///< set for those that everybody has
};

/// A presentation with a slide for each page: its picture, and over it the text to edit.
class SlideWriter {
 public:
  explicit SlideWriter(DrawText text) : text_(text) {}

  Result<void, std::string> add(const DrawnPage& page);
  Result<std::string, std::string> finish(std::string_view title);

 private:
  void add_frame(std::string_view title);

  const OfficeFont& office_font(const PageContent& page, const Letter& letter);

  DrawText text_;
  std::map<std::string, OfficeFont> fonts_;     ///< by their names in the document
  std::map<foundation::Sha256, int> pictures_;  ///< with the number of their file
  OfficePackage package_;
  double width_ = 0, height_ = 0;  ///< of all slides, in points
  int count_ = 0;
};

}  // namespace pdf_editor::exports
