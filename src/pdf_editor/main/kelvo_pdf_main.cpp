// kelvo-pdf [FILE...]
// kelvo-pdf --quit-after-open FILE   opens the file as soon as it can and ends: a quick check

#include <fmt/format.h>

#include <cstring>
#include <filesystem>
#include <vector>

#include "framework/framework.h"
#include "pdf_editor/preferences/preferences.h"
#include "shell/identity.h"
#include "shell/run.h"
#include "shell/window_placement.h"
#include "ui_kit/open_window.h"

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
  StartView(std::vector<std::filesystem::path> files, Window& window) : files_(std::move(files)) {
    keep(shell::remember_placement(window));
  }
  void add(const std::vector<std::filesystem::path>& files) {
    files_.insert(files_.end(), files.begin(), files.end());
    notify();
  }

  Element render(Window& window) override {
    SharedString maximize = "icons/window-maximize.svg";
    if (window.is_maximized()) maximize = "icons/window-restore.svg";
    auto title_bar =
        row()
            .height(44)
            .no_shrink()
            .padding_x(12)
            .gap(2)
            .window_area(WindowArea::Drag)
            .child(row().flex().font_weight(600).child(SharedString(shell::app().display_name)))
            .child(caption_button("minimize", "icons/window-minimize.svg", "Minimize",
                                  WindowArea::Minimize))
            .child(caption_button("maximize", maximize, "Maximize", WindowArea::Maximize))
            .child(caption_button("close", "icons/window-close.svg", "Close", WindowArea::Close));
    auto files = column().id("files").flex().padding(24).gap(8).scroll_y();
    for (const auto& file : files_) files.child(file.string());
    return column().fill().child(title_bar).child(files);
  }

 private:
  std::vector<std::filesystem::path> files_;
};

class Hooks final : public shell::AppHooks {
 public:
  explicit Hooks(bool quits_after_open) : quits_after_open_(quits_after_open) {}

  shell::preferences::PreferencesPtr read_preferences(std::string_view text) const override {
    using namespace pdf_editor::preferences;
    return record(Preferences::read(text));
  }
  void open_main_window(shell::startup::StartState state,
                        std::vector<std::filesystem::path> files) override {
    view_ = ui_kit::open_window<StartView>(
        shell::main_window_options(state.window), [&](Window& window) {
          window_ = WindowHandle(window.id());
          if (quits_after_open_) window.on_next_frame([](Window&) { app().quit(); });
          return make_entity<StartView>(std::move(files), window);
        });
  }
  WindowHandle main_window() const override { return window_; }
  void open_files(std::vector<std::filesystem::path> files) override {
    view_.update([&](StartView& view) { view.add(files); });
  }

 private:
  bool quits_after_open_;
  WindowHandle window_;
  Entity<StartView> view_;
};

}  // namespace

int main(int argc, char** argv) {
  static constexpr shell::AppIdentity identity{.version = KELVO_VERSION};
  shell::set_app(identity);
  bool quits = argc > 1 && std::strcmp(argv[1], "--quit-after-open") == 0;
  if (quits && (argc != 3 || !std::filesystem::is_regular_file(argv[2]))) {
    fmt::print(stderr, "usage: kelvo-pdf --quit-after-open FILE\n");
    return 2;
  }
  return shell::run(argc, argv, std::make_shared<Hooks>(quits));
}
