#include "pdf_editor/workspace/toolbar.h"

#include <algorithm>
#include <cmath>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/actions/actions.h"
#include "shell/actions.h"
#include "shell/identity.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui/title_bar.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
namespace pdf = ::pdf;  // the commands, not the file format
using ui::Tip;
using ui::widgets::IconButton;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;
using viewer::PdfViewer;
using viewer::ZoomMode;

namespace {

constexpr float kButton = 28, kGap = 4, kSeparator = 9, kZoomMenu = 60;
constexpr float kArrow = 24, kBadgePadding = 5;
constexpr float kLogo = 28, kStart = 8, kEnd = 6 + 3 * 46;  // with the window's buttons

float text_width(const SharedString& text, float size, float weight, Window& window) {
  TextRun run = window.text_style().run(text.size());
  run.font.weight = weight;
  return std::ceil(app().text_system().shape_line(text, size, {&run, 1}).width());
}

Element separator() {
  return div().no_shrink().size(1, 16).margin_x(4).background(ui::palette().line);
}

IconButton button(SharedString id, SharedString icon, SharedString title, AnyAction action) {
  return {
      .id = id, .icon = std::move(icon), .tip = Tip{std::move(title)}, .action = std::move(action)};
}

// --- Zoom ----------------------------------------------------------------------------------------

SharedString percent_text(float zoom) {
  return fmt::format("{}%", std::lround(zoom * 100));
}

void fill_zoom_menu(const WeakEntity<PdfViewer>& viewer, PopupMenu& menu) {
  auto shown = viewer.upgrade();
  if (!shown) return;
  menu.min_width(160);
  auto entry = [&](SharedString label, AnyAction action, ZoomMode mode) {
    menu.item({.label = std::move(label),
               .action = std::move(action),
               .checked = shown->zoom_mode() == mode});
  };
  entry(tr("zoom.automatic"), pdf::AutomaticZoom{}, ZoomMode::Automatic);
  entry(tr("menu.fit_width"), pdf::FitWidth{}, ZoomMode::FitWidth);
  entry(tr("menu.fit_page"), pdf::FitPage{}, ZoomMode::FitPage);
  menu.separator();
  for (float zoom : {0.5f, 0.75f, 1.f, 1.25f, 1.5f, 2.f, 3.f, 4.f, 6.4f})
    menu.item(
        {.label = percent_text(zoom),
         .on_choose = [viewer,
                       zoom](Window&) { viewer.update([&](PdfViewer& it) { it.set_zoom(zoom); }); },
         .checked =
             shown->zoom_mode() == ZoomMode::Custom && std::abs(shown->zoom() - zoom) < 0.005f});
}

Element zoom_menu(const Entity<PdfViewer>& viewer) {
  return DropdownMenu{
      .id = "zoom-menu",
      .trigger =
          [zoom = percent_text(viewer->zoom())](const DropdownMenu::Trigger& trigger) {
            const auto& theme = ui_component::theme::Theme::global();
            auto button = row()
                              .id("zoom-level")
                              .size(kZoomMenu, kButton)
                              .center()
                              .radius(6)
                              .tabular_figures()
                              .role(Role::Button)
                              .label(tr("toolbar.zoom_level"))
                              .value_text(zoom)
                              .expanded(trigger.is_open)
                              .focusable()
                              .focused(style().shadow(ui_component::button::focus_ring()))
                              .hover(style().background(theme.hover()))
                              .on_click(trigger.on_click)
                              .child(zoom);
            if (trigger.is_open)
              button.background(theme.pressed());
            else
              button.tooltip(Tip{tr("toolbar.zoom_level")});
            return button;
          },
      .menu = [viewer = viewer.weak()](PopupMenu& menu, Window&) { fill_zoom_menu(viewer, menu); }};
}

// --- The centre ----------------------------------------------------------------------------------

SharedString page_text(size_t page, size_t count) {
  return tr("toolbar.page", {{"n", page}, {"total", count}});
}

/// The widest that the indicator gets, so that the arrows stay in place while pages turn.
float page_text_width(size_t count, Window& window) {
  size_t widest = 8;
  while (widest * 10 + 8 <= count) widest = widest * 10 + 8;
  return std::max(text_width(page_text(std::max(widest, count), count), 13, 400, window),
                  text_width(page_text(widest, count), 13, 400, window));
}

float badge_width(Window& window) {
  return text_width(tr("toolbar.edited"), 11, 500, window) + 2 * kBadgePadding + 2;
}

float center_width(size_t pages, Window& window) {
  float arrows = pages > 1 ? 2 * (kArrow + kGap) : 0;
  return page_text_width(pages, window) + arrows + 8 + badge_width(window);
}

Element page_indicator(const Toolbar& state, Window& window) {
  size_t page = state.viewer->current_page(), count = state.document->page_count();
  auto box = row()
                 .height(kArrow)
                 .width(page_text_width(count, window))
                 .no_wrap()
                 .center()
                 .tabular_figures();
  if (state.page_entry)
    return box.gap(kGap)
        .child(ui_component::input::Input{.state = state.page_entry,
                                          .name = tr("menu.go_to_page"),
                                          .size = ui_component::input::Size::XSmall,
                                          .purpose = InputPurpose::Number,
                                          .align = TextAlign::Center,
                                          .style = style().width(44)})
        .child(fmt::format("/ {}", count));
  const auto& theme = ui_component::theme::Theme::global();
  return box.id("page-indicator")
      .radius(6)
      .hover(style().background(theme.hover()))
      .role(Role::Button)
      .label(page_text(page + 1, count))
      .tooltip(Tip{.title = tr("menu.go_to_page"), .action = pdf::GoToPage{}})
      .on_press([](const PressEvent&, Window& window) { window.prevent_default(); })
      .on_click([](const ClickEvent&, Window& window) { window.dispatch(pdf::GoToPage{}); })
      .child(page_text(page + 1, count));
}

Element page_controls(const Toolbar& state, Window& window) {
  size_t page = state.viewer->current_page(), count = state.document->page_count();
  auto arrow = [&](SharedString id, SharedString icon, SharedString title, AnyAction action,
                   bool enabled) {
    IconButton it = button(id, std::move(icon), std::move(title), std::move(action));
    it.width = it.height = kArrow;
    it.is_round = true;
    it.disabled = !enabled;
    return it;
  };
  auto controls = row().no_shrink().gap(kGap);
  if (count > 1)
    controls.child(arrow("previous-page", "icons/chevron-left.svg", tr("toolbar.previous_page"),
                         pdf::PreviousPage{}, page > 0));
  controls.child(page_indicator(state, window));
  if (count > 1)
    controls.child(arrow("next-page", "icons/chevron-right.svg", tr("toolbar.next_page"),
                         pdf::NextPage{}, page + 1 < count));

  // The badge keeps its place free: the page controls must not move when a change is made.
  auto badge = row().no_shrink().size(badge_width(window), 18).margin_left(8 - kGap);
  if (state.is_unsaved)
    badge.id("edited")
        .center()
        .radius(4)
        .background(ui::palette().control_background)
        .text(11, 14)
        .font_weight(500)
        .text_color(ui::palette().text_secondary)
        .child(tr("toolbar.edited"));
  return controls.child(badge);
}

// --- The right side ------------------------------------------------------------------------------

void fill_more_menu(const ToolbarFit& fit, PopupMenu& menu) {
  menu.min_width(220);
  auto entry = [&](SharedString label, AnyAction action) {
    menu.item({.label = std::move(label), .action = std::move(action)});
  };
  if (!fit.undo_redo) {
    entry(tr("menu.undo"), pdf::Undo{});
    entry(tr("menu.redo"), pdf::Redo{});
    menu.separator();
  }
  if (!fit.zoom_buttons) {
    entry(tr("menu.zoom_in"), pdf::ZoomIn{});
    entry(tr("menu.zoom_out"), pdf::ZoomOut{});
    if (!fit.zoom_menu) {
      entry(tr("menu.actual_size"), pdf::ActualSize{});
      entry(tr("menu.fit_width"), pdf::FitWidth{});
      entry(tr("menu.fit_page"), pdf::FitPage{});
    }
    menu.separator();
  }
  if (!fit.find_button) {
    entry(tr("menu.find"), pdf::Find{});
    menu.separator();
  }
  entry(tr("menu.open"), pdf::Open{});
  if (!fit.save_button) entry(tr("menu.save"), pdf::Save{});
  entry(tr("menu.save_as"), pdf::SaveAs{});
  menu.separator();
  menu.item({.label = tr("about.version", {{"version", shell::app().version}}), .disabled = true});
}

Element more_button(const ToolbarFit& fit) {
  return DropdownMenu{.id = "more",
                      .trigger =
                          [](const DropdownMenu::Trigger& trigger) {
                            return IconButton{.id = "more-button",
                                              .icon = "icons/ellipsis.svg",
                                              .tip = Tip{tr("chrome.more")},
                                              .selected = trigger.is_open,
                                              .on_click = trigger.on_click};
                          },
                      .menu = [fit](PopupMenu& menu, Window&) { fill_more_menu(fit, menu); },
                      .placement = {.align = ui_base::popup::OverlayAlign::End, .gap = 4}};
}

float menu_strip_width(Window& window) {
  float width = 0;
  for (const auto& menu : ui_base::global_state::GlobalState::current().menus)
    width += text_width(menu.name, 13, 400, window) + 22;
  return width;
}

}  // namespace

