#include "shell/settings/row.h"

#include "ui_component/button.h"
#include "ui_component/switch.h"

namespace shell::settings {

using namespace framework;

Row switch_row(ElementId id, SharedString label, SharedString help, bool on,
               ui_component::Handler<bool, Window&> on_change) {
  return {label, std::move(help),
          ui_component::switches::Switch{
              .id = std::move(id), .checked = on, .name = label, .on_change = on_change}};
}

Row button_row(ElementId id, SharedString label, SharedString help, SharedString button,
               ui_component::Handler<Window&> on_click) {
  return {std::move(label), std::move(help),
          ui_component::button::Button{
              .id = std::move(id),
              .label = std::move(button),
              .size = ui_component::button::Size::Small,
              .on_click = [on_click](const ClickEvent&, Window& window) { on_click(window); }}};
}

}  // namespace shell::settings
