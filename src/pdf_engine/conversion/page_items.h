#pragma once

#include <array>
#include <variant>

#include "pdf_engine/conversion/fonts.h"
#include "pdf_engine/pdf/incremental_update.h"

// Pages with everything in its place. Lengths are points; y grows downwards from the top.

namespace pdf_editor::convert {

inline constexpr float page_width = 595, page_height = 842;

using Color = std::array<float, 3>;

struct TextItem {
  std::string text;
  float x, y, size;  ///< y of the base line
  Color color;
  size_t font;
  float word_spacing = 0;
  bool leftwards = false;  ///< as it is read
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
  float x, y, width, height;  ///< of what is shown
  Crop crop = {};
  float degrees = 0;  ///< clockwise, around its middle
  bool mirrored = false;
};
struct LinkItem {
  std::string address;
  float x, y, width, height;
};
using Item = std::variant<FillItem, TextItem, LineItem, ImageItem, LinkItem>;

struct Pages {
  std::vector<std::vector<Item>> pages;
  std::vector<pdf::Reference> images;
};

/// Nothing when that would take more than 5,000 pages, or more pictures than anybody needs. Those
/// are written at once: unpacked, the pictures of a manual would fill the memory.
std::optional<Pages> lay_out(const Document& document, Fonts& fonts,
                             pdf::update::IncrementalUpdate& file);

}  // namespace pdf_editor::convert
