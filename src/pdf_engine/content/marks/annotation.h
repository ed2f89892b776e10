#pragma once

#include <array>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "pdf_engine/content/marks/shown_page.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/pdf/incremental_update.h"

// Marks as the annotations that they are in the file.

namespace pdf_editor::content::marks {

/// Red, green, blue from 0 to 1.
using Rgb = std::array<float, 3>;

/// Entries of an annotation; those without a value it must not have.
using Entries = std::vector<std::pair<std::string, std::optional<pdf::ObjectText>>>;

/// The name of the annotation's kind: "Highlight".
std::string_view subtype_of(const Shape& shape);

/// What tells other programs what the mark is, and its appearance, whose objects go to the update.
Result<Entries, engine::EngineError> annotation_entries(const Shape& shape, Colour colour,
                                                        const ShownPage& page,
                                                        pdf::update::IncrementalUpdate& update);

/// What the file calls stamps that are no rubber stamps.
inline constexpr std::string_view picture_icon = "Picture", signature_icon = "Signature",
                                  check_icon = "CheckMark";

struct ReadMark {
  Shape shape;
  Colour colour;
};

/// The other way round, for kinds whose appearance must be drawn anew when they change: text boxes,
/// drawings, rectangles, ellipses and lines. Nothing for one that looks as we could not draw it.
std::optional<ReadMark> read_annotation(const pdf::Reader& reader,
                                        const pdf::Dictionary& annotation, const ShownPage& page);

/// "C" or "IC": gray, red-green-blue or inks. Nothing for a mark without colour.
std::optional<Rgb> read_colour(const pdf::Reader& reader, const pdf::Dictionary& annotation,
                               std::string_view key);
Colour to_colour(const Rgb& colour);
/// The colour that an operator such as "rg" sets.
std::optional<Rgb> colour_of(const std::vector<double>& components);

/// What a text box says about its text: "/Helv 12 Tf 1 0 0 rg".
struct DefaultAppearance {
  std::string font;
  float size = 12;
  Rgb colour = {0, 0, 0};
};
DefaultAppearance read_default_appearance(std::string_view text);

/// The normal appearance of an annotation, when that is a stream.
std::optional<pdf::FetchedObject> normal_appearance(const pdf::Reader& reader,
                                                    const pdf::Dictionary& annotation);

/// The text of an entry such as "Contents", with line feeds between its lines.
std::string text_of_annotation(std::string_view written);

/// "[1 2.5 3]"
std::string number_list(const std::vector<double>& numbers);

}  // namespace pdf_editor::content::marks
