/*
 * Declares the picker's state and the steps between input and result. The owner sets the callback,
 * calls open(), and reads is_open() to decide whether to show the view, since render() does not
 * look at it.
 */
#pragma once

#include "framework/window.h"
#include "ui/color/rgb.h"
#include "ui_base/input/state.h"
#include "ui_component/handler.h"

namespace ui::color {

using OnColor = ui_component::Handler<Rgb, framework::Window&>;

/// The panel in which people choose any colour. CustomColor opens it.
class ColorPicker : public framework::View {
 public:
  ColorPicker();

  bool is_open() const { return open_; }
  /// `color`: what it shows first.
  void open(std::optional<Rgb> color);
  /// Without telling anybody.
  void close();
  void set_on_apply(OnColor f) { on_apply_ = std::move(f); }
  // Rounded to bytes, so it is coarser than color_.
  Rgb rgb() const { return color_.rgb(); }

  framework::Element render(framework::Window& window) override;

 private:
  enum class Area : uint8_t { Field, Hue, None };

  void show(Hsb color);
  void read_hex();
  void apply(framework::Window& window);
  void press(Area area, framework::Point at);
  void pick(framework::Point at);

  framework::Element field();
  framework::Element hue_strip();
  framework::Element preview();
  framework::Element sliders();
  framework::Element recently_used();
  framework::Element buttons();
  framework::Element drag_listener();

  framework::Entity<ui_base::input::InputBaseState> hex_;
  // The one source for all the controls. It can hold a hue even where rgb() is grey.
  Hsb color_;
  OnColor on_apply_;
  bool open_ = false;
  // Where the present drag began; None between drags.
  Area dragged_ = Area::None;
  // Written at layout and read by pick().
  framework::Bounds field_bounds_, hue_bounds_;
};

}  // namespace ui::color
