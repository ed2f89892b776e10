#include "pdf_editor/content_edit/colours.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_component/button.h"
#include "ui_component/popover.h"

namespace pdf_editor::content_edit {

using namespace framework;

namespace {

struct Named {
  foundation::TextKey name;
  Colour colour;
};
constexpr Named usual[] = {{"edit.colour_black"_text, {0x1c, 0x1c, 0x1e}},
                           {"edit.colour_grey"_text, {0x8e, 0x8e, 0x93}},
                           {"edit.colour_red"_text, {0xff, 0x3b, 0x30}},
                           {"edit.colour_blue"_text, {0x0a, 0x84, 0xff}}};

Hsla shown(Colour it) {
  return rgb(uint32_t{it.red} << 16 | uint32_t{it.green} << 8 | it.blue);
}

Container swatch(Colour colour, bool selected) {
  auto ring = row().size(22).center().pill();
  if (selected) ring.border(2).border_color(ui::palette().primary);
  return ring.child(div()
                        .size(14)
                        .pill()
                        .background(shown(colour))
                        .shadow({{{0, 0}, 0, 1, ui::palette().card_ring}}));
}

}  // namespace

Element ColourSwatches::render(Window&) const {
  auto list = [*this] {
    auto all = row().gap(2);
    auto add = [&](ElementId id, Colour colour, foundation::TextKey name, bool is_selected) {
      all.child(swatch(colour, is_selected)
                    .id(id)
                    .role(Role::RadioButton)
                    .label(tr(name))
                    .selected(is_selected)
                    .tooltip(ui::Tip{tr(name)})
                    .focusable()
                    .focused(style().shadow(ui_component::button::focus_ring()))
                    .on_click([choose = on_choose, colour] { choose(colour); }));
    };
    bool is_original = original && selected == *original;
    for (size_t i = 0; i < std::size(usual); ++i)
      add({"text-color", i}, usual[i].colour, usual[i].name,
          !is_original && selected == usual[i].colour);
    if (original) add("text-color-original", *original, "edit.colour_original"_text, is_original);
    return all;
  };
  if (!folded) return list().id(id);
  return ui_component::popover::Popover{
      .id = id,
      .trigger = [colour = selected](const auto& it) -> Element {
        return swatch(colour, false)
            .id("swatch")
            .role(Role::Button)
            .label(tr("edit.colour"))
            .tooltip(ui::Tip{tr("edit.colour")})
            .on_click(it.on_click);
      },
      .content = [list](auto&, Window&) -> Element { return list(); },
      .padding = 8,
      .label = tr("edit.colour")};
}

}  // namespace pdf_editor::content_edit
