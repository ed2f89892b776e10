#pragma once

#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// What becomes of a picture of a page.
struct PictureChange {
  size_t picture = 0;  ///< in PageText::pictures
  bool remove = false;
  std::optional<pdf::Rect> box = {};          ///< its new place
  std::optional<pdf::Reference> object = {};  ///< another picture instead
  /// The other one stands upright on a page that is shown turned by this many quarters.
  int turns = 0;
};
PageChange change_picture(const PageText& page, const PictureChange& change);

}  // namespace pdf_editor::text_edit
