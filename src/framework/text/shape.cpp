/*
 * Turns a row of UTF-8 text into glyph runs to draw and places for its characters. Printable ASCII
 * in one font is taken as a single item; other text is cut wherever face, script, direction level
 * or font changes. Items are shaped in text order, which gives their widths in font units, then
 * walked in visual order to get their x, and Placer at last fills the shape. That order matters: a
 * tab's width depends on what stands to its left, and a glyph's place on its item's x.
 */
#include "framework/text/shape.h"

#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>

#include "framework/text/font_catalog.h"

namespace framework {
namespace {

// Long runs are cut, so that drawing can skip what lies outside the window.
constexpr size_t longest_run = 128;

/// A stretch of text with one face, script and direction.
struct Item {
  enum class Kind : uint8_t { Text, Tab, Control } kind = Kind::Text;
  uint8_t level = 0;  ///< odd: right to left
  hb_script_t script = HB_SCRIPT_LATIN;
  const ResolvedFont* font = nullptr;
  FontFacePtr face;
  size_t start = 0, end = 0;
  size_t first_glyph = 0, glyph_count = 0;
  // The width is in font units for shaped text but in the units of x for a tab; a control has
  // none.
  double x = 0, width = 0;

  // Tabs and controls never merge, so that two tabs in a row reach two stops.
  bool continues(const Item& next) const {
    return kind == Kind::Text && next.kind == Kind::Text && level == next.level &&
           script == next.script && font == next.font && face == next.face;
  }
};

/// The first bytes of the characters that users see: an emoji of seven code points is one.
class Graphemes {
 public:
  explicit Graphemes(std::string_view text) {
    static thread_local UBreakIterator* breaks = [] {
      UErrorCode status = U_ZERO_ERROR;
      return ubrk_open(UBRK_CHARACTER, "en", nullptr, 0, &status);
    }();
    UErrorCode status = U_ZERO_ERROR;
    UText* source =
        utext_openUTF8(nullptr, text.data(), static_cast<int64_t>(text.size()), &status);
    if (breaks) ubrk_setUText(breaks, source, &status);
    if (U_SUCCESS(status) && breaks)
      for (int32_t at = ubrk_first(breaks); at != UBRK_DONE; at = ubrk_next(breaks))
        starts_.push_back(static_cast<size_t>(at));
    utext_close(source);
    // Callers rely on the first entry being 0 and the last the text's length; if ICU fails, the
    // whole text counts as one character.
    if (starts_.empty() || starts_.front() != 0) starts_.insert(starts_.begin(), 0);
    if (starts_.back() != text.size()) starts_.push_back(text.size());
  }
  /// The starts, then the length of the text.
  std::span<const size_t> all() const { return starts_; }
  // Takes start in and leaves end out: with starts 0, 1, 4, 8, the range 1 to 8 gives 1 and 4.
  std::span<const size_t> within(size_t start, size_t end) const {
    auto from = std::lower_bound(starts_.begin(), starts_.end(), start);
    auto to = std::lower_bound(from, starts_.end(), end);
    return {from, to};
  }

