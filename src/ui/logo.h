#pragma once

#include "framework/element.h"

namespace ui::logo {

/// The application's logo as a square, sharp at every size and scale.
struct BrandLogo {
  float size = 16;
  framework::Element render(framework::Window& window) const;
};

}  // namespace ui::logo
