#pragma once

#include <optional>
#include <string>

#include "pdf_engine/content/marks/shown_page.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::content::marks {

/// An outline as content, with the points that it lies between.
struct Path {
  std::string content;
  Rect bounds;

  static Path polyline(const Stroke& points);
  static Path polygon(const Stroke& points);
  static Path rectangle(const Rect& box);
  static Path rounded(const Rect& box, float radius);
  static Path ellipse(const Rect& box);
  /// Both; where they overlap they are filled once.
  Path& operator+=(const Path& other);
};

/// Takes a picture into the file; nothing when it cannot be read.
std::optional<pdf::Reference> add_image(const Image& image, pdf::update::IncrementalUpdate& update);

/// The appearance of a mark, drawn as the page is shown: y grows downwards.
class Drawing {
 public:
  void fill(const Path& path, Colour colour);
  /// As a felt pen does: what lies below stays readable.
  void highlight(const Path& path, Colour colour, float opacity);
  /// With round ends and corners.
  void stroke(const Path& path, Colour colour, float width);
  /// `font` must be the same for all texts and live until the drawing is written.
  void text(pdf::fonts::AppearanceFont& font, std::string_view text, Point baseline, float size,
            Colour colour);
  /// False when the picture cannot be read.
  bool image(const Image& image, const Rect& box, pdf::update::IncrementalUpdate& update);

  /// Lets the page show through all of it.
  void set_opacity(float opacity) { opacity_ = opacity; }

  /// Around everything drawn; nothing when that is nothing.
  const std::optional<Rect>& bounds() const { return bounds_; }

  /// Adds the appearance stream for an annotation with this box. Fails when a font cannot be
  /// embedded.
  std::optional<pdf::Reference> write(const ShownPage& page, const Rect& box,
                                      pdf::update::IncrementalUpdate& update) const;

 private:
  void include(const Rect& box) { bounds_ = bounds_ ? united(*bounds_, box) : box; }

  std::string content_;
  std::optional<Rect> bounds_;
  std::optional<float> highlight_;  ///< its opacity
  float opacity_ = 1;
  const pdf::fonts::AppearanceFont* font_ = nullptr;
  std::string images_;
};

/// "0.2 0.5 1"
std::string colour_numbers(Colour colour);

}  // namespace pdf_editor::content::marks
