#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>

#include "pdf_engine/fonts/shown_font.h"
#include "pdf_engine/walk/lexer.h"
#include "pdf_engine/walk/matrix.h"

// What a page draws, operator by operator, with the state in which each is met and the bytes that
// it was written with. Editing, redaction and compression all stand on this walk. It never needs
// the page renderer.

namespace pdf_editor::content::walk {

using pdf::fonts::ShownFont;

struct TextState {
  std::shared_ptr<const ShownFont> font;  ///< null: none, or one that cannot be read
  std::string font_name;                  ///< among the resources, as written
  std::optional<pdf::Reference> font_object;
  double size = 0;
  double char_spacing = 0, word_spacing = 0;
  double scale = 1;  ///< horizontal; the operator has it in percent
  double leading = 0, rise = 0;
  int mode = 0;  ///< 3 and 7 draw nothing
};

struct GraphicsState {
  Matrix matrix;  ///< from the stream's space to the page's
  pdf::Rect clip{-INFINITY, -INFINITY, INFINITY, INFINITY};  ///< at least what is seen, page space
  double line_width = 1;
  std::string fill;  ///< operators that choose this colour in the stream; empty: none did
  TextState text;
};

/// A stream of content on the walk, and how it came to be drawn.
struct Stream {
  enum class Kind : uint8_t {
    Page,
    Form,
    Pattern,  ///< the cell that a tiling pattern repeats
    Glyph,    ///< a letter of a Type 3 font
    Mask,     ///< what a graphics state takes for the opacity of all that follows
  };
  Kind kind = Kind::Page;
  std::optional<pdf::Reference> object;  ///< none for a page, whose streams are read as one
  Matrix matrix;                         ///< from its space to the page's, at its start
  const Stream* parent = nullptr;        ///< drawn from there,
  pdf::Span drawn_by;                    ///< by this operator
  std::string name;                      ///< under this name of the parent's resources, as written

  // Known once it has been entered.
  std::string_view content = {};
  const pdf::Dictionary* dictionary = nullptr;  ///< null for a page
  const pdf::Dictionary* resources = nullptr;   ///< never null then
};

struct MarkedContent {
  std::string tag;
  pdf::Dictionary properties;            ///< /ActualText, /MCID
  std::optional<pdf::Reference> object;  ///< that holds them, if it is one of the resources
  pdf::Span span;                        ///< of the operator that opened it, with its operands
};

/// An operator that was met, before it takes effect.
struct Operation {
  const Stream& stream;
  std::string_view name;  ///< "BI" stands for a whole inline picture
  std::span<const lexer::Token> operands;
  pdf::Span span;  ///< with its operands
  const GraphicsState& state;
  std::span<const MarkedContent> marks;  ///< those open around it in this stream

  std::string_view text() const { return stream.content.substr(span.start, span.size()); }
  /// The beginning of an inline picture without an end, which takes in all that follows.
  bool is_endless_picture() const {
    return name == "I" && stream.content.substr(0, span.end).ends_with("BI");
  }
};

/// One letter of a text operator.
struct Glyph {
  ShownFont::Code code;
  uint32_t operand;  ///< the string that it stands in
  uint32_t byte;     ///< and where in its decoded bytes
  double at;         ///< where the pen is, along the line, in text space
  double advance;    ///< what the letter alone moves it by,
  double spacing;    ///< and what the space between letters and words adds
};

/// "Tj", "TJ", "'" or "\"".
struct ShownText {
  const Operation& operation;  ///< its state already has what the operator itself sets
  Matrix matrix;               ///< from text space, with the pen at the line's start, to the page
  std::vector<Glyph> glyphs;
  double end = 0;          ///< where the pen is afterwards
  bool continues = false;  ///< it begins where the text before it ended

  /// Where a letter stands: for horizontal text its left end on the base line.
  Place origin(const Glyph& glyph) const;
  /// From its left end to its right one, and from the font's lower edge to its upper one, as a box
  /// of text space: `matrix` takes it to the page.
  pdf::Rect box(const Glyph& glyph) const;
};

struct PathPart {
  char operation;               ///< 'm', 'l', 'c' (with its control points) or 'h'
  std::array<Place, 3> points;  ///< on the page
};

/// A path where it is painted or ends.
struct Path {
  const Operation& operation;
  std::span<const PathPart> parts;
  std::span<const pdf::Span> construction;  ///< the operators that built it
  bool clips = false;                       ///< what follows is cut to it
  bool is_filled() const;
  bool is_stroked() const;
  pdf::Rect box() const;  ///< without the width of its line
};

/// A picture, which fills the unit square of `operation.state.matrix`.
struct Picture {
  const Operation& operation;
  std::optional<pdf::Reference> object;  ///< none: it stands in the content itself
};

class Visitor {
 public:
  virtual ~Visitor() = default;

  /// Before a stream is read; false leaves it out. Patterns, letters and masks are of interest only
  /// to who looks for all that a page uses.
  virtual bool enter(const Stream& stream) {
    return stream.kind == Stream::Kind::Page || stream.kind == Stream::Kind::Form;
  }
  virtual void begin(const Stream&) {}  ///< its content is known now
  virtual void end(const Stream&) {}

  /// Every operator, also those that the functions below tell more about; they come right behind.
  virtual void operation(const Operation&) {}
  virtual void text(const ShownText&) {}
  virtual void path(const Path&) {}
  virtual void picture(const Picture&) {}
  /// Broken or unknown content that draws nothing, and texts in no font. Other readers may make
  /// something of it.
  virtual void unread(const Stream&, const pdf::Span&) {}
};

/// How much of a page was understood.
enum class Outcome : uint8_t {
  Complete,
  Doubtful,  ///< something made no sense, or a stream could not be read
  Stopped,   ///< forms in forms go on without end, or nearly so: some were left out
};

/// Reads fonts and forms once for all pages. A walk belongs to one thread, as its reader does.
class Walk {
 public:
  explicit Walk(const pdf::Reader& reader) : reader_(&reader) {}

  Outcome page(pdf::Reference page, Visitor& visitor);
  /// A form by itself, the appearance of a note for example. `matrix` leads from the space around
  /// it to the page's; its own /Matrix is added here.
  Outcome form(pdf::Reference form, const Matrix& matrix, Visitor& visitor);

  /// What draws a letter of a Type 3 font, of size 1.
  Outcome letter(const ShownFont& font, pdf::Reference program, Visitor& visitor);

  const pdf::Reader& reader() const { return *reader_; }

 private:
  friend class StreamWalk;
  struct Loaded {
    pdf::FetchedObject object;
    pdf::SourceBytes content;
    std::optional<pdf::Dictionary> resources;
  };
  Outcome outcome() const;
  std::shared_ptr<const Loaded> load(pdf::Reference id);
  std::shared_ptr<const ShownFont> font(const pdf::Object& value);

  const pdf::Reader* reader_;
  std::map<pdf::Reference, std::shared_ptr<const Loaded>> streams_;
  size_t kept_bytes_ = 0;
  std::map<pdf::Reference, std::shared_ptr<const ShownFont>> fonts_;
  uint64_t bytes_left_ = 0;
  bool doubtful_ = false;
  bool stopped_ = false;
};

/// A page's streams as one, as readers take them; each ends with a line feed.
struct PageContent {
  std::string bytes;
  pdf::Dictionary resources;  ///< its own or inherited
  bool complete = true;       ///< false: a stream could not be read
};
PageContent page_content(const pdf::Reader& reader, pdf::Reference page);

}  // namespace pdf_editor::content::walk
