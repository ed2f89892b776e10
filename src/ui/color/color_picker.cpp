/*
 * Lets the user build a colour by pointer, sliders, hex digits or recent swatches, all of which
 * work on the one value color_. Changes go through show(), which also rewrites the hex field;
 * typing goes through read_hex() instead, which leaves the text alone. A press notes the area it
 * began in, and drag_listener() then follows the pointer until release. Nothing leaves the picker
 * before apply(), which closes it, remembers the colour and calls on_apply_.
 */
#include "ui/color/color_picker.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/color/custom_color.h"
#include "ui/palette.h"
#include "ui/slider.h"
#include "ui_component/button.h"
#include "ui_component/input/input.h"

namespace ui::color {

using namespace framework;
using components::slider::Slider;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;
using ui_component::button::Button;
using ui_component::button::Variant;

namespace {

constexpr float kWidth = 236, kFieldHeight = 148, kStripHeight = 14, kThumb = 14;
// From one sixth of the hue circle to the next only one channel changes, and it does so in a
// straight line. A gradient with two stops is therefore right within each piece, where a single
// one over the whole strip would not be.
constexpr int kHues = 6;  // between them colours change evenly

// Full saturation at half lightness in HSL is the same colour as Hsb{hue, 1, 1}, the top right
// corner of the field.
Hsla pure(float hue) {
  return hsla(std::clamp(hue, 0.f, 1.f), 1, 0.5f, 1);
}

/// Stands with its middle on a place of the area, in parts of it.
Element thumb(float x, float y, Fill fill = transparent()) {
  // The negative margins move the spot back by half its size. For x = 0.25 in an area 236 wide,
  // left is 59 and the margin -7, so it spans 52 to 66 with its middle on 59.
  return div()
      .absolute()
      .left(percent(100 * x))
      .top(percent(100 * y))
      .margin_left(-kThumb / 2)
      .margin_top(-kThumb / 2)
      .size(kThumb)
      .pill()
      .border(2)
      .border_color(white())
      .background(fill)
      .shadow({{.blur = 2, .spread = 0.5f, .color = black(0.45f)}});
}

Container overlay(Fill fill) {
  return div().absolute().inset(0).background(fill);
}

}  // namespace

ColorPicker::ColorPicker() : hex_(make_entity<InputBaseState>()) {
  // If the set_value() in show() is reported as a change as well, read_hex() finds the colour it
  // already has and stops there.
  subscribe<InputEvent>(hex_, [this](const InputEvent& it) {
    if (it.kind == InputEvent::Kind::Change) read_hex();
    if (it.kind == InputEvent::Kind::Enter) window().update([this](Window& at) { apply(at); });
  });
}

void ColorPicker::open(std::optional<Rgb> color) {
  open_ = true;
  // Without a colour it starts from black, the default Rgb.
  show(Hsb::of(color.value_or(Rgb())));
}

void ColorPicker::close() {
  open_ = false;
  // A drag that was under way ends here, so the picker does not follow the pointer when it opens
  // again.
  dragged_ = Area::None;
  notify();
}

void ColorPicker::apply(Window& window) {
  // Closing leaves color_ as it is, so rgb() still gives the chosen colour in the lines below.
  close();
  remember_color(rgb());
  // Its owner may look at the picker.
  window.defer([f = on_apply_, color = rgb()](Window& at) { f(color, at); });
}

void ColorPicker::show(Hsb color) {
  // The Hsb is stored as given and not by way of Rgb. A grey or black has no hue in Rgb, so
  // dragging to the left or bottom edge and back would otherwise turn each colour red.
  color_ = color;
  // The "#" is cut off because preview() draws it in front of the field.
  hex_.update([this](InputBaseState& it) { it.set_value(format_rgb_hex(rgb()).substr(1)); });
  notify();
}

void ColorPicker::read_hex() {
  // What is typed stays as it is.
  auto typed = parse_rgb_hex(hex_->value());
  // Unfinished text leaves the colour as it was. Text for the present colour is ignored too, as
  // converting it would lose the hue of a grey. Three digits already count: on the way to
  // "0A84FF", "0A8" shows 00AA88.
  if (!typed || *typed == rgb()) return;
  color_ = Hsb::of(*typed);
  notify();
}

// --- The pointer ---------------------------------------------------------------------------------

void ColorPicker::press(Area area, Point at) {
  dragged_ = area;
  pick(at);
}

void ColorPicker::pick(Point at) {
  // The area is the one where the drag began, not the one below the pointer, so a drag from the
  // field onto the hue strip goes on changing the field.
  const Bounds& area = dragged_ == Area::Hue ? hue_bounds_ : field_bounds_;
  // Before the first layout the width is 0 and there is nothing to divide by.
  if (dragged_ == Area::None || area.size.width <= 0) return;
  // Clamping lets the thumb stop at the edge when the pointer goes beyond it. In a field that
  // starts at 100 and is 236 wide, a pointer at 159 gives 0.25.
  float x = std::clamp((at.x - area.left()) / area.size.width, 0.f, 1.f);
  float y = std::clamp((at.y - area.top()) / area.size.height, 0.f, 1.f);
  // Starting from a copy keeps the parts this area does not set: the strip changes the hue alone,
  // the field saturation and brightness.
  Hsb color = color_;
  if (dragged_ == Area::Hue)
    color.hue = std::min(x, 0.999f);  // at 1 it is red again, and the thumb would jump
  else
    color.saturation = x, color.brightness = 1 - y;
  show(color);
}

/// A drag may leave its area, and the window.
Element ColorPicker::drag_listener() {
  // The window's events are used because the areas themselves would lose the pointer once it
  // leaves them. After the release dragged_ is None, and pick() ignores any move that still
  // arrives.
  auto move = listener([this](Point at) { pick(at); });
  auto end = listener([this] { dragged_ = Area::None; });
  // is_dragging is fixed when the element is built, so a press has to cause a new render before
  // moves are heard. show() sees to that with notify().
  auto listen = [move, end, is_dragging = dragged_ != Area::None](const Bounds&, Window& window) {
    if (!is_dragging) return;
    // Acting in the Capture phase alone handles each move once, although the handler is called for
    // other phases too.
    window.on_event<MoveEvent>([move](const MoveEvent& event, Phase phase) mutable {
      if (phase == Phase::Capture) move(event.position);
    });
    window.on_event<ReleaseEvent>([end](const ReleaseEvent&, Phase phase) mutable {
      if (phase == Phase::Capture) end();
    });
  };
  // The canvas paints nothing and takes no room; it is there to run listen.
  return canvas([](const Bounds&, Window&) {}, listen).absolute().size(0);
}

// --- What it shows -------------------------------------------------------------------------------

Element ColorPicker::field() {
  // Three layers make up the field: the pure hue, white that fades out to the right, and black
  // that grows downwards. Saturation thus rises to the right and brightness to the top, which
  // pick() and the thumb's 1 - brightness must match. The stored bounds are what pick() measures
  // against.
  return div()
      .id("color-field")
      .relative()
      .width(full())
      .height(kFieldHeight)
      .cursor(Cursor::Crosshair)
      .on_layout(listener([this](const Bounds& it) { field_bounds_ = it; }))
      .on_press(listener([this](const PressEvent& it) { press(Area::Field, it.position); }))
      .child(overlay(pure(color_.hue)).radius(6))
      .child(overlay(Fill::linear(90, {white(), 0}, {white(0), 1})).radius(6))
      .child(overlay(Fill::linear(180, {black(0), 0}, {black(), 1})).radius(6))
      .child(thumb(color_.saturation, 1 - color_.brightness));
}

Element ColorPicker::hue_strip() {
  auto hues = row().absolute().inset(0);
  for (int i = 0; i < kHues; ++i) {
    // Only the outer ends of the first and last piece are rounded, so the pieces join without
    // notches.
    float round = kStripHeight / 2, left = i == 0 ? round : 0, right = i + 1 == kHues ? round : 0;
    // The last piece runs from 5/6 to 6/6, back to red.
    auto hue = [](int step) { return pure(static_cast<float>(step) / kHues); };
    hues.child(div()
                   .flex()
                   .height(full())
                   .radii({left, right, right, left})
                   .background(Fill::linear(90, {hue(i), 0}, {hue(i + 1), 1})));
  }
  return div()
      .id("color-hue")
      .relative()
      .width(full())
      .height(kStripHeight)
      .cursor(Cursor::PointingHand)
      .on_layout(listener([this](const Bounds& it) { hue_bounds_ = it; }))
      .on_press(listener([this](const PressEvent& it) { press(Area::Hue, it.position); }))
      .child(hues)
      .child(thumb(color_.hue, 0.5f, pure(color_.hue)));
}

Element ColorPicker::preview() {
  const Palette& colors = palette();
  return row()
      .gap(8)
      .child(div()
                 .size(28)
                 .no_shrink()
                 .radius(6)
                 .border(1)
                 .border_color(colors.text.with_alpha(0.15f))
                 .background(rgb().fill()))
      .child(div().text_color(colors.text_muted).child("#"))
      .child(div()
                 .id("color-hex")
                 .flex()
                 .min_width(0)
                 .child(ui_component::input::Input{.state = hex_,
                                                   .placeholder = "RRGGBB",
                                                   .name = tr("color.hex"),
                                                   .size = ui_component::input::Size::Small}));
}

Element ColorPicker::sliders() {
  // `part` picks the member of Hsb and `whole` is the scale shown to the user. A hue of 0.25
  // appears as 90 of 360, and moving the slider to 180 stores 0.5.
  auto slider = [this](const char* id, SharedString label, SharedString unit, float Hsb::*part,
                       double whole) {
    return Slider{.id = SharedString(std::string_view(id)),
                  .label = std::move(label),
                  .unit = std::move(unit),
                  .value = color_.*part * whole,
                  .max = whole,
                  .on_change = listener([this, part, whole](double value) {
                    // color_ is read when the slider moves, not when it was built, so the other
                    // two parts are current.
                    Hsb color = color_;
                    color.*part = static_cast<float>(std::clamp(value / whole, 0.0, 1.0));
                    show(color);
                  })};
  };
  return column()
      .gap(4)
      .child(slider("color-h", tr("color.hue"), "°", &Hsb::hue, 360))
      .child(slider("color-s", tr("color.saturation"), "%", &Hsb::saturation, 100))
      .child(slider("color-b", tr("color.brightness"), "%", &Hsb::brightness, 100));
}

Element ColorPicker::recently_used() {
  auto recent = recent_colors();
  // With no colours kept, the heading goes as well.
  if (recent.empty()) return {};
  const Palette& colors = palette();
  auto swatches = row().gap(6);
  // Choosing a recent colour only shows it; Apply is still needed. The one equal to the present
  // colour gets the stronger border.
  for (size_t i = 0; i < recent.size(); ++i)
    swatches.child(
        div()
            .id({"color-recent", i})
            .size(20)
            .pill()
            .border(1)
            .border_color(recent[i] == rgb() ? colors.text : colors.text.with_alpha(0.15f))
            .background(recent[i].fill())
            .cursor(Cursor::PointingHand)
            .focusable()
            .focused(style().shadow(ui_component::focus_ring()))
            .role(Role::Button)
            .label(format_rgb_hex(recent[i]))
            .on_click(listener([this, color = recent[i]] { show(Hsb::of(color)); })));
  return column()
      .gap(6)
      .child(div().text(12, 16).text_color(colors.text_muted).child(tr("color.recent")))
      .child(swatches);
}

Element ColorPicker::buttons() {
  // Cancel closes without calling on_apply_. The colour stays in color_ until the next open()
  // replaces it.
  return row()
      .justify(Justify::End)
      .gap(8)
      .child(Button{.id = "color-cancel",
                    .label = tr("common.cancel"),
                    .variant = Variant::Ghost,
                    .size = ui_component::button::Size::Small,
                    .on_click = listener([this] { close(); })})
      .child(Button{.id = "color-apply",
                    .label = tr("color.apply"),
                    .variant = Variant::Primary,
                    .size = ui_component::button::Size::Small,
                    .on_click = listener([this](const ClickEvent&, Window& at) { apply(at); })});
}

Element ColorPicker::render(Window&) {
  // These are the rounded bytes that apply() would hand over, so the figures agree with the hex
  // field after show().
  Rgb now = rgb();
  auto channel = [](char name, int value) {
    return div().child(fmt::format("{} {}", name, value));
  };
  return column()
      .id("color-picker")
      .width(kWidth)
      .gap(12)
      .text(13, 18)
      .child(field())
      .child(hue_strip())
      .child(preview())
      .child(sliders())
      .child(row()
                 .gap(10)
                 .text(12, 16)
                 .tabular_figures()
                 .text_color(palette().text_muted)
                 .child(channel('R', now.red))
                 .child(channel('G', now.green))
                 .child(channel('B', now.blue)))
      .child(recently_used())
      .child(buttons())
      .child(drag_listener());
}

}  // namespace ui::color
