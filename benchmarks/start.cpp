#include <cstdlib>
#include <filesystem>

#include "figures/programs.h"

// From the command to the first painted frame, beside a Qt program that only has a window.

namespace {

void start() {
  auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  std::string home = std::filesystem::temp_directory_path() / "start-XXXXXX";
  if (!mkdtemp(home.data())) return figure("temporary folder", no_limit, "", 0);
  setenv("XDG_DATA_HOME", home.c_str(), 1);
  setenv("XDG_CACHE_HOME", home.c_str(), 1);
  compare("first frame", {{programs / "kelvo-pdf", "--quit-after-start"}},
          {{programs / "bare-window"}}, 1.5);
  std::filesystem::remove_all(home);
}
MEASURE(start);

}  // namespace
