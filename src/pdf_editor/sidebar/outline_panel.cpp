#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "pdf_editor/sidebar/sidebar.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/button.h"
#include "ui_component/scroll_area.h"

namespace pdf_editor::sidebar {

using namespace framework;

void Sidebar::load_outline() {
  outline_state_ = document()->state().number;
  loading_ = spawn(receive_outline(document()->engine().outline(document()->engine_id())));
}

Task<void> Sidebar::receive_outline(engine::Ticket<std::vector<engine::OutlineItem>> ticket) {
  auto items = co_await std::move(ticket);
  if (!items) co_return;
  outline_.set(std::move(*items));
  notify();
}

void Sidebar::show_entry(size_t row) {
  outline_row_ = row;
  outline_scroll_.show_child(row);
  const OutlineRow& entry = outline_.rows()[row];
  if (entry.page_id)
    viewer_.update([&](viewer::PdfViewer& it) { it.go_to(*entry.page_id, entry.place); });
  notify();
}

void Sidebar::on_outline_key(const KeyDownEvent& event, Window& window) {
  const auto& rows = outline_.rows();
  if (event.stroke.modifiers.any() || rows.empty()) return;
  const size_t row = std::min(outline_row_, rows.size() - 1);
  const SharedString& key = event.stroke.key;
  const bool is_open = outline_.is_open(rows[row].path);
  if (key == "up" || key == "down")
    show_entry(key == "down" ? std::min(row + 1, rows.size() - 1) : row - std::min<size_t>(row, 1));
  else if (key == "home" || key == "end")
    show_entry(key == "home" ? 0 : rows.size() - 1);
  else if (key == "enter" || key == "space")
    show_entry(row);
  else if (rows[row].has_children && (key == "right" ? !is_open : key == "left" && is_open))
    outline_.toggle(OutlinePath(rows[row].path)), notify();
  else
    return;
  window.stop_propagation();
}

Element Sidebar::outline(const Window& window) {
  const bool has_keys = outline_focus_.is_focused(window) && window.last_input_was_keyboard();
  auto list = uniform_list("outline", outline_.rows().size(),
                           [this, has_keys](size_t start, size_t end, Window&) {
                             std::vector<Element> rows;
                             for (size_t i = start; i < end; ++i) {
                               auto row = outline_row(i);
                               if (has_keys && i == outline_row_)
                                 row.background(ui::palette().selected_row)
                                     .shadow(ui_component::button::focus_ring());
                               rows.push_back(row);
                             }
                             return rows;
                           })
                  .fill()
                  .padding(6, 8)
                  .padding_right(kBesideScrollbar)
                  .track_scroll(outline_scroll_);
  return column()
      .id("outline-list")
      .flex()
      .min_height(0)
      .track_focus(outline_focus_)
      .role(Role::List)
      .label(tr("sidebar.outline"))
      .on_key_down(listener(
          [this](const KeyDownEvent& event, Window& window) { on_outline_key(event, window); }))
      .child(ui_component::scroll_area("outline-area", outline_scroll_, list));
}

Container Sidebar::outline_row(size_t index) {
  const auto& colors = ui::palette();
  const OutlineRow& entry = outline_.rows()[index];
  auto place = entry.page_id ? document()->position_of(*entry.page_id) : std::nullopt;
  SharedString title = entry.title.empty() ? tr("sidebar.untitled") : entry.title;

  auto line = row()
                  .id({"outline", index})
                  .width(full())
                  .height(28)
                  .padding_left(static_cast<float>(8 + 14 * entry.depth()))
                  .padding_right(10)
                  .gap(4)
                  .radius(6)
                  .cursor(Cursor::PointingHand)
                  .hover(style().background(colors.control_hover_background))
                  .role(Role::ListItem)
                  .label(title)
                  .tooltip(ui::Tip{title})  // most are too long for the panel
                  .selected(index == outline_row_)
                  .on_click(listener([this, index](const ClickEvent&, Window& window) {
                    if (index >= outline_.rows().size()) return;  // a change has just taken it
                    show_entry(index);
                    if (outline_.rows()[index].page_id) viewer_->focus().focus(window);
                  }));
  auto toggle = row().id({"outline-toggle", index}).size(16).no_shrink().center();
  if (entry.has_children) {
    bool is_open = outline_.is_open(entry.path);
    line.expanded(is_open);
    SharedString icon = "icons/chevron-right.svg";
    if (is_open) icon = "icons/chevron-down.svg";
    toggle.child(svg(icon).size(14))
        .role(Role::Button)
        .label(title)
        .on_click(listener([this, path = entry.path](const ClickEvent&, Window& window) {
          window.stop_propagation();
          outline_.toggle(path);
          notify();
        }));
  }
  line.child(toggle).child(div().flex().min_width(0).truncate().child(title));
  if (place)
    line.child(div()
                   .no_shrink()
                   .text(11, 14)
                   .text_color(colors.text_muted)
                   .tabular_figures()
                   .child(std::to_string(*place + 1)));
  return line;
}

}  // namespace pdf_editor::sidebar
