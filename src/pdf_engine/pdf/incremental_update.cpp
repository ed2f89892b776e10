#include "pdf_engine/pdf/incremental_update.h"

#include <fmt/format.h>

#include <algorithm>
#include <iterator>

#include "pdf_engine/pdf/inner_streams.h"
#include "pdf_engine/pdf/object_streams.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::update {

namespace {

/// What other readers accept (ISO 32000-1, annex C).
constexpr uint32_t highest_object_number = 8'388'607;
/// The ten digits of an entry in a cross-reference table.
constexpr uint64_t highest_table_offset = 9'999'999'999;

ReadError error(ReadError::Kind kind, std::string_view problem, Reference id = {}) {
  return {.kind = kind, .problem = problem, .object = id.number};
}

Result<void, ReadError> check_sections(const Reader& reader) {
  if (!reader.was_repaired() || reader.data().view().starts_with("%PDF-")) return {};
  return Err(error(ReadError::Kind::Damaged,
                   "the cross-reference data is damaged, nothing can be appended"));
}

using Entry = IncrementalUpdate::Entry;

/// Calls `visit` with each run of consecutive object numbers.
template <class Visit>
void for_each_run(std::span<const Entry> entries, const Visit& visit) {
  while (!entries.empty()) {
    size_t length = 1;
    while (length < entries.size() &&
           entries[length].id.number == entries[length - 1].id.number + 1)
      ++length;
    visit(entries.first(length));
    entries = entries.subspan(length);
  }
}

void append_table(ByteChain& bytes, uint64_t start, const std::vector<Entry>& entries,
                  uint32_t size, std::string_view trailer) {
  std::string text = "xref\n";
  const auto out = std::back_inserter(text);
  if (entries.empty()) text += "0 0\n";
  for_each_run(entries, [&](std::span<const Entry> run) {
    fmt::format_to(out, "{} {}\n", run.front().id.number, run.size());
    for (const Entry& entry : run)
      fmt::format_to(out, "{:010} {:05} {}\r\n", entry.offset, entry.id.generation,
                     entry.offset ? 'n' : 'f');
  });
  fmt::format_to(out, "trailer\n<< /Size {}{} >>\nstartxref\n{}\n%%EOF\n", size, trailer, start);
  bytes.append(text);
}

void append_xref_stream(ByteChain& bytes, uint64_t start, std::vector<Entry> entries, uint32_t size,
                        std::string_view trailer) {
  entries.push_back({{size, 0}, start});
  using Kind = CrossReferenceRows::Kind;
  CrossReferenceRows rows(start);
  std::string index;
  for_each_run(entries, [&](std::span<const Entry> run) {
    fmt::format_to(std::back_inserter(index), "{}{} {}", index.empty() ? "" : " ",
                   run.front().id.number, run.size());
    for (const Entry& entry : run)
      rows.add(entry.offset ? Kind::InFile : Kind::Free, entry.offset, entry.id.generation);
  });
  bytes.append(
      fmt::format("{} 0 obj\n<< /Type /XRef /Size {} {} /Index [{}]{} /Length {} >>\nstream\n",
                  size, size + 1, rows.widths(), index, trailer, rows.data().size()));
  bytes.append(rows.data());
  bytes.append(fmt::format("\nendstream\nendobj\nstartxref\n{}\n%%EOF\n", start));
}

}  // namespace

IncrementalUpdate::IncrementalUpdate(const Reader& reader)
    : reader_(&reader), next_object_number_(reader.size()) {}

Result<IncrementalUpdate, ReadError> IncrementalUpdate::open(const Reader& reader) {
  using enum ReadError::Kind;
  TRY(check_sections(reader));
  if (reader.is_encrypted() && !reader.security().is_encrypted())
    return Err(error(Password, "the document is password protected"));
  if (reader.size() > highest_object_number)
    return Err(error(Unsupported, "the object numbers are used up"));
  const Object* root = reader.trailer().get("Root");
  if (!root || !root->reference()) return Err(error(Damaged, "the trailer names no catalog"));
  return IncrementalUpdate(reader);
}

Reference IncrementalUpdate::new_object() {
  return {next_object_number_++, 0};
}

void IncrementalUpdate::write_object(Reference id, ByteChain text) {
  next_object_number_ = std::max(next_object_number_, id.number + 1);
  objects_.insert_or_assign(id, std::move(text));
}

bool IncrementalUpdate::write_edited(const FetchedObject& object,
                                     std::vector<edit::ByteEdit> edits) {
  if (object.is_stream) return false;
  auto text = stored_text(object, std::move(edits));
  if (text) write_object(object.id, std::move(*text));
  return text.has_value();
}

void IncrementalUpdate::add_object(Reference id, const ObjectText& text,
                                   std::span<const Reference> new_objects) {
  write_object(id, text.render(reader_->security(), id, new_objects));
}

