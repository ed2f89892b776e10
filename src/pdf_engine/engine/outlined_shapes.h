#pragma once

#include <vector>

#include "pdf_engine/engine/pdfium.h"

// PDFium draws a shape that is filled and has a see-through outline on a picture of its own, as
// large as the whole shape. One that reaches far beyond the page, or is looked at closely, takes
// gigabytes, or is not drawn at all.

namespace pdf_editor::engine {

struct OutlinedShape {
  FPDF_PAGEOBJECT object;
  FS_MATRIX around;  ///< from where the object lies to the page
};

/// Of a page that has just been loaded. Outlines that nobody can see are taken away, and no longer
/// make the lines of patterns invisible, too.
std::vector<OutlinedShape> find_outlined_shapes(FPDF_PAGE page);

struct DrawingFrame;

/// While it lives, such shapes are drawn without a picture of their own where that would be large.
class WithoutOutlines {
 public:
  WithoutOutlines(const std::vector<OutlinedShape>& shapes, FPDF_PAGE page,
                  const DrawingFrame& frame, uint32_t width, uint32_t height);
  ~WithoutOutlines();
  WithoutOutlines(const WithoutOutlines&) = delete;
  WithoutOutlines& operator=(const WithoutOutlines&) = delete;

 private:
  struct Look {
    FPDF_PAGEOBJECT object;
    int fill;
    unsigned red, green, blue, alpha;  ///< of the outline
    bool is_seen;                      ///< it is drawn as if it lay on white
  };
  std::vector<Look> looks_;  ///< as they were
};

}  // namespace pdf_editor::engine
