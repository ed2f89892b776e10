/*
 * Turns the names that forms give their fields into keys for remembered values, and recognises
 * payment numbers among the values themselves. A name is cut into folded words, the words are
 * checked for secrets, and what is left is looked up in the tables of field_words.h. The check for
 * secrets comes before the lookup, so a concept that also fits cannot bring a secret field back.
 * Where no concept fits, the words themselves become the key. Nothing here keeps state between
 * calls.
 */
#include "pdf_editor/form_history/field_names.h"

#include <fmt/ranges.h>
#include <unicode/locid.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>

#include <algorithm>

#include "foundation/ascii.h"
#include "pdf_editor/form_history/field_words.h"

namespace pdf_editor::forms::history {
using foundation::is_digit;

namespace {

using Words = std::vector<std::string>;

/// A lower-case letter without its accent. Letters of their own, such as ø, stay.
std::string_view without_accent(UChar32 letter) {
  struct Letters {
    std::u16string_view with;
    std::string_view without;
  };
  // The letters are compared one by one, so each must be a single UTF-16 unit in lower case. The
  // answer is text and not a letter because ß becomes two: "straße" gives "strasse".
  constexpr Letters all[] = {{u"ß", "ss"},  {u"àáâãäåă", "a"}, {u"èéêëě", "e"},  {u"ìíîï", "i"},
                             {u"ñň", "n"},  {u"òóôõöő", "o"},  {u"ùúûüůű", "u"}, {u"ý", "y"},
                             {u"ćč", "c"},  {u"ď", "d"},       {u"ĺľ", "l"},     {u"ř", "r"},
                             {u"şšș", "s"}, {u"ţťț", "t"},     {u"ž", "z"}};
  for (const Letters& it : all)
    if (it.with.find(static_cast<char16_t>(letter)) != it.with.npos) return it.without;
  return {};
}

// ICU puts U+FFFD in place of bytes that are not UTF-8, so a damaged name still gives a text.
icu::UnicodeString unicode(std::string_view text) {
  return icu::UnicodeString::fromUTF8({text.data(), static_cast<int32_t>(text.size())});
}

template <class F>
void each_character(const icu::UnicodeString& text, F f) {
  // Steps by code points, so that a surrogate pair arrives as one letter and not as two halves.
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1)) f(text.char32At(i));
}

// The root locale keeps the result the same on every computer; under Turkish rules "I" would
// become a dotless "ı" and miss the tables.
std::string folded(icu::UnicodeString text) {
  std::string result;
  each_character(text.toLower(icu::Locale::getRoot()), [&](UChar32 letter) {
    if (auto plain = letter <= 0xffff ? without_accent(letter) : std::string_view(); !plain.empty())
      result += plain;
    else
      icu::UnicodeString(letter).toUTF8String(result);
  });
  return result;
}

std::string joined(const Words& words) {
  return fmt::format("{}", fmt::join(words, ""));
}

/// Some of the words, one after the other, make up exactly `phrase`.
bool has_run(const Words& words, std::string_view phrase) {
  // Tries each word as the beginning and takes whole words off the phrase. For "email", the words
  // "e", "mail" leave "mail" and then nothing, which fits; the single word "emails" is longer than
  // the phrase and does not.
  for (size_t first = 0; first < words.size(); ++first) {
    std::string_view rest = phrase;
    for (size_t i = first; i < words.size() && rest.starts_with(words[i]); ++i) {
      rest.remove_prefix(words[i].size());
      if (rest.empty()) return true;
    }
  }
  return false;
}

// Short phrases must match whole words, since they turn up inside others by chance, as "city" does
// in "capacity". From six letters on, a phrase may lie anywhere, even across the borders of words.
bool has_phrase(const Words& words, std::string_view phrase) {
  constexpr size_t long_enough = 6;
  return phrase.size() < long_enough ? has_run(words, phrase)
                                     : joined(words).find(phrase) != std::string::npos;
}

// The order of the table decides between several fits. The pointer leads into that constant table,
// so it stays valid.
const Concept* concept_in(const Words& words) {
  for (const Concept& it : concepts)
    if (std::ranges::any_of(it.anywhere, [&](auto phrase) { return has_phrase(words, phrase); }) ||
        std::ranges::any_of(it.whole, [&](auto phrase) { return has_run(words, phrase); }))
      return &it;
  return nullptr;
}

Words without_noise(Words words) {
  std::erase_if(words, [](const std::string& word) {
    return std::ranges::find(noise_words, word) != std::end(noise_words);
  });
  return words;
}

// Only words of five letters or more also count as beginnings: "mother" fits "mothers", but "son"
// must not fit "sonstige".
bool is_about_other_person(const Words& words) {
  return std::ranges::any_of(words, [](const std::string& word) {
    return std::ranges::any_of(other_person_words, [&](std::string_view other) {
      return word == other || (other.size() > 4 && word.starts_with(other));
    });
  });
}

bool has_code_word(const Words& words) {
  return std::ranges::any_of(code_words, [&](auto word) { return has_phrase(words, word); });
}

}  // namespace

std::string folded(std::string_view text) {
  return folded(unicode(text));
}

