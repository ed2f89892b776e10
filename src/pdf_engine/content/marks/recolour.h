#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/content/marks/annotation.h"

namespace pdf_editor::content::marks {

/// The content with every operator that sets one of the old colours setting the new one; nothing
/// when there is none. All other bytes stay.
std::optional<std::string> replace_colours(std::string_view content, const std::vector<Rgb>& old,
                                           const Rgb& colour);

/// A default appearance, "/Helv 12 Tf 0 g", with another text colour.
std::string with_text_colour(std::string_view default_appearance, const Rgb& colour);

/// The entries of an annotation that change with its colour. Its appearance keeps its drawing.
/// `NotApplicable` for an annotation without a colour, and for one whose appearance does not show
/// it.
Result<Entries, engine::EngineError> recoloured_entries(const pdf::Dictionary& annotation,
                                                        Colour colour, const ShownPage& page,
                                                        pdf::update::IncrementalUpdate& update);

}  // namespace pdf_editor::content::marks
