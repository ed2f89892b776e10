/*
 * Makes the invisible text of a scanned page visible for the time of a translation, and afterwards
 * removes it again or covers the print beneath its replacement. show reads the hidden words,
 * renders the page, lets WordFinder fit place, size and font to the print, and applies ShowWords;
 * settle applies SettleWords with the same words. These words link the two edits, as their places
 * tell which letters were written here. A marker in the page content keeps the spot for the
 * patches, so settle has to follow a show that wrote it. Where show wrote nothing, it keeps no
 * words and settle does nothing.
 */
#include "pdf_engine/translation/scanned_text.h"

#include <fmt/format.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "foundation/log.h"
#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/pdf/security.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/text_edit/page_work.h"
#include "pdf_engine/text_edit/write.h"
#include "pdf_engine/translation/scan_picture.h"

namespace pdf_editor::translation {

using namespace engine;
using namespace text_edit;
using content::marks::colour_numbers;
using content::marks::Point;
using pdf::fonts::GenericClass;
using pdf::write::fmt_number;

/// Places are those of the page as shown.
struct ScannedWord {
  std::u32string text;
  // Has just the hidden width at first, which is what the first measuring needs; find_print fills
  // in the rest.
  ScanPicture::Word printed;
  Rect hidden;                ///< the invisible one: from where to where, and its base line
  float x = 0, baseline = 0;  ///< where it is shown, level with its line
  float size = 0;             ///< of letters that are as wide as the printed ones
  float advance = 0;          ///< of these
  float size_by_height = 0;   ///< 0 where it tells nothing
  FontLook look = {};
  Rect patch = {};       ///< hides the printed word
  bool goes_on = false;  ///< the text of the word before it
};

namespace {

/// Stands below the text that becomes visible. Nothing is drawn there.
constexpr std::string_view patches_go_here = "/Patches MP\n";

using ScannedLine = std::vector<ScannedWord>;

// --- Finding the words ---------------------------------------------------------------------------

/// Scans may come in strips or layers.
bool is_picture(const text_edit::PageText& page) {
  // Areas are added up without regard to overlap: two layers that each cover 30 percent of the
  // page make it a picture.
  double seen = 0;
  for (const Obstacle& it : page.obstacles)
    if (it.kind == Obstacle::Kind::Picture) seen += it.box.width() * it.box.height();
  return seen > 0.5 * page.area.width() * page.area.height();
}

/// Fonts leave some room on both sides of a letter, in sizes.
constexpr float bearing = 0.05f;
// The least room between two words of a line as they are shown, in sizes: 2.2 points at size 10.
constexpr float blank = 0.22f;

// Turns hidden lines into words fitted to the print. The constructor collects them and run does
// the rest once, as it moves the words out. The page is held by reference and must outlive this
// object.
class WordFinder {
 public:
  explicit WordFinder(EditablePage& page) : page_(page) {
    for (const Line& line : page_.model().lines())
      if (line.hidden && !line.mirrored && !line.leftwards && is_upright(line))
        if (ScannedLine words = words_of(line); !words.empty()) lines_.push_back(std::move(words));
  }
  bool has_words() const { return !lines_.empty(); }

  std::vector<ScannedWord> run(const ScanPicture& picture) {
    // Invisible letters may have any size.
    measure_all();
    // Needs the sizes just measured, since its limits for gaps and steps are parts of a size.
    join_lines();
    for (ScannedLine& line : lines_) find_print(picture, line);
    // From here on printed widths are known. A new family has other letter widths, so the sizes
    // are measured again after it, and bold is sought with those sizes.
    find_family();
    measure_all();
    find_bold(picture);
    make_sizes_equal();
    std::vector<ScannedWord> words;
    for (ScannedLine& line : lines_)
      for (size_t i = 0; i < line.size(); ++i) {
        ScannedWord& word = line[i];
        // The size is final here. Advance, patch and the distance to the next word all depend on
        // it.
        word.advance = word.size * width_of(word, word.look).value_or(0);
        word.printed.size = word.size;
        word.patch = picture.area_of(word.printed);
        // The word before was already moved into words, but x and width are plain numbers and
        // still stand in the line; its text does not. A gap as wide as a tab begins a new text.
        word.goes_on = i > 0 && word.printed.x - line[i - 1].printed.x - line[i - 1].printed.width <
                                    static_cast<float>(tab_gap) * word.size;
        // The printed x is where ink begins. A letter starts its ink a little after its origin, so
        // the origin goes back by that room: 0.5 points at size 10.
        word.x = word.printed.x - bearing * word.size;
        // Where the printed letters are narrower, words must not run together.
        if (word.goes_on)
          word.x = std::max(word.x, words.back().x + words.back().advance + blank * word.size);
        words.push_back(std::move(word));
      }
    return words;
  }

