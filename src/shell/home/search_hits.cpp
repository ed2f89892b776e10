#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/home/start_screen.h"
#include "shell/search.h"
#include "ui/empty_state.h"
#include "ui/fit_label.h"
#include "ui/palette.h"
#include "ui_component/control.h"
#include "ui_component/theme/theme.h"

namespace shell::home {

using namespace framework;
using ui::fit::FitLabel;

std::vector<StartScreen::Hit> StartScreen::find(const std::vector<Path>& files) const {
  const std::string& query = search_->value();
  std::vector<StartEntry> tasks = source_->tasks();
  // A tool that is a task, too, is found once.
  for (const ToolGroup& group : source_->tools())
    for (const StartEntry& tool : group.tools)
      if (std::ranges::find(tasks, tool.action, &StartEntry::action) == tasks.end())
        tasks.push_back(tool);
  std::vector<Hit> hits;
  for (const StartEntry& task : tasks) {
    std::string text = task.description.str() + " " + task.keywords.str();
    if (auto score = search::score(query, task.title.str(), text))
      hits.push_back({Hit::Kind::Task, task.icon, task.title, task.description, *score,
                      [action = task.action](Window& it) { it.dispatch(action); }});
  }
  for (const Path& file : files) {
    std::string folder = file.parent_path().string();
    if (auto score = search::score(query, name_of(file).str(), folder))
      hits.push_back({Hit::Kind::File, "icons/file-text.svg", name_of(file), SharedString(folder),
                      *score, [source = source_, file](Window&) { source->open(file); }});
  }
  std::ranges::stable_sort(hits, [](const Hit& a, const Hit& b) {
    return a.kind != b.kind ? a.kind < b.kind : a.score > b.score;
  });
  return hits;
}

void StartScreen::choose_first(Window& window) {
  auto found = find(present_files());
  if (found.empty()) return;
  found.front().choose(window);
  end_search();
}

/// The arrow keys lead from the field through what was found, and back.
bool StartScreen::step_through_hits(const KeyStroke& pressed, Window& window) {
  const bool down = pressed == KeyStroke{.key = "down"};
  if (!down && pressed != KeyStroke{.key = "up"}) return false;
  const auto here = std::ranges::find_if(
      hit_focus_, [&](const FocusHandle& it) { return it.is_focused(window); });
  if (here == hit_focus_.end()) {
    if (!down || hit_focus_.empty() || !search_->is_focused(window)) return false;
    window.focus(hit_focus_.front());
  } else if (!down && here == hit_focus_.begin()) {
    search_.update([&](auto& it) { it.focus(window); });
  } else if (!down) {
    window.focus_previous();
  } else if (here + 1 != hit_focus_.end()) {
    window.focus_next();
  }
  return true;
}

Element StartScreen::hits(const std::vector<Hit>& hits) {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  hit_focus_.resize(hits.size());
  if (hits.empty())
    return ui::components::empty::EmptyState{.id = "search-none",
                                             .icon = "icons/search.svg",
                                             .title = tr("start.nothing_found"),
                                             .description = tr("start.nothing_found_hint")};
  auto list = column().id("start-hits").gap(2);
  for (size_t i = 0; i < hits.size(); ++i) {
    if (!hit_focus_[i]) hit_focus_[i] = FocusHandle::create().tab_stop(true);
    const Hit& hit = hits[i];
    if (i == 0 || hits[i - 1].kind != hit.kind)
      list.child(div()
                     .padding(6, 8)
                     .margin_top(i == 0 ? 0 : 14)
                     .text(12, 16)
                     .font_weight(500)
                     .text_color(colors.text_muted)
                     .role(Role::Heading)
                     .child(hit.kind == Hit::Kind::Task ? tr("start.tasks") : tr("start.files")));
    list.child(row()
                   .id({"hit", i})
                   .height(44)
                   .padding_x(8)
                   .gap(10)
                   .radius(6)
                   .hover(style().background(theme.hover()))
                   .pressed(style().background(theme.pressed()))
                   .track_focus(hit_focus_[i])
                   .focusable()
                   .focused(style().shadow(ui_component::focus_ring()))
                   .role(Role::Button)
                   .label(hit.title)
                   .on_click(listener([this, choose = hit.choose](const ClickEvent&, Window& it) {
                     choose(it);
                     end_search();
                   }))
                   .child(svg(hit.icon).size(16).no_shrink().text_color(colors.text_secondary))
                   .child(column()
                              .flex()
                              .min_width(0)
                              .child(FitLabel{.id = "title", .text = hit.title})
                              .child(FitLabel{
                                  .id = "about",
                                  .text = hit.subtitle,
                                  .style = style().text(12, 16).text_color(colors.text_muted)})));
  }
  return list;
}

}  // namespace shell::home
