/*
 * Draws a message as a card with an icon for its tone, its text and, where given, an action and a
 * close button. `NoticeBanner` takes the current `Notice`, makes both buttons dismiss it, and lets
 * the card slide and fade in at the bottom. `MessageBanner` knows nothing of notices and just runs
 * the functions it was given.
 */
#include "ui/message_banner.h"

#include "foundation/texts.h"
#include "framework/elements.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/icon.h"
#include "ui_component/theme/theme.h"

namespace ui {

using namespace framework;
using ui_component::IconName;
using ui_component::make_icon;
using ui_component::button::Button;
using ui_component::button::Size;
using ui_component::button::Variant;

namespace {

Element icon_of(Notice::Tone tone) {
  const Palette& colors = palette();
  switch (tone) {
    case Notice::Tone::Failure:
      return make_icon(IconName::CircleAlert).text_color(colors.danger).no_shrink();
    case Notice::Tone::Done:
      return make_icon(IconName::CircleCheck).text_color(colors.success).no_shrink();
    // Leaves the switch for the return below, which also serves as the fallback for any other
    // value.
    case Notice::Tone::Hint:
      break;
  }
  return make_icon(IconName::Info).text_color(colors.text_muted).no_shrink();
}

}  // namespace

Element MessageBanner::render(Window&) const {
  // `padding_right` must follow `padding`, which sets both sides. With a close button the right
  // side shrinks from 14 to 6, as on top and bottom.
  auto banner = row()
                    .id("message")
                    .min_height(40)
                    .max_width(640)
                    .padding(6, 14)
                    .padding_right(on_close ? 6 : 14)
                    .gap(10)
                    .radius(12)
                    .background(palette().card)
                    .text_color(palette().text)
                    .text(13, 18)
                    .shadow(ui_component::theme::Theme::global().popover_shadow())
                    .block_pointer()
                    .role(Role::Alert)
                    .label(text)
                    .child(icon_of(tone))
                    .child(div().min_width(0).child(text));
  // Holds what both buttons share; the caller adds a label or an icon.
  auto button = [](SharedString id, std::function<void()> run) {
    return Button{.id = id, .variant = Variant::Ghost, .size = Size::Small, .on_click = run};
  };
  if (action) {
    auto it = button("action", action->run);
    it.label = action->label;
    banner.child(it);
  }
  if (on_close) {
    auto it = button("close", on_close);
    it.icon = "icons/x.svg";
    // The button shows only an icon, so its name has to be given in words.
    it.name = tr("common.close");
    banner.child(it);
  }
  return banner;
}

Element NoticeBanner::render(Window&) const {
  const Notice* notice = Notice::current();
  if (!notice) return {};
  // A copy, so wrapping `run` below leaves the notice itself unchanged.
  auto action = notice->action;
  if (action)
    action->run = [run = action->run] {
      // Dismissing comes first, so that a notice shown by the action is not taken away again. The
      // lambda holds its own copy of `run`, which may be empty; then the button only dismisses.
      Notice::dismiss();
      if (run) run();
    };
  MessageBanner banner{notice->text, notice->tone, action, [] { Notice::dismiss(); }};
  Duration time = app().reduced_motion()
                      ? Duration::zero()
                      : ui_component::theme::Theme::global().motion.duration_medium;
  // The number is part of the id, so a new notice gets an animation of its own. The callback
  // copies the banner and `bottom`, as it runs after this method has returned.
  return animated({"notice", notice->number}, {.duration = time, .easing = ease_out},
                  [banner, at = bottom](float progress) -> Element {
                    // The card rises by 8 as it fades in: with `bottom` at 20 it starts at 12, is
                    // at 16 half way and ends at 20.
                    return row()
                        .absolute()
                        .left(16)
                        .right(16)
                        .bottom(at - 8 * (1 - progress))
                        .justify(Justify::Center)
                        .opacity(progress)
                        .child(banner);
                  });
}

}  // namespace ui
