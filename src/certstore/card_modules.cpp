#include <algorithm>
#include <fstream>

#include "certstore/token.h"

namespace certstore::token {

namespace {

namespace fs = std::filesystem;

constexpr std::pair<const char*, const char*> known[] = {
    {"SafeNet Authentication Client", "/usr/lib/libeToken.so"},
    {"SafeNet Authentication Client", "/usr/lib/libeTPkcs11.so"},
    {"Thales IDPrime", "/usr/lib/libIDPrimePKCS11.so"},
    {"OpenSC", "/usr/lib/x86_64-linux-gnu/opensc-pkcs11.so"},
};

/// What other programs are told of the library, in a file with lines such as "module: name.so".
std::optional<std::string> registered_module(const fs::path& file) {
  std::ifstream lines(file);
  std::optional<std::string> module;
  for (std::string line; std::getline(lines, line);) {
    const size_t colon = line.find(':');
    if (colon == std::string::npos) continue;
    const size_t start = line.find_first_not_of(" \t", colon + 1);
    const std::string key = line.substr(0, colon);
    const std::string value = start == std::string::npos ? "" : line.substr(start);
    if (key == "trust-policy" && value == "yes") return std::nullopt;  // it has no keys
    if (key == "module") module = value;
  }
  if (module && !module->starts_with('/')) {
    constexpr const char* folders[] = {"/usr/lib/x86_64-linux-gnu/pkcs11",
                                       "/usr/lib/x86_64-linux-gnu", "/usr/lib/pkcs11", "/usr/lib"};
    for (const char* folder : folders)
      if (fs::exists(fs::path(folder) / *module)) return fs::path(folder) / *module;
    return std::nullopt;
  }
  return module;
}

}  // namespace

std::vector<KnownModule> installed_modules() {
  std::vector<KnownModule> modules;
  const auto add = [&](std::string name, const fs::path& path) {
    std::error_code error;
    const fs::path real = fs::canonical(path, error);
    if (error || std::ranges::any_of(modules, [&](const KnownModule& other) {
          return fs::equivalent(other.path, real, error);
        }))
      return;
    modules.push_back({std::move(name), path});
  };
  for (const auto& [name, path] : known) add(name, path);
  for (const char* folder : {"/usr/share/p11-kit/modules", "/etc/pkcs11/modules"}) {
    std::error_code error;
    std::vector<fs::path> files(fs::directory_iterator(folder, error), fs::directory_iterator());
    std::ranges::sort(files);
    for (const fs::path& file : files)
      if (const auto module = registered_module(file)) add(file.stem(), *module);
  }
  return modules;
}

}  // namespace certstore::token
