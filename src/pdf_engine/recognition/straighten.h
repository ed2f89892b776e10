#pragma once

#include <string>

namespace pdf_editor::recognise {

/// A grey picture in the format PGM, turned so that its lines run straight.
struct StraightPicture {
  std::string pgm;
  double angle = 0;  ///< by which it was turned about its middle, clockwise, in radians
  /// Surely neither sideways nor upside down. The reading program takes longer to find out.
  bool is_upright = false;
};
/// Lines that lean by two degrees are read as well as straight ones, at three every second word is
/// lost. What leans by more than seven was not scanned in a hurry.
StraightPicture straighten(std::string pgm);

}  // namespace pdf_editor::recognise
