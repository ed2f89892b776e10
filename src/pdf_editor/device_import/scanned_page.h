#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "foundation/result.h"
#include "framework/image.h"

// Pages as scanners deliver them: bare pixels in files that grow.

namespace pdf_editor::device_import {

struct Preview {
  framework::ImagePtr picture;  ///< white where the scanner has not been
  float there = 1;              ///< how much of the page has come
};
/// At most `longest_side` pixels large; none as long as nothing is there.
std::optional<Preview> preview_of(const std::filesystem::path& page, int longest_side);

/// Makes it a picture that documents can hold, called `name` and an ending. The error is for the
/// log.
Result<std::filesystem::path, std::string> pack_page(const std::filesystem::path& page,
                                                     const std::string& name);

}  // namespace pdf_editor::device_import
