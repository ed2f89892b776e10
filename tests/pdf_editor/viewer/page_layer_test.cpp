#include "pdf_editor/viewer/page_layer.h"

#include "framework/elements.h"
#include "sample.h"

namespace pdf_editor::viewer {
namespace {

using framework::Point;
using framework::Window;

/// Moves a box about, and uses the viewer wherever it is called.
class Box : public PageLayer {
 public:
  explicit Box(framework::Entity<PdfViewer> viewer) : viewer_(std::move(viewer)) {}

  framework::Element over_page(const PagePlace& place, Window&) override {
    if (place.page != viewer_->current_page()) return {};
    return place.area(box).id("box");
  }
  bool press(const PagePress& press, Window&) override {
    viewer_.update([](PdfViewer& it) { it.set_zoom(it.zoom()); });
    drag(press, press.at.x < 200);
    return press.at.x < 200;
  }
  void drag(PagePoint to, Window&) override { drag(to, true); }
  void release(Window&) override { released = true; }

  bool is_marking() const override { return has_pen_; }
  bool covers(const PagePoint& point) const override { return point.at.x < covered; }
  float covered = 0;
  void take_pen() {
    has_pen_ = true;
    notify();
  }

  engine::Rect box{0, 0, 50, 20};
  bool released = false;

 private:
  void drag(PagePoint to, bool taken) {
    if (taken) box.x = to.at.x, box.y = to.at.y;
    notify();
  }
  framework::Entity<PdfViewer> viewer_;
  bool has_pen_ = false;
};

/// Like a form field.
class Field : public PageLayer {
 public:
  framework::Element over_page(const PagePlace& place, Window&) override {
    return place.area({60, 80, 90, 30}).block_pointer().on_click([this] { ++clicks; });
  }
  int clicks = 0;
};

TEST(PageLayer, PressesFieldsOnlyWithoutAPen) {
  OpenViewer open(numbered_pages(1));
  auto field = framework::make_entity<Field>();
  auto pen = framework::make_entity<Box>(open.viewer);
  framework::Entity<PageLayer> below = field, above = pen;
  open.update([&](PdfViewer& it) { it.set_layers({below.weak(), above.weak()}); });
  open.window->click(open.place(0, {100, 90}));
  EXPECT_EQ(field->clicks, 1);
  EXPECT_FALSE(pen->released);
  pen.update([](Box& it) { it.take_pen(); });
  open.desktop.settle();
  open.window->click(open.place(0, {100, 90}));
  EXPECT_EQ(field->clicks, 1);
  EXPECT_TRUE(pen->released);
}

TEST(PageLayer, IsReachedWhereItLiesInFrontOfFields) {
  OpenViewer open(numbered_pages(1));
  auto field = framework::make_entity<Field>();
  auto mark = framework::make_entity<Box>(open.viewer);
  framework::Entity<PageLayer> below = field, above = mark;
  open.update([&](PdfViewer& it) { it.set_layers({below.weak(), above.weak()}); });
  mark.update([](Box& it) { it.covered = 100; });
  open.window->move_to(open.place(0, {80, 90})).click(open.place(0, {80, 90}));
  EXPECT_EQ(field->clicks, 0);
  EXPECT_TRUE(mark->released);
  open.window->move_to(open.place(0, {120, 90})).click(open.place(0, {120, 90}));
  EXPECT_EQ(field->clicks, 1) << "beside the mark the field can be pressed";
}

TEST(PageLayer, StandsAndMovesInPointsOfThePage) {
  OpenViewer open(numbered_pages(2));
  auto box = framework::make_entity<Box>(open.viewer);
  framework::Entity<PageLayer> layer = box;
  open.update([&](PdfViewer& it) { it.set_layers({layer.weak()}); });
  auto& window = *open.window;
  for (float zoom : {0.5f, 1.0f, 1.75f}) {
    open.update([&](PdfViewer& it) { it.set_zoom(zoom), it.scroll_to_page(0); });
    window.press_at(open.place(0, {30, 40})).move_to(open.place(0, {60, 90}));
    const auto expect_at = [&](Point at) {
      EXPECT_NEAR(box->box.x, at.x, 0.01) << zoom;
      EXPECT_NEAR(box->box.y, at.y, 0.01) << zoom;
      const auto shown = window.bounds("box");
      EXPECT_NEAR(shown.left(), open.place(0, at).x, 1) << zoom;
      EXPECT_NEAR(shown.size.width, 50 * zoom, 1) << zoom;
      EXPECT_EQ(open.viewer->point_at(open.place(0, at))->page, 0u);
      EXPECT_NEAR(open.viewer->window_bounds(0, box->box).top(), open.place(0, at).y, 0.01);
    };
    expect_at({60, 90});
    window.move_to(open.place(0, {-300, 100}));
    expect_at({0, 100});
    window.release_at(open.place(0, {-300, 100}));
    EXPECT_TRUE(box->released);
  }
  EXPECT_FALSE(open.viewer->has_selection());
  open.update([](PdfViewer& it) { it.set_zoom(1), it.scroll_to_page(0); });
  open.finish_page();
  window.click(open.place(0, {250, 132}), 2);
  EXPECT_TRUE(open.viewer->has_selection()) << "what no layer takes selects text";
  open.update([&](PdfViewer& it) { it.set_tool(layer.weak()); });
  window.click(open.place(0, {250, 132}), 2);
  EXPECT_FALSE(open.viewer->has_selection()) << "a tool alone hears presses";
}

}  // namespace
}  // namespace pdf_editor::viewer
