#pragma once

#include <unordered_set>

#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf {

/// The layers that a document does not show when it is opened.
class HiddenLayers {
 public:
  explicit HiddenLayers(const Reader& reader);

  bool empty() const { return hidden_.empty(); }
  /// What content names: a group, or a choice of several.
  bool hide(Reference layer) const;
  bool hide(const Dictionary& choice) const;

 private:
  const Reader* reader_;
  std::unordered_set<Reference> hidden_;
};

}  // namespace pdf_editor::pdf
