#pragma once

#include "foundation/time.h"
#include "pdf_engine/engine/pdfium.h"

namespace pdf_editor::engine {

/// Ends a step of drawing: what is more urgent gets its turn.
struct DrawingPause : IFSDK_PAUSE {
  explicit DrawingPause(Duration time) : end(foundation::monotonic_now() + time) {
    version = 1;
    NeedToPauseNow = [](IFSDK_PAUSE* self) -> FPDF_BOOL {
      return foundation::monotonic_now() > static_cast<DrawingPause*>(self)->end;
    };
  }
  Instant end;
};

}  // namespace pdf_editor::engine
