/*
 * Builds appearance streams for PDF annotations that have none, from entries such as Rect, C,
 * Vertices and Contents. LookWriter turns one annotation dictionary into a Look: content operators
 * in page coordinates, and the box that they cover. draw_undrawn_comments pairs the annotations of
 * a loaded PDFium page with those of the program's own reader by their index in Annots, and sets
 * the looks in PDFium. write_undrawn_comments instead adds a form object for each look to an
 * incremental update and rewrites AP and Rect. The operators name two resources, GS and
 * CommentText, which the form written there has to define.
 */
#include "pdf_engine/engine/undrawn_comments.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/acroform/default_appearance.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::engine {

using pdf::Dictionary;
using pdf::Object;
using pdf::Reader;
using pdf::acroform::Colour;
using pdf::write::fmt_number;

namespace {

// The same nine subtypes that is_left_out knows by number. The two lists have to agree, or the
// page on screen and the written file would differ in which comments they show.
constexpr std::string_view left_out_names[] = {
    "Text", "FreeText", "Line", "Polygon", "PolyLine", "Stamp", "Caret", "Ink", "FileAttachment"};

// An annotation that brings an AP of its own keeps it, whatever its subtype.
bool is_left_out(FPDF_ANNOTATION annotation) {
  // The numbers are those of PDFium's FPDF_ANNOT_ constants, so they must not be renumbered.
  enum Subtype {
    Text = 1,
    FreeText = 3,
    Line = 4,
    Polygon = 7,
    PolyLine = 8,
    Stamp = 13,
    Caret = 14,
    Ink = 15,
    FileAttachment = 17
  };
  constexpr int left_out[] = {Text,  FreeText, Line, Polygon,       PolyLine,
                              Stamp, Caret,    Ink,  FileAttachment};
  const int subtype = pdfium.FPDFAnnot_GetSubtype(annotation);
  return std::ranges::find(left_out, subtype) != std::end(left_out) &&
         !pdfium.FPDFAnnot_HasKey(annotation, "AP");
}

// The outline of these two follows from Rect, so write_shape needs no list of points for them.
bool is_shape(const Object& subtype) {
  return subtype.is_name("Square") || subtype.is_name("Circle");
}

// These four take their place from QuadPoints, which can hold several quadrilaterals, such as one
// for each line of text.
bool is_marked_text(const Object& subtype) {
  return subtype.is_name("Highlight") || subtype.is_name("Underline") ||
         subtype.is_name("StrikeOut") || subtype.is_name("Squiggly");
}

// When the content is empty, both callers leave the annotation as it was. A content of nothing but
// "/GS gs " is not empty: it gives an appearance that paints nothing.
struct Look {
  std::string content;
  // The box starts inside out, so that the first point sets all four sides through min and max. As
  // long as left is greater than right, nothing has gone through point(), and the annotation's
  // Rect stays in use.
  pdf::Box box{INFINITY, INFINITY, -INFINITY, -INFINITY};  ///< empty: the comment's own
};

/// Draws one comment in the page's own space.
class LookWriter {
 public:
  // Keeps references to both arguments, so the reader and the dictionary have to outlive the
  // writer.
  LookWriter(const Reader& reader, const Dictionary& annotation)
      : reader_(reader), annotation_(annotation) {}

