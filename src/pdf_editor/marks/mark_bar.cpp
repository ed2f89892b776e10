/*
 * Builds the toolbar for marks to fit the width it is given. render() puts a canvas into the
 * layout, whose prepare step calls bar() with the measured width, and bar() picks what stands
 * open, what folds into menus and what drops out. Buttons show the state of tool_, the selected
 * mark and the global MarkStyle, and their listeners lead back to the layer or change that style.
 */
#include "framework/elements.h"
#include "pdf_editor/marks/color_row.h"
#include "pdf_editor/marks/look_button.h"
#include "pdf_editor/marks/mark_layer.h"
#include "ui/color/custom_color.h"
#include "ui/color/swatch.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui_component/control.h"

// The bar above the pages.

namespace pdf_editor::marks {

using namespace framework;
using ui::widgets::IconButton;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;
using CheckStyle = content::marks::Check::Style;

namespace {

constexpr float bar_height = 40;

// A style's numeric value indexes this table and the symbol and icon lists below, so all three
// must follow the enum's order from zero: value 1 has to be Cross.
constexpr std::pair<CheckStyle, foundation::TextKey> check_styles[] = {
    {CheckStyle::Tick, "mark.tick"_text},
    {CheckStyle::Cross, "mark.cross"_text},
    {CheckStyle::Dot, "mark.dot"_text}};

SharedString check_name(CheckStyle style) {
  constexpr const char* symbols[] = {"✓", "✗", "●"};
  const auto index = static_cast<size_t>(style);
  return fmt::format("{}  {}", symbols[index], tr(check_styles[index].second));
}

Element divider() {
  return div().no_shrink().width(1).height(18).margin_x(5).background(ui::palette().separator);
}

Element width_sample(float width) {
  return div().no_shrink().width(16).height(width).pill().background(ui::palette().text);
}

}  // namespace

// --- Tools ---------------------------------------------------------------------------------------

Element MarkLayer::tool_button(MarkTool tool) {
  const ToolLook& look = look_of(tool);
  return IconButton{
      .id = {"mark-tool", static_cast<uint64_t>(tool)},
      .icon = look.icon,
      .tip = ui::Tip{.title = tr(look.name), .detail = look.hint ? tr(*look.hint) : ""},
      .selected = tool_ == tool,
      .is_toggle = true,
      .on_click = listener([this, tool](const ClickEvent&, Window& window) {
        // A click on the tool already chosen goes back to Select.
        tool_ == tool ? choose(MarkTool::Select) : start(tool, window);
      })};
}

Element MarkLayer::tool_group(SharedString id, foundation::TextKey name,
                              std::vector<MarkTool> tools) {
  // Shows the chosen tool if it belongs to the group, else the first: with Draw chosen, the text
  // tools show Highlight, unselected. The list must not be empty, as front() is read then.
  const bool is_in = std::ranges::find(tools, tool_) != tools.end();
  const MarkTool shown = is_in ? tool_ : tools.front();
  auto fill = [this, tools](PopupMenu& menu, Window&) {
    menu.check_at_end();
    for (MarkTool tool : tools)
      menu.item({.label = tr(look_of(tool).name),
                 .icon = look_of(tool).icon,
                 .on_choose = listener([this, tool](Window& window) { start(tool, window); }),
                 .checked = tool == tool_});
  };
  // The click only opens the menu; a tool starts when its item is chosen.
  return DropdownMenu{.id = id,
                      .trigger =
                          [shown, is_in, name](const DropdownMenu::Trigger& it) {
                            return IconButton{.id = {"mark-tool", static_cast<uint64_t>(shown)},
                                              .icon = look_of(shown).icon,
                                              .tip = ui::Tip{tr(name)},
                                              .selected = is_in || it.is_open,
                                              .on_click = it.on_click};
                          },
                      .menu = fill};
}

// Handles Check, Stamp and Signature; for another tool the menu stays empty. The actions run
// later, when an item is chosen, so they must capture what they use by value.
void MarkLayer::fill_choices(MarkTool tool, PopupMenu& menu) {
  auto add = [&](SharedString label, auto run, SharedString icon = {}) {
    menu.item({.label = std::move(label), .icon = std::move(icon), .on_choose = listener(run)});
  };
  if (tool == MarkTool::Check) {
    constexpr const char* icons[] = {"icons/check.svg", "icons/x.svg", "icons/dot-fill.svg"};
    for (const auto& [style, name] : check_styles)
      add(
          tr(name), [this, style = style] { start_check(style); },
          std::string_view(icons[static_cast<size_t>(style)]));
  } else if (tool == MarkTool::Stamp) {
    for (foundation::TextKey text :
         {"mark.paid"_text, "mark.approved"_text, "mark.done"_text, "mark.draft"_text,
          "mark.copy_stamp"_text, "mark.confidential"_text})
      add(tr(text), [this, text] { choose(MarkTool::Stamp, {.stamp_text = tr(text).str()}); });
    menu.separator();
    add(tr("mark.custom_text"), [this] { spawn(write_stamp()).detach(); });
  } else if (tool == MarkTool::Signature) {
    add(tr("mark.insert_signature"), [this] { use_signature(); });
    add(tr("mark.new_signature"), [this] { spawn(write_signature()).detach(); });
    menu.separator();
    // signature_button() looks for the saved signature whenever it builds, so notify() must follow
    // the deletion for the menu to give way to the plain button.
    add(tr("mark.delete_signature"), [this] {
      signature::delete_saved_signature();
      notify();
    });
  }
}

/// A tool whose button opens a menu with what it can do.
Element MarkLayer::menu_button(MarkTool tool) {
  return DropdownMenu{.id = {"mark-menu", static_cast<uint64_t>(tool)},
                      .trigger =
                          [tool, is_chosen = tool_ == tool](const DropdownMenu::Trigger& it) {
                            return IconButton{.id = {"mark-tool", static_cast<uint64_t>(tool)},
                                              .icon = look_of(tool).icon,
                                              .tip = ui::Tip{tr(look_of(tool).name)},
                                              .selected = is_chosen || it.is_open,
                                              .on_click = it.on_click};
                          },
                      .menu = [this, tool](PopupMenu& menu, Window&) { fill_choices(tool, menu); }};
}

// Only a saved signature gives the menu something to insert or delete; without one a click starts
// the tool directly.
Element MarkLayer::signature_button() {
  return signature::load_saved_signature() ? menu_button(MarkTool::Signature)
                                           : tool_button(MarkTool::Signature);
}

// --- Colours and widths --------------------------------------------------------------------------

Element MarkLayer::color_button(ColorSlot slot, Rgb current, bool also_selected) {
  auto fill = [this, slot, current, also_selected](PopupMenu& menu, Window&) {
    add_colors(menu, current, [&](Rgb color) {
      return listener(
          [this, slot, color, also_selected] { set_color(slot, color, also_selected); });
    });
  };
  return DropdownMenu{
      .id = "mark-colors-menu",
      .trigger = look_button("mark-colors", color_name(current),
                             [current]() -> Element { return ui::color::swatch(current, false); }),
      .menu = fill};
}

// Shows one menu button when folded, else a row of radio buttons. Both forms use choose_width,
// which writes an index into widths to the global MarkStyle; the layer keeps no copy.
Element MarkLayer::width_buttons(bool folded) {
  const size_t current = MarkStyle::current().width;
  auto name = [](size_t i) { return tr("mark.line_width", {{"width", tr(widths[i].name)}}); };
  auto choose_width = [this](size_t i) {
    return listener([i] { update_global<MarkStyle>([&](MarkStyle& it) { it.width = i; }); });
  };
  if (folded)
    return DropdownMenu{
        .id = "mark-widths-menu",
        .trigger = look_button("mark-widths", name(current),
                               [current] { return width_sample(widths[current].width); }),
        .menu = [choose_width, current](PopupMenu& menu, Window&) {
          for (size_t i = 0; i < widths.size(); ++i)
            menu.item({.label = tr(widths[i].name),
                       .on_choose = choose_width(i),
                       .checked = i == current,
                       .content = [i](Window&) -> Element {
                         return row()
                             .width(full())
                             .gap(16)
                             .child(div().flex().child(tr(widths[i].name)))
                             .child(width_sample(widths[i].width));
                       }});
        }};
  auto all = row().no_shrink().gap(1);
  for (size_t i = 0; i < widths.size(); ++i) {
    auto button = row()
                      .id({"mark-width", i})
                      .size(28)
                      .center()
                      .radius(6)
                      .focusable()
                      .focused(style().shadow(ui_component::focus_ring()))
                      .role(Role::RadioButton)
                      .label(name(i))
                      .selected(i == current)
                      .tooltip(ui::Tip{name(i)})
                      .hover(style().background(ui::palette().control_hover_background))
                      .child(width_sample(widths[i].width))
                      .on_click(choose_width(i));
    if (i == current) button.background(ui::palette().control_background);
    all.child(button);
  }
  return all;
}

// --- The bar -------------------------------------------------------------------------------------

void MarkLayer::add_tools(Container& bar, bool has_markup, bool has_shapes) {
  using enum MarkTool;
  if (has_markup)
    bar.child(tool_button(Highlight)).child(tool_button(Underline)).child(tool_button(StrikeOut));
  else
    bar.child(
        tool_group("mark-text-tools", "mark.text_tools"_text, {Highlight, Underline, StrikeOut}));
  bar.child(divider())
      .child(tool_button(Text))
      .child(tool_button(Note))
      .child(menu_button(Check))
      .child(divider())
      .child(signature_button())
      .child(tool_button(Picture))
      .child(divider())
      .child(tool_button(Draw));
  if (has_shapes)
    for (MarkTool tool : {Rectangle, Ellipse, Line, Arrow}) bar.child(tool_button(tool));
  else
    bar.child(
        tool_group("mark-shape-tools", "mark.shape_tools"_text, {Rectangle, Ellipse, Line, Arrow}));
}

Element MarkLayer::bar(float width, Window&) {
  using enum MarkTool;
  const MarkEntry* mark = selected();
  // A tool's own slot comes first. Otherwise Select with a recolourable mark takes the slot from
  // the mark's kind, and the mark's colour if it has one. With neither, slot stays empty and the
  // colour controls are disabled.
  std::optional<ColorSlot> slot = slot_of(tool_);
  bool also_selected = false;
  Rgb current = MarkStyle::current().color(slot.value_or(ColorSlot::Line));
  if (!slot && tool_ == Select && mark && mark->can.recolourable) {
    slot = slot_of(mark->kind).value_or(ColorSlot::Line);
    current = mark->colour ? to_ui(*mark->colour) : MarkStyle::current().color(*slot);
    also_selected = true;
  }

  // What finds no room is folded into menus, the least missed first.
  constexpr float button = 29, tools = 541, folded_colors = 73, folded_widths = 57;
  const bool widths_shown = has_width(tool_);
  // These widths are set by hand, not measured, so a new button calls for new figures. With two
  // recent colours and a tool that has a width, colors is 23 * 9 = 207, all is 541 + 207 + 99 =
  // 847 and folded is 541 + 73 + 57 = 671.
  const float colors = 23 * static_cast<float>(recent_own_colors().size() + 7);
  const float all = tools + colors + (widths_shown ? 99 : 0);
  const float folded = tools + folded_colors + (widths_shown ? folded_widths : 0);
  // In that example the hint goes below 1027, the colour row folds below 847 and the width buttons
  // below 713.
  const bool has_hint = width >= all + 180, has_colors = width >= all;
  const bool has_widths = width >= tools + folded_colors + 99;
  // Shapes fold below 671. That saves three buttons, so the markup stays open down to 671 - 87 =
  // 584; folding it saves two more, so separate tools last to 671 - 145 = 526.
  const bool has_shapes = width >= folded, has_markup = width >= folded - 3 * button;
  const bool has_tools = width >= folded - 5 * button;
  shows_hint_ = has_hint;
  // Beside a wide panel the chosen tool needs its colours more than the buttons of others.
  float missing = 0;
  // The shortfall with the tools behind one button: 51 more for a colour slot, 57 more for folded
  // widths. At width 300 with both it is 236 + 51 + 57 - 300 = 44.
  if (!has_tools) missing = 236 + (slot ? 51 : 0) + (widths_shown ? folded_widths : 0) - width;
  // Tells whether the shortfall is gone, then takes one button off it for the next call. From 44,
  // delete goes and leaves 15, signature goes and leaves -14, check and stamp stay, so the order
  // of the calls decides what is given up first. A selected mark keeps delete without a call, and
  // the shortfall passes on whole.
  const auto has_room = [&missing] { return std::exchange(missing, missing - button) <= 0; };
  const bool has_delete = mark || has_room(), has_signature = has_room(), has_check = has_room(),
             has_stamp = has_room();

  auto bar = row()
                 .id("mark-bar")
                 .no_wrap()
                 .fill()
                 .padding_x(8)
                 .gap(1)
                 .background(ui::palette().focus_ring_inner)
                 .border_bottom(1)
                 .border_color(ui::palette().separator)
                 .role(Role::Toolbar)
                 .label(tr("mark.bar"));
  bar.child(tool_button(Select)).child(divider());
  // Check, Signature and Stamp are not in the shared group, so one that has_room() turned down is
  // off the bar at this width; an empty Element takes its place.
  if (has_tools)
    add_tools(bar, has_markup, has_shapes);
  else
    bar.child(tool_group("mark-tools", "tools.comments"_text,
                         {Highlight, Underline, StrikeOut, Text, Note, Picture, Draw, Rectangle,
                          Ellipse, Line, Arrow}))
        .child(has_check ? menu_button(Check) : Element())
        .child(has_signature ? signature_button() : Element());
  bar.child(has_stamp ? menu_button(Stamp) : Element()).child(divider());

  if (has_colors)
    bar.child(ColorRow{.name = "mark",
                       .current = slot ? std::optional(current) : std::nullopt,
                       .enabled = slot.has_value(),
                       .on_choose = listener([this, slot, also_selected](Rgb it) {
                         if (slot) set_color(*slot, it, also_selected);
                       })});
  else {
    // Without a slot the colour menu is left out, which is why only a slot adds 51 to the
    // shortfall; the custom colour button stays, disabled.
    if (slot) bar.child(color_button(*slot, current, also_selected));
    bar.child(ui::color::CustomColor{.id = "mark-custom-color",
                                     .first = current,
                                     .enabled = slot.has_value(),
                                     .on_change = listener([this, slot, also_selected](Rgb it) {
                                       if (slot) set_color(*slot, it, also_selected);
                                     })});
  }
  if (widths_shown) bar.child(divider()).child(width_buttons(!has_widths));

  SharedString hint;
  // The buttons of Stamp and Check carry the tool's icon, not the chosen option, so the option is
  // put before the hint.
  if (const auto& text = look_of(tool_).hint; text && has_hint) {
    hint = tr(*text);
    if (tool_ == Stamp) hint = fmt::format("{}: {}", option_.stamp_text, hint);
    if (tool_ == Check) hint = fmt::format("{}: {}", check_name(option_.check), hint);
  }
  // Added even when empty, as it takes up the free space and keeps the delete button at the far
  // end. min_width(0) lets it shrink below its text so that truncate() can cut it.
  bar.child(div()
                .flex()
                .min_width(0)
                .padding_x(hint.empty() ? 0 : 10)
                .truncate()
                .text_color(ui::palette().text_muted)
                .child(hint));
  if (has_delete)
    bar.child(IconButton{.id = "mark-delete",
                         .icon = "icons/trash.svg",
                         .tip = ui::Tip{tr("mark.delete")},
                         .disabled = !mark || !mark->can.movable,
                         .on_click = listener([this] { delete_selected(); })});
  return bar;
}

/// It is made when its width is known.
Element MarkLayer::render(Window&) {
  if (viewer_->has_tool()) return {};
  // The bounds are known only in the prepare step, so bar() is called there. If the layer is gone
  // by then, bar stays empty and both steps skip it. The bar is its own layout root, so it must be
  // laid out and prepainted here before it can be painted.
  auto prepare = [weak = weak(this)](const Bounds& bounds, Window& window) {
    Element bar;
    weak.update([&](MarkLayer& it) { bar = it.bar(bounds.size.width, window); });
    if (!bar) return bar;
    bar.layout_as_root({bounds.size.width, bounds.size.height}, window, RootSize::Fill);
    bar.prepaint_at(bounds.origin, window);
    return bar;
  };
  auto paint = [](const Bounds&, Element& bar, Window& window) {
    if (bar) bar.paint(window);
  };
  // The bar is laid out apart from this tree and cannot give the div a size, so the height is
  // fixed here.
  return div()
      .no_shrink()
      .height(bar_height)
      .child(canvas(std::move(prepare), std::move(paint)).fill());
}

}  // namespace pdf_editor::marks
