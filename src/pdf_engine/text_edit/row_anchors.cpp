#include "pdf_engine/text_edit/paragraph_text.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/fonts/font_names.h"
#include "pdf_engine/text_edit/row_words.h"

namespace pdf_editor::text_edit {

void RowBuilder::widen_to_glyphs(Change& change) const {
  const auto& sources = text_.sources;
  auto divides = [&](size_t at) {
    return at > 0 && at < sources.size() && sources[at].glyph != nothing &&
           sources[at].glyph == sources[at - 1].glyph;
  };
  while (divides(change.start)) change.text.insert(0, 1, text_.text[--change.start]);
  while (divides(change.end)) change.text += text_.text[change.end++];
}

namespace {

/// Digits typed between a letter and its index, as in "x₂", belong to the index. `head` and `tail`
/// are how much of the change's text was there before.
bool begins_number(std::u32string_view text, const Change& change, size_t head, size_t tail) {
  const auto is_digit = [](char32_t c) { return c >= U'0' && c <= U'9'; };
  const std::u32string_view typed =
      std::u32string_view(change.text).substr(head, change.text.size() - head - tail);
  const size_t next = change.start + head;
  return tail > 0 && !typed.empty() && std::ranges::all_of(typed, is_digit) &&
         is_digit(text[next]) && !is_digit(text[next - 1]);
}

}  // namespace

/// "4)," becomes "7),": the brackets keep their letters if they look different from the number,
/// which may be a link.
void RowBuilder::keep_other_looks(Change& change) const {
  const auto base = [&](size_t character) {
    return line_of(character).y(page_.glyphs[text_.sources[character].glyph].origin);
  };
  const auto has_look = [&](size_t at) {
    return at < text_.sources.size() && text_.sources[at].glyph != nothing;
  };
  size_t head = 0, tail = 0;
  const size_t length = change.end - change.start, most = std::min(length, change.text.size());
  while (head < most && text_.text[change.start + head] == change.text[head]) ++head;
  while (tail < most - head &&
         text_.text[change.end - 1 - tail] == change.text[change.text.size() - 1 - tail])
    ++tail;
  size_t core = change.start + head;
  // The first letter of the item that begins with this bullet.
  const auto item_of = [&](size_t bullet) {
    if (!stands_for_itself(bullet) || (bullet > 0 && text_.text[bullet - 1] != U'\n'))
      return nothing;
    for (size_t i = bullet + 1; i < text_.text.size() && text_.text[i] != U'\n'; ++i)
      if (has_look(i) && u_isalnum(static_cast<UChar32>(text_.text[i])) != 0) return i;
    return nothing;
  };
  const size_t item = length == 1 && head == 1 ? item_of(change.start) : nothing;
  if (core == change.end - tail) {
    // New words behind a raised figure: "1." becomes "1 and more."
    if (core > 0 && has_look(core - 1) && head < change.text.size() && is_blank(change.text[head]))
      core = body_letter(core - 1);
    else if (item != nothing)  // letters typed right behind the bullet look like the item
      return change.text.erase(0, head), change.start = change.end, void(change.like = item);
    else if (head > 0 && !begins_number(text_.text, change, head, tail))
      core = letter_beside(core);
    else if (tail == length && stands_for_itself(change.start))
      return change.text.resize(change.text.size() - tail), void(change.end = change.start);
  }
  if (!has_look(core)) return;
  // Accents stand over their letters, those of a logo higher and lower.
  const auto overlaps = [&](size_t at) {
    const size_t glyph = text_.sources[at].glyph;
    if (at == 0 || text_.sources[at - 1].glyph == nothing || text_.sources[at - 1].glyph == glyph ||
        &line_of(at) != &line_of(at - 1))
      return false;
    const Line& line = line_of(at);
    return left_of(page_, line, glyph) + 0.3 * page_.glyphs[glyph].width <
           right_of(page_, line, text_.sources[at - 1].glyph);
  };
  // And unreadable letters cannot be written again.
  const auto differs = [&](size_t at) {
    return has_look(at) && (look_of(at) != look_of(core) || is_link(at) != is_link(core) ||
                            text_.text[at] == unreadable || overlaps(at) ||
                            std::abs(base(at) - base(core)) > 0.05 * line_of(core).size);
  };
  while (tail > 0 && !differs(change.end - tail)) --tail;
  while (head > 0 && !differs(change.start + head - 1)) --head;
  // "a_r" becomes "answer", which ends in the same letter by accident.
  constexpr size_t whole_word = 4;
  if (head == 0 && tail == 1 && change.text.size() >= whole_word &&
      std::ranges::all_of(change.text,
                          [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; }))
    tail = 0;
  // An accent that comes in needs its letter.
  while (head > 0 && head < change.text.size() && pdf::fonts::joins_letter(change.text[head]))
    --head;
  change.text = change.text.substr(head, change.text.size() - head - tail);
  change.start += head, change.end -= tail;
}

/// Some programs bring "V" and "e" together by the spacing of all letters, and write them apart
/// from the others.
size_t RowBuilder::behind_kerning(size_t character, size_t end) const {
  constexpr size_t longest = 2;
  const auto shown_at = [&](size_t i) -> const ShownText& {
    return page_.shown[page_.glyphs[text_.sources[i].glyph].shown];
  };
  const ShownText& shown = shown_at(character);
  if (shown.state.char_spacing == 0 || shown.end - shown.first > longest) return character;
  for (size_t i = character; i < end && text_.sources[i].glyph != nothing; ++i)
    if (shown_at(i).state.char_spacing == 0 && look_of(i) == look_of(character)) return i;
  return character;
}

/// Quotation marks may have a font of their own.
bool RowBuilder::has_letters(const ShownText& shown) const {
  return std::ranges::any_of(page_.glyphs, [&](const Glyph& glyph) {
    return page_.shown[glyph.shown].state.font == shown.state.font && !glyph.text.empty() &&
           u_isalnum(static_cast<UChar32>(glyph.text[0])) != 0;
  });
}

/// A sign of another font, which may be an arrow where the text says "!".
bool RowBuilder::stands_for_itself(size_t sign) const {
  if (sign >= text_.sources.size() || text_.sources[sign].glyph == nothing) return false;
  const auto c = static_cast<UChar32>(text_.text[sign]);
  // "ˆ" counts as a letter.
  return (u_isalnum(c) == 0 || u_charType(c) == U_MODIFIER_LETTER) &&
         std::get<0>(look_of(sign)) != std::get<0>(usual_look());
}

/// New words behind a raised or lowered figure, or behind "x", look like the words before it.
size_t RowBuilder::body_letter(size_t character) const {
  const auto is_letter = [&](size_t i) {
    return i < text_.text.size() && text_.sources[i].glyph != nothing &&
           u_isalpha(static_cast<UChar32>(text_.text[i])) != 0;
  };
  const Look usual = usual_look();
  size_t nearest = nothing;
  for (size_t i = character + 1; i-- > 0;) {
    if (text_.sources[i].glyph == nothing) continue;
    const Line& line = line_of(i);
    if (nearest == nothing && &line != &line_of(character)) break;
    const Glyph& glyph = page_.glyphs[text_.sources[i].glyph];
    if (page_.shown[glyph.shown].size <= 0.85 * line.size ||
        std::abs(line.y(glyph.origin) - line.base) >= 0.05 * line.size)
      continue;
    const bool stands_alone =
        is_letter(i) ? !is_letter(i + 1) && (i == 0 || !is_letter(i - 1)) && look_of(i) != usual
                     : i > 0 && !has_letters(page_.shown[glyph.shown]);
    if (!stands_alone && (nearest == nothing || is_letter(i))) return i;
    if (nearest == nothing) nearest = i;
  }
  return nearest == nothing ? character : nearest;
}

/// Words behind a formula are none of it.
size_t RowBuilder::letter_before_formula(size_t character) const {
  const auto is_of_formula = [&](size_t i) {
    const ShownText& shown = page_.shown[page_.glyphs[text_.sources[i].glyph].shown];
    return pdf::fonts::tex_design(shown.state.font->name()).is_math;
  };
  for (size_t i = character + 1; i-- > 0 && &line_of(i) == &line_of(character);)
    if (text_.sources[i].glyph != nothing && !is_of_formula(i)) return i;
  return character;
}

/// The bracket behind a link, for example.
bool RowBuilder::differ_in_colour(size_t sign, size_t letter) const {
  const auto [font, size, colour] = look_of(sign);
  const auto [other_font, other_size, other_colour] = look_of(letter);
  return font == other_font && size == other_size && colour != other_colour;
}

/// The comma behind a blue name, if what follows looks like the comma.
bool RowBuilder::begins_text(size_t sign, size_t letter) const {
  const size_t next = sign + 1;
  return std::get<2>(look_of(sign)) != std::get<2>(look_of(letter)) && next < text_.text.size() &&
         text_.sources[next].glyph != nothing && look_of(next) == look_of(sign);
}

/// New letters behind a bracket of another font, or behind the star of a footnote, look like the
/// letter in front.
size_t RowBuilder::letter_before(size_t character) const {
  for (size_t i = character + 1; i-- > 0 && text_.sources[i].glyph != nothing;)
    if (u_isalnum(static_cast<UChar32>(text_.text[i])))
      return differ_in_colour(character, i) || is_raised(i, character) || begins_text(character, i)
                 ? character
                 : i;
  // In formulas, signs have fonts of their own.
  if (!has_letters(page_.shown[page_.glyphs[text_.sources[character].glyph].shown]))
    for (size_t i = character; i-- > 0 && text_.sources[i].line == text_.sources[character].line;)
      if (text_.sources[i].glyph != nothing && u_isalpha(static_cast<UChar32>(text_.text[i])) &&
          look_of(i) != look_of(character) && !is_raised(i, character) && !is_raised(character, i))
        return i;
  return character;
}

/// The same where the word begins with a bracket: letters typed behind it look like the next one.
size_t RowBuilder::letter_beside(size_t next) const {
  const size_t before = letter_before(next - 1);
  const auto is_letter = [&](size_t i) {
    return text_.sources[i].glyph != nothing && u_isalnum(static_cast<UChar32>(text_.text[i])) != 0;
  };
  const bool is_opening =
      u_charType(static_cast<UChar32>(text_.text[before])) == U_START_PUNCTUATION;
  return is_opening && next < text_.text.size() && is_letter(next) ? next : before;
}

/// The figure in front of the comma in "name2, and".
bool RowBuilder::is_raised(size_t figure, size_t sign) const {
  constexpr double small = 0.85;
  return std::get<double>(look_of(figure)) < small * std::get<double>(look_of(sign));
}

RowBuilder::Look RowBuilder::look_of(size_t character) const {
  const ShownText& shown = page_.shown[page_.glyphs[text_.sources[character].glyph].shown];
  return {shown.state.font.get(), shown.size, shown.fill};
}

/// That of most letters.
RowBuilder::Look RowBuilder::usual_look() const {
  std::map<Look, size_t> looks;
  for (size_t i = 0; i < text_.sources.size(); ++i)
    if (text_.sources[i].glyph != nothing) ++looks[look_of(i)];
  return std::ranges::max_element(looks, {}, [](auto& entry) { return entry.second; })->first;
}

bool RowBuilder::is_link(size_t character) const {
  const Glyph& glyph = page_.glyphs[text_.sources[character].glyph];
  const ShownText& shown = page_.shown[glyph.shown];
  const Place middle =
      glyph.origin + shown.along * (glyph.width / 2) + line_of(character).up * (0.25 * shown.size);
  return std::ranges::any_of(page_.links, [&](const LinkArea& link) {
    return link.kind == LinkArea::Kind::Link && link.box.left < middle.x &&
           link.box.right > middle.x && link.box.bottom < middle.y && link.box.top > middle.y;
  });
}

bool RowBuilder::is_underlined(size_t character) const {
  constexpr double below = 0.12, near = 0.12, thin = 0.15;
  const Glyph& glyph = page_.glyphs[text_.sources[character].glyph];
  const ShownText& shown = page_.shown[glyph.shown];
  const Place place =
      glyph.origin + shown.along * (glyph.width / 2) - line_of(character).up * (below * shown.size);
  const double reach = near * shown.size;
  return std::ranges::any_of(page_.rules, [&](const ShownRule& rule) {
    return rule.ground.empty() &&
           std::min(rule.box.width(), rule.box.height()) < thin * shown.size &&
           rule.box.left - reach < place.x && rule.box.right + reach > place.x &&
           rule.box.bottom - reach < place.y && rule.box.top + reach > place.y;
  });
}

/// New words between two others go with the one in front if it looks like the rest of the text and
/// the next one does not, or is a link, or underlined.
std::optional<size_t> RowBuilder::word_before(const Change& change) const {
  size_t before = change.start;
  while (before > 0 && text_.sources[before - 1].glyph == nothing) --before;
  if (before == 0 || text_.text[before] == U'\n') return std::nullopt;
  const size_t next = change.start;
  const bool is_plain = look_of(--before) == usual_look();
  // Some fonts have East Asian letters only.
  constexpr char32_t first_square = 0x2e80;
  const size_t letter = change.text.find_first_not_of(U' ');
  const bool has_its_script = letter != change.text.npos && change.text[letter] < first_square &&
                              text_.text[before] < first_square && text_.text[next] >= first_square;
  if (has_its_script && !is_link(before)) return before;
  // The page number behind a title has its own look.
  constexpr std::u32string_view digits = U"0123456789";
  const Line& line = line_of(next);
  if (text_.text.find_first_not_of(digits, next) == text_.text.npos && &line_of(before) == &line &&
      u_isalpha(static_cast<UChar32>(text_.text[before])) != 0 &&
      left_of(page_, line, text_.sources[next].glyph) -
              right_of(page_, line, text_.sources[before].glyph) >
          line.size)
    return before;
  // Whatever else stands in the text, a name in typewriter, slanted or bold letters begins anew.
  const auto is_prose = [&](size_t i) {
    const FontLook& font = letters_.look_of(*std::get<const ShownFont*>(look_of(i)));
    return font.generic != pdf::fonts::GenericClass::Monospace && !font.italic && !font.bold;
  };
  // All of a heading may be a link, with a pale sign at its end.
  if (is_plain && is_link(before) && is_link(next) && next + 1 == text_.text.size() &&
      u_isalnum(static_cast<UChar32>(text_.text[next])) == 0)
    return before;
  const bool goes_with_it = (is_plain && look_of(next) != look_of(before)) || is_link(next) ||
                            (is_prose(before) && !is_prose(next)) ||
                            (is_underlined(next) && !is_underlined(before));
  return goes_with_it && !is_link(before) ? std::optional(before) : std::nullopt;
}

/// Latin words behind East Asian ones look like other Latin words, and the other way round.
size_t RowBuilder::of_its_script(const Change& change, size_t character) const {
  constexpr char32_t first_square = 0x2e80;
  const auto letter = std::ranges::find_if(
      change.text, [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; });
  if (letter == change.text.end()) return character;
  const bool is_square = *letter >= first_square;
  if ((text_.text[character] >= first_square) == is_square) return character;
  const auto is_other = [&](size_t i) {
    return text_.sources[i].glyph != nothing && (text_.text[i] >= first_square) == is_square &&
           u_isalpha(static_cast<UChar32>(text_.text[i])) != 0 && !is_link(i) &&
           std::get<2>(look_of(i)) == std::get<2>(look_of(character));
  };
  for (size_t i = character; i-- > 0;)
    if (is_other(i)) return i;
  for (size_t i = character + 1; i < text_.text.size(); ++i)
    if (is_other(i)) return i;
  return character;
}

/// Words among the dots of a contents line look like its title.
size_t RowBuilder::before_leader(size_t character) const {
  constexpr size_t fewest = 3;
  size_t start = character, dots = 0;
  const auto is_dot = [](char32_t c) { return leader_signs.contains(c); };
  for (size_t i = character;
       i < text_.text.size() && (is_dot(text_.text[i]) || text_.text[i] == U' '); ++i)
    dots += is_dot(text_.text[i]);
  for (; start > 0 && (is_dot(text_.text[start - 1]) || text_.text[start - 1] == U' '); --start)
    dots += is_dot(text_.text[start - 1]);
  return start > 0 && dots > fewest ? start : character;
}

/// Figures may have a font of their own, which has no letters: words look like those before them.
size_t RowBuilder::before_figures(const Change& change, size_t character) const {
  const auto is_alphabetic = [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)) != 0; };
  const ShownFont* font = std::get<const ShownFont*>(look_of(character));
  if (!u_isdigit(static_cast<UChar32>(text_.text[character])) ||
      std::ranges::none_of(change.text, is_alphabetic) ||
      std::ranges::any_of(page_.glyphs, [&](const Glyph& glyph) {
        return !glyph.text.empty() && is_alphabetic(glyph.text[0]) &&
               page_.shown[glyph.shown].state.font.get() == font;
      }))
    return character;
  for (size_t i = character; i-- > 0 && &line_of(i) == &line_of(character);)
    if (text_.sources[i].glyph != nothing && is_alphabetic(text_.text[i]) && !is_link(i) &&
        std::get<1>(look_of(i)) == std::get<1>(look_of(character)) &&
        std::get<2>(look_of(i)) == std::get<2>(look_of(character)))
      return i;
  return character;
}

