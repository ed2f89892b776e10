#include "pdf_engine/pdf/read_error.h"

#include <fmt/format.h>

namespace pdf_editor::pdf {

std::string ReadError::message() const {
  std::string place;
  if (object != 0) place = fmt::format("object {}", object);
  if (offset != 0) place += fmt::format("{}offset {}", place.empty() ? "" : " at ", offset);
  return place.empty() ? std::string(problem) : fmt::format("{}: {}", place, problem);
}

}  // namespace pdf_editor::pdf
