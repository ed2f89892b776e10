/*
 * Turns parts of a document's catalog into text. One function writes the entries that are carried
 * over, passing destinations through the importer; the other condenses OutputIntents into a string
 * for comparison. Without a catalog both return an empty string.
 */
#include "pdf_engine/joining/catalog.h"

#include <fmt/format.h>

#include "foundation/hash.h"
#include "pdf_engine/joining/form.h"

namespace pdf_editor::joining {

using pdf::DictEntry;
using pdf::Object;

std::string catalog_entries(Importer& importer, Holder holder) {
  const pdf::Reader& reader = importer.reader();
  const auto catalog = reader.catalog();
  if (!catalog) return "";
  std::string text;
  // A value that comes out as null drops its key altogether.
  const auto add = [&](std::string_view key, const std::string& value) {
    if (value != "null") fmt::format_to(std::back_inserter(text), "/{} {}", key, value);
  };
  for (const char* key : {"AA", "URI", "Lang", "Metadata", "PageMode", "PageLayout", "Extensions",
                          "OCProperties", "OutputIntents", "ViewerPreferences"})
    if (const Object* value = catalog->dictionary()->get(key))
      add(key, importer.write(*value, holder));

  const Object opening = reader.resolve(*catalog->dictionary(), "OpenAction");
  // An array is a destination and is dropped when the importer has none for it; a dictionary is an
  // action and is written as it is.
  if (opening.array())
    add("OpenAction", importer.destination(opening).value_or("null"));
  else if (opening.dictionary())
    add("OpenAction", importer.write(opening, holder));

  const Object places = reader.resolve(*catalog->dictionary(), "Dests");
  std::string kept;
  // Places are dropped one by one when the importer gives no destination, and Dests itself when
  // none is left.
  if (places.dictionary())
    for (const DictEntry& place : places.dictionary()->entries)
      if (const auto target = importer.destination(place.value))
        fmt::format_to(std::back_inserter(kept), "/{} {}", place.key, *target);
  if (!kept.empty()) add("Dests", "<<" + kept + ">>");
  return text;
}

std::string output_intents_key(const pdf::Reader& reader) {
  const auto catalog = reader.catalog();
  const Object intents =
      catalog ? reader.resolve(*catalog->dictionary(), "OutputIntents") : Object();
  std::string key;
  if (!intents.array()) return key;
  for (const pdf::Spanned& element : *intents.array()) {
    const auto intent = reader.resolve_dictionary(element.value);
    if (!intent) continue;
    // Streams count by a hash of their data, not by their object number: the same profile as
    // object 12 in one file and 40 in another gives the same key. Other values count by their
    // expanded text. The order of intents and entries matters.
    for (const DictEntry& entry : intent->entries) {
      key += entry.key + " ";
      const pdf::Reference* id = entry.value.reference();
      const auto profile = id ? reader.get_object(*id) : Err(pdf::ReadError{});
      const auto data = profile ? reader.stream_data(*profile) : Err(pdf::ReadError{});
      key += data ? fmt::format("{} ", foundation::quick_hash(*data))
                  : expanded_text(reader, entry.value);
    }
  }
  return key;
}

}  // namespace pdf_editor::joining
