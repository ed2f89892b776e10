#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/forms/form_layer.h"
#include "pdf_editor/forms/page_colors.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/menu/dropdown_menu.h"

// How fields look over the page. The page itself shows their values; what is coloured is still to
// be filled in.

namespace pdf_editor::forms {

using namespace framework;
using engine::FieldKind;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;
using viewer::PagePlace;

namespace {

constexpr float empty_tint = 0.10f, hover_tint = 0.19f, filled_tint = 0.07f, line_tint = 0.62f;

/// What people call it, as far as the form says.
SharedString name_of(const engine::FormField& field) {
  const std::string& name = field.tooltip.empty() ? field.name : field.tooltip;
  // Buttons of one field have one name.
  return field.kind == FieldKind::RadioButton ? name + ": " + field.on_state.value_or("") : name;
}

SharedString shown_value(const engine::FormField& field) {
  std::string text;
  for (const std::string& value : field.values) {
    auto option = std::ranges::find(field.options, value, &engine::FieldOption::exported);
    text += (text.empty() ? "" : ", ") + (option == field.options.end() ? value : option->shown);
  }
  return text;
}

/// Small boxes can be hit beside them, too.
engine::Rect grown(engine::Rect box, float zoom) {
  constexpr float smallest = 18;
  const float x = std::max(smallest / zoom - box.width, 0.0f) / 2;
  const float y = std::max(smallest / zoom - box.height, 0.0f) / 2;
  return {box.x - x, box.y - y, box.width + 2 * x, box.height + 2 * y};
}

}  // namespace

Container FormLayer::face(const DrawnField& field) {
  return div()
      .id("field")
      .fill()
      .track_focus(focus_of(*field))
      .focused(style().shadow(ui_component::button::focus_ring()))
      .label(name_of(*field))
      .on_action<::pdf::DeleteMark>([] {})  // a comment that is still chosen is not meant
      .on_key_down(listener([this, field](const KeyDownEvent& event, Window& window) {
        const KeyStroke& pressed = event.stroke;
        const bool is_tab = pressed.key == "tab" && !pressed.modifiers.control;
        if (!(is_tab && move_focus(*field, pressed.modifiers.shift, window)) &&
            !begin_typing(*field, pressed, window) && !choose_next(*field, pressed.key, window))
          return;
        window.stop_propagation();
        window.prevent_default();
      }));
}

/// The face of what is written into.
Container FormLayer::paper(const DrawnField& field) {
  const bool is_empty = field->value.empty();
  auto box = face(field).hover(
      style().background(page_colors::field.with_alpha(is_empty ? hover_tint : filled_tint)));
  if (is_empty)
    box.background(page_colors::field.with_alpha(empty_tint))
        .border_bottom(1)
        .border_color(page_colors::field.with_alpha(line_tint));
  return box;
}

Element FormLayer::show_button(const DrawnField& field, const PagePlace& place) {
  const bool is_round = field->kind == FieldKind::RadioButton;
  auto sign =
      div()
          .width(field->box.width * place.zoom)
          .height(field->box.height * place.zoom)
          .radius(is_round ? 999 : 0)
          .group_hover("button", style().background(page_colors::field.with_alpha(hover_tint)));
  if (!field->checked) sign.background(page_colors::field.with_alpha(empty_tint));
  return face(field)
      .group("button")
      .cursor(Cursor::PointingHand)
      .role(is_round ? Role::RadioButton : Role::CheckBox)
      .toggled(field->checked ? Toggled::On : Toggled::Off)
      .on_click(listener([this, field](const ClickEvent& click, Window&) {
        if (click.click_count == 1) toggle(*field);  // a double click means it once
      }))
      .child(row().fill().center().child(sign));
}

void FormLayer::fill_choices(const DrawnField& field, PopupMenu& menu) {
  menu.min_width(std::max(field->box.width * viewer_->zoom(), 160.0f));
  if (!field->multi_select) menu.choices();
  for (const engine::FieldOption& option : field->options) {
    const bool is_chosen =
        field->multi_select
            ? std::ranges::find(field->values, option.exported) != field->values.end()
            : field->value == option.exported;
    auto choose = [this, field, is_chosen, value = option.exported] {
      if (!field->multi_select) return fill({field->widget, value});
      std::vector<std::string> values = field->values;
      if (is_chosen)
        std::erase(values, value);
      else
        values.push_back(value);
      fill({field->widget, std::move(values)});
    };
    menu.item({.label = option.shown,
               .on_choose = [choose = listener(choose)](Window&) mutable { choose(); },
               .checked = is_chosen});
  }
}

Element FormLayer::show_list(const DrawnField& field, const PagePlace& place) {
  if (field->options.empty() && !field->edit) return paper(field);  // there is nothing to choose
  const bool has_text = field->combo && field->edit;
  // It lies below the whole field, though only the sign at its end opens it.
  const auto align =
      has_text ? ui_base::popup::OverlayAlign::End : ui_base::popup::OverlayAlign::Start;
  auto menu = [&](auto trigger) {
    return DropdownMenu{.id = "choices",
                        .trigger = trigger,
                        .menu = [this, field](PopupMenu& it, Window&) { fill_choices(field, it); },
                        .placement = {.align = align, .gap = 5},
                        .style = style().fill()};
  };
  auto sign = row()
                  .center()
                  .height(full())
                  .width(18 * place.zoom)
                  .text_color(page_colors::sign)
                  .child(svg("icons/chevron-down.svg").size(11 * place.zoom));
  auto list = paper(field).role(Role::Button).value_text(shown_value(*field));
  if (has_text) {
    // The text opens the editor, the sign the list.
    auto open_list = [sign](const DropdownMenu::Trigger& trigger) mutable -> Element {
      return sign.id("open-list").on_click(trigger.on_click);
    };
    return list.cursor(Cursor::Text)
        .on_click(
            listener([this, field](const ClickEvent&, Window& window) { edit(*field, window); }))
        .child(row().absolute().top(0).right(0).bottom(0).child(menu(open_list)));
  }
  return menu([list, sign, is_dropped = field->combo,
               focus = focus_of(*field)](const DropdownMenu::Trigger& trigger) -> Element {
    auto box = list;
    box.cursor(Cursor::PointingHand)
        .expanded(trigger.is_open)
        .on_click(trigger.on_click)
        // The menu that the press opens has the focus, and gives it back to the field.
        .on_press([focus](const PressEvent&, Window& window) {
          window.focus(focus);
          window.prevent_default();
        });
    return is_dropped ? box.child(row().fill().justify(Justify::End).child(sign)) : box;
  });
}

Element FormLayer::show(const DrawnField& field, const PagePlace& place) {
  if (editor_ && editor_->field().widget == field->widget) {
    editor_.update([&](FieldEditor& it) { it.set_zoom(place.zoom); });
    if (!editor_->is_upright()) return editor_;
    const float length = field->box.height * place.zoom, height = field->box.width * place.zoom;
    return div()
        .absolute()
        .left((height - length) / 2)
        .top((length - height) / 2)
        .width(length)
        .height(height)
        .child(editor_);
  }
  if (field->kind != FieldKind::Text && field->kind != FieldKind::Choice)
    return show_button(field, place);
  const bool settles =
      is_settling(*field, place.key.id) && !settling_.at(field->widget).editor->is_upright();
  if (field->kind == FieldKind::Choice) return show_list(field, place);
  return paper(field)
      .child_if(settles, [&] { return settling_.at(field->widget).editor->still_text(); })
      .cursor(Cursor::Text)
      .role(field->multiline ? Role::TextArea : Role::TextField)
      .value_text(field->password ? "" : field->value)
      .on_click(
          listener([this, field](const ClickEvent&, Window& window) { edit(*field, window); }));
}

Element FormLayer::over_page(const PagePlace& place, Window&) {
  const engine::PageForms* page = fields_of(place.key.id);
  if (!page || page->fields.empty() || viewer_->has_tool()) return {};
  auto fields = div().fill();
  for (const Field& it : page->fields) {
    if (!can_fill(it)) continue;
    const DrawnField field(form_, &it);
    const bool is_button =
        field->kind == FieldKind::CheckBox || field->kind == FieldKind::RadioButton;
    auto area = place.area(is_button ? grown(field->box, place.zoom) : field->box)
                    .id(fmt::format("field-{}-{}", field->widget.number, field->widget.generation))
                    .block_pointer()
                    .on_wheel([viewer = viewer_](const WheelEvent& event) {
                      viewer.update([&](viewer::PdfViewer& it) { it.wheel(event); });
                    })
                    .on_press(PointerButton::Left,
                              [viewer = viewer_.weak()](const PressEvent&, Window&) {
                                viewer::PdfViewer::leave_layers(viewer);
                              })
                    .child(show(field, place));
    if (editor_ && editor_->field().widget == field->widget)
      area = editor_->with_menu(area);
    else
      area.on_press(PointerButton::Right,
                    [viewer = viewer_.weak()](const PressEvent& event, Window& it) {
                      viewer::PdfViewer::open_menu(viewer, event, it);
                    });
    fields.child(area);
  }
  return fields;
}

}  // namespace pdf_editor::forms
