#include <algorithm>
#include <charconv>

#include "pdf_editor/workspace/workspace.h"

namespace pdf_editor::workspace {

using namespace framework;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;
using ui_base::input::InputMode;

void Workspace::show_page(const Tab& tab, size_t page) {
  if (tab.host->covers_pages())
    tab.host->tool().update([&](tool::Tool& it) { it.show_page(page); });
  else
    tab.viewer.update([&](viewer::PdfViewer& it) { it.scroll_to_page(page); });
}

void Workspace::turn_page(const Tab& tab, int by) {
  end_page_entry(InputEvent::Kind::Escape);  // its number is not the page's any more
  const auto last = static_cast<int64_t>(tab.document->page_count()) - 1;
  if (last < 0) return;
  // At either end, the page that is read comes back to its top.
  const auto target =
      std::clamp<int64_t>(static_cast<int64_t>(tab.viewer->current_page()) + by, 0, last);
  show_page(tab, static_cast<size_t>(target));
}

void Workspace::ask_for_page(Window& window) {
  const Tab* tab = active_tab();
  if (!tab) return;
  auto is_number = [](std::string_view text) {
    return text.size() < 9 &&
           std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
  };
  page_entry_ = make_entity<InputBaseState>(InputMode{.validate = is_number},
                                            std::to_string(tab->viewer->current_page() + 1));
  page_entry_events_ = framework::subscribe<InputEvent>(
      page_entry_, listener([this](const InputEvent& event) { end_page_entry(event.kind); }));
  page_entry_.update([&](InputBaseState& it) {
    it.select_all();
    it.focus(window);
  });
  notify();
}

void Workspace::end_page_entry(InputEvent::Kind event) {
  using Kind = InputEvent::Kind;
  if (!page_entry_ || event == Kind::Change || event == Kind::Focus) return;
  std::string text = page_entry_->value();
  page_entry_ = {};
  page_entry_events_ = {};
  notify();
  const Tab* tab = active_tab();
  if (!tab || event == Kind::Blur) return;
  size_t page = 0;
  std::from_chars(text.data(), text.data() + text.size(), page);
  if (event == Kind::Enter && page > 0)
    show_page(*tab, std::min(page, tab->document->page_count()) - 1);
  window().update([&](Window& it) { it.focus(tab->viewer->focus()); });
}

}  // namespace pdf_editor::workspace
