#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "framework/list.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/redact/redact_tool.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"
#include "ui_component/progress.h"
#include "ui_component/theme/theme.h"

// How the tool looks: its panel, and the marks on the pages.

namespace pdf_editor::redact {

using namespace framework;
using ui_component::ControlSize;
using ui_component::button::Button;
using ui_component::checkbox::Checkbox;
using ui_component::checkbox::CheckboxState;

const tool::ToolType redact{.title = "tool.redact"_text,
                            .description = "tool.redact_about"_text,
                            .search_words = "words.redact"_text,
                            .icon = "icons/square-slash.svg",
                            .group = tool::ToolGroup::Protect,
                            .open = [](const tool::ToolContext& context) -> Entity<tool::Tool> {
                              return make_entity<RedactTool>(context);
                            },
                            .apply = "redact.apply"_text};

namespace {

constexpr foundation::TextKey kind_names[sensitive_kinds] = {
    "redact.names"_text,       "redact.addresses"_text,      "redact.birth_dates"_text,
    "redact.emails"_text,      "redact.phones"_text,         "redact.bank_accounts"_text,
    "redact.tax_numbers"_text, "redact.social_numbers"_text, "redact.id_numbers"_text};

/// A button that looks like text, at the end of a line.
template <class F>
Container quiet_button(ElementId id, SharedString label, F run) {
  return row()
      .id(std::move(id))
      .no_shrink()
      .height(20)
      .padding_x(4)
      .radius(4)
      .text(12, 16)
      .font_weight(500)
      .role(Role::Button)
      .label(label)
      .focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .hover(style().background(ui_component::theme::Theme::global().hover()))
      .cursor(Cursor::PointingHand)
      .on_click(std::move(run))
      .child(label);
}

Container line(Element text, Element button) {
  auto line = row().wrap().justify(Justify::End).min_height(20);
  line.padding_left(8).padding_right(4).gap_x(8).gap_y(2);
  line.child(div().grow().min_width(0).child(std::move(text)));
  if (button) line.child(std::move(button));
  return line;
}

CheckboxState state_of(size_t ticked, size_t all) {
  if (ticked == 0) return CheckboxState::Unchecked;
  return ticked == all ? CheckboxState::Checked : CheckboxState::Indeterminate;
}

}  // namespace

// --- On the page ---------------------------------------------------------------------------------

Element RedactTool::over_page(const viewer::PagePlace& place, Window&) {
  const Hsla black = rgb(0x18181b);  // pages stay white in the dark
  auto layer = div().relative().fill();
  auto add = [&](const engine::Rect& area) {
    layer.child(place.area(area).background(black.with_alpha(0.2f)).border(1).border_color(black));
  };
  for (const Mark& mark : marks_)
    if (mark.page.key == place.key) add(mark.area);
  for (const Found& found : found_)
    if (found.hit.ticked && found.page.key == place.key)
      for (const engine::Rect& area : found.hit.rects) add(area);
  if (drag_ && drag_->page == place.key) add(drag_->area());
  return layer;
}

// --- The panel -----------------------------------------------------------------------------------

Element RedactTool::render(Window&) {
  const size_t marked = marked_count();
  auto marks =
      column().gap(8).align_items(Align::Stretch).child(ui::panel::note(tr("redact.hint")));
  if (marked == 0)
    marks.child(
        div().padding_x(8).text_color(ui::palette().text_muted).child(tr("redact.nothing_marked")));
  else
    marks.child(line(
        div().child(tr_count("redact.marked", marked)),
        quiet_button("redact-clear", tr("redact.clear"), listener([this] { clear_marks(); }))));
  return column()
      .gap(18)
      .align_items(Align::Stretch)
      .child(marks)
      .child(finder())
      .child(ui::panel::note(tr("redact.about")));
}

Element RedactTool::finder() {
  auto section = column().gap(8).align_items(Align::Stretch);
  const auto find = listener([this] { start_search(); });
  if (search_.state == Search::State::Idle)
    return section
        .child(row().padding_x(8).child(Button{.id = "redact-find",
                                               .label = tr("redact.find"),
                                               .icon = "icons/scan-search.svg",
                                               .size = ui_component::button::Size::Small,
                                               .focus = find_focus_,
                                               .on_click = find}))
        .child(ui::panel::note(tr("redact.find_hint")));

  const bool is_done = search_.state == Search::State::Done;
  section.child(line(ui::panel::title(tr("redact.find")).padding_x(0),
                     is_done ? Element(quiet_button("redact-find", tr("redact.search_again"), find)
                                           .track_focus(find_focus_))
                             : Element()));
  if (!is_done) add_progress(section);
  if (!found_.empty())
    add_found(section);
  else if (is_done)
    section.child(ui::panel::note(tr("redact.nothing_found")));
  if (is_done) section.child(ui::panel::note(tr("redact.find_limits")));
  if (is_done && !search_.without_text.empty())
    section.child(ui::panel::warning(tr_count("redact.no_text_pages", search_.without_text.size())))
        .child(row().padding_x(8).child(Button{.id = "redact-recognise",
                                               .label = tr("tool.recognise"),
                                               .icon = "icons/scan-text.svg",
                                               .size = ui_component::button::Size::Small,
                                               .on_click = [](const ClickEvent&, Window& window) {
                                                 window.dispatch(::pdf::RecogniseText{});
                                               }}));
  if (is_done && search_.failed > 0)
    section.child(ui::panel::warning(tr_count("redact.failed_pages", search_.failed)));
  return section;
}

void RedactTool::add_progress(Container& to) const {
  const size_t page = std::min(search_.page + 1, search_.total);
  const float done =
      static_cast<float>(search_.page) / static_cast<float>(std::max<size_t>(search_.total, 1));
  const SharedString text = tr("redact.searching", {{"n", page}, {"total", search_.total}});
  to.child(ui::panel::note(text))
      .child(div().padding_x(8).child(
          ui_component::progress::Progress{.id = "redact-progress",
                                           .value = 100 * std::max(done, 0.02f),
                                           .name = text,
                                           .size = ControlSize::XSmall}));
}

void RedactTool::add_found(Container& to) {
  auto ticked = [this](size_t first, size_t end) {
    return static_cast<size_t>(std::count_if(found_.begin() + static_cast<ptrdiff_t>(first),
                                             found_.begin() + static_cast<ptrdiff_t>(end),
                                             [](const Found& it) { return it.hit.ticked; }));
  };
  const size_t all = found_.size();
  to.child(ui::panel::note(tr_count("redact.found", all)))
      .child(row().padding_x(8).child(
          Checkbox{.id = "redact-select-all",
                   .state = state_of(ticked(0, all), all),
                   .label = tr("redact.select_all"),
                   .on_change = listener([this](bool on) { tick(0, found_.size(), on); })}));
  for (size_t first = 0; first < all;) {
    const SensitiveKind kind = found_[first].hit.kind;
    size_t end = first;
    while (end < all && found_[end].hit.kind == kind) ++end;
    const auto number = static_cast<size_t>(kind);
    const SharedString name = tr(kind_names[number]);
    auto group = column().margin_top(8).align_items(Align::Stretch);
    group.child(
        row()
            .min_height(24)
            .padding_x(8)
            .gap(8)
            .text(12, 16)
            .child(Checkbox{.id = {"redact-group", number},
                            .state = state_of(ticked(first, end), end - first),
                            .name = name,
                            .on_change = listener([this, kind](bool on) {
                              remember();
                              for (Found& it : found_)
                                if (it.hit.kind == kind) it.hit.ticked = on;
                              notify();
                            })})
            .child(div().font_weight(600).child(name))
            .child(div().text_color(ui::palette().text_muted).child(fmt::to_string(end - first))));
    auto rows = [this, first](size_t start, size_t stop, Window&) {
      std::vector<Element> built;
      for (size_t i = start; i < stop; ++i) built.push_back(found_row(first + i));
      return built;
    };
    to.child(group.child(uniform_list({"redact-found", number}, end - first, rows)));
    first = end;
  }
}

Element RedactTool::found_row(size_t index) {
  const Found& found = found_[index];
  const auto position = document()->position_of(found.page.key.id);
  const SharedString text = found.hit.text;
  return row()
      .min_height(24)
      .padding_x(8)
      .gap(8)
      .radius(6)
      .text(12, 16)
      .hover(style().background(ui_component::theme::Theme::global().hover()))
      .child(
          Checkbox{.id = {"redact-item", index},
                   .state = ui_component::checkbox::checked(found.hit.ticked),
                   .name = text,
                   .on_change = listener([this, index](bool on) { tick(index, index + 1, on); })})
      .child(row()
                 .id({"redact-show", index})
                 .flex()
                 .min_width(0)
                 .gap(8)
                 .role(Role::Button)
                 .label(text)
                 .radius(4)
                 .focusable()
                 .focused(style().shadow(ui_component::focus_ring()))
                 .cursor(Cursor::PointingHand)
                 .on_click(listener([this, index] { show(index); }))
                 .child(div().flex().min_width(0).truncate().child(text))
                 .child(div()
                            .no_shrink()
                            .text(11, 16)
                            .text_color(ui::palette().text_muted)
                            .child(tr("redact.page", {{"n", position ? *position + 1 : 0}}))));
}

}  // namespace pdf_editor::redact
