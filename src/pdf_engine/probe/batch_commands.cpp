#include <algorithm>

#include "foundation/parallel.h"
#include "pdf_engine/batch/collect_files.h"
#include "pdf_engine/batch/run_file.h"
#include "pdf_engine/probe/opened.h"

namespace pdf_editor::probe {
namespace {

/// The place of a word in a list.
template <class E, size_t count>
E choice(const std::string& word, const std::string_view (&words)[count]) {
  const auto found = std::ranges::find(words, word);
  if (found == std::end(words)) stop(fmt::format("{} is none of {}", word, fmt::join(words, ", ")));
  return static_cast<E>(found - std::begin(words));
}

int run_batch(const Arguments& arguments) {
  using namespace batch;
  constexpr std::string_view actions[] = {"docx",      "xlsx",   "pptx",  "txt",
                                          "png",       "jpg",    "pdf",   "compress",
                                          "recognise", "number", "stamp", "protect"};
  constexpr std::string_view policies[] = {"skip", "replace", "both"};
  constexpr std::string_view failures[] = {"protected",
                                           "damaged",
                                           "gone",
                                           "name taken",
                                           "cannot shrink",
                                           "no text",
                                           "no tables",
                                           "has text already",
                                           "nothing recognised",
                                           "unknown kind",
                                           "not written",
                                           "is a PDF",
                                           "recognition failed",
                                           "failed",
                                           "not redacted yet",
                                           "open in a tab",
                                           "signed",
                                           "incomplete",
                                           "stopped"};
  static_assert(std::size(failures) == static_cast<size_t>(BatchFailure::Stopped) + 1);
  const auto action = choice<size_t>(arguments.files[0], actions);
  BatchJob job{.if_exists = choice<IfExists>(arguments.option("--exists", "both"), policies)};
  if (action < 7)
    job.convert_to = static_cast<ConvertTarget>(action);
  else
    job.action = static_cast<BatchAction>(action - 6);
  job.watermark_text = arguments.option("--text", "DRAFT");
  job.password = arguments.option("--password", "secret");
  job.name_pattern = arguments.option("--name", "{name}");
  if (arguments.options.contains("--folder")) job.target_folder = arguments.option("--folder");

  const auto engine = need(Engine::global());
  const auto files = collect_files({arguments.files.begin() + 1, arguments.files.end()});
  ResultNames names(files);
  std::atomic<size_t> done = 0;
  for_each_parallel(files.size(), [&](size_t i) {
    const auto results = run_file(job, files[i], names, engine);
    if (results) ++done;
    fmt::print("{}: {}\n", files[i].string(),
               results ? fmt::format("{}{}{}{}", results->files.front().string(),
                                     results->files.size() > 1 ? ", ..." : "",
                                     results->repair ? fmt::format(", repaired: {} of {} pages",
                                                                   results->repair->pages,
                                                                   results->repair->total)
                                                     : "",
                                     results->breaks_signatures ? ", signatures not valid" : "")
                       : std::string(failures[static_cast<size_t>(results.error())]));
  });
  fmt::print("{} of {}\n", done.load(), files.size());
  return 0;
}

constexpr Command commands[] = {
    {"batch",
     "docx|xlsx|pptx|txt|png|jpg|pdf|compress|recognise|number|stamp|protect FILE... [--folder F] "
     "[--name {name}] [--exists skip|replace|both] [--text T] [--password P]",
     2, run_batch, Command::any_number},
};

}  // namespace

std::span<const Command> batch_commands() {
  return commands;
}

}  // namespace pdf_editor::probe
