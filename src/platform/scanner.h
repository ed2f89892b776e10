#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/job_control.h"
#include "foundation/result.h"
#include "platform/device_program.h"

// Scanners, through the system's `scanimage`. Every call blocks.

namespace platform {

struct Scanner {
  std::string address;  ///< "escl:http://192.168.1.7:80"
  std::string name;     ///< "Canon LiDE 300"
};
Result<std::vector<Scanner>, DeviceError> find_scanners(const foundation::JobControl& job = {});

/// What a scanner lets one choose, in its own words; the first of each is what it is set to.
struct ScannerChoices {
  std::vector<std::string> sources;  ///< "Flatbed", "ADF Duplex"
  std::vector<std::string> modes;    ///< "Color", "Gray", "Lineart"
  std::vector<int> resolutions;      ///< dots an inch, the lowest first
  double width = 0, height = 0;      ///< what it can see, in millimetres; 0 if it does not say
  bool has_page_size = false;        ///< it wants to know the size of the paper in its feeder

  bool operator==(const ScannerChoices&) const = default;
};
/// From the program's list of options.
ScannerChoices read_choices(std::string_view options);
Result<ScannerChoices, DeviceError> choices_of(const Scanner& scanner,
                                               const foundation::JobControl& job = {});
/// Whether pages are drawn in from a pile, not laid on glass.
bool is_feeder(std::string_view source);

struct ScanSettings {
  std::string source, mode;      ///< empty: as the scanner is set
  int resolution = 0;            ///< the same for 0
  double width = 0, height = 0;  ///< of the paper, in millimetres; 0: all that it can see
  bool tells_page_size = false;
};
/// Scans a page from the glass, or all that are in the feeder. Each becomes a file "scan-N.pnm" in
/// `folder`, N from `first` on, which grows as "scan-N.pnm.part". Then `scanned(file)` is called.
/// Stopping takes a moment: the scanner brings its lamp home.
Result<void, DeviceError> scan(const Scanner& scanner, const ScanSettings& settings,
                               const std::filesystem::path& folder, int first,
                               const std::function<void(const std::filesystem::path&)>& scanned,
                               const foundation::JobControl& job = {});

}  // namespace platform
