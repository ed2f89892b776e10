#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace pdf_editor::exports {

/// What pages can be turned into, in the order in which it is offered.
enum class Format : uint8_t { Png, Jpeg, Text, Word, Csv, Excel, PowerPoint };

constexpr bool is_picture(Format format) {
  return format == Format::Png || format == Format::Jpeg;
}

/// ".docx"
std::string ending_of(Format format);

/// A picture file for each page, "Report-003.png"; `pages` are places in a document of `page_count`
/// pages.
std::vector<std::filesystem::path> paths_named(const std::filesystem::path& folder,
                                               const std::string& name,
                                               const std::vector<uint32_t>& pages,
                                               size_t page_count, Format format);
/// The same when none of them exists; else all get another name, "Report (2)-003.png".
std::vector<std::filesystem::path> picture_paths(const std::filesystem::path& folder,
                                                 const std::string& name,
                                                 const std::vector<uint32_t>& pages,
                                                 size_t page_count, Format format);

}  // namespace pdf_editor::exports
