#pragma once

#include <string>

#include "pdf_engine/pdf/incremental_update.h"

// Taking text of one object over into another.

namespace pdf_editor::pdf {

/// The source text of a value of `object`, as it may stand in the object `target`: in an encrypted
/// document every object has strings of its own.
std::string text_for(const Reader& reader, const FetchedObject& object, const Object& value,
                     Span span, Reference target);

/// The entries of a dictionary in `object`, in the same way.
struct EntryText {
  std::string key, value;
};
std::vector<EntryText> entry_texts(const Reader& reader, const FetchedObject& object,
                                   const Object& dictionary, Reference target);

/// Puts `target`, which is the page `page` or a copy of it, directly below the root of the page
/// tree, with what the page has from the nodes between.
void place_below_root(const Reader& reader, Reference page, Reference target, Reference root,
                      update::IncrementalUpdate& update);

}  // namespace pdf_editor::pdf
