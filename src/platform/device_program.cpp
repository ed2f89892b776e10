#include "platform/device_program.h"

#include <fmt/format.h>

#include <algorithm>

#include "platform/child_process.h"

namespace platform {

using foundation::JobControl;
using Kind = DeviceError::Kind;

namespace {

/// Exit codes: that of `env` for a missing program, and SANE's for a feeder without paper.
constexpr int not_found = 127, feeder_empty = 7;

DeviceError device_error(const ChildError& error) {
  if (error.kind == ChildError::Kind::Cancelled) return {Kind::Cancelled, error.message};
  return {error.kind == ChildError::Kind::NotStarted ? Kind::NotInstalled : Kind::Failed,
          error.message};
}

Result<ChildProcess, DeviceError> start(std::vector<std::string> command, ChildLimits limits) {
  command.insert(command.begin(), {"env", "LC_ALL=C"});
  auto program = ChildProcess::start(std::move(command), std::move(limits));
  if (!program) return Err(device_error(program.error()));
  program->close_input();
  return std::move(*program);
}

Result<void, DeviceError> end(ChildProcess& program) {
  const auto code = program.wait();
  if (!code) return Err(device_error(code.error()));
  if (*code == 0) return {};
  const auto kind = *code == not_found      ? Kind::NotInstalled
                    : *code == feeder_empty ? Kind::FeederEmpty
                                            : Kind::Failed;
  return Err(DeviceError{kind, fmt::format("it ended with code {}", *code)});
}

}  // namespace

Result<void, DeviceError> run_device(std::vector<std::string> command,
                                     const std::function<void(const std::string&)>& line,
                                     const JobControl& job) {
  auto program = TRY(start(std::move(command), {.time = std::chrono::minutes(10), .job = job}));
  while (true) {
    const auto next = program.read_line();
    if (next) {
      line(*next);
    } else if (next.error().kind == ChildError::Kind::Closed) {
      return end(program);
    } else {
      program.ask_to_end(std::chrono::seconds(20));
      return Err(device_error(next.error()));
    }
  }
}

Result<std::string, DeviceError> ask_device(std::vector<std::string> command,
                                            const JobControl& job) {
  auto program = TRY(start(std::move(command), {.time = std::chrono::minutes(1), .job = job}));
  auto answer = program.read_to_end();
  if (!answer) return Err(device_error(answer.error()));
  TRY(end(program));
  return std::move(*answer);
}

std::string as_pattern(const std::filesystem::path& file) {
  std::string text;
  for (char character : file.string()) text += character == '%' ? "%%" : std::string{character};
  return text;
}

}  // namespace platform