  // Subtypes with a drawing of their own are handled first and return early; the others share the
  // colours, the width and the paint operator set further down. The result is moved out of look_,
  // so a writer serves for one call.
  Look write() {
    const Object subtype = reader_.resolve(annotation_, "Subtype");
    const auto colour = this->colour("C");
    // PDFium keeps the opacity there.
    look_.content = "/GS gs ";
    if (subtype.is_name("FreeText")) {
      write_text(colour);
      return std::move(look_);
    }
    if (subtype.is_name("FileAttachment")) {
      write_paper_clip(colour.value_or(Colour()));
      return std::move(look_);
    }
    if (subtype.is_name("Text")) {
      // A reply keeps the bare "/GS gs " as its content and so still gets an appearance, if an
      // invisible one.
      if (!annotation_.find("IRT"))  // an answer shows no sheet over the note's own
        write_note(colour.value_or(Colour::rgb({1, 0.85f, 0.2f})));
      return std::move(look_);
    }
    if (subtype.is_name("Stamp")) {
      write_stamp(colour.value_or(Colour::rgb({0.75f, 0.1f, 0.1f})));
      return std::move(look_);
    }
    if (is_marked_text(subtype)) {
      write_marked_text(subtype, colour.value_or(Colour()));
      return std::move(look_);
    }
    if (subtype.is_name("Caret")) {
      write_caret(colour.value_or(Colour()));
      return std::move(look_);
    }
    const Colour line = colour.value_or(Colour());
    const auto inside = this->colour("IC");
    const bool is_area = is_shape(subtype) || subtype.is_name("Polygon");
    // Without a width there is no stroke, and an area is then visible only by its filling. Lines
    // and ink have no filling, so a width of 0 leaves nothing of them and the Look stays empty.
    if (!(width_ > 0) && !(is_area && inside)) return {};
    // In PDF, "s" closes and strokes a path, "b" closes, fills and strokes it, and "f" only fills
    // it. With an IC colour, a width of 2 gives "b" and a width of 0 gives "f"; without IC it is
    // "s".
    const std::string_view paint = !inside ? "s" : width_ > 0 ? "b" : "f";
    look_.content += fmt::format("{} {} {} w 1 J 1 j ", line.stroke(), inside.value_or(line).fill(),
                                 fmt_number(width_));
    // Each element of InkList is a path of its own. Drawn as one, the strokes would be joined
    // where the pen was lifted.
    if (subtype.is_name("Ink")) {
      const Object strokes = reader_.resolve(annotation_, "InkList");
      if (strokes.array())
        for (const pdf::Spanned& stroke : *strokes.array())
          draw(pdf::read_numbers(reader_, stroke.value).value_or(Numbers()), "S");
    } else if (is_shape(subtype)) {
      write_shape(subtype.is_name("Circle"), paint);
    } else if (subtype.is_name("Polygon")) {
      draw(numbers("Vertices"), paint);
    } else {
      // The line itself is stroked open with "S". Its ends take the chosen paint operator, so that
      // closed arrow heads and the like are filled with the IC colour.
      const auto points = numbers(subtype.is_name("Line") ? "L" : "Vertices");
      draw(points, "S");
      draw_ends(points, paint);
    }
    return std::move(look_);
  }

 private:
  using Numbers = std::vector<double>;

  // A missing or unreadable entry becomes an empty list, for which draw() writes nothing.
  Numbers numbers(std::string_view key) const {
    const Object* value = annotation_.get(key);
    return value ? pdf::read_numbers(reader_, *value).value_or(Numbers()) : Numbers();
  }
  std::optional<Colour> colour(std::string_view key) const {
    const Numbers written = numbers(key);
    return Colour::of(std::vector<float>(written.begin(), written.end()));
  }
  // BS goes before Border, and the third number of Border is the width. A Border of [0 0 3] gives
  // 3, but with a BS that has no W the answer is 1, whatever Border says. Without either it is 1
  // too.
  double line_width() const {
    const Object style = reader_.resolve(annotation_, "BS");
    if (style.dictionary()) return reader_.resolve(*style.dictionary(), "W").number().value_or(1);
    const Object border = reader_.resolve(annotation_, "Border");
    if (!border.array() || border.array()->size() < 3) return 1;
    return reader_.resolve((*border.array())[2].value).number().value_or(1);
  }

