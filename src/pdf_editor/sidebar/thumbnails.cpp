#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/sidebar/sidebar.h"
#include "pdf_editor/viewer/page_menu.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/scroll_area.h"

namespace pdf_editor::sidebar {

using namespace framework;
using viewer::images::Requester;

namespace {

constexpr float kRowHeight = 206;
constexpr Size kLargest = {132, 168};

}  // namespace

Element Sidebar::thumbnails(const Window& window) {
  has_key_focus_ = focus_.is_focused(window) && window.last_input_was_keyboard();
  auto list =
      uniform_list("thumbnails", document()->page_count(),
                   [this](size_t start, size_t end, Window&) { return thumbnail_rows(start, end); })
          .fill()
          .padding(6, 8)
          .padding_right(kBesideScrollbar)
          .track_scroll(thumbnail_scroll_);
  auto panel = page_menus_.list(column(), viewer::fill_page_menu);
  return panel.id("thumbnail-list")
      .flex()
      .min_height(0)
      .key_context("Thumbnails")
      .track_focus(focus_)
      .on_action<::pdf::ScrollHome>(
          listener([this](const ::pdf::ScrollHome&, Window& window) { show_page(0, window); }))
      .on_action<::pdf::ScrollEnd>(listener([this](const ::pdf::ScrollEnd&, Window& window) {
        show_page(document()->page_count() - 1, window);
      }))
      .role(Role::List)
      .label(tr("sidebar.thumbnails"))
      .child(ui_component::scroll_area("thumbnail-area", thumbnail_scroll_, list));
}

std::vector<Element> Sidebar::thumbnail_rows(size_t start, size_t end) {
  const auto& pages = *document()->pages();
  end = std::min(end, pages.size());
  const auto pictures = images_.update([&](auto& it) {
    return it.previews(pages, start, end, engine::Priority::Idle, Requester::Sidebar);
  });

  std::vector<Element> rows;
  for (size_t i = start; i < end; ++i) rows.push_back(thumbnail(i, pictures[i - start]));
  return rows;
}

Element Sidebar::thumbnail(size_t page, const ImagePtr& image) {
  const auto& colors = ui::palette();
  const auto& entry = (*document()->pages())[page];
  float scale = std::min(kLargest.width / entry.width, kLargest.height / entry.height);
  auto paper = div()
                   .size(entry.width * scale, entry.height * scale)
                   .no_shrink()
                   .background(white())
                   .shadow({{.spread = 1, .color = colors.is_dark ? white(0.14f) : black(0.12f)}});
  if (image) paper.child(picture(image).fit(Fit::Stretch).fill());

  bool is_current = page == current_page_;
  auto label = div().text(11, 14).text_color(is_current ? colors.primary_text : colors.text_muted);
  if (is_current) label.font_weight(600);
  auto cell =
      column()
          .id({"thumb", page})
          .width(full())
          .height(kRowHeight)
          .center()
          .gap(6)
          .radius(6)
          .border(2)
          .border_color(is_current ? colors.primary_text : transparent())
          .role(Role::ListItem)
          .label(tr("sidebar.page", {{"n", page + 1}}))
          .selected(is_current)
          .position_in_set(static_cast<uint32_t>(page + 1),
                           static_cast<uint32_t>(document()->page_count()))
          .child(paper)
          .child(label.child(std::to_string(page + 1)))
          .on_click(listener(
              [this, page](const ClickEvent&, Window& window) { show_page(page, window); }))
          .on_press(PointerButton::Right, listener([this, page](const PressEvent&, Window& window) {
                      show_page(page, window);
                    }));
  if (is_current && has_key_focus_) cell.shadow(ui_component::button::focus_ring());
  if (!is_current) cell.hover(style().background(colors.control_hover_background));
  return page_menus_.row(cell, is_current, viewer::fill_page_menu);
}

}  // namespace pdf_editor::sidebar
