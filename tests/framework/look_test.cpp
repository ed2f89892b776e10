#include <gtest/gtest.h>

#include "framework/testing.h"

namespace framework {
namespace {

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
}  // namespace framework
