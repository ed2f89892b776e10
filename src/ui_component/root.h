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
  size_t index = 0;              ///< in the stack, 0 at the bottom
  size_t depth = 0;              ///< open layers below it
  float progress = 1;            ///< 0 away, 1 there
  bool animates = true;          ///< coming and going take time
  bool is_closing = false;       ///< nothing in it reacts any more
  bool is_top = true;            ///< the topmost open layer
  bool owns_backdrop = false;    ///< at most one layer dims the window
  framework::FocusHandle focus;  ///< the layer's element must track it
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

/// What the ready-made views keep for each window: its layers (dialogs), the overlays above them,
/// its focus.
///
///   WindowState::of(window).update([&](WindowState& state) { state.open_layer(build, window); });
class WindowState : public ui_base::root::WindowPlugin {
 public:
  explicit WindowState(framework::Window& window);

  /// Fatal if the window was not opened with ui_kit::open_window after ui_component::init.
  static framework::Entity<WindowState> of(const framework::Window& window);
  /// Empty where `of` is fatal.
  static framework::Entity<WindowState> find(const framework::Window& window);

  // Layers. The newest lies on top and has the focus, whatever comes and goes beneath it; closing
  // gives the focus back. Menus close when a layer opens. `build` runs in every frame. A layer
  // fades away after it was closed.
  /// `held` is let go when the layer begins to close, in whatever way, and with the window: the
  /// sending end of a channel in it tells whoever waits for an answer.
  uint64_t open_layer(LayerBuilder build, framework::Window& window,
                      std::shared_ptr<const void> held = {});
  /// The topmost layer that is not closing yet; nothing happens without one.
  void close_top_layer(framework::Window& window);
  void close_layer(uint64_t id, framework::Window& window);
  bool has_layers() const;                         ///< open ones
  framework::FocusHandle top_layer_focus() const;  ///< empty without one

  /// Layers and overlays lie above what floats in the content with a lower priority.
  static constexpr int kAboveContent = 1000;

  /// The window's one view of type V above the layers, made by `V(Window&)` when it is first asked
  /// for. Those with a higher V::kOverlayRank lie on top.
  template <class V>
  static framework::Entity<V> overlay(framework::Window& window) {
    auto state = of(window);
    for (const Overlay& overlay : state->overlays_)
      if (auto found = overlay.view.template as<V>()) return found;
    auto view = framework::make_entity<V>(window);
    state.update([&](WindowState& it) { it.add_overlay({V::kOverlayRank, view}); });
    return view;
  }

  /// The same for all windows, now and later.
  template <class V>
  static void overlay_everywhere() {
    add_everywhere({framework::type_id<V>(), V::kOverlayRank, [](framework::Window& window) {
                      return framework::Entity<framework::View>(framework::make_entity<V>(window));
                    }});
  }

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
    framework::WeakFocusHandle had_focus;  ///< before it opened; gets it back
    framework::WeakFocusHandle inside;     ///< what had it last in here
    std::shared_ptr<const void> held;
    bool animates = true;
    bool is_closing = false;
  };
  struct Overlay {
    int rank = 0;
    framework::Entity<framework::View> view;
  };
  struct OverlayType {
    framework::TypeId type;
    int rank;
    std::function<framework::Entity<framework::View>(framework::Window&)> make;
  };
  struct Everywhere {
    std::vector<OverlayType> types;
  };
  static void add_everywhere(OverlayType type);
  friend struct WindowStateLayers;
  const Layer* top_layer() const;
  /// After each frame with layers.
  void keep_focus_on_top(framework::Window& window);
  framework::Element render_layers();
  void add_overlay(Overlay overlay);
  void make_overlays(framework::Window& window);

  std::vector<Layer> layers_;
  std::vector<Overlay> overlays_;
  std::optional<FocusedInput> focused_input_;
};

/// Closes the topmost dialog of the window and gives the focus back.
void close_top_dialog(framework::Window& window);

}  // namespace ui_component::root
