/*
 * Changes an input's text and keeps carets, tokens, highlights and history in step with it.
 * Typing, deleting, pasting and indenting describe their work as edits in offsets of the present
 * text and hand them to apply, which replaces the text, sets the carets, runs the mask and records
 * the step. Text being composed and undo steps are replaced directly, without apply. Composed text
 * is not in the history, so editing first takes it back or commits it.
 */
#include <algorithm>
#include <charconv>
#include <set>

#include "foundation/read_number.h"
#include "foundation/utf8.h"
#include "platform/secret.h"
#include "ui_base/input/state.h"

namespace ui_base::input {

using namespace framework;

namespace {

/// Where a place goes when edits, sorted by start, are made. What is inserted there goes before it.
template <class Edits>
size_t moved_by(const Edits& edits, size_t offset) {
  // Edits that begin behind the offset do not count, hence the need for sorting. With 2..5
  // replaced by "x", offset 7 becomes 7 + 1 - 3 = 5, while offset 3, inside the range, becomes 3 +
  // 1 - 1 = 3, right behind the "x".
  size_t moved = offset;
  for (const auto& [range, text] : edits) {
    if (range.start > offset) break;
    moved += text.size();
    moved -= std::min(range.end, offset) - range.start;
  }
  return moved;
}

}  // namespace

// --- The edit ------------------------------------------------------------------------------------

void InputBaseState::replace_text(TextRange range, std::string_view with) {
  TextShift shift{range.start, range.end, with.size()};
  for (auto& [layer, styles] : styles_) styles.follow(shift);
  for (auto& [layer, highlights] : highlights_) highlights.follow(shift);
  // An insertion drops a token only when strictly inside it, at its edge the token stays; a
  // replacement drops those it overlaps. This comes before the shift, as the ranges compared are
  // those of the old text.
  tokens_.erase_if([&](const InlineToken& it) {
    size_t start = it.range.start, end = it.range.end;
    return range.empty() ? start < range.start && range.start < end
                         : start < range.end && range.start < end;
  });
  tokens_.follow(shift);
  text_replaced(shift, with);
  // Is handed the text as it was before the edit, so it must come before the replacement below.
  if (!masked_) rows_.expect_edit(text_, range);
  ++text_version_;
  text_.replace(range, with);
}

Selections InputBaseState::moved_selections(const Edits& edits) const {
  Selections moved = selections_;
  for (Selection& it : moved) {
    it.start = moved_by(edits, it.start);
    it.end = moved_by(edits, it.end);
    it.goal_x.reset();
  }
  return moved;
}

InputBaseState::Edit InputBaseState::edit_at(const Selection& selection, std::string_view text) {
  // Typing "a" with the caret 3 columns behind the line's end puts three spaces before it.
  // Deleting or breaking the line there needs no such filling.
  const bool fills_up = !text.empty() && text.front() != '\n' && text.front() != '\r';
  std::string filled(fills_up ? selection.past_end : 0, ' ');
  return {selection.range(), filled.append(text)};
}

void InputBaseState::replace_ranges(std::vector<TextRange> ranges, std::string_view with) {
  take_back_composition();
  if (!can_edit() || ranges.empty()) return;
  Edits edits;
  for (TextRange range : ranges) edits.push_back({range, filter(with)});
  fit_length(edits);
  Selections after = moved_selections(edits);
  apply(std::move(edits), EditKind::Other, std::move(after));
}

std::string InputBaseState::filter(std::string_view text) const {
  auto* line = std::get_if<InputMode>(&mode_);
  if (!line) return std::string(text);
  std::string result = line->mask.is_number() ? line->mask.plain_number(text) : std::string(text);
  std::erase_if(result, [](char c) { return c == '\t' || c == '\n' || c == '\r'; });
  return result;
}

// An empty text passes whatever the mask and the validator say, so a field can be cleared.
bool InputBaseState::accepts(std::string_view text) const {
  auto* line = std::get_if<InputMode>(&mode_);
  if (!line || text.empty()) return true;
  return line->mask.is_valid(text) && (!line->validate || line->validate(text));
}

bool InputBaseState::refuses(const Edits& edits) const {
  std::string wanted = value();
  for (auto edit = edits.rbegin(); edit != edits.rend(); ++edit)
    wanted.replace(edit->range.start, edit->range.length(), edit->text);
  // What the program has set against the rules can be mended step by step.
  bool refused = !accepts(wanted) && accepts(value());
  if (is_secret_) platform::wipe(wanted);
  return refused;
}

// Replaced text counts as freed, and the room left is split evenly between the edits, of which
// there must be one at least. With a limit of 10, a length of 7 and two carets, each may insert
// (10 - 7) / 2 = 1 character.
void InputBaseState::fit_length(Edits& edits) const {
  if (!max_length_) return;
  size_t length = foundation::count_characters(value());
  for (const Edit& edit : edits) length -= foundation::count_characters(text_.slice(edit.range));
  size_t room = length < *max_length_ ? (*max_length_ - length) / edits.size() : 0;
  for (Edit& edit : edits) {
    Text text(edit.text);
    size_t end = text.offset_of_code_point(room);
    if (end == text.size()) continue;
    // No half characters: either all of an emoji or nothing.
    if (size_t next = text.next_character(text.previous_character(end)); next > end)
      end = text.previous_character(end);
    edit.text.resize(end);
  }
}

void InputBaseState::type(std::optional<TextRange> range, std::string_view input,
                          std::optional<EditKind> kind) {
  take_back_composition();
  if (!can_edit()) return;
  std::string text = filter(input);
  // Input of which the filter leaves nothing must not delete the selection; only an empty input
  // means that.
  if (text.empty() && !input.empty()) return;
  bool by_user = !range && !kind;
  if (by_user && handles_typing(text)) return typed(text);
  normalize(selections_);
  Edits edits;
  if (range)
    edits.push_back({text_.clip(*range), text});
  else
    for (const Selection& selection : selections_) edits.push_back(edit_at(selection, text));
  fit_length(edits);
  bool inserts = !text.empty() && !has_line_break(text) &&
                 std::ranges::all_of(edits, [](const Edit& it) { return it.range.empty(); });
  apply(std::move(edits), kind.value_or(inserts ? EditKind::Insert : EditKind::Other));
  if (by_user) typed(text);
}

void InputBaseState::apply(Edits edits, EditKind kind, std::optional<Selections> after) {
  // Widening to whole tokens may make edits overlap, so it comes before they are sorted and
  // joined.
  if (shows_tokens())
    for (Edit& edit : edits) edit.range = around_tokens(edit.range);
  std::ranges::stable_sort(edits, {}, [](const Edit& it) { return it.range.start; });
  Edits joined;
  // Overlapping edits become one with the text of the first: 2..6 and 4..9 give 2..9. Those that
  // only touch stay apart.
  for (Edit& edit : edits) {
    if (!joined.empty() && edit.range.start < joined.back().range.end)
      joined.back().range.end = std::max(joined.back().range.end, edit.range.end);
    else
      joined.push_back(std::move(edit));
  }
  auto does_nothing = [](const Edit& it) { return it.range.empty() && it.text.empty(); };
  if (std::ranges::all_of(joined, does_nothing)) {
    history_.end_step();
    if (after) selections_ = std::move(*after), caret_moved();
    return;
  }

  // Only single lines may refuse or rewrite a text, and those are short.
  std::string before = is_multiline() ? std::string() : value();
  // Comes before the first replacement, so a refused edit leaves text, carets and history as they
  // are.
  if (!is_multiline() && refuses(joined)) return;
  std::vector<TextChange> changes;
  // Going from back to front keeps the offsets of the edits still to come valid. Text and tokens
  // are saved before replace_text drops them, and replay relies on this order of the changes.
  for (auto edit = joined.rbegin(); edit != joined.rend(); ++edit) {
    changes.push_back({edit->range.start, std::string(text_.slice(edit->range)), edit->text,
                       tokens_in(edit->range)});
    replace_text(edit->range, edit->text);
  }

  Selections selections_before = selections_;
  if (after) {
    selections_ = std::move(*after);
  } else {
    selections_.clear();
    // Carets at 2 and 5 typing "x" land at 3 and 7, the second being moved by both insertions. An
    // edit that covers an old selection takes over its id.
    for (const Edit& edit : joined) {
      auto owner = std::ranges::find_if(selections_before, [&](const Selection& it) {
        return it.start >= edit.range.start && it.end <= edit.range.end;
      });
      bool is_known = owner != selections_before.end();
      uint64_t id = is_known             ? owner->id
                    : joined.size() == 1 ? selections_before.front().id
                                         : next_selection_++;
      selections_.push_back(Selection::caret(id, moved_by(joined, edit.range.end)));
    }
    auto primary = std::ranges::find(selections_, selections_before.front().id, &Selection::id);
    if (primary != selections_.end()) std::iter_swap(selections_.begin(), primary);
  }
  if (apply_mask()) {
    // Deleting a separator that the mask writes again steps over it.
    if (value() == before) {
      // Backspace behind the "/" of "12/3" leaves "123", which the mask may turn into "12/3"
      // again: the caret goes to 2, and as the value is the same, neither the history nor a Change
      // event hears of it.
      selections_ = {Selection::caret(selections_.front().id, joined.front().range.start)};
      return shown_changed();
    }
    changes = {{0, std::move(before), value()}};
    kind = EditKind::Other;
  }
  normalize(selections_);
  at_row_end_ = false;
  if (is_secret_) {
    platform::wipe(before);
    for (TextChange& change : changes)
      platform::wipe(change.old_text), platform::wipe(change.new_text);
  } else {
    history_.record(std::move(changes), kind, std::move(selections_before), selections_);
  }
  text_changed();
}

bool InputBaseState::apply_mask() {
  auto* line = std::get_if<InputMode>(&mode_);
  if (!line || line->mask.is_empty()) return false;
  std::string masked = line->mask.apply(value());
  if (masked == value()) return false;
  // What follows the caret stays behind it.
  size_t rest = text_.size() - selections_.front().head();
  text_ = Text(std::move(masked));
  // With "12|34" masked as "1,234", 2 bytes follow the caret, so it goes to 5 - 2 = 3, behind the
  // "2". The minimum covers a mask that leaves less text than that.
  size_t caret = text_.clip(text_.size() - std::min(rest, text_.size()));
  selections_ = {Selection::caret(selections_.front().id, caret)};
  return true;
}

void InputBaseState::text_changed() {
  shown_changed();
  tell(InputEvent::Kind::Change);
}

void InputBaseState::keep_in_limits() {
  auto* line = std::get_if<InputMode>(&mode_);
  if (!line || (!line->minimum && !line->maximum) || !can_edit()) return;
  std::string text = unmasked_value();
  const auto number = foundation::read_number<double>(foundation::without_plus(text));
  if (!number) return;
  double kept = *number;
  if (line->minimum) kept = std::max(kept, *line->minimum);
  if (line->maximum) kept = std::min(kept, *line->maximum);
  // A number within the limits keeps the user's way of writing it, such as "5.0".
  if (kept == *number) return;
  // Fixed notation can take more than 300 digits for very large or very small doubles.
  char buffer[400];
  auto written = std::to_chars(buffer, buffer + sizeof buffer, kept, std::chars_format::fixed);
  std::string_view result(buffer, static_cast<size_t>(written.ptr - buffer));
  if (accepts(result)) replace_all(result);
}

// --- Text that is being composed -----------------------------------------------------------------

void InputBaseState::compose(std::optional<TextRange> range, std::string_view text,
                             std::optional<TextRange> selection_in_text) {
  if (!can_edit() || (!composition_ && text.empty())) return;
  if (!composition_ || range) {
    commit_composition();
    if (range) {
      TextRange target = text_.clip(*range);
      selections_ = {{selections_.front().id, target.start, target.end}};
    }
    TextRange target = selections_.front().range();
    // Kept before the text is replaced, since replace_text drops the tokens it overlaps and the
    // old text is needed to take the composition back.
    composition_ = {target, std::string(text_.slice(target)), tokens_in(target), selections_};
  }
  std::string shown = filter(text);
  // Composing over a selection and then emptying the composition brings the selection back only to
  // delete it, this time as an ordinary edit through apply.
  if (shown.empty()) {
    take_back_composition();
    if (!selections_.front().empty()) type({}, {});
    return;
  }
  TextRange& marked = composition_->marked;
  // Replaces what was shown last: "ka" at 3 marks 3..5, and a following "kan" replaces 3..5 and
  // marks 3..6.
  replace_text(marked, shown);
  marked.end = marked.start + shown.size();
  TextRange inside = selection_in_text.value_or(TextRange{shown.size(), shown.size()});
  selections_ = {{selections_.front().id, marked.start + std::min(inside.start, shown.size()),
                  marked.start + std::min(inside.end, shown.size())}};
  shown_changed();
}

void InputBaseState::take_back_composition() {
  if (!composition_) return;
  // The saved tokens return only after the text, as replace_text would drop them again.
  Composition ended = *std::exchange(composition_, std::nullopt);
  replace_text(ended.marked, ended.replaced);
  add_tokens(std::move(ended.tokens));
  selections_ = std::move(ended.before);
  shown_changed();
}

void InputBaseState::commit_composition() {
  if (!composition_) return;
  // Copied out because type removes the composition before it enters the text as an ordinary edit.
  // The history thus sees one change, from the text before composing to the final one.
  std::string text(text_.slice(composition_->marked));
  type({}, text);
}

// --- Deletion ------------------------------------------------------------------------------------

void InputBaseState::erase(EditKind kind, FunctionRef<size_t(size_t)> target) {
  // The target tells how far a bare caret deletes, in either direction; a selection is deleted
  // itself. A target equal to the caret deletes nothing.
  take_back_composition();
  if (!can_edit()) return;
  Edits edits;
  bool has_range = false, is_past_end = false;
  for (const Selection& it : selections_) {
    has_range |= !it.empty();
    is_past_end |= it.past_end > 0;
    size_t other = !it.empty() ? it.end : it.past_end > 0 ? it.start : target(it.start);
    edits.push_back({{std::min(it.start, other), std::max(it.start, other)}, ""});
  }
  if (!is_past_end) return apply(std::move(edits), has_range ? EditKind::Other : kind);
  // Behind a line's end there is nothing to delete, but the caret comes back.
  std::ranges::sort(edits, {}, [](const Edit& it) { return it.range.start; });
  Selections after = moved_selections(edits);
  for (Selection& it : after)
    if (!has_range && it.past_end > 0)
      it.past_end = kind == EditKind::DeleteBackward ? it.past_end - 1 : 0;
  apply(std::move(edits), EditKind::Other, std::move(after));
}

void InputBaseState::backspace(Window&) {
  // Also at the start of the text the key is the text's: further out it deletes marks and pages.
  if (handles_backspace()) return;
  erase(EditKind::DeleteBackward, [&](size_t at) { return text_.previous_character(at); });
}

void InputBaseState::delete_forward() {
  erase(EditKind::DeleteForward, [&](size_t at) { return text_.next_character(at); });
}

void InputBaseState::delete_word_back() {
  // The borders of words would tell something about a masked text, so all before the caret goes.
  erase(EditKind::Other, [&](size_t at) { return masked_ ? 0 : text_.previous_word_start(at); });
}

void InputBaseState::delete_word_forward() {
  // First the spaces, then the word; a line break only by itself.
  erase(EditKind::Other, [&](size_t at) {
    if (masked_) return text_.size();
    size_t line_end = clip_caret(text_.line_around(at).end);
    if (at == line_end) return text_.next_character(at);
    // In "foo bar" with the caret at 3, the word ends at 7 and starts at 4, so only 3..4 is
    // deleted; the next call finds a start not behind the caret and deletes up to the word's end.
    size_t end = text_.next_word_end(at), start = text_.previous_word_start(end);
    return std::min(start > at ? start : end, line_end);
  });
}

void InputBaseState::delete_to_line_start() {
  erase(EditKind::Other, [&](size_t at) {
    size_t start = text_.line_around(at).start;
    return at == start ? text_.previous_character(at) : start;
  });
}

void InputBaseState::delete_to_line_end() {
  erase(EditKind::Other, [&](size_t at) {
    size_t end = clip_caret(text_.line_around(at).end);
    return at == end ? text_.next_character(at) : end;
  });
}

// --- Lines ---------------------------------------------------------------------------------------

void InputBaseState::enter(const ::input::Enter& action, Window& window) {
  const TextareaMode* area = area_of(mode_);
  commit_composition();
  drop_suggestion();
  // With submit_on_enter, Enter alone is passed on and Shift+Enter breaks the line. The event
  // below follows either way.
  if (!area || action.secondary || (area->submit_on_enter && !action.shift)) {
    history_.end_step();
    window.propagate();
  } else {
    break_line();
  }
  emit(InputEvent{InputEvent::Kind::Enter, action.secondary, action.shift});
}

void InputBaseState::escape(Window& window) {
  // One press ends one thing at most: further carets, then a suggestion or handles, a composition,
  // and the text if the options say so. Only after these does the key go further out.
  if (selections_.size() > 1) {
    selections_.resize(1);
    return notify();
  }
  if (drop_suggestion() || hide_handles(window)) return;
  if (composition_) return take_back_composition();
  if (options_.clears_on_escape && can_edit() && !text_.empty()) return replace_all("");
  window.propagate();
  tell(InputEvent::Kind::Escape);
}

void InputBaseState::indent(Indentation direction, bool whole_lines) {
  commit_composition();
  if (direction == Indentation::More && !whole_lines && handles_tab()) return;
  const TextareaMode& area = *area_of(mode_);
  std::string unit = area.indent_with_tabs ? "\t" : std::string(area.indent_size, ' ');
  for (const Selection& it : selections_) whole_lines |= !it.empty();

  // A set, so that several carets in a line indent it once, and sorted, as moved_selections
  // requires.
  std::set<size_t> places;
  for (const Selection& it : selections_) {
    if (!whole_lines && direction == Indentation::More) {
      places.insert(it.head());
      continue;
    }
    for (size_t line = text_.line_at(it.start); line <= text_.line_at(it.end); ++line)
      places.insert(text_.line(line).start);
  }
  Edits edits;
  for (size_t place : places) {
    if (direction == Indentation::More)
      edits.push_back({{place, place}, unit});
    else if (text_.slice({place, text_.size()}).starts_with(unit))
      edits.push_back({{place, place + unit.size()}, ""});
  }
  if (edits.empty()) return;
  Selections after = moved_selections(edits);
  apply(std::move(edits), EditKind::Other, std::move(after));
}

// --- History and clipboard -----------------------------------------------------------------------

void InputBaseState::undo() {
  // What is being composed is not in the history yet, so undo ends there and leaves the last step
  // alone.
  if (composition_) return take_back_composition();
  replay(history_.undo(), true);
}

void InputBaseState::redo() {
  take_back_composition();
  replay(history_.redo(), false);
}

void InputBaseState::replay(UndoManager::Step* step, bool backwards) {
  if (!step) return;
  // Changes lie from back to front, so undo runs them from the front. For "x" typed at 2 and 5 it
  // removes 2..3 first, which brings the other from 6 back to 5, where its change expects it. The
  // tokens are swapped, so the opposite direction finds those it has to restore.
  auto change = [&](TextChange& it) {
    TextRange range = backwards ? it.new_range() : it.old_range();
    auto tokens = tokens_in(range);
    replace_text(range, backwards ? it.old_text : it.new_text);
    add_tokens(std::exchange(it.tokens, std::move(tokens)));
  };
  if (backwards)
    std::for_each(step->changes.rbegin(), step->changes.rend(), change);
  else
    std::ranges::for_each(step->changes, change);
  selections_ = backwards ? step->before : step->after;
  at_row_end_ = false;
  text_changed();
}

std::string InputBaseState::selected_text() const {
  // The primary selection is first in the list wherever it stands in the text. The line breaks put
  // between the parts are where paste_text splits.
  Selections sorted = selections_;
  std::ranges::sort(sorted, {}, &Selection::start);
  std::string text;
  for (const Selection& it : sorted) {
    if (it.empty()) continue;
    if (!text.empty()) text += '\n';
    text += text_.slice(it.range());
  }
  return text;
}

void InputBaseState::offer_selection() const {
  std::string text = masked_ ? std::string() : selected_text();
  if (!text.empty()) app().platform().write_selection(std::move(text));
}

void InputBaseState::copy(Window& window) {
  std::string text = selected_text();
  if (text.empty()) return window.propagate();
  if (!masked_) app().platform().write_clipboard({.text = std::move(text)});
}

void InputBaseState::cut() {
  commit_composition();
  std::string text = selected_text();
  if (text.empty() || masked_) return;
  app().platform().write_clipboard({.text = std::move(text)});
  // An empty text deletes the selections; giving a kind keeps it from counting as typing.
  type({}, {}, EditKind::Other);
}

void InputBaseState::paste(Window& window) {
  // Another program may be slow to hand over what it has copied, or hang.
  auto& platform = app().platform();
  auto item = platform.fetch_clipboard();
  if (item.is_finished()) return paste_item(platform.read_clipboard(), window);
  spawn(paste_later(std::move(item), text_version_, selections_, WindowHandle(window.id())))
      .detach();
}

// Whoever went on before it came no longer expects it here.
Task<void> InputBaseState::paste_later(Task<std::optional<ClipboardItem>> coming, uint64_t version,
                                       Selections selections, WindowHandle window) {
  const auto item = co_await std::move(coming);
  // Even an edit undone in the meantime counts, since the version goes up with undo too.
  const bool went_on = !has_focus_ || version != text_version_ || selections != selections_;
  if (!went_on) window.update([&](Window& it) { paste_item(item, it); });
}

Task<void> InputBaseState::drop_selection(size_t place) {
  const uint64_t version = text_version_;
  const std::string text = co_await app().platform().fetch_selection();
  // The place is an offset into the text as it was at the drop, so it holds only while the version
  // is the same.
  if (has_focus_ && version == text_version_ && !text.empty() && can_edit())
    type(TextRange{place, place}, text, EditKind::Other);
}

void InputBaseState::paste_item(const std::optional<ClipboardItem>& item, Window& window) {
  if (!item || !can_edit()) return;
  // A handler gets the item first, and the text is pasted only if it returns false. It runs later,
  // when the field may be gone, so the field is held weakly.
  if (!paste_handler_) return paste_text(item->as_text());
  // It may change this field.
  window.defer([take = paste_handler_, item = *item, self = weak(this)](Window& it) {
    if (!take(item, it))
      self.update([&](InputBaseState& state) { state.paste_text(item.as_text()); });
  });
}

void InputBaseState::paste_text(const std::string& text) {
  if (text.empty() || !can_edit()) return;
  commit_composition();
  normalize(selections_);

  // As many lines as carets: each gets its own.
  std::vector<std::string> lines;
  // Runs up to and including the size, so that a final line break gives an empty last line: "a\n"
  // makes two lines.
  for (size_t start = 0; start <= text.size();) {
    size_t end = std::min(text.find('\n', start), text.size());
    lines.push_back(text.substr(start, end - start));
    start = end + 1;
  }
  if (selections_.size() < 2 || lines.size() != selections_.size())
    return type({}, text, EditKind::Other);
  Selections sorted = selections_;
  std::ranges::sort(sorted, {}, &Selection::start);
  Edits edits;
  for (size_t i = 0; i < lines.size(); ++i) edits.push_back(edit_at(sorted[i], lines[i]));
  fit_length(edits);
  apply(std::move(edits), EditKind::Other);
}

}  // namespace ui_base::input