  // Every path goes through here, so that the box grows with what is drawn. The margin leaves room
  // for the stroke, which stands out by half its width: with a width of 2, the point (10, 20)
  // makes the box reach from (7, 17) to (13, 23). The box becomes the form's BBox, which clips, so
  // a smaller margin could cut off thick lines.
  void point(double x, double y, std::string_view operation) {
    look_.content += fmt::format("{} {} {} ", fmt_number(x), fmt_number(y), operation);
    const double around = 1 + width_;
    look_.box = {std::min(look_.box[0], x - around), std::min(look_.box[1], y - around),
                 std::max(look_.box[2], x + around), std::max(look_.box[3], y + around)};
  }
  // Takes x and y in turn; an odd number at the end is ignored. The first pair becomes "m", the
  // later ones "l", and the operator in `paint` ends the path.
  void draw(const Numbers& points, std::string_view paint) {
    if (points.size() < 2) return;
    for (size_t i = 0; i + 1 < points.size(); i += 2)
      point(points[i], points[i + 1], i ? "l" : "m");
    // A single point gets a line to itself. With the round caps set by "1 J", a stroke without
    // length shows as a dot, so a tap of the pen is not lost.
    if (points.size() < 4) point(points[0], points[1], "l");
    look_.content += fmt::format("{} ", paint);
  }

  void draw_ends(const Numbers& points, std::string_view paint) {
    const Object ends = reader_.resolve(annotation_, "LE");
    // Rounded down to whole pairs: of 5 numbers, 4 count. Below two points there is no neighbour
    // that could tell the direction of an end.
    const size_t last = points.size() / 2 * 2;
    if (!ends.array() || ends.array()->size() != 2 || last < 4) return;
    const auto draw_at = [&](size_t end, double x, double y, double from_x, double from_y) {
      const Object style = reader_.resolve((*ends.array())[end].value);
      if (style.name()) draw_end(*style.name(), {x, y, from_x, from_y}, paint);
    };
    // Each end is given with the point next to it, not with the far end, so that an arrow head on
    // a bent line follows the last piece of it.
    draw_at(0, points[0], points[1], points[2], points[3]);
    draw_at(1, points[last - 2], points[last - 1], points[last - 4], points[last - 3]);
  }

  /// `line` leads from the end to the point before it.
  void draw_end(std::string_view style, const std::array<double, 4>& line, std::string_view paint) {
    const auto& [x, y, from_x, from_y] = line;
    // The lower limit keeps the division below from being one by zero when both points are the
    // same.
    const double length = std::max(std::hypot(from_x - x, from_y - y), 0.001);
    // Ends grow with the line but are not longer than the piece they stand on. A width of 1 on a
    // long line gives a size of 10 and a half of 4; on a piece of length 5, the size is 5.
    const double size = std::min(4 * width_ + 6, length), half = 0.4 * size;
    // ROpenArrow and RClosedArrow are the same shapes turned round: both axes are negated, so the
    // head points back along the line.
    const double turned = style.starts_with('R') ? -1 : 1;
    const double dx = turned * (from_x - x) / length, dy = turned * (from_y - y) / length;
    // Along the line, and to its side.
    const auto draw_shape = [&](const Numbers& shape, std::string_view how) {
      // Shapes are given for a line that leads to the right from its end, and are turned here by
      // the direction (dx, dy). For a line that leads straight up, dx is 0 and dy is 1, so (10, 4)
      // lands at (x - 4, y + 10).
      Numbers points;
      for (size_t i = 0; i + 1 < shape.size(); i += 2)
        points.insert(points.end(), {x + shape[i] * dx - shape[i + 1] * dy,
                                     y + shape[i] * dy + shape[i + 1] * dx});
      draw(points, how);
    };
    // Comparing the end of the name catches the R variants too. "S" leaves the open arrow open,
    // while the closed one gets its third side from the paint operator.
    if (style.ends_with("OpenArrow")) draw_shape({size, half, 0, 0, size, -half}, "S");
    if (style.ends_with("ClosedArrow")) draw_shape({0, 0, size, half, size, -half}, paint);
    if (style == "Butt") draw_shape({0, half, 0, -half}, "S");
    if (style == "Slash") draw_shape({-half / 2, half, half / 2, -half}, "S");
    if (style == "Diamond") draw_shape({half, 0, 0, half, -half, 0, 0, -half}, paint);
    // The corners of a square lie 0.7 of `half` away on both axes, so about `half` from the
    // middle, as far out as the tips of the diamond.
    const double near = 0.7 * half;
    if (style == "Square") draw_shape({near, near, -near, near, -near, -near, near, -near}, paint);
    if (style == "Circle") {
      Numbers round;
      // draw() knows straight lines only, so the circle is a polygon of 24 corners, 15 degrees
      // apart.
      for (int i = 0; i < 24; ++i)
        round.insert(round.end(), {near * std::cos(i * M_PI / 12), near * std::sin(i * M_PI / 12)});
      draw_shape(round, paint);
    }
  }

