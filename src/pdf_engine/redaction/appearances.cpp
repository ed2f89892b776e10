/*
 * Finds the places of given words in the text of pages and forms, and cuts such places and given
 * areas out of forms. `places_of` searches lines as laid out and letters as the content has them;
 * `divided_places` joins ends of lines with beginnings of others across columns and pages.
 * `cut_form` does the cutting for the looks of annotations and the cells of patterns, in the form
 * itself or in a copy. The objects written so far are the shared record: a form found there is not
 * cut in place again.
 */
#include "pdf_engine/redaction/appearances.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <numbers>
#include <set>

#include "pdf_engine/content/appearance_matrix.h"
#include "pdf_engine/engine/askew.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/redaction/area_map.h"
#include "pdf_engine/redaction/asides.h"
#include "pdf_engine/text_edit/lines.h"

namespace pdf_editor::redact {

using content::Matrix;
using content::Place;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
using text_edit::PageText;

namespace {

using text_edit::Line;

/// A comma may be drawn half below the letter before it: it is no part of the word, so the place
/// ends there. Most of the last letter stays within.
double end_of_letter(double start, double width, double next) {
  // With a letter from 10 to 15, a comma at 14 ends the place at 14, and one at 12 ends it at 13,
  // the least that is kept. A next letter at 16, or one before 10, changes nothing.
  return next > start && next < start + width ? std::max(next, start + 0.6 * width) : start + width;
}

/// The place of a line does not cover what hangs down from it. One without a size stands for that.
void add_hanging(const PageText& text, std::span<const size_t> glyphs, Areas& places) {
  for (const size_t glyph : glyphs)
    if (text.hanging.contains(glyph)) {
      const Place at = text.glyphs[glyph].origin;
      places.push_back(pdf::Rect{at.x, at.y, at.x, at.y});
    }
}

void add_place(const PageText& text, const Line& line, size_t start, size_t end, Areas& places) {
  double left = INFINITY, right = -INFINITY;
  for (size_t i = start; i < end; ++i) {
    if (line.sources[i] == text_edit::nothing) continue;
    left = std::min(left, text_edit::left_of(text, line, line.sources[i]));
    right = std::max(right, text_edit::right_of(text, line, line.sources[i]));
  }
  if (!(left < right)) return;
  const size_t last = line.sources[end - 1];
  const size_t next = end < line.sources.size() ? line.sources[end] : text_edit::nothing;
  // A range that ends within a ligature has the same glyph on both sides of its end and keeps its
  // full width.
  if (last != text_edit::nothing && next != text_edit::nothing && next != last)
    if (const double at = text_edit::left_of(text, line, last), width = text.glyphs[last].width;
        at + width == right)
      right = end_of_letter(at, width, text_edit::left_of(text, line, next));
  // The box is in the line's own turned coordinates, and the matrix leads back to the page. For a
  // base line at 100 and size 12 it reaches from 97 to 109.6.
  places.push_back({line.along,
                    {line.along.x, line.along.y, line.up.x, line.up.y, 0, 0},
                    {left, line.base - 0.25 * line.size, right, line.base + 0.8 * line.size}});
  add_hanging(text, std::span(line.sources).subspan(start, end - start), places);
}

bool is_hyphen(char32_t character) {
  return character == U'-' || character == 0xad || character == 0x2010;
}

/// The one that is read behind `line` in the same column.
const Line* next_line(const std::vector<Line>& lines, const Line& line) {
  const Line* next = nullptr;
  // At size 10, a line more than 5 and less than 30 lower counts, and the nearest wins. It must
  // run the same way within about 8 degrees and overlap this one in width.
  double nearest = 3 * line.size;
  for (const Line& other : lines) {
    const double down = line.base - other.base;
    if (down > 0.5 * line.size && down < nearest && dot(line.along, other.along) > 0.99 &&
        other.left < line.right && other.right > line.left)
      next = &other, nearest = down;
  }
  return next;
}

/// As lines of text have them, also where one ends within a word.
void add_lines(const PageText& text, const Words& words, Areas& places) {
  const auto page = text_edit::find_lines(text);
  for (const Line& line : page.lines) {
    for (const auto [start, end] : words.find(line.text)) add_place(text, line, start, end, places);
    const Line* next = next_line(page.lines, line);
    if (!next || line.text.empty()) continue;
    // A hyphen at the end goes, so "exam-" and "ple" are searched as "example"; otherwise a blank
    // joins the lines, for phrases of several words. `second` is where the next line begins in the
    // joined text.
    std::u32string both = line.text;
    if (is_hyphen(both.back()))
      both.pop_back();
    else
      both += U' ';
    const size_t second = both.size();
    for (const auto [start, end] : words.find(both + next->text)) {
      // Matches within one line are found without joining. Of "example", the first line gives
      // characters 0 to 4 and the next 0 to 3. A blank put in is no character of the line, hence
      // the smaller end.
      if (start >= second || end <= second) continue;
      add_place(text, line, start, std::min(second, line.text.size()), places);
      add_place(text, *next, 0, end - second, places);
    }
  }
}

/// A word that was divided goes on in small letters, unless all of it is in capitals.
bool may_go_on(const Line& line, const Line& next) {
  // The letter before the last hyphen decides: "exam-" goes on with "ple" but not with "Ple",
  // while "EXAM-" goes on with either.
  const size_t last = line.text.find_last_of(U"-\u00ad\u2010");
  const auto is_small = [](const std::u32string& text, size_t at) {
    return at < text.size() && u_islower(static_cast<UChar32>(text[at]));
  };
  return last == 0 || last == line.text.npos || !is_small(line.text, last - 1) ||
         next.text.empty() || !u_isupper(static_cast<UChar32>(next.text[0]));
}

struct PageLines {
  PageText text;
  std::vector<Line> lines;  ///< from the top down
};

/// `first` may be the same page: then from one column to the next.
void add_divided(const PageLines& first, const PageLines& second, const Words& words,
                 Areas& first_places, Areas& second_places) {
  constexpr size_t most = 4;  // headings and page numbers stand around the text
  size_t tails = 0;
  // Goes up from the foot of the page. `tails` counts hyphens that were accepted, not lines, so
  // the end of a shorter column higher up can still be reached.
  for (size_t i = first.lines.size(); i-- > 0 && tails < most;) {
    const Line& tail = first.lines[i];
    // Among the last four lines, a following line counts as the rest of the word if it begins with
    // a small letter. Higher up, any following line does, and `add_lines` joins those two.
    const bool is_low = i + most >= first.lines.size();
    if (!is_hyphen(tail.text.back())) continue;
    // The next line may be a page number.
    if (const Line* next = next_line(first.lines, tail);
        next && (!is_low || u_islower(static_cast<UChar32>(next->text[0]))))
      continue;
    ++tails;
    std::u32string both = tail.text.substr(0, tail.text.size() - 1);
    const size_t join = both.size();
    for (size_t at = 0; at < std::min(most, second.lines.size()); ++at) {
      const Line& head = second.lines[at];
      if (!may_go_on(tail, head)) continue;
      both.resize(join);
      for (const auto [start, end] : words.find(both + head.text)) {
        if (start >= join || end <= join) continue;
        add_place(first.text, tail, start, tail.text.size(), first_places);
        add_place(second.text, head, 0, end - join, second_places);
      }
    }
  }
}

/// Whether both may belong to one word.
bool follows(const PageText& text, const text_edit::Glyph& a, const text_edit::Glyph& b) {
  const auto &before = text.shown[a.shown], &shown = text.shown[b.shown];
  const Place along = shown.along, up{-along.y, along.x};
  // In vertical writing the next letter stands below. The step between the centres is compared
  // with the advance of the first letter; what is left, less the spacing, has to stay within 0.6
  // of the size, lengthwise as sideways.
  if (before.state.font->is_vertical()) {
    const Place centre = b.origin + along * (b.width / 2), above = a.origin + along * (a.width / 2);
    const Place down = before.matrix.turn(0, a.advance), step = centre - above;
    const double way = down.length(), size = std::max(before.size, shown.size);
    if (!(way > 0)) return false;
    const double gap = dot(step, down * (1 / way)) - way;
    return std::abs(gap - std::abs(a.spacing) * way / std::abs(a.advance)) < 0.6 * size &&
           std::abs(dot(step, along)) < 0.6 * size;
  }
  // Mirrored letters begin where others end.
  const auto [left, right] =
      std::minmax({dot(a.origin, along), dot(a.origin + before.along * a.width, along)});
  const auto [start, end] =
      std::minmax({dot(b.origin, along), dot(b.origin + along * b.width, along)});
  const double size = std::max(before.size, shown.size);
  const double lifted = std::abs(dot(b.origin - a.origin, up));
  // The letter may stand on either side of the one before; where they overlap, the gap is negative
  // and passes. The spacing set in the content is taken off, so that widely spaced letters stay
  // one word.
  const double gap = std::max(start - right, left - end) - a.spacing * before.unit;
  return gap < text_edit::word_gap * size && lifted < 0.6 * size;
}

/// One place for letters side by side, also where some stand higher: the corners of two would tell
/// where a letter begins.
bool join_letter(Area& place, const Area& letter) {
  pdf::Rect& a = place.box;
  const pdf::Rect& b = letter.box;
  // At a height of 10, boxes up to 3 apart whose edges differ by up to 6 become one. A box without
  // width is not joined, and the caller then starts a new place.
  const double high = std::max(a.height(), b.height());
  if (!place.is_turned_like(letter) || !(a.width() > 0 && b.width() > 0) ||
      std::max(b.left - a.right, a.left - b.right) > 0.3 * high ||
      std::max(std::abs(a.bottom - b.bottom), std::abs(a.top - b.top)) > 0.6 * high)
    return false;
  a = content::united(a, b);
  return true;
}

/// The place of a word that runs along a curve, in pieces that tell nothing of its letters: all of
/// one size, and neither their places nor directions are exact.
void add_bent(const std::vector<Place>& middle, double size, Areas& places) {
  // At size 16, centres are rounded to steps of 2 and directions to steps of about 5.6 degrees.
  // Each box is 12 long and 18 high, with a margin that makes up for the rounding.
  const double grid = size / 8, turn = std::numbers::pi / 32, high = 0.5 * size + grid / 2;
  const auto near = [](double at, double step) { return std::round(at / step) * step; };
  const auto steps = engine::even_steps(middle, size / 2);
  for (size_t i = 1; i < steps.size(); ++i) {
    const Place from = steps[i - 1], to = steps[i], way = to - from;
    const double angle = near(std::atan2(way.y, way.x), turn);
    const Place along{std::cos(angle), std::sin(angle)};
    places.push_back({along,
                      {along.x, along.y, -along.y, along.x, near((from.x + to.x) / 2, grid),
                       near((from.y + to.y) / 2, grid)},
                      {-size / 4 - grid, -high, size / 4 + grid, high}});
  }
}

/// As the content has them, letter behind letter: logos lift and mirror some, and are no line.
/// `joined`: words that were divided at the end of a line are whole.
void add_runs(const PageText& text, const Words& words, bool joined, Areas& places) {
  // `run` and `sources` go in step, one glyph index for each character; a glyph with several
  // characters is entered several times.
  std::u32string run;
  std::vector<size_t> sources;
  const text_edit::Glyph* last = nullptr;
  for (size_t i = 0; i < text.glyphs.size(); ++i) {
    const text_edit::Glyph& glyph = text.glyphs[i];
    if (last && !follows(text, *last, glyph)) {
      // At a gap, the joined text drops the last hyphen with the blanks behind it, so "exam-" and
      // "ple" become "example". Otherwise a blank takes the place of the gap, with the glyph
      // behind it as its source.
      const size_t hyphen = run.find_last_not_of(U' ');
      if (joined && hyphen != run.npos && is_hyphen(run[hyphen])) {
        run.resize(hyphen);
        sources.resize(hyphen);
      } else {
        run += U' ';
        sources.push_back(i);
      }
    }
    last = &glyph;
    for (char32_t character : glyph.text) {
      run += character;
      sources.push_back(i);
    }
  }
  for (const auto [start, end] : words.find(run)) {
    size_t before = places.size();
    std::vector<Place> middle;  // of the letters, one behind the other
    double size = 0;
    // Letters that do not all stand the same way lie on a curve. Their exact boxes are then thrown
    // away for the even pieces of `add_bent`, which follow the path in `middle`.
    const auto end_piece = [&] {
      const auto first = places.begin() + static_cast<ptrdiff_t>(before);
      if (std::any_of(first, places.end(), [&](auto& it) { return !it.is_turned_like(*first); })) {
        places.erase(first, places.end());
        add_bent(middle, size, places);
      }
      before = places.size();
      middle.clear();
    };
    for (size_t i = start; i < end; ++i) {
      const text_edit::Glyph& glyph = text.glyphs[sources[i]];
      const auto& shown = text.shown[glyph.shown];
      // A gap within a phrase, such as the end of a line, begins a new piece; otherwise the path
      // would run across the paper between both.
      if (i > start && sources[i] != sources[i - 1] &&
          !follows(text, text.glyphs[sources[i - 1]], glyph))
        end_piece();
      const Place up = height_of(shown);
      double width = glyph.width;
      if (i + 1 == end && sources[i] + 1 < text.glyphs.size())
        if (const text_edit::Glyph& next = text.glyphs[sources[i] + 1]; follows(text, glyph, next))
          width = end_of_letter(0, width, dot(next.origin - glyph.origin, shown.along));
      const Area letter{shown.along,
                        {shown.along.x, shown.along.y, up.x, up.y, glyph.origin.x, glyph.origin.y},
                        {0, -0.2, width, 0.75}};
      if (places.size() == before || !join_letter(places.back(), letter)) places.push_back(letter);
      const Place from = glyph.origin + up * 0.275;
      if (middle.empty()) middle.push_back(from);
      middle.push_back(from + shown.along * width);
      size = shown.size;
    }
    end_piece();
    add_hanging(text, std::span(sources).subspan(start, end - start), places);
  }
}

/// Every stream below an /AP.
void collect_looks(const Reader& reader, const Object& value, std::vector<Reference>& looks,
                   int depth = 0) {
  // An /AP may lead to a stream for each state through further dictionaries. The depth ends the
  // search where references lead in a circle.
  if (const Reference* id = value.reference()) {
    auto object = reader.get_object(*id);
    if (object && object->is_stream)
      looks.push_back(*id);
    else if (object && depth < 4)
      collect_looks(reader, object->value, looks, depth + 1);
  } else if (const pdf::Dictionary* dictionary = value.dictionary(); dictionary && depth < 4) {
    for (const pdf::DictEntry& entry : dictionary->entries)
      collect_looks(reader, entry.value, looks, depth + 1);
  }
}

/// With their ways to the page.
std::map<Reference, Matrix> placed_looks(const Reader& reader, const pdf::Dictionary& annotation) {
  std::map<Reference, Matrix> placed;
  for (Reference id : looks_of(reader, annotation))
    if (auto form = reader.get_object(id))
      if (auto matrix = content::appearance_matrix(reader, *form->dictionary(), annotation))
        placed.emplace(id, *matrix);
  return placed;
}

/// An /AP as text.
std::string with_copies(const Reader& reader, const Object& value,
                        const std::map<Reference, Reference>& copies, int depth = 0) {
  if (const Reference* id = value.reference()) {
    const auto copy = copies.find(*id);
    if (copy != copies.end()) return pdf::write::write_reference(copy->second);
    const auto object = reader.get_object(*id);
    if (!object || object->is_stream) return pdf::write::write_reference(*id);
  }
  // The dictionary of states is written out in place even when it was a reference, so others that
  // share it keep their looks. With 7 copied to 12, "/N 7 0 R" becomes "/N 12 0 R".
  const auto states = depth < 4 ? reader.resolve_dictionary(value) : std::nullopt;
  if (!states) return pdf::write::write_value(value);
  std::string text = "<<";
  for (const pdf::DictEntry& entry : states->entries)
    text += " /" + entry.key + " " + with_copies(reader, entry.value, copies, depth + 1);
  return text + " >>";
}

bool touches(const Reader& reader, Reference form, const Matrix& placed, const Areas& areas) {
  const auto entries = reader.resolve_dictionary(Object(form));
  const auto box = entries ? pdf::read_box(reader, reader.resolve(*entries, "BBox")) : std::nullopt;
  if (!box) return !areas.empty();
  const auto [x0, y0, x1, y1] = *box;
  const pdf::Rect seen =
      content::bounds(content::form_matrix(reader, *entries).then(placed),
                      {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)});
  return std::ranges::any_of(areas, [&](const Area& area) { return area.touches(seen); });
}

/// Whether something lies under the areas that is nested too deep, or that a mask or pattern shows.
bool hides_more(content::walk::Walk& walk, Reference look, const Matrix& placed,
                const Areas& areas) {
  if (areas.empty() || !touches(walk.reader(), look, placed, areas)) return false;
  Unread unread;
  if (walk.form(look, placed, unread) == content::walk::Outcome::Stopped) return true;
  return std::ranges::any_of(unread.streams, [&](const Unread::Stream& it) {
    const PageText text = text_edit::read_form_text(walk, it.id, it.around);
    // A pattern repeats its cell, so the place of its text in one of them does not settle it, and
    // any text or picture counts. A mask is tested by place, with a cut whose result is thrown
    // away.
    if (!it.is_mask) return !text.glyphs.empty() || !text.pictures.empty();
    return !cut_text(walk.reader(), text, areas).change.shown.empty() ||
           std::ranges::any_of(text.pictures, [&](const text_edit::ShownPicture& picture) {
             return std::ranges::any_of(
                 areas, [&](const Area& area) { return area.touches(picture.box()); });
           });
  });
}

}  // namespace

