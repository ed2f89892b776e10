#include "pdf_engine/text_edit/paragraph_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::text_edit {

/// "pp. 70–" above "85."
bool ParagraphFinder::is_range(std::u32string_view line, std::u32string_view next) {
  const auto is_digit = [](char32_t c) { return u_isdigit(static_cast<UChar32>(c)) != 0; };
  return line.size() > 1 && line.back() == U'\u2013' && is_digit(line[line.size() - 2]) &&
         is_digit(next.front());
}

/// Which lines their writer ended. `longest` is where the longest one ends.
void ParagraphFinder::find_early_ends(Paragraph& paragraph, double longest) const {
  const size_t count = paragraph.lines.size();
  std::set<size_t> numbered = numbered_lines(paragraph);
  if (numbered.empty()) numbered = labelled_lines(paragraph);
  if (numbered.empty()) numbered = bold_terms(paragraph);
  const ShownFont* term = font_of_term(lines_[paragraph.lines[0]]);
  for (size_t i = 0; i < count; ++i)
    paragraph.ends_early.push_back(
        i + 1 == count || numbered.contains(i + 1) || begins_code(paragraph, i + 1) ||
        (term && font_of_term(lines_[paragraph.lines[i + 1]]) == term) ||
        ends_early(lines_[paragraph.lines[i]], lines_[paragraph.lines[i + 1]], paragraph));
  for (const size_t i : loose_ends(paragraph, numbered)) paragraph.ends_early[i] = false;
  if (const auto early = static_cast<size_t>(std::ranges::count(paragraph.ends_early, true) - 1);
      early > 0 && fills_own_column(paragraph)) {
    constexpr std::u32string_view stops = U".:!?";
    const bool is_narrower = 2 * early + 1 > count;
    if (is_narrower) paragraph.right = longest;
    // A heading above it, or an item, leaves more room than any full line.
    constexpr double much = 3;
    const auto is_short = [&](const Line& line, const Line& next) {
      return (begins_sentence(next.text) || stops.contains(line.text.back()) ||
              line.text.ends_with(U';')) &&
             line.right + width_of_first_word(next) + much * line.size < longest;
    };
    for (size_t i = 0; i + 1 < count; ++i)
      if (const Line& line = lines_[paragraph.lines[i]];
          (is_narrower || !stops.contains(line.text.back())) &&
          !is_short(line, lines_[paragraph.lines[i + 1]]))
        paragraph.ends_early[i] = numbered.contains(i + 1);
  }
  for (size_t i = 0; i + 1 < count; ++i)
    if (begins_typed_item(lines_[paragraph.lines[i]].text, lines_[paragraph.lines[i + 1]].text))
      paragraph.ends_early[i] = true;
  end_sentences(paragraph);
  // A name, what somebody does and where, at the right of a letter: each begins anew.
  const auto may_stand_alone = [&](size_t i) {
    const std::u32string& text = lines_[i].text;
    return (u_isUUppercase(static_cast<UChar32>(text.front())) ||
            u_isdigit(static_cast<UChar32>(text.front()))) &&
           (i == paragraph.lines.back() || !ends_openly(text));
  };
  if (paragraph.alignment == Alignment::Right && (count > 2 || !cells_[paragraph.lines[0]]) &&
      std::ranges::all_of(paragraph.lines, may_stand_alone))
    paragraph.ends_early.assign(count, true);
  // "default 1", "default 2" and so on.
  constexpr size_t several = 3;
  const std::u32string& first = lines_[paragraph.lines[0]].text;
  const std::u32string_view first_word = std::u32string_view(first).substr(0, first.find(U' ') + 1);
  if (count >= several && first_word.size() > several &&
      std::ranges::all_of(paragraph.lines,
                          [&](size_t i) { return lines_[i].text.starts_with(first_word); }))
    paragraph.ends_early.assign(count, true);
  if (end_alike(paragraph)) paragraph.ends_early.assign(count, true);
  // Where half of the lines in the middle were ended by hand, the longest one was, too.
  if (paragraph.alignment == Alignment::Center && count > 2 &&
      2 * (std::ranges::count(paragraph.ends_early, true) - 1) >= static_cast<long>(count - 1))
    paragraph.ends_early.assign(count, true);
  // Sentences of cells go on below, wherever.
  constexpr double shortest = 3;
  for (size_t i = 0; i + 1 < count; ++i) {
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    if (paragraph.ends_early[i] && length_in_words(line.text) >= shortest &&
        (is_letter(line.text.back()) || line.text.ends_with(U',')) && goes_on_in_cell(line, next))
      paragraph.ends_early[i] = false;
    if (is_range(line.text, next.text) || (paragraph.ends_early[i] && fills_ruled_cell(line, next)))
      paragraph.ends_early[i] = false;
  }
}

