#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "foundation/result.h"

// Assistants start this program as a server when their own settings name it. They are other
// programs' files: everything in them but our own entry stays as it is.

namespace shell::ai {

enum class Assistant : uint8_t { ClaudeDesktop, Codex };

/// What an assistant is told.
struct ServerEntry {
  std::string name;  ///< "kelvo-pdf"
  std::filesystem::path program;

  static ServerEntry of_this_program();
  /// It lies where downloads and temporary files do: the entry would soon lead nowhere.
  bool is_temporary() const;
};

struct AssistantStatus {
  enum class Kind : uint8_t { NotFound, NotSetUp, SetUp, SetUpElsewhere, Unreadable };
  Kind kind = Kind::NotFound;
  std::string detail = {};  ///< the other program, or why the file could not be read
  bool operator==(const AssistantStatus&) const = default;
};

/// The file that holds an assistant's servers.
std::filesystem::path settings_file(Assistant assistant);

// These read and write files.
AssistantStatus status_of(Assistant assistant, const ServerEntry& entry);
/// Adds the entry, or replaces one of its name. The old file stays beside the new one as
/// "config.toml.kelvo-pdf.bak". Fails with the reason; the file is then as it was.
Result<void, std::string> set_up(Assistant assistant, const ServerEntry& entry);
Result<void, std::string> remove(Assistant assistant, const ServerEntry& entry);

/// The same as text, for any other assistant.
std::string manual_settings(const ServerEntry& entry);

/// The new text of a settings file; none: there is nothing to change. Without a program the entry
/// goes.
using EditedSettings = Result<std::optional<std::string>, std::string>;
EditedSettings edit_json_settings(const std::string& text, const std::string& name,
                                  const std::optional<std::string>& program);
EditedSettings edit_toml_settings(const std::string& text, const std::string& name,
                                  const std::optional<std::string>& program);

/// The program that a file's text names; none without an entry.
using NamedProgram = Result<std::optional<std::string>, std::string>;
NamedProgram program_in_json(const std::string& text, const std::string& name);
NamedProgram program_in_toml(const std::string& text, const std::string& name);

}  // namespace shell::ai
