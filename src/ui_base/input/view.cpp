/*
 * Builds the element tree of an input and ties it to the code that moves, selects, edits and
 * scrolls, and to screen readers. `render` adds abilities in stages: a disabled input keeps its
 * description and its scrolling, a read-only one also gets focus, presses and movement, and only
 * an editable one gets the editing actions. `describe` tells the value and the selection and takes
 * requests back, while `describe_rows` tells where the characters near the caret stand. What is
 * told counts in the shown text, so offsets pass through `to_shown` on the way out and
 * `from_shown` on the way in.
 */
#include <algorithm>

#include "platform/start_program.h"
#include "ui_base/input/element.h"
#include "ui_base/scrollbar.h"

// What an input is to the rest of the window: an element with a focus, actions and a description.

namespace ui_base::input {

using namespace framework;

namespace {

// Up to this size the whole text is told as the value; beyond it only a part is, and
// `describe_rows` tells no rows at all.
constexpr size_t kLongestValue = 1 << 20;
/// On both sides of the caret each character's place is told: all of them would take longer than a
/// key's time.
constexpr size_t kDescribed = 1024;

/// All of the text; of a very long one what lies around the caret. It moves in steps: each time it
/// differs, a screen reader may read it out anew.
TextRange told_part(const Text& text, size_t caret) {
  constexpr size_t kStep = 2048;
  if (text.size() <= kLongestValue) return {0, text.size()};
  // A caret at 5000 gives step 4096 and the part from 2048 to 8192, which stays the same until the
  // caret reaches 6144 or falls below 4096. So at least 2048 lie on either side of the caret,
  // unless the text ends sooner. The inner `min` keeps the start from wrapping below zero when the
  // caret is in the first step.
  const size_t step = caret / kStep * kStep;
  return text.clip(TextRange{step - std::min(step, kStep), step + 2 * kStep});
}

}  // namespace

Element InputBaseState::render(Window& window) {
  watch_focus(window);
  follow_focus(window);

  const Edges<float>& insets = options_.insets;
  auto root = div()
                  .id("input-state")
                  .relative()
                  .width(full())
                  .min_width(0)
                  .padding_top(insets.top)
                  .padding_right(insets.right)
                  .padding_bottom(insets.bottom)
                  .padding_left(insets.left);
  if (is_multiline()) root.flex_column().height(full());
  root.child(Element(make_node<InputElement>(handle(this))));
  if (is_multiline())
    root.child(scrollbar::Scrollbar{.id = "scrollbar", .scroll = ScrollHandle(scroll_)});
  describe(root, window);
  // Also a text that nobody can change may be longer than its area.
  root.on_wheel(listener([this](const WheelEvent& event, Window& it) { wheel(event, it); }))
      .on_touch(listener([this](const TouchEvent& event, Window& it) { touch(event, it); }));
  // What is added above this line also holds for a disabled input; focus, key context, presses and
  // all actions must come after it.
  if (options_.disabled) return root;

  root.track_focus(focus_)
      .key_context("Input")
      .cursor(Cursor::Text)
      .on_any_press(listener([this](const PressEvent& event, Window& it) { press(event, it); }))
      // A tap may be over before the next frame, which would listen everywhere.
      .on_release(listener([this] { end_drag(); }));
  bind_movement(root);
  if (is_multiline()) bind_rows(root);
  if (can_edit()) bind_editing(root);
  bind_more(root, window);
  return root;
}

// --- Actions -------------------------------------------------------------------------------------

void InputBaseState::bind_movement(Container& root) {
  using enum Towards;
  constexpr Select move = Select::No, select = Select::Yes;
  on<::input::MoveLeft>(root, [=, this](Window& it) { move_sideways(Left, move, it); });
  on<::input::MoveRight>(root, [=, this](Window& it) { move_sideways(Right, move, it); });
  on<ui::SelectLeft>(root, [=, this](Window& it) { move_sideways(Left, select, it); });
  on<ui::SelectRight>(root, [=, this](Window& it) { move_sideways(Right, select, it); });
  on<::input::MoveToPreviousWord>(root, [=, this] { move_by_word(Left, move); });
  on<::input::MoveToNextWord>(root, [=, this] { move_by_word(Right, move); });
  on<::input::SelectToPreviousWordStart>(root, [=, this] { move_by_word(Left, select); });
  on<::input::SelectToNextWordEnd>(root, [=, this] { move_by_word(Right, select); });
  on<::input::MoveHome>(root, [=, this] { move_to_line_edge(Left, move); });
  on<::input::MoveEnd>(root, [=, this] { move_to_line_edge(Right, move); });
  on<::input::MoveToStartOfLine>(root, [=, this] { move_to_line_edge(Left, move); });
  on<::input::MoveToEndOfLine>(root, [=, this] { move_to_line_edge(Right, move); });
  on<::input::SelectToStartOfLine>(root, [=, this] { move_to_line_edge(Left, select); });
  on<::input::SelectToEndOfLine>(root, [=, this] { move_to_line_edge(Right, select); });
  on<::input::MoveToStart>(root, [=, this] { move_to(0, move); });
  on<::input::MoveToEnd>(root, [=, this] { move_to(text_.size(), move); });
  on<::input::SelectToStart>(root, [=, this] { move_to(0, select); });
  on<::input::SelectToEnd>(root, [=, this] { move_to(text_.size(), select); });
  on<::input::SelectAll>(root, [this] { select_all(); });
  on<::input::Copy>(root, [this](Window& it) { copy(it); });
  on<::input::ActivateToken>(root, [this](Window& it) { activate_selected_token(it); });
  // The task captures nothing of the input, so it may still run when the input is gone.
  on<::input::ShowCharacterPalette>(
      root, [] { app().background([] { platform::show_character_palette(); }).detach(); });
  on<::input::Search>(root, [this](Window& it) { open_search(false, it); });
  on<::input::Replace>(root, [this](Window& it) { open_search(true, it); });
  on<::input::Escape>(root, [this](Window& it) { escape(it); });
}

// Called for multi-line inputs only; in a single line these actions stay unbound. Negative counts
// go up.
void InputBaseState::bind_rows(Container& root) {
  constexpr Select move = Select::No, select = Select::Yes;
  on<::input::MoveUp>(root, [=, this] { move_by_rows(-1, move); });
  on<::input::MoveDown>(root, [=, this] { move_by_rows(1, move); });
  on<ui::SelectUp>(root, [=, this] { move_by_rows(-1, select); });
  on<ui::SelectDown>(root, [=, this] { move_by_rows(1, select); });
  // `page()` is asked when the action runs, not when it is bound, so the step fits the area as it
  // is then.
  on<::input::MovePageUp>(root, [=, this] { move_by_rows(-page(), move); });
  on<::input::MovePageDown>(root, [=, this] { move_by_rows(page(), move); });
  on<::input::AddCursorAbove>(root, [this] { add_caret(-1); });
  on<::input::AddCursorBelow>(root, [this] { add_caret(1); });
}

void InputBaseState::bind_editing(Container& root) {
  on<::input::Backspace>(root, [this](Window& it) { backspace(it); });
  on<::input::Delete>(root, [this] { delete_forward(); });
  on<::input::DeleteToPreviousWordStart>(root, [this] { delete_word_back(); });
  on<::input::DeleteToNextWordEnd>(root, [this] { delete_word_forward(); });
  on<::input::DeleteToBeginningOfLine>(root, [this] { delete_to_line_start(); });
  on<::input::DeleteToEndOfLine>(root, [this] { delete_to_line_end(); });
  on<::input::Enter>(root, [this](const ::input::Enter& key, Window& it) { enter(key, it); });
  on<::input::Cut>(root, [this] { cut(); });
  on<::input::Paste>(root, [this](Window& it) { paste(it); });
  on<::input::CorrectSpelling>(
      root, [this](const ::input::CorrectSpelling& it, Window&) { correct_spelling(it); });
  on<::input::LearnSpelling>(root, [this] { learn_spelling(); });
  on<::input::Undo>(root, [this] { undo(); });
  on<::input::Redo>(root, [this] { redo(); });

  // Only a textarea has indentation; for other modes `area_of` gives null and the bindings end
  // here.
  const TextareaMode* area = area_of(mode_);
  if (!area) return;
  on<::input::Indent>(root, [this] { indent(Indentation::More, true); });
  on<::input::Outdent>(root, [this] { indent(Indentation::Less, true); });
  // Without this option the inline actions stay unbound, so the input does not claim their keys.
  if (!area->indents_with_tab) return;
  on<::input::IndentInline>(root, [this] { indent(Indentation::More, false); });
  on<::input::OutdentInline>(root, [this] { indent(Indentation::Less, false); });
}

// --- Screen readers ------------------------------------------------------------------------------

void InputBaseState::describe(Container& root, const Window& window) {
  root.role(is_multiline() ? Role::TextArea : Role::TextField)
      .label(options_.name.empty() ? options_.placeholder : options_.name)
      .description(options_.description)
      .disabled(options_.disabled);
  root.describe([&](AccessNode& node) {
    node.placeholder = options_.placeholder;
    node.read_only = !can_edit();
    node.multiline = is_multiline();
    node.is_secret = masked_ || options_.purpose == InputPurpose::Password;
    // What is hidden from the eye is not read out either.
    if (!window.is_accessibility_active()) return;
    // The shown text, not `text_`, is told, so a masked input does not give its real letters away
    // here. Of several carets only the first selection is told.
    const Text& text = shown_text();
    const Selection& it = selections_.front();
    const TextRange told = told_part(text, to_shown(it.head()));
    // Offsets count from the start of the told part, and what lies outside is pulled to its edge.
    // If 2048 to 8192 is told, a head at 5000 becomes 2952 and an anchor at 1000 becomes 0.
    auto place = [&](size_t offset) {
      return std::clamp(to_shown(offset), told.start, told.end) - told.start;
    };
    node.value = SharedString(text.slice(told));
    node.selection = {place(it.anchor()), place(it.head())};
    node.actions = {AccessAction::SetSelection};
    // Replacing the value is offered only when all of it was told. The request handler checks both
    // conditions again, as the input may have changed since.
    if (can_edit() && told.length() == text.size()) node.actions.push_back(AccessAction::SetValue);
  });
  root.on_access_request(listener([this](const AccessRequest& request) {
    // The part is worked out again because a request counts from its start: with a part that
    // begins at 2048, a requested 10 means 2058 in the shown text, which `from_shown` then turns
    // into a place in the real one. This must use the same rule as the description above.
    const auto [first, last] = told_part(shown_text(), to_shown(selections_.front().head()));
    if (request.action == AccessAction::SetSelection)
      select(
          {from_shown(first + request.selection_start), from_shown(first + request.selection_end)});
    auto* text = std::get_if<std::string>(&request.value);
    // Whoever knows a part of a very long text must not replace all of it.
    const bool is_all = last - first == shown_text().size();
    if (request.action != AccessAction::SetValue || !text || !can_edit() || !is_all) return;
    // `Other` never joins another edit in the undo history, so the replacement is one step of its
    // own.
    type(TextRange{0, text_.size()}, *text, EditKind::Other);
    // Whoever put it there reads it from its start.
    if (is_multiline()) select({});
    // Set after `type` and `select`, so that whatever those two ask of the scroll position does
    // not outlast this.
    scroll_->place = {};
    shows_caret_next_ = false;
  }));
}

void InputBaseState::describe_rows(Window& window) const {
  if (text_.size() > kLongestValue || rows_.is_empty()) return;
  const Text& text = shown_text();
  auto rows = rows_.rows();
  size_t caret = to_shown(selections_.front().head());
  // For a caret at 5000 in a long text these are the rows that hold 3976 and 6024. Both ends are
  // kept within the text, and whole rows are told even where the limit falls inside one.
  size_t first = rows_.row_of({caret - std::min(caret, kDescribed)});
  size_t last = rows_.row_of({std::min(caret + kDescribed, text.size())});
  // Text outside the described rows goes into one plain run before and one after them, without
  // character places. Their start offset keeps the two ids apart, and an empty rest gets no node.
  auto tell_rest = [&](size_t from, size_t to) {
    if (from == to) return;
    AccessNode rest{.role = Role::TextRun, .value = SharedString(text.slice({from, to}))};
    window.with_id({"rest", from}, [&] { window.with_access_node(std::move(rest), {}, [] {}); });
  };
  tell_rest(0, rows[first].start);
  for (size_t i = first; i <= last; ++i) {
    const TextRows::Row& row = rows[i];
    AccessNode run{.role = Role::TextRun};
    // A row that ends its line takes the line break along, while a wrapped one has none to take.
    // In "ab\ncd" the first run covers 0 to 3; the last would reach 6 and is cut to 5.
    size_t end = row.wraps ? row.end : std::min(row.end + 1, text.size());
    run.value = SharedString(text.slice({row.start, end}));
    for (size_t at = row.start; at < end;) {
      size_t next = std::min(text.next_character(at), end);
      // A length must fit into one byte, so a longer character is told as 255; the walk itself
      // still goes on by its full length.
      run.character_lengths.push_back(static_cast<uint8_t>(std::min<size_t>(next - at, 255)));
      // Measured from the left edge of the row, since `bounds` already contains `row.x`.
      run.character_positions.push_back(row.line.x_for_index(at - row.start));
      at = next;
    }
    // All rows are equally high, so the index gives the top: with a line height of 18, row 3
    // begins 54 below the origin. The index must count from the first row of the text, not from
    // `first`.
    Point at{row.x, static_cast<float>(i) * rows_.line_height()};
    run.bounds = {text_origin() + at, {row.line.width(), rows_.line_height()}};
    window.with_id({"row", i}, [&] { window.with_access_node(std::move(run), {}, [] {}); });
  }
  // When the last row was described, both ends are the text's size and nothing is added.
  tell_rest(last + 1 < rows.size() ? rows[last + 1].start : text.size(), text.size());
}

}  // namespace ui_base::input
