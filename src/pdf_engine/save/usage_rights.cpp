/*
 * Removes the "UR3" and "UR" entries from the catalog's "Perms" dictionary by recording the
 * removals in an incremental update. The variant for a whole file opens it, lets the other one do
 * this and appends the update. Its empty answer also covers files that cannot be opened or
 * updated.
 */
#include "pdf_engine/save/usage_rights.h"

namespace pdf_editor::save {

using namespace pdf;

void remove_usage_rights(update::IncrementalUpdate& update) {
  const Reader& reader = update.reader();
  const auto catalog = reader.catalog();
  const Object* value =
      catalog && catalog->dictionary() ? catalog->dictionary()->get("Perms") : nullptr;
  const auto permissions = value ? reader.resolve_dictionary(*value) : std::nullopt;
  if (!permissions) return;
  for (const char* key : {"UR3", "UR"}) {
    if (!permissions->find(key)) continue;
    // The removal has to name the object that holds the entry: "Perms" itself when it is a
    // separate object, otherwise the catalog with the path through it.
    if (value->reference())
      update.remove_value(*value->reference(), {key});
    else
      update.remove_value(catalog->id, {"Perms", key});
  }
}

std::optional<SourceBytes> remove_usage_rights(const SourceBytes& file,
                                               const std::optional<std::string>& password) {
  auto reader = Reader::open(file, {.password = password.value_or("")});
  if (!reader) return std::nullopt;
  auto update = update::IncrementalUpdate::open(*reader);
  if (!update) return std::nullopt;
  remove_usage_rights(*update);
  if (update->empty()) return std::nullopt;
  auto result = std::move(*update).append();
  if (!result) return std::nullopt;
  return std::move(*result);
}

}  // namespace pdf_editor::save
