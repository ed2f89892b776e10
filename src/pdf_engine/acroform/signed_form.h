#pragma once

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf::acroform {

/// Whether a field of the file's form holds a signature, valid or not.
bool holds_signature(const Reader& reader);

}  // namespace pdf_editor::pdf::acroform
