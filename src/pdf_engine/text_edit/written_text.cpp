/*
 * Checks a written page by building the sequence of letters it ought to show and comparing that
 * with the letters read back from the file. Plan walks the old page's texts, applies moves, drops
 * and insertions, and puts raised texts and letters on top last. shows_planned then compares both
 * sequences pair by pair, so order counts as much as place. check_written supplies the fresh
 * reading and turns a mismatch into an error.
 */
#include "pdf_engine/text_edit/written_text.h"

#include "pdf_engine/text_edit/look.h"

namespace pdf_editor::text_edit {
namespace {

/// A letter that the page is to show.
struct Planned {
  // Points into the glyphs of the old page, which therefore has to outlive the plan.
  const Glyph* old = nullptr;  ///< none: a new one
  char32_t character = 0;      ///< of a new one
  std::optional<Place> at;     ///< none: right behind the one before it
  bool is_recoloured = false;
};

/// In the order in which they are written.
class Plan {
 public:
  Plan(const PageText& page, const PageChange& change) : page_(page), change_(change) {}

  std::vector<Planned> run() {
    using Tag = std::pair<uint64_t, uint64_t>;
    // The map sorts by the tag's start and end, so raised texts follow in the order of their tags,
    // and texts within one tag keep their order on the page.
    std::map<Tag, std::vector<size_t>> raised;
    for (size_t i = 0; i < page_.shown.size(); ++i)
      if (change_.raised.contains(i))
        raised[{page_.shown[i].tag.start, page_.shown[i].tag.end}].push_back(i);
      else
        add(i);
    for (const auto& [tag, texts] : raised)
      for (const size_t text : texts) add(text);
    // These letters get no place, so only their character is compared later.
    for (const char32_t character : change_.on_top) letters_.push_back({.character = character});
    return std::move(letters_);
  }

 private:
  void add(size_t number) {
    static const ShownChange none;
    const ShownText& shown = page_.shown[number];
    const auto found = change_.shown.find(number);
    const ShownChange& entry = found == change_.shown.end() ? none : found->second;
    for (size_t i = shown.first; i < shown.end; ++i) {
      const Glyph& glyph = page_.glyphs[i];
      const auto it = entry.glyphs.find(i);
      if (it == entry.glyphs.end()) {
        letters_.push_back({.old = &glyph, .at = glyph.origin});
        continue;
      }
      // New text before a glyph is planned even if the glyph itself is dropped, which is how a
      // replacement keeps its position in the order.
      add(it->second.before);
      if (!it->second.drop)
        letters_.push_back({.old = &glyph,
                            .at = glyph.origin + it->second.move,
                            .is_recoloured = !it->second.colour.empty()});
    }
    add(entry.behind);
  }
  void add(const std::vector<NewText>& texts) {
    // Only the first letter of each new text has a known place: "ab" gives an "a" at the origin
    // and a "b" whose position is not checked.
    for (const NewText& text : texts)
      for (size_t i = 0; i < text.text.size(); ++i)
        letters_.push_back(
            {.character = text.text[i], .at = i == 0 ? std::optional(text.origin) : std::nullopt});
  }

  const PageText& page_;
  const PageChange& change_;
  std::vector<Planned> letters_;
};

/// Fonts have many ways to say a sign, and mostly one to say a plain letter or a figure.
bool says_another(char32_t wanted, std::u32string_view text) {
  // The range check has to come first, as isalnum is undefined for values that don't fit an
  // unsigned char.
  const auto is_plain = [](char32_t c) { return c < 0x80 && std::isalnum(static_cast<int>(c)); };
  const auto small = [](char32_t c) { return std::tolower(static_cast<int>(c)); };
  return text.size() == 1 && is_plain(wanted) && is_plain(text[0]) &&
         small(wanted) != small(text[0]);
}

bool is_as_planned(const Planned& letter, const PageText& old, const Glyph& glyph,
                   const PageText& page) {
  // Numbers in the file are rounded.
  constexpr double exact = 0.05, alike = 0.01;
  const ShownText& shown = page.shown[glyph.shown];
  // The tolerance grows with the font size: 0.05 + 0.01 * 12 = 0.17 at size 12. Written as a
  // negated "<=", the test also refuses a distance that is not a number.
  if (letter.at && !((*letter.at - glyph.origin).length() <= exact + alike * shown.size))
    return false;
  if (!letter.old) return !says_another(letter.character, glyph.text);
  const ShownText& before = old.shown[letter.old->shown];
  return letter.old->code.value == glyph.code.value && before.state.mode == shown.state.mode &&
         before.state.size == shown.state.size &&
         (letter.is_recoloured || seen_colour(before.fill) == seen_colour(shown.fill));
}

}  // namespace

bool shows_planned(const PageText& old, const PageChange& change, const PageText& now) {
  const std::vector<Planned> plan = Plan(old, change).run();
  // Sequences of different length are unequal, so a letter too many or too few fails even if the
  // others match.
  return std::ranges::equal(plan, now.glyphs, [&](const Planned& letter, const Glyph& glyph) {
    return is_as_planned(letter, old, glyph, now);
  });
}

Result<void, EngineError> check_written(const PageText& old, const PageChange& change,
                                        const engine::EngineDocument& document, uint32_t page) {
  const auto file = TRY(document.objects());
  content::walk::Walk walk(file->reader);
  const PageText now = read_page_text(walk, file->pages.pages[page]);
  // Of forms in forms without end, some were left out.
  if (old.is_whole && now.is_whole && !shows_planned(old, change, now))
    return Err(EngineError(EngineError::Kind::TextNotEditable));
  return {};
}

}  // namespace pdf_editor::text_edit
