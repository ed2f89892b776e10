#include "ui_base/theme.h"

#include "framework/global.h"

namespace ui_base::theme {

const Theme& Theme::current() {
  return framework::global_or_make<Theme>();
}

}  // namespace ui_base::theme
