#include "pdf_engine/text_edit/text_change.h"

#include <algorithm>
#include <ranges>

#include "foundation/utf8.h"
#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/text_edit/attached_room.h"
#include "pdf_engine/text_edit/bonds.h"
#include "pdf_engine/text_edit/in_place.h"
#include "pdf_engine/text_edit/leaders.h"
#include "pdf_engine/text_edit/letter_kinds.h"
#include "pdf_engine/text_edit/named_colour.h"
#include "pdf_engine/text_edit/text_places.h"
#include "pdf_engine/text_edit/word_division.h"

namespace pdf_editor::text_edit {

using Kind = EngineError::Kind;

namespace {

/// Some programs draw letters a second time, as shapes. These would stay where they are.
bool leaves_traces(const SetText& set, const Room& room, bool moves) {
  const auto is_traced = [&](size_t glyph) {
    return room.is_traced(glyph) ||
           room.leaves_sign(glyph, moves ? std::span<const Row>() : set.rows);
  };
  constexpr double slack = 0.1;
  return std::ranges::any_of(set.dropped, is_traced) ||
         std::ranges::any_of(set.rows, [&](const Row& row) {
           return (row.changed || moves) && std::ranges::any_of(row.words, [&](const Word& word) {
                    return std::ranges::any_of(word.letters, [&](const Letter& letter) {
                      return letter.glyph != nothing &&
                             (moves || std::abs(word.left + letter.x - room.left_of(letter.glyph)) >
                                           slack) &&
                             is_traced(letter.glyph);
                    });
                  });
         });
}

/// Between words that are set anew: gaps grow and shrink with the letters, and those that filled a
/// line are as wide as blanks again.
void set_gaps(std::vector<Row>& rows, const Setting& setting, double old_blank, double scale,
              bool were_filled) {
  constexpr double thinnest = 0.6;
  for (Row& row : rows)
    for (size_t i = 1; i < row.words.size(); ++i) {
      Word& word = row.words[i];
      if (word.bound) word.gap *= scale;
      if (word.tab || word.leader || word.joined || word.bound || word.keeps_gap ||
          word.gap < thinnest * old_blank || is_behind_marker(row, i))
        continue;
      word.gap = were_filled ? setting.blank : word.gap * setting.blank / old_blank;
    }
}

/// "2." becomes smaller or larger: its words still begin where those around them do.
/// Those of a heading, where nothing else does, stay as far from their number as it is large.
void keep_words_behind_markers(std::vector<Row>& rows, const Room& room, const Setting& setting,
                               double scale) {
  constexpr double narrowest = 0.8, exact = 0.1;
  for (Row& row : rows) {
    if (row.words.size() < 2) continue;
    Word& word = row.words[1];
    const bool is_heading = word.tab && !word.leader && setting.lines == 1 &&
                            is_number(row.words[0]) &&
                            std::ranges::count_if(row.words, &Word::tab) == 1;
    if (is_heading && !room.begins_column(row.base, word.left, 1))
      word.tab = false, word.gap *= scale, word.keeps_gap = true;
    if (word.tab || is_heading || !is_behind_marker(row, 1)) continue;
    const bool is_shared =
        (setting.rest_left && std::abs(*setting.rest_left - word.left) < exact * setting.size) ||
        room.begins_column(row.base, word.left, 1);
    const double gap = word.left - row.left - row.words[0].width;
    if (is_shared) word.gap = std::max(gap, std::min(word.gap, narrowest * setting.blank));
  }
}

/// Who wants a text in the middle or at a side means that of its cell. A line that stands in none
/// has the room up to its neighbours and the margins.
void take_room_to_align(const Room& room, const Line& first, Alignment old, Setting& setting) {
  if (old == Alignment::Justify && setting.lines > 1) return;  // both edges are known
  if (const auto cell = room.edges_of_cell()) {
    // Icons and other texts may stand in it, too.
    if (setting.alignment != Alignment::Justify || old != Alignment::Left)
      setting.left = room.left_end(first.base, setting.left, cell->first);
    const double right = std::min(std::max(setting.right, first.right), cell->second);
    setting.right = std::max(right, room.right_end(first.base, first.right, cell->second));
    return;
  }
  if (setting.lines > 1) return;
  const bool is_cell = std::isfinite(room.gap_before(first.base, first.left, INFINITY));
  const auto [from, to] = is_cell
                              ? room.ends_of_entries()
                              : std::pair(room.usual_beginning(), room.usual_margin(first.left));
  setting.right = room.right_end(first.base, first.right, std::max(setting.right, to));
  if (old == Alignment::Center || old == Alignment::Right)
    setting.left = room.left_end(first.base, first.left, from);
}

/// Where its longest line ends: that has room as before. But where most long lines of the column
/// end exactly below each other, one that goes on behind them has a word that could not be divided.
double right_of_longest(const PageModel& model, const Paragraph& paragraph) {
  constexpr double exact = 0.1, indent = 5;
  constexpr long fewest = 3;
  const Line& first = model.lines()[paragraph.lines[0]];
  std::vector<double> ends;
  for (const Line& line : model.lines())
    if ((line.along - first.along).length() < 0.01 &&
        std::abs(line.left - first.left) < indent * first.size)
      ends.push_back(line.right);
  double longest = paragraph.right;
  for (const size_t line : paragraph.lines) longest = std::max(longest, model.lines()[line].right);
  // Where two lines end, there is an edge, whatever stands around.
  if (std::ranges::count_if(paragraph.lines, [&](size_t line) {
        return model.lines()[line].right > longest - exact * first.size;
      }) > 1)
    return longest;
  std::ranges::sort(ends, std::greater());
  // From the right: a few go too far, then many are equal.
  for (auto end = ends.begin(); end != ends.end(); ++end) {
    const auto next = std::ranges::find_if(
        end, ends.end(), [&](double it) { return it < *end - exact * first.size; });
    if (next - end >= fewest && next - end > 2 * (end - ends.begin()))
      return std::min(longest, *end);
    if (end - ends.begin() > fewest) break;
  }
  return longest;
}

/// Larger letters need a wider column, or the lines that somebody broke by hand would break again.
void widen_column(const Room& room, const Line& first, const Style& style, Setting& setting) {
  constexpr double bold = 1.15;
  const double growth = std::max(style.scale, 1.) * (style.changes_font() ? bold : 1);
  const double width = growth * (setting.right - setting.left);
  if (setting.alignment == Alignment::Right)
    setting.left = room.left_end(first.base, setting.left,
                                 std::max(room.usual_beginning(), setting.right - width));
  else
    setting.right = room.right_end(first.base, setting.right,
                                   std::min(room.usual_margin(setting.left), setting.left + width));
}

/// An exponent above an index, or a fraction within a line: what changes in one half would leave
/// the other one behind, or run into it.
bool tears_stack(const PageModel& model, const Paragraph& paragraph, const SetText& set) {
  constexpr double apart = 0.15, shared = 0.5, exact = 0.12, small = 0.85;
  constexpr size_t reach = 6;
  const PageText& page = model.page;
  for (const Row& row : set.rows) {
    if (!row.changed) continue;
    for (const Word& word : row.words) {
      if (!word.is_new) continue;
      for (const Letter& letter : word.letters) {
        if (letter.glyph == nothing) continue;
        const auto has_letter = [&](size_t i) {
          const auto& glyphs = model.lines()[i].glyphs;
          return std::ranges::find(glyphs, letter.glyph) != glyphs.end();
        };
        const auto number = std::ranges::find_if(paragraph.lines, has_letter);
        if (number == paragraph.lines.end()) continue;
        const Line& line = model.lines()[*number];
        const auto at =
            static_cast<size_t>(std::ranges::find(line.glyphs, letter.glyph) - line.glyphs.begin());
        const double left = line.x(page.glyphs[letter.glyph].origin),
                     right = left + page.glyphs[letter.glyph].width;
        for (size_t i = at - std::min(at, reach); i < std::min(line.glyphs.size(), at + reach);
             ++i) {
          const Glyph& other = page.glyphs[line.glyphs[i]];
          const double from = line.x(other.origin), to = from + other.width;
          const double lift = line.y(other.origin) - line.base;
          if (std::abs(line.y(other.origin - page.glyphs[letter.glyph].origin)) <
                  apart * line.size ||
              std::min(to, right) - std::max(from, left) <
                  shared * std::min(to - from, right - left))
            continue;
          const auto is_small = [&](const Glyph& it) {
            return page.shown[it.shown].size < small * line.size;
          };
          if (!is_small(other) || !is_small(page.glyphs[letter.glyph])) continue;
          const auto stands_there = [&](const Letter& it) {
            return (it.fresh || it.glyph == line.glyphs[i]) &&
                   std::abs(it.lift - lift) < exact * line.size &&
                   std::abs(it.x - letter.x - (from - left)) < exact * line.size;
          };
          const bool is_gone =
              std::ranges::find(set.dropped, line.glyphs[i]) != set.dropped.end() &&
              std::ranges::none_of(word.letters, [](const Letter& it) { return !!it.fresh; });
          if (!is_gone && std::ranges::none_of(word.letters, stands_there)) return true;
        }
      }
    }
  }
  return false;
}

/// They follow the letter in front of them, in its new look, and go when that does.
void place_mirrored(const PageModel& model, LetterCase& letters, const Paragraph& paragraph,
                    const Style& style, std::span<const MirroredLetter> mirrored, SetText& set) {
  const Line& frame = model.lines()[paragraph.lines[0]];
  const auto& glyphs = model.page.glyphs;
  for (const MirroredLetter& it : mirrored) {
    const Place offset = (glyphs[it.glyph].origin - glyphs[it.before].origin) * style.scale;
    bool is_there = false;
    for (const Row& row : set.rows)
      for (const Word& word : row.words)
        for (const Letter& letter : word.letters) {
          if (letter.glyph != it.before && !(letter.is_same && letter.anchor == it.before))
            continue;
          is_there = true;
          SetText::Beside beside{.letter = {.glyph = it.glyph}, .old = it.glyph};
          beside.at = frame.place(word.left + letter.x, row.base + letter.lift) + offset;
          if (style.changes_widths()) {
            const auto fresh = letters.word(glyphs[it.glyph].text, glyphs[it.glyph].shown, style);
            beside.letter = {.fresh = fresh && fresh->size() == 1 ? fresh->front()
                                                                  : letters.same(it.glyph, style),
                             .anchor = it.glyph};
          }
          set.mirrored.push_back(std::move(beside));
        }
    if (!is_there) set.dropped.push_back(it.glyph);
  }
}

/// The new letters that would look foreign among the others, each once.
std::string unlike_letters(const std::vector<Row>& rows) {
  std::u32string letters;
  for (const Row& row : rows)
    for (const Word& word : row.words)
      for (const Letter& letter : word.letters)
        if (letter.fresh && letter.fresh->is_unlike &&
            letters.find(letter.fresh->character) == letters.npos)
          letters += letter.fresh->character;
  return foundation::to_utf8(letters);
}

/// Letters that take the place of others, when nothing beside them may move.
std::optional<SetText> set_in_place(const PageModel& model, LetterCase& letters,
                                    const TextEdit& edit) {
  const Paragraph& paragraph = model.paragraphs[edit.paragraph];
  const ParagraphText text = ParagraphText::read(model.lines(), paragraph);
  RowBuilder builder(model.page, model.lines(), paragraph, text, letters, edit.style);
  auto rows = builder.build(edit.changes);
  if (!rows || !text_edit::set_in_place(*rows, model.page, letters, model.lines(), paragraph,
                                        builder.dropped))
    return std::nullopt;
  SetText set{std::move(*rows), std::move(builder.dropped)};
  if (leaves_traces(set, Room(model.page, model.lines(), paragraph), false)) return std::nullopt;
  // Lines and links stay.
  const Matrix turn = model.lines()[paragraph.lines[0]].turn();
  for (Attached& it : attached_to(model.page, model.lines(), paragraph)) {
    const bool is_link = it.kind == Attached::Kind::Link;
    pdf::Rect box = is_link ? model.page.links[it.index].box : model.page.rules[it.index].box;
    for (const size_t piece : it.pieces) box = content::united(box, model.page.rules[piece].box);
    set.attached.push_back({std::move(it), {content::bounds(turn, box)}});
  }
  return set;
}

/// Lines of a paragraph that only ends at the right: none had room for a word more.
bool flows_to_left(const Paragraph& paragraph) {
  constexpr size_t fewest = 4;
  return paragraph.lines.size() >= fewest &&
         std::ranges::count(paragraph.ends_early, true) <= 1;  // the last one may
}

bool is_empty(const std::vector<Row>& rows) {
  return std::ranges::all_of(rows, [](const Row& row) { return row.words.empty(); });
}

/// What goes with the text, or with its words.
std::vector<Attached> attached_to(const PageModel& model, const TextEdit& edit, bool goes) {
  std::vector<Attached> attached =
      attached_to(model.page, model.lines(), model.paragraphs[edit.paragraph]);
  // What is to be filled in stays where it is, whatever becomes of a text that goes.
  if (goes || edit.move.length() > 0 || edit.sets_anew() || edit.may_overlap)
    std::erase_if(attached, [](const Attached& it) {
      return it.kind == Attached::Kind::Blank || it.kind == Attached::Kind::Leader;
    });
  return attached;
}

std::vector<pdf::Rect> rules_of(const PageText& page, std::span<const Attached> attached) {
  std::vector<pdf::Rect> rules;
  for (const Attached& it : attached)
    if (it.kind != Attached::Kind::Link) {
      rules.push_back(page.rules[it.index].box);
      for (const size_t piece : it.pieces) rules.push_back(page.rules[piece].box);
    }
  return rules;
}

/// Mirrored letters go with the text, and are nothing to keep off. Empty if there are none.
std::vector<Line> lines_without(std::span<const MirroredLetter> mirrored, const PageModel& model) {
  if (mirrored.empty()) return {};
  std::vector<Line> lines = model.lines();
  for (const MirroredLetter& it : mirrored) lines[it.line].hidden = true;
  return lines;
}

/// Sets the rows of a changed text among all that stands around them.
class TextSetter {
 public:
  TextSetter(const PageModel& model, LetterCase& letters, const TextEdit& edit,
             std::u32string_view old_text, SetText set)
      : model_(model),
        letters_(letters),
        edit_(edit),
        old_text_(old_text),
        set_(std::move(set)),
        is_empty_(is_empty(set_.rows)),
        attached_(attached_to(model, edit, is_empty_)) {}

