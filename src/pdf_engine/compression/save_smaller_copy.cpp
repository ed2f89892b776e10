#include "pdf_engine/compression/save_smaller_copy.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <deque>

#include "foundation/log.h"
#include "pdf_engine/compression/make_smaller.h"
#include "pdf_engine/compression/page_texts.h"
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

using Done = Result<void, EngineError>;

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

/// A document that the engine has open for a look, and nobody sees.
class Opened {
 public:
  static Result<Opened, EngineError> open(const Engine& engine, std::string bytes,
                                          const std::optional<std::string>& password) {
    return Opened(engine, TRY(engine.open_bytes(std::move(bytes), password).wait()));
  }
  ~Opened() {
    if (state_.document) engine_.close_document(state_.document);
  }
  Opened(Opened&& other) noexcept
      : engine_(other.engine_), state_(std::exchange(other.state_, {})) {}

  const PageTable& pages() const { return state_.pages; }
  Ticket<std::string> text(uint32_t page) const {
    return engine_.plain_text(state_.document, page);
  }
  Ticket<PageBitmap> picture(uint32_t page) const {
    const PageEntry& entry = (*state_.pages)[page];
    const float scale = 700 / std::max({entry.width, entry.height, 1.f});
    const auto pixels = [&](float side) {
      return static_cast<uint32_t>(std::max(1l, std::lround(side * scale)));
    };
    return engine_.render_page(state_.document, {.page = page,
                                                 .target_width = pixels(entry.width),
                                                 .target_height = pixels(entry.height),
                                                 .priority = Priority::Later});
  }

 private:
  Opened(const Engine& engine, DocumentSnapshot state)
      : engine_(engine), state_(std::move(state)) {}
  Engine engine_;
  DocumentSnapshot state_;
};

/// Calls `same` with the answers of both documents for each page. Some requests are always under
/// way, so that the engine need not wait.
template <class T>
Result<bool, EngineError> compare_pages(const std::vector<uint32_t>& pages, const Opened& before,
                                        const Opened& after,
                                        Ticket<T> (Opened::*ask)(uint32_t) const,
                                        bool (*same)(const T&, const T&), const JobControl& job) {
  constexpr size_t ahead = 8;
  std::deque<std::pair<Ticket<T>, Ticket<T>>> asked;
  for (size_t i = 0; i < pages.size(); ++i) {
    if (job.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    while (asked.size() < ahead && i + asked.size() < pages.size()) {
      const uint32_t page = pages[i + asked.size()];
      asked.emplace_back((before.*ask)(page), (after.*ask)(page));
    }
    const T old = TRY(asked.front().first.wait()), now = TRY(asked.front().second.wait());
    if (!same(old, now)) return false;
    asked.pop_front();
    job.report(static_cast<float>(i + 1) / static_cast<float>(pages.size()));
  }
  return true;
}

bool look_alike(const PageBitmap& a, const PageBitmap& b) {
  constexpr int tolerance = 24;
  return std::ranges::equal(a.pixels, b.pixels,
                            [](int x, int y) { return std::abs(x - y) <= tolerance; });
}

Result<bool, EngineError> fonts_are_whole(const Engine& engine, const FontCheck& check,
                                          const JobControl& job) {
  const Opened before = TRY(Opened::open(engine, std::string(check.before.view()), {}));
  const Opened after = TRY(Opened::open(engine, check.after.to_string(), {}));
  std::vector<uint32_t> pages = check.pages;
  std::erase_if(pages, [&](uint32_t page) { return page >= before.pages()->size(); });
  return before.pages()->size() == after.pages()->size() &&
         TRY(compare_pages<PageBitmap>(pages, before, after, &Opened::picture, look_alike, job));
}

/// Every page has the text that it had. PDFium, which knows nothing of how the file was written,
/// looks at some of them: for thousands it would take longer than everything else.
Done check_texts(const Engine& engine, const SourceBytes& old_file, const SourceBytes& new_file,
                 const std::optional<std::string>& password, const JobControl& job) {
  const auto old_texts = page_texts(old_file, password.value_or(""));
  const auto new_texts = page_texts(new_file, password.value_or(""));
  if (!old_texts || !new_texts || *old_texts != *new_texts)
    return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
  job.report(0.5f);

  const Opened before = TRY(Opened::open(engine, std::string(old_file.view()), password));
  const Opened after = TRY(Opened::open(engine, std::string(new_file.view()), password));
  constexpr size_t most_pages = 100;
  const size_t count = before.pages()->size(), looked_at = std::min(count, most_pages);
  std::vector<uint32_t> pages(looked_at);
  for (size_t i = 0; i < looked_at; ++i) pages[i] = static_cast<uint32_t>(i * count / looked_at);
  const bool same =
      count == after.pages()->size() &&
      TRY(compare_pages<std::string>(
          pages, before, after, &Opened::text,
          [](const std::string& a, const std::string& b) { return a == b; }, job.part(0.5f, 1)));
  if (!same) return Err(EngineError(EngineError::Kind::WrittenFileDiffers));
  return {};
}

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
  const DocumentSnapshot state = TRY(engine.snapshot(document).wait());
  std::error_code error;
  if (state.path && fs::equivalent(*state.path, target, error))
    return Err(EngineError(EngineError::Kind::SameFile));
  const Source source = TRY(read_document(engine, document));
  const auto& [bytes, password, file_size] = source;
  const auto reader = Reader::open(bytes, {.password = password.value_or("")});
  if (!reader) return Err(EngineError::write_failed(reader.error().message()));

  ByteChain smaller = TRY(shrink(engine, *reader, level, job.part(0, 0.6f)));
  smaller = TRY(protect_again(*reader, std::move(smaller)));
  const uint64_t before = file_size.value_or(bytes.size());
  if (smaller.size() * 100 > before * 97) return Err(EngineError(EngineError::Kind::CannotShrink));

  TRY(check_texts(engine, bytes, SourceBytes::own(smaller.to_string()), password,
                  job.part(0.6f, 1)));
  const Sizes sizes{before, smaller.size()};
  TRY(engine
          .submit<void>(Priority::Now,
                        [&](EngineState&, const EngineRequest&) -> Done {
                          return pdf_editor::save::write_checked(
                              target, smaller, [](const auto&) -> Done { return {}; },
                              {.password = password});
                        })
          .wait());
  return sizes;
}

}  // namespace pdf_editor::compression
