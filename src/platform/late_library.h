#pragma once

#include <dlfcn.h>

#include "foundation/log.h"
#include "platform/missing_package.h"

namespace platform {

/// A system library that only a rare task needs. Loading it with the program would make every start
/// slower: libcurl brings 25 others. So it is loaded by its first user, who includes its headers
/// as ever and calls it so:
///
///   const platform::LateLibrary curl("libcurl.so.4", "libcurl4");
///   #define CURL_CALL(name) curl.function<decltype(name)>(#name)
///   if (!curl.is_there()) return Err(...);
///   CURL_CALL(curl_easy_cleanup)(handle);
class LateLibrary {
 public:
  /// `package` has it, if it does not come with the program: the user is told when it is missing.
  explicit LateLibrary(const char* file, const char* package = nullptr)
      : library_(::dlopen(file, RTLD_NOW | RTLD_LOCAL)) {
    if (library_) return;
    log_warn("platform", "{}", ::dlerror());
    if (package) tell_missing_package(package);
  }
  LateLibrary(const LateLibrary&) = delete;  // stays loaded: it may have threads

  bool is_there() const { return library_; }

  /// Only when the library is there.
  template <class Function>
  Function* function(const char* name) const {
    return reinterpret_cast<Function*>(::dlsym(library_, name));
  }

  /// A variable of the library.
  const void* data(const char* name) const { return ::dlsym(library_, name); }

 private:
  void* library_;
};

}  // namespace platform
