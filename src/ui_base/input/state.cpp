/*
 * Carries what a program does to an input as a whole: setting its text, selecting, masking,
 * options and decorations, and following the window's focus. `set_value` starts afresh without
 * history, while `replace_all` goes through `apply` like an edit of the user's. Text that is still
 * being composed is dropped, taken back or committed before the text or the selection changes.
 * Version counters tell the caches what is out of date, and `shown_changed` renews what depends on
 * the displayed text.
 */
#include "ui_base/input/state.h"

#include <algorithm>

#include "foundation/utf8.h"
#include "platform/secret.h"
#include "ui_base/global_state.h"

namespace ui_base::input {

using namespace framework;

InputBaseState::InputBaseState(Mode mode, std::string_view text) : mode_(std::move(mode)) {
  focus_.tab_stop(true);
  rows_.set_styler([this](TextRange line) { return styles_in(line); });
  // During construction virtual calls stay in this class, so a derived class gets no `text_set`
  // for this first text.
  set_value(text);
}

InputBaseState::~InputBaseState() {
  if (is_secret_) text_.wipe();
}

std::string InputBaseState::unmasked_value() const {
  auto* line = std::get_if<InputMode>(&mode_);
  return line ? line->mask.unmask(value()) : value();
}

void InputBaseState::set_value(std::string_view text) {
  // Dropped rather than committed: its ranges belong to the text that goes away.
  composition_.reset();
  drag_.reset();
  std::string value = filter(text);
  if (auto* line = std::get_if<InputMode>(&mode_)) value = line->mask.apply(value);
  // A secret's old text is overwritten before the new one comes in, and so is the local copy
  // afterwards.
  if (is_secret_) {
    text_.wipe();
    text_.replace({}, value);
    platform::wipe(value);
  } else {
    text_ = Text(std::move(value));
  }
  // A text area starts with the caret at the top, a single line with it at the end.
  selections_ = {Selection::caret(0, is_multiline() ? 0 : text_.size())};
  at_row_end_ = false;
  history_.clear();
  styles_.clear();
  highlights_.clear();
  tokens_ = {};
  // Has to rise before `shown_changed`, where an open search compares it to decide whether to
  // search again.
  ++text_version_;
  text_set();
  shown_changed();
  scroll_->place = {};
  shows_caret_next_ = false;
}

void InputBaseState::replace_all(std::string_view text) {
  // Comes first, so that the size read below is that of the text without the composition.
  take_back_composition();
  apply({{{0, text_.size()}, filter(text)}}, EditKind::Other);
}

void InputBaseState::insert(std::string_view text) {
  type({}, text, EditKind::Other);
}

void InputBaseState::select(TextRange range) {
  commit_composition();
  // Ends may come in either order: {7, 3} selects {3, 7}.
  if (range.end < range.start) std::swap(range.start, range.end);
  range = text_.clip(range);
  selections_ = {{selections_.front().id, clip_caret(range.start), clip_caret(range.end)}};
  at_row_end_ = false;
  caret_moved();
}

void InputBaseState::select_all() {
  commit_composition();
  history_.end_step();
  const TextRange words{start_before(text_.size()), text_.size()};
  // If the words of a text of 10 bytes start at 2, the first call selects {2, 10} and the next one
  // {0, 10}.
  const size_t start = selection() == words ? 0 : words.start;
  selections_ = {{selections_.front().id, start, text_.size(), selections_.front().reversed}};
  notify();
}

void InputBaseState::set_masked(bool masked) {
  if (masked_ == masked) return;
  masked_ = masked;
  // Runs once, as `is_secret_` is not reset when the text is shown again. Going through
  // `set_value` clears the history, which could still hold the plain text; the selections are
  // saved around it because it resets them.
  if (masked && !is_secret_) {
    is_secret_ = true;
    std::string text = value();
    Selections selections = selections_;
    set_value(text);
    platform::wipe(text);
    selections_ = std::move(selections);
  }
  ++style_version_;
  // Whether words are checked depends on masking, which the text version does not reflect.
  checked_version_.reset();
  shown_changed();
}

void InputBaseState::set_options(InputOptions options) {
  if (options == options_) return;
  bool looks_new = options.placeholder != options_.placeholder;
  bool could_edit = can_edit();
  options_ = std::move(options);
  if (looks_new) ++placeholder_version_;
  // Only the change from editable to locked counts. An unfinished composition must not stay in a
  // text that can no longer be edited.
  if (could_edit && !can_edit()) {
    take_back_composition();
    search_.replace_mode = false;
    locked();
  }
  checked_version_.reset();
  notify();
}

void InputBaseState::set_styles(uint32_t layer, std::vector<StyleDecoration> styles) {
  styles_.erase(layer);
  // An empty list removes the layer.
  if (!styles.empty()) styles_.emplace(layer, std::move(styles));
  ++style_version_;
  notify();
}

void InputBaseState::set_highlights(uint32_t layer, std::vector<HighlightDecoration> highlights) {
  highlights_.erase(layer);
  if (!highlights.empty()) highlights_.emplace(layer, std::move(highlights));
  notify();
}

std::vector<Highlight> InputBaseState::styles_in(TextRange line) const {
  std::vector<Highlight> found;
  // The ranges count bytes of the real text, not of the dots that are drawn.
  if (masked_) return found;
  // Their elements stand there instead.
  if (shows_tokens())
    tokens_.for_each_in(line, [&](const InlineToken& it) {
      found.push_back({.start = std::max(it.range.start, line.start) - line.start,
                       .end = std::min(it.range.end, line.end) - line.start,
                       .fade_out = 1});
    });
  for (const auto& [layer, styles] : styles_)
    styles.for_each_in(line, [&](const StyleDecoration& it) {
      // The copy gets offsets from the start of the line, cut to it: {5, 12} in a line {8, 20}
      // becomes {0, 4}. The map is ordered by layer, so higher layers come later in the result.
      Highlight style = it.style;
      style.start = std::max(it.range.start, line.start) - line.start;
      style.end = std::min(it.range.end, line.end) - line.start;
      found.push_back(std::move(style));
    });
  return found;
}

void InputBaseState::shown_changed() {
  dots_ = {};
  if (masked_) {
    std::string dots;
    // One dot for each character, not for each byte: "Zoë" has 4 bytes and gets 3 dots.
    for (size_t i = foundation::count_characters(value()); i > 0; --i) dots += kDot;
    dots_ = Text(std::move(dots));
  }
  // A closed search can wait: stepping and replacing refresh by themselves.
  if (search_.open) refresh_matches();
  caret_moved();
}

// --- Focus ---------------------------------------------------------------------------------------

void InputBaseState::focus(Window& window) {
  if (options_.disabled) return;
  window.focus(focus_);
  keeps_selection_ = true;
  if (window.is_active()) blink_.update([](BlinkCursor& it) { it.start(); });
}

bool InputBaseState::is_focused(const Window& window) const {
  if (options_.disabled) return false;
  // While its own menu has the focus the input still counts as focused, so `follow_focus` sees no
  // change and tells no Blur.
  return focus_.is_focused(window) || global_state::GlobalState::current().is_menu_context(focus_);
}

void InputBaseState::watch_focus(Window& window) {
  // Subscribes once per window; when the input turns up in another one, the old subscriptions are
  // replaced.
  if (std::exchange(watched_window_, window.id()) == window.id()) return;
  auto follow = [this](Window& it) { follow_focus(it); };
  window_subscriptions_.clear();
  window_subscriptions_.push_back(window.on_focus(focus_, listener(follow)));
  window_subscriptions_.push_back(window.on_blur(focus_, listener(follow)));
  window_subscriptions_.push_back(window.observe_activation(listener([this](Window& it) {
    end_drag();
    blink_.update([&](BlinkCursor& cursor) {
      if (it.is_active() && has_focus_)
        cursor.start();
      else
        cursor.stop();
    });
    notify();
  })));
  // The text may move away under the pointer.
  window_subscriptions_.push_back(window.observe_bounds(listener([this] { end_drag(); })));
}

void InputBaseState::follow_focus(Window& window) {
  bool is_focused_now = is_focused(window);
  // Focus and blur both arrive here, and only a real change goes on, so no event is told twice.
  if (std::exchange(has_focus_, is_focused_now) == is_focused_now) return;
  if (is_focused_now) {
    if (window.is_active()) blink_.update([](BlinkCursor& it) { it.start(); });
    // Reading it also clears it, so it counts for one arrival of the focus.
    shows_caret_next_ = true;
    // Who comes by Tab will mostly want to write something else.
    const bool is_back = global_state::GlobalState::update([](auto& it) {
                           return std::exchange(it.returned_focus, {});
                         }).upgrade() == focus_;
    // The exchange stands first because `&&` stops at the first false: the flag has to be cleared
    // in any case.
    const bool came_by_key =
        !std::exchange(keeps_selection_, false) && !is_back && window.last_input_was_keyboard();
    if (came_by_key && !is_multiline()) select_all();
    tell(InputEvent::Kind::Focus);
  } else {
    end_drag();
    // Commits and applies the limits before Blur is told, so that an owner who reads the value
    // then gets the finished text.
    commit_composition();
    blink_.update([](BlinkCursor& it) { it.stop(); });
    keep_in_limits();
    if (!is_multiline()) scroll_->place = {};
    shows_caret_next_ = false;
    keeps_selection_ = false;
    tell(InputEvent::Kind::Blur);
  }
  notify();
}

}  // namespace ui_base::input
