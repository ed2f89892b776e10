#include <gtest/gtest.h>

#include "framework/elements.h"
#include "framework/testing.h"

// What words can't check: fonts, weights, borders, shadows, icons, clipping.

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

Container line() {
  return row().gap(10);
}
Container box() {
  return div().size(70, 40).background(rgb(0xddeeff));
}

Element borders_and_shadows() {
  return line()
      .child(box().border_left(4).border_color(rgb(0x3366cc)))
      .child(box().border(1).border_dashed().border_color(black()))
      .child(box().radii({20, 0, 20, 0}))
      .child(box().background(Fill::linear(90, {rgb(0xff0000), 0}, {rgb(0x0000ff), 1})))
      .child(box().opacity(0.3f).child("faded"))
      .child(box().radius(8).shadow({{{}, 0, 2, white()}, {{}, 0, 4, rgb(0x3366cc)}}))
      .child(box().radius(8).shadow({{{0, 4}, 10, 0, black(0.4f)}}));
}

Element texts() {
  return line()
      .child(div().width(150).max_lines(2).child(
          "At most two lines of this rather long text that goes on and on without end"))
      .child(div().width(100).text_align(TextAlign::End).child("to the end of its box"))
      .child(div().width(60).truncate().child("cut short at the end"))
      .child(div().underline({.color = rgb(0xff0000), .wavy = true}).child("wavy"))
      .child(div().strikethrough().child("struck"))
      .child(div().italic().font_weight(700).child("slanted"))
      .child(text("in parts").highlights({{3, 8, rgb(0xcc0000), {}, {}, rgb(0xffee88)}}));
}

Element baselines() {
  return line()
      .align_items(Align::Baseline)
      .child(div().text_size(30).child("Baseline"))
      .child("small")
      .child(div().padding(4).border(1).border_color(black()).text_size(18).child("boxed"));
}

Element clipped() {
  return line()
      .child(div()
                 .size(200, 50)
                 .clip()
                 .radius(20)
                 .border(3)
                 .border_color(rgb(0x228833))
                 .child(div()
                            .size(300, 100)
                            .background(rgb(0xffcc00))
                            .child("clipped inside the border")))
      .child(svg("icons/save.svg").size(40).text_color(rgb(0xcc3300)))
      .child(svg("icons/save.svg").size(40).rotation(45))
      .child(canvas([](const Bounds& bounds, Window&) { return bounds.expand(-10); },
                    [](const Bounds&, const Bounds& inner, Window& window) {
                      window.paint(Quad{inner, rgb(0x3366cc), Corners<float>::all(99)});
                    })
                 .size(40)
                 .background(black(0.1f)));
}

// What a box, a text and an icon look like is best said by a picture.
TEST(Look, OfElements) {
  TestApp desktop;
  TestWindow window = desktop.show(
      [](Window&) {
        return column()
            .fill()
            .padding(16)
            .gap(14)
            .background(white())
            .child(borders_and_shadows())
            .child(texts())
            .child(baselines())
            .child(clipped());
      },
      {640, 260});
  EXPECT_TRUE(window.matches("elements"));
}

}  // namespace
