#pragma once

#include <optional>
#include <string>

#include "pdf_engine/content/marks/mark.h"

namespace pdf_editor::content::marks {

/// A picture file as a mark holds it: a JPEG as it is where that can be drawn, anything else as
/// upright pixels of a size that pages need. Nothing when it is no picture that we read.
std::optional<Image> read_image(std::string file);

}  // namespace pdf_editor::content::marks
