#include "ui/title_bar.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/global.h"
#include "framework/window.h"
#include "ui/logo.h"
#include "ui_component/theme/theme.h"

namespace ui::chrome {

using namespace framework;
using ui_component::theme::Theme;

namespace {

constexpr float kStart = 8, kEnd = 6;
constexpr float kButton = 46, kButtons = 3 * kButton;

Container caption_button(const char* id, SharedString icon, float icon_size, SharedString name,
                         WindowArea area) {
  return row()
      .id(SharedString(std::string_view(id)))
      .size(kButton, full())
      .center()
      .window_area(area)
      .role(Role::Button)
      .label(std::move(name))
      .child(svg(std::move(icon)).size(icon_size));
}

}  // namespace

Element CaptionButtons::render(Window& window) const {
  const auto& theme = Theme::global();
  bool dark = theme.is_dark();
  Hsla glyph = theme.colors.foreground;
  if (!window.is_active()) glyph = glyph.faded(0.45f);
  StyleBuilder hover = style().background(dark ? white(0.07f) : black(0.06f));
  StyleBuilder pressed = style().background(dark ? white(0.04f) : black(0.04f));

  auto minimize = caption_button("minimize", "icons/window-minimize.svg", 14, tr("chrome.minimize"),
                                 WindowArea::Minimize);
  bool is_maximized = window.is_maximized();
  auto maximize = caption_button(
      "maximize",
      is_maximized ? SharedString("icons/window-restore.svg") : "icons/window-maximize.svg", 13,
      is_maximized ? tr("chrome.restore") : tr("chrome.maximize"), WindowArea::Maximize);
  auto close =
      caption_button("close", "icons/window-close.svg", 16, tr("chrome.close"), WindowArea::Close);
  return row()
      .id("caption-buttons")
      .no_shrink()
      .height(full())
      .text_color(glyph)
      .child(minimize.hover(hover).pressed(pressed))
      .child(maximize.hover(hover).pressed(pressed))
      .child(close.hover(style().background(rgb(0xc42b1c)).text_color(white()))
                 .pressed(style().background(rgb(0xc83c31)).text_color(white())));
}

Element TitleBar::render(Window&) {
  const auto& colors = Theme::global().colors;
  auto leading_group = row()
                           .id("title-bar-leading")
                           .no_shrink()
                           .block_pointer()
                           .gap(4)
                           .child(row().padding_x(6).child(logo::BrandLogo{16}));
  if (menus != Menus::None) leading_group.child(MenuStrip{.compact = menus == Menus::Compact});
  for (Element& item : leading) leading_group.child(item);

  // The caption buttons push the middle to the left; the left side makes up for them.
  auto left = row().flex().basis(kButtons + kEnd - kStart).height(full()).child(leading_group);
  auto middle = row().padding_x(12).justify(Justify::Center).child(center);
  if (pin_center)
    middle.no_shrink();
  else
    middle.shrink().min_width(0);

  auto drag = row()
                  .id("title-bar-drag")
                  .flex()
                  .min_width(0)
                  .height(full())
                  .padding_left(kStart)
                  .padding_right(kEnd)
                  .window_area(WindowArea::Drag)
                  .child(left)
                  .child(middle)
                  .child(components::overflow::OverflowRow{.id = "title-bar-trailing",
                                                           .items = std::move(trailing)});
  return row()
      .id("title-bar")
      .no_shrink()
      .width(full())
      .height(40)
      .background(transparent ? Fill() : colors.title_bar_background)
      .border_bottom(1)
      .border_color(colors.title_bar_border)
      .child(drag)
      .child(CaptionButtons());
}

}  // namespace ui::chrome
