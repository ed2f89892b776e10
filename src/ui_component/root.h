#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "framework/window.h"
#include "ui_base/root.h"

namespace ui_component::root {

/// How a layer comes and goes.
enum class LayerMotion : uint8_t {
  Drop,   ///< travels down from the top while it fades in
  Fade,   ///< only fades
  Slide,  ///< slides a little
  None,
};

/// Where a layer stands in this frame.
struct LayerPlace {
  uint64_t id = 0;
  size_t index = 0;    ///< in the stack, 0 at the bottom
  size_t depth = 0;    ///< open layers below it
  float progress = 1;  ///< 0 away, 1 there
  bool is_closing = false;
  bool is_top = true;            ///< the topmost open layer
  bool owns_backdrop = false;    ///< at most one layer dims the window
  framework::FocusHandle focus;  ///< to be tracked by the layer's element
};

/// What a layer shows in this frame.
struct LayerContent {
  LayerMotion motion = LayerMotion::Drop;
  bool has_backdrop = true;
  std::function<framework::Element(const LayerPlace&, framework::Window&)> render;
};
using LayerBuilder = std::function<LayerContent(framework::Window&)>;

/// A text input that has the focus.
struct FocusedInput {
  uint8_t kind = 0;
  framework::EntityId view;
  framework::FocusHandle focus;
  bool operator==(const FocusedInput&) const = default;
};

/// What the ready-made views keep for each window: its layers (dialogs), its overlays, its focus.
///
///   WindowState::of(window).update([&](WindowState& state) { state.open_layer(build, window); });
class WindowState : public ui_base::root::WindowPlugin {
 public:
  explicit WindowState(framework::Window& window);

  /// Fatal if the window was not opened with ui_kit::open_window after ui_component::init.
  static framework::Entity<WindowState> of(const framework::Window& window);
  /// Empty where `of` is fatal.
  static framework::Entity<WindowState> find(const framework::Window& window);

  // Layers. The newest lies on top and takes the focus; closing gives it back.
  uint64_t open_layer(LayerBuilder build, framework::Window& window);
  /// The topmost layer that is not closing yet. Nothing happens without one.
  void close_top_layer(framework::Window& window);
  void close_layer(uint64_t id, framework::Window& window);
  bool has_layers() const;  ///< open ones
  framework::FocusHandle top_layer_focus() const;

  /// Each text input tells this in every render: it has the focus, or not.
  static void sync_focus(const FocusedInput& input, framework::Window& window);
  const std::optional<FocusedInput>& focused_input() const { return focused_input_; }

  void prepare(framework::Window& window) override;
  framework::Element frame(framework::Element content, framework::Window& window) override;
  framework::Element render(framework::Window& window) override;

 private:
  struct Layer {
    uint64_t id = 0;
    LayerBuilder build;
    framework::FocusHandle focus;
    framework::WeakFocusHandle restore;  ///< had the focus before
    bool animates = true;
    bool is_closing = false;
  };
  framework::Element render_layers(framework::Window& window);
  void close(Layer& layer, framework::Window& window);

  std::vector<Layer> layers_;
  std::optional<FocusedInput> focused_input_;
};

/// Closes the topmost dialog of the window and gives the focus back.
void close_top_dialog(framework::Window& window);

}  // namespace ui_component::root
