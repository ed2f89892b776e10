/*
 * Turns one paragraph into finished lines and hands each to the caller's callback as a group of
 * text, rules, links and fills. Characters gather into a word, a finished word moves into the
 * current line as measured entries, and a line that is full or ended by force becomes positioned
 * items. The running width of the current line decides where it breaks, so an entry has to be
 * measured before it is added. The reading direction is settled first, from the whole paragraph;
 * reordering for display comes after breaking, because it depends on which words share a line.
 */
#include "pdf_engine/conversion/set_paragraph.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>

#include "foundation/utf8.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/fonts/line_breaks.h"

namespace pdf_editor::convert {
namespace {

constexpr Color text_color{0.0784f, 0.0784f, 0.0863f}, link_color{0.08f, 0.33f, 0.75f};

/// Marks that take no place on paper.
bool is_invisible(char32_t c) {
  // The test below 0x20 also covers tab and line feed, so character() has to deal with those
  // before it asks here.
  return c == 0xad || c == 0x2060 || c == 0xfeff || (c >= 0x200b && c <= 0x200f) ||
         (c >= 0x202a && c <= 0x202e) || (c >= 0x2066 && c <= 0x2069) || c < 0x20 ||
         (c >= 0x7f && c < 0xa0);
}

/// What a character looks like, for fonts without it. 0: nothing else does.
char32_t look_alike(char32_t c) {
  // Asked only when the chosen font lacks the character. A blank that comes from here is added to
  // the word as it stands and does not pass through space().
  if ((c >= 0x2010 && c <= 0x2012) || c == 0x2212) return '-';
  if (c == 0x2219 || c == 0x25a0 || c == 0x25aa || c == 0x25cf) return U'•';
  if (c == 0xa0 || c == 0x202f || c == 0x205f || c == 0x3000 || (c >= 0x2000 && c <= 0x200a))
    return ' ';
  return 0;
}

/// What decides in which direction a text is read; 0: nothing does.
int direction_of(char32_t c) {
  // Digits and punctuation give 0, so "12. abc" takes its direction from the "a".
  if (c < 0x80) return u_isalpha(static_cast<UChar32>(c)) ? 1 : 0;
  if (engine::is_read_leftwards(c)) return -1;
  return u_charDirection(static_cast<UChar32>(c)) == U_LEFT_TO_RIGHT ? 1 : 0;
}

/// A part of a line in one font and style: a word or a piece of one, a blank or a tab.
struct Entry {
  // Exactly " " for a blank and empty for a tab; line ends, justified spacing and underlines test
  // for the single blank.
  std::string text;
  RunStyle style;
  // Points into the paragraph's runs or to `no_link`, so the paragraph must outlive the entries.
  const std::string* link;
  size_t font;
  float width = 0;
  bool is_tab = false;
  bool leftwards = false;

  // Links are compared by their text, so neighbouring runs with equal links share one item. A tab
  // matches nothing and therefore splits the text around it.
  bool looks_like(const Entry& other) const {
    return !is_tab && !other.is_tab && style == other.style && font == other.font &&
           *link == *other.link && leftwards == other.leftwards;
  }
};

// Serves a single run(), since line count and state are not reset. `x_` is measured from the left
// edge of the text, heights in a line from its top downwards.
class Setter {
 public:
  Setter(Fonts& fonts, const Paragraph& paragraph, float x, float width, bool compact,
         const std::function<bool(Piece)>& use)
      : fonts_(fonts), paragraph_(paragraph), look_(look_of(paragraph, compact)), use_(use) {
    // Has to come before the box is placed: the direction decides on which side the indent lies.
    read_direction();
    const float padding = paragraph.kind == ParagraphKind::Preformatted ? 5 : 0;
    if (paragraph.marker) marker_width_ = fonts.width(*paragraph.marker, marker_font(), look_.size);
    const float room = marker_width_ + 0.2f * look_.size;
    // The marker hangs beside the text only if it and 0.2 em fit in half the width; otherwise
    // run() writes it into the text.
    hangs_marker_ = marker_width_ > 0 && room <= width / 2;
    // A marker of zero width still earns the list indent, though none is drawn.
    const bool is_item = paragraph.marker && (hangs_marker_ || marker_width_ == 0);
    // List level 1 without other indent gives 18 * (0 + 2) = 36 points. A marker 40 points wide at
    // size 11 needs 42.2, so the indent then grows to 40 + 5.5 = 45.5.
    float indent = 18 * (static_cast<float>(paragraph.indent) +
                         (is_item ? static_cast<float>(paragraph.list_level) + 1 : 0));
    // Long numbers, such as "Article 12.", keep their text away.
    if (hangs_marker_ && room > indent) indent = marker_width_ + 0.5f * look_.size;
    // However deep the nesting, at least half the width is left for the text.
    indent = std::min(indent, width / 2);
    box_left_ = leftwards_ ? x : x + indent, box_width_ = width - indent;
    left_ = box_left_ + padding;
    // In a narrow cell, more would lie over the next one.
    width_ = std::max(box_width_ - 2 * padding, (compact ? 1.f : 2.f) * look_.size);
    outer_left_ = x, outer_right_ = x + width;
  }

