#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

#include "framework/geometry.h"
#include "shell/preferences.h"

namespace shell::startup {

struct WindowPlacement {
  framework::Bounds bounds;
  bool maximized = false;
};

/// What the program remembers of its last run.
struct StartState {
  std::vector<std::filesystem::path> recent;  ///< the newest first, each once, at most 20
  std::optional<WindowPlacement> window;
  preferences::PreferencesPtr preferences;
};

/// Makes the application's record of the text of "preferences.json"; empty when there is none.
using ReadPreferences = std::function<preferences::PreferencesPtr(std::string_view text)>;

/// Never fails: what cannot be read takes its default. On any thread.
StartState load_start_state(const ReadPreferences& read_preferences);

// The two other files that it reads.
void save_recent_files(const std::vector<std::filesystem::path>& paths);
void save_window_placement(const WindowPlacement& placement);

}  // namespace shell::startup