RowBuilder::Anchor RowBuilder::anchor_at(size_t character, bool behind) const {
  const size_t glyph = text_.sources[character].glyph;
  const Line& line = line_of(character);
  return {page_.glyphs[glyph].shown, glyph, behind, line.y(page_.glyphs[glyph].origin) - line.base};
}

/// "<word>" in brackets of another font. Some bullets say that they are letters.
bool RowBuilder::has_letter(size_t character) const {
  return text_.sources[character].glyph != nothing && !is_bullet(text_.text[character]) &&
         u_isalnum(static_cast<UChar32>(text_.text[character]));
}

/// Several words look like most of the old ones. Names of files and commands may be long: those in
/// typewriter letters count less, and so do bold and slanted ones.
std::optional<size_t> RowBuilder::letter_like_most(const Change& change) const {
  if (!is_passage(change)) return std::nullopt;
  const auto weight = [&](const Look& look) -> size_t {
    constexpr size_t name = 1, title = 2, prose = 3;
    const FontLook& font = letters_.look_of(*std::get<const ShownFont*>(look));
    return font.generic == pdf::fonts::GenericClass::Monospace ? name
           : font.italic || font.bold                          ? title
                                                               : prose;
  };
  std::map<Look, size_t> looks;
  size_t most = 0;
  for (size_t i = change.start; i < change.end; ++i)
    if (has_letter(i) && !is_link(i)) {
      const Look look = look_of(i);
      most = std::max(most, looks[look] += weight(look));
    }
  for (size_t i = change.start; i < change.end && most > 0; ++i)
    if (has_letter(i) && looks[look_of(i)] == most) return i;
  return std::nullopt;
}

