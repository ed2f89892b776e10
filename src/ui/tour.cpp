#include "ui/tour.h"

#include <algorithm>
#include <map>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/window.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/theme/theme.h"

namespace ui::components::tour {

using namespace framework;
using ui_component::button::Button;
using ui_component::button::Variant;

namespace {

constexpr float kCardWidth = 300;
constexpr float kCardHeight = 190;  ///< assumed while it is placed
constexpr float kGap = 16;
constexpr float kMargin = 8;  ///< to the window's edges
constexpr float kRing = 4;    ///< around the part
constexpr float kRadius = 12;

/// Where the parts with a name stand in the present frame.
struct Anchors {
  std::map<SharedString, Bounds> by_name;
};

/// Keeps the pointer from what lies beneath.
Element pane(float x, float y, float width, float height) {
  return div()
      .absolute()
      .left(x)
      .top(y)
      .size(std::max(width, 0.f), std::max(height, 0.f))
      .block_pointer();
}

/// The whole window but for a hole with round corners.
std::shared_ptr<const PathShape> shade(const Bounds& hole, Size window) {
  auto path = PathBuilder::fill();
  // Against the direction of the hole, which would be filled otherwise.
  path.move_to({0, 0})
      .line_to({0, window.height})
      .line_to({window.width, window.height})
      .line_to({window.width, 0})
      .close()
      .add_rect(hole, kRadius - 1);
  return std::move(path).build();
}

}  // namespace

std::function<void(const Bounds&, Window&)> anchor(SharedString name) {
  return [name = std::move(name)](const Bounds& bounds, Window& window) {
    window.value<Anchors>().by_name[name] = bounds;
  };
}

Point place_card(const Bounds& part, Size window) {
  Point at{part.right() + kGap, part.top()};
  if (at.x + kCardWidth > window.width - kMargin) at.x = part.left() - kGap - kCardWidth;
  if (at.x < kMargin) {
    at = {part.center().x - kCardWidth / 2, part.bottom() + kGap};
    if (at.y + kCardHeight > window.height) at.y = part.top() - kGap - kCardHeight;
  }
  auto inside = [](float place, float room) {
    return std::clamp(place, kMargin, std::max(room - kMargin, kMargin));
  };
  return {inside(at.x, window.width - kCardWidth), inside(at.y, window.height - kCardHeight)};
}

void Tour::start(std::vector<TourStep> steps, Window& window) {
  if (!is_running()) return_focus_ = window.focused();
  steps_ = std::move(steps);
  current_ = 0;
  if (is_running()) window.focus(focus_);
  notify();
}

void Tour::next(Window& window) {
  if (current_ + 1 >= steps_.size()) return finish(false, window);
  ++current_;
  notify();
}

void Tour::back() {
  if (current_ == 0) return;
  --current_;
  notify();
}

void Tour::finish(bool skipped, Window& window) {
  if (!is_running()) return;
  steps_.clear();
  current_ = 0;
  if (return_focus_) window.focus(std::exchange(return_focus_, {}));
  emit(TourFinished{skipped});
  notify();
}

Element Tour::render(Window&) {
  if (!is_running()) return {};
  // All else has been placed when this is: each frame shows where things are now.
  auto prepaint = [this](const Bounds&, Window& window) -> Element {
    auto parts = std::exchange(window.value<Anchors>().by_name, {});
    auto part = parts.find(steps_[current_].anchor);
    if (part == parts.end()) return {};
    Size size = window.viewport_size();
    Element shown = explain(part->second, size);
    shown.layout_as_root({size.width, size.height}, window);
    shown.prepaint_at({}, window);
    return shown;
  };
  auto paint = [](const Bounds&, Element shown, Window& window) { shown.paint(window); };
  return deferred(canvas(std::move(prepaint), paint).absolute());
}

Element Tour::explain(const Bounds& part, Size window) {
  float left = part.left() - kRing, top = part.top() - kRing;
  float right = part.right() + kRing, bottom = part.bottom() + kRing;
  Bounds hole{{left + 1, top + 1}, {right - left - 2, bottom - top - 2}};
  if (!shade_ || hole != hole_ || window != window_size_)
    shade_ = shade(hole_ = hole, window_size_ = window);
  auto darken = [shape = shade_](const Bounds&, Window& it) {
    it.paint(PaintedPath{.shape = shape, .fill = palette().scrim});
  };
  auto keys = listener([this](const KeyDownEvent& event, Window& window) {
    if (event.stroke.modifiers.any()) return;
    const auto& key = event.stroke.key;
    if (key == "left")
      back();
    else if (key == "right" || key == "enter")
      next(window);
    else if (key == "escape")
      skip(window);
    else
      return;
    window.stop_propagation();
  });
  return div()
      .id("tour")
      .relative()
      .size(window.width, window.height)
      .track_focus(focus_)
      .contain_tab()
      .on_key_down(keys)
      .child(canvas([](const Bounds&, Window&) {}, darken).absolute().inset(0))
      .child(pane(0, 0, window.width, top))
      .child(pane(0, bottom, window.width, window.height - bottom))
      .child(pane(0, top, left, bottom - top))
      .child(pane(right, top, window.width - right, bottom - top))
      .child(div()
                 .absolute()
                 .left(left)
                 .top(top)
                 .size(right - left, bottom - top)
                 .radius(kRadius)
                 .border(2)
                 .border_color(palette().primary)
                 .ignore_pointer())
      .child(card(place_card(part, window)));
}

Element Tour::card(Point at) {
  const Palette& colors = palette();
  const TourStep& step = steps_[current_];
  bool is_last = current_ + 1 == steps_.size();
  SharedString count = tr("tour.step", {{"current", current_ + 1}, {"total", steps_.size()}});

  auto buttons =
      row()
          .margin_top(14)
          .gap(8)
          .child(Button{.id = "tour-skip",
                        .label = tr("tour.skip"),
                        .variant = Variant::Ghost,
                        .on_click = listener([this](const ClickEvent&, Window& it) { skip(it); })})
          .child(div().flex());
  if (current_ > 0)
    buttons.child(Button{.id = "tour-back",
                         .label = tr("tour.back"),
                         .variant = Variant::Ghost,
                         .on_click = listener([this] { back(); })});
  buttons.child(Button{.id = "tour-next",
                       .label = is_last ? tr("tour.done") : tr("tour.next"),
                       .variant = Variant::Primary,
                       .on_click = listener([this](const ClickEvent&, Window& it) { next(it); })});

  auto build = [=](float progress) -> Element {
    bool moves = !app().reduced_motion();
    return column()
        .id("coach")
        .absolute()
        .left(at.x)
        .top(at.y + (moves ? (1 - progress) * 8 : 0))
        .width(kCardWidth)
        .padding(16)
        .radius(12)
        .background(colors.field_background)
        .shadow(ui_component::theme::Theme::global().card_shadow())
        .opacity(progress)
        .block_pointer()
        .role(Role::Dialog)
        .label(step.title)
        .description(step.body)
        .child(div().text(12, 16).font_weight(600).text_color(colors.text_muted).child(count))
        .child(div()
                   .margin_top(4)
                   .text(15, 20)
                   .font_weight(600)
                   .text_color(colors.text)
                   .child(step.title))
        .child(div().margin_top(6).text(13, 18).text_color(colors.text_secondary).child(step.body))
        .child(buttons);
  };
  return animated({"coach", current_},
                  {.duration = app().reduced_motion() ? 80ms : 160ms,
                   .easing = ui_component::theme::Theme::global().motion.easing_standard},
                  build);
}

}  // namespace ui::components::tour
