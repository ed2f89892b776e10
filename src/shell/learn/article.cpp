#include "foundation/texts.h"
#include "framework/elements.h"
#include "shell/learn/learn_panel.h"
#include "ui/palette.h"
#include "ui_base/text_selection.h"
#include "ui_component/button.h"
#include "ui_component/theme/theme.h"

// One guide, to be read.

namespace shell::learn {

using namespace framework;
using ui_component::button::Button;
using ui_component::button::Variant;

namespace {

constexpr float kWidth = 680, kPicture = 208;

Element marked(ElementId id, const SharedString& text) {
  const auto& theme = ui_component::theme::Theme::global();
  MarkedText parsed = parse_markup(text.view());
  std::vector<Highlight> highlights;
  for (const MarkedText::Range& range : parsed.ranges) {
    Highlight look{.start = range.start, .end = range.end, .weight = 600};
    if (range.kind == MarkedText::Range::Kind::Key) {
      look.weight = 500;
      look.background = theme.hover();
    }
    highlights.push_back(std::move(look));
  }
  return ui_base::text_selection::SelectableText{
      .id = std::move(id), .text = SharedString(parsed.text), .looks = std::move(highlights)};
}

Element steps(const std::vector<SharedString>& texts) {
  auto list = column().gap(14);
  for (size_t i = 0; i < texts.size(); ++i)
    list.child(row()
                   .align_items(Align::Start)
                   .gap(12)
                   .child(row()
                              .no_shrink()
                              .size(22)
                              .center()
                              .radius(11)
                              .background(ui_component::theme::Theme::global().pressed())
                              .text(12, 16)
                              .font_weight(600)
                              .child(SharedString(std::to_string(i + 1))))
                   .child(div().flex().min_width(0).child(marked({"step", i}, texts[i]))));
  return list;
}

Element tip(const SharedString& text) {
  const ui::Palette& colors = ui::palette();
  return row()
      .align_items(Align::Start)
      .padding(14, 18)
      .gap(12)
      .radius(8)
      .background(colors.card)
      .shadow({{.spread = 1, .color = colors.card_ring}})
      .child(svg("icons/lightbulb.svg").size(18).no_shrink().text_color(colors.warning))
      .child(column()
                 .flex()
                 .min_width(0)
                 .child(div().text(13, 20).font_weight(600).child(tr("learn.tip")))
                 .child(marked("tip", text)));
}

}  // namespace

Element LearnPanel::neighbour(const Guide* guide, bool is_next) {
  const ui::Palette& colors = ui::palette();
  const auto& theme = ui_component::theme::Theme::global();
  if (!guide) return div().flex();
  auto chevron = [&](SharedString icon) {
    return svg(std::move(icon)).size(16).no_shrink().text_color(colors.text_muted);
  };
  SharedString label = is_next ? tr("learn.next") : tr("learn.previous");
  auto words = column()
                   .flex()
                   .min_width(0)
                   .align_items(is_next ? Align::End : Align::Start)
                   .child(div().text(12, 16).text_color(colors.text_muted).child(label))
                   .child(div()
                              .text(13, 18)
                              .font_weight(600)
                              .text_align(is_next ? TextAlign::End : TextAlign::Start)
                              .child(guide->title));
  auto link = row()
                  .id(is_next ? ElementId("learn-next") : ElementId("learn-previous"))
                  .flex()
                  .min_width(0)
                  .padding(12, 14)
                  .gap(14)
                  .radius(8)
                  .background(colors.card)
                  .shadow({{.spread = 1, .color = colors.card_ring}})
                  .hover(style().background(blend(colors.card, theme.hover())))
                  .focusable()
                  .focused(style().shadow(ui_component::focus_ring()))
                  .role(Role::Link)
                  .label(label)
                  .description(guide->title)
                  .on_click(listener([this, id = guide->id] { open_guide(id); }));
  if (!is_next) link.child(chevron("icons/chevron-left.svg"));
  link.child(words);
  if (is_next) link.child(chevron("icons/chevron-right.svg"));
  return link;
}

Element LearnPanel::article(const std::vector<Guide>& guides, size_t index) {
  const ui::Palette& colors = ui::palette();
  const Guide& guide = guides[index];
  float width = std::min(width_, kWidth);

  SharedString topic = guide.topic.empty() ? tr("learn.start_here") : guide.topic;
  SharedString position = tr("learn.position", {{"n", index + 1}, {"all", guides.size()}});
  auto title =
      column()
          .flex()
          .min_width(240)
          .gap(6)
          .child(div()
                     .text(12, 16)
                     .text_color(colors.text_muted)
                     .child(SharedString(position.str() + "  ·  " + topic.str())))
          .child(div().text(22, 28).font_weight(600).role(Role::Heading).child(guide.title))
          .child(facts(guide, false).margin_top(4));
  auto head = row().wrap().align_items(Align::Start).gap_x(24).gap_y(16).child(title);
  if (!guide.picture.empty())
    head.child(
        Picture::asset(guide.picture).size(kPicture, 0.625f * kPicture).fit(Fit::Cover).radius(8));

  auto body = column().width(width).gap(20).text(14, 21).child(head);
  for (const Guide::Block& block : guide.blocks) {
    using Kind = Guide::Block::Kind;
    if (block.kind == Kind::Steps)
      body.child(steps(block.texts));
    else
      for (size_t i = 0; i < block.texts.size(); ++i)
        body.child(block.kind == Kind::Tip ? tip(block.texts[i])
                                           : marked({"paragraph", i}, block.texts[i]));
  }
  if (guide.show_me)
    body.child(
        row()
            .wrap()
            .gap(12)
            .child(Button{
                .id = "learn-show-me",
                .label = tr("learn.show_me"),
                .variant = Variant::Primary,
                .on_click = [show = guide.show_me](const ClickEvent&, Window& it) { show(it); }})
            .child(
                div().text(12, 16).text_color(colors.text_muted).child(tr("learn.show_me_about"))));
  body.child(row()
                 .align_items(Align::Stretch)
                 .gap(12)
                 .child(neighbour(index > 0 ? &guides[index - 1] : nullptr, false))
                 .child(neighbour(index + 1 < guides.size() ? &guides[index + 1] : nullptr, true)));

  return column()
      .align_items(Align::Start)
      .gap(10)
      .child(Button{.id = "learn-back",
                    .label = tr("learn.back"),
                    .icon = "icons/chevron-left.svg",
                    .variant = Variant::Ghost,
                    .size = ui_component::button::Size::Small,
                    .on_click = listener([this] { show_list(); })})
      .child(ui_base::text_selection::together("learn-article", body));
}

}  // namespace shell::learn
