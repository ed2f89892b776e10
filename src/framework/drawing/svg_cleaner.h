#pragma once

#include <string>
#include <string_view>

#include "foundation/result.h"

namespace framework {

/// Rewrites an SVG file so that drawing it is safe: only shapes, texts, gradients and embedded
/// pictures stay; nothing names another file, runs for ever or multiplies itself.
Result<std::string, std::string> clean_svg(std::string_view svg);

}  // namespace framework
