/*
 * Runs the fuzz target once for each entry of the folder that is the only argument.
 */
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);

/// Hands every file of a folder to the fuzz target.
int main(int count, char** arguments) {
  if (count != 2) return 2;
  for (const auto& entry : std::filesystem::directory_iterator(arguments[1])) {
    // std::endl flushes, so the name of a file that crashes the target has already been printed.
    std::cout << entry.path().filename().string() << std::endl;
    std::ifstream file(entry.path(), std::ios::binary);
    const std::string bytes(std::istreambuf_iterator<char>(file), {});
    LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
  }
}
