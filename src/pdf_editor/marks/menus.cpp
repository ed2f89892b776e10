#include "pdf_editor/actions/actions.h"
#include "pdf_editor/marks/color_row.h"
#include "pdf_editor/marks/mark_layer.h"

// The entries of the page's menu.

namespace pdf_editor::marks {

using namespace framework;
using ui_component::menu::PopupMenu;
using viewer::PagePoint;

void MarkLayer::press_for_menu(const PagePoint& at, Window&) {
  if (editor_) spawn(commit()).detach();
  const auto page = page_id(at.page);
  const MarkEntry* mark = page ? mark_at(*page, {at.at.x, at.at.y}) : nullptr;
  select(mark ? std::optional(mark->id) : std::nullopt);
}

bool MarkLayer::fill_menu(const PagePoint& at, PopupMenu& menu, Window& window) {
  const auto page = page_id(at.page);
  if (!page) return false;
  const Point place{at.at.x, at.at.y};
  if (const MarkEntry* mark = selected(); mark && mark->id.page_id == *page) {
    if (mark->can.text_editable)
      menu.item(
          {.label = mark->kind == MarkKind::TextBox ? tr("mark.edit_text") : tr("mark.open_note"),
           .on_choose = listener([this] {
             if (const MarkEntry* it = selected()) edit(MarkEntry(*it));
           })});
    if (mark->can.recolourable)
      menu.submenu(
          {.label = tr("mark.color")},
          [this, now = mark->colour](PopupMenu& colors, Window&) {
            auto add = [&](Rgb color) {
              colors.item(
                  {.label = color_name(color),
                   .on_choose = listener([this, color] { recolor(color); }),
                   .content = [color, is_now = now == to_mark(color)](Window&) -> Element {
                     return row().gap(8).child(swatch(color, is_now)).child(color_name(color));
                   }});
            };
            for (const NamedColor& it : palette) add(it.color);
            for (Rgb it : recent_own_colors()) add(it);
          },
          window);
    menu.separator()
        .item({.label = tr("menu.copy"), .action = ::pdf::Copy{}})
        .item({.label = tr("mark.duplicate"), .on_choose = listener([this] {
                                                if (const MarkEntry* it = selected())
                                                  spawn(duplicate(it->id)).detach();
                                              })});
    const auto& all = pages_[*page].all;
    using Order = content::ArrangeMark::Order;
    auto order = [&](SharedString label, Order to) {
      menu.item({.label = std::move(label), .on_choose = listener([this, to] { arrange(to); })});
    };
    if (mark->can.movable && all.size() > 1) {
      menu.separator();
      if (all.back().id != mark->id) order(tr("mark.to_front"), Order::ToFront);
      if (all.front().id != mark->id) order(tr("mark.to_back"), Order::ToBack);
    }
    if (mark->can.movable)
      menu.separator().item({.label = tr("mark.delete"), .action = ::pdf::DeleteMark{}});
    return true;
  }

  const bool on_text = viewer_->has_selection();
  if (on_text) {
    menu.item({.label = tr("menu.copy"), .action = ::pdf::Copy{}});
    for (MarkTool tool : {MarkTool::Highlight, MarkTool::Underline, MarkTool::StrikeOut})
      menu.item({.label = tr(look_of(tool).name),
                 .on_choose = listener([this, tool] { mark_selected_text(tool); })});
    menu.separator();
  } else if (has_copied_mark()) {
    menu.item({.label = tr("mark.paste"), .on_choose = listener([this, at] { paste(at); })});
  }
  menu.item({.label = tr("mark.add_note_here"),
             .on_choose = listener([this, page, place] { start_note(*page, place); })});
  if (!on_text)
    menu.item({.label = tr("mark.add_text_here"),
               .on_choose = listener([this, page, place] {
                 start_text(*page, new_text_box({place, place, page_size(*page)}));
               })});
  menu.separator();
  return on_text;
}

}  // namespace pdf_editor::marks
