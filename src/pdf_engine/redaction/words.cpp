/*
 * Finds words in a text even where it spells them differently. Words and text are folded by the
 * same rules into bare letters, with accents in a list apart, and each letter remembers its place
 * so that a hit can be told as a range of the original text. The constructor folds the words once;
 * find folds the text and searches it forwards, then, if a word is read from the right, also
 * reversed and without blanks. Only the forward search compares accents. Erasing builds on these
 * ranges, but empties the whole text when reading its escapes and tags brings up more hits.
 */
#include "pdf_engine/redaction/words.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <charconv>
#include <optional>

#include "foundation/utf8.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/engine/typed_signs.h"
#include "pdf_engine/text_edit/page_text.h"

namespace pdf_editor::redact {
namespace {

/// One character of a text as it is compared. A ligature is several, all at the same place.
struct Character {
  char32_t folded;
  // Half-open and counted in UTF-32 characters. Both letters of an "fi" ligature at 3 have 3 and
  // 4.
  size_t start, end;  // where it stands in the text
};

/// An accent. Some programs draw it by itself, before its letter or behind it.
struct Accent {
  char32_t mark;
  // In "été" the accents have 1 and 3, as each comes after its letter.
  size_t letter;  // how many stand before it
  // OfLetter came out of one character together with its letter, so its place is certain.
  // Combining stands in the text as a mark of its own, Alone as a sign like "¨".
  enum class Kind : uint8_t { OfLetter, Combining, Alone } kind;
  size_t start, end;
};

struct Folded {
  std::vector<Character> letters;
  std::vector<Accent> accents;
  bool has_vowels = false;  ///< of Arabic or Hebrew
};

/// Vowels that Arabic and Hebrew may write or leave out, and signs that only join or direct
/// letters.
bool is_ignored(char32_t it) {
  auto within = [it](char32_t first, char32_t last) { return it >= first && it <= last; };
  return it == 0xad || it == 0x34f || it == 0x640 || it == 0x670 || it == 0xfeff ||
         within(0x200b, 0x200f) || within(0x202a, 0x202e) || within(0x2060, 0x2069) ||
         within(0x610, 0x61a) || within(0x64b, 0x652) || within(0x656, 0x65f) ||
         within(0x6d6, 0x6dc) || within(0x591, 0x5bd) || it == 0x5bf || within(0x5c1, 0x5c2) ||
         within(0x5c4, 0x5c5) || it == 0x5c7;
}

bool is_accent(char32_t character) {
  return u_getCombiningClass(static_cast<UChar32>(character)) != 0;
}

/// Ligatures and the forms of Arabic letters make no difference, case only if it is kept.
std::u32string parts_of(char32_t character, bool keeps_case) {
  if (character == '`') return U" \u0300";  // what some fonts call their accent
  if (character < 0x80) {
    const bool is_folded = !keeps_case && character >= 'A' && character <= 'Z';
    return {is_folded ? character + 32 : character};
  }
  if (const char32_t typed = engine::as_typed(character); typed != character) return {typed};
  if (const auto two = engine::as_two_letters(character); !keeps_case && !two.empty())
    return std::u32string(two);
  // Normalizing leaves these signs whole, so they are split here into blank and accent, as it does
  // with "¨".
  constexpr std::pair<char32_t, const char32_t*> accents[] = {{0x2c6, U" \u0302"},
                                                              {0x2c7, U" \u030c"},
                                                              {0x2c9, U" \u0304"},
                                                              {0x2ca, U" \u0301"},
                                                              {0x2cb, U" \u0300"}};
  for (const auto& [alone, parts] : accents)
    if (character == alone) return parts;
  // Dotless i with a separate acute gives the same letter and accent as "í".
  if (character == 0x131) return U"i";  // without their dots: accents take their place
  if (character == 0x237) return U"j";
  UErrorCode error = U_ZERO_ERROR;
  const icu::Normalizer2* normalizer = icu::Normalizer2::getNFKDInstance(error);
  icu::UnicodeString text(static_cast<UChar32>(character));
  // Splits "é" into e and U+0301, so that composed and separate accents can be compared. Case
  // folding comes after it and works on each part.
  if (U_SUCCESS(error)) text = normalizer->normalize(text, error);
  std::u32string parts;
  for (int32_t i = 0; i < text.length(); i = text.moveIndex32(i, 1))
    parts += static_cast<char32_t>(keeps_case ? text.char32At(i) : u_foldCase(text.char32At(i), 0));
  return parts;
}

/// Runs of white space count as one blank; hyphens that only divide words as nothing.
Folded fold(const std::u32string& text, bool keeps_case) {
  Folded result;
  auto& letters = result.letters;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text_edit::is_blank(text[i])) {
      // A run grows the blank that is there: an a, two blanks and a b give one blank from 1 to 3,
      // so a hit across it covers the whole gap.
      if (!letters.empty() && letters.back().folded == ' ')
        letters.back().end = i + 1;
      else
        letters.push_back({' ', i, i + 1});
      continue;
    }
    const std::u32string parts = parts_of(text[i], keeps_case);
    // A "¨" is a blank with an accent.
    const bool is_alone = parts.size() > 1 && parts[0] == ' ' && is_accent(parts[1]);
    bool has_letter = false;
    for (char32_t part : std::u32string_view(parts).substr(is_alone)) {
      if (is_ignored(part)) {
        result.has_vowels |= is_accent(part);
        continue;
      }
      // Greek capitals stand without theirs.
      const bool is_greek =
          !letters.empty() && letters.back().folded >= 0x370 && letters.back().folded < 0x400;
      // Only the acute goes, so "ά" and "Α" both fold to α when case is dropped, while a diaeresis
      // still counts.
      if (part == 0x301 && is_greek) continue;
      if (is_accent(part)) {
        result.accents.push_back({part, letters.size(),
                                  is_alone     ? Accent::Kind::Alone
                                  : has_letter ? Accent::Kind::OfLetter
                                               : Accent::Kind::Combining,
                                  i, i + 1});
      } else {
        letters.push_back({part, i, i + 1});
        has_letter = true;
      }
    }
  }
  return result;
}

