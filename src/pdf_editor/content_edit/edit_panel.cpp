#include "foundation/texts.h"
#include "pdf_editor/content_edit/colours.h"
#include "pdf_editor/content_edit/content_layer.h"
#include "pdf_editor/tool/tool_host.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui_component/button.h"

// How the tool looks: its panel, and what it draws on the pages.

namespace pdf_editor::content_edit {

using namespace framework;
using ui::widgets::IconButton;
using ui_component::button::Button;
using viewer::PagePlace;

const tool::ToolType edit_content{
    .title = "edit.title"_text,
    .description = "edit.about"_text,
    .search_words = "words.edit"_text,
    .icon = "icons/text-cursor-input.svg",
    .group = tool::ToolGroup::Edit,
    .open = [](const tool::ToolContext& context) -> Entity<tool::Tool> {
      auto tool = make_entity<EditTool>(context.viewer);
      if (auto layer = context.host->layer<ContentLayer>())
        if (auto wish = layer.update([](ContentLayer& it) { return it.take_wish(); }))
          tool.update([&](EditTool& it) { it.start_with(*wish, context.window); });
      return tool;
    }};

namespace {

Container heading(foundation::TextKey text) {
  return div().padding_x(8).font_weight(600).role(Role::Heading).child(tr(text));
}

// Pages stay white in the dark.
const Hsla can_be_clicked = rgb(0x245ad6), is_chosen = rgb(0xd70a0f), cannot = rgb(0x6b6b74);

}  // namespace

// --- On the page ---------------------------------------------------------------------------------

Element EditTool::over_page(const PagePlace& place, Window& window) {
  auto layer = div().relative().fill();
  auto frame = [&](const engine::Rect& box, float around) {
    return place.area({box.x - around / place.zoom, box.y - around / place.zoom,
                       box.width + 2 * around / place.zoom, box.height + 2 * around / place.zoom});
  };
  if (hovered_ && hovered_->page == place.key && !editor_) {
    const EditablePage* page = page_of(*hovered_);
    const bool is_picture = hovered_->item.kind == PageItem::Kind::Picture;
    if (page && is_picture)
      layer.child(frame(page->pictures()[hovered_->item.index].box, 1)
                      .radius(3)
                      .border(1)
                      .border_color(can_be_clicked));
    else if (page && hovered_->item.kind == PageItem::Kind::Text)
      layer.child(frame(page->texts()[hovered_->item.index].box, 2)
                      .radius(3)
                      .border(1)
                      .border_color(can_be_clicked)
                      .background(can_be_clicked.with_alpha(0.05f)));
    else if (page)
      layer.child(frame(page->texts()[hovered_->item.index].box, 2)
                      .radius(3)
                      .border(1)
                      .border_dashed()
                      .border_color(cannot));
  }
  if (picture_ && picture_->page.id == place.key.id) {
    const engine::Rect& box = picture_->shown;
    layer.child(frame(box, 1).radius(3).border(1.5f).border_color(is_chosen))
        .child(div()
                   .absolute()
                   .left((box.x + box.width) * place.zoom - 6)
                   .top((box.y + box.height) * place.zoom - 6)
                   .size(13)
                   .pill()
                   .border(2)
                   .border_color(white())
                   .background(is_chosen));
  }
  if (applied_ && place.is_drawn) {
    const engine::PageKey before = applied_->text().page();
    if (before.id == place.key.id && before != place.key) applied_ = {};
  }
  for (const Entity<TextEditor>& it : {applied_, editor_}) {
    if (!it || it->text().page().id != place.key.id) continue;
    it.update([&](TextEditor& editor) {
      editor.set_place(place, viewer_->window_bounds(place.page, {}).origin, viewer_->view_bounds(),
                       viewer_->covered_top());
    });
    layer.child(it);
  }
  if (editor_ && editor_->text().page() == place.key && place.is_drawn &&
      editor_->backdrop_scale() != 0 &&
      editor_->backdrop_scale() != dots_of_page(place.zoom, window.scale_factor()))
    spawn(show_backdrop(editor_)).detach();  // it was made for another zoom
  return layer;
}

// --- The panel -----------------------------------------------------------------------------------

void EditTool::add_text_controls(Container& to) {
  const TextOnPage& text = editor_->text();
  const bool has_lines = text.has_lines() || editor_->value().contains('\n');
  to.child(heading(has_lines ? "edit.paragraph"_text : "edit.line"_text));
  if (text.has_lines()) to.child(ui::panel::note(tr("edit.paragraph_hint")));
  if (warned_.any() && text.warnings().any()) to.child(ui::panel::warning(text.warning()));
  auto wish = [this](auto f) {
    return listener([this, f](auto&&... value) {
      editor_.update([&](TextEditor& it) {
        f(it.text(), value...);
        it.refresh();
      });
    });
  };
  auto step = [&](float by) {
    return wish([by](TextOnPage& it, auto&&...) { it.wish().size = stepped_size(it.size(), by); });
  };
  auto line = [](foundation::TextKey label) {
    return row().padding_x(8).min_height(28).child(div().flex().child(tr(label)));
  };
  to.child(line("edit.size"_text)
               .child(IconButton{.id = "text-smaller",
                                 .icon = "icons/minus.svg",
                                 .tip = ui::Tip{tr("edit.smaller")},
                                 .on_click = step(-0.5f)})
               .child(div()
                          .min_width(48)
                          .text_align(TextAlign::Center)
                          .tabular_figures()
                          .child(size_text(text.size())))
               .child(IconButton{.id = "text-larger",
                                 .icon = "icons/plus.svg",
                                 .tip = ui::Tip{tr("edit.larger")},
                                 .on_click = step(0.5f)}));
  to.child(line("edit.colour"_text)
               .child(ColourSwatches{.id = "text-colors",
                                     .selected = text.colour(),
                                     .original = text.old().colour,
                                     .on_choose = wish([](TextOnPage& it, Colour colour) {
                                       it.wish().colour = colour;
                                     })}));
}

void EditTool::add_picture_controls(Container& to) {
  auto button = [&](SharedString id, foundation::TextKey label, SharedString icon, auto run) {
    return div().flex().child(Button{.id = id,
                                     .label = tr(label),
                                     .icon = icon,
                                     .size = ui_component::button::Size::Small,
                                     .full_width = true,
                                     .on_click = listener(run)});
  };
  to.child(heading("edit.picture"_text))
      .child(ui::panel::note(tr("edit.picture_hint")))
      .child(row()
                 .padding_x(8)
                 .gap(8)
                 .child(button("picture-replace", "edit.replace"_text, "icons/replace.svg",
                               [this] { spawn(replace_picture()).detach(); }))
                 .child(button("picture-remove", "edit.remove"_text, "icons/trash.svg",
                               [this] { spawn(remove_picture()).detach(); })));
}

Element EditTool::render(Window&) {
  auto panel = column().gap(8).align_items(Align::Stretch);
  panel.child(ui::panel::note(tr("edit.hint")))
      .child(ui::panel::note(tr("edit.drag_hint")))
      .child(row().padding(4, 8).child(
          Button{.id = "text-add",
                 .label = tr("edit.add_text"),
                 .icon = "icons/type.svg",
                 .size = ui_component::button::Size::Small,
                 .on_click = listener([this] { spawn(toggle_adding()).detach(); })}));
  if (adds_text_) panel.child(div().padding_x(8).text(12, 16).child(tr("edit.add_where")));
  if (!notice_.empty()) panel.child(ui::panel::warning(notice_));
  auto more = column().gap(8).margin_top(8).align_items(Align::Stretch);
  if (editor_)
    add_text_controls(more);
  else if (picture_)
    add_picture_controls(more);
  else
    more.child(ui::panel::note(tr("edit.point")));
  return panel.child(more);
}

}  // namespace pdf_editor::content_edit
