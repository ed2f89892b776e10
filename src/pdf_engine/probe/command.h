#pragma once

#include <cstdio>
#include <cstdlib>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"

namespace pdf_editor::probe {

struct Arguments {
  std::vector<std::string> files;                           ///< whatever is not an option
  std::map<std::string, std::string, std::less<>> options;  // "--password P"

  std::string option(std::string_view name, std::string_view otherwise = "") const {
    const auto found = options.find(name);
    return found == options.end() ? std::string(otherwise) : found->second;
  }
};

[[noreturn]] inline void stop(std::string_view why) {
  std::fprintf(stderr, "%.*s\n", static_cast<int>(why.size()), why.data());
  std::exit(1);
}
/// What fails ends the program.
template <class T, class E>
T need(Result<T, E> result) {
  if (!result) stop(result.error().message());
  if constexpr (!std::is_void_v<T>) return std::move(*result);
}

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
/// What people do with the texts and pictures of a page.
std::span<const Command> text_edit_commands();

}  // namespace pdf_editor::probe
