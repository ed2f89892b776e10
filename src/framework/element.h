#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "foundation/shared_string.h"
#include "framework/entity.h"
#include "framework/geometry.h"

// Elements: what a view looks like right now. They are built anew for every frame, cost little, and
// are gone after it; what must last stands in entities or in state kept by element id.
//
//   class Greeting : public View {
//    public:
//     Element render(Window&) override {
//       return row().gap(8).padding(12)
//           .child("Hello")
//           .child(div().id("more").child("More").on_click(listener([this] { more(); })));
//     }
//   };

namespace framework {

class Window;

/// Names an element among its siblings' descendants. What carries the same path of ids in the next
/// frame is the same element: it keeps hover, scroll position, animation and state.
class ElementId {
 public:
  ElementId() = default;
  template <size_t N>
  ElementId(const char (&name)[N]) : ElementId(SharedString(name)) {}
  ElementId(SharedString name) : name_(std::move(name)) { rehash(); }
  ElementId(std::string name) : ElementId(SharedString(std::move(name))) {}
  ElementId(SharedString name, uint64_t number) : name_(std::move(name)), number_(number) {
    has_number_ = true;
    rehash();
  }
  ElementId(SharedString name, EntityId entity) : ElementId(std::move(name), entity.as_u64()) {}
  ElementId(EntityId entity) : ElementId("entity", entity.as_u64()) {}
  /// A name under another id, as deep as wanted.
  ElementId child(SharedString name) const;

  std::string text() const;  ///< "recent-3"
  uint64_t hash() const { return hash_; }
  bool empty() const { return hash_ == 0; }
  bool operator==(const ElementId& other) const {
    return hash_ == other.hash_ && name_ == other.name_ && number_ == other.number_ &&
           has_number_ == other.has_number_;
  }

 private:
  void rehash();
  SharedString name_;
  uint64_t number_ = 0;
  bool has_number_ = false;
  uint64_t hash_ = 0;
};

/// An element's whole path of ids, from the window inwards. Cheap to copy and compare.
class GlobalElementId {
 public:
  struct Node {
    Node(std::shared_ptr<const Node> parent, ElementId id);
    std::shared_ptr<const Node> parent;
    ElementId id;
    uint64_t hash;  ///< of the whole path
  };
  GlobalElementId() = default;
  explicit GlobalElementId(std::shared_ptr<const Node> node) : node_(std::move(node)) {}
  std::string text() const;  ///< "settings/list/row-3"
  uint64_t hash() const;
  explicit operator bool() const { return node_ != nullptr; }
  bool operator==(const GlobalElementId& other) const;
  const std::shared_ptr<const Node>& node() const { return node_; }

 private:
  std::shared_ptr<const Node> node_;
};

/// A box in the layout of the frame that is being made.
struct LayoutId {
  uint32_t index = UINT32_MAX;
};

/// The room offered to an element on one axis.
struct AvailableSpace {
  enum class Kind { Definite, MinContent, MaxContent } kind = Kind::MaxContent;
  float value = 0;
  AvailableSpace() = default;
  AvailableSpace(float definite) : kind(Kind::Definite), value(definite) {}
  static AvailableSpace min_content() { return {Kind::MinContent}; }
  static AvailableSpace max_content() { return {Kind::MaxContent}; }
  std::optional<float> definite() const {
    return kind == Kind::Definite ? std::optional(value) : std::nullopt;
  }
  bool operator==(const AvailableSpace&) const = default;

 private:
  AvailableSpace(Kind kind) : kind(kind) {}
};
struct AvailableSize {
  AvailableSpace width, height;
};

/// What becomes of a root whose style names no size.
enum class RootSize {
  Fit,   ///< as large as its content, at most the definite room offered
  Fill,  ///< takes all of the definite room
};

/// The base of all elements. Each phase happens once, in this order:
///   request_layout: says what it wants (`window.request_layout(...)`), its children's boxes too
///   prepaint: its bounds are known; it inserts hitboxes, measures, prepares its children
///   paint: it adds to the scene and registers listeners
class ElementNode {
 public:
  virtual ~ElementNode() = default;
  virtual ElementId id() const { return {}; }
  virtual LayoutId request_layout(Window& window) = 0;
  virtual void prepaint(const Bounds& bounds, Window& window) = 0;
  virtual void paint(const Bounds& bounds, Window& window) = 0;

