#pragma once

#include "pdf_engine/walk/matrix.h"

namespace pdf_editor::content {

/// From the space of an annotation's appearance, with the /Matrix of its `form`, to the page.
/// Nothing when it shows nothing.
std::optional<Matrix> appearance_matrix(const pdf::Reader& reader, const pdf::Dictionary& form,
                                        const pdf::Dictionary& annotation);

}  // namespace pdf_editor::content
