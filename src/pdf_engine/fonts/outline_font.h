#pragma once

#include <map>
#include <string>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/letter_shape.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::pdf::fonts {

/// Letters that a font of the document lacks, made of what it has. In the file they are one more
/// subset of that font.
class OutlineFont {
 public:
  /// `name`: without the subset's tag.
  OutlineFont(std::string name, const FontLook& look) : name_(std::move(name)), look_(look) {}

  /// False when there is no room for it.
  bool add(char32_t character, LetterShape shape);
  const LetterShape* shape(char32_t character) const;
  /// The byte that shows it; nothing for a letter that was not added.
  std::string code(char32_t character) const;
  const std::string& name() const { return name_; }
  std::string key() const;
  Reference write(update::IncrementalUpdate& update) const;

 private:
  std::string name_;
  FontLook look_;
  std::vector<std::pair<char32_t, LetterShape>> letters_;
};

}  // namespace pdf_editor::pdf::fonts
