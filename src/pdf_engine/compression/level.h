#pragma once

#include <cstdint>

namespace pdf_editor::compression {

/// How much of the pictures may go.
enum class Level : uint8_t { Light, Medium, Strong };

}  // namespace pdf_editor::compression
