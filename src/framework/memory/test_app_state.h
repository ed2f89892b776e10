#pragma once

#include <memory>

#include "framework/application/app_impl.h"
#include "framework/memory/memory_platform.h"
#include "framework/testing.h"
#include "framework/window/window_impl.h"

namespace framework {

struct TestApp::State {
  State();
  void settle();
  /// Runs jobs and draws once; false if there was nothing to do.
  bool step();

  MemoryPlatform* platform = nullptr;  ///< owned by the application
  std::unique_ptr<AppImpl> app;
};

}  // namespace framework