 private:
  std::vector<size_t> starts_;
};

// Only a cheap screen by Unicode block and direction marks. A needless hit costs one run of the
// bidirectional algorithm, which then decides.
bool may_turn_right_to_left(char32_t c) {
  return (c >= 0x590 && c < 0x900) || c == 0x200f || c == 0x202b || c == 0x202e || c == 0x2067 ||
         (c >= 0xfb1d && c < 0xfe00) || (c >= 0xfe70 && c < 0xff00) ||
         (c >= 0x10800 && c < 0x11000) || (c >= 0x1e800 && c < 0x1f000);
}

// Embedding levels by byte; empty for text that only runs to the right.
std::vector<uint8_t> bidi_levels(std::string_view text, std::optional<bool> leftwards) {
  std::u16string units;
  std::vector<size_t> offsets;
  auto bytes = reinterpret_cast<const uint8_t*>(text.data());
  auto length = static_cast<int32_t>(text.size());
  for (int32_t i = 0; i < length;) {
    int32_t start = i;
    UChar32 c;
    U8_NEXT_OR_FFFD(bytes, i, length, c);
    // Both halves of a surrogate pair get the byte offset of their character. With offsets 3, 3, 7
    // the first half later fills nothing and the second fills bytes 3 to 6.
    if (c > 0xffff) {
      units += static_cast<char16_t>(U16_LEAD(c));
      offsets.push_back(static_cast<size_t>(start));
      c = U16_TRAIL(c);
    }
    units += static_cast<char16_t>(c);
    offsets.push_back(static_cast<size_t>(start));
  }
  std::vector<uint8_t> levels(text.size(), 0);
  UErrorCode status = U_ZERO_ERROR;
  UBiDi* bidi = ubidi_open();
  // Without a given direction the first strong letter decides, and text without one runs left to
  // right.
  const UBiDiLevel level = leftwards ? UBiDiLevel{*leftwards} : UBIDI_DEFAULT_LTR;
  ubidi_setPara(bidi, units.data(), static_cast<int32_t>(units.size()), level, nullptr, &status);
  // The levels belong to bidi, so they are copied before it closes. On failure every byte keeps
  // level 0.
  const UBiDiLevel* found = U_SUCCESS(status) ? ubidi_getLevels(bidi, &status) : nullptr;
  for (size_t i = 0; found && i < units.size(); ++i) {
    size_t end = i + 1 < units.size() ? offsets[i + 1] : text.size();
    std::fill(levels.begin() + static_cast<ptrdiff_t>(offsets[i]),
              levels.begin() + static_cast<ptrdiff_t>(end), found[i]);
  }
  ubidi_close(bidi);
  return levels;
}

// Joiners, variation selectors and the like: any font will do for them.
bool is_invisible(char32_t c) {
  return (c >= 0x200b && c <= 0x200f) || (c >= 0x202a && c <= 0x202e) ||
         (c >= 0x2060 && c <= 0x206f) || (c >= 0xfe00 && c <= 0xfe0f) || c == 0xfeff || c == 0xad ||
         (c >= 0xe0000 && c <= 0xe0fff);
}

// Tab falls in here too, so itemise has to test for it first.
bool is_control(char32_t c) {
  return c < 0x20 || (c >= 0x7f && c < 0xa0) || c == 0x2028 || c == 0x2029;
}

/// Finds a face for each character; remembers what it found for this text.
class FaceChooser {
 public:
  FaceChooser(FontCatalog& catalog, char32_t neighbour) : catalog_(catalog), east_(neighbour) {}

  // Tries the font's own face, then the catalog for the whole cluster, then for its first visible
  // character, and falls back to the font's own face even if that lacks the glyph. The result is
  // null only if the font has no face.
  FontFacePtr choose(const ResolvedFont& font, std::u32string_view cluster) {
    visible_.clear();
    bool emoji = false, plain = false;
    for (char32_t c : cluster) {
      // U+FE0F asks for the coloured form and U+FE0E for the plain one, which wins if both occur.
      emoji |= c == 0xfe0f || (c > 0x2000 && u_hasBinaryProperty(static_cast<UChar32>(c),
                                                                 UCHAR_EMOJI_PRESENTATION));
      plain |= c == 0xfe0e;
      if (!is_invisible(c)) visible_ += c;
    }
    emoji &= !plain;
    if (visible_.empty() || !font.face) return font.face;
    if (!emoji && std::all_of(visible_.begin(), visible_.end(),
                              [&](char32_t c) { return font.face->glyph(c) != 0; }))
      return font.face;
    // The key does not name the font, so what was found for another one must go.
    if (last_font_ != &font) found_.clear();
    last_font_ = &font;
    auto [place, is_new] = found_.try_emplace(visible_);
    if (is_new) {
      place->second = catalog_.find(font.font, visible_, emoji, east_);
      if (!place->second && visible_.size() > 1)
        place->second = catalog_.find(font.font, visible_.substr(0, 1), emoji, east_);
      if (!place->second) place->second = font.face;
    }
    return place->second;
  }

