/*
 * Gathers the fonts to check, walks what the document draws while striking off the glyphs it
 * meets, and then rewrites fonts in one incremental update. A gathered font that is not drawn
 * turns into a plain Helvetica entry, and one drawn in part is cut to the glyphs still in use. The
 * walk has to be over before a font is changed: if reading stops early, nothing is changed. Fonts
 * named for form fields are left out, since later typing may need letters that are not shown now.
 */
#include "pdf_engine/redaction/unused_letters.h"

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/redaction/appearances.h"

namespace pdf_editor::redact {

using namespace pdf::fonts;
using pdf::Reader;
using pdf::Reference;

namespace {

struct Font {
  std::string subset;  ///< its name without the tag, when this program has written it
  GlyphTexts letters;  ///< of such a one
  // Starts with all glyphs of the subset and shrinks as the walk meets them. It stays empty for a
  // font of other origin, which can therefore only be kept or replaced whole.
  std::set<uint32_t> unseen;
  bool is_seen = false;
};
using Fonts = std::map<Reference, Font>;

/// The tag of a subset that this program has written stands for its letters.
Font read_font(const Reader& reader, Reference id) {
  Font font;
  const auto shown = ShownFont::read(reader, pdf::Object(id));
  if (!shown || shown->kind() != ShownFont::Kind::Composite || !shown->is_embedded()) return font;
  for (const auto& [character, code] : shown->characters())
    font.letters.emplace(static_cast<uint16_t>(code.value), std::u32string{character});
  const std::string tag = subset_tag(font.letters);
  // The tag worked out from the letters must be the one in the name. If not, a new Font goes back,
  // so that the letters read so far do not count.
  if (!shown->name().starts_with(tag)) return Font();
  font.subset = shown->name().substr(tag.size());
  for (const auto& [glyph, text] : font.letters) font.unseen.insert(glyph);
  return font;
}

/// Fonts that fields take for what will be typed into them.
std::set<Reference> fonts_of_fields(const Reader& reader) {
  std::set<Reference> found;
  pdf::Object value = reader.catalog() ? reader.catalog()->value : pdf::Object();
  // Goes one key deeper in each round, from the catalog to the fonts. A missing step leaves an
  // empty object, and the set stays empty.
  for (const char* key : {"AcroForm", "DR", "Font"}) {
    const auto entries = reader.resolve_dictionary(value);
    value = entries ? reader.resolve(*entries, key) : pdf::Object();
  }
  if (const pdf::Dictionary* fonts = value.dictionary())
    for (const pdf::DictEntry& entry : fonts->entries)
      if (const Reference* id = entry.value.reference()) found.insert(*id);
  return found;
}

class ShownLetters : public content::walk::Visitor {
 public:
  explicit ShownLetters(Fonts& fonts) : fonts_(fonts) {}
  bool enter(const content::walk::Stream&) override { return true; }
  void text(const content::walk::ShownText& text) override {
    const auto& id = text.operation.state.text.font_object;
    const auto font = id ? fonts_.find(*id) : fonts_.end();
    if (font == fonts_.end()) return;
    font->second.is_seen = true;
    // Codes are glyph numbers in the subsets read above, so the code drawn is the key to strike
    // off.
    for (const auto& glyph : text.glyphs) font->second.unseen.erase(glyph.code.value);
  }
  bool has_seen_all() const {
    return std::ranges::all_of(
        fonts_, [](const auto& it) { return it.second.is_seen && it.second.unseen.empty(); });
  }

 private:
  Fonts& fonts_;
};

/// False when the document draws more than can be read.
bool find_unused(const engine::EngineDocument& document, const engine::ObjectEdits& objects,
                 Fonts& fonts) {
  const Reader& reader = objects.reader();
  content::walk::Walk walk(reader);
  ShownLetters letters(fonts);
  const auto read_page = [&](Reference page) {
    return walk.page(page, letters) != content::walk::Outcome::Stopped;
  };
  for (const engine::PageEntry& entry : *document.pages) {
    if (letters.has_seen_all()) return true;
    const Reference page = objects.pages()[entry.engine_page].page;
    if (!read_page(page)) return false;
    // Notes draw from looks of their own, which the content of the page does not contain.
    for (const auto& note : content::marks::page_annotations(reader, page))
      if (note.annotation)
        for (const Reference look : looks_of(reader, *note.annotation))
          if (walk.form(look, {}, letters) == content::walk::Outcome::Stopped) return false;
  }
  if (letters.has_seen_all()) return true;
  // Templates are pages outside the page list, so they are looked for among all objects; letters
  // drawn there are still needed.
  for (const Reference id : reader.live_object_ids())
    if (const auto entries = reader.resolve_dictionary(pdf::Object(id));
        entries && reader.resolve(*entries, "Type").is_name("Template") && !read_page(id))
      return false;
  return true;
}

/// The same font with the letters that are left.
void cut_subset(pdf::update::IncrementalUpdate& update, Reference id, const Font& font) {
  std::string text;
  GlyphTexts left;
  for (const auto& letter : font.letters) {
    // Takes the letters that go as well: a choice by the remaining ones alone could fall on
    // another font.
    text += foundation::to_utf8(letter.second);
    if (!font.unseen.contains(letter.first)) left.insert(letter);
  }
  const FontLook look = classify_font_name(font.subset);
  // The name must agree, because glyph numbers mean something only within one font.
  for (auto& known :
       {std::optional(AppearanceFont::embedded(look)), AppearanceFont::installed(font.subset, look),
        std::optional(AppearanceFont::choose_embedded(look, text))})
    if (known && known->subset_name() == font.subset)
      if (AppearanceFont cut = *known; cut.continue_subset(left)) {
        (void)cut.write(update, Hints::Keep, id);
        return;
      }
}

}  // namespace

Result<void, engine::EngineError> drop_unused_letters(engine::EngineDocument& document,
                                                      const std::set<Reference>& lost) {
  const auto objects = TRY(engine::ObjectEdits::begin(document));
  const Reader& reader = objects->reader();
  Fonts fonts;
  for (const Reference id : reader.live_object_ids()) {
    const auto entries = reader.resolve_dictionary(pdf::Object(id));
    if (!entries || !reader.resolve(*entries, "Type").is_name("Font")) continue;
    Font font = read_font(reader, id);
    if (lost.contains(id) || !font.subset.empty()) fonts.emplace(id, std::move(font));
  }
  for (const Reference id : fonts_of_fields(reader)) fonts.erase(id);
  if (fonts.empty() || !find_unused(document, *objects, fonts)) return {};
  // Both ways keep the object id, as resources still refer to it. A lost font of other origin that
  // is still drawn has no unseen glyphs and stays as it is.
  for (const auto& [id, font] : fonts)
    if (!font.is_seen)
      objects->update().add_object(id, "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
    else if (!font.unseen.empty())
      cut_subset(objects->update(), id, font);
  if (objects->update().empty()) return {};
  return std::move(*objects).commit(document);
}

}  // namespace pdf_editor::redact