/// The font of a word may lack its "ệ", but not what takes the place of that.
size_t RowBuilder::plain_letter_before(size_t character, std::u32string_view text) const {
  constexpr char32_t first_foreign = 0x80;
  const auto is_plain = [](char32_t c) { return c < first_foreign; };
  size_t before = character;
  while (before > 0 && !is_plain(text_.text[before]) && has_letter(before - 1)) --before;
  const Look own = look_of(character), other = look_of(before);
  return is_plain(text_.text[before]) && std::ranges::all_of(text, is_plain) &&
                 std::get<1>(own) == std::get<1>(other) && std::get<2>(own) == std::get<2>(other)
             ? before
             : character;
}

/// The limit of a sum, or a lowered letter, does not tell where words stand. `character`: if no
/// other one does.
size_t RowBuilder::letter_on_line(const Change& change, size_t character) const {
  constexpr double exact = 0.1;
  const auto is_on_line = [&](size_t i) {
    return text_.sources[i].glyph != nothing &&
           std::abs(anchor_at(i, false).lift) < exact * line_of(i).size;
  };
  bool has_line = false;
  for (size_t i = change.start; i < change.end; ++i) has_line |= is_on_line(i);
  for (size_t i = character; has_line && i < text_.sources.size() &&
                             text_.sources[i].line == text_.sources[character].line;
       ++i)
    if (has_letter(i) && is_on_line(i)) return i;
  return character;
}

