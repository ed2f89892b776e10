#pragma once

#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// Collects what has to be written for the new rows of a text.
class ChangeCollector {
 public:
  ChangeCollector(const PageModel& model, const LetterCase& letters);
  void add_row(const Line& frame, const Row& row, Place move);
  void add_mirrored(const SetText::Beside& it, Place move);
  void drop(size_t glyph);
  PageChange finish();

  PageChange change;

 private:
  void add_letter(const Line& frame, const NewLetter& letter, Place at, double width);
  void move_glyph(size_t glyph, Place by);
  NewText& insert(const Letter& letter, const Row& row);
  static std::pair<size_t, size_t> neighbours(const Letter& letter, const Row& row);
  bool take_look_along(NewText& text, size_t from, size_t to) const;
  void repeat_in_copies();
  void complete_blanks(const ShownText& shown, ShownChange& entry) const;
  void complete_first_blank(const ShownText& shown, ShownChange& entry) const;
  const NewText* new_text_before(const ShownText& shown, const ShownChange& entry,
                                 size_t blank) const;
  bool leads_nowhere(const ShownText& shown, const ShownChange& entry, size_t blank) const;
  bool follows_gap(const ShownText& shown, const ShownChange& entry, size_t blank) const;

  const PageModel& model_;
  const PageText& page_;
  const LetterCase& letters_;
  std::vector<Place> beginnings_;  // of rows
};

}  // namespace pdf_editor::text_edit
