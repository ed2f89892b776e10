#include "pdf_editor/workspace/start_page.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "pdf_editor/actions/actions.h"
#include "platform/folders.h"
#include "shell/identity.h"
#include "ui/logo.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
namespace pdf = ::pdf;  // the commands, not the file format
namespace fs = std::filesystem;

namespace {

/// "~/Documents" rather than "/home/anna/Documents".
SharedString folder_text(const fs::path& file) {
  fs::path folder = file.parent_path(), home = platform::home_folder();
  fs::path inside = folder.lexically_relative(home);
  if (inside.empty() || *inside.begin() == "..") return SharedString(folder.string());
  return SharedString(inside == "." ? "~" : ("~" / inside).string());
}

Element recent_row(size_t index, const fs::path& file) {
  const auto& theme = ui_component::theme::Theme::global();
  return row()
      .id({"recent", index})
      .height(44)
      .padding_x(12)
      .gap(12)
      .radius(6)
      .role(Role::Button)
      .label(SharedString(file.filename().string()))
      .focusable()
      .focused(style().shadow(ui_component::button::focus_ring()))
      .hover(style().background(theme.hover()))
      .pressed(style().background(theme.pressed()))
      .on_click(
          [index](const ClickEvent&, Window& window) { window.dispatch(pdf::OpenRecent{index}); })
      .child(svg("icons/file-text.svg").size(20).no_shrink().text_color(ui::palette().text_muted))
      .child(column()
                 .flex()
                 .min_width(0)
                 .child(div().truncate().child(SharedString(file.filename().string())))
                 .child(div()
                            .truncate()
                            .text(12, 16)
                            .text_color(ui::palette().text_muted)
                            .child(folder_text(file))));
}

}  // namespace

Element StartPage::render(Window&) const {
  using ui_component::button::Button;
  auto page = column()
                  .id("start")
                  .fill()
                  .scroll_y()
                  .align_items(Align::Center)
                  .padding(72, 24)
                  .gap(16)
                  .child(ui::logo::BrandLogo{56})
                  .child(div()
                             .text(22, 28)
                             .font_weight(600)
                             .role(Role::Heading)
                             .child(SharedString(shell::app().display_name)))
                  .child(div().text_color(ui::palette().text_muted).child(tr("start.hint")))
                  .child(Button{.id = "open",
                                .label = tr("menu.open"),
                                .variant = ui_component::button::Variant::Primary,
                                .on_click = [](const ClickEvent&, Window& window) {
                                  window.dispatch(pdf::Open{});
                                }});
  if (recent.empty()) return page;
  auto list = column().width(full()).max_width(480).margin_top(24).gap(2);
  list.child(div()
                 .padding_x(12)
                 .padding_bottom(6)
                 .text(14, 20)
                 .font_weight(600)
                 .role(Role::Heading)
                 .child(tr("start.recent")));
  for (size_t i = 0; i < recent.size(); ++i) list.child(recent_row(i, recent[i]));
  return page.child(list);
}

}  // namespace pdf_editor::workspace
