#pragma once

#include <vector>

#include "framework/elements.h"
#include "ui_base/text/document.h"
#include "ui_base/text_selection.h"

namespace ui_base::text {

/// Text, or something that stands in the line like a word; `text` is then what it says.
struct FlowPart {
  SharedString text = {};
  framework::ImagePtr picture = {};
  std::optional<PictureSide> width = {}, height = {};
  framework::Element element = {};
};

/// One word with the blanks behind it, a picture, an element, or the end of a line.
struct FlowPiece {
  size_t start = 0, end = 0;  ///< bytes of all text in the flow
  framework::ShapedLine line = {};
  framework::ImagePtr picture = {};
  std::optional<size_t> element = {};  ///< the part that brings it
  framework::Size size = {};
  float blank = 0;  ///< of the width, at the end: it may hang over the edge
  bool ends_line = false;
  framework::Point at = {};  ///< of its top left corner

  bool is_text() const { return !picture && !element; }
};

/// Where the words and pictures of a flow stand.
class FlowPlace final : public text_selection::TextPlace {
 public:
  std::vector<FlowPiece> pieces;
  framework::Point origin;

  std::optional<size_t> index_at(framework::Point point) const override;
  size_t closest_index(framework::Point point) const override;
  framework::Bounds caret(size_t index) const override;
  std::vector<framework::Bounds> boxes(size_t start, size_t end) const override;

 private:
  framework::Bounds box(const FlowPiece& piece) const { return {origin + piece.at, piece.size}; }
};

/// Words and pictures that wrap together.
struct InlineFlow {
  std::vector<FlowPart> parts;
  std::vector<framework::Highlight> looks = {};  ///< of all its text
  std::shared_ptr<FlowPlace> place = std::make_shared<FlowPlace>();
  operator framework::Element() const;
};

}  // namespace ui_base::text
