#pragma once

#include "shell/settings/row.h"

namespace shell::ml {

/// The page "On-device models" of the Settings window.
inline const SharedString settings_page = "Models";
std::vector<settings::Row> settings_rows();

/// Who made the models, for the page about the program.
std::vector<settings::Row> credit_rows();

/// Whether language models may run on the graphics card; from any thread.
bool uses_graphics_card();

}  // namespace shell::ml
