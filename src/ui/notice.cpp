#include "ui/notice.h"

#include "framework/global.h"

namespace ui {
namespace {

struct NoticeSlot {
  uint64_t counter = 0;  ///< names the latest notice, so that an older one's timer ends nothing
  std::optional<Notice> notice;
};

void clear(NoticeSlot& slot) {
  slot.notice.reset();
  app().refresh_windows();
}

Task<void> expire(uint64_t id) {
  co_await sleep_for(8s);
  framework::update_global<NoticeSlot>([id](NoticeSlot& slot) {
    if (slot.counter == id && slot.notice) clear(slot);
  });
}

}  // namespace

void Notice::show(Notice notice) {
  framework::update_global<NoticeSlot>([&](NoticeSlot& slot) {
    notice.number = ++slot.counter;
    slot.notice = std::move(notice);
    app().refresh_windows();
    if (slot.notice->kind == Kind::Ordinary) app().spawn(expire(slot.counter)).detach();
  });
}

const Notice* Notice::current() {
  auto* slot = framework::find_global<NoticeSlot>();
  return slot && slot->notice ? &*slot->notice : nullptr;
}

void Notice::dismiss() {
  framework::update_global<NoticeSlot>(clear);
}

}  // namespace ui
