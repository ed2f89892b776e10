#pragma once

#include "framework/element.h"
#include "ui_base/input/state.h"

namespace ui_base::input {

/// Lays out and paints the text of an input. Everything that lasts is in the state.
class InputElement : public framework::ElementNode {
 public:
  explicit InputElement(framework::Entity<InputBaseState> state) : state_(std::move(state)) {}
  framework::LayoutId request_layout(framework::Window& window) override;
  void prepaint(const framework::Bounds& bounds, framework::Window& window) override;
  void paint(const framework::Bounds& bounds, framework::Window& window) override;

 private:
  struct Token {
    framework::Element element;
    size_t start;
  };
  void measure_tokens(framework::Window& window);
  void place_tokens(framework::Window& window);
  void paint_tokens(framework::Window& window);

  framework::Entity<InputBaseState> state_;
  std::vector<Token> tokens_;
};

}  // namespace ui_base::input
