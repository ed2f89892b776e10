#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/assistant/assistant_panel.h"
#include "pdf_editor/preferences/preferences.h"
#include "pdf_editor/workspace/document_notices.h"
#include "pdf_editor/workspace/tool_panel.h"
#include "pdf_editor/workspace/toolbar.h"
#include "pdf_editor/workspace/tools.h"
#include "pdf_editor/workspace/workspace.h"
#include "shell/update/updates.h"
#include "ui/palette.h"
#include "ui/title_bar.h"
#include "ui_base/motion/transition.h"
#include "ui_component/root.h"
#include "ui_component/theme/theme.h"

namespace pdf_editor::workspace {

using namespace framework;
using ui_component::theme::Theme;

namespace {

constexpr float kNarrow = 760, kCompact = 960, kSidebar = 220;

Container floating_card() {
  const auto& theme = Theme::global();
  return row()
      .radius(12)
      .background(theme.colors.popover_background)
      .text_color(theme.colors.popover_foreground)
      .shadow(theme.popover_shadow());
}

Element drop_hint() {
  return row()
      .absolute()
      .inset(0)
      .center()
      .ignore_pointer()
      .background(ui::palette().primary_tint)
      .child(floating_card()
                 .padding(10, 16)
                 .gap(8)
                 .text(14, 20)
                 .font_weight(500)
                 .child(svg("icons/file-up.svg").size(18))
                 .child(tr("open.drop")));
}

using Step = tool::Tool::Step;

/// What is being typed comes first, then the document's own steps.
bool can_step(const tool::ToolHost& host, const document::Document& document, Step step) {
  if (host.tool() && host.tool()->has_step(step)) return true;
  if (step == Step::Undo)
    return host.is_editing() || host.has_given_up() || document.state().undo.has_value();
  if (host.is_editing() || host.can_redo()) return host.can_redo();
  return document.state().redo.has_value() || host.has_undone();
}

}  // namespace

void Workspace::toggle_sidebar(Window& window) {
  if (const Tab* tab = active_tab(); sidebar_open_ && tab && tab->sidebar->has_keys(window))
    window.focus(tab->viewer->focus());
  sidebar_open_ = !sidebar_open_;
  sidebar_gave_way_ = false;
  notify();
}

/// For a document that opens. Without the setting, what the user chose for those before it holds.
void Workspace::prepare_sidebar() {
  bool opens = preferences::current().sidebar_on_open;
  if (!opens && !tabs_.empty()) return;
  bool has_room = !narrow_.value_or(false);
  sidebar_open_ = opens && has_room;
  sidebar_gave_way_ = opens && !has_room;
}

void Workspace::follow_width(float width) {
  if (compact_ != (width < kCompact)) {
    compact_ = !compact_;
    tools_in_compact_ = false;
  }
  bool is_narrow = width < kNarrow;
  if (narrow_ == is_narrow) return;
  narrow_ = is_narrow;
  if (is_narrow && sidebar_open_) {
    sidebar_open_ = false;
    sidebar_gave_way_ = true;
  } else if (!is_narrow && std::exchange(sidebar_gave_way_, false)) {
    sidebar_open_ = true;
  }
}

Element Workspace::main_row(Window& window) {
  const Tab* tab = active_tab();
  if (!tab && *opening_ > 0) return div().fill().background(ui::palette().surface_deep);
  if (!tab) return start_;

  if (tab->host->tool())
    return row()
        .fill()
        .align_items(Align::Stretch)
        .child(document_area(*tab))
        .child(Inspector{tab->host, inspector_scroll_});

  const auto& theme = Theme::global();
  float width = ui_base::motion::ValueTransition::animate(
      "sidebar", "width", sidebar_open_ ? kSidebar : 0,
      {.duration = 160ms, .easing = theme.motion.easing_decelerate}, window);
  auto content = row().fill().align_items(Align::Stretch);
  if (width > 0)
    content.child(row()
                      .id("sidebar")
                      .no_shrink()
                      .clip()
                      .width(width)
                      .align_items(Align::Stretch)
                      .justify(Justify::End)
                      .child(row()
                                 .no_shrink()
                                 .width(kSidebar)
                                 .align_items(Align::Stretch)
                                 .background(theme.colors.sidebar_background)
                                 .border_right(1)
                                 .border_color(theme.colors.sidebar_border)
                                 .child(tab->sidebar)));
  content.child(document_area(*tab));
  if (assistant_open_) content.child(assistant_);
  if (shows_tool_panel()) content.child(ToolPanel{tab->host, tools_scroll_});
  return content;
}

/// The pages, with the bars above them. Commands of layers and tools are heard from here.
Element Workspace::document_area(const Tab& tab) const {
  const auto& host = tab.host.read();
  auto area =
      column().id({"document", tab.document.id()}).flex().min_width(0).align_items(Align::Stretch);
  auto add_commands = [&](const tool::LayerPtr& layer) {
    layer.update([&](viewer::PageLayer& it) { it.add_commands(area); });
  };
  const bool lists_signatures = host.type() && (host.type() == find_tool("sign::sign") ||
                                                host.type() == find_tool("sign::check_signatures"));
  auto typed = engine::SaveLevel::None;
  if (tab.document->is_signed())
    for (const auto& it : host.typed()) typed = std::max(typed, it.edit.edit.traits().level);
  area.child(DocumentNotices{tab.document, tab.is_unsaved(), !lists_signatures, typed});
  for (const tool::LayerPtr& layer : host.layers()) {
    add_commands(layer);
    if (!host.tool()) area.child(layer);
  }
  Element shown = tab.viewer;
  if (const auto& tool = host.tool()) {
    add_commands(tool);
    if (auto other = tool->instead_of_pages()) shown = other;
  }
  auto pages = column().relative().flex().min_height(0).child(shown);
  if (tab.find->is_shown())
    pages.child(div().absolute().top(find::FindBar::kTop).right(16).child(tab.find));
  return area.child(pages);
}

Element Workspace::render(Window& window) {
  follow_width(window.viewport_size().width);
  show_state(window);
  if (!window.has_drag()) files_over_ = false;

  const auto& colors = Theme::global().colors;
  const Tab* tab = active_tab();
  auto root =
      column()
          .id("workspace")
          .key_context("Workspace")
          .relative()
          .fill()
          .background(colors.background)
          .text_color(colors.foreground)
          .on_drag_move<DraggedFiles>(listener([this](const DraggedFiles&, const MoveEvent& event) {
            const Tab* shown = active_tab();
            const bool opens =
                !shown || !shown->host->tool() || !shown->host->tool()->takes_files(event.position);
            if (std::exchange(files_over_, opens) != opens) notify();
          }))
          .on_drop<DraggedFiles>(listener([this](const DraggedFiles& files) {
            files_over_ = false;
            open_files(files.paths);
          }));
  with_commands(root, window);
  ui::chrome::with_menu_keys(root);

  root.child(tab ? Toolbar{.document = tab->document,
                           .viewer = tab->viewer,
                           .page_entry = page_entry_,
                           .find_bar = tab->find,
                           .is_unsaved = tab->is_unsaved(),
                           .can_undo = can_step(tab->host.read(), tab->document.read(), Step::Undo),
                           .can_redo = can_step(tab->host.read(), tab->document.read(), Step::Redo),
                           .sidebar_open = sidebar_open_,
                           .tools_open = shows_tool_panel(),
                           .assistant_open = assistant_open_,
                           .tool = tab->host->type(),
                           .shows_pages = !tab->host->covers_pages()}
                 : Toolbar{});
  if (tabs_.size() > 1) root.child(tab_strip());
  auto content = row().relative().flex().min_height(0).width(full()).align_items(Align::Stretch);
  content.child(main_row(window));
  root.child(content);
  root.child(shell::update::UpdateCard());
  // A dialog takes no files, or those it gets for itself.
  if (files_over_ && !ui_component::root::WindowState::of(window)->has_layers())
    root.child(drop_hint());
  return root;
}

}  // namespace pdf_editor::workspace
