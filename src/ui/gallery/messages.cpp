#include "ui/gallery/gallery.h"
#include "ui/message_banner.h"
#include "ui/tip.h"
#include "ui_component/button.h"

namespace ui::gallery {

using namespace framework;
using ui_component::button::Button;

namespace {

Element messages(Window&) {
  using enum Notice::Tone;
  auto banner = [](SharedString text, Notice::Tone tone, std::optional<Notice::Action> action) {
    return row().child(MessageBanner{text, tone, std::move(action), [] {}});
  };
  auto tips = row().gap(12).align_items(Align::Start);
  for (const Tip& tip :
       {Tip{.title = "Find", .detail = "Search the text of this document.", .shortcut = "Ctrl+F"},
        Tip{.title = "Redact",
        .detail = "Black out text and pictures for good.",
        .also_called = "black out"},
        Tip{.title = "Show or hide the sidebar"}})
    tips.child(tip);
  auto notice = [] {
    Notice::show({.text = "The file could not be saved. The folder is read-only.",
                  .action = Notice::Action{"Show", [] {}},
                  .tone = Failure});
  };
  auto hover = row().gap(4);
  for (auto name : {"Find", "Redact", "Print"})
    hover.child(Button{.id = SharedString::from_static(name),
                       .label = SharedString::from_static(name),
                       .tooltip = Tip{.title = SharedString::from_static(name),
                                      .detail = "Neighbours take over at once."}});
  return page()
      .min_height(full())
      .relative()
      .child(section("Message banners",
                     column()
                         .gap(12)
                         .child(banner("The file could not be saved. The folder is read-only.",
                                       Failure, Notice::Action{"Show", [] {}}))
                         .child(banner("Smaller copy saved: 4.1 MB instead of 11.8 MB", Done, {}))
                         .child(banner("These pages aren’t cropped.", Hint, {}))))
      .child(section("Notice of the whole program",
                     row().child(Button{.id = "notice", .label = "Show it", .on_click = notice})))
      .child(section("Tooltip cards", tips))
      .child(section("Tooltips", hover))
      .child(NoticeBanner{});
}

}  // namespace

Page messages_page() {
  return {"messages", "Messages, tooltips", show(messages)};
}

}  // namespace ui::gallery
