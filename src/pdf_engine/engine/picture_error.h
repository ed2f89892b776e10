#pragma once

#include "pdf_engine/engine/error.h"
#include "pdf_engine/picture/picture.h"

namespace pdf_editor::engine {

/// Why a picture file cannot be taken into a document.
inline OpenError open_error(picture::Failure failure) {
  switch (failure) {
    case picture::Failure::NotAPicture:
      return OpenError::NotPdfOrPicture;
    case picture::Failure::TooLarge:
      return OpenError::PictureTooLarge;
    case picture::Failure::Unreadable:
      return OpenError::Unreadable;
    case picture::Failure::Damaged:
      break;
  }
  return OpenError::Damaged;
}

}  // namespace pdf_editor::engine
