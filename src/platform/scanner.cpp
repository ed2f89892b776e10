#include "platform/scanner.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "foundation/split.h"

namespace platform {

using foundation::JobControl;
using foundation::split;

namespace {

double number(std::string_view text) {
  double value = 0;
  std::from_chars(text.data(), text.data() + text.size(), value);
  return value;
}

/// "0..215.9mm (in steps of 0.1)": the upper end.
double upper_end(std::string_view values) {
  const size_t dots = values.find("..");
  return dots == values.npos ? 0 : number(values.substr(dots + 2));
}

/// "Flatbed|ADF", with what is set now in front.
std::vector<std::string> names(std::string_view values, std::string_view now) {
  std::vector<std::string> list;
  for (std::string_view name : split(values, '|'))
    if (name != "auto" && !name.empty()) list.emplace_back(name);
  const auto current = std::ranges::find(list, now);
  if (current != list.end()) std::rotate(list.begin(), current, current + 1);
  return list;
}

std::vector<int> resolutions(std::string_view values) {
  std::vector<int> list;
  if (values.find("..") != values.npos) {
    // Any number between two: those that people know.
    for (int usual : {75, 100, 150, 200, 300, 400, 600, 1200})
      if (usual >= number(values) && usual <= upper_end(values)) list.push_back(usual);
    return list;
  }
  for (std::string_view value : split(values, '|'))
    if (const int dots = static_cast<int>(std::lround(number(value))); dots > 0)
      list.push_back(dots);
  std::ranges::sort(list);
  return list;
}

std::string millimetres(double length) {
  return fmt::format("{:.2f}", length);
}

}  // namespace

Result<std::vector<Scanner>, DeviceError> find_scanners(const JobControl& job) {
  const std::string answer =
      TRY(ask_device({"scanimage", "--formatted-device-list", "%d\t%v\t%m%n"}, job));
  std::vector<Scanner> scanners;
  for (std::string_view line : split(answer, '\n')) {
    const auto parts = split(line, '\t');
    if (parts.size() != 3) continue;
    Scanner scanner{std::string(parts[0]), std::string(parts[2])};
    // "Canon" and "CanoScan LiDE 300", but "Noname" for those that don't say.
    if (parts[1] != "Noname" && !parts[2].starts_with(parts[1]))
      scanner.name = fmt::format("{} {}", parts[1], parts[2]);
    // Cameras that look at the user are none that a document comes from.
    if (!scanner.address.starts_with("v4l:")) scanners.push_back(std::move(scanner));
  }
  return scanners;
}

ScannerChoices read_choices(std::string_view options) {
  ScannerChoices choices;
  for (std::string_view line : split(options, '\n')) {
    // "    --source Flatbed|ADF [Flatbed]"; what cannot be set now has no value but "inactive".
    const size_t dash = line.find_first_not_of(' ');
    if (dash == line.npos || dash > 6 || line[dash] != '-') continue;
    line.remove_prefix(dash);
    const size_t name_end = line.find(' '), now_begin = line.rfind(" [");
    if (now_begin == line.npos || name_end >= now_begin || !line.ends_with(']')) continue;
    const std::string_view name = line.substr(0, name_end);
    const std::string_view values = line.substr(name_end + 1, now_begin - name_end - 1);
    const std::string_view now = line.substr(now_begin + 2, line.size() - now_begin - 3);
    if (now == "inactive") continue;
    if (name == "--source") choices.sources = names(values, now);
    if (name == "--mode") choices.modes = names(values, now);
    if (name == "--resolution") choices.resolutions = resolutions(values);
    if (name == "-x") choices.width = upper_end(values);
    if (name == "-y") choices.height = upper_end(values);
    if (name == "--page-width") choices.has_page_size = true;
  }
  return choices;
}

Result<ScannerChoices, DeviceError> choices_of(const Scanner& scanner, const JobControl& job) {
  return read_choices(TRY(ask_device({"scanimage", "-d", scanner.address, "-A"}, job)));
}

bool is_feeder(std::string_view source) {
  for (std::string_view word : {"ADF", "Feeder", "feeder", "Duplex"})
    if (source.find(word) != source.npos) return true;
  return false;
}

Result<void, DeviceError> scan(const Scanner& scanner, const ScanSettings& settings,
                               const std::filesystem::path& folder, int first,
                               const std::function<void(const std::filesystem::path&)>& scanned,
                               const JobControl& job) {
  std::vector<std::string> arguments{"scanimage",
                                     "-d",
                                     scanner.address,
                                     "--format=pnm",
                                     "--batch=" + as_pattern(folder) + "/scan-%d.pnm",
                                     "--batch-print",
                                     fmt::format("--batch-start={}", first)};
  const auto set = [&](const char* option, std::string value) {
    if (value.empty()) return;
    arguments.emplace_back(option);
    arguments.push_back(std::move(value));
  };
  // The order matters: the source decides what the others may be.
  set("--source", settings.source);
  set("--mode", settings.mode);
  if (settings.resolution > 0) set("--resolution", fmt::format("{}", settings.resolution));
  if (settings.width > 0 && settings.height > 0) {
    if (settings.tells_page_size) {
      set("--page-width", millimetres(settings.width));
      set("--page-height", millimetres(settings.height));
    }
    set("-x", millimetres(settings.width));
    set("-y", millimetres(settings.height));
  }
  if (!is_feeder(settings.source)) arguments.emplace_back("--batch-count=1");

  return run_device(
      std::move(arguments), [&](const std::string& line) { scanned(line); }, job);
}

}  // namespace platform
