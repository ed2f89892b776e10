#include "framework/focus.h"

#include "framework/window.h"

namespace framework {

struct FocusHandle::Data {
  int tab_index = 0;
  bool tab_stop = false;
};

FocusHandle FocusHandle::create() {
  return FocusHandle(std::make_shared<Data>());
}

FocusHandle& FocusHandle::tab_index(int index) {
  data_->tab_index = index;
  return *this;
}

FocusHandle& FocusHandle::tab_stop(bool stops) {
  data_->tab_stop = stops;
  return *this;
}

int FocusHandle::tab_index() const {
  return data_->tab_index;
}

bool FocusHandle::is_tab_stop() const {
  return data_->tab_stop;
}

void FocusHandle::focus(Window& window) const {
  window.focus(*this);
}

bool FocusHandle::is_focused(const Window& window) const {
  return data_ && window.focused() == *this;
}

bool FocusHandle::contains_focused(const Window& window) const {
  return window.contains_focus(*this);
}

}  // namespace framework
