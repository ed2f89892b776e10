/*
 * Collects the level and upright straight lines that a page's paths draw, in the coordinates of
 * the given frame. Objects are walked depth first: a form hands its matrix down to the objects
 * inside it, and a path turns its points into the frame and passes pairs of neighbours on to be
 * judged as lines. The results go into one vector, which read_rulings owns and the reader only
 * refers to.
 */
#include "pdf_engine/export/ruling_reader.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace pdf_editor::exports {

using namespace engine;

namespace {

class RulingReader {
 public:
  RulingReader(const OwnPage& page, const PageTransform& transform, Frame frame,
               std::vector<Ruling>& rulings)
      : page_(page), transform_(transform), frame_(frame), rulings_(rulings) {}

  void page() {
    for (int i = 0; i < pdfium.FPDFPage_CountObjects(page_.page.get()); ++i)
      object(pdfium.FPDFPage_GetObject(page_.page.get(), i), {1, 0, 0, 1, 0, 0}, 0);
  }

 private:
  // Applies m first, then n. With m scaling by 2 and n moving by 10 to the right, x = 3 goes to 6
  // and then to 16.
  static FS_MATRIX multiply(const FS_MATRIX& m, const FS_MATRIX& n) {
    return {m.a * n.a + m.b * n.c, m.a * n.b + m.b * n.d,       m.c * n.a + m.d * n.c,
            m.c * n.b + m.d * n.d, m.e * n.a + m.f * n.c + n.e, m.e * n.b + m.f * n.d + n.f};
  }

  void object(FPDF_PAGEOBJECT object, const FS_MATRIX& around, int depth) {
    constexpr size_t enough = 100'000;  // of a drawing; no table has as many
    if (!object || rulings_.size() > enough || page_.looks.contains(object)) return;
    const int type = pdfium.FPDFPageObj_GetType(object);
    FS_MATRIX own{1, 0, 0, 1, 0, 0};
    if (type != FPDF_PAGEOBJ_FORM && type != FPDF_PAGEOBJ_PATH) return;
    pdfium.FPDFPageObj_GetMatrix(object, &own);
    const FS_MATRIX matrix = multiply(own, around);
    if (type == FPDF_PAGEOBJ_PATH) {
      path(object, matrix);
    } else if (depth < 8) {
      // Forms at depths 0 to 7 are opened, which bounds the recursion.
      for (int i = 0; i < pdfium.FPDFFormObj_CountObjects(object); ++i)
        this->object(pdfium.FPDFFormObj_GetObject(object, i), matrix, depth + 1);
    }
  }

  void path(FPDF_PAGEOBJECT path, const FS_MATRIX& matrix) {
    int fill = 0;
    FPDF_BOOL stroke = 0;
    if (!pdfium.FPDFPath_GetDrawMode(path, &fill, &stroke) || (!fill && !stroke)) return;
    constexpr int line_to = 0, move_to = 2;
    std::optional<Point> start, last;
    for (int i = 0; i < pdfium.FPDFPath_CountSegments(path); ++i) {
      FPDF_PATHSEGMENT segment = pdfium.FPDFPath_GetPathSegment(path, i);
      float x, y;
      if (!segment || !pdfium.FPDFPathSegment_GetPoint(segment, &x, &y)) continue;
      const Point at = frame_(shown(transform_, matrix.a * x + matrix.c * y + matrix.e,
                                    matrix.b * x + matrix.d * y + matrix.f));
      // The sum is infinite or NaN as soon as one coordinate is, so one test covers both.
      if (!std::isfinite(at.x + at.y)) continue;
      const int type = pdfium.FPDFPathSegment_GetType(segment);
      if (type == move_to) start = at;
      // Curves add nothing, but their points still move last, so a line after a curve starts at
      // the right place.
      if (type == line_to && last) add(*last, at);
      last = at;
      if (start && pdfium.FPDFPathSegment_GetClose(segment)) add(at, *start), last = start;
    }
  }

  void add(Point a, Point b) {
    const float across = std::abs(a.x - b.x), down = std::abs(a.y - b.y);
    // From (10, 50) to (200, 50.6) gives a horizontal ruling at 50.3 from 10 to 200. A thin filled
    // box gives two, one for each long side.
    if (across >= 3 && down <= 1)
      rulings_.push_back({(a.y + b.y) / 2, std::min(a.x, b.x), std::max(a.x, b.x), true});
    else if (down >= 3 && across <= 1)
      rulings_.push_back({(a.x + b.x) / 2, std::min(a.y, b.y), std::max(a.y, b.y), false});
  }

  const OwnPage& page_;
  const PageTransform& transform_;
  const Frame frame_;
  std::vector<Ruling>& rulings_;
};

}  // namespace

std::vector<Ruling> read_rulings(const OwnPage& page, const PageTransform& transform,
                                 const Frame& frame) {
  std::vector<Ruling> rulings;
  RulingReader(page, transform, frame, rulings).page();
  return rulings;
}

}  // namespace pdf_editor::exports
