#pragma once

#include "pdf_editor/tool/tool_type.h"

namespace pdf_editor::protect {

/// "Password protection": gives the document a password, another one, or none.
extern const tool::ToolType protect;

}  // namespace pdf_editor::protect
