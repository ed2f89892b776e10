#include "pdf_engine/text_edit/hyphens.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"
#include "pdf_engine/text_edit/korean_words.h"
#include "pdf_engine/text_edit/syllables.h"

namespace pdf_editor::text_edit {
namespace {

bool belongs_to_word(char32_t c) {
  return u_isalnum(static_cast<UChar32>(c)) != 0 || is_mark(c);
}

std::u32string plain(std::u32string_view word) {
  while (!word.empty() && !belongs_to_word(word.front())) word.remove_prefix(1);
  while (!word.empty() && !belongs_to_word(word.back())) word.remove_suffix(1);
  std::u32string lower;
  for (const char32_t c : word) lower += static_cast<char32_t>(u_tolower(static_cast<UChar32>(c)));
  return lower;
}

/// "format-ting", "program-med"
bool is_doubled(const std::u32string& first, const std::u32string& second) {
  static const std::set<std::u32string_view> endings{U"ed", U"er", U"ers", U"ing", U"ings"};
  return !first.empty() && first.back() == second.front() &&
         endings.contains(std::u32string_view(second).substr(1));
}

/// "some-times", "other-wise", "subscrip-tions": nobody writes these apart.
bool is_one_word(const std::u32string& first, const std::u32string& second) {
  static const std::set<std::u32string_view> beginnings{U"every", U"some", U"sub", U"unter"};
  static const std::set<std::u32string_view> endings{
      U"ability", U"able",   U"after",  U"ation", U"ations", U"board", U"boards", U"body",
      U"book",    U"books",  U"colons", U"ever",  U"fore",   U"ing",   U"ings",   U"ity",
      U"mark",    U"marks",  U"ment",   U"ments", U"more",   U"ness",  U"put",    U"puts",
      U"self",    U"selves", U"sion",   U"sions", U"thing",  U"tion",  U"tions",  U"upon",
      U"ward",    U"wards",  U"where",  U"while", U"wise"};
  return beginnings.contains(first) || endings.contains(second) || is_doubled(first, second);
}

/// Many texts have these, and each of them only once or twice.
bool is_usual_compound(const std::u32string& first, const std::u32string& second) {
  static const std::set<std::u32string> compounds{
      U"built-in",    U"column-major",    U"command-line",   U"cross-platform", U"cross-validation",
      U"fine-tuned",  U"in-depth",        U"in-memory",      U"in-place",       U"key-value",
      U"large-scale", U"left-hand",       U"log-likelihood", U"log-linear",     U"log-normal",
      U"long-term",   U"matrix-vector",   U"open-source",    U"paired-end",     U"read-only",
      U"right-hand",  U"read-write",      U"real-time",      U"row-major",      U"short-term",
      U"small-scale", U"spatio-temporal", U"top-level",      U"write-only",     U"au-dessous",
      U"au-dessus",   U"ci-dessous",      U"ci-dessus",      U"là-dessus",      U"par-dessus"};
  return compounds.contains(first + U'-' + second);
}

/// "re-main", "pro-fessional": what is no word, though it may be a name or an abbreviation.
bool is_prefix(const std::u32string& first) {
  static const std::set<std::u32string_view> prefixes{U"an",  U"be",  U"com", U"con", U"de",
                                                      U"dis", U"pro", U"re",  U"un"};
  return prefixes.contains(first);
}

/// "object-oriented", "mixed-lineage": nobody writes these together.
bool is_compound(const std::u32string& first, const std::u32string& second, const Words& known) {
  static const std::set<std::u32string_view> endings{
      U"adjusted",  U"aided",      U"aligned",     U"allocated",   U"aware",        U"based",
      U"capable",   U"centered",   U"compatible",  U"compliant",   U"configurable", U"conforming",
      U"consuming", U"controlled", U"covariance",  U"critical",    U"defined",      U"delimited",
      U"dependent", U"derived",    U"driven",      U"dual",        U"effect",       U"effects",
      U"enabled",   U"encoded",    U"existing",    U"featured",    U"formatted",    U"free",
      U"friendly",  U"generated",  U"independent", U"insensitive", U"intensive",    U"known",
      U"left",      U"level",      U"like",        U"optimal",     U"oriented",     U"provided",
      U"purpose",   U"readable",   U"safe",        U"saving",      U"selected",     U"sensitive",
      U"separated", U"shaped",     U"sided",       U"specific",    U"specified",    U"structured",
      U"supplied",  U"theoretic",  U"threaded",    U"triggered",   U"validation",   U"valued",
      U"visiting",  U"weighted",   U"wide",        U"world"};
  constexpr size_t shortest = 5;
  if (endings.contains(second)) return first != U"indivi";
  // "high-throughput", but "high-lighted", "self-less" and "single-tons".
  static const std::set<std::u32string_view> beginnings{
      U"bottom", U"compile", U"double", U"finite",  U"fixed",  U"floating", U"high",
      U"kernel", U"least",   U"low",    U"machine", U"memory", U"self",     U"single",
      U"third",  U"three",   U"two",    U"user",    U"well",   U"zero"};
  static constexpr std::u32string_view others[] = {U"er", U"fold", U"land", U"less", U"light",
                                                   U"ly", U"most", U"name", U"ton"};
  if (beginnings.contains(first) &&
      std::ranges::none_of(others, [&](auto other) { return second.starts_with(other); }))
    return true;
  // But "proceed-ings".
  return first.size() >= shortest && first.ends_with(U"ed") && !first.ends_with(U"eed") &&
         known.contains(U"the") && known.contains(second);
}

/// "pool/" in letters of a program, in front of "directory" in those of the sentence.
bool ends_name(const PageText& page, const Line& line, const Line& next) {
  const auto font_of = [&](size_t glyph) {
    return page.shown[page.glyphs[glyph].shown].state.font.get();
  };
  return (line.text.ends_with(U'/') || line.text.ends_with(U'_')) &&
         font_of(line.glyphs.back()) != font_of(next.glyphs.front());
}

std::u32string_view first_word(std::u32string_view text) {
  return text.substr(0, text.find(U' '));
}
std::u32string_view last_word(std::u32string_view text) {
  return text.substr(text.rfind(U' ') + 1);
}

/// "hood" of "hood²⁰": the number of a note is no part of its word.
std::u32string_view first_word_without_note(const PageText& page, const Line& line) {
  const std::u32string_view word = first_word(line.text);
  constexpr double largest = 0.85;
  const auto is_small = [&](size_t place) {
    const auto size = [&](size_t source) {
      return source == nothing ? 0 : page.shown[page.glyphs[source].shown].size;
    };
    return size(line.sources[place]) < largest * size(line.sources[0]);
  };
  constexpr std::u32string_view raised = U"⁰¹²³⁴⁵⁶⁷⁸⁹";
  size_t end = word.size();
  bool has_note = false;
  for (; end > 1 && !is_letter(word[end - 1]); --end)
    has_note |= raised.contains(word[end - 1]) ||
                (u_isdigit(static_cast<UChar32>(word[end - 1])) != 0 && is_small(end - 1));
  return has_note && is_letter(word[end - 1]) ? word.substr(0, end) : word;
}

/// Several words of a sentence, as licences have them.
bool is_in_capitals(std::u32string_view text) {
  constexpr long fewest = 3;
  return std::ranges::count(text, U' ') >= fewest &&
         std::ranges::none_of(text, [](char32_t c) { return u_islower(static_cast<UChar32>(c)); });
}

/// "own" of "GetOwn-", "ta" of "hash_ta-".
std::u32string last_part(std::u32string_view word) {
  while (!word.empty() && !belongs_to_word(word.back())) word.remove_suffix(1);
  size_t start = word.size();
  while (start > 0 && u_islower(static_cast<UChar32>(word[start - 1])) != 0) --start;
  if (start > 0 && start < word.size() && u_isupper(static_cast<UChar32>(word[start - 1])) != 0)
    --start;
  return plain(word.substr(start));
}

/// "hash_ta-" and "ble_size", "cus-" and "tom-layout", "GetOwn-" and "ership()": what stands
/// between two signs is a word.
bool divides_part(std::u32string_view line, std::u32string_view next, const Words& known) {
  const std::u32string first = last_part(last_word(line)), second = plain(first_word(next));
  return !first.empty() && known.contains(first + second.substr(0, second.find_first_of(U"-_,.(")));
}

/// "func-" and "tion.NAME": a blank was left out behind the sentence. "Doc-" and "Book/manual".
std::u32string rest_of_word(std::u32string_view next) {
  const std::u32string word = plain(first_word(next));
  const size_t stop = word.find_first_of(U"./");
  return stop == 0 ? word : word.substr(0, stop);
}

/// "--with custom-" and "name" in a sentence: nobody divides what is typed as it stands.
bool is_code_in_sentence(const PageText& page, const Line& line, const Line& next) {
  const auto is_typewritten = [&](size_t glyph) {
    const auto& font = page.shown[page.glyphs[glyph].shown].state.font;
    return pdf::fonts::generic_look({.base_name = font->name()}).generic ==
           pdf::fonts::GenericClass::Monospace;
  };
  return is_typewritten(line.glyphs.back()) && is_typewritten(next.glyphs.front()) &&
         !(std::ranges::all_of(line.glyphs, is_typewritten) &&
           std::ranges::all_of(next.glyphs, is_typewritten));
}

/// "testInde-" and "gree()": what has capitals inside parts its words with these.
bool has_capitals_inside(std::u32string_view name) {
  name = name.substr(name.find_last_of(U"./:(") + 1);
  if (name.find(U'-') + 1 != name.size() || !u_islower(static_cast<UChar32>(name[0]))) return false;
  return std::ranges::any_of(name,
                             [](char32_t c) { return u_isupper(static_cast<UChar32>(c)) != 0; });
}

struct Halves {
  std::u32string first, second;
};
/// Of the words at the ends of full lines that may be divided there.
std::vector<Halves> ends_with_hyphen(const std::vector<Line>& lines,
                                     const std::vector<Paragraph>& paragraphs) {
  std::vector<Halves> result;
  for (const Paragraph& paragraph : paragraphs) {
    if (paragraph.alignment != Alignment::Justify) continue;
    for (size_t i = 0; i + 1 < paragraph.lines.size(); ++i) {
      const std::u32string &text = lines[paragraph.lines[i]].text,
                           &next = lines[paragraph.lines[i + 1]].text;
      if (!paragraph.ends_early[i] && is_joinable_hyphen(text, next))
        result.push_back({plain(last_word(text)), plain(first_word(next))});
    }
  }
  return result;
}

/// "(or its short form -" and "p)"
bool is_option_in_brackets(std::u32string_view line, std::u32string_view next) {
  const size_t open = line.rfind(U'('), close = line.rfind(U')');
  return line.ends_with(U" -") && next.size() > 1 && next[1] == U')' && open != line.npos &&
         (close == line.npos || close < open);
}

}  // namespace

void add_words(const std::vector<Line>& lines, Words& words) {
  bool begins_inside = false;
  for (const Line& line : lines) {
    std::u32string_view text = line.text;
    // What a line has of a divided word is none.
    if (std::exchange(begins_inside,
                      text.ends_with(U'-') || (!text.empty() && is_hangul(text.back()))))
      text.remove_prefix(first_word(text).size());
    if (begins_inside) text.remove_suffix(last_word(text).size());
    while (!text.empty()) {
      const std::u32string_view word = first_word(text);
      words.insert(plain(word));
      // "photon-like" has two more.
      if (const size_t hyphen = word.find(U'-'); hyphen != word.npos) {
        const std::u32string first = plain(word.substr(0, hyphen));
        words.insert({first, first + U'-', plain(word.substr(hyphen))});
      }
      // So has "default=20", and "round(x,".
      if (const size_t sign = word.find_first_of(U"=("); sign != word.npos)
        words.insert(plain(word.substr(0, sign)));
      text.remove_prefix(std::min(text.size(), word.size() + 1));
    }
  }
}

bool is_read_as_one(const std::u32string& first, const std::u32string& second, const Words& known) {
  return !is_compound(first, second, known) && !known.contains(first + U'-') &&
         first.find_first_not_of(U"bcdfghjklmnpqrstvwxz") != first.npos &&
         !(known.contains(first) && known.contains(second));
}

bool find_own_hyphens(const PageText& page, std::vector<Line>& lines,
                      const std::vector<Paragraph>& paragraphs,
                      const std::function<Words()>& words_of_more_pages) {
  std::optional<Words> known, more;
  const auto is_known = [&](const std::u32string& word) {
    return known->contains(word) || more->contains(word);
  };
  std::optional<bool> divides;
  const auto divides_words = [&] {
    if (divides) return *divides;
    const std::vector<Halves> ends = ends_with_hyphen(lines, paragraphs);
    if (ends.empty()) return *(divides = false);
    if (!known) add_words(lines, known.emplace());
    const auto is_one = [&](const Halves& it) {
      return is_one_word(it.first, it.second) || known->contains(it.first + it.second);
    };
    if (std::ranges::any_of(ends, is_one)) return *(divides = true);
    if (!more) more = words_of_more_pages();
    // "fortu-" and "nately" are no words. "Bayes-" and "optimal" may be a compound of a rare one.
    int halves = 0;
    for (const auto& [first, second] : ends) {
      if (more->contains(first + second)) return *(divides = true);
      if (!is_compound(first, second, *known))
        halves += (is_known(first) ? 0 : 1) + (is_known(second) ? 0 : 1);
    }
    return *(divides = halves > 1);
  };
  const auto belongs = [&](const Line& line, const Line& next, bool is_ragged) {
    if (!known) add_words(lines, known.emplace());
    std::u32string first = plain(last_word(line.text));
    const std::u32string_view next_word = first_word_without_note(page, next);
    std::u32string second = rest_of_word(next_word);
    const auto told_by = [&](const Words& words) -> std::optional<bool> {
      if (words.contains(first + U'-' + second)) return true;
      if (words.contains(first + second)) return false;
      // "end-users", where "end-user" stands as well.
      const std::u32string other =
          second.ends_with(U's') ? second.substr(0, second.size() - 1) : second + U's';
      if (words.contains(first + U'-' + other)) return true;
      return std::nullopt;
    };
    // "de-" and "v_1.0.deb", where "dev_1.0.deb" stands as well.
    if (known->contains(first + plain(next_word))) return false;
    // "Parame-" and "ter(1)", "de-" and "fault=20".
    second = second.substr(0, second.find_first_of(U"(="));
    if (const auto told = told_by(*known)) return *told;
    // "d'an-" and "nees", "src:debian-" and "policy": the word begins behind the sign.
    if (const size_t sign = first.find_last_of(U"'\u2019:/"); sign != first.npos) {
      first.erase(0, sign + 1);
      if (const auto told = told_by(*known)) return *told;
    }
    if (divides_part(line.text, next_word, *known)) return false;
    // Nobody divides a word behind its first letter: "x-axis".
    if (is_usual_compound(first, second) || plain(last_word(line.text)).size() == 1) return true;
    // "func-" and "tions1", in front of a footnote.
    constexpr std::u32string_view digits = U"0123456789";
    if (const size_t end = second.find_last_not_of(digits) + 1;
        end < second.size() && is_one_word(first, second.substr(0, end)))
      return false;
    // "y_req-" and "y_pic2h" is a difference.
    constexpr std::u32string_view signs = U"_+=*<>0123456789";
    if (last_word(line.text).find_first_of(signs) != line.text.npos ||
        next_word.substr(0, next_word.find_first_of(U"(,")).find_first_of(signs) !=
            next_word.npos) {
      // "light_yel-" and "low"
      if (!more) more = words_of_more_pages();
      return !divides_part(line.text, next_word, *more);
    }
    if (u_isUUppercase(static_cast<UChar32>(next.text.front()))) {
      if (!more) more = words_of_more_pages();
      return told_by(*more).value_or(true);
    }
    // "Profil-" and "erstellung": German nouns would begin with a capital behind a hyphen.
    constexpr size_t shortest_noun = 6;
    constexpr std::u32string_view endings[] = {U"ung",  U"ungen",  U"heit",   U"heiten",
                                               U"keit", U"keiten", U"schaft", U"schaften"};
    if (second.size() >= shortest_noun &&
        std::ranges::any_of(endings, [&](auto ending) { return second.ends_with(ending); }))
      return false;
    // No syllable is without a vowel: "pc-presentation". But names have such: "Dr-" and "manac".
    constexpr std::u32string_view consonants = U"bcdfghjklmnpqrstvwxz";
    const std::u32string_view name = last_word(line.text);
    const bool begins_name =
        first.size() > 1 && name.size() > first.size() &&
        u_isUUppercase(static_cast<UChar32>(name[name.size() - 1 - first.size()])) != 0 &&
        u_isULowercase(static_cast<UChar32>(name[name.size() - 2])) != 0;
    if (!first.empty() && !begins_name && first.find_first_not_of(consonants) == first.npos)
      return true;
    // "minim-xmp": but Slavic ones may have "l" or "r".
    constexpr std::u32string_view never_alone = U"bcdfghjkmnpqstvwxz";
    if (second.size() > 1 && second.find_first_not_of(never_alone) == second.npos) return true;
    // "PDF-based" has one, "left-to-right" two, and "zero-width-joiner".
    const bool ends_in_capital =
        u_isUUppercase(static_cast<UChar32>(line.text[line.text.size() - 2])) != 0;
    constexpr size_t shortest = 4;
    // But "com-" and "pile-time" has only one, as "comput-" and "ing-intensive" has.
    const bool begins_compound =
        second.find(U'-') != second.npos && (first.size() >= shortest || known->contains(first)) &&
        !second.starts_with(U"ing-") && !is_one_word(first, second.substr(0, second.find(U'-')));
    // But "Computer-Werk-" and "zeuge" too.
    if (const size_t hyphen = first.rfind(U'-'); hyphen != first.npos && !ends_in_capital) {
      const std::u32string part = first.substr(hyphen + 1);
      if (known->contains(part + second.substr(0, second.find(U'-')))) return false;
      if (!known->contains(part) && divides_words()) {
        if (!more) more = words_of_more_pages();
        return more->contains(part);
      }
    }
    if (ends_in_capital || first.find(U'-') != first.npos || begins_compound) return true;
    // "end-of-line", and Indonesian says words twice: "kadang-kadang".
    if (second.starts_with(U"of-") || second.starts_with(U"and-") ||
        (first.size() >= shortest && first == second))
      return true;
    const bool is_short_word = first == U"two" || first == U"low";
    if ((first.size() >= shortest || is_short_word) && second.size() >= shortest &&
        is_compound(first, second, *known))
      return true;
    // "excitation-" and "contraction", where "excitation-transcription" stands as well.
    if (first.size() > shortest && known->contains(first + U'-')) return true;
    if (is_one_word(first, second)) return false;
    // "modern Linux-" and "distributions": a name in a sentence, and a word that stands elsewhere.
    const std::u32string_view before(line.text.data(), line.text.size() - name.size());
    if (known->contains(U"the") && first.size() >= shortest && second.size() >= shortest_noun &&
        u_isUUppercase(static_cast<UChar32>(name.front())) != 0 && before.size() > 1 &&
        u_isULowercase(static_cast<UChar32>(before[before.size() - 2])) != 0 &&
        known->contains(first)) {
      if (!more) more = words_of_more_pages();
      if (is_known(second) ||
          (second.ends_with(U's') && is_known(second.substr(0, second.size() - 1))))
        return told_by(*more).value_or(true);
    }
    // Programs that leave the ends of lines ragged seldom divide words, nor do many others.
    if (is_ragged && first == U"non" && known->contains(second)) return true;
    if (!divides_words()) {
      if (!more) more = words_of_more_pages();
      if (const auto told = told_by(*more)) return *told;
      // "Re" may be the name of a function, but "re-" and "main" is no compound.
      if (!is_prefix(first) && is_known(first) && is_known(second)) return true;
    }
    // "non-academic" and "anti-social", but "multi-plication".
    static const std::set<std::u32string_view> beginnings{U"anti",   U"multi", U"non",
                                                          U"pseudo", U"quasi", U"semi"};
    if (beginnings.contains(first)) {
      if (!more) more = words_of_more_pages();
      return told_by(*more).value_or(is_known(second) ||
                                     (first == U"non" && known->contains(U"the")));
    }
    // "previously-unknown", but "analy-sis".
    if (!more) more = words_of_more_pages();
    if (first.size() > shortest + 1 && first.ends_with(U"ly") && known->contains(U"the") &&
        is_known(second))
      return told_by(*more).value_or(true);
    // "log-logistic", but "ver-suchte".
    const bool is_short = first.size() + 1 == shortest && known->contains(U"the");
    if ((first.size() < shortest && !is_short) || second.size() < shortest ||
        ((!is_ragged || is_short) && (!known->contains(first) || !known->contains(second))))
      return told_by(*more).value_or(false);
    // What is no word anywhere, as "speci-" in front of "fied", is half of one.
    return told_by(*more).value_or(known->contains(first) || more->contains(first));
  };
  // "CONSE-" and "QUENTIAL": no word, divided where the dictionary does so.
  const auto is_syllable = [&](const std::u32string& whole, const Line& line, const Line& next) {
    const std::u32string first = plain(last_word(line.text)), second = whole.substr(first.size());
    const Syllables* english = known->contains(U"the") ? Syllables::of("en") : nullptr;
    // "WYSI-" and "WYG" in a sentence is an abbreviation.
    constexpr size_t longest_abbreviation = 9;
    const bool is_in_sentence = !is_in_capitals(line.text) || !is_in_capitals(next.text);
    const int halves = (is_known(first) ? 0 : 1) + (is_known(second) ? 0 : 1);
    return english && halves > (is_in_sentence ? 1 : 0) && first != U"non" &&
           (!is_in_sentence || whole.size() > longest_abbreviation) &&
           std::ranges::all_of(whole, is_letter) &&
           std::ranges::count(english->places_in(whole), first.size()) > 0;
  };
  // Only a word that stands elsewhere tells "WITHOUT" from "HOME-MADE".
  const auto is_divided = [&](const Line& line, const Line& next) {
    if (!known) add_words(lines, known.emplace());
    // "os.ex-" and "ecute)"
    const std::u32string whole = plain(last_word(line.text)) + plain(first_word(next.text));
    const std::u32string word = whole.substr(plain(last_word(line.text)).find_last_of(U"./:") + 1);
    const auto has = [&](const Words& words) {
      return words.contains(word) || words.contains(whole);
    };
    if (has(*known) || divides_part(line.text, next.text, *known) ||
        is_one_word(plain(last_word(line.text)), plain(first_word(next.text))))
      return true;
    if (!more) more = words_of_more_pages();
    return has(*more) || divides_part(line.text, next.text, *more) ||
           is_syllable(whole, line, next);
  };
  const auto is_capital = [](char32_t c) { return u_isUUppercase(static_cast<UChar32>(c)) != 0; };
  for (const Paragraph& paragraph : paragraphs)
    for (size_t i = 0; i + 1 < paragraph.lines.size(); ++i) {
      Line& line = lines[paragraph.lines[i]];
      const Line& next = lines[paragraph.lines[i + 1]];
      line.ends_name = ends_name(page, line, next);
      // No blank parts these words, unless one was written.
      if (const size_t behind = line.glyphs.back() + 1;
          pdf::fonts::needs_dictionary(line.text.back()) &&
          pdf::fonts::needs_dictionary(next.text.front()))
        line.goes_on = behind == page.glyphs.size() || !page.glyphs[behind].is_blank();
      if (!paragraph.ends_early[i] && line.text.size() > 2 && line.text.ends_with(U'-') &&
          is_capital(line.text[line.text.size() - 2]) && is_capital(next.text.front()))
        line.divides_word = is_divided(line, next);
      // "Mul-" and "ByPowD", where "MulByPowD" stands as well.
      if (!paragraph.ends_early[i] && line.text.size() > 2 && line.text.ends_with(U'-') &&
          is_letter(line.text[line.text.size() - 2]) &&
          !is_capital(line.text[line.text.size() - 2]) && is_capital(next.text.front())) {
        if (!known) add_words(lines, known.emplace());
        const std::u32string first = plain(last_word(line.text)), second = rest_of_word(next.text);
        const auto is_one = [&](const Words& words) { return words.contains(first + second); };
        const auto is_two = [&](const Words& words) {
          return words.contains(first + U'-' + second);
        };
        line.divides_word = is_one(*known);
        // "Post-" and "Script"
        if (!line.divides_word && !is_two(*known)) {
          if (!more) more = words_of_more_pages();
          line.divides_word = is_one(*more) && !is_two(*more);
        }
      }
      // Nobody divides an address, unless it stands whole elsewhere.
      if (!paragraph.ends_early[i] && line.text.ends_with(U'-') &&
          last_word(line.text).contains(U"://")) {
        if (!known) add_words(lines, known.emplace());
        line.divides_word = known->contains(plain(last_word(line.text)) + rest_of_word(next.text));
      }
      // "-" and "gctf" are an option, "(100)-" and "oriented" a compound, as "{list}-" and
      // "Message".
      constexpr std::u32string_view closing = U")]}>";
      if (!paragraph.ends_early[i] && line.text.ends_with(U'-') &&
          !is_joinable_hyphen(line.text, next.text) && is_letter(next.text.front()))
        line.has_own_hyphen =
            is_code_in_sentence(page, line, next) || is_option_in_brackets(line.text, next.text) ||
            (line.text.size() > 1 && closing.contains(line.text[line.text.size() - 2]) &&
             !stands_for_rest_of_word(line.text, next.text));
      if (!paragraph.ends_early[i] && line.text.ends_with(U'-') &&
          is_joinable_hyphen(line.text, next.text))
        // No part of an address begins with one: "example.org/-" and "list".
        line.has_own_hyphen =
            !line.text.ends_with(U"/-") &&
            (is_code_in_sentence(page, line, next)
                 ? !has_capitals_inside(last_word(line.text)) && !is_divided(line, next)
                 : belongs(line, next, paragraph.alignment != Alignment::Justify));
    }
  return divides_words();
}

}  // namespace pdf_editor::text_edit
