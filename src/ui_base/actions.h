#pragma once

#include "framework/action.h"

// The commands of the kit. Key bindings for them stand in key_bindings.cpp; those of the ready-made
// views in ui_component/actions.h.

/// Choosing and confirming in lists, menus and overlays.
namespace ui {
KELVO_ACTION(ui, Cancel);
struct Confirm {
  static constexpr std::string_view action_name = "ui::Confirm";
  bool secondary = false;  ///< with the Control key
  bool operator==(const Confirm&) const = default;
};
KELVO_REGISTER(Confirm);
KELVO_ACTION(ui, SelectUp);
KELVO_ACTION(ui, SelectDown);
KELVO_ACTION(ui, SelectLeft);
KELVO_ACTION(ui, SelectRight);
KELVO_ACTION(ui, SelectFirst);
KELVO_ACTION(ui, SelectLast);
KELVO_ACTION(ui, SelectPageUp);
KELVO_ACTION(ui, SelectPageDown);
KELVO_ACTION(ui, SelectNextColumn);
KELVO_ACTION(ui, SelectPrevColumn);
}  // namespace ui

/// Editing text.
namespace input {
// The caret
KELVO_ACTION(input, MoveLeft);
KELVO_ACTION(input, MoveRight);
KELVO_ACTION(input, MoveUp);
KELVO_ACTION(input, MoveDown);
KELVO_ACTION(input, MoveHome);
KELVO_ACTION(input, MoveEnd);
KELVO_ACTION(input, MovePageUp);
KELVO_ACTION(input, MovePageDown);
KELVO_ACTION(input, MoveToStart);
KELVO_ACTION(input, MoveToEnd);
KELVO_ACTION(input, MoveToPreviousWord);
KELVO_ACTION(input, MoveToNextWord);
KELVO_ACTION(input, MoveToStartOfLine);
KELVO_ACTION(input, MoveToEndOfLine);
// Selection
KELVO_ACTION(input, SelectAll);
KELVO_ACTION(input, SelectToStart);
KELVO_ACTION(input, SelectToEnd);
KELVO_ACTION(input, SelectToStartOfLine);
KELVO_ACTION(input, SelectToEndOfLine);
KELVO_ACTION(input, SelectToPreviousWordStart);
KELVO_ACTION(input, SelectToNextWordEnd);
KELVO_ACTION(input, AddCursorAbove);
KELVO_ACTION(input, AddCursorBelow);
// Deletion
KELVO_ACTION(input, Backspace);
KELVO_ACTION(input, Delete);
KELVO_ACTION(input, DeleteToPreviousWordStart);
KELVO_ACTION(input, DeleteToNextWordEnd);
KELVO_ACTION(input, DeleteToBeginningOfLine);
KELVO_ACTION(input, DeleteToEndOfLine);
// Lines
struct Enter {
  static constexpr std::string_view action_name = "input::Enter";
  bool secondary = false;  ///< with the Control key
  bool shift = false;
  bool operator==(const Enter&) const = default;
};
KELVO_REGISTER(Enter);
KELVO_ACTION(input, Indent);
KELVO_ACTION(input, Outdent);
KELVO_ACTION(input, IndentInline);
KELVO_ACTION(input, OutdentInline);
KELVO_ACTION(input, Escape);
// Clipboard and history
KELVO_ACTION(input, Copy);
KELVO_ACTION(input, Cut);
KELVO_ACTION(input, Paste);
KELVO_ACTION(input, Undo);
KELVO_ACTION(input, Redo);
// Search
KELVO_ACTION(input, Search);
KELVO_ACTION(input, Replace);
// Help with writing
KELVO_ACTION(input, ToggleCodeActions);
KELVO_ACTION(input, GoToDefinition);
KELVO_ACTION(input, ShowCompletions);
KELVO_ACTION(input, ShowHover);
KELVO_ACTION(input, ActivateToken);
KELVO_ACTION(input, ShowCharacterPalette);
/// Replaces the misspelled word that the context menu was opened on.
struct CorrectSpelling {
  static constexpr std::string_view action_name = "input::CorrectSpelling";
  SharedString replacement;
  bool operator==(const CorrectSpelling&) const = default;
};
KELVO_REGISTER(CorrectSpelling);
/// Accepts the misspelled word that the context menu was opened on.
KELVO_ACTION(input, LearnSpelling);
}  // namespace input

/// Moving and resizing the selected item of a grid.
namespace grid_layout {
KELVO_ACTION(grid_layout, MoveLeft);
KELVO_ACTION(grid_layout, MoveRight);
KELVO_ACTION(grid_layout, MoveUp);
KELVO_ACTION(grid_layout, MoveDown);
KELVO_ACTION(grid_layout, GrowWidth);
KELVO_ACTION(grid_layout, ShrinkWidth);
KELVO_ACTION(grid_layout, GrowHeight);
KELVO_ACTION(grid_layout, ShrinkHeight);
KELVO_ACTION(grid_layout, SelectNextItem);
KELVO_ACTION(grid_layout, SelectPreviousItem);
}  // namespace grid_layout

namespace number_input {
KELVO_ACTION(number_input, Increment);
KELVO_ACTION(number_input, Decrement);
}  // namespace number_input

/// Moving the focus through the window.
namespace root {
KELVO_ACTION(root, Tab);
KELVO_ACTION(root, TabPrev);
}  // namespace root