 private:
  bool is_upright(const Line& line) const {
    const Point start = page_.shown().to_shown(0, 0);
    const Point end = page_.shown().to_shown(line.along.x, line.along.y);
    // For a direction of length 1 this allows a lean of about 8 degrees.
    return end.x - start.x > 0.99f;
  }

  ScannedLine words_of(const Line& line) const {
    const text_edit::PageText& page = page_.model().page;
    ScannedLine words;
    bool begins = true;
    size_t before = nothing;
    for (size_t i = 0; i < line.text.size(); ++i) {
      // A character that comes from no glyph, such as a blank put in between, ends the word and is
      // not part of it.
      const size_t glyph = line.sources[i];
      if (glyph == nothing) {
        begins = true;
        continue;
      }
      // Invisible words may touch each other, with a blank of no width between them.
      for (size_t j = before; j < glyph; ++j) begins |= page.glyphs[j].is_blank();
      // Characters that share one glyph leave the loop above empty the next time, so they stay in
      // one word.
      before = glyph;
      const Place origin = page.glyphs[glyph].origin;
      const Point at = page_.shown().to_shown(origin.x, origin.y);
      if (begins) {
        // The origin moved onto the base of the line, so a raised letter at the start does not
        // lift the word. hidden keeps the real origin, by which settle finds the glyph again.
        const Place level = line.place(line.x(origin), line.base);
        words.push_back(
            {.hidden = {at.x, at.y, 0, 0}, .baseline = page_.shown().to_shown(level.x, level.y).y});
      }
      begins = false;
      ScannedWord& word = words.back();
      word.text += line.text[i];
      // A glyph may end before an earlier one does, so the word never gets narrower.
      word.hidden.width = std::max(
          word.hidden.width, at.x + static_cast<float>(page.glyphs[glyph].width) - word.hidden.x);
      // Lets size_of work before the picture has been looked at.
      word.printed.width = word.hidden.width;
    }
    return words;
  }

  /// Invisible words may be so narrow that their lines fell apart, and those of scans that lean
  /// stand like the steps of a stair.
  void join_lines() {
    std::vector<size_t> order(lines_.size());
    std::iota(order.begin(), order.end(), size_t{0});
    const auto left_of = [&](size_t line) { return lines_[line].front().hidden.x; };
    // Sorted before any line is emptied, because left_of reads the first word. Afterwards a line
    // has to look for its beginning only among those that start no further right.
    std::ranges::stable_sort(order, {}, left_of);
    for (size_t i = 0; i < order.size(); ++i) {
      ScannedLine& line = lines_[order[i]];
      const ScannedWord& first = line.front();
      ScannedLine* nearest = nullptr;
      float least = INFINITY;
      for (size_t k = 0; k < i; ++k) {
        ScannedLine& before = lines_[order[k]];
        // Was itself joined to another line, where its words are now compared.
        if (before.empty()) continue;
        const ScannedWord& last = before.back();
        // Measured from the last word, not the first. At size 10, words at heights 0, 2 and 4 join
        // one after the other, as each step is below 3, though the whole lean is more.
        const float gap = first.hidden.x - last.hidden.x - last.hidden.width;
        const float step = std::abs(first.hidden.y - last.hidden.y);
        if (gap > 0 && gap < 1.5f * last.size && step < 0.3f * last.size && step < least)
          nearest = &before, least = step;
      }
      if (!nearest) continue;
      for (ScannedWord& word : line) {
        // Shown text becomes level, while hidden.y keeps the real height for finding the print and
        // for the next step of the stair.
        word.baseline = nearest->front().baseline;
        nearest->push_back(std::move(word));
      }
      line.clear();
    }
    // After joining, since a sign may have been a line by itself before. A line that had nothing
    // else is empty now and must go before measure reads its first word.
    for (ScannedLine& line : lines_)
      if (begins_with_bullet(line)) line.erase(line.begin());
    std::erase_if(lines_, [](const ScannedLine& line) { return line.empty(); });
    for (ScannedLine& line : lines_) measure(line);
  }

