#pragma once

#include <cstdint>

#include "foundation/job_control.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::compression {

/// How much of the pictures may go.
enum class Level : uint8_t { Light, Medium, Strong };

/// The same document in a smaller file, which may be larger than the old one when that was packed
/// well. It is not protected, whatever the old one was.
Result<pdf::ByteChain, pdf::save::RewriteError> make_smaller(const pdf::Reader& reader, Level level,
                                                             const JobControl& job = {});

}  // namespace pdf_editor::compression
