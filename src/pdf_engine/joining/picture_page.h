#pragma once

#include <string_view>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::joining {

/// A document with one page, which a picture fills: as large as fits on A4, upright or lying as the
/// picture is.
Result<pdf::SourceBytes, engine::OpenError> picture_page(const pdf::SourceBytes& picture);

}  // namespace pdf_editor::joining
