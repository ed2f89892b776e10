#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "pdf_engine/pdf/reader.h"

// Which objects the bookmarks of an edited outline become, and their counts.

namespace pdf_editor::pdf::outline {

struct StoredItem {
  Reference id;
  std::string title;
};

struct EditedItem {
  std::optional<size_t> stored;  ///< the stored item it came from; absent for a new one
  std::string title;
  std::vector<EditedItem> children;
};

/// One edited item with its object. Items stand before their children.
struct FlatItem {
  std::optional<size_t> parent;  ///< index in the flat list; absent at the top
  std::vector<size_t> children;
  const EditedItem* item = nullptr;
  Reference id;
  bool reused = false;  ///< `id` is the stored item's object
  bool closed = false;
};

struct NumberedOutline {
  std::vector<FlatItem> items;
  std::vector<size_t> top;
};

/// An item keeps its stored object, with its target and whatever else it holds, while its title has
/// the same letters and digits. Every other item gets a `new_object`.
NumberedOutline number_outline_items(std::span<const EditedItem> items,
                                     std::span<const StoredItem> stored,
                                     const std::function<Reference()>& new_object);

/// Marks the reused items that the file shows closed: their /Count is negative.
void mark_closed_items(const Reader& reader, NumberedOutline& outline);

/// How many items show below these when they are open: each, and what shows below the open ones.
int64_t visible_count_of(const NumberedOutline& outline, std::span<const size_t> rows);

}  // namespace pdf_editor::pdf::outline
