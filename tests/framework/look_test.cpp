#include <gtest/gtest.h>

#include "framework/elements.h"
#include "framework/testing.h"

// One picture with a bit of everything that drawing knows: fonts, weights, borders, shadows, icons.

using namespace framework;

namespace {

Element button(SharedString label, Fill fill, Hsla text) {
  return row().height(28).padding_x(12).radius(6).center().background(fill).text_color(text).child(
      std::move(label));
}

Element dialog() {
  return column()
      .margin(24)
      .padding(16)
      .gap(10)
      .radius(12)
      .border(1)
      .border_color(black(0.15f))
      .background(white())
      .shadow({{{0, 1}, 3, 0, black(0.1f)}, {{0, 8}, 24, -4, black(0.2f)}})
      .child(div().text(15, 20).font_weight(600).child("Save “Éves jelentés.pdf”?"))
      .child("Your changes will be lost 中文 😀 otherwise, and this sentence wraps.")
      .child(
          row()
              .gap(8)
              .align_items(Align::Center)
              .child(svg("icons/save.svg").size(16))
              .child(button("Save", rgb(0xd70a0f), white()))
              .child(button("Later", Fill::linear(180, {white(), 0}, {rgb(0xd0d0d8), 1}), black()))
              .child(div().size(28).radius(8).border(1).border_dashed().border_color(black())));
}

TEST(Look, IsTheSameEverywhere) {
  TestApp desktop;
  TestWindow window = desktop.show(
      [](Window&) { return div().fill().background(rgb(0xf4f4f5)).child(dialog()); }, {320, 200});
  EXPECT_TRUE(window.matches("dialog"));
  window.set_scale(2);
  EXPECT_TRUE(window.matches("dialog-large"));
}

}  // namespace
