#include "pdf_editor/actions/actions.h"
#include "pdf_editor/marks/color_row.h"
#include "pdf_editor/marks/mark_layer.h"

// The entries of the page's menu.

namespace pdf_editor::marks {

using namespace framework;
using ui_component::menu::MenuItem;
using ui_component::menu::PopupMenu;
using viewer::MenuSubject;
using viewer::PagePoint;

void MarkLayer::press_for_menu(const PagePoint& at, Window&) {
  const auto page = page_id(at.page);
  const MarkEntry* mark = page ? mark_at(*page, {at.at.x, at.at.y}) : nullptr;
  select(mark ? std::optional(mark->id) : std::nullopt);
}

std::optional<engine::Rect> MarkLayer::selected_area() const {
  const MarkEntry* mark = selected();
  return mark ? std::optional(mark->box) : std::nullopt;
}

MenuSubject MarkLayer::fill_menu(const PagePoint& at, PopupMenu& menu, Window& window) {
  const auto page = page_id(at.page);
  if (const MarkEntry* mark = selected(); mark && mark->id.page_id == page) {
    fill_menu(*mark, menu, window);
    return MenuSubject::Mark;
  }
  if (!viewer_->has_selection()) return MenuSubject::Page;
  menu.item({.label = tr("menu.copy"), .action = ::pdf::Copy{}});
  for (MarkTool tool : {MarkTool::Highlight, MarkTool::Underline, MarkTool::StrikeOut})
    menu.item({.label = tr(look_of(tool).name),
               .on_choose = listener([this, tool] { mark_selected_text(tool); })});
  menu.separator();
  return MenuSubject::SelectedText;
}

void MarkLayer::fill_menu(const MarkEntry& mark, PopupMenu& menu, Window& window) {
  const bool is_text = mark.kind == MarkKind::TextBox;
  if (mark.can.text_editable || (mark.kind == MarkKind::Note && !mark.text.empty()))
    menu.item({.label = is_text ? tr("mark.edit_text") : tr("mark.open_note"),
               // One that may only be read is open since it was selected.
               .on_choose = listener([this] {
                 if (const MarkEntry* it = selected()) edit(MarkEntry(*it));
               })});
  if (mark.can.recolourable)
    menu.submenu(
        {.label = tr("mark.color")},
        [this, now = mark.colour](PopupMenu& colors, Window&) {
          add_colors(
              colors, now ? std::optional(to_ui(*now)) : std::nullopt,
              [this](Rgb color) { return listener([this, color] { recolor(color); }); },
              listener([this] {
                opens_picker_ = true;
                notify();
              }));
        },
        window);
  // The press has only just selected the mark: no command knows of it yet.
  auto add = [&](SharedString label, auto run, AnyAction command = {}) {
    menu.item({.label = std::move(label),
               .action = std::move(command),
               .on_choose = listener(std::move(run))});
  };
  menu.separator();
  auto copy_mark = [this] {
    if (const MarkEntry* it = selected()) copy(*it);
  };
  add(tr("menu.copy"), copy_mark, ::pdf::Copy{});
  add(tr("mark.duplicate"), [this] {
    if (const MarkEntry* it = selected()) spawn(duplicate(it->id)).detach();
  });
  if (!mark.can.movable) return;
  using Order = content::ArrangeMark::Order;
  const auto& all = pages_[mark.id.page_id].all;
  menu.separator();
  if (all.back().id != mark.id) add(tr("mark.to_front"), [this] { arrange(Order::ToFront); });
  if (all.front().id != mark.id) add(tr("mark.to_back"), [this] { arrange(Order::ToBack); });
  menu.separator();
  add(
      tr("mark.delete"), [this] { delete_selected(); }, ::pdf::DeleteMark{});
}

void MarkLayer::offer_new(const PagePoint& at, MenuSubject subject, PopupMenu& menu, Window&) {
  const auto page = page_id(at.page);
  if (!page) return;
  const Point place{at.at.x, at.at.y};
  if (subject == MenuSubject::Page && has_copied_mark())
    menu.item({.label = tr("mark.paste"),
               .action = ::pdf::Paste{},
               .on_choose = listener([this, at] { paste(at); })});
  menu.item({.label = tr("mark.add_note_here"),
             .on_choose = listener([this, page, place] { start_note(*page, place); })});
  if (subject == MenuSubject::Page || subject == MenuSubject::Text)
    menu.item({.label = tr("mark.add_text_here"),
               .on_choose = listener([this, page, place] {
                 start_text(*page, new_text_box({place, place, page_size(*page)}));
               })});
}

}  // namespace pdf_editor::marks
