#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/content/marks/mark.h"

// The user's handwriting: drawn with the pointer, or a picture of it. One at a time, for the whole
// program; it is kept between runs if the user wants that.

namespace pdf_editor::marks::signature {

struct SavedSignature {
  using Look = decltype(content::marks::Signature::look);
  Look look;
  std::string picture;  ///< the file that the look was made of, as it was chosen

  float width() const;  ///< of its own units; only their ratio counts
  float height() const;
};

/// Nothing for strokes without a point.
std::optional<SavedSignature> signature_from_strokes(
    const std::vector<content::marks::Stroke>& strokes);
/// Nothing when the file is no picture. It takes a while.
std::optional<SavedSignature> signature_from_picture(std::string file);

/// That of this run, or of an earlier one.
const std::optional<SavedSignature>& load_saved_signature();
/// Whether a later run will find one.
bool saved_signature_exists();
/// Makes it the present one. Without `remember` an earlier one is forgotten, too. False when it
/// could not be kept.
bool store_signature(SavedSignature signature, bool remember);
void delete_saved_signature();

}  // namespace pdf_editor::marks::signature
