/*
 * Finds where the data of a stream lies in the source and reads the list of filters needed to
 * decode it. Both searches first step over the keyword and its line end, then accept the declared
 * length only when an end keyword follows it; the lenient one falls back on looking for that
 * keyword. The filters come from the dictionary alone, with `resolve` applied to the values before
 * their use.
 */
#include "pdf_engine/pdf/stream_extent.h"

#include <algorithm>

#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf {
namespace {

using parse::Cursor;

/// The offset behind "stream" and its line end.
std::optional<uint64_t> start_of_data(std::string_view source, uint64_t position) {
  Cursor cursor{source, position};
  parse::skip_space(cursor);
  if (!cursor.rest().starts_with("stream")) return std::nullopt;
  size_t start = cursor.position + 6;
  // Some writers put blanks between the keyword and the line end.
  const size_t line_end = std::min(source.find_first_not_of(" \t", start), source.size());
  // Blanks are skipped only before a line end; otherwise they are data already. In "stream
  // \r\nAB", read from 0, the data begins at 9.
  if (line_end < source.size() && (source[line_end] == '\r' || source[line_end] == '\n'))
    start = line_end;
  if (source.substr(start).starts_with('\r')) ++start;
  if (source.substr(start).starts_with('\n')) ++start;
  return start;
}

std::optional<Span> exact_data(std::string_view source, uint64_t start,
                               std::optional<int64_t> length) {
  // The length is compared with what is left behind `start`, so that `end` never passes the end of
  // the source.
  if (!length || *length < 0 || static_cast<uint64_t>(*length) > source.size() - start)
    return std::nullopt;
  const uint64_t end = start + static_cast<uint64_t>(*length);
  size_t position = end;
  while (position < source.size() && parse::is_space(source[position])) ++position;
  const std::string_view rest = source.substr(position);
  if (!rest.starts_with("endstream") && !rest.starts_with("endobj")) return std::nullopt;
  return Span{start, end};
}

}  // namespace

bool stream_follows(std::string_view source, uint64_t position) {
  Cursor cursor{source, position};
  parse::skip_space(cursor);
  return cursor.rest().starts_with("stream");
}

std::optional<Span> find_exact_stream_data(std::string_view source, uint64_t position,
                                           std::optional<int64_t> length) {
  const auto start = start_of_data(source, position);
  return start ? exact_data(source, *start, length) : std::nullopt;
}

std::optional<Span> find_stream_data(std::string_view source, uint64_t position,
                                     std::optional<int64_t> length) {
  const auto start = start_of_data(source, position);
  if (!start) return std::nullopt;
  if (auto exact = exact_data(source, *start, length)) return exact;

  // Beyond "endobj" it would be the end of another stream.
  const size_t end_of_object = std::min(source.find("endobj", *start), source.size());
  size_t end = source.substr(0, end_of_object).find("endstream", *start);
  if (end == std::string_view::npos) end = end_of_object;
  // Neither keyword was found: everything up to the end is data, a final line end included.
  if (end == source.size()) return Span{*start, end};
  // One line end belongs to the keyword; what stands before it is data.
  if (end > *start && source[end - 1] == '\n') --end;
  if (end > *start && source[end - 1] == '\r') --end;
  return Span{*start, end};
}

std::optional<std::vector<StreamFilter>> read_filters(
    const Dictionary& dictionary, const std::function<Object(const Object&)>& resolve) {
  const auto value_of = [&](const Dictionary& holder, std::string_view key) {
    const Object* value = holder.get(key);
    return value ? resolve(*value) : Object();
  };
  const Object names = value_of(dictionary, "Filter");
  const Object parameters =
      value_of(dictionary, dictionary.get("DecodeParms") ? "DecodeParms" : "DP");
  std::vector<StreamFilter> filters;
  const auto add = [&](const Object& name, const Object& settings) {
    if (!name.name()) return false;
    StreamFilter filter{.name = decode_name(*name.name())};
    if (const Dictionary* entries = settings.dictionary()) {
      // A missing or non-numeric entry leaves the default. The limits keep the cast defined: 1e30
      // becomes 1000000000.
      const auto read = [&](std::string_view key, int64_t& number) {
        if (auto value = value_of(*entries, key).number())
          number = static_cast<int64_t>(std::clamp(*value, -1e9, 1e9));
      };
      read("Predictor", filter.predictor);
      read("Columns", filter.columns);
      read("Colors", filter.colors);
      read("BitsPerComponent", filter.bits_per_component);
      read("EarlyChange", filter.early_change);
    }
    filters.push_back(std::move(filter));
    return true;
  };

  // No filter is a valid, empty answer; nullopt means that an entry was not a name.
  if (names.is_null()) return filters;
  if (const auto* list = names.array()) {
    for (size_t i = 0; i < list->size(); ++i) {
      const auto* settings = parameters.array();
      // Parameters belong to filters by position. With two filters and a list of one entry, the
      // second filter keeps the defaults.
      const bool has_own = settings && i < settings->size();
      // A single dictionary beside a list with one filter is common.
      const Object own = has_own             ? resolve((*settings)[i].value)
                         : list->size() == 1 ? parameters
                                             : Object();
      if (!add(resolve((*list)[i].value), own)) return std::nullopt;
    }
    return filters;
  }
  // A lone name may stand beside a list of parameters; the first entry is then its own.
  const auto* settings = parameters.array();
  if (!add(names, settings && !settings->empty() ? resolve(settings->front().value) : parameters))
    return std::nullopt;
  return filters;
}

}  // namespace pdf_editor::pdf
