/*
 * Collects the objects that can be reached as short texts, packs their streams in parallel, and
 * then works on the texts alone until they go to an `ObjectSink`. A stream's place in the list is
 * reserved while reading and filled by the packing. After that the order counts: keys are renamed
 * while each stream still has its old number, equal streams are merged until none are left, and
 * only then are gaps in the numbering closed. The trailer's references are translated at the end
 * with the same map as the texts.
 */
#include "pdf_engine/save/write_full.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "foundation/hash.h"
#include "foundation/parallel.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/short_text.h"

namespace pdf_editor::pdf::save {

namespace {

using NewNumbers = std::unordered_map<Reference, Reference>;

// One object of the new file. `data` decides how it is written: with it as a stream, without it as
// a plain value.
struct Kept {
  Reference id;
  std::string text;  ///< of a stream: its dictionary
  std::optional<SourceBytes> data;
  std::optional<NewStream::NewKey> new_key = {};
};

struct Waiting {
  // An index and not a pointer, because the list of kept objects still grows while streams are
  // collected.
  size_t index;  ///< among the kept objects
  StoredStream stream;
  StreamWork work;
};

/// Keeps large pictures from being unpacked all at once.
class Room {
 public:
  /// Waits until there is room for so many bytes, which are taken as long as the answer lives.
  std::shared_ptr<void> take(uint64_t bytes) {
    std::unique_lock lock(mutex_);
    // Work that needs more than the whole limit would wait forever by the sum alone; it may start
    // once nothing else is taken, and then runs by itself.
    freed_.wait(lock, [&] { return taken_ == 0 || taken_ + bytes <= most; });
    taken_ += bytes;
    // The pointer owns nothing: its deleter gives the bytes back, so the `Room` must outlive it.
    // All waiting threads are woken, as each needs a different amount and a smaller one may fit
    // where another does not.
    return {this, [bytes](Room* room) {
              std::lock_guard lock(room->mutex_);
              room->taken_ -= bytes;
              room->freed_.notify_all();
            }};
  }

