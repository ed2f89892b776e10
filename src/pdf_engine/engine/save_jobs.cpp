#include <algorithm>
#include <cmath>

#include "foundation/log.h"
#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/engine/saving/compose.h"
#include "pdf_engine/engine/saving/file_look.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/picture/encode.h"

namespace pdf_editor::engine::jobs {
namespace {

Result<void, EngineError> write(const save::SavableDocument& document,
                                const save::ComposedFile& file, const std::filesystem::path& target,
                                KeepBackup backup = KeepBackup::No) {
  return save::write_checked(
      target, file.bytes,
      [&](const std::filesystem::path& written) {
        save::FileLook look(document, file, written);
        while (true)
          if (auto answer = look.step()) return std::move(*answer);
      },
      backup);
}

Result<void, EngineError> write_document(const EngineDocument& document,
                                         const std::filesystem::path& target, KeepBackup backup) {
  const auto savable = save::SavableDocument::of(document);
  return write(savable, TRY(save::compose_file(savable)), target, backup);
}

}  // namespace

Reply<DocumentSnapshot> save(EngineState& state, DocumentId id,
                             std::optional<std::filesystem::path> target, KeepBackup backup,
                             ChangedFile changed) {
  EngineDocument* document = TRY(state.document(id));
  if (!target) target = document->path;
  if (!target) return Err(EngineError(EngineError::Kind::NoFile));

  // A backup is for the file that is being worked on, not for whatever a new name replaces.
  auto old = FileStamp::of(*target);
  bool own_file = old && document->stamp && old->same_file(*document->stamp);
  // Many programs put a new file in the place of the old one.
  std::error_code error;
  if (old && document->stamp && target == document->path &&
      std::filesystem::is_regular_file(*target, error) && !old->unchanged_since(*document->stamp)) {
    if (changed == ChangedFile::Refuse) return Err(EngineError(EngineError::Kind::ChangedOutside));
    log_warn("pdf_editor::engine", "{} was changed by another program and is replaced",
             target->string());
  }
  const bool keeps_signatures = document->keeps_signatures();
  TRY(write_document(*document, *target, own_file ? backup : KeepBackup::No));

  document->path = std::move(target);
  document->stamp = FileStamp::of(*document->path);
  document->saved_revision = document->revision();
  document->signatures_are_lost |= !keeps_signatures;
  return state.snapshot(id);
}

namespace {

/// Whoever may not do everything must know the password that lets them.
Reply<void> check_rights(const EngineDocument& document,
                         const std::optional<std::string>& current_password) {
  if (document.access().unrestricted) return {};
  if (!current_password) return Err(EngineError(EngineError::Kind::WrongPassword));
  auto reloaded = LoadedPdf::load(document.bytes, current_password);
  if (!reloaded) return Err(reloaded.error());
  EngineDocument owned(std::move(*reloaded));
  owned.read_security();
  if (!owned.access().unrestricted) return Err(EngineError(EngineError::Kind::WrongPassword));
  return {};
}

}  // namespace

Reply<DocumentSnapshot> protect(EngineState& state, DocumentId id, const ProtectionChange& change) {
  EngineDocument* document = TRY(state.document(id));
  TRY(check_rights(*document, change.current_password));
  if (!change.protection && !document->is_protected())
    return Err(EngineError(EngineError::Kind::NotApplicable));
  ChangedProtection protection;
  if (change.protection)
    protection.settings = security::build_password_protection(*change.protection);
  auto before = std::exchange(document->protection, std::move(protection));
  auto saved = save(state, id, change.target, KeepBackup::No);
  if (!saved) document->protection = std::move(before);
  return saved;
}

Reply<void> write_copy(EngineState& state, DocumentId id, const std::filesystem::path& target) {
  EngineDocument* document = TRY(state.document(id));
  return write_document(*document, target, KeepBackup::No);
}

namespace {

Result<std::vector<uint32_t>, EngineError> engine_pages(const EngineDocument& document,
                                                        const PageIds& ids) {
  if (ids.empty()) return Err(EngineError(EngineError::Kind::NotApplicable));
  std::vector<uint32_t> order;
  for (uint64_t id : ids) {
    auto found = std::ranges::find(*document.pages, id, [](auto& entry) { return entry.key.id; });
    if (found == document.pages->end()) return Err(EngineError(EngineError::Kind::PageChanged));
    order.push_back(found->engine_page);
  }
  return order;
}

}  // namespace

Reply<std::string> chosen_pages(EngineState& state, DocumentId id, const PageIds& ids) {
  EngineDocument* document = TRY(state.document(id));
  TRY(document->require(Right::Copy));
  const auto savable = save::SavableDocument::of(*document);
  return TRY(save::compose_pages(savable, TRY(engine_pages(*document, ids)))).bytes.to_string();
}

Reply<uint32_t> save_pages(EngineState& state, DocumentId id, const std::vector<PagesFile>& files) {
  EngineDocument* document = TRY(state.document(id));
  for (const PagesFile& file : files) {
    auto target = FileStamp::of(file.target);
    if (target && document->stamp && target->same_file(*document->stamp))
      return Err(EngineError(EngineError::Kind::SameFile));
  }
  TRY(document->require(Right::Copy));
  const auto savable = save::SavableDocument::of(*document);
  uint32_t written = 0;
  for (const PagesFile& file : files) {
    auto write_pages = [&]() -> Reply<void> {
      return write(savable,
                   TRY(save::compose_pages(savable, TRY(engine_pages(*document, file.pages)))),
                   file.target);
    };
    if (auto done = write_pages(); !done) {
      if (written == 0) return Err(done.error());
      return Err(EngineError::partly_written(written, file.target, done.error()));
    }
    ++written;
  }
  return written;
}

namespace {

struct PixelSize {
  uint32_t width, height;
};

/// The page at this resolution, smaller where no picture can be that large.
PixelSize picture_size(const PageEntry& page, uint32_t dpi) {
  constexpr float longest_side = 16384, most_pixels = 1 << 26;
  float scale = static_cast<float>(std::clamp(dpi, 36u, 1200u)) / 72;
  float width = std::max(1.f, page.width * scale), height = std::max(1.f, page.height * scale);
  float fit = std::min({longest_side / width, longest_side / height,
                        std::sqrt(most_pixels / (width * height)), 1.f});
  auto pixels = [&](float side) {
    return static_cast<uint32_t>(std::max(1.f, std::round(side * fit)));
  };
  return {pixels(width), pixels(height)};
}

Reply<void> export_picture(EngineState& state, DocumentId id, uint32_t position, PixelSize size,
                           const std::filesystem::path& target) {
  auto bitmap = TRY(render_page(
      state, id, {.page = position, .target_width = size.width, .target_height = size.height}));
  picture::Pixels pixels{bitmap.pixels, bitmap.width, bitmap.height};
  auto ending = target.extension();
  auto bytes = ending == ".jpg" || ending == ".jpeg" ? picture::encode_jpeg(pixels)
                                                     : picture::encode_png(pixels);
  if (!bytes) return Err(EngineError::write_failed(bytes.error()));
  return save::write_file_atomically(target, *bytes);
}

}  // namespace

Reply<uint32_t> export_pictures(EngineState& state, const EngineRequest& request, DocumentId id,
                                const std::vector<uint32_t>& positions,
                                const std::vector<std::filesystem::path>& targets, uint32_t dpi) {
  EngineDocument* document = TRY(state.document(id));
  TRY(document->require(Right::Copy));
  PageTable pages = document->pages;
  for (uint32_t position : positions)
    if (position >= pages->size()) return Err(EngineError::no_such_page(position));
  uint32_t written = 0;
  for (; written < std::min(positions.size(), targets.size()); ++written) {
    if (request.is_cancelled()) return Err(EngineError(EngineError::Kind::Cancelled));
    uint32_t position = positions[written];
    auto done = export_picture(state, id, position, picture_size((*pages)[position], dpi),
                               targets[written]);
    if (!done) return Err(EngineError::partly_written(written, targets[written], done.error()));
  }
  return written;
}

}  // namespace pdf_editor::engine::jobs
