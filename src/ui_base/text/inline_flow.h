#pragma once

#include <vector>

#include "framework/elements.h"
#include "ui_base/text/document.h"

namespace ui_base::text {

/// Text, or a picture that stands in the line like a word.
struct FlowPart {
  SharedString text = {};
  std::vector<framework::Highlight> looks = {};
  framework::ImagePtr picture = {};
  std::optional<PictureSide> width = {}, height = {};
};

/// Words and pictures that wrap together.
struct InlineFlow {
  std::vector<FlowPart> parts;
  operator framework::Element() const;
};

}  // namespace ui_base::text
