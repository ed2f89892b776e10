#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/content_edit/colours.h"
#include "pdf_editor/content_edit/text_editor.h"
#include "ui/icon_button.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui_component/control.h"
#include "ui_component/menu/dropdown_menu.h"

// The bar beside a text that is being edited.

namespace pdf_editor::content_edit {

using namespace framework;
using text_edit::Alignment;
using ui::widgets::IconButton;

Element TextEditor::font_menu() {
  using namespace ui_component::menu;
  std::string family = text_->family();
  constexpr foundation::TextKey generic_names[] = {"edit.sans"_text, "edit.serif"_text,
                                                   "edit.mono"_text};
  SharedString shown =
      family.empty() ? tr(generic_names[static_cast<size_t>(text_->look().generic)]) : family;
  auto trigger = [shown](const DropdownMenu::Trigger& it) -> Element {
    return row()
        .id("text-font")
        .width(104)
        .height(28)
        .padding_x(6)
        .gap(4)
        .radius(6)
        .role(Role::Button)
        .label(tr("edit.font"))
        .focusable()
        .focused(style().shadow(ui_component::focus_ring()))
        .on_press(leave_focus)
        .hover(style().background(ui::palette().control_hover_background))
        .child(div().flex().min_width(0).truncate().child(shown))
        .child(svg("icons/chevron-down.svg").size(14).text_color(ui::palette().text_muted))
        .on_click(it.on_click);
  };
  auto choose = [this](auto set) {
    return [set, change = listener([this](const std::function<void(TextWish&)>& f) {
                   f(text_->wish());
                   refresh();
                 })](Window&) mutable { change(std::function<void(TextWish&)>(set)); };
  };
  auto fill = [this, choose, generic_names](PopupMenu& menu, Window&) {
    const std::string family = text_->family();
    menu.choices();
    if (text_->content()) {
      menu.heading(tr("edit.on_page"));
      for (const std::string& name : text_->content()->families())
        menu.item({.label = name,
                   .on_choose = choose([name](TextWish& it) { it.family = name, it.generic = {}; }),
                   .checked = name == family});
      menu.separator();
    }
    menu.heading(tr("edit.other_fonts"));
    for (size_t i = 0; i < 3; ++i) {
      auto generic = static_cast<pdf::fonts::GenericClass>(i);
      menu.item({.label = tr(generic_names[i]),
                 .on_choose =
                     choose([generic](TextWish& it) { it.family.clear(), it.generic = generic; }),
                 .checked = family.empty() && text_->look().generic == generic});
    }
  };
  return DropdownMenu{.id = "text-font-menu", .trigger = trigger, .menu = fill};
}

namespace {

auto separator() {
  return div().width(1).height(16).margin_x(2).background(ui::palette().separator);
}

}  // namespace

Element TextEditor::toggle(SharedString id, SharedString icon, foundation::TextKey name, bool on,
                           std::function<void(TextWish&, const TextOnPage&)> change) {
  return IconButton{.id = id,
                    .icon = icon,
                    .tip = ui::Tip{tr(name)},
                    .selected = on,
                    .is_toggle = true,
                    .on_click = listener([this, change = std::move(change)] {
                      change(text_->wish(), *text_);
                      refresh();
                    })};
}

/// Stays as it is, and says why, where no letter would change.
Element TextEditor::style_toggle(SharedString id, SharedString icon, foundation::TextKey name,
                                 bool on, std::optional<bool> TextWish::*style) {
  return IconButton{.id = id,
                    .icon = icon,
                    .tip = ui::Tip{tr(name)},
                    .selected = on,
                    .is_toggle = true,
                    .on_click = listener([this, on, style] {
                      TextWish wish = text_->wish();
                      wish.*style = !on;
                      if (text_->keeps_letters(wish)) {
                        ui::Notice::show({.text = tr("edit.no_such_style"), .window = window()});
                        return;
                      }
                      text_->wish() = std::move(wish);
                      refresh();
                    })};
}

Element TextEditor::bar() {
  const auto& colors = ui::palette();
  auto font = row()
                  .gap(2)
                  .child(font_menu())
                  .child(ColourSwatches{.id = "text-bar-color",
                                        .selected = text_->colour(),
                                        .original = text_->old().colour,
                                        .folded = true,
                                        .on_choose = listener([this](text_edit::Colour colour) {
                                          text_->wish().colour = colour;
                                          refresh();
                                        })});
  auto others = row().gap(2);
  struct Choice {
    SharedString id, icon;
    foundation::TextKey name;
    Alignment alignment;
  };
  for (const Choice& it :
       {Choice{"text-align-left", "icons/text-align-start.svg", "edit.align_left"_text,
               Alignment::Left},
        {"text-align-center", "icons/text-align-center.svg", "edit.align_centre"_text,
         Alignment::Center},
        {"text-align-right", "icons/text-align-end.svg", "edit.align_right"_text, Alignment::Right},
        {"text-align-justify", "icons/text-align-justify.svg", "edit.justify"_text,
         Alignment::Justify}})
    others.child(toggle(it.id, it.icon, it.name, text_->alignment() == it.alignment,
                        [alignment = it.alignment](TextWish& wish, const TextOnPage&) {
                          wish.alignment = alignment;
                        }));
  others.child(separator()).child(ending_buttons());

  // Beside a wide panel the pages have no room for two rows either.
  constexpr float least_for_one_row = 620, least_for_two_rows = 440;
  const bool is_narrow = view_.size.width < least_for_one_row;
  const bool is_tiny = view_.size.width < least_for_two_rows;
  if (!is_tiny) others.child(separator()).child(look_buttons());
  auto bar = (is_narrow ? column() : row().gap(2).height(40))
                 .id("text-controls")
                 .padding(is_narrow ? 6 : 0, 8)
                 .radius(10)
                 .background(colors.surface_raised)
                 .text_color(colors.text)
                 .shadow({{{0, 0}, 0, 1, colors.card_ring}, {{0, 4}, 16, 0, colors.shadow}})
                 .role(Role::Toolbar)
                 .label(tr("edit.title"))
                 // What is typed next is for the text, also when the keyboard had left it.
                 .on_press(listener([this](const PressEvent&, Window& window) { focus(window); }))
                 .child(font);
  if (!is_narrow) bar.child(separator());
  bar.child(others);
  return is_tiny ? bar.child(look_buttons()) : bar;
}

Container TextEditor::ending_buttons() {
  const auto& colors = ui::palette();
  auto tell = [this](EditorWish wish) { return listener([this, wish] { emit(wish); }); };
  return row()
      .gap(2)
      .child(row()
                 .id("text-apply")
                 .size(28)
                 .center()
                 .radius(6)
                 .background(colors.primary)
                 .text_color(colors.on_primary)
                 .hover(style().background(colors.primary_hover))
                 .role(Role::Button)
                 .label(tr("edit.apply"))
                 .focusable()
                 .focused(style().shadow(ui_component::focus_ring()))
                 .on_press(leave_focus)
                 .tooltip(ui::Tip{tr("edit.apply")})
                 .child(svg("icons/check.svg").size(16))
                 .on_click(tell(EditorWish::Apply)))
      .child(IconButton{.id = "text-cancel",
                        .icon = "icons/x.svg",
                        .tip = ui::Tip{tr("common.cancel")},
                        .on_click = tell(EditorWish::Cancel)})
      .child(IconButton{.id = "text-delete",
                        .icon = "icons/trash.svg",
                        .tip = ui::Tip{tr("edit.delete_text")},
                        .on_click = tell(EditorWish::Delete)});
}

Container TextEditor::look_buttons() {
  return row()
      .gap(2)
      .child(IconButton{.id = "text-smaller",
                        .icon = "icons/minus.svg",
                        .tip = ui::Tip{tr("edit.smaller")},
                        .on_click = listener([this] { resize(-0.5f); })})
      .child(div()
                 .min_width(44)
                 .text_align(TextAlign::Center)
                 .tabular_figures()
                 .child(size_text(text_->size())))
      .child(IconButton{.id = "text-larger",
                        .icon = "icons/plus.svg",
                        .tip = ui::Tip{tr("edit.larger")},
                        .on_click = listener([this] { resize(0.5f); })})
      .child(separator())
      .child(style_toggle("text-bold", "icons/bold.svg", "edit.bold"_text, text_->look().bold,
                          &TextWish::bold))
      .child(style_toggle("text-italic", "icons/italic.svg", "edit.italic"_text,
                          text_->look().italic, &TextWish::italic))
      .child(toggle("text-underline", "icons/underline.svg", "mark.underline_tool"_text,
                    text_->is_underlined(), [](TextWish& wish, const TextOnPage& it) {
                      wish.underline = !it.is_underlined();
                    }));
}

void TextEditor::resize(float by) {
  text_->wish().size = stepped_size(text_->size(), by);
  refresh();
}

}  // namespace pdf_editor::content_edit
