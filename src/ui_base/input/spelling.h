#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/shared_string.h"
#include "ui_base/input/text.h"

namespace ui_base::input {

/// Knows which words are right. An input that has one underlines the others, and its menu offers
/// better ones.
class SpellChecker {
 public:
  virtual ~SpellChecker() = default;
  virtual std::vector<TextRange> find_misspellings(std::string_view text) = 0;
  virtual std::vector<SharedString> suggestions(std::string_view word) = 0;  ///< the best first
  virtual void learn_word(std::string_view word) = 0;
};

/// With the dictionaries that are installed for the user's languages and the program's; a word is
/// right if one of them knows it. None without a dictionary.
std::shared_ptr<SpellChecker> desktop_spell_checker();

}  // namespace ui_base::input
