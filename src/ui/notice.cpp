#include "ui/notice.h"

#include "ui/message_store.h"

namespace ui {

void Notice::show(Notice notice) {
  MessageStore::global().update([&](MessageStore& it) {
    it.show(std::move(notice), MessageStore::Replaces::NoticeOfItsPlace);
  });
}

const Notice* Notice::current() {
  auto store = MessageStore::find();
  if (!store) return nullptr;
  const auto& messages = store->messages();
  for (auto it = messages.rbegin(); it != messages.rend(); ++it)
    if (!it->is_leaving) return &it->notice;
  return nullptr;
}

void Notice::dismiss() {
  auto shown = MessageStore::find();
  if (!shown) return;
  shown.update([](MessageStore& store) {
    const auto& messages = store.messages();
    for (auto it = messages.rbegin(); it != messages.rend(); ++it)
      if (!it->is_leaving) return store.dismiss(it->number);
  });
}

}  // namespace ui
