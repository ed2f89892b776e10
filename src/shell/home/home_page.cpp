#include <algorithm>
#include <cctype>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/home/start_screen.h"
#include "ui/empty_state.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui/tip.h"
#include "ui_component/button.h"
#include "ui_component/menu/context_menu.h"
#include "ui_component/theme/theme.h"

namespace shell::home {

using namespace framework;
using ui_component::button::Button;
using ui_component::button::Variant;
using ui_component::menu::PopupMenu;

namespace {

constexpr size_t kFewTasks = 8;

Element expand_button(ElementId id, bool expanded, ui_component::Handler<> flip) {
  return Button{.id = std::move(id),
                .label = expanded ? tr("start.fewer") : tr("start.all"),
                .variant = Variant::Ghost,
                .size = ui_component::button::Size::Small,
                .on_click = [flip] { flip(); }};
}

/// A card that can be pressed.
Container tile(ElementId id, SharedString name) {
  const ui::Palette& colors = ui::palette();
  return column()
      .id(std::move(id))
      .radius(8)
      .background(colors.card)
      .shadow({{.spread = 1, .color = colors.card_ring}})
      .focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .role(Role::Button)
      .label(std::move(name));
}

/// The top of the page; a low one is cut at its sides.
Element page_picture(const ImagePtr& picture, Size area) {
  Size size = picture->size();
  float scale = std::max(area.width / size.width, area.height / size.height);
  return framework::picture(picture)
      .absolute()
      .top(0)
      .left((area.width - size.width * scale) / 2)
      .width(size.width * scale)
      .height(size.height * scale)
      .fit(Fit::Stretch);
}

/// "PDF": the ending of a file's name.
SharedString kind_of(const std::filesystem::path& file) {
  std::string ending = file.extension().string();
  if (ending.size() < 2) return {};
  std::ranges::transform(ending, ending.begin(), [](unsigned char c) { return std::toupper(c); });
  return SharedString(ending.substr(1));
}

Element preview_area(const FilePreview& preview, SharedString kind, Size area) {
  using State = FilePreview::State;
  const ui::Palette& colors = ui::palette();
  auto box = div()
                 .relative()
                 .size(full(), area.height)
                 .radius(8)
                 .clip()
                 .background(preview.state == State::Ready ? white() : colors.card);
  if (preview.state == State::Ready) return box.child(page_picture(preview.picture, area));
  if (preview.state == State::Pending) return box;
  SharedString icon = "icons/file-text.svg";
  if (preview.state == State::Protected) icon = "icons/lock.svg";
  auto middle = column().absolute().inset(0).center().gap(6).text_color(colors.text_muted);
  middle.child(svg(icon).size(28));
  if (preview.state != State::Protected && !kind.empty())
    middle.child(div()
                     .padding(1, 6)
                     .radius(4)
                     .background(colors.control_background)
                     .text(11, 14)
                     .font_weight(600)
                     .child(std::move(kind)));
  return box.child(middle);
}

}  // namespace

Element StartScreen::task_tile(const StartEntry& task) const {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  return tile("task-" + task.id.str(), task.title)
      .min_height(112)
      .padding(14)
      .description(task.description)
      .hover(style().background(blend(colors.card, theme.hover())))
      .pressed(style().background(blend(colors.card, theme.pressed())))
      .on_click([action = task.action](const ClickEvent&, Window& it) { it.dispatch(action); })
      .child(svg(task.icon).size(20).text_color(colors.primary_text))
      .child(div().margin_top(10).font_weight(600).child(task.title))
      .child(div()
                 .margin_top(1)
                 .text(12, 16)
                 .text_color(colors.text_secondary)
                 .child(task.description));
}

/// All tools, below everything that people come back for.
Element StartScreen::tool_groups(const std::vector<ToolGroup>& groups, int columns) {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  auto all = column().gap(16).child(ui::panel::heading(tr("start.tools")));
  for (const ToolGroup& group : groups) {
    auto cards = div().grid(columns).gap(12);
    for (const StartEntry& it : group.tools)
      cards.child(
          tile("tool-" + it.id.str(), it.title)
              .min_height(82)
              .padding(12)
              .gap(4)
              .description(it.description)
              .hover(style().background(blend(colors.card, theme.hover())))
              .pressed(style().background(blend(colors.card, theme.pressed())))
              .on_click([action = it.action](const ClickEvent&, Window& window) {
                window.dispatch(action);
              })
              .child(row()
                         .gap(8)
                         .child(svg(it.icon).size(16).text_color(colors.primary_text))
                         .child(div().flex().min_width(0).font_weight(600).child(it.title)))
              .child(div().text(12, 16).text_color(colors.text_secondary).child(it.description)));
    all.child(column()
                  .gap(8)
                  .child(div()
                             .text(12, 16)
                             .text_color(colors.text_muted)
                             .role(Role::Heading)
                             .child(group.title))
                  .child(cards));
  }
  return all;
}

Element StartScreen::recent_heading(bool can_expand, bool is_empty, const Window& window) {
  auto heading = ui::panel::heading(tr("start.recent"));
  if (can_expand)
    heading.child(expand_button("recent-all", recent_expanded_, listener([this] {
                                  recent_expanded_ = !recent_expanded_;
                                  notify();
                                })));
  if (!is_empty)
    heading.child(Button{.id = "clear-recent",
                         .label = tr("start.clear_recent"),
                         .variant = Variant::Ghost,
                         .size = ui_component::button::Size::Small,
                         .on_click = [source = source_] { source->clear_recent(); }});
  AnyAction open = source_->choose_files();
  SharedString keys = ui::keys_of(open, window);
  return heading.child(
      Button{.id = "open-file",
             .label = tr("menu.open"),
             .suffix = keys.empty() ? Element() : Element(ui::Kbd{keys}),
             .size = ui_component::button::Size::Small,
             .on_click = [open](const ClickEvent&, Window& window) { window.dispatch(open); }});
}

SharedString StartScreen::sub_label(const Path& file) const {
  std::string folder = file.parent_path().filename().string();
  auto changed = facts_->of(file).changed;
  if (!changed) return SharedString(folder);
  std::string date = date_text(*changed, foundation::wall_now()).str();
  return SharedString(folder.empty() ? date : folder + ", " + date);
}

Element StartScreen::recent_tile(size_t index, const Path& file, float width, Window& window) {
  const ui::Palette& colors = ui::palette();
  Size area{width, std::max(0.625f * width, 60.f)};
  SharedString name = name_of(file), about = sub_label(file);
  auto open = [source = source_, file] { source->open(file); };

  // The focus shows on the picture: a frame around the text too would crowd it.
  FocusHandle focus = ui_component::focus_of({"recent", index}, window);
  std::vector<BoxShadow> ring = {{.spread = 1, .color = colors.card_ring}};
  if (ui_component::shows_focus(focus, window)) ring = ui_component::focus_ring();
  auto picture =
      div()
          .radius(8)
          .shadow(ring)
          .group_hover("recent", style().shadow({{.spread = 1, .color = colors.control_line}}))
          .child(preview_area(source_->preview(file), kind_of(file), area));
  auto card =
      column()
          .id({"recent", index})
          .min_width(0)
          .focusable()
          .track_focus(focus)
          .role(Role::Button)
          .label(name)
          .description(about)
          .tooltip(ui::Tip{.title = name, .detail = SharedString(file.string())})
          .group("recent")
          .on_click(open)
          .child(picture)
          .child(div().truncate().margin_top(8).child(name))
          .child(div().max_lines(2).text(12, 16).text_color(colors.text_muted).child(about));
  return ui_component::menu::with_context_menu(
      card, [source = source_, file, open](PopupMenu& menu, Window&) {
        menu.item({.label = tr("start.open"), .on_choose = [open](Window&) { open(); }})
            .item({.label = tr("start.show_in_folder"),
                   .on_choose = [file](Window&) { framework::app().platform().reveal_file(file); }})
            .item({.label = tr("start.remove_recent"),
                   .on_choose = [source, file](Window&) { source->remove_recent(file); }});
      });
}

Element StartScreen::home_page(const std::vector<StartEntry>& tasks, const std::vector<Path>& files,
                               float width, Window& window) {
  auto [columns, tile_width] = tiles(width);
  auto grid = [columns](const char* id) {
    return div().id(SharedString(std::string_view(id))).grid(columns).gap(16);
  };
  auto page = column().gap(28);

  if (!tasks.empty()) {
    auto heading = ui::panel::heading(tr("start.tasks"));
    if (tasks.size() > kFewTasks)
      heading.child(expand_button("see-all", tasks_expanded_, listener([this] {
                                    tasks_expanded_ = !tasks_expanded_;
                                    notify();
                                  })));
    auto cards = grid("start-tasks");
    size_t shown = tasks_expanded_ ? tasks.size() : std::min(tasks.size(), kFewTasks);
    for (size_t i = 0; i < shown; ++i) cards.child(task_tile(tasks[i]));
    page.child(column().gap(10).child(heading).child(cards));
  }

  size_t two_rows = 2 * static_cast<size_t>(columns);
  auto recent =
      column().gap(10).child(recent_heading(files.size() > two_rows, files.empty(), window));
  if (files.empty()) {
    recent.child(ui::components::empty::EmptyState{
        .id = "recent-empty",
        .icon = "icons/file-text.svg",
        .title = tr("start.no_recent"),
        .description =
            tr("start.no_recent_hint", {{"keys", ui::keys_of(source_->choose_files(), window)}})});
  } else {
    auto cards = grid("start-recent");
    size_t shown = recent_expanded_ ? files.size() : std::min(files.size(), two_rows);
    for (size_t i = 0; i < shown; ++i) cards.child(recent_tile(i, files[i], tile_width, window));
    recent.child(cards);
  }
  page.child(recent);
  if (auto groups = source_->tools(); !groups.empty()) page.child(tool_groups(groups, columns));
  return page;
}

}  // namespace shell::home
