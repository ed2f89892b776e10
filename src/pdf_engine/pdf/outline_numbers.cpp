#include "pdf_engine/pdf/outline_numbers.h"

#include <unicode/uchar.h>

#include <string_view>

#include "foundation/utf8.h"

namespace pdf_editor::pdf::outline {

namespace {

/// Readers and writers disagree on spaces, line breaks and punctuation in titles.
std::u32string letters_and_digits(std::string_view title) {
  std::u32string kept;
  while (!title.empty()) {
    const auto character = static_cast<UChar32>(take_character(title));
    if (u_isUAlphabetic(character) || (U_GET_GC_MASK(character) & U_GC_N_MASK))
      kept += static_cast<char32_t>(character);
  }
  return kept;
}

class Numbering {
 public:
  Numbering(std::span<const StoredItem> stored, const std::function<Reference()>& new_object)
      : stored_(stored), new_object_(new_object) {}

  std::vector<size_t> add(std::span<const EditedItem> items, std::optional<size_t> parent) {
    std::vector<size_t> rows;
    for (const EditedItem& item : items) {
      const size_t row = outline_.items.size();
      rows.push_back(row);
      FlatItem& flat = outline_.items.emplace_back();
      flat.parent = parent;
      flat.item = &item;
      flat.reused = may_reuse(item);
      flat.id = flat.reused ? stored_[*item.stored].id : new_object_();
      used_.insert(flat.id);
      std::vector<size_t> children = add(item.children, row);
      outline_.items[row].children = std::move(children);
    }
    return rows;
  }

  NumberedOutline take(std::vector<size_t> top) {
    outline_.top = std::move(top);
    return std::move(outline_);
  }

 private:
  bool may_reuse(const EditedItem& item) const {
    if (!item.stored || *item.stored >= stored_.size()) return false;
    const StoredItem& stored = stored_[*item.stored];
    return !used_.contains(stored.id) &&
           letters_and_digits(item.title) == letters_and_digits(stored.title);
  }

  std::span<const StoredItem> stored_;
  const std::function<Reference()>& new_object_;
  std::set<Reference> used_;
  NumberedOutline outline_;
};

}  // namespace

NumberedOutline number_outline_items(std::span<const EditedItem> items,
                                     std::span<const StoredItem> stored,
                                     const std::function<Reference()>& new_object) {
  Numbering numbering(stored, new_object);
  std::vector<size_t> top = numbering.add(items, std::nullopt);
  return numbering.take(std::move(top));
}

void mark_closed_items(const Reader& reader, NumberedOutline& outline) {
  for (FlatItem& item : outline.items) {
    if (!item.reused) continue;
    const auto object = reader.get_object(item.id);
    if (object && object->dictionary())
      item.closed = reader.resolve(*object->dictionary(), "Count").integer().value_or(0) < 0;
  }
}

int64_t visible_count_of(const NumberedOutline& outline, std::span<const size_t> rows) {
  int64_t count = 0;
  for (size_t row : rows) {
    const FlatItem& item = outline.items[row];
    count += 1 + (item.closed ? 0 : visible_count_of(outline, item.children));
  }
  return count;
}

}  // namespace pdf_editor::pdf::outline
