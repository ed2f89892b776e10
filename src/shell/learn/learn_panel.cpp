/*
 * Draws a set of guides as cards or, once one is opened, that guide as an article, and keeps the
 * ids of opened guides in a state file. Each render asks for the guides anew, orders them by topic
 * and picks article or list; the list shows search hits while there is a query, and sections with
 * headings otherwise. A click on a card leads to open_guide, which records the id, sets opened_
 * and notifies, so that the next render finds the article. Columns and card sizes in the list
 * follow from width_, which the owner has to keep up to date.
 */
#include "shell/learn/learn_panel.h"

#include <algorithm>
#include <cmath>

#include "foundation/json.h"
#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/state_files.h"
#include "ui/empty_state.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui_component/control.h"
#include "ui_component/theme/theme.h"

namespace shell::learn {

using namespace framework;

namespace {

constexpr const char* kFile = "learned.json";

// Content other than an array of strings gives an empty set: in ["a", 5] the 5 discards "a" as
// well.
std::set<std::string> read_learned() {
  auto ids = foundation::parse_json(read_state_file(kFile));
  std::set<std::string> learned;
  if (!ids || !ids->is_array()) return {};
  for (const auto& id : *ids) {
    if (!id.is_string()) return {};
    learned.insert(id.get<std::string>());
  }
  return learned;
}

Element guide_picture(const Guide& guide, float width, float height) {
  if (guide.picture.empty())
    return row()
        .size(width, height)
        .center()
        .no_shrink()
        .child(svg("icons/book-open.svg").size(24).text_color(ui::palette().text_muted));
  return Picture::asset(guide.picture).size(width, height).fit(Fit::Cover).no_shrink().radius(6);
}

Container fact(SharedString icon, SharedString text, Hsla color) {
  return row()
      .no_shrink()
      .gap(4)
      .text(12, 16)
      .text_color(color)
      .child(svg(std::move(icon)).size(12))
      .child(std::move(text));
}

}  // namespace

// The file is read once per panel. An empty result fills the optional too, so a missing file is
// not tried again in each frame.
const std::set<std::string>& LearnPanel::learned() {
  if (!learned_) learned_ = read_learned();
  return *learned_;
}

void LearnPanel::open_guide(SharedString id) {
  // Makes sure that learned_ has a value, which the next line dereferences.
  learned();
  // insert() reports true for a new id only, so opening a guide again writes nothing. The whole
  // set is written each time.
  if (learned_->insert(id.str()).second)
    save_state_file(kFile, foundation::write_json(foundation::Json(*learned_), 2));
  opened_ = std::move(id);
  emit(GuideShown{});
  notify();
}

void LearnPanel::show_list() {
  opened_.reset();
  emit(GuideShown{});
  notify();
}

// Facts keep their size and wrap onto a second line when room is short. A guide without steps gets
// no step count.
Container LearnPanel::facts(const Guide& guide, bool tells_read) {
  const ui::Palette& colors = ui::palette();
  auto line = row().wrap().gap_x(10).gap_y(2).child(fact(
      "icons/clock.svg", tr_count("learn.minutes", reading_minutes(guide)), colors.text_muted));
  if (size_t steps = step_count(guide))
    line.child(fact("icons/list-ordered.svg", tr_count("learn.steps", steps), colors.text_muted));
  if (tells_read && learned().contains(guide.id.str()))
    line.child(fact("icons/circle-check.svg", tr("learn.read"), colors.success));
  return line;
}

// The frame that both kinds of card share; the caller adds layout and content. The click handler
// keeps a copy of the id, because the guides of a frame are gone by the time somebody clicks.
Container LearnPanel::clickable_card(const Guide& guide) {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  return row()
      .id("guide-" + guide.id.str())
      .min_width(0)
      .radius(8)
      .background(colors.card)
      .shadow({{.spread = 1, .color = colors.card_ring}})
      .hover(style().background(blend(colors.card, theme.hover())))
      .pressed(style().background(blend(colors.card, theme.pressed())))
      .focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .role(Role::Button)
      .label(guide.title)
      .description(guide.summary)
      .on_click(listener([this, id = guide.id] { open_guide(id); }));
}

// The picture is 72 by 45 when compact and 112 by 70 otherwise. A minimum width of 0 lets the text
// column become narrower than its text.
Element LearnPanel::card(const Guide& guide, bool is_compact) {
  float width = is_compact ? 72 : 112;
  return clickable_card(guide)
      .padding(10)
      .gap(14)
      .child(guide_picture(guide, width, 0.625f * width))
      .child(
          column()
              .flex()
              .min_width(0)
              .child(div().font_weight(600).child(guide.title))
              .child(
                  div().text(12, 16).text_color(ui::palette().text_secondary).child(guide.summary))
              .child(facts(guide, true).margin_top(6)));
}

// The picture fills the card's width, but its height must be given: a width of 200 makes it 125
// high. The empty flexible div takes up spare height, which keeps the facts at the bottom when a
// neighbour in the row is taller.
Element LearnPanel::large_card(const Guide& guide, float width) {
  return clickable_card(guide)
      .direction(Direction::Column)
      .align_items(Align::Stretch)
      .child(Picture::asset(guide.picture)
                 .width(full())
                 .height(0.625f * width)
                 .fit(Fit::Cover)
                 .radii({8, 8, 0, 0}))
      .child(
          column()
              .flex()
              .padding(12, 14)
              .child(div().font_weight(600).child(guide.title))
              .child(
                  div().text(12, 16).text_color(ui::palette().text_secondary).child(guide.summary))
              .child(div().flex())
              .child(facts(guide, true).margin_top(10)));
}

Element LearnPanel::list(const std::vector<Guide>& guides) {
  constexpr float kGap = 12, kLargeGap = 16;
  // A column needs 300 and a gap of 12, so the second one appears at a width of 612: (612 + 12) /
  // 312 = 2. Each column then has room for 300, which makes the cards compact.
  int columns = std::clamp(static_cast<int>((width_ + kGap) / 312), 1, 2);
  float room = (width_ - kGap * static_cast<float>(columns - 1)) / static_cast<float>(columns);
  auto cards = [&] { return div().grid(columns).gap(kGap); };

  const std::string& query = search_->value();
  // A query of nothing but blanks and tabs counts as no query.
  if (query.find_first_not_of(" \t") != query.npos) {
    auto found = find_guides(guides, query);
    if (found.empty())
      return ui::components::empty::EmptyState{.id = "learn-empty",
                                               .icon = "icons/search.svg",
                                               .title = tr("learn.nothing"),
                                               .description = tr("learn.nothing_hint")};
    auto hits = cards();
    for (const Guide& guide : found) hits.child(card(guide, room < 340));
    return hits;
  }

  auto all = column().gap(28);
  for (auto first = guides.begin(); first != guides.end();) {
    // A section is a run of neighbours with the same topic, so the guides must arrive ordered by
    // topic. The search begins at the first guide itself, which always matches, so a group is
    // never empty and front() is allowed.
    auto last = std::find_if(first, guides.end(),
                             [&](const Guide& it) { return it.topic != first->topic; });
    std::span<const Guide> group(first, last);
    first = last;
    auto section = column().gap(10);
    if (group.front().topic.empty()) {
      // Counts over all guides, not just this group, and leaves out remembered ids that no longer
      // belong to a guide.
      auto read = std::ranges::count_if(
          guides, [this](const Guide& it) { return learned().contains(it.id.str()); });
      section.child(
          ui::panel::heading(tr("learn.start_here"))
              .child(div()
                         .text(12, 16)
                         .text_color(ui::palette().text_muted)
                         .child(tr("learn.progress", {{"done", read}, {"all", guides.size()}}))));
      // A single guide may still get two columns, so that its card does not stretch over the whole
      // width.
      int most = group.size() == 1 ? 2 : std::min<int>(static_cast<int>(group.size()), 4);
      // A large card needs 200 and a gap of 16. With a width of 1000 and three guides, 1016 / 216
      // gives 4, the limit makes it 3, and each card is (1000 - 32) / 3, about 322 wide.
      int large = std::clamp(static_cast<int>((width_ + kLargeGap) / 216), 1, most);
      float width =
          (width_ - kLargeGap * static_cast<float>(large - 1)) / static_cast<float>(large);
      auto grid = div().grid(large).gap(kLargeGap);
      for (const Guide& guide : group)
        grid.child(large > 1 ? large_card(guide, width) : card(guide, width < 340));
      section.child(grid);
    } else {
      auto grid = cards();
      for (const Guide& guide : group) grid.child(card(guide, room < 340));
      section.child(ui::panel::heading(group.front().topic)).child(grid);
    }
    all.child(section);
  }
  return all;
}

Element LearnPanel::render(Window&) {
  auto guides = by_topic(guides_());
  // If the opened guide is not among the guides of this frame, the list is shown instead.
  if (opened_)
    if (auto it = std::ranges::find(guides, *opened_, &Guide::id); it != guides.end())
      return article(guides, static_cast<size_t>(it - guides.begin()));
  return list(guides);
}

}  // namespace shell::learn
