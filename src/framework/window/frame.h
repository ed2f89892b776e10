#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "framework/container.h"
#include "framework/scene.h"
#include "framework/text_input.h"
#include "framework/window.h"

// What a window remembers of one frame: who is where, who listens, and what was painted. One frame
// is being made while the one before is still shown and takes the events.

namespace framework::detail {

inline constexpr uint32_t kNone = UINT32_MAX;

/// A step of the path of ids, or an element without one that is known by its order.
struct PathStep {
  uint32_t parent = kNone;
  ElementId id;
  uint64_t key = 0;      ///< of the whole path
  uint32_t unnamed = 0;  ///< children without an id so far
  bool is_view = false;  ///< the id of an entity: not part of names that people write
};

/// An element that has an id or reacts. Parents stand before their children.
struct ReactingNode {
  uint64_t key = 0;
  uint32_t parent = kNone;
  uint32_t path = 0;
  uint32_t layer = 0;
  uint32_t view = kNone;  ///< the view that it belongs to, in Frame::views
  Bounds bounds;
  Hitbox hitbox;
  std::unique_ptr<Interactivity> on;
  bool hidden = false;

  template <class E>
  bool hears(bool outside = false) const {
    if (!on) return false;
    for (auto& listener : on->listeners)
      if (listener.event == type_id<E>() && listener.outside == outside) return true;
    return false;
  }
  template <class E>
  void tell(const E& event, Window& window, Phase phase = Phase::Bubble,
            PointerButton button = PointerButton::None, bool outside = false) const {
    for (auto& listener : on->listeners)
      if (listener.event == type_id<E>() && listener.phase == phase &&
          listener.outside == outside &&
          (listener.button == PointerButton::None || listener.button == button))
        listener.run(&event, window);
  }
};

struct HitboxEntry {
  Hitbox box;
  uint32_t node = 0;
  uint32_t layer = 0;
  Window::HitboxKind kind = Window::HitboxKind::Normal;
  bool is_node = false;          ///< the hitbox of `node` itself
  mutable bool redraws = false;  ///< something looks different while it is hovered
};

struct EventListener {
  TypeId event = nullptr;
  std::function<void(const void*, Phase, Window&)> run;
  uint32_t node = 0;  ///< inside which it was registered
};

struct CursorRequest {
  uint64_t hitbox = 0;
  Cursor cursor = Cursor::Arrow;
};

struct TooltipRequest {
  uint64_t key = 0;
  uint64_t hitbox = 0;
  std::function<Element(Window&)> build;  ///< empty: that of the node
  uint32_t node = 0;
};

struct TextInputEntry {
  FocusHandle focus;
  std::shared_ptr<TextInputHandler> handler;
};

/// A node of the accessibility tree: a reacting node with a role, or one made by hand.
struct AccessEntry {
  uint32_t parent = kNone;  ///< index of the entry around it
  uint32_t node = kNone;
  std::unique_ptr<AccessNode> own;
  std::function<void(const AccessRequest&, Window&)> on_request;
  std::string unseen_text;  ///< names it where nothing is painted, outside of the view
};

struct PaintedText {
  uint32_t node = 0;
  SharedString text;
};

struct Frame {
  uint64_t number = 0;
  Size size;
  float scale = 1;
  std::vector<PathStep> paths;
  std::vector<ReactingNode> nodes;  ///< the first one stands for the window
  std::vector<HitboxEntry> hitboxes;
  std::vector<uint32_t> layer_ranks;  ///< by layer: its place in painting order
  std::vector<EventListener> listeners;
  std::vector<CursorRequest> cursors;
  std::vector<TooltipRequest> tooltips;
  std::vector<TextInputEntry> text_inputs;
  std::vector<AccessEntry> access;
  std::vector<PaintedText> texts;
  std::vector<EntityCell*> reads;  ///< sorted; only compared, the entities may be gone
  std::vector<CellPtr> views;      ///< that were current in it, some several times
  Scene scene;

  /// Keeps the memory for the next frame.
  void clear();
  const ReactingNode* find(uint64_t key) const;
  /// The node that shows where a focus handle is, or kNone.
  uint32_t find(const FocusHandle& handle) const;
  bool is_inside(uint32_t node, uint32_t ancestor) const;
  /// Nodes from the window to `node`.
  std::vector<uint32_t> path_to(uint32_t node) const;
  /// Compares two nodes in painting order.
  uint64_t order(uint32_t node) const {
    return uint64_t{layer_ranks[nodes[node].layer]} << 32 | node;
  }
};

}  // namespace framework::detail
