#include "pdf_engine/pdf/outline_targets.h"

namespace pdf_editor::pdf::outline {

std::optional<uint32_t> OutlineTargets::page_of(const Dictionary& bookmark) const {
  const Object* target = bookmark.get("Dest");
  std::optional<Dictionary> action;
  if (!target) {
    const Object* value = bookmark.get("A");
    action = value ? reader_.resolve_dictionary(*value) : std::nullopt;
    if (!action || !reader_.resolve(*action, "S").is_name("GoTo")) return std::nullopt;
    target = action->get("D");
  }
  auto found = target ? dests::resolve_destination(reader_, names_, *target) : std::nullopt;
  if (!found) return std::nullopt;
  if (found->index && *found->index >= 0 && static_cast<size_t>(*found->index) < tree_.pages.size())
    return static_cast<uint32_t>(*found->index);
  auto page = found->page ? tree_.index_of.find(found->page->number) : tree_.index_of.end();
  if (page == tree_.index_of.end()) return std::nullopt;
  return static_cast<uint32_t>(page->second);
}

}  // namespace pdf_editor::pdf::outline