std::vector<Reference> looks_of(const Reader& reader, const pdf::Dictionary& annotation) {
  std::vector<Reference> looks;
  if (const Object* value = annotation.get("AP")) collect_looks(reader, *value, looks);
  return looks;
}

bool Unread::enter(const content::walk::Stream& stream) {
  using Kind = content::walk::Stream::Kind;
  const bool is_mask = stream.kind == Kind::Mask;
  if ((is_mask || stream.kind == Kind::Pattern) && stream.object)
    streams.push_back({is_mask, *stream.object, stream.matrix});
  return stream.kind != Kind::Glyph;
}

// Without `copy` the form is rewritten for all who use it; with one, it stays as it is and the
// change goes to the copy. When there is nothing to cut, neither is written.
PageCut cut_form(engine::ObjectEdits& objects, content::walk::Walk& walk, Reference id,
                 const Matrix& placed, const Areas& areas, const Words& words,
                 PictureCutter& pictures, std::optional<Reference> copy) {
  // Shared, and cut already.
  if (!copy && objects.update().written_objects().contains(id)) return {};
  text_edit::PageModel model{.page = text_edit::read_form_text(walk, id, placed)};
  // What was not read might lie under the areas, so the result is marked as not sure and nothing
  // is written.
  if (!model.page.is_whole && touches(objects.reader(), id, placed, areas))
    return {.is_sure = false};
  if (model.page.streams.empty()) return {};
  auto places = places_of(model.page, words);
  places.insert(places.end(), areas.begin(), areas.end());
  const std::set<size_t> aside = clear_asides(model.page, words);
  if (places.empty() && aside.empty() && !may_hide(model.page, words)) return {};
  PageCut cut = cut_text(objects.reader(), model.page, places);
  // A blank at the very start draws nothing, but gives each of these streams a change.
  for (const size_t stream : aside) cut.change.content.push_back({stream, {0, 0}, " "});
  cut_shapes(walk, id, placed, model.page, places, pictures, cut);
  text_edit::LetterCase letters(objects.reader(), model.page);
  const Reference target = copy.value_or(id);
  model.page.page = target;
  // Rather no drawing than one that still says what has to go.
  if (!text_edit::write_change(objects, model, cut.change, letters))
    objects.update().add_stream(target, "/Type /XObject /Subtype /Form /BBox [0 0 0 0]",
                                pdf::SourceBytes());
  return cut;
}

