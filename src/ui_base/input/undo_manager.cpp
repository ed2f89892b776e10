/*
 * Keeps finished edits in two stacks and decides when a new edit joins the newest step, so that a
 * run of typing or deleting is undone at once. `record` files an edit and either extends the last
 * step or pushes a new one. `undo` and `redo` move a step across and return a pointer into the
 * other stack, good only until the history changes again; applying it is the caller's work.
 */
#include "ui_base/input/undo_manager.h"

#include <algorithm>

#include "foundation/utf8.h"
#include "ui_base/input/text.h"

namespace ui_base::input {
namespace {

constexpr size_t kMostSteps = 1000;
constexpr size_t kMostChanges = 1000;  // in one step, letters that were typed among them

/// `last` is where the earlier change stands by now.
bool continues_change(const TextChange& last, const TextChange& next, EditKind kind) {
  if (!last.tokens.empty() || !next.tokens.empty()) return false;
  switch (kind) {
    case EditKind::Insert:
      return last.old_text.empty() && next.old_text.empty() && !has_line_break(last.new_text) &&
             !has_line_break(next.new_text) && next.start == last.new_range().end;
    case EditKind::DeleteBackward:
      return last.new_text.empty() && next.new_text.empty() && next.old_range().end == last.start;
    case EditKind::DeleteForward:
      return last.new_text.empty() && next.new_text.empty() && next.start == last.start;
    case EditKind::Other:
      break;
  }
  return false;
}

}  // namespace

bool UndoManager::continues(const std::vector<TextChange>& changes, EditKind kind) const {
  if (!may_join_ || done_.empty() || kind == EditKind::Other) return false;
  const Step& step = done_.back();
  size_t count = changes.size();
  // The same number of changes stands for the same number of carets. Two limits are needed:
  // single-caret typing grows the text of one change, the rest adds changes.
  if (step.kind != kind || step.last_group != count || step.changes.size() + count > kMostChanges ||
      foundation::count_characters(step.changes.back().new_text) >= kMostChanges)
    return false;
  // Changes of one edit are made from the end of the text to its start: each moves those before it.
  size_t moved = 0;
  // With carets at 3 and 10, typing "a" files starts 10, 3 and then "b" files 12, 4. Going
  // backwards, 3 ends at 4 and matches; it moved the other to 11, which ends at 12 and matches
  // too.
  for (size_t i = count; i-- > 0;) {
    TextChange last = step.changes[step.changes.size() - count + i];
    size_t by = last.new_text.size() - last.old_text.size();  // may wrap around, as the sum does
    last.start += moved;
    moved += by;
    if (!continues_change(last, changes[i], kind)) return false;
  }
  return true;
}

void UndoManager::record(std::vector<TextChange> changes, EditKind kind, Selections before,
                         Selections after) {
  // An edit that changes nothing leaves the redo stack alone, but still ends the step.
  std::erase_if(changes, [](const TextChange& it) {
    return it.old_text == it.new_text && it.tokens.empty();
  });
  if (changes.empty()) return end_step();
  undone_.clear();
  if (continues(changes, kind)) {
    Step& step = done_.back();
    if (kind == EditKind::Insert && changes.size() == 1)
      step.changes.back().new_text += changes.front().new_text;
    else
      step.changes.insert(step.changes.end(), std::make_move_iterator(changes.begin()),
                          std::make_move_iterator(changes.end()));
    // `before` stays as the first edit set it, so undoing returns to where the run began.
    step.after = std::move(after);
    return;
  }
  if (done_.size() == kMostSteps) done_.pop_front();
  size_t count = changes.size();
  done_.push_back({std::move(changes), std::move(before), std::move(after), kind, count});
  may_join_ = kind != EditKind::Other;
}

UndoManager::Step* UndoManager::undo() {
  end_step();
  if (done_.empty()) return nullptr;
  undone_.push_back(std::move(done_.back()));
  done_.pop_back();
  return &undone_.back();
}

UndoManager::Step* UndoManager::redo() {
  end_step();
  if (undone_.empty()) return nullptr;
  done_.push_back(std::move(undone_.back()));
  undone_.pop_back();
  return &done_.back();
}

}  // namespace ui_base::input
