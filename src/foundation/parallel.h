#pragma once

#include <cstddef>

#include "foundation/function_ref.h"

namespace foundation {

/// Calls `work` once for each number below `count`, on all cores, and returns when all are done.
/// What one of them throws is thrown here; the others that have not begun are left out then.
void for_each_parallel(size_t count, FunctionRef<void(size_t)> work);

}  // namespace foundation

using foundation::for_each_parallel;
