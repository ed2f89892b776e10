#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Names for files that the program makes of others.

namespace pdf_editor::joining {

/// Without a final ".pdf" or ".PDF", and so short that more can be added to it.
std::string without_ending(const std::string& file_name);

/// `name`.pdf in the folder, or when there is such a file, the next number after it: "name 2.pdf",
/// or "name (2).pdf".
enum class Numbers : uint8_t { Plain, InBrackets };
std::filesystem::path free_path(const std::filesystem::path& folder, const std::string& name,
                                Numbers numbers = Numbers::Plain);

/// One for each page, "Report 01.pdf", whose names sort in page order. None of them exists.
std::vector<std::filesystem::path> page_paths(const std::filesystem::path& folder,
                                              const std::string& name, size_t pages);

}  // namespace pdf_editor::joining
