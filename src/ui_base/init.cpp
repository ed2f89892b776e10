#include "ui_base/init.h"

#include <algorithm>
#include <string_view>

#include "foundation/texts.h"
#include "framework/global.h"
#include "ui_base/global_state.h"
#include "ui_base/key_bindings.h"
#include "ui_base/theme.h"

namespace ui_base {

void init() {
  framework::global_or_make<theme::Theme>();
  framework::global_or_make<global_state::GlobalState>();
  bind_default_keys();
}

bool is_right_to_left() {
  constexpr std::string_view from_right[] = {"ar", "fa", "he", "ur"};
  // Not the desktop's language: that may be one which the program does not speak.
  const std::string_view language = foundation::language_code(foundation::language());
  return std::ranges::find(from_right, language) != std::end(from_right);
}

}  // namespace ui_base
