#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace pdf_editor::viewer {

/// A layer over the pages with editors of its own. What others change must leave them alone.
class Writer {
 public:
  /// What stands in the open editor, also while the document has the same.
  struct Writing {
    uint64_t page_id = 0;
    std::string text;
    std::string field = {};     ///< the form field's name, if it is one
    bool is_page_text = false;  ///< it is printed on the page, not laid over it
  };
  virtual std::optional<Writing> writing() const = 0;

 protected:
  ~Writer() = default;
};

}  // namespace pdf_editor::viewer
