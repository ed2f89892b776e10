#pragma once

#include <optional>
#include <vector>

#include "foundation/job_control.h"
#include "pdf_engine/compression/level.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::compression {

enum class Fonts : bool { KeepWhole, KeepUsedLetters };

/// Two files that differ only in the fonts that lost letters: on these pages, which together show
/// every letter left in them, they must look the same.
struct FontCheck {
  pdf::SourceBytes before;
  pdf::ByteChain after;
  std::vector<uint32_t> pages;
};

struct SmallerFile {
  pdf::ByteChain bytes;
  std::optional<FontCheck> fonts;  ///< none: all fonts are whole
};

/// The same document in a smaller file, which may be larger than the old one when that was packed
/// well. It is not protected, whatever the old one was.
Result<SmallerFile, pdf::save::RewriteError> make_smaller(const pdf::Reader& reader, Level level,
                                                          Fonts fonts = Fonts::KeepUsedLetters,
                                                          const JobControl& job = {});

}  // namespace pdf_editor::compression
