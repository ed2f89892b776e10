#pragma once

#include <string>

#include "foundation/result.h"
#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::content::marks {

/// A picture file as a mark holds it: a JPEG as it is where that can be drawn, anything else as
/// upright pixels of a size that pages need.
Result<Image, picture::Failure> read_image(std::string file);

}  // namespace pdf_editor::content::marks