  /// It is read as "¢" or "*": the printed one is better.
  static bool begins_with_bullet(const ScannedLine& line) {
    if (line.empty() || line[0].text.size() != 1 ||
        u_isalnum(static_cast<UChar32>(line[0].text[0])))
      return false;
    const Rect& sign = line[0].hidden;
    // A sign close to the next word belongs to the text, such as an opening bracket. At size 10 it
    // takes a gap of more than 5 points to be a bullet.
    return line.size() == 1 || line[1].hidden.x - sign.x - sign.width > 0.5f * line[1].size;
  }

  /// Ink, paper, and where the words really are.
  void find_print(const ScanPicture& picture, ScannedLine& line) {
    constexpr int alike = 45;
    const Rect &first = line.front().hidden, &last = line.back().hidden;
    const float size = line.front().size;
    const Rect letters{first.x, line.front().baseline - 0.7f * size, last.x + last.width - first.x,
                       0.7f * size};
    // The paper is taken from a larger area than the ink, so that more than half of it is likely
    // to be free of letters.
    Colour ink = picture.ink(letters, picture.paper(content::marks::grown(letters, 0.4f * size)));
    // Texts of one colour were not printed equally well.
    const auto known =
        std::ranges::find_if(inks_, [&](Colour other) { return distance(other, ink) < alike; });
    // The first ink found stands for later ones: 20, 20, 30 and 30, 35, 40 differ by 35, so the
    // second line gets the colour of the first. The order of lines therefore matters.
    if (known == inks_.end())
      inks_.push_back(ink);
    else
      ink = *known;
    for (size_t i = 0; i < line.size(); ++i) {
      const Rect& hidden = line[i].hidden;
      const Rect around{hidden.x, hidden.y - 0.5f * size, hidden.width, 0.5f * size};
      // The base line here is the real one of the word, not the level one, since the picture is
      // searched where the print leans. Paper is taken for each word, as its patch has to match
      // the ground around it.
      line[i].printed = {hidden.x,
                         hidden.y,
                         hidden.width,
                         size,
                         picture.paper(content::marks::grown(around, 0.5f * size)),
                         ink};
      // Words go from left to right: the one before has its printed end by now, the next has just
      // its hidden start. At the ends of a line one size of room is given.
      const ScanPicture::Word* before = i > 0 ? &line[i - 1].printed : nullptr;
      picture.find_ends(
          line[i].printed, before ? before->x + before->width : hidden.x - size,
          i + 1 < line.size() ? line[i + 1].hidden.x : hidden.x + hidden.width + size);
      // A printed height of 7 points gives size 10 for "No", with 0.7, and a height of 5 gives the
      // same for "no", with 0.5.
      if (const float height = height_of(line[i].text); height > 0)
        line[i].size_by_height = picture.height_of(line[i].printed) / height;
    }
  }

  /// For a size of 1: of "no" less than of "No". 0 without letters.
  static float height_of(std::u32string_view word) {
    constexpr float high = 0.7f, low = 0.5f;
    const auto is_high = [](char32_t c) {
      // Letters that reach down, such as "p", are not high, as only the part above the base line
      // is measured. For "i" the height ends at the clean row below its dot.
      return std::u32string_view(U"bdfhklt0123456789").contains(c) ||
             u_isupper(static_cast<UChar32>(c)) != 0;
    };
    if (std::ranges::any_of(word, is_high)) return high;
    return std::ranges::any_of(word, text_edit::is_letter) ? low : 0;
  }

  /// For a size of 1. None if no font has all letters.
  std::optional<float> width_of(const ScannedWord& word, const FontLook& look) const {
    double width = 0;
    for (const char32_t character : word.text) {
      const auto letter = page_.letters().letter(character, look, "");
      if (!letter) return std::nullopt;
      width += letter->width;
    }
    return static_cast<float>(width);
  }