/// Pages draw Hebrew and Arabic from the left, so they read backwards letter by letter.
Folded backwards(const Folded& text) {
  Folded result;
  for (size_t end = text.letters.size(); end > 0;) {
    // Letters out of one character keep their order: a, then an "fi" ligature, then b turns into
    // b, f, i, a.
    size_t start = end - 1;
    while (start > 0 && text.letters[start - 1].start == text.letters[start].start) --start;
    for (size_t i = start; i < end; ++i) result.letters.push_back(text.letters[i]);
    end = start;
  }
  return result;  // its accents say little
}

/// The room that vowels take between letters looks like blanks.
Folded without_blanks(Folded text) {
  std::erase_if(text.letters, [](const Character& it) { return it.folded == ' '; });
  text.accents.clear();
  return text;
}

/// Whether other letters go on directly before or behind these.
bool is_within_word(const std::vector<Character>& letters, size_t at, size_t end) {
  auto goes_on = [&](size_t left, size_t right) {
    return u_isalnum(static_cast<UChar32>(letters[left].folded)) &&
           u_isalnum(static_cast<UChar32>(letters[right].folded));
  };
  // Both sides of the border must be letters or digits: "cat" in "cats" is within a word, but a
  // word that ends in a dot is not held back by what follows.
  return (at > 0 && goes_on(at - 1, at)) || (end < letters.size() && goes_on(end - 1, end));
}

/// Whether the letters from `at` have the word's accents and no others. `range` grows by accents
/// that stand before the first letter.
bool has_accents(const std::vector<Accent>& accents, size_t at, size_t size,
                 const std::vector<Accent>& wanted, Words::Range& range) {
  using Kind = Accent::Kind;
  auto first = std::ranges::lower_bound(accents, at, {}, &Accent::letter);
  std::vector<const Accent*> left;
  for (const Accent& accent : wanted) left.push_back(&accent);
  // Goes up to and including the end, since the accent of the last letter is counted behind it.
  for (; first != accents.end() && first->letter <= at + size; ++first) {
    const size_t letter = first->letter - at;
    const auto same = std::ranges::find_if(left, [&](const Accent* it) {
      // Two accents out of composed letters must agree exactly; otherwise one place of difference
      // is allowed. A wanted "ë" has its accent at 1, a text with "¨" before the e has it at 0,
      // and they match.
      const bool is_certain = it->kind == Kind::OfLetter && first->kind == Kind::OfLetter;
      return it->mark == first->mark && letter + !is_certain >= it->letter &&
             letter <= it->letter + !is_certain;
    });
    if (same != left.end()) {
      left.erase(same);
      range = {std::min(range.start, first->start), std::max(range.end, first->end)};
    } else if (letter > 0 && (letter < size || first->kind != Kind::Alone)) {
      // At 0 the accent may belong to the letter before the word, and at the end one standing
      // alone to the letter behind, so those pass. "cafe" does not match "café", whose accent is
      // OfLetter at 4.
      return false;  // another letter
    }
  }
  return left.empty();
}

/// The character that "%62", "&#98;" or "&#x62;" at the start of the text stands for.
std::optional<std::pair<char32_t, size_t>> read_escape(std::string_view text) {
  const bool is_byte = text.starts_with('%'), is_hex = is_byte || text.starts_with("&#x");
  const size_t start = is_byte ? 1 : is_hex ? 3 : 2;
  if (!is_byte && !text.starts_with("&#")) return std::nullopt;
  const std::string_view digits = text.substr(start, is_byte ? 2 : text.npos);
  uint32_t value = 0;
  const auto [end, error] =
      std::from_chars(digits.data(), digits.data() + digits.size(), value, is_hex ? 16 : 10);
  const auto length = static_cast<size_t>(end - digits.data());
  if (error != std::errc() || (is_byte && length != 2)) return std::nullopt;
  const bool is_closed = !is_byte && text.substr(start + length).starts_with(';');
  // The semicolon may be absent. "&#98;" gives 98 and a length of 5: 2 before the digits, 2 digits
  // and 1 behind.
  return std::pair(value, start + length + is_closed);
}

