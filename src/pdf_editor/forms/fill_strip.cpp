#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/forms/form_layer.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::forms {

using namespace framework;
using ui_component::button::Button;
using ui_component::button::Size;
using ui_component::button::Variant;

Element FormLayer::render(Window&) {
  if (!form_ || is_strip_hidden_ || viewer_->has_tool()) return {};
  const bool is_unknown = form_->xfa == engine::XfaPresence::Only;
  if (!is_unknown && !has_fields_) return {};

  const auto& colors = ui::palette();
  auto strip =
      row()
          .id("fill-strip")
          .role(Role::Group)
          .no_shrink()
          .min_height(40)
          .padding_y(6)
          .padding_left(16)
          .padding_right(10)
          .gap(10)
          .background(colors.surface_sunken)
          .border_bottom(1)
          .border_color(colors.separator)
          .text(13, 18)
          .text_color(colors.text)
          .child(svg(SharedString(std::string_view(is_unknown ? "icons/circle-alert.svg"
                                                              : "icons/text-cursor-input.svg")))
                     .size(14)
                     .text_color(is_unknown ? colors.warning : colors.text_muted))
          .child(div().flex().min_width(0).child(is_unknown ? tr("forms.unknown_form")
                                                            : tr("forms.has_fields")));
  if (!is_unknown && has_earlier_)
    strip.child(Button{.id = "fill-from-history",
                       .label = tr("forms.from_history"),
                       .size = Size::Small,
                       .on_click = listener([this] { fill_from_history(); })});
  return strip.child(Button{.id = "fill-strip-hide",
                            .label = tr("forms.hide"),
                            .variant = Variant::Ghost,
                            .size = Size::Small,
                            .on_click = listener([this] {
                              is_strip_hidden_ = true;
                              notify();
                            })});
}

}  // namespace pdf_editor::forms
