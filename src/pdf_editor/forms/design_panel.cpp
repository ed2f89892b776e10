#include <algorithm>
#include <array>
#include <cmath>

#include "framework/elements.h"
#include "pdf_editor/forms/design_tool.h"
#include "ui/choice_list.h"
#include "ui/color/swatch.h"
#include "ui/field.h"
#include "ui/palette.h"
#include "ui/segmented.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"
#include "ui_component/switch.h"

// The panel of "Forms and links".

namespace pdf_editor::forms::design {

using namespace framework;
using engine::FieldKind;
using engine::FormField;
using foundation::TextKey;
using pdf::acroform::FieldFlag;
using ui::components::segmented::SegmentedControl;
using ui::components::segmented::SegmentOption;
using ui_component::button::Button;

namespace {

struct PenText {
  TextKey name, hint;
  const char* icon;
};
/// In the order of Pen.
constexpr PenText pen_texts[] = {
    {"forms.select"_text, "forms.select_hint"_text, "icons/mouse-pointer-2.svg"},
    {"forms.text_field"_text, "forms.text_hint"_text, "icons/text-cursor-input.svg"},
    {"forms.text_box"_text, "forms.text_hint"_text, "icons/scroll-text.svg"},
    {"forms.check_box"_text, "forms.check_hint"_text, "icons/square-check-big.svg"},
    {"forms.option_button"_text, "forms.option_hint"_text, "icons/circle-dot.svg"},
    {"forms.list"_text, "forms.list_hint"_text, "icons/square-chevron-down.svg"},
    {"forms.link"_text, "forms.link_hint"_text, "icons/link.svg"},
};

TextKey kind_text(const FormField& field) {
  switch (field.kind) {
    case FieldKind::Text:
      return field.multiline ? "forms.text_box"_text : "forms.text_field"_text;
    case FieldKind::CheckBox:
      return "forms.check_box"_text;
    case FieldKind::RadioButton:
      return "forms.option_button"_text;
    case FieldKind::Choice:
      return "forms.list"_text;
    case FieldKind::Signature:
      return "mark.signature"_text;
    default:
      return "forms.button"_text;
  }
}

constexpr uint32_t font_sizes[] = {0, 6, 8, 9, 10, 11, 12, 14, 16, 18, 20, 24};

using ui::color::Rgb;
constexpr Rgb text_colours[] = {{0x00, 0x00, 0x00}, {0x33, 0x33, 0x33}, {0x00, 0x33, 0x99},
                                {0x1a, 0x73, 0xe8}, {0xc6, 0x28, 0x28}, {0x2e, 0x7d, 0x32}};

bool is_near(const std::array<float, 3>& colour, const std::array<float, 3>& other) {
  return std::ranges::equal(colour, other,
                            [](float a, float b) { return std::abs(a - b) < 2.5f / 255; });
}

Container small(Element content) {
  return div().text(12, 16).text_color(ui::palette().text_muted).child(std::move(content));
}

Element error_line(const std::optional<TextKey>& problem) {
  return problem ? Element(ui::ErrorLine{tr(*problem)}) : Element();
}

/// A word on the left, what belongs to it on the right.
Container line(TextKey label, Element control) {
  return row()
      .min_height(24)
      .gap(8)
      .child(div().flex().min_width(0).child(tr(label)))
      .child(std::move(control));
}

}  // namespace

Element DesignTool::pens() {
  std::vector<SegmentOption> options;
  for (const PenText& pen : pen_texts)
    options.push_back({.label = {},
                       .icon = SharedString(std::string_view(pen.icon)),
                       .tooltip = ui::Tip{tr(pen.name)}});
  return SegmentedControl{.id = "form-tools",
                          .options = std::move(options),
                          .selected = static_cast<size_t>(pen_),
                          .compact = true,
                          .full_width = true,
                          .name = tr("tool.forms"),
                          .on_change = listener([this](size_t index, Window&) {
                            choose_pen(static_cast<Pen>(index));
                          })};
}

Element DesignTool::hint() {
  const PenText& pen = pen_texts[static_cast<size_t>(pen_)];
  auto text =
      column().gap(4).child(div().font_weight(600).child(tr(pen.name))).child(small(tr(pen.hint)));
  if (pen_ != Pen::Link) return text;
  return text.child(small(tr("forms.link_to")).margin_top(4))
      .child(ui_component::input::Input{.state = new_target_,
                                        .placeholder = tr("forms.link_to_hint"),
                                        .name = tr("forms.link_to")})
      .child(error_line(new_target_problem_));
}

Element DesignTool::text_row(TextKey label, Property property) {
  return column()
      .gap(6)
      .child(small(tr(label)))
      .child(ui_component::input::Input{.state = inputs_->input(property), .name = tr(label)});
}

Element DesignTool::flag_row(ElementId id, TextKey label, FieldFlag flag, bool on) {
  return line(label,
              ui_component::switches::Switch{.id = std::move(id),
                                             .checked = on,
                                             .name = tr(label),
                                             .on_change = listener([this, flag](bool now, Window&) {
                                               change(SetFlag{flag, now});
                                             })});
}

Element DesignTool::text_style(const FormField& field) {
  std::vector<SharedString> sizes;
  std::optional<size_t> present;
  const auto size = static_cast<uint32_t>(std::lround(std::max(field.font_size, 0.0f)));
  for (uint32_t it : font_sizes) {
    if (it == size) present = sizes.size();
    sizes.push_back(it == 0 ? tr("forms.auto") : tr("forms.points", {{"n", it}}));
  }
  auto list = ui::widgets::ChoiceList{.id = "form-font-size",
                                      .options = std::move(sizes),
                                      .selected = present,
                                      .width = 110,
                                      .name = tr("forms.font_size"),
                                      .on_choose = listener([this](size_t index, Window&) {
                                        change(SetFontSize{font_sizes[index]});
                                      })};
  auto side = [](const char* icon, TextKey name) {
    return SegmentOption{
        .label = {}, .icon = SharedString(std::string_view(icon)), .tooltip = ui::Tip{tr(name)}};
  };
  auto sides =
      SegmentedControl{.id = "form-align",
                       .options = {side("icons/text-align-start.svg", "forms.align_left"_text),
                                   side("icons/text-align-center.svg", "forms.align_centre"_text),
                                   side("icons/text-align-end.svg", "forms.align_right"_text)},
                       .selected = static_cast<size_t>(field.alignment),
                       .name = tr("forms.alignment"),
                       .on_change = listener([this](size_t index, Window&) {
                         change(SetAlignment{static_cast<engine::FieldAlignment>(index)});
                       })};

  auto swatches = row().gap(2).role(Role::Group).label(tr("forms.text_colour"));
  for (size_t i = 0; i < std::size(text_colours); ++i) {
    const Rgb it = text_colours[i];
    const std::array<float, 3> colour{it.red / 255.f, it.green / 255.f, it.blue / 255.f};
    swatches.child(ui::color::color_choice({"form-colour", i}, it, ui::color::format_rgb_hex(it),
                                           is_near(field.text_colour, colour))
                       .on_click(listener([this, colour] { change(SetTextColour{colour}); })));
  }
  return column()
      .gap(12)
      .child(column()
                 .gap(6)
                 .child(small(tr("forms.font_size")))
                 .child(row().gap(12).child(list).child(sides)))
      .child(line("forms.text_colour"_text, swatches));
}

Element DesignTool::field_properties(const Item& item) {
  const FormField& field = *item.field;
  auto all = column()
                 .gap(12)
                 .child(text_row("forms.name"_text, Property::Name))
                 .child(text_row("forms.tooltip"_text, Property::Tooltip));
  const bool is_text = field.kind == FieldKind::Text, is_list = field.kind == FieldKind::Choice;
  if (is_text) all.child(text_row("forms.default_value"_text, Property::DefaultValue));
  if (is_text || is_list) all.child(text_style(field));
  if (is_list)
    all.child(column()
                  .gap(6)
                  .child(text_row("forms.choices"_text, Property::Choices))
                  .child(small(tr("forms.choices_hint"))));
  if (is_text) {
    all.child(flag_row("form-multiline", "forms.several_lines"_text, FieldFlag::Multiline,
                       field.multiline));
    all.child(
        line("forms.character_limit"_text, div().width(64).child(ui_component::input::Input{
                                               .state = inputs_->input(Property::CharacterLimit),
                                               .name = tr("forms.character_limit"),
                                               .purpose = InputPurpose::Number})));
    if (!field.multiline && field.max_length)
      all.child(flag_row("form-comb", "forms.comb"_text, FieldFlag::Comb, field.comb));
  }
  return all
      .child(flag_row("form-required", "forms.required"_text, FieldFlag::Required, field.required))
      .child(
          flag_row("form-read-only", "forms.read_only"_text, FieldFlag::ReadOnly, field.read_only));
}

Element DesignTool::link_properties() {
  return column()
      .gap(6)
      .child(text_row("forms.link_to"_text, Property::Target))
      .child(error_line(problem_));
}

Element DesignTool::render(Window&) {
  const auto& colors = ui::palette();
  auto panel = column().gap(16).padding(0, 6).padding_bottom(12).child(pens()).child(hint());
  auto selected = column().gap(12).child(small(tr("forms.selected")));
  const auto item = selected_item();
  if (!item)
    return panel.child(
        selected.child(div().text_color(colors.text_muted).child(tr("forms.nothing_selected"))));

  const TextKey kind = item->field ? kind_text(*item->field) : "forms.link"_text;
  selected.child(row()
                     .gap(8)
                     .child(div().flex().min_width(0).font_weight(600).child(tr(kind)))
                     .child(small(tr("forms.page", {{"n", item->page + 1}}))));
  if (item->field)
    selected.child(field_properties(*item));
  else if (std::holds_alternative<std::monostate>(item->link->target))
    selected.child(small(tr("forms.other_link")));
  else
    selected.child(link_properties());

  auto button = [](ElementId id, TextKey label, const char* icon, auto on_click) {
    return div().grow().child(Button{.id = std::move(id),
                                     .label = tr(label),
                                     .icon = SharedString(std::string_view(icon)),
                                     .full_width = true,
                                     .on_click = std::move(on_click)});
  };
  auto buttons = row().wrap().gap(8).margin_top(4);
  if (can_duplicate(*item))
    buttons.child(button("form-duplicate", "forms.duplicate"_text, "icons/copy.svg",
                         listener([this] { duplicate(); })));
  buttons.child(button("form-delete", "forms.delete"_text, "icons/trash.svg",
                       listener([this] { remove(); })));
  return panel.child(selected.child(buttons));
}

}  // namespace pdf_editor::forms::design
