#include "pdf_engine/save/usage_rights.h"

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::save {

using namespace pdf;

std::optional<SourceBytes> remove_usage_rights(const SourceBytes& file,
                                               const std::optional<std::string>& password) {
  auto reader = Reader::open(file, {.password = password.value_or("")});
  if (!reader) return std::nullopt;
  auto update = update::IncrementalUpdate::open(*reader);
  auto catalog = reader->catalog();
  const Object* value =
      update && catalog && catalog->dictionary() ? catalog->dictionary()->get("Perms") : nullptr;
  auto permissions = value ? reader->resolve_dictionary(*value) : std::nullopt;
  if (!permissions) return std::nullopt;
  for (const char* key : {"UR3", "UR"}) {
    if (!permissions->find(key)) continue;
    if (value->reference())
      update->remove_value(*value->reference(), {key});
    else
      update->remove_value(catalog->id, {"Perms", key});
  }
  if (update->empty()) return std::nullopt;
  auto result = std::move(*update).append();
  if (!result) return std::nullopt;
  return std::move(*result);
}

}  // namespace pdf_editor::save
