#include "pdf_engine/text_edit/attached_room.h"

#include <algorithm>

#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/text_edit/named_colour.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

bool runs_into_text(const PageModel& model, const Paragraph& paragraph, const Line& frame,
                    const SetText::Moved& moved) {
  if (!moved.old ||
      (moved.old->kind != Attached::Kind::Underline && moved.old->kind != Attached::Kind::Minus))
    return false;
  const Matrix turn = frame.turn();
  const pdf::Rect old = content::bounds(turn, model.page.rules[moved.old->index].box);
  for (size_t i = 0; i < model.lines().size(); ++i) {
    if (std::ranges::find(paragraph.lines, i) != paragraph.lines.end()) continue;
    const Line& line = model.lines()[i];
    const pdf::Rect box = content::bounds(turn, line.box());
    const double bottom = box.bottom + 0.25 * line.size, top = box.top - 0.2 * line.size;
    if (line.hidden || (old.left < box.right && old.right > box.left)) continue;
    if (std::ranges::any_of(moved.places, [&](const pdf::Rect& place) {
          return place.left < box.right && place.right > box.left && place.bottom > bottom &&
                 place.top < top;
        }))
      return true;
  }
  return false;
}

bool hides_more(const PageModel& model, const Paragraph& paragraph, const Line& frame,
                const SetText::Moved& moved) {
  if (!moved.old || moved.old->kind != Attached::Kind::Ground ||
      !model.page.rules[moved.old->index].hides_line)
    return false;
  if (moved.places.size() > 1) return true;
  constexpr double slack = 0.5;
  const Matrix turn = frame.turn();
  const pdf::Rect old = content::bounds(turn, model.page.rules[moved.old->index].box);
  const auto is_hidden = [&](const pdf::Rect& on_page) {
    const pdf::Rect box = content::bounds(turn, on_page);
    const pdf::Rect seen{box.left - slack, box.bottom - slack, box.right + slack, box.top + slack};
    return !meet(old, seen) && std::ranges::any_of(moved.places, [&](const pdf::Rect& place) {
      return meet(place, seen);
    });
  };
  for (size_t i = 0; i < model.lines().size(); ++i)
    if (!model.lines()[i].hidden && is_hidden(model.lines()[i].box()) &&
        std::ranges::find(paragraph.lines, i) == paragraph.lines.end())
      return true;
  return std::ranges::any_of(model.page.obstacles,
                             [&](const Obstacle& it) { return !it.white && is_hidden(it.box); }) ||
         std::ranges::any_of(model.page.drawings, is_hidden);
}

void align_grounds(std::vector<Row>& rows, const std::vector<Attached>& attached,
                   const PageModel& model, const Paragraph& paragraph, const Setting& setting) {
  const auto before = [&](size_t glyph) {
    for (const Attached& it : attached)
      if (it.kind == Attached::Kind::Ground && it.letters.contains(glyph)) return it.before;
    return 0.;
  };
  for (Row& row : rows) {
    if (!row.changed || row.words.empty()) continue;
    const Letter& first = row.words.front().letters.front();
    const Word& last = row.words.back();
    // A new row begins where one of the others does.
    constexpr double exact = 0.05;
    const auto line = row.index != nothing
                          ? paragraph.lines.begin() + static_cast<long>(row.index)
                          : std::ranges::find_if(paragraph.lines, [&](size_t it) {
                              return std::abs(model.lines()[it].left - row.words.front().left) <
                                     exact * setting.size;
                            });
    if (line == paragraph.lines.end()) continue;
    const double by = before(first.glyph == nothing ? first.anchor : first.glyph) -
                      before(model.lines()[*line].glyphs.front());
    if (by > 0 && last.left + last.width + by > setting.right) continue;
    for (Word& word : row.words) word.left += by;
  }
  // The room in front of its letters belongs to the colour, not to the blank before it.
  constexpr double least = 0.8;
  const auto ground_of = [&](const Letter& letter) -> const Attached* {
    const size_t glyph = letter.glyph == nothing ? letter.anchor : letter.glyph;
    for (const Attached& it : attached)
      if (it.kind == Attached::Kind::Ground && it.letters.contains(glyph)) return &it;
    return nullptr;
  };
  for (Row& row : rows)
    for (size_t i = 1; i < row.words.size() && row.changed; ++i) {
      const Word &before_it = row.words[i - 1], &word = row.words[i], &last = row.words.back();
      const Attached* ground = ground_of(word.letters.front());
      if (!ground || word.joined || word.bound || word.tab ||
          ground == ground_of(before_it.letters.back()))
        continue;
      const double by =
          least * setting.blank + ground->before - (word.left - before_it.left - before_it.width);
      if (by <= 0 || last.left + last.width + by > setting.right) continue;
      for (size_t k = i; k < row.words.size(); ++k) row.words[k].left += by;
    }
}

void join_underlines(std::vector<SetText::Moved>& attached, const PageModel& model,
                     const Paragraph& paragraph, double size) {
  constexpr double widest = 0.7, marker = 0.12;
  const auto is_marker = [&](const Attached& it) {
    return it.kind == Attached::Kind::Ground && model.page.rules[it.index].outline.empty() &&
           std::max(it.before, it.after) < marker * size;
  };
  const auto behind = [&](size_t glyph, bool is_ground) {
    return std::ranges::find_if(attached, [&](const SetText::Moved& it) {
      return it.old && (is_ground ? is_marker(*it.old) : it.old->is_underline()) &&
             !it.places.empty() && it.old->letters.contains(glyph);
    });
  };
  for (size_t i = 1; i < paragraph.lines.size(); ++i)
    for (const bool is_ground : {false, true}) {
      const auto upper = behind(model.lines()[paragraph.lines[i - 1]].glyphs.back(), is_ground);
      const auto lower = behind(model.lines()[paragraph.lines[i]].glyphs.front(), is_ground);
      if (upper == attached.end() || lower == attached.end() || upper == lower ||
          (is_ground && model.page.rules[upper->old->index].ground !=
                            model.page.rules[lower->old->index].ground))
        continue;
      const double exact = is_ground ? 0.5 : 0.1;
      pdf::Rect& end = upper->places.back();
      const pdf::Rect& next = lower->places.front();
      const double gap = next.left - end.right;
      if (std::abs(end.bottom - next.bottom) < exact && std::abs(end.top - next.top) < exact &&
          gap > 0 && gap < widest * size)
        end.right = next.left;
    }
}

}  // namespace pdf_editor::text_edit
