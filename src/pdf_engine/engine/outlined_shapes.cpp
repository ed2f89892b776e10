#include "pdf_engine/engine/outlined_shapes.h"

#include <algorithm>
#include <cmath>

#include "pdf_engine/engine/crowded_page.h"
#include "pdf_engine/engine/page_lookup.h"

namespace pdf_editor::engine {
namespace {

constexpr unsigned opaque = 255;

struct Point {
  double x, y;
};

Point through(const FS_MATRIX& m, const Point& p) {
  return {m.a * p.x + m.c * p.y + m.e, m.b * p.x + m.d * p.y + m.f};
}

FS_MATRIX multiply(const FS_MATRIX& m, const FS_MATRIX& n) {
  return {m.a * n.a + m.b * n.c, m.a * n.b + m.b * n.d,       m.c * n.a + m.d * n.c,
          m.c * n.b + m.d * n.d, m.e * n.a + m.f * n.c + n.e, m.e * n.b + m.f * n.d + n.f};
}

class Finder {
 public:
  void look_at(FPDF_PAGEOBJECT object, const FS_MATRIX& around, int depth) {
    constexpr int deepest = 8;
    const int type = pdfium.FPDFPageObj_GetType(object);
    if (type == FPDF_PAGEOBJ_PATH) {
      look_at_path(object, around);
    } else if (type == FPDF_PAGEOBJ_FORM && depth < deepest) {
      FS_MATRIX own{1, 0, 0, 1, 0, 0};
      pdfium.FPDFPageObj_GetMatrix(object, &own);
      const FS_MATRIX matrix = multiply(own, around);
      const int count = pdfium.FPDFFormObj_CountObjects(object);
      for (int i = 0; i < count; ++i)
        look_at(pdfium.FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)), matrix,
                depth + 1);
    }
  }
  std::vector<OutlinedShape> found;

 private:
  void look_at_path(FPDF_PAGEOBJECT path, const FS_MATRIX& around) {
    unsigned red = 0, green = 0, blue = 0, alpha = 0;
    int fill = 0;
    FPDF_BOOL stroke = 0;
    if (!pdfium.FPDFPageObj_GetStrokeColor(path, &red, &green, &blue, &alpha) || alpha == opaque ||
        !pdfium.FPDFPath_GetDrawMode(path, &fill, &stroke) || fill == 0)
      return;
    if (stroke && alpha > 0) {
      found.push_back({path, around});
      return;
    }
    if (stroke) pdfium.FPDFPath_SetDrawMode(path, fill, false);
    pdfium.FPDFPageObj_SetStrokeColor(path, red, green, blue, opaque);  // patterns inherit it
  }
};

/// The part of a page that is drawn, in dots.
class Window {
 public:
  Window(const PageTransform& page, double across, double down, const DrawingFrame& frame,
         uint32_t width, uint32_t height)
      : to_dots_{static_cast<float>(page.a * across),
                 static_cast<float>(page.b * down),
                 static_cast<float>(page.c * across),
                 static_cast<float>(page.d * down),
                 static_cast<float>(page.e * across + frame.x),
                 static_cast<float>(page.f * down + frame.y)},
        width_(width),
        height_(height) {}

  /// How many dots the whole shape covers, in view or not.
  double area(const OutlinedShape& shape) const {
    FS_RECTF box;
    if (!pdfium.FPDFPageObj_GetBounds(shape.object, &box.left, &box.bottom, &box.right, &box.top))
      return 0;
    const FS_MATRIX matrix = multiply(shape.around, to_dots_);
    const double right = box.right - box.left, up = box.top - box.bottom;
    return (std::abs(matrix.a * right) + std::abs(matrix.c * up)) *
           (std::abs(matrix.b * right) + std::abs(matrix.d * up));
  }

