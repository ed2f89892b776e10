#pragma once

#include <optional>
#include <string_view>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::joining {

/// The resources that the content of a page or form names. Many programs give every page a list of
/// all pictures of the document. Nothing when all are needed, or when that cannot be told.
std::optional<pdf::Dictionary> used_resources(const pdf::Reader& reader,
                                              const pdf::Object& resources,
                                              std::string_view content);

/// A file that was cut off mostly lost its fonts: without any, programs show no text. Those that
/// the content names and nobody finds are Helvetica here. Nothing when all are there.
std::optional<pdf::Dictionary> replaced_lost_fonts(const pdf::Reader& reader,
                                                   const pdf::Object& resources,
                                                   std::string_view content);

}  // namespace pdf_editor::joining
