#include "pdf_editor/document/unsaved_files.h"

#include "foundation/texts.h"
#include "pdf_engine/engine/unsaved_files.h"

namespace pdf_editor::document {
namespace {

Task<engine::Unsaved> unsaved_in(std::vector<std::filesystem::path> files) {
  const auto engine = engine::Engine::global();
  if (!engine) co_return engine::Unsaved();  // nothing is open
  co_return (co_await engine::unsaved_in(*engine, std::move(files))).value_or(engine::Unsaved());
}

}  // namespace

Task<SharedString> redaction_problem(std::vector<std::filesystem::path> files) {
  const auto unsaved = co_await unsaved_in(std::move(files));
  if (!unsaved.not_redacted) co_return SharedString();
  co_return tr("files.not_redacted", {{"name", unsaved.not_redacted->filename().string()}});
}

Task<SharedString> missing_changes(std::vector<std::filesystem::path> files) {
  const auto unsaved = co_await unsaved_in(std::move(files));
  co_return unsaved.has_changes ? tr("files.as_last_saved") : SharedString();
}

}  // namespace pdf_editor::document
