#include "pdf_engine/compression/save_smaller_copy.h"

#include <cstdlib>

#include "foundation/log.h"
#include "pdf_engine/compression/comparison.h"
#include "pdf_engine/compression/make_smaller.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/pdf/protection.h"

namespace pdf_editor::compression {

using namespace engine;
using pdf::ByteChain;
using pdf::Reader;
using pdf::SourceBytes;
namespace fs = std::filesystem;

namespace {

/// Files that go when the work is done.
class PrivateFolder {
 public:
  static Result<PrivateFolder, EngineError> make() {
    std::error_code error;
    std::string name = fs::temp_directory_path(error) / "kelvo-XXXXXX";
    if (error || !mkdtemp(name.data()))
      return Err(EngineError::write_failed("no temporary folder"));
    return PrivateFolder(std::move(name));
  }
  ~PrivateFolder() {
    std::error_code ignored;
    if (!path_.empty()) fs::remove_all(path_, ignored);
  }
  PrivateFolder(PrivateFolder&& other) noexcept : path_(std::exchange(other.path_, {})) {}

  fs::path operator/(std::string_view name) const { return path_ / name; }

 private:
  explicit PrivateFolder(fs::path path) : path_(std::move(path)) {}
  fs::path path_;
};

Result<ByteChain, EngineError> shrink(const Engine& engine, const Reader& reader, Level level,
                                      const JobControl& job) {
  const auto make = [&](Fonts fonts) -> Result<SmallerFile, EngineError> {
    auto made = make_smaller(reader, level, fonts, job.part(0, 0.8f));
    if (job.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    if (!made) return Err(EngineError::write_failed(made.error().message()));
    return std::move(*made);
  };
  SmallerFile smaller = TRY(make(Fonts::KeepUsedLetters));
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
  if (!*protection) return bytes;
  const auto reader = Reader::open(SourceBytes::own(bytes.to_string()));
  if (!reader) return failed(reader.error());
  auto result = pdf::save::rewrite(*reader, protection->get());
  if (!result) return failed(result.error());
  return std::move(*result);
}

/// The document as it is now.
struct Source {
  SourceBytes bytes;
  std::optional<std::string> password;  ///< opens them, and files written from now on
  std::optional<uint64_t> file_size;    ///< what the user compares with, if there is a file
};

Result<Source, EngineError> read_document(const Engine& engine, DocumentId id) {
  struct State {
    std::optional<std::string> password;
    std::optional<fs::path> file;  ///< that holds the document as it is
  };
  const State state =
      TRY(engine
              .submit<State>(
                  Priority::Now,
                  [id](EngineState& documents, const EngineRequest&) -> Result<State, EngineError> {
                    const EngineDocument& it = *TRY(documents.document(id));
                    State state{it.file_password(), {}};
                    const auto now =
                        it.path && !it.is_modified() ? FileStamp::of(*it.path) : std::nullopt;
                    if (now && it.stamp && now->unchanged_since(*it.stamp)) state.file = it.path;
                    return state;
                  })
              .wait());
  const auto read = [&](const fs::path& file) -> Result<Source, EngineError> {
    auto bytes = SourceBytes::read_file(file);
    if (!bytes) return Err(EngineError::write_failed(bytes.error()));
    return Source{std::move(*bytes), state.password};
  };
  if (state.file) {
    Source source = TRY(read(*state.file));
    source.file_size = source.bytes.size();
    return source;
  }
  const PrivateFolder folder = TRY(PrivateFolder::make());
  TRY(engine.write_copy(id, folder / "document.pdf").wait());
  return read(folder / "document.pdf");
}

}  // namespace

Result<Sizes, EngineError> save_smaller_copy(const Engine& engine, DocumentId document,
                                             const fs::path& target, Level level,
                                             const JobControl& job) {
  TRY(engine.check_targets({target}, ExistingFiles::Replace).wait());
  const Source source = TRY(read_document(engine, document));
  const auto& [bytes, password, file_size] = source;
  const auto reader = Reader::open(bytes, {.password = password.value_or("")});
  if (!reader) return Err(EngineError::write_failed(reader.error().message()));

  ByteChain smaller = TRY(shrink(engine, *reader, level, job.part(0, 0.6f)));
  smaller = TRY(protect_again(*reader, std::move(smaller)));
  const uint64_t before = file_size.value_or(bytes.size());
  if (smaller.size() * 100 > before * 97) return Err(EngineError(EngineError::Kind::CannotShrink));

  if (!TRY(have_same_text(engine, bytes, SourceBytes::own(smaller.to_string()), password,
                          job.part(0.6f, 1))))
    return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
  const Sizes sizes{before, smaller.size()};
  TRY(pdf_editor::save::write_checked(target, smaller, {}));
  return sizes;
}

}  // namespace pdf_editor::compression