Reference IncrementalUpdate::add_object(const ObjectText& text,
                                        std::span<const Reference> new_objects) {
  const Reference id = new_object();
  add_object(id, text, new_objects);
  return id;
}

void IncrementalUpdate::add_stream(Reference id, const ObjectText& entries, const SourceBytes& data,
                                   std::span<const Reference> new_objects) {
  write_object(id, write_stream_object(reader_->security(), id, entries, data, new_objects));
}

Reference IncrementalUpdate::add_stream(const ObjectText& entries, const SourceBytes& data) {
  const Reference id = new_object();
  add_stream(id, entries, data);
  return id;
}

void IncrementalUpdate::set_value(Reference id, edit::KeyPath path, const ObjectText& value) {
  edits_[id].push_back({std::move(path), value.render(reader_->security(), id)});
}

void IncrementalUpdate::remove_value(Reference id, edit::KeyPath path) {
  edits_[id].push_back({std::move(path), std::nullopt});
}

void IncrementalUpdate::set_array(Reference id, edit::KeyPath path,
                                  const std::vector<std::string>& items) {
  edits_[id].push_back({std::move(path), fmt::format("[{}]", fmt::join(items, " "))});
}

/// Strings inside an object stream are not encrypted themselves. On its own, the object needs that.
std::optional<std::string> IncrementalUpdate::stored_text(const FetchedObject& object,
                                                          std::vector<edit::ByteEdit> edits) const {
  if (object.malformed && edits.empty()) {
    FetchedObject mended = edit::mend(object).value();
    mended.in_object_stream = true;  // its strings are in the clear as well
    return stored_text(mended, {});
  }
  if (object.in_object_stream && reader_->security().is_encrypted()) {
    std::vector<edit::ByteEdit> strings;
    edit::replace_strings(
        object.value, object.span,
        [&](std::string_view bytes) {
          return security::encrypt_string(reader_->security(), object.id, bytes);
        },
        strings);
    std::erase_if(strings, [&](const edit::ByteEdit& string) {
      return std::ranges::any_of(edits, [&](const edit::ByteEdit& edit) {
        return edit.start <= string.start && string.end <= edit.end;
      });
    });
    std::ranges::move(strings, std::back_inserter(edits));
  }
  return edit::apply_edits(std::move(edits), object.source, object.span);
}

std::optional<std::string> IncrementalUpdate::raw_entry_text(Reference id,
                                                             std::string_view key) const {
  auto object = reader_->get_object(id);
  if (!object || !object->dictionary()) return std::nullopt;
  const std::string text = stored_text(*object, {}).value();
  parse::Cursor cursor{text};
  const auto value = parse::parse_value(cursor);
  const DictEntry* entry =
      value && value->value.dictionary() ? value->value.dictionary()->find(key) : nullptr;
  if (!entry) return std::nullopt;
  return text.substr(entry->value_start, entry->value_end - entry->value_start);
}

std::optional<ByteChain> IncrementalUpdate::copy_object_verbatim(Reference id) const {
  const auto object = reader_->get_object(id);
  if (!object) return std::nullopt;
  ByteChain text(stored_text(*object, {}).value());
  if (!object->is_stream) return text;
  const auto data = reader_->stream_span(*object);
  if (!data) return std::nullopt;
  text.append("\nstream\n");
  text.append(object->source.slice(*data));
  text.append("\nendstream");
  return text;
}

Result<std::string, ReadError> IncrementalUpdate::text_to_edit(Reference id) {
  if (auto written = objects_.find(id); written != objects_.end())
    return written->second.to_string();
  FetchedObject object = TRY(reader_->get_object(id));
  if (object.is_stream)
    return Err(error(ReadError::Kind::Unsupported, "a stream is written as a whole", id));
  if (!holds_streams(object)) return stored_text(object, {}).value();
  const auto separate = separate_streams(*reader_, std::move(object), [&] { return new_object(); });
  for (const FetchedObject& stream : separate.streams) {
    std::string data =
        security::encrypt_stream(reader_->security(), stream.id, TRY(reader_->raw_stream(stream)));
    std::vector<edit::ByteEdit> edits;
    edit::set_stream_length(*stream.dictionary(), data.size(), edits);
    ByteChain text(stored_text(stream, std::move(edits)).value() + "\nstream\n");
    text.append(SourceBytes::own(std::move(data)));
    text.append("\nendstream");
    write_object(stream.id, std::move(text));
  }
  return stored_text(separate.object, {}).value();
}

