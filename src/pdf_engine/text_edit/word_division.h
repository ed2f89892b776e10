#pragma once

#include "pdf_engine/text_edit/hyphens.h"
#include "pdf_engine/text_edit/syllables.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// Divides words at the ends of full lines, on pages that do so already.
class WordDivision {
 public:
  WordDivision(const PageModel& model, LetterCase& letters, const Style& style)
      : model_(model), letters_(letters), style_(style) {}

  /// In front of which of its characters the next row may go on.
  std::vector<size_t> places_in(std::u32string_view word);
  /// In the font of that letter; nothing when it has none.
  std::optional<Letter> hyphen_behind(const Letter& letter);

 private:
  const PageModel& model_;
  LetterCase& letters_;
  const Style& style_;
  std::optional<Words> known_;
  const Syllables* syllables_ = nullptr;
  bool has_capital_nouns_ = false;
};

}  // namespace pdf_editor::text_edit
