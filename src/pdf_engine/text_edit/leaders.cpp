#include "pdf_engine/text_edit/leaders.h"

#include <algorithm>

#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/text_edit/change_collector.h"
#include "pdf_engine/text_edit/named_colour.h"

namespace pdf_editor::text_edit {

namespace {

/// In front of a shorter number.
void add_dots_behind(Row& row, const NewLetter& dot, double step) {
  const auto first = std::ranges::find_if(row.words, &Word::leader);
  const auto number = std::ranges::find(first, row.words.end(), false, &Word::leader);
  if (number == row.words.end()) return;
  Word& last = *std::prev(number);
  const Letter end = last.letters.back();
  const double gap = number->left - last.left - last.width;
  constexpr double slack = 0.02;
  const auto more = static_cast<int>(std::floor((gap - std::max(number->gap, 0.)) / step + slack));
  const bool is_fresh = end.glyph == nothing;
  for (int i = 1; i <= more; ++i)
    last.letters.push_back({.fresh = dot,
                            .anchor = is_fresh ? end.anchor : end.glyph,
                            .behind = !is_fresh || end.behind,
                            .x = end.x + i * step,
                            .lift = end.lift,
                            .width = dot.width});
  if (more > 0) last.width += more * step;
}

}  // namespace

void keep_places_of_dots(Row& row, const PageText& page, const Line& line, const Room& room) {
  constexpr size_t fewest = 3;
  // The title may have some of its own: "...".
  std::vector<double> old, run;
  for (const size_t glyph : line.glyphs) {
    if (page.glyphs[glyph].is_blank()) continue;
    if (page.glyphs[glyph].text == U".")
      run.push_back(room.left_of(glyph));
    else
      run.clear();
    if (run.size() > old.size()) old = run;
  }
  const auto first = std::ranges::find_if(row.words, &Word::leader);
  if (old.size() < fewest || first == row.words.begin() || first == row.words.end() ||
      first->letters.front().glyph != nothing)
    return;
  const auto number = std::ranges::find(first, row.words.end(), false, &Word::leader);
  const double step = (old.back() - old.front()) / static_cast<double>(old.size() - 1);
  const double start = std::prev(first)->left + std::prev(first)->width,
               end = number == row.words.end() ? row.right : number->left;
  if (step <= 0) return;
  double place = old.back();
  while (place + first->letters.front().width > end) place -= step;
  for (auto word = number; word != first;) {
    --word;
    auto& letters = word->letters;
    const double room_left = (place - start) / step + 1;
    if (room_left < 1) return void(row.words.erase(first, std::next(word)));
    if (const auto fit = static_cast<size_t>(room_left); fit < letters.size())
      letters.erase(letters.begin(), letters.end() - static_cast<long>(fit));
    word->left = place - static_cast<double>(letters.size() - 1) * step;
    for (size_t i = 0; i < letters.size(); ++i) letters[i].x = static_cast<double>(i) * step;
    word->width = letters.back().x + letters.back().width;
    place = word->left - step;
  }
}

void lengthen_leaders(std::vector<Row>& rows, const PageText& page, LetterCase& letters) {
  constexpr std::u32string_view dots = U".";
  for (Row& row : rows) {
    const auto is_leader = [](const Word& word) { return word.leader; };
    const auto first = std::ranges::find_if(row.words, is_leader);
    if (!row.changed || first == row.words.begin() || first == row.words.end()) continue;
    std::vector<const Letter*> old;
    std::vector<double> places;
    for (auto word = first; word != row.words.end() && word->leader && old.size() < 3; ++word)
      for (const Letter& letter : word->letters)
        old.push_back(&letter), places.push_back(word->left + letter.x);
    if (old.size() < 2) continue;
    const std::optional<NewLetter>& fresh = old.front()->fresh;
    const size_t glyph = fresh ? old.front()->anchor : old.front()->glyph;
    if (glyph == nothing || (fresh ? fresh->character != dots[0] : page.glyphs[glyph].text != dots))
      continue;
    const double step = places[1] - places[0];
    const double next = places.size() > 2 ? places[2] - places[1] : step;
    if (step <= 0 || std::abs(next - step) > 0.2 * step) continue;
    const auto dot = fresh ? std::optional(std::vector{*fresh})
                           : letters.word(std::u32string(dots), page.glyphs[glyph].shown, {});
    if (dot) add_dots_behind(row, dot->front(), step);
    const Word& title = *std::prev(first);
    const double gap = first->left - title.left - title.width,
                 room = gap -
                        std::clamp(first->gap, 0., 0.1 * page.shown[page.glyphs[glyph].shown].size);
    const auto more = static_cast<int>(std::floor(room / step));
    if (!dot || more < 1 || gap < first->gap + 0.1 * step) continue;
    for (Letter& letter : first->letters) letter.x += more * step;
    first->left -= more * step, first->width += more * step;
    std::vector<Letter> added;
    for (int i = 0; i < more; ++i)
      added.push_back({.fresh = dot->front(),
                       .anchor = glyph,
                       .behind = old.front()->behind,
                       .x = i * step,
                       .lift = old.front()->lift,
                       .width = dot->front().width});
    first->letters.insert(first->letters.begin(), added.begin(), added.end());
  }
}

}  // namespace pdf_editor::text_edit
