/*
 * Finds the texts on a page that are worth translating, cuts them into pieces, and works out how a
 * translation can take their place. The constructor sets programs aside and then fills texts_
 * through add_text and add_pieces, which also record underlined letters and tables. fit() later
 * turns translations into a TextEdit with edit_for, has set() lay it out, and shrinks the letters
 * until is_comfortable agrees. Positions in pieces, special words and changes count the characters
 * of the paragraph's text, so the steps in between must not change its length.
 */
#include "pdf_engine/translation/page_texts.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "foundation/utf8.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/attached.h"
#include "pdf_engine/text_edit/line_texts.h"
#include "pdf_engine/translation/sentences.h"

namespace pdf_editor::translation {

using namespace text_edit;

namespace {

// fit_whole goes down in steps of 0.05 and still tries this one: from 1 that makes eight sizes, 1,
// 0.95 and so on to 0.65.
constexpr double smallest_scale = 0.65;

/// Without the letters that only tell subsets apart: "ABCDEF+Inter".
std::string plain_name(const ShownFont& font) {
  const std::string name = font.name();
  // A name without a plus stays whole: find() gives npos, and npos + 1 is 0.
  return name.substr(name.find('+') + 1);
}

/// What stands before an item of a list, or a heading: "•", "2.", "a)", "1.2". It stays there.
size_t length_of_marker(std::u32string_view text) {
  // The result counts the space too: 3 for "a) Item", 4 for "1.2 Setup". It is 0 if the text has
  // no space or starts with one, so a lone word is no marker.
  const size_t end = text.find(U' ');
  if (end == text.npos || end == 0) return 0;
  const std::u32string_view word = text.substr(0, end);
  const bool is_sign =
      word.size() == 1 &&
      (is_bullet(word[0]) || !has_words(foundation::to_utf8(text.substr(0, 1)) + "a")) &&
      (word[0] < U'0' || word[0] > U'9');
  const bool is_number = word.find_first_not_of(U"0123456789.()") == word.npos;
  const bool is_letter = word.size() == 2 && (word[1] == U'.' || word[1] == U')');
  return is_sign || is_number || is_letter ? end + 1 : 0;
}

/// An arrow, a box to tick, "®": models drop what they do not know.
bool is_symbol(char32_t character) {
  return (character >= 0x2190 && character < 0x2c00) ||
         (character >= 0xe000 && character < 0xf900) || character == U'®' || character == U'™' ||
         character == U'©';
}

/// Without symbols at both ends, nor the dots that lead over to a page number. They stay.
std::pair<size_t, size_t> words_of(std::u32string_view text, size_t start, size_t end) {
  const auto stays = [&](size_t i) {
    // A leader dot has a space before it, so "Intro . . ." shrinks to "Intro", while "Done." keeps
    // its dot. `start` is captured by reference, so the look back at i - 1 stays within what is
    // left.
    const bool is_leader = text[i] == U'.' && i > start && text[i - 1] == U' ';
    return text[i] == U' ' || is_symbol(text[i]) || is_leader;
  };
  while (start < end && stays(start)) ++start;
  while (start < end && stays(end - 1)) --end;
  return {start, end};
}

bool has_long_word(std::string_view text) {
  // The letters must follow one another: "sin x + 2" has a run of three and fails, "area = 2"
  // passes. add_text uses it to keep formulas that contain real words.
  constexpr size_t shortest = 4;
  size_t letters = 0;
  while (!text.empty() && letters < shortest)
    letters = u_isalpha(static_cast<UChar32>(take_character(text))) ? letters + 1 : 0;
  return letters == shortest;
}

/// "iv", of a page
bool is_roman_number(std::string_view text) {
  return text.find_first_not_of("ivxl") == text.npos || text.find_first_not_of("IVXL") == text.npos;
}

/// Of a web page, a mailbox or a file: the same in all languages. "Name/Address" is not, "km/h" is.
bool is_address(std::string_view text) {
  // Without a slash there must be an "@", which the first test below finds, so the parts around
  // the slash are looked at only if there is one.
  const size_t slash = text.find('/');
  if (text.contains(' ') || (slash == text.npos && !text.contains('@'))) return false;
  return text.find_first_of("@.:~_\\0123456789") != text.npos ||
         !has_words(text.substr(0, slash)) || !has_words(text.substr(slash + 1));
}

/// Pictures that are letters of a font may have names: "envelope-open". And lines that were ended
/// by hand stay where they begin.
std::vector<std::pair<size_t, size_t>> lines_without_icons(const ParagraphText& text, size_t start,
                                                           size_t end) {
  // A ligature such as "ffi" is one glyph for a few characters. More than four from the same glyph
  // are taken for the name of a picture. Characters without a glyph form runs too, but are no
  // icons.
  constexpr size_t longest_ligature = 4;
  std::vector<std::pair<size_t, size_t>> parts;
  for (size_t i = start, next; i < end; i = next) {
    const size_t glyph = text.sources[i].glyph;
    for (next = i + 1; next < end && text.sources[next].glyph == glyph;) ++next;
    const bool is_icon = glyph != nothing && next - i > longest_ligature;
    if (!is_icon && text.text[i] != U'\n') continue;
    // In "envelope-open Mail" the icon spans 0 to 13, which leaves (0, 0) and (13, 18). Empty
    // parts may come out; parts_by_look makes nothing of them.
    parts.emplace_back(start, i);
    start = next;
  }
  parts.emplace_back(start, end);
  return parts;
}

}  // namespace

PageTexts::PageTexts(std::shared_ptr<EditablePage> page, Known& known)
    : page_(std::move(page)), known_(known) {
  // Must come first: the loop below leaves out the texts in programs_.
  find_programs();
  for (size_t i = 0; i < page_->texts().size(); ++i)
    if (!programs_.contains(i)) add_text(i);
}

const Line& PageTexts::line(size_t text, size_t index) const {
  return model().lines()[model().paragraphs[text].lines[index]];
}

void PageTexts::add_text(size_t number) {
  // Texts of the page and paragraphs of the model share their numbers. A formula is still taken if
  // it has a word of four letters, or consists of nothing but letters and spaces.
  const EditablePage::Text& known = page_->texts()[number];
  if (known.lock != EditablePage::Text::Lock::None || known.size <= 0 ||
      is_roman_number(known.text) || is_torn(number) || has_only_variables(number) ||
      (model().paragraphs[number].is_formula && !has_long_word(known.text) &&
       std::ranges::any_of(known.text, [](char c) { return !std::isalpha(c) && c != ' '; })))
    return;
  Text text{.number = number, .content = known.text, .box = known.box};
  add_pieces(text);
  // A text whose pieces were all dropped is left out, so edit_for can rely on pieces.front().
  if (!text.pieces.empty()) texts_.push_back(std::move(text));
}

namespace {

/// Fonts of formulas, large brackets and symbols, which call many of them letters.
bool has_signs(std::string_view font) {
  return std::ranges::any_of(std::initializer_list<std::string_view>{"Math", "Symbol", "cmex"},
                             [&](std::string_view part) { return font.contains(part); });
}

}  // namespace

/// "xᵢyᵢ" is no word. And nobody knows what a text says where a font calls its signs letters.
bool PageTexts::has_only_variables(size_t number) const {
  // `in_word` is the current run of ordinary letters and `longest` the best one. Digits and signs
  // are passed over and do not end a run; a variable does. For "xᵢyᵢ" with four variables, 8 > 4
  // and the longest run is 0, so the text is left alone. Without letters, 0 > 0 fails.
  size_t letters = 0, variables = 0, longest = 0, in_word = 0;
  for (const size_t index : model().paragraphs[number].lines)
    for (const size_t glyph : model().lines()[index].glyphs) {
      const Glyph& it = model().page.glyphs[glyph];
      if (it.text.empty() || !is_letter(it.text[0])) continue;
      const std::string name = plain_name(*model().page.shown[it.shown].state.font);
      if (name.starts_with("TeX-math")) return true;
      const bool is_variable = pdf::fonts::tex_design(name).is_math || has_signs(name) ||
                               (it.text[0] >= 0x1d400 && it.text[0] < 0x1d800);
      in_word = is_variable ? 0 : in_word + 1;
      ++letters, variables += is_variable, longest = std::max(longest, in_word);
    }
  return 2 * variables > letters && longest < 2;
}

/// Formulas have parts that are texts of their own, right beside the others. Nobody can tell what
/// such a line says.
bool PageTexts::is_torn(size_t number) const {
  // In parts of the letter size: for a line of size 10, the other must have its base within 3 and
  // leave a gap below 3.
  constexpr double same = 0.3, near = 0.3;
  const std::vector<size_t>& own = model().paragraphs[number].lines;
  return std::ranges::any_of(own, [&](size_t index) {
    const Line& line = model().lines()[index];
    // The gap is negative where the two overlap, which counts as near as well. `other` is an
    // element of lines(), so its address gives the index that tells own lines from foreign ones.
    return std::ranges::any_of(model().lines(), [&](const Line& other) {
      return !other.hidden && std::abs(other.base - line.base) < same * line.size &&
             (other.along - line.along).length() < 0.01 &&
             std::max(other.left - line.right, line.left - other.right) < near * line.size &&
             std::ranges::any_of(other.text, is_letter) &&
             std::ranges::find(own, static_cast<size_t>(&other - model().lines().data())) ==
                 own.end();
    });
  });
}

void PageTexts::add_pieces(Text& text) {
  // Underlines come first, because look_of reads underlined_, and the looks decide on parts, usual
  // letters and special words further down.
  for (const Attached& it :
       attached_to(model().page, model().lines(), model().paragraphs[text.number]))
    if (it.is_underline()) underlined_.insert(it.letters.begin(), it.letters.end());
  // Some lines between two words are drawn.
  std::u32string characters = characters_of(text.content);
  std::set<size_t> underscores;
  // An edit without changes gives the rows as they stand. If there are none to be had, `cells`
  // stays empty and the text is treated as one range behind its marker.
  const auto rows = set_text(model(), page_->letters(), {.paragraph = text.number});
  std::vector<std::pair<size_t, size_t>> cells;
  bool has_cells = false;
  if (rows)
    for (const Row& row : rows->rows)
      for (const Word& word : row.words) {
        const size_t start = word.letters.front().character;
        if (start == nothing) continue;
        const bool is_raised_note =
            row.index != nothing && is_raised(text.number, word.letters.front().glyph, row.index);
        // The space before a bound word is a drawn line, so it becomes "_": "read file" turns into
        // the single name "read_file". One character takes the place of one, which keeps the later
        // positions right.
        if (word.bound && !is_raised_note && start > 0 && characters[start - 1] == U' ') {
          underscores.insert(start - 1);
          characters[start - 1] = U'_';
        }
        const bool is_cell =
            word.tab && !is_behind_marker(row, static_cast<size_t>(&word - row.words.data()));
        has_cells |= is_cell;
        // A row's first word opens a range too, so in a table no piece runs from one row into the
        // next. The ranges are used only if a cell was found; otherwise the text stays whole
        // across its lines.
        const bool begins = is_cell || &word == &row.words.front();
        if (begins || cells.empty()) cells.emplace_back(start, start);
        for (const Letter& letter : word.letters)
          if (letter.character != nothing) cells.back().second = letter.character + 1;
      }
  if (has_cells)
    tables_.insert(text.number);
  else
    cells = {{length_of_marker(characters), characters.size()}};
  // The ranges pass through four cuts: raised figures, icons and forced line ends, looks, and last
  // the symbols at both ends. Positions in `read` and `characters` are used alike, so the two must
  // match character by character in number.
  const ParagraphText read = ParagraphText::read(model().lines(), model().paragraphs[text.number]);
  std::vector<std::pair<size_t, size_t>> parts;
  for (const auto& [first, last] : without_raised_figures(text.number, read, cells))
    for (const auto& [from, to] : lines_without_icons(read, first, last))
      std::ranges::copy(parts_by_look(read, from, to), std::back_inserter(parts));
  for (const auto& [first, last] : parts) {
    const auto [start, end] = words_of(characters, first, last);
    std::string content =
        foundation::to_utf8(std::u32string_view(characters).substr(start, end - start));
    if (!has_words(content) || is_address(content) || is_roman_number(content)) continue;
    // The piece goes in first because the next two functions fill it in place. find_special_words
    // compares with the usual letter, so it has to run second.
    text.pieces.push_back({start, end, std::move(content)});
    find_usual_letter(read, text.pieces.back());
    find_special_words(read, underscores, text.pieces.back());
    const ShownFont* font = text.pieces.back().font;
    // Nobody knows what letters that are others than they say would mean.
    if (is_code(text.pieces.back()) || (font && page_->letters().says_other_letters(*font)))
      text.pieces.pop_back();
  }
}

bool PageTexts::is_raised(size_t number, size_t glyph, size_t index) const {
  const Line& in = line(number, index);
  const Glyph& it = model().page.glyphs[glyph];
  // In a line of size 10, the letter must be smaller than 9 and start more than 1.5 above the
  // base. Being small is not enough, as small capitals stand on the base.
  return model().page.shown[it.shown].size < 0.9 * in.size &&
         in.y(it.origin) > in.base + 0.15 * in.size;
}

/// What "10⁹" and notes at the end of a sentence have stays as it is: in a translation, it would be
/// part of the number or the word before it.
std::vector<std::pair<size_t, size_t>> PageTexts::without_raised_figures(
    size_t number, const ParagraphText& read,
    const std::vector<std::pair<size_t, size_t>>& cells) const {
  constexpr std::u32string_view signs = U"*∗†‡§¶";
  const auto is_figure = [](char32_t sign) { return sign >= U'0' && sign <= U'9'; };
  const auto ends_words = [&](size_t i) {
    return std::u32string_view(U".,;:!?)]”»").contains(read.text[i]);
  };
  const auto is_raised = [&](size_t i) {
    const auto [glyph, index] = read.sources[i];
    return glyph != nothing && this->is_raised(number, glyph, index);
  };
  // The note "a" behind the last word, but not the end of "1st".
  const auto is_letter_of_note = [&](size_t i) {
    return is_letter(read.text[i]) && (i == 0 || !is_raised(i - 1)) &&
           (i + 1 == read.text.size() || read.text[i + 1] == U'\n' || ends_words(i + 1));
  };
  const auto is_note = [&](size_t i) {
    return is_raised(i) &&
           (is_figure(read.text[i]) || signs.contains(read.text[i]) || is_letter_of_note(i));
  };
  std::vector<std::pair<size_t, size_t>> parts;
  for (auto [start, last] : cells) {
    // A run of note signs counts as one. It is cut out if it starts or ends the range, or has a
    // figure or closing sign before it or a closing sign behind it. In "10⁹ bytes" the raised 9 is
    // at 2 behind a figure, so (0, 2) and (3, 9) remain. A raised figure between a word and a
    // space stays in the text.
    for (size_t i = start; i < last; ++i) {
      if (!is_note(i)) continue;
      const size_t first = i;
      while (i + 1 < last && is_note(i + 1)) ++i;
      const bool stands_apart = first == start || is_figure(read.text[first - 1]) ||
                                ends_words(first - 1) || i + 1 == last || ends_words(i + 1);
      if (!stands_apart) continue;
      parts.emplace_back(start, first);
      start = i + 1;
    }
    parts.emplace_back(start, last);
  }
  return parts;
}

// --- What a translation looks like ---------------------------------------------------------------

namespace {

/// Where a word of the old text stands in the new one, behind `from`.
size_t find_word(std::u32string_view text, std::u32string_view word, bool is_small, size_t from) {
  // `word` must not be empty; both callers see to that. For an unreadable character the first
  // place that has one will do, whatever stands around it.
  if (word.front() == unreadable) return text.find(word, from);
  const auto is_alphanumeric = [](char32_t c) {
    return c == U'_' || u_isalnum(static_cast<UChar32>(c)) != 0;
  };
  const bool is_note = std::ranges::none_of(word, is_letter);
  // These are words in many languages.
  constexpr std::u32string_view short_words = U"aeiosuyAEIOSUY";
  const bool is_word = (word.size() == 1 && short_words.contains(word[0])) ||
                       (word.size() == 2 && std::ranges::all_of(word, [](char32_t c) {
                          return u_islower(static_cast<UChar32>(c)) != 0;
                        }));
  if (is_word) return text.npos;
  for (size_t at = text.find(word, from); at != text.npos; at = text.find(word, at + 1)) {
    // A raised sign without letters must touch the word before it, and other words must not: a
    // small "2" is found in "Wort2", while "cat" is not found in "concat". In both cases no letter
    // or figure may follow.
    const bool touches = at > 0 && text[at - 1] != U' ' && is_alphanumeric(text[at - 1]);
    const size_t end = at + word.size();
    // Raised figures stand at the end of words, and raised words behind a number: "2ᵐᵃˣ".
    const bool is_exponent = is_small && at > 0 && text[at - 1] >= U'0' && text[at - 1] <= U'9';
    if ((touches == (is_small && is_note) || is_exponent) &&
        (end == text.size() || !is_alphanumeric(text[end])))
      return at;
  }
  return text.npos;
}

using Piece = PageTexts::Text::Piece;

/// Where words that look different stand in the translation.
struct Match {
  size_t start = 0, end = 0;  ///< in the old text
  size_t from = 0, to = 0;    ///< in the translation
  bool is_same = false;       ///< the words themselves: they keep their letters
};

// Positions of special words count from the start of the paragraph. In a piece that starts at 10,
// the word from 14 to 18 is at 4 in the content.
std::u32string phrase_in(const Piece& piece, const Piece::Special& special) {
  return characters_of(piece.content)
      .substr(special.start - piece.start, special.end - special.start);
}

/// Looks up the special words of a text in its translation.
class Matches {
 public:
  Matches(const Piece& piece, std::u32string_view translation,
          const std::map<std::string, std::string>& phrases)
      : piece_(piece), old_(characters_of(piece.content)), translation_(translation) {
    // Goes from the surest way to the loosest: the same words, then their known translations, then
    // a guess for links. The later passes are held between the neighbours already found, so the
    // matches stay in order and do not overlap, which changes_of depends on.
    matches_.resize(piece.special.size());
    for (size_t i = 0; i < matches_.size(); ++i) matches_[i] = same(piece.special[i], from(i));
    for (size_t i = 0; i < matches_.size(); ++i)
      if (!matches_[i]) matches_[i] = translated(piece.special[i], from(i), to(i), phrases);
    for (size_t i = 0; i < matches_.size(); ++i)
      if (!matches_[i] && piece.special[i].is_link)
        matches_[i] = guessed(piece.special[i], from(i), to(i));
  }