/// Nothing when the change takes no letters away.
std::optional<RowBuilder::Anchor> RowBuilder::anchor_of_letters(const Change& change) const {
  if (const auto like = letter_like_most(change))
    return anchor_at(behind_kerning(*like, change.end), false);
  size_t first = change.start;
  while (first < change.end && !has_letter(first)) ++first;
  if (first == change.end) return std::nullopt;
  if (const size_t other = letter_on_line(change, first); other >= change.end)
    return anchor_at(other, false);
  else
    first = other;
  size_t last = first;  // that looks so
  while (last + 1 < change.end && has_letter(last + 1) && look_of(last + 1) == look_of(first))
    ++last;
  // Or a word begins in small capitals and goes on in the usual size.
  constexpr double small = 0.85;
  if (last + 1 < change.end && has_letter(last + 1) &&
      std::get<double>(look_of(last)) < small * std::get<double>(look_of(last + 1)))
    return anchor_at(last + 1, false);
  if (const size_t own = plain_letter_before(first, change.text); own != first)
    return anchor_at(own, true);
  return anchor_at(behind_kerning(first, change.end), false);
}

/// In the place of a sign.
RowBuilder::Anchor RowBuilder::anchor_of_sign(const Change& change, size_t sign) const {
  const auto& sources = text_.sources;
  const auto is_alphabetic = [](char32_t c) {
    return u_isUAlphabetic(static_cast<UChar32>(c)) != 0;
  };
  if (std::ranges::none_of(change.text, is_alphabetic)) return anchor_at(sign, false);
  const auto is_of_word = [&](size_t i) { return has_letter(i) && is_alphabetic(text_.text[i]); };
  // Words look like those in front of it.
  for (size_t i = sign; i-- > 0 && sources[i].line == sources[sign].line;)
    if (is_of_word(i) && (is_link(i) == is_link(sign) || before_leader(sign) != sign)) {
      if (!differ_in_colour(sign, i)) return anchor_at(body_letter(i), true);
      // In its own colour, but not as low as the star in "Package: *".
      Anchor found = anchor_at(sign, false);
      found.lift = anchor_at(i, false).lift;
      return found;
    }
  // Or behind it, as in front of an item.
  for (size_t i = change.end; !has_letter(sign) && i < sources.size() && text_.text[i] != U'\n';
       ++i)
    if (is_of_word(i) && !differ_in_colour(sign, i)) return anchor_at(i, false);
  return anchor_at(sign, false);
}

