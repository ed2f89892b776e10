#pragma once

#include "shell/hooks.h"

namespace shell {

/// The whole life of the program in its window mode: one instance, log, fatal file, preferences,
/// kit, actions, first window, until the user quits. Returns the exit code.
int run(int argc, char** argv, HooksPtr hooks);

}  // namespace shell
