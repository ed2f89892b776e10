#pragma once

#include <vector>

#include "foundation/job_control.h"
#include "pdf_engine/compression/level.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::compression {

enum class Fonts : bool { KeepWhole, KeepUsedLetters };

struct SmallerFile {
  pdf::ByteChain bytes;
  /// Pages that together show every letter of the fonts that lost others: whoever draws them in
  /// both files knows that nothing is missing.
  std::vector<uint32_t> pages_to_compare;
};

/// The same document in a smaller file, which may be larger than the old one when that was packed
/// well. It is not protected, whatever the old one was.
Result<SmallerFile, pdf::save::RewriteError> make_smaller(const pdf::Reader& reader, Level level,
                                                          Fonts fonts = Fonts::KeepUsedLetters,
                                                          const JobControl& job = {});

}  // namespace pdf_editor::compression
