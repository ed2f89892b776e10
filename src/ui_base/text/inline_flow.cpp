#include "ui_base/text/inline_flow.h"

#include <algorithm>

#include "framework/app.h"
#include "framework/window.h"

namespace ui_base::text {

using namespace framework;

namespace {

/// One word with the blanks behind it, a picture, or the end of a line.
struct Piece {
  ShapedLine line = {};
  ImagePtr picture = {};
  Size size = {};
  float blank = 0;  ///< of the width, at the end: it may hang over the edge
  bool ends_line = false;
  Point at = {};  ///< of its top left corner
};

class FlowNode final : public ElementNode {
 public:
  explicit FlowNode(std::vector<FlowPart> parts) : parts_(std::move(parts)) {}

  LayoutId request_layout(Window& window) override {
    style_ = window.text_style();
    return window.request_measured_layout(
        Style(), [this](std::optional<float> width, std::optional<float>, AvailableSize room,
                        Window&) { return place(width ? width : room.width.definite()); });
  }
  void prepaint(const Bounds& bounds, Window&) override { place(bounds.size.width); }
  void paint(const Bounds& bounds, Window& window) override {
    for (const Piece& piece : pieces_) {
      if (piece.picture)
        window.paint(
            PaintedImage{.image = piece.picture, .bounds = {bounds.origin + piece.at, piece.size}});
      else
        window.paint_line(piece.line, bounds.origin + piece.at, style_.line_height);
    }
  }

 private:
  Size picture_size(const FlowPart& part, float room) const {
    Size natural = part.picture->size();
    auto side = [&](const std::optional<PictureSide>& it) -> std::optional<float> {
      if (!it) return std::nullopt;
      return it->is_percent ? it->value * room : it->value;
    };
    auto width = side(part.width), height = side(part.height);
    Size size = natural;
    if (width) size = {*width, height.value_or(*width * natural.height / natural.width)};
    if (height && !width) size = {*height * natural.width / natural.height, *height};
    // Nothing is wider than the text.
    if (size.width > room && room > 0) size = {room, size.height * room / size.width};
    return size;
  }

  void cut(float room) {
    pieces_.clear();
    auto& system = app().text_system();
    for (const FlowPart& part : parts_) {
      if (part.picture) {
        pieces_.push_back({.picture = part.picture, .size = picture_size(part, room)});
        continue;
      }
      auto runs = merge_highlights(part.text.size(), style_.run(part.text.size()), part.looks);
      std::string_view text = part.text.view();
      for (size_t start = 0; start < text.size();) {
        if (text[start] == '\n') {
          pieces_.push_back({.ends_line = true});
          ++start;
          continue;
        }
        size_t blank = std::min(text.find_first_of(" \n", start), text.size());
        size_t end = blank;
        while (end < text.size() && text[end] == ' ') ++end;
        if (end == start) ++end;
        std::vector<TextRun> own;
        size_t at = 0;
        for (const TextRun& run : runs) {
          size_t from = std::max(at, start), to = std::min(at + run.length, end);
          at += run.length;
          if (from < to) own.push_back(run), own.back().length = to - from;
        }
        Piece piece{.line = system.shape_line(SharedString(text.substr(start, end - start)),
                                              style_.size, own)};
        piece.size = {piece.line.width(), style_.line_height};
        piece.blank = piece.line.width() - piece.line.x_for_index(blank - start);
        pieces_.push_back(std::move(piece));
        start = end;
      }
    }
  }

  Size place(std::optional<float> width) {
    if (placed_for_ && *placed_for_ == width) return size_;
    placed_for_ = width;
    cut(width.value_or(0));
    size_ = {};
    float x = 0;
    size_t first = 0;
    auto end_line = [&](size_t end) {
      float height = style_.line_height;
      for (size_t i = first; i < end; ++i) height = std::max(height, pieces_[i].size.height);
      // Pictures and words stand on the middle of the line.
      for (size_t i = first; i < end; ++i)
        pieces_[i].at.y = size_.height + (height - pieces_[i].size.height) / 2;
      size_.height += height;
      first = end;
      x = 0;
    };
    for (size_t i = 0; i < pieces_.size(); ++i) {
      Piece& piece = pieces_[i];
      if (width && x > 0 && x + piece.size.width - piece.blank > *width + 0.5f) end_line(i);
      piece.at.x = x;
      x += piece.size.width;
      size_.width = std::max(size_.width, x - piece.blank);
      if (piece.ends_line) end_line(i + 1);
    }
    if (first < pieces_.size()) end_line(pieces_.size());
    return size_;
  }

  std::vector<FlowPart> parts_;
  TextStyle style_;
  std::vector<Piece> pieces_;
  std::optional<std::optional<float>> placed_for_;
  Size size_;
};

}  // namespace

InlineFlow::operator Element() const {
  return Element(static_cast<ElementNode*>(make_node<FlowNode>(parts)));
}

}  // namespace ui_base::text
