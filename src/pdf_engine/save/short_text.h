#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/object.h"

namespace pdf_editor::pdf::save {

/// The value without spare blanks and with as few escapes as it needs. `changes` are for the
/// entries of a dictionary.
std::string short_text(const Object& value, const std::vector<edit::EntryEdit>& changes = {});

}  // namespace pdf_editor::pdf::save
