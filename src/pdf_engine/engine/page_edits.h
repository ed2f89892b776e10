#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/engine/requests.h"
#include "pdf_engine/pdf/byte_chain.h"
#include "pdf_engine/pdf/object.h"

// Small changes of an open document, most of them inside PDFium. Each knows its old and its new
// value, and so its inverse.

namespace pdf_editor::engine {

class EngineDocument;

/// In the page's own space.
struct PageBox {
  float left = 0, bottom = 0, right = 0, top = 0;
  bool operator==(const PageBox&) const = default;
  PageBox normalised() const;
};

struct SetRotation {
  uint32_t engine_page;
  uint8_t before, after;  ///< quarter turns, clockwise
};
struct SetCropBox {
  uint32_t engine_page;
  PageBox before, after;
};
struct SetAnnotationFlags {
  uint32_t engine_page, annotation;
  uint32_t before, after;
};
/// No outline of its own: the document shows the file's.
using EditedOutline = std::shared_ptr<const std::vector<OutlineItem>>;
struct SetOutline {
  EditedOutline before, after;
};

/// An entry of an object's dictionary, its value as it stands in the file; none: it has no such
/// entry.
struct ObjectValue {
  pdf::Reference object;
  std::string key;
  std::optional<std::string> value;
};
/// Changes the file's objects themselves, see ObjectEdits. PDFium loads the document anew.
struct SetObjectValues {
  std::shared_ptr<const std::vector<ObjectValue>> before, after;
  /// What the values refer to. PDFium forgets objects that nothing refers to, and undo may need
  /// them again.
  std::shared_ptr<const std::map<pdf::Reference, pdf::ByteChain>> objects;
};
using PageEdit =
    std::variant<SetRotation, SetCropBox, SetAnnotationFlags, SetOutline, SetObjectValues>;

PageEdit inverse(const PageEdit& edit);
/// The inverses, last change first.
std::vector<PageEdit> inverse(const std::vector<PageEdit>& edits);
/// None when it touches no page.
std::optional<uint32_t> page_of(const PageEdit& edit);

/// All of them or none: when one fails, those before it are taken back.
Result<void, EngineError> apply_page_edits(EngineDocument& document,
                                           const std::vector<PageEdit>& edits);

}  // namespace pdf_editor::engine
