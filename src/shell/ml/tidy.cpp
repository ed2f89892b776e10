#include "shell/ml/tidy.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iterator>
#include <set>

#include "platform/file_replacement.h"
#include "shell/ml/download.h"

namespace shell::ml {

namespace fs = std::filesystem;

namespace {

using namespace std::chrono_literals;
constexpr auto list_age = 120 * 24h, partial_age = 24h;
constexpr uintmax_t largest_list = 65'536;

std::vector<fs::directory_entry> entries_of(const Path& folder) {
  std::vector<fs::directory_entry> all;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
       entry.increment(error))
    all.push_back(*entry);
  return all;
}

bool is_older(const fs::directory_entry& entry, std::chrono::hours age) {
  std::error_code error;
  const auto changed = entry.last_write_time(error);
  return !error && fs::file_time_type::clock::now() - changed > age;
}

std::string list_name(std::string_view app_id) {
  std::string name(app_id.substr(0, 96));
  for (char& c : name) {
    const bool is_plain = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                          (c >= '0' && c <= '9') || c == '-' || c == '.';
    if (!is_plain) c = '_';
  }
  return name + ".txt";
}

void read_list(const Path& file, std::set<std::string>& in_use) {
  std::ifstream lines(file);
  for (std::string line; std::getline(lines, line);) {
    if (line.ends_with('\r')) line.pop_back();
    in_use.insert(std::move(line));
  }
}

}  // namespace

void tidy_models_folder(const Path& models, std::string_view app_id, const Manifest& manifest) {
  std::string list;
  std::set<std::string> in_use;
  for (const Model& model : manifest.models) {
    std::string line = model.name + "/" + model.version;
    list += line + "\n";
    in_use.insert(std::move(line));
  }
  std::error_code error;
  const Path lists = models / ".catalogues";
  fs::create_directories(lists, error);
  if (!error) (void)platform::replace_file(lists / list_name(app_id), list);

  for (const fs::directory_entry& entry : entries_of(lists)) {
    if (is_older(entry, list_age))
      fs::remove(entry, error);
    else if (entry.is_regular_file(error) && entry.file_size(error) <= largest_list)
      read_list(entry, in_use);
  }
  for (const fs::directory_entry& entry : entries_of(partial_folder(models)))
    if (is_older(entry, partial_age)) remove_partial_file(entry);
  for (const Model& model : manifest.models)
    for (const fs::directory_entry& entry : entries_of(models / model.name))
      if (!in_use.contains(model.name + "/" + entry.path().filename().string()))
        fs::remove_all(entry, error);
}

}  // namespace shell::ml
