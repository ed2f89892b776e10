#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/document/distinct_names.h"
#include "pdf_editor/workspace/workspace.h"
#include "shell/actions.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
namespace pdf = ::pdf;  // the commands, not the file format

namespace {

constexpr float kTabWidth = 240;

/// A tab on its way to another place, and the picture of it under the pointer.
struct DraggedTab {
  EntityId document;
  SharedString title;
};

class DraggedTabView final : public View {
 public:
  explicit DraggedTabView(SharedString title) : title_(std::move(title)) {}
  Element render(Window&) override {
    const auto& theme = ui_component::theme::Theme::global();
    return row()
        .height(32)
        .max_width(kTabWidth)
        .padding_x(12)
        .radius(6)
        .background(theme.colors.background)
        .shadow(theme.popover_shadow())
        .text(12, 16)
        .child(div().truncate().child(title_));
  }

 private:
  SharedString title_;
};

}  // namespace

Element Workspace::tab_strip() {
  const auto& theme = ui_component::theme::Theme::global();
  const auto& colors = theme.colors;
  auto strip = row()
                   .id("tab-strip")
                   .no_shrink()
                   .height(32)
                   .align_items(Align::Stretch)
                   .background(colors.title_bar_background)
                   .border_bottom(1)
                   .border_color(colors.title_bar_border);
  // Many tabs shrink, and then scroll.
  auto tabs = row()
                  .id("tabs")
                  .width(kTabWidth * static_cast<float>(tabs_.size()))
                  .min_width(0)
                  .align_items(Align::Stretch)
                  .scroll_x()
                  .track_scroll(tab_scroll_)
                  .role(Role::TabList)
                  .label(tr("tabs.name"));
  const auto full_names = tab_names();
  const auto names = document::distinct_names(full_names);
  for (size_t i = 0; i < tabs_.size(); ++i) {
    const document::Document& document = tabs_[i].document.read();
    DocumentId id = tabs_[i].document.id();
    SharedString title = document.name();
    bool is_active = id == active_, is_unsaved = tabs_[i].is_unsaved();
    SharedString group = fmt::format("tab-{}", i);

    auto close = row()
                     .id("close")
                     .absolute()
                     .inset(0)
                     .center()
                     .radius(4)
                     .hover(style().background(theme.pressed()))
                     .role(Role::Button)
                     .label(tr("tabs.close"))
                     .tooltip(ui::Tip{.title = tr("tabs.close"), .action = shell::CloseDocument{}})
                     .on_press([](const PressEvent&, Window& window) { window.stop_propagation(); })
                     .on_click(listener([this, id] { close_tab(id); }))
                     .child(svg("icons/close.svg").size(12));
    if (!is_active || is_unsaved) close.opacity(0).group_hover(group, style().opacity(1));
    auto mark = row().relative().size(16).no_shrink();
    if (is_unsaved)
      mark.child(div()
                     .absolute()
                     .top(4.5)
                     .left(4.5)
                     .size(7)
                     .pill()
                     .background(colors.muted_foreground)
                     .group_hover(group, style().opacity(0)));

    auto tab =
        row()
            .id({"tab", i})
            .group(group)
            .flex()
            .min_width(72)
            .max_width(kTabWidth)
            .padding_x(8)
            .gap(6)
            .border_right(1)
            .border_color(colors.title_bar_border)
            .text(12, 16)
            .text_color(is_active ? colors.foreground : colors.muted_foreground)
            .role(Role::Tab)
            .label(full_names[i])
            .selected(is_active)
            .position_in_set(static_cast<uint32_t>(i + 1), static_cast<uint32_t>(tabs_.size()))
            .tooltip(ui::Tip{document.path() ? SharedString(document.path()->string()) : title})
            .on_press(listener([this, id](const PressEvent&, Window& window) {
              window.prevent_default();  // the page gets the focus
              show_tab(id, window);
            }))
            .on_click(
                listener([this, id](const ClickEvent&, Window& window) { show_tab(id, window); }))
            .on_other_click(listener([this, id](const ClickEvent& click) {
              if (click.button == PointerButton::Middle) close_tab(id);
            }))
            .drag(DraggedTab{id, title}, [title] { return make_entity<DraggedTabView>(title); })
            .drag_over<DraggedTab>(style().background(colors.drop_target_background))
            .on_drop<DraggedTab>(
                listener([this, i](const DraggedTab& tab) { move_tab(tab.document, i); }))
            .child(div().flex().min_width(0).truncate().child(names[i]))
            .child(mark.child(close));
    if (is_active)
      tab.background(colors.background);
    else
      tab.hover(style().background(theme.hover()));
    tabs.child(tab);
  }
  return strip.child(tabs)
      .child(row().padding_x(4).no_shrink().child(
          ui::widgets::IconButton{.id = "new-tab",
                                  .icon = "icons/plus.svg",
                                  .tip = ui::Tip{tr("tabs.open")},
                                  .action = pdf::Open{}}))
      .child(div()
                 .id("tab-strip-rest")
                 .flex()
                 .on_drop<DraggedTab>(listener(
                     [this](const DraggedTab& tab) { move_tab(tab.document, tabs_.size()); })));
}

}  // namespace pdf_editor::workspace
