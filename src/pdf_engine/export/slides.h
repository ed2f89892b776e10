#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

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

  Result<void, std::string> add(DrawnPage page);
  Result<std::string, std::string> finish(std::string_view title);

 private:
  /// Packing the picture of a page takes longer than drawing it: several cores do some at a time.
  Result<void, std::string> pack_drawn();
  void add_slide(const PageContent& content, std::string png);
  void add_frame(std::string_view title);

  const OfficeFont& office_font(const PageContent& page, const Letter& letter);

  DrawText text_;
  std::map<std::string, OfficeFont> fonts_;     ///< by their names in the document
  std::map<foundation::Sha256, int> pictures_;  ///< with the number of their file
  std::vector<DrawnPage> drawn_;                ///< that have no slide yet
  OfficePackage package_;
  double width_ = 0, height_ = 0;  ///< of all slides, in points
  int count_ = 0;
};

}  // namespace pdf_editor::exports
