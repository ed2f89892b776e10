#pragma once

#include <functional>
#include <optional>
#include <string_view>

#include "pdf_engine/pdf/object.h"
#include "pdf_engine/pdf/stream_filter.h"

namespace pdf_editor::pdf {

/// True when the keyword "stream" follows the dictionary that ends at `position`.
bool stream_follows(std::string_view source, uint64_t position);

/// The data behind that keyword: `length` bytes when "endstream" follows them, otherwise up to the
/// next "endstream", "endobj" or the end of `source`. Nothing when no stream follows.
std::optional<Span> find_stream_data(std::string_view source, uint64_t position,
                                     std::optional<int64_t> length);

/// The same, but only when `length` is right.
std::optional<Span> find_exact_stream_data(std::string_view source, uint64_t position,
                                           std::optional<int64_t> length);

/// The filters that a stream's dictionary names, with references followed by `resolve`. Nothing
/// when /Filter is neither a name nor a list of names.
std::optional<std::vector<StreamFilter>> read_filters(
    const Dictionary& dictionary, const std::function<Object(const Object&)>& resolve);

}  // namespace pdf_editor::pdf
