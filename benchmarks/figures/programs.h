#pragma once

#include <fcntl.h>
#include <fmt/format.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "figures/figures.h"

// Programs measured as whole processes.

using Command = std::vector<std::string>;

/// What the command has used of the machine; nothing when it fails.
inline std::optional<rusage> usage_of(const Command& command) {
  std::vector<char*> arguments;
  for (const std::string& argument : command)
    arguments.push_back(const_cast<char*>(argument.c_str()));
  arguments.push_back(nullptr);
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  pid_t child = 0;
  int status = -1;
  rusage usage{};
  if (posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ) == 0)
    wait4(child, &status, 0, &usage);
  posix_spawn_file_actions_destroy(&actions);
  if (status == 0) return usage;
  fmt::print(stderr, "{} failed\n", fmt::join(command, " "));
  return std::nullopt;
}

/// A program of the same build.
inline std::string program_beside(const char* name) {
  return std::filesystem::read_symlink("/proc/self/exe").parent_path() / name;
}

/// For a measurement's files, which go with it.
struct WorkFolder {
  std::string path = std::filesystem::temp_directory_path() / "benchmark-XXXXXX";

  WorkFolder() {
    if (mkdtemp(path.data())) return;
    fmt::print(stderr, "there is no room for temporary files\n");
    std::exit(1);
  }
  WorkFolder(const WorkFolder&) = delete;
  ~WorkFolder() { std::filesystem::remove_all(path); }
  std::string operator/(std::string_view name) const { return fmt::format("{}/{}", path, name); }
};

/// In MB.
inline double most_memory(const Command& command) {
  const auto usage = usage_of(command);
  return usage ? static_cast<double>(usage->ru_maxrss) / 1024 : no_limit;
}

/// The milliseconds that the commands take one after another, or nothing when one fails.
inline double run(const std::vector<Command>& commands) {
  const auto start = std::chrono::steady_clock::now();
  for (const Command& command : commands)
    if (!usage_of(command)) return no_limit;
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
      .count();
}

/// Runs both in turns, so that a busy machine slows both: up to 15 times, three times at least.
inline void compare(const std::string& name, const std::vector<Command>& ours,
                    const std::vector<Command>& theirs, double limit) {
  std::vector<double> our_times, their_times;
  const auto start = std::chrono::steady_clock::now();
  const auto enough = std::chrono::seconds(8);
  for (int round = 0;
       round < 3 || (round < 15 && std::chrono::steady_clock::now() - start < enough); ++round) {
    our_times.push_back(run(ours));
    their_times.push_back(run(theirs));
  }
  figure(name, median(our_times), "ms");
  figure(name + ", times " + std::filesystem::path(theirs[0][0]).filename().string(),
         median(our_times) / median(their_times), "x", limit);
}