  void run() {
    // Where it has no room beside the text, it stands in front of it.
    if (marker_width_ > 0 && !hangs_marker_) {
      const RunStyle style{.mono = look_.is_mono};
      for (std::string_view rest = *paragraph_.marker; !rest.empty();)
        character(take_character(rest), style, no_link);
      character(' ', style, no_link);
    }
    for (const TextRun& run : paragraph_.runs) {
      RunStyle style = run.style;
      style.mono |= look_.is_mono;
      style.bold |= paragraph_.kind == ParagraphKind::Heading;
      for (std::string_view rest = run.text; !rest.empty() && is_wanted_;)
        character(take_character(rest), style, run.link);
    }
    // Once the caller has refused a line, the word still waiting is dropped.
    if (!is_wanted_) return;
    end_word();
    // An empty paragraph yields one line and so keeps its height. Text that ends in a line break
    // gets no extra one: no entries are left and `lines_` is already above 0.
    if (!entries_.empty() || lines_ == 0) finish_line(true);
  }

 private:
  void read_direction() {
    int first = 0;
    for (const TextRun& run : paragraph_.runs)
      for (std::string_view rest = run.text; !rest.empty();) {
        const int direction = direction_of(take_character(rest));
        if (first == 0) first = direction;
        mixes_directions_ |= direction < 0;
      }
    // An explicit setting wins over the first character that has a direction.
    leftwards_ = paragraph_.leftwards.value_or(first < 0);
    // A paragraph read leftwards needs reordering even when its letters are all Latin, because the
    // base direction also places blanks and punctuation.
    mixes_directions_ |= leftwards_;
  }

  void character(char32_t c, RunStyle style, const std::string& link) {
    if (c == ' ') {
      // The word must be in `entries_` before the font lookup below, which reads its last part.
      end_word();
      // In the font of the word before it, so that they are shown together.
      size_t font = fonts_.index_for(' ', style);
      if (!entries_.empty() && entries_.back().style == style &&
          fonts_.has(' ', entries_.back().font))
        font = entries_.back().font;
      return space({" ", style, &link, font, fonts_.width(" ", font, look_.size)});
    }
    if (c == '\t') {
      end_word();
      return tab();
    }
    if (c == '\n' || c == 0x2028 || c == 0x2029) {
      end_word();
      return finish_line(true);
    }
    constexpr char32_t apart = 0x200c, joined = 0x200d;  // say how letters of some scripts join
    // Anywhere else these two fall through to is_invisible() and are dropped.
    if ((c == apart || c == joined) && !word_.empty() && fonts_.joins_letters(word_.back().font))
      return add_character(word_.back().text, c);
    // Leaves before `last_` is set, so the break test compares the visible characters on both
    // sides.
    if (is_invisible(c)) return;
    if (last_ && pdf::fonts::may_break_between(last_, c)) end_word();
    // Set after end_word(), which clears it, and before a look-alike can replace `c`, so breaks
    // follow the character that was written.
    last_ = c;
    size_t font = fonts_.index_for(c, style);
    // Accents join the letter before them.
    if (!word_.empty() && u_charType(static_cast<UChar32>(c)) == U_NON_SPACING_MARK &&
        fonts_.has(c, word_.back().font))
      font = word_.back().font;
    if (!fonts_.has(c, font))
      if (const char32_t other = look_alike(c)) c = other, font = fonts_.index_for(c, style);
    // A word can span several fonts, styles or links; its parts are still measured and moved
    // together.
    if (word_.empty() || word_.back().font != font || word_.back().style != style ||
        *word_.back().link != link)
      word_.push_back({"", style, &link, font});
    add_character(word_.back().text, c);
    // After these a long word may go on in the next line.
    if ((c == '-' || c == '/' || c == 0x2013 || c == 0x2014) && !look_.is_mono &&
        fonts_.width(word_.back().text, font, look_.size) > 3 * look_.size)
      end_word();
  }

