/*
 * Shows controls that hold a value on one page, with a guided tour over two of its rows. A single
 * boolean stands behind the switches and the checkboxes whose state is not fixed, so a change in
 * one repaints the others in step. The sliders keep their values in entities of their own. The
 * tour finds its stops by the anchor names that the rows register at layout, so start_tour() has
 * to use the same names.
 */
#include "framework/elements.h"
#include "ui/gallery/gallery.h"
#include "ui/tour.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"
#include "ui_component/progress.h"
#include "ui_component/slider.h"
#include "ui_component/switch.h"

namespace ui::gallery {

using namespace framework;
using namespace ui_component;
using checkbox::Checkbox;
using checkbox::CheckboxState;
using progress::Progress;
using slider::Slider;
using slider::SliderOptions;
using slider::SliderState;
using switches::Switch;

namespace {

/// Controls that hold a value.
class Inputs final : public View {
 public:
  Element render(Window&) override {
    // The tour is a sibling of the page, not an entry in its column. It stays in the tree whether
    // it runs or not, so the Start button only has to update the entity.
    return div()
        .child(
            page()
                .child(section("Switch: off, on, disabled, sizes", switch_row()))
                .child(section("Checkbox: off, on, between, disabled", checkbox_row()))
                .child(section("Slider: one value, a range, disabled", sliders()))
                .child(section("Progress: 62 %, and working", bars()))
                .child(section("Guided tour",
                               row().child(button::Button{
                                   .id = "start-tour",
                                   .label = "Start",
                                   .on_click = listener([this](const ClickEvent&, Window& window) {
                                     start_tour(window);
                                   })}))))
        .child(tour_);
  }

 private:
  Element switch_row() {
    // Shared by the switches that show is_on_ as it is. The flipped ones below need a handler of
    // their own.
    auto change = listener([this](bool on) { is_on_ = on, notify(); });
    auto line = row().gap(16).on_layout(components::tour::anchor("switches"));
    // Four switches with the ids 0 to 3 from disabled * 2 + flipped. A flipped one shows the
    // opposite of is_on_ and turns the value back before storing it: while is_on_ is true it is
    // off, and switching it on stores true != true, which is false.
    for (bool disabled : {false, true})
      for (bool flipped : {false, true})
        line.child(Switch{
            .id = {"switch", disabled * 2u + flipped},
            .checked = is_on_ != flipped,
            .name = "Example",
            .disabled = disabled,
            .on_change = listener([this, flipped](bool on) { is_on_ = on != flipped, notify(); })});
    // The ids take "sized" as their name, so the numbers of the enum cannot collide with 0 to 3
    // above.
    for (ControlSize size : {ControlSize::Small, ControlSize::Large})
      line.child(Switch{.id = {"sized", static_cast<uint64_t>(size)},
                        .checked = is_on_,
                        .name = "Example",
                        .size = size,
                        .on_change = change});
    return line.child(
        Switch{.id = "labelled", .checked = is_on_, .label = "Show menus", .on_change = change});
  }

  Element checkbox_row() {
    auto change = listener([this](bool on) { is_on_ = on, notify(); });
    auto line = row().gap(16).on_layout(components::tour::anchor("boxes"));
    auto box = [&](const char* id, CheckboxState state, bool disabled) {
      line.child(Checkbox{.id = SharedString(std::string_view(id)),
                          .state = state,
                          .name = "Example",
                          .disabled = disabled,
                          .on_change = change});
    };
    box("off", checkbox::checked(!is_on_), false);
    box("on", checkbox::checked(is_on_), false);
    // This state and the two after it are constants, so these boxes look the same on each repaint,
    // whatever is_on_ holds.
    box("between", CheckboxState::Indeterminate, false);
    box("off-disabled", CheckboxState::Unchecked, true);
    box("on-disabled", CheckboxState::Checked, true);
    return line.child(Checkbox{.id = "cover",
                               .state = checkbox::checked(is_on_),
                               .label = "Skip the first page (cover)",
                               .on_change = change});
  }

  Element sliders() {
    auto line = row().gap(32);
    line.child(row().width(254).child(Slider{.state = opacity_, .name = "Opacity"}));
    line.child(row().width(254).child(Slider{.state = range_, .name = "Pages"}));
    return line.child(
        row().width(254).child(Slider{.state = fixed_, .name = "Fixed", .disabled = true}));
  }

  static Element bars() {
    // Needs nothing from the view, hence static. The second bar is given no value, which marks
    // work of unknown length.
    return column()
        .width(540)
        .gap(12)
        .child(Progress{.id = "known", .value = 62, .name = "Copying"})
        .child(Progress{.id = "working", .name = "Working"});
  }

  void start_tour(Window& window) {
    tour_.update([&](components::tour::Tour& tour) {
      // The first string of each stop must match an anchor() call in switch_row() or
      // checkbox_row().
      tour.start({{"switches", "Switches", "They act at once: nothing needs to be saved."},
                  {"boxes", "Boxes to tick", "They count when the dialog is confirmed."}},
                 window);
    });
  }

  bool is_on_ = true;
  // The entities live as long as the view, so a value outlasts the elements, which render() builds
  // anew each time.
  Entity<SliderState> opacity_ = make_entity<SliderState>(SliderOptions{.value = {40}});
  // Two numbers where the others have one: this is the slider that shows a range.
  Entity<SliderState> range_ = make_entity<SliderState>(SliderOptions{.value = {80, 25}});
  Entity<SliderState> fixed_ = make_entity<SliderState>(SliderOptions{.value = {60}});
  Entity<components::tour::Tour> tour_ = make_entity<components::tour::Tour>();
};

}  // namespace

Page inputs_page() {
  // The view has state, so it is made here and not by show(). Each call makes a new one, which
  // starts from the defaults.
  return {"inputs", "Inputs", [](Window&) { return make_entity<Inputs>(); }};
}

}  // namespace ui::gallery
