#include "pdf_engine/pdf/object_streams.h"

#include <fmt/format.h>

#include <iterator>
#include <utility>

namespace pdf_editor::pdf {

uint16_t ObjectPack::add(uint32_t number, std::string_view text) {
  fmt::format_to(std::back_inserter(index_), "{} {} ", number, bodies_.size());
  // Damaged files have objects that are nothing but "endobj". For one of them, others give up all
  // that stand with it.
  const bool is_word = !text.empty() && text[0] >= 'a' && text[0] <= 'z';
  const bool is_known = text == "true" || text == "false" || text == "null";
  bodies_ += text.empty() || (is_word && !is_known) ? "null" : text;
  bodies_ += '\n';
  return count_++;
}

bool ObjectPack::is_full() const {
  constexpr uint16_t most_objects = 200;
  constexpr size_t longest = 1 << 18;
  return count_ >= most_objects || bodies_.size() > longest;
}

ObjectPack::Stream ObjectPack::take(DeflateEffort effort) {
  const ObjectPack full = std::exchange(*this, {});
  return {fmt::format("/Type /ObjStm /N {} /First {} /Filter /FlateDecode", full.count_,
                      full.index_.size()),
          deflate(full.index_ + full.bodies_, effort)};
}

void CrossReferenceRows::add(Kind kind, uint64_t first, uint16_t second) {
  const auto append = [&](uint64_t value, int width) {
    for (int shift = (width - 1) * 8; shift >= 0; shift -= 8)
      data_ += static_cast<char>(value >> shift);
  };
  data_ += static_cast<char>(kind);
  append(first, width_);
  append(second, 2);
}

std::string CrossReferenceRows::widths() const {
  return fmt::format("/W [1 {} 2]", width_);
}

}  // namespace pdf_editor::pdf