  bool holds_text() const {
    // A tab has empty text and therefore counts as text here.
    return std::ranges::any_of(entries_, [](const Entry& it) { return it.text != " "; });
  }

  void end_word() {
    last_ = 0;
    if (word_.empty()) return;
    float width = 0;
    for (Entry& part : word_) width += part.width = fonts_.width(part.text, part.font, look_.size);
    // With `width_` 100 and `x_` 60, a word of 50 finishes the line and then fits at `x_` 0. A
    // line of mere blanks is not finished, which would leave an empty line above the word. The
    // 0.01 absorbs rounding.
    if (x_ + width > width_ + 0.01f && holds_text()) finish_line(false);
    if (x_ + width <= width_ + 0.01f) {
      for (Entry& part : word_) append(std::move(part));
    } else {
      // Still too wide for a line of its own, or for what leading blanks leave: cut between
      // characters. Taking the text out first lets each piece copy just the style, link and font.
      for (Entry& part : word_) {
        const std::string text = std::exchange(part.text, {});
        for (std::string_view rest = text; !rest.empty() && is_wanted_;) {
          Entry piece = part;
          add_character(piece.text, take_character(rest));
          piece.width = fonts_.width(piece.text, part.font, look_.size);
          // An empty line accepts its first character even if that is too wide, so no line is
          // finished without content.
          if (x_ + piece.width > width_ + 0.01f && !entries_.empty()) finish_line(false);
          append(std::move(piece));
        }
      }
    }
    word_.clear();
  }
  void append(Entry entry) {
    x_ += entry.width;
    entries_.push_back(std::move(entry));
  }
  void space(Entry entry) {
    // Two blanks between sentences: the second one does not begin the next line.
    if (entries_.empty() && is_wrapped_ && !look_.is_mono) return;
    // A blank that does not fit ends the line and vanishes there.
    if (x_ + entry.width > width_ + 0.01f)
      finish_line(false);
    else
      append(std::move(entry));
  }
  void tab() {
    // Font 4 is the one marker_font() picks for mono text.
    const float step = look_.is_mono ? 4 * fonts_.width(" ", 4, look_.size) : 36;
    // The small addition moves a position that rounding left just short of a stop on to the next:
    // 35.99 with a step of 36 goes to 72, as 36 does.
    const float next = (std::floor(x_ / step + 0.001f) + 1) * step;
    // A tab without a stop left acts as a line break and adds no entry to the new line.
    if (next > width_) return finish_line(false);
    append({"", {}, &no_link, 0, next - x_, true});
  }

