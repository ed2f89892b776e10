#include <gtest/gtest.h>

#include "framework/testing.h"

namespace framework {
namespace {

class Counter : public View {
 public:
  Element render(Window&) override {
    return column().fill().padding(20).gap(10).background(white()).child(
        div().id("total").child(std::to_string(total_))).child(
        div().id("add").size(80, 30).background(rgb(0x3366cc)).child("Add").on_click(listener([this] {
          ++total_;
          notify();
        })));
  }

 private:
  int total_ = 0;
};

TEST(Window, ShowsWhatChanged) {
  TestApp desktop;
  TestWindow window = desktop.open([](Window&) { return make_entity<Counter>(); });
  window.click("add").click("add");
  EXPECT_EQ(window.text("total"), "2");
  window.save_picture("/tmp/core-counter.png");
  auto frames = window.frames();
  desktop.advance(1s);
  EXPECT_EQ(window.frames(), frames) << "an idle window draws nothing";
}

}  // namespace
}  // namespace framework
