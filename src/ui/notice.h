#pragma once

#include <functional>
#include <optional>

#include "foundation/shared_string.h"

namespace ui {

/// A short message for the user that belongs to no single view; all windows show the same one. A
/// newer notice replaces it.
struct Notice {
  enum class Kind : uint8_t { Ordinary, Lasting };  ///< gone after 8 seconds, or only when replaced
  struct Action {
    SharedString label;
    std::function<void()> run;
  };

  SharedString text;
  std::optional<Action> action;
  Kind kind = Kind::Ordinary;

  static void show(Notice notice);
  /// The present one, or null.
  static const Notice* current();
  static void dismiss();
};

}  // namespace ui