/// Prose in a narrower column than the texts around it: no line had room for the next word beside
/// the longest one, and most go on in small letters.
bool ParagraphFinder::fills_own_column(const Paragraph& paragraph) const {
  constexpr double narrowest = 8, exact = 0.1, usual = 3;
  constexpr size_t fewest = 4, few = 6;
  const size_t breaks = paragraph.lines.size() - 1;
  if (breaks + 1 < fewest || paragraph.alignment != Alignment::Left) return false;
  double edge = -INFINITY, words = 0;
  for (const size_t i : paragraph.lines) edge = std::max(edge, lines_[i].right);
  size_t small = 0, early = 0;
  for (size_t i = 0; i < breaks; ++i) {
    const Line &line = lines_[paragraph.lines[i]], &next = lines_[paragraph.lines[i + 1]];
    if (has_signs_of_code(line) || begins_code(paragraph, i + 1) || has_marker(next) ||
        (line.text.starts_with(U'(') && line.text.ends_with(U')')) || is_figure(next) ||
        line.right - line.left < narrowest * line.size ||
        (i > 0 && std::abs(line.left - next.left) > exact * line.size))
      return false;
    early += line.right + word_gap * line.size + width_of_first_word(next) < edge;
    small += !begins_sentence(next.text);
    words += length_in_words(line.text);
  }
  return early <= breaks / few && 2 * small > breaks && words > usual * static_cast<double>(breaks);
}

/// Its sentence ends, and the next word would have had room.
bool ParagraphFinder::ends_by_hand(const Line& line, const Line& next, double room) const {
  constexpr std::u32string_view stops = U".:!?";
  if (!stops.contains(line.text.back()) || !begins_sentence(next.text)) return false;
  const size_t end = std::min(next.text.find(U' '), next.text.size());
  const size_t glyph = next.sources[end - 1];
  constexpr double blank = 0.4;
  return glyph != nothing && right_of(page_, next, glyph) - next.left + blank * line.size < room;
}

bool ParagraphFinder::ends_in_typewriter(const Line& line) const {
  const ShownFont* font = font_of(line.glyphs.back());
  return font && pdf::fonts::generic_look({.base_name = font->name()}).generic ==
                     pdf::fonts::GenericClass::Monospace;
}