  // Special words without a match still get a try one word at a time. Those left out for their
  // drawn lines are replaced by changes_of like ordinary text.
  std::vector<Match> all(bool with_drawn_lines) const {
    std::vector<Match> found;
    for (size_t i = 0; i < matches_.size(); ++i) {
      const Piece::Special& special = piece_.special[i];
      if (special.has_drawn_lines && !with_drawn_lines) continue;
      if (matches_[i])
        found.push_back(*matches_[i]);
      else
        add_words(special, from(i), to(i), found);
    }
    return found;
  }

 private:
  size_t from(size_t number) const {
    while (number-- > 0)
      if (matches_[number]) return matches_[number]->to;
    return 0;
  }
  size_t to(size_t number) const {
    while (++number < matches_.size())
      if (matches_[number]) return matches_[number]->from;
    return translation_.size();
  }

  std::optional<Match> same(const Piece::Special& special, size_t from) const {
    const std::u32string word = pdf::fonts::ComposedText::of(phrase_in(piece_, special)).letters;
    const size_t at =
        word.empty() ? word.npos : find_word(translation_, word, special.is_small, from);
    if (at == word.npos) return std::nullopt;
    return Match{special.start, special.end, at, at + word.size(), true};
  }

  std::optional<Match> translated(const Piece::Special& special, size_t from, size_t to,
                                  const std::map<std::string, std::string>& phrases) const {
    // The key is the phrase just as phrases_of gives it, so the two must change together.
    const auto known = phrases.find(foundation::to_utf8(phrase_in(piece_, special)));
    if (known == phrases.end() || known->second.empty()) return std::nullopt;
    std::u32string phrase = characters_of(known->second);
    // The first letter is tried as it came, then small, then capital. Cutting the translation at
    // `to` keeps the phrase in front of the next match.
    const auto first = static_cast<UChar32>(phrase[0]);
    // Models begin a text with a capital.
    for (const UChar32 start : {first, u_tolower(first), u_toupper(first)}) {
      phrase[0] = static_cast<char32_t>(start);
      const size_t at = find_word(translation_.substr(0, to), phrase, false, from);
      if (at != phrase.npos) return Match{special.start, special.end, at, at + phrase.size()};
    }
    return std::nullopt;
  }

