#include "pdf_editor/workspace/toolbar.h"

#include <algorithm>
#include <cmath>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/workspace/connect_chip.h"
#include "pdf_editor/workspace/toolbar_menus.h"
#include "pdf_editor/workspace/tools.h"
#include "shell/actions.h"
#include "shell/identity.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui/title_bar.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
namespace pdf = ::pdf;  // the commands, not the file format
using ui::Tip;
using ui::widgets::IconButton;

namespace {

constexpr float kButton = 28, kGap = 4, kSeparator = 9;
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
  return page_text_width(pages, window) + arrows;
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

Element page_controls(const Toolbar& state, bool has_badge, Window& window) {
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

  if (!has_badge) return controls;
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
    if (fit.zoom_menu) width += kGap + zoom_menu_width;
    if (fit.zoom_buttons) width += 2 * (kGap + kButton);
    return width;
  };
  auto right = [&] {
    float width = kButton + kEnd;
    auto add = [&](bool shown, int buttons) {
      if (shown) width += static_cast<float>(buttons) * (kButton + kGap);
    };
    add(fit.find_button, 1);
    add(fit.manage_pages_button, widths.manage_pages);
    add(fit.undo_redo, 2);
    add(fit.save_button, 1);
    add(fit.share_buttons, widths.share);
    add(fit.panel_buttons, widths.panels);
    if (widths.chip > 0) width += kGap + (fit.chip_label ? widths.chip : widths.chip_icon);
    if (fit.undo_redo) width += kSeparator + kGap;
    if (fit.save_button || fit.share_buttons || fit.panel_buttons) width += kSeparator + kGap;
    return width;
  };
  float center = widths.center + 24;
  auto is_centered = [&] { return window_width >= 2 * std::max(left(), right()) + center; };
  auto has_room = [&] { return window_width >= left() + right() + center; };

  // Long words and long documents need more room, which is no reason to hide what fits.
  constexpr float kMostOffCenter = 40;
  auto is_nearly_centered = [&] {
    return window_width >= 2 * std::max(left(), right()) + center - 2 * kMostOffCenter;
  };
  auto fits_all = [&] {
    return is_centered() || (is_nearly_centered() && has_room() && left() > right());
  };

  if (!fits_all()) fit.zoom_buttons = false;
  if (!fits_all()) fit.chip_label = false;
  if (!is_nearly_centered()) fit.menu_strip = false;
  // What stands at the right goes only where that helps.
  if (!is_centered() && (right() > left() || !has_room())) fit.manage_pages_button = false;
  // Undo is missed the most.
  if (!is_nearly_centered() && (right() > left() || !has_room())) fit.undo_redo = false;
  if (!fit.undo_redo)
    for (bool ToolbarFit::*part :
         {&ToolbarFit::panel_buttons, &ToolbarFit::share_buttons, &ToolbarFit::save_button})
      if (!is_centered() && (right() > left() || !has_room())) fit.*part = false;
  if (!has_room()) fit.zoom_menu = false;
  if (!has_room()) fit.find_button = false;
  // Large letters on a small screen: nothing may lie under the window's buttons.
  if (!has_room()) fit.badge = false;
  return fit;
}

