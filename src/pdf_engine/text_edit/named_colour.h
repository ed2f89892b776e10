#pragma once

#include <string>
#include <unordered_map>

#include "pdf_engine/pdf/reader.h"

// Printers' files choose colours from spaces of the page's resources: "/Cs1 cs 1 scn" may be black,
// and white in another file.

namespace pdf_editor::text_edit {

/// The tables and programs of such spaces. Each is unpacked once, however many colours need it.
class ColourTables {
 public:
  /// Null when `value` leads to none, or to one that is larger than any honest one.
  const pdf::SourceBytes* find(const pdf::Reader& reader, const pdf::Object& value);

 private:
  std::unordered_map<pdf::Reference, pdf::SourceBytes> known_;  // empty: useless
  size_t unpacked_ = 0;
};

/// The operators of a fill, see walk::GraphicsState, behind a plain colour that looks alike:
/// "0 0 0 rg /Cs1 cs 1 scn". Unchanged where they choose a pattern, or name no space.
std::string with_look(const pdf::Reader& reader, const pdf::Dictionary& resources,
                      const std::string& fill, ColourTables& tables);
/// The operators alone, as they are written.
std::string_view without_look(std::string_view fill);

}  // namespace pdf_editor::text_edit