namespace {

/// "towns.txt"
bool is_file(std::u32string_view text) {
  return !text.contains(U' ') && text.find_first_of(U"_.", 1) < text.size() - 1;
}

bool has_line_inside(std::u32string_view text) {
  return text.find(U'_', 1) < text.size() - 1;
}

/// "house_id" above "garden", "barChart" above "pieChart"
bool are_names_in_code(std::u32string_view line, std::u32string_view next) {
  return !line.contains(U' ') && !next.contains(U' ') && line.back() != U'_' &&
         (has_line_inside(line) || has_line_inside(next) ||
          (has_inner_capital(line) && has_inner_capital(next)));
}

/// "name - what it is"
bool begins_with_dash(std::u32string_view text) {
  constexpr size_t longest = 16;
  const size_t dash = std::min(text.find(U" - "), text.find(U" \u2013 "));
  return dash < longest && std::ranges::count(text.substr(0, dash), U' ') < 2;
}

/// "mail: " or "a : b"
bool begins_with_name(std::u32string_view text) {
  const size_t colon = text.find(U": "), blank = text.find(U' ');
  return (colon > 0 && colon < blank) || (blank != text.npos && colon == blank + 1);
}

bool is_in_brackets(std::u32string_view text) {
  return text.starts_with(U'(') && text.ends_with(U')');
}

/// Remarks in programs, and calls in those of Lisp.
bool ends_remark(std::u32string_view line, std::u32string_view next) {
  // No address goes on so: "https:" above "//example.org".
  const bool is_remark =
      line.starts_with(U"// ") || (line.starts_with(U"//") && line.size() > 2 &&
                                   u_isUUppercase(static_cast<UChar32>(line[2])) != 0);
  return line.ends_with(U"*/") || line.ends_with(U" *)") || line.ends_with(U" {") ||
         (is_remark && !next.starts_with(U"//")) ||
         // The same, with room between all letters.
         (line.starts_with(U"/ / ") && !next.starts_with(U"/ /")) ||
         (is_in_brackets(line) && is_in_brackets(next)) ||
         // "int a;  // a number" above "// of them"
         (next.starts_with(U"// ") && line.contains(U"//") && !line.contains(U"://"));
}

/// As entries of an index do.
bool ends_in_pages(std::u32string_view text) {
  const size_t last = text.rfind(U' ');
  return last != text.npos && last > 0 && is_letter(text[last - 1]) &&
         text.find_first_not_of(U"0123456789-–", last + 1) == text.npos;
}

bool has_round_bullet(std::u32string_view text) {
  constexpr std::u32string_view bullets = U"•▪●■➢✓◦○▫□";
  return text.size() > 2 && text[1] == U' ' && bullets.contains(text[0]);
}

/// "(a) The first of them"
bool is_lettered(std::u32string_view text) {
  return text.size() > 4 && text[0] == U'(' && text[2] == U')' && text[3] == U' ' &&
         u_isalnum(static_cast<UChar32>(text[1])) && u_isUUppercase(static_cast<UChar32>(text[4]));
}

/// "12." or "a)", or a bullet.
bool is_mark_of_item(std::u32string_view word) {
  constexpr std::u32string_view marks = U"*-";
  if (word.size() == 1) return marks.contains(word[0]) || is_bullet(word[0]);
  if (word.size() < 2 || word.size() > 4 || (word.back() != '.' && word.back() != ')'))
    return false;
  word.remove_suffix(1);
  return std::ranges::all_of(word, [](char32_t c) { return c >= '0' && c <= '9'; }) ||
         (word.size() == 1 && u_isalpha(static_cast<UChar32>(word[0])));
}

}  // namespace

/// Asks whether a line was ended by its writer, above the next one of its paragraph.
class ParagraphFinder::EarlyEnd {
 public:
  EarlyEnd(const ParagraphFinder& finder, const Line& line, const Line& next,
           const Paragraph& paragraph)
      : finder_(finder), line_(line), next_(next), paragraph_(paragraph) {
    const double letter =
        (next.right - next.left) / std::max<double>(1, static_cast<double>(next.text.size()));
    needed_ = std::max(letter * (static_cast<double>(end_of_word_) + 1.5),
                       finder.width_of_first_word(next) + 0.2 * line.size);
    room_ = paragraph.alignment == Alignment::Center || paragraph.alignment == Alignment::Right
                ? paragraph.width - (line.right - line.left)
                : paragraph.right - line.right;
  }

  bool is_early() const {
    return room_ > needed_ || are_contacts() || are_names() || is_code() || is_program() ||
           is_prompt() || is_explained() || begin_alike() || are_entries() || are_titles() ||
           are_apart() || had_room() || are_equations() || have_labels() || are_items() ||
           are_statements() || are_sentences() || finder_.begins_anew(line_, next_, paragraph_) ||
           begins_marked_item();
  }

 private:
  bool are_contacts() const;
  bool begins_other_address() const;
  bool are_names() const;
  bool is_code() const;
  bool ends_arguments() const;
  bool is_program() const;
  bool is_prompt() const;
  bool is_explained() const;
  bool begin_alike() const;
  bool are_entries() const;
  bool are_entries_of_index() const;
  bool are_titles() const;
  bool are_apart() const;
  bool had_room() const;
  bool are_equations() const;
  bool have_labels() const;
  bool are_items() const;
  bool are_statements() const;
  bool are_sentences() const;
  bool begins_marked_item() const;

