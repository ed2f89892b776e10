/*
 * Runs the life of elements: it hashes and compares ids, keeps nodes in an arena of the current
 * thread, and drives each node through layout, prepaint and paint. An ElementFrame marks the arena
 * when it opens and releases what was made since when it ends. Each handle carries the number of
 * the frame it was made in, which the phases check against the open frames. Views and components
 * render their content when layout is requested and pass the later phases on to it.
 */
#include "framework/element.h"

#include <algorithm>
#include <cstddef>
#include <vector>

#include "framework/window.h"

namespace framework {

// --- Ids -----------------------------------------------------------------------------------------

namespace {

// Swapping the arguments changes nothing, yet order in a path counts, because the parent's hash
// has been through one more mix than the id's.
uint64_t mix(uint64_t hash, uint64_t value) {
  hash = (hash ^ value) * 0x9e3779b97f4a7c15;
  return hash ^ hash >> 32;
}

}  // namespace

// The number goes in plus one, so "row" with number 0 mixes in 1 and differs from plain "row",
// which mixes in 0.
void ElementId::rehash() {
  hash_ = mix(std::hash<std::string_view>()(name_.view()), has_number_ ? number_ + 1 : 0);
  hash_ += hash_ == 0;  // 0 is "no id"
}

ElementId ElementId::child(SharedString name) const {
  return ElementId(fmt::format("{}.{}", text(), name));
}

std::string ElementId::text() const {
  return has_number_ ? fmt::format("{}-{}", name_, number_) : name_.str();
}

// The parameters are already moved from when the hash is built, hence `this->`. `hash` must stay
// declared after `parent` and `id`, since members are initialised in that order.
GlobalElementId::Node::Node(std::shared_ptr<const Node> parent, ElementId id)
    : parent(std::move(parent)),
      id(std::move(id)),
      hash(mix(this->parent ? this->parent->hash : 0, this->id.hash())) {}

uint64_t GlobalElementId::hash() const {
  return node_ ? node_->hash : 0;
}

std::string GlobalElementId::text() const {
  std::string text;
  for (const Node* node = node_.get(); node; node = node->parent.get())
    text = text.empty() ? node->id.text() : node->id.text() + "/" + text;
  return text;
}

// Paths that share a parent node stop at the same pointer, separate chains at null. Ids are
// compared besides the hashes because hashes can collide; a shorter path ends the walk with false.
bool GlobalElementId::operator==(const GlobalElementId& other) const {
  const Node *a = node_.get(), *b = other.node_.get();
  while (a != b) {
    if (!a || !b || a->hash != b->hash || a->id != b->id) return false;
    a = a->parent.get(), b = b->parent.get();
  }
  return true;
}

// --- The arena -----------------------------------------------------------------------------------

namespace {

// Hands out memory by moving a position forward through chunks, and takes it back only by
// returning to an earlier mark, newest nodes first. Chunks stay allocated for reuse.
class Arena {
 public:
  struct Mark {
    size_t chunk = 0, used = 0, nodes = 0;
  };

  void* allocate(size_t size, size_t alignment, void (*destroy)(void*)) {
    // Rounds up to the alignment, a power of two: 13 with alignment 8 gives (13 + 7) & ~7 = 16.
    size_t start = (used_ + alignment - 1) & ~(alignment - 1);
    if (chunk_ >= chunks_.size() || start + size > chunks_[chunk_].size) {
      if (chunk_ < chunks_.size()) ++chunk_;
      if (chunk_ >= chunks_.size() || chunks_[chunk_].size < size) {
        size_t room = std::max(size, kChunk);
        // Goes in right after the current chunk, so earlier marks keep their index and later
        // chunks stay available. Only the owning pointers move, so nodes keep their addresses.
        chunks_.insert(chunks_.begin() + static_cast<ptrdiff_t>(chunk_),
                       {std::make_unique<std::byte[]>(room), room});
      }
      start = 0;
    }
    used_ = start + size;
    void* place = chunks_[chunk_].bytes.get() + start;
    if (destroy) nodes_.push_back({place, destroy});
    return place;
  }

  Mark mark() const { return {chunk_, used_, nodes_.size()}; }

  void release_to(Mark mark) {
    while (nodes_.size() > mark.nodes) {
      auto [node, destroy] = nodes_.back();
      nodes_.pop_back();
      destroy(node);
    }
    chunk_ = mark.chunk, used_ = mark.used;
  }

