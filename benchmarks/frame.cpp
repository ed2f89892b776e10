/*
 * Draws the same content with the framework's renderer and with a plain painter, and gives each
 * figure as a ratio of the two. Each pass times the plain painter first, then a full repaint, a
 * repaint of a small area, a comparison of two scenes and a rebuilt frame of many elements, all
 * divided by that first time. The medians of these ratios become the figures; the plain time
 * itself is what the benchmark reports.
 */
#include <QGuiApplication>

#include "figures/busy_window.h"
#include "figures/figures.h"
#include "framework/elements.h"
#include "framework/image.h"
#include "framework/renderer.h"
#include "framework/scene.h"
#include "framework/testing.h"
#include "framework/text_system.h"

// One busy window, drawn by the framework and by one plain QPainter in the same run. Their ratio
// says more than times on a machine that others use too.

using namespace framework;
using namespace busy_window;

namespace {

// --- The framework
// ---------------------------------------------------------------------------------

Scene make_scene(const Content& content, TextSystem& text) {
  Scene scene;
  scene.background = white();
  // Mask 0 covers the whole window and has no mask before it, hence -1. Items that name no mask
  // get this one.
  scene.masks.push_back({{{{}, {width, height}}, {}}, -1});
  auto add = [&](Primitive primitive, uint32_t mask = 0) {
    scene.items.push_back({std::move(primitive), mask, 1});
  };
  // The content is const and is drawn by the plain painter too, so the picture gets a copy to own.
  std::vector<uint8_t> pixels = content.pixels;
  ImagePtr picture = Image::create(512, 512, std::move(pixels), true);
  auto icon = load_icon("icons/save.svg");
  for (const Shadow& shadow : content.shadows) add(shadow);
  for (const Bounds& place : content.pictures) add(PaintedImage{picture, place});
  for (const Quad& box : content.boxes) add(box);
  for (const Label& label : content.labels) {
    TextRun run{.length = label.text.size(), .color = label.color};
    add_line(text.shape_line(SharedString(label.text), 13, {&run, 1}), label.at, 18, 1, add);
  }
  for (const Bounds& place : content.icons) add(PaintedIcon{icon, place, black()});
  for (const ContentMask& mask : content.masks) {
    // The size is read before the push here and after it in the next call. With one mask in the
    // list, the new one refers to mask 0 and its box is drawn in mask 1; the one after refers to
    // mask 1, and so on.
    scene.masks.push_back({mask, static_cast<int32_t>(scene.masks.size()) - 1});
    add(Quad{.bounds = mask.bounds, .fill = hsla(0.6f, 0.5f, 0.9f, 0.5f)},
        static_cast<uint32_t>(scene.masks.size()) - 1);
  }
  return scene;
}

/// 3000 elements that react, 500 of them texts.
Element make_rows() {
  // Each of the 500 rows counts as six: the row, its icon, the part that grows, the text in it and
  // two buttons.
  auto rows = column().fill().clip();
  auto button = [](SharedString name) {
    return div().id(name).focusable().size(20).hover(style().opacity(0.8f)).on_click([] {});
  };
  for (int i = 0; i < 500; ++i)
    rows.child(row()
                   .id({"row", static_cast<uint64_t>(i)})
                   .height(24)
                   .padding_x(8)
                   .gap(6)
                   .hover(style().background(black(0.05f)))
                   .on_click([] {})
                   .child(svg("icons/file.svg").size(16))
                   .child(div().grow().child("Document " + std::to_string(i)))
                   .child(button("open"))
                   .child(button("close")));
  return rows;
}

void plain_repaint(benchmark::State& state) {
  // Qt keeps referring to `argc` and `argv`, so they must outlive the application, and the
  // application must exist before any text is drawn.
  int argc = 1;
  char name[] = "bench-frame";
  char* argv[] = {name, nullptr};
  QGuiApplication application(argc, argv);
  Content content;
  auto text = make_text_system(FontSource::Own);
  auto renderer = make_raster_renderer();
  Scene scene = make_scene(content, *text);
  PlainPainter plain(content, *renderer);
  QImage plain_target(width, height, QImage::Format_ARGB32_Premultiplied),
      own_target = plain_target;
  // The copied image shares its pixels with `plain_target` until `bits()` gives it its own.
  // Without that, both painters would draw into one picture.
  RenderTarget target{own_target.bits(), width, height, static_cast<int>(own_target.bytesPerLine()),
                      1};
  Bounds all{{}, {width, height}}, some{{700, 400}, {400, 30}};

  TestApp desktop;
  TestWindow window =
      desktop.show([](Window&) { return make_rows(); }, {static_cast<float>(width), height});

  // Two scenes of 10,000 boxes, the second half a pixel lower, so that no box equals its
  // counterpart. The masks are copied because the items refer to mask 0.
  Scene scrolled;
  scrolled.masks = scene.masks;
  for (int i = 0; i < 10'000; ++i)
    scrolled.items.push_back({Quad{.bounds = {{0, static_cast<float>(i)}, {9, 9}}}, 0, 1});
  Scene further = scrolled;
  // `std::get` throws for any other primitive, so the scene may hold nothing but boxes here.
  for (SceneItem& item : further.items) std::get<Quad>(item.primitive).bounds.origin.y += 0.5f;

  // One ratio for each pass. Both parts of a ratio come from the same pass, so a slow moment
  // weighs on both.
  std::vector<double> full, damage, compare, build;
  for (auto _ : state) {
    double reference = milliseconds([&] { plain.paint(plain_target); });
    full.push_back(milliseconds([&] { renderer->render(scene, target, {&all, 1}); }) / reference);
    damage.push_back(milliseconds([&] {
                       renderer->render(scene, target, {&some, 1});
                     }) /
                     reference);
    compare.push_back(
        milliseconds([&] { DamageFinder().compare(scrolled, further, all.size, 1); }) / reference);
    // Nothing has changed in the rows; the refresh asks for the frame all the same.
    build.push_back(milliseconds([&] { window.update([](Window& shown) { shown.refresh(); }); }) /
                    reference);
    // The library takes seconds: a reference of 8 ms is handed over as 0.008.
    state.SetIterationTime(reference / 1000);
  }
  // With this variable set, the last pictures of both painters are saved to that folder, to be
  // compared by eye.
  if (const char* folder = std::getenv("KELVO_BENCH_PICTURES")) {
    plain_target.save(QString(folder) + "/plain.png");
    own_target.save(QString(folder) + "/framework.png");
  }
  // The library may call this function several times until it has settled on the number of passes;
  // the figures of the last call count.
  figure("full repaint / plain_repaint", median(full), "", 0.35);
  figure("repaint of 400 x 30 / plain_repaint", median(damage), "", 0.015);
  figure("frame of 3000 elements / plain_repaint", median(build), "", 0.35);
  figure("damage of 10000 moved items / plain_repaint", median(compare), "", 0.05);
}
BENCHMARK(plain_repaint)->Unit(benchmark::kMillisecond)->UseManualTime()->MinWarmUpTime(0.2);

}  // namespace
