#include "pdf_editor/recovery/recovery.h"

#include <algorithm>

#include "foundation/log.h"
#include "foundation/texts.h"
#include "framework/app.h"
#include "pdf_editor/preferences/preferences.h"
#include "ui/notice.h"

namespace pdf_editor::recovery {

using document::Document;
namespace journal = shell::journal;

namespace {

constexpr Duration kPause = 60s;

int64_t now_in_seconds() {
  auto since_1970 = foundation::wall_now().time_since_epoch();
  return std::max<int64_t>(0, std::chrono::duration_cast<std::chrono::seconds>(since_1970).count());
}

/// The user hears it once: a full or read-only disk does not get better by asking again.
void warn(const std::string& reason) {
  log_warn("pdf_editor::recovery", "recovery copy failed: {}", reason);
  static bool is_told = false;
  if (std::exchange(is_told, true)) return;
  ui::Notice::show({.text = tr("recovery.not_kept", {{"reason", reason}}),
                    .kind = ui::Notice::Kind::Lasting,
                    .tone = ui::Notice::Tone::Failure});
}

}  // namespace

Recovery::Recovery() {
  spawn(renew_copies()).detach();
}

Recovery::Kept* Recovery::find(DocumentId document) {
  auto found = std::ranges::find(documents_, document, [](auto& it) { return it.document.id(); });
  return found == documents_.end() ? nullptr : &*found;
}

void Recovery::watch(const DocumentPtr& document) {
  if (find(document.id())) return;
  Kept kept{.document = document.weak(), .number = next_number_++};
  kept.watching = framework::observe(document, listener([this, weak = document.weak()] {
                                       auto document = weak.upgrade();
                                       Kept* kept = find(weak.id());
                                       if (document && kept && !document->is_unsaved())
                                         drop_copies(*kept);
                                     }));
  documents_.push_back(std::move(kept));
}

void Recovery::give_up(const DocumentPtr& document) {
  Kept* kept = find(document.id());
  if (!kept) return;
  drop_copies(*kept);
  kept->settled = document->state().number;
}

void Recovery::drop_copies(Kept& kept) {
  if (std::exchange(kept.settled, {}) && session_) session_->discard(kept.number);
  if (auto old = std::exchange(kept.old_copy, {})) old->discard();
}

Task<void> Recovery::renew_copies() {
  for (;;) {
    co_await sleep_for(kPause);
    std::erase_if(documents_, [](const Kept& it) { return !it.document; });
    std::vector<DocumentId> documents;
    for (const Kept& kept : documents_) documents.push_back(kept.document.id());
    for (DocumentId document : documents) co_await renew_copy(document);
  }
}

Task<void> Recovery::renew_copy(DocumentId id) {
  Kept* kept = find(id);
  auto document = kept ? kept->document.upgrade() : DocumentPtr();
  if (!document || !document->is_unsaved() || document->is_busy()) co_return;
  if (!preferences::current().autosave) {
    // An old copy is all that is left of a recovered document: the setting does not touch it.
    if (std::exchange(kept->settled, {}) && session_) session_->discard(kept->number);
    co_return;
  }
  uint64_t state = document->state().number;
  if (kept->settled == state) co_return;

  journal::Info info{document->name().str(), document->path(), now_in_seconds()};
  if (kept->origin && !document->path())
    info.name = kept->origin->name, info.original = kept->origin->original;
  uint32_t number = kept->number;

  if (!session_) {
    auto session = co_await framework::app().background([] { return journal::Session::begin(); });
    if (!session) co_return warn(session.error().message());
    session_ = std::move(*session);
  }
  auto copying =
      document.update([&](Document& it) { return it.write_copy(session_->copy(number)); });
  document = {};  // it may be closed meanwhile
  auto copied = co_await std::move(copying);
  std::string failure = copied ? "" : copied.error().message();
  if (copied) {
    auto completed = co_await framework::app().background(
        [session = session_, number, info] { return session->complete(number, info); });
    if (!completed) failure = completed.error().message();
  }

  kept = find(id);
  document = kept ? kept->document.upgrade() : DocumentPtr();
  if (!document || !document->is_unsaved() || kept->settled == state)
    co_return session_->discard(number);  // closed, saved or given up meanwhile
  if (!failure.empty()) co_return warn(failure);
  kept->settled = state;
  if (auto old = std::exchange(kept->old_copy, {})) old->discard();
}

DocumentPtr Recovery::take_over(journal::Entry left, engine::Engine engine,
                                engine::DocumentSnapshot opened) {
  std::string stem = std::filesystem::path(left.info.name).stem().string();
  SharedString name = tr("recovery.name", {{"name", stem.empty() ? left.info.name : stem}});
  auto document = framework::make_entity<Document>(std::move(engine), std::move(opened), name);
  document.update([&](Document& it) {
    it.mark_never_saved();
    if (left.info.original) it.suggest_folder(left.info.original->parent_path());
  });
  watch(document);
  Kept* kept = find(document.id());
  kept->origin = left.info;
  kept->old_copy = std::move(left);
  return document;
}

}  // namespace pdf_editor::recovery
