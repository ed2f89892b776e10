#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/time.h"
#include "framework/container.h"
#include "framework/image.h"

// The other built-in elements. Lists stand in list.h.

namespace framework {

/// Text with parts that look different. Plain text needs no element: `row().child("Text")`.
class RichText : public Styled<RichText> {
 public:
  explicit RichText(SharedString text);
  RichText highlights(std::vector<Highlight> highlights);
  /// Filled in prepaint; answers questions about positions afterwards, also in later frames.
  struct Placed {
    TextLayoutPtr layout;
    Point origin;
  };
  RichText keep_layout(std::shared_ptr<Placed> place);
  operator Element() const;
  Style& style_ref();

 private:
  struct Node;
  Node* node_;
};
inline RichText text(SharedString text) {
  return RichText(std::move(text));
}

enum class Fit : uint8_t { Contain, Cover, Stretch, None };

/// A picture. Files and assets are read in the background; until then it has no size of its own.
class Picture : public Styled<Picture> {
 public:
  explicit Picture(ImagePtr image);
  explicit Picture(std::filesystem::path file);
  static Picture asset(SharedString path);
  Picture fit(Fit fit);
  operator Element() const;
  Style& style_ref();

 private:
  struct Node;
  explicit Picture(Node* node) : node_(node) {}
  Node* node_;
};
inline Picture picture(ImagePtr image) {
  return Picture(std::move(image));
}

/// A one-colour icon in the text colour: `svg("icons/save.svg").size(16)`.
class Svg : public Styled<Svg> {
 public:
  explicit Svg(SharedString asset_path);
  explicit Svg(std::shared_ptr<const IconShape> shape);
  Svg rotation(float degrees);
  operator Element() const;
  Style& style_ref();

 private:
  struct Node;
  Node* node_;
};
inline Svg svg(SharedString asset_path) {
  return Svg(std::move(asset_path));
}

/// An element that draws itself: `prepaint(bounds, window)` may return a value, which `paint`
/// gets: `paint(bounds, value, window)`.
class Canvas : public Styled<Canvas> {
 public:
  Canvas(std::function<void(const Bounds&, Window&)> prepaint,
         std::function<void(const Bounds&, Window&)> paint);
  operator Element() const;
  Style& style_ref();

 private:
  struct Node;
  Node* node_;
};
template <class Prepaint, class Paint>
Canvas canvas(Prepaint prepaint, Paint paint) {
  using Value = std::invoke_result_t<Prepaint&, const Bounds&, Window&>;
  if constexpr (std::is_void_v<Value>) {
    return Canvas(std::move(prepaint), std::move(paint));
  } else {
    auto value = std::make_shared<std::optional<Value>>();
    return Canvas(
        [value, prepaint = std::move(prepaint)](const Bounds& bounds, Window& window) mutable {
          value->emplace(prepaint(bounds, window));
        },
        [value, paint = std::move(paint)](const Bounds& bounds, Window& window) mutable {
          paint(bounds, **value, window);
        });
  }
}

/// Paints `child` after and above everything normal; higher priorities lie on top. It keeps its
/// place in the tree for keys, actions and focus. Inside another deferred element priorities count
/// only there.
Element deferred(Element child, int priority = 0);

/// Where a floating element stands, see `anchored`.
struct AnchorOptions {
  std::optional<Point> position;    ///< in the window; none: where the element would stand
  Corner corner = Corner::TopLeft;  ///< the corner of the element that goes there
  Point offset;
  float margin = 8;   ///< kept free to the window's edges
  bool flip = false;  ///< goes to the other side rather than being pushed inside
};
/// A floating element that stays inside the window. Mostly inside `deferred`.
Element anchored(AnchorOptions options, Element child);

using Easing = std::function<float(float)>;
float ease_linear(float t);
float ease_in_out(float t);
float ease_out(float t);

struct Animation {
  Duration duration = 200ms;
  bool repeats = false;
  Easing easing = ease_linear;
};
/// `build(progress)` makes the element for each frame; progress goes from 0 to 1. A new id starts
/// anew; frames are drawn only while it runs.
Element animated(ElementId id, Animation animation, std::function<Element(float progress)> build);

}  // namespace framework
