#pragma once

#include "pdf_engine/picture/decode.h"

namespace pdf_editor::picture {

/// As the camera was held.
DecodedPicture turn_upright(DecodedPicture picture, Orientation orientation);

/// No side longer than `longest`. Each new pixel is the mean of those that it stands for.
DecodedPicture shrink_to_fit(DecodedPicture picture, uint32_t longest);

}  // namespace pdf_editor::picture
