/*
 * Goes through the given paths and the folders below them, depth first and with a stack of its
 * own, and collects the files that a run can use. It stops early when the list is full or the job
 * is cancelled, and returns what it has by then.
 */
#include "pdf_engine/batch/collect_files.h"

#include <algorithm>
#include <set>

#include "foundation/lower_case.h"
#include "pdf_engine/conversion/convert.h"

namespace pdf_editor::batch {

namespace fs = std::filesystem;

namespace {

constexpr int most_depth = 12;

bool can_be_used(const fs::path& file) {
  return foundation::lower_case(file.extension().string()) == ".pdf" ||
         convert::input_kind(file).has_value();
}

}  // namespace

std::vector<fs::path> collect_files(const std::vector<fs::path>& paths, const JobControl& job) {
  struct Place {
    fs::path path;
    int depth;
  };
  std::vector<Place> open;
  // The stack is emptied from its end, so the paths go on in reverse for the first to be handled
  // first.
  for (auto path = paths.rbegin(); path != paths.rend(); ++path) open.push_back({*path, 0});
  std::vector<fs::path> files;
  std::set<fs::path> known;
  while (!open.empty() && files.size() < most_files && !job.is_cancelled()) {
    const Place place = std::move(open.back());
    open.pop_back();
    std::error_code error;
    const bool is_hidden = place.path.filename().string().starts_with('.');
    // A link to a folder may lead round in a circle.
    const bool is_folder = fs::is_directory(fs::symlink_status(place.path, error)) ||
                           (place.depth == 0 && fs::is_directory(place.path, error));
    if (!is_folder) {
      // The last is_directory follows links, so a linked folder called "x.pdf" is not taken for a
      // file. The normal form makes "a/../b.pdf" and "b.pdf" one file.
      if (!is_hidden && can_be_used(place.path) && !fs::is_directory(place.path, error) &&
          known.insert(place.path.lexically_normal()).second)
        files.push_back(place.path);
      continue;
    }
    // A hidden folder is read if it was itself given, and passed over further down.
    if (place.depth > most_depth || (is_hidden && place.depth > 0)) continue;
    std::vector<fs::path> entries;
    // An error ends the listing of this folder alone, and the entries read before it are kept.
    for (fs::directory_iterator it(place.path, error), end; !error && it != end;
         it.increment(error))
      entries.push_back(it->path());
    // Greatest first, again because the stack gives back the last one first.
    std::ranges::sort(entries, std::greater());
    for (fs::path& entry : entries) open.push_back({std::move(entry), place.depth + 1});
  }
  return files;
}

}  // namespace pdf_editor::batch