Areas places_of(const PageText& text, const Words& words) {
  Areas places;
  if (words.empty()) return places;
  add_lines(text, words, places);
  // Once with hyphens kept, for "well-known", and once with those before a gap dropped, for
  // "exam-" and "ple".
  add_runs(text, words, false, places);
  add_runs(text, words, true, places);
  return distinct(places);
}

std::map<Reference, Areas> divided_places(content::walk::Walk& walk,
                                          const std::vector<pdf::PageEntry>& pages,
                                          const Words& words) {
  std::map<Reference, Areas> places;
  PageLines last;
  for (const pdf::PageEntry& page : pages) {
    // Lines that lean by more than about 8 degrees are left out, and empty ones too, since
    // `add_divided` reads their first and last characters.
    PageLines next{text_edit::read_page_text(walk, page), {}};
    for (Line& line : text_edit::find_lines(next.text).lines)
      if (line.along.x > 0.99 && !line.text.empty()) next.lines.push_back(std::move(line));
    std::ranges::stable_sort(next.lines, std::greater(), &Line::base);
    // The page is joined with itself for its columns. Both places are references into the map,
    // which stay valid when it grows.
    add_divided(next, next, words, places[page.page], places[page.page]);
    if (!last.lines.empty())
      add_divided(last, next, words, places[last.text.page], places[page.page]);
    last = std::move(next);
  }
  return places;
}

