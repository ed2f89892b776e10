#pragma once

#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

struct AddText;

/// Where each letter of a text that comes onto the page will stand, on the page as it is shown.
struct AddedText {
  struct Letter {
    char32_t character = 0;
    size_t start = 0;  ///< its first byte
    float x = 0, width = 0;
    size_t font = 0;  ///< in LetterCase::fonts
    std::string bytes;
  };
  struct Row {
    size_t start = 0, end = 0;  ///< bytes
    bool wraps = false;         ///< the next row goes on with the same line
    float baseline = 0, left = 0, right = 0;
    std::vector<Letter> letters;
  };
  std::vector<Row> rows;
  engine::Rect box;
};
/// `NoFontForText` when no font has a letter, `NoLikeFont` when none has that looks like the
/// family.
Result<AddedText, EngineError> set_added(LetterCase& letters, const AddText& text);

/// The operators that draw it, "%" for each font in order.
struct AddedContent {
  std::string text;
  std::vector<size_t> fonts;
};
AddedContent content_of(const AddedText& set, const AddText& text);

}  // namespace pdf_editor::text_edit
