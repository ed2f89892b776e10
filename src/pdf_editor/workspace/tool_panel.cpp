#include "pdf_editor/workspace/tool_panel.h"

#include "framework/elements.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/workspace/tools.h"
#include "ui/icon_button.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/button.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_component/scroll_area.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
using tool::ToolHost;
using tool::ToolType;
using ui_component::theme::Theme;

namespace {

Element choices(const Entity<ToolHost>& host, const ToolType& type, const SharedString& name) {
  return ui_component::menu::DropdownMenu{
      .id = "choices",
      .trigger =
          [name](const ui_component::menu::DropdownMenu::Trigger& trigger) {
            return ui::widgets::IconButton{
                .id = "more",
                .icon = "icons/chevron-down.svg",
                .tip = ui::Tip{fmt::format("{} – {}", name, tr("chrome.more"))},
                .selected = trigger.is_open,
                .width = 24,
                .height = 24,
                .on_click = trigger.on_click};
          },
      .menu = [host, &type](ui_component::menu::PopupMenu& menu,
                            Window& window) { type.fill_menu(menu, host->context(window)); }};
}

Element entry(const Entity<ToolHost>& host, const ToolType& type, ElementId id, Window& window) {
  const auto& colors = ui::palette();
  const AnyAction action = type.command();
  const SharedString label = type.name();
  const bool has_menu = type.fill_menu && (!type.has_menu || type.has_menu());
  // A menu may have the keys at the moment.
  const bool is_available =
      window.is_action_available(action) ||
      window.is_action_available_from(host->context(window).viewer->focus(), action);
  auto line = row()
                  .id(std::move(id))
                  .height(28)
                  .no_shrink()
                  .padding_left(8)
                  .padding_right(has_menu ? 2 : 8)
                  .gap(10)
                  .radius(6)
                  .role(Role::Button)
                  .label(label)
                  .disabled(!is_available)
                  .tooltip(ui::Tip{.title = label,
                                   .detail = type.description ? tr(*type.description) : "",
                                   .action = action})
                  .child(svg(type.icon).size(16))
                  .child(div().flex().min_width(0).truncate().child(label));
  if (has_menu) line.child(choices(host, type, label));
  if (!is_available) return line.text_color(colors.text_disabled);
  return line.focusable()
      .focused(style().shadow(ui_component::button::focus_ring()))
      .hover(style().background(Theme::global().hover()))
      .on_click([action, host, runs_once = static_cast<bool>(type.run)](const ClickEvent& click,
                                                                        Window& window) {
        // Who clicks here goes on with the pages, also after a dialog.
        if (click.source == ClickEvent::Source::Pointer)
          window.focus(host->context(window).viewer->focus());
        // A double click may turn pages twice, but takes only those that were seen, and sends one
        // e-mail.
        const bool is_once = runs_once || action.is<::pdf::DeletePages>();
        if (click.click_count == 1 || !is_once) window.dispatch(action);
      });
}

Container panel(float width) {
  const auto& colors = Theme::global().colors;
  return column()
      .no_shrink()
      .width(width)
      .background(colors.sidebar_background)
      .border_left(1)
      .border_color(colors.sidebar_border);
}

}  // namespace

Element ToolPanel::render(Window& window) const {
  auto groups =
      column().id("tool-panel-body").fill().padding(0, 8).padding_bottom(ui::Notice::kRoom);
  size_t number = 0;
  for (const ToolSection& section : tool_sections()) {
    if (section.tools.empty()) continue;
    groups.child(row()
                     .height(28)
                     .no_shrink()
                     .padding_x(8)
                     .margin_top(number == 0 ? 0 : 8)
                     .text(12, 16)
                     .font_weight(500)
                     .text_color(ui::palette().text_muted)
                     .role(Role::Heading)
                     .child(tr(section.title)));
    for (const ToolType* type : section.tools)
      if (type->in_panel && (!type->is_wanted || type->is_wanted()))
        groups.child(entry(host, *type, {"tool", number++}, window));
  }
  return panel(width)
      .id("tool-panel")
      .role(Role::Group)
      .label(tr("tools.title"))
      .child(row().height(40).no_shrink().padding_x(16).font_weight(600).child(tr("tools.title")))
      .child(ui_component::scroll_area("tools", scroll, groups.scroll_y().track_scroll(scroll)));
}

Element Inspector::render(Window& window) const {
  using ui_component::button::Button;
  using ui_component::button::Variant;
  const auto& colors = ui::palette();
  const ToolType& type = *host->type();
  const SharedString title = tr(type.title);
  auto send = [](AnyAction action) {
    return [action](const ClickEvent&, Window& window) { window.dispatch(action); };
  };

  auto heading = row()
                     .min_height(52)
                     .padding(8, 16)
                     .gap(10)
                     .child(svg(type.icon).size(16).text_color(colors.text_secondary))
                     .child(div()
                                .flex()
                                .min_width(0)
                                .text(14, 18)
                                .font_weight(600)
                                .role(Role::Heading)
                                .child(title));
  auto top = column().no_shrink().border_bottom(1).border_color(colors.separator);
  if (type.apply) {
    auto apply = [tool = host->tool()](const ClickEvent&, Window& window) {
      tool.update([&](tool::Tool& it) { it.apply(window); });
    };
    top.child(heading).child(
        row()
            .padding_x(16)
            .padding_bottom(10)
            .gap(8)
            .child(div().flex().child(Button{.id = "tool-cancel",
                                             .label = tr("common.cancel"),
                                             .size = ui_component::button::Size::Small,
                                             .full_width = true,
                                             .on_click = send(::pdf::CloseTool{})}))
            .child(div().flex().child(Button{.id = "tool-apply",
                                             .label = tr(*type.apply),
                                             .variant = Variant::Primary,
                                             .size = ui_component::button::Size::Small,
                                             .disabled = !host->tool()->can_apply(),
                                             .full_width = true,
                                             .on_click = apply})));
  } else {
    top.child(heading.child(Button{.id = "tool-done",
                                   .label = tr("tools.done"),
                                   .size = ui_component::button::Size::Small,
                                   .on_click = send(::pdf::CloseTool{})}));
  }
  const tool::Tool& tool = host->tool().read();
  if (auto below = tool.below_buttons(window))
    top.child(column().padding_x(8).padding_bottom(10).align_items(Align::Stretch).child(below));
  auto body = column()
                  .id("inspector-body")
                  .fill()
                  .padding(14, 8)
                  .padding_bottom(ui::Notice::kRoom)
                  .scroll_y()
                  .track_scroll(scroll)
                  .child(host->tool());
  if (tool.is_working()) body.opacity(0.45f).ignore_pointer();
  auto inspector = panel(width)
                       .id("inspector")
                       .role(Role::Group)
                       .label(title)
                       .child(top)
                       .child(ui_component::scroll_area("inspector-area", scroll, body));
  if (auto end = tool.at_the_end(window))
    inspector.child(column()
                        .no_shrink()
                        .padding(10, 16)
                        .align_items(Align::Stretch)
                        .border_top(1)
                        .border_color(colors.separator)
                        .child(end));
  return inspector;
}

}  // namespace pdf_editor::workspace
