/*
 * Forms the names of results from a pattern and hands them out so that no two results of a run
 * share one. `inputs_` is filled once by the constructor, while `taken_` grows with each choice
 * and shrinks when a name is given back, both under the mutex. take and take_pictures differ in
 * the paths they propose for a copy number; choose tries 1, 2, 3 and so on until all paths of a
 * proposal will do.
 */
#include "pdf_engine/batch/result_names.h"

#include <fmt/format.h>

#include <algorithm>
#include <numeric>

#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "pdf_engine/export/format.h"

namespace pdf_editor::batch {

namespace fs = std::filesystem;

namespace {

/// A path by which a file is known, however somebody has written it. What replaces a link is
/// written to the file that it leads to.
fs::path plain(const fs::path& path) {
  std::error_code error;
  // Resolves the part of the path that exists and lets the rest be missing, as a result usually
  // does not exist yet.
  const fs::path file = fs::weakly_canonical(path, error);
  return error ? path.lexically_normal() : file;
}

std::string name_with(const std::string& own, const std::string& pattern) {
  std::string name(foundation::trimmed(pattern));
  constexpr std::string_view place = "{name}";
  // Going on behind the inserted name keeps a file that is itself called "{name}" from being
  // replaced for ever.
  for (size_t at = 0; (at = name.find(place, at)) != std::string::npos; at += own.size())
    name.replace(at, place.size(), own);
  // Done after the insertion, so a slash in the pattern makes no folder: "a/b" becomes "a-b".
  for (char& character : name)
    if (std::string_view("\"*/:<>?\\|").find(character) != std::string_view::npos) character = '-';
  name = std::string(foundation::trimmed(name));
  // Without its leading dots a result is not hidden. A name of dots alone finds no other
  // character, is erased whole and gives way to the file's own.
  name.erase(0, std::min(name.find_first_not_of('.'), name.size()));
  return name.empty() ? own : name;
}

}  // namespace

std::string result_stem(const std::string& pattern, const fs::path& input) {
  // File systems take 255 bytes; numbers and an ending may follow.
  constexpr size_t longest = 230;
  std::string own = input.stem().string(), name = name_with(own, pattern);
  while (name.size() > longest && !own.empty()) {
    // Only the file's own name is shortened, so what the pattern adds stays. The cut is at the
    // start of a character, which keeps UTF-8 whole.
    own.resize(foundation::character_start(own, own.size() - 1));
    name = name_with(own, pattern);
  }
  return name;
}

fs::path output_folder(const BatchJob& job, const fs::path& input) {
  return job.target_folder.value_or(input.parent_path());
}

std::string result_ending(const BatchJob& job) {
  // In the order of ConvertTarget, whose value is the index: a new target needs its ending at the
  // same place.
  constexpr const char* endings[] = {".docx", ".xlsx", ".pptx", ".txt", ".png", ".jpg", ".pdf"};
  return job.action == BatchAction::Convert ? endings[static_cast<size_t>(job.convert_to)] : ".pdf";
}

ResultNames::ResultNames(const std::vector<Path>& inputs) {
  for (const Path& input : inputs) inputs_.insert(plain(input));
}

template <class Make>
std::optional<std::vector<fs::path>> ResultNames::choose(const BatchJob& job, const Path& input,
                                                         Make make) {
  const Path own = plain(input);
  // Held from the check to the entry in `taken_`; otherwise two threads could find the same name
  // free.
  std::lock_guard lock(mutex_);
  const auto belongs_to_others = [&](const Path& path) {
    std::error_code unknown;
    const Path known = plain(path);
    // A Word document that is converted to Word has only its text left.
    const bool may_be_own = job.action != BatchAction::Convert;
    // A file may be written over by its own result unless it is converted, so one entry in
    // `inputs_` is allowed for it. Two entries mean that another input leads to the same file, and
    // the name is refused.
    return taken_.contains(known) || inputs_.count(known) > size_t{may_be_own && known == own} ||
           fs::is_directory(path, unknown);
  };
  const auto exists = [](const Path& path) {
    std::error_code unknown;
    // The status of the link itself, so a link that leads nowhere also counts as existing.
    return fs::exists(fs::symlink_status(path, unknown));
  };
  for (int copy = 1;; ++copy) {
    const std::vector<Path> paths = make(copy);
    // Even with Replace a name that belongs to another is refused, and the next number is tried.
    if (std::ranges::none_of(paths, belongs_to_others) &&
        (job.if_exists == IfExists::Replace || std::ranges::none_of(paths, exists))) {
      for (const Path& path : paths) taken_.insert(plain(path));
      return paths;
    }
    // Skip gives up after the first proposal and never gets to a numbered name.
    if (job.if_exists == IfExists::Skip) return std::nullopt;
  }
}

std::optional<fs::path> ResultNames::take(const BatchJob& job, const Path& input) {
  const Path folder = output_folder(job, input);
  const std::string stem = result_stem(job.name_pattern, input), ending = result_ending(job);
  const auto paths = choose(job, input, [&](int copy) -> std::vector<Path> {
    // The first proposal has no number: "report.pdf", then "report (2).pdf".
    return {folder / (copy == 1 ? stem + ending : fmt::format("{} ({}){}", stem, copy, ending))};
  });
  return paths ? std::optional(paths->front()) : std::nullopt;
}

std::optional<std::vector<fs::path>> ResultNames::take_pictures(const BatchJob& job,
                                                                const Path& input, size_t pages) {
  const Path folder = output_folder(job, input);
  const std::string stem = result_stem(job.name_pattern, input);
  const auto format =
      job.convert_to == ConvertTarget::Png ? exports::Format::Png : exports::Format::Jpeg;
  // Every page counted from 0, so three pages give 0, 1 and 2.
  std::vector<uint32_t> all(pages);
  std::iota(all.begin(), all.end(), 0);
  // The number goes into the common stem, so the pictures of one file move on to the next number
  // together.
  return choose(job, input, [&](int copy) {
    const std::string name = copy == 1 ? stem : fmt::format("{} ({})", stem, copy);
    return exports::paths_named(folder, name, all, pages, format);
  });
}

void ResultNames::give_back(const std::vector<Path>& names) {
  std::lock_guard lock(mutex_);
  // Goes through plain() as choose did, since `taken_` holds paths in that form.
  for (const Path& name : names) taken_.erase(plain(name));
}

}  // namespace pdf_editor::batch
