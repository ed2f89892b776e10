#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf::dests {

/// Every named destination of a document, read once.
struct NamedDests {
  std::unordered_map<std::string, Object> by_name;    ///< the catalog's /Dests; keys as written
  std::unordered_map<std::string, Object> by_string;  ///< the name tree /Names /Dests

  /// Never fails: what cannot be read contributes nothing.
  static NamedDests build(const Reader& reader);
};

/// An explicit destination: the page, and what follows it in the array.
struct Destination {
  std::optional<Reference> page;  ///< the page as an object, or ...
  std::optional<int64_t> index;   ///< ... as a position in the page list
  std::vector<Object> view;       ///< /XYZ 0 792 0
};

/// Follows names, strings, references and /D entries to the explicit destination.
std::optional<Destination> resolve_destination(const Reader& reader, const NamedDests& names,
                                               const Object& value);

}  // namespace pdf_editor::pdf::dests