  bool is_at_left() const { return paragraph_.alignment == Alignment::Left; }
  bool is_in_middle() const { return paragraph_.alignment == Alignment::Center; }
  bool begins_sentence() const { return ParagraphFinder::begins_sentence(next_.text); }
  bool ends_openly() const { return ParagraphFinder::ends_openly(line_.text); }
  /// No full line of justified text ends before its sentence does.
  bool goes_on() const {
    constexpr std::u32string_view pauses = U".:;!?";
    return paragraph_.alignment == Alignment::Justify && paragraph_.has_edge &&
           std::abs(room_) < 0.05 * line_.size && !pauses.contains(line_.text.back());
  }
  /// "E. Conrad" below a full line that ends with a comma is no item.
  bool is_name() const {
    return goes_on() && next_.text.size() > 2 && next_.text[1] == U'.' && begins_sentence();
  }
  bool changes_font() const {
    return finder_.font_of(line_.glyphs.back()) != finder_.font_of(next_.glyphs.front());
  }
  const Entry& entry_of(const Line& line) const {
    return finder_.entries_[static_cast<size_t>(&line - finder_.lines_.data())];
  }

  const ParagraphFinder& finder_;
  const Line& line_;
  const Line& next_;
  const Paragraph& paragraph_;
  const Entry& entry_ = entry_of(line_);
  const Entry& next_entry_ = entry_of(next_);
  const size_t end_of_word_ = end_of_first_word(next_.text);
  const std::u32string_view first_word_ =  // with the blank behind it
      std::u32string_view(next_.text).substr(0, end_of_word_ + 1);
  const bool is_pair_ = paragraph_.lines.size() == 2;
  const bool is_vague_ = is_pair_ && !paragraph_.has_edge;  // nothing tells where its column ends
  double needed_ = 0;                                       // for the next line's first word
  double room_ = 0;                                         // that the line had
};

/// People, where they live and how to reach them.
bool ParagraphFinder::EarlyEnd::are_contacts() const {
  // On a title page, or below what it is for, it has a line of its own.
  if ((is_in_middle() || is_vague_) &&
      (is_address(line_.text) || is_address(next_.text) || is_imprint(next_.text)))
    return true;
  if (is_in_middle() &&
      (finder_.is_short_block(paragraph_, needed_) || finder_.is_imprint_block(paragraph_) ||
       (line_.text.contains(U'@') && next_.text.contains(U'@') && begins_sentence())))
    return true;
  return begins_other_address();
}

bool ParagraphFinder::EarlyEnd::begins_other_address() const {
  // Links have a colour of their own.
  const auto colour_of = [&](size_t glyph) -> const std::string& {
    return finder_.page_.shown[finder_.page_.glyphs[glyph].shown].fill;
  };
  if (!goes_on() && is_address(next_.text) &&
      colour_of(line_.glyphs.back()) != colour_of(next_.glyphs.front()))
    return true;
  // "More about it: https://example.org", and then something else.
  const auto ends_in_address = [](std::u32string_view text) {
    return is_address(text.substr(text.rfind(U' ') + 1));
  };
  return is_vague_ && is_at_left() && ends_in_address(line_.text) && begins_sentence() &&
         (ends_in_address(next_.text) || finder_.is_free_to_margin(line_, next_, needed_));
}

bool ParagraphFinder::EarlyEnd::are_names() const {
  return is_vague_ && ((is_file(line_.text) && is_file(next_.text)) ||
                       are_names_in_code(line_.text, next_.text) ||
                       (begins_with_dash(line_.text) && begins_with_dash(next_.text)));
}

/// Whatever its font is.
bool ParagraphFinder::EarlyEnd::is_code() const {
  return (line_.text.contains(U" <- ") && next_.text.contains(U" <- ")) || ends_arguments() ||
         // "Number all[]," above "Number rest);"
         (is_vague_ && has_signs_of_code(line_) && next_.text.ends_with(U';')) ||
         // "void f(int x)" above "{ g(x);"
         (line_.text.ends_with(U')') && next_.text.starts_with(U"{ ")) ||
         ends_remark(line_.text, next_.text);
}

