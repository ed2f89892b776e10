#include "ui_component/input/code_popovers.h"

#include "framework/elements.h"
#include "ui_base/popup.h"
#include "ui_base/text/text_view.h"
#include "ui_component/input/list_popup.h"
#include "ui_component/popover.h"
#include "ui_component/theme/theme.h"

namespace ui_component::input {

using namespace framework;
using ui_base::global_state::GlobalState;
using ui_base::input::CodeEditor;
using ui_base::popup::PlacedOverlay;

CodePopovers::CodePopovers(Entity<CodeEditor> editor) : editor_(std::move(editor)) {}

size_t CodePopovers::count() const {
  return editor_->completions().empty() ? editor_->code_actions().size()
                                        : editor_->completions().size();
}

bool CodePopovers::move(int by) {
  size_t all = count();
  if (all == 0) return false;
  selected_ = (selected_ + all + static_cast<size_t>(by)) % all;
  scroll_.show_child(selected_);
  notify();
  return true;
}

bool CodePopovers::choose(size_t index, Window& window) {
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
  bool was_open = count() > 0 || editor_->hover();
  if (was_open)
    editor_.update([](CodeEditor& it) {
      it.close_menus();
      it.hide_hover();
    });
  return was_open;
}

Element CodePopovers::documentation(SharedString text) const {
  return popover::surface(div()).max_width(360).padding(8, 10).text(13, 18).child(
      ui_base::text::TextView{.id = "doc", .text = std::move(text)});
}

Element CodePopovers::menu(Window&) {
  const auto& completions = editor_->completions();
  auto rows = column().id("rows").max_height(240).padding(4).scroll_y().track_scroll(scroll_);
  for (size_t i = 0; i < count(); ++i) {
    bool completes = !completions.empty();
    const SharedString& label =
        completes ? completions[i].label : editor_->code_actions()[i].action.title;
    auto line =
        list_popup::suggestion_row(i, count(), label, i == selected_)
            .on_click(listener([this, i](const ClickEvent&, Window& it) { choose(i, it); }));
    if (completes && !completions[i].detail.empty())
      line.gap(12).child(div()
                             .flex()
                             .text_color(theme::Theme::global().colors.muted_foreground)
                             .truncate()
                             .child(completions[i].detail));
    rows.child(line);
  }
  auto body = row()
                  .id("code-menu")
                  .align_items(Align::Start)
                  .gap(4)
                  // The editor keeps the focus.
                  .capture_press([](const PressEvent&, Window& it) { it.prevent_default(); })
                  .on_press_outside(listener([this] { close(); }))
                  .child(popover::surface(div())
                             .min_width(120)
                             .max_width(320)
                             .text(13, 18)
                             .role(Role::List)
                             .child(rows));
  if (selected_ < completions.size() && !completions[selected_].documentation.empty())
    body.child(documentation(completions[selected_].documentation));
  return body;
}

void CodePopovers::attach(Container frame, Window& window) {
  auto keys = [&]<class A>(A, auto act) {
    frame.capture_action<A>(listener([act](const A&, Window& it) {
      if (act(it)) it.stop_propagation();
    }));
  };
  keys(::input::Enter{}, [this](Window& it) { return choose(selected_, it); });
  keys(::input::IndentInline{}, [this](Window& it) { return choose(selected_, it); });
  keys(::input::Escape{}, [this](Window&) { return close(); });
  keys(::input::MoveUp{}, [this](Window&) { return move(-1); });
  keys(::input::MoveDown{}, [this](Window&) { return move(1); });

  if (std::exchange(shown_, count()) != count()) selected_ = 0;
  bool is_open = count() > 0 && editor_->is_focused(window);
  if (!is_open)
    layer_.reset();
  else if (!layer_)
    layer_ = GlobalState::update([](GlobalState& it) { return it.register_overlay(); });

  // Both follow the text as it stands in this frame.
  const auto& hover = editor_->hover();
  const auto& diagnostic = editor_->shown_diagnostic();
  ui_base::input::TextRange word = hover        ? hover->range
                                   : diagnostic ? diagnostic->range
                                                : editor_->caret_range();
  frame.child(div().absolute().inset(0).ignore_pointer().on_layout(
      [editor = editor_, caret = caret_, place = word_, word](const Bounds& now, Window&) {
        *caret = editor->bounds_of(editor->caret_range()).value_or(now);
        *place = editor->bounds_of(word).value_or(now);
      }));
  if (is_open)
    frame.child(PlacedOverlay{.content = menu(window), .anchor = caret_, .placement = {.gap = 4}});
  SharedString about = hover ? hover->contents : diagnostic ? diagnostic->message : SharedString();
  if (!about.empty() && !is_open)
    frame.child(PlacedOverlay{.content = documentation(about),
                              .anchor = word_,
                              .placement = {.side = ui_base::popup::OverlaySide::Top, .gap = 4}});
}

}  // namespace ui_component::input
