#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "ui_base/input/inline_tokens.h"
#include "ui_base/input/selection.h"

namespace ui_base::input {

/// What an edit does. Edits of one kind that continue each other are undone together; `Other`
/// stands alone.
enum class EditKind : uint8_t { Insert, DeleteBackward, DeleteForward, Other };

struct TextChange {
  size_t start = 0;
  std::string old_text, new_text;
  std::vector<InlineToken> tokens = {};  ///< of the one that the text does not hold now
  TextRange old_range() const { return {start, start + old_text.size()}; }
  TextRange new_range() const { return {start, start + new_text.size()}; }
};

/// The history of one input: what changed, and where the carets were before and after.
class UndoManager {
 public:
  struct Step {
    std::vector<TextChange> changes;  ///< in the order in which they were made
    Selections before, after;
    EditKind kind = EditKind::Other;
    size_t last_group = 0;  ///< how many changes the last edit added: one for each caret
  };

  /// Files an edit: a new step, or more of the last one.
  void record(std::vector<TextChange> changes, EditKind kind, Selections before, Selections after);
  /// The next edit begins a new step: the caret moved in between.
  void end_step() { may_join_ = false; }
  void clear() { *this = {}; }

  /// The step that is to be taken back, its last change first; none when there is no more.
  Step* undo();
  Step* redo();
  bool can_redo() const { return !undone_.empty(); }

 private:
  bool continues(const std::vector<TextChange>& changes, EditKind kind) const;

  std::deque<Step> done_;
  std::vector<Step> undone_;
  bool may_join_ = false;
};

}  // namespace ui_base::input
