/*
 * Finds misspelled words and offers suggestions through Enchant, in several languages at once. The
 * factory gathers the languages wanted and opens their dictionaries; a word is right as soon as
 * one of them knows it. Verdicts are cached by word, and the checker is shared while somebody
 * holds it.
 */
#include <enchant.h>

#include <algorithm>
#include <unordered_map>

#include "foundation/texts.h"
#include "platform/locale.h"
#include "ui_base/input/spelling.h"

namespace ui_base::input {
namespace {

class DesktopSpellChecker final : public SpellChecker {
 public:
  explicit DesktopSpellChecker(const std::vector<std::string>& languages)
      : broker_(enchant_broker_init()) {
    for (const std::string& language : languages)
      if (EnchantDict* found = enchant_broker_request_dict(broker_, language.c_str()))
        dictionaries_.push_back(found);
  }
  ~DesktopSpellChecker() override {
    // The dictionaries belong to the broker and have to be given back before it is freed.
    for (EnchantDict* it : dictionaries_) enchant_broker_free_dict(broker_, it);
    enchant_broker_free(broker_);
  }
  bool has_dictionary() const { return !dictionaries_.empty(); }

  std::vector<TextRange> find_misspellings(std::string_view text) override {
    std::vector<TextRange> found = words_in(text);
    std::erase_if(found, [&](TextRange word) {
      return is_right(std::string(text.substr(word.start, word.length())));
    });
    return found;
  }

  std::vector<SharedString> suggestions(std::string_view word) override {
    std::vector<SharedString> found;
    for (EnchantDict* it : dictionaries_) {
      size_t count = 0;
      char** list =
          enchant_dict_suggest(it, word.data(), static_cast<ssize_t>(word.size()), &count);
      for (size_t i = 0; i < count; ++i) {
        SharedString suggestion{std::string(list[i])};
        if (std::ranges::find(found, suggestion) == found.end()) found.push_back(suggestion);
      }
      if (list) enchant_dict_free_string_list(it, list);
    }
    return found;
  }

  // Needs at least one dictionary, which the factory makes sure of. The cached verdict is
  // overwritten too, or a word once found wrong would stay wrong.
  void learn_word(std::string_view word) override {
    enchant_dict_add(dictionaries_.front(), word.data(), static_cast<ssize_t>(word.size()));
    known_[std::string(word)] = true;
  }

 private:
  bool is_right(const std::string& word) {
    auto [known, is_new] = known_.try_emplace(word, false);
    if (is_new)
      known->second = std::ranges::any_of(dictionaries_, [&](EnchantDict* it) {
        // Enchant returns 0 for a known word, a positive number for an unknown one and a negative
        // one for an error, so an error counts as unknown.
        return enchant_dict_check(it, word.data(), static_cast<ssize_t>(word.size())) == 0;
      });
    return known->second;
  }

  EnchantBroker* broker_;
  std::vector<EnchantDict*> dictionaries_;       ///< that of the most wanted language first
  std::unordered_map<std::string, bool> known_;  ///< texts are checked anew with each key stroke
};

}  // namespace

std::shared_ptr<SpellChecker> desktop_spell_checker() {
  // Being weak, it lets the checker go with its last user; the next call then opens the
  // dictionaries anew.
  static std::weak_ptr<DesktopSpellChecker> shared;
  if (auto running = shared.lock()) return running;
  std::vector<std::string> languages;
  auto add = [&](std::string_view locale) {
    // Both "de_DE.UTF-8" and "de_DE@euro" give "de_DE", which is then added only once.
    std::string language(locale.substr(0, locale.find_first_of(".@")));
    if (std::ranges::find(languages, language) == languages.end()) languages.push_back(language);
  };
  for (const std::string& locale : platform::preferred_languages()) add(locale);
  add(foundation::language_code(foundation::language()));
  auto made = std::make_shared<DesktopSpellChecker>(languages);
  if (!made->has_dictionary()) return nullptr;
  shared = made;
  return made;
}

}  // namespace ui_base::input
