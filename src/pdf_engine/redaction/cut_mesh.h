#pragma once

#include <optional>
#include <vector>

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/redaction/area.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::redact {

/// The mesh that "sh" paints; nothing for simple gradients.
std::optional<pdf::Reference> mesh_of(const pdf::Reader& reader,
                                      const content::walk::Operation& operation);

/// A copy of a mesh, whose corners under the areas have lost their colours: close to each other
/// they may draw a picture. `placed` leads from its space to the page.
std::optional<pdf::Reference> cut_mesh(engine::ObjectEdits& objects, pdf::Reference shading,
                                       const content::Matrix& placed, const Areas& areas);

}  // namespace pdf_editor::redact
