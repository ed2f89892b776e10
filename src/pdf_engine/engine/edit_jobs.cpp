#include <algorithm>
#include <cmath>

#include "pdf_engine/content/marks/edits.h"
#include "pdf_engine/content/pages.h"
#include "pdf_engine/content/stamps/edits.h"
#include "pdf_engine/engine/jobs.h"

namespace pdf_editor::engine {

EditKind kind_of(const DocumentEdit& edit) {
  constexpr EditKind kinds[] = {
      EditKind::Rotate,      EditKind::Delete,      EditKind::Move,       EditKind::Duplicate,
      EditKind::InsertBlank, EditKind::Crop,        EditKind::RemoveCrop, EditKind::Bookmarks,
      EditKind::AddMark,     EditKind::DeleteMark,  EditKind::MoveMark,   EditKind::EditMark,
      EditKind::RestyleMark, EditKind::RecolorMark, EditKind::ResizeMark, EditKind::ArrangeMark,
      EditKind::Watermark,   EditKind::RemoveStamps};
  static_assert(std::size(kinds) == std::variant_size_v<DocumentEdit>);
  if (auto* add = std::get_if<AddMarks>(&edit); add && !add->marks.empty())
    return static_cast<EditKind>(add->marks.front().shape.index());
  if (auto* stamps = std::get_if<AddStamps>(&edit); stamps && stamps->settings.index() == 1)
    return EditKind::MarginText;
  return kinds[edit.index()];
}

namespace jobs {
namespace {

/// Marks fit behind the bytes of a signed file.
SaveLevel level_of(EditKind kind) {
  bool is_mark =
      kind < EditKind::Rotate || (kind >= EditKind::DeleteMark && kind <= EditKind::ArrangeMark);
  return is_mark ? SaveLevel::Marks : SaveLevel::Pages;
}

/// Kept page tables may take about 32 MiB.
size_t most_steps(size_t pages) {
  constexpr size_t most_entries = 1 << 20;
  if (pages > most_entries) return 1;
  return std::min<size_t>(200, most_entries / std::max<size_t>(pages, 1));
}

void remember(EngineDocument& document, HistoryStep step) {
  document.undo.push_back(std::move(step));
  while (document.undo.size() > most_steps(document.pages->size())) {
    document.oldest_undo_revision = document.undo.front().revision;
    document.undo.pop_front();
  }
}

void install(EngineDocument& document, PageTable pages, const HistoryStep& step) {
  using enum EngineDocument::PdfiumDocument;
  // These turn and crop pages, or change what is kept beside PDFium's document.
  constexpr EditKind known[] = {EditKind::Delete, EditKind::Move, EditKind::Bookmarks,
                                EditKind::Rotate, EditKind::Crop, EditKind::RemoveCrop};
  bool as_loaded = std::ranges::find(known, step.kind) != std::end(known);
  document.count_step(as_loaded ? AsLoaded : MayDiffer);
  document.pages = std::move(pages);
  document.save_level = std::max(document.save_level, step.level);
}

/// Applies `changes`, which must lead to the sizes in `expected`; otherwise nothing has happened.
Reply<void> apply_checked(EngineDocument& document, const std::vector<PageEdit>& changes,
                          const PageTable& expected) {
  TRY(apply_page_edits(document, changes));
  for (const PageEntry& entry : *expected) {
    if (std::ranges::none_of(changes,
                             [&](auto& change) { return page_of(change) == entry.engine_page; }))
      continue;
    auto size = page_size(document.pdf.document.get(), entry.engine_page);
    if (std::abs(size.width - entry.width) <= 0.01f &&
        std::abs(size.height - entry.height) <= 0.01f)
      continue;
    (void)apply_page_edits(document, inverse(changes));
    return Err(EngineError::failed("a page did not come back as it was"));
  }
  return {};
}

}  // namespace

Reply<DocumentSnapshot> apply_edit(EngineState& state, DocumentId id, const DocumentEdit& edit) {
  EngineDocument* document = TRY(state.document(id));
  PageTable before = document->pages;
  auto edited = TRY(std::visit(
      [&](const auto& change) { return content::apply(state, *document, change); }, edit));
  const EditKind kind = kind_of(edit);
  if (kind >= EditKind::Delete && kind <= EditKind::Insert)
    if (auto numbered = content::stamps::renumber_pages(state, *document, edited); !numbered) {
      (void)apply_page_edits(*document, inverse(edited.changes));
      return Err(numbered.error());
    }
  HistoryStep step{
      .changes = std::move(edited.changes),
      .before = std::move(before),
      .after = std::make_shared<const std::vector<PageEntry>>(std::move(edited.pages)),
      .revision = ++document->edit_revision,
      .kind = kind,
      .level = level_of(kind),
  };
  install(*document, step.after, step);
  remember(*document, std::move(step));
  document->redo.clear();
  return state.snapshot(id);
}

Reply<DocumentSnapshot> undo(EngineState& state, DocumentId id) {
  EngineDocument* document = TRY(state.document(id));
  if (document->undo.empty()) return state.snapshot(id);
  HistoryStep& step = document->undo.back();
  TRY(apply_checked(*document, inverse(step.changes), step.before));
  install(*document, step.before, step);
  document->redo.push_back(std::move(step));
  document->undo.pop_back();
  return state.snapshot(id);
}

Reply<DocumentSnapshot> redo(EngineState& state, DocumentId id) {
  EngineDocument* document = TRY(state.document(id));
  if (document->redo.empty()) return state.snapshot(id);
  HistoryStep& step = document->redo.back();
  TRY(apply_checked(*document, step.changes, step.after));
  install(*document, step.after, step);
  document->undo.push_back(std::move(step));
  document->redo.pop_back();
  return state.snapshot(id);
}

}  // namespace jobs
}  // namespace pdf_editor::engine