  /// 0 when it cannot be written.
  float size_of(const ScannedLine& line, const FontLook& look) const {
    float printed = 0, measured = 0;
    for (const ScannedWord& word : line) {
      const auto width = width_of(word, look);
      // One word that cannot be written gives the whole line size 0, and measure_all then drops
      // it, so a line is not shown in part.
      if (!width) return 0;
      // Printed widths go from ink to ink, so the room at both ends is taken off the font's width.
      // A word of 4.8 at size 1 counts as 4.7; printed 47 points wide, it has size 10.
      printed += word.printed.width, measured += *width - 2 * bearing;
    }
    return measured > 0 ? printed / measured : 0;
  }
  /// Words that were found too wide, and those of a wider font, are not as high as their size says.
  static float highest_size(const ScannedLine& line) {
    constexpr float slack = 1.12f;
    std::vector<float> sizes;
    for (const ScannedWord& word : line)
      if (word.size_by_height > 0) sizes.push_back(word.size_by_height);
    // Also the case before the print is searched, when no word has a height yet: the width alone
    // decides then.
    if (sizes.empty()) return INFINITY;
    const auto middle = sizes.begin() + static_cast<std::ptrdiff_t>(sizes.size() / 2);
    std::ranges::nth_element(sizes, middle);
    // The median keeps a single bad height from mattering: 9, 10 and 14 give 10, so the line may
    // have at most size 11.2.
    return slack * *middle;
  }
  void measure(ScannedLine& line) const {
    // One size for the whole line, with the look of its first word, so all words of a line must
    // have the same look. The line must not be empty.
    const float size = std::min(size_of(line, line.front().look), highest_size(line));
    for (ScannedWord& word : line) word.size = size;
  }

  void measure_all() {
    for (ScannedLine& line : lines_) measure(line);
    // Written as a negation so that a size that is not a number goes too, besides 0 for lines that
    // cannot be written. Pointers to lines do not survive this.
    std::erase_if(lines_, [](const ScannedLine& line) { return !(line.front().size > 1); });
  }

  /// The printed words are as wide as those of a font like theirs.
  void find_family() {
    constexpr float clearly = 0.88f;
    FontLook best;
    float least = INFINITY;
    for (const GenericClass generic :
         {GenericClass::Sans, GenericClass::Serif, GenericClass::Monospace}) {
      const FontLook look{.generic = generic};
      float difference = 0;
      for (const ScannedLine& line : lines_) difference += difference_from(line, look);
      // A later family has to be better by more than 12 percent. If Sans is off by 100, Serif with
      // 90 loses and with 80 wins; Monospace then needs less than 70.4. The order of the list is
      // thus a preference.
      if (difference < clearly * least) least = difference, best = look;
    }
    for (ScannedLine& line : lines_) {
      const FontLook look = is_typewritten(line, best) ? typewriter : best;
      for (ScannedWord& word : line) word.look = look;
    }
  }
  float difference_from(const ScannedLine& line, const FontLook& look) const {
    // The size is fitted for this look first, so only the share of each word tells fonts apart.
    // Words printed 20 and 30 wide that both measure 2.5 get size 10 and are off by 5 each, which
    // makes 10.
    const float size = size_of(line, look);
    float difference = 0;
    if (size > 0)
      for (const ScannedWord& word : line)
        difference +=
            std::abs(word.printed.width - size * (width_of(word, look).value_or(0) - 2 * bearing));
    return difference;
  }
  /// Lines of a program among others: a few words tell it, if they are long enough.
  bool is_typewritten(const ScannedLine& line, const FontLook& usual) const {
    constexpr float clearly = 0.5f;
    constexpr size_t fewest = 12;
    size_t letters = 0;
    for (const ScannedWord& word : line) letters += word.text.size();
    // A line of one word fits any font that can write it, because its size is made from that word
    // alone; hence at least two. A tie does not count, so nothing changes if the usual font is
    // already monospaced.
    return line.size() > 1 && letters >= fewest &&
           difference_from(line, typewriter) < clearly * difference_from(line, usual);
  }

  static float length_of(const ScannedLine& line) {
    return line.back().printed.x + line.back().printed.width - line.front().printed.x;
  }

