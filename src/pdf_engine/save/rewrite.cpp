/*
 * Writes a whole document anew from the objects that can be reached from its trailer. A walk along
 * the references hands each object to the rewriter, which gathers changes to its text (strings,
 * page tree, stream length) and passes the result to the sink. The sink writes it at once or
 * collects it in a pack, and keeps a record of where it stands. Packs and other new objects get
 * their numbers only after the walk, when it is known which are in use. The table comes last,
 * because it needs every record.
 */
#include "pdf_engine/save/rewrite.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>
#include <unordered_set>
#include <utility>

#include "foundation/random.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/inner_streams.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/pack_stream.h"

namespace pdf_editor::pdf::save {

namespace {

/// Longer runs of unused numbers are left out of the table. Pages that were taken out of a large
/// document have many, and a hostile file may name an object number in the billions.
constexpr uint32_t longest_listed_gap = 100;

/// Takes the place of a page tree of which the file lost nodes.
struct NewPageTree {
  Reference root;
  std::vector<Reference> pages;

  // Nothing unless the tree had to be guessed. The root gets the first number from the reader's
  // size on that no page has: with size 12 and pages 12 and 13 it becomes 14.
  static std::optional<NewPageTree> for_lost_nodes(const Reader& reader,
                                                   const std::optional<PageTree>& tree) {
    if (!tree || !tree->guessed) return std::nullopt;
    NewPageTree result{.root = {reader.size(), 0}};
    for (const PageEntry& entry : tree->pages) result.pages.push_back(entry.page);
    // A page that does not exist has a number all the same.
    while (std::ranges::find(result.pages, result.root) != result.pages.end()) ++result.root.number;
    return result;
  }

  // The new tree is flat: all pages hang directly below the root, so /Count is simply the number
  // of kids.
  std::string text() const {
    std::string kids;
    for (Reference page : pages) kids += " " + write::write_reference(page);
    return fmt::format("<< /Type /Pages /Count {} /Kids [{} ] >>", pages.size(), kids);
  }
};

/// Writes the objects of one document, each as its protection demands.
class Rewriter {
 public:
  // Keeps references to the reader, both trees and the sink, so these must outlive it.
  Rewriter(const Reader& reader, security::ObjectEncryptor* encryptor, Reference root,
           const std::optional<PageTree>& tree, const std::optional<NewPageTree>& new_tree,
           ObjectSink& sink)
      : reader_(reader),
        encryptor_(encryptor),
        root_(root),
        tree_(tree),
        new_tree_(new_tree),
        sink_(sink) {
    if (new_tree) new_kids_.insert(new_tree->pages.begin(), new_tree->pages.end());
  }

  // All changes are collected as edits at positions in the object's source and applied together at
  // the end.
  Result<void, RewriteError> write(const FetchedObject& original) {
    const std::optional<FetchedObject> mended = edit::mend(original);
    const FetchedObject& object = mended ? *mended : original;
    const bool is_packed = !object.is_stream && sink_.may_pack(object.id, object.text());
    std::vector<edit::ByteEdit> edits;
    // Strings in a packed object are not encrypted one by one, since write_packs encrypts the pack
    // as a whole.
    security::ObjectEncryptor* const encryptor = is_packed ? nullptr : encryptor_;
    edit_strings(object, encryptor, edits);
    const Dictionary* dictionary = object.dictionary();
    if (object.id == root_ && encryptor_ && encryptor_->needs_extension() && dictionary &&
        !dictionary->find("Extensions"))
      edits.push_back({dictionary->end - 2, dictionary->end - 2,
                       " /Extensions << /ADBE << /BaseVersion /1.7 /ExtensionLevel 8 >> >> "});
    if (new_tree_ && dictionary) edit_page_tree(object, encryptor, edits);
    // The root then states as many pages as were really found in the tree.
    if (tree_ && tree_->miscounted && object.id == tree_->root)
      edit::set_entry(*dictionary, "Count", std::to_string(tree_->pages.size()), edits);
    if (!object.is_stream) {
      const std::string_view text = changed_text(object, std::move(edits));
      is_packed ? sink_.pack(object.id, text) : sink_.write_alone(object.id, text);
      return {};
    }
    auto data = reader_.raw_stream(original);
    if (!data) return Err(unreadable_because(data.error()));
    if (encryptor_ && !stays_plain(object))
      data = SourceBytes::own(encryptor_->encrypt_stream(object.id, *data));
    // Only now, because encryption can change the size of the data.
    edit::set_stream_length(*dictionary, data->size(), edits);
    sink_.write_stream(object.id, changed_text(object, std::move(edits)), *data);
    return {};
  }

