#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "pdf_editor/form_history/field_names.h"

// What was typed into form fields, to be offered again in others of the same kind. It never leaves
// this computer, and secrets are not kept.

namespace pdf_editor::forms::history {

struct Entry {
  std::string key, value;
  uint32_t used = 1;
  int64_t last = 0;  ///< seconds since 1970; no two values have the same
};

/// A global of the application: `observe_global<History>` hears of changes.
class History {
 public:
  History();  ///< what the data folder holds
  static History read(std::string_view file);
  std::string text() const;

  const std::vector<Entry>& entries() const { return entries_; }
  /// The six values used most that begin with the typed text, or have a word that does. What is
  /// typed in full is not offered.
  std::vector<std::string> suggestions(std::string_view key, std::string_view typed) const;

  void add(std::string_view key, std::string_view value, int64_t now);
  bool remove(std::string_view key, std::string_view value);  ///< false: it was not there
  void clear() { entries_.clear(); }

 private:
  explicit History(std::vector<Entry> entries) : entries_(std::move(entries)) {}
  std::vector<Entry> entries_;
};

/// The one in use.
const History& current();

/// Keeps a typed value, unless the user does not want that or it may be a secret.
void remember(const FieldKey& field, std::string_view value);
/// Nothing when the user does not want any.
std::vector<std::string> suggestions(const FieldKey& field, std::string_view typed);
void forget(const FieldKey& field, std::string_view value);
void clear();

}  // namespace pdf_editor::forms::history
