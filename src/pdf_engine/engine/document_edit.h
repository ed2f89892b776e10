#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/result.h"
#include "pdf_engine/engine/error.h"
#include "pdf_engine/engine/snapshot.h"
#include "pdf_engine/pdf/object.h"

namespace pdf_editor::engine {

class EngineState;
class EngineDocument;

struct EditTraits {
  EditKind kind;
  Right needs;
  SaveLevel level;
  bool by_assistant = false;
};

/// What an edit leaves: the new page table. Undo needs nothing from it: it goes back to the bytes
/// and pages that were there before.
struct Edited {
  std::vector<PageEntry> pages;
  bool ends_signature = false;  ///< one of those in the file goes, whatever the edit's level
};
using EditResult = Result<Edited, EngineError>;

/// A change of a document: plain data that knows how it is done. `apply` runs on the engine's
/// thread. When it fails, the engine puts everything back that it did to the document so far.
template <class E>
concept Edit = requires(const E& edit, EngineState& state, EngineDocument& document) {
  { edit.traits() } -> std::same_as<EditTraits>;
  { edit.apply(state, document) } -> std::same_as<EditResult>;
};

/// Any edit, immutable and cheap to copy.
class DocumentEdit {
 public:
  template <Edit E>
  DocumentEdit(E edit)
      : value_(std::make_shared<const E>(std::move(edit))),
        traits_(static_cast<const E*>(value_.get())->traits()),
        apply_([](const void* value, EngineState& state, EngineDocument& document) {
          return static_cast<const E*>(value)->apply(state, document);
        }) {}

  const EditTraits& traits() const { return traits_; }
  /// The names of Undo and Redo tell that the user did not make it.
  void set_by_assistant() { traits_.by_assistant = true; }
  EditResult apply(EngineState& state, EngineDocument& document) const {
    return apply_(value_.get(), state, document);
  }

 private:
  std::shared_ptr<const void> value_;
  EditTraits traits_;
  EditResult (*apply_)(const void*, EngineState&, EngineDocument&);
};

/// What is still being typed, for recovery copies.
struct TypedEdit {
  DocumentEdit edit;
  std::optional<DocumentEdit> otherwise = {};  ///< when the document refuses that
};

}  // namespace pdf_editor::engine
