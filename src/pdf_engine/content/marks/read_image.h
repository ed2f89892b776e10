#pragma once

#include <string>

#include "foundation/result.h"
#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::content::marks {

/// A picture file as a mark holds it, upright and of a size that pages need: a JPEG as one, where
/// possible as it is, anything else as pixels.
Result<Image, picture::Failure> read_image(std::string file, const picture::Limits& limits = {});

}  // namespace pdf_editor::content::marks