  /// A link must lead on from somewhere: about as many words, at about the same place.
  std::optional<Match> guessed(const Piece::Special& special, size_t from, size_t to) const {
    const auto words = [](std::u32string_view text) {
      std::vector<std::pair<size_t, size_t>> found;
      for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == U' ') continue;
        // A word runs from its first character to its last letter or figure, so a comma behind it
        // is left out. What has no letter or figure keeps an empty range and is removed below.
        if (i == 0 || text[i - 1] == U' ') found.emplace_back(i, i);
        if (u_isalnum(static_cast<UChar32>(text[i]))) found.back().second = i + 1;
      }
      std::erase_if(found, [](const auto& it) { return it.first >= it.second; });
      return found;
    };
    auto own = words(translation_);
    const auto old = words(old_);
    if (old.empty()) return std::nullopt;
    // Places are carried over by the ratio of word counts. With 10 old words and 12 new ones it is
    // 1.2: a link of 2 words with 5 before it is then expected at word 6, counted from 0, and 2
    // words long (2.4 rounded).
    const double growth = static_cast<double>(own.size()) / static_cast<double>(old.size());
    const auto scaled = [&](std::ptrdiff_t count) {
      return static_cast<size_t>(std::lround(growth * static_cast<double>(count)));
    };
    const auto word_at = [&](size_t character) {
      return std::ranges::count_if(
          old, [&](const auto& it) { return it.first < character - piece_.start; });
    };
    const size_t first = scaled(word_at(special.start));
    const size_t count = std::max<size_t>(1, scaled(word_at(special.end) - word_at(special.start)));
    const auto is_free = [&](const auto& it) { return it.first >= from && it.second <= to; };
    // Steps back over words that reach into the next match, then forward over those before the end
    // of the last one. If no word lies free between the two, the link gets no place.
    size_t start = std::min(first, own.size());
    while (start > 0 && (start == own.size() || own[start].second > to)) --start;
    while (start < own.size() && own[start].first < from) ++start;
    if (start == own.size() || !is_free(own[start])) return std::nullopt;
    size_t last = start;
    while (last + 1 < own.size() && last + 1 < start + count && is_free(own[last + 1])) ++last;
    // The range of a word may open with a bracket or quotation mark, and the link begins behind
    // it. The loop ends, because words without letters or figures were removed above.
    size_t begin = own[start].first;
    while (!u_isalnum(static_cast<UChar32>(translation_[begin]))) ++begin;
    return Match{special.start, special.end, begin, own[last].second};
  }

