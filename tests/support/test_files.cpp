#include "support/test_files.h"

// Only this file is compiled with a path of the machine: the compiler cache serves the others in
// every folder.
std::filesystem::path test_file(std::string_view name) {
  return std::filesystem::path(TEST_FILES) / name;
}