/// Addresses and marked-up text as they are read.
std::string without_escapes(std::string_view text) {
  std::string plain;
  const size_t last_tag = text.rfind('>');
  for (size_t at = 0; at < text.size();) {
    // Only a "<" with a ">" somewhere after it opens a tag. Without that check find could give
    // npos, the position would become 0 and the loop would start over.
    if (text[at] == '<' && last_tag != text.npos && at < last_tag) {
      at = text.find('>', at) + 1;
    } else if (const auto escape = read_escape(text.substr(at))) {
      // A percent escape is one byte, and "%C3%A9" makes its character only together; a reference
      // is a whole character and is encoded here.
      if (text[at] == '%')
        plain += static_cast<char>(escape->first);
      else
        add_character(plain, escape->first);
      at += escape->second;
    } else {
      plain += text[at++];
    }
  }
  return plain;
}

}  // namespace

struct Words::Word {
  std::u32string letters;
  std::vector<Accent> accents;
};

Words::Words(const std::vector<std::string>& words, WordRules rules) : rules_(rules) {
  std::vector<Word> list;
  for (const std::string& word : words) {
    std::u32string text = foundation::to_utf32(word);
    while (!text.empty() && text_edit::is_blank(text.front())) text.erase(0, 1);
    while (!text.empty() && text_edit::is_blank(text.back())) text.pop_back();
    Folded folded = fold(text, rules.match_case);
    Word entry{{}, std::move(folded.accents)};
    for (const Character& letter : folded.letters) entry.letters += letter.folded;
    has_right_to_left_ |= std::ranges::any_of(entry.letters, engine::is_read_leftwards);
    // An entry without letters would match everywhere and leave no last letter for find to read.
    if (!entry.letters.empty()) list.push_back(std::move(entry));
  }
  std::ranges::stable_sort(list, std::greater(), [](const Word& it) { return it.letters.size(); });
  words_ = std::make_shared<const std::vector<Word>>(std::move(list));
}

bool Words::empty() const {
  return words_->empty();
}

std::vector<Words::Range> Words::find(const std::u32string& text) const {
  std::vector<Range> found;
  if (empty()) return found;
  auto look_through = [&](const Folded& folded, bool with_accents, bool with_blanks = true) {
    std::u32string plain;
    for (const Character& letter : folded.letters) plain += letter.folded;
    for (const Word& word : *words_) {
      std::u32string letters = word.letters;
      if (!with_blanks) std::erase(letters, U' ');
      // Other scripts are left out, as joined text would match across their word borders.
      if (!with_blanks && !engine::is_read_leftwards(letters.front())) continue;
      for (size_t at = plain.find(letters); at != plain.npos; at = plain.find(letters, at + 1)) {
        const size_t end = at + letters.size();
        const Character &first = folded.letters[at], &last = folded.letters[end - 1];
        // In reversed text the first letter has the later place, hence the smaller start and the
        // larger end.
        Range range{std::min(first.start, last.start), std::max(first.end, last.end)};
        if (rules_.whole_words && is_within_word(folded.letters, at, end)) continue;
        if (with_accents && !has_accents(folded.accents, at, letters.size(), word.accents, range))
          continue;
        found.push_back(range);
        // Hits of one word do not overlap: "aa" in "aaaa" gives 0 to 2 and 2 to 4. A rejected
        // place moves on by one letter only.
        at = end - 1;
      }
    }
  };
  const Folded folded = fold(text, rules_.match_case);
  look_through(folded, true);
  if (has_right_to_left_) look_through(backwards(folded), false);
  if (has_right_to_left_ && folded.has_vowels) {
    const Folded joined = without_blanks(folded);
    look_through(joined, false, false);
    look_through(backwards(joined), false, false);
  }
  // Not sorted, and places may repeat or overlap, since several words and passes can hit the same
  // letters.
  return found;
}

bool Words::take_out_of(std::string& utf8) const {
  if (empty()) return false;
  const auto found = find(foundation::to_utf32(utf8));
  const std::string plain = without_escapes(utf8);
  // Hits in the plain text have no places in the escaped one, so all of it goes. For the word
  // "Bob", "B%6fb" has no hit as it stands but one once it is read.
  if (plain != utf8 && find(foundation::to_utf32(plain)).size() > found.size()) {
    utf8.clear();
    return true;
  }
  if (found.empty()) return false;
  const std::u32string text = foundation::to_utf32(utf8);
  std::vector<bool> gone(text.size());
  for (const auto [start, end] : found)
    std::fill(gone.begin() + static_cast<ptrdiff_t>(start),
              gone.begin() + static_cast<ptrdiff_t>(end), true);
  utf8.clear();
  for (size_t i = 0; i < text.size(); ++i)
    if (!gone[i]) add_character(utf8, text[i]);
  return true;
}

}  // namespace pdf_editor::redact
