#include "ui/message_store.h"

#include <algorithm>

#include "framework/global.h"
#include "ui/notification_list.h"
#include "ui_component/root.h"

namespace ui {

using namespace framework;

namespace {

// That of the whole program stays a little longer: it may come while the user is elsewhere.
constexpr Duration kOfWindow = 7s, kOfProgram = 8s;
constexpr Duration kTick = 100ms;
/// What is done sooner needs no row: it would only flicker.
constexpr Duration kWorthShowing = 200ms;

std::string tag_of(uint64_t number) {
  return "notice/" + std::to_string(number);
}

/// Pressed on the desktop: the program comes to the front, and the message has been seen.
void show_on_desktop(uint64_t number, const Notice& notice) {
  auto press = [number, window = notice.window, run = notice.on_click] {
    if (auto store = MessageStore::find())
      store.update([&](MessageStore& it) { it.dismiss(number); });
    window.update([](Window& it) { it.activate(); });
    if (run) run();
  };
  bool has_title = !notice.title.empty();
  app().platform().notify(tag_of(number), has_title ? notice.title.str() : notice.text.str(),
                          has_title ? notice.text.str() : "", press);
}

struct Slot {
  Entity<MessageStore> store;
};

}  // namespace

Entity<MessageStore> MessageStore::global() {
  const auto& slot = global_or_make<Slot>();
  if (!slot.store) {
    ui_component::root::WindowState::overlay_everywhere<NotificationList>();
    set_global(Slot{make_entity<MessageStore>()});
  }
  return framework::global<Slot>().store;
}

Entity<MessageStore> MessageStore::find() {
  const Slot* slot = has_app() ? find_global<Slot>() : nullptr;
  return slot ? slot->store : Entity<MessageStore>();
}

// --- Messages ------------------------------------------------------------------------------------

MessageStore::Message* MessageStore::message(uint64_t number) {
  auto found = std::ranges::find(messages_, number, &Message::number);
  return found == messages_.end() ? nullptr : &*found;
}

void MessageStore::show(Notice notice, Replaces replaces) {
  // Nobody would see it in a window that was closed meanwhile.
  if (!notice.window.is_open()) notice.window = {};
  bool is_outcome = replaces == Replaces::Nothing;
  for (const Message& it : messages_)
    if (!is_outcome && !it.is_outcome && it.notice.window == notice.window &&
        it.notice.place == notice.place)
      dismiss(it.number);
  Message message{.number = ++last_number_, .is_outcome = is_outcome};
  message.remaining = notice.window.id() ? kOfWindow : kOfProgram;
  if (notice.on_desktop) show_on_desktop(message.number, notice);
  message.notice = std::move(notice);
  messages_.push_back(std::move(message));
  if (messages_.back().notice.kind == Notice::Kind::Ordinary) spawn(run_out(last_number_)).detach();
  notify();
}

Task<void> MessageStore::run_out(uint64_t number) {
  while (Message* it = message(number)) {
    if (it->is_leaving) co_return;
    if (it->remaining <= 0ns) co_return dismiss(number);
    Duration step = std::min(it->remaining, kTick);
    co_await sleep_for(step);
    it = message(number);
    if (it && !is_held()) it->remaining -= step;
  }
}

void MessageStore::dismiss(uint64_t number) {
  Message* it = message(number);
  if (!it || std::exchange(it->is_leaving, true)) return;
  if (it->notice.on_desktop) app().platform().dismiss_notification(tag_of(number));
  spawn(leave(number)).detach();
  notify();
}

Task<void> MessageStore::leave(uint64_t number) {
  if (!app().reduced_motion()) co_await sleep_for(NotificationList::kLeaving);
  std::erase_if(messages_, [&](const Message& it) { return it.number == number; });
  notify();
}

void MessageStore::hold(WindowId window, bool held) {
  std::erase(held_, window);
  if (held) held_.push_back(window);
}

bool MessageStore::is_held() const {
  return std::ranges::any_of(held_, [](WindowId it) { return WindowHandle(it).is_open(); });
}

// --- Running work --------------------------------------------------------------------------------

void MessageStore::add(Work work) {
  works_.push_back(std::move(work));
  spawn(show_later(works_.back().number)).detach();
  notify();
}

Task<void> MessageStore::show_later(uint64_t number) {
  co_await sleep_for(kWorthShowing);
  for (Work& work : works_)
    if (work.number == number) work.is_shown = true;
  notify();
}

void MessageStore::remove_work(uint64_t number) {
  std::erase_if(works_, [&](const Work& it) { return it.number == number; });
  notify();
}

void MessageStore::let_go(uint64_t number) {
  for (Work& it : works_)
    if (it.number == number) it.options.must_finish = false;
  notify();
}

}  // namespace ui