/// Those that stay as they are. What lies in object streams is written anew.
std::vector<IncrementalUpdate::Entry> IncrementalUpdate::entries_of_old_objects() {
  constexpr uint32_t longest_listed_gap = 10'000;
  const std::vector<Reference> ids = reader_->live_object_ids();
  for (Reference id : ids)
    if (reader_->entry(id.number)->kind == reader::XrefEntry::Kind::Compressed &&
        !objects_.contains(id))
      if (auto text = copy_object_verbatim(id)) write_object(id, std::move(*text));
  const auto is_written = [&](uint32_t number) {
    const auto found = objects_.lower_bound({number, 0});
    return found != objects_.end() && found->first.number == number;
  };
  std::vector<Entry> entries{{{0, 65535}, 0}};
  uint32_t next = 1;
  for (Reference id : ids) {
    if (id.number == 0) continue;
    if (id.number - next <= longest_listed_gap)
      for (; next < id.number; ++next)
        if (!is_written(next)) entries.push_back({{next, 0}, 0});
    next = id.number + 1;
    const auto entry = reader_->entry(id.number);
    if (entry->kind == reader::XrefEntry::Kind::InUse && !is_written(id.number))
      entries.push_back({id, entry->offset});
  }
  return entries;
}

bool IncrementalUpdate::needs_all_objects() const {
  // Readers follow a chain of sections only so far.
  constexpr size_t longest_chain = 500;
  return reader_->was_repaired() || reader_->section_count() > longest_chain;
}

Result<AppendedUpdate, ReadError> IncrementalUpdate::write(uint64_t start) {
  for (const auto& [id, edits] : edits_) {
    const std::string text = TRY(text_to_edit(id));
    parse::Cursor cursor{text};
    const auto value = parse::parse_value(cursor);
    if (!value) return Err(error(ReadError::Kind::Damaged, "the value cannot be read", id));
    auto changed = edit::rewrite_value(text, *value, edits);
    if (!changed)
      return Err(error(ReadError::Kind::Unsupported, "an object cannot lose its value", id));
    changed->append(cursor.rest());
    write_object(id, std::move(*changed));
  }

  // With a catalog that is not well-formed, few others open the file.
  const auto catalog = reader_->catalog();
  if (catalog && catalog->malformed && !objects_.contains(catalog->id))
    if (auto mended = text_to_edit(catalog->id)) write_object(catalog->id, std::move(*mended));

  TRY(check_sections(*reader_));  // loading an object may have shown the damage
  std::vector<Entry> entries;
  const bool is_complete = needs_all_objects();
  if (is_complete) entries = entries_of_old_objects();

  AppendedUpdate update;
  ByteChain& bytes = update.bytes;
  const SourceBytes& old = reader_->data();
  if (old.empty() || (old.view().back() != '\n' && old.view().back() != '\r')) bytes.append("\n");
  for (const auto& [id, text] : objects_) {
    const uint64_t offset = start + bytes.size();
    entries.push_back({id, offset});
    update.offsets.emplace_hint(update.offsets.end(), id, offset);
    bytes.append(fmt::format("{} {} obj\n", id.number, id.generation));
    bytes.append(text);
    bytes.append("\nendobj\n");
  }
  std::ranges::sort(entries, {}, &Entry::id);

  const Dictionary& old_trailer = reader_->trailer();
  std::string trailer =
      fmt::format(" /Root {}", write::write_reference(*old_trailer.get("Root")->reference()));
  if (!is_complete) trailer += fmt::format(" /Prev {}", reader_->startxref());
  if (info_) trailer += " /Info " + write::write_reference(*info_);
  for (std::string_view key : {"Info", "ID", "Encrypt"})
    if (const DictEntry* entry = old_trailer.find(key); entry && !(info_ && key == "Info"))
      trailer += fmt::format(" /{} {}", key, edit::value_text(reader_->trailer_source(), *entry));

  const uint64_t section = start + bytes.size();
  uint32_t size = std::max(reader_->listed_objects(),
                           objects_.empty() ? 0 : objects_.rbegin()->first.number + 1);
  if ((reader_->newest_is_stream() && !is_complete) || section > highest_table_offset)
    append_xref_stream(bytes, section, std::move(entries), std::max(size, reader_->size()),
                       trailer);
  else
    append_table(bytes, section, entries, size, trailer);
  return update;
}

Result<AppendedUpdate, ReadError> IncrementalUpdate::finish() && {
  AppendedUpdate update = TRY(write(reader_->data().size()));
  ByteChain file;
  file.append(reader_->data());
  file.append(update.bytes);
  update.bytes = std::move(file);
  return update;
}

Result<SourceBytes, ReadError> IncrementalUpdate::append() && {
  AddedBytes added(reader_->data());
  const AppendedUpdate update = TRY(write(added.offset()));
  return std::move(added).finish(update.bytes.pieces());
}

ByteChain write_stream_object(const security::SecurityHandler& security, Reference id,
                              const ObjectText& entries, const SourceBytes& data,
                              std::span<const Reference> new_objects) {
  const SourceBytes stored = security.stream_method == security::CryptMethod::Identity
                                 ? data
                                 : SourceBytes::own(security::encrypt_stream(security, id, data));
  ByteChain text;
  text.append(fmt::format("<< {} /Length {} >>\nstream\n",
                          entries.render(security, id, new_objects), stored.size()));
  text.append(stored);
  text.append("\nendstream");
  return text;
}

}  // namespace pdf_editor::pdf::update
