#pragma once

#include <optional>
#include <string>

#include "foundation/job_control.h"
#include "pdf_engine/compression/make_smaller.h"
#include "pdf_engine/engine/engine.h"

// A smaller file beside the one that it was made of, before anybody gets it.

namespace pdf_editor::compression {

/// The fonts that lost letters still have all that are shown.
Result<bool, engine::EngineError> fonts_are_whole(const engine::Engine& engine,
                                                  const FontCheck& check, const JobControl& job);

/// Every page has the text that it had. PDFium, which knows nothing of how the file was written,
/// looks at a hundred of them: at thousands it would take longer than everything else.
Result<bool, engine::EngineError> have_same_text(const engine::Engine& engine,
                                                 const pdf::SourceBytes& old_file,
                                                 const pdf::SourceBytes& new_file,
                                                 const std::optional<std::string>& password,
                                                 const JobControl& job);

}  // namespace pdf_editor::compression