  /// Lines that are much blacker than most.
  void find_bold(const ScanPicture& picture) {
    constexpr float much = 1.14f;
    std::vector<std::pair<float, ScannedLine*>> lines;
    float all = 0, seen = 0, usual = 0;
    for (ScannedLine& line : lines_) {
      float black = 0, width = 0;
      for (ScannedWord& word : line) {
        // blackness takes the height of its band from this size, which is newer than the one
        // find_print set.
        word.printed.size = word.size;
        black += picture.blackness(word.printed) * word.printed.width;
        width += word.printed.width;
      }
      // Weighted by width, so that short words count little. The pointer stays good because lines_
      // does not change its length here.
      lines.emplace_back(black / std::max(width, 1.f), &line);
      all += length_of(line);
    }
    // From pale to black, so that the sum of lengths below reaches its middle at the usual
    // blackness. Lengths of 300, 200 and 100 with 0.30, 0.32 and 0.40 give 0.30, and from 0.342 up
    // a line is bold: the last one.
    std::ranges::sort(lines);
    for (const auto& [black, line] : lines)
      if (seen += length_of(*line); usual == 0 && 2 * seen >= all) usual = black;
    for (const auto& [black, line] : lines) {
      if (black < much * usual) continue;
      for (ScannedWord& word : *line) word.look.bold = true;
      // Bold letters have other widths, so the old size no longer fits the print.
      measure(*line);
    }
  }

  /// Lines of one text have letters of one size, however well they were measured.
  void make_sizes_equal() {
    constexpr float alike = 0.1f;
    std::vector<ScannedLine*> left;
    for (ScannedLine& line : lines_) left.push_back(&line);
    // Longest first, as their sizes are measured best and lead the groups.
    std::ranges::stable_sort(left, std::greater(),
                             [](const ScannedLine* line) { return length_of(*line); });
    while (!left.empty()) {
      const float size = left.front()->front().size;
      // The first line is always within its own limit, so each round takes at least one line and
      // the loop ends. Both parts keep their order, and the rest again begins with its longest.
      const auto others = std::ranges::stable_partition(left, [&](const ScannedLine* line) {
        return std::abs(line->front().size - size) <= alike * size;
      });
      float sum = 0, weight = 0;
      const std::span same(left.begin(), others.begin());
      for (const ScannedLine* line : same)
        sum += length_of(*line) * line->front().size, weight += length_of(*line);
      // Size 10 over 300 points and 10.4 over 100 give 10.1. A line of size 12 is out of reach of
      // the 10 that leads and waits for a later round.
      const float common = std::round(10 * sum / weight) / 10;
      for (ScannedLine* line : same)
        for (ScannedWord& word : *line) word.size = common;
      left.erase(left.begin(), others.begin());
    }
  }

  static constexpr FontLook typewriter{.generic = GenericClass::Monospace};
  EditablePage& page_;
  std::vector<ScannedLine> lines_;
  std::vector<Colour> inks_;
};

// --- Changing the page ---------------------------------------------------------------------------

EditResult finish(PageWork& work, EngineState& state, EngineDocument& document,
                  const PageChange& change) {
  Edited edited = TRY(work.write(document, change));
  // After writing, because it takes the page that the write returned. A failed write leaves before
  // it.
  state.refresh(document, edited.pages[work.place.position]);
  return edited;
}

constexpr EditTraits traits_of_both{EditKind::EditText, Right::Change, SaveLevel::Pages};

// Writes the words as visible text on top of the page. It holds its own copy of them, and apply
// changes none, so what settle looks for later is what was written here.
struct ShowWords {
  PageKey page;
  std::vector<ScannedWord> words;

  EditTraits traits() const { return traits_of_both; }
  EditResult apply(EngineState& state, EngineDocument& document) const {
    PageWork work = TRY(PageWork::begin(document, page));
    std::string content;
    std::vector<size_t> fonts;
    for (const ScannedWord& word : words) write(word, work.page->letters(), content, fonts);
    PageChange change;
    // The matrix comes first, so that words and later patches both use places of the page as
    // shown. The marker stands before the text, which puts the patches above the scan but below
    // the words.
    draw_on_top(
        work.page->model().page, change,
        fmt::format("{} {}{}", work.page->shown().matrix_operator(), patches_go_here, content));
    change.content.back().fonts = std::move(fonts);
    return finish(work, state, document, change);
  }