  /// Some words may be the same in both languages.
  void add_words(const Piece::Special& special, size_t from, size_t to,
                 std::vector<Match>& found) const {
    // `from` moves behind each match, so the words must come in the same order in the translation.
    // A match that ends behind `to` is dropped, as it would run into the next one.
    const std::u32string phrase = phrase_in(piece_, special);
    for (size_t start = 0; start < phrase.size();) {
      const size_t end = std::min(phrase.find(U' ', start), phrase.size());
      const Piece::Special word{special.start + start, special.start + end, special.is_small};
      if (const auto match = end > start ? same(word, from) : std::nullopt;
          match && match->to <= to)
        found.push_back(*match), from = match->to;
      start = end + 1;
    }
  }

  const Piece& piece_;
  const std::u32string old_;
  const std::u32string_view translation_;
  std::vector<std::optional<Match>> matches_;
};

/// What looks different goes on doing so where the translation says it.
std::vector<Change> changes_of(const Piece& piece, std::u32string_view translation, double scale,
                               const std::map<std::string, std::string>& phrases) {
  std::vector<Change> changes;
  // The texts are handled up to `start` in the old one and `done` in the new one. With "File"
  // known as "Datei", "Open the File menu" and "Öffnen Sie das Menü Datei" match at 9 to 13 and 20
  // to 25. That gives three changes: 0 to 9 becomes "Öffnen Sie das Menü " in the usual look, 9 to
  // 13 "Datei" in the look of "File", and 13 to 18 is removed.
  size_t start = piece.start, done = 0;
  const auto add = [&](size_t end, size_t until, size_t like) {
    if (start < end || done < until)
      changes.push_back({start, end, std::u32string(translation.substr(done, until - done)), like});
    start = end, done = until;
  };
  // Lines don't become smaller: letters take their place.
  for (const Match& it : Matches(piece, translation, phrases).all(scale == 1)) {
    add(it.start, it.from, piece.usual);
    // The same words are stepped over without a change and so keep their old letters. Others are
    // replaced, in the look of the first old letter.
    if (it.is_same)
      start = it.end, done = it.to;
    else
      add(it.end, it.to, it.start);
  }
  add(piece.end, translation.size(), piece.usual);
  return changes;
}

}  // namespace