bool may_hide(const PageText& text, const Words& words) {
  return !words.empty() && !text.unread.empty();
}

LookCut cut_appearance(engine::ObjectEdits& objects, content::walk::Walk& walk, Reference note,
                       const Areas& areas, const Words& words, PictureCutter& pictures) {
  LookCut result;
  const Reader& reader = objects.reader();
  const auto annotation = reader.resolve_dictionary(Object(note));
  const Object* value = annotation ? annotation->get("AP") : nullptr;
  if (!value) return result;
  const auto looks = placed_looks(reader, *annotation);
  result.has_look = !looks.empty();
  // All looks are tested before the first is copied, so an unsure answer leaves the annotation
  // untouched.
  result.is_sure = std::ranges::none_of(
      looks, [&](const auto& it) { return hides_more(walk, it.first, it.second, areas); });
  if (!result.is_sure) return result;
  std::map<Reference, Reference> copies;
  for (const auto& [id, placed] : looks) {
    // A copy, because other annotations may use the same stream. The number is reserved first;
    // whether anything was written under it tells if there was something to cut.
    const Reference copy = objects.update().new_object();
    const auto cut = cut_form(objects, walk, id, placed, areas, words, pictures, copy);
    if (objects.update().written_objects().contains(copy)) copies.emplace(id, copy);
    result.words.insert(result.words.end(), cut.words.begin(), cut.words.end());
  }
  if (!copies.empty()) objects.set(note, "AP", with_copies(reader, *value, copies));
  return result;
}

