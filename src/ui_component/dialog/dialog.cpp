/*
 * Opens dialogs as layers of a window and draws them. `open_dialog` registers an overlay token and
 * hands the window's state a function that builds the dialog's settings and a render callback.
 * With the place it is given, that callback makes a `Host`, which stacks dimming, title bar strip,
 * backdrop and panel, and moves and fades them by the place's progress. The keys, the backdrop and
 * the close button all close through `closer`, which may be refused and otherwise asks the
 * window's state to close the layer.
 */
#include "ui_component/dialog/dialog.h"

#include "foundation/texts.h"
#include "framework/held_input.h"
#include "ui_base/actions.h"
#include "ui_base/focus_trap.h"
#include "ui_base/global_state.h"
#include "ui_base/scrollbar.h"
#include "ui_component/button.h"
#include "ui_component/theme/theme.h"

namespace ui_component::dialog {

using namespace framework;
using root::LayerMotion;
using root::LayerPlace;
using root::WindowState;
using ui_base::global_state::GlobalState;
using ui_base::global_state::OverlayToken;

namespace {

constexpr float kMargin = 16;       // to the window's edges
constexpr float kStep = 16;         // each dialog lies a little lower than the one beneath
constexpr float kTitleBar = 40;     // the window can be moved and closed while a dialog is open
constexpr float kCaptionBar = 138;  // its three buttons

/// One dialog in one frame.
struct Host {
  Dialog dialog;
  LayerPlace place;
  OverlayToken token;

  Element render(Window& window) {
    auto whole = div()
                     .id("dialog")
                     .absolute()
                     .inset(0)
                     .opacity(place.progress)
                     .on_action<ui::Cancel>(
                         [close = closer(false)](const ui::Cancel&, Window& it) { close(it); })
                     .on_action<ui::Confirm>(
                         [close = closer(true)](const ui::Confirm&, Window& it) { close(it); });
    // Key bindings that are tied to this context work only when it is set; the handlers for the
    // two actions are there either way.
    if (dialog.closes_by_keys) whole.key_context("Dialog");
    if (place.owns_backdrop && dialog.dims_window)
      whole.child(div().absolute().inset(0).ignore_pointer().background(
          theme::Theme::global().colors.overlay));
    // Later children lie on top, so the panel comes last. A closing dialog drops the strip and the
    // backdrop, and the window around the panel can be used again while it fades.
    if (!place.is_closing) whole.child(title_bar()).child(backdrop());
    return whole.child(stage(window));
  }

 private:
  std::function<void(Window&)> closer(bool confirms) const {
    // Captures copies and not `this`, so the result can outlive the Host. A missing `allow` counts
    // as consent; one that returns false keeps the dialog open. `is_closing` is tested first, so
    // `allow` is not asked again during the fade.
    return [id = place.id, allow = confirms ? dialog.allow_confirm : dialog.allow_cancel,
            is_closing = place.is_closing](Window& window) {
      if (is_closing || (allow && !allow(window))) return;
      WindowState::of(window).update([&](WindowState& it) { it.close_layer(id, window); });
    };
  }

  /// Keeps what lies beneath from the pointer, but not the window from being moved and closed.
  Element title_bar() const {
    return div()
        .absolute()
        .top(0)
        .left(0)
        .right(kCaptionBar)
        .height(kTitleBar)
        .block_pointer()
        .window_area(WindowArea::Drag);
  }

  Element backdrop() const {
    // Shared by the two handlers below. The capture phase runs first, so the question is answered
    // before another handler of the same press can close a menu and make it look as if there had
    // been none.
    auto closes = std::make_shared<bool>(false);
    return div()
        .id("backdrop")
        .absolute()
        .inset(0)
        .top(kTitleBar)
        .block_pointer()
        // A press outside of a menu closes only that.
        .capture_press([closes, token = token](const PressEvent&, Window&) {
          *closes = !GlobalState::current().has_overlay_above(token);
        })
        .on_any_press([closes, close = closer(false), enabled = dialog.closes_on_outside_press](
                          const PressEvent& event, Window& window) {
          // Every press that arrives here is swallowed, even if it closes nothing.
          window.prevent_default();
          window.stop_propagation();
          if (enabled && *closes && event.button == PointerButton::Left) close(window);
        });
  }

  /// Where the panel stands, and travels.
  Element stage(Window& window) {
    // `top` is where the panel comes to rest and `away` how far above that it still is. In a view
    // 800 high, a dialog at depth 1 without a `top` of its own rests at 16 + 80 = 96. With Drop it
    // starts 96 higher, at 0, and halfway through it is at 48.
    Size view = window.viewport_size();
    float lower = kStep * static_cast<float>(place.depth);
    float top = lower + (dialog.centered ? 0 : dialog.top.value_or(view.height / 10));
    float away = 0;
    if (dialog.motion == LayerMotion::Drop) away = top + (dialog.centered ? view.height / 2 : 0);
    // The slide is limited so that it does not start above the margin: a panel resting at 96
    // travels at most 80.
    if (dialog.motion == LayerMotion::Slide)
      away = std::min(theme::Theme::global().motion.dialog_slide * window.rem_size(),
                      std::max(top - kMargin, 0.0f));
    away *= 1 - place.progress;

    auto stage = column().absolute().inset(0).align_items(Align::Center);
    if (dialog.centered)
      stage.justify(Justify::Center).padding_top(lower).padding_bottom(2 * away);
    else
      stage.padding_top(top - away);
    float above = dialog.centered ? kMargin + lower : top;
    // Leaves a margin at the bottom and at both sides: in the view of 800, a panel at 96 may be
    // 688 high. The outer `max` keeps tiny windows from giving negative sizes.
    return stage.child(panel(std::max(view.height - above - kMargin, 0.0f),
                             std::min(dialog.width, std::max(view.width - 2 * kMargin, 0.0f)),
                             window));
  }

