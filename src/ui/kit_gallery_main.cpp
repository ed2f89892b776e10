// kit-gallery [--page NAME] [--dark] [--scale N]
// kit-gallery --picture FILE.png [--page NAME] [--dark] [--scale N] [--size WIDTHxHEIGHT]
//     writes a picture without a screen: of one page, or of the whole gallery

#include <fmt/format.h>

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>

#include "framework/testing.h"
#include "ui/gallery/gallery.h"
#include "ui_kit/open_window.h"

namespace {

using namespace ui::gallery;

struct Options {
  std::string picture;
  // Null when no page was named; the gallery then starts at the first of `pages()`.
  const Page* page = nullptr;
  bool dark = false;
  float scale = 1;
  framework::Size size = {1180, 1008};
};

// An empty result makes `main` print the usage. Later options replace earlier ones, so "--dark
// --light" ends up light.
std::optional<Options> read(int argc, char** argv) {
  Options options;
  for (int i = 1; i < argc; ++i) {
    std::string_view name = argv[i];
    if (name == "--dark" || name == "--light") {
      options.dark = name == "--dark";
      continue;
    }
    // Any other name needs a value, so one that stands last is refused, known or not.
    if (++i == argc) return {};
    std::string value = argv[i];
    if (name == "--picture") {
      options.picture = value;
    } else if (name == "--page") {
      options.page = find_page(value);
      if (!options.page) return {};
    } else if (name == "--scale") {
      options.scale = std::strtof(value.c_str(), nullptr);
      // Written as a negated range so that NaN is refused too, since comparisons with it are
      // false. Text that is no number is read as 0 and fails as well.
      if (!(options.scale >= 1 && options.scale <= 4)) return {};
    } else if (name != "--size" || std::sscanf(value.c_str(), "%fx%f", &options.size.width,
                                               &options.size.height) != 2) {
      // Reached by an unknown name or by a size without both numbers: "800x600" passes, "800" does
      // not.
      return {};
    }
  }
  return options;
}

void write_picture(const Options& options) {
  framework::TestApp desktop;
  init(options.dark);
  ui_kit::open_window({.title = "Kit gallery", .size = options.size}, [&](auto& window) {
    // A named page is drawn alone, without the gallery around it.
    return options.page ? options.page->make(window) : make_gallery(pages().front(), 1);
  });
  desktop.window().set_scale(options.scale);
  desktop.advance(std::chrono::seconds(1));  // what comes in with the page has arrived
  desktop.window().save_picture(options.picture);
}

}  // namespace

int main(int argc, char** argv) {
  auto options = read(argc, argv);
  if (!options) {
    fmt::print(stderr,
               "usage: kit-gallery [--picture FILE.png] [--page NAME] [--dark] [--scale 1..4] "
               "[--size WIDTHxHEIGHT]\npages:");
    for (const Page& page : pages()) fmt::print(stderr, " {}", page.name);
    fmt::print(stderr, "\n");
    return 2;
  }
  // A picture needs no event loop, so the program ends here with 0.
  if (!options->picture.empty()) return write_picture(*options), 0;

  // Qt reads this variable when the application starts, so it must be set before `run`. At scale 1
  // an inherited value is removed, so that the option alone decides.
  if (options->scale != 1)
    setenv("QT_SCALE_FACTOR", fmt::format("{}", options->scale).c_str(), 1);
  else
    unsetenv("QT_SCALE_FACTOR");
  auto ended = framework::run({.name = "Kit gallery", .argc = argc, .argv = argv}, [&] {
    init(options->dark);
    app().on_window_closed([] { app().quit(); }).detach();
    ui_kit::open_window({.title = "Kit gallery", .size = options->size}, [&](framework::Window&) {
      return make_gallery(options->page ? *options->page : pages().front(), options->scale);
    });
  });
  if (!ended) fmt::print(stderr, "The gallery cannot start: {}\n", ended.error());
  // The exit code is what `run` returned, or 1 if the application could not start; wrong options
  // gave 2 above.
  return ended.value_or(1);
}
