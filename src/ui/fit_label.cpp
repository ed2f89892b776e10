#include "ui/fit_label.h"

#include "framework/elements.h"
#include "framework/window.h"
#include "ui/tip.h"

namespace ui::fit {

using namespace framework;

namespace {
struct Fit {
  bool overflows = false;
  bool is_collapsed = false;
  bool operator==(const Fit&) const = default;
};
}  // namespace

Element FitLabel::render(Window& window) const {
  auto fit = window.with_state<std::shared_ptr<Fit>>(id, [](std::shared_ptr<Fit>& kept) {
    if (!kept) kept = std::make_shared<Fit>();
    return kept;
  });
  auto measure = [fit, text = text, limit = collapse_below](const Bounds& bounds, Window& window) {
    TextStyle style = window.text_style();
    TextRun run = style.run(text.size());
    float needed = app().text_system().shape_line(text, style.size, std::span(&run, 1)).width();
    Fit now{.overflows = bounds.size.width + 0.5f < needed};
    now.is_collapsed = now.overflows && limit && bounds.size.width < *limit;
    if (std::exchange(*fit, now) != now) window.refresh();
  };

  auto box = div().relative().min_width(20).clip().truncate().refine(style);
  box.child(fit->is_collapsed ? Element(div().hidden().child(text)) : Element(text));
  box.child(canvas(std::move(measure), [](const Bounds&, Window&) {}).absolute().inset(0));
  if (fit->overflows && !fit->is_collapsed) box.id(id.child("text")).tooltip(Tip{text});
  return box;
}

}  // namespace ui::fit
