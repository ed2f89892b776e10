#pragma once

#include <utility>

#include "foundation/shared_string.h"

namespace pdf_editor::tool {

/// While it lives, documents are opened for an assistant, not for the user himself: questions say
/// so, and a new tab stays behind the one in which he writes.
class AskedBy {
 public:
  explicit AskedBy(SharedString who) : before_(std::exchange(now_, std::move(who))) {}
  ~AskedBy() { now_ = before_; }
  AskedBy(const AskedBy&) = delete;

  /// "Claude asks: Open the file “report.pdf”."; empty if it is the user's own wish.
  static const SharedString& now() { return now_; }

 private:
  SharedString before_;
  inline static SharedString now_;  ///< of the UI thread
};

}  // namespace pdf_editor::tool
