/*
 * Supplies the look and the date texts that the signing panels share: titled sections, rounded
 * cards, a waiting line and times in the user's local zone. Times come in as Unix seconds and pass
 * through one conversion, so date and clock time agree.
 */
#include "pdf_editor/sign/panel.h"

#include "foundation/time.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"

namespace pdf_editor::sign {

using namespace framework;

namespace {

foundation::LocalTime local(int64_t unix_seconds) {
  return foundation::to_local(WallTime(std::chrono::seconds(unix_seconds)));
}

}  // namespace

Container section(SharedString title, Element button) {
  return column()
      .gap(8)
      .align_items(Align::Stretch)
      .child(ui::panel::title(std::move(title), std::move(button)).min_height(20));
}

Element busy(SharedString text) {
  auto spinner = animated("turning", {.duration = 800ms, .repeats = true}, [](float turn) {
    // `turn` is a share of a full circle: 0.25 gives 90 degrees.
    return Element(svg("icons/loader-circle.svg").size(14).rotation(360 * turn));
  });
  return row()
      .padding_x(8)
      .gap(8)
      .text(12, 16)
      .text_color(ui::palette().text_muted)
      .child(spinner)
      .child(text);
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
  // Padding keeps the width even: 7 March 2025 becomes 2025-03-07.
  return fmt::format("{:04}-{:02}-{:02}", time.year, time.month, time.day);
}

SharedString time_text(int64_t unix_seconds) {
  const auto time = local(unix_seconds);
  // Five past nine on that day becomes 2025-03-07 09:05.
  return fmt::format("{} {:02}:{:02}", date_text(unix_seconds).view(), time.hour, time.minute);
}

}  // namespace pdf_editor::sign
