#pragma once

#include <cmath>

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/engine/requests.h"

namespace pdf_editor::translation {

/// The picture of a page with printed words. Places are those of the page as shown, in points.
class ScanPicture {
 public:
  using Rect = engine::Rect;
  using Colour = content::marks::Colour;

  /// `scale`: pixels for each point.
  ScanPicture(engine::PageBitmap picture, float scale)
      : picture_(std::move(picture)), scale_(scale) {}

  /// What most of the area looks like.
  Colour paper(const Rect& area) const;
  /// What differs most from the paper there.
  Colour ink(const Rect& area, Colour paper) const;
  /// A word as others have found it, above its base line.
  struct Word {
    float x = 0, baseline = 0, width = 0;
    float size = 0;  ///< of its font
    Colour paper = {}, ink = {};
  };
  /// Where its letters really are, between the words before and behind it.
  void find_ends(Word& word, float start, float end) const;
  /// All that it takes, also above and below its small letters.
  Rect area_of(const Word& word) const;
  /// Of its letters above the base line, up to the first clean row.
  float height_of(const Word& word) const;
  /// How much of its small letters is ink.
  float blackness(const Word& word) const;

 private:
  struct Pixels {
    int left, top, right, bottom;  // the last two lie outside
  };
  Pixels pixels_of(const Rect& area) const;
  Colour at(int x, int y) const;
  bool has_ink(const Pixels& area, const Word& word) const;
  /// Upright, of a table beside the word: it is higher than letters.
  bool is_line(int x, const Word& word) const;
  int steps(float points) const { return static_cast<int>(std::ceil(points * scale_)); }

  engine::PageBitmap picture_;
  float scale_;
};

/// How different they are, from 0 to 765.
int distance(content::marks::Colour a, content::marks::Colour b);

}  // namespace pdf_editor::translation
