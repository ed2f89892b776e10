#pragma once

#include "pdf_engine/redaction/area.h"

namespace pdf_editor::redact {

/// Finds the few areas near a letter: a page may have tens of thousands of both.
class AreaMap {
 public:
  explicit AreaMap(const Areas& areas);

  /// Those whose bounds reach the box, in their order.
  Areas near(const pdf::Rect& box) const;

 private:
  struct Entry {
    pdf::Rect bounds;
    Area area;
  };
  std::vector<Entry> entries_;
  std::vector<std::vector<size_t>> rows_;  ///< which entries reach each of them
};

/// Without those that are there twice.
Areas distinct(const Areas& areas);

}  // namespace pdf_editor::redact
