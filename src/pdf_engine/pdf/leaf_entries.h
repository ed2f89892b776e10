#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf {

/// All pairs of a name tree (`leaf` is "Names") or a number tree ("Nums"): each key with its value,
/// which may be a reference. What cannot be read contributes nothing.
std::vector<std::pair<Object, Object>> leaf_entries(const Reader& reader, const Object& root,
                                                    std::string_view leaf);

}  // namespace pdf_editor::pdf
