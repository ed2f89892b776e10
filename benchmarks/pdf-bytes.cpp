#include <fcntl.h>
#include <fmt/format.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "figures/figures.h"
#include "pdf_engine/save/rewrite.h"

// The program's own PDF layer beside the tools of the field, each as a whole process.

namespace {

using pdf_editor::pdf::SourceBytes;

/// 2,000 pages of plain text, about 6 MB.
void write_text_document(const std::string& path) {
  constexpr uint32_t pages = 2000;
  pdf_editor::pdf::save::ObjectSink sink("1.7");
  std::string kids;
  for (uint32_t page = 0; page < pages; ++page) kids += fmt::format("{} 0 R ", 10 + 2 * page);
  sink.write_object({1, 0}, "<< /Type /Catalog /Pages 2 0 R >>");
  sink.write_object({2, 0}, fmt::format("<< /Type /Pages /Count {} /Kids [{}] >>", pages, kids));
  sink.write_object({3, 0}, "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
  for (uint32_t page = 0; page < pages; ++page) {
    const uint32_t number = 10 + 2 * page;
    std::string text = "BT /F 10 Tf 14 TL 50 800 Td\n";
    for (int line = 0; line < 42; ++line)
      text += fmt::format("(Page {}, line {}: the quick brown fox jumps over the dog.) Tj T*\n",
                          page + 1, line + 1);
    text += "ET";
    sink.write_object({number, 0},
                      fmt::format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents "
                                  "{} 0 R /Resources << /Font << /F 3 0 R >> >> >>",
                                  number + 1));
    sink.write_stream({number + 1, 0}, fmt::format("<< /Length {} >>", text.size()),
                      SourceBytes::borrow(text));
  }
  std::ofstream(path, std::ios::binary)
      << std::move(sink).finish({1, 0}, std::nullopt, "").to_string();
}

using Command = std::vector<std::string>;

/// The milliseconds that the commands take one after another, or nothing when one fails.
double run(const std::vector<Command>& commands) {
  const auto start = std::chrono::steady_clock::now();
  for (const Command& command : commands) {
    std::vector<char*> arguments;
    for (const std::string& argument : command)
      arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    pid_t child = 0;
    int status = -1;
    if (posix_spawnp(&child, arguments[0], &actions, nullptr, arguments.data(), environ) == 0)
      waitpid(child, &status, 0);
    posix_spawn_file_actions_destroy(&actions);
    if (status != 0) {
      fmt::print(stderr, "{} failed\n", fmt::join(command, " "));
      return no_limit;
    }
  }
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
      .count();
}

double median(std::vector<double> values) {
  std::ranges::nth_element(values, values.begin() + values.size() / 2);
  return values[values.size() / 2];
}

/// Runs both in turns, so that a busy machine slows both.
void compare(const std::string& name, const std::vector<Command>& ours,
             const std::vector<Command>& theirs, double limit) {
  std::vector<double> our_times, their_times;
  for (int round = 0; round < 15; ++round) {
    our_times.push_back(run(ours));
    their_times.push_back(run(theirs));
  }
  figure(name, median(our_times), "ms");
  figure(name + ", times " + theirs[0][0], median(our_times) / median(their_times), "x", limit);
}

void beside_other_tools() {
  const std::filesystem::path self = std::filesystem::read_symlink("/proc/self/exe");
  const std::string probe = self.parent_path() / "pdf-probe";
  std::string folder = std::filesystem::temp_directory_path() / "pdf-bytes-XXXXXX";
  if (!mkdtemp(folder.data())) return figure("temporary folder", no_limit, "", 0);
  const std::string file = folder + "/text.pdf", out = folder + "/out.pdf";
  write_text_document(file);

  compare("page list", {{probe, "info", file}},
          {{"mutool", "show", file, "trailer/Root/Pages/Count"}}, 2);
  compare("append a change", {{probe, "append", file, out}},
          {{"cp", file, folder + "/copy.pdf"}, {"sync", folder + "/copy.pdf"}}, 4);
  compare("rewrite", {{probe, "rewrite", file, out}},
          {{"qpdf", "--stream-data=preserve", file, folder + "/qpdf.pdf"}}, 1);
  std::filesystem::remove_all(folder);
}
MEASURE(beside_other_tools);

}  // namespace