  void write_shape(bool is_round, std::string_view paint) {
    const auto rect = pdf::read_box(reader_, reader_.resolve(annotation_, "Rect"));
    if (!rect) return;
    // A dash pattern counts only when the style S is D. Otherwise the array stays empty and the
    // outline is solid.
    const Object style = reader_.resolve(annotation_, "BS");
    const Object dashes =
        style.dictionary() && reader_.resolve(*style.dictionary(), "S").is_name("D")
            ? reader_.resolve(*style.dictionary(), "D")
            : Object();
    if (dashes.array()) {
      // Flat caps keep the dashes as long as they are written; round ones would add half a width
      // at both ends and fill small gaps. The clamp keeps out zeros and negative lengths, since
      // PDF does not allow a negative dash or a pattern of zeros only.
      look_.content += "0 J [";
      for (const double dash : pdf::read_numbers(reader_, dashes).value_or(Numbers()))
        look_.content += fmt_number(std::clamp(dash, 0.1, 1000.0)) + " ";
      look_.content += "] 0 d ";
    }
    const double x = ((*rect)[0] + (*rect)[2]) / 2, y = ((*rect)[1] + (*rect)[3]) / 2;
    // The outline is drawn half a width inside Rect, so that the outer edge of the stroke meets
    // it. For a Rect from 0 to 100 and a width of 4, the middle is 50 and `half` is 48: the line
    // runs at 98 and its edge at 100. A stroke wider than the Rect leaves 0, not a negative size.
    const double half = std::max((std::abs((*rect)[2] - (*rect)[0]) - width_) / 2, 0.0);
    const double high = std::max((std::abs((*rect)[3] - (*rect)[1]) - width_) / 2, 0.0);
    // Mitred joins replace the round ones set in write(), so rectangles keep sharp corners.
    look_.content += "0 j ";
    Numbers points;
    if (is_round)  // from the top, as PDFium does: dashes stay where they are
      for (int i = 0; i < 72; ++i)
        points.insert(points.end(),
                      {x + half * std::sin(i * M_PI / 36), y + high * std::cos(i * M_PI / 36)});
    else
      points = {x - half, y - high, x + half, y - high, x + half, y + high, x - half, y + high};
    draw(points, paint);
  }

  /// Between two lines, each given by its ends.
  static Numbers zigzag(const Numbers& upper, const Numbers& lower, double step) {
    const double length = std::hypot(upper[2] - upper[0], upper[3] - upper[1]);
    // The test of the length comes before the cast, so that no huge value or NaN is turned into an
    // int; such a line gets one step. A length of 50 and a step of 1.5 give 33 steps, hence 34
    // points.
    const int steps = length < 1e5 ? static_cast<int>(std::clamp(length / step, 1.0, 2000.0)) : 1;
    Numbers points;
    for (int i = 0; i <= steps; ++i) {
      // Even points lie on the lower line and odd ones on the upper, so the zigzag begins below.
      const Numbers& on = i % 2 ? upper : lower;
      const double part = static_cast<double>(i) / steps;
      points.insert(points.end(), {on[0] + part * (on[2] - on[0]), on[1] + part * (on[3] - on[1])});
    }
    return points;
  }

