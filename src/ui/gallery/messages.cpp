/*
 * Shows notices, running work and tooltips, started from buttons. A button either shows a Notice
 * at once or spawns a detached coroutine, which holds a RunningWork and sleeps in place of real
 * work. That object's lifetime is the coroutine's, so no list of tasks is kept here. The second
 * page has the same content and also starts show_all(), which brings up a whole pile without a
 * click.
 */
#include "ui/gallery/gallery.h"
#include "ui/running_work.h"
#include "ui/tip.h"
#include "ui_component/button.h"

namespace ui::gallery {

using namespace framework;
using ui_component::button::Button;

namespace {

/// Goes on until it is stopped, or for four seconds.
Task<void> work(SharedString title, bool knows_length) {
  // It lives in the coroutine's frame, so it lasts through the sleeps and is destroyed when the
  // coroutine ends, stopped or not.
  RunningWork work({.title = title});
  // 80 steps of 50 ms make the four seconds. The flag is read between the sleeps, so a stop takes
  // effect after one step at most.
  for (int step = 0; step < 80 && !work.job().is_cancelled(); ++step) {
    // Step 40 reports 0.5 and the last one, step 79, 0.9875. The end is told by finish(), not by a
    // report of 1.
    if (knows_length) work.job().report(static_cast<float>(step) / 80);
    co_await sleep_for(50ms);
  }
  // The loop also ends on a stop, and stopped work must not claim that it is done.
  if (!work.job().is_cancelled())
    work.finish({.text = title.str() + " is done.", .tone = Notice::Tone::Done});
}

Task<void> save() {
  // There is no finish() here: the work ends without a closing message when this object is
  // destroyed. It cannot be stopped, so no flag is read either.
  RunningWork work({.title = "Saving…", .can_stop = false});
  co_await sleep_for(2s);
}

Element messages(Window&) {
  using enum Notice::Tone;
  auto tips = row().gap(12).align_items(Align::Start);
  // The three cards differ in what they set: a shortcut, another name, or the title alone.
  for (const Tip& tip :
       {Tip{.title = "Find", .detail = "Search the text of this document.", .shortcut = "Ctrl+F"},
        Tip{.title = "Redact",
        .detail = "Black out text and pictures for good.",
        .also_called = "black out"},
        Tip{.title = "Show or hide the sidebar"}})
    tips.child(tip);
  // The id is the label too, so each notice needs a different one. The notice is captured by value
  // because the click comes after this function has returned.
  auto notice = [](SharedString id, Notice shown) {
    return Button{.id = id, .label = id, .on_click = [shown] { Notice::show(shown); }};
  };
  // work() takes its arguments by value, so its frame keeps them once the click handler is over.
  // detach() lets the task run on without an owner.
  auto start = [](SharedString id, bool knows_length) {
    return Button{.id = id, .label = id, .on_click = [id, knows_length] {
                    app().spawn(work(id, knows_length)).detach();
                  }};
  };
  // The buttons stand close together, so that the pointer can pass from one tooltip to the next.
  // The last has an empty detail, which leaves a card with a title only.
  auto hover = row().gap(4);
  for (auto [name, detail] : {std::pair("Find", "Neighbours take over."),
                              std::pair("Redact", "A longer text makes the card grow on its way."),
                              std::pair("Print", "")})
    hover.child(Button{.id = SharedString::from_static(name),
                       .label = SharedString::from_static(name),
                       .tooltip = Tip{.title = SharedString::from_static(name),
                                      .detail = SharedString::from_static(detail)}});
  return page()
      .child(section(
          "Messages",
          row()
              .gap(8)
              .child(notice("Failure",
                            {.text = "Redacting this would turn text next to the marks into a "
                                     "picture, so nothing was redacted. Mark the whole block of "
                                     "text, or a smaller area that leaves it out.",
                             .tone = Failure}))
              .child(notice("Success", {.text = "Saved. Before 11.8 MB, now 4.1 MB.",
                                        .action = Notice::Action{"Show", [] {}},
                                        .tone = Done}))
              .child(notice("Hint", {.text = "These pages aren’t cropped."}))
              .child(notice("Warning", {.text = "The newest changes are not saved yet.",
                                        .tone = Warning,
                                        .title = "The disk is nearly full",
                                        .on_click = [] {},
                                        .place = Notice::Place::TopRight}))
              .child(notice("Left", {.text = "Messages may stand at any edge.",
                                     .place = Notice::Place::Left}))
              .child(notice("Desktop",
                            {.text = "The desktop shows this one, too.", .on_desktop = true}))))
      .child(section("Running work",
                     row()
                         .gap(8)
                         .child(start("Export", true))
                         .child(start("Reduce file size", false))
                         .child(Button{.id = "saving",
                                       .label = "Saving",
                                       .on_click = [] { app().spawn(save()).detach(); }})))
      .child(section("Tooltip cards", tips))
      .child(section("Tooltips", hover));
}

/// All at once, for a picture.
Task<void> show_all() {
  RunningWork smaller({.title = "Reduce file size"}),
      saving({.title = "Saving…", .can_stop = false});
  RunningWork exporting({.title = "Export"});
  // A fixed 18 %: nothing moves it on while the pile stands.
  exporting.job().report(0.18f);
  RunningWork scan({.title = "Scan"}), copy({.title = "Copy"});
  // These two are finished before the coroutine first suspends, so they join the pile as results
  // and not as running work.
  scan.finish({.text = "The scanner or camera could not deliver the pictures.",
               .tone = Notice::Tone::Failure});
  copy.finish({.text = "Answer copied."});
  Notice::show({.text = "Saved. Before 11.8 MB, now 4.1 MB.",
                .action = Notice::Action{"Show", [] {}},
                .tone = Notice::Tone::Done});
  // The wait keeps the five RunningWork objects in the frame. Without it they would be destroyed
  // as soon as they were made.
  co_await sleep_for(10s);
}

}  // namespace

Page messages_page() {
  return {"messages", "Messages, running work, tooltips", show(messages)};
}
Page pile_page() {
  return {"pile", "A pile of messages", [](Window& window) {
            // The pile starts each time the page is made. show() only returns a function that
            // makes the view, so it is called at once with the window.
            app().spawn(show_all()).detach();
            return show(messages)(window);
          }};
}

}  // namespace ui::gallery
