#pragma once

#include "foundation/texts.h"
#include "framework/platform.h"

namespace pdf_editor::document {

/// For dialogs that ask for a picture.
inline framework::OpenDialogOptions::Filter picture_files() {
  return {tr("open.pictures").str(),
          {"*.png", "*.jpg", "*.jpeg", "*.gif", "*.bmp", "*.tif", "*.tiff", "*.webp"}};
}

}  // namespace pdf_editor::document
