#pragma once

#include <string_view>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::joining {

/// A document whose page a picture fills: as large as fits on A4, upright or lying as the picture
/// is. A scanned letter in one TIFF file gets all its pages.
Result<pdf::SourceBytes, engine::OpenError> picture_pages(const pdf::SourceBytes& picture);

}  // namespace pdf_editor::joining
