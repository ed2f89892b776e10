#pragma once

#include "pdf_editor/tool/tool_type.h"

// What other features offer beside their own.

namespace pdf_editor::marks {

extern const tool::ToolType text, write_signature;
/// Signs for printed boxes.
extern const tool::ToolType tick, cross, dot;

}  // namespace pdf_editor::marks
