/*
 * Shows what a code editor has to offer beside its text: a menu of completions or code actions, or
 * else a box with the hover text or a diagnostic. The editor owns this data; the class keeps the
 * selection, the scroll positions and the places to anchor to. `attach` builds it all into the
 * editor's frame, and catches the keys of the menu before the editor gets them. Choosing and
 * closing go back to the editor through `update`. The two places are written during layout and
 * read by the overlays through shared pointers.
 */
#include "ui_component/input/code_popovers.h"

#include <algorithm>

#include "foundation/lower_case.h"
#include "framework/elements.h"
#include "ui_base/popup.h"
#include "ui_base/scrollbar.h"
#include "ui_base/text/text_view.h"
#include "ui_component/input/list_popup.h"
#include "ui_component/popover.h"
#include "ui_component/theme/theme.h"

namespace ui_component::input {

using namespace framework;
using ui_base::global_state::GlobalState;
using ui_base::input::CodeEditor;
using ui_base::popup::PlacedOverlay;

namespace {

// `kMargin` is kept free towards the edges of the window, `kGap` between a box and what it belongs
// to.
constexpr float kGap = 4, kMargin = 8;
constexpr float kListWidth = 320, kLeastWidth = 120, kTextWidth = 360;
constexpr float kHoverWidth = 512, kHoverHeight = 320, kLeastHeight = 40;
constexpr float kCompletionsHeight = 240, kActionsHeight = 480;

/// Not in the font of the source text around.
StyleBuilder text_look() {
  return style().text(13, 18).font_family(theme::Theme::global().font_family);
}

/// Where the letters of `typed` stand in a name, one after the other: all together if they do.
std::vector<Highlight> find_typed(std::string_view name, std::string_view typed, Hsla color) {
  // The places found in the lower-case copy are applied to the name itself, so both must have the
  // same length in bytes.
  std::string in = foundation::lower_case(name), what = foundation::lower_case(typed);
  std::vector<Highlight> found;
  // Lower case may be longer in some languages: then places differ.
  if (what.empty() || in.size() != name.size()) return found;
  // In "getValue", "val" is found in one piece from 3 to 6; "gv" is not, and goes on to the loop,
  // which marks 0 to 1 and 3 to 4.
  if (size_t at = in.find(what); at != std::string::npos)
    return {{.start = at, .end = at + what.size(), .color = color}};
  size_t at = 0;
  for (size_t i = 0; i < what.size();) {
    // Goes by whole characters, as one may take several bytes and a mark must not begin inside it.
    size_t length = ui_base::input::Text(what).next_character(i) - i;
    at = in.find(what.substr(i, length), at);
    // One letter that is missing drops the marks already found, too.
    if (at == std::string::npos) return {};
    found.push_back({.start = at, .end = at + length, .color = color});
    at += length, i += length;
  }
  return found;
}

}  // namespace

CodePopovers::CodePopovers(Entity<CodeEditor> editor) : editor_(std::move(editor)) {}

// Completions go before code actions, which count only when there are none of the former.
// `choose`, `entry` and `longest_entry` make the same choice, and an index is valid only as long
// as they agree.
size_t CodePopovers::count() const {
  return editor_->completions().empty() ? editor_->code_actions().size()
                                        : editor_->completions().size();
}

bool CodePopovers::move(int by) {
  size_t all = count();
  if (all == 0) return false;
  // Goes round at both ends. Adding `all` first lets the unsigned sum wrap back correctly for -1:
  // with 5 entries, 0 + 5 - 1 = 4, the last one.
  selected_ = (selected_ + all + static_cast<size_t>(by)) % all;
  scroll_.show_child(selected_);
  notify();
  return true;
}

bool CodePopovers::choose(size_t index, Window& window) {
  // Also covers a closed menu, whose count is 0: the false lets Enter pass on to the editor.
  if (index >= count()) return false;
  editor_.update([&](CodeEditor& it) {
    if (it.completions().empty())
      it.perform(it.code_actions()[index]);
    else
      it.take_completion(it.completions()[index], window);
  });
  return true;
}

bool CodePopovers::close() {
  // Read before anything is hidden, as the result tells `attach` whether Escape was used up here.
  bool was_open = count() > 0 || editor_->hover() || editor_->shown_diagnostic();
  if (was_open)
    editor_.update([](CodeEditor& it) {
      it.close_menus();
      it.hide_hover();
    });
  return was_open;
}

Container CodePopovers::documentation(SharedString text, float width, float height) const {
  // The scrollbar is a sibling of the scrolling column and not its child, so it stays in place;
  // the shared `text_scroll_` ties them together.
  return popover::surface(div())
      .relative()
      .max_width(width)
      .refine(text_look())
      .child(column()
                 .id("text")
                 .max_height(height)
                 .padding(8, 10)
                 .scroll_y()
                 .track_scroll(text_scroll_)
                 .child(ui_base::text::TextView{.id = "doc", .text = std::move(text)}))
      .child(ui_base::scrollbar::Scrollbar{.id = "text-scrollbar", .scroll = text_scroll_});
}

Element CodePopovers::hover_text(SharedString text, const Bounds& word, Window& window) {
  Size view = window.viewport_size();
  // The larger of the spaces above and below the word. In a window 300 px high with the word from
  // 100 to 120, that is 180 - 12 = 168; the next line keeps it between 40 and 320.
  float room = std::max(word.top(), view.height - word.bottom()) - kMargin - kGap;
  float height = std::clamp(room, kLeastHeight, kHoverHeight);
  float width = std::min(kHoverWidth, std::max(view.width - 2 * kMargin, 0.f));
  auto hide = [editor = editor_] { editor.update([](CodeEditor& it) { it.hide_hover(); }); };
  // Runs when the canvas is painted, and reads the word's place through the pointer only then, so
  // it gets the one from the latest layout.
  auto listen = [hide, word = word_](const Bounds& area, Window& it) {
    float left = std::min(area.left(), word->left()), top = std::min(area.top(), word->top());
    // The smallest rectangle around box and word, so the pointer can cross the gap between them
    // without hiding the text. A word at y 200 to 220 under a box at 96 to 196 gives 96 to 220.
    Bounds both{{left, top},
                {std::max(area.right(), word->right()) - left,
                 std::max(area.bottom(), word->bottom()) - top}};
    it.on_event<MoveEvent>([=](const MoveEvent& event, Phase phase) {
      if (phase == Phase::Capture && !both.contains(event.position)) hide();
    });
    it.on_event<LeaveEvent>([=](const LeaveEvent&, Phase phase) {
      if (phase == Phase::Capture) hide();
    });
  };
  return documentation(std::move(text), width, height)
      .id("hover-text")
      .on_press_outside([hide](const PressEvent&) { hide(); })
      .child(canvas([](const Bounds&, Window&) {}, listen).absolute().inset(0));
}

Element CodePopovers::label_of(size_t index) const {
  const auto& item = editor_->completions()[index];
  auto label = text(item.label)
                   .highlights(find_typed(item.label, editor_->completed_word(),
                                          theme::Theme::global().colors.base_blue));
  if (item.is_deprecated) label.strikethrough();
  return label;
}

Element CodePopovers::entry(size_t index) {
  const auto& completions = editor_->completions();
  bool completes = !completions.empty();
  const SharedString& label =
      completes ? completions[index].label : editor_->code_actions()[index].action.title;
  auto line =
      list_popup::suggestion_row(index, count(), label, index == selected_,
                                 completes ? label_of(index) : Element())
          .on_click(listener([this, index](const ClickEvent&, Window& it) { choose(index, it); }));
  // Code actions end here as well: they have no detail, and the check of `completes` keeps the
  // index away from an empty list.
  if (!completes || completions[index].detail.empty()) return line;
  auto detail = div()
                    .flex()
                    .text_color(theme::Theme::global().colors.muted_foreground)
                    .truncate()
                    .child(completions[index].detail);
  if (completions[index].is_deprecated) detail.strikethrough();
  return line.gap(12).child(detail);
}

// Goes by bytes, not by pixels, so that `menu` has to lay out a single entry to find its width.
// The result is an estimate; of equally long entries the first wins.
size_t CodePopovers::longest_entry() const {
  auto length = [&](size_t index) {
    if (editor_->completions().empty()) return editor_->code_actions()[index].action.title.size();
    const auto& item = editor_->completions()[index];
    return item.label.size() + item.detail.size();
  };
  size_t longest = 0;
  for (size_t i = 1; i < count(); ++i)
    if (length(i) > length(longest)) longest = i;
  return longest;
}

// Needs at least one entry, as it measures one; `attach` calls it only when the count is above 0.
Element CodePopovers::menu(Window& window) {
  const auto& completions = editor_->completions();
  // It begins at the caret, whatever stands beside it.
  float room = window.viewport_size().width - caret_->left() - kMargin;
  // List, gap and text side by side need 320 + 4 + 360 = 684 px to the right of the caret.
  bool is_beside = room >= kListWidth + kGap + kTextWidth;
  float wanted = 0;
  AvailableSize any{AvailableSpace::max_content(), AvailableSpace::max_content()};
  // The entry is measured outside the surface, so it has to be given the same text style by hand,
  // or the width would be that of another font.
  window.with_text_style(text_look(), [&] {
    wanted = entry(longest_entry()).layout_as_root(any, window).width +
             2 * list_popup::Entries::kPadding;
  });
  // The inner clamp keeps the upper bound from falling under the lower one, which `std::clamp`
  // does not allow: with a room of 50 px both are 120. With a room of 250, an entry that wants 400
  // gets 250.
  float width = std::clamp(wanted, kLeastWidth, std::clamp(room, kLeastWidth, kListWidth));
  float highest = std::min(completions.empty() ? kActionsHeight : kCompletionsHeight,
                           window.viewport_size().height - 2 * kMargin);
  auto body = (is_beside ? row() : column())
                  .id("code-menu")
                  .align_items(Align::Start)
                  .gap(kGap)
                  // The editor keeps the focus.
                  .capture_press([](const PressEvent&, Window& it) { it.prevent_default(); })
                  .on_press_outside(listener([this] { close(); }))
                  .child(popover::surface(div())
                             .width(width)
                             .refine(text_look())
                             .role(Role::List)
                             .child(list_popup::Entries{
                                 .count = count(),
                                 .make = [this](size_t index) { return entry(index); },
                                 .scroll = scroll_,
                                 .stretches = stretches_,
                                 .highest = highest}));
  // For code actions the size is 0, so the first test holds and no documentation is looked up.
  if (selected_ >= completions.size() || completions[selected_].documentation.empty()) return body;
  SharedString about = completions[selected_].documentation;
  // Below the list there is room for one line.
  if (!is_beside) about = SharedString(about.view().substr(0, about.view().find('\n')));
  return body.child(documentation(
      about, is_beside ? kTextWidth : std::clamp(room, kLeastWidth, kTextWidth), kHoverHeight));
}

void CodePopovers::attach(Container frame, bool stretches, Window& window) {
  stretches_ = stretches;
  // The first argument serves only to name the type of the action. The action is stopped only if
  // `act` did something, otherwise the editor gets it as usual.
  auto keys = [&]<class A>(A, auto act) {
    frame.capture_action<A>(listener([act](const A&, Window& it) {
      if (act(it)) it.stop_propagation();
    }));
  };
  // With Ctrl, Enter is the editor's own.
  frame.capture_action<::input::Enter>(listener([this](const ::input::Enter& key, Window& it) {
    if (!key.secondary && choose(selected_, it)) it.stop_propagation();
  }));
  keys(::input::IndentInline{}, [this](Window& it) { return choose(selected_, it); });
  keys(::input::Escape{}, [this](Window&) { return close(); });
  keys(::input::MoveUp{}, [this](Window&) { return move(-1); });
  keys(::input::MoveDown{}, [this](Window&) { return move(1); });

  // Stores the new number and compares the old one in one step. A new menu begins at its first
  // entry, while the same one keeps its selection from frame to frame.
  if (uint64_t number = editor_->menu_number(); std::exchange(shown_, number) != number) {
    selected_ = 0;
    scroll_.scroll_to_top();
  }
  // An overlay is registered once when the menu opens, and let go when it empties or the editor
  // loses the focus.
  bool is_open = count() > 0 && editor_->is_focused(window);
  if (!is_open)
    layer_.reset();
  else if (!layer_)
    layer_ = GlobalState::update([](GlobalState& it) { return it.register_overlay(); });

  // Both follow the text as it stands in this frame.
  const auto& hover = editor_->hover();
  const auto& diagnostic = editor_->shown_diagnostic();
  // The hover comes first here and in `about` below, so text and anchor belong together. If a
  // diagnostic stands elsewhere at the same time, it is not shown.
  ui_base::input::TextRange word = hover        ? hover->range
                                   : diagnostic ? diagnostic->range
                                                : editor_->caret_range();
  // The callback runs after this method has returned, hence the copies. A range without bounds
  // falls back to the area of the frame.
  frame.child(div().absolute().inset(0).ignore_pointer().on_layout(
      [editor = editor_, caret = caret_, place = word_, word](const Bounds& now, Window&) {
        *caret = editor->bounds_of(editor->caret_range()).value_or(now);
        *place = editor->bounds_of(word).value_or(now);
      }));
  if (is_open)
    frame.child(PlacedOverlay{.content = menu(window), .anchor = caret_, .placement = {.gap = 4}});
  SharedString about = hover ? hover->contents : diagnostic ? diagnostic->message : SharedString();
  // Ranges that merely touch count as one place: a diagnostic at 4 to 9 and a hover at 9 to 12 are
  // shown together.
  bool is_same_place = hover && diagnostic && diagnostic->range.start <= hover->range.end &&
                       hover->range.start <= diagnostic->range.end;
  // What is wrong there comes first.
  if (is_same_place)
    about = SharedString(fmt::format("{}\n\n---\n\n{}", diagnostic->message.view(), about.view()));
  auto place = editor_->bounds_of(word);
  // The open menu keeps the hover box away, and so does a word that has no bounds at the moment.
  if (about.empty() || is_open || !place) return;
  frame.child(PlacedOverlay{.content = hover_text(about, *place, window),
                            .anchor = word_,
                            .placement = {.side = ui_base::popup::OverlaySide::Top, .gap = kGap}});
}

}  // namespace ui_component::input