Element Toolbar::render(Window& window) const {
  using ui::chrome::TitleBar;
  ToolbarWidths widths{.menu_strip = menu_strip_width(window),
                       .menu_button = text_width(tr("chrome.menu"), 13, 400, window) + 42};
  auto chip = ConnectChip::now();
  if (!document) {
    bool fits = window.viewport_size().width >= widths.menu_strip + 320;
    SharedString name(shell::app().display_name);
    TitleBar bar{.center = div().text_color(ui::palette().text_muted).truncate().child(name),
                 .trailing = {{button("open-settings", "icons/settings.svg", tr("settings.title"),
                                      shell::OpenSettings{})}},
                 .menus = fits ? TitleBar::Menus::Strip : TitleBar::Menus::Compact};
    if (chip) bar.trailing.push_back({*chip});
    return bar;
  }
  auto count = [](std::initializer_list<std::string_view> commands) {
    return static_cast<int>(std::ranges::count_if(commands, find_tool));
  };
  widths.badge = 8 + badge_width(window);
  widths.center = center_width(document->page_count(), window) + widths.badge;
  widths.manage_pages = count({"organizer::organizer"});
  widths.share = count({"pdf::Print", "pdf::SendByEmail"});
  widths.panels = 1 + count({"pdf::ToggleAssistant"});
  if (chip) {
    widths.chip = chip->width(window);
    chip->with_label = false;
    widths.chip_icon = chip->width(window);
  }
  ToolbarFit fit = fit_toolbar(window.viewport_size().width, widths);

  TitleBar bar{.center = page_controls(*this, fit.badge, window),
               .menus = fit.menu_strip ? TitleBar::Menus::Strip : TitleBar::Menus::Compact,
               .pin_center = true};
  IconButton sidebar =
      button("toggle-sidebar", "icons/panel-left.svg", tr("toolbar.sidebar"), pdf::ToggleSidebar{});
  sidebar.selected = sidebar_open && !tool;
  sidebar.disabled = tool != nullptr;
  sidebar.is_toggle = true;
  bar.leading = {row().margin_left(2 * kGap).child(sidebar), separator()};
  auto for_pages = [&](IconButton it) {
    it.disabled = !shows_pages;
    return it;
  };
  if (fit.zoom_buttons)
    bar.leading.push_back(for_pages(
        button("zoom-out", "icons/zoom-out.svg", tr("toolbar.zoom_out"), pdf::ZoomOut{})));
  if (fit.zoom_menu) bar.leading.push_back(zoom_menu(viewer, shows_pages));
  if (fit.zoom_buttons)
    bar.leading.push_back(
        for_pages(button("zoom-in", "icons/zoom-in.svg", tr("toolbar.zoom_in"), pdf::ZoomIn{})));

  auto add = [&](IconButton it, bool is_on = false) {
    it.selected = is_on;
    bar.trailing.push_back({std::move(it)});
  };
  /// Buttons of features: each stands here once its tool does.
  auto add_tool = [&](SharedString id, std::string_view name, bool is_on = false,
                      bool is_available = true) {
    const tool::ToolType* type = find_tool(name);
    if (!type) return;
    const bool is_open = type == tool;
    IconButton it = button(std::move(id), type->icon, type->name(),
                           is_open ? pdf::CloseTool{} : type->command());
    it.disabled = !is_available;
    // Who double-clicks wants one e-mail, not two.
    it.on_click = [command = it.action](const ClickEvent& click, Window& window) {
      if (click.click_count == 1) window.dispatch(command);
    };
    add(std::move(it), is_open || is_on);
  };
  if (fit.undo_redo) {
    IconButton undo = button("undo", "icons/undo-2.svg", tr("menu.undo"), pdf::Undo{});
    undo.disabled = !can_undo;
    IconButton redo = button("redo", "icons/redo-2.svg", tr("menu.redo"), pdf::Redo{});
    redo.disabled = !can_redo;
    bar.trailing = {{undo}, {redo}, {separator()}};
  }
  if (fit.manage_pages_button) add_tool("manage-pages", "organizer::organizer");
  if (fit.find_button) {
    IconButton search =
        for_pages(button("find", "icons/search.svg", tr("toolbar.find"), pdf::Find{}));
    const bool is_open = find_bar->is_shown();
    if (is_open)
      search.on_click = [bar = find_bar](const ClickEvent&, Window& window) {
        bar.update([&](find::FindBar& it) { it.hide(window); });
      };
    add(std::move(search), is_open);
  }
  if (fit.save_button || fit.share_buttons || fit.panel_buttons)
    bar.trailing.push_back({separator()});
  if (fit.save_button) {
    IconButton save = button("save", "icons/save.svg", tr("menu.save"), pdf::Save{});
    save.disabled = !is_unsaved && !document->state().was_repaired;
    bar.trailing.push_back({save});
  }
  if (fit.share_buttons) {
    add_tool("print", "pdf::Print");
    add_tool("send-by-email", "pdf::SendByEmail");
  }
  if (fit.panel_buttons) {
    add_tool("toggle-assistant", "pdf::ToggleAssistant", assistant_open && !tool, !tool);
    IconButton tools = button("toggle-tool-panel", "icons/panel-right.svg",
                              tr("toolbar.tool_panel"), pdf::ToggleToolPanel{});
    tools.is_toggle = true;
    tools.disabled = tool != nullptr;
    add(std::move(tools), tools_open);
  }
  bar.trailing.push_back({more_menu(fit)});
  if (chip) {
    chip->with_label = fit.chip_label;
    bar.trailing.push_back({*chip});
  }
  return bar;
}

}  // namespace pdf_editor::workspace
