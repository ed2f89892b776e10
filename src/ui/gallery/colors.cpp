#include "ui/color/custom_color.h"
#include "ui/gallery/gallery.h"
#include "ui/slider.h"
#include "ui_component/input/input.h"

namespace ui::gallery {

using namespace framework;
using color::CustomColor;
using color::Rgb;
using color::Trigger;
using components::slider::Slider;
using components::slider::TrackStyle;

namespace {

class Colors : public View {
 public:
  explicit Colors(bool opens) : opens_(opens) {
    auto kept = std::make_shared<color::RecentList>(
        color::RecentList{Rgb{0x0d, 0x94, 0x88}, Rgb{0xf9, 0x8b, 0x23}, Rgb{0x1d, 0x6f, 0xa5},
                          Rgb{0x7a, 0x4e, 0xb3}});
    color::keep_recent_colors(
        {.load = [kept] { return *kept; }, .store = [kept](auto& list) { *kept = list; }});
  }

  Element render(Window&) override {
    auto swatches = row().gap(2);
    for (size_t i = 0; i < std::size(kColors); ++i)
      swatches.child(Trigger{.id = {"swatch", i}, .color = kColors[i], .selected = i == 1});
    swatches.child(CustomColor{.id = "custom",
                               .color = own_,
                               .open_request = std::exchange(opens_, false),
                               .on_change = listener([this](Rgb it) { own_ = it, notify(); })});
    auto slider = [this](SharedString id, double& value, Slider slider) {
      slider.id = id;
      slider.label = id;
      slider.value = value;
      slider.on_change = listener([this, &value](double it) { value = it, notify(); });
      return slider;
    };
    return page()
        .child(section("Swatches, the last one for any colour", row().child(swatches)))
        .child(
            section("Sliders with numbers",
                    column()
                        .width(236)
                        .gap(8)
                        .child(slider("Size", size_, {.unit = "%", .default_value = 50}))
                        .child(slider("Warmth", warmth_,
                                      {.min = -100, .track_style = TrackStyle::BlueToYellow}))
                        .child(slider("Tint", tint_,
                                      {.min = -100, .track_style = TrackStyle::GreenToMagenta}))));
  }

 private:
  static constexpr Rgb kColors[] = {{0xff, 0xd6, 0x0a}, {0xff, 0x3b, 0x30}, {0x0a, 0x84, 0xff}};
  bool opens_;
  std::optional<Rgb> own_;
  double size_ = 80, warmth_ = 20, tint_ = 0;
};

}  // namespace

Page colors_page() {
  return {"colors", "Colours, sliders with numbers",
          [](Window&) { return make_entity<Colors>(false); }};
}
Page open_picker_page() {
  return {"picker", "The open colour picker", [](Window&) { return make_entity<Colors>(true); }};
}

}  // namespace ui::gallery
