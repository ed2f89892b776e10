/*
 * Turns tables of keystrokes and actions, grouped by context, into one flat list of bindings and
 * hands it to the application's keymap. The default table takes the same path as a caller's own
 * groups, so both are flattened by the same rules and keep their written order. Nothing is stored
 * here. The application's keymap is reached at the end of each call, so the application has to
 * exist by then.
 */
#include "ui_base/key_bindings.h"

#include "ui_base/actions.h"

namespace ui_base {

// Works in two stages: first it collects a binding for each key of each group, then it passes them
// on together. Neither stage looks for duplicates: a keystroke listed twice yields two bindings,
// in the order written. A group without keys contributes nothing, and an empty `groups` still
// leads to a call of `add`, with an empty list.
void bind_keys(const std::vector<KeyGroup>& groups) {
  std::vector<framework::KeyBinding> bindings;
  // Group order comes first and key order second, and the table relies on this sequence being
  // kept. With the defaults, Dialog's two keys take places 0 and 1, and Popover's "escape" follows
  // at place 2. The groups are const, so the actions cannot be moved out of them and the caller
  // can use its table again.
  for (const KeyGroup& group : groups)
    for (const auto& [strokes, action] : group.keys)
      bindings.emplace_back(strokes, action, group.context);
  // The list is given away here and must not be read afterwards.
  app().keymap().add(std::move(bindings));
}

// Builds the whole table anew on each call and keeps no mark that it ran, so a second call hands
// the same bindings to the keymap again.
void bind_default_keys() {
  // Order within a group carries meaning: in "Input", "ctrl-insert" stands before "ctrl-c" and
  // "shift-insert" before "ctrl-v", so that the usual shortcut is the last one for its action. One
  // action may also serve several contexts: `ui::SelectUp` comes from "up" in a Tree but from
  // "shift-up" in an Input, so changing what it does touches both. "space" confirms a Select only
  // under the narrower "Select && !Input", while the other Select keys carry no such condition.
  // PopoverContent gives "enter" and "space" `NoAction`, where Popover gives them `Confirm`.
  bind_keys({
      {"Dialog",
       {
           {"escape", ui::Cancel{}},
           {"enter", ui::Confirm{}},
       }},
      {"Popover",
       {
           {"escape", ui::Cancel{}},
           {"enter", ui::Confirm{}},
           {"space", ui::Confirm{}},
       }},
      {"PopoverContent",
       {
           {"escape", ui::Cancel{}},
           {"enter", framework::NoAction{}},
           {"space", framework::NoAction{}},
       }},
      {"Combobox",
       {
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
           {"enter", ui::Confirm{}},
           {"ctrl-enter", ui::Confirm{.secondary = true}},
           {"escape", ui::Cancel{}},
       }},
      {"Select && !Input",
       {
           {"space", ui::Confirm{}},
       }},
      {"Select",
       {
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
           {"enter", ui::Confirm{}},
           {"ctrl-enter", ui::Confirm{.secondary = true}},
           {"escape", ui::Cancel{}},
       }},
      {"TimeField",
       {
           {"up", number_input::Increment{}},
           {"down", number_input::Decrement{}},
           {"left", ui::SelectLeft{}},
           {"right", ui::SelectRight{}},
           {"tab", ui::SelectNextColumn{}},
           {"shift-tab", ui::SelectPrevColumn{}},
           {"backspace", input::Delete{}},
           {"delete", input::Delete{}},
       }},
      {"Input",
       {
           {"backspace", input::Backspace{}},
           {"shift-backspace", input::Backspace{}},
           {"delete", input::Delete{}},
           {"shift-delete", input::Delete{}},
           {"ctrl-backspace", input::DeleteToPreviousWordStart{}},
           {"ctrl-delete", input::DeleteToNextWordEnd{}},
           {"enter", input::Enter{}},
           {"shift-enter", input::Enter{.shift = true}},
           {"ctrl-enter", input::Enter{.secondary = true}},
           {"escape", input::Escape{}},
           {"up", input::MoveUp{}},
           {"down", input::MoveDown{}},
           {"left", input::MoveLeft{}},
           {"right", input::MoveRight{}},
           {"pageup", input::MovePageUp{}},
           {"pagedown", input::MovePageDown{}},
           {"tab", input::IndentInline{}},
           {"shift-tab", input::OutdentInline{}},
           {"ctrl-]", input::Indent{}},
           {"ctrl-[", input::Outdent{}},
           {"shift-left", ui::SelectLeft{}},
           {"shift-right", ui::SelectRight{}},
           {"shift-up", ui::SelectUp{}},
           {"shift-down", ui::SelectDown{}},
           {"shift-alt-left", ui::SelectLeft{}},
           {"shift-alt-right", ui::SelectRight{}},
           {"ctrl-alt-up", input::AddCursorAbove{}},
           {"ctrl-alt-down", input::AddCursorBelow{}},
           {"home", input::MoveHome{}},
           {"end", input::MoveEnd{}},
           {"ctrl-home", input::MoveToStart{}},
           {"ctrl-end", input::MoveToEnd{}},
           {"ctrl-shift-home", input::SelectToStart{}},
           {"ctrl-shift-end", input::SelectToEnd{}},
           {"shift-home", input::SelectToStartOfLine{}},
           {"shift-end", input::SelectToEndOfLine{}},
           {"ctrl-shift-left", input::SelectToPreviousWordStart{}},
           {"ctrl-shift-right", input::SelectToNextWordEnd{}},
           {"ctrl-a", input::SelectAll{}},
           {"ctrl-insert", input::Copy{}},  // menus show the last one
           {"shift-insert", input::Paste{}},
           {"ctrl-c", input::Copy{}},
           {"ctrl-x", input::Cut{}},
           {"ctrl-v", input::Paste{}},
           {"ctrl-left", input::MoveToPreviousWord{}},
           {"ctrl-right", input::MoveToNextWord{}},
           {"ctrl-z", input::Undo{}},
           {"ctrl-y", input::Redo{}},
           {"ctrl-shift-z", input::Redo{}},
           {"ctrl-.", input::ToggleCodeActions{}},
           {"ctrl-f", input::Search{}},
           {"ctrl-h", input::Replace{}},
       }},
      {"GridLayout",
       {
           {"left", grid_layout::MoveLeft{}},
           {"right", grid_layout::MoveRight{}},
           {"up", grid_layout::MoveUp{}},
           {"down", grid_layout::MoveDown{}},
           {"shift-left", grid_layout::ShrinkWidth{}},
           {"shift-right", grid_layout::GrowWidth{}},
           {"shift-up", grid_layout::ShrinkHeight{}},
           {"shift-down", grid_layout::GrowHeight{}},
           {"tab", grid_layout::SelectNextItem{}},
           {"shift-tab", grid_layout::SelectPreviousItem{}},
           {"escape", ui::Cancel{}},
       }},
      {"Sheet",
       {
           {"escape", ui::Cancel{}},
       }},
      {"ColorPicker",
       {
           {"enter", ui::Confirm{}},
           {"escape", ui::Cancel{}},
       }},
      {"NumberInput",
       {
           {"up", number_input::Increment{}},
           {"down", number_input::Decrement{}},
       }},
      {"Tree",
       {
           {"up", ui::SelectUp{}},
           {"down", ui::SelectDown{}},
           {"left", ui::SelectLeft{}},
           {"right", ui::SelectRight{}},
       }},
      {"TextView",
       {
           {"ctrl-c", input::Copy{}},
           {"ctrl-a", input::SelectAll{}},
       }},
      {"Root",
       {
           {"tab", root::Tab{}},
           {"shift-tab", root::TabPrev{}},
           {"ctrl-c", input::Copy{}},
       }},
  });
}

}  // namespace ui_base