  void write_marked_text(const Object& subtype, const Colour& colour) {
    const Numbers corners = numbers("QuadPoints");
    // Once the content is this long, no further quadrilateral is begun, however many QuadPoints
    // has. The one in progress is still finished.
    constexpr size_t longest = 1'000'000;
    for (size_t i = 0; i + 7 < corners.size() && look_.content.size() < longest; i += 8) {
      // The upper two, then the lower two.
      const double* at = &corners[i];
      // Measured along the left edge, from the upper to the lower corner, so it holds for turned
      // text as well.
      const double height = std::hypot(at[4] - at[0], at[5] - at[1]);
      // Gives the two ends of a line across the quadrilateral, with 0 at the upper edge and 1 at
      // the lower. Between y = 112 and y = 100, 0.5 runs at 106 and 0.93 at 100.84.
      const auto along = [&](double from_top) {
        const auto between = [&](size_t above) {
          return at[above] + from_top * (at[above + 4] - at[above]);
        };
        return Numbers{between(0), between(1), between(2), between(3)};
      };
      // The stroke follows the height of the text and not the annotation's border: a height of 12
      // gives 0.75, and anything below 8 gives 0.5.
      look_.content += fmt::format("{} {} {} w 0 J ", colour.fill(), colour.stroke(),
                                   fmt_number(std::max(height / 16, 0.5)));
      // The lower corners come in the order left, right, so they are swapped to go round the
      // outline. In the written order the path would cross itself like a bow tie.
      if (subtype.is_name("Highlight"))
        draw({at[0], at[1], at[2], at[3], at[6], at[7], at[4], at[5]}, "f");
      else if (subtype.is_name("Squiggly"))
        draw(zigzag(along(0.88), along(0.98), std::max(height / 8, 0.5)), "S");
      else
        draw(along(subtype.is_name("StrikeOut") ? 0.5 : 0.93), "S");
    }
  }

  /// A small sheet with some lines, always as large: at the place's upper left corner.
  void write_note(const Colour& colour) {
    const auto rect = pdf::read_box(reader_, reader_.resolve(annotation_, "Rect"));
    if (!rect) return;
    // Rect may name any two opposite corners, so the sides are sorted before the upper left one is
    // taken.
    const double left = std::min((*rect)[0], (*rect)[2]), top = std::max((*rect)[1], (*rect)[3]);
    // Shapes are given from the upper left corner with y going down, against the direction of
    // PDF's axis. Their size does not depend on Rect.
    const auto at = [&](const Numbers& shape) {
      Numbers points;
      for (size_t i = 0; i + 1 < shape.size(); i += 2)
        points.insert(points.end(), {left + shape[i], top - shape[i + 1]});
      return points;
    };
    look_.content += colour.fill() + " 0.2 G 0.8 w 1 j ";
    // A sheet whose lower right corner is cut off; the next path draws the fold there, and the
    // last two are lines of writing.
    draw(at({1, 1, 19, 1, 19, 13, 13, 19, 1, 19}), "b");
    draw(at({19, 13, 13, 13, 13, 19}), "S");
    draw(at({4, 6, 16, 6}), "S");
    draw(at({4, 10, 12, 10}), "S");
  }

