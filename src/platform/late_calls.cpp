#include <dlfcn.h>

#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/fatal.h"

// Libraries that are loaded by the first call of one of their functions: cmake/LateCalls.cmake has
// their list, and makes the functions that call this.

extern "C" {

/// "libtiff.so.6 183" for each library, with the number of the functions up to its last one; an
/// empty text; and the names of the functions.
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
  for (std::string_view it = next(); !it.empty(); it = next()) {
    const size_t blank = it.find(' ');
    uint32_t end = 0;
    std::from_chars(it.data() + blank + 1, it.data() + it.size(), end);
    if (library.empty() && index < end) library = it.substr(0, blank);
  }
  for (uint32_t i = 0; i < index; ++i) next();
  const std::string name(next());
  void* loaded = dlopen(library.c_str(), RTLD_LAZY | RTLD_LOCAL);
  void* function = loaded ? dlsym(loaded, name.c_str()) : nullptr;
  if (!function) fatal("{} is missing: {}", library, dlerror());
  kelvo_late_functions[index] = function;
  return function;
}
}
