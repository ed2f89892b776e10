#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace shell::search {

/// For comparing: in lower case, without accents.
std::string fold(std::string_view text);

/// How well a title and what else is known of a thing fit what the user typed; none if a word of
/// the query is found nowhere. Words of the title count most, above all their beginnings.
std::optional<uint32_t> score(std::string_view query, std::string_view title,
                              std::string_view text);

}  // namespace shell::search
