#pragma once

#include "foundation/job_control.h"
#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/compression/save_smaller_copy.h"

namespace pdf_editor::compress {

/// "Reduce file size": saves a smaller copy.
extern const tool::ToolType compress;

/// What `compress` does once the level is chosen. The user says where the copy goes; `title` is
/// that of the dialog.
Task<std::optional<std::filesystem::path>> ask_for_copy(tool::DocumentPtr document,
                                                        framework::WindowHandle window,
                                                        SharedString title = {});
Task<Result<compression::Sizes, engine::EngineError>> save_copy(tool::DocumentPtr document,
                                                                std::filesystem::path target,
                                                                compression::Level level,
                                                                JobControl job);
SharedString done_text(const compression::Sizes& sizes);

}  // namespace pdf_editor::compress
