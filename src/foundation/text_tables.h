#pragma once

#include <cstddef>
#include <cstdint>

// The texts of assets/texts, as the build puts them into the program. foundation/texts.h reads
// them.

namespace foundation::text_tables {

struct Slot {
  uint64_t hash;    ///< of the key; 0 where the slot is empty
  uint32_t text;    ///< its first text within each language
  bool is_counted;  ///< three texts: one, few, other
};

/// A hash table with open addressing; `slot_count` is a power of two.
extern const size_t slot_count;
extern const Slot slots[];

/// Text `i` of language `l` begins at all_texts[starts[l * text_count + i]] and ends where the next
/// one begins.
extern const size_t text_count;
extern const uint32_t starts[];
extern const char all_texts[];

}  // namespace foundation::text_tables
