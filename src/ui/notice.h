#pragma once

#include <functional>
#include <optional>

#include "foundation/shared_string.h"

namespace ui {

/// A short message for the user that belongs to no single view; all windows show the same one. A
/// newer notice replaces it. NoticeBanner shows it.
struct Notice {
  enum class Kind : uint8_t { Ordinary, Lasting };  ///< gone after 8 seconds, or only when replaced
  enum class Tone : uint8_t { Failure, Done, Hint };
  struct Action {
    SharedString label;
    std::function<void()> run;
  };

  SharedString text;
  std::optional<Action> action;
  Kind kind = Kind::Ordinary;
  Tone tone = Tone::Hint;
  uint64_t number = 0;  ///< set by `show`; no other notice has it

  static void show(Notice notice);
  /// The present one, or null.
  static const Notice* current();
  static void dismiss();
};

}  // namespace ui