  bool shows_outline(const OutlinedShape& shape) const {
    FS_MATRIX own{1, 0, 0, 1, 0, 0};
    pdfium.FPDFPageObj_GetMatrix(shape.object, &own);
    const FS_MATRIX matrix = multiply(multiply(own, shape.around), to_dots_);
    float line = 1;
    pdfium.FPDFPageObj_GetStrokeWidth(shape.object, &line);
    const double scale = std::max(std::hypot(matrix.a, matrix.b), std::hypot(matrix.c, matrix.d));
    constexpr double sharpest = 5;  // of corners, in widths of the line
    const double margin = 2 + sharpest * line * scale;
    Point start{}, last{};
    const int count = pdfium.FPDFPath_CountSegments(shape.object);
    for (int i = 0; i < count; ++i) {
      FPDF_PATHSEGMENT segment = pdfium.FPDFPath_GetPathSegment(shape.object, i);
      float x = 0, y = 0;
      if (!segment || !pdfium.FPDFPathSegment_GetPoint(segment, &x, &y)) continue;
      const Point at = through(matrix, {x, y});
      // A curve stays within the lines between its points.
      if (pdfium.FPDFPathSegment_GetType(segment) == FPDF_SEGMENT_MOVETO)
        start = at;
      else if (is_in_view(last, at, margin))
        return true;
      last = at;
      if (pdfium.FPDFPathSegment_GetClose(segment) && is_in_view(at, start, margin)) return true;
    }
    return false;
  }

 private:
  bool is_in_view(const Point& a, const Point& b, double margin) const {
    const double right = width_ + margin, bottom = height_ + margin;
    if (std::max(a.x, b.x) < -margin || std::min(a.x, b.x) > right ||
        std::max(a.y, b.y) < -margin || std::min(a.y, b.y) > bottom)
      return false;
    // It passes by when all corners lie on one side of it.
    const auto side = [&](double x, double y) {
      return (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x) > 0;
    };
    const int left_of_it =
        side(-margin, -margin) + side(right, -margin) + side(-margin, bottom) + side(right, bottom);
    return left_of_it % 4 != 0;
  }

  FS_MATRIX to_dots_;
  double width_, height_;
};

}  // namespace

std::vector<OutlinedShape> find_outlined_shapes(FPDF_PAGE page) {
  Finder finder;
  const int count = pdfium.FPDFPage_CountObjects(page);
  for (int i = 0; i < count; ++i)
    finder.look_at(pdfium.FPDFPage_GetObject(page, i), {1, 0, 0, 1, 0, 0}, 0);
  return std::move(finder.found);
}

WithoutOutlines::WithoutOutlines(const std::vector<OutlinedShape>& shapes, FPDF_PAGE page,
                                 const DrawingFrame& frame, uint32_t width, uint32_t height) {
  constexpr double large = 1 << 22, too_large = 1 << 26;  // in dots
  if (shapes.empty()) return;
  const auto transform = page_transform(page);
  const float page_width = pdfium.FPDF_GetPageWidthF(page);
  const float page_height = pdfium.FPDF_GetPageHeightF(page);
  if (!transform || !(page_width > 0) || !(page_height > 0)) return;
  const Window window(*transform, frame.width / page_width, frame.height / page_height, frame,
                      width, height);
  for (const OutlinedShape& shape : shapes) {
    const double area = window.area(shape);
    const bool is_seen = area > large && window.shows_outline(shape);
    if (!(area > (is_seen ? too_large : large))) continue;
    Look look{.object = shape.object, .is_seen = is_seen};
    FPDF_BOOL stroke = 0;
    pdfium.FPDFPath_GetDrawMode(shape.object, &look.fill, &stroke);
    pdfium.FPDFPageObj_GetStrokeColor(shape.object, &look.red, &look.green, &look.blue,
                                      &look.alpha);
    looks_.push_back(look);
    if (!is_seen) {
      pdfium.FPDFPath_SetDrawMode(shape.object, look.fill, false);
      continue;
    }
    const auto on_white = [&](unsigned color) {
      return opaque - (opaque - color) * look.alpha / opaque;
    };
    pdfium.FPDFPageObj_SetStrokeColor(shape.object, on_white(look.red), on_white(look.green),
                                      on_white(look.blue), opaque);
  }
}

WithoutOutlines::~WithoutOutlines() {
  for (const Look& look : looks_) {
    if (look.is_seen)
      pdfium.FPDFPageObj_SetStrokeColor(look.object, look.red, look.green, look.blue, look.alpha);
    else
      pdfium.FPDFPath_SetDrawMode(look.object, look.fill, true);
  }
}

}  // namespace pdf_editor::engine