/// The arguments of a function, and what it begins with.
bool ParagraphFinder::EarlyEnd::ends_arguments() const {
  constexpr double longest = 3;
  return length_in_words(next_.text) <= longest &&
         ((next_.text.ends_with(U");") && line_.text.ends_with(U',') &&
           length_in_words(line_.text) <= longest) ||
          (is_vague_ && next_.text.ends_with(U';') && line_.text.ends_with(U')')));
}

/// In letters of one width.
bool ParagraphFinder::EarlyEnd::is_program() const {
  // "int main()" above "try": all of the next line would have fitted.
  if (is_vague_ && entry_.has_one_width && next_entry_.has_one_width &&
      finder_.is_free_to_margin(line_, next_, next_.right - next_.left + line_.size))
    return true;
  constexpr double further = 0.6;
  if (!is_at_left() || next_.left <= line_.left + further * line_.size ||
      !next_entry_.has_one_width || !next_entry_.is_typewriter)
    return false;
  // A command stands by itself, further in than the sentence that tells of it. So do the steps of a
  // program below what they belong to.
  return !entry_.is_typewriter ||
         (entry_.has_one_width &&
          !(has_marker(line_) && finder_.hangs_behind_marker(line_, next_)));
}

/// What was typed behind a prompt, whatever its font, and what came of it.
bool ParagraphFinder::EarlyEnd::is_prompt() const {
  constexpr std::u32string_view prompts[] = {U"> ", U">>> ", U"$ "};
  const auto is_typed = [](const Entry& it) { return it.has_one_width && it.is_typewriter; };
  const auto has_prompt = [&](const Line& it) {
    return is_typed(entry_of(it)) && std::ranges::any_of(prompts, [&](std::u32string_view prompt) {
             return it.text.starts_with(prompt);
           });
  };
  if (has_prompt(line_))
    return has_prompt(next_) || (begins_sentence() && !line_.text.ends_with(U'\\'));
  return has_prompt(next_) && !is_typed(entry_);
}

/// A name in a font of its own, and below it what is said about that.
bool ParagraphFinder::EarlyEnd::is_explained() const {
  if (!begins_sentence()) return false;
  // "find(name : string)"
  if (line_.text.ends_with(U')') && entry_.font != next_entry_.font && changes_font()) return true;
  // A row of names.
  return entry_.is_typewriter && entry_.fonts.size() == 1 &&
         !pdf::fonts::may_go_on_between(line_.text.back(), next_.text.front()) &&
         finder_.font_of(next_.glyphs.front()) != entry_.font && !next_entry_.is_typewriter &&
         !ends_openly();
}

bool ParagraphFinder::EarlyEnd::begin_alike() const {
  if (!goes_on() && text_edit::begin_alike(line_.text, next_.text)) return true;
  if (!first_word_.ends_with(U' ')) return false;
  const bool has_same_word = line_.text.starts_with(first_word_);
  // "/usr/bin/python3 setup.py" above "/usr/bin/python3 test.py"
  constexpr size_t long_name = 12;
  if (has_same_word && first_word_.size() > long_name && first_word_.contains(U'/')) return true;
  if (!has_same_word || !is_vague_ || ends_openly()) return false;
  // "show all" above "show one"
  constexpr size_t shortest_word = 4;
  constexpr double longest_command = 12, longest_entry = 22;
  const double width = line_.right - line_.left;
  if (first_word_.size() > shortest_word && !next_.text.ends_with(U'.') &&
      width < longest_command * line_.size)
    return true;
  // "Draw an axis" above "Draw several axes"
  return begins_sentence() && first_word_.size() > 2 && width < longest_entry * line_.size;
}

