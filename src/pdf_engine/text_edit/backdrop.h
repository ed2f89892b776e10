#pragma once

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/engine/engine.h"
#include "pdf_engine/fonts/letter_shape.h"

namespace pdf_editor::text_edit {

using pdf::fonts::LetterShape;

/// What somebody needs to show a text that is being edited as the page does.
struct Backdrop {
  engine::PageBitmap picture;  ///< the page without the text
  using Shapes = std::map<char32_t, LetterShape>;
  std::map<std::string, Shapes> fonts;  ///< by ShownFont::name
};

/// What one operator draws: where it begins, and where it ends.
struct DrawnText {
  content::marks::Point from, to;
  /// When it draws letters of other texts, too: how far each of its letters is from the first one,
  /// or nothing for those that are left out.
  std::vector<std::optional<float>> letters = {};
};

struct BackdropRequest {
  engine::PageKey page;
  engine::Rect area;                 ///< of the picture; places are those of the page as shown
  std::vector<engine::Rect> hidden;  ///< texts here are left out
  std::vector<engine::Rect> hidden_lines = {};
  float scale = 1;                                     ///< pixels for each point
  std::map<std::string, std::u32string> letters = {};  ///< that are wanted, by font
  std::vector<DrawnText> own = {};                     ///< texts that are left out, too
  std::vector<DrawnText> others = {};                  ///< texts that stay, even there
};
engine::Ticket<Backdrop> backdrop(const engine::Engine& engine, engine::DocumentId document,
                                  BackdropRequest request);

}  // namespace pdf_editor::text_edit
