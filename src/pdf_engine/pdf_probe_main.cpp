/*
 * Runs one named command of a developer tool on the files given to it. main sorts the words after
 * the command into files and options, then runs the first entry of all_commands whose name and
 * range of file counts fit. The built-in info command prints a JSON report to standard output and
 * sends its failures through fail to standard error. Exit code 1 stands for a failed info, 2 for a
 * call that fits no command.
 */
#include <fmt/core.h>

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/json.h"
#include "foundation/log.h"
#include "pdf_engine/page_tree.h"
#include "pdf_engine/probe/command.h"
#include "pdf_engine/reader.h"

// A tool for developers: what the program's own PDF layer makes of a file.

namespace {

using foundation::Json;
using pdf_editor::pdf::SourceBytes;
using pdf_editor::pdf::reader::OpenOptions;
using pdf_editor::pdf::reader::Reader;
using pdf_editor::probe::Arguments;
using pdf_editor::probe::Command;

int fail(std::string_view message) {
  fmt::print(stderr, "pdf-probe: {}\n", message);
  return 1;
}

int info(const Arguments& arguments) {
  const auto bytes = SourceBytes::read_file(arguments.files[0]);
  if (!bytes) return fail(bytes.error());

  Json report;
  std::string problem;
  // A file that does not open still yields a report, holding just the error, so readers of the
  // output get JSON either way.
  const auto reader = Reader::open(*bytes, {.password = arguments.option("--password")});
  if (!reader) {
    problem = reader.error().message();
  } else {
    const auto pages = pdf_editor::pdf::read_page_tree(*reader);
    // A broken page tree is not the end: pages becomes 0, the other fields are still filled in,
    // and the exit code is 1.
    if (!pages) problem = pages.error().message();
    report["version"] = reader->version();
    report["pages"] = pages ? pages->pages.size() : 0;
    report["objects"] = reader->live_object_ids().size();
    report["encrypted"] = reader->is_encrypted();
    report["revision"] = reader->security().revision;
    report["repaired"] = reader->was_repaired();
  }
  report["error"] = problem.empty() ? Json() : Json(problem);
  fmt::print("{}\n", foundation::write_json(report));
  return problem.empty() ? 0 : fail(problem);
}

std::vector<Command> all_commands() {
  std::vector<Command> commands = {{"info", "FILE [--password P]", 1, 1, info}};
  for (const Command& command : pdf_editor::probe::engine_commands()) commands.push_back(command);
  return commands;
}

int print_usage() {
  for (const Command& command : all_commands())
    fmt::print(stderr, "pdf-probe {} {}\n", command.name, command.usage);
  return 2;
}

}  // namespace

int main(int count, char** values) {
  foundation::set_log_filter("warn");
  Arguments arguments;
  for (int i = 2; i < count; ++i) {
    // An option takes the next word as its value, even one that begins with "--". An option in
    // last place has no value and leads to the usage text.
    const std::string value = values[i];
    if (!value.starts_with("--"))
      arguments.files.push_back(value);
    else if (i + 1 < count)
      arguments.options[value] = values[++i];
    else
      return print_usage();
  }
  // The check of the file count is what allows info to take files[0] without looking.
  for (const Command& command : all_commands())
    if (count > 1 && command.name == values[1] && arguments.files.size() >= command.least_files &&
        arguments.files.size() <= command.most_files)
      return command.run(arguments);
  return print_usage();
}