  /// Its name in a frame: "NotApproved" says "NOT APPROVED".
  void write_stamp(const Colour& colour) {
    const auto rect = pdf::read_box(reader_, reader_.resolve(annotation_, "Rect"));
    if (!rect) return;
    const double left = std::min((*rect)[0], (*rect)[2]), right = std::max((*rect)[0], (*rect)[2]);
    const double bottom = std::min((*rect)[1], (*rect)[3]), top = std::max((*rect)[1], (*rect)[3]);
    // The frame is a fifteenth of the height but at most 2: a stamp 15 high gets 1, one 60 high
    // gets 2.
    const double width = right - left, height = top - bottom, edge = std::min(height / 15, 2.0);
    const Object name = reader_.resolve(annotation_, "Name");
    std::string words;
    // A blank goes before each capital but a leading one, small letters become capitals, and "#"
    // is dropped. Without a Name the stamp says "DRAFT".
    for (const char c : name.name() ? *name.name() : "Draft") {
      const bool is_capital = c >= 'A' && c <= 'Z', is_small = c >= 'a' && c <= 'z';
      if (is_capital && !words.empty()) words += ' ';
      if (c != '#') words += is_small ? static_cast<char>(c - 'a' + 'A') : c;
    }
    // The frame is written directly and not through point(). The box so stays inside out, and the
    // annotation keeps its own Rect.
    look_.content +=
        fmt::format("{} {} {} w {} {} {} {} re S ", colour.stroke(), colour.fill(),
                    fmt_number(edge), fmt_number(left + edge), fmt_number(bottom + edge),
                    fmt_number(width - 2 * edge), fmt_number(height - 2 * edge));
    auto font = pdf::fonts::AppearanceFont::choose_built_in({}, words);
    // The width of the words at size 1, by which the size below is found. It is a divisor, so
    // without a positive width, or with a font that would have to be embedded, the stamp keeps
    // only its frame.
    const double unit = font.text_width(words, 1);
    if (font.is_embedded() || !(unit > 0)) return;
    // The smaller of two limits. At a width of 200, a height of 40 and a `unit` of 8, the height
    // allows 28 but the width 21.25; the words are then 170 wide and begin 15 from the left. For
    // the vertical middle, capitals count as 0.72 of the size.
    const double size = std::min(0.7 * height, 0.85 * width / unit);
    look_.content +=
        fmt::format("BT /CommentText {} Tf {} {} Td {} Tj ET ", fmt_number(size),
                    fmt_number(left + (width - unit * size) / 2),
                    fmt_number(bottom + (height - 0.72 * size) / 2), font.encode(words));
  }

  void write_paper_clip(const Colour& colour) {
    const auto rect = pdf::read_box(reader_, reader_.resolve(annotation_, "Rect"));
    if (!rect) return;
    look_.content += colour.stroke() + " 1.5 w 1 J 1 j ";
    Numbers points;
    // Parts of Rect's width and height, so the clip stretches with it. In a Rect of [10 20 30 60],
    // the first point lands at (23, 48).
    for (const auto& [x, y] : {std::pair(0.65, 0.7),
                               {0.65, 0.3},
                               {0.5, 0.2},
                               {0.35, 0.3},
                               {0.35, 0.8},
                               {0.55, 0.95},
                               {0.8, 0.8},
                               {0.8, 0.25},
                               {0.5, 0.05},
                               {0.2, 0.25},
                               {0.2, 0.7}})
      points.insert(points.end(), {(*rect)[0] + x * ((*rect)[2] - (*rect)[0]),
                                   (*rect)[1] + y * ((*rect)[3] - (*rect)[1])});
    draw(points, "S");
  }

  /// Where words are to be inserted.
  void write_caret(const Colour& colour) {
    const auto rect = pdf::read_box(reader_, reader_.resolve(annotation_, "Rect"));
    if (!rect) return;
    const auto& [left, bottom, right, top] = *rect;
    look_.content += colour.fill() + " ";
    const double middle = (left + right) / 2;
    // An arrow head that points up, with a notch in its base at 0.4 of the height.
    draw({left, bottom, middle, top, right, bottom, middle, bottom + 0.4 * (top - bottom)}, "f");
  }

