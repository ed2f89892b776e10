/*
 * Loads glyphs through FreeType with hinting at a fixed size and records their outlines as
 * LetterShapes. open accepts only files with a TrueType signature and keeps the bytes, library and
 * face together in State. glyph loads one glyph into the face and lets FreeType call the functions
 * of Drawing for each piece of its outline. The advance is not filled in.
 */
#include "pdf_engine/fonts/hinted_letters.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

namespace pdf_editor::pdf::fonts {
namespace {

using Kind = LetterShape::Step::Kind;
constexpr int dots = 64;

// Receives the outline piece by piece. The functions return 0 because any other value makes
// FreeType stop.
struct Drawing {
  LetterShape shape;
  LetterShape::Point pen;

  static LetterShape::Point point(const FT_Vector* at) {
    // FreeType counts in 64ths of a dot, and the font's size is 64 dots, so 4096 units make 1: a
    // coordinate of 2048 becomes 0.5.
    constexpr float unit = 64 * dots;
    return {static_cast<float>(at->x) / unit, static_cast<float>(at->y) / unit};
  }
  void add(Kind kind, std::array<LetterShape::Point, 3> points, LetterShape::Point end) {
    shape.steps.push_back({kind, points});
    pen = end;
  }
  static int move(const FT_Vector* to, void* data) {
    auto& it = *static_cast<Drawing*>(data);
    // FreeType does not report the end of a contour, so the next move closes the one before. At
    // the first move there is nothing to close.
    it.close();
    it.add(Kind::Move, {point(to)}, point(to));
    return 0;
  }
  static int line(const FT_Vector* to, void* data) {
    static_cast<Drawing*>(data)->add(Kind::Line, {point(to)}, point(to));
    return 0;
  }
  /// Curves of the second degree become ones of the third.
  static int conic(const FT_Vector* control, const FT_Vector* to, void* data) {
    auto& it = *static_cast<Drawing*>(data);
    const LetterShape::Point middle = point(control), end = point(to);
    // Both new control points lie two thirds of the way from an end to the old one: for 0, 3, 6
    // they are at 2 and 4. The pen is the curve's start, so it must be read before add moves it.
    const auto between = [&](LetterShape::Point from) {
      return LetterShape::Point{from.x + 2 * (middle.x - from.x) / 3,
                                from.y + 2 * (middle.y - from.y) / 3};
    };
    it.add(Kind::Curve, {between(it.pen), between(end), end}, end);
    return 0;
  }
  static int cubic(const FT_Vector* first, const FT_Vector* second, const FT_Vector* to,
                   void* data) {
    static_cast<Drawing*>(data)->add(Kind::Curve, {point(first), point(second), point(to)},
                                     point(to));
    return 0;
  }
  void close() {
    if (!shape.steps.empty()) shape.steps.push_back({Kind::Close});
  }
};

}  // namespace

struct HintedLetters::State {
  // FreeType does not copy the bytes of a memory face, so they have to outlive it. Members go only
  // after the destructor's body, which releases the face.
  SourceBytes file;  // which the face reads
  FT_Library library = nullptr;
  FT_Face face = nullptr;

  ~State() {
    // The face belongs to the library and goes first. Either may be null when open gave up
    // halfway.
    if (face) FT_Done_Face(face);
    if (library) FT_Done_FreeType(library);
  }
};

HintedLetters::HintedLetters(std::unique_ptr<State> state) : state_(std::move(state)) {}
HintedLetters::~HintedLetters() = default;

std::unique_ptr<HintedLetters> HintedLetters::open(const SourceBytes& file) {
  auto state = std::make_unique<State>(file);
  // Views the bytes of the state's own member, not the argument, because the face goes on reading
  // them.
  const std::string_view bytes = state->file;
  // The length is given since the signature begins with a zero byte, which would end a plain
  // literal.
  if (!bytes.starts_with(std::string_view("\0\1\0\0", 4)) && !bytes.starts_with("true"))
    return nullptr;
  // Each step needs the one before; at a failure the state's destructor frees what there is.
  if (FT_Init_FreeType(&state->library) != 0 ||
      FT_New_Memory_Face(state->library, reinterpret_cast<const FT_Byte*>(bytes.data()),
                         static_cast<FT_Long>(bytes.size()), 0, &state->face) != 0 ||
      FT_Set_Pixel_Sizes(state->face, 0, dots) != 0)
    return nullptr;
  return std::unique_ptr<HintedLetters>(new HintedLetters(std::move(state)));
}

LetterShape HintedLetters::glyph(uint32_t number) const {
  Drawing drawing;
  // Overwrites the face's only glyph slot, so calls on one object must not overlap, although the
  // method is const.
  if (FT_Load_Glyph(state_->face, number, FT_LOAD_NO_BITMAP) != 0 ||
      state_->face->glyph->format != FT_GLYPH_FORMAT_OUTLINE)
    return {};
  // The two zeros mean no shift and no offset, so coordinates arrive in the units that point
  // expects.
  const FT_Outline_Funcs functions{
      Drawing::move, Drawing::line, Drawing::conic, Drawing::cubic, 0, 0};
  if (FT_Outline_Decompose(&state_->face->glyph->outline, &functions, &drawing) != 0) return {};
  // No move follows the last contour, so it is closed here.
  drawing.close();
  return std::move(drawing.shape);
}

}  // namespace pdf_editor::pdf::fonts
