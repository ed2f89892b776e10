/*
 * Draws a text field or text area around a state that the caller owns. A render first works out
 * what stands behind the text, since the insets pushed into the state depend on it, then builds
 * the frame: prefix, text, suffix, and the line on top. The search panel, the suggestion list and
 * the code popovers are entities keyed by the state's id, so they last from one render to the next
 * while the Input itself is just a value. A disabled field returns before lists, focus on press
 * and menu are added.
 */
#include "ui_component/input/input.h"

#include "ui_component/button.h"
#include "ui_component/icon.h"
#include "ui_component/input/code_popovers.h"
#include "ui_component/input/search_panel.h"
#include "ui_component/input/small_button.h"
#include "ui_component/menu/context_menu.h"
#include "ui_component/root.h"
#include "ui_component/theme/theme.h"

namespace ui_component::input {

using namespace framework;

namespace {

// Pixels for one size: `height` is that of a single-line frame, `line` the line height of its
// text, and `gap` stands in for `padding` on a side where a prefix or suffix sits.
struct Measures {
  float height, padding, text, line, gap;
};
// Indexed by the number of a `Size`, so the rows must keep the order of that enum: Medium is 2 and
// gets height 32. A new size needs a row here, or the lookup reads past the end.
constexpr Measures kMeasures[] = {
    {24, 6, 12, 16, 4}, {28, 8, 12, 16, 6}, {32, 8, 13, 18, 6}, {40, 12, 13, 18, 8}};

constexpr float kLine = 1, kFocusedLine = 1.5f;
constexpr size_t kMostSuggestions = 5;

/// What stands behind the text; nothing if there is no need.
std::optional<Container> suffix_row(const Input& input) {
  const auto& state = input.state;
  // The button comes and goes with the text. In a Medium field with no other suffix, the first
  // typed character changes the right inset from 8 to 6.
  bool can_clear = input.cleanable && !input.disabled && !input.read_only && !input.is_loading &&
                   !state->is_multiline() && !state->value().empty();
  // No row at all, rather than an empty one: `render` takes its presence as the sign to use the
  // smaller inset.
  if (!input.suffix && !input.is_loading && !input.mask_toggle && !can_clear) return std::nullopt;

  auto end = row().id("suffix").gap(kMeasures[static_cast<size_t>(input.size)].gap).no_shrink();
  if (input.is_loading)
    end.child(animated("loading", {.duration = 800ms, .repeats = true}, [](float progress) {
      // Progress runs from 0 to 1, so each 800 ms make one full turn.
      return make_icon(IconName::Loader).rotation(progress * 360).size(14);
    }));
  if (input.mask_toggle) {
    // The icon and its name tell what a click will do, not how things are: an open eye while the
    // text is hidden.
    bool hides = state->is_masked();
    end.child(small_button("toggle-mask", hides ? IconName::Eye : IconName::EyeOff,
                           hides ? tr("input.show_password") : tr("input.hide_password"))
                  .disabled(input.disabled)
                  .tab_stop(false)  // Tab leads from a new password to its repetition
                  .on_click([state] {
                    // Reads the mask at the time of the click instead of using `hides`, which is
                    // as old as the last render.
                    state.update([](InputBaseState& it) { it.set_masked(!it.is_masked()); });
                  }));
  }
  if (can_clear)
    end.child(small_button("clean", IconName::Close, tr("input.clear"))
                  .tab_stop(false)  // Escape does the same
                  .on_click([state](const ClickEvent&, Window& window) {
                    state.update([&](InputBaseState& it) {
                      it.replace_all("");
                      // With the text gone the button is no longer drawn, so the focus has to go
                      // to the field.
                      it.focus(window);
                    });
                  }));
  if (input.suffix) end.child(input.suffix);
  end.text_color(theme::Theme::global().colors.muted_foreground);
  return end;
}

// Looking up a definition changes nothing, so a read-only editor still offers it; code actions
// need an editor that can be edited.
void add_code_items(const Entity<ui_base::input::CodeEditor>& editor, menu::PopupMenu& menu) {
  bool is_disabled = editor->options().disabled;
  menu.item({.label = tr("input.go_to_definition"),
             .action = ::input::GoToDefinition{},
             .disabled = is_disabled || !editor->has_definitions()})
      .item({.label = tr("input.show_code_actions"),
             .action = ::input::ToggleCodeActions{},
             .disabled = !editor->can_edit() || !editor->has_code_actions()})
      .separator();
}

}  // namespace

// The icon is all that is seen, so `name` is what a screen reader has to go by. Callers add the
// click, and may take the button out of the Tab order.
Container small_button(ElementId id, IconName icon, SharedString name) {
  const auto& theme = theme::Theme::global();
  return row()
      .id(std::move(id))
      .size(20)
      .center()
      .no_shrink()
      .radius(4)
      .text_color(theme.colors.muted_foreground)
      .hover(style().background(theme.hover()).text_color(theme.colors.foreground))
      .pressed(style().background(theme.pressed()))
      .focusable()
      .focused(style().shadow(button::focus_ring()))
      .role(Role::Button)
      .label(std::move(name))
      .child(make_icon(icon).size(14));
}

void fill_edit_menu(const Entity<InputBaseState>& state, menu::PopupMenu& menu) {
  bool can_edit = state->can_edit(), can_copy = state->can_copy();
  if (state->misspelling_at_caret()) {
    auto suggestions = state->spelling_suggestions();
    // The minimum matters: a plain resize to 5 would pad two suggestions with three empty entries.
    suggestions.resize(std::min<size_t>(suggestions.size(), kMostSuggestions));
    for (const SharedString& it : suggestions)
      menu.item({.label = it, .action = ::input::CorrectSpelling{it}});
    // A disabled entry tells that the word was checked but nothing better was found.
    if (suggestions.empty()) menu.item({.label = tr("input.no_guesses"), .disabled = true});
    menu.separator()
        .item({.label = tr("input.learn_spelling"), .action = ::input::LearnSpelling{}})
        .separator();
  }
  // The cast gives nothing for a plain field, which then goes without the code entries.
  if (auto editor = state.as<ui_base::input::CodeEditor>()) add_code_items(editor, menu);
  // Cut both copies and removes, so it needs both permissions; a read-only text can still offer
  // Copy.
  menu.item({.label = tr("menu.cut"), .action = ::input::Cut{}, .disabled = !can_edit || !can_copy})
      .item({.label = tr("menu.copy"), .action = ::input::Copy{}, .disabled = !can_copy})
      .item({.label = tr("menu.paste"), .action = ::input::Paste{}, .disabled = !can_edit})
      .separator()
      .item({.label = tr("menu.select_all"), .action = ::input::SelectAll{}});
}

menu::FillMenu edit_menu(const Entity<InputBaseState>& state) {
  // Permissions and spelling are looked up when the menu is filled, not when this function is
  // made. While input menus are blocked, nothing is added.
  return [state](menu::PopupMenu& menu, Window&) {
    if (!ui_base::global_state::GlobalState::current().is_input_menu_blocked())
      fill_edit_menu(state, menu);
  };
}

Container with_edit_menu(Container area, const Entity<InputBaseState>& state) {
  return menu::with_context_menu(std::move(area), edit_menu(state));
}

Element Input::render(Window& window) const {
  const auto& theme = theme::Theme::global();
  const Measures& measures = kMeasures[static_cast<size_t>(size)];
  bool is_multiline = state->is_multiline();
  // Centres one line of text in the height: for Medium (32 - 18) / 2 = 7 above and below.
  float inset_y = (measures.height - measures.line) / 2;
  auto suffix = suffix_row(*this);

  // Done in every render, so the fields of this Input replace options that were set on the state
  // before.
  state.update([&](InputBaseState& it) {
    it.set_options({.placeholder = placeholder,
                    .name = name,
                    .description = description,
                    .purpose = purpose,
                    .align = align,
                    .insets = {inset_y, suffix ? measures.gap : measures.padding, inset_y,
                               prefix ? measures.gap : measures.padding},
                    .disabled = disabled,
                    .read_only = read_only,
                    .clears_on_escape = cleanable,
                    .searchable = searchable});
    it.set_paste_handler(paste_handler);
  });
  root::WindowState::sync_focus(
      {static_cast<uint8_t>(state->mode().index()), state.id(), state->focus_handle()}, window);

  auto frame = row()
                   .id({"input", state.id()})
                   .relative()
                   .width(full())
                   .min_width(0)
                   .radius(theme.radius)
                   .text(measures.text, measures.line)
                   .text_color(theme.colors.foreground);
  // An area has no height of its own here; it comes from `style` or from the layout around it.
  if (is_multiline)
    frame.align_items(Align::Stretch);
  else
    frame.height(measures.height);
  if (!is_bare) frame.background(theme.is_dark() ? rgb(0x2a2a2e) : white());
  // Comes after the defaults above, so that the caller's style wins over them.
  frame.refine(style);

  if (prefix)
    frame.child(row()
                    .no_shrink()
                    .padding_left(measures.padding)
                    .text_color(theme.colors.muted_foreground)
                    .child(prefix));
  auto text = div().flex().min_width(0).child(state);
  if (searchable && state->search().open) {
    auto panel = window.keyed_entity<SearchPanel>({"search-panel", state.id()}, state);
    // The replace actions go on the whole frame, so they work from the text as well as from the
    // panel.
    panel.update([&](SearchPanel& it) { it.bind(frame); });
    // In an area the panel takes room above the text; a single line has none to give, so there it
    // floats below.
    if (is_multiline)
      text = column().flex().min_width(0).min_height(0).child(panel).child(
          div().flex().min_height(0).child(state));
    else
      panel.update([&](SearchPanel& it) { it.float_below(frame); });
  }
  frame.child(text);
  if (suffix) frame.child(suffix->padding_right(measures.padding - 2));

  if (!is_bare) {
    // It lies above text that is scrolled, and takes no room from it.
    bool is_focused = state->is_focused(window);
    // The pointer passes through to the text beneath, and the thicker line of a focused field
    // moves nothing.
    frame.child(div()
                    .absolute()
                    .inset(0)
                    .ignore_pointer()
                    .radius(theme.radius)
                    .border(is_focused ? kFocusedLine : kLine)
                    .border_color(is_focused ? theme.colors.caret : theme.colors.input_border));
  }
  if (disabled)
    return frame.opacity(0.4f).on_any_press([](const PressEvent&, Window& it) {
      it.stop_propagation();
      it.prevent_default();
    });

  if (suggestions.find && !is_multiline) {
    auto list = window.keyed_entity<list_popup::Menu>({"input-list", state.id()}, state);
    list.update(
        [&](list_popup::Menu& it) { it.attach(frame, suggestions, lists_stretch, window); });
    list.read();  // so that its changes draw the field again
  }

  if (auto editor = state.as<ui_base::input::CodeEditor>()) {
    auto popovers = window.keyed_entity<CodePopovers>({"code-popovers", state.id()}, editor);
    popovers.update([&](CodePopovers& it) { it.attach(frame, lists_stretch, window); });
    popovers.read();  // so that its changes draw the field again
  }

  // Icons and gaps belong to the field.
  frame.on_press([state = state](const PressEvent&, Window& it) {
    // Something inside the frame, such as a button, may have dealt with the press already; taking
    // the focus then would undo its work.
    if (it.default_prevented()) return;
    state.update([&](InputBaseState& field) { field.focus(it); });
    it.prevent_default();
  });
  if (!context_menu) return with_edit_menu(frame, state);
  // The caller's entries replace the usual ones altogether, but obey the same block. `fill` is
  // copied because this Input may be gone when the menu opens.
  return menu::with_context_menu(frame, [fill = context_menu](menu::PopupMenu& menu, Window& it) {
    if (!ui_base::global_state::GlobalState::current().is_input_menu_blocked()) fill(menu, it);
  });
}

}  // namespace ui_component::input
