#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "pdf_editor/sidebar/sidebar.h"
#include "ui/palette.h"
#include "ui/tip.h"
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

Element Sidebar::outline() {
  auto list = uniform_list("outline", outline_.rows().size(),
                           [this](size_t start, size_t end, Window&) {
                             std::vector<Element> rows;
                             for (size_t i = start; i < end; ++i) rows.push_back(outline_row(i));
                             return rows;
                           })
                  .fill()
                  .padding(6, 8)
                  .track_scroll(outline_scroll_);
  return ui_component::scroll_area("outline-area", outline_scroll_, list);
}

Element Sidebar::outline_row(size_t index) {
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
                  .on_click(listener([this, place](const ClickEvent&, Window& window) {
                    if (!place) return;
                    viewer_.update([&](viewer::PdfViewer& it) { it.scroll_to_page(*place); });
                    viewer_->focus().focus(window);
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