 private:
  static constexpr size_t kChunk = 256 * 1024;
  struct Chunk {
    std::unique_ptr<std::byte[]> bytes;
    size_t size;
  };
  struct Node {
    void* place;
    void (*destroy)(void*);
  };
  std::vector<Chunk> chunks_;
  size_t chunk_ = 0, used_ = 0;
  std::vector<Node> nodes_;
};

struct Frames {
  Arena arena;
  struct Frame {
    uint32_t number;
    Arena::Mark start;
  };
  std::vector<Frame> open;  ///< the first one holds what is made outside of frames
  uint32_t last = 1;
  Frames() { open.push_back({last, {}}); }
  // The arena by itself would free the bytes without running the nodes' destructors.
  ~Frames() { arena.release_to({}); }
};

Frames& frames() {
  static thread_local Frames frames;
  return frames;
}

}  // namespace

void* detail::allocate_element(size_t size, size_t alignment, void (*destroy)(void*)) {
  return frames().arena.allocate(size, alignment, destroy);
}

ElementFrame::ElementFrame() {
  auto& all = frames();
  outer_ = all.open.back().number;
  all.open.push_back({++all.last, all.arena.mark()});
}

// A nested frame gives back only what was made since it opened. When the outermost ends, the arena
// is emptied and the base entry gets a new number, so handles made outside of frames count as dead
// too: with base 1 and a single frame 2, the base becomes 3.
ElementFrame::~ElementFrame() {
  auto& all = frames();
  auto ended = all.open.back();
  all.open.pop_back();
  if (all.open.size() == 1) {
    all.arena.release_to({});
    all.open.front().number = ++all.last;
  } else {
    all.arena.release_to(ended.start);
  }
}

// The search lets an element of an outer frame be used while a nested one is open. Each frame
// takes a higher number, so an ended one is not found.
void check_element_frame(const Element& element) {
  const auto& open = frames().open;
  if (open.back().number == element.frame_) [[likely]]
    return;
  bool alive =
      std::ranges::any_of(open, [&](const auto& frame) { return frame.number == element.frame_; });
  expect(alive, "an element was used after its frame");
}

// --- Phases --------------------------------------------------------------------------------------

namespace {

// Wraps all three phases, so the content sees the same path of ids in each. A node without an id
// adds no step to the path.
template <class F>
void with_own_id(const ElementNode& node, Window& window, const F& f) {
  ElementId id = node.id();
  if (id.empty())
    f();
  else
    window.with_id(id, f);
}

Style no_box() {
  Style style;
  style.display = Display::None;
  style.mark(Style::Property::display);
  return style;
}

}  // namespace

Element::Element(ElementNode* node) : node_(node), frame_(frames().open.back().number) {}

LayoutId Element::request_layout(Window& window) {
  if (!node_) return window.request_layout(no_box(), {});
  check_element_frame(*this);
  expect(node_->stage_ == ElementNode::Stage::New, "must call request_layout only once");
  node_->stage_ = ElementNode::Stage::LaidOut;
  with_own_id(*node_, window, [&] { node_->layout_ = node_->request_layout(window); });
  return node_->layout_;
}

void Element::prepaint(Window& window) {
  if (!node_) return;
  check_element_frame(*this);
  expect(node_->stage_ != ElementNode::Stage::New, "must call request_layout before prepaint");
  expect(node_->stage_ == ElementNode::Stage::LaidOut, "must call prepaint only once");
  node_->stage_ = ElementNode::Stage::Prepainted;
  // Kept in the node, so paint gets the same bounds even if prepaint ran under an offset that has
  // ended since.
  node_->bounds_ = window.layout_bounds(node_->layout_);
  with_own_id(*node_, window, [&] { node_->prepaint(node_->bounds_, window); });
}

void Element::paint(Window& window) {
  if (!node_) return;
  check_element_frame(*this);
  expect(node_->stage_ != ElementNode::Stage::Painted, "must call paint only once");
  expect(node_->stage_ == ElementNode::Stage::Prepainted, "must call prepaint before paint");
  node_->stage_ = ElementNode::Stage::Painted;
  with_own_id(*node_, window, [&] { node_->paint(node_->bounds_, window); });
}

Size Element::layout_as_root(AvailableSize available, Window& window, RootSize size) {
  if (!node_) return {};
  if (node_->stage_ == ElementNode::Stage::New) request_layout(window);
  check_element_frame(*this);
  return window.compute_layout(node_->layout_, available, size);
}

void Element::prepaint_at(Point origin, Window& window) {
  if (!node_) return;
  expect(node_->stage_ != ElementNode::Stage::New, "must call request_layout before prepaint");
  // Leads from where layout put the box to where it is wanted: from (10, 10) to (50, 30) is (40,
  // 20).
  Point offset = origin - window.layout_bounds(node_->layout_).origin;
  window.with_offset(offset, [&] { prepaint(window); });
}

// --- Views and components ------------------------------------------------------------------------

namespace {

/// Stands for what it renders: both share one box.
struct ViewNode : ElementNode {
  explicit ViewNode(Entity<View> view, std::function<Element(Window&)> render = {})
      : view(std::move(view)), render(std::move(render)) {}
  ElementId id() const override { return view.id(); }

  // The content's box is returned as the view's own. A given `render` is called outside of
  // `update`; an empty one falls back to the view's own render.
  LayoutId request_layout(Window& window) override {
    LayoutId box;
    window.with_view(view, [&] {
      // The update ends before the content asks for its layout: what is inside may read the view.
      content = render ? render(window) : view.update([&](View& it) { return it.render(window); });
      box = content.request_layout(window);
    });
    return box;
  }
  void prepaint(const Bounds&, Window& window) override {
    window.with_view(view, [&] { content.prepaint(window); });
  }
  void paint(const Bounds&, Window& window) override {
    window.with_view(view, [&] { content.paint(window); });
  }

  Entity<View> view;
  std::function<Element(Window&)> render;
  Element content;
};

struct ComponentNode : ElementNode {
  explicit ComponentNode(std::function<Element(Window&)> render) : render(std::move(render)) {}

  LayoutId request_layout(Window& window) override {
    content = render(window);
    return content.request_layout(window);
  }
  void prepaint(const Bounds&, Window& window) override { content.prepaint(window); }
  void paint(const Bounds&, Window& window) override { content.paint(window); }

  std::function<Element(Window&)> render;
  Element content;
};

}  // namespace

Element::Element(const Entity<View>& view)
    : Element(view ? make_node<ViewNode>(view) : static_cast<ElementNode*>(nullptr)) {}

Element part_of(const Entity<View>& view, std::function<Element(Window&)> render) {
  return Element(make_node<ViewNode>(view, std::move(render)));
}

Element detail::component_element(std::function<Element(Window&)> render) {
  return Element(make_node<ComponentNode>(std::move(render)));
}

}  // namespace framework
