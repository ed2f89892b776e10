#include <QGuiApplication>

#include "figures/busy_window.h"
#include "figures/figures.h"
#include "framework/testing.h"
#include "ui/gallery/gallery.h"
#include "ui_kit/open_window.h"

// What the kit costs in each frame: every page of its gallery is built, laid out and painted again
// without a change, beside a plain repaint of a busy window in the same run.

using namespace busy_window;

namespace {

void plain_repaint(benchmark::State& state) {
  int argc = 1;
  char name[] = "bench-kit";
  char* argv[] = {name, nullptr};
  QGuiApplication application(argc, argv);
  Content content;
  auto renderer = make_raster_renderer();
  PlainPainter plain(content, *renderer);
  QImage target(width, height, QImage::Format_ARGB32_Premultiplied);

  TestApp desktop;
  ui::gallery::init(false);
  struct Shown {
    std::string_view page;
    TestWindow window;
    std::vector<double> ratios;
  };
  std::vector<Shown> shown;
  for (const auto& page : ui::gallery::pages()) {
    ui_kit::open_window({.size = {width, height}}, page.make);
    desktop.settle();
    shown.push_back({page.name, desktop.window(shown.size()), {}});
  }

  for (auto _ : state) {
    double reference = milliseconds([&] { plain.paint(target); });
    for (Shown& it : shown)
      it.ratios.push_back(
          milliseconds([&] { it.window.update([](Window& window) { window.refresh(); }); }) /
          reference);
    state.SetIterationTime(reference / 1000);
  }
  auto menus = std::ranges::find(shown, "menus", &Shown::page)->window;
  auto frames = menus.frames();
  menus.press_at(menus.bounds("pages-button").center());
  figure("frames until a menu of 200 entries is there", double(menus.frames() - frames), "", 2);
  for (Shown& it : shown)
    figure(fmt::format("gallery page {} / plain_repaint", it.page), median(it.ratios), "", 0.35);
}
BENCHMARK(plain_repaint)->Unit(benchmark::kMillisecond)->UseManualTime()->MinWarmUpTime(0.2);

}  // namespace
