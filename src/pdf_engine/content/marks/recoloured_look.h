#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/content/marks/annotation.h"

namespace pdf_editor::content::marks {

/// What a new colour takes the place of in an annotation's appearance.
struct OldColours {
  std::vector<Rgb> colours;
  bool of_text = false;      ///< whatever the shown text has, in place of `colours`
  bool with_shades = false;  ///< also where they are mixed with white or black
};

/// The normal appearance of an annotation in another colour, as a new object; the forms that it
/// draws come along. Nothing when none of the old colours is in it.
std::optional<pdf::Reference> recoloured_look(const pdf::Dictionary& annotation,
                                              const OldColours& old, const Rgb& colour,
                                              pdf::update::IncrementalUpdate& update);

/// Of a drawing that has no other.
std::optional<Rgb> only_colour(const pdf::Dictionary& annotation, const pdf::Reader& reader);

/// A default appearance, "/Helv 12 Tf 0 g", with another text colour.
std::string with_text_colour(std::string_view default_appearance, const Rgb& colour);

/// Three numbers between 0 and 1.
std::string components(const Rgb& colour);
bool is_near(const Rgb& a, const Rgb& b);

}  // namespace pdf_editor::content::marks
