#pragma once

#include "pdf_engine/engine/engine.h"

namespace pdf_editor::content {

/// How many points long the unit is in which a page is measured. Large plans have others than 1.
engine::Ticket<float> page_unit(const engine::Engine& engine, engine::DocumentId document,
                                engine::PageKey page);

}  // namespace pdf_editor::content
