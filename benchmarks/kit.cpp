/*
 * Opens a window for each page of the gallery and, in each pass, refreshes them one after another,
 * timed against a plain repaint from the same pass. After the passes, two more windows measure how
 * many frames a long menu takes to appear and how long a key takes in a large text. All windows
 * belong to one `TestApp` and are found by their index, so the order in which they are opened
 * matters.
 */
#include <QGuiApplication>

#include "figures/busy_window.h"
#include "figures/figures.h"
#include "framework/testing.h"
#include "ui/gallery/gallery.h"
#include "ui_base/input/code_editor.h"
#include "ui_component/input/input.h"
#include "ui_component/menu/dropdown_menu.h"
#include "ui_kit/open_window.h"

// What the kit costs in each frame: every page of its gallery is built, laid out and painted again
// without a change, beside a plain repaint of a busy window in the same run.

using namespace busy_window;

namespace {

/// From the press to the frame that shows the last entry.
double frames_until_menu(TestApp& desktop) {
  using namespace ui_component::menu;
  // `drawn` stays 0 until the last entry is built. The count of windows before the new one opens
  // is the new one's index.
  uint64_t drawn = 0, before = 0;
  size_t index = desktop.window_count();
  auto fill = [&](PopupMenu& menu, Window&) {
    for (int i = 0; i < 200; ++i) menu.item({.label = fmt::format("Page {}", i)});
    menu.item({.label = "Last", .content = [&](Window&) -> Element {
                 // This runs while a frame is being built, which `frames()` does not count yet,
                 // hence one more. With 10 frames before the press and the entry built in the
                 // second one after it, `frames()` gives 11, `drawn` is 12 and the result 2.
                 if (!drawn) drawn = desktop.window(index).frames() + 1;
                 return "Last";
               }});
  };
  auto trigger = [](const DropdownMenu::Trigger&) { return div().id("open").size(40); };
  ui_kit::open_window(
      {.size = {width, height}}, ui::gallery::show([=](Window&) -> Element {
        return row().child(DropdownMenu{.id = "menu", .trigger = trigger, .menu = fill});
      }));
  desktop.settle();
  TestWindow window = desktop.window(index);
  // Read after the window has settled, so that the frames of its opening are left out.
  before = window.frames();
  window.click("open");
  // If the last entry was never built, `drawn` is still 0 and this fails, rather than the
  // subtraction below wrapping around.
  expect(drawn > before, "the menu did not open");
  window.press("escape");
  return static_cast<double>(drawn - before);
}

/// From the key to the finished frame, in the middle of a megabyte of source text.
double milliseconds_of_a_key(TestApp& desktop) {
  using namespace ui_base::input;
  std::string text;
  while (text.size() < 1'000'000) text += "  const value = compute(1);\n";
  auto editor = make_entity<CodeEditor>(EditorMode{}, text);
  size_t index = desktop.window_count();
  ui_kit::open_window({.size = {width, height}}, ui::gallery::show([=](Window&) -> Element {
                        return ui_component::input::Input{.state = editor,
                                                          .style = style().height(height)};
                      }));
  desktop.settle();
  TestWindow window = desktop.window(index);
  // Both ends of the selection are the same, so it is a bare caret and the keys insert text
  // without replacing any. The editor needs the focus to receive them.
  window.update([&](Window& it) {
    editor.update([&](CodeEditor& code) {
      code.select({text.size() / 2, text.size() / 2});
      code.focus(it);
    });
  });
  std::vector<double> times;
  // Each key makes the text one character longer, which is nothing beside a megabyte.
  for (int i = 0; i < 20; ++i) times.push_back(milliseconds([&] { window.type("x"); }));
  return median(times);
}

void plain_repaint(benchmark::State& state) {
  // These must outlive the application, which keeps referring to them.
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
  // Stays in the order of the pages, with one ratio added to each entry in every pass.
  std::vector<Shown> shown;
  for (const auto& page : ui::gallery::pages()) {
    ui_kit::open_window({.size = {width, height}}, page.make);
    desktop.settle();
    // The size is read before the entry is added, so the first page gets window 0. That holds only
    // while no other window is opened before or between these.
    shown.push_back({page.name, desktop.window(shown.size()), {}});
  }

  for (auto _ : state) {
    // Taken anew in each pass, and all pages of the pass are divided by it.
    double reference = milliseconds([&] { plain.paint(target); });
    for (Shown& it : shown)
      it.ratios.push_back(
          milliseconds([&] { it.window.update([](Window& window) { window.refresh(); }); }) /
          reference);
    state.SetIterationTime(reference / 1000);
  }
  // These two open windows of their own, so they come after the passes and after the indexes of
  // the pages are taken.
  figure("frames until a menu of 200 entries is there", frames_until_menu(desktop), "", 2);
  figure("a key in 1 MB of source text", milliseconds_of_a_key(desktop), "ms", 8);
  for (Shown& it : shown)
    figure(fmt::format("gallery page {} / plain_repaint", it.page), median(it.ratios), "", 0.35);
}
BENCHMARK(plain_repaint)->Unit(benchmark::kMillisecond)->UseManualTime()->MinWarmUpTime(0.2);

}  // namespace
