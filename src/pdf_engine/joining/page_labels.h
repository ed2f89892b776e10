#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdf_engine/joining/sink.h"
#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::joining {

/// The number that a page shows: "iv", "A-3".
struct PageLabel {
  std::string style;   ///< "D", "R", "r", "A", "a"; empty: the prefix alone
  std::string prefix;  ///< as it stands in the file
  int64_t number = 1;

  bool goes_on_from(const PageLabel& before) const {
    return style == before.style && prefix == before.prefix &&
           (style.empty() || number == before.number + 1);
  }
};

/// The labels of all pages of a file; nothing when it says nothing about them.
std::optional<std::vector<PageLabel>> read_page_labels(const pdf::Reader& reader, size_t pages);

/// The text of /PageLabels for these pages; empty when no page has a label. Pages without one count
/// on.
std::string page_labels_text(const std::vector<std::optional<PageLabel>>& labels, Sink& sink,
                             Holder holder);

}  // namespace pdf_editor::joining
