#include "pdf_engine/text_edit/editable_page.h"

#include <algorithm>
#include <cmath>

#include "foundation/utf8.h"
#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/text_edit/added_text.h"
#include "pdf_engine/text_edit/edits.h"
#include "pdf_engine/text_edit/letter_program.h"
#include "pdf_engine/text_edit/page_work.h"

namespace pdf_editor::text_edit {

using namespace engine;
using content::marks::Point;

namespace {

PageModel read_model(const ObjectEdits& file, size_t page) {
  content::walk::Walk walk(file.reader());
  return PageModel::read(walk, file.pages(), page);
}

std::string display_name(const ShownFont& font) {
  std::string name = font.name();
  return pdf::fonts::display_family_name(name.substr(name.find('+') + 1));
}

}  // namespace

std::u32string characters_of(std::string_view utf8) {
  std::u32string text;
  while (!utf8.empty()) text += pdf::fonts::without_ligature(take_character(utf8));
  return text;
}

EditablePage::EditablePage(std::unique_ptr<ObjectEdits> file, size_t page)
    : file_(std::move(file)),
      shown_(file_->pages()[page]),
      model_(read_model(*file_, page)),
      letters_(file_->reader(), model_.page) {
  for (size_t i = 0; i < model_.paragraphs.size(); ++i) add_text(i);
  for (const ShownPicture& picture : model_.page.pictures)
    pictures_.push_back({to_shown(picture.seen())});
  for (const NewFont& font : letters_.fonts())
    if (std::string name = display_name(*font.shown);
        !name.empty() && std::ranges::find(families_, name) == families_.end())
      families_.push_back(std::move(name));
}

Rect EditablePage::to_shown(const pdf::Rect& box) const {
  return shown_.to_shown(pdf::Box{box.left, box.bottom, box.right, box.top});
}

void EditablePage::add_text(size_t number) {
  const Paragraph& paragraph = model_.paragraphs[number];
  const Line& first = model_.lines()[paragraph.lines[0]];
  Text& text = texts_.emplace_back();
  text.text = foundation::to_utf8(ParagraphText::read(model_.lines(), paragraph).text);
  text.lines = paragraph.lines.size();
  text.size = static_cast<float>(first.size);
  text.leading = static_cast<float>(paragraph.leading);
  text.alignment = paragraph.alignment;
  for (size_t line : paragraph.lines) {
    Rect box = to_shown(model_.lines()[line].box());
    text.box = text.box.width > 0 ? united(text.box, box) : box;
  }

  const size_t usual = usual_letter(paragraph);
  const ShownFont& font = *model_.page.shown[model_.page.glyphs[usual].shown].state.font;
  text.family = display_name(font);
  text.look = letters_.look_of(font);
  text.look.bold |= model_.page.shown[model_.page.glyphs[usual].shown].line_width > 0;
  text.colour = colour_of(usual);
  Point start = shown_.to_shown(0, 0), end = shown_.to_shown(first.along.x, first.along.y);
  bool upright = std::abs(end.y - start.y) < 0.02 && end.x > start.x;
  if (first.hidden)
    text.lock = Text::Lock::Hidden;
  else if (!upright || first.mirrored)
    text.lock = Text::Lock::Turned;
  else if (std::ranges::any_of(paragraph.lines,
                               [&](size_t line) { return model_.lines()[line].leftwards; }))
    text.lock = Text::Lock::Leftwards;
  else if (is_unreadable(paragraph))
    text.lock = Text::Lock::Unreadable;
}

/// The file says other letters than most of those that it shows.
bool EditablePage::is_unreadable(const Paragraph& paragraph) {
  long balance = 0;
  for (const size_t line : paragraph.lines)
    for (const size_t glyph : model_.lines()[line].glyphs)
      balance +=
          letters_.has_wrong_texts(*model_.page.shown[model_.page.glyphs[glyph].shown].state.font)
              ? 1
              : -1;
  return balance > 0;
}

/// A bullet or a bold word in front says nothing about the rest.
size_t EditablePage::usual_letter(const Paragraph& paragraph) const {
  std::map<std::pair<const ShownFont*, std::string_view>, size_t> looks;
  size_t usual = model_.lines()[paragraph.lines[0]].glyphs[0], most = 0;
  for (const size_t line : paragraph.lines)
    for (const size_t glyph : model_.lines()[line].glyphs) {
      const ShownText& shown = model_.page.shown[model_.page.glyphs[glyph].shown];
      const size_t count = ++looks[{shown.state.font.get(), shown.fill}];
      if (count > most) most = count, usual = glyph;
    }
  return usual;
}

EditablePage::Underlining EditablePage::underlining(size_t text) const {
  const Paragraph& paragraph = model_.paragraphs[text];
  size_t letters = 0, underlined = 0;
  for (size_t line : paragraph.lines) letters += model_.lines()[line].glyphs.size();
  Underlining found;
  for (const Attached& it : attached_to(model_.page, model_.lines(), paragraph)) {
    if (it.kind == Attached::Kind::Link) continue;
    if (it.is_underline()) underlined += it.letters.size();
    found.rules.push_back(to_shown(model_.page.rules[it.index].box));
    for (const size_t piece : it.pieces)
      found.rules.push_back(to_shown(model_.page.rules[piece].box));
  }
  found.most = 2 * underlined > letters;
  return found;
}

std::set<size_t> EditablePage::letters_of(size_t text) const {
  std::set<size_t> letters;
  for (const size_t line : model_.paragraphs[text].lines)
    for (const size_t glyph : model_.lines()[line].glyphs) {
      letters.insert(glyph);
      if (const auto copies = model_.found.copies.find(glyph); copies != model_.found.copies.end())
        letters.insert(copies->second.begin(), copies->second.end());
    }
  for (const MirroredLetter& it :
       mirrored_letters(model_.page, model_.lines(), model_.paragraphs[text].lines))
    letters.insert(it.glyph);
  return letters;
}

std::set<size_t> EditablePage::drawn_with(const std::set<size_t>& letters) const {
  std::set<size_t> shown;
  for (const size_t letter : letters) shown.insert(model_.page.glyphs[letter].shown);
  return shown;
}

DrawnText EditablePage::drawn(size_t shown) const {
  const ShownText& text = model_.page.shown[shown];
  const Glyph& last = model_.page.glyphs[text.end - 1];
  const Place from = model_.page.glyphs[text.first].origin,
              to = last.origin + text.along * last.width;
  return {shown_.to_shown(from.x, from.y), shown_.to_shown(to.x, to.y)};
}

std::vector<DrawnText> EditablePage::drawn_texts(size_t text) const {
  const std::set<size_t> own = letters_of(text);
  std::vector<DrawnText> texts;
  for (const size_t shown : drawn_with(own)) {
    DrawnText& drawn_text = texts.emplace_back(drawn(shown));
    const ShownText& it = model_.page.shown[shown];
    const auto glyphs = std::span(model_.page.glyphs).subspan(it.first, it.end - it.first);
    bool has_others = false;
    for (size_t i = 0; i < glyphs.size(); ++i) {
      const bool is_own = own.contains(it.first + i);
      has_others |= !is_own && !glyphs[i].is_blank();
      drawn_text.letters.push_back(is_own
                                       ? std::nullopt
                                       : std::optional(static_cast<float>(content::dot(
                                             glyphs[i].origin - glyphs.front().origin, it.along))));
    }
    if (!has_others) drawn_text.letters.clear();
  }
  return texts;
}

std::vector<DrawnText> EditablePage::drawn_texts_of_others(size_t text) const {
  const std::set<size_t> own = drawn_with(letters_of(text));
  // A blank between the words may begin where the sign over a letter does.
  const auto has_letters = [&](const ShownText& shown) {
    const std::span glyphs = std::span(model_.page.glyphs).subspan(shown.first);
    return std::ranges::any_of(glyphs.first(shown.end - shown.first),
                               [](const Glyph& it) { return !it.is_blank(); });
  };
  std::vector<DrawnText> texts;
  for (size_t i = 0; i < model_.page.shown.size(); ++i)
    if (!own.contains(i) && has_letters(model_.page.shown[i])) texts.push_back(drawn(i));
  return texts;
}

std::string EditablePage::family_key_of(const std::string& family) const {
  for (const NewFont& font : letters_.fonts())
    if (!family.empty() && font.shown && display_name(*font.shown) == family)
      return pdf::fonts::family_key(font.shown->name());
  return "";
}

TextEdit EditablePage::edit_for(const TextWish& wish) const {
  const Text& text = texts_[wish.text];
  TextEdit edit{.paragraph = wish.text,
                .changes = changes_between(characters_of(text.text), characters_of(wish.new_text)),
                .alignment = wish.alignment,
                .may_overlap = wish.may_overlap,
                .any_font = wish.any_font,
                .underline = wish.underline};
  edit.style = {.bold = wish.bold, .italic = wish.italic, .generic = wish.generic};
  edit.style.family = family_key_of(wish.family);
  if (wish.size > 0 && std::abs(wish.size - text.size) > 0.01f)
    edit.style.scale = double{wish.size} / text.size;
  if (wish.colour) edit.style.colour = content::marks::colour_numbers(*wish.colour) + " rg";
  if (wish.width) edit.width = *wish.width;
  Point origin = shown_.to_page(Point{0, 0}),
        moved = shown_.to_page(Point{wish.moved.x, wish.moved.y});
  edit.move = {moved.x - origin.x, moved.y - origin.y};
  return edit;
}

std::map<std::string, std::u32string> EditablePage::known_letters() const {
  std::map<std::string, std::set<char32_t>> fonts;
  for (const Glyph& glyph : model_.page.glyphs) {
    const auto& font = model_.page.shown[glyph.shown].state.font;
    if (font && !glyph.is_blank()) fonts[font->name()].insert(glyph.text.begin(), glyph.text.end());
  }
  std::map<std::string, std::u32string> letters;
  for (auto& [name, known] : fonts) {
    for (char32_t letter = 0x21; letter < 0x180; ++letter) known.insert(letter);
    for (char32_t letter : U"–—‘’‚“”„•…‰‹›€™ﬀﬁﬂﬃﬄ") known.insert(letter);
    known.erase(0);
    letters[name].assign(known.begin(), known.end());
  }
  return letters;
}

std::shared_ptr<const LetterShape> EditablePage::shape_of(size_t font, char32_t character) {
  auto& shape = shapes_[{font, character}];
  if (!shape) shape = std::make_shared<LetterShape>(letters_.shape(font, character));
  return shape->steps.empty() ? nullptr : shape;
}

/// As the font itself draws it: its text may be that of another letter, too. Null where only the
/// page renderer knows.
std::shared_ptr<const LetterShape> EditablePage::shape_of(const ShownFont& font, uint32_t code) {
  auto [known, is_new] = drawn_.try_emplace(&font);
  auto& [shapes, has_all] = known->second;
  if (const auto shape = shapes.find(code); shape != shapes.end()) return shape->second;

  // Reading the font takes its time: at first it is read for all letters of the page, and once more
  // for all that it has, when somebody types another one.
  std::vector<uint32_t> wanted{code};
  constexpr size_t most = 5000;
  if (is_new) {
    for (const Glyph& glyph : model_.page.glyphs)
      if (model_.page.shown[glyph.shown].state.font.get() == &font)
        wanted.push_back(glyph.code.value);
  } else if (!std::exchange(has_all, true)) {
    if (font.kind() != ShownFont::Kind::Composite)
      for (uint32_t i = 0; i < 256; ++i) wanted.push_back(i);
    else if (const auto characters = font.characters(); characters.size() < most)
      for (const auto& [character, own] : characters) wanted.push_back(own.value);
  }
  std::map<char32_t, uint32_t> codes;
  constexpr char32_t nobodys = 0xf0000;
  for (const uint32_t other : wanted) {
    if (!shapes.emplace(other, nullptr).second) continue;
    if (font.kind() == ShownFont::Kind::Type3) {
      shapes[other] = std::make_shared<LetterShape>(program_shape(file_->reader(), font, other));
      continue;
    }
    const std::u32string text = font.text(other);
    if (text.size() != 1 || !codes.emplace(text[0], other).second)
      codes.emplace(nobodys + other, other);
  }
  if (!codes.empty())
    for (auto& [letter, shape] : pdf::fonts::drawn_letters(file_->reader(), font, codes, true))
      shapes[codes.at(letter)] = std::make_shared<LetterShape>(std::move(shape));
  for (auto& [other, shape] : shapes)
    if (shape && shape->steps.empty()) shape = nullptr;
  return shapes.at(code);
}

Colour EditablePage::colour_of(size_t glyph) const {
  const Glyph& seen = model_.page.glyphs[model_.found.seen_copy(glyph)];
  return seen_colour(model_.page.shown[seen.shown].fill);
}

/// Some programs draw letters twice, a little beside themselves: that makes them bold, or gives
/// them a shadow.
void EditablePage::draw(const Letter& letter, Place origin, const std::optional<Colour>& colour,
                        std::vector<Drawn>& drawn) {
  const auto& glyphs = model_.page.glyphs;
  const size_t own = letter.glyph == nothing ? letter.anchor : letter.glyph;
  const size_t seen = model_.found.seen_copy(own);
  std::vector<size_t> all{own};
  if (const auto others = model_.found.copies.find(own); others != model_.found.copies.end())
    all.insert(all.end(), others->second.begin(), others->second.end());
  std::ranges::sort(all);
  for (const size_t copy : all) {
    constexpr double hidden = 0.01;
    const double size = model_.page.shown[glyphs[copy].shown].size;
    if (copy != seen && (glyphs[copy].origin - glyphs[seen].origin).length() < hidden * size)
      continue;
    // New letters come once into each text.
    if (letter.fresh && copy != own && glyphs[copy].shown == glyphs[own].shown) continue;
    drawn.push_back(this->drawn(letter, origin + (glyphs[copy].origin - glyphs[own].origin), copy));
    const auto fill = [&](size_t glyph) { return model_.page.shown[glyphs[glyph].shown].fill; };
    if (colour && fill(copy) == fill(seen)) drawn.back().colour = *colour;
  }
}

/// Parts of a Hindi letter may be called blanks. All blanks go with the letter in front of them.
void EditablePage::draw_signs(const Letter& letter, Place origin,
                              const std::optional<Colour>& colour, std::vector<Drawn>& drawn) {
  if (letter.glyph == nothing) return;
  const auto& glyphs = model_.page.glyphs;
  const Glyph& own = glyphs[letter.glyph];
  const ShownText& shown = model_.page.shown[own.shown];
  Letter sign = letter;
  while (++sign.glyph < shown.end && glyphs[sign.glyph].is_blank())
    if (shown.state.font && shape_of(*shown.state.font, glyphs[sign.glyph].code.value))
      draw(sign, origin + (glyphs[sign.glyph].origin - own.origin), colour, drawn);
}

EditablePage::Drawn EditablePage::drawn(const Letter& letter, Place origin, size_t copy) {
  const Glyph* glyph = letter.glyph == nothing ? nullptr : &model_.page.glyphs[letter.glyph];
  const ShownText& shown = model_.page.shown[glyph ? glyph->shown : letter.fresh->shown];
  Drawn drawn{.font = shown.state.font};
  double size = shown.state.size, scale = shown.state.scale;
  const std::string& fill = model_.page.shown[model_.page.glyphs[copy].shown].fill;
  drawn.colour = seen_colour(fill);
  std::optional<uint32_t> code;
  if (glyph) {
    drawn.text = glyph->text;
    code = glyph->code.value;
  } else {
    const NewLetter& fresh = *letter.fresh;
    drawn.text = {fresh.character};
    if (fresh.size * size < 0) scale = -scale;
    if (fresh.size != 0) size = fresh.size;
    scale *= fresh.stretch;
    // A shadow keeps its colour.
    const size_t seen = model_.found.seen_copy(letter.anchor);
    if (!fresh.colour.empty() && fill == model_.page.shown[model_.page.glyphs[seen].shown].fill)
      drawn.colour = seen_colour(fresh.colour);
    if (fresh.font < letters_.fonts().size()) {
      const NewFont& font = letters_.fonts()[fresh.font];
      drawn.font = font.shown;
      if (font.added) drawn.look = font.added->look();
      drawn.shape = shape_of(fresh.font, fresh.character);
    }
    if (drawn.font) code = drawn.font->next_code(fresh.bytes).value;
  }
  if (drawn.font) drawn.look = letters_.look_of(*drawn.font);
  if (drawn.font && !drawn.shape) drawn.shape = shape_of(*drawn.font, *code);
  const Point at = shown_.to_shown(origin.x, origin.y);
  auto side = [&](double x, double y) {
    const Place end = origin + shown.matrix.turn(x, y);
    const Point to = shown_.to_shown(end.x, end.y);
    return Point{to.x - at.x, to.y - at.y};
  };
  const Point across = side(size * scale, 0), up = side(0, size);
  drawn.matrix = {across.x, across.y, up.x, up.y, at.x, at.y};
  drawn.size = std::hypot(up.x, up.y);
  if (drawn.font) drawn.size *= static_cast<float>(drawn.font->em());
  if (drawn.font && drawn.font->kind() == ShownFont::Kind::Type3 && !drawn.shape)
    drawn.size = static_cast<float>(shown.size);  // its own says nothing
  drawn.outline = static_cast<float>(shown.line_width);
  if (!glyph && letter.fresh->outline) drawn.outline = static_cast<float>(*letter.fresh->outline);
  return drawn;
}

namespace {

/// PDFium moves its pen by whole thousandths of the font's size. The longer a line, the more its
/// letters stand in front of where they should, until the next operator that places text. So much
/// for a letter of this width, for a size of 1.
double lag_of(double width, const ShownFont* font = nullptr) {
  constexpr double exact = 1e-6;
  const bool rounds = font && font->kind() != ShownFont::Kind::Composite &&
                      (font->kind() == ShownFont::Kind::Type3 || !font->dictionary().get("Widths"));
  return (rounds ? std::round(1000 * width) : std::floor(1000 * (width + exact))) / 1000 - width;
}

class Lag {
 public:
  Lag(const PageText& page, const LetterCase& letters) : page_(page), letters_(letters) {}

