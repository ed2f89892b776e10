#pragma once

#include "framework/container.h"
#include "framework/path.h"
#include "pdf_editor/content_edit/text_on_page.h"
#include "pdf_editor/viewer/page_layer.h"
#include "pdf_engine/text_edit/backdrop.h"

namespace pdf_editor::content_edit {

/// How many of the screen's dots the picture of a page has for each point.
float dots_of_page(float zoom, float density);

/// Draws the letters of a text as the page does: in the fonts of the document.
class PageLetters {
 public:
  using Fonts = std::map<std::string, text_edit::Backdrop::Shapes>;
  explicit PageLetters(Fonts fonts) : fonts_(std::move(fonts)) {}

  /// `density`: the screen's dots for each pixel.
  framework::Element render(TextOnPage& text, std::string_view value, const viewer::PagePlace& page,
                            float density);

 private:
  using Drawn = EditablePage::Drawn;
  struct Shape {
    std::shared_ptr<const framework::PathShape> path;
    framework::Hsla colour;
  };
  /// Letters of a built-in font, side by side.
  struct Run {
    std::string text;
    framework::Point start;
    Drawn look;
  };
  struct State {
    uint64_t revision = 0;
    float zoom = 0, density = 0;
    framework::Size dots;  ///< for each point
    bool operator==(const State&) const = default;
  };

  void draw(const TextOnPage::Rows& rows);
  bool add_shape(framework::PathBuilder& path, const Drawn& letter) const;
  void add_run(const Drawn& letter);

  Fonts fonts_;
  State state_;  // that the rest belongs to
  std::vector<Shape> shapes_;
  std::vector<Run> runs_;
  float run_end_ = 0;
};

}  // namespace pdf_editor::content_edit
