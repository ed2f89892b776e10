#pragma once

#include <string>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"

namespace pdf_editor::translation {

/// Why a text was not translated: a fragment in lower case, without a full stop.
struct Failure {
  std::string reason;
  bool is_cancelled = false;

  static Failure cancelled() { return {"cancelled", true}; }
  static Failure of(const engine::EngineError& error) {
    return {error.message(), error == engine::EngineError::Kind::Cancelled};
  }
  static Failure of_model(std::string reason) {
    return {"the model could not run: " + std::move(reason)};
  }
};

}  // namespace pdf_editor::translation