 private:
  FontCatalog& catalog_;
  char32_t east_;
  std::u32string visible_;
  const ResolvedFont* last_font_ = nullptr;
  std::unordered_map<std::u32string, FontFacePtr> found_;
};

// Works by whole graphemes: level, font and script come from the start of each, so a grapheme is
// never split between items. The fonts must not be empty.
std::vector<Item> itemise(std::string_view text, std::span<const FontSpan> fonts,
                          const Graphemes& graphemes, FontCatalog& catalog,
                          std::optional<bool> leftwards) {
  auto bytes = reinterpret_cast<const uint8_t*>(text.data());
  auto length = static_cast<int32_t>(text.size());
  bool turns = false;
  char32_t east = 0;  // kana or hangul, which tell the language of the Han characters around
  for (int32_t i = 0; i < length;) {
    UChar32 c;
    U8_NEXT_OR_FFFD(bytes, i, length, c);
    turns |= may_turn_right_to_left(static_cast<char32_t>(c));
    if (!east && ((c >= 0x3040 && c < 0x3100) || (c >= 0xac00 && c < 0xd7b0)))
      east = static_cast<char32_t>(c);
  }
  std::vector<uint8_t> levels;
  // A right-to-left paragraph needs levels even for purely Latin text: its words get level 2 and a
  // closing full stop level 1.
  if (turns || leftwards == true) levels = bidi_levels(text, leftwards);

  std::vector<Item> items;
  FaceChooser chooser(catalog, east);
  hb_script_t script = HB_SCRIPT_COMMON;
  std::u32string cluster;
  // The end of the current font is a running sum: with lengths 3 and 4, the grapheme at byte 3
  // moves on to the second font and the sum to 7. The last font also serves whatever lies past the
  // sum.
  size_t span = 0, span_end = fonts.empty() ? 0 : fonts[0].length;
  for (size_t g = 0; g + 1 < graphemes.all().size(); ++g) {
    size_t start = graphemes.all()[g], end = graphemes.all()[g + 1];
    while (span + 1 < fonts.size() && start >= span_end) span_end += fonts[++span].length;
    cluster.clear();
    for (auto i = static_cast<int32_t>(start); i < static_cast<int32_t>(end);) {
      UChar32 c;
      U8_NEXT_OR_FFFD(bytes, i, static_cast<int32_t>(end), c);
      cluster += static_cast<char32_t>(c);
    }
    Item item{.level = levels.empty() ? uint8_t{0} : levels[start],
              .font = fonts[span].font,
              .start = start,
              .end = end};
    if (cluster[0] == '\t') {
      item.kind = Item::Kind::Tab;
    } else if (is_control(cluster[0])) {
      item.kind = Item::Kind::Control;
    } else {
      hb_script_t own = hb_unicode_script(hb_unicode_funcs_get_default(), cluster[0]);
      // Spaces, digits and marks have no script of their own and take the current one. In "1a" the
      // item of "1" turns Latin once "a" is reached, and the two can then join.
      if (own != HB_SCRIPT_COMMON && own != HB_SCRIPT_INHERITED && own != HB_SCRIPT_UNKNOWN) {
        // Leading digits and signs belong to the word that follows.
        if (script == HB_SCRIPT_COMMON)
          for (Item& earlier : items) earlier.script = own;
        script = own;
      }
      item.script = script;
      item.face = chooser.choose(*item.font, cluster);
    }
    if (!items.empty() && items.back().continues(item))
      items.back().end = end;
    else
      items.push_back(std::move(item));
  }
  return items;
}

// The order of the items from left to right (rule L2 of the bidirectional algorithm).
std::vector<size_t> visual_order(const std::vector<Item>& items) {
  // Reverses every stretch at or above each level, from the highest down to 1. Items with levels
  // 0, 1, 2, 1, 0 end up in the order 0, 3, 2, 1, 4.
  std::vector<size_t> order(items.size());
  uint8_t highest = 0;
  for (size_t i = 0; i < items.size(); ++i) {
    order[i] = i;
    highest = std::max(highest, items[i].level);
  }
  for (uint8_t level = highest; level > 0; --level)
    for (size_t i = 0; i < order.size(); ++i) {
      size_t end = i;
      while (end < order.size() && items[order[end]].level >= level) ++end;
      std::reverse(order.begin() + static_cast<ptrdiff_t>(i),
                   order.begin() + static_cast<ptrdiff_t>(end));
      i = end;
    }
  return order;
}

// As HarfBuzz reports it: distances in font units, y upwards; the cluster is a byte offset into
// the whole text.
struct RawGlyph {
  uint32_t id, cluster;
  int32_t advance, x_offset, y_offset;
};

void shape_item(std::string_view text, Item& item, std::vector<RawGlyph>& glyphs) {
  static thread_local hb_buffer_t* buffer = hb_buffer_create();
  static const hb_language_t language = hb_language_from_string("en", -1);
  item.first_glyph = glyphs.size();
  if (!item.face) return;
  hb_buffer_clear_contents(buffer);
  // Right-to-left text comes back in visual order, so its clusters descend from left to right;
  // Placer::place depends on that.
  hb_buffer_set_direction(buffer, item.level & 1 ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
  hb_buffer_set_script(buffer, item.script);
  hb_buffer_set_language(buffer, language);
  // The whole text is passed along with the item's range: letters that join see their neighbours
  // across the cut, and clusters count from the start of the text.
  hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()),
                     static_cast<unsigned>(item.start), static_cast<int>(item.end - item.start));
  const std::vector<hb_feature_t>& features = item.font->features;
  hb_shape(item.face->shaping(), buffer, features.data(), static_cast<unsigned>(features.size()));
  unsigned count = 0;
  hb_glyph_info_t* infos = hb_buffer_get_glyph_infos(buffer, &count);
  hb_glyph_position_t* positions = hb_buffer_get_glyph_positions(buffer, &count);
  int64_t units = 0;
  for (unsigned i = 0; i < count; ++i) {
    glyphs.push_back({infos[i].codepoint, infos[i].cluster, positions[i].x_advance,
                      positions[i].x_offset, positions[i].y_offset});
    units += positions[i].x_advance;
  }
  item.glyph_count = count;
  item.width = static_cast<double>(units);
}

/// Turns the glyphs of one placed item into runs to draw and places in the text.
class Placer {
 public:
  Placer(std::string_view text, float size, const Graphemes* graphemes, Shape& shape)
      : text_(text), size_(size), graphemes_(graphemes), shape_(shape) {}

