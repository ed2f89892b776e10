#pragma once

#include "framework/elements.h"
#include "pdf_editor/marks/mark_tools.h"
#include "pdf_editor/viewer/page_layer.h"

namespace pdf_editor::marks {

/// A mark as the page will show it, for the time until the page does. `picture` is that of a
/// picture or of a signature that is one.
framework::Element shape_preview(const content::marks::Shape& shape, Rgb color,
                                 const viewer::PagePlace& place,
                                 const framework::ImagePtr& picture);

/// What a family of text boxes is called here.
SharedString font_family(pdf::fonts::GenericClass generic);

}  // namespace pdf_editor::marks
