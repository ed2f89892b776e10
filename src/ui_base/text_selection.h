#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "framework/elements.h"

// Selecting text outside of text fields, across the views of a window, to copy it.

namespace ui_base::text_selection {

struct Link {
  size_t start = 0, end = 0;
  SharedString target;
  SharedString title = {};
  bool operator==(const Link&) const = default;
};

/// Where a text stands in the window. Offsets are bytes of it.
class TextPlace {
 public:
  virtual ~TextPlace() = default;
  /// The character under `point`; none beside the text.
  virtual std::optional<size_t> index_at(framework::Point point) const = 0;
  virtual size_t closest_index(framework::Point point) const = 0;
  virtual framework::Bounds caret(size_t index) const = 0;
  virtual std::vector<framework::Bounds> boxes(size_t start, size_t end) const = 0;
};

/// From where to where the letters of [start, end) stand in a line whose first byte is `first`: one
/// stretch, more where directions change.
std::vector<std::pair<float, float>> spans(const framework::ShapedLine& line, size_t first,
                                           size_t start, size_t end);

/// Text that can be selected. A drag goes on into the other texts of the window, in the order in
/// which they are painted; what is copied has them all.
///   SelectableText{.id = "answer", .text = answer}
struct SelectableText {
  framework::ElementId id;
  SharedString text;
  std::vector<framework::Highlight> looks = {};
  std::vector<Link> links = {};
  std::function<void(const Link&, framework::Window&)> on_link = {};
  std::optional<framework::Hsla> link_hover = {};  ///< the colour of a link under the pointer
  /// Shown while the pointer rests on a link that has a title.
  std::function<framework::Element(const Link&, framework::Window&)> link_tip = {};
  SharedString separator = "\n";  ///< what copying puts between the text before and this one
  uint64_t passage = 0;           ///< which one it is, where its view names them all
  bool selectable = true;         ///< else it only has its links

  /// Draws the text where a plain one does not do; `place` says where it stands.
  std::function<framework::Element(std::vector<framework::Highlight> looks)> draw = {};
  std::shared_ptr<const TextPlace> place = {};
  /// In each prepaint; the place answers once all of the frame has its place.
  std::function<void(const framework::Bounds&, const std::shared_ptr<const TextPlace>&)> on_layout =
      {};

  framework::Element render(framework::Window& window) const;
};

/// One text of a view that makes only what is in sight.
struct Passage {
  uint64_t key = 0;  ///< counts from 1
  SharedString text;
  SharedString separator = "\n";
};
using Passages = std::vector<Passage>;

/// Makes one of all texts in `content`: Ctrl+A takes them together, and they can be copied while
/// the focus is anywhere in it. A view that makes only what is in sight names `all` its texts: then
/// the others can be selected, too. `version` tells texts apart that have nothing in common.
///   text_selection::together("article", column().children(...))
framework::Element together(framework::ElementId id, framework::Container content,
                            std::shared_ptr<const Passages> all = {}, uint64_t version = 0);

/// For `on_layout` of what fills an area that scrolls within `together`: a drag may begin between
/// its texts.
void ground(const framework::Bounds& bounds, framework::Window& window);

/// What is selected in the window; empty if nothing is.
std::string selected_text(framework::Window& window);
void clear(framework::Window& window);
bool is_selectable_at(framework::Window& window, framework::Point position);

/// As the first child of an area: a press there leaves the selection as it is, since its buttons do
/// something with it.
framework::Element keeper();

/// What is selected of each passage of a view that names its texts.
struct SelectedPart {
  uint64_t passage = 0;
  size_t start = 0, end = 0;
};
std::vector<SelectedPart> selected_parts(const Passages& view, framework::Window& window);

/// Selections stay within a layer: a dialog, or the window's own content (0). This one is in front.
void set_scope(framework::Window& window, uint64_t layer);
/// The texts in `content` belong to the layer.
framework::Element in_scope(uint64_t layer, framework::Element content);

/// Once for each window, above its content: hears the pointer.
framework::Element listener(framework::Window& window);

}  // namespace ui_base::text_selection