/// The first words of an item look like the next ones, not like the dash in front of them.
std::optional<RowBuilder::Anchor> RowBuilder::anchor_in_item(const Change& change) const {
  const auto& sources = text_.sources;
  size_t begin = change.start;
  while (begin > 0 && text_.text[begin - 1] != U'\n' && !has_letter(begin - 1)) --begin;
  const bool is_first = begin == 0 || text_.text[begin - 1] == U'\n';
  const bool has_marker =
      is_first && std::any_of(sources.begin() + static_cast<long>(begin),
                              sources.begin() + static_cast<long>(change.start),
                              [](const auto& it) { return it.glyph != nothing; });
  if (!has_marker || std::ranges::none_of(change.text, [](char32_t c) {
        return u_isalnum(static_cast<UChar32>(c)) != 0;
      }))
    return std::nullopt;
  for (size_t i = change.start; i < sources.size() && text_.text[i] != U'\n'; ++i)
    if (has_letter(i)) return anchor_at(i, false);
  return std::nullopt;
}

/// The "A" of "eXAMPLE", where that begins in small capitals.
size_t RowBuilder::behind_small_capitals(size_t character) const {
  const auto has_next = [&](size_t i) {
    return has_letter(i) && i + 1 < text_.sources.size() && has_letter(i + 1);
  };
  size_t last = character;
  while (has_next(last) && look_of(last + 1) == look_of(last)) ++last;
  return has_next(last) && is_raised(last, last + 1) ? last + 1 : character;
}