 private:
  // Two kinds of objects change: the catalog is pointed at the new root, and each page becomes its
  // direct child.
  void edit_page_tree(const FetchedObject& object, security::ObjectEncryptor* encryptor,
                      std::vector<edit::ByteEdit>& edits) {
    const Dictionary& dictionary = *object.dictionary();
    const std::string root = write::write_reference(new_tree_->root);
    if (object.id == root_)
      edit::set_entry(dictionary, "Pages", root, edits);
    else if (new_kids_.contains(object.id))
      place_below(root, object, encryptor, edits);
  }

  /// What a node says, with its strings as the page has to write them.
  static std::string value_for(Reference page, const FetchedObject& node, const DictEntry& entry,
                               security::ObjectEncryptor* encryptor) {
    // The value lies in the source of another object, so its edits cannot join those of the page;
    // they are applied here and give finished text. Strings are encrypted for the page and not for
    // the node, as the key can depend on the object in which a string stands.
    std::vector<edit::ByteEdit> strings;
    edit::replace_strings(
        entry.value, entry.value_span(),
        [&](std::string_view bytes) {
          return encryptor ? encryptor->encrypt_string(page, bytes) : security::hex_string(bytes);
        },
        strings);
    return edit::apply_edits(std::move(strings), node.source, entry.value_span()).value();
  }

  /// Brings what a page has from the nodes above it.
  void place_below(const std::string& root, const FetchedObject& page,
                   security::ObjectEncryptor* encryptor, std::vector<edit::ByteEdit>& edits) {
    // The climb begins at the page itself. A key is no longer missing once any node has it, so the
    // page's own value comes first and then that of the nearest node. If the page has a /MediaBox
    // and its parent both /MediaBox and /Rotate, only /Rotate is copied.
    auto node = reader_.get_object(page.id);
    // Remembers the nodes passed, so that parents that refer to each other in a circle end the
    // climb.
    std::unordered_set<Reference> climbed = {page.id};
    std::vector<std::string_view> missing = {"Resources", "MediaBox", "CropBox", "Rotate"};
    while (node && node->dictionary()) {
      std::erase_if(missing, [&](std::string_view key) {
        const DictEntry* entry = node->dictionary()->find(key);
        if (entry && node->id != page.id)
          edit::set_entry(*page.dictionary(), key, value_for(page.id, *node, *entry, encryptor),
                          edits);
        return entry != nullptr;
      });
      const Object* parent = node->dictionary()->get("Parent");
      if (!parent || !parent->reference() || !climbed.insert(*parent->reference()).second) break;
      node = reader_.get_object(*parent->reference());
    }
    // As wide as a US Letter and as high as A4: either shows all that it has.
    if (std::ranges::find(missing, "MediaBox") != missing.end())
      edit::set_entry(*page.dictionary(), "MediaBox", "[0 0 612 842]", edits);
    edit::set_entry(*page.dictionary(), "Parent", root, edits);
  }

  // Without an encryptor, strings of an encrypted source are still replaced by their decrypted
  // bytes in hex, because the source text holds them encrypted. Those from an object stream are
  // plain in it already, as only the stream around them was encrypted.
  void edit_strings(const FetchedObject& object, security::ObjectEncryptor* encryptor,
                    std::vector<edit::ByteEdit>& edits) {
    if (encryptor)
      edit::replace_strings(
          object.value, object.span,
          [&](std::string_view bytes) { return encryptor->encrypt_string(object.id, bytes); },
          edits);
    else if (reader_.is_encrypted() && !object.in_object_stream)
      edit::replace_strings(object.value, object.span, security::hex_string, edits);
  }