ToolbarFit fit_toolbar(float window_width, const ToolbarWidths& widths) {
  ToolbarFit fit;
  auto left = [&] {
    float width = kStart + kLogo + kGap + (fit.menu_strip ? widths.menu_strip : widths.menu_button);
    width += 3 * kGap + kButton + kGap + kSeparator;
    if (fit.zoom_menu) width += kGap + kZoomMenu;
    if (fit.zoom_buttons) width += 2 * (kGap + kButton);
    return width;
  };
  auto right = [&] {
    float width = kButton + kEnd;
    if (fit.find_button) width += kButton + kGap;
    if (fit.undo_redo) width += 2 * (kButton + kGap) + kSeparator + kGap;
    if (fit.save_button) width += kButton + 2 * kGap + kSeparator;
    return width;
  };
  float center = widths.center + 24;
  auto is_centered = [&] { return window_width >= 2 * std::max(left(), right()) + center; };
  auto has_room = [&] { return window_width >= left() + right() + center; };

  if (!is_centered()) fit.zoom_buttons = false;
  // Long documents need more room in the centre, which is no reason to hide the menus.
  constexpr float kMostOffCenter = 40;
  if (window_width < 2 * std::max(left(), right()) + center - 2 * kMostOffCenter)
    fit.menu_strip = false;
  // What stands at the right goes only where that helps.
  for (bool ToolbarFit::*part : {&ToolbarFit::undo_redo, &ToolbarFit::save_button})
    if (!is_centered() && (right() > left() || !has_room())) fit.*part = false;
  if (!has_room()) fit.zoom_menu = false;
  if (!has_room()) fit.find_button = false;
  return fit;
}

