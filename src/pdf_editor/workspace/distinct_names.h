#pragma once

#include <vector>

#include "foundation/shared_string.h"

namespace pdf_editor::workspace {

/// Names for places where long ones are cut at their end. Those that begin alike would look the
/// same there, so they are shortened before the place where they differ: "Annual r…draft 2.pdf".
std::vector<SharedString> distinct_names(std::vector<SharedString> names);

}  // namespace pdf_editor::workspace