 private:
  static constexpr uint64_t most = 512 << 20;
  std::mutex mutex_;
  std::condition_variable freed_;
  uint64_t taken_ = 0;
};

/// About as many bytes as work on the stream takes.
uint64_t room_for(const StoredStream& stream) {
  const Dictionary& dictionary = *stream.dictionary.dictionary();
  const auto side = [&](std::string_view key) {
    const Object* value = dictionary.get(key);
    return static_cast<uint64_t>(
        std::clamp<int64_t>(value ? value->integer().value_or(0) : 0, 0, 1 << 16));
  };
  // A picture of 4000 x 3000 in 2,000,000 bytes counts as 96,000,000 + 8,000,000 = 104,000,000, so
  // five of them fit under the limit of 536,870,912 together. The sides are clamped to 65,536,
  // which keeps the product far from overflowing; without sides only the data counts.
  return 8 * side("Width") * side("Height") + 4 * stream.data.size();
}

/// `find` says what changes in the text of each object.
template <class Find>
void edit_texts(std::vector<Kept>& objects, const Find& find) {
  // Each turn changes its own text only, so `find` may read what is shared but must not change it.
  for_each_parallel(objects.size(), [&](size_t i) {
    std::string& text = objects[i].text;
    // Parsed afresh in each call, because the edits are positions in the text as it is now, and
    // earlier edits have moved them. A text that cannot be parsed stays unchanged.
    parse::Cursor cursor{text};
    const auto value = parse::parse_value(cursor);
    if (!value) return;
    std::vector<edit::ByteEdit> edits;
    find(*value, edits);
    if (!edits.empty()) text = edit::apply_edits(std::move(edits), text, {0, text.size()}).value();
  });
}

void pack(Waiting& waiting, Kept& kept) {
  const StoredStream& stream = waiting.stream;
  // Three attempts in turn: the planned work, packing without loss, and at last the data as they
  // are, with no entry changed but the length.
  std::optional<NewStream> smaller = waiting.work ? waiting.work(stream) : std::nullopt;
  if (!smaller) smaller = pack_anew(stream);
  if (!smaller) smaller = NewStream{{}, stream.data};
  // The length comes last, when the data are final. It replaces whatever the old dictionary had,
  // also a reference to a number elsewhere.
  smaller->entries.push_back({"Length", std::to_string(smaller->data.size())});
  kept.text = short_text(stream.dictionary, smaller->entries);
  kept.data = std::move(smaller->data);
  kept.new_key = smaller->new_key;
}

using NewKeys = std::unordered_map<Reference, NewStream::NewKey>;

void rename(const Object& value, const NewKeys& keys, std::vector<edit::ByteEdit>& edits) {
  if (const std::vector<Spanned>* elements = value.array()) {
    for (const Spanned& element : *elements) rename(element.value, keys, edits);
  } else if (const Dictionary* dictionary = value.dictionary()) {
    for (const DictEntry& entry : dictionary->entries) {
      // Goes into the value as well, since a dictionary inside another may hold such a reference
      // too.
      rename(entry.value, keys, edits);
      const Reference* to = entry.value.reference();
      const auto found = to ? keys.find(*to) : keys.end();
      // Both must agree, the stream and the key: the same stream under some other key keeps that
      // one. The edit begins behind the slash and covers just the name.
      if (found != keys.end() && entry.key == found->second.old_key)
        edits.push_back({entry.entry_start + 1, entry.entry_start + 1 + entry.key.size(),
                         std::string(found->second.new_key)});
    }
  }
}

/// Lets others refer to streams under their new keys.
void rename_keys(std::vector<Kept>& objects) {
  // The whole map is needed before any text is edited, as an object may refer to a stream that
  // comes later in the list.
  NewKeys keys;
  for (const Kept& object : objects)
    if (object.new_key) keys.emplace(object.id, *object.new_key);
  if (keys.empty()) return;
  edit_texts(objects, [&](const Spanned& value, std::vector<edit::ByteEdit>& edits) {
    rename(value.value, keys, edits);
  });
}

/// Takes out streams that repeat an earlier one byte for byte.
NewNumbers drop_duplicates(std::vector<Kept>& objects) {
  NewNumbers duplicates;
  // Points into `objects`, so nothing may be erased before the loop is done. Only first copies get
  // in here; a duplicate therefore leads straight to an object that stays, never to another
  // duplicate.
  std::unordered_multimap<uint64_t, const Kept*> known;
  for (Kept& object : objects) {
    // Metadata streams are not merged even when equal. The search counts on `short_text`, which
    // puts no blank between the two names.
    if (!object.data || object.text.find("/Type/Metadata") != std::string::npos) continue;
    // The hash covers dictionary and data, but only picks candidates: both are compared in full
    // below.
    const uint64_t hash = foundation::quick_hash(*object.data, foundation::quick_hash(object.text));
    const auto [first, last] = known.equal_range(hash);
    const auto earlier = std::find_if(first, last, [&](const auto& entry) {
      return entry.second->text == object.text && entry.second->data->view() == object.data->view();
    });
    if (earlier == last)
      known.emplace(hash, &object);
    else
      duplicates.emplace(object.id, earlier->second->id);
  }
  std::erase_if(objects, [&](const Kept& object) { return duplicates.contains(object.id); });
  return duplicates;
}

// What happens to a reference that the map does not list. After merging, the map holds only the
// objects taken out, so others stay; after renumbering it holds all that exist, so others lead
// nowhere.
enum class Unlisted { Stay, BecomeNull };

void redirect(const Object& value, Span span, const NewNumbers& numbers, Unlisted unlisted,
              std::vector<edit::ByteEdit>& edits) {
  // The edit replaces the whole "12 0 R", for which the span from the parser is needed: a
  // reference does not know its own place in the text.
  if (const Reference* reference = value.reference()) {
    if (const auto found = numbers.find(*reference); found != numbers.end())
      edits.push_back({span.start, span.end, write::write_reference(found->second)});
    else if (unlisted == Unlisted::BecomeNull)
      edits.push_back({span.start, span.end, "null"});
  } else if (const std::vector<Spanned>* elements = value.array()) {
    for (const Spanned& element : *elements)
      redirect(element.value, element.span, numbers, unlisted, edits);
  } else if (const Dictionary* dictionary = value.dictionary()) {
    for (const DictEntry& entry : dictionary->entries)
      redirect(entry.value, entry.value_span(), numbers, unlisted, edits);
  }
}

/// Lets the references in all objects lead to what `numbers` says.
void redirect(std::vector<Kept>& objects, const NewNumbers& numbers, Unlisted unlisted) {
  edit_texts(objects, [&](const Spanned& value, std::vector<edit::ByteEdit>& edits) {
    redirect(value.value, value.span, numbers, unlisted, edits);
  });
}

/// Each unused number costs a line of the cross-reference table: in files that were changed often,
/// or hold a few pages of a large one, more than the rest. Then the objects are counted anew, with
/// pages that are lost: those behind them keep their place.
NewNumbers close_gaps(std::vector<Kept>& objects, const std::vector<PageEntry>& pages) {
  constexpr uint64_t line = 20;
  uint64_t size = 0, last = 0;
  for (const Kept& object : objects) {
    size += object.text.size() + (object.data ? object.data->size() : 0) + line;
    last = std::max<uint64_t>(last, object.id.number);
  }
  NewNumbers numbers;
  // Renumbers only if the unused lines make up at least a hundredth of the size. With 50 objects
  // and 1050 as the highest number, 1000 lines cost 20,000 bytes, so a file of up to 2,000,000
  // bytes is counted anew. An empty map tells the caller that the numbers stayed.
  if ((last - std::min<uint64_t>(last, objects.size())) * line * 100 < size) return numbers;
  // Sorted first, so that the new numbers follow the order of the old ones. The right side is
  // evaluated before the entry is added: the first object gets 1, not 2.
  std::ranges::sort(objects, {}, &Kept::id);
  for (const Kept& object : objects)
    numbers[object.id] = {static_cast<uint32_t>(numbers.size() + 1), 0};
  // Pages without a kept object get numbers behind the others, though nothing is written under
  // them. Their references thus stay references and do not become null. `try_emplace` leaves the
  // pages that already have a number alone.
  for (const PageEntry& page : pages)
    if (page.page.number != 0)
      numbers.try_emplace(page.page, static_cast<uint32_t>(numbers.size() + 1), uint16_t{0});
  redirect(objects, numbers, Unlisted::BecomeNull);
  for (Kept& object : objects) object.id = numbers[object.id];
  return numbers;
}

/// Standards for archives and for print that build on version 1.4 forbid what came later: the file
/// must stay as simple as it is.
bool follows_old_standard(const Reader& reader) {
  const auto catalog = reader.catalog();
  // In doubt the answer is yes, here without a readable catalog and below when the metadata cannot
  // be unpacked: staying simple costs some bytes, but breaks no standard.
  if (!catalog || catalog->dictionary()->get("OutputIntents")) return true;
  const Object* metadata = catalog->dictionary()->get("Metadata");
  const Reference* id = metadata ? metadata->reference() : nullptr;
  if (!id) return false;
  const auto stream = reader.get_object(*id);
  if (!stream || !stream->is_stream) return false;
  const auto text = reader.stream_data(*stream);
  // "pdfaid" is the usual prefix of the entries by which a PDF/A file names its standard in its
  // metadata.
  return !text || text->view().find("pdfaid") != std::string_view::npos;
}

}  // namespace

Result<ByteChain, RewriteError> write_full(const Reader& reader, const PlanStream& plan,
                                           const JobControl& job) {
  if (reader.is_encrypted()) return Err(RewriteError{"the file is still encrypted", {}});
  const auto catalog = reader.catalog();
  if (!catalog) return Err(unreadable_because(catalog.error()));

  std::vector<Kept> objects;
  std::vector<Waiting> streams;
  FreeNumbers free = TRY(visit_reachable_objects(
      reader, [&](const FetchedObject& object) -> Result<void, RewriteError> {
        if (job.is_cancelled()) return Err(RewriteError{"the work was stopped", {}});
        if (!object.is_stream) {
          objects.push_back({object.id, short_text(object.value), std::nullopt});
          return {};
        }
        auto stream = StoredStream::read(reader, object);
        if (!stream) return Err(unreadable_because(stream.error()));
        // Must come before the object is added, as the size of the list is then the index that it
        // will get.
        streams.push_back({objects.size(), std::move(*stream), plan ? plan(object) : StreamWork()});
        objects.push_back({object.id});
        return {};
      }));

  // The large ones first: no core is left alone with the last of them.
  std::ranges::stable_sort(streams, std::greater(),
                           [](const Waiting& waiting) { return waiting.stream.data.size(); });
  std::atomic<size_t> packed = 0;
  Room room;
  for_each_parallel(streams.size(), [&](size_t i) {
    if (job.is_cancelled()) return;
    const auto taken = room.take(room_for(streams[i].stream));
    pack(streams[i], objects[streams[i].index]);
    // Frees what the work holds at once, while its room is still taken, and not only when all
    // streams are done.
    streams[i].work = {};
    job.report(static_cast<float>(++packed) / static_cast<float>(streams.size()));
  });
  // Streams that were skipped have neither text nor data, so the list must not be used any
  // further.
  if (job.is_cancelled()) return Err(RewriteError{"the work was stopped", {}});

  rename_keys(objects);
  // Two pictures may be equal once their masks are one.
  while (true) {
    // If masks 7 and 9 are equal, 9 goes and "/SMask 9 0 R" becomes "/SMask 7 0 R"; only then can
    // the two pictures match, in the next round. Each further round has removed at least one
    // object, so this ends.
    const NewNumbers duplicates = drop_duplicates(objects);
    if (duplicates.empty()) break;
    redirect(objects, duplicates, Unlisted::Stay);
  }
  const NewNumbers numbers =
      close_gaps(objects, page_entries(reader).value_or(std::vector<PageEntry>()));
  // The numbers from the visit belong to the old counting. The new ones begin behind the lost
  // pages too, so that no added object takes a page's number.
  if (!numbers.empty()) free = FreeNumbers(static_cast<uint32_t>(numbers.size() + 1), {});

  // A file of 1.5 or later is packed in any case. One of 1.4 with "OutputIntents" stays 1.4 and
  // unpacked, one without such signs is raised to 1.5. The versions are compared as texts, which
  // works while each part has one digit.
  const bool packs = header_version(reader, "1.0") >= "1.5" || !follows_old_standard(reader);
  ObjectSink sink(header_version(reader, packs ? "1.5" : "1.0"),
                  packs ? ObjectSink::Packing::Yes : ObjectSink::Packing::No);
  for (const Kept& object : objects) {
    if (object.data)
      sink.write_stream(object.id, object.text, *object.data);
    else
      sink.write_object(object.id, object.text);
  }
  // Gives a trailer reference its new number. Nothing comes back for a value that is no reference,
  // or for an object that was not kept, and "/Info" is then left out.
  const auto present = [&](const Object* value) -> std::optional<Reference> {
    const Reference* old = value ? value->reference() : nullptr;
    if (!old || numbers.empty()) return old ? std::optional(*old) : std::nullopt;
    const auto found = numbers.find(*old);
    return found == numbers.end() ? std::nullopt : std::optional(found->second);
  };
  const Object id = reader.resolve(reader.trailer(), "ID");
  return std::move(sink).finish(*present(reader.trailer().get("Root")),
                                present(reader.trailer().get("Info")),
                                id.array() ? "/ID" + short_text(id) : "", std::move(free));
}

}  // namespace pdf_editor::pdf::save
