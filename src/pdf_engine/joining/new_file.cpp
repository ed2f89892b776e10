#include "pdf_engine/joining/new_file.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/random.h"
#include "pdf_engine/pdf/stream_filter.h"

namespace pdf_editor::joining {

using pdf::SourceBytes;

namespace {

/// Readers unpack a whole object stream for one object in it.
constexpr uint16_t most_contained = 200;
constexpr size_t longest_bodies = 1 << 18;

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

void append_big_endian(std::string& text, uint64_t value, int width) {
  for (int shift = (width - 1) * 8; shift >= 0; shift -= 8)
    text += static_cast<char>(value >> shift);
}

std::string random_id() {
  std::string bytes(16, '\0');
  foundation::fill_random({reinterpret_cast<uint8_t*>(bytes.data()), bytes.size()});
  const std::string id = security::hex_string(bytes);
  return fmt::format("[{} {}]", id, id);
}

}  // namespace

std::string reference_to(uint32_t number) {
  return fmt::format("{} 0 R", number);
}

NewFile::NewFile(std::string version, security::ObjectEncryptor* encryptor)
    : encryptor_(encryptor) {
  bytes_.append(fmt::format("%PDF-{}\n%\xE2\xE3\xCF\xD3\n", version));
}

void NewFile::place(uint32_t number, Place place) {
  if (places_.size() <= number) places_.resize(std::max<size_t>(number + 1, 2 * places_.size()));
  places_[number] = place;
}

void NewFile::object(uint32_t number, std::string text) {
  if (contained_ == 0) container_ = new_number();
  place(number, {2, container_, contained_++});
  fmt::format_to(std::back_inserter(index_), "{} {} ", number, bodies_.size());
  bodies_ += text;
  bodies_ += '\n';
  if (contained_ == most_contained || bodies_.size() > longest_bodies) finish_object_stream();
}

void NewFile::finish_object_stream() {
  if (contained_ == 0) return;
  const std::string entries =
      fmt::format("/Type /ObjStm /N {} /First {} /Filter /FlateDecode", contained_, index_.size());
  contained_ = 0;
  stream(container_, entries, SourceBytes::own(pdf::deflate(index_ + bodies_)));
  index_.clear();
  bodies_.clear();
}

void NewFile::begin(uint32_t number) {
  place(number, {1, bytes_.size(), 0});
  bytes_.append(fmt::format("{} 0 obj\n", number));
}

void NewFile::stream(uint32_t number, std::string entries, const SourceBytes& data) {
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
  finish_object_stream();
  std::string extra = info ? " /Info " + reference_to(*info) : "";
  if (encryptor_) {
    const uint32_t number = new_number();
    begin(number);
    bytes_.append(encryptor_->encrypt_dictionary() + "\nendobj\n");
    extra += " /Encrypt " + reference_to(number);
  }
  extra += " /ID " + (encryptor_ ? encryptor_->file_id() : std::nullopt).value_or(random_id());

  const uint32_t table = new_number();
  const uint64_t start = bytes_.size();
  place(table, {1, start, 0});
  const int width = start >> 32 ? 8 : 4;
  std::string rows;
  for (uint32_t number = 0; number < next_number_; ++number) {
    const Place& place = places_[number];
    rows += static_cast<char>(place.kind);
    append_big_endian(rows, place.first, width);
    append_big_endian(rows, number == 0 ? 0xFFFF : place.second, 2);
  }
  write_plain_stream(table,
                     fmt::format("/Type /XRef /Size {} /W [1 {} 2] /Root {}{} /Filter /FlateDecode",
                                 next_number_, width, reference_to(root), extra),
                     SourceBytes::own(pdf::deflate(rows)));
  bytes_.append(fmt::format("startxref\n{}\n%%EOF\n", start));
  return std::move(bytes_);
}

}  // namespace pdf_editor::joining
