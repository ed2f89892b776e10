#include "pdf_engine/text_edit/text_change.h"

#include <algorithm>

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

Result<SetText, EngineError> set_among_others(const PageModel& model, LetterCase& letters,
                                              const TextEdit& edit) {
  const Paragraph& paragraph = model.paragraphs[edit.paragraph];
  const Line& first = model.lines()[paragraph.lines[0]];
  const bool is_leftwards = std::ranges::any_of(
      paragraph.lines, [&](size_t line) { return model.lines()[line].leftwards; });
  if (first.hidden || first.mirrored || is_leftwards)
    return Err(EngineError(Kind::TextNotEditable));
  ParagraphText text = ParagraphText::read(model.lines(), paragraph);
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

  const size_t shown = model.page.glyphs[usual_letter(model.page, first)].shown;
  const pdf::fonts::FontLook& look = letters.look_of(*model.page.shown[shown].state.font);
  Setting setting{
      .alignment = edit.alignment.value_or(paragraph.alignment),
      .right = paragraph.right,
      .top = first.base,
      .bottom = model.lines()[paragraph.lines.back()].base,
      .leading = paragraph.leading,
      .size = first.size,
      .blank = letters.blank(shown, edit.style),
      .lines = paragraph.lines.size(),
      .is_numbering = is_numbering(model, first),
      .ends_header = ends_header(model, first),
      .is_page_title =
          paragraph.lines.size() == 1 && is_page_title(model, first, paragraph.alignment),
      .is_in_stack = is_in_stack(model, first),
      .has_edge = paragraph.has_edge,
      .wraps = edit.width || std::ranges::count(paragraph.ends_early, false) > 0,
      .is_program = first.cell > 0 || look.generic == pdf::fonts::GenericClass::Monospace,
      .may_overlap = edit.may_overlap,
      .is_formula = paragraph.is_formula,
      .moves = edit.move.length() > 0,
      .anew = edit.sets_anew(),
      .left = first.left};
  for (size_t line : paragraph.lines)
    setting.left = std::min(setting.left, model.lines()[line].left);
  // Numbers in columns that a program wrote: each keeps its place when the one beside it changes.
  constexpr std::u32string_view of_numbers = U"0123456789.,:+-e% ";
  if (look.generic == pdf::fonts::GenericClass::Monospace && setting.lines == 1 &&
      setting.alignment == Alignment::Right && !edit.alignment && !setting.anew &&
      rows->size() == 1 && text.text.find(U' ') != text.text.npos &&
      text.text.find_first_not_of(of_numbers) == text.text.npos) {
    setting.alignment = Alignment::Left;
    for (size_t i = 1; i < rows->front().words.size(); ++i) rows->front().words[i].tab = true;
  }
  if (paragraph.lines.size() > 1 && setting.wraps)
    setting.rest_left = left_of_rest(model, paragraph);
  if (paragraph.lines.size() == 1 && (setting.alignment == Alignment::Left ||
                                      (setting.alignment == Alignment::Justify && !setting.anew)))
    setting.rest_left = left_below(model, first);
  if (edit.style.scale != 1) setting.leading *= edit.style.scale, setting.size *= edit.style.scale;
  if (setting.lines > 1 && paragraph.alignment == Alignment::Left && setting.anew)
    setting.right = right_of_longest(model, paragraph);
  // The middle of its lines is not always that of the column which was found around them.
  if (!edit.alignment && setting.alignment == Alignment::Center) {
    double right = first.right;
    for (const size_t line : paragraph.lines) right = std::max(right, model.lines()[line].right);
    if (setting.anew)
      setting.right = right;
    else
      setting.left -= std::max(setting.right - right, 0.);
  }
  if (edit.width) setting.right = setting.left + *edit.width;
  if (setting.anew) {
    for (Row& row : *rows) row.edited = true;
    if (const double old_blank = letters.blank(shown, {}); old_blank > 0 && setting.blank > 0)
      set_gaps(*rows, setting, old_blank, edit.style.scale,
               paragraph.alignment == Alignment::Justify && setting.wraps);
  }

  SetText set{std::move(*rows), std::move(builder.dropped)};
  std::erase_if(set.rows, [](const Row& row) { return row.words.empty() && !row.ends_early; });
  bool is_empty = std::ranges::all_of(set.rows, [](const Row& row) { return row.words.empty(); });
  std::vector<Attached> all_attached = attached_to(model.page, model.lines(), paragraph);
  // What is to be filled in stays where it is, whatever becomes of a text that goes.
  if (is_empty || edit.move.length() > 0 || edit.sets_anew() || edit.may_overlap)
    std::erase_if(all_attached, [](const Attached& it) {
      return it.kind == Attached::Kind::Blank || it.kind == Attached::Kind::Leader;
    });
  std::vector<pdf::Rect> own_rules;
  for (const Attached& it : all_attached)
    if (it.kind != Attached::Kind::Link) {
      own_rules.push_back(model.page.rules[it.index].box);
      for (const size_t piece : it.pieces) own_rules.push_back(model.page.rules[piece].box);
    }
  // Mirrored letters go with the text, and are nothing to keep off.
  const auto mirrored = mirrored_letters(model.page, model.lines(), paragraph.lines);
  std::vector<Line> others;
  if (!mirrored.empty()) others = model.lines();
  for (const MirroredLetter& it : mirrored) others[it.line].hidden = true;
  const std::vector<Line>& lines = mirrored.empty() ? model.lines() : others;
  const Room room(model.page, lines, paragraph, own_rules);
  if (edit.style.changes_widths() && !edit.alignment &&
      (setting.alignment == Alignment::Left || setting.alignment == Alignment::Justify))
    keep_words_behind_markers(set.rows, room, setting, edit.style.scale);
  if (setting.lines > 1 && setting.wraps && !setting.has_edge && !setting.anew &&
      setting.alignment == Alignment::Left)
    setting.right = right_in_column(model, paragraph, room, setting.blank);
  // In another size, too, it goes on to the margin that ended its lines.
  if (setting.lines > 1 && setting.wraps && !setting.has_edge && setting.anew && !edit.width &&
      !edit.alignment && setting.alignment == Alignment::Left)
    setting.right = std::max(
        setting.right, room.right_end(first.base, setting.right,
                                      right_in_column(model, paragraph, room, setting.blank)));
  // A word that went too far has gone.
  if (setting.lines > 1 && setting.wraps && !setting.anew &&
      (paragraph.alignment == Alignment::Left || paragraph.alignment == Alignment::Justify))
    for (Row& row : set.rows) {
      if (row.index == nothing || row.right < paragraph.right) continue;
      const size_t last = model.lines()[paragraph.lines[row.index]].glyphs.back();
      const double edge = right_of_longest(model, paragraph);
      if (edge < row.right - first.size &&
          std::ranges::find(set.dropped, last) != set.dropped.end())
        setting.right = row.right = edge;
    }
  if (edit.alignment && !edit.width && edit.move.length() == 0) {
    const double old_left = setting.left;
    take_room_to_align(room, first, paragraph.alignment, setting);
    // Indents stay, but lines that were in the middle or at the right have none.
    const double by = setting.left - old_left;
    const bool has_indents =
        paragraph.alignment == Alignment::Left || paragraph.alignment == Alignment::Justify;
    for (Row& row : set.rows) row.left = has_indents ? row.left + by : setting.left;
    if (setting.rest_left) *setting.rest_left += by;
  }
  if (setting.anew && !edit.alignment && !edit.width && setting.lines > 1 &&
      ((setting.alignment == Alignment::Right && !flows_to_left(paragraph)) ||
       (setting.alignment == Alignment::Left && !setting.has_edge &&
        is_broken_by_hand(model, paragraph, setting.blank)))) {
    widen_column(room, first, edit.style, setting);
    if (setting.alignment == Alignment::Right)
      for (Row& row : set.rows) row.left = setting.left;
  }
  setting.by_hand =
      setting.lines > 1 && setting.wraps && !setting.anew &&
      (setting.alignment == Alignment::Left || setting.alignment == Alignment::Justify) &&
      (!setting.has_edge || setting.is_program) &&
      is_broken_by_hand(model, paragraph, setting.blank);
  setting.is_sentence = setting.lines > 1 && setting.wraps && !setting.anew &&
                        setting.alignment == Alignment::Left && ends_in_sentence(first.text);
  // Ends of lines that were read apart from their beginnings: words can't flow around those.
  const auto is_rest = [&](size_t i) {
    const Line& line = model.lines()[i];
    return room.touches_last(line.left, line.base);
  };
  if (!setting.anew && !edit.may_overlap &&
      (are_two_by_themselves(model, paragraph, room) ||
       std::any_of(paragraph.lines.begin() + 1, paragraph.lines.end(), is_rest))) {
    setting.wraps = false;
    for (Row& row : set.rows) row.ends_early = true;
  }
  const auto takes_place_of_sign = [&](const Letter& letter) {
    return letter.fresh && is_word_character(letter.fresh->character) &&
           (room.is_large_sign(letter.anchor) || room.lies_over_letters(letter.anchor));
  };
  for (const Row& row : set.rows)
    for (const Word& word : row.words)
      if (std::ranges::any_of(word.letters, takes_place_of_sign))
        return Err(EngineError(Kind::TextNotEditable));
  if (std::ranges::any_of(set.dropped,
                          [&](size_t glyph) { return room.is_piece_of_bracket(glyph); }))
    return Err(EngineError(Kind::TextNotEditable));
  // The limit below "max" would not follow.
  const bool has_equals = text.text.find(U'=') != text.text.npos;
  if (edit.move.length() == 0 && !edit.may_overlap &&
      std::ranges::any_of(set.dropped, [&](size_t glyph) {
        const std::u32string& letter = model.page.glyphs[glyph].text;
        const bool is_word = !letter.empty() && is_letter(letter[0]);
        return (has_equals || (paragraph.is_formula && is_word) ||
                takes_limits(model.page, glyph)) &&
               room.holds(glyph);
      }))
    return Err(EngineError(Kind::TextWouldMoveOthers));
  if (edit.move.length() == 0 && !edit.may_overlap && !is_empty &&
      std::ranges::any_of(set.dropped, [&](size_t glyph) { return room.has_accent(glyph); }))
    return Err(EngineError(Kind::TextWouldMoveOthers));
  // Its sums and brackets would stay behind.
  if (edit.move.length() > 0 && !edit.may_overlap &&
      room.parts_formula(first.left, first.right, first.base))
    return Err(EngineError(Kind::TextWouldMoveOthers));
  const Bonds bonds(model.page, lines, paragraph, all_attached);
  const bool stays = !edit.may_overlap && !edit.sets_anew() && edit.move.length() == 0,
             keeps_place = stays && !is_empty;
  // The end of a full line, behind a gap as wide as between columns: its word goes on below.
  if (keeps_place && setting.lines == 1 && setting.alignment == Alignment::Right &&
      first.text.size() > 2 && first.text.ends_with(U'-') &&
      is_word_character(first.text[first.text.size() - 2]))
    return Err(EngineError(Kind::TextWouldMoveOthers));
  if (!edit.alignment && setting.lines == 1) {
    if (bonds.stands_in_middle())
      setting.alignment = Alignment::Center, setting.right = first.right;
    else if (room.goes_on() || bonds.begins_there())
      setting.alignment = Alignment::Left;
    else if (keeps_place && paragraph.is_formula && bonds.ends_there() &&
             !room.begins_column(first.base, first.left) && !hangs_behind_marker(model, first) &&
             find_aligned_sign(model.page, model.lines(), first) == nothing)
      setting.alignment = Alignment::Right, setting.right = first.right;
  }
  // Over the edges of its shape, too, a text keeps to the middle.
  if (!edit.alignment && edit.may_overlap && setting.lines == 1 && !setting.anew &&
      set.rows.size() == 1 && room.is_in_middle(first.base, first.left, first.right))
    setting.alignment = Alignment::Center, setting.right = first.right;
  WordDivision division(model, letters, edit.style);
  if (setting.alignment == Alignment::Justify && setting.wraps) setting.division = &division;
  if (is_empty) {
    set.rows.clear();
  } else {
    const std::vector<Row> rows_before = set.rows;
    const std::vector<size_t> dropped_before = set.dropped;
    if (!set_rows(set.rows, setting, room, set.dropped))
      return Err(EngineError(Kind::TextWouldMoveOthers));
    // A line by itself that took a second one is full like those around.
    if (!edit.alignment && stays && setting.lines == 1 && set.rows.size() > 1 &&
        setting.alignment == Alignment::Left && !setting.is_program && !paragraph.is_formula)
      if (const auto right = right_of_justified(model, first)) {
        Setting full = setting;
        full.alignment = Alignment::Justify, full.right = *right;
        SetText other{rows_before, dropped_before};
        if (set_rows(other.rows, full, room, other.dropped) && other.rows.size() == set.rows.size())
          set.rows = std::move(other.rows), set.dropped = std::move(other.dropped);
      }
  }
  // The mark of a note has no room in the margin.
  if (keeps_place && setting.alignment == Alignment::Right && paragraph.is_formula &&
      first.left > room.leftmost_text() && set.rows.size() == 1 && !set.rows[0].words.empty() &&
      set.rows[0].words.front().left < room.leftmost_text() - first.size && bonds.ends_there())
    return Err(EngineError(Kind::TextWouldMoveOthers));
  // The rest of a formula stands behind it.
  if (keeps_place && setting.lines == 1 && text.text.ends_with(U'=') && set.rows.size() > 1)
    return Err(EngineError(Kind::TextWouldMoveOthers));
  if (keeps_place && setting.is_page_title && leaves_header(model, first, set.rows))
    return Err(EngineError(Kind::TextWouldMoveOthers));
  if (keeps_place && tears_stack(model, paragraph, set))
    return Err(EngineError(Kind::TextWouldMoveOthers));
  if (keeps_place && bonds.are_torn(set.rows)) return Err(EngineError(Kind::TextWouldMoveOthers));
  if (keeps_place && leaves_page(model, first, set.rows))
    return Err(EngineError(Kind::TextNotEditable));
  // What is painted through letters may end where they did.
  constexpr int first_that_cuts = 4;
  if (keeps_place && model.page.shown[shown].state.mode >= first_that_cuts) {
    double end = first.right;
    for (const size_t line : paragraph.lines) end = std::max(end, model.lines()[line].right);
    if (std::ranges::any_of(set.rows, [&](const Row& row) {
          return !row.words.empty() &&
                 row.words.back().left + row.words.back().width > end + 0.1 * first.size;
        }))
      return Err(EngineError(Kind::TextWouldMoveOthers));
  }
  if (is_empty && stays && bonds.leaves_root(set.dropped))
    return Err(EngineError(Kind::TextNotEditable));
  if (setting.alignment == Alignment::Left && !setting.anew)
    align_grounds(set.rows, all_attached, model, paragraph, setting);
  if (edit.style.changes_widths())
    for (Row& row : set.rows)
      if (row.index != nothing)
        keep_places_of_dots(row, model.page, model.lines()[paragraph.lines[row.index]], room);
  lengthen_leaders(set.rows, model.page, letters);
  if (leaves_traces(set, room, edit.move.length() > 0))
    return Err(EngineError(Kind::TextNotEditable));
  for (Attached& attached : all_attached) {
    std::vector<pdf::Rect> places;
    // Other texts of the same link stay where they are.
    if (edit.move.length() > 0 && attached.kind == Attached::Kind::Link)
      attached.left = INFINITY, attached.right = -INFINITY;
    if (!edit.underline || !attached.is_underline())
      places = place_with(attached, model.page, set.rows);
    if (stays && (bonds.keeps_length(attached, places) || (is_empty && attached.is_field)))
      places = {bonds.place_of(attached)};
    if (keeps_place && bonds.are_torn(attached, places))
      return Err(EngineError(Kind::TextWouldMoveOthers));
    set.attached.push_back({std::move(attached), std::move(places)});
    if (!edit.may_overlap && edit.move.length() == 0 &&
        (runs_into_text(model, paragraph, first, set.attached.back()) ||
         hides_more(model, paragraph, first, set.attached.back())))
      return Err(EngineError(Kind::TextWouldMoveOthers));
  }
  join_underlines(set.attached, model, paragraph, setting.size);
  place_mirrored(model, letters, paragraph, edit.style, mirrored, set);
  if (edit.underline == true)
    set.attached.push_back({std::nullopt, new_underlines(set.rows, setting.size)});
  return set;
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
