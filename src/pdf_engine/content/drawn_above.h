#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_engine/pdf/incremental_update.h"

namespace pdf_editor::content {

/// The streams of a page's /Contents.
std::vector<pdf::Reference> content_streams(const pdf::Reader& reader, pdf::Reference page);

/// The operators that end what content leaves open: a text, marked content, saved states.
std::string end_of_open(bool text, int marks, int saves);

/// Names of forms that hold what a whole page draws begin so.
inline constexpr std::string_view whole_page = "Page";

/// The new /Contents of a page on which `operators` draw above everything else, in the page's own
/// space. What is there looks as before. Where it breaks off, it becomes a form, which `name` takes
/// into the page's resources: it answers the name there, `whole_page` with a number.
std::string contents_with(pdf::update::IncrementalUpdate& update, pdf::Reference page,
                          std::string_view operators,
                          const std::function<std::string(const std::string& form)>& name);

}  // namespace pdf_editor::content