/// Of new words in front of others.
RowBuilder::Anchor RowBuilder::anchor_before(const Change& change) const {
  const size_t next = change.start;
  const auto& sources = text_.sources;
  if (const auto before = word_before(change)) return anchor_at(body_letter(*before), true);
  if (!stands_for_itself(next) && !is_bullet(text_.text[next]))
    return anchor_at(is_blank(change.text.back()) ? behind_small_capitals(next) : next, false);
  for (size_t i = next; i-- > 0 && sources[i].line == sources[next].line;)
    if (has_letter(i)) return anchor_at(body_letter(i), true);
  // Or like those behind it: "{one, two}@example.org", in brackets of another font.
  // In front of the bold dash of an item, like the item.
  const bool is_marker = next + 1 < sources.size() && text_.text[next + 1] == U' ';
  for (size_t i = next; i < sources.size() && text_.text[i] != (is_marker ? U'\n' : U' '); ++i)
    if (has_letter(i) && (is_marker || look_of(i) == usual_look())) return anchor_at(i, false);
  return anchor_at(next, false);
}

/// Of new letters or words behind others, the last of which is `last`.
RowBuilder::Anchor RowBuilder::anchor_behind(const Change& change, size_t last) const {
  const bool begins_word = !change.text.empty() && is_blank(change.text.front());
  const bool is_prose = begins_word && std::ranges::count(change.text, U' ') > 1;
  const size_t like = is_prose      ? body_letter(letter_before_formula(last))
                      : begins_word ? body_letter(last)
                                    : letter_before(last);
  Anchor found = anchor_at(before_figures(change, of_its_script(change, like)), true);
  // Behind a lowered sign, they are as low.
  const ShownText &sign = page_.shown[page_.glyphs[text_.sources[last].glyph].shown],
                  &letter = page_.shown[found.shown];
  if (!begins_word && &line_of(last) == &line_of(change.start - 1) &&
      std::abs(sign.size - letter.size) < 0.05 * letter.size)
    found.lift = anchor_at(last, true).lift;
  return found;
}

