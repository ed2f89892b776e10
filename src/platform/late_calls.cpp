#include <dlfcn.h>
#include <unistd.h>

#include <charconv>
#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>
#include <thread>

#include "foundation/fatal.h"
#include "platform/missing_package.h"

// Libraries that are loaded by the first call of one of their functions: cmake/LateCalls.cmake has
// their list, and makes the functions that call this.

namespace {

/// A call cannot fail, so one on a thread that may wait goes on as soon as the package is there.
void* load(const std::string& library, std::string_view package) {
  while (true) {
    if (void* loaded = dlopen(library.c_str(), RTLD_LAZY | RTLD_LOCAL)) return loaded;
    const bool may_wait = gettid() != getpid();
    if (!may_wait || !platform::tell_missing_package(package))
      fatal("install the package {}: {}", package, dlerror());
    std::this_thread::sleep_for(std::chrono::seconds(1));
  }
}

}  // namespace

extern "C" {

/// "libtiff.so.6 libtiff6 183" for each library, with the package that has it and the number of the
/// functions up to its last one; an empty text; and the names of the functions.
extern const char kelvo_late_names[];
/// By the same numbers; null until their first call.
[[gnu::visibility("hidden")]] extern void* kelvo_late_functions[];

[[gnu::visibility("hidden")]] void* kelvo_find_late_function(uint32_t index) {
  const char* text = kelvo_late_names;
  const auto next = [&] {
    const std::string_view it(text);
    text += it.size() + 1;
    return it;
  };
  std::string library;
  std::string_view package;
  for (std::string_view it = next(); !it.empty(); it = next()) {
    const size_t first = it.find(' '), last = it.rfind(' ');
    uint32_t end = 0;
    std::from_chars(it.data() + last + 1, it.data() + it.size(), end);
    if (!library.empty() || index >= end) continue;
    library = it.substr(0, first);
    package = it.substr(first + 1, last - first - 1);
  }
  for (uint32_t i = 0; i < index; ++i) next();
  const std::string name(next());
  void* function = dlsym(load(library, package), name.c_str());
  if (!function) fatal("{} is of another version: {}", library, dlerror());
  kelvo_late_functions[index] = function;
  return function;
}
}
