#include "pdf_engine/pdf/xref.h"

#include <algorithm>
#include <unordered_set>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_extent.h"

namespace pdf_editor::pdf::xref {
namespace {

using parse::Cursor;
using Kind = XrefEntry::Kind;

constexpr size_t most_sections = 1024;

struct Section {
  Dictionary trailer;
  bool is_stream = false;
};

ReadError damaged(std::string_view problem, uint64_t offset) {
  return {ReadError::Kind::Damaged, problem, 0, offset};
}

class SectionReader {
 public:
  SectionReader(std::string_view data, uint64_t header_offset, XrefTable& table)
      : data_(data), header_offset_(header_offset), table_(table) {}

  Result<Section, ReadError> read(uint64_t offset) {
    Cursor cursor{data_, offset};
    parse::skip_space(cursor);
    if (!cursor.rest().starts_with("xref")) return read_stream(offset);
    cursor.position += 4;
    return read_table(cursor);
  }

 private:
  Result<Section, ReadError> read_table(Cursor cursor) {
    std::vector<uint32_t> freed;
    while (true) {
      parse::skip_space(cursor);
      if (cursor.rest().starts_with("trailer")) break;
      const uint64_t offset = cursor.position;
      const auto first = parse::read_unsigned(cursor);
      const auto count = parse::read_unsigned(cursor);
      if (!first || !count || *first > UINT32_MAX || *count > UINT32_MAX)
        return Err(damaged("the cross-reference table cannot be read", offset));
      for (uint64_t number = *first; number < *first + *count; ++number) {
        const uint64_t line = cursor.position;
        const auto place = parse::read_unsigned(cursor);
        const auto generation = parse::read_unsigned(cursor);
        parse::skip_space(cursor);
        const std::string_view kind = parse::read_token(cursor);
        if (!place || !generation || (kind != "n" && kind != "f"))
          return Err(damaged("the cross-reference table cannot be read", line));
        // Only object 0 looks like that: some writers count from 1, and all numbers are wrong.
        if (number == 1 && *first == 1 && kind == "f" && *place == 0 && *generation == 65535)
          return Err(damaged("the cross-reference table begins with the wrong number", line));
        if (number > XrefTable::highest_number) continue;
        // Offset 0 is the header: some writers mark free objects like that.
        if (kind == "f" || *place == 0)
          freed.push_back(static_cast<uint32_t>(number));
        else
          add_in_use(static_cast<uint32_t>(number), *place, *generation);
      }
    }
    cursor.position += 7;
    auto trailer = parse::parse_value(cursor);
    const Dictionary* dictionary = trailer ? trailer->value.dictionary() : nullptr;
    if (!dictionary) return Err(damaged("the trailer cannot be read", cursor.position));

    // A hybrid file: new readers find in the stream what the table calls free.
    if (const Object* stream = dictionary->get("XRefStm"); stream && stream->integer()) {
      const int64_t offset = *stream->integer();
      if (offset < 0) return Err(damaged("/XRefStm points outside the file", cursor.position));
      TRY(read_stream(static_cast<uint64_t>(offset) + header_offset_));
    }
    for (const uint32_t number : freed) table_.add(number, {.kind = Kind::Free});
    return Section{*dictionary, false};
  }

  Result<Section, ReadError> read_stream(uint64_t offset) {
    if (offset >= data_.size()) return Err(damaged("a section lies outside the file", offset));
    Cursor cursor{data_, offset};
    const auto id = parse::read_object_header(cursor);
    auto value = id ? parse::parse_damaged_value(cursor) : std::nullopt;
    const Dictionary* dictionary = value ? value->value.dictionary() : nullptr;
    const Object* type = dictionary ? dictionary->get("Type") : nullptr;
    if (!type || !type->is_name("XRef"))
      return Err(damaged("there is no cross-reference section", offset));

    const Object* length = dictionary->get("Length");
    const auto body =
        find_stream_data(data_, value->span.end, length ? length->integer() : std::nullopt);
    const auto filters = read_filters(*dictionary, [](const Object& object) { return object; });
    if (!body || !filters) return Err(damaged("the cross-reference stream is damaged", offset));
    auto rows = undo_filters(data_.substr(body->start, body->size()), *filters);
    if (!rows) return Err(damaged("the cross-reference stream cannot be unpacked", offset));
    if (!read_rows(*dictionary, rows->data))
      return Err(damaged("the cross-reference stream makes no sense", offset));
    return Section{*dictionary, true};
  }