RowBuilder::Anchor RowBuilder::anchor_of(const Change& change) const {
  const auto& sources = text_.sources;
  const auto has_glyph = [&](size_t i) {
    return i < sources.size() && sources[i].glyph != nothing;
  };
  if (change.like != nothing) return anchor_at(change.like, false);
  if (const auto found = anchor_of_letters(change)) return *found;
  for (size_t i = change.start; i < change.end; ++i)
    if (has_glyph(i)) return anchor_of_sign(change, i);
  if (const auto found = anchor_in_item(change)) return *found;
  const bool follows_word = change.start > 0 && has_glyph(change.start - 1);
  const size_t end = before_leader(change.start);
  if (!follows_word && end == change.start && has_glyph(change.start)) return anchor_before(change);
  for (size_t i = end; i-- > 0;)
    if (has_glyph(i)) return anchor_behind(change, i);
  for (size_t i = change.end; i < sources.size(); ++i)
    if (has_glyph(i)) return anchor_at(i, false);
  return {};
}

/// Blanks, and words shorter than the changes on both sides. Not the gap between two columns,
/// unless the first has only a bullet.
bool RowBuilder::is_little(size_t start, size_t end, size_t longest, bool keeps_columns) const {
  for (size_t i = start; i < end; ++i) {
    if (text_.text[i] == U'\n') return false;
    if (!keeps_columns || text_.text[i] != U' ' || i == 0 || i + 1 >= text_.text.size()) continue;
    const size_t left = text_.sources[i - 1].glyph, right = text_.sources[i + 1].glyph;
    if (left == nothing || right == nothing || &line_of(i - 1) != &line_of(i + 1)) continue;
    const Line& line = line_of(i);
    if (left_of(page_, line, right) - right_of(page_, line, left) <= line.size) continue;
    for (size_t k = i; k-- > 0 && text_.sources[k].line == text_.sources[i - 1].line;)
      if (u_isalnum(static_cast<UChar32>(text_.text[k]))) return false;
  }
  return end - start <= longest ||
         text_.text.substr(start, end - start).find_first_not_of(U' ') == text_.text.npos;
}

/// A passage that became another is one change, though both have blanks and some little words: else
/// its words would look like whatever stood at their place.
std::vector<Change> RowBuilder::whole_passages(std::vector<Change> changes) const {
  constexpr size_t passage = 4;  // words; shorter ones change word by word
  const auto length = [](const Change& it) { return std::max(it.end - it.start, it.text.size()); };
  // Of another text, a few words are the same by accident.
  constexpr size_t several = 3, many = 6;
  size_t changed = 0, words = 0, old = 0, old_words = 0;
  for (const Change& it : changes) {
    changed += it.text.size(), words += count_words(it.text), old += it.end - it.start;
    old_words += count_words(text_.text.substr(it.start, it.end - it.start));
  }
  const bool has_old_words = old_words < count_words(text_.text);
  const bool is_another = changes.size() >= several && words >= (has_old_words ? many : passage) &&
                          2 * (text_.text.size() - old) < std::min(changed, old);
  // Nor has another text its gaps, unless there is a new word for each old one.
  const bool keeps_columns = !is_another || words == old_words;
  std::vector<Change> all;
  for (size_t first = 0, next = 0; first < changes.size(); first = next) {
    Change whole = changes[first];
    for (next = first + 1; next < changes.size(); ++next) {
      const Change& more = changes[next];
      if (whole.like != nothing || more.like != nothing ||
          !is_little(
              whole.end, more.start,
              is_another ? text_.text.size() : std::min(length(changes[next - 1]), length(more)),
              keeps_columns))
        break;
      whole.text.append(text_.text, whole.end, more.start - whole.end).append(more.text);
      whole.end = more.end;
    }
    const size_t before = count_words(text_.text.substr(whole.start, whole.end - whole.start));
    const size_t after = count_words(whole.text);
    if ((before != after || is_another) && std::max(before, after) >= passage)
      all.push_back(std::move(whole));
    else
      std::move(changes.begin() + static_cast<long>(first),
                changes.begin() + static_cast<long>(next), std::back_inserter(all));
  }
  return all;
}