  Element panel(float highest, float width, Window& window) {
    const auto& theme = theme::Theme::global();
    // The panel itself is padded only above and below; each part brings its own padding at the
    // sides. So the scrolled content can reach the panel's edges.
    auto inside = [&](Element part) {
      return div().no_shrink().padding_x(dialog.padding).child(part);
    };
    auto shadow = theme.popover_shadow();
    Hsla shade = black(theme.is_dark() ? 0.4f : 0.1f);
    shadow.push_back({.offset = {0, 20}, .blur = 25, .spread = -5, .color = shade});
    shadow.push_back({.offset = {0, 8}, .blur = 10, .spread = -6, .color = shade});

    auto panel = column()
                     .id("surface")
                     .relative()
                     .width(width)
                     .max_height(highest)
                     .min_height(96)
                     .padding_y(dialog.padding + 1)
                     .gap(16)
                     .radius(theme.large_radius)
                     .background(theme.colors.popover_background)
                     .text_color(theme.colors.popover_foreground)
                     .shadow(std::move(shadow))
                     .block_pointer()
                     .role(dialog.role)
                     .modal(!place.is_closing)
                     .label(dialog.title)
                     .description(dialog.description);
    // May shrink below its content. Title, header and footer do not shrink, so a lack of height is
    // taken from the scrolled part.
    auto body = column().gap(8).min_height(0);
    if (!dialog.title.empty())
      body.child(inside(div()
                            .padding_right(dialog.has_close_button ? 28 : 0)
                            .text(15, 20)
                            .font_weight(600)
                            .role(Role::Heading)
                            .child(dialog.title)));
    if (dialog.header) body.child(inside(dialog.header));
    if (dialog.content) body.child(scrolled(dialog.content, window));
    panel.child(body);
    if (dialog.footer) panel.child(inside(dialog.footer));
    if (dialog.has_close_button) panel.child(close_button());
    // Added last and thus on top of everything in the panel: its buttons cannot be pressed again
    // while it fades.
    if (place.is_closing) panel.child(div().absolute().inset(0).block_pointer());
    return ui_base::focus_trap::focus_trap(panel, place.focus);
  }

  Element scrolled(Element content, Window& window) const {
    // Keyed by the layer's id, so stacked dialogs keep separate scroll positions, and each keeps
    // its own from frame to frame.
    ScrollHandle scroll = window.with_state<ScrollHandle>(
        ElementId("scroll", place.id), [](const ScrollHandle& handle) { return handle; });
    const auto& colors = theme::Theme::global().colors;
    const bool is_scrolled = scroll.offset().y != 0;
    // Room for focus rings, which the scrolled area would cut.
    return column()
        .relative()
        .min_height(0)
        .margin_y(-4)
        .child(div()
                   .id("content")
                   .min_height(0)
                   .padding(4, dialog.padding)
                   .scroll_y()
                   .track_scroll(scroll)
                   .child(content))
        // What is cut there does not look like a part of the text above.
        .child(div().absolute().top(0).left(0).right(0).height(1).background(
            is_scrolled ? colors.border : transparent()))
        .child(ui_base::scrollbar::Scrollbar{
            .id = "scrollbar",
            .scroll = scroll,
            // Nothing else says that there is more than fits into the window.
            .show = ui_base::theme::ScrollbarShow::Always});
  }

  Element close_button() const {
    // Follows the padding but stays at least 8 from the corner: a padding of 24 gives 14, one of
    // 16 gives 8 and not 6.
    float inset = std::max(dialog.padding - 10, 8.0f);
    return div().absolute().top(inset).right(inset).child(button::Button{
        .id = "close",
        .icon = "icons/x.svg",
        .variant = button::Variant::Ghost,
        .size = button::Size::Small,
        .name = tr("common.close"),
        .on_click = [close = closer(false)](const ClickEvent&, Window& it) { close(it); }});
  }
};

}  // namespace

uint64_t open_dialog(BuildDialog build, Window& window, std::shared_ptr<const void> held) {
  drop_held_input(window);
  OverlayToken token =
      GlobalState::update([](GlobalState& state) { return state.register_overlay(); });
  // Holds the token only weakly, so the builder does not keep the overlay registered by itself.
  // The weak pointer must be taken before the token is moved into `all` below.
  auto layer = [build = std::move(build), token = std::weak_ptr(token)](Window& it) {
    // Shared with the render callback, which needs the settings after this function has returned.
    auto dialog = std::make_shared<Dialog>();
    build(*dialog, it);
    return root::LayerContent{.motion = dialog->motion,
                              .has_backdrop = dialog->dims_window,
                              .render = [dialog, token](const LayerPlace& place, Window&) {
                                return Element(Host{*dialog, place, token.lock()});
                              }};
  };
  // Bundles the token with the caller's `held`, so the layer owns both through one pointer and
  // they are released together.
  auto all = std::make_shared<std::pair<OverlayToken, std::shared_ptr<const void>>>(
      std::move(token), std::move(held));
  return WindowState::of(window).update(
      [&](WindowState& state) { return state.open_layer(layer, window, std::move(all)); });
}

Element button_row(std::vector<Element> buttons) {
  // Buttons that do not fit side by side wrap onto another line.
  return row().justify(Justify::End).gap(8).wrap().children(std::move(buttons));
}

}  // namespace ui_component::dialog
