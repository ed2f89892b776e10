#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/reader.h"
#include "pdf_engine/save/field_locks.h"

// A document that was written anew in full is compared with the file it came from, object by
// object, so that only what differs is added to the old bytes. These stay as they are, and with
// them every signature over them.

namespace pdf_editor::save {

/// The same value in two renditions of a document: numbers may be written with other digits, names
/// with other escapes, and an entry that is null is none. References are not followed.
bool values_match(const pdf::Object& a, const pdf::Object& b);
/// Entries with these keys do not count.
bool dictionaries_match(const pdf::Dictionary& a, const pdf::Dictionary& b,
                        const std::vector<std::string_view>& ignored = {});

/// What may differ between the two files for the new one to be an update of the old.
enum class Allowed : uint8_t {
  Annotations,  ///< with form fields: that leaves signatures valid
  Pages,        ///< also how pages are turned, cropped and ordered, and new bookmarks
};

/// True when a page has lost an annotation, or the outline a bookmark: whoever deleted it does not
/// want it to stay in the old bytes.
bool has_deletions(const pdf::Reader& old_file, const pdf::Reader& new_file);

/// `old_file` and after it the objects of `new_file` that differ; those in `candidates` are looked
/// at. `new_file` numbers its objects as the old one does. Nothing when anything else changed than
/// what is allowed, or a field that a signature has locked.
std::optional<pdf::ByteChain> resave_by_comparison(const pdf::Reader& old_file,
                                                   const pdf::Reader& new_file, Allowed allowed,
                                                   const FieldLocks& locks,
                                                   const std::vector<pdf::Reference>& candidates);

}  // namespace pdf_editor::save
