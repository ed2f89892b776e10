/*
 * Turns stream dictionaries nested inside a malformed object into objects of their own. A
 * recursive test tells whether an object needs this. The split then works on a copy of the
 * object's value, replaces each nested stream by a new reference, and rebuilds the text of the
 * holder from the changed value.
 */
#include "pdf_engine/pdf/inner_streams.h"

#include <algorithm>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf {
namespace {

bool holds_streams(const Object& value) {
  if (const std::vector<Spanned>* elements = value.array())
    return std::ranges::any_of(*elements,
                               [](const Spanned& it) { return holds_streams(it.value); });
  // An inner stream answers at once; otherwise the entries are searched, at whatever depth.
  const Dictionary* dictionary = value.dictionary();
  return dictionary && (dictionary->is_inner_stream ||
                        std::ranges::any_of(dictionary->entries, [](const DictEntry& it) {
                          return holds_streams(it.value);
                        }));
}

class Separation {
 public:
  Separation(const Reader& reader, const FetchedObject& holder,
             const std::function<Reference()>& new_object)
      : reader_(reader), holder_(holder), new_object_(new_object) {}

  // Children go first, so when a stream is written out, the streams inside it are references
  // already and its own text holds no nested data.
  void take_out_of(Object& value) {
    if (auto* array = std::get_if<Object::Array>(&value.value()))
      for (Spanned& element : array->elements) take_out_of(element.value);
    auto* dictionary = std::get_if<Dictionary>(&value.value());
    if (!dictionary) return;
    for (DictEntry& entry : dictionary->entries) take_out_of(entry.value);
    if (dictionary->is_inner_stream) value = Object(add(value));
  }

  std::vector<FetchedObject> streams;

 private:
  Reference add(const Object& value) {
    FetchedObject stream{.id = holder_.id,
                         .value = value,
                         .span = value.dictionary()->span(),
                         .source = holder_.source,
                         .is_stream = true,
                         .malformed = true};
    // The data must be read while the span and source still describe the old file; the steps below
    // replace both. Unreadable data becomes an empty stream with /Length 0.
    const auto data = reader_.raw_stream(stream);
    const std::string_view bytes = data ? data->view() : std::string_view();
    stream = *edit::mend(stream);
    std::string text = edit::replace_entries(stream.source, *stream.dictionary(),
                                             {{"Length", std::to_string(bytes.size())}});
    // The span covers the dictionary alone, so it is taken before the data is appended.
    stream.span = {0, text.size()};
    text.append("\nstream\n").append(bytes).append("\nendstream");
    stream.source = SourceBytes::own(std::move(text));
    // Parsed again because the entries' positions must fit the new text, not the holder's source.
    parse::Cursor cursor{stream.source};
    stream.value = parse::parse_value(cursor)->value;
    stream.id = new_object_();
    stream.in_object_stream = true;
    streams.push_back(std::move(stream));
    return streams.back().id;
  }

  const Reader& reader_;
  const FetchedObject& holder_;
  const std::function<Reference()>& new_object_;
};

}  // namespace

bool holds_streams(const FetchedObject& object) {
  // Only a malformed object can hold such streams, so others skip the walk.
  return object.malformed && holds_streams(object.value);
}

SeparateObjects separate_streams(const Reader& reader, FetchedObject object,
                                 const std::function<Reference()>& new_object) {
  // A copy, since the separation reads the holder's id and source while the tree changes.
  Object value = object.value;
  Separation separation(reader, object, new_object);
  separation.take_out_of(value);
  object.value = std::move(value);
  FetchedObject mended = *edit::mend(object);
  mended.in_object_stream = true;  // its strings are in the clear, too
  return {std::move(mended), std::move(separation.streams)};
}

}  // namespace pdf_editor::pdf