  // For this subtype, C is the background; the border and the letters take their colour from DA.
  // Like the stamp, it bypasses point() and so keeps the annotation's Rect.
  void write_text(const std::optional<Colour>& fill) {
    const auto rect = pdf::read_box(reader_, reader_.resolve(annotation_, "Rect"));
    if (!rect) return;
    const double left = std::min((*rect)[0], (*rect)[2]), right = std::max((*rect)[0], (*rect)[2]);
    const double bottom = std::min((*rect)[1], (*rect)[3]), top = std::max((*rect)[1], (*rect)[3]);
    const Object written = reader_.resolve(annotation_, "DA");
    auto style = pdf::acroform::DefaultAppearance::parse(written.string() ? *written.string() : "");
    // A size of 0, or one that is not a number, cannot be set in lines, so 12 stands in for it.
    if (!(style.size > 0)) style.size = 12;
    const auto box = [&](double inset) {
      return fmt::format("{} {} {} {} re ", fmt_number(left + inset), fmt_number(bottom + inset),
                         fmt_number(right - left - 2 * inset),
                         fmt_number(top - bottom - 2 * inset));
    };
    if (fill) look_.content += fill->fill() + " " + box(0) + "f ";
    // Half a width inwards, so that the border's outer edge lies on Rect.
    if (width_ > 0)
      look_.content +=
          fmt::format("{} {} w {}S ", style.colour.stroke(), fmt_number(width_), box(width_ / 2));

    const Object contents = reader_.resolve(annotation_, "Contents");
    const std::string text = contents.string() ? pdf::decode_text_string(*contents.string()) : "";
    auto font = pdf::fonts::AppearanceFont::choose_built_in({}, text);
    // A name that the page lacks is Helvetica for PDFium. There is no way to bring another font.
    if (font.is_embedded()) return;
    const double margin = 2 + width_;
    const auto alignment = reader_.resolve(annotation_, "Q").integer().value_or(0);
    // The first baseline. With a top of 100, a width of 1 and a size of 12, the margin is 3 and
    // the line stands at 85.6; the next one is 14.4 lower.
    double y = top - margin - 0.95 * style.size;
    for (const std::string& line :
         font.wrap(text, style.size, static_cast<float>(right - left - 2 * margin))) {
      // What the line leaves free goes to its left: half of it when Q is 1, which centres, and the
      // whole when Q is 2, which aligns right. A line wider than the box would get a negative
      // indent, so it begins at the margin instead.
      const double free = right - left - 2 * margin - font.text_width(line, style.size);
      const double indent = alignment == 1 ? free / 2 : alignment == 2 ? free : 0;
      look_.content +=
          fmt::format("BT {} /CommentText {} Tf {} {} Td {} Tj ET ", style.colour.fill(),
                      fmt_number(style.size), fmt_number(left + margin + std::max(indent, 0.0)),
                      fmt_number(y), font.encode(line));
      y -= 1.2 * style.size;
    }
  }

  // These two must stay in front of width_: members are initialised in the order of their
  // declaration, and line_width() reads both.
  const Reader& reader_;
  const Dictionary& annotation_;
  const double width_ = std::clamp(line_width(), 0.0, 100.0);
  Look look_;
};

void give_look(FPDF_ANNOTATION annotation, const Look& look) {
  const auto& [left, bottom, right, top] = look.box;
  if (left < right) {
    // FS_RECTF has the top before the bottom, unlike pdf::Box, so the values change places here.
    const FS_RECTF rect{static_cast<float>(left), static_cast<float>(top),
                        static_cast<float>(right), static_cast<float>(bottom)};
    pdfium.FPDFAnnot_SetRect(annotation, &rect);
  }
  std::vector<FPDF_WCHAR> content(look.content.begin(), look.content.end());
  // FPDFAnnot_SetAP takes a wide string that ends at a zero, not a length.
  content.push_back(0);
  constexpr int at_rest = 0;
  pdfium.FPDFAnnot_SetAP(annotation, at_rest, content.data());
}

}  // namespace

