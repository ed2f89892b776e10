#pragma once

#include <optional>

#include "framework/geometry.h"

namespace framework {

/// The window's value of this type tells what builds a tooltip which size that shall have on its
/// way from its neighbour's place:
///   window.value<TooltipSize>().on_way
struct TooltipSize {
  std::optional<Size> on_way;
};

}  // namespace framework
