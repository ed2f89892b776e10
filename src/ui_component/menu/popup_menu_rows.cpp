/*
 * Builds the element tree of a popup menu and ties its input back to the menu's own methods.
 * `render` refills a root menu whose language has changed, puts the entries into a scrolling list
 * and binds keys and presses to the surface around it; `render_entry` makes one entry a separator,
 * a heading or an item. Keyboard and pointer handlers share `selected_`, and the row it names
 * carries its submenu as an overlay. Layout reports back through `bounds_` and `submenu_side_`.
 */
#include <algorithm>

#include "framework/elements.h"
#include "ui_base/actions.h"
#include "ui_base/init.h"
#include "ui_base/scrollbar.h"
#include "ui_component/icon.h"
#include "ui_component/menu/popup_menu.h"
#include "ui_component/popover.h"
#include "ui_component/theme/theme.h"

// What a menu looks like.

namespace ui_component::menu {

using namespace framework;
using theme::Theme;
using ui_base::popup::OverlaySide;
using ui_base::popup::PlacedBounds;

namespace {

// Separators and the anchor of a submenu use the negative of this to undo the list's padding, so
// all of them must change together.
constexpr float kPadding = 4;
constexpr float kRowGap = 2;
constexpr float kIcon = 16;

/// One line. When it has to be cut, the whole text is its tooltip.
Element whole_label(const SharedString& label) {
  auto measure = [label](const Bounds& bounds, Window& window) {
    TextStyle style = window.text_style();
    TextRun run = style.run(label.size());
    float needed = app().text_system().shape_line(label, style.size, {&run, 1}).width();
    // Half a pixel of tolerance: a text 120.4 wide in a space of 120 gets no tooltip, one 121 wide
    // does.
    if (needed <= bounds.size.width + 0.5f) return;
    window.request_tooltip(window.insert_hitbox(bounds), [label](Window&) {
      return popover::surface(div()).max_width(480).padding(6, 10).text(13, 18).child(label);
    });
  };
  // The canvas covers the label without taking up room, so `measure` sees the width the label
  // really got. `min_width(0)` lets the label shrink below its text, without which it would push
  // the row wider instead of being cut.
  return div().relative().grow().min_width(0).truncate().child(label).child(
      canvas(std::move(measure), [](const Bounds&, Window&) {}).absolute().inset(0));
}

}  // namespace

Element PopupMenu::render(Window& window) {
  // Its texts are those of the language in which it was filled.
  if (!parent_ && language_ != foundation::language()) refill(window);
  // Without a height of its own the list stays 16 below that of the window: in one 600 high it
  // ends at 584 and scrolls.
  auto list = column()
                  .id("items")
                  .role(Role::Menu)
                  .min_width(min_width_.value_or(128))
                  .max_width(500)
                  .max_height(max_height_.value_or(window.viewport_size().height - 16))
                  .padding(kPadding)
                  .gap(kRowGap)
                  .scroll_y()
                  .track_scroll(scroll_);
  for (size_t i = 0; i < entries_.size(); ++i) list.child(render_entry(i, window));
  using Side = OverlaySide;
  // The scrollbar is a sibling of the list and shares only `scroll_` with it, so it stays put
  // while the rows move. SelectLast drops the selection first, so that the step back starts from
  // none and not from the current row.
  return popover::surface(div())
      .id("popup-menu")
      .key_context("PopupMenu")
      .track_focus(focus_)
      .text(13, 18)
      .on_action<ui::SelectUp>(listener([this] { step(-1); }))
      .on_action<ui::SelectDown>(listener([this] { step(1); }))
      .on_action<ui::SelectFirst>(listener([this] { select_first(); }))
      .on_action<ui::SelectLast>(listener([this] { selected_.reset(), move(-1); }))
      .on_action<ui::SelectLeft>(
          listener([this](const ui::SelectLeft&, Window& it) { go(Side::Left, it); }))
      .on_action<ui::SelectRight>(
          listener([this](const ui::SelectRight&, Window& it) { go(Side::Right, it); }))
      .on_action<ui::Confirm>(listener([this](const ui::Confirm&, Window& it) { choose(it); }))
      .on_action<ui::Cancel>(listener([this](const ui::Cancel&, Window& it) { dismiss(it); }))
      .on_key_down(
          listener([this](const KeyDownEvent& event, Window& it) { select_by_letter(event, it); }))
      .capture_press(listener([this] { pressed_inside_ = true; }))
      .on_press_outside(listener(
          // The end of a double click is where its beginning has opened the menu.
          [this](const PressEvent& event, Window& it) {
            if (event.click_count == 1) press_outside(event.position, it);
          }))
      .on_layout([this](const Bounds& bounds, Window&) { bounds_ = bounds; })
      .relative()
      .child(list)
      .child(ui_base::scrollbar::Scrollbar{.id = "scrollbar", .scroll = scroll_});
}

// Separators and headings return early, so they get neither the item role nor pointer handlers, a
// selection background or a submenu.
Element PopupMenu::render_entry(size_t index, Window& window) {
  const Entry& entry = entries_[index];
  const MenuItem& item = entry.item;
  const auto& theme = Theme::global();
  const auto& colors = theme.colors;
  if (entry.kind == Entry::Kind::Separator)
    return div().height(1).no_shrink().margin(2, -kPadding).background(colors.border);

  bool is_checked = item.checked.value_or(false);
  auto row = framework::row()
                 .id({"row", index})
                 .no_shrink()
                 .min_height(26)
                 .padding_x(8)
                 .gap(10)
                 .radius(std::min(theme.radius, 8.0f));

  Hsla icon_color = colors.muted_foreground;
  if (item.accent && !item.disabled) icon_color = colors.primary_background.color;
  // Comes after the accent so that danger wins when both are set. It also colours the row's text,
  // where accent touches only the icon; a disabled item keeps the muted colour.
  if (item.danger && !item.disabled) {
    icon_color = theme.is_dark() ? rgb(0xff6b62) : colors.danger_background.color;
    row.text_color(icon_color);
  }
  // The slot is added even when it stays empty, so that the labels of all rows line up. An icon of
  // the item's own takes it before a check mark does.
  if (has_icon_column_) {
    auto slot = div().size(kIcon).no_shrink();
    if (!item.icon.empty())
      slot.child(svg(item.icon).size(kIcon).text_color(icon_color));
    else if (is_checked && !check_at_end_)
      slot.child(make_icon(IconName::Check));
    row.child(slot);
  }
  if (item.content)
    row.child(div().flex().min_width(0).child(item.content(window)));
  else
    row.child(whole_label(item.label));

  if (entry.kind == Entry::Kind::Heading)
    return row.role(Role::Heading)
        .text(12, 16)
        .font_weight(500)
        .text_color(colors.muted_foreground);

  // The label is given here too because `item.content` may have replaced the visible one. The
  // position comes from the entry, as `index` also counts separators and headings.
  row.role(Role::MenuItem)
      .label(item.label)
      .disabled(item.disabled)
      .position_in_set(entry.position, positions_);
  // An unset `checked` means that the item is no toggle at all, which differs from one that is
  // off.
  if (item.checked) row.toggled(is_checked ? Toggled::On : Toggled::Off);

  // The end of the row: where it leads, what it is, its keys.
  auto faint = [&](Element element) {
    return div().no_shrink().text_color(colors.muted_foreground).child(element);
  };
  if (auto keys = keys_of(item.action, window); !keys.empty())
    row.child(faint(keys).margin_left(14).text(12, 16).no_wrap());
  if (is_checked && check_at_end_) row.child(make_icon(IconName::Check).no_shrink());
  if (item.leaves) row.child(faint(make_icon(IconName::ExternalLink)));
  if (entry.submenu)
    row.child(faint(
        make_icon(ui_base::is_right_to_left() ? IconName::ChevronLeft : IconName::ChevronRight)));

  if (!entry.can_be_chosen()) row.text_color(colors.muted_foreground).opacity(0.6f);
  // Without a selection this is false for each row, row 0 included.
  bool is_selected = selected_ == index;
  if (is_selected) {
    row.background(theme.hover());
    // The focus itself stays on the menu, so the selected row is announced as focused in its
    // place, and only while this menu has the focus.
    if (focus_.is_focused(window)) row.describe([](AccessNode& it) { it.focused = true; });
  }
  // Selecting hangs on movement: `on_hover` passes on only the leaving, and entering a row does
  // nothing by itself.
  row.on_move(listener([this, index](const MoveEvent& event, Window& it) {
       move_over(index, event.position, it);
     }))
      .on_hover(listener([this, index](bool inside, Window& it) {
        if (!inside) leave(index, it);
      }));
  if (entry.can_be_chosen())
    row.on_click(listener([this, index](const ClickEvent&, Window& it) {
         // `choose` is given no index, so the clicked row has to become the selection first.
         select(index);
         choose(it);
       }))
        .on_release(
            listener([this, index](const ReleaseEvent&, Window& it) { release_over(index, it); }));
  if (entry.submenu) {
    // Set for open and closed alike, so that a closed submenu is announced too. Only the selected
    // row gets the overlay, hence moving the selection takes the submenu away.
    row.expanded(is_selected);
    if (is_selected) return with_submenu(row, entry.submenu);
  }
  return row;
}

Element PopupMenu::with_submenu(Container row, const Entity<PopupMenu>& submenu) {
  // Shared because layout fills it in after this method has returned, and the overlay holds the
  // same bounds. A row from 30 to 56 gives an anchor from 26 to 60: a submenu whose top is at 26
  // has its first row at 30, after its padding of 4.
  auto beside = std::make_shared<Bounds>();
  // The first rows of both menus stand on one line.
  row.on_layout([beside](const Bounds& bounds, Window&) {
    *beside = bounds.inset({.top = -kPadding, .bottom = -kPadding});
  });
  // The side reported by the placement is written through a copied pointer, so the callback does
  // not need `this`.
  return row.child(ui_base::popup::PlacedOverlay{
      .content = submenu,
      .anchor = beside,
      .placement = {.side = ui_base::is_right_to_left() ? OverlaySide::Left : OverlaySide::Right,
                    .margin = 4},
      .on_placed = [side = submenu_side_](const PlacedBounds& placed) { *side = placed.side; }});
}

// Looks in the menu's context first, then without a context, and last through all bindings that
// are not hidden. Empty without an action or a binding, and the row then shows no keys.
SharedString PopupMenu::keys_of(const AnyAction& action, const Window& window) const {
  if (!action) return {};
  const KeyBinding* binding = window.binding_from(context_, action);
  if (!binding) binding = app().keymap().binding_for(action, {});
  // "Copy" belongs to the pages, and a text field with the focus copies with the same keys.
  const auto& bindings = app().keymap().bindings();
  // Runs from the last binding to the first and stops at a match; with three it tries 2, 1, 0. It
  // is skipped when a binding was found above, and an empty list never wraps the index.
  for (size_t i = bindings.size(); !binding && i-- > 0;)
    if (bindings[i].action == action && !app().keymap().is_hidden(i)) binding = &bindings[i];
  return binding ? SharedString(binding->strokes.front().display()) : SharedString();
}

}  // namespace ui_component::menu
