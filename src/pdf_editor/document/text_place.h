#pragma once

#include <string>
#include <vector>

#include "framework/element.h"
#include "pdf_engine/engine/document_edit.h"

namespace pdf_editor::document {

/// Shows text that is typed for a document and is not in it yet: over its pages, or a bookmark's
/// name in a window of its own. The document's tool host knows all of them.
class TextPlace : public framework::View {
 public:
  /// Something was typed that the document does not have yet. Counts as unsaved.
  virtual bool is_editing() const { return false; }
  /// The same as the edit that `commit` would make of it now: recovery copies hold it while the
  /// user types on. Notify when it changes.
  struct Typed {
    std::string text;  ///< to see whether it is still the same
    engine::TypedEdit edit;
  };
  virtual std::vector<Typed> typed() const { return {}; }
  /// What was typed last was given up, by Escape or Cancel. As long as nothing else has happened,
  /// Undo opens it again as it was.
  virtual bool has_given_up() const { return false; }
  virtual void take_back(framework::Window&) {}
  /// What was typed last was undone letter by letter, and its place went with the step before: one
  /// press of a key too many. Once the document is as it was then, Redo opens it again.
  virtual bool has_undone() const { return false; }
  virtual void redo_typing(framework::Window&) {}
  /// Redo brings again what was undone there, where it is still being typed.
  virtual bool can_redo() const { return false; }

  /// Brings what was typed into the document, and ends the typing: before closing, another tab or
  /// tool, and other changes. False if the document can't take it; the user was told why.
  Task<bool> finish() { return spawn(commit()); }
  /// The same for saving, in the midst of typing: that goes on where it was.
  Task<bool> bring_in() { return spawn(commit_and_go_on()); }
  /// The user was asked, and does not need what the document can't take.
  virtual void give_up_typing() {}

 protected:
  /// Both run as tasks of the view.
  virtual Task<bool> commit() { co_return true; }
  virtual Task<bool> commit_and_go_on() { return commit(); }
};

}  // namespace pdf_editor::document
