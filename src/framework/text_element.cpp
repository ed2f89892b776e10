#include "framework/elements.h"
#include "framework/window.h"

namespace framework {

namespace {

/// Text as a child: one element that wraps at its box.
struct TextNode : ElementNode {
  explicit TextNode(SharedString text) : text(std::move(text)) {}

  LayoutId request_layout(Window& window) override {
    style = window.text_style();
    float baseline = app().text_system().baseline_offset(app().text_system().resolve(style.font),
                                                         style.size, style.line_height);
    return window.request_measured_layout(
        Style(),
        [this](std::optional<float> width, std::optional<float>, AvailableSize room, Window&) {
          if (!width && room.width.kind != AvailableSpace::Kind::MaxContent)
            width = room.width.definite().value_or(0);
          return measure(width);
        },
        baseline);
  }

  Size measure(std::optional<float> width) {
    // What fits without wrapping needs no second look.
    if (widest && (!width || *width >= widest->width)) return *widest;
    Size size = lay_out(width)->size();
    if (!width) widest = size;
    return size;
  }

  TextLayoutPtr lay_out(std::optional<float> width) {
    WrapOptions options{width, style.line_height, style.align, style.max_lines, style.truncate};
    if (style.white_space == WhiteSpace::NoWrap && !style.truncate) options.width.reset();
    TextRun run = style.run(text.size());
    return app().text_system().layout(text, style.size, {&run, 1}, options);
  }

  void prepaint(const Bounds& bounds, Window&) override { layout = lay_out(bounds.size.width); }
  void paint(const Bounds& bounds, Window& window) override {
    window.paint_text(*layout, bounds.origin);
  }

  SharedString text;
  TextStyle style;
  std::optional<Size> widest;
  TextLayoutPtr layout;
};

}  // namespace

Element::Element(SharedString text)
    : Element(static_cast<ElementNode*>(make_node<TextNode>(std::move(text)))) {}

}  // namespace framework
