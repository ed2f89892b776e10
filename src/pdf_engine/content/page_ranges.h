#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace pdf_editor::content {

/// The pages that somebody typed, "1-3, 5" or "4-" for the rest: counted from 0, ascending, each
/// once. Nothing when the text makes no sense or names a page that is not there.
std::optional<std::vector<uint32_t>> parse_page_ranges(std::string_view text, uint32_t page_count);
/// 0, 1, 2, ...
std::vector<uint32_t> every_page(size_t page_count);

}  // namespace pdf_editor::content
