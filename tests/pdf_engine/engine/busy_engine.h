#pragma once

#include <latch>

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/sample.h"

namespace pdf_editor::engine {

/// Keeps the engine's thread busy, as a page does that takes long to draw.
class BusyEngine {
 public:
  explicit BusyEngine(const Engine& engine) {
    work_ = engine.submit<void>(
        Priority::Now, [this](EngineState&, const EngineRequest&) -> Result<void, EngineError> {
          started_.count_down();
          release_.wait();
          return {};
        });
    started_.wait();
  }
  ~BusyEngine() { release(); }
  BusyEngine(const BusyEngine&) = delete;

  /// Returns when the thread has gone on.
  void release() {
    if (!work_) return;
    release_.count_down();
    need(std::exchange(work_, std::nullopt)->wait());
  }

 private:
  std::latch started_{1}, release_{1};
  std::optional<Ticket<void>> work_;
};

}  // namespace pdf_editor::engine
