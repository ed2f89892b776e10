/*
 * Builds a smaller copy of a document in memory and writes it only after its size and its text
 * have passed a test. The bytes go through shrink, which packs them and checks the fonts, and then
 * through protect_again, which protects them like the original. The order matters: the size that
 * is judged is that of the protected file, and writing comes last, after the steps that can
 * refuse.
 */
#include "pdf_engine/compression/save_smaller_copy.h"

#include "foundation/log.h"
#include "pdf_engine/compression/comparison.h"
#include "pdf_engine/compression/make_smaller.h"
#include "pdf_engine/engine/saving/document_copy.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/pdf/protection.h"

namespace pdf_editor::compression {

using namespace engine;
using pdf::ByteChain;
using pdf::Reader;
using pdf::SourceBytes;

namespace {

Result<ByteChain, EngineError> shrink(const Engine& engine, const Reader& reader, Level level,
                                      const JobControl& job) {
  const auto make = [&](Fonts fonts) -> Result<SmallerFile, EngineError> {
    auto made = make_smaller(reader, level, fonts, job.part(0, 0.8f));
    // Stands before the look at `made`, so that a cancelled job is reported as Cancelled, whatever
    // make_smaller returned, and not as a failed write.
    if (job.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    if (!made) return Err(EngineError::write_failed(made.error().message()));
    return std::move(*made);
  };
  SmallerFile smaller = TRY(make(Fonts::KeepUsedLetters));
  // When the check fails, the file is made a second time with whole fonts, and that run reports
  // its progress from 0 to 0.8 again.
  if (smaller.fonts && !TRY(fonts_are_whole(engine, *smaller.fonts, job.part(0.8f, 1)))) {
    log_info("pdf_editor::compression", "a page needs more of its fonts than it says");
    smaller = TRY(make(Fonts::KeepWhole));
  }
  return std::move(smaller.bytes);
}

Result<ByteChain, EngineError> protect_again(const Reader& original, ByteChain bytes) {
  const auto failed = [](const auto& error) {
    return Err(EngineError::write_failed(error.message()));
  };
  auto protection = security::existing_protection(original);
  if (!protection) return failed(protection.error());
  // Without protection there is nothing to add. Otherwise the bytes are opened again, because
  // rewrite works on a Reader.
  if (!*protection) return bytes;
  const auto reader = Reader::open(SourceBytes::own(bytes.to_string()));
  if (!reader) return failed(reader.error());
  auto result = pdf::save::rewrite(*reader, protection->get());
  if (!result) return failed(result.error());
  return std::move(*result);
}

}  // namespace

Result<Sizes, EngineError> save_smaller_copy(const Engine& engine, DocumentId document,
                                             const std::filesystem::path& target, Level level,
                                             const JobControl& job) {
  TRY(engine.check_targets({target}, ExistingFiles::Replace).wait());
  const auto [now, bytes] = TRY(save::DocumentCopy::take(engine, document));
  const std::optional<std::string>& password = now.file_password;
  const auto reader = Reader::open(bytes, {.password = password.value_or("")});
  if (!reader) return Err(EngineError::write_failed(reader.error().message()));

  ByteChain smaller = TRY(shrink(engine, *reader, level, job.part(0, 0.6f)));
  smaller = TRY(protect_again(*reader, std::move(smaller)));
  // Of 1,000,000 bytes, 970,000 pass and 970,001 don't. Testing this first spares the comparison
  // of texts when the copy is useless anyway.
  if (smaller.size() * 100 > bytes.size() * 97)
    return Err(EngineError(EngineError::Kind::CannotShrink));

  if (!TRY(have_same_text(engine, bytes, SourceBytes::own(smaller.to_string()), password,
                          job.part(0.6f, 1))))
    return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
  const Sizes sizes{bytes.size(), smaller.size()};
  TRY(pdf_editor::save::write_checked(target, smaller, {}));
  return sizes;
}

}  // namespace pdf_editor::compression
