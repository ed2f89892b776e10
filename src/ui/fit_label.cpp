#include "ui/fit_label.h"

#include "framework/elements.h"
#include "ui/tip.h"
#include "ui_component/text_fit.h"

namespace ui::fit {

using namespace framework;

Element FitLabel::render(Window& window) const {
  auto box = div().relative().min_width(20).clip().truncate().refine(style);
  auto fit = ui_component::watch_fit(id, text, box, window);
  bool is_collapsed = fit.is_cut() && collapse_below && fit.room < *collapse_below;
  box.child(is_collapsed ? Element(div().hidden().child(text)) : Element(text));
  if (fit.is_cut() && !is_collapsed) box.id(id.child("text")).tooltip(Tip{text});
  return box;
}

}  // namespace ui::fit
