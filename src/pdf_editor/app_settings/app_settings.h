#pragma once

#include "shell/settings/row.h"

// The settings of documents, as the Settings window shows them.

namespace pdf_editor::app_settings {

std::vector<shell::settings::Page> pages();
/// For a page of these or of the shell.
std::vector<shell::settings::Row> section_rows(std::string_view page);

}  // namespace pdf_editor::app_settings
