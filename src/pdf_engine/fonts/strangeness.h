#pragma once

#include <optional>

#include "pdf_engine/fonts/likeness.h"

namespace pdf_editor::pdf::fonts {

/// Whether Latin letters look like what they are called: 0 as in usual fonts, more for Fraktur and
/// handwriting, about 0.5 for signs and other scripts, where only chance makes one look like its
/// letter. Nothing when there are too few to tell.
std::optional<double> strangeness(const DrawnLetters& letters);

}  // namespace pdf_editor::pdf::fonts
