/*
 * Builds the menus and toggles that change a text box's font, size, alignment, fill and border.
 * They share one pattern: a control takes a copy of the look it was built with, changes one part
 * and passes the whole to set_text_style(). Nothing is changed in place, so what the controls show
 * follows the look given when they are built. Menu contents and triggers are callbacks that run
 * later, which is why they hold copies.
 */
#include <cmath>

#include "pdf_editor/marks/look_button.h"
#include "pdf_editor/marks/mark_layer.h"
#include "pdf_editor/marks/shape_preview.h"
#include "ui/color/swatch.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui_component/control.h"

// The controls for the look of text boxes.

namespace pdf_editor::marks {

using namespace framework;
using ui::widgets::IconButton;
using ui_component::menu::DropdownMenu;
using ui_component::menu::PopupMenu;

// `font` receives family, size, bold and italic; `box` receives alignment and colours. Both may be
// the same container, in which case the groups follow one another in it.
void MarkLayer::add_style_controls(Container& font, Container& box,
                                   const content::marks::TextStyle& look) {
  using content::marks::Alignment;
  using content::marks::TextStyle;
  using pdf::fonts::GenericClass;
  // Turns a small edit of a TextStyle into a click handler. The handler starts from the look
  // captured here, not from the latest one, so the controls have to be built again after a change
  // or the next click would undo it.
  auto set = [this, look](auto f) {
    return listener([this, look, f] {
      TextStyle next = look;
      f(next);
      set_text_style(next);
    });
  };

  constexpr std::pair<GenericClass, foundation::TextKey> families[] = {
      {GenericClass::Sans, "edit.sans"_text},
      {GenericClass::Serif, "edit.serif"_text},
      {GenericClass::Monospace, "edit.mono"_text}};
  // The trigger shows its sample in the present family, and the menu writes each name in the
  // family it stands for.
  font.child(DropdownMenu{
      .id = "box-font-menu",
      .trigger = look_button("box-font", tr("mark.font"),
                             [family = font_family(look.font.generic)]() -> Element {
                               return div().font_family(family).text(14, 18).child("Aa");
                             }),
      .menu = [set, look, families](PopupMenu& menu, Window&) {
        menu.choices();
        // The names bound here end with each turn of the loop, so the callbacks below take their
        // own copies.
        for (const auto& [family, name] : families)
          menu.item(
              {.label = tr(name),
               .on_choose = set([family = family](TextStyle& it) { it.font.generic = family; }),
               .checked = look.font.generic == family,
               .content = [family = family, name = name](Window&) -> Element {
                 return div().font_family(font_family(family)).child(tr(name));
               }});
      }});

  // Rounded for display and for the tick: 11.6 shows as 12 and ticks 12. The style keeps 11.6
  // until a size is chosen. A negative size shows as 0.
  const int size = std::max(static_cast<int>(std::lround(look.size)), 0);
  font.child(DropdownMenu{
      .id = "box-size-menu",
      .trigger = look_button("box-size", tr("mark.font_size"),
                             [size]() -> Element { return SharedString(std::to_string(size)); }),
      .menu = [set, size](PopupMenu& menu, Window&) {
        menu.choices();
        // A size that is not in this list, such as 13, ticks nothing but still appears on the
        // trigger.
        for (int points : {8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 32, 36, 48})
          menu.item(
              {.label = tr("edit.points", {{"size", std::to_string(points)}}),
               .on_choose = set([points](TextStyle& it) { it.size = static_cast<float>(points); }),
               .checked = points == size});
      }});

  // Where divide() and toggle() add their controls. They hold this pointer by reference, so
  // setting it anew below redirects both.
  Container* to = &font;
  auto divide = [&] {
    to->child(
        div().no_shrink().width(1).height(18).margin_x(4).background(ui::palette().separator));
  };
  // `on` affects only how the button looks; what a click does is up to `f`, which either flips a
  // value or assigns one.
  auto toggle = [&](SharedString id, SharedString icon, foundation::TextKey name, bool on, auto f) {
    to->child(IconButton{.id = id,
                         .icon = icon,
                         .tip = ui::Tip{tr(name)},
                         .selected = on,
                         .is_toggle = true,
                         .on_click = set(f)});
  };
  divide();
  // Flips the value in the copied style, so a click on a lit button turns bold off.
  toggle("box-bold", "icons/bold.svg", "edit.bold"_text, look.font.bold,
         [](TextStyle& it) { it.font.bold ^= true; });
  toggle("box-italic", "icons/italic.svg", "edit.italic"_text, look.font.italic,
         [](TextStyle& it) { it.font.italic ^= true; });
  // Separates italic from the alignment buttons only if they share a container.
  if (&font == &box) divide();
  to = &box;
  // The three alignment buttons behave as one choice. They assign instead of flipping, so clicking
  // the lit one keeps the alignment rather than leaving none.
  toggle("box-left", "icons/text-align-start.svg", "edit.align_left"_text,
         look.alignment == Alignment::Left, [](TextStyle& it) { it.alignment = Alignment::Left; });
  toggle("box-center", "icons/text-align-center.svg", "edit.align_centre"_text,
         look.alignment == Alignment::Centre,
         [](TextStyle& it) { it.alignment = Alignment::Centre; });
  toggle("box-right", "icons/text-align-end.svg", "edit.align_right"_text,
         look.alignment == Alignment::Right,
         [](TextStyle& it) { it.alignment = Alignment::Right; });
  divide();

  using Colors = std::vector<uint32_t>;
  // `part` points to the member to change, which lets the same code serve the fill and the border.
  // Both are optional colours.
  auto colors = [&](SharedString id, SharedString icon, SharedString name, Colors offered,
                    std::optional<content::marks::Colour> TextStyle::*part) {
    const auto now = look.*part;
    // Copies what it uses, as it runs when the menu opens, long after this function has returned.
    auto fill = [=](PopupMenu& menu, Window&) {
      // Having no colour is a choice of its own: it empties the optional and is ticked while that
      // is empty.
      menu.item({.label = tr("mark.no_color"),
                 .on_choose = set([part](TextStyle& it) { (it.*part).reset(); }),
                 .checked = !now});
      for (uint32_t hex : offered) {
        // Splits 0xRRGGBB; each cast keeps the lowest byte. 0xfff6b3 gives ff, then f6 out of
        // fff6, then b3.
        const Rgb color{static_cast<uint8_t>(hex >> 16), static_cast<uint8_t>(hex >> 8),
                        static_cast<uint8_t>(hex)};
        // An empty `now` equals no colour, and a colour from outside the list ticks no item, so
        // the menu may open without a tick.
        menu.item({.label = SharedString(ui::color::format_rgb_hex(color)),
                   .on_choose = set([part, color](TextStyle& it) { it.*part = to_mark(color); }),
                   .checked = now == to_mark(color),
                   .content = [color](Window&) -> Element {
                     return div()
                         .width(72)
                         .height(14)
                         .radius(3)
                         .background(color.fill())
                         .shadow({ui::color::color_edge()});
                   }});
      }
    };
    // A strip under the icon shows the present colour, or an empty outline when there is none, so
    // the state can be read without opening the menu.
    auto face = [icon, now](const DropdownMenu::Trigger& it) -> Element {
      auto strip = div().width(14).height(4).radius(2);
      if (now)
        strip.background(to_ui(*now).fill()).shadow({ui::color::color_edge()});
      else
        strip.border(1).border_color(ui::palette().marker);
      auto button = column()
                        .no_shrink()
                        .size(28)
                        .center()
                        .gap(1)
                        .radius(6)
                        .hover(style().background(ui::palette().control_hover_background))
                        .child(svg(icon).size(14))
                        .child(strip);
      if (it.is_open) button.background(ui::palette().control_background);
      return button;
    };
    // The menu's id is derived from the trigger's, as in "box-fill-menu" for "box-fill", so the
    // two stay distinct.
    to->child(DropdownMenu{.id = SharedString(fmt::format("{}-menu", id)),
                           .trigger = [id, name, face](const DropdownMenu::Trigger& it) -> Element {
                             return look_trigger(it, id, name).child(face(it));
                           },
                           .menu = fill});
  };
  colors("box-fill", "icons/paint-bucket.svg", tr("mark.fill"),
         {0xffffff, 0xfff6b3, 0xdceeff, 0xddf5dd, 0xffe0e0, 0xeeeeee}, &TextStyle::fill);
  // Choosing a border colour leaves border_width as the style has it.
  colors("box-border", "icons/square-dashed.svg", tr("mark.border"),
         {0x1d1d1f, 0x8e8e93, 0x0a84ff, 0xff3b30, 0x34c759}, &TextStyle::border);
}

}  // namespace pdf_editor::marks
