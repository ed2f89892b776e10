#pragma once

#include <array>
#include <variant>

#include "pdf_engine/content/marks/mark.h"
#include "pdf_engine/conversion/document.h"
#include "pdf_engine/fonts/appearance_font.h"

// Pages with everything in its place. Lengths are points; y grows downwards from the top.

namespace pdf_editor::convert {

inline constexpr float page_width = 595, page_height = 842;

using Color = std::array<float, 3>;

/// The built-in fonts that converted texts are set in.
class Fonts {
 public:
  Fonts();
  static size_t index_of(RunStyle style) {
    return style.mono ? 4 + size_t{style.bold} : 2 * size_t{style.italic} + size_t{style.bold};
  }
  float width(std::string_view text, size_t font, float size) const;
  pdf::fonts::AppearanceFont& operator[](size_t font) { return fonts_[font]; }
  size_t count() const { return fonts_.size(); }

 private:
  std::vector<pdf::fonts::AppearanceFont> fonts_;
};

struct TextItem {
  std::string text;
  float x, y, size;  ///< y of the base line
  Color color;
  size_t font;
  float word_spacing = 0;
};
struct LineItem {
  float x1, y1, x2, y2, width;
  Color color;
};
struct FillItem {
  float x, y, width, height;
  Color color;
};
struct ImageItem {
  size_t image;
  float x, y, width, height;
};
struct LinkItem {
  std::string address;
  float x, y, width, height;
};
using Item = std::variant<FillItem, TextItem, LineItem, ImageItem, LinkItem>;

struct Pages {
  std::vector<std::vector<Item>> pages;
  std::vector<content::marks::Image> images;
};

/// Nothing when that would take more than 5,000 pages.
std::optional<Pages> lay_out(const std::vector<Block>& blocks, const Fonts& fonts);

}  // namespace pdf_editor::convert