void write_undrawn_comments(pdf::update::IncrementalUpdate& update, pdf::Reference page) {
  const Reader& reader = update.reader();
  const auto holder = reader.get_object(page);
  const Object list =
      holder && holder->dictionary() ? reader.resolve(*holder->dictionary(), "Annots") : Object();
  if (!list.array()) return;
  for (const pdf::Spanned& element : *list.array()) {
    const auto annotation = reader.resolve_dictionary(element.value);
    // An entry that stands directly in the Annots array is passed over, because the update
    // addresses an object by its reference.
    if (!element.value.reference() || !annotation || annotation->find("AP")) continue;
    const Object subtype = reader.resolve(*annotation, "Subtype");
    const bool is_drawn_here = is_marked_text(subtype) || is_shape(subtype) ||
                               std::ranges::any_of(left_out_names, [&](std::string_view name) {
                                 return subtype.is_name(name);
                               });
    const auto rect = pdf::read_box(reader, reader.resolve(*annotation, "Rect"));
    if (!is_drawn_here || !rect) continue;
    const Look look = LookWriter(reader, *annotation).write();
    if (look.content.empty()) continue;
    // Content drawn by point() brings its own box, which may reach beyond the old Rect. Stamps and
    // texts fall back to Rect.
    const pdf::Box& box = look.box[0] < look.box[2] ? look.box : *rect;
    // The same box becomes BBox and Rect. A viewer fits the BBox into Rect, so with equal boxes
    // nothing is moved or scaled, and content in page coordinates lands where it was meant.
    const std::string place = fmt::format("[{} {} {} {}]", fmt_number(box[0]), fmt_number(box[1]),
                                          fmt_number(box[2]), fmt_number(box[3]));
    // The opacity goes into the form's graphics state GS, which the content selects first. Without
    // CA it is 1.
    const std::string opacity =
        fmt_number(std::clamp(reader.resolve(*annotation, "CA").number().value_or(1), 0.0, 1.0));
    // Font and encoding have to match what LookWriter measured and encoded with a built-in font.
    // Multiply lets the text under a highlight show through; with Normal, an opaque one would
    // cover it.
    const pdf::Reference form = update.add_stream(
        fmt::format("/Type /XObject /Subtype /Form /BBox {} /Resources << /ExtGState << /GS << /ca "
                    "{} /CA {} /BM /{} >> >> /Font << /CommentText << /Type /Font /Subtype /Type1 "
                    "/BaseFont /Helvetica /Encoding /WinAnsiEncoding >> >> >>",
                    place, opacity, opacity, subtype.is_name("Highlight") ? "Multiply" : "Normal"),
        pdf::SourceBytes::own(look.content));
    const pdf::Reference id = *element.value.reference();
    update.set_value(id, {"AP"}, fmt::format("<< /N {} >>", pdf::write::write_reference(form)));
    update.set_value(id, {"Rect"}, place);
  }
}

void draw_undrawn_comments(FPDF_PAGE page, const EngineDocument& document, uint32_t engine_page) {
  std::shared_ptr<const ReadFile> file;
  const Reader* reader = nullptr;
  Object list;
  const int count = pdfium.FPDFPage_GetAnnotCount(page);
  for (int i = 0; i < count; ++i) {
    PdfiumAnnotation annotation(pdfium.FPDFPage_GetAnnot(page, i));
    if (!annotation || !is_left_out(annotation.get())) continue;
    // The file is read when the first undrawn comment turns up, so pages without any cost no
    // parsing. The shared pointer in `file` keeps the reader alive that `reader` points to.
    if (!reader) {
      file = document.file;
      // The reader kept with the document serves only while it is over the same bytes. Otherwise
      // the present bytes are opened again, and if that fails, the page stays as PDFium has it.
      if (!file || !file->reader.data().is_same(document.bytes)) {  // changed since
        auto opened = Reader::open(document.bytes, {.password = document.password.value_or("")});
        auto tree = opened ? pdf::read_page_tree(*opened)
                           : Result<pdf::PageTree, pdf::ReadError>(pdf::PageTree());
        if (!opened || !tree) return;
        file = std::make_shared<ReadFile>(std::move(*opened), std::move(*tree));
      }
      reader = &file->reader;
      const pdf::PageTree& tree = file->pages;
      if (engine_page >= tree.pages.size()) return;
      const auto holder = reader->get_object(tree.pages[engine_page].page);
      if (!holder || !holder->dictionary()) return;
      list = reader->resolve(*holder->dictionary(), "Annots");
    }
    const auto index = static_cast<size_t>(i);
    // PDFium counts annotations by their place in Annots, so the same index finds the dictionary.
    // When the array is shorter than that, the two no longer match and the rest is left alone.
    if (!list.array() || index >= list.array()->size()) return;
    const auto written = reader->resolve_dictionary((*list.array())[index].value);
    const Look look = written ? LookWriter(*reader, *written).write() : Look();
    if (!look.content.empty()) give_look(annotation.get(), look);
  }
}

}  // namespace pdf_editor::engine
