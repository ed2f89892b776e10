#pragma once

#include <string>

#include "foundation/result.h"

namespace pdf_editor::translation {

/// Why a text was not translated: a fragment in lower case, without a full stop.
struct Failure {
  std::string reason;
  bool is_cancelled = false;

  static Failure cancelled() { return {"cancelled", true}; }
};

}  // namespace pdf_editor::translation
