#pragma once

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::content::walk {

/// An inline picture: "BI", its entries, "ID", its data, "EI".
struct InlinePicture {
  pdf::Dictionary dictionary;  ///< with the long names of the keys
  std::string kept;            ///< the entries that do not speak of the packing
  std::string data;
  std::string packing;  ///< the filter that `data` still wears, one for pictures; mostly empty
};
/// Nothing when it is broken.
std::optional<InlinePicture> read_inline(const pdf::Reader& reader, std::string_view text);

}  // namespace pdf_editor::content::walk