bool ParagraphFinder::EarlyEnd::are_entries() const {
  constexpr double exact = 0.05;
  if ((is_pair_ && finder_.begins_reference(line_, next_)) ||
      finder_.stand_before_names(line_, next_) || finder_.stand_in_columns(line_, next_))
    return true;
  // The rest of an entry would be indented.
  if (std::abs(line_.left - next_.left) < exact * line_.size && !ends_openly() &&
      begins_sentence() && ends_with_page(next_.text) && finder_.is_in_index(next_))
    return true;
  if (is_vague_ &&
      (finder_.stand_behind_labels(line_, next_) || finder_.stand_behind_arrows(line_, next_)))
    return true;
  // The rows of a grammar: "house ::=" or "|" stands in front.
  if (const Line* sign = finder_.text_before(next_);
      sign && (sign->text.ends_with(U"::=") || sign->text == U"|"))
    return true;
  return are_entries_of_index();
}

/// As the one above or below them.
bool ParagraphFinder::EarlyEnd::are_entries_of_index() const {
  if (!is_at_left() || !ends_in_pages(line_.text) || !ends_in_pages(next_.text)) return false;
  if (!is_vague_) {
    const auto entries = std::ranges::count_if(
        paragraph_.lines, [&](size_t i) { return ends_in_pages(finder_.lines_[i].text); });
    return entries > 2 && 2 * entries > std::ssize(paragraph_.lines);
  }
  constexpr double directly = 1.6, indent = 2;
  const auto is_entry_around = [&](size_t i) {
    const Line& other = finder_.lines_[i];
    return &other != &line_ && &other != &next_ && same_frame(line_, other) &&
           std::abs(other.left - line_.left) < indent * line_.size && ends_in_pages(other.text);
  };
  return std::ranges::any_of(finder_.near(next_.base, line_.base, directly * line_.size),
                             is_entry_around);
}

bool ParagraphFinder::EarlyEnd::are_titles() const {
  if (begins_sentence() && !line_.text.ends_with(U',') && finder_.differ_in_colour(line_, next_))
    return true;
  // Each with its own remark in brackets, or with room for more.
  return is_pair_ && is_at_left() && finder_.are_two_titles(line_, next_) &&
         ((line_.text.ends_with(U')') && next_.text.ends_with(U')')) ||
          (is_vague_ && finder_.is_free_to_margin(line_, next_, needed_)));
}

/// The next line begins where no line of the same text would.
bool ParagraphFinder::EarlyEnd::are_apart() const {
  // No item goes on further out than it began.
  constexpr double out = 0.3;
  if (is_vague_ && has_marker(line_) && next_.left < line_.left - out * line_.size &&
      begins_sentence() && !ends_openly())
    return true;
  if (is_pair_ && !is_in_middle() && finder_.goes_on_behind_gap(line_, next_)) return true;
  if (!is_at_left()) return false;
  // No last line begins so far from the left and ends where the first one does: both stand at the
  // right.
  constexpr double farther = 3, exact = 0.05;
  if (next_.left > line_.left + farther * line_.size &&
      std::abs(next_.right - line_.right) < exact * line_.size &&
      next_.right - next_.left < (line_.right - line_.left) / 2)
    return true;
  // Behind the first, only a line that begins on purpose is indented.
  const bool is_first = &line_ == &finder_.lines_[paragraph_.lines[0]];
  return !is_first && next_.left > line_.left + 0.6 * line_.size;
}

bool ParagraphFinder::EarlyEnd::had_room() const {
  // Two texts in a box that had room for another word.
  const double in_box = finder_.cell_right(line_, next_) - line_.right;
  if (is_vague_ && is_at_left() && std::isfinite(in_box) && in_box > needed_ + 0.5 * line_.size &&
      (begins_sentence() || u_isdigit(static_cast<UChar32>(next_.text[0]))))
    return true;
  return finder_.had_room_in_box(paragraph_) ||
         finder_.begins_beside_white(line_, next_, paragraph_, needed_) ||
         ((is_vague_ || is_in_middle()) &&
          finder_.begins_below_room(line_, next_, paragraph_.alignment, needed_)) ||
         (finder_.is_code_line(line_, next_, paragraph_) &&
          finder_.has_room_in_column(line_, needed_)) ||
         finder_.ends_justified(line_, next_, paragraph_) ||
         (is_vague_ && finder_.hangs_out(line_, next_) &&
          (finder_.has_room_in_column(line_, needed_) || finder_.is_name_below(line_, next_)));
}

