/*
 * Builds a new file from the readable pages of a damaged one and counts what is gone. repair_file
 * opens the file, lists its readable pages, counts those that lack something, and joins them all
 * under the protection that the file already has. A page is incomplete when its resources lead to
 * an object that cannot be loaded, or when one of its content streams is missing, cut off or
 * damaged. One LostParts serves all pages of a count, so a font that many pages share is looked up
 * once.
 */
#include "pdf_engine/joining/repair_file.h"

#include <algorithm>
#include <map>

#include "pdf_engine/pdf/protection.h"

namespace pdf_editor::joining {

using engine::EngineError;

namespace {

/// Looks for fonts, pictures and their parts that the file only names.
class LostParts {
 public:
  explicit LostParts(const pdf::Reader& reader) : reader_(reader) {}

  /// Among all that `value` leads to.
  bool are_in(const pdf::Object& value) {
    // Counts references in a row. Where each part is an object of its own: resources 1, font list
    // 2, font 3, descendant font 4, descriptor 5, program 6. What lies deeper counts as present.
    constexpr int deepest = 6;  // a font's program, below the font's parts
    return find(value, deepest);
  }

 private:
  bool find(const pdf::Object& value, int levels) {
    std::vector<pdf::Reference> ids;
    value.collect_references(ids);
    return levels > 0 && std::ranges::any_of(ids, [&](pdf::Reference id) {
             // Entered as present before the object is read: a part that refers back to its owner
             // finds this entry and ends the search instead of going round forever.
             const auto [known, is_new] = lost_.emplace(id, false);
             if (!is_new) return known->second;
             const auto object = reader_.get_object(id);
             const bool is_lost = !object || find(object->value, levels - 1);
             return lost_[id] = is_lost;
           });
  }

  const pdf::Reader& reader_;
  std::map<pdf::Reference, bool> lost_;
};

/// What a page draws is missing, damaged, or goes on behind the end of the file.
bool is_incomplete(const pdf::Reader& reader, const pdf::PageEntry& entry, LostParts& lost) {
  const auto page = reader.get_object(entry.page);
  const pdf::Object* resources =
      page && page->dictionary() ? page->dictionary()->get("Resources") : nullptr;
  if (resources && lost.are_in(*resources)) return true;
  const pdf::Object* content =
      page && page->dictionary() ? page->dictionary()->get("Contents") : nullptr;
  if (!content) return false;
  std::vector<pdf::Reference> streams;
  if (auto listed = pdf::references_of(reader, *content))
    streams = std::move(*listed);
  else if (content->reference())
    streams.push_back(*content->reference());
  return std::ranges::any_of(streams, [&](pdf::Reference id) {
    const auto stream = reader.get_object(id);
    if (!stream || !stream->is_stream) return true;
    const auto span = reader.stream_span(*stream);
    const auto data = reader.decode_stream(*stream);
    // In a whole file "endstream" follows the data, so data that reaches the very last byte was
    // cut off.
    return !span || span->end == stream->source.size() || !data || data->damaged;
  });
}

}  // namespace

size_t count_incomplete(const InputFile& file) {
  if (!file.reader.was_repaired()) return 0;
  LostParts lost(file.reader);
  return static_cast<size_t>(std::ranges::count_if(file.readable_pages(), [&](uint32_t page) {
    return is_incomplete(file.reader, file.tree.pages[page], lost);
  }));
}

Result<RepairedFile, EngineError> repair_file(std::string name, pdf::SourceBytes bytes,
                                              std::string password) {
  const auto file = TRY(InputFile::open(std::move(name), std::move(bytes), std::move(password)));
  RepairedFile repaired;
  std::vector<PageChoice> pages;
  for (const uint32_t page : file.readable_pages()) pages.push_back({0, page});
  // Of 10 pages with 8 readable, 2 are lost. Incomplete pages are not among them: they still go
  // into the new file.
  repaired.lost = file.page_count() - pages.size();
  repaired.incomplete = count_incomplete(file);
  // Without its protection everybody could read what was meant for few.
  const auto protection = security::existing_protection(file.reader);
  if (!protection) return Err(EngineError::failed(protection.error().message()));
  repaired.pages = pages.size();
  // The encryptor is only borrowed from `protection`, which therefore has to outlive this call.
  repaired.pdf = TRY(join_pages({&file, 1}, pages, {.primary = 0, .encryptor = protection->get()}))
                     .to_string();
  return repaired;
}

}  // namespace pdf_editor::joining
