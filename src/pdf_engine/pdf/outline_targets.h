#pragma once

#include <optional>

#include "pdf_engine/pdf/named_dests.h"
#include "pdf_engine/pdf/page_tree.h"

namespace pdf_editor::pdf::outline {

/// Where bookmarks lead to.
class OutlineTargets {
 public:
  /// Both must outlive it.
  OutlineTargets(const Reader& reader, const PageTree& tree)
      : reader_(reader), tree_(tree), names_(dests::NamedDests::build(reader)) {}

  /// The place of the page in the file; none for other files, addresses and lost pages.
  std::optional<uint32_t> page_of(const Dictionary& bookmark) const;

 private:
  const Reader& reader_;
  const PageTree& tree_;
  dests::NamedDests names_;
};

}  // namespace pdf_editor::pdf::outline
