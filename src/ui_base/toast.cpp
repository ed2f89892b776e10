#include "ui_base/toast.h"

#include <algorithm>

#include "framework/window.h"
#include "ui_base/motion/transition.h"

namespace ui_base::toast {

using namespace framework;
using motion::SpringConfig;
using motion::SpringTransition;

namespace {

class StackNode final : public ElementNode {
 public:
  explicit StackNode(ToastStack stack) : stack_(std::move(stack)), cards_(stack_.toasts.size()) {}

  LayoutId request_layout(Window& window) override {
    SpringConfig movement{.period = stack_.spring, .rest_threshold = 0.1f};
    SpringConfig fading{.period = stack_.spring, .rest_threshold = 0.001f};
    size_t count = cards_.size(), visible = std::max<size_t>(stack_.most_visible, 1);
    auto animate = [&](size_t i, SharedString key, float target, const SpringConfig& config) {
      return SpringTransition::animate(stack_.toasts[i].id, std::move(key), target, config, window);
    };

    float expanded = 0, front = 0, height = 0;
    for (size_t i = count; i-- > 0;) {
      Card& card = cards_[i];
      size_t depth = count - 1 - i;
      auto behind = static_cast<float>(std::min(depth, visible - 1));
      bool is_visible = stack_.is_expanded || depth < visible;
      float inset = stack_.is_expanded ? 0 : behind * stack_.narrower * stack_.width / 2;
      card.inset = animate(i, "inset", inset, movement);
      card.opacity = animate(i, "visibility", is_visible ? 1 : 0, fading);
      float own =
          stack_.toasts[i]
              .content.layout_as_root({stack_.width - 2 * card.inset, {}}, window, RootSize::Fill)
              .height;
      if (depth == 0) front = own;
      expanded += own + (depth ? stack_.gap : 0);
      // Behind a lower card, a higher one shows only its upper edge.
      float top = stack_.is_expanded ? expanded : front + behind * stack_.peek;
      card.top = animate(i, "top", top, movement);
      card.height = own;
      height = top;
    }
    height = SpringTransition::animate(stack_.id, "height", height, movement, window);
    return window.request_layout(style().width(stack_.width).height(height).no_shrink(), {});
  }

  void prepaint(const Bounds& bounds, Window& window) override {
    for (size_t i = 0; i < cards_.size(); ++i)
      if (cards_[i].is_shown())
        stack_.toasts[i].content.prepaint_at(
            {bounds.left() + cards_[i].inset, std::round(top_of(cards_[i], bounds))}, window);
  }

  void paint(const Bounds& bounds, Window& window) override {
    constexpr float kShadow = 40;
    for (size_t i = 0; i < cards_.size(); ++i) {
      if (!cards_[i].is_shown()) continue;
      bool is_front = i + 1 == cards_.size();
      // Nothing looks out on the side where the newest one lies.
      float edge = is_front ? kShadow : 0, height = window.viewport_size().height;
      Bounds seen = Bounds::from_edges(
          bounds.left() - kShadow, stack_.grows_down ? bounds.top() - edge : 0,
          bounds.right() + kShadow, stack_.grows_down ? height : bounds.bottom() + edge);
      window.with_content_mask({seen}, [&] {
        window.with_opacity(cards_[i].opacity, [&] { stack_.toasts[i].content.paint(window); });
      });
    }
  }

 private:
  struct Card {
    float top = 0;  ///< above the pile's lower edge; its far side, whichever way the pile grows
    float height = 0;
    float inset = 0;
    float opacity = 1;
    bool is_shown() const { return opacity > 0.01f; }
  };
  float top_of(const Card& card, const Bounds& pile) const {
    return stack_.grows_down ? pile.top() + card.top - card.height : pile.bottom() - card.top;
  }
  ToastStack stack_;
  std::vector<Card> cards_;
};

}  // namespace

Element ToastStack::render(Window&) {
  return Element(make_node<StackNode>(std::move(*this)));
}

}  // namespace ui_base::toast
