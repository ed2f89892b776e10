#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "pdf_engine/pdf/reader.h"

// Some writers put whole streams where references to them belong, such as the look of a note into
// the page's list of notes.

namespace pdf_editor::pdf {

bool holds_streams(const FetchedObject& object);

struct SeparateObjects {
  FetchedObject object;  ///< refers to the streams
  std::vector<FetchedObject> streams;
};
/// Gives each stream inside the object one of its own. All are well-formed, with strings and data
/// in the clear.
SeparateObjects separate_streams(const Reader& reader, FetchedObject object,
                                 const std::function<Reference()>& new_object);

}  // namespace pdf_editor::pdf
