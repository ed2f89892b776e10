/*
 * Caches the misspelled ranges and answers from them what concerns the word at the caret. The
 * checker is asked again when the text version differs from the checked one. A new checker or a
 * learned word changes the result but not the text, so both clear that version.
 */
#include "ui_base/input/spelling.h"

#include "ui_base/input/state.h"

namespace ui_base::input {

void InputBaseState::set_spell_checker(std::shared_ptr<SpellChecker> checker) {
  spell_checker_ = std::move(checker);
  checked_version_.reset();
  notify();
}

const std::vector<TextRange>& InputBaseState::misspellings() const {
  if (std::exchange(checked_version_, text_version_) != text_version_) {
    misspellings_.clear();
    if (spell_checker_ && !masked_ && can_edit())
      misspellings_ = spell_checker_->find_misspellings(value());
  }
  return misspellings_;
}

std::optional<TextRange> InputBaseState::misspelling_at_caret() const {
  size_t caret = menu_place_.value_or(selections_.front().head());
  // Both ends count: for a word {3, 7}, a caret at 3 or at 7 finds it.
  for (TextRange word : misspellings())
    if (word.start <= caret && caret <= word.end) return word;
  return std::nullopt;
}

std::vector<SharedString> InputBaseState::spelling_suggestions() const {
  auto word = misspelling_at_caret();
  // A word is only found if a checker reported it, so there is one to ask here.
  return word ? spell_checker_->suggestions(text_.slice(*word)) : std::vector<SharedString>();
}

void InputBaseState::correct_spelling(const ::input::CorrectSpelling& action) {
  if (auto word = misspelling_at_caret()) type(word, action.replacement, EditKind::Other);
}

void InputBaseState::learn_spelling() {
  auto word = misspelling_at_caret();
  if (!word) return;
  spell_checker_->learn_word(text_.slice(*word));
  checked_version_.reset();
  notify();
}

}  // namespace ui_base::input
