/*
 * Hands a file to CUPS, whose library is loaded by the first print.
 */
#include "platform/printer.h"

#include <cups/cups.h>

#include "platform/late_library.h"

namespace platform {

// Needs a `LateLibrary` named `cups` where it is used.
#define CUPS_CALL(name) cups.function<decltype(name)>(#name)

Result<void, std::string> print_file(
    const std::string& printer, const std::filesystem::path& file, const std::string& title,
    const std::vector<std::pair<std::string, std::string>>& settings) {
  static const LateLibrary cups("libcups.so.2", "libcups2");
  if (!cups.is_there()) return Err(std::string("the print system is not installed"));
  // Adding an option may move the array, so pointer and count are both updated each time. Without
  // settings they stay null and 0.
  cups_option_t* options = nullptr;
  int count = 0;
  for (const auto& [name, value] : settings)
    count = CUPS_CALL(cupsAddOption)(name.c_str(), value.c_str(), count, &options);
  // Null means the default server. Job numbers begin at 1; 0 is a failure.
  const int job = CUPS_CALL(cupsPrintFile2)(nullptr, printer.c_str(), file.c_str(), title.c_str(),
                                            count, options);
  CUPS_CALL(cupsFreeOptions)(count, options);
  if (job == 0) return Err(std::string(CUPS_CALL(cupsLastErrorString)()));
  return {};
}

}  // namespace platform