  Result<SetText, EngineError> run() {
    describe();
    keep_columns_of_numbers();
    find_edges();
    if (setting_.anew) set_gaps_anew();
    std::erase_if(set_.rows, [](const Row& row) { return row.words.empty() && !row.ends_early; });

    find_column();
    find_new_column();
    find_ends_of_rows();
    if (cannot_be_aligned()) return Err(EngineError(Kind::TextWouldMoveOthers));
    if (is_only_brackets() || takes_place_of_sign()) return Err(EngineError(Kind::TextNotEditable));
    if (parts_formula() || (keeps_place_ && is_end_of_full_line()))
      return Err(EngineError(Kind::TextWouldMoveOthers));
    if (!edit_.alignment && setting_.lines == 1) align_with_neighbours();
    if (!fill_rows()) return Err(EngineError(Kind::TextWouldMoveOthers));
    TRY(check_places());

    place_signs();
    if (leaves_traces(set_, room_, setting_.moves)) return Err(EngineError(Kind::TextNotEditable));
    if (!place_attached()) return Err(EngineError(Kind::TextWouldMoveOthers));
    place_mirrored(model_, letters_, paragraph_, edit_.style, mirrored_, set_);
    if (edit_.underline == true)
      set_.attached.push_back({std::nullopt, new_underlines(set_.rows, setting_.size)});
    return std::move(set_);
  }

