/*
 * Turns a PNG or JPEG file into an Image or an error text.
 */
#pragma once

#include "framework/image.h"

namespace framework {

Result<ImagePtr, std::string> decode_png_or_jpeg(std::span<const uint8_t> file);

}  // namespace framework