  void place(const Item& item, std::span<const RawGlyph> glyphs) {
    if (item.kind != Item::Kind::Text || glyphs.empty()) {
      add_place(item.start, item.x, item.width);
      return;
    }
    // Size 16 and 1000 units per em give 0.016, so an advance of 500 becomes 8.
    double scale = size_of(item) / item.face->units_per_em();
    draw(item, glyphs, scale);
    size_t first_place = shape_.glyphs.size();
    int64_t pen = 0;
    bool reversed = item.level & 1;
    for (size_t i = 0; i < glyphs.size();) {
      size_t end = i;
      int64_t begin_pen = pen;
      for (; end < glyphs.size() && glyphs[end].cluster == glyphs[i].cluster; ++end)
        pen += glyphs[end].advance;
      // A cluster ends where the next one in the text begins, and in reversed text that one stands
      // to the left. In an item of bytes 0 to 6 with clusters 4, 2, 0, the ranges are 4 to 6, 2 to
      // 4 and 0 to 2.
      size_t next = item.end;
      if (reversed && i > 0)
        next = glyphs[i - 1].cluster;
      else if (!reversed && end < glyphs.size())
        next = glyphs[end].cluster;
      add_cluster(glyphs[i].cluster, next, item.x + static_cast<double>(begin_pen) * scale,
                  static_cast<double>(pen - begin_pen) * scale, reversed);
      i = end;
    }
    // The places were added from left to right, so the last characters came first; turning this
    // item's part round restores text order.
    if (reversed) {
      std::reverse(shape_.glyphs.begin() + static_cast<ptrdiff_t>(first_place),
                   shape_.glyphs.end());
      shape_.right_to_left.push_back({item.start, item.end});
    }
  }

 private:
  float size_of(const Item& item) const { return size_ * item.font->font.scale; }

  void add_place(size_t index, double x, double width) {
    shape_.glyphs.push_back({index, static_cast<float>(x), static_cast<float>(width)});
  }

  // One glyph may stand for several characters: each gets its share of the width.
  void add_cluster(size_t start, size_t end, double x, double width, bool reversed) {
    size_t count = end - start;
    std::span<const size_t> starts;
    if (graphemes_) {
      starts = graphemes_->within(start, end);
      count = starts.size();
    }
    // A ligature of two characters at x 10, 8 wide, gives places at 10 and 14; reversed, the later
    // character gets 10. The maximum avoids a division by zero if no grapheme starts in the range.
    double share = width / static_cast<double>(std::max<size_t>(count, 1));
    for (size_t i = 0; i < count; ++i) {
      size_t nth = reversed ? count - 1 - i : i;
      add_place(graphemes_ ? starts[nth] : start + nth, x + share * static_cast<double>(i), share);
    }
  }

