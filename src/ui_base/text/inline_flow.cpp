/*
 * Lays text, pictures and elements out in lines, paints them, and finds the index at a point or
 * the box of an index. FlowNode joins the text of its parts; arrange cuts it into pieces, breaks
 * them into lines and joins neighbouring words, first for measuring and again in prepaint.
 * Prepaint then copies the pieces to the shared FlowPlace, whose answers therefore hold for the
 * last prepaint. Indices are byte offsets into the joined text.
 */
#include "ui_base/text/inline_flow.h"

#include <algorithm>

#include "framework/app.h"
#include "framework/window.h"

namespace ui_base::text {

using namespace framework;

// --- Questions about places ----------------------------------------------------------------------

std::optional<size_t> FlowPlace::index_at(Point point) const {
  for (const FlowPiece& piece : pieces) {
    if (piece.ends_line || !box(piece).contains(point)) continue;
    if (!piece.is_text()) return piece.start;
    if (auto index = piece.line.index_at_x(point.x - origin.x - piece.at.x))
      return piece.start + *index;
  }
  return std::nullopt;
}

size_t FlowPlace::closest_index(Point point) const {
  const FlowPiece* best = nullptr;
  auto distance = [&](const FlowPiece& piece) {
    Bounds at = box(piece);
    // The pair compares height first, so a piece 200 pixels to the side on the point's own line,
    // (0, 200), wins over one 2 pixels above it, (2, 0).
    return std::pair(std::max({at.top() - point.y, point.y - at.bottom(), 0.f}),
                     std::max({at.left() - point.x, point.x - at.right(), 0.f}));
  };
  for (const FlowPiece& piece : pieces)
    if (!best || distance(piece) < distance(*best)) best = &piece;
  if (!best) return 0;
  if (best->ends_line) return best->start;
  float x = point.x - origin.x - best->at.x;
  if (best->is_text()) return best->start + best->line.closest_index(x);
  return x < best->size.width / 2 ? best->start : best->end;
}

Bounds FlowPlace::caret(size_t index) const {
  for (const FlowPiece& piece : pieces) {
    // An index where two pieces meet belongs to the later one, so at a wrap the caret stands at
    // the start of the next line; only the last piece takes its own end.
    if (index > piece.end || (index == piece.end && &piece != &pieces.back())) continue;
    Bounds at = box(piece);
    float x = index >= piece.end && !piece.is_text() ? piece.size.width : 0;
    if (piece.is_text()) x = piece.line.x_for_index(index - std::min(index, piece.start));
    return {at.origin + Point{x, 0}, {0, at.size.height}};
  }
  return {origin, {0, 0}};
}

std::vector<Bounds> FlowPlace::boxes(size_t start, size_t end) const {
  std::vector<Bounds> all;
  for (const FlowPiece& piece : pieces) {
    if (piece.ends_line || piece.end <= start || piece.start >= end) continue;
    Bounds at = box(piece);
    if (!piece.is_text())
      all.push_back(at);
    else
      for (auto [left, right] : text_selection::spans(piece.line, piece.start, start, end))
        all.push_back({at.origin + Point{left, 0}, {right - left, at.size.height}});
  }
  return all;
}

// --- The element ---------------------------------------------------------------------------------

namespace {

class FlowNode final : public ElementNode {
 public:
  explicit FlowNode(const InlineFlow& flow)
      : parts_(flow.parts), looks_(flow.looks), place_(flow.place) {}