 private:
  static void write(const ScannedWord& word, LetterCase& letters, std::string& content,
                    std::vector<size_t>& fonts) {
    // All letters are gathered before anything is written, so a missing one leaves out the word
    // and not half of it.
    std::vector<LetterCase::PlainLetter> set;
    for (const char32_t character : word.text) {
      auto letter = letters.letter(character, word.look, "");
      if (!letter) return;
      set.push_back(std::move(*letter));
    }
    double x = word.x;
    content += colour_numbers(word.printed.ink) + " rg BT ";
    for (size_t i = 0; i < set.size();) {
      // Neighbours of one font make one run. fonts gets an entry for each "/%" in the content, in
      // the same order, and the two must stay in step.
      const size_t font = set[i].font;
      fonts.push_back(font);
      // Places of the page as shown count downwards, so the -1 turns the letters upright again.
      // The text matrix is set anew for each run, and x has to be carried along by hand.
      content += fmt::format("/% {} Tf 1 0 0 -1 {} {} Tm ", fmt_number(word.size), fmt_number(x, 3),
                             fmt_number(word.baseline, 3));
      std::string bytes;
      // At size 10, letters 0.5 and 0.6 wide move the next run 11 points to the right.
      for (; i < set.size() && set[i].font == font; ++i)
        bytes += set[i].bytes, x += set[i].width * word.size;
      content += security::hex_string(bytes) + " Tj ";
    }
    content += "ET\n";
  }
};

/// Texts that still stand where they were shown go, and the old invisible words of the others.
struct SettleWords {
  PageKey page;
  std::vector<ScannedWord> words;

  EditTraits traits() const { return traits_of_both; }
  EditResult apply(EngineState& state, EngineDocument& document) const {
    PageWork work = TRY(PageWork::begin(document, page));
    const text_edit::PageText& text = work.page->model().page;
    PageChange change;
    std::string patches;
    for (size_t start = 0, end; start < words.size(); start = end) {
      // A row is a word and those that go on from it. The first word of a line never goes on, so
      // rows do not cross lines.
      for (end = start + 1; end < words.size() && words[end].goes_on;) ++end;
      const std::span row(words.begin() + static_cast<ptrdiff_t>(start), end - start);
      // One answer for the whole row: if a single word of it has changed, all its patches are
      // drawn and all its hidden words go.
      const bool stays =
          std::ranges::all_of(row, [&](const ScannedWord& word) { return still_says(work, word); });
      for (const ScannedWord& word : row) {
        // Where the row stays, the visible copy goes and the hidden text remains, as before show.
        // Otherwise only hidden letters are dropped, and the text now standing there is left
        // alone.
        for (const size_t glyph : stays ? shown_letters(work, word) : hidden_letters(work, word))
          change.shown[text.glyphs[glyph].shown].glyphs[glyph].drop = true;
        const Rect& area = word.patch;
        if (!stays)
          patches += fmt::format("{} rg {} {} {} {} re f\n", colour_numbers(word.printed.paper),
                                 fmt_number(area.x), fmt_number(area.y), fmt_number(area.width),
                                 fmt_number(area.height));
      }
    }
    // The last one, as show writes on top of what the page had.
    const size_t place =
        text.streams.empty() ? std::string::npos : text.streams[0].content.rfind(patches_go_here);
    // Without the marker there is no place between scan and text. Nothing has been written yet, so
    // the page stays as it is.
    if (place == std::string::npos) return Err(EngineError(EngineError::Kind::PageChanged));
    // The patches take the place of the marker, or nothing does if all rows stay. It is gone after
    // that, so settling works once for each show.
    change.content.push_back({0, {place, place + patches_go_here.size()}, std::move(patches)});
    return finish(work, state, document, change);
  }

