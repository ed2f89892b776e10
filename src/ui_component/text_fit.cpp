/*
 * Tells whether a line of text fits its box, by measuring both in a canvas that covers the box and
 * draws nothing.
 */
#include "ui_component/text_fit.h"

#include "framework/elements.h"

namespace ui_component {

using namespace framework;

TextFit watch_fit(const ElementId& id, SharedString text, Container box, Window& window) {
  auto fit = window.with_state<std::shared_ptr<TextFit>>(id, [](std::shared_ptr<TextFit>& kept) {
    if (!kept) kept = std::make_shared<TextFit>();
    return kept;
  });
  auto measure = [fit, text = std::move(text)](const Bounds& bounds, Window& at) {
    TextStyle style = at.text_style();
    TextRun run = style.run(text.size());
    float needed = app().text_system().shape_line(text, style.size, std::span(&run, 1)).width();
    TextFit now{bounds.size.width, needed};
    // Refreshing only on a changed answer ends the redraws; the caller sees the new one in the
    // next drawing.
    if (std::exchange(*fit, now) != now) at.refresh();
  };
  box.child(canvas(std::move(measure), [](const Bounds&, Window&) {}).absolute().inset(0));
  return *fit;
}

}  // namespace ui_component