 private:
  friend class Element;
  enum class Stage : uint8_t { New, LaidOut, Prepainted, Painted } stage_ = Stage::New;
  LayoutId layout_;
  Bounds bounds_;
};

class View;

/// A value that renders itself once: a small view without state of its own. It may be used
/// wherever an element is wanted.
template <class T>
concept Component = std::is_class_v<T> && requires(T& component, Window& window) {
  { component.render(window) } -> std::convertible_to<class Element>;
};

/// A handle to an element of this frame.
class Element {
 public:
  Element() = default;  ///< nothing: it takes no room
  explicit Element(ElementNode* node);
  Element(const Entity<View>& view);
  template <class V>
    requires std::is_base_of_v<View, V>
  Element(const Entity<V>& view) : Element(Entity<View>(view)) {}
  Element(SharedString text);
  template <size_t N>
  Element(const char (&text)[N]) : Element(SharedString(text)) {}
  Element(std::string text) : Element(SharedString(std::move(text))) {}
  template <class T>
    requires Component<std::remove_cvref_t<T>>
  Element(T&& component);

  explicit operator bool() const { return node_ != nullptr; }
  ElementNode* node() const { return node_; }

  // For elements that run others inside themselves. A phase out of order stops the program.
  LayoutId request_layout(Window& window);
  void prepaint(Window& window);
  void paint(Window& window);

  /// Lays the element out by itself, also while others are being laid out; then place it with
  /// `prepaint_at` and `paint` it.
  Size layout_as_root(AvailableSize available, Window& window, RootSize size = RootSize::Fit);
  void prepaint_at(Point origin, Window& window);

 private:
  ElementNode* node_ = nullptr;
  uint32_t frame_ = 0;
  friend void check_element_frame(const Element&);
};

/// What a view shows away from its own place, such as over a page. `render` runs after the updates
/// around it and may update the view.
Element part_of(const Entity<View>& view, std::function<Element(Window&)> render);

/// A window draws each frame inside one of these. The elements made meanwhile are gone when it
/// ends; the outermost one takes with it what was made outside of any frame.
class ElementFrame {
 public:
  ElementFrame();
  ~ElementFrame();
  ElementFrame(const ElementFrame&) = delete;

 private:
  uint32_t outer_;
};

namespace detail {
/// Elements live in an arena that is emptied after the frame. `destroy` may be null.
void* allocate_element(size_t size, size_t alignment, void (*destroy)(void*));
Element component_element(std::function<Element(Window&)> render);
}  // namespace detail

template <class T, class... Args>
T* make_node(Args&&... args) {
  void* place = detail::allocate_element(sizeof(T), alignof(T),
                                         [](void* node) { static_cast<T*>(node)->~T(); });
  return new (place) T(std::forward<Args>(args)...);
}

template <class T>
  requires Component<std::remove_cvref_t<T>>
Element::Element(T&& component)
    : Element(detail::component_element(
          [component = std::forward<T>(component)](Window& window) mutable -> Element {
            return component.render(window);
          })) {}

/// An entity that shows itself.
class View : public Model {
 public:
  /// Runs as an update of this entity, once for each frame in which it is shown.
  virtual Element render(Window& window) = 0;
};

}  // namespace framework

template <>
struct std::hash<framework::ElementId> {
  size_t operator()(const framework::ElementId& id) const { return id.hash(); }
};
template <>
struct std::hash<framework::GlobalElementId> {
  size_t operator()(const framework::GlobalElementId& id) const { return id.hash(); }
};