std::vector<std::string> PageTexts::phrases_of(const Text::Piece& piece) {
  std::vector<std::string> phrases;
  for (const Piece::Special& special : piece.special) {
    std::string phrase = foundation::to_utf8(phrase_in(piece, special));
    if (!special.has_drawn_lines && has_words(phrase) && !is_address(phrase))
      phrases.push_back(std::move(phrase));
  }
  return phrases;
}

TextEdit PageTexts::edit_for(const Text& text, const std::vector<std::string>& translations,
                             double scale) {
  TextEdit edit{.paragraph = text.number, .style = {.scale = scale}, .any_font = true};
  // `translations` needs an entry for each piece, in the same order. A piece whose translation is
  // its own text gets no change, which fit() uses to leave single cells alone.
  for (size_t i = 0; i < text.pieces.size(); ++i)
    if (const auto& piece = text.pieces[i]; translations[i] != piece.content)
      std::ranges::copy(changes_of(piece, characters_of(translations[i]), scale, known_.phrases),
                        std::back_inserter(edit.changes));
  const ShownFont* font = text.pieces.front().font;
  // The names come from note_poor_fonts, so an edit made before that call lacks the mark. The font
  // of the first piece decides for the whole text.
  if (font && known_.poor_fonts.contains(plain_name(*font)))
    for (Change& change : edit.changes) change.is_whole = true;
  stay_in_column(edit);
  return edit;
}

bool PageTexts::is_typewriter(size_t glyph) const {
  const ShownText& shown = model().page.shown[model().page.glyphs[glyph].shown];
  return page_->letters().look_of(*shown.state.font).generic == pdf::fonts::GenericClass::Monospace;
}

/// Lines of a program mean nothing in another language.
bool PageTexts::is_code(const Text::Piece& piece) const {
  return piece.content.find_first_of("{}\\=<>$_#") != piece.content.npos && piece.font &&
         page_->letters().look_of(*piece.font).generic == pdf::fonts::GenericClass::Monospace;
}

/// Nor do those among them that have no such signs: "int main()". Where all of a page is written on
/// a typewriter, they may be anything.
void PageTexts::find_programs() {
  size_t letters = 0, typewritten = 0;
  // Texts written wholly in typewriter letters: `found` has those with signs of a program, `lines`
  // the rest, which may still join them.
  std::vector<size_t> lines, found;
  for (size_t i = 0; i < page_->texts().size(); ++i) {
    bool is_plain = false;
    for (const size_t index : model().paragraphs[i].lines)
      for (const size_t glyph : model().lines()[index].glyphs) {
        const bool is_other = !is_typewriter(glyph);
        is_plain |= is_other;
        ++letters, typewritten += !is_other;
      }
    if (is_plain) continue;
    const std::string& text = page_->texts()[i].text;
    const bool is_program = text.find_first_of("{}\\=<>_") != text.npos || text.contains(" -") ||
                            text.ends_with(';') || text.starts_with("$ ");
    (is_program ? found : lines).push_back(i);
  }
  constexpr size_t least_others = 4;  // of as many letters, one
  // At least a quarter of the letters must be other than typewriter ones. Of 1000 letters, 250
  // others let the search go on, and 249 end it with no programs at all.
  if (least_others * (letters - typewritten) < letters) return;
  const auto are_near = [&](size_t a, size_t b) {
    const engine::Rect &one = page_->texts()[a].box, &other = page_->texts()[b].box;
    const double size = page_->texts()[a].size;
    return one.y < other.y + other.height + size && other.y < one.y + one.height + size &&
           one.x < other.x + other.width + 4 * size && other.x < one.x + one.width + 4 * size;
  };
  // `found` grows while it is walked, so a line near a found one draws in its own neighbours next.
  // That is why it is walked by index: push_back may move the elements.
  for (size_t i = 0; i < found.size(); ++i)
    std::erase_if(lines, [&](size_t line) {
      const bool is_near = are_near(found[i], line);
      if (is_near) found.push_back(line);
      return is_near;
    });
  programs_.insert(found.begin(), found.end());
}

PageTexts::Look PageTexts::look_of(size_t glyph) const {
  const ShownText& shown = model().page.shown[model().page.glyphs[glyph].shown];
  // Sizes are compared in tenths, so 9.98 and 10.02 are one look. The font is compared by its
  // address.
  return {shown.state.font.get(), std::lround(10 * shown.size), shown.fill,
          underlined_.contains(glyph)};
}

/// One that looks like most others. The first may be bold, red or raised, and its font may lack
/// letters. Addresses and long names of a program say little, and links and words in typewriter
/// letters stand out from the text around them, however many there are.
void PageTexts::find_usual_letter(const ParagraphText& text, Text::Piece& piece) const {
  struct Count {
    size_t plain_words = 0, words = 0, letters = 0, first = nothing;
  };
  std::map<Look, Count> looks;
  // Compared in this order: words that are neither typewritten nor links, then words, then
  // letters.
  std::tuple<size_t, size_t, size_t> most;
  bool is_name = false, is_counted = false;
  for (size_t i = piece.start; i < piece.end; ++i) {
    const size_t glyph = text.sources[i].glyph;
    if (glyph == nothing) continue;
    // A word begins at the start of the piece or behind a character without a glyph. It counts
    // once, for the look of its first letter, and a name counts for no look.
    if (i == piece.start || text.sources[i - 1].glyph == nothing) {
      is_counted = false;
      const std::u32string_view rest = std::u32string_view(text.text).substr(i, piece.end - i);
      const std::u32string_view word = rest.substr(0, rest.find(U' '));
      is_name = word.find_first_of(U"/@_\\=") != word.npos || !has_words(foundation::to_utf8(word));
    }
    Count& count = looks[look_of(glyph)];
    if (count.first == nothing) count.first = i;
    // Not the quotation mark in front of it.
    const bool begins = !is_name && !is_counted && is_letter(text.text[i]);
    is_counted |= begins;
    count.words += begins, count.letters += !is_name;
    count.plain_words +=
        begins && !is_typewriter(glyph) && link_at(glyph) == model().page.links.size();
    // The second test gives a piece of nothing but names a usual letter too, as its counts stay at
    // 0 and cannot win. `usual` stays `nothing` only if no character has a glyph.
    if (const std::tuple now(count.plain_words, count.words, count.letters);
        now > most || piece.usual == nothing) {
      most = now, piece.usual = count.first;
      piece.font = model().page.shown[model().page.glyphs[glyph].shown].state.font.get();
    }
  }
}

