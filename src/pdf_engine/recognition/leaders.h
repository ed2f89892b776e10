#pragma once

#include <string>

namespace pdf_editor::recognise {

/// A grey picture in the format PGM without the rows of dots that lead to page numbers, or that
/// wait to be written on. Whole lines are misread because of them.
std::string without_leaders(std::string pgm);

}  // namespace pdf_editor::recognise
