#include "pdf_engine/engine/pdfium.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>

#include "foundation/hash.h"

namespace pdf_editor::engine {

Pdfium pdfium;

namespace {

constexpr std::string_view expected_digest =
    "246872bdd5e05843b70051e6378216cc584535a1f4a7248b9f88059715d70f7c";

std::unexpected<EngineError> unavailable(std::string text) {
  return Err(EngineError(EngineError::Kind::Unavailable, std::move(text)));
}

Result<std::string, EngineError> digest_of(const std::string& path) {
  auto failure = [&] { return unavailable(path + ": " + std::strerror(errno)); };
  int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return failure();
  struct stat facts;
  void* bytes = MAP_FAILED;
  if (fstat(file, &facts) == 0)
    bytes = mmap(nullptr, facts.st_size, PROT_READ, MAP_PRIVATE | MAP_POPULATE, file, 0);
  close(file);
  if (bytes == MAP_FAILED) return failure();
  auto digest = foundation::sha256(
      std::span(static_cast<const uint8_t*>(bytes), static_cast<size_t>(facts.st_size)));
  munmap(bytes, facts.st_size);
  return foundation::to_hex(digest);
}

}  // namespace

Result<void, EngineError> load_library() {
  std::error_code failure;
  auto program = std::filesystem::read_symlink("/proc/self/exe", failure);
  if (failure) return unavailable(failure.message());
  std::string path = (program.parent_path().parent_path() / "lib/kelvo-pdf/libpdfium.so").string();

  if (TRY(digest_of(path)) != expected_digest)
    return unavailable(path + " is not the expected PDFium build");

  int mode = RTLD_NOW | RTLD_LOCAL;
#ifndef KELVO_SANITIZED
  // PDFium brings a FreeType of its own; without this it would call the one that Qt has loaded.
  mode |= RTLD_DEEPBIND;
#endif
  void* library = dlopen(path.c_str(), mode);
  if (!library) return unavailable(path + ": " + dlerror());

#define KELVO_PDFIUM_BIND(result, name, parameters)                            \
  pdfium.name = reinterpret_cast<result(*) parameters>(dlsym(library, #name)); \
  if (!pdfium.name) return unavailable(path + ": " #name " is missing");
  KELVO_PDFIUM_FUNCTIONS(KELVO_PDFIUM_BIND)
#undef KELVO_PDFIUM_BIND

  FPDF_LIBRARY_CONFIG config{};
  config.version = 2;
  pdfium.FPDF_InitLibraryWithConfig(&config);
  return {};
}

}  // namespace pdf_editor::engine