/// The link that a letter belongs to.
size_t PageTexts::link_at(size_t glyph) const {
  const Glyph& it = model().page.glyphs[glyph];
  const ShownText& shown = model().page.shown[it.shown];
  // `up` is `along` turned a quarter to the left. For level text of size 12 and a letter 6 wide,
  // the point tested is 3 to the right of the origin and 3 above it.
  const Place up{-shown.along.y, shown.along.x};
  const Place middle = it.origin + shown.along * (it.width / 2) + up * (0.25 * shown.size);
  const auto link = std::ranges::find_if(model().page.links, [&](const LinkArea& area) {
    return area.kind == LinkArea::Kind::Link && area.box.left < middle.x &&
           area.box.right > middle.x && area.box.bottom < middle.y && area.box.top > middle.y;
  });
  // Equal to links.size() if no link covers the letter, which the callers take as "no link".
  return static_cast<size_t>(link - model().page.links.begin());
}

void PageTexts::find_special_words(const ParagraphText& text, const std::set<size_t>& underscores,
                                   Text::Piece& piece) const {
  if (piece.usual == nothing) return;
  const auto kind_of = [&](size_t i) {
    const size_t glyph = text.sources[i].glyph;
    return std::pair(look_of(glyph), link_at(glyph));
  };
  const auto usual = kind_of(piece.usual);
  auto before = usual;
  // Takes runs of the same look and link. A run ends at a space, unless a line is drawn there, so
  // words are joined again below. An unreadable character stands alone.
  for (size_t start = piece.start, end; start < piece.end; start = end) {
    end = start + 1;
    if (text.sources[start].glyph == nothing) continue;
    const auto kind = kind_of(start);
    bool is_name = false;
    const bool is_unreadable = text.text[start] == unreadable;
    for (; end < piece.end && !is_unreadable && text.text[end] != unreadable; ++end) {
      const bool is_underscore = underscores.contains(end);
      if (!is_underscore && (text.sources[end].glyph == nothing || kind_of(end) != kind)) break;
      is_name |= is_underscore;
    }
    constexpr double small = 0.9;
    const double size = static_cast<double>(std::get<long>(kind.first)) /
                        static_cast<double>(std::get<long>(usual.first));
    // Joins a run to the word before if one space parts them and both look the same: a bold "Save
    // As" becomes one phrase. That a special word ends at start - 1 also means that start - 2 is a
    // place in the text.
    const bool goes_on = !piece.special.empty() && piece.special.back().end + 1 == start &&
                         text.text[start - 1] == U' ' && before == kind && kind != usual &&
                         !is_name && !piece.special.back().has_drawn_lines && !is_unreadable &&
                         text.text[start - 2] != unreadable;
    if (goes_on)
      piece.special.back().end = end;
    else if (kind != usual || is_name || is_unreadable)
      piece.special.push_back(
          {start, end, size < small, is_name, kind.second < model().page.links.size()});
    before = kind;
  }
}

std::vector<std::pair<size_t, size_t>> PageTexts::parts_by_look(const ParagraphText& text,
                                                                size_t start, size_t end) const {
  constexpr std::u32string_view stops = U".:!?";
  std::vector<std::pair<size_t, size_t>> parts;
  const auto look_of_part = [&](size_t first, size_t last) {
    Text::Piece piece{.start = first, .end = last, .content = {}};
    find_usual_letter(text, piece);
    return piece.usual == nothing ? Look() : look_of(text.sources[piece.usual].glyph);
  };
  const auto is_other = [&](size_t i, size_t than) {
    const size_t glyph = text.sources[i].glyph;
    return glyph != nothing && look_of(glyph) != look_of(text.sources[than].glyph);
  };
  const auto gap_behind = [&](size_t i) {
    const Glyph &before = model().page.glyphs[text.sources[i].glyph],
                &next = model().page.glyphs[text.sources[i + 2].glyph];
    return (next.origin - before.origin).length() - before.width;
  };
  // "Imports  tools, utilities": wider than the gap behind the next word.
  const auto ends_label = [&](size_t i) {
    constexpr double wide = 0.4, wider = 1.3;
    // With letters of size 10, a gap of 5 is wide, being more than 4. If the next gap is 3, it
    // ends a label, as 5 > 3.9. If the next is 4 it does not, as 5 < 5.2: the line is just set
    // loosely.
    const double gap = gap_behind(i);
    const size_t blank = text.text.find(U' ', i + 2);
    const bool has_next = blank < end && blank + 1 < end &&
                          text.sources[blank - 1].glyph != nothing &&
                          text.sources[blank + 1].glyph != nothing;
    return gap > wide * model().page.shown[model().page.glyphs[text.sources[i].glyph].shown].size &&
           (!has_next || gap > wider * gap_behind(blank - 1));
  };
  // "See the Manual for more."
  const auto comes_back = [&](size_t from) {
    // If the first look appears again further on, the change is a phrase within a sentence and not
    // the start of a new one.
    for (size_t i = from; i < end; ++i)
      if (is_letter(text.text[i]) && !is_other(i, start) && text.sources[i].glyph != nothing)
        return true;
    return false;
  };
  bool is_alike = start < end && text.sources[start].glyph != nothing;
  for (size_t i = start; i < end; ++i) {
    // "Note Look here."
    is_alike = is_alike && !is_other(i, start);
    const bool begins_sentence =
        is_alike && i + 2 < end && text.text[i + 1] == U' ' &&
        text.sources[i + 2].glyph != nothing && is_other(i + 2, start) && !comes_back(i + 2) &&
        (u_isupper(static_cast<UChar32>(text.text[i + 2])) || ends_label(i));
    constexpr std::u32string_view blanks = U" \u200b";
    const bool ends = i + 1 == end || begins_sentence ||
                      (stops.contains(text.text[i]) && blanks.contains(text.text[i + 1]));
    if (!ends) continue;
    const size_t first = parts.empty() ? start : parts.back().second;
    // Only the first words are set apart, or the rest would fall into pieces.
    if (parts.size() == 1 || i + 1 == end) {
      parts.emplace_back(first, end);
      break;
    }
    // In "Note: Save it. Then quit." with a bold "Note:", the colon ends (0, 5), as the looks on
    // both sides differ. At the next end one part exists, and the rest up to `end` becomes the
    // second. Where the looks are the same, the search goes on to the next sentence; if none
    // differs, the whole range is one part.
    if (look_of_part(start, i + 1) != look_of_part(i + 1, end)) parts.emplace_back(start, i + 1);
  }
  return parts;
}

