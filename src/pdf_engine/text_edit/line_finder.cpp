/*
 * Turns the glyphs a page draws into pieces of text that stand on one baseline, groups them by
 * writing direction and has them read as lines. A first set of passes gathers facts about the
 * whole page: where texts begin and end, whether words are parted by written blanks, whether the
 * page is a sheet, which glyphs are drawn twice, how letters are spaced. collect_pieces then walks
 * the glyphs in drawing order and uses these facts to decide whether each one continues the last
 * piece. The passes share state and depend on their order: find_blanks searches the sorted edges
 * of find_edges, and find_shadows needs the marks of find_copies. Glyphs and shown texts are
 * referred to by their index in the page throughout.
 */
#include "pdf_engine/text_edit/line_finder.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <unordered_map>

#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/lines.h"

namespace pdf_editor::text_edit {

LineFinder::LineFinder(const PageText& page) : page_(page) {
  // An enclosing clip must come before those inside it, since clips_ holds just the ones handled
  // so far. Its box there is already cut by its own surroundings, so one intersection per clip is
  // enough at any depth.
  for (const Clip& clip : page.clips)
    clips_.push_back(clip.around == SIZE_MAX ? clip.box
                                             : content::common_part(clip.box, clips_[clip.around]));
  // Keeps the order of page.shown, so that one index serves both.
  for (const ShownText& shown : page.shown) spreads_.push_back(spread_of(page, shown));
}

// Good for one call per object: the result is moved out at the end, and the edges and directions
// gathered on the way are not emptied.
PageLines LineFinder::run() {
  find_edges();
  find_blanks();
  find_copies();
  find_shadows();
  find_cells();
  find_syllables();
  collect_pieces();
  for (Direction& direction : directions_) group(direction);
  for (Line& line : result_.lines) read_text(line);
  return std::move(result_);
}

/// Words whose letters stand the farther apart the narrower they are, so that each takes equally
/// much room on the average.
void LineFinder::find_cells() {
  // Except for the two counts, these are parts of the font size. Within a word the gaps must be
  // nearly equal; between words they may differ as long as average letter width plus gap stays the
  // same: 0.4 + 0.2 and 0.5 + 0.1 both make a cell of 0.6.
  constexpr double word_end = 0.45, exact = 0.03, clearly = 0.08, least = 0.02;
  constexpr size_t shortest = 3, several = 5;
  struct Word {
    double cell, gap;
  };
  std::map<const ShownFont*, std::vector<Word>> fonts;
  size_t first = 0;
  double sum = 0, low = INFINITY, high = -INFINITY;
  // Goes one step past the last glyph, where there is no next one to join, so that the last word
  // is closed and counted too.
  for (size_t i = 1; i <= page_.glyphs.size(); ++i) {
    const Glyph& before = page_.glyphs[i - 1];
    const ShownText& shown = page_.shown[before.shown];
    sum += before.width;
    if (i < page_.glyphs.size()) {
      const Glyph& next = page_.glyphs[i];
      const ShownText& other = page_.shown[next.shown];
      const Place step = next.origin - before.origin;
      const double gap = (dot(shown.along, step) - before.width) / shown.size;
      // The last test compares the length of the step with its part along the text. They agree for
      // a step straight ahead; for a step straight back the difference is twice its length, so a
      // return to the start of a row ends the word.
      if (other.state.font == shown.state.font && other.size == shown.size && !before.is_blank() &&
          !next.is_blank() && std::abs(gap) < word_end &&
          step.length() - dot(shown.along, step) < exact * shown.size) {
        low = std::min(low, gap), high = std::max(high, gap);
        continue;
      }
    }
    // Not the dots that lead to a page number.
    const bool is_word =
        std::any_of(page_.glyphs.begin() + static_cast<long>(first),
                    page_.glyphs.begin() + static_cast<long>(i),
                    [&](const Glyph& it) { return it.text != page_.glyphs[first].text; });
    // A word of one glyph still has infinite low and high; the test of the count keeps these out
    // of the mean below.
    if (const size_t count = i - first;
        is_word && count >= shortest && high - low < exact && low > -exact) {
      // Three letters with widths of 12 in all at size 10 are 0.4 wide on average; with gaps of
      // 0.2 they give a cell of 0.6.
      const double gap = (low + high) / 2;
      fonts[shown.state.font.get()].push_back(
          {sum / (static_cast<double>(count) * shown.size) + gap, gap});
    }
    first = i, sum = 0, low = INFINITY, high = -INFINITY;
  }
  for (auto& [font, words] : fonts) {
    if (words.size() < several) continue;
    std::ranges::sort(words, {}, &Word::cell);
    const double cell = words[words.size() / 2].cell;
    const size_t all = words.size();
    // Words far from the median cell are dropped, but three quarters must remain for the font to
    // count: of 8 words 6 are enough, 5 are not.
    std::erase_if(words, [&](const Word& it) { return std::abs(it.cell - cell) > least; });
    if (4 * words.size() < 3 * all) continue;
    std::ranges::sort(words, {}, &Word::gap);
    // Leaves out a tenth at either end so that a few odd words do not decide how far the gaps
    // differ. Of 20 words, those at index 2 and 17 are compared; with fewer than ten, the
    // outermost ones.
    const size_t tenth = words.size() / 10;
    const double gap = words[words.size() / 2].gap;
    const double differs = words[words.size() - 1 - tenth].gap - words[tenth].gap;
    // Letters of one width may be spread out a little as well.
    constexpr double spread = 0.05, widest = 0.95;
    const auto [low_width, high_width] =
        std::ranges::minmax(words, {}, [](const Word& it) { return it.cell - it.gap; });
    const bool has_one_width =
        high_width.cell - high_width.gap - low_width.cell + low_width.gap < spread / 5;
    // Equal cells in spite of differing gaps show that the gaps make up for the letters. Where the
    // letters are of one width the gaps cannot differ, so a clear gap has to do. The cell is kept
    // as a part of the font size; cell_of turns it into a length.
    if (cell < widest && gap > least && (differs > clearly || (has_one_width && gap > spread)))
      cells_[font] = cell;
  }
}

/// Letters of Indic scripts change places: a program may draw the vowel before its consonant, a
/// sign far above the end of both, and the consonant last.
void LineFinder::find_syllables() {
  constexpr double exact = 0.02, back = 0.5;
  constexpr size_t longest = 6;
  // NAN means that a glyph does not continue the syllable of the one drawn before it. Otherwise
  // the entry is the farthest end the syllable has reached, measured along the text.
  syllable_ends_.assign(page_.glyphs.size(), NAN);
  const auto is_such = [&](const Glyph& glyph) {
    return !glyph.text.empty() && pdf::fonts::changes_in_word(glyph.text[0]);
  };
  for (size_t i = 1; i < page_.glyphs.size(); ++i) {
    const Glyph &before = page_.glyphs[i - 1], &glyph = page_.glyphs[i];
    if (!is_such(glyph) || !is_such(before)) continue;
    const ShownText& shown = page_.shown[before.shown];
    const auto x = [&](size_t k) { return place_in(shown, page_.glyphs[k].origin).x; };
    const auto is_beside = [&](size_t k) {
      const ShownText& other = page_.shown[page_.glyphs[k].shown];
      return std::abs(place_in(shown, page_.glyphs[k].origin - before.origin).y) <
                 exact * shown.size &&
             other.size == shown.size && (other.along - shown.along).length() < exact;
    };
    // The end never moves back within a syllable. If a consonant ends at 20 and a vowel is then
    // drawn from 5 to 9, the next glyph is still measured from 20.
    double end = x(i - 1) + before.width;
    if (!std::isnan(syllable_ends_[i - 1])) end = std::max(end, syllable_ends_[i - 1]);
    // At size 10 and an end of 100, from is 95, and the glyph may begin anywhere behind 85 as long
    // as no more than a word gap lies before it.
    const double from = end - back * shown.size, gap = x(i) - end;
    // What is drawn next fills the gap.
    bool is_filled = gap <= word_gap * shown.size && x(i) > from - shown.size;
    // The gap is too wide for now, so up to five of the following glyphs are tried for one that
    // lands in it. The search stops at the first that is of another script or off this baseline.
    for (size_t k = i + 1; !is_filled && gap > 0 && k < std::min(i + longest, page_.glyphs.size());
         ++k) {
      if (!is_such(page_.glyphs[k]) || !is_beside(k)) break;
      is_filled = x(k) > from && x(k) < end + word_gap * shown.size;
    }
    if (is_filled && is_beside(i)) syllable_ends_[i] = std::max(end, x(i) + glyph.width);
  }
}

// An entry tells about the link to the glyph directly before in drawing order, so other pairs get
// no for an answer.
bool LineFinder::goes_on_in_syllable(size_t before, size_t glyph) const {
  return glyph == before + 1 && !std::isnan(syllable_ends_[glyph]);
}

// Zero stands for a font in which find_cells saw no such spacing.
double LineFinder::cell_of(size_t glyph) const {
  const ShownText& shown = page_.shown[page_.glyphs[glyph].shown];
  const auto cell = cells_.find(shown.state.font.get());
  return cell == cells_.end() ? 0 : cell->second * shown.size;
}

// Sorts the glyphs into a grid of squares so that each is compared with its neighbourhood and not
// with the whole page. Matches are first collected as pairs; whether they are real copies is
// decided once it is known how much of each text has met another.
void LineFinder::find_copies() {
  std::unordered_map<uint64_t, std::vector<size_t>> grid;
  // Column in the upper half, row in the lower. The way through int64_t is needed because
  // converting a negative double straight to an unsigned type is undefined.
  auto key = [](double x, double y) {
    return static_cast<uint64_t>(static_cast<int64_t>(x)) << 32 ^
           static_cast<uint32_t>(static_cast<int64_t>(y));
  };
  is_copy_.resize(page_.glyphs.size());
  std::vector<std::pair<size_t, size_t>> pairs;
  std::vector<size_t> letters(page_.shown.size());
  for (size_t i = 0; i < page_.glyphs.size(); ++i) {
    const Glyph& glyph = page_.glyphs[i];
    const ShownText& shown = page_.shown[glyph.shown];
    // The sum is not finite if either coordinate is not, and such a value must not reach the
    // integer casts of the key.
    if (glyph.is_blank() || !std::isfinite(glyph.origin.x + glyph.origin.y)) continue;
    ++letters[glyph.shown];
    constexpr double cell = 4;
    // The limits keep both numbers within 32 bits. Glyphs beyond them share the squares at the
    // border, where is_same still compares their true places.
    double x = std::clamp(std::floor(glyph.origin.x / cell), -1e6, 1e6);
    double y = std::clamp(std::floor(glyph.origin.y / cell), -1e6, 1e6);
    size_t original = nothing;
    for (double dx : {0., -1., 1.})
      for (double dy : {0., -1., 1.})
        if (auto found = grid.find(key(x + dx, y + dy)); found != grid.end())
          for (size_t other : found->second)
            if (original == nothing && is_same(page_.glyphs[other], glyph, shown)) original = other;
    // Just the glyphs without a match enter the grid, so a third print is paired with the first
    // and not with the second, and no chains arise.
    if (original == nothing) {
      grid[key(x, y)].push_back(i);
    } else {
      pairs.emplace_back(original, i);
    }
  }
  // Of two words, one over the other, a few letters may meet.
  std::vector<size_t> met(page_.shown.size());
  for (const auto& [original, copy] : pairs)
    ++met[page_.glyphs[original].shown], ++met[page_.glyphs[copy].shown];
  const auto meets = [&](size_t glyph) {
    const size_t shown = page_.glyphs[glyph].shown;
    // More than two thirds of the letters must have met: 7 of 9 are enough, 6 are not. It suffices
    // if this holds for one of the two texts.
    return 3 * met[shown] > 2 * letters[shown];
  };
  for (const auto& [original, copy] : pairs)
    if ((meets(original) || meets(copy)) && !have_own_words(original, copy)) {
      result_.copies[original].push_back(copy);
      is_copy_[copy] = true;
    }
}

bool LineFinder::is_same(const Glyph& a, const Glyph& b, const ShownText& shown) const {
  const ShownText& other = page_.shown[a.shown];
  // The limit by width keeps the two letters of "ll" apart, as the second stands a whole width
  // away. Mode 3 is text that is not painted; it must agree, or a visible glyph could be dropped
  // in favour of an unseen one.
  return a.text == b.text && a.code.value == b.code.value &&
         (a.origin - b.origin).length() < std::min(0.12 * shown.size, 0.4 * b.width) &&
         std::abs(other.size - shown.size) < 0.05 * shown.size &&
         (other.state.mode == 3) == (shown.state.mode == 3) && a.covered == b.covered;
}

/// The bullets of two items that lie over each other.
bool LineFinder::have_own_words(size_t a, size_t b) const {
  constexpr double same_row = 0.5, near = 2;
  // Gives the first glyph behind a bullet, if the bullet is a shown text of its own and that glyph
  // stands to its right, within two font sizes and in the same row. The infinite place fails the
  // test of nearness and so stands for "none".
  const auto words_of = [&](size_t bullet) -> const Glyph* {
    const ShownText& shown = page_.shown[page_.glyphs[bullet].shown];
    const auto next = std::find_if(page_.glyphs.begin() + static_cast<long>(shown.end),
                                   page_.glyphs.end(), std::not_fn(&Glyph::is_blank));
    const bool is_alone = shown.first + 1 == shown.end && next != page_.glyphs.end();
    const Place at =
        is_alone ? place_in(shown, next->origin - page_.glyphs[bullet].origin) : Place{INFINITY, 0};
    return at.x > 0 && at.x < near * shown.size && std::abs(at.y) < same_row * shown.size ? &*next
                                                                                          : nullptr;
  };
  const Glyph *first = words_of(a), *second = words_of(b);
  // If what follows the first bullet is the second bullet itself, the sign was simply drawn twice
  // and has no words of its own yet.
  return first && second && first != &page_.glyphs[b] && first->text != second->text;
}

/// A whole text that was drawn a little beside itself before. What lies on top is the original.
void LineFinder::find_shadows() {
  constexpr double farthest = 0.45;
  // Maps and charts write one sign tens of thousands of times.
  std::map<std::u32string, std::multimap<double, size_t>> texts;  // by x
  // Goes from the text drawn last to the first, so that the one on top is entered as the original
  // and those below become its copies. Texts are looked up by their letters and then by x, which
  // leaves few to compare.
  for (size_t i = page_.shown.size(); i-- > 0;) {
    const ShownText& shown = page_.shown[i];
    std::u32string text;
    // Glyphs already known as copies do not count; a text made up of nothing else comes out empty
    // and is passed over.
    for (size_t k = shown.first; k < shown.end; ++k)
      if (!is_copy_[k]) text += page_.glyphs[k].text;
    if (!can_be_text(shown) || text.empty()) continue;
    const double x = page_.glyphs[shown.first].origin.x, reach = farthest * shown.size;
    // A NAN as key would break the order of the multimap.
    if (!std::isfinite(x)) continue;
    auto& same = texts[text];
    size_t original = nothing;
    // Among several matches within reach the highest index wins, which is the one drawn last.
    // Shadows are not entered themselves, so each is tied to an original directly.
    for (auto it = same.lower_bound(x - reach); it != same.end() && it->first < x + reach; ++it)
      if ((original == nothing || it->second > original) &&
          is_shadow(shown, page_.shown[it->second], reach))
        original = it->second;
    if (original == nothing)
      same.emplace(x, i);
    else
      for (size_t k = shown.first; k < shown.end; ++k)
        add_copy(page_.shown[original].first + k - shown.first, k);
  }
}

bool LineFinder::is_shadow(const ShownText& a, const ShownText& b, double reach) const {
  const Place offset = page_.glyphs[b.first].origin - page_.glyphs[a.first].origin;
  // Written as a negated "less than" so that an offset of NAN is refused as well; the comparison
  // in the loop below does the same.
  if (!(offset.length() < reach) || a.end - a.first != b.end - b.first ||
      a.state.font != b.state.font ||
      (a.matrix.turn(0, a.state.size) - b.matrix.turn(0, b.state.size)).length() > 0.01 * a.size ||
      (a.along - b.along).length() > 0.01 || (a.state.mode == 3) != (b.state.mode == 3) ||
      have_own_words(a.first, b.first))
    return false;
  // The same letter twice is no shadow, as in "ll".
  constexpr size_t a_few = 2;
  // For one or two glyphs the shift along the text may be half a letter at most: for a letter 2.2
  // wide at size 10 that is 1.1 instead of the reach of 4.5.
  if (a.end - a.first <= a_few &&
      std::abs(dot(a.along, offset)) > 0.5 * page_.glyphs[a.first].width)
    return false;
  // Every glyph must be shifted as the first one is, to within a twentieth of the size. The same
  // words set with other spacing are no shadow.
  for (size_t i = 0; i < a.end - a.first; ++i) {
    const Glyph &one = page_.glyphs[a.first + i], &other = page_.glyphs[b.first + i];
    if (one.code.value != other.code.value || one.covered != other.covered ||
        !((other.origin - one.origin - offset).length() < 0.05 * a.size))
      return false;
  }
  return true;
}

/// With all copies that it has itself.
void LineFinder::add_copy(size_t original, size_t copy) {
  // A glyph keeps the original it was first given, and a copy cannot become an original. This
  // keeps the lists flat.
  if (is_copy_[copy] || is_copy_[original]) return;
  is_copy_[copy] = true;
  auto& copies = result_.copies[original];
  copies.push_back(copy);
  // The copies of the new copy move to its original and their own entry disappears, so they are
  // not left under a glyph that is itself a copy.
  if (auto more = result_.copies.extract(copy))
    copies.insert(copies.end(), more.mapped().begin(), more.mapped().end());
}

// Turns a point so that x runs along the text and y across it, which lets the rest treat slanted
// or upright text like level text. For a text running straight up, along is (0, 1) and the point
// (3, 7) becomes (7, -3).
Place LineFinder::place_in(const ShownText& shown, Place p) {
  return {dot(shown.along, p), dot({-shown.along.y, shown.along.x}, p)};
}

double LineFinder::end_of(const Glyph& glyph) const {
  return place_in(page_.shown[glyph.shown], glyph.origin).x + glyph.width;
}

/// Where texts begin and end that were drawn each by itself, with white between them.
void LineFinder::find_edges() {
  constexpr double white = 0.1;
  // Comparisons with NAN are false, so the first text always counts as a new start.
  Place last{NAN, NAN};
  for (const ShownText& shown : page_.shown) {
    size_t first = shown.first, end = shown.end;
    while (first < end && page_.glyphs[first].is_blank()) ++first;
    while (first < end && page_.glyphs[end - 1].is_blank()) --end;
    if (first == end || !can_be_text(shown)) continue;
    const Place start = place_in(shown, page_.glyphs[first].origin);
    const double stop = end_of(page_.glyphs[end - 1]);
    if (!std::isfinite(start.x + start.y + stop)) continue;
    // A text that begins within a tenth of the size of where the last one stopped is its
    // continuation: no start is noted, and the earlier end gives way to the new one. "Na" and "me"
    // drawn separately but touching leave one start and one end.
    const bool goes_on = std::abs(start.y - last.y) < white * shown.size &&
                         std::abs(start.x - last.x) < white * shown.size;
    if (goes_on && !ends_.empty()) ends_.pop_back();
    if (!goes_on) starts_.push_back(start);
    ends_.push_back(last = {stop, start.y});
  }
  // Sorted only now, because taking back the last end above relies on drawing order. The searches
  // in edges_between need this order by x.
  std::ranges::sort(starts_, {}, &Place::x);
  std::ranges::sort(ends_, {}, &Place::x);
}

/// Other texts around begin where the second of these does, or end where the first does, as
/// the cells of a table.
bool LineFinder::is_at_edge(size_t last, size_t next) const {
  const auto [ends, starts] = edges_between(last, next);
  // One match in another row may be chance, so at least two are asked for.
  return ends > 1 || starts > 1;
}

/// How many other texts around end where the first of these does, and how many begin where the
/// second does.
std::pair<long, long> LineFinder::edges_between(size_t last, size_t next) const {
  const Glyph &before = page_.glyphs[last], &after = page_.glyphs[next];
  const ShownText& shown = page_.shown[after.shown];
  // Within one shown text, or where it continues another, a gap is no edge.
  if (before.shown == after.shown || shown.continues) return {0, 0};
  const Place start = place_in(shown, after.origin);
  const auto count = [&](const std::vector<Place>& edges, double x) {
    constexpr double exact = 0.03, around = 10;
    const double slack = exact * shown.size;
    const auto from = std::ranges::lower_bound(edges, x - slack, {}, &Place::x),
               to = std::ranges::upper_bound(edges, x + slack, {}, &Place::x);
    // Leaves out the row of the two glyphs, and so the glyphs themselves, and rows too far off to
    // belong to the same table. At size 10, rows between 5 and 100 units away count.
    return std::count_if(from, to, [&](const Place& it) {
      return std::abs(it.y - start.y) > 0.5 * shown.size &&
             std::abs(it.y - start.y) < around * shown.size;
    });
  };
  return {count(ends_, end_of(before)), count(starts_, start.x)};
}

/// Between nearly all words stands a blank, so other gaps are those between cells. A sheet has
/// these in most of its rows, one below the other.
void LineFinder::find_blanks() {
  constexpr size_t fewest = 2, most_others = 50, most_apart = 3, several = 4;
  constexpr double narrowest = 0.15, widest = 0.45;
  // written, others and apart count gaps up to the widest: with a blank glyph in them, without one
  // inside a single text, and without one between two texts. cells and loose count the gaps
  // between two texts whatever their width, by whether other rows share the edge.
  size_t written = 0, others = 0, apart = 0, cells = 0, loose = 0;
  for (size_t i = 0; i + 1 < page_.glyphs.size(); ++i) {
    const Glyph& glyph = page_.glyphs[i];
    const bool is_written = page_.glyphs[i + 1].is_blank();
    if (glyph.is_blank() || (is_written && i + 2 == page_.glyphs.size())) continue;
    // Looks past one written blank, so that the gap is measured from letter to letter in either
    // case. Behind two blanks in a row next is blank again and the place is skipped.
    const size_t behind = i + (is_written ? 2 : 1);
    const Glyph& next = page_.glyphs[behind];
    const ShownText& shown = page_.shown[glyph.shown];
    const Place step = next.origin - glyph.origin;
    const double gap = dot(shown.along, step) - glyph.width;
    // The dots of a contents page stand below each other, but in no cells.
    if (next.is_blank() || !(gap > narrowest * shown.size) || leads_on(i, behind) ||
        (step - shown.along * dot(shown.along, step)).length() > 0.02 * shown.size)
      continue;
    const bool is_apart = !is_written && next.shown != glyph.shown;
    if (is_apart) ++(is_at_edge(i, i + 1) ? cells : loose);
    if (gap <= widest * shown.size) ++(is_written ? written : is_apart ? apart : others);
  }
  // With 100 written blanks, up to 2 gaps inside texts and 33 between texts are put up with.
  writes_blanks_ =
      written >= fewest && others * most_others <= written && apart * most_apart <= written;
  // Each gap between two texts means one more start in the same row, so what is left estimates the
  // rows: 12 starts and 8 gaps make 4. The minimum keeps the unsigned difference from wrapping
  // around.
  const size_t rows = starts_.size() - std::min(starts_.size(), cells + loose);
  // Other pages without any blank are those of fonts that have none.
  const bool has_blanks = written > 0 && others * most_others <= written + cells;
  // If apart is below cells, at least one gap between cells is wider than a space between words
  // could be.
  const bool has_one_word_each = others == 0 && cells > rows && apart < cells;
  result_.is_sheet =
      cells >= several && cells >= loose && 2 * cells >= rows && (has_blanks || has_one_word_each);
}

LineFinder::Direction& LineFinder::direction_of(const ShownText& shown) {
  // The normal is the direction of the text turned left by a quarter. If the letters point the
  // other way they are mirrored, and such text is kept apart from unmirrored text that runs the
  // same way.
  const Place up = up_of(shown) * shown.state.size;
  Place normal{-shown.along.y, shown.along.x};
  bool mirrored = dot(up, normal) < 0;
  for (Direction& direction : directions_)
    if (direction.mirrored == mirrored && (direction.along - shown.along).length() < 0.01)
      return direction;
  directions_.push_back({shown.along, normal, mirrored, {}, {}, {}});
  add_rules(directions_.back());
  return directions_.back();
}

// A piece may run on across several shown texts, since each glyph is compared with the last piece
// of its direction and not of its text. Blanks are left out; they show as gaps and as jumps in the
// glyph numbers.
void LineFinder::collect_pieces() {
  for (const ShownText& shown : page_.shown) {
    if (!can_be_text(shown)) continue;
    Direction& direction = direction_of(shown);
    const bool is_unseen = shown.state.mode == 3 || is_cut_off(shown);
    for (size_t i = shown.first; i < shown.end; ++i) {
      const Glyph& glyph = page_.glyphs[i];
      const bool is_hidden = is_unseen || glyph.covered;
      // The negated comparison drops a width of NAN along with negative ones.
      if (is_copy_[i] || glyph.is_blank() || !(glyph.width >= 0)) continue;
      double left = direction.x(glyph.origin), base = direction.y(glyph.origin);
      if (!std::isfinite(left + base + glyph.width)) continue;
      Piece* last = direction.pieces.empty() ? nullptr : &direction.pieces.back();
      double gap = last ? left - last->right : 0;
      // Baseline and size must agree to a fiftieth of the size. At size 10 a glyph may begin up to
      // 3 units before the end of the piece, and up to 5 behind it in the same font and fill or 3
      // otherwise; the remaining tests can still part them.
      bool goes_on = last && std::abs(base - last->base) < 0.02 * shown.size &&
                     std::abs(last->size - shown.size) < 0.02 * shown.size &&
                     last->hidden == is_hidden && gap > -0.3 * shown.size &&
                     gap < (looks_like(last->glyphs.back(), i) ? 0.5 : 0.3) * shown.size &&
                     !are_in_two_cells(direction, *last, i, shown.size) &&
                     !are_in_two_fields(last->glyphs.back(), i, gap / shown.size) &&
                     !jumps_to_edge(last->glyphs.back(), i) &&
                     !is_unwritten(last->glyphs.back(), i, gap / shown.size);
      // A link within a syllable outweighs every test above, because its letters are drawn out of
      // order and would be torn apart by them.
      if (!goes_on && !(last && goes_on_in_syllable(last->glyphs.back(), i))) {
        direction.pieces.push_back(
            {{}, left, left, base, shown.size, is_hidden, direction.pieces.size()});
        last = &direction.pieces.back();
      }
      last->glyphs.push_back(i);
      // A glyph drawn back over earlier ones must not pull the end in, or the next gap would come
      // out too wide.
      last->right = std::max(last->right, left + glyph.width);
    }
  }
}

/// Behind a blank, a little farther, where texts in other rows begin as well.
bool LineFinder::jumps_to_edge(size_t last, size_t next) const {
  constexpr double least = 0.1;
  // Exactly one glyph, a blank, may lie between the two, and they must come from different texts.
  // The distance is then measured from the end of that blank.
  if (next != last + 2 || !page_.glyphs[last + 1].is_blank() ||
      page_.glyphs[last].shown == page_.glyphs[next].shown)
    return false;
  const ShownText& shown = page_.shown[page_.glyphs[next].shown];
  return place_in(shown, page_.glyphs[next].origin).x - end_of(page_.glyphs[last + 1]) >
             least * shown.size &&
         is_at_edge(last, next);
}

/// Amounts or dates in cells that are nearly full, or texts that each have a frame.
bool LineFinder::are_in_two_fields(size_t last, size_t next, double gap) const {
  // gap is in parts of the font size. Figures need a gap that is_unwritten accepts, while frames
  // part two texts whatever the gap.
  return (is_unwritten(last, next, gap) && is_figure(last) && is_figure(next)) ||
         have_own_frames(last, next);
}

/// Other words on this page have a blank between them.
bool LineFinder::is_unwritten(size_t last, size_t next, double gap) const {
  constexpr double narrowest = 0.18;
  // Gaps inside a single text are taken as spacing and left alone. On a sheet the second half can
  // part texts at smaller gaps, but then asks for an edge shared with other rows.
  return (writes_blanks_ && gap > narrowest &&
          page_.glyphs[last].shown != page_.glyphs[next].shown && has_no_blank(last, next)) ||
         is_next_cell(last, next, gap);
}

/// Of a sheet. Its cells may be nearly full.
bool LineFinder::is_next_cell(size_t last, size_t next, double gap) const {
  constexpr double closest = 0.1;
  // Above a tenth of the size any letters may be parted; down to an overlap of a tenth it takes
  // letters that cannot go on a word. A gap of 0.05 parts "B4097" from "Petra" but not "Pet" from
  // "ra".
  return result_.is_sheet && (gap > closest || (gap > -closest && begins_name(last, next))) &&
         has_no_blank(last, next) && is_at_edge(last, next) && !leads_on(last, next) &&
         !is_about_a_letter(last, next, gap);
}

/// As a blank of a typewriter is.
bool LineFinder::is_about_a_letter(size_t last, size_t next, double gap) const {
  constexpr double about = 0.15;
  const double letter = page_.glyphs[last].width, size = page_.shown[page_.glyphs[next].shown].size;
  const auto is_digit = [&](size_t glyph) {
    const std::u32string& text = page_.glyphs[glyph].text;
    return !text.empty() && u_isdigit(static_cast<UChar32>(text[0]));
  };
  // The gap must be as wide as the letter before it, give or take 15 percent, and both letters
  // equally wide. For letters of 6 units that is a gap between 5.1 and 6.9. Two digits do not
  // count, since digits share one width in many other fonts too.
  return !(is_digit(last) && is_digit(next)) && std::abs(gap * size - letter) < about * letter &&
         std::abs(page_.glyphs[next].width - letter) < 0.02 * letter;
}

/// Dots lead to a page number, and "±" from one half of a value to the other.
bool LineFinder::leads_on(size_t last, size_t next) const {
  const auto has = [&](size_t glyph, char32_t c) {
    // The check against the size also covers last - 1 and last - 2 near the start of the page:
    // they wrap around to huge numbers and give false.
    return glyph < page_.glyphs.size() && page_.glyphs[glyph].text == std::u32string_view(&c, 1);
  };
  const auto is_dotted = [&](size_t glyph, size_t beside, size_t after_blank) {
    // One dot alone may end a sentence; it leads on only with a second dot beside it or one place
    // further.
    return has(glyph, U'.') && (has(beside, U'.') || has(after_blank, U'.'));
  };
  return is_dotted(last, last - 1, last - 2) || is_dotted(next, next + 1, next + 2) ||
         has(last, U'±') || has(next, U'±');
}

/// No word goes on like this: "B4097" and "Petra" fill their cells.
bool LineFinder::begins_name(size_t last, size_t next) const {
  const std::u32string &before = page_.glyphs[last].text, &after = page_.glyphs[next].text;
  return !before.empty() && !after.empty() && u_isUUppercase(static_cast<UChar32>(after[0])) &&
         (u_isdigit(static_cast<UChar32>(before.back())) ||
          u_isULowercase(static_cast<UChar32>(before.back())));
}

/// Between them: the last one of a row above does not count.
bool LineFinder::has_no_blank(size_t last, size_t next) const {
  const auto is_between = [&](size_t blank, size_t beside) {
    const ShownText& shown = page_.shown[page_.glyphs[beside].shown];
    const Place step = page_.glyphs[blank].origin - page_.glyphs[beside].origin;
    return page_.glyphs[blank].is_blank() &&
           (step - shown.along * dot(shown.along, step)).length() < 0.5 * shown.size;
  };
  // The bounds are tested first, as there may be no glyph behind last or before next. Both sides
  // are looked at because the two glyphs need not follow each other in drawing order.
  return (last + 1 == page_.glyphs.size() || !is_between(last + 1, last)) &&
         (next == 0 || !is_between(next - 1, next));
}

/// Side by side. Each begins a little behind its edge, or one is cut off there.
bool LineFinder::have_own_frames(size_t last, size_t next) const {
  constexpr double slack = 0.5, narrowest = 0.5, high = 1.2, least = 0.1;
  const Glyph &before = page_.glyphs[last], &after = page_.glyphs[next];
  const ShownText &one = page_.shown[before.shown], &other = page_.shown[after.shown];
  // Clips are upright boxes on the page, so the comparison of plain x values below holds for level
  // text running to the right.
  if (one.clip == other.clip || one.along.x < 0.99) return false;
  const double end = before.origin.x + before.width, start = after.origin.x;
  // The first text runs over the right edge of its clip and the second begins behind that edge.
  if (one.clip != SIZE_MAX && end > clips_[one.clip].right + slack &&
      start > clips_[one.clip].right - slack)
    return true;
  if (other.clip == SIZE_MAX) return false;
  const pdf::Rect& beside = clips_[other.clip];
  // The mirror case: the second text begins before the left edge of its own clip, and the first
  // ends there.
  if (start < beside.left - slack && end < beside.left + slack) return true;
  // Frames that merely hug their words do not part them: the text must begin off the edge and the
  // frame be higher than the letters. With frames meeting at 100, text from 102 at size 10 passes
  // if its frame is higher than 12.
  return one.clip != SIZE_MAX && beside.left > clips_[one.clip].right - slack &&
         (start > beside.left + narrowest || start < beside.left - least) &&
         beside.height() > high * other.size && has_no_blank(last, next);
}

bool LineFinder::is_figure(size_t glyph) const {
  constexpr std::u32string_view signs = U"0123456789%$€£";
  const std::u32string& text = page_.glyphs[glyph].text;
  return text.size() == 1 && signs.contains(text[0]);
}

/// It lies outside of its clip, as the notes of printers beside a page do.
bool LineFinder::is_cut_off(const ShownText& shown) const {
  if (shown.first == shown.end || shown.clip == SIZE_MAX) return false;
  const Glyph &first = page_.glyphs[shown.first], &last = page_.glyphs[shown.end - 1];
  const Place end = last.origin + shown.along * last.width, up = up_of(shown) * shown.state.size;
  // Grows to hold all four corners of the text, so that it is right for slanted text as well. A
  // box that just touches the clip does not count as cut off.
  pdf::Rect box{first.origin.x, first.origin.y, first.origin.x, first.origin.y};
  for (const Place corner : {first.origin + up, end, end + up})
    box = content::united(box, {corner.x, corner.y, corner.x, corner.y});
  const pdf::Rect& clip = clips_[shown.clip];
  return box.right < clip.left || box.left > clip.right || box.top < clip.bottom ||
         box.bottom > clip.top;
}

bool LineFinder::looks_like(size_t a, size_t b) const {
  const ShownText &one = page_.shown[page_.glyphs[a].shown],
                  &other = page_.shown[page_.glyphs[b].shown];
  // Size is left out here; collect_pieces compares it by itself.
  return one.state.font == other.state.font && one.fill == other.fill;
}

bool LineFinder::can_be_text(const ShownText& shown) {
  const ShownFont* font = shown.state.font.get();
  if (!font || font->is_vertical() || !(shown.size > 0) || !std::isfinite(shown.size)) return false;
  // The answer is kept for each font, because draws_dots may have to walk all glyphs of the page
  // and this is asked for every shown text in several passes.
  const auto [known, is_new] = draws_.try_emplace(font, false);
  if (is_new) known->second = pdf::fonts::is_drawing_font(font->name()) || draws_dots(*font);
  return !known->second;
}

/// A few signs that take no room, thousands of times: the dots of a pattern.
bool LineFinder::draws_dots(const ShownFont& font) const {
  constexpr size_t many = 2000, few = 3;
  std::set<uint32_t> signs;
  size_t count = 0;
  for (const Glyph& glyph : page_.glyphs) {
    if (page_.shown[glyph.shown].state.font.get() != &font) continue;
    signs.insert(glyph.code.value);
    // Gives up at the first glyph that takes room or at the fourth different sign, so that
    // ordinary fonts are settled early.
    if (glyph.width > 0 || signs.size() > few) return false;
    ++count;
  }
  return count > many;
}

void LineFinder::add_rules(Direction& direction) const {
  // Brings the rules into the same coordinates as the pieces, along and across the text. What is
  // upright is judged after this turn, so table lines are also found beside text that runs up the
  // page.
  Matrix turn{direction.along.x, direction.up.x, direction.along.y, direction.up.y, 0, 0};
  for (const Obstacle& obstacle : page_.obstacles)
    if (obstacle.kind == Obstacle::Kind::Rule)
      direction.rules.push_back(content::bounds(turn, obstacle.box));
  for (const pdf::Rect& rule : direction.rules)
    if (rule.height() > rule.width()) direction.uprights.push_back(rule);
  // is_parted searches these by their left side.
  std::ranges::sort(direction.uprights, {}, &pdf::Rect::left);
}

/// By a line of a table, which runs on above or below: frames around a word do not. Where a blank
/// was written, a line only crosses the text.
bool LineFinder::are_in_two_cells(const Direction& direction, const Piece& last, size_t next,
                                  double size) const {
  constexpr double narrowest = 0.15;
  const size_t before = last.glyphs.back();
  const double left = direction.x(page_.glyphs[next].origin);
  // The words of a column may touch the frame beside it.
  if (left - last.right < (next == before + 1 ? narrowest * size : 0) ||
      (next > before + 1 && page_.glyphs[next].shown == page_.glyphs[before].shown))
    return false;
  return is_parted(direction, last.right, left, last.base, size);
}

/// By a line from one place to the next that is higher than two rows.
bool LineFinder::is_parted(const Direction& direction, double right, double left, double base,
                           double size) {
  constexpr double row = 2, slack = 0.5;
  double bottom = INFINITY, top = -INFINITY;
  bool is_between = false;
  // Starts at the first rule that may lie in the gap and stops at the first one behind it.
  for (auto rule =
           std::ranges::lower_bound(direction.uprights, right - slack, {}, &pdf::Rect::left);
       rule != direction.uprights.end() && rule->left <= left + slack; ++rule) {
    if (rule->right > left + slack || rule->bottom > base + row * size ||
        rule->top < base - row * size)
      continue;
    // At least one rule must cross the row itself, from below the baseline to half a size above
    // it. The extent is joined over all rules nearby, so a line drawn row by row counts as a
    // whole. At size 10 and base 100, rules from 95 to 110 and from 110 to 125 make 30 and part
    // the text; a frame from 97 to 109 makes 12 and does not.
    is_between |= rule->top > base + 0.5 * size && rule->bottom < base;
    bottom = std::min(bottom, rule->bottom);
    top = std::max(top, rule->top);
  }
  return is_between && top - bottom > row * size;
}

}  // namespace pdf_editor::text_edit
