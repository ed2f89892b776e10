#pragma once

#include <string>
#include <vector>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::save {

/// What the signatures of a file forbid to change.
struct FieldLocks {
  /// What a certified document may be changed in and stay certified: nothing, its fields, or its
  /// comments as well.
  enum class Certified : uint8_t { Nothing = 1, Fields = 2, Comments = 3 };
  Certified changes = Certified::Comments;

  /// Form fields by full name.
  struct Rule {
    enum class Covers { All, Listed, AllButListed };
    Covers covers = Covers::All;
    std::vector<std::string> names;
  };
  std::vector<Rule> rules;

  static FieldLocks read(const pdf::Reader& reader);
  /// A rule for "parent" covers "parent.child" too.
  bool cover(std::string_view full_name) const;
};

/// The names along the field's parents, joined with points.
std::string full_field_name(const pdf::Reader& reader, const pdf::Dictionary& field);

}  // namespace pdf_editor::save
