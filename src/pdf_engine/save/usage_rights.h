#pragma once

#include <optional>
#include <string>

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::save {

/// The file without the signatures that unlock features of other readers; nothing when it has none.
/// A file written anew breaks them, and those readers then complain at every opening.
std::optional<pdf::SourceBytes> remove_usage_rights(const pdf::SourceBytes& file,
                                                    const std::optional<std::string>& password);

/// The same as a part of an update.
void remove_usage_rights(pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::save
