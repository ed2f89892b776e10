#include <algorithm>
#include <array>

#include "foundation/ascii.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_extent.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/pdf/xref.h"

namespace pdf_editor::pdf::xref {
using foundation::is_digit;

namespace {

using parse::Cursor;

struct Header {
  Reference id;
  uint64_t start;
};

/// "12 0 " in front of the "obj" at `keyword`.
std::optional<Header> header_before(std::string_view data, size_t keyword) {
  size_t position = keyword;
  const auto number_before = [&](uint64_t highest) -> std::optional<uint64_t> {
    const size_t end_of_space = position;
    while (position > 0 && parse::is_space(data[position - 1])) --position;
    if (position == end_of_space) return std::nullopt;
    const size_t end = position;
    while (position > 0 && end - position < 10 && is_digit(data[position - 1])) --position;
    Cursor cursor{data.substr(0, end), position};
    const auto number = parse::read_unsigned(cursor);
    return number && *number <= highest ? number : std::nullopt;
  };
  const auto generation = number_before(65535);
  if (!generation) return std::nullopt;
  const auto number = number_before(XrefTable::highest_number);
  if (!number) return std::nullopt;
  return Header{{static_cast<uint32_t>(*number), static_cast<uint16_t>(*generation)}, position};
}

class Search {
 public:
  explicit Search(const SourceBytes& data) : source_(data), data_(data) {}

  FoundObjects run() {
    size_t position = 0;
    size_t object = data_.find("obj");
    size_t trailer = data_.find("trailer");
    while (object != std::string_view::npos || trailer != std::string_view::npos) {
      position = object < trailer ? visit_object(object) : visit_trailer(trailer);
      if (object != std::string_view::npos && object < position)
        object = data_.find("obj", position);
      if (trailer != std::string_view::npos && trailer < position)
        trailer = data_.find("trailer", position);
    }
    write_trailer();
    return std::move(found_);
  }

 private:
  /// Notes the object whose "obj" stands at `keyword`; returns where to go on.
  size_t visit_object(size_t keyword) {
    const size_t next = keyword + 3;
    const auto header = header_before(data_, keyword);
    if (!header) return next;
    found_.xref.table.replace(header->id.number, {.kind = XrefEntry::Kind::InUse,
                                                  .generation = header->id.generation,
                                                  .offset = header->start});
    // Looking no further than the next object keeps a damaged file from being read over and over.
    const size_t end = std::min(data_.find("obj", next), data_.size());
    Cursor cursor{data_.substr(0, end), next};
    const auto value = parse::parse_damaged_value(cursor);
    if (value) note_references(value->value);
    const Dictionary* dictionary = value ? value->value.dictionary() : nullptr;
    if (!dictionary) return next;
    const Object* type = dictionary->get("Type");
    if (type && type->is_name("Catalog")) found_.catalog = header->id;
    if (!stream_follows(data_, value->span.end)) return value->span.end;
    if (type && type->is_name("ObjStm")) found_.object_streams.push_back(header->id);
    if (type && type->is_name("XRef")) trailers_.push_back(*dictionary);
    // What lies inside a stream is data, even when it looks like an object.
    const Object* length = dictionary->get("Length");
    const auto body =
        find_exact_stream_data(data_, value->span.end, length ? length->integer() : std::nullopt);
    return body ? body->end : value->span.end;
  }

  /// Where the end of a file is missing, others still refer to what stood there. A new object under
  /// such a number would be taken for a page or a font.
  void note_references(const Object& value) {
    constexpr uint32_t highest_likely = XrefTable::highest_number / 2;
    references_.clear();
    value.collect_references(references_);
    for (const Reference& id : references_)
      if (id.number < highest_likely) end_ = std::max(end_, id.number + 1);
  }

  size_t visit_trailer(size_t keyword) {
    const size_t end = std::min(data_.find("trailer", keyword + 7), data_.size());
    Cursor cursor{data_.substr(0, end), keyword + 7, parse::Syntax::Forgiving};
    auto value = parse::parse_value(cursor);
    if (!value || !value->value.dictionary()) return keyword + 7;
    trailers_.push_back(*value->value.dictionary());
    return std::max<size_t>(value->span.end, keyword + 7);
  }

  /// One trailer of what the newest sections say.
  void write_trailer() {
    std::string text = "<< /Size " + std::to_string(std::max(end_, found_.xref.table.end()));
    for (const std::string_view key : {"Root", "Encrypt", "Info", "ID"}) {
      const DictEntry* entry = nullptr;
      for (size_t i = trailers_.size(); i > 0 && !entry; --i) {
        entry = trailers_[i - 1].find(key);
        if (entry && key == "Root" && !entry->value.reference()) entry = nullptr;
      }
      if (entry) text += " " + std::string(source_.text(entry->entry_span()));
    }
    set_trailer(found_.xref, text + " >>");
  }

  SourceBytes source_;
  std::string_view data_;
  FoundObjects found_;
  std::vector<Dictionary> trailers_;
  std::vector<Reference> references_;
  uint32_t end_ = 0;  ///< one above the highest number that is referred to
};

}  // namespace

void set_trailer(Xref& xref, std::string text) {
  xref.trailer_source = SourceBytes::own(std::move(text));
  Cursor cursor{xref.trailer_source, 0, parse::Syntax::Forgiving};
  const auto value = parse::parse_value(cursor);
  xref.trailer = *value->value.dictionary();
}

FoundObjects search_objects(const SourceBytes& data) {
  return Search(data).run();
}

}  // namespace pdf_editor::pdf::xref
