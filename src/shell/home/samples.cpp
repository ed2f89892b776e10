#include "shell/home/samples.h"

#include <fcntl.h>
#include <fmt/format.h>

#include <cerrno>

#include "foundation/log.h"
#include "foundation/texts.h"
#include "framework/elements.h"
#include "platform/file_descriptor.h"
#include "platform/system_text.h"
#include "shell/folders.h"
#include "shell/home/start_screen.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui_component/control.h"

namespace shell::home {

using namespace framework;
namespace fs = std::filesystem;

namespace {

/// "Report", then "Report 2" and so on.
fs::path numbered(const fs::path& name, int number) {
  if (number == 1) return name;
  return fmt::format("{} {}{}", name.stem().string(), number, name.extension().string());
}

Result<fs::path, std::string> write_asset(const SharedString& asset, const fs::path& folder,
                                          const fs::path& name) {
  auto bytes = load_asset(asset.view());
  if (!bytes) return Err(std::string("the sample is missing"));
  for (int number = 1; number < 1000; ++number) {
    fs::path target = folder / numbered(name, number);
    platform::FileDescriptor file(
        open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644));
    if (!file && errno == EEXIST) continue;
    if (file && platform::write_all(file.get(), *bytes) == 0 && file.close()) return target;
    std::string reason = platform::system_text(errno);
    std::error_code error;
    if (file) fs::remove(target, error);
    return Err(reason);
  }
  return Err(std::string("no free name for the sample"));
}

Result<fs::path, std::string> new_folder(const fs::path& parent, const fs::path& name) {
  for (int number = 1; number < 1000; ++number) {
    fs::path folder = parent / numbered(name, number);
    std::error_code error;
    if (fs::create_directory(folder, error)) return folder;
    if (error) return Err(error.message());
  }
  return Err(std::string("no free name for the sample"));
}

Task<void> open_copy(std::shared_ptr<StartScreenSource> source, Sample sample) {
  auto copy = co_await framework::app().background([sample] { return copy_sample(sample); });
  if (copy) co_return source->open(*copy);
  log_warn("shell::home", "sample {}: {}", sample.file_name, copy.error());
  ui::Notice::show({.text = tr("start.sample_failed", {{"error", copy.error()}}),
                    .tone = ui::Notice::Tone::Failure});
}

}  // namespace

Result<fs::path, std::string> copy_sample(const Sample& sample) {
  fs::path folder = app_data_dir() / "samples", name = sample.file_name;
  std::error_code error;
  fs::create_directories(folder, error);
  if (error) return Err(error.message());
  if (!sample.companion) return write_asset(sample.document, folder, name);

  // Both lie in a folder of their own, so that each finds the other.
  fs::path own = TRY(new_folder(folder, name.stem()));
  TRY(write_asset(sample.companion->document, own, sample.companion->file_name));
  return write_asset(sample.document, own, name);
}

Element StartScreen::samples_page(const std::vector<Sample>& samples, float width) const {
  const ui::Palette& colors = ui::palette();
  constexpr float kGap = 20;
  int columns = width >= 760 ? 3 : 2;
  float tile = (width - kGap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
  auto grid = div().id("start-samples").grid(columns).gap(kGap);
  for (const Sample& sample : samples) {
    auto line = [&](const SharedString& text) {
      return div().text(12, 16).text_color(colors.text_muted).child(text);
    };
    grid.child(column()
                   .id("sample-" + sample.id.str())
                   .min_width(0)
                   .radius(8)
                   .background(colors.card)
                   .shadow({{.spread = 1, .color = colors.card_ring}})
                   .hover(style().shadow({{.spread = 1, .color = colors.control_line}}))
                   .focusable()
                   .focused(style().shadow(ui_component::focus_ring()))
                   .role(Role::Button)
                   .label(sample.title)
                   .description(sample.description)
                   .on_click([source = source_, sample] {
                     framework::app().spawn(open_copy(source, sample)).detach();
                   })
                   .child(Picture::asset(sample.picture)
                              .width(full())
                              .height(0.625f * tile)
                              .fit(Fit::Cover)
                              .radii({8, 8, 0, 0}))
                   .child(column()
                              .padding(12, 14)
                              .border_top(1)
                              .border_color(colors.line)
                              .gap(1)
                              .child(div().font_weight(600).child(sample.title))
                              .child(line(sample.description))
                              .child(line(sample.details))));
  }
  return grid;
}

}  // namespace shell::home
