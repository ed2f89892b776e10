#include "framework/window/window_impl.h"

// What is in force while elements are made: ids, views, text style, offsets, masks, state.

namespace framework {
namespace {

/// Spreads two numbers over 64 bits, well enough to stand for what they came from.
constexpr uint64_t mix(uint64_t a, uint64_t b) {
  uint64_t x = a * 0x9e3779b97f4a7c15 ^ (b + 0x7f4a7c159e3779b9);
  x = (x ^ x >> 30) * 0xbf58476d1ce4e5b9;
  x = (x ^ x >> 27) * 0x94d049bb133111eb;
  return x ^ x >> 31;
}

}  // namespace

// --- Ids and views -------------------------------------------------------------------------------

uint32_t WindowImpl::add_path(const ElementId& id) {
  expect(drawing_, "elements are made while their window draws");
  auto& parent = next_.paths[context_.path];
  uint64_t key =
      id.empty() ? mix(parent.key, ~uint64_t{parent.unnamed++}) : mix(parent.key, id.hash());
  next_.paths.push_back({context_.path, id, key});
  return static_cast<uint32_t>(next_.paths.size() - 1);
}

void WindowImpl::with_id(const ElementId& id, FunctionRef<void()> f) {
  auto before = std::exchange(context_.path, add_path(id));
  f();
  context_.path = before;
}

void WindowImpl::with_view(const Entity<View>& view, FunctionRef<void()> f) {
  auto before = context_.view;
  context_.view = static_cast<uint32_t>(next_.views.size());
  next_.views.push_back(view.cell());
  view.cell()->window = id_;
  auto& step = next_.paths[context_.path];
  step.is_view = step.id == ElementId(view.id());
  f();
  context_.view = before;
}

EntityId WindowImpl::current_view() const {
  expect(drawing_ && context_.view != detail::kNone, "no view is being rendered");
  return next_.views[context_.view]->id;
}

GlobalElementId WindowImpl::global_id() const {
  std::vector<uint32_t> steps;
  for (uint32_t step = context_.path; step != detail::kNone; step = next_.paths[step].parent)
    if (!next_.paths[step].id.empty()) steps.push_back(step);
  std::shared_ptr<const GlobalElementId::Node> node;
  for (auto step = steps.rbegin(); step != steps.rend(); ++step)
    node = std::make_shared<const GlobalElementId::Node>(std::move(node), next_.paths[*step].id);
  return GlobalElementId(std::move(node));
}

// --- State by element id -------------------------------------------------------------------------

std::any* WindowImpl::begin_state(const ElementId& id, TypeId type, uint64_t& key) {
  expect(drawing_, "element state is used while the window draws");
  key = mix(mix(next_.paths[context_.path].key, id.hash()), reinterpret_cast<uintptr_t>(type));
  auto& state = states_[key];
  expect(!state.taken,
         "reentrant call to with_element_state for the same state type and element id");
  if (state.used_in != next_.number) ++states_used_;
  state.used_in = next_.number;
  state.taken = true;
  return &state.value;
}

void WindowImpl::end_state(uint64_t key) {
  states_[key].taken = false;
}

// --- Text style ----------------------------------------------------------------------------------

void WindowImpl::set_base_text_style(const Style& style) {
  TextStyle base;
  base.refine(style, kRemSize);
  if (base == base_text_style_) return;
  base_text_style_ = std::move(base);
  if (drawing_)
    text_styles_.front() = base_text_style_;
  else
    text_styles_.assign(1, base_text_style_);
  refresh();
}

void WindowImpl::with_text_style(const Style& style, FunctionRef<void()> f) {
  text_styles_.push_back(text_styles_.back());
  text_styles_.back().refine(style, rem_);
  f();
  text_styles_.pop_back();
}

void WindowImpl::with_rem_size(float size, FunctionRef<void()> f) {
  float before = std::exchange(rem_, size);
  f();
  rem_ = before;
}

// --- Layout --------------------------------------------------------------------------------------

LayoutId WindowImpl::request_layout(const Style& style, std::span<const LayoutId> children) {
  return layout_.add(style, children, rem_);
}

LayoutId WindowImpl::request_measured_layout(const Style& style, Measure measure,
                                             std::optional<float> baseline) {
  return layout_.add_measured(
      style,
      [this, measure = std::move(measure)](std::optional<float> width, std::optional<float> height,
                                           AvailableSize available) {
        return measure(width, height, available, *this);
      },
      rem_, baseline);
}

Size WindowImpl::compute_layout(LayoutId root, AvailableSize available, RootSize size) {
  layout_.compute(root, available, size);
  return layout_.bounds(root).size;
}

Bounds WindowImpl::layout_bounds(LayoutId id) const {
  // Edges are rounded, not sizes, so that neighbours go on touching. Halves go towards the start.
  auto snap = [scale = next_.scale](float edge) { return std::ceil(edge * scale - 0.5f) / scale; };
  Bounds box = layout_.bounds_in_root(id).moved(offset_);
  return Bounds::from_edges(snap(box.left()), snap(box.top()), snap(box.right()),
                            snap(box.bottom()));
}

void WindowImpl::with_offset(Point offset, FunctionRef<void()> f) {
  Point before = std::exchange(offset_, offset_ + offset);
  f();
  offset_ = before;
}

void WindowImpl::with_content_mask(const ContentMask& mask, FunctionRef<void()> f) {
  Bounds before = std::exchange(mask_, mask_.intersect(mask.bounds));
  auto scene_mask = scene_mask_;
  if (painting_) {
    next_.scene.masks.push_back({mask, static_cast<int32_t>(scene_mask)});
    scene_mask_ = static_cast<uint32_t>(next_.scene.masks.size() - 1);
  }
  f();
  scene_mask_ = scene_mask;
  mask_ = before;
}

}  // namespace framework
