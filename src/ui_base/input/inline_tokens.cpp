/*
 * Keeps ranges of an input's text as tokens that show as small elements, and handles clicks on
 * them. For each frame the element builds and measures one element per token and hands the widths
 * to the rows before these are laid out; afterwards it places those in sight and paints them. The
 * state owns the tokens and the presenter, the element only what it built for the frame.
 * around_tokens widens a range so that an edit does not cut a token.
 */
#include "ui_base/input/inline_tokens.h"

#include <algorithm>

#include "framework/elements.h"
#include "ui_base/input/element.h"
#include "ui_base/theme.h"

namespace ui_base::input {

using namespace framework;

void InputBaseState::set_tokens(std::vector<InlineToken> tokens) {
  tokens_ = RangeList(std::move(tokens));
  // The text is the same, but its rows depend on the tokens, so the style's version has to change.
  ++style_version_;
  notify();
}

void InputBaseState::set_token_presenter(TokenPresenter presenter) {
  token_presenter_ = std::move(presenter);
  notify();
}

bool InputBaseState::shows_tokens() const {
  auto* line = std::get_if<InputMode>(&mode_);
  // Token ranges go to the rows without to_shown, which is right only while the text is not
  // masked.
  return !tokens_.empty() && !masked_ && !composition_ && (!line || line->mask.is_empty());
}

TextRange InputBaseState::around_tokens(TextRange range) const {
  bool was_empty = range.empty();
  // An empty range finds nothing, so it is searched as one byte. With a token at 5–10, the range
  // 7–8 becomes 5–10.
  tokens_.for_each_in({range.start, std::max(range.end, range.start + 1)},
                      [&](const InlineToken& it) {
                        if (it.range.start < range.start) range.start = it.range.start;
                        // The second test spares a token that merely begins at the end of the
                        // range: the widened search finds the one at 5 for an empty range at 5,
                        // which must stay before it.
                        if (it.range.end > range.end && it.range.start < range.end)
                          range.end = it.range.end;
                      });
  // Nothing is written into a token, but behind it.
  if (was_empty && !range.empty()) range.start = range.end;
  return range;
}

std::vector<InlineToken> InputBaseState::tokens_in(TextRange range) const {
  std::vector<InlineToken> found;
  tokens_.for_each_in(range, [&](const InlineToken& it) {
    // Only whole tokens count: one at 5–10 is in 4–10 but not in 6–12.
    if (it.range.start >= range.start && it.range.end <= range.end) found.push_back(it);
  });
  return found;
}

void InputBaseState::add_tokens(std::vector<InlineToken> tokens) {
  if (tokens.empty()) return;
  // Unlike set_tokens this keeps the present tokens, and neither raises style_version_ nor
  // notifies.
  std::ranges::copy(tokens_.items(), std::back_inserter(tokens));
  tokens_ = RangeList(std::move(tokens));
}

void InputBaseState::activate_token(const InlineToken& token, Window& window) {
  // A token scrolled out of view has no place, so it is not activated.
  auto place = bounds_of(token.range);
  if (!token_presenter_.on_activate || !place || options_.disabled) return;
  // Runs after the current update, so the owner's function may change the input. It takes copies,
  // because token and presenter may be replaced by then.
  window.defer([act = token_presenter_.on_activate, token, place = *place](Window& it) {
    act(token, place, it);
  });
}

void InputBaseState::activate_selected_token(Window& window) {
  for (const InlineToken& token : tokens_.items())
    if (token.range == selection()) return activate_token(token, window);
  // No token is exactly the selection, so the event goes on to whoever else wants it.
  window.propagate();
}

void InputBaseState::click_token(const InlineToken& token, const ClickEvent& event,
                                 Window& window) {
  // The click carries the token its element was built with. If the text or the tokens have changed
  // since, it matches none and is dropped.
  bool is_known = std::ranges::find(tokens_.items(), token) != tokens_.items().end();
  if (!is_known || event.modifiers.shift || event.modifiers.alt) return;
  bool by_pointer = event.source == ClickEvent::Source::Pointer;
  // The end of a drag also arrives as a click and must not replace the selection just made.
  if (by_pointer && was_dragged_) return;
  select(token.range);
  // The second click of a double click has nothing to add.
  if (!by_pointer || event.click_count == 1) activate_token(token, window);
}

Element InputBaseState::token_element(const InlineToken& token) const {
  const auto& theme = theme::Theme::current();
  TextRange selected = selection();
  // Touching is not enough: a token at 5–10 is not selected by 10–12, nor by a caret at 5.
  bool is_selected = token.range.start < selected.end && selected.start < token.range.end;
  auto element = row()
                     .id(ElementId("inline-token", token.range.start)
                             .child(token.kind)
                             .child(token.id)
                             .child(token.label))
                     .height(style_.line_height)
                     .max_width(std::max(bounds_.size.width - 10, 1.f))
                     .clip();
  if (token_presenter_.render)
    element.child(token_presenter_.render(token, is_selected));
  else
    element.padding_x(5)
        .radius(4)
        .background(is_selected ? theme.selection : theme.border)
        .child(token.label);
  if (options_.disabled) return element;
  if (token_presenter_.on_activate)
    element.role(Role::Button).label(token.label).cursor(Cursor::PointingHand);
  if (token_presenter_.on_hover)
    element.on_hover([show = token_presenter_.on_hover, token](bool is_hovered, Window& window) {
      show(token, is_hovered, window);
    });
  // Held weakly, so that an element does not keep its input alive.
  return element.on_click([self = weak(this), token](const ClickEvent& event, Window& window) {
    self.update([&](InputBaseState& it) { it.click_token(token, event, window); });
  });
}

// --- In the element ------------------------------------------------------------------------------

void InputElement::measure_tokens(Window& window) {
  std::vector<TextRows::Inline> widths;
  // Whoever draws the elements may read the text meanwhile.
  if (state_->shows_tokens())
    for (const InlineToken& token : std::vector(state_->tokens())) {
      Element element = state_->token_element(token);
      Size size = element.layout_as_root(
          {AvailableSpace::max_content(), state_->style_.line_height}, window);
      tokens_.push_back({element, token.range.start});
      widths.push_back({token.range, std::max(size.width, 1.f)});
    }
  // Runs without tokens too: the empty list removes the gaps that an earlier frame left in the
  // rows.
  state_.update([&](InputBaseState& state) { state.rows_.set_inline_elements(std::move(widths)); });
}

void InputElement::place_tokens(Window& window) {
  if (tokens_.empty()) return;
  Bounds seen = state_->bounds_;
  // Tokens out of sight are dropped here, so paint_tokens meets only elements that were
  // prepainted.
  std::erase_if(tokens_, [&](Token& token) {
    Point at = state_->text_origin() + state_->rows_.position({token.start});
    bool is_seen = at.y < seen.bottom() && at.y + state_->rows_.line_height() > seen.top();
    if (is_seen) window.with_content_mask({seen}, [&] { token.element.prepaint_at(at, window); });
    return !is_seen;
  });
}

void InputElement::paint_tokens(Window& window) {
  if (tokens_.empty()) return;
  window.with_content_mask({state_->bounds_}, [&] {
    for (Token& token : tokens_) token.element.paint(window);
  });
}

}  // namespace ui_base::input