 private:
  /// Those that begin in this part of a line.
  static std::vector<size_t> letters_in(const PageWork& work, bool hidden, const Rect& part,
                                        float slack) {
    const text_edit::PageText& text = work.page->model().page;
    std::vector<size_t> found;
    for (size_t i = 0; i < text.glyphs.size(); ++i) {
      const Glyph& glyph = text.glyphs[i];
      const ShownText& shown = text.shown[glyph.shown];
      // Mode 3 is the invisible text of PDF.
      if ((shown.state.mode == 3) != hidden || !can_lose_letters(shown)) continue;
      const Point at = work.page->shown().to_shown(glyph.origin.x, glyph.origin.y);
      // Both ends are moved left by the slack. From 100 with width 20 and slack 0.05, letters
      // between 99.95 and 119.95 are taken; one at 120 already belongs to the next word.
      if (std::abs(at.y - part.y) < slack && at.x > part.x - slack &&
          at.x < part.x + part.width - slack)
        found.push_back(i);
    }
    return found;
  }
  static std::vector<size_t> hidden_letters(const PageWork& work, const ScannedWord& word) {
    return letters_in(work, true, word.hidden, 0.05f);
  }
  static std::vector<size_t> shown_letters(const PageWork& work, const ScannedWord& word) {
    // The same place and width as ShowWords wrote. Its numbers were rounded to three decimals,
    // which the slack covers.
    return letters_in(work, false, {word.x, word.baseline, word.advance, 0}, 0.05f);
  }
  static bool still_says(const PageWork& work, const ScannedWord& word) {
    std::u32string text;
    for (const size_t glyph : shown_letters(work, word))
      text += work.page->model().page.glyphs[glyph].text;
    // Text and place must both agree: a moved word is not found here, and an extra letter within
    // its width makes it differ.
    return text == word.text;
  }
};

// Asks for the page anew, since edits in the meantime may have changed the document. position must
// be below the number of pages.
Result<PageEntry, Failure> page_at(const Engine& engine, DocumentId document, uint32_t position) {
  const auto now = engine.snapshot(document).wait();
  if (!now) return Err(Failure::of(now.error()));
  return (*now->pages)[position];
}

}  // namespace

ScannedText::ScannedText(const Engine& engine, DocumentId document, uint32_t position)
    : engine_(engine), document_(document), position_(position) {}
// Defined here and not in the header, because the vector needs the whole ScannedWord to move or
// destroy its words.
ScannedText::ScannedText(ScannedText&&) noexcept = default;
ScannedText::~ScannedText() = default;

Result<ScannedText, Failure> ScannedText::show(const Engine& engine, DocumentId document,
                                               uint32_t position) {
  ScannedText text(engine, document, position);
  const PageEntry entry = TRY(page_at(engine, document, position));
  const auto page = editable_page(engine, document, entry.key).wait();
  if (!page) return Err(Failure::of(page.error()));
  // Pages that are no picture give a ScannedText without words, and this costs no rendering.
  if (!is_picture((*page)->model().page)) return text;
  WordFinder words(**page);
  if (!words.has_words()) return text;

  constexpr float most_pixels = 4000;
  // A page 842 points high is drawn at 2.5, with 2105 pixels; one of 2000 points at 2, with 4000.
  // The 1 keeps an empty page from dividing by zero.
  const float scale = std::min(2.5f, most_pixels / std::max({entry.width, entry.height, 1.f}));
  const auto pixels = [&](float length) {
    return static_cast<uint32_t>(std::max(1.f, std::round(length * scale)));
  };
  auto picture = engine
                     .render_page(document, {.page = entry.key,
                                             .target_width = pixels(entry.width),
                                             .target_height = pixels(entry.height),
                                             .priority = Priority::Later})
                     .wait();
  if (!picture) return Err(Failure::of(picture.error()));
  // The finder still reads letters and directions from page, which therefore has to live until
  // here. The scale must be the one the picture was rendered with.
  text.words_ = words.run(ScanPicture(std::move(*picture), scale));
  if (text.words_.empty()) return text;
  const auto shown = engine.apply_edit(document, ShowWords{entry.key, text.words_}).wait();
  if (shown) return text;
  // Being cancelled ends the work and is passed on. Other errors are only logged, and the page
  // goes on without its recognised text.
  if (shown.error() == EngineError::Kind::Cancelled) return Err(Failure::of(shown.error()));
  log_warn("pdf_editor::translation", "the recognised text of page {} stays as it is: {}",
           position + 1, shown.error().message());
  // Nothing was shown, so settle must find no words: it would look for a marker that is not there.
  text.words_.clear();
  return text;
}

Result<void, Failure> ScannedText::settle() const {
  if (words_.empty()) return {};
  const PageEntry entry = TRY(page_at(engine_, document_, position_));
  const auto settled = engine_.apply_edit(document_, SettleWords{entry.key, words_}).wait();
  if (!settled) return Err(Failure::of(settled.error()));
  return {};
}

}  // namespace pdf_editor::translation
