// kelvo-pdf [FILE...]
// kelvo-pdf --quit-after-open FILE   opens the file as soon as it can and ends: a quick check

#include <fmt/format.h>

#include <filesystem>
#include <string_view>
#include <vector>

#include "framework/framework.h"

namespace {

using namespace framework;

Element caption_button(ElementId id, SharedString icon, SharedString name, WindowArea area) {
  return row()
      .id(std::move(id))
      .size(36, 28)
      .center()
      .radius(6)
      .window_area(area)
      .hover(style().background(black(0.07)))
      .role(Role::Button)
      .label(std::move(name))
      .child(svg(std::move(icon)).size(14));
}

/// The window until there is more to show: a title bar, and the files that were given.
class StartView final : public View {
 public:
  explicit StartView(std::vector<std::string> files) : files_(std::move(files)) {}

  Element render(Window& window) override {
    SharedString maximize = "icons/window-maximize.svg";
    if (window.is_maximized()) maximize = "icons/window-restore.svg";
    auto title_bar =
        row()
            .height(44)
            .no_shrink()
            .padding_x(12)
            .gap(2)
            .background(rgb(0xf3f3f2))
            .window_area(WindowArea::Drag)
            .child(row().flex().font_weight(600).child("Kelvo PDF"))
            .child(caption_button("minimize", "icons/window-minimize.svg", "Minimize",
                                  WindowArea::Minimize))
            .child(caption_button("maximize", maximize, "Maximize", WindowArea::Maximize))
            .child(caption_button("close", "icons/window-close.svg", "Close", WindowArea::Close));
    auto files = column().id("files").flex().padding(24).gap(8).scroll_y();
    for (const auto& file : files_) files.child(file);
    return column().fill().background(white()).child(title_bar).child(files);
  }

 private:
  std::vector<std::string> files_;
};

}  // namespace

int main(int argc, char** argv) {
  std::vector<std::string> files(argv + 1, argv + argc);
  bool quits = !files.empty() && files[0] == "--quit-after-open";
  if (quits) files.erase(files.begin());
  if (quits && (files.size() != 1 || !std::filesystem::is_regular_file(files[0]))) {
    fmt::print(stderr, "usage: kelvo-pdf --quit-after-open FILE\n");
    return 2;
  }

  auto ended = framework::run({.argc = argc, .argv = argv}, [&] {
    // The shell will say when the program ends; until then the only window does.
    app().on_window_closed([] { app().quit(); }).detach();
    app().open_window({.title = "Kelvo PDF", .minimum_size = {600, 440}}, [&](Window& window) {
      if (quits) window.on_next_frame([](Window&) { app().quit(); });
      return make_entity<StartView>(files);
    });
  });
  if (!ended) {
    fmt::print(stderr, "Kelvo PDF cannot start: {}\n", ended.error());
    return 1;
  }
  return *ended;
}
