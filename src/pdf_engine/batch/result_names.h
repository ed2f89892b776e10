#pragma once

#include <mutex>
#include <set>

#include "pdf_engine/batch/batch_job.h"

namespace pdf_editor::batch {

/// The name of a file's result without its ending.
std::string result_stem(const std::string& pattern, const std::filesystem::path& input);
std::filesystem::path output_folder(const BatchJob& job, const std::filesystem::path& input);
/// ".pdf"
std::string result_ending(const BatchJob& job);

/// Hands out the names of a run's results, to any thread. No two results get the same one, and none
/// gets that of another file of the run or of what it is converted from, whatever the user wants to
/// be replaced.
class ResultNames {
 public:
  using Path = std::filesystem::path;
  explicit ResultNames(const std::vector<Path>& inputs);

  /// For the one result of a file. None: the name is taken, and such files are to be skipped.
  std::optional<Path> take(const BatchJob& job, const Path& input);
  /// For a picture of each page.
  std::optional<std::vector<Path>> take_pictures(const BatchJob& job, const Path& input,
                                                 size_t pages);
  /// There was no result after all.
  void give_back(const std::vector<Path>& names);

 private:
  /// The first of `make(1)`, `make(2)` and so on that is free, or may be replaced.
  template <class Make>
  std::optional<std::vector<Path>> choose(const BatchJob& job, const Path& input, Make make);

  std::mutex mutex_;
  std::multiset<Path> inputs_;  ///< one that is there twice, by a link, is another one's, too
  std::set<Path> taken_;
};

}  // namespace pdf_editor::batch