  /// The entries from left to right. Those that mix directions are cut.
  std::vector<Entry> as_shown(std::vector<Entry> entries) const {
    // Without leftward text the reading order is already the order on paper.
    if (!mixes_directions_ || entries.empty()) return entries;
    std::u16string text;
    std::vector<int32_t> starts;
    for (const Entry& entry : entries) {
      // Offsets count UTF-16 units, as ICU does. A tab takes one unit, and the end offset added
      // after the loop closes the last entry.
      starts.push_back(static_cast<int32_t>(text.size()));
      text += entry.is_tab ? u"\t" : engine::to_utf16(entry.text);
    }
    starts.push_back(static_cast<int32_t>(text.size()));
    const std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), ubidi_close);
    UErrorCode error = U_ZERO_ERROR;
    // ICU keeps pointing at `text`, which must stay unchanged while `order` is in use.
    ubidi_setPara(order.get(), text.data(), starts.back(), leftwards_ ? 1 : 0, nullptr, &error);
    const int32_t count = ubidi_countRuns(order.get(), &error);
    if (U_FAILURE(error)) return entries;
    std::vector<Entry> result;
    for (int32_t run = 0; run < count; ++run) {
      int32_t start = 0, length = 0;
      const bool leftwards = ubidi_getVisualRun(order.get(), run, &start, &length) == UBIDI_RTL;
      const size_t first = result.size();
      // The last entry that starts at or before the run: with starts 0, 3, 4, 7 and a run from 3,
      // upper_bound finds index 2 and the result is 1.
      const auto begin = std::ranges::upper_bound(starts, start) - starts.begin() - 1;
      for (auto i = static_cast<size_t>(begin); i < entries.size(); ++i) {
        const int32_t from = std::max(start, starts[i]),
                      to = std::min(start + length, starts[i + 1]);
        if (from >= to) break;
        Entry piece = entries[i];
        piece.leftwards = leftwards;
        // Only an entry cut by a run's edge needs new text and a new width.
        if (!piece.is_tab && to - from < starts[i + 1] - starts[i]) {
          piece.text = engine::to_utf8(std::u16string_view(text).substr(
              static_cast<size_t>(from), static_cast<size_t>(to - from)));
          piece.width = fonts_.width(piece.text, piece.font, look_.size);
        }
        result.push_back(std::move(piece));
      }
      // Entries were added in reading order; in a leftward run the first one read belongs at the
      // right. The text inside each stays in reading order.
      if (leftwards) std::reverse(result.begin() + static_cast<ptrdiff_t>(first), result.end());
    }
    return result;
  }

  void finish_line(bool forced) {
    is_wrapped_ = !forced;
    // Blanks at a wrap would count as used width and keep right-aligned or justified text off the
    // edge. Forced lines keep theirs.
    while (!forced && !entries_.empty() && entries_.back().text == " ") {
      x_ -= entries_.back().width;
      entries_.pop_back();
    }
    Piece line{.height = look_.line_height};
    // Shares what the line height has beyond 1.117 em equally above and below. Size 11 in 15.18
    // gives 9.955 + 1.4465, about 11.4 points from the top.
    const float base = 0.905f * look_.size + (look_.line_height - 1.117f * look_.size) / 2;
    float x = left_, spacing = 0;
    const float free = std::max(width_ - x_, 0.f);
    const auto spaces = std::ranges::count(entries_, " ", &Entry::text);
    // A forced line, such as the last one, is not stretched. With 12 points free and 4 blanks, the
    // others gain 3 points per blank.
    const bool is_full = paragraph_.align == Align::Justified && !forced && spaces > 0;
    if (paragraph_.align == Align::Centre)
      x += free / 2;
    else if (is_full)
      spacing = free / static_cast<float>(spaces);
    else if (paragraph_.align == Align::Right || leftwards_)
      x += free;

    // The first fill runs from -5 to 5 below its line, later ones from 0 to 5 below. Each line can
    // thus be the last without knowing it.
    if (paragraph_.kind == ParagraphKind::Preformatted)
      line.items.push_back(FillItem{box_left_,
                                    lines_ == 0 ? -5.f : 0.f,
                                    box_width_,
                                    look_.line_height + (lines_ == 0 ? 10.f : 5.f),
                                    {0.957f, 0.957f, 0.965f}});
    // Needs `x` before the loop below moves it, so that the marker follows the line's alignment.
    if (lines_ == 0 && hangs_marker_) line.items.push_back(marker(x, base));

    const std::vector<Entry> entries = as_shown(std::move(entries_));
    for (size_t i = 0; i < entries.size();) {
      if (entries[i].is_tab) {
        x += entries[i++].width;
        continue;
      }
      const Entry& first = entries[i];
      TextItem item{.text = "",
                    .x = x,
                    .y = base,
                    .size = look_.size,
                    .color = first.link->empty() ? text_color : link_color,
                    .font = first.font,
                    .word_spacing = spacing,
                    .leftwards = first.leftwards};
      float width = 0, visible = 0;
      for (; i < entries.size() && entries[i].looks_like(first); ++i) {
        // Leftward entries arrive in order of display, so putting each in front restores reading
        // order: "B", then "A", gives "AB".
        item.text = first.leftwards ? entries[i].text + item.text : item.text + entries[i].text;
        width += entries[i].width + (entries[i].text == " " ? spacing : 0);
        // Ends at the last entry that is not a blank, so rules and links do not reach over
        // trailing blanks.
        if (entries[i].text != " ") visible = width;
      }
      const float thickness = std::max(0.06f * look_.size, 0.5f);
      const Color color = item.color;
      auto rule = [&](float y) {
        if (visible > 0) line.items.push_back(LineItem{x, y, x + visible, y, thickness, color});
      };
      if (first.style.underline || !first.link->empty()) rule(base + 0.13f * look_.size);
      if (first.style.strike) rule(base - 0.28f * look_.size);
      // The area starts one em above the baseline and ends a quarter em below: at size 11, 13.75
      // points high.
      if (!first.link->empty() && visible > 0)
        line.items.push_back(
            LinkItem{*first.link, x, base - look_.size, visible, 1.25f * look_.size});
      line.items.push_back(std::move(item));
      x += width;
    }
    // The entries were moved away; clearing gives the vector a defined, empty state for the next
    // line.
    entries_.clear();
    x_ = 0;
    ++lines_;
    is_wanted_ = use_(std::move(line));
  }

