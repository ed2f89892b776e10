#pragma once

#include "shell/identity.h"

namespace pdf_editor::mcp {

/// The whole life of the program as an assistant's server, "--mcp": it reads messages from standard
/// input and writes answers to standard output until the assistant ends it. Returns the exit code:
/// 1 if no session came about.
int run_stdio(const shell::ServerIdentity& identity);

}  // namespace pdf_editor::mcp
