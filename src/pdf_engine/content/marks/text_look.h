#pragma once

#include "pdf_engine/content/marks/annotation.h"

namespace pdf_editor::content::marks {

/// How the text of a text box looks.
struct TextLook {
  float size = 12;
  pdf::fonts::FontLook font = {};
  Rgb colour = {0, 0, 0};
  std::optional<Alignment> alignment = {};
};

/// Programs write it up to three times: for simple readers ("DA"), and as web pages do, for the
/// whole box ("DS") and for its words ("RC"). The last one that is there holds, as its first letter
/// looks.
TextLook look_of_text(const pdf::Reader& reader, const pdf::Dictionary& annotation);

/// The page as it is seen by whoever turns it until the text of this box stands upright.
ShownPage page_for_text(const pdf::Reader& reader, const pdf::Dictionary& annotation,
                        const ShownPage& page);

}  // namespace pdf_editor::content::marks
