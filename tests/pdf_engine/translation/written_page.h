#pragma once

#include <fmt/format.h>

#include "pdf_engine/small_pdf.h"

namespace pdf_editor::translation {

/// A page with this content, whose fonts F and M, a typewriter, have the letters of western
/// languages, and S has signs in their places.
inline std::string written_page(std::string_view content, std::string_view entries = {}) {
  return pdf::small_pdf(
      {"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
       fmt::format(
           "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 400 300] /Contents 4 0 R /Resources "
           "<< /Font << /F 5 0 R /M 6 0 R /S 7 0 R >> >> {} >>",
           entries),
       pdf::stream_object("", content),
       "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /Courier /Encoding /WinAnsiEncoding >>",
       "<< /Type /Font /Subtype /Type1 /BaseFont /HouseSymbols /Encoding /WinAnsiEncoding >>"});
}

}  // namespace pdf_editor::translation