 private:
  bool flows() const { return setting_.lines > 1 && setting_.wraps; }
  bool begins_at_left() const {
    return setting_.alignment == Alignment::Left || setting_.alignment == Alignment::Justify;
  }
  bool began_at_left() const {
    return paragraph_.alignment == Alignment::Left || paragraph_.alignment == Alignment::Justify;
  }
  double end_of_longest() const {
    double right = first_.right;
    for (const size_t line : paragraph_.lines) right = std::max(right, model_.lines()[line].right);
    return right;
  }

  // How it was set, and what is to become of that
  void describe();
  void keep_columns_of_numbers();
  void find_edges();
  void set_gaps_anew();
  // The room that it has
  void find_column();
  void forget_long_word();
  void find_new_column();
  void find_ends_of_rows();
  void align_with_neighbours();
  // What can't be
  bool cannot_be_aligned() const;
  bool is_only_brackets() const;
  bool takes_place_of_sign() const;
  bool parts_formula() const;
  bool is_end_of_full_line() const;
  Result<void, EngineError> check_places() const;
  bool leaves_neighbours() const;
  bool leaves_paint() const;
  // Its new rows, and what goes with them
  bool fill_rows();
  void justify_like_others(SetText before);
  void place_signs();
  bool place_attached();

  const PageModel& model_;
  LetterCase& letters_;
  const TextEdit& edit_;
  const std::u32string_view old_text_;
  SetText set_;
  const bool is_empty_;
  std::vector<Attached> attached_;
  const Paragraph& paragraph_ = model_.paragraphs[edit_.paragraph];
  const Line& first_ = model_.lines()[paragraph_.lines[0]];
  const bool stays_ = !edit_.may_overlap && !edit_.sets_anew() && edit_.move.length() == 0;
  const bool keeps_place_ = stays_ && !is_empty_;
  const std::vector<MirroredLetter> mirrored_ =
      mirrored_letters(model_.page, model_.lines(), paragraph_.lines);
  const std::vector<Line> others_ = lines_without(mirrored_, model_);
  const std::vector<Line>& lines_ = mirrored_.empty() ? model_.lines() : others_;
  const Room room_{model_.page, lines_, paragraph_, rules_of(model_.page, attached_)};
  const Bonds bonds_{model_.page, lines_, paragraph_, attached_};
  const size_t shown_ = model_.page.glyphs[usual_letter(model_.page, first_)].shown;
  const bool has_one_width_ = letters_.look_of(*model_.page.shown[shown_].state.font).generic ==
                              pdf::fonts::GenericClass::Monospace;
  WordDivision division_{model_, letters_, edit_.style};
  Setting setting_;
};

void TextSetter::describe() {
  setting_ = {.alignment = edit_.alignment.value_or(paragraph_.alignment),
              .right = paragraph_.right,
              .top = first_.base,
              .bottom = model_.lines()[paragraph_.lines.back()].base,
              .leading = paragraph_.leading,
              .size = first_.size,
              .blank = letters_.blank(shown_, edit_.style),
              .lines = paragraph_.lines.size(),
              .is_numbering = is_numbering(model_, first_),
              .ends_header = ends_header(model_, first_),
              .is_page_title = paragraph_.lines.size() == 1 &&
                               is_page_title(model_, first_, paragraph_.alignment),
              .is_in_stack = is_in_stack(model_, first_),
              .has_edge = paragraph_.has_edge,
              .wraps = edit_.width || std::ranges::count(paragraph_.ends_early, false) > 0,
              .is_program = first_.cell > 0 || has_one_width_,
              .may_overlap = edit_.may_overlap,
              .is_formula = paragraph_.is_formula,
              .moves = edit_.move.length() > 0,
              .anew = edit_.sets_anew(),
              .left = first_.left};
  for (const size_t line : paragraph_.lines)
    setting_.left = std::min(setting_.left, model_.lines()[line].left);
}

/// That a program wrote: each keeps its place when the one beside it changes.
void TextSetter::keep_columns_of_numbers() {
  constexpr std::u32string_view of_numbers = U"0123456789.,:+-e% ";
  if (!has_one_width_ || setting_.lines != 1 || setting_.alignment != Alignment::Right ||
      edit_.alignment || setting_.anew || set_.rows.size() != 1 || !old_text_.contains(U' ') ||
      old_text_.find_first_not_of(of_numbers) != old_text_.npos)
    return;
  setting_.alignment = Alignment::Left;
  std::vector<Word>& words = set_.rows.front().words;
  for (size_t i = 1; i < words.size(); ++i) words[i].tab = true;
}

void TextSetter::find_edges() {
  if (flows()) setting_.rest_left = left_of_rest(model_, paragraph_);
  if (setting_.lines == 1 && (setting_.alignment == Alignment::Left ||
                              (setting_.alignment == Alignment::Justify && !setting_.anew)))
    setting_.rest_left = left_below(model_, first_);
  if (edit_.style.scale != 1)
    setting_.leading *= edit_.style.scale, setting_.size *= edit_.style.scale;
  if (setting_.lines > 1 && paragraph_.alignment == Alignment::Left && setting_.anew)
    setting_.right = right_of_longest(model_, paragraph_);
  // The middle of its lines is not always that of the column which was found around them.
  if (!edit_.alignment && setting_.alignment == Alignment::Center) {
    if (setting_.anew)
      setting_.right = end_of_longest();
    else
      setting_.left -= std::max(setting_.right - end_of_longest(), 0.);
  }
  if (edit_.width) setting_.right = setting_.left + *edit_.width;
}

void TextSetter::set_gaps_anew() {
  for (Row& row : set_.rows) row.edited = true;
  if (const double old_blank = letters_.blank(shown_, {}); old_blank > 0 && setting_.blank > 0)
    set_gaps(set_.rows, setting_, old_blank, edit_.style.scale,
             paragraph_.alignment == Alignment::Justify && setting_.wraps);
}

void TextSetter::find_column() {
  if (edit_.style.changes_widths() && !edit_.alignment && begins_at_left())
    keep_words_behind_markers(set_.rows, room_, setting_, edit_.style.scale);
  if (flows() && !setting_.has_edge && setting_.alignment == Alignment::Left) {
    if (!setting_.anew) setting_.right = right_in_column(model_, paragraph_, room_, setting_.blank);
    // In another size, too, it goes on to the margin that ended its lines.
    else if (!edit_.width && !edit_.alignment)
      setting_.right =
          std::max(setting_.right,
                   room_.right_end(first_.base, setting_.right,
                                   right_in_column(model_, paragraph_, room_, setting_.blank)));
  }
  if (flows() && !setting_.anew && began_at_left()) forget_long_word();
}

/// A word that went too far has gone.
void TextSetter::forget_long_word() {
  for (Row& row : set_.rows) {
    if (row.index == nothing || row.right < paragraph_.right) continue;
    const size_t last = model_.lines()[paragraph_.lines[row.index]].glyphs.back();
    const double edge = right_of_longest(model_, paragraph_);
    if (edge < row.right - first_.size &&
        std::ranges::find(set_.dropped, last) != set_.dropped.end())
      setting_.right = row.right = edge;
  }
}

/// Of a text in another size or alignment.
void TextSetter::find_new_column() {
  if (edit_.alignment && !edit_.width && !setting_.moves) {
    const double old_left = setting_.left;
    take_room_to_align(room_, first_, paragraph_.alignment, setting_);
    // Indents stay, but lines that were in the middle or at the right have none.
    const double by = setting_.left - old_left;
    for (Row& row : set_.rows) row.left = began_at_left() ? row.left + by : setting_.left;
    if (setting_.rest_left) *setting_.rest_left += by;
  }
  if (!setting_.anew || edit_.alignment || edit_.width || setting_.lines == 1) return;
  const bool is_at_right = setting_.alignment == Alignment::Right;
  if (is_at_right ? flows_to_left(paragraph_)
                  : setting_.alignment != Alignment::Left || setting_.has_edge ||
                        !is_broken_by_hand(model_, paragraph_, setting_.blank))
    return;
  widen_column(room_, first_, edit_.style, setting_);
  if (is_at_right)
    for (Row& row : set_.rows) row.left = setting_.left;
}

void TextSetter::find_ends_of_rows() {
  const bool flows_on = flows() && !setting_.anew;
  setting_.by_hand = flows_on && begins_at_left() && (!setting_.has_edge || setting_.is_program) &&
                     is_broken_by_hand(model_, paragraph_, setting_.blank);
  setting_.is_sentence =
      flows_on && setting_.alignment == Alignment::Left && ends_in_sentence(first_.text);
  if (setting_.anew || edit_.may_overlap) return;
  // Ends of lines that were read apart from their beginnings: words can't flow around those.
  const auto is_rest = [&](size_t i) {
    const Line& line = model_.lines()[i];
    return room_.touches_last(line.left, line.base);
  };
  if (!are_two_by_themselves(model_, paragraph_, room_) &&
      std::none_of(paragraph_.lines.begin() + 1, paragraph_.lines.end(), is_rest))
    return;
  setting_.wraps = false;
  for (Row& row : set_.rows) row.ends_early = true;
}

/// Nobody would see that it stands at another side of no room.
bool TextSetter::cannot_be_aligned() const {
  constexpr double least = 0.5;
  return edit_.alignment && edit_.alignment != paragraph_.alignment &&
         edit_.alignment != Alignment::Justify && !edit_.width && !setting_.moves &&
         !edit_.may_overlap && setting_.lines == 1 && edit_.changes.empty() &&
         !edit_.style.changes_widths() &&
         setting_.right - setting_.left < first_.right - first_.left + least;
}

/// Large ones and their exponent: no line tells where words would stand.
bool TextSetter::is_only_brackets() const {
  constexpr double small = 0.85;
  const auto size_of = [&](size_t glyph) {
    return model_.page.shown[model_.page.glyphs[glyph].shown].size;
  };
  const double largest = std::ranges::max(first_.glyphs | std::views::transform(size_of));
  return !is_empty_ && !setting_.moves &&
         std::ranges::any_of(set_.dropped, [&](size_t it) { return room_.is_large_sign(it); }) &&
         std::ranges::none_of(first_.glyphs, [&](size_t it) {
           return !room_.is_large_sign(it) && size_of(it) > small * largest;
         });
}

bool TextSetter::takes_place_of_sign() const {
  const auto stands_there = [&](const Letter& letter) {
    return letter.fresh && is_word_character(letter.fresh->character) &&
           (room_.is_large_sign(letter.anchor) || room_.lies_over_letters(letter.anchor));
  };
  for (const Row& row : set_.rows)
    for (const Word& word : row.words)
      if (std::ranges::any_of(word.letters, stands_there)) return true;
  return std::ranges::any_of(set_.dropped,
                             [&](size_t glyph) { return room_.is_piece_of_bracket(glyph); });
}

/// Whether something of it would stay behind.
bool TextSetter::parts_formula() const {
  if (edit_.may_overlap) return false;
  // Its sums and brackets.
  if (setting_.moves) return room_.parts_formula(first_.left, first_.right, first_.base);
  // The limit below "max".
  const bool has_equals = old_text_.contains(U'=');
  const auto has_limit = [&](size_t glyph) {
    const std::u32string& letter = model_.page.glyphs[glyph].text;
    const bool is_word = !letter.empty() && is_letter(letter[0]);
    return (has_equals || (paragraph_.is_formula && is_word) || takes_limits(model_.page, glyph)) &&
           room_.holds(glyph);
  };
  return std::ranges::any_of(set_.dropped, [&](size_t glyph) {
    return has_limit(glyph) || (!is_empty_ && room_.has_accent(glyph));
  });
}

/// Behind a gap as wide as between columns: its word goes on below.
bool TextSetter::is_end_of_full_line() const {
  const std::u32string& text = first_.text;
  return setting_.lines == 1 && setting_.alignment == Alignment::Right && text.size() > 2 &&
         text.ends_with(U'-') && is_word_character(text[text.size() - 2]);
}

void TextSetter::align_with_neighbours() {
  if (bonds_.stands_in_middle())
    setting_.alignment = Alignment::Center, setting_.right = first_.right;
  else if (room_.goes_on() || bonds_.begins_there())
    setting_.alignment = Alignment::Left;
  else if (keeps_place_ && paragraph_.is_formula && bonds_.ends_there() &&
           !room_.begins_column(first_.base, first_.left) && !hangs_behind_marker(model_, first_) &&
           find_aligned_sign(model_.page, model_.lines(), first_) == nothing)
    setting_.alignment = Alignment::Right, setting_.right = first_.right;
  // Over the edges of its shape, too, a text keeps to the middle.
  if (edit_.may_overlap && !setting_.anew && set_.rows.size() == 1 &&
      room_.is_in_middle(first_.base, first_.left, first_.right))
    setting_.alignment = Alignment::Center, setting_.right = first_.right;
}

/// False if there is no room.
bool TextSetter::fill_rows() {
  if (setting_.alignment == Alignment::Justify && setting_.wraps) setting_.division = &division_;
  if (is_empty_) {
    set_.rows.clear();
    return true;
  }
  SetText before{set_.rows, set_.dropped};
  if (!set_rows(set_.rows, setting_, room_, set_.dropped)) return false;
  if (!edit_.alignment && stays_ && setting_.lines == 1 && set_.rows.size() > 1 &&
      setting_.alignment == Alignment::Left && !setting_.is_program && !paragraph_.is_formula)
    justify_like_others(std::move(before));
  return true;
}

/// A line by itself that took a second one is full like those around.
void TextSetter::justify_like_others(SetText before) {
  const auto right = right_of_justified(model_, first_);
  if (!right) return;
  Setting full = setting_;
  full.alignment = Alignment::Justify, full.right = *right;
  if (set_rows(before.rows, full, room_, before.dropped) && before.rows.size() == set_.rows.size())
    set_ = std::move(before);
}

Result<void, EngineError> TextSetter::check_places() const {
  if (keeps_place_) {
    if (leaves_neighbours()) return Err(EngineError(Kind::TextWouldMoveOthers));
    if (leaves_page(model_, first_, set_.rows)) return Err(EngineError(Kind::TextNotEditable));
    if (leaves_paint()) return Err(EngineError(Kind::TextWouldMoveOthers));
  }
  if (is_empty_ && stays_ && bonds_.leaves_root(set_.dropped))
    return Err(EngineError(Kind::TextNotEditable));
  return {};
}

bool TextSetter::leaves_neighbours() const {
  const std::vector<Row>& rows = set_.rows;
  // The mark of a note has no room in the margin.
  if (setting_.alignment == Alignment::Right && paragraph_.is_formula &&
      first_.left > room_.leftmost_text() && rows.size() == 1 && !rows[0].words.empty() &&
      rows[0].words.front().left < room_.leftmost_text() - first_.size && bonds_.ends_there())
    return true;
  // The rest of a formula stands behind it.
  if (setting_.lines == 1 && old_text_.ends_with(U'=') && rows.size() > 1) return true;
  return (setting_.is_page_title && leaves_header(model_, first_, rows)) ||
         tears_stack(model_, paragraph_, set_) || bonds_.are_torn(rows);
}

/// What is painted through letters may end where they did.
bool TextSetter::leaves_paint() const {
  constexpr int first_that_cuts = 4;
  if (model_.page.shown[shown_].state.mode < first_that_cuts) return false;
  const double end = end_of_longest() + 0.1 * first_.size;
  return std::ranges::any_of(set_.rows, [&](const Row& row) {
    return !row.words.empty() && row.words.back().left + row.words.back().width > end;
  });
}

void TextSetter::place_signs() {
  if (setting_.alignment == Alignment::Left && !setting_.anew)
    align_grounds(set_.rows, attached_, model_, paragraph_, setting_);
  if (edit_.style.changes_widths())
    for (Row& row : set_.rows)
      if (row.index != nothing)
        keep_places_of_dots(row, model_.page, model_.lines()[paragraph_.lines[row.index]], room_);
  lengthen_leaders(set_.rows, model_.page, letters_);
}

/// False if others would not fit to it.
bool TextSetter::place_attached() {
  for (Attached& attached : attached_) {
    std::vector<pdf::Rect> places;
    // Other texts of the same link stay where they are.
    if (setting_.moves && attached.kind == Attached::Kind::Link)
      attached.left = INFINITY, attached.right = -INFINITY;
    if (!edit_.underline || !attached.is_underline())
      places = place_with(attached, model_.page, set_.rows);
    if (stays_ && (bonds_.keeps_length(attached, places) || (is_empty_ && attached.is_field)))
      places = {bonds_.place_of(attached)};
    if (keeps_place_ && bonds_.are_torn(attached, places)) return false;
    set_.attached.push_back({std::move(attached), std::move(places)});
    if (!edit_.may_overlap && !setting_.moves &&
        (runs_into_text(model_, paragraph_, first_, set_.attached.back()) ||
         hides_more(model_, paragraph_, first_, set_.attached.back())))
      return false;
  }
  join_underlines(set_.attached, model_, paragraph_, setting_.size);
  return true;
}

Result<SetText, EngineError> set_among_others(const PageModel& model, LetterCase& letters,
                                              const TextEdit& edit) {
  const Paragraph& paragraph = model.paragraphs[edit.paragraph];
  const Line& first = model.lines()[paragraph.lines[0]];
  const bool is_leftwards = std::ranges::any_of(
      paragraph.lines, [&](size_t line) { return model.lines()[line].leftwards; });
  if (first.hidden || first.mirrored || is_leftwards)
    return Err(EngineError(Kind::TextNotEditable));
  const ParagraphText text = ParagraphText::read(model.lines(), paragraph);
  RowBuilder builder(model.page, model.lines(), paragraph, text, letters, edit.style);
  auto rows = builder.build(edit.changes);
  if (!rows) {
    std::u32string text;
    for (const Change& change : edit.changes) text += change.text;
    return Err(why_not_written(text));
  }
  // All that it says is one drawing.
  if (edit.style.scale != 1 && edit.changes.empty() && builder.dropped.empty())
    return Err(EngineError(Kind::TextNotEditable));
  if (const std::string missing = edit.any_font ? "" : unlike_letters(*rows); !missing.empty())
    return Err(EngineError(Kind::NoLikeFont, missing));
  return TextSetter(model, letters, edit, text.text, {std::move(*rows), std::move(builder.dropped)})
      .run();
}

}  // namespace

Result<SetText, EngineError> set_text(const PageModel& model, LetterCase& letters,
                                      const TextEdit& edit) {
  auto set = set_among_others(model, letters, edit);
  if (set || set.error().kind != Kind::TextWouldMoveOthers || edit.sets_anew() ||
      edit.may_overlap || edit.underline || edit.move.length() > 0 || !edit.style.is_plain())
    return set;
  if (auto in_place = set_in_place(model, letters, edit)) return std::move(*in_place);
  return set;
}

}  // namespace pdf_editor::text_edit
