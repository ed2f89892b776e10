#pragma once

#include "shell/settings/row.h"

namespace shell::settings {

/// All pages in their order, in the present language.
std::vector<Page> all_pages();
/// What the page shows: its rows, those of the application included.
std::vector<Row> rows_of(const SharedString& page);

}  // namespace shell::settings
