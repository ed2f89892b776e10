#include "shell/startup.h"

#include <algorithm>
#include <cmath>

#include "foundation/json.h"
#include "foundation/log.h"
#include "shell/file_links.h"
#include "shell/folders.h"
#include "shell/state_files.h"

namespace shell::startup {
namespace {

namespace fs = std::filesystem;
constexpr size_t kMostRecent = 20;

std::vector<fs::path> read_recent() {
  std::vector<fs::path> recent;
  auto file = foundation::parse_json(read_state_file("recent.json"));
  if (!file || !file->is_object() || !file->contains("paths")) return recent;
  for (const Json& entry : (*file)["paths"]) {
    if (!entry.is_string() || recent.size() == kMostRecent) continue;
    fs::path path = path_of_text(entry.get_ref<const std::string&>());
    if (std::ranges::find(recent, path) == recent.end()) recent.push_back(std::move(path));
  }
  return recent;
}

std::optional<WindowPlacement> read_placement() {
  auto file = foundation::parse_json(read_state_file("window.json"));
  if (!file || !file->is_object()) return std::nullopt;
  auto number = [&](const char* key) {
    auto found = file->find(key);
    return found != file->end() && found->is_number() ? found->get<float>() : NAN;
  };
  framework::Bounds bounds{{number("x"), number("y")}, {number("width"), number("height")}};
  auto fits = [](float side) { return side >= 440 && side <= 20000; };
  if (!std::isfinite(bounds.left()) || !std::isfinite(bounds.top()) || !fits(bounds.size.width) ||
      !fits(bounds.size.height))
    return std::nullopt;
  return WindowPlacement{bounds, file->value("maximized", Json(false)) == true};
}

/// What could not be read is about to be written over: the user, or whoever helps, may want it.
void keep_damaged(const char* name) {
  std::error_code error;
  fs::path file = app_data_dir() / name;
  fs::path copy = file;
  copy += ".damaged";
  fs::copy_file(file, copy, fs::copy_options::overwrite_existing, error);
  log_warn("shell::startup", "{} is damaged; a copy stays in {}", file.string(), copy.string());
}

}  // namespace

StartState load_start_state(const ReadPreferences& read_preferences) {
  StartState state{read_recent(), read_placement(), nullptr};
  std::string text = read_state_file("preferences.json");
  state.preferences = read_preferences(text);
  if (!text.empty() && !foundation::parse_json(text)) keep_damaged("preferences.json");
  return state;
}

void save_recent_files(const std::vector<fs::path>& paths) {
  Json list = Json::array();
  for (const fs::path& path : paths) list.push_back(path_text(path));
  save_state_file("recent.json", foundation::write_json({{"paths", list}}, 2));
}

void save_window_placement(const WindowPlacement& it) {
  auto [origin, size] = it.bounds;
  save_state_file("window.json", foundation::write_json({{"x", origin.x},
                                                         {"y", origin.y},
                                                         {"width", size.width},
                                                         {"height", size.height},
                                                         {"maximized", it.maximized}},
                                                        2));
}

}  // namespace shell::startup