// A digit counts as a small letter, so "Page1Name" is cut before the N and gives "page", "name"
// once the trailing digit is gone. Capitals in a row stay together. A word of digits alone becomes
// empty and is left out.
std::vector<std::string> name_words(std::string_view text) {
  Words words;
  icu::UnicodeString word;
  bool was_small = false;
  auto close = [&] {
    std::string next = folded(word);
    while (!next.empty() && next.back() >= '0' && next.back() <= '9') next.pop_back();
    if (!next.empty()) words.push_back(std::move(next));
    word.remove();
  };
  each_character(unicode(text), [&](UChar32 letter) {
    bool is_letter = u_isUAlphabetic(letter) || u_charType(letter) == U_DECIMAL_DIGIT_NUMBER ||
                     u_charType(letter) == U_LETTER_NUMBER || u_charType(letter) == U_OTHER_NUMBER;
    if (!is_letter || (was_small && u_isUUppercase(letter))) close();
    if (is_letter) word.append(letter);
    was_small = is_letter && !u_isUUppercase(letter);
  });
  // No separator follows the last word, so it has to be closed here.
  close();
  return words;
}

bool is_secret_name(const Words& words) {
  // The words are joined because forms cut them differently: "Pin_Code" and "pincode" must both be
  // found. "ID card number" becomes " number" when the card phrase is taken out, while "card
  // number" keeps its "card". The blank stops the remains on both sides from forming a new
  // fragment.
  std::string name = joined(words);
  for (std::string_view card : id_card_phrases)
    for (size_t at = name.find(card); at != name.npos; at = name.find(card, at))
      name.replace(at, card.size(), " ");
  return std::ranges::any_of(secret_fragments,
                             [&](auto part) { return name.find(part) != name.npos; }) ||
         std::ranges::any_of(words, [](const std::string& word) {
           return std::ranges::find(secret_words, word) != std::end(secret_words);
         });
}

std::optional<FieldKey> field_key(std::string_view name, std::string_view tooltip) {
  while (name.ends_with('.')) name.remove_suffix(1);  // "Tel."
  // Only the part after the last dot is used; without a dot, npos + 1 is 0 and the whole name
  // counts.
  const Words own = name_words(name.substr(name.rfind('.') + 1)), about = name_words(tooltip);
  if (is_secret_name(own) || is_secret_name(about)) return std::nullopt;
  const bool is_other = is_about_other_person(own) || is_about_other_person(about);
  // The field's own name goes before its tooltip. The second lookup, with the noise words, is for
  // phrases that contain one: "place of birth" loses its "of" in the first and is found only in
  // the second.
  for (const Words& words : {own, about}) {
    const Concept* found = concept_in(without_noise(words));
    if (!found) found = concept_in(words);
    // Somebody else's data must not mix with the user's own, so "SpouseEmail" is not "email" but
    // gets the key "spouse email" below. The mother's name is asked about the user, so it stays a
    // concept.
    if (found && (!is_other || found->name == "mother")) return FieldKey{std::string(found->name)};
  }
  for (const Words& words : {own, about})
    if (Words rest = without_noise(words); !rest.empty())
      return FieldKey{fmt::format("{}", fmt::join(rest, " ")),
                      has_code_word(own) || has_code_word(about)};
  return std::nullopt;
}

// --- Numbers -------------------------------------------------------------------------------------

namespace {

/// Every second digit from the end counts twice.
bool is_card_number(std::string_view digits) {
  if (digits.size() < 13 || digits.size() > 19 || !std::ranges::all_of(digits, is_digit))
    return false;
  int sum = 0;
  for (size_t i = 0; i < digits.size(); ++i) {
    int digit = digits[digits.size() - 1 - i] - '0';
    // A doubled 7 is 14 and counts as 5, the sum of its digits, which is the same as 14 - 9.
    if (i % 2 == 1) digit = digit * 2 > 9 ? digit * 2 - 9 : digit * 2;
    sum += digit;
  }
  return sum % 10 == 0;
}

bool is_account_number(std::string text) {
  for (char& c : text)
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - 32);
  auto is_letter = [](char c) { return c >= 'A' && c <= 'Z'; };
  if (text.size() < 15 || text.size() > 34 || !is_letter(text[0]) || !is_letter(text[1]) ||
      !is_digit(text[2]) || !is_digit(text[3]))
    return false;
  // The check runs over the number with its country letters and check digits at the end.
  std::ranges::rotate(text, text.begin() + 4);
  int rest = 0;
  for (char c : text) {
    if (!is_digit(c) && !is_letter(c)) return false;
    // A letter stands for 10 to 35 and so takes two decimal places. Taking the remainder at every
    // step keeps the number small: 96 followed by "A" is 9610, which leaves 7.
    rest = is_digit(c) ? (rest * 10 + c - '0') % 97 : (rest * 100 + c - 'A' + 10) % 97;
  }
  return rest == 1;
}

}  // namespace

// Blanks and hyphens are dropped, as people group the digits. Any other sign stays in and makes
// both checks fail.
bool is_payment_number(std::string_view text) {
  std::string compact;
  each_character(unicode(text), [&](UChar32 letter) {
    if (letter != '-' && !u_isUWhiteSpace(letter)) icu::UnicodeString(letter).toUTF8String(compact);
  });
  return is_card_number(compact) || is_account_number(compact);
}

}  // namespace pdf_editor::forms::history