  static std::optional<std::vector<uint64_t>> numbers_of(const Object* value) {
    if (!value || !value->array()) return std::nullopt;
    std::vector<uint64_t> numbers;
    for (const Spanned& element : *value->array()) {
      const auto number = element.value.integer();
      if (!number || *number < 0 || *number > UINT32_MAX) return std::nullopt;
      numbers.push_back(static_cast<uint64_t>(*number));
    }
    return numbers;
  }

  bool read_rows(const Dictionary& dictionary, std::string_view rows) {
    const auto widths = numbers_of(dictionary.get("W"));
    if (!widths || widths->size() < 3) return false;
    uint64_t row_width = 0;
    for (const uint64_t width : *widths) {
      if (width > 8) return false;
      row_width += width;
    }
    if (row_width == 0) return true;
    std::vector<uint64_t> index = {0, rows.size() / row_width};
    if (dictionary.get("Index")) {
      const auto listed = numbers_of(dictionary.get("Index"));
      if (!listed || listed->size() % 2 != 0) return false;
      index = *listed;
    }
    const auto field = [&](size_t start, uint64_t width) {
      uint64_t value = 0;
      for (uint64_t i = 0; i < width; ++i)
        value = value << 8 | static_cast<uint8_t>(rows[start + i]);
      return value;
    };
    size_t position = 0;
    for (size_t pair = 0; pair < index.size(); pair += 2) {
      for (uint64_t number = index[pair]; number < index[pair] + index[pair + 1]; ++number) {
        // Writers are known to promise more rows than they write.
        if (position + row_width > rows.size()) return position > 0;
        const uint64_t type = (*widths)[0] == 0 ? 1 : field(position, (*widths)[0]);
        const uint64_t second = field(position + (*widths)[0], (*widths)[1]);
        const uint64_t third = field(position + (*widths)[0] + (*widths)[1], (*widths)[2]);
        position += row_width;
        if (number > XrefTable::highest_number) continue;
        const auto id = static_cast<uint32_t>(number);
        if (type == 0)
          table_.add(id, {.kind = Kind::Free});
        else if (type == 1)
          add_in_use(id, second, third);
        else if (type == 2 && second <= XrefTable::highest_number)
          table_.add(id, {.kind = Kind::Compressed, .stream = static_cast<uint32_t>(second)});
      }
    }
    return true;
  }

  void add_in_use(uint32_t number, uint64_t offset, uint64_t generation) {
    table_.add(number, {.kind = Kind::InUse,
                        .generation = static_cast<uint16_t>(generation > 65535 ? 0 : generation),
                        .offset = offset + header_offset_});
  }

  std::string_view data_;
  uint64_t header_offset_;
  XrefTable& table_;
};

/// The number behind the last "startxref".
std::optional<uint64_t> find_startxref(std::string_view data) {
  constexpr size_t window = 2048;
  const size_t start = data.size() > window ? data.size() - window : 0;
  const size_t keyword = data.substr(start).rfind("startxref");
  if (keyword == std::string_view::npos) return std::nullopt;
  Cursor cursor{data, start + keyword + 9};
  return parse::read_unsigned(cursor);
}

}  // namespace

void XrefTable::replace(uint32_t number, XrefEntry entry) {
  if (number > highest_number) return;
  if (number >= entries_.size()) {
    if (number >= entries_.capacity())
      entries_.reserve(std::max<size_t>(number + 1, entries_.capacity() * 2));
    entries_.resize(number + 1);
  }
  entries_[number] = entry;
}

Result<Xref, ReadError> read_xref(const SourceBytes& data, uint64_t header_offset) {
  const auto startxref = find_startxref(data);
  if (!startxref) return Err(damaged("there is no \"startxref\"", data.size()));

  Xref xref{.trailer_source = data, .startxref = *startxref};
  SectionReader sections(data, header_offset, xref.table);
  std::unordered_set<uint64_t> visited;
  uint64_t offset = *startxref;
  while (true) {
    if (offset >= data.size()) return Err(damaged("a section lies outside the file", offset));
    if (!visited.insert(offset).second || visited.size() > most_sections)
      return Err(damaged("the cross-reference sections go in a circle", offset));
    Section section = TRY(sections.read(offset + header_offset));
    const Object* previous = section.trailer.get("Prev");
    const auto next = previous ? previous->integer() : std::nullopt;
    if (previous && (!next || *next < 0)) return Err(damaged("/Prev is not an offset", offset));
    if (visited.size() == 1) {
      xref.trailer = std::move(section.trailer);
      xref.newest_is_stream = section.is_stream;
    }
    // Some writers put 0 into the oldest section.
    xref.sections = visited.size();
    if (!next || *next == 0) return xref;
    offset = static_cast<uint64_t>(*next);
  }
}

}  // namespace pdf_editor::pdf::xref
