#pragma once

#include "pdf_editor/tool/tool_type.h"

namespace pdf {
KELVO_ACTION(pdf, SendByEmail);
}

namespace pdf_editor::send {

/// Attaches the document to a new e-mail: its file, or a copy when that has not all that is shown.
extern const tool::ToolType send_by_email;

}  // namespace pdf_editor::send
