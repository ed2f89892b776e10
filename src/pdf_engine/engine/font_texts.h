#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/pdf/hidden_layers.h"
#include "pdf_engine/walk/walk.h"

namespace pdf_editor::engine {

/// What the pages of a document share when their fonts are read. Empty until somebody asks.
class FontSource {
 public:
  /// Null when our reader does not understand the document.
  content::walk::Walk* walk(const EngineDocument& document);
  const DocumentObjects& objects() const { return *objects_; }
  /// To be asked when there is a walk.
  const pdf::HiddenLayers& hidden_layers() const { return *hidden_layers_; }

 private:
  std::optional<DocumentObjects> objects_;
  std::optional<content::walk::Walk> walk_;
  std::optional<pdf::HiddenLayers> hidden_layers_;
  pdf::SourceBytes read_;  ///< the document as it was then
};

/// What our own reader of fonts says about the letters of a page. PDFium gives the bare code of a
/// letter whose name it does not know, "f_i" for example.
class FontTexts {
 public:
  static FontTexts read(EngineDocument& document, uint32_t engine_page);

  struct Letter {
    double x, y;
    std::u32string text;  ///< empty when nothing tells
    bool is_drawing;      ///< of a font that only draws its letters, without names for them
    bool is_hidden;       ///< on a layer that is not shown
    bool is_at_blank;     ///< its code is that of a blank
    double end_x, end_y;  ///< where its room ends
  };
  /// Null when there is none. The place is where PDFium says that the letter begins.
  const Letter* at(double x, double y) const;
  /// The one that was drawn before it.
  const Letter* before(const Letter& letter) const {
    return &letter == letters_.data() ? nullptr : &letter - 1;
  }
  const Letter* behind(const Letter& letter) const {
    return &letter == &letters_.back() ? nullptr : &letter + 1;
  }

 private:
  using Point = std::pair<int, int>;
  static Point point_at(double x, double y);
  std::vector<Letter> letters_;  // in the order in which they are drawn
  std::multimap<Point, size_t> places_;
};

}  // namespace pdf_editor::engine
