#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include "framework/app.h"

namespace ui_base {

/// The keys that mean something while the focus is in a context.
struct KeyGroup {
  const char* context;  ///< empty: everywhere
  std::vector<std::pair<const char*, framework::AnyAction>> keys;
};
void bind_keys(const std::vector<KeyGroup>& groups);

/// Those of the kit's primitives.
void bind_default_keys();

}  // namespace ui_base
