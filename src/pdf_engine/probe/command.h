#pragma once

#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace pdf_editor::probe {

struct Arguments {
  std::vector<std::string> files;                           ///< whatever is not an option
  std::map<std::string, std::string, std::less<>> options;  // "--password P"

  std::string option(std::string_view name, std::string_view otherwise = "") const {
    const auto found = options.find(name);
    return found == options.end() ? std::string(otherwise) : found->second;
  }
};

struct Command {
  std::string_view name;
  std::string_view usage;
  size_t files;
  int (*run)(const Arguments& arguments);  ///< the result is the program's exit code
  size_t optional_files = 0;

  static constexpr size_t any_number = 1'000'000;
  bool takes(size_t count) const { return count >= files && count <= files + optional_files; }
};

/// Commands that work through the engine, as the program itself does.
std::span<const Command> engine_commands();
/// Files for other programs.
std::span<const Command> export_commands();
std::span<const Command> form_commands();
/// Commands that make new documents of pages.
std::span<const Command> page_commands();
std::span<const Command> print_commands();
std::span<const Command> conversion_commands();
std::span<const Command> recognition_commands();
/// One action for many files.
std::span<const Command> batch_commands();
std::span<const Command> redaction_commands();
std::span<const Command> signature_commands();
std::span<const Command> translation_commands();

}  // namespace pdf_editor::probe