// Here there are no areas, just words, which have to go wherever the form is shown. So the looks
// are cut in place, and a shared one is written once.
void cut_appearance(engine::ObjectEdits& objects, content::walk::Walk& walk,
                    const pdf::Dictionary& annotation, const Words& words,
                    PictureCutter& pictures) {
  for (const auto& [id, placed] : placed_looks(objects.reader(), annotation))
    cut_form(objects, walk, id, placed, {}, words, pictures);
}

void cut_pattern(engine::ObjectEdits& objects, content::walk::Walk& walk,
                 const PageCut::Pattern& pattern, const Areas& areas, const Words& words,
                 PictureCutter& pictures, PageCut& page) {
  const Reader& reader = objects.reader();
  auto cell = reader.get_object(pattern.id);
  if (!cell || !cell->is_stream) return;
  const pdf::Dictionary& entries = *cell->dictionary();
  const Matrix own = content::form_matrix(reader, entries);
  const auto to_cells = own.then(pattern.around).inverse(), to_own = own.inverse();
  const auto box = pdf::read_box(reader, reader.resolve(entries, "BBox"));
  const double step_x = std::abs(reader.resolve(entries, "XStep").number().value_or(0));
  const double step_y = std::abs(reader.resolve(entries, "YStep").number().value_or(0));
  if (!to_cells || !to_own || !box || !(step_x > 0 && step_y > 0)) return;

  const pdf::Rect seen = content::bounds(*to_cells, pattern.box);
  // Keeps a box that ends exactly on the edge of a cell out of the next one: with steps of 100
  // from 0, a box from 100 to 200 is tested at 101 and 199 and lies in cell 1.
  const double hair = 0.01;
  auto cell_of = [](double at, double start, double step) {
    return std::floor((at - start) / step);
  };
  const double left = std::min((*box)[0], (*box)[2]), bottom = std::min((*box)[1], (*box)[3]);
  const double x = cell_of(seen.left + hair * step_x, left, step_x);
  const double y = cell_of(seen.bottom + hair * step_y, bottom, step_y);
  // The cell is stored once, so a cut meant for one place would show in all its repeats. A box
  // over several cells is left alone.
  if (x != cell_of(seen.right - hair * step_x, left, step_x) ||
      y != cell_of(seen.top - hair * step_y, bottom, step_y))
    return;
  const Matrix shift{1, 0, 0, 1, x * step_x, y * step_y};
  // The pattern's own matrix is applied first when the cell is read as a form, so it is undone
  // before the shift and applied again behind it.
  PageCut cut =
      cut_form(objects, walk, pattern.id, to_own->then(shift).then(own).then(pattern.around), areas,
               words, pictures);
  // The inner call changes `is_sure`, `replaced` and `drawn` of `cut`, not its patterns, so the
  // loop may go on over them.
  for (const PageCut::Pattern& inner : cut.patterns)
    cut_pattern(objects, walk, inner, areas, words, pictures, cut);
  page.is_sure &= cut.is_sure;
  page.replaced.merge(cut.replaced);
  page.drawn.merge(cut.drawn);
}

}  // namespace pdf_editor::redact
