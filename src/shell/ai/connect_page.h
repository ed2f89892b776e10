#pragma once

#include "shell/settings/row.h"

namespace shell::ai {

/// The page "AI Connect" of the Settings window: who is connected, and which assistants know this
/// program.
std::vector<settings::Row> connect_rows();

}  // namespace shell::ai