  /// Of a letter that is drawn next.
  Place next(const Letter& letter, size_t row) {
    const Glyph* glyph = letter.glyph == nothing ? nullptr : &page_.glyphs[letter.glyph];
    size_t begin = glyph ? glyph->shown : letter.fresh->shown;
    const ShownText& shown = page_.shown[begin];
    // Other operators place each of their lines.
    const bool goes_on = shown.continues || shown.continued;
    while (begin > 0 && page_.shown[begin].continues) --begin;
    double& lag = lags_[{begin, goes_on ? 0 : row}];
    const Place place = shown.along * lag;

    const ShownFont* font = shown.state.font.get();
    double size = shown.state.size * shown.state.scale * shown.unit;
    if (!glyph && letter.fresh->size != 0) size *= letter.fresh->size / shown.state.size;
    if (!glyph && letter.fresh->font < letters_.fonts().size())
      font = letters_.fonts()[letter.fresh->font].shown.get();
    if (size == 0 || (font && font->is_vertical())) return place;
    const double width = glyph  ? font->width(glyph->code.value)
                         : font ? font->width(font->next_code(letter.fresh->bytes).value)
                                : letter.fresh->width / std::abs(size);
    lag += lag_of(width, font) * size;
    return place;
  }

 private:
  const PageText& page_;
  const LetterCase& letters_;
  /// By the first of texts that continue each other.
  std::map<std::pair<size_t, size_t>, double> lags_;
};

}  // namespace

Result<EditablePage::Setting, EngineError> EditablePage::set(const TextWish& wish) {
  TextEdit edit = edit_for(wish);
  SetText set = TRY(set_text(model_, letters_, edit));
  if (!wish.may_overlap && edit.move.length() > 0 &&
      covers_text(model_, wish.text, set.rows, edit.move))
    return Err(EngineError(EngineError::Kind::TextWouldMoveOthers));
  const Line& frame = model_.lines()[model_.paragraphs[wish.text].lines[0]];

  // Characters were counted; the window counts bytes.
  std::vector<size_t> bytes{0};
  for (std::string_view rest = wish.new_text; !rest.empty();) {
    size_t before = rest.size();
    char32_t character = take_character(rest);
    size_t next = bytes.back() + before - rest.size();
    bytes.insert(bytes.end(), pdf::fonts::without_ligature(character).size(), next);
  }
  auto byte = [&](size_t character) { return bytes[std::min(character, bytes.size() - 1)]; };

  const Text& text = texts_[wish.text];
  Setting setting;
  setting.covers_text_below =
      wish.may_overlap && covers_text(model_, wish.text, set.rows, edit.move, true);
  const Matrix place{frame.along.x, frame.along.y, frame.up.x,
                     frame.up.y,    edit.move.x,   edit.move.y};
  for (const SetText::Moved& moved : set.attached) {
    if (moved.old && moved.old->kind == Attached::Kind::Link) continue;
    Colour colour = wish.colour.value_or(text.colour);
    const ShownRule old = moved.old ? model_.page.rules[moved.old->index] : ShownRule();
    if (!old.ground.empty())
      colour = seen_colour(old.ground);
    else if (moved.old && !wish.colour)
      colour =
          old.colour.empty() ? colour_of(*moved.old->letters.begin()) : seen_colour(old.colour);
    for (const pdf::Rect& box : moved.places)
      for (const pdf::Rect& part : parts_of(old, box))
        setting.rules.push_back({to_shown(content::bounds(place, part)), colour, old.stroked});
  }
  const Alignment alignment = wish.alignment.value_or(text.alignment);
  const float side = alignment == Alignment::Center ? 0.5f : alignment == Alignment::Right ? 1 : 0;
  std::vector<Row>& rows = setting.rows;
  Lag lag(model_.page, letters_);
  for (const text_edit::Row& from : set.rows) {
    Row& row = rows.emplace_back();
    // Where typing begins in an empty one.
    row.right = text.box.x + side * text.box.width + wish.moved.x;
    Place base = frame.place(from.left, from.base) + edit.move;
    row.baseline = shown_.to_shown(base.x, base.y).y;
    row.wraps = !from.ends_early;
    for (const Word& word : from.words)
      for (const Letter& letter : word.letters) {
        Place at = frame.place(word.left + letter.x, from.base) + edit.move;
        const Place origin = at + frame.up * letter.lift + lag.next(letter, rows.size());
        if (letter.character == nothing) {
          // A hyphen that divides a word is seen, but nobody types there.
          if (!letter.fresh || !is_blank(letter.fresh->character))
            draw(letter, origin, wish.colour, row.drawn);
          continue;
        }
        float x = shown_.to_shown(at.x, at.y).x;
        row.right = x + static_cast<float>(letter.width);
        row.letters.push_back({byte(letter.character), x, row.right});
        draw(letter, origin, wish.colour, row.drawn);
        draw_signs(letter, origin, wish.colour, row.drawn);
      }
  }
  for (const SetText::Beside& it : set.mirrored)
    draw(it.letter, it.at + edit.move, wish.colour, rows.front().drawn);
  // Each row begins behind the one before it; blanks at its end belong to it.
  size_t next = 0;
  for (size_t i = 0; i < rows.size(); ++i) {
    rows[i].start = next;
    size_t limit = i + 1 < rows.size() && !rows[i + 1].letters.empty()
                       ? rows[i + 1].letters[0].start
                       : wish.new_text.size();
    size_t line_feed = wish.new_text.find('\n', next);
    // A row may end early without one, where the page has it so.
    if (!rows[i].wraps && line_feed < limit && i + 1 < rows.size()) {
      rows[i].end = line_feed;
      next = line_feed + 1;
    } else {
      rows[i].end = next = limit;
      rows[i].wraps = i + 1 < rows.size();
    }
  }
  return setting;
}

std::optional<size_t> EditablePage::text_at(content::marks::Point at) const {
  constexpr double reach = 2, clearly = 0.8;
  const Point on_page = shown_.to_page(at);
  const Place place{on_page.x, on_page.y};
  const auto is_on = [&](size_t number) {
    const Line& line = model_.lines()[number];
    const double x = line.x(place), y = line.y(place) - line.base;
    return x > line.left - reach && x < line.right + reach && y > -0.25 * line.size - reach &&
           y < 0.9 * line.size + reach;
  };
  std::optional<size_t> best;
  int best_rank = 0;
  for (size_t i = 0; i < texts_.size(); ++i) {
    if (!holds(texts_[i].box, at, reach)) continue;
    const bool is_locked = texts_[i].lock != Text::Lock::None;
    const bool is_exact = std::ranges::any_of(model_.paragraphs[i].lines, is_on);
    if (is_locked && !is_exact) continue;
    const int rank = !is_exact ? 1 : is_locked ? 2 : 3;
    if (rank < best_rank || (rank == best_rank && texts_[i].size > clearly * texts_[*best].size))
      continue;
    best = i, best_rank = rank;
  }
  return best;
}

bool EditablePage::has_text_in(const Rect& area) const {
  return std::ranges::any_of(model_.lines(), [&](const Line& line) {
    if (line.hidden) return false;
    const Rect box = to_shown(line.box());
    // Lines may stand close.
    const float slack = 0.25f * static_cast<float>(line.size);
    return box.x < area.x + area.width && box.x + box.width > area.x &&
           box.y + slack < area.y + area.height && box.y + box.height - slack > area.y;
  });
}

Result<EditablePage::Setting, EngineError> EditablePage::set(const AddText& text) {
  const AddedText set = TRY(set_added(letters_, text));
  const float size = std::clamp(text.size, 2.f, 400.f);
  Setting setting;
  for (const AddedText::Row& from : set.rows) {
    Row& row = setting.rows.emplace_back(
        Row{.start = from.start, .end = from.end, .wraps = from.wraps, .baseline = from.baseline});
    row.right = from.right;
    float end = -INFINITY, lag = 0;
    for (const AddedText::Letter& letter : from.letters) {
      row.letters.push_back({letter.start, letter.x, letter.x + letter.width});
      if (std::abs(letter.x - end) > 0.01f) lag = 0;  // placed anew
      const float x = letter.x + lag;
      end = letter.x + letter.width;
      lag += size * static_cast<float>(lag_of(letter.width / size));
      if (is_blank(letter.character)) continue;
      const NewFont& font = letters_.fonts()[letter.font];
      Drawn drawn{.text = {letter.character}, .font = font.shown, .look = text.look};
      if (font.shown) drawn.look = letters_.look_of(*font.shown);
      drawn.shape = shape_of(letter.font, letter.character);
      drawn.size = size;
      drawn.matrix = {size, 0, 0, -size, x, from.baseline};
      drawn.colour = text.colour;
      row.drawn.push_back(std::move(drawn));
    }
    if (text.underline && from.right > from.left)
      setting.rules.push_back(
          {{from.left, from.baseline + 0.09f * size, from.right - from.left, 0.06f * size},
           text.colour});
  }
  return setting;
}

Ticket<std::shared_ptr<EditablePage>> editable_page(const Engine& engine, DocumentId id,
                                                    PageKey key) {
  return engine.submit<std::shared_ptr<EditablePage>>(
      Priority::Soon,
      [id, key](EngineState& state,
                const EngineRequest&) -> Result<std::shared_ptr<EditablePage>, EngineError> {
        EngineDocument* document = TRY(state.document(id));
        return TRY(PageWork::begin(*document, key)).page;
      });
}

}  // namespace pdf_editor::text_edit