  size_t marker_font() const { return look_.is_mono ? 4 : 0; }
  /// Beside a line that begins at `x`.
  TextItem marker(float x, float base) {
    std::string text = *paragraph_.marker;
    const float width = marker_width_, gap = 0.5f * look_.size;
    // The item is not flagged as leftwards, so the full stop changes sides by hand: "12." becomes
    // ".12".
    if (leftwards_ && text.ends_with('.')) text = "." + text.substr(0, text.size() - 1);
    // With `x` 36, size 11 and a marker 10 wide it starts at 36 - 5.5 - 10 = 20.5. The limits keep
    // it within the paragraph's given width.
    const float at = leftwards_ ? std::min(left_ + width_ + gap, outer_right_ - width)
                                : std::max(x - gap - width, outer_left_);
    return {.text = text,
            .x = at,
            .y = base,
            .size = look_.size,
            .color = text_color,
            .font = marker_font()};
  }

  inline static const std::string no_link;

  Fonts& fonts_;
  const Paragraph& paragraph_;
  Look look_;
  const std::function<bool(Piece)>& use_;
  float marker_width_ = 0;
  bool hangs_marker_ = false;      ///< beside the text
  bool leftwards_ = false;         ///< the paragraph is read from right to left,
  bool mixes_directions_ = false;  ///< or something in it is
  // The box is the area of the fill, `left_` and `width_` bound the text inside it, and the outer
  // pair is the full width given, where markers may stand.
  float box_left_, box_width_, left_, width_, outer_left_, outer_right_;
  // `word_` waits for its end and is not yet part of `x_`; `entries_` is the current line.
  std::vector<Entry> word_, entries_;
  char32_t last_ = 0;  ///< of the word
  float x_ = 0;
  int lines_ = 0;
  bool is_wanted_ = true;    ///< by whoever gets the lines
  bool is_wrapped_ = false;  ///< the line goes on with the last one
};

}  // namespace

Look look_of(const Paragraph& paragraph, bool compact) {
  const float body = compact ? 10 : 11, line = compact ? 13 : 15.18f;
  switch (paragraph.kind) {
    case ParagraphKind::Heading: {
      // A level 2 heading outside tables gets size 16, line height 20, 8 points before and 5.6
      // after. In tables the level makes no difference.
      const float size = compact ? 10 : paragraph.level <= 1 ? 20 : paragraph.level == 2 ? 16 : 13;
      return {size, 1.25f * size, 0.5f * size, 0.35f * size, false};
    }
    case ParagraphKind::Preformatted: {
      const float apart = compact ? 7 : 11;  // its background is 5 points higher at both ends
      return {9, 12.6f, apart, apart, true};
    }
    case ParagraphKind::PlainLine:
      return {body, line, 0, 0, false};
    case ParagraphKind::SourceLine:
      return {9, 13.05f, 0, 0, true};
    default:
      // At size 11 a list item is followed by 2.75 points, other text by 6.05, which keeps lists
      // closer together.
      return {body, line, 0, (compact ? 0.3f : paragraph.marker ? 0.25f : 0.55f) * body, false};
  }
}

void set_paragraph(Fonts& fonts, const Paragraph& paragraph, float x, float width, bool compact,
                   const std::function<bool(Piece)>& use) {
  Setter(fonts, paragraph, x, width, compact, use).run();
}

}  // namespace pdf_editor::convert
