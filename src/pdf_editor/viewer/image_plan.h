#pragma once

#include <optional>

#include "pdf_editor/viewer/page_images.h"
#include "pdf_editor/viewer/page_layout.h"

namespace pdf_editor::viewer::images {

/// What a frame shows.
struct ViewedPages {
  const PageLayout& layout;
  const std::vector<engine::PageEntry>& pages;
  framework::Point scroll;
  PageRange visible;
  PageRange near;             ///< the visible pages and some around them
  uint32_t render_scale = 0;  ///< thousandths of a pixel for each point
  /// While a zoom gesture goes on nothing is rendered at the scales that it passes through.
  bool may_request_tiles = true;
};

struct PlacedImage {
  framework::ImagePtr image;
  framework::Bounds bounds;                    ///< from the page's top left corner
  std::optional<framework::Bounds> part = {};  ///< nothing else of it is drawn
};

struct PagePlan {
  size_t page = 0;
  std::vector<PlacedImage> images;  ///< from bottom to top
  bool is_complete = false;         ///< nothing better is on its way
};

/// Asks for the pictures that the frame needs, cancels those that it no longer needs, and tells
/// what can be drawn of each visible page now.
std::vector<PagePlan> plan_images(PageImages& images, const ViewedPages& viewed);

}  // namespace pdf_editor::viewer::images
