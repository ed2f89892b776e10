#include "ui/gallery/gallery.h"
#include "ui/palette.h"
#include "ui_component/icon.h"
#include "ui_component/label.h"
#include "ui_component/theme/theme.h"

namespace ui::gallery {

using namespace framework;

namespace {

Element type_sample(SharedString use, float size, float line, float weight) {
  return row()
      .gap(16)
      .align_items(Align::Baseline)
      .child(div()
                 .width(150)
                 .no_shrink()
                 .text(12, 16)
                 .text_color(palette().text_muted)
                 .child(fmt::format("{} {}/{}, {}", use, size, line, weight)))
      .child(div().text(size, line).font_weight(weight).child("The committee meets on 12 May."));
}

Element swatch(SharedString name, Hsla color) {
  return row()
      .width(214)
      .gap(10)
      .child(div().size(28).no_shrink().radius(6).background(color).shadow(
          {{.spread = 1, .color = palette().card_ring}}))
      .child(column()
                 .min_width(0)
                 .child(div().text(12, 16).truncate().child(name))
                 .child(div()
                            .text(11, 14)
                            .text_color(palette().text_muted)
                            .tabular_figures()
                            .child(color_text(color).substr(0, color.a < 1 ? 9 : 7))));
}

Element basics(Window&) {
  const Palette& colors = palette();
  auto roles = row().wrap().gap(10);
#define X(name) roles.child(swatch(#name, colors.name));
  X(primary)
  X(primary_hover)
  X(primary_active)
  X(on_primary)
  X(primary_text)
  X(primary_tint)
  X(focus_ring_outer)
  X(focus_ring_inner)
  X(surface_deep)
  X(surface_sunken)
  X(surface_raised)
  X(surface_alt)
  X(field_background)
  X(card)
  X(selected_row)
  X(line)
  X(separator)
  X(control_raised)
  X(control_background)
  X(control_hover_background)
  X(control_active_background)
  X(text)
  X(text_secondary)
  X(text_muted)
  X(text_disabled)
  X(success)
  X(warning)
  X(danger)
  X(info)
  X(success_tint)
  X(warning_tint)
  X(info_tint)
  X(danger_button)
  X(switch_track)
  X(slider_rail)
  X(inverse_background)
#undef X

  auto icons = row().wrap().gap(16).text_color(colors.text);
  for (auto name : {"save", "printer", "search", "panel-left", "highlighter", "signature", "stamp",
                    "image", "lock", "trash", "settings", "ellipsis"})
    icons.child(ui_component::make_icon(name));

  auto labels = column()
                    .gap(4)
                    .child(ui_component::label({.text = "Total", .secondary = "12 items"}))
                    .child(ui_component::label({.text = "Reading table, oak", .marks = "ta"}))
                    .child(ui_component::label({.text = "secret", .is_secret = true}));
  return page()
      .child(section("Type", column()
                                 .gap(8)
                                 .child(type_sample("Title", 22, 28, 600))
                                 .child(type_sample("Dialog", 15, 20, 600))
                                 .child(type_sample("Heading", 14, 20, 600))
                                 .child(type_sample("Text", 13, 18, 400))
                                 .child(type_sample("Button", 13, 18, 500))
                                 .child(type_sample("Small", 12, 16, 400))))
      .child(section("Labels", labels))
      .child(section("Colours of the widgets", roles))
      .child(section("Icons", icons));
}

}  // namespace

Page basics_page() {
  return {"basics", "Colours, type, icons", show(basics)};
}

}  // namespace ui::gallery
