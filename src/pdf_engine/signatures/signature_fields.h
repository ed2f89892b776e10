#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::sign {

/// A form field that holds a signature.
struct SignatureField {
  std::string name;  ///< full: "contract.signature"
  pdf::Object value;
  std::optional<uint32_t> page;  ///< from 0
};

/// In the order of the form; then those that only a page knows of, which other programs show, too.
std::vector<SignatureField> collect_signature_fields(const pdf::Reader& reader);

}  // namespace pdf_editor::sign
