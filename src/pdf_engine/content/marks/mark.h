#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "pdf_engine/engine/requests.h"
#include "pdf_engine/fonts/font_names.h"

// Marks: what people put on pages without changing their content. In the file they are annotations,
// which other programs show, list and change. Places are those of the page as it is shown.

namespace pdf_editor::content::marks {

using engine::LineBox;
using engine::Rect;

struct Colour {
  uint8_t red = 0, green = 0, blue = 0;
  bool operator==(const Colour&) const = default;
};
struct Point {
  float x = 0, y = 0;
  bool operator==(const Point&) const = default;
};
using Stroke = std::vector<Point>;

/// Over lines of text.
struct Highlight {
  std::vector<LineBox> lines;
  float opacity = 0.4f;
};
struct Underline {
  std::vector<LineBox> lines;
};
struct StrikeOut {
  std::vector<LineBox> lines;
};

enum class Alignment : uint8_t { Left, Centre, Right };
struct TextStyle {
  float size = 12;
  pdf::fonts::FontLook font = {};
  Alignment alignment = Alignment::Left;
  std::optional<Colour> fill = {}, border = {};
  float border_width = 1;
  bool operator==(const TextStyle&) const = default;
};
struct TextBox {
  std::string text;
  Rect box;  ///< grows downwards when the text needs it
  TextStyle style = {};
  int turns = 0;  ///< of the text, in quarters, clockwise: pages are turned with their marks
  /// From what the text is about to the box; files of other programs have that.
  Stroke callout = {};
  bool callout_arrow = false;
  float opacity = 1;  ///< theirs, too
};

struct Note {
  std::string text;
  Point at;  ///< the middle of its icon
};
struct Ink {
  std::vector<Stroke> strokes;
  float width = 2;
};
struct Rectangle {
  Rect box;
  float width = 2;
  std::optional<Colour> fill = {};
};
struct Ellipse {
  Rect box;
  float width = 2;
  std::optional<Colour> fill = {};
};
struct Line {
  Point from, to;
  float width = 2;
  bool arrow = false;  ///< at its end
};
struct Stamp {
  std::string text;
  Rect box;
};

/// A JPEG file, or pixels: red, green, blue, alpha, rows from the top without gaps.
struct Image {
  std::string jpeg = {};
  std::vector<uint8_t> rgba = {};
  uint32_t width = 0, height = 0;  ///< of the pixels
  float dot_height = 1;            ///< of one pixel, in pixel widths: those of faxes are high

  float shown_height() const { return static_cast<float>(height) * dot_height; }
  float ratio() const { return static_cast<float>(width) / std::max(shown_height(), 0.001f); }
};
struct Picture {
  std::shared_ptr<const Image> image;
  Rect box;
};
struct DrawnSignature {
  std::vector<Stroke> strokes;
  float width = 0, height = 0;  ///< of the sheet that it was drawn on
  float pen = 2;
  Colour ink = {};
};
struct Signature {
  std::variant<std::shared_ptr<const Image>, DrawnSignature> look;
  Rect box;
};
struct Check {
  enum class Style : uint8_t { Tick, Cross, Dot };
  Rect box;
  Style style = Style::Tick;
};

using Shape = std::variant<Highlight, Underline, StrikeOut, TextBox, Note, Ink, Rectangle, Ellipse,
                           Line, Stamp, Picture, Signature, Check>;

/// In the order of the shapes.
enum class MarkKind : uint8_t {
  Highlight,
  Underline,
  StrikeOut,
  TextBox,
  Note,
  Ink,
  Rectangle,
  Ellipse,
  Line,
  Stamp,
  Picture,
  Signature,
  Check,
  Arrow,  ///< a line that points
  Other,
};

struct NewMark {
  uint64_t page_id;
  Shape shape;
  Colour colour = {};
};

/// A mark of an open document. The number stays with it however it is changed, moved in the order
/// or taken back.
struct MarkId {
  uint64_t page_id = 0;
  uint32_t object = 0;  ///< 0: one that cannot be changed
  bool operator==(const MarkId&) const = default;
};

struct Capabilities {
  bool movable = false;  ///< and can be deleted
  bool resizable = false;
  bool recolourable = false;
  bool text_editable = false;
};

struct MarkEntry {
  MarkId id;
  uint32_t position = 0;  ///< of its page in the page table
  MarkKind kind = MarkKind::Other;
  std::string subtype;  ///< what the file calls it: "Polygon"
  Rect box;
  std::vector<Rect> lines;      ///< of text, where it lies over some
  std::vector<Stroke> strokes;  ///< of lines and drawings, which leave most of `box` free
  std::optional<Colour> colour;
  std::string text, author;
  std::optional<int64_t> modified;  ///< seconds since 1970
  uint32_t reply_to = 0;            ///< the object of the mark that it answers
  bool hidden = false;
  Capabilities can;
  std::optional<TextStyle> style;  ///< of a text box
  Rect text_box;                   ///< its own: `box` also has the line of a callout
  int text_turns = 0;              ///< see TextBox
};

}  // namespace pdf_editor::content::marks
