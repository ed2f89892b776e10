#pragma once

#include <span>
#include <string>
#include <string_view>

namespace pdf_editor::probe {

/// A command of pdf-probe that works through the engine, as the program itself does.
struct EngineCommand {
  std::string_view name;
  std::string_view usage;  ///< what follows the name
  size_t least_arguments;
  /// Arguments are what follows the name; the result is the exit code.
  int (*run)(std::span<const std::string> arguments);
};

std::span<const EngineCommand> engine_commands();

}  // namespace pdf_editor::probe
