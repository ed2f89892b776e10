#pragma once

#include <string_view>

namespace pdf_editor::redact {

/// Common in Hungary and Romania, where documents seldom say which words are names.
bool is_given_name(std::string_view word);
bool is_family_name(std::string_view word);
/// Capitalised words that look like names and are none.
bool is_no_name(std::string_view word);

}  // namespace pdf_editor::redact
