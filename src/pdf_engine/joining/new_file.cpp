/*
 * Writes a PDF from front to back into a chain of bytes and notes where each object went. Callers
 * take a number, may refer to it at once, and deliver the object later through object() or
 * stream(). Small objects gather in a pack that becomes an object stream when full, while streams
 * go straight to the file. finish() writes the open pack, the encryption dictionary and the
 * cross-reference stream, in this order, and uses up the NewFile.
 */
#include "pdf_engine/joining/new_file.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/random.h"

namespace pdf_editor::joining {

using pdf::SourceBytes;

namespace {

// Brackets and backslashes get a backslash, so "a(b" becomes "(a\(b)". A bare carriage return
// would be read back as a line feed, so it is written as an escape.
std::string literal_string(std::string_view bytes) {
  std::string text = "(";
  for (const char byte : bytes) {
    if (byte == '(' || byte == ')' || byte == '\\') text += '\\';
    if (byte == '\r')
      text += "\\r";
    else
      text += byte;
  }
  return text + ")";
}

std::string random_id() {
  const std::string id = security::hex_string(foundation::random_bytes(16));
  return fmt::format("[{} {}]", id, id);
}

}  // namespace

std::string reference_to(uint32_t number) {
  return fmt::format("{} 0 R", number);
}

NewFile::NewFile(std::string version, security::ObjectEncryptor* encryptor)
    : encryptor_(encryptor) {
  // The four bytes above 127 in the second line mark the file as binary for programs that would
  // otherwise treat it as text.
  bytes_.append(fmt::format("%PDF-{}\n%\xE2\xE3\xCF\xD3\n", version));
}

void NewFile::place(uint32_t number, Place place) {
  // Numbers may arrive in any order. The table at least doubles, so number 4 in a table of 4 makes
  // it 8 long; places not filled in stay Free.
  if (places_.size() <= number) places_.resize(std::max<size_t>(number + 1, 2 * places_.size()));
  places_[number] = place;
}

void NewFile::object(uint32_t number, std::string text) {
  if (!pdf::ObjectPack::may_hold(text)) {
    begin(number);
    bytes_.append(text + "\nendobj\n");
    return;
  }
  // The pack's number is taken with its first object, because the places of packed objects name
  // the container before it is written.
  if (pack_.is_empty()) container_ = new_number();
  place(number, {Kind::InPack, container_, pack_.add(number, text)});
  if (pack_.is_full()) finish_object_stream();
}

void NewFile::finish_object_stream() {
  if (pack_.is_empty()) return;
  auto [entries, data] = pack_.take();
  stream(container_, std::move(entries), SourceBytes::own(std::move(data)));
}

void NewFile::begin(uint32_t number) {
  // The offset is the length so far, so nothing may be appended between this and the object's
  // head.
  place(number, {Kind::InFile, bytes_.size(), 0});
  bytes_.append(fmt::format("{} 0 obj\n", number));
}

void NewFile::stream(uint32_t number, std::string entries, const SourceBytes& data) {
  // Encryption comes first, so that /Length counts the bytes that really stand in the file.
  if (encryptor_)
    write_plain_stream(number, entries,
                       SourceBytes::own(encryptor_->encrypt_stream({number, 0}, data)));
  else
    write_plain_stream(number, entries, data);
}

void NewFile::write_plain_stream(uint32_t number, std::string_view entries,
                                 const SourceBytes& data) {
  begin(number);
  bytes_.append(fmt::format("<<{} /Length {} >>\nstream\n", entries, data.size()));
  bytes_.append(data);
  bytes_.append("\nendstream\nendobj\n");
}

std::string NewFile::string(Holder holder, std::string_view bytes) {
  // In an object stream strings are in the clear: the stream as a whole is encrypted.
  if (encryptor_ && holder.is_stream) return encryptor_->encrypt_string({holder.number, 0}, bytes);
  return literal_string(bytes);
}

pdf::ByteChain NewFile::finish(uint32_t root, std::optional<uint32_t> info) && {
  // Without this the objects in the last pack would point to a container that was never written.
  finish_object_stream();
  std::string extra = info ? " /Info " + reference_to(*info) : "";
  if (encryptor_) {
    // This goes straight into the file instead of through object(): a reader needs it in the clear
    // before it can decrypt anything.
    const uint32_t number = new_number();
    begin(number);
    bytes_.append(encryptor_->encrypt_dictionary() + "\nendobj\n");
    extra += " /Encrypt " + reference_to(number);
  }
  // The encryptor's own ID goes first, since the key of a protected file can depend on it.
  extra += " /ID " + (encryptor_ ? encryptor_->file_id() : std::nullopt).value_or(random_id());

  // The table takes the last number. Placing it makes places_ long enough for the loop below, even
  // if some numbers were handed out and never used.
  const uint32_t table = new_number();
  const uint64_t start = bytes_.size();
  place(table, {Kind::InFile, start, 0});
  pdf::CrossReferenceRows rows(start);
  rows.add_head();
  for (uint32_t number = 1; number < next_number_; ++number) {
    const Place& place = places_[number];
    rows.add(place.kind, place.first, place.second);
  }
  // Written plain even in a protected file, as readers must find their way by it before they
  // decrypt.
  write_plain_stream(table,
                     fmt::format("/Type /XRef /Size {} {} /Root {}{} /Filter /FlateDecode",
                                 next_number_, rows.widths(), reference_to(root), extra),
                     SourceBytes::own(pdf::deflate(rows.data())));
  bytes_.append(fmt::format("startxref\n{}\n%%EOF\n", start));
  return std::move(bytes_);
}

}  // namespace pdf_editor::joining
