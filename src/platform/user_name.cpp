#include "platform/user_name.h"

#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <vector>

namespace platform {

std::string user_name() {
  std::vector<char> buffer(16384);
  passwd entry, *found = nullptr;
  if (::getpwuid_r(::getuid(), &entry, buffer.data(), buffer.size(), &found) != 0 || !found)
    return {};
  // Office and telephone may follow, each after a comma.
  std::string full = found->pw_gecos ? found->pw_gecos : "";
  full.resize(std::min(full.find(','), full.size()));
  return full.empty() ? found->pw_name : full;
}

}  // namespace platform
