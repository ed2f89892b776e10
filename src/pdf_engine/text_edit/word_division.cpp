#include "pdf_engine/text_edit/word_division.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/text_edit/line_texts.h"

namespace pdf_editor::text_edit {
namespace {

/// Little words tell it; empty when there are too few.
std::string_view language_of(const Words& words) {
  struct Language {
    std::string_view name;
    std::u32string_view words[8];
  };
  static constexpr Language languages[] = {
      {"en", {U"the", U"and", U"of", U"to", U"is", U"with", U"for", U"that"}},
      {"de", {U"der", U"und", U"die", U"das", U"ist", U"nicht", U"mit", U"von"}},
      {"fr", {U"le", U"les", U"des", U"est", U"dans", U"pour", U"une", U"et"}},
      {"es", {U"el", U"los", U"las", U"y", U"una", U"con", U"para", U"por"}},
      {"hu", {U"a", U"az", U"és", U"hogy", U"nem", U"egy", U"is", U"meg"}},
      {"sk", {U"sa", U"pre", U"ktoré", U"alebo", U"nie", U"sú", U"ako", U"pri"}},
      {"ro", {U"și", U"în", U"este", U"care", U"de", U"cu", U"din", U"pentru"}}};
  constexpr long enough = 4;
  std::string_view best;
  long most = enough - 1;
  for (const Language& language : languages) {
    const auto found = std::ranges::count_if(
        language.words, [&](auto word) { return words.contains(std::u32string(word)); });
    if (found == most) best = "";
    if (found > most) most = found, best = language.name;
  }
  return best;
}

bool is_upper(char32_t c) {
  return u_isUUppercase(static_cast<UChar32>(c)) != 0;
}

}  // namespace

std::vector<size_t> WordDivision::places_in(std::u32string_view word) {
  if (!known_) {
    add_words(model_.lines(), known_.emplace());
    const std::string_view language = language_of(*known_);
    if (!language.empty() && model_.divides_words) syllables_ = Syllables::of(language);
    has_capital_nouns_ = language == "de";
  }
  if (!syllables_) return {};
  size_t start = 0, end = word.size();
  while (start < end && !is_letter(word[start])) ++start;
  while (end > start && !is_letter(word[end - 1])) --end;
  const std::u32string_view letters = word.substr(start, end - start);
  // Names and what is typed as it stands, such as "folder/*", are not.
  constexpr std::u32string_view around = U".,;:!?()[]\"'\u2018\u2019\u201a\u201c\u201d\u201e«»";
  const auto is_in_sentence = [&](std::u32string_view signs) {
    return signs.find_first_not_of(around) == signs.npos;
  };
  if (letters.empty() || !is_in_sentence(word.substr(0, start)) ||
      !is_in_sentence(word.substr(end)) || !std::ranges::all_of(letters, is_letter) ||
      std::ranges::any_of(letters.substr(1), is_upper) ||
      (is_upper(letters[0]) && !has_capital_nouns_))
    return {};
  std::u32string lower(letters);
  lower[0] = static_cast<char32_t>(u_tolower(static_cast<UChar32>(lower[0])));
  std::vector<size_t> places = syllables_->places_in(lower);
  std::erase_if(places, [&](size_t place) {
    return !is_read_as_one(lower.substr(0, place), lower.substr(place), *known_);
  });
  for (size_t& place : places) place += start;
  return places;
}

std::optional<Letter> WordDivision::hyphen_behind(const Letter& letter) {
  const bool is_old = letter.glyph != nothing;
  const size_t like = is_old ? letter.glyph : letter.anchor;
  const size_t shown = model_.page.glyphs[like].shown;
  // What is typed as it stands has no other hyphens than its own.
  if (letters_.look_of(*model_.page.shown[shown].state.font).generic ==
      pdf::fonts::GenericClass::Monospace)
    return std::nullopt;
  const auto written = letters_.word(U"-", shown, style_);
  const size_t font = letter.fresh ? letter.fresh->font : SIZE_MAX;
  if (!written || written->front().font != font) return std::nullopt;
  return Letter{.fresh = written->front(),
                .anchor = like,
                .behind = is_old || letter.behind,
                .x = letter.x + letter.width,
                .lift = letter.lift,
                .width = written->front().width};
}

}  // namespace pdf_editor::text_edit
