#pragma once

#include <map>
#include <optional>

#include "pdf_engine/fonts/shown_font.h"

namespace pdf_editor::pdf::fonts {

/// What can be written in a font of a document: the letters that its file really has, and whose
/// codes say what they show, so that new text can be found and copied.
class Letters {
 public:
  static Letters read(const Reader& reader, const ShownFont& font);

  std::optional<ShownFont::Code> find(char32_t character) const;
  /// What the font calls it first, if pages rather show another form.
  std::optional<ShownFont::Code> first_form(char32_t character) const;
  /// A code that a page shows is there, whatever the font's file seems to say.
  void add_shown(const ShownFont& font, ShownFont::Code code);

 private:
  std::map<char32_t, ShownFont::Code> codes_;
  std::map<char32_t, ShownFont::Code> first_forms_;
  std::map<uint32_t, size_t> shown_;       // how often each code
  std::map<char32_t, size_t> most_shown_;  // of those for a letter
};

}  // namespace pdf_editor::pdf::fonts