Element Toolbar::render(Window& window) const {
  using ui::chrome::TitleBar;
  ToolbarWidths widths{.menu_strip = menu_strip_width(window),
                       .menu_button = text_width(tr("chrome.menu"), 13, 400, window) + 42};
  if (!document) {
    bool fits = window.viewport_size().width >= widths.menu_strip + 320;
    SharedString name(shell::app().display_name);
    return TitleBar{.center = div().text_color(ui::palette().text_muted).truncate().child(name),
                    .trailing = {{button("open-settings", "icons/settings.svg",
                                         tr("settings.title"), shell::OpenSettings{})}},
                    .menus = fits ? TitleBar::Menus::Strip : TitleBar::Menus::Compact};
  }
  widths.center = center_width(document->page_count(), window);
  ToolbarFit fit = fit_toolbar(window.viewport_size().width, widths);

  TitleBar bar{.center = page_controls(*this, window),
               .menus = fit.menu_strip ? TitleBar::Menus::Strip : TitleBar::Menus::Compact,
               .pin_center = true};
  IconButton sidebar =
      button("toggle-sidebar", "icons/panel-left.svg", tr("toolbar.sidebar"), pdf::ToggleSidebar{});
  sidebar.selected = sidebar_open;
  sidebar.is_toggle = true;
  bar.leading = {row().margin_left(2 * kGap).child(sidebar), separator()};
  if (fit.zoom_buttons)
    bar.leading.push_back(
        button("zoom-out", "icons/zoom-out.svg", tr("toolbar.zoom_out"), pdf::ZoomOut{}));
  if (fit.zoom_menu) bar.leading.push_back(zoom_menu(viewer));
  if (fit.zoom_buttons)
    bar.leading.push_back(
        button("zoom-in", "icons/zoom-in.svg", tr("toolbar.zoom_in"), pdf::ZoomIn{}));

  if (fit.undo_redo) {
    IconButton undo = button("undo", "icons/undo-2.svg", tr("menu.undo"), pdf::Undo{});
    undo.disabled = !document->state().undo;
    IconButton redo = button("redo", "icons/redo-2.svg", tr("menu.redo"), pdf::Redo{});
    redo.disabled = !document->state().redo;
    bar.trailing = {{undo}, {redo}, {separator()}};
  }
  if (fit.find_button) {
    IconButton find = button("find", "icons/search.svg", tr("toolbar.find"), pdf::Find{});
    find.selected = find_open;
    bar.trailing.push_back({find});
  }
  if (fit.save_button) {
    if (fit.find_button) bar.trailing.push_back({separator()});
    IconButton save = button("save", "icons/save.svg", tr("menu.save"), pdf::Save{});
    save.disabled = !is_unsaved;
    bar.trailing.push_back({save});
  }
  bar.trailing.push_back({more_button(fit)});
  return bar;
}

}  // namespace pdf_editor::workspace
