#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/identity.h"
#include "shell/update/updates.h"
#include "ui/icon_button.h"
#include "ui/palette.h"
#include "ui/scrolled.h"
#include "ui_component/button.h"
#include "ui_component/progress.h"
#include "ui_component/theme/theme.h"

namespace shell::update {

using namespace framework;
using ui_component::button::Button;
using ui_component::button::Variant;

namespace {

struct Content {
  SharedString title, detail;
  std::optional<float> done = {};
  bool is_failure = false, is_working = false;
  const char* action_id = nullptr;
  SharedString action_label = {};
  void (Updates::*action)() = nullptr;
};

SharedString about(foundation::TextKey text, const Release& release) {
  return tr(text, {{"app", app().display_name}, {"version", version_text(release.version)}});
}

/// What the user can do about it.
SharedString advice(const UpdateError& error) {
  using enum UpdateError::Kind;
  switch (error.kind) {
    case WrongSize:
    case WrongChecksum:
      return tr("update.rejected_about");
    case Network:
      return tr("update.no_answer_about");
    case File:
      return SharedString(error.reason);
    case NotInstalled:
      return tr("update.not_installed_about");
    case NoPasswordDialog:
      return tr("update.no_password_dialog");
    default:
      return tr("update.later_about");
  }
}

struct Describe {
  using Shown = std::optional<Content>;
  Shown operator()(const Updates::Idle&) const { return {}; }
  Shown operator()(const Updates::Checking&) const { return {}; }
  Shown operator()(const Updates::Available& it) const {
    return Content{.title = about("update.available"_text, it.release),
                   .detail = SharedString(it.release.notes.value_or("")),
                   .action_id = "update-install",
                   .action_label = tr("update.download"),
                   .action = &Updates::download};
  }
  Shown operator()(const Updates::Downloading& it) const {
    return Content{.title = about("update.downloading"_text, it.release),
                   .done = std::min(it.done * 100, 100.f)};
  }
  Shown operator()(const Updates::Ready& it) const {
    return Content{
        .title = it.problem ? tr("update.not_installed") : about("update.ready"_text, it.release),
        .detail = it.problem ? advice(*it.problem)
                             : tr("update.ready_about", {{"app", app().display_name}}),
        .is_failure = it.problem.has_value(),
        .action_id = "update-now",
        .action_label = it.problem ? tr("update.again") : tr("update.install"),
        .action = &Updates::install};
  }
  Shown operator()(const Updates::Installing& it) const {
    return Content{.title = about("update.installing"_text, it.release),
                   .detail = tr("update.installing_about"),
                   .is_working = true};
  }
  Shown operator()(const Updates::Failed& it) const {
    return Content{.title = it.error.is_rejected() ? tr("update.rejected") : tr("update.failed"),
                   .detail = advice(it.error),
                   .is_failure = true,
                   .action_id = "update-retry",
                   .action_label = tr("update.again"),
                   .action = &Updates::download};
  }
};

void dismiss() {
  updates().update([](Updates& it) { it.dismiss(); });
}

}  // namespace

Element UpdateCard::render(Window& window) const {
  const Updates& now = updates().read();
  if (now.is_hidden()) return {};
  auto content = std::visit(Describe(), now.state());
  if (!content) return {};

  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  auto words = column().flex().min_width(0).gap(3).child(
      div().font_weight(600).role(Role::Heading).child(content->title));
  if (!content->detail.empty())  // notes on a release may be longer than the window is high
    words.child(div()
                    .text(12, 16)
                    .text_color(colors.text_secondary)
                    .child(ui::scrolled("update-detail", content->detail, window)));
  auto head = row()
                  .align_items(Align::Start)
                  .gap(10)
                  .child(svg(content->is_failure ? SharedString("icons/circle-alert.svg")
                                                 : SharedString("icons/arrow-down.svg"))
                             .size(16)
                             .no_shrink()
                             .margin_top(2)
                             .text_color(colors.primary_text))
                  .child(words);
  auto buttons = row().justify(Justify::End).gap(10);
  if (content->done) {
    buttons.child(
        Button{.id = "update-cancel", .label = tr("common.cancel"), .on_click = [] { dismiss(); }});
  } else if (!content->is_working) {
    head.child(ui::widgets::IconButton{.id = "update-close",
                                       .icon = "icons/close.svg",
                                       .tip = ui::Tip{tr("update.later")},
                                       .on_click = [] { dismiss(); }});
    buttons
        .child(Button{
            .id = "update-later", .label = tr("update.later"), .on_click = [] { dismiss(); }})
        .child(Button{.id = SharedString(std::string_view(content->action_id)),
                      .label = content->action_label,
                      .variant = Variant::Primary,
                      .on_click = [action = content->action] {
                        updates().update([&](Updates& it) { (it.*action)(); });
                      }});
  }

  auto card = column()
                  .id("update-card")
                  .role(Role::Alert)
                  .width(340)
                  .padding(14)
                  .gap(10)
                  .radius(12)
                  .border(1)
                  .border_color(colors.card_ring)
                  .background(theme.colors.popover_background)
                  .text_color(theme.colors.popover_foreground)
                  .shadow(theme.popover_shadow())
                  .block_pointer()
                  .child(head);
  if (content->done || content->is_working)
    card.child(ui_component::progress::Progress{
        .id = "update-progress", .value = content->done, .name = content->title});
  if (!content->is_working) card.child(buttons);
  return div().absolute().right(16).bottom(16).child(card);
}

}  // namespace shell::update