void PageTexts::note_poor_fonts(const Text& text, const std::vector<std::string>& translations) {
  // Lays the translation out on trial and looks at the new letters. The old font is noted, not the
  // one that stepped in, as edit_for asks by the font of the old text.
  const auto set = set_text(model(), page_->letters(), edit_for(text, translations));
  if (!set) return;
  for (const Row& row : set->rows)
    for (const Word& word : row.words)
      for (const Letter& letter : word.letters)
        if (letter.fresh && is_letter(letter.fresh->character))
          if (const ShownFont& own = *model().page.shown[letter.fresh->shown].state.font;
              !plain_name(own).empty() && comes_from_another(*letter.fresh, own))
            known_.poor_fonts.insert(plain_name(own));
}

/// Those of TeX have others that look the same.
bool PageTexts::comes_from_another(const NewLetter& letter, const ShownFont& own) const {
  const auto& fonts = page_->letters().fonts();
  // A letter whose font is not an added one comes from the page itself. A substitute counts as
  // foreign; a font of another family does too, unless the old one is a design of TeX.
  if (letter.font >= fonts.size() || !fonts[letter.font].added) return false;
  const NewFont& font = fonts[letter.font];
  return font.is_substitute ||
         (pdf::fonts::tex_design(own.name()).name.empty() &&
          pdf::fonts::family_key(font.added->subset_name()) != pdf::fonts::family_key(own.name()));
}

// --- Where it finds room -------------------------------------------------------------------------

/// How far the text may reach to both sides without coming near anything.
PageTexts::Column PageTexts::free_column(size_t number, double beyond_margin) const {
  const Paragraph& paragraph = model().paragraphs[number];
  const Room room(model().page, model().lines(), paragraph);
  const Extent old = old_extent(number);
  // Starts without limits and narrows line by line, so the tightest line decides for the whole
  // paragraph.
  Column column{-INFINITY, INFINITY};
  for (const size_t index : paragraph.lines) {
    const double base = model().lines()[index].base;
    const double margin = std::max(old.right, room.usual_margin(old.left)) + beyond_margin;
    column.right = std::min(column.right, room.right_end(base, old.right, margin));
    column.left = std::max(column.left, room.left_end(base, old.left, -INFINITY));
  }
  return column;
}

/// Text that is set anew fills its column; lines that stand alone have none, so they get the room
/// around them.
void PageTexts::stay_in_column(TextEdit& edit) const {
  const Paragraph& paragraph = model().paragraphs[edit.paragraph];
  const bool wraps = std::ranges::count(paragraph.ends_early, false) > 0;
  // An edit that has its width is left alone, so the second call, from fit_whole, does not move it
  // again. `wraps` is true if some line does not end early, which shows that the text has a column
  // already.
  if (!edit.sets_anew() || edit.width || wraps) return;
  const Extent old = old_extent(edit.paragraph);
  const Column free = free_column(edit.paragraph);
  double left = old.left, right = old.right;
  // Cells stay where they begin.
  const bool is_table = tables_.contains(edit.paragraph);
  switch (is_table ? Alignment::Left : paragraph.alignment) {
    case Alignment::Right:
      left = free.left;
      break;
    case Alignment::Center: {
      // Grows by the same amount on both sides, so the middle stays. An old 100 to 200 in a free
      // 60 to 220 gives 20: now 80 to 220, a width of 140 and a move of -20.
      const double side = std::min(free.right - right, left - free.left);
      left -= side, right += side;
      break;
    }
    default:
      right = free.right;
  }
  edit.width = right - left;
  edit.move = line(edit.paragraph).along * (left - old.left);
}

PageTexts::Extent PageTexts::old_extent(size_t number) const {
  Extent old;
  const Paragraph& paragraph = model().paragraphs[number];
  for (const size_t index : paragraph.lines) {
    const Line& it = model().lines()[index];
    old.left = std::min(old.left, it.left);
    old.right = std::max(old.right, it.right);
    // The first line gives the top and later ones overwrite the bottom, so the lines must run from
    // top to bottom. Size 10 on a base of 700 spans 698 to 707.5.
    if (old.rows++ == 0) old.top = it.base + 0.75 * it.size;
    old.bottom = it.base - 0.2 * it.size;
  }
  return old;
}

/// The line between two cells.
bool PageTexts::crosses_rule(const Line& frame, const Word& word, double base) const {
  // Turns the page so that the line lies level, as `word` and `base` are measured along the line.
  // fit_of turns the other way.
  const Matrix turn{frame.along.x, frame.up.x, frame.along.y, frame.up.y, 0, 0};
  return std::ranges::any_of(model().page.obstacles, [&](const Obstacle& obstacle) {
    const pdf::Rect box = content::bounds(turn, obstacle.box);
    return obstacle.kind == Obstacle::Kind::Rule && box.height() > box.width() &&
           box.left > word.left && box.left < word.left + word.width && box.bottom < base &&
           box.top > base;
  });
}

/// Lines beside and below a text may lie within the corners of it.
bool PageTexts::covers_others(size_t number, const std::vector<Row>& rows, double shift) const {
  const Paragraph& paragraph = model().paragraphs[number];
  const Room room(model().page, model().lines(), paragraph);
  const double size = line(number).size;
  return std::ranges::any_of(rows, [&](const Row& row) {
    if (row.words.empty()) return false;
    const double left = row.words.front().left + shift,
                 right = row.words.back().left + row.words.back().width + shift;
    // Where it stood before, it covers nothing that it did not.
    double old_left = INFINITY, old_right = -INFINITY;
    // Collects the old lines at the height of this row, within half a letter size. Only what
    // sticks out beyond them needs free room.
    for (const size_t index : paragraph.lines) {
      constexpr double same = 0.5;
      const Line& old = model().lines()[index];
      if (std::abs(old.base - row.base) > same * size) continue;
      old_left = std::min(old_left, old.left), old_right = std::max(old_right, old.right);
    }
    const auto is_taken = [&](double from, double to) {
      constexpr double slack = 0.1, foot = 0.1, top = 0.5;
      return to - from > 2 * slack * size &&
             !room.is_free(from + slack * size, to - slack * size, row.base - foot * size,
                           row.base + top * size);
    };
    // No old line stood at this height: the limits are still infinite and the wrong way round, so
    // the whole row is tested. Otherwise, for an old 100 to 200 and a new 90 to 230, just 90 to
    // 100 and 200 to 230 are.
    if (old_left > old_right) return is_taken(left, right);
    return is_taken(left, std::min(right, old_left)) || is_taken(std::max(left, old_right), right);
  });
}

