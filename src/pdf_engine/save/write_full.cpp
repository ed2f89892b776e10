#include "pdf_engine/save/write_full.h"

#include <fmt/format.h>

#include <unordered_map>

#include "foundation/hash.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::save {

namespace {

/// Compressing less than this costs more than it saves.
constexpr size_t worth_compressing = 64;

using Duplicates = std::unordered_map<Reference, Reference>;

struct Kept {
  Reference id;
  std::string text;  ///< of a stream: its dictionary
  std::optional<SourceBytes> data;
};

bool is_metadata(const Dictionary& dictionary) {
  const Object* type = dictionary.get("Type");
  return type && type->is_name("Metadata");
}

std::optional<NewStream> compress(const FetchedObject& stream, const SourceBytes& data) {
  const Dictionary& dictionary = *stream.dictionary();
  if (dictionary.find("Filter") || dictionary.find("DecodeParms") ||
      data.size() < worth_compressing || is_metadata(dictionary))
    return std::nullopt;
  std::string packed = deflate(data);
  if (packed.size() >= data.size()) return std::nullopt;
  return NewStream{edit::replace_entries(
                       stream.source, dictionary,
                       {{"Filter", "/FlateDecode"}, {"Length", std::to_string(packed.size())}}),
                   SourceBytes::own(std::move(packed))};
}

/// Finds streams that are equal byte for byte.
class StreamsOnce {
 public:
  /// The earlier stream that `stream` repeats, or nothing: then it is remembered.
  std::optional<Reference> find_or_add(const std::vector<Kept>& all, const Kept& stream) {
    const uint64_t hash = foundation::quick_hash(*stream.data, foundation::quick_hash(stream.text));
    const auto [first, last] = known_.equal_range(hash);
    for (auto entry = first; entry != last; ++entry) {
      const Kept& earlier = all[entry->second];
      if (earlier.text == stream.text && earlier.data->view() == stream.data->view())
        return earlier.id;
    }
    known_.emplace(hash, all.size());
    return std::nullopt;
  }

 private:
  std::unordered_multimap<uint64_t, size_t> known_;  // hash to index among the kept objects
};

void redirect(const Object& value, Span span, const Duplicates& duplicates,
              std::vector<edit::ByteEdit>& edits) {
  if (const Reference* reference = value.reference()) {
    if (const auto kept = duplicates.find(*reference); kept != duplicates.end())
      edits.push_back({span.start, span.end, write::write_reference(kept->second)});
  } else if (const std::vector<Spanned>* elements = value.array()) {
    for (const Spanned& element : *elements)
      redirect(element.value, element.span, duplicates, edits);
  } else if (const Dictionary* dictionary = value.dictionary()) {
    for (const DictEntry& entry : dictionary->entries)
      redirect(entry.value, entry.value_span(), duplicates, edits);
  }
}

/// The text with every reference to a duplicate leading to the stream that was kept.
std::string redirect(const std::string& text, const Duplicates& duplicates) {
  parse::Cursor cursor{text};
  const auto value = duplicates.empty() ? std::nullopt : parse::parse_value(cursor);
  if (!value) return text;
  std::vector<edit::ByteEdit> edits;
  redirect(value->value, value->span, duplicates, edits);
  return edit::apply_edits(std::move(edits), text, {0, text.size()}).value();
}

Result<Kept, RewriteError> keep(const Reader& reader, const FetchedObject& original,
                                const ShrinkStream& shrink) {
  const std::optional<FetchedObject> mended = edit::mend(original);
  const FetchedObject& object = mended ? *mended : original;
  if (!object.is_stream) return Kept{object.id, std::string(object.text()), std::nullopt};
  const auto data = reader.raw_stream(original);
  if (!data) return Err(unreadable_because(data.error()));
  std::optional<NewStream> smaller = shrink ? shrink(original) : std::nullopt;
  if (!smaller) smaller = compress(object, *data);
  if (smaller) return Kept{object.id, std::move(smaller->dictionary), std::move(smaller->data)};
  std::vector<edit::ByteEdit> edits;
  edit::set_stream_length(*object.dictionary(), data->size(), edits);
  return Kept{object.id, edit::apply_edits(std::move(edits), object.source, object.span).value(),
              *data};
}

}  // namespace

Result<ByteChain, RewriteError> write_full(const Reader& reader, const ShrinkStream& shrink) {
  if (reader.is_encrypted()) return Err(RewriteError{"the file is still encrypted", {}});
  const auto catalog = reader.catalog();
  if (!catalog) return Err(unreadable_because(catalog.error()));

  std::vector<Kept> objects;
  StreamsOnce streams;
  Duplicates duplicates;
  TRY(visit_reachable_objects(
      reader, [&](const FetchedObject& object) -> Result<void, RewriteError> {
        Kept kept = TRY(keep(reader, object, shrink));
        const bool may_repeat = kept.data && !is_metadata(*object.dictionary());
        if (const auto earlier = may_repeat ? streams.find_or_add(objects, kept) : std::nullopt)
          duplicates.emplace(kept.id, *earlier);
        else
          objects.push_back(std::move(kept));
        return {};
      }));

  ObjectSink sink(header_version(reader, "1.0"));
  for (const Kept& object : objects) {
    const std::string text = redirect(object.text, duplicates);
    if (object.data)
      sink.write_stream(object.id, text, *object.data);
    else
      sink.write_object(object.id, text);
  }
  const DictEntry* id = reader.trailer().find("ID");
  const Object* info = reader.trailer().get("Info");
  return std::move(sink).finish(
      catalog->id, info && info->reference() ? std::optional(*info->reference()) : std::nullopt,
      id ? " /ID " + edit::value_text(reader.trailer_source(), *id) : "");
}

}  // namespace pdf_editor::pdf::save