bool ParagraphFinder::EarlyEnd::are_equations() const {
  constexpr double longest = 15;
  const auto count =
      std::min(std::ranges::count(line_.text, U'='), std::ranges::count(next_.text, U'='));
  return count > 0 && (line_.right - line_.left < longest * line_.size || (is_pair_ && count > 1));
}

bool ParagraphFinder::EarlyEnd::have_labels() const {
  // What began in brackets goes on below.
  const bool is_in_bracket =
      std::ranges::count(line_.text, U'(') > std::ranges::count(line_.text, U')');
  if (!goes_on() && !is_in_bracket && begins_with_name(line_.text) && begins_with_name(next_.text))
    return true;
  if (paragraph_.has_edge || !begins_with_label(next_.text)) return false;
  // "Phone: 123" in the middle below an address.
  if (is_vague_ && is_in_middle() && begins_sentence() && !ends_openly()) return true;
  // The first one may be the second line of its entry.
  return begins_with_label(line_.text) || line_.left > next_.left + 0.7 * line_.size ||
         std::ranges::count_if(
             paragraph_.lines,
             [&](size_t i) { return begins_with_label(finder_.lines_[i].text); }) > 2 ||
         changes_font();
}

bool ParagraphFinder::EarlyEnd::are_items() const {
  // "— Another one" below the second line of "— One of them ..."
  const Line& top = finder_.lines_[paragraph_.lines[0]];
  constexpr std::u32string_view pauses = U".:;,!?…";
  if (next_.text.size() > 2 && next_.text[1] == U' ' && is_bullet(next_.text[0]) &&
      top.text.starts_with(next_.text.substr(0, 2)) && pauses.contains(line_.text.back()))
    return true;
  return (!is_name() && has_marker(line_) && has_marker(next_) &&
          std::abs(line_.left - next_.left) <= 0.5 * line_.size) ||
         (has_round_bullet(line_.text) && has_round_bullet(next_.text)) ||
         (is_figure(line_) && is_figure(next_)) || (is_vague_ && is_lettered(next_.text)) ||
         finder_.has_picture_before(next_) ||
         (finder_.has_colour_before(line_) && finder_.has_colour_before(next_)) ||
         (finder_.has_circle_before(line_) && finder_.has_circle_before(next_)) ||
         finder_.begins_example(line_, next_, paragraph_);
}

bool ParagraphFinder::EarlyEnd::are_statements() const {
  if (text_edit::are_statements(line_.text, next_.text)) return true;
  if (line_.text.back() != U';') return false;
  const bool is_next = next_.text.back() == U';';
  // Some end at one place by accident.
  if (paragraph_.has_edge) return is_next && has_signs_of_code(line_);
  // "x;" below "f(a, b, c); y;"
  constexpr double longest = 6;
  return length_in_words(line_.text) <= longest || (is_next && !next_.text.contains(U' '));
}

/// Two below each other, and nothing says where their column ends.
bool ParagraphFinder::EarlyEnd::are_sentences() const {
  constexpr std::u32string_view stops = U".!?", halves = U";:";
  return is_vague_ && u_isUUppercase(static_cast<UChar32>(next_.text[0])) &&
         ((stops.contains(line_.text.back()) && !finder_.fills_column_around(line_)) ||
          (halves.contains(line_.text.back()) && finder_.has_room_in_column(line_, needed_)));
}

bool ParagraphFinder::EarlyEnd::begins_marked_item() const {
  constexpr std::u32string_view ends = U".,:;!?";
  return !is_name() && ends.contains(line_.text.back()) &&
         is_mark_of_item(std::u32string_view(next_.text).substr(0, end_of_word_));
}

/// The next line's first word would still have fitted, or begins something else.
bool ParagraphFinder::ends_early(const Line& line, const Line& next,
                                 const Paragraph& paragraph) const {
  return !is_joinable_hyphen(line.text, next.text) &&
         !fills_column_with_squares(line, next, paragraph) &&
         EarlyEnd(*this, line, next, paragraph).is_early();
}

}  // namespace pdf_editor::text_edit