  // Asks the encryptor without testing for it, so it may be called only when there is one.
  bool stays_plain(const FetchedObject& stream) const {
    return (!encryptor_->encrypts_metadata() &&
            stream.dictionary()->has_name("Type", "Metadata")) ||
           reader_.is_exempt_from_encryption(stream);
  }

  /// The text with the edits; without any, the source itself, not a copy.
  std::string_view changed_text(const FetchedObject& object, std::vector<edit::ByteEdit> edits) {
    if (edits.empty()) return object.text();
    text_ = edit::apply_edits(std::move(edits), object.source, object.span).value();
    return text_;
  }

  const Reader& reader_;
  security::ObjectEncryptor* encryptor_;
  Reference root_;
  const std::optional<PageTree>& tree_;
  const std::optional<NewPageTree>& new_tree_;
  // The pages of the new tree once more, as a set, for the lookup made with each object.
  std::unordered_set<Reference> new_kids_;
  ObjectSink& sink_;
  // Holds the text behind the view that changed_text returns, which is good only until the next
  // call.
  std::string text_;
};

/// The newest section of a file that also serves old readers is a plain table.
bool has_packed_objects(const Reader& reader) {
  // The trailer is then the dictionary of a cross-reference stream, which came into the format
  // together with packed objects.
  if (reader.trailer().has_name("Type", "XRef")) return true;
  for (uint32_t number = 0; number < reader.listed_objects(); ++number)
    if (const auto entry = reader.entry(number);
        entry && entry->kind == reader::XrefEntry::Kind::Compressed)
      return true;
  return false;
}

/// Some files protect their strings alone, which must stay by themselves then.
bool protects_streams(security::ObjectEncryptor& encryptor) {
  // Encrypts a sample and sees whether it comes back unchanged. If so, a pack would not be
  // encrypted either, and the strings in it would lie open.
  constexpr std::string_view plain = "text of a stream";
  return encryptor.encrypt_stream({1, 0}, plain) != plain;
}

std::string random_id() {
  return security::hex_string(foundation::random_bytes(16));
}

/// The first identifier stays for the document's whole life, the second names this version of it.
std::optional<std::string> new_file_id(const Reader& reader, bool required) {
  const Object id = reader.resolve(reader.trailer(), "ID");
  const std::vector<Spanned>* parts = id.array();
  const std::string* first = parts && !parts->empty() ? parts->front().value.string() : nullptr;
  // A file without an identifier gets one only where it is required, which rewrite asks for with
  // encryption.
  if (!first && !required) return std::nullopt;
  return fmt::format("[{} {}]", first ? security::hex_string(*first) : random_id(), random_id());
}

}  // namespace

RewriteError unreadable_because(ReadError cause) {
  return {"the file could not be read to rewrite it", std::move(cause)};
}

std::string header_version(const Reader& reader, std::string_view minimum) {
  const std::string version = reader.version();
  const auto is_digit = [](char byte) { return byte >= '0' && byte <= '9'; };
  // Only a digit, a point and a digit can be compared as text. With a minimum of 1.5, a 1.4 is
  // raised, a 1.7 stays, and anything of another shape gives the minimum.
  const bool is_version =
      version.size() == 3 && is_digit(version[0]) && version[1] == '.' && is_digit(version[2]);
  return is_version && version > minimum ? version : std::string(minimum);
}

std::string RewriteError::message() const {
  return cause.problem.empty() ? std::string(reason)
                               : fmt::format("{}: {}", reason, cause.message());
}

// Passes over every number that the walk has met as a reference of generation 0, even one that led
// to no object: a new object there would suddenly give a dead reference a target.
uint32_t FreeNumbers::take() {
  while (used_.contains({next_, 0})) ++next_;
  return next_++;
}

// Walks breadth first from `more`, the catalog and the document information, and visits each
// object once. Objects with streams inside them are put off to the end, because the streams need
// numbers that are known to be free only after the walk. The first error from `visit` ends it.
Result<FreeNumbers, RewriteError> visit_reachable_objects(
    const Reader& reader,
    const std::function<Result<void, RewriteError>(const FetchedObject&)>& visit,
    std::vector<Reference> more) {
  std::vector<Reference> queue;
  std::unordered_set<Reference> seen;
  std::vector<Reference> found = std::move(more);
  const auto enqueue_found = [&] {
    // Marked when it is queued, not when it is visited: a page and its parent name each other, and
    // still each comes up once.
    for (Reference id : found)
      if (seen.insert(id).second) queue.push_back(id);
    found.clear();
  };
  for (std::string_view key : {"Root", "Info"})
    if (const Object* value = reader.trailer().get(key)) value->collect_references(found);
  enqueue_found();

  // Number 0 is the head of the free list and never an object.
  uint32_t free_number = 1;
  std::vector<FetchedObject> with_streams;  // these need numbers that nobody else has
  for (size_t next = 0; next < queue.size(); ++next) {
    const auto object = reader.get_object(queue[next]);
    if (!object) {
      // What is beyond repair is null to every reader; the rest of the document goes on. What has
      // merely outgrown our limits must not get lost.
      using enum ReadError::Kind;
      const ReadError::Kind kind = object.error().kind;
      if (kind == Missing || kind == Damaged) continue;
      return Err(unreadable_because(object.error()));
    }
    // Parts of the old file's own structure. Only damage leads there.
    const Dictionary* dictionary = object->dictionary();
    if (object->is_stream &&
        (dictionary->has_name("Type", "ObjStm") || dictionary->has_name("Type", "XRef")))
      continue;
    if (holds_streams(*object))
      with_streams.push_back(*object);
    else
      TRY(visit(*object));
    // Counts objects that were found, not mere references. A dead reference to number 4000000000
    // thus does not push the new numbers up there.
    free_number = std::max(free_number, object->id.number + 1);
    if (object->is_stream) {
      // The writer puts the length itself there.
      for (const DictEntry& entry : dictionary->entries)
        if (entry.key != "Length") entry.value.collect_references(found);
    } else {
      object->value.collect_references(found);
    }
    enqueue_found();
  }
  FreeNumbers free(free_number, std::move(seen));
  for (FetchedObject& holder : with_streams) {
    const auto [object, streams] = separate_streams(reader, std::move(holder), [&] {
      return Reference{free.take(), 0};
    });
    TRY(visit(object));
    for (const FetchedObject& stream : streams) TRY(visit(stream));
  }
  // Numbers given to separated streams stay taken, so the caller goes on behind them.
  return free;
}

Result<ByteChain, RewriteError> rewrite(const Reader& reader,
                                        security::ObjectEncryptor* encryptor) {
  if (reader.is_encrypted() && !reader.security().is_encrypted())
    return Err(RewriteError{"the file is still encrypted", {}});
  const Object* root = reader.trailer().get("Root");
  if (!root || !root->reference())
    return Err(unreadable_because({.problem = "the trailer names no catalog"}));

  // A page tree that cannot be read does not stop the rewriting; the objects are then written
  // without changes to it.
  auto read = read_page_tree(reader);
  const auto tree = read ? std::optional(std::move(*read)) : std::nullopt;
  const std::optional<NewPageTree> new_tree = NewPageTree::for_lost_nodes(reader, tree);
  // Reading can set off a repair, so the state is noted before the walk and compared after it. A
  // second run begins with the file repaired and does not start over for the same reason.
  const bool was_repaired = reader.was_repaired();
  const bool packs = (!encryptor || protects_streams(*encryptor)) && has_packed_objects(reader);
  // The header must not promise less than the file uses: object streams need 1.5, and the
  // extension entry in the catalog names 1.7 as its base.
  ObjectSink sink(header_version(reader, encryptor && encryptor->needs_extension() ? "1.7"
                                         : packs                                   ? "1.5"
                                                                                   : "1.0"),
                  packs ? ObjectSink::Packing::Yes : ObjectSink::Packing::No);
  if (encryptor) sink.protect_packs(*encryptor);
  Rewriter rewriter(reader, encryptor, *root->reference(), tree, new_tree, sink);
  // With a new tree its pages are starting points too, since the catalog may no longer lead to
  // them through the lost nodes.
  FreeNumbers free = TRY(visit_reachable_objects(
      reader, [&](const FetchedObject& object) { return rewriter.write(object); },
      new_tree ? new_tree->pages : std::vector<Reference>()));
  if (new_tree) {
    sink.write_object(new_tree->root, new_tree->text());
    // The root got its number without take(), so it has to be marked as used by hand.
    free.skip(new_tree->root);
  }

  // Objects written before the repair may have been the wrong ones.
  if (reader.was_repaired() && !was_repaired) return rewrite(reader, encryptor);

  std::string extra;
  if (encryptor) {
    const Reference id{free.take(), 0};
    // A reader needs this dictionary before it can decrypt anything, so it is neither packed nor
    // encrypted.
    sink.write_alone(id, encryptor->encrypt_dictionary());
    extra = fmt::format(" /Encrypt {}", write::write_reference(id));
  }
  // The encryptor's own identifier comes first, because older key schemes mix the first part into
  // the key and another one would lock the file.
  std::optional<std::string> file_id = encryptor ? encryptor->file_id() : std::nullopt;
  if (!file_id) file_id = new_file_id(reader, encryptor != nullptr);
  if (file_id) extra += " /ID " + *file_id;

  return std::move(sink).finish(*root->reference(), reader.trailer().reference("Info"), extra,
                                std::move(free));
}

// --- The new file --------------------------------------------------------------------------------

ObjectSink::ObjectSink(std::string_view version, Packing packing) : packing_(packing) {
  // The four bytes above 127 in the second line tell other programs that the file is binary.
  bytes_.append(fmt::format("%PDF-{}\n%\xE2\xE3\xCF\xD3\n", version));
}

void ObjectSink::begin(Reference id) {
  // The position is noted before the header is written, as the table must point at the object's
  // number.
  records_.push_back({id, bytes_.size()});
  bytes_.append(fmt::format("{} {} obj\n", id.number, id.generation));
}

bool ObjectSink::may_pack(Reference id, std::string_view text) const {
  // Texts of 262144 bytes or more stand alone. So does any generation other than 0, for which the
  // table row of a packed object has no room.
  constexpr size_t longest_packed = 1 << 18;
  // Signatures must be found where they stand.
  return packing_ == Packing::Yes && id.generation == 0 && text.size() < longest_packed &&
         ObjectPack::may_hold(text) && text.find("/ByteRange") == std::string_view::npos;
}

void ObjectSink::write_alone(Reference id, std::string_view text) {
  begin(id);
  bytes_.append(text);
  bytes_.append("\nendobj\n");
}

// Adds no /Length; the dictionary has to state that of the data as passed in.
void ObjectSink::write_stream(Reference id, std::string_view dictionary, const SourceBytes& data) {
  begin(id);
  bytes_.append(dictionary);
  bytes_.append("\nstream\n");
  bytes_.append(data);
  bytes_.append("\nendstream\nendobj\n");
}

void ObjectSink::pack(Reference id, std::string_view text) {
  open_pack_.add(id.number, text);
  // Kept in the order in which the texts enter the pack, since write_packs makes the index of each
  // object from it.
  packed_numbers_.push_back(id.number);
  if (open_pack_.is_full()) close_pack();
}

void ObjectSink::close_pack() {
  if (open_pack_.is_empty()) return;
  packs_.push_back({std::exchange(packed_numbers_, {}), open_pack_.take(DeflateEffort::Less)});
}

void ObjectSink::write_packs(FreeNumbers& free) {
  close_pack();
  for (auto& [numbers, stream] : packs_) {
    // The container needs its number before its data is encrypted, as that is done under this
    // number.
    const uint32_t container = free.take();
    if (encryptor_) stream.data = encryptor_->encrypt_stream({container, 0}, stream.data);
    // For a packed object the record holds its index in the pack in place of a file position.
    // Containers have numbers from 1 on, so 0 can mean that there is none.
    for (size_t i = 0; i < numbers.size(); ++i) records_.push_back({{numbers[i], 0}, i, container});
    write_stream({container, 0},
                 fmt::format("<< {} /Length {} >>", stream.entries, stream.data.size()),
                 SourceBytes::own(std::move(stream.data)));
  }
}

// Needs the records sorted by number. Records 1, 2 and 5 give one section "0 6" with free rows for
// 3 and 4. Records 1, 2 and 500 give the sections "0 3" and "500 1", as 500 lies beyond 3 + 100,
// and /Size is 501.
void ObjectSink::append_table(const std::string& trailer) {
  std::string text = "xref\n";
  const auto out = std::back_inserter(text);
  std::string lines = "0000000000 65535 f\r\n";  // object 0, the head of the free ones
  uint64_t first = 0, next = 1;
  const auto finish_section = [&] {
    fmt::format_to(out, "{} {}\n{}", first, next - first, lines);
    lines.clear();
  };
  for (const Record& record : records_) {
    const uint64_t number = record.id.number;
    if (number > next + longest_listed_gap) {
      finish_section();
      first = next = number;
    }
    for (; next < number; ++next) lines += "0000000000 00001 f\r\n";
    // Each row is exactly 20 bytes with its line end, because readers work out the place of a row
    // from its number.
    fmt::format_to(std::back_inserter(lines), "{:010} {:05} n\r\n", record.offset,
                   record.id.generation);
    ++next;
  }
  finish_section();
  fmt::format_to(out, "trailer\n<< /Size {}{} >>\n", next, trailer);
  bytes_.append(text);
}

void ObjectSink::append_stream_table(const std::string& trailer, uint32_t number) {
  // The table lists itself too. Its number need not be the highest, so the records are sorted once
  // more.
  records_.push_back({{number, 0}, bytes_.size()});
  std::ranges::sort(records_, {}, &Record::id);
  using Kind = CrossReferenceRows::Kind;
  // Nothing recorded stands behind the table, so its own position is the largest that a row has to
  // hold.
  CrossReferenceRows rows(bytes_.size());
  // Pairs of a first number and a count, beginning with object 0. Records 1, 2, 3 and 7 give "0 1
  // 1 3 7 1".
  std::string index = "0 1";
  rows.add_head();
  for (size_t i = 0; i < records_.size();) {
    size_t end = i + 1;
    while (end < records_.size() && records_[end].id.number == records_[end - 1].id.number + 1)
      ++end;
    fmt::format_to(std::back_inserter(index), " {} {}", records_[i].id.number, end - i);
    for (; i < end; ++i) {
      const Record& it = records_[i];
      if (it.container)
        rows.add(Kind::InPack, it.container, static_cast<uint16_t>(it.offset));
      else
        rows.add(Kind::InFile, it.offset, it.id.generation);
    }
  }
  // A row is much like the one above.
  const NewStream packed = save::pack(SourceBytes::own(std::string(rows.data())),
                                      Rows{.columns = rows.row_bytes(), .colors = 1, .bits = 8});
  std::string filter;
  for (const edit::EntryEdit& entry : packed.entries)
    if (entry.value) filter += fmt::format(" /{} {}", entry.key, *entry.value);
  // Written without encryption, unlike the packs, since a reader needs the table to find the
  // encryption dictionary at all. The highest number is widened before 1 is added, so that it
  // cannot wrap around to 0.
  bytes_.append(
      fmt::format("{} 0 obj\n<< /Type /XRef /Size {} {} /Index [{}]{}{} /Length {} >>\nstream\n",
                  number, uint64_t{records_.back().id.number} + 1, rows.widths(), index, trailer,
                  filter, packed.data.size()));
  bytes_.append(packed.data);
  bytes_.append("\nendstream\nendobj\n");
}

// Uses up the sink. Packs must be written before the records are sorted, since they add records of
// their own and take numbers from `free`.
ByteChain ObjectSink::finish(Reference root, std::optional<Reference> info, std::string_view extra,
                             FreeNumbers free) && {
  std::string trailer = " /Root " + write::write_reference(root);
  if (info) trailer += " /Info " + write::write_reference(*info);
  trailer += extra;
  write_packs(free);
  std::ranges::sort(records_, {}, &Record::id);
  const uint64_t start = bytes_.size();
  // Without a single pack the plain table is enough, even where packing was allowed.
  if (packs_.empty())
    append_table(trailer);
  else
    append_stream_table(trailer, free.take());
  bytes_.append(fmt::format("startxref\n{}\n%%EOF\n", start));
  return std::move(bytes_);
}

}  // namespace pdf_editor::pdf::save
