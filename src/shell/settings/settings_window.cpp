#include "shell/settings/settings_window.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/actions.h"
#include "shell/navigation.h"
#include "shell/settings/pages.h"
#include "ui/field.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui/title_bar.h"
#include "ui_component/scroll_area.h"
#include "ui_component/theme/theme.h"
#include "ui_kit/open_window.h"

namespace shell::settings {

using namespace framework;

namespace {

constexpr float kNavigation = 208, kNarrow = 620;

Entity<Settings> open_settings() {
  return ui_kit::open_only_window<Settings>(
      {.title = tr("settings.title"), .size = {760, 540}, .minimum_size = {480, 400}},
      [] { return make_entity<Settings>(); });
}

Container empty_card() {
  const ui::Palette& colors = ui::palette();
  return column()
      .width(full())
      .radius(8)
      .background(colors.card)
      .shadow({{.spread = 1, .color = colors.card_ring}});
}

/// Settings that belong together share a card.
Element cards(std::vector<Row> rows) {
  const ui::Palette& colors = ui::palette();
  auto all = column().width(full()).gap(22);
  Container card = empty_card();
  bool is_first = true;
  for (Row& row_of_card : rows) {
    auto& [label, help, control, heading, is_heading] = row_of_card;
    if (heading && !is_first) {
      all.child(std::exchange(card, empty_card()));
      is_first = true;
    }
    if (heading && !heading->empty()) {
      card.child(row().padding(11, 14).font_weight(600).role(Role::Heading).child(*heading));
      is_first = false;
    }
    auto text = column().flex().min_width(148).child(
        div().font_weight(is_heading ? 600 : 400).child(label));
    if (!help.empty())
      text.child(div().text(12, 16).text_color(colors.text_muted).margin_top(1).child(help));
    auto line = row()
                    .relative()
                    .wrap()
                    .min_height(label.empty() ? 40 : 52)
                    .padding(9, 14)
                    .gap_x(16)
                    .gap_y(8);
    if (!is_first) line.border_top(1).border_color(colors.line);
    is_first = false;
    if (!label.empty()) line.child(text);
    if (control) line.child(label.empty() ? div().flex().min_width(0).child(control) : control);
    card.child(line.child(ui::shows_whole_box()));
  }
  return all.child(card);
}

}  // namespace

void open_window() {
  open_settings();
}

void show_section(Section section) {
  if (auto view = open_settings()) view.update([&](Settings& it) { it.show(std::move(section)); });
}

void Settings::show(Section section) {
  if (section != section_) scroll_.scroll_to_top();
  section_ = std::move(section);
  notify();
}

Element Settings::navigation(const Window& window) {
  bool is_narrow = window.viewport_size().width < kNarrow;
  const auto& colors = ui_component::theme::Theme::global().colors;
  auto list = column()
                  .id("settings-pages")
                  .no_shrink()
                  .width(is_narrow ? 57 : kNavigation)
                  .padding(12)
                  .gap(2)
                  .background(colors.sidebar_background)
                  .border_right(1)
                  .border_color(colors.sidebar_border)
                  .role(Role::TabList)
                  .label(tr("settings.title"));
  for (const Page& page : all_pages())
    list.child(NavigationEntry{.id = "settings-" + page.key.str(),
                               .icon = page.icon,
                               .label = page.title,
                               .selected = page.key == section_,
                               .icon_only = is_narrow,
                               .on_choose = listener([this, key = page.key] { show(key); })});
  return list;
}

Element Settings::body() const {
  auto pages = all_pages();
  auto page = std::ranges::find(pages, section_, &Page::key);
  auto content = column()
                     .id("settings-body")
                     .fill()
                     .scroll_y()
                     .track_scroll(scroll_)
                     .padding(20, 24)
                     .padding_bottom(ui::Notice::kRoom)
                     .gap(14);
  if (page != pages.end())
    content.child(div().text(18, 24).font_weight(600).role(Role::Heading).child(page->title));
  if (page != pages.end() && !page->about.empty())
    content.child(div().text_color(ui::palette().text_secondary).child(page->about));
  return ui_component::scroll_area("settings-page", scroll_,
                                   content.child(cards(rows_of(section_))));
}

Element Settings::render(Window& window) {
  const auto& colors = ui_component::theme::Theme::global().colors;
  SharedString title = tr("settings.title");
  window.set_title(title);
  return column()
      .id("settings")
      .track_focus(focus_)
      .fill()
      .background(colors.background)
      .text_color(colors.foreground)
      .on_action<CloseDocument>([](const CloseDocument&, Window& it) { it.remove(); })
      .on_key_down([](const KeyDownEvent& event, Window& it) {
        if (event.stroke.key == "escape") it.remove();
      })
      .child(ui::chrome::TitleBar{
          .center = div().text_color(ui::palette().text_muted).no_wrap().child(title)})
      .child(row()
                 .relative()
                 .flex()
                 .min_height(0)
                 .width(full())
                 .align_items(Align::Stretch)
                 .child(navigation(window))
                 .child(body()));
}

}  // namespace shell::settings
