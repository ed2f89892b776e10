#include <ctime>

#include "figures/figures.h"
#include "framework/testing.h"

// What a frame costs before anything is painted: three thousand elements that react.

using namespace framework;

namespace {

constexpr int rows = 500;

/// A row of six elements, as lists and menus have them.
Element make_row(int number) {
  return row()
      .id({"row", static_cast<uint64_t>(number)})
      .height(24)
      .padding_x(8)
      .gap(6)
      .hover(style().background(black(0.05f)))
      .on_click([] {})
      .child(div().size(16).background(rgb(0x3366cc)).radius(3))
      .child(div().grow().child("Document"))
      .child(div().id("open").focusable().size(20).hover(style().opacity(0.8f)).on_click([] {}))
      .child(div().id("close").focusable().size(20).hover(style().opacity(0.8f)).on_click([] {}));
}

void frame_of_3000_elements(benchmark::State& state) {
  TestApp desktop;
  auto window = desktop.show([](Window&) {
    auto list = div().fill().clip();
    for (int i = 0; i < rows; ++i) list.child(make_row(i));
    return list;
  });
  // Processor time, since the machine may be busy with other things.
  auto now = [] { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; };
  for (auto _ : state) {
    double start = now();
    window.update([](Window& it) { it.refresh(); });
    state.SetIterationTime(now() - start);
  }
  at_most(state, 8);
}
BENCHMARK(frame_of_3000_elements)->UseManualTime()->Unit(benchmark::kMillisecond);

}  // namespace