/// Quotation marks around "H₂O": the word keeps its letters, which stand at different heights. And
/// East Asian letters are words of their own, whatever may not be parted from them.
std::vector<Change> RowBuilder::around_figures(std::vector<Change> changes) const {
  const auto height = [&](size_t character) {
    return line_of(character).y(page_.glyphs[text_.sources[character].glyph].origin);
  };
  std::vector<Change> all;
  for (Change& change : changes) {
    const std::u32string_view before =
        std::u32string_view(text_.text).substr(change.start, change.end - change.start);
    const std::u32string_view after = change.text;
    const auto head =
        static_cast<size_t>(std::ranges::mismatch(before, after).in1 - before.begin());
    const std::u32string_view old = before.substr(head), fresh = after.substr(head);
    size_t tail = 0;
    while (tail < std::min(old.size(), fresh.size()) &&
           old[old.size() - 1 - tail] == fresh[fresh.size() - 1 - tail])
      ++tail;
    const std::u32string_view word = old.substr(0, old.size() - tail);
    const size_t at = fresh.find(word), start = change.start + head, end = start + word.size();
    constexpr char32_t first_square = 0x2e80;
    bool has_figures = word.empty() && head + tail > 0 &&
                       (head == 0 || before[head - 1] >= first_square) &&
                       (tail == 0 || old[old.size() - tail] >= first_square);
    has_figures |=
        !word.empty() && std::ranges::all_of(word, [](char32_t c) { return c >= first_square; });
    for (size_t i = start + 1; i < end; ++i)
      has_figures |= text_.sources[i].glyph != nothing && text_.sources[i - 1].glyph != nothing &&
                     text_.sources[i].line == text_.sources[i - 1].line &&
                     std::abs(height(i) - height(i - 1)) > 0.05 * line_of(i).size;
    if (!has_figures || at == fresh.npos || at + word.size() + tail > fresh.size()) {
      all.push_back(std::move(change));
      continue;
    }
    const size_t behind = at + word.size();
    const std::u32string_view last = fresh.substr(behind, fresh.size() - tail - behind);
    if (at > 0)
      all.push_back({.start = start, .end = start, .text = std::u32string(fresh.substr(0, at))});
    if (!last.empty()) all.push_back({.start = end, .end = end, .text = std::u32string(last)});
  }
  return all;
}

/// Several words for several others.
bool RowBuilder::is_passage(const Change& change) const {
  return text_.text.substr(change.start, change.end - change.start).find(U' ') !=
             change.text.npos &&
         change.text.find(U' ') != change.text.npos;
}

/// Latin words in an East Asian text, or in place of it, whose font has only some of their letters:
/// all look alike rather than a few like it.
bool RowBuilder::replaces_squares(const Change& change, const Anchor& anchor) {
  constexpr char32_t first_square = 0x2e80;
  const auto is_square = [](char32_t c) { return c >= first_square; };
  const std::u32string_view all = text_.text;
  const auto old =
      change.end > change.start ? all.substr(change.start, change.end - change.start) : all;
  if (change.is_old || change.text.find(U' ') == change.text.npos ||
      2 * std::ranges::count_if(old, is_square) < static_cast<long>(old.size()) ||
      std::ranges::any_of(change.text, is_square))
    return false;
  for (size_t start = 0; start < change.text.size();) {
    const size_t end = std::min(change.text.find_first_of(U" \n", start), change.text.size());
    const auto word = end > start
                          ? letters_.word(change.text.substr(start, end - start), anchor.shown, {})
                          : std::vector<NewLetter>();
    if (!word || std::ranges::any_of(*word, [&](const NewLetter& letter) {
          return letter.font != SIZE_MAX && letters_.fonts()[letter.font].added.has_value();
        }))
      return true;
    start = end + 1;
  }
  return false;
}

}  // namespace pdf_editor::text_edit
