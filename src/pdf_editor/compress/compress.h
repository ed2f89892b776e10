#pragma once

#include "pdf_editor/tool/tool_type.h"

namespace pdf_editor::compress {

/// "Reduce file size": saves a smaller copy.
extern const tool::ToolType compress;

}  // namespace pdf_editor::compress
