#include "ui_base/init.h"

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
  // Not the desktop's language: half of an English window would be mirrored.
  switch (foundation::language()) {
    case foundation::Language::English:
    case foundation::Language::German:
    case foundation::Language::French:
    case foundation::Language::Spanish:
    case foundation::Language::Hungarian:
    case foundation::Language::Slovak:
    case foundation::Language::Romanian:
      return false;
  }
  return false;
}

}  // namespace ui_base
