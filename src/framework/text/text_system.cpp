/*
 * Resolves fonts to ids and shapes text through two caches, one for lines and one for layouts. A
 * layout that is not cached is built from lines, which pass through the line cache in turn. In
 * both caches a hash only finds the entry, and the values kept in it are compared before it is
 * used. An id is an index into a list that only grows, so it stays valid when fonts are added.
 */
#include <bit>
#include <cmath>

#include "foundation/fatal.h"
#include "foundation/hash.h"
#include "framework/image.h"
#include "framework/text/text_system_impl.h"

namespace framework {
namespace {

using foundation::mix_hash;

// Takes the bits, so 0 and -0 hash apart although they are equal; that costs a second entry, not a
// wrong one.
uint64_t hash_of(float value) {
  return std::bit_cast<uint32_t>(value);
}

uint64_t hash_of(const Font& font) {
  uint64_t hash = foundation::quick_hash(font.family, static_cast<uint64_t>(font.slant));
  hash = mix_hash(mix_hash(hash, hash_of(font.weight)), hash_of(font.scale));
  for (const SharedString& name : font.fallbacks) hash = foundation::quick_hash(name, hash);
  for (const auto& [tag, value] : font.features)
    hash = foundation::quick_hash(tag, hash + static_cast<uint64_t>(value));
  return hash;
}

std::string_view own_fonts() {
  std::optional<std::string_view> configuration = load_asset("fonts/fonts.conf");
  expect(configuration.has_value(), "the asset fonts/fonts.conf is missing");
  return *configuration;
}

}  // namespace

std::unique_ptr<TextSystem> make_text_system(FontSource source) {
  return std::make_unique<HarfBuzzTextSystem>(source);
}

HarfBuzzTextSystem::HarfBuzzTextSystem(FontSource source)
    : catalog_(source == FontSource::Own ? own_fonts() : std::string_view()) {
  // Makes the default font id 0, which `font` uses for unknown ids and `shape_row` for text
  // without runs. It must be the first one resolved.
  resolve(Font());
}

FontId HarfBuzzTextSystem::resolve(const Font& font) {
  uint64_t hash = hash_of(font);
  // Different fonts may share a hash, so all entries under it are compared.
  auto [first, last] = font_ids_.equal_range(hash);
  for (auto it = first; it != last; ++it)
    if (fonts_[it->second]->font == font) return it->second;
  auto resolved = std::make_unique<ResolvedFont>();
  resolved->font = font;
  resolved->face = catalog_.match(font);
  for (const auto& [tag, value] : font.features)
    if (tag.size() == 4)
      resolved->features.push_back({hb_tag_from_string(tag.view().data(), 4),
                                    static_cast<uint32_t>(value), HB_FEATURE_GLOBAL_START,
                                    HB_FEATURE_GLOBAL_END});
  auto id = static_cast<FontId>(fonts_.size());
  fonts_.push_back(std::move(resolved));
  font_ids_.emplace(hash, id);
  return id;
}

bool HarfBuzzTextSystem::add_font(std::vector<uint8_t> file) {
  if (!catalog_.add(std::move(file))) return false;
  // A family that was missing may be there now.
  for (std::unique_ptr<ResolvedFont>& font : fonts_) font->face = catalog_.match(font->font);
  lines_ = {};
  layouts_ = {};
  return true;
}

ShapedLine HarfBuzzTextSystem::shape_row(SharedString text, float size,
                                         std::span<const TextRun> runs, float tab_width,
                                         std::optional<bool> leftwards) {
  // NaN and negative sizes become 0.
  size = size > 0 ? std::min(size, 10'000.f) : 0;
  // Equal neighbours are shaped together; runs that do not cover the text are stretched.
  std::vector<std::pair<size_t, FontId>> fonts;
  size_t covered = 0;
  for (const TextRun& run : runs) {
    FontId id = resolve(run.font);
    // With 10 bytes of text, runs of 4 and 3 in one font become a single span of 7, stretched to
    // 10 below. Runs beyond the text are clipped to nothing.
    size_t length = std::min(run.length, text.size() - covered);
    covered += length;
    if (!fonts.empty() && fonts.back().second == id)
      fonts.back().first += length;
    else if (length > 0 || fonts.empty())
      fonts.emplace_back(length, id);
  }
  if (fonts.empty()) fonts.emplace_back(0, 0);
  fonts.back().first += text.size() - covered;

  // Colours are not in the key, so text that only changes its colour keeps its shape.
  uint64_t key = foundation::quick_hash(text, mix_hash(hash_of(size), hash_of(tab_width)));
  for (auto [length, id] : fonts) key = mix_hash(mix_hash(key, length), id);
  if (leftwards) key = mix_hash(key, *leftwards);
  CachedLine* cached = lines_.find(key);
  if (!cached || cached->text != text || cached->size != size || cached->tab_width != tab_width ||
      cached->leftwards != leftwards || cached->fonts != fonts) {
    std::vector<FontSpan> spans;
    for (auto [length, id] : fonts) spans.push_back({length, &font(id)});
    // Eight spaces unless a width is given. The 1 below steps in when that is 0 too, as at size 0,
    // so a tab stop is never 0.
    float tab = tab_width > 0 ? tab_width : 8 * advance(fonts[0].second, size, ' ');
    auto shape = std::make_shared<const Shape>(
        shape_text(text, size, spans, tab > 0 ? tab : 1, catalog_, leftwards));
    // `fonts` may be moved only now that spans and tab have been read from it. The entry starts
    // without a coloured line, which the next step makes.
    cached = &lines_.put(
        key, {text, size, tab_width, leftwards, std::move(fonts), std::move(shape), nullptr});
  }
  // Only the latest colouring is kept. With equal runs, callers share one `Data`; with others, a
  // new one is made and lines already given out keep theirs.
  if (!cached->last ||
      !std::equal(runs.begin(), runs.end(), cached->last->runs.begin(), cached->last->runs.end())) {
    auto data = std::make_shared<ShapedLine::Data>();
    data->text = cached->text;
    data->size = size;
    data->runs.assign(runs.begin(), runs.end());
    data->shape = cached->shape;
    data->parts = color_parts(*cached->shape, runs);
    cached->last = std::move(data);
  }
  return ShapedLine(cached->last);
}

TextLayoutPtr HarfBuzzTextSystem::layout(SharedString text, float size,
                                         std::span<const TextRun> runs,
                                         const WrapOptions& options) {
  uint64_t key = foundation::quick_hash(text, hash_of(size));
  key = mix_hash(key, options.width ? hash_of(*options.width) : 1);
  key = mix_hash(key, hash_of(options.line_height));
  // Packs three options into one number: 2 rows, an align value of 1 and truncation give 16 + 2 +
  // 1 = 19.
  key = mix_hash(key, options.max_rows * 8 + static_cast<uint64_t>(options.align) * 2 +
                          (options.truncate ? 1 : 0));
  key = mix_hash(key, hash_of(options.tab_width));
  // Only part of each run goes into the key; the comparison below covers the runs in full.
  for (const TextRun& run : runs)
    key = mix_hash(mix_hash(mix_hash(key, run.length), hash_of(run.font.weight)),
                   hash_of(run.color.l) + (static_cast<uint64_t>(hash_of(run.color.h)) << 32));
  CachedLayout* cached = layouts_.find(key);
  if (cached && cached->layout->text() == text && cached->size == size &&
      cached->options == options &&
      std::equal(runs.begin(), runs.end(), cached->runs.begin(), cached->runs.end()))
    return cached->layout;
  TextLayoutPtr made = make_layout(text, size, runs, options);
  layouts_.put(key, {{runs.begin(), runs.end()}, size, options, made});
  return made;
}

float HarfBuzzTextSystem::advance(FontId id, float size, char32_t character) {
  const ResolvedFont& resolved = font(id);
  if (!resolved.face) return 0;
  FontFacePtr face = resolved.face;
  // Looks for another face if this one lacks the character. If none is found, the advance is that
  // of glyph 0.
  if (!face->glyph(character))
    if (FontFacePtr other = catalog_.find(resolved.font, {&character, 1}, false)) face = other;
  hb_position_t units = hb_font_get_glyph_h_advance(face->shaping(), face->glyph(character));
  double scaled = static_cast<double>(size) * resolved.font.scale;
  // Font units become a width: 500 units of 1000 per em at size 16 and scale 1 give 8.
  return static_cast<float>(units * scaled / face->units_per_em());
}

float HarfBuzzTextSystem::ascent(FontId id, float size) {
  return font(id).ascent(size);
}

float HarfBuzzTextSystem::descent(FontId id, float size) {
  return font(id).descent(size);
}

// Entries not looked up between two calls are dropped by the second, so this belongs once at the
// end of each frame. A layout found in its cache does not look up its lines; they may leave
// `lines_` while the layout still holds them.
void HarfBuzzTextSystem::end_frame() {
  lines_.end_frame();
  layouts_.end_frame();
}

}  // namespace framework
