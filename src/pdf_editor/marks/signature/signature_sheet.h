#pragma once

#include "framework/window.h"
#include "pdf_editor/marks/signature/saved_signature.h"

namespace pdf_editor::marks::signature {

/// Lets the user sign on a sheet, or choose a picture, and makes that the present signature.
/// Nothing when it was given up.
Task<std::optional<SavedSignature>> make_signature(framework::WindowHandle window);

}  // namespace pdf_editor::marks::signature
