#include <array>

#include "framework/elements.h"
#include "ui/empty_state.h"
#include "ui/gallery/gallery.h"
#include "ui/icon_button.h"
#include "ui/overflow_row.h"
#include "ui/segmented.h"
#include "ui/tip.h"
#include "ui/title_bar.h"
#include "ui_component/button.h"
#include "ui_component/scroll_area.h"

namespace ui::gallery {

using namespace framework;
using components::segmented::SegmentedControl;
using ui_component::button::Button;
using ui_component::button::Size;
using ui_component::button::Variant;
using widgets::IconButton;

namespace {

Element buttons() {
  constexpr std::pair<Variant, const char*> variants[] = {{Variant::Primary, "Save"},
                                                          {Variant::Secondary, "Cancel"},
                                                          {Variant::Ghost, "Clear"},
                                                          {Variant::Danger, "Delete"}};
  auto grid = column().gap(10);
  for (auto [variant, text] : variants) {
    SharedString label{std::string_view(text)};
    auto line = row().gap(12);
    for (bool disabled : {false, true})
      line.child(Button{
          .id = {label, disabled}, .label = label, .variant = variant, .disabled = disabled});
    for (Size size : {Size::Small, Size::Medium, Size::Large})
      line.child(Button{.id = {"sized-" + label.str(), static_cast<uint64_t>(size)},
                        .label = label,
                        .icon = "icons/plus.svg",
                        .variant = variant,
                        .size = size});
    grid.child(line);
  }
  return grid;
}

Element icon_buttons() {
  auto button = [](const char* id, const char* icon, const char* name) {
    return IconButton{.id = SharedString(std::string_view(id)),
                      .icon = "icons/" + std::string(icon) + ".svg",
                      .tip = Tip{SharedString(std::string_view(name))}};
  };
  IconButton selected = button("selected", "panel-left", "Sidebar");
  selected.selected = true;
  IconButton disabled = button("disabled", "save", "Save");
  disabled.disabled = true;
  return row()
      .gap(4)
      .child(button("sidebar", "panel-left", "Sidebar"))
      .child(selected)
      .child(disabled)
      .child(button("search", "search", "Find"))
      .child(button("print", "printer", "Print"))
      .child(row().padding_left(16).child(Kbd{"Ctrl+Shift+S"}));
}

/// Choices and an area that scroll and change.
class Controls final : public View {
 public:
  Element render(Window&) override {
    auto choose = listener([this](size_t index) {
      choice_ = index;
      notify();
    });
    auto choices = row()
                       .gap(16)
                       .child(SegmentedControl{.id = "appearance",
                                               .options = {{"System", "icons/sun-moon.svg"},
                                                           {"Light", "icons/sun.svg"},
                                                           {"Dark", "icons/moon.svg"}},
                                               .selected = choice_,
                                               .name = "Appearance",
                                               .on_change = choose})
                       .child(SegmentedControl{.id = "side",
                                               .options = {{"Left"}, {"Centre"}, {"Right"}},
                                               .selected = choice_,
                                               .compact = true,
                                               .name = "Side",
                                               .on_change = choose});
    auto lines = div().id("lines").fill().scroll_y().track_scroll(scroll_).padding(8);
    for (int i = 1; i <= 40; ++i) lines.child("Line " + std::to_string(i));
    auto area = row()
                    .size(240, 140)
                    .radius(8)
                    .border(1)
                    .border_color(black(0.1f))
                    .child(ui_component::scroll_area("area", scroll_, lines));

    std::vector<components::overflow::OverflowItem> items;
    for (const char* name : {"undo", "redo", "search", "save", "printer", "mail"})
      items.push_back({IconButton{.id = SharedString(std::string_view(name)),
                                  .icon = "icons/" + std::string(name) + ".svg",
                                  .tip = Tip{SharedString(std::string_view(name))}},
                       {{.kind = ui_base::global_state::MenuItem::Kind::Action,
                         .label = SharedString(std::string_view(name)),
                         .action = NoAction{}}}});
    auto narrow = row().width(130).height(32).child(components::overflow::OverflowRow{
        .id = "overflow", .items = std::move(items), .start_aligned = true});

    return page()
        .child(section("Buttons: normal, disabled, sizes with icon", buttons()))
        .child(section("Icon buttons: normal, selected, disabled. Key chip", icon_buttons()))
        .child(section("Segmented control, normal and compact", choices))
        .child(section("Scrolled area", area))
        .child(section("Row that folds into More", narrow))
        .child(section("Tips", row()
                                   .align_items(Align::Start)
                                   .gap(12)
                                   .child(Tip{.title = "Find",
                                              .detail = "Search the text of this document.",
                                              .shortcut = "Ctrl+F"})
                                   .child(Tip{.title = "Redact",
                                              .detail = "Black out text and pictures for good.",
                                              .also_called = "black out"})
                                   .child(Tip{.title = "Show or hide the sidebar"})))
        .child(
            section("Nothing to show", row().width(360).child(components::empty::EmptyState{
                                           .id = "empty",
                                           .icon = "icons/file.svg",
                                           .title = "No bookmarks yet",
                                           .description = "Add one to come back to a page quickly.",
                                           .action_label = "Add Bookmark"})));
  }

 private:
  size_t choice_ = 0;
  ScrollHandle scroll_;
};

}  // namespace

Page controls_page() {
  return {"controls", "Controls", [](Window&) { return make_entity<Controls>(); }};
}

}  // namespace ui::gallery
