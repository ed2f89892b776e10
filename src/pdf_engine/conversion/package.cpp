/*
 * Reads single files out of a zip archive held in memory, and works out the paths by which they
 * refer to each other. open() wraps the caller's bytes without copying them, so they must outlive
 * the Package. read() then unpacks one file at a time, up to the caller's limit.
 */
#include "pdf_engine/conversion/package.h"

#include <zip.h>

#include <filesystem>

namespace pdf_editor::convert {

Result<Package, Failure> Package::open(std::string_view bytes) {
  constexpr zip_int64_t most_entries = 20000;
  zip_error_t error;
  zip_source_t* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error);
  zip_t* archive = source ? zip_open_from_source(source, ZIP_RDONLY, &error) : nullptr;
  if (!archive) {
    // A failed open leaves the source with us; after a successful one the archive owns it.
    if (source) zip_source_free(source);
    return Err(Failure::Damaged);
  }
  // Owned from here on, so the refusal below closes the archive too.
  Package package(archive);
  if (zip_get_num_entries(archive, 0) > most_entries) return Err(Failure::TooLarge);
  return package;
}

Result<std::optional<std::string>, Failure> Package::read(const std::string& name,
                                                          size_t limit) const {
  zip_stat_t facts;
  if (zip_stat(archive_.get(), name.c_str(), 0, &facts) != 0) return std::nullopt;
  // Checked before a buffer of that size is allocated.
  if (facts.size > limit) return Err(Failure::TooLarge);
  zip_file_t* file = zip_fopen(archive_.get(), name.c_str(), 0);
  if (!file) return Err(Failure::Damaged);
  std::string bytes(facts.size, '\0');
  const zip_int64_t got = zip_fread(file, bytes.data(), bytes.size());
  zip_fclose(file);
  if (got != static_cast<zip_int64_t>(bytes.size())) return Err(Failure::Damaged);
  return std::optional(std::move(bytes));
}

void Package::Close::operator()(zip* archive) const {
  zip_discard(archive);
}

std::string resolved(const std::string& folder, std::string_view target) {
  const std::filesystem::path path =
      target.starts_with('/') ? std::filesystem::path(target.substr(1))
                              : std::filesystem::path(folder) / std::filesystem::path(target);
  return path.lexically_normal().string();
}

}  // namespace pdf_editor::convert
