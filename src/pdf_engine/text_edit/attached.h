#pragma once

#include "pdf_engine/text_edit/layout.h"

// Lines under and through letters, the areas of links, and highlights stay with their letters when
// these move.
// Places are those of the frame of the paragraph's lines.

namespace pdf_editor::text_edit {

struct Attached {
  enum class Kind : uint8_t {
    Underline,
    Strikethrough,
    Underscore,  ///< a letter that is drawn as a line
    Ground,      ///< a colour behind some words, no wider than they are
    Minus,       ///< in front of a number, drawn as a line
    Blank,       ///< to be filled in, from the end of the text: "Name: ______"
    Leader,      ///< from another text up to this one: "Apples ........ 17"
    Link         ///< or a line of marked text
  } kind;
  size_t index = 0;                 ///< in PageText::rules or PageText::links
  std::vector<size_t> pieces = {};  ///< more of an underline that leaves room for "g" and "p"
  std::set<size_t> letters;         ///< of the page
  double bottom = 0, top = 0;       ///< seen from the base line
  double before = 0, after = 0;     ///< how far it reaches beyond its letters
  double left = INFINITY, right = -INFINITY;  ///< of the lower half of a fraction, or the blank
  /// Of an underscore: it goes with the letter behind it if the one before it has gone, but not all
  /// of its word.
  size_t behind = nothing;
  std::set<size_t> word = {};             ///< of marked text: all that is marked with it
  double from_before = 0, to_behind = 0;  ///< how far it is from the letters at both sides
  /// Of a ground: it is higher than a marker's, and stays when all of the text goes.
  bool is_field = false;
  bool is_around = false;  ///< a link: one area for all lines of the text
  bool is_underline() const { return kind == Kind::Underline && left > right; }
};
/// Keeps the grounds that belong to words, and nothing else that says that they are there. What
/// else is filled is a cell or a frame, which stays.
void keep_grounds_of_words(PageText& page, const std::vector<Line>& lines);

std::vector<Attached> attached_to(const PageText& page, const std::vector<Line>& lines,
                                  const Paragraph& paragraph);

/// Where it belongs now, a box for each row; empty if its letters are gone.
std::vector<pdf::Rect> place_with(const Attached& attached, const PageText& page,
                                  const std::vector<Row>& rows);

/// One for each row, under all of its letters.
std::vector<pdf::Rect> new_underlines(const std::vector<Row>& rows, double size);

}  // namespace pdf_editor::text_edit
