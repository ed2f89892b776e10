#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::content {

/// The streams of a page's /Contents.
std::vector<pdf::Reference> content_streams(const pdf::Reader& reader, pdf::Reference page);

/// The new /Contents of a page on which `operators` draw above everything else, in the page's own
/// space. What is there stays as it is.
std::string contents_with(pdf::update::IncrementalUpdate& update, pdf::Reference page,
                          std::string_view operators);

}  // namespace pdf_editor::content
