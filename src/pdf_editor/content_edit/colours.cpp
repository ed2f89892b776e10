#include "pdf_editor/content_edit/colours.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/color/custom_color.h"
#include "ui/color/swatch.h"
#include "ui/tip.h"
#include "ui_component/control.h"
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

ui::color::Rgb rgb_of(Colour colour) {
  return {colour.red, colour.green, colour.blue};
}

}  // namespace

void leave_focus(const PressEvent&, Window& window) {
  window.prevent_default();
}

Hsla shown_colour(Colour it) {
  return rgb(uint32_t{it.red} << 16 | uint32_t{it.green} << 8 | it.blue);
}

Element ColourSwatches::render(Window&) const {
  using Popover = ui_component::popover::Popover;
  auto list = [*this](const std::function<void(Window&)>& close) {
    auto all = row().gap(2);
    auto add = [&](ElementId id, Colour colour, foundation::TextKey name, bool is_selected) {
      all.child(ui::color::color_choice(id, rgb_of(colour), tr(name), is_selected)
                    .on_press(leave_focus)
                    .on_click([choose = on_choose, colour, close](const ClickEvent&, Window& it) {
                      choose(colour);
                      if (close) close(it);
                    }));
    };
    bool is_original = original && selected == *original;
    for (size_t i = 0; i < std::size(usual); ++i)
      add({"text-color", i}, usual[i].colour, usual[i].name,
          !is_original && selected == usual[i].colour);
    if (original) add("text-color-original", *original, "edit.colour_original"_text, is_original);
    const bool is_own = !is_original && std::ranges::none_of(usual, [&](const Named& it) {
      return it.colour == selected;
    });
    return all.child(
        ui::color::CustomColor{.id = "text-custom-color",
                               .color = is_own ? std::optional(rgb_of(selected)) : std::nullopt,
                               .selected = is_own,
                               .on_change = [choose = on_choose](ui::color::Rgb it) {
                                 choose(Colour{it.red, it.green, it.blue});
                               }});
  };
  if (!folded) return list({}).id(id);
  return Popover{
      .id = id,
      .trigger = [colour = selected](const auto& it) -> Element {
        return ui::color::swatch(rgb_of(colour), false)
            .id("swatch")
            .role(Role::Button)
            .label(tr("edit.colour"))
            .focusable()
            .focused(style().shadow(ui_component::focus_ring()))
            .on_press(leave_focus)
            .tooltip(ui::Tip{tr("edit.colour")})
            .on_click(it.on_click);
      },
      .content = [list](Popover::State& it, Window&) -> Element { return list(it.closer()); },
      .padding = 8,
      .label = tr("edit.colour")};
}

}  // namespace pdf_editor::content_edit
