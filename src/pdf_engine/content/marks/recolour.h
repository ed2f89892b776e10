#pragma once

#include "pdf_engine/content/marks/annotation.h"

namespace pdf_editor::content::marks {

/// The entries of an annotation that change with its colour. Its appearance keeps its drawing.
/// `NotApplicable` for an annotation without a colour, and for one whose appearance does not show
/// it.
Result<Entries, engine::EngineError> recoloured_entries(const pdf::Dictionary& annotation,
                                                        Colour colour, const ShownPage& page,
                                                        pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::content::marks