  LayoutId request_layout(Window& window) override {
    style_ = window.text_style();
    for (const FlowPart& part : parts_) text_ += part.text.view();
    runs_ = merge_highlights(text_.size(), style_.run(text_.size()), looks_);
    // One size for each part, empty where there is no element, so that sizes_ and parts_ share
    // their index.
    for (FlowPart& part : parts_)
      sizes_.push_back(
          part.element ? part.element.layout_as_root(
                             {AvailableSpace::max_content(), AvailableSpace::max_content()}, window)
                       : Size());
    return window.request_measured_layout(
        Style(),
        [this](std::optional<float> width, std::optional<float>, AvailableSize room, Window&) {
          // When lines may wrap, width 0 puts each word on its own line without breaking it, so
          // the narrowest width is that of the widest piece.
          bool is_narrowest = room.width.kind == AvailableSpace::Kind::MinContent;
          return arrange(width ? width : is_narrowest ? 0.f : room.width.definite());
        });
  }
  void prepaint(const Bounds& bounds, Window& window) override {
    // The last measuring may have been for another width; the pieces have to fit the final one
    // before elements are placed.
    arrange(bounds.size.width);
    for (const FlowPiece& piece : pieces_)
      if (piece.element)
        parts_[*piece.element].element.prepaint_at(bounds.origin + piece.at, window);
    place_->pieces = pieces_;
    place_->origin = bounds.origin;
  }
  void paint(const Bounds& bounds, Window& window) override {
    // All grounds come first, so that none covers letters that reach over from a neighbour.
    for (const FlowPiece& piece : pieces_)
      if (piece.is_text())
        window.paint_line_background(piece.line, bounds.origin + piece.at, style_.line_height);
    for (const FlowPiece& piece : pieces_) {
      Point at = bounds.origin + piece.at;
      if (piece.picture)
        window.paint(PaintedImage{.image = piece.picture, .bounds = {at, piece.size}});
      else if (piece.element)
        parts_[*piece.element].element.paint(window);
      else
        window.paint_line(piece.line, at, style_.line_height);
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
    // A missing side follows the picture's own proportions: 400 by 200 with a width of 100 becomes
    // 100 by 50.
    if (width) size = {*width, height.value_or(*width * natural.height / natural.width)};
    if (height && !width) size = {*height * natural.width / natural.height, *height};
    // Nothing is wider than the text.
    if (size.width > room && room > 0) size = {room, size.height * room / size.width};
    return size;
  }

  // Makes the pieces of all parts, still without a place. A room of 0 stands for no limit, and
  // before also counts the text of pictures and elements, so that piece indices match text_.
  void cut(float room) {
    pieces_.clear();
    size_t before = 0;
    for (size_t i = 0; i < parts_.size(); before += parts_[i++].text.size()) {
      const FlowPart& part = parts_[i];
      FlowPiece piece{.start = before, .end = before + part.text.size()};
      if (part.picture)
        piece.picture = part.picture, piece.size = picture_size(part, room);
      else if (part.element)
        piece.element = i, piece.size = sizes_[i];
      else
        cut_words(before, piece.end, room);
      if (!piece.is_text()) pieces_.push_back(std::move(piece));
    }
  }

  void cut_words(size_t start, size_t last, float room) {
    for (size_t end = 0; start < last; start = end) {
      // A word must not run on into the next part, which may be a picture with text of its own.
      end = std::min(end_of_word(text_, start), last);
      bool ends_line = text_[end - 1] == '\n';
      // The line feed is not shaped but gets a piece without width, so its byte still belongs to
      // one: "ab\ncd" becomes 0 to 2, 2 to 3 and 3 to 5.
      size_t letters = end - ends_line;
      FlowPiece word = shape(start, letters);
      // What is wider than a line breaks between its letters.
      if (room > 0 && word.size.width - word.blank > room) {
        size_t from = start;
        // Boundaries count from the word's start. The rest behind the last one goes on as an
        // ordinary word, which others may follow on its line.
        for (const WrapBoundary& cut : app().text_system().wrap_boundaries(word.line, room)) {
          pieces_.push_back(shape(from, start + cut.index));
          from = start + cut.index;
        }
        word = shape(from, letters);
      }
      if (word.start < word.end) pieces_.push_back(std::move(word));
      if (ends_line)
        pieces_.push_back(
            {.start = letters, .end = end, .size = {0, style_.line_height}, .ends_line = true});
    }
  }

  FlowPiece shape(size_t start, size_t end) const {
    FlowPiece piece{.start = start, .end = end};
    std::string text = text_.substr(start, end - start);
    size_t last = text.find_last_not_of(' ');
    piece.line = app().text_system().shape_line(SharedString(std::move(text)), style_.size,
                                                cut_runs(runs_, start, end));
    piece.size = {piece.line.width(), style_.line_height};
    // The width of the blanks at the end, which may hang over the edge of a line; text of blanks
    // only counts as blank from its start.
    piece.blank = piece.size.width - piece.line.x_for_index(last == text.npos ? 0 : last + 1);
    return piece;
  }

  /// Words that came to stand side by side are drawn as one, without seams between their grounds.
  void join_words() {
    std::vector<FlowPiece> joined;
    for (size_t i = 0; i < pieces_.size(); ++i) {
      size_t next = i + 1;
      // Text pieces of one line have the same height and so exactly the same y; a picture, an
      // element or a line end between them stops the run.
      auto goes_on = [&](const FlowPiece& piece) {
        return piece.is_text() && !piece.ends_line && piece.at.y == pieces_[i].at.y;
      };
      if (goes_on(pieces_[i]))
        while (next < pieces_.size() && goes_on(pieces_[next])) ++next;
      if (next == i + 1) {
        joined.push_back(std::move(pieces_[i]));
        continue;
      }
      joined.push_back(shape(pieces_[i].start, pieces_[next - 1].end));
      joined.back().at = pieces_[i].at;
      i = next - 1;
    }
    pieces_ = std::move(joined);
  }

  Size arrange(std::optional<float> width) {
    if (style_.white_space == WhiteSpace::NoWrap) width.reset();
    if (arranged_for_ && *arranged_for_ == width) return size_;
    arranged_for_ = width;
    cut(width.value_or(0));
    size_ = {};
    float x = 0;
    size_t first = 0;
    // With a picture 40 high and a line height of 20, the words stand (40 - 20) / 2 = 10 below the
    // line's top.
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
      FlowPiece& piece = pieces_[i];
      // Testing x > 0 keeps a piece too wide for the room from leaving an empty line before it.
      // Half a pixel of slack spares a line that fits but for rounding.
      if (width && x > 0 && x + piece.size.width - piece.blank > *width + 0.5f) end_line(i);
      piece.at.x = x;
      x += piece.size.width;
      size_.width = std::max(size_.width, x - piece.blank);
      if (piece.ends_line) end_line(i + 1);
    }
    if (first < pieces_.size()) end_line(pieces_.size());
    // Has to come last, as it goes by the y that end_line gave.
    join_words();
    return size_;
  }

  std::vector<FlowPart> parts_;
  std::vector<Highlight> looks_;
  std::shared_ptr<FlowPlace> place_;
  std::vector<Size> sizes_;  ///< of the elements
  std::string text_;
  std::vector<TextRun> runs_;  ///< of all text
  TextStyle style_;
  std::vector<FlowPiece> pieces_;
  // Empty before the first arrange; an empty inner value means arranged without a limit.
  std::optional<std::optional<float>> arranged_for_;
  Size size_;
};

}  // namespace

// The node copies parts and looks but shares place, through which the flow's owner can ask about
// the layout.
InlineFlow::operator Element() const {
  return Element(static_cast<ElementNode*>(make_node<FlowNode>(*this)));
}

}  // namespace ui_base::text