std::optional<PageTexts::Extent> PageTexts::set(const TextEdit& edit) {
  const auto set = set_text(model(), page_->letters(), edit);
  // No value means that the edit cannot be placed: it could not be set, would cover others or runs
  // too far to the right. fit_whole then goes on to smaller letters.
  if (!set) return std::nullopt;
  const Line& frame = line(edit.paragraph);
  const double size = frame.size * edit.style.scale, shift = dot(frame.along, edit.move);
  Extent now;
  if (edit.sets_anew() && covers_others(edit.paragraph, set->rows, shift)) return std::nullopt;
  for (const Row& row : set->rows) {
    for (const Word& word : row.words)
      now.leaves_cell |= word.is_new && crosses_rule(frame, word, row.base);
    if (row.words.empty()) continue;
    now.left = std::min(now.left, row.words.front().left + shift);
    now.right = std::max(now.right, row.words.back().left + row.words.back().width + shift);
    if (now.rows++ == 0) now.top = row.base + 0.75 * size;
    now.bottom = row.base - 0.2 * size;
  }
  // A word that is wider than its column would lie over what stands beside it.
  if (edit.sets_anew()) {
    // Ragged lines may end a little further on than the longest one did.
    const double right = free_column(edit.paragraph, 0.5 * frame.size).right;
    if (now.right > std::max(right, old_extent(edit.paragraph).right) + 0.5) return std::nullopt;
  }
  return now;
}

/// It neither crowds what lies below it, nor spills out of the cells of a table.
bool PageTexts::is_comfortable(const TextEdit& edit, const Extent& now) const {
  const Extent old = old_extent(edit.paragraph);
  const Line& first = line(edit.paragraph);
  // Smaller letters are better than lines that run over the margin.
  if (now.right > std::max(free_column(edit.paragraph).right, old.right) + 0.5 * first.size)
    return false;
  if (tables_.contains(edit.paragraph) && (now.rows > old.rows || now.leaves_cell)) return false;
  if (now.bottom > old.bottom - 0.1 * first.size) return true;
  // In a second row it would be read together with what stands there.
  constexpr double beside = 2.5;
  // Undoes the 0.2 that set() took off below the last row, which gives the base of that row.
  const double base = now.bottom + 0.2 * first.size * edit.style.scale;
  if (old.rows == 1 && std::ranges::any_of(model().lines(), [&](const Line& other) {
        return &other != &first && !other.hidden && (other.along - first.along).length() < 0.01 &&
               std::abs(other.base - base) < 0.5 * first.size &&
               std::max(other.left - now.right, now.left - other.right) < beside * first.size;
      }))
    return false;
  const Paragraph& paragraph = model().paragraphs[edit.paragraph];
  // With a leading of 12, 4.8 must stay free below the new text. Without a leading, 1.2 times the
  // letter size stands in for it. The area tested starts at the old bottom, so the room that the
  // text had before is left out.
  const double distance = 0.4 * (paragraph.leading > 0 ? paragraph.leading : 1.2 * first.size);
  return Room(model().page, model().lines(), paragraph)
      .is_free(now.left, now.right, now.bottom - distance, old.bottom);
}

PageTexts::Fit PageTexts::fit_of(const TextEdit& edit, const Extent& extent) const {
  const Line& frame = line(edit.paragraph);
  // Takes line coordinates back to those of the page. For turned text the area is the upright box
  // around it.
  const Matrix place{frame.along.x, frame.along.y, frame.up.x, frame.up.y, 0, 0};
  return {.edit = edit,
          .area = content::bounds(place, {extent.left, extent.bottom, extent.right, extent.top}),
          .scale = edit.style.scale};
}

int PageTexts::letter_size(const Text& text) const {
  // Texts with cells give 0 whatever their size; others give tenths, so 10.5 becomes 105.
  if (tables_.contains(text.number)) return 0;
  return static_cast<int>(std::lround(10 * line(text.number).size));
}

bool PageTexts::has_several_lines(const Text& text) const {
  return model().paragraphs[text.number].lines.size() > 1;
}

std::optional<PageTexts::Fit> PageTexts::fit(const Text& text,
                                             const std::vector<std::string>& translations,
                                             double scale) {
  if (auto fit = fit_whole(text, translations, scale)) return fit;
  if (text.pieces.size() < 2 || !tables_.contains(text.number)) return std::nullopt;
  // One cell that is too narrow shall not keep the others from being translated.
  std::vector<std::string> original, fitting;
  for (const Text::Piece& piece : text.pieces) original.push_back(piece.content);
  fitting = original;
  // Tries the translation of each piece with the other cells unchanged, then sets those that
  // passed in one edit. That last try can still fail, since cells that fit alone may not fit
  // together.
  for (size_t i = 0; i < translations.size(); ++i) {
    std::vector<std::string> alone = original;
    alone[i] = translations[i];
    if (alone != original && fit_whole(text, alone, scale)) fitting[i] = translations[i];
  }
  return fitting == original ? std::nullopt : fit_whole(text, fitting, scale);
}

std::optional<PageTexts::Fit> PageTexts::fit_whole(const Text& text,
                                                   const std::vector<std::string>& translations,
                                                   double scale) {
  // The layout to fall back on when no size is comfortable. It is overwritten at smaller sizes, so
  // the smallest that could be set remains. Tables get none, which is what sends fit() on to
  // single cells.
  std::optional<Fit> tight;
  for (; scale > smallest_scale - 0.01; scale -= 0.05) {
    TextEdit edit = edit_for(text, translations, scale);
    stay_in_column(edit);
    auto extent = set(edit);
    // Reached if stay_in_column gave no width, as for a text that wraps. The left edge stays where
    // it is, so the edit needs no move.
    if (!extent && !edit.width && model().paragraphs[text.number].alignment == Alignment::Left) {
      // A word may need all of a narrow column, not only what the old lines took of it.
      edit.width = free_column(text.number).right - old_extent(text.number).left;
      extent = set(edit);
    }
    if (!extent) continue;
    const bool is_table = tables_.contains(text.number);
    if (is_comfortable(edit, *extent)) return fit_of(edit, *extent);
    if (!is_table) tight = fit_of(edit, *extent);
  }
  return tight;
}

}  // namespace pdf_editor::translation
