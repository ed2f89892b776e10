#include "pdf_editor/sign/panel.h"

#include "foundation/time.h"
#include "ui/palette.h"
#include "ui_component/icon.h"

namespace pdf_editor::sign {

using namespace framework;

namespace {

Container small(Container it) {
  return it.text(12, 16).padding_x(8);
}

Container with_icon(std::string_view icon, Hsla color, SharedString text) {
  return small(row())
      .gap(6)
      .align_items(Align::Start)
      .text_color(color)
      .child(ui_component::make_icon(icon).size(14).margin_top(1))
      .child(div().flex().min_width(0).child(std::move(text)));
}

foundation::LocalTime local(int64_t unix_seconds) {
  return foundation::to_local(WallTime(std::chrono::seconds(unix_seconds)));
}

}  // namespace

Container section(SharedString title, Element button) {
  auto heading =
      small(row())
          .min_height(20)
          .font_weight(500)
          .text_color(ui::palette().text_muted)
          .child(div().flex().min_width(0).role(Role::Heading).label(title).child(title));
  if (button) heading.child(std::move(button));
  return column().gap(8).align_items(Align::Stretch).child(heading);
}

Container note(SharedString text) {
  return small(div()).text_color(ui::palette().text_muted).child(std::move(text));
}

Container problem(SharedString text) {
  return with_icon("circle-alert", ui::palette().danger, std::move(text)).role(Role::Alert);
}

Container warning(SharedString text) {
  const ui::Palette& colors = ui::palette();
  return row()
      .padding(8)
      .gap(8)
      .radius(8)
      .align_items(Align::Start)
      .background(colors.warning_tint)
      .text(12, 16)
      .child(ui_component::make_icon("triangle-alert")
                 .size(14)
                 .margin_top(1)
                 .text_color(colors.warning))
      .child(div().flex().min_width(0).child(std::move(text)));
}

Element busy(SharedString text) {
  auto spinner = animated("turning", {.duration = 800ms, .repeats = true}, [](float turn) {
    return Element(svg("icons/loader-circle.svg").size(14).rotation(360 * turn));
  });
  return small(row()).gap(8).text_color(ui::palette().text_muted).child(spinner).child(text);
}

Container card() {
  const ui::Palette& colors = ui::palette();
  return column()
      .align_items(Align::Stretch)
      .radius(8)
      .clip()
      .background(colors.card)
      .shadow({{.spread = 1, .color = colors.card_ring}});
}

SharedString date_text(int64_t unix_seconds) {
  const auto time = local(unix_seconds);
  return fmt::format("{:04}-{:02}-{:02}", time.year, time.month, time.day);
}

SharedString time_text(int64_t unix_seconds) {
  const auto time = local(unix_seconds);
  return fmt::format("{} {:02}:{:02}", date_text(unix_seconds).view(), time.hour, time.minute);
}

}  // namespace pdf_editor::sign