  void draw(const Item& item, std::span<const RawGlyph> glyphs, double scale) {
    int64_t pen = 0;
    for (size_t i = 0; i < glyphs.size();) {
      auto run = std::make_shared<GlyphRun>();
      run->face = item.face;
      run->size = size_of(item);
      int64_t start = pen;
      // 300 glyphs become runs of 128, 128 and 44, each with x counted from its own start.
      size_t end = std::min(glyphs.size(), i + longest_run);
      run->glyphs.reserve(end - i);
      for (; i < end; ++i) {
        const RawGlyph& glyph = glyphs[i];
        run->glyphs.push_back(
            {glyph.id, glyph.cluster,
             static_cast<float>(static_cast<double>(pen - start + glyph.x_offset) * scale),
             static_cast<float>(-glyph.y_offset * scale)});
        pen += glyph.advance;
      }
      // Needs face, size and glyphs in place, and must come before the run is shared as const.
      run->measure_ink();
      shape_.pieces.push_back(
          {std::move(run), static_cast<float>(item.x + static_cast<double>(start) * scale)});
    }
  }

  std::string_view text_;
  float size_;
  const Graphemes* graphemes_;  ///< none: each byte is one
  Shape& shape_;
};

}  // namespace

void GlyphRun::measure_ink() {
  ink = {};
  auto scale = static_cast<float>(size / face->units_per_em());
  for (const Glyph& glyph : glyphs) {
    const Bounds& marks = face->ink(glyph.id);
    if (!marks.is_empty())
      ink = ink.unite(
          {{glyph.x + marks.left() * scale, glyph.y + marks.top() * scale}, marks.size * scale});
  }
}

bool Shape::is_right_to_left(size_t index) const {
  return std::any_of(right_to_left.begin(), right_to_left.end(),
                     [&](const Range& r) { return index >= r.start && index < r.end; });
}

double next_tab_stop(double x, double tab_width) {
  // A tab that begins just short of a stop goes on to the next one, or it would hardly show.
  double slack = std::min(0.5, std::max(0.01, x * 0.0001));
  // With stops every 40, an x of 39.9 goes to 40, but 39.995 goes to 80. The slack grows with x
  // from 0.01 and stops at 0.5, reached at 5000.
  return (std::floor((x + slack) / tab_width) + 1) * tab_width;
}

Shape shape_text(std::string_view text, float size, std::span<const FontSpan> fonts,
                 float tab_width, FontCatalog& catalog, std::optional<bool> leftwards) {
  Shape shape;
  // Runs before the check for empty text, so an empty row still has the height of its fonts.
  for (const FontSpan& span : fonts) {
    if (!span.font->face) continue;
    const FontFace& face = *span.font->face;
    shape.ascent = std::max(shape.ascent, span.font->ascent(size));
    shape.descent = std::max(shape.descent, span.font->descent(size));
    // The shape has one offset for each line, and the first font alone sets them.
    if (&span != fonts.data()) continue;
    shape.underline_offset = face.underline_offset() * size;
    shape.strikethrough_offset = face.strikethrough_offset() * size;
  }
  if (text.empty() || fonts.empty()) return shape;

  // Such text needs no fallback, bidi or grapheme breaks: each byte is one character. A byte above
  // 127 fails one of the two tests whether char is signed or not.
  bool is_plain = leftwards != true && fonts.size() == 1 && fonts[0].font->face &&
                  fonts[0].font->face->has_ascii() &&
                  std::all_of(text.begin(), text.end(), [](char c) { return c >= ' ' && c < 127; });
  std::vector<Item> items;
  std::optional<Graphemes> graphemes;
  if (is_plain) {
    items.push_back(
        {.font = fonts[0].font, .face = fonts[0].font->face, .start = 0, .end = text.size()});
  } else {
    graphemes.emplace(text);
    items = itemise(text, fonts, *graphemes, catalog, leftwards);
  }

  std::vector<RawGlyph> glyphs;
  glyphs.reserve(text.size());
  for (Item& item : items)
    if (item.kind == Item::Kind::Text) shape_item(text, item, glyphs);

  double x = 0;
  std::vector<size_t> order = visual_order(items);
  for (size_t i : order) {
    Item& item = items[i];
    item.x = x;
    if (item.kind == Item::Kind::Tab) {
      x = next_tab_stop(x, tab_width);
      item.width = x - item.x;
    } else if (item.face) {
      // Controls have no face and so leave x as it is.
      x += item.width * size * item.font->font.scale / item.face->units_per_em();
    }
  }
  shape.width = static_cast<float>(x);
  shape.glyphs.reserve(text.size());
  Placer placer(text, size, graphemes ? &*graphemes : nullptr, shape);
  // Goes in text order again, not visual, because the places in the shape are ordered by text.
  for (const Item& item : items)
    placer.place(item, std::span(glyphs).subspan(item.first_glyph, item.glyph_count));
  return shape;
}

}  // namespace framework
