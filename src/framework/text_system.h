#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/shared_string.h"
#include "framework/color.h"
#include "framework/geometry.h"

// Text, measured and shaped. Indexes are bytes of UTF-8. Widths depend on the font and its size
// alone, never on the scale factor, so they can be kept.

namespace framework {

enum class FontSlant : uint8_t { Normal, Italic, Oblique };

struct Font {
  SharedString family = ".SystemUIFont";
  float weight = 400;
  FontSlant slant = FontSlant::Normal;
  std::vector<SharedString> fallbacks;                 ///< asked before the system's own
  std::vector<std::pair<SharedString, int>> features;  ///< OpenType: {"tnum", 1}
  float scale = 1;                                     ///< of the text's size
  bool operator==(const Font&) const = default;
};
/// Names a resolved font; equal fonts have equal ids.
using FontId = uint32_t;

struct Underline {
  float thickness = 1;
  std::optional<Hsla> color;  ///< none: the text's colour
  bool wavy = false;
  bool operator==(const Underline&) const = default;
};
struct Strikethrough {
  float thickness = 1;
  std::optional<Hsla> color;
  bool operator==(const Strikethrough&) const = default;
};

/// How the next `length` bytes look. Colour and decoration never move glyphs.
struct TextRun {
  size_t length = 0;
  Font font;
  Hsla color;
  std::optional<Hsla> background;
  std::optional<Underline> underline;
  std::optional<Strikethrough> strikethrough;
  bool operator==(const TextRun&) const = default;
};
/// The runs of the bytes from `start` to `end`.
std::vector<TextRun> cut_runs(std::span<const TextRun> runs, size_t start, size_t end);

/// Glyphs of one face, ready to draw; shared between frames.
class GlyphRun;

struct ShapedGlyph {
  size_t index = 0;  ///< the first byte of its cluster
  float x = 0;       ///< from the start of the line
  float width = 0;   ///< of its box
};

/// One line of text without wrapping. Cheap to copy; it outlives the frame.
class ShapedLine {
 public:
  struct Data;

  ShapedLine();  ///< an empty line
  explicit ShapedLine(std::shared_ptr<const Data> data) : data_(std::move(data)) {}

  const SharedString& text() const;
  size_t length() const;
  float width() const;
  float ascent() const;
  float descent() const;
  float font_size() const;
  /// In text order; right-to-left text has falling positions.
  std::span<const ShapedGlyph> glyphs() const;
  std::span<const TextRun> runs() const;

  /// Where the caret stands before the byte: behind the last character at the end.
  float x_for_index(size_t index) const;
  /// The character whose box holds `x`; none outside the line.
  std::optional<size_t> index_at_x(float x) const;
  /// The caret position nearest to `x`.
  size_t closest_index(float x) const;

  /// The same line with glyphs from `index` on moved by `by`, its width too: for tab stops and
  /// gaps that inline elements fill.
  ShapedLine with_gap(size_t index, float by) const;

  /// Glyphs that are painted together; see text_painting.h.
  struct Part {
    std::shared_ptr<const GlyphRun> glyphs;
    float x = 0;
    Hsla color;
  };
  std::span<const Part> parts() const;

  const Data& data() const { return *data_; }

 private:
  std::shared_ptr<const Data> data_;
};

/// A place where a line may wrap: the row ends before byte `index`.
struct WrapBoundary {
  size_t index = 0;
  bool operator==(const WrapBoundary&) const = default;
};

enum class TextAlign : uint8_t { Start, Center, End };

/// Several lines, wrapped to a width.
class TextLayout {
 public:
  struct Row {
    size_t start = 0, end = 0;  ///< bytes; a line feed belongs to no row
    ShapedLine line;
    float x = 0;  ///< by alignment
  };

  const SharedString& text() const { return text_; }
  std::span<const Row> rows() const { return rows_; }
  Size size() const { return size_; }
  float line_height() const { return line_height_; }

  /// Where the caret stands before the byte, from the layout's top left corner.
  Point position(size_t index) const;
  /// The byte under `point`; none where there is no text.
  std::optional<size_t> index_at(Point point) const;
  size_t closest_index(Point point) const;

 private:
  friend class HarfBuzzTextSystem;
  SharedString text_;
  std::vector<Row> rows_;
  Size size_;
  float line_height_ = 0;
};
using TextLayoutPtr = std::shared_ptr<const TextLayout>;

struct WrapOptions {
  std::optional<float> width;  ///< none: only line feeds begin rows
  float line_height = 18;
  TextAlign align = TextAlign::Start;
  size_t max_rows = 0;    ///< 0: any number; a cut text ends in "…"
  bool truncate = false;  ///< one row that ends in "…" when it is too long
  float tab_width = 0;    ///< see `shape_line`
  bool operator==(const WrapOptions&) const = default;
};

class TextSystem {
 public:
  virtual ~TextSystem() = default;

  /// Never fails: a missing family is replaced by its fallbacks, then by the system's font.
  virtual FontId resolve(const Font& font) = 0;
  virtual std::vector<SharedString> families() const = 0;
  /// Adds a font file. Damaged ones are refused.
  virtual bool add_font(std::vector<uint8_t> file) = 0;

  /// Shapes one line. Runs cover the text; tabs are one invisible glyph up to the next multiple of
  /// `tab_width` (8 spaces if 0); other control characters take no room.
  virtual ShapedLine shape_line(SharedString text, float size, std::span<const TextRun> runs,
                                float tab_width = 0) = 0;

  /// Wraps at spaces and between ideographs; words longer than a row break between characters.
  virtual TextLayoutPtr layout(SharedString text, float size, std::span<const TextRun> runs,
                               const WrapOptions& options) = 0;
  /// Where rows of `width` would end, for text that is shaped row by row later.
  std::vector<WrapBoundary> wrap_boundaries(const ShapedLine& line, float width);
  /// The smallest width that breaks no word of a text, which is laid out without wrapping.
  float longest_word(const TextLayout& layout);

  virtual float advance(FontId font, float size, char32_t character) = 0;
  virtual float ascent(FontId font, float size) = 0;
  virtual float descent(FontId font, float size) = 0;  ///< positive
  /// From the top of a row to its baseline.
  float baseline_offset(FontId font, float size, float line_height) {
    float up = ascent(font, size), down = descent(font, size);
    return (line_height - up - down) / 2 + up;
  }
  /// The same text, with the same fonts, is shaped once while frames go on using it.
  virtual void end_frame() = 0;
};

/// Which fonts a text system sees.
enum class FontSource {
  Desktop,
  Own,  ///< only those that the project installs: pictures agree on every machine
};
/// It belongs to the thread that makes it.
std::unique_ptr<TextSystem> make_text_system(FontSource source = FontSource::Desktop);

/// A part of a text that looks different; what is not set stays as the text around it.
struct Highlight {
  size_t start = 0, end = 0;
  std::optional<Hsla> color;
  std::optional<float> weight;
  std::optional<FontSlant> slant;
  std::optional<Hsla> background;
  std::optional<Underline> underline;
  std::optional<Strikethrough> strikethrough;
  std::optional<SharedString> family;
  std::optional<float> scale;     ///< of the text's size
  std::optional<float> fade_out;  ///< of its colour: 1 hides the letters, which keep their room
};

/// Lays highlights over a base run: the result covers `length` bytes, later ones win. Of their
/// colours, one that shines through mixes with those below it.
std::vector<TextRun> merge_highlights(size_t length, const TextRun& base,
                                      std::span<const Highlight> highlights);

}  // namespace framework
