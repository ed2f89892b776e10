#include "ui_base/text/text_view.h"

#include <fmt/format.h>

#include <algorithm>

#include "framework/elements.h"
#include "ui_base/scrollbar.h"
#include "ui_base/text/inline_flow.h"
#include "ui_base/theme.h"

// What blocks look like. Sizes follow the text size around the view.

namespace ui_base::text {

using namespace framework;
using Kind = Node::Kind;
using text_selection::SelectableText;

namespace {

constexpr float kGap = 0.75f;  // between blocks, of the text size

/// One render of a view.
class Renderer {
 public:
  Renderer(const TextView& view, const TextViewState& state, EntityId owner, Window& window)
      : view_(view),
        state_(state),
        owner_(owner),
        size_(window.text_style().size),
        now_(window.frame_time()) {}

  Element block(const Node& node, const Node* before, bool is_last, ElementId id) const {
    float below = is_last ? 0 : kGap * size_;
    auto box = div().width(full()).padding_bottom(below);
    switch (node.kind) {
      case Kind::Paragraph:
        return box.child(words(node.content, id.child("text"), state_.fades_of(node)));
      case Kind::Heading:
        return heading(node, before, is_last, id);
      case Kind::Group:
        return box.child(blocks(node.children, id));
      case Kind::BlockQuote:
        return box.child(div()
                             .padding_left(size_)
                             .border_left(2)
                             .border_color(theme().border)
                             .text_color(theme().muted_foreground)
                             .child(blocks(node.children, id)));
      case Kind::Element:
        if (!view_.element) return box.child(blocks(node.children, id));
        return box.child(view_.element(node.name, {blocks(node.children, id)}));
      case Kind::List:
        return box.child(list(node, id));
      case Kind::ListItem:
        return {};
      case Kind::CodeBlock:
        return box.child(code(node, id));
      case Kind::Table:
        return box.child(table(node, id));
      case Kind::ThematicBreak:
        return box.padding(before ? size_ * 0.85f : 0, 0)
            .padding_bottom(is_last ? 0 : 1.6f * size_)
            .child(div().width(full()).height(1).background(theme().border));
    }
    return {};
  }

  Element blocks(const Blocks& all, const ElementId& id) const {
    auto inside = div().width(full());
    for (size_t i = 0; i < all.size(); ++i)
      inside.child(block(all[i], i > 0 ? &all[i - 1] : nullptr, i + 1 == all.size(),
                         id.child(SharedString(std::to_string(i)))));
    return inside;
  }

 private:
  static const theme::Theme& theme() { return theme::Theme::current(); }

  std::vector<Highlight> looks(const InlineItem& item, std::vector<text_selection::Link>& links,
                               const std::vector<TextViewState::Fade>* fades) const {
    std::vector<Highlight> all;
    for (const TextMark& mark : item.marks) {
      Highlight look{.start = mark.start, .end = mark.end};
      if (mark.bold) look.weight = 700;
      if (mark.italic) look.slant = FontSlant::Italic;
      if (mark.strikethrough) look.strikethrough = Strikethrough();
      if (mark.underline) look.underline = Underline();
      if (mark.code) {
        look.family = theme().mono_font_family;
        look.background = theme().border;
      }
      if (mark.highlight) {
        look.background = *mark.highlight;
        // What can be read on the marker, whatever the theme.
        if (mark.highlight->a > 0.5f) look.color = mark.highlight->l > 0.45f ? black() : white();
      }
      if (mark.link && view_.on_link) {
        look.color = theme().link;
        look.underline = Underline{.color = theme().link.with_alpha(0.4f)};
        links.push_back({mark.start, mark.end, mark.link->url, mark.link->title});
      }
      all.push_back(std::move(look));
    }
    if (!fades) return all;
    for (const auto& fade : *fades) {
      float done =
          std::clamp(std::chrono::duration<float>(now_ - fade.begins).count() / 0.28f, 0.f, 1.f);
      Hsla color = theme().foreground;
      all.push_back({.start = std::min(fade.start, item.text.size()),
                     .end = std::min(fade.end, item.text.size()),
                     .color = color.with_alpha(color.a * ease_out(done))});
    }
    return all;
  }

  /// Pictures that cannot be shown are what they say.
  static InlineItem words_of(const InlineContent& content) {
    if (content.size() == 1 && !content[0].picture) return content[0];
    std::string text;
    InlineItem all;
    for (const InlineItem& item : content) {
      for (TextMark mark : item.marks) {
        mark.start += text.size(), mark.end += text.size();
        all.marks.push_back(std::move(mark));
      }
      text += item.picture ? item.picture->description.view() : item.text.view();
    }
    all.text = SharedString(std::move(text));
    return all;
  }

  Element words(const InlineContent& content, const ElementId& id,
                const std::vector<TextViewState::Fade>* fades = nullptr,
                SharedString separator = "\n\n") const {
    auto picture_of = [&](const InlineItem& item) {
      return item.picture && view_.picture ? view_.picture(item.picture->source) : nullptr;
    };
    if (std::ranges::none_of(content, [&](auto& it) { return picture_of(it) != nullptr; })) {
      InlineItem all = words_of(content);
      std::vector<text_selection::Link> links;
      auto styles = looks(all, links, fades);
      return SelectableText{.id = id.child("0"),
                            .text = all.text,
                            .looks = std::move(styles),
                            .links = std::move(links),
                            .on_link = view_.on_link,
                            .separator = std::move(separator),
                            .view = owner_};
    }
    std::vector<FlowPart> parts;
    for (size_t i = 0; i < content.size(); ++i) {
      const InlineItem& item = content[i];
      if (!item.picture) {
        std::vector<text_selection::Link> links;
        parts.push_back({.text = item.text, .looks = looks(item, links, fades)});
        continue;
      }
      if (ImagePtr picture = picture_of(item))
        parts.push_back(
            {.picture = picture, .width = item.picture->width, .height = item.picture->height});
      else
        parts.push_back({.text = item.picture->description});
    }
    return InlineFlow{std::move(parts)};
  }

  float heading_size(int level) const {
    constexpr float factors[] = {1.8f, 1.3333334f, 1.1333333f, 1, 0.93333334f, 0.8666667f};
    return size_ * factors[std::clamp(level, 1, 6) - 1];
  }

  Element heading(const Node& node, const Node* before, bool is_last, const ElementId& id) const {
    float size = heading_size(node.level), above = 0;
    float room = size * (node.level == 1 ? 1.1f : node.level == 2 ? 1.6f : 1.4f);
    if (before && before->kind == Kind::Heading)
      above = size * 0.25f;
    else if (before)
      above = std::max(0.f, room - (before->kind == Kind::ThematicBreak ? 1.6f : kGap) * size_);
    return div()
        .width(full())
        .padding_top(above)
        .padding_bottom(is_last ? 0 : size * 0.35f)
        .text(size, size * (node.level == 1 ? 1.25f : 1.35f))
        .font_weight(600)
        .role(Role::Heading)
        .child(words(node.content, id.child("heading")));
  }

  Element list(const Node& node, const ElementId& id) const {
    auto rows = column().gap(size_ * 0.25f);
    uint32_t number = node.first_number;
    for (size_t i = 0; i < node.children.size(); ++i) {
      const Node& item = node.children[i];
      ElementId item_id = id.child(SharedString(std::to_string(i)));
      Element marker = SharedString(node.is_ordered ? fmt::format("{}.", number) : "•");
      if (number < UINT32_MAX) ++number;
      if (item.checked) marker = task(item, item_id.child("task-toggle"));
      rows.child(row()
                     .align_items(Align::Start)
                     .child(div().no_shrink().min_width(size_ * 1.6f).child(marker))
                     .child(div().flex().min_width(0).child(blocks(item.children, item_id))));
    }
    return rows;
  }

  Element task(const Node& item, ElementId id) const {
    bool is_done = *item.checked;
    auto box = row()
                   .id(std::move(id))
                   .size(size_)
                   .margin_top(size_ * 0.2f)
                   .center()
                   .radius(3)
                   .border(1)
                   .border_color(is_done ? theme().link : theme().muted_foreground)
                   .role(Role::CheckBox)
                   .toggled(is_done ? Toggled::On : Toggled::Off);
    if (is_done)
      box.background(theme().link)
          .text_color(theme().background)
          .child("✓")
          .text(size_ * 0.8f, size_);
    if (view_.on_task && item.box)
      box.focusable().on_click(
          [f = view_.on_task, is_done, place = *item.box] { f(!is_done, place); });
    return box;
  }

  Element code(const Node& node, const ElementId& id) const {
    std::vector<Highlight> colors;
    if (view_.highlight_code) colors = view_.highlight_code(node.code, node.name);
    auto frame = div()
                     .relative()
                     .width(full())
                     .radius(theme().radius)
                     .border(1)
                     .border_color(theme().border);
    frame.child(div()
                    .id(id.child("codeblock-scroll"))
                    .width(full())
                    .scroll_x()
                    .padding(10, 14)
                    .text(size_ * 0.9f, size_ * 1.4f)
                    .font_family(theme().mono_font_family)
                    .no_wrap()
                    .child(SelectableText{.id = id.child("code"),
                                          .text = node.code,
                                          .looks = std::move(colors),
                                          .separator = "\n\n",
                                          .view = owner_}));
    if (!node.name.empty())
      frame.child(div()
                      .absolute()
                      .top(7)
                      .right(12)
                      .text(size_ * 0.8f, size_)
                      .text_color(theme().muted_foreground)
                      .child(node.name));
    return frame;
  }

  Element table(const Node& node, const ElementId& id) const {
    size_t columns = 0;
    for (const auto& row : node.rows) columns = std::max(columns, row.size());
    if (columns == 0) return {};
    // Each column is as wide as its text, and gives way down to a part of that.
    std::vector<float> widths(columns, 48);
    auto& system = app().text_system();
    Font font{.family = theme().font_family};
    for (size_t i = 0; i < node.rows.size(); ++i)
      for (size_t column = 0; column < node.rows[i].size(); ++column) {
        font.weight = i == 0 ? 600 : 400;
        std::string text = plain_text(node.rows[i][column]);
        TextRun run{.length = text.size(), .font = font};
        auto line = system.layout(SharedString(text), size_, {&run, 1}, {});
        widths[column] = std::max(widths[column], line->size().width + 25);
      }
    auto rows = column().width(full());
    for (size_t i = 0; i < node.rows.size(); ++i) {
      auto line = row().width(full()).align_items(Align::Stretch);
      if (i == 0) line.font_weight(600);
      if (i > 0) line.border_top(1).border_color(theme().border);
      for (size_t column = 0; column < columns; ++column) {
        ColumnAlign align = column < node.aligns.size() ? node.aligns[column] : ColumnAlign::None;
        auto cell = framework::column()
                        .basis(widths[column])
                        .grow(widths[column])
                        .min_width(std::min(widths[column], 64.f))
                        .padding(7, 12)
                        .align_items(align == ColumnAlign::Center  ? Align::Center
                                     : align == ColumnAlign::Right ? Align::End
                                                                   : Align::Start);
        if (column < node.rows[i].size() && !node.rows[i][column].empty())
          cell.child(words(node.rows[i][column],
                           id.child(SharedString(fmt::format("cell-{}-{}", i, column))), nullptr,
                           column == 0 ? "\n" : "\t"));
        line.child(cell);
      }
      rows.child(line);
    }
    auto frame =
        div()
            .relative()
            .width(full())
            .radius(theme().radius)
            .border(1)
            .border_color(theme().border)
            .child(div().id(id.child("table-scroll")).width(full()).scroll_x().child(rows));
    if (view_.table_actions)
      frame.child(div().absolute().top(4).right(4).child(view_.table_actions(node)));
    return frame;
  }

  const TextView& view_;
  const TextViewState& state_;
  EntityId owner_;
  float size_;
  Instant now_;
};

}  // namespace

Element TextView::render(Window& window) const {
  auto state = window.keyed_entity<TextViewState>(id.child("state"));
  bool is_fading = state.update([&](TextViewState& it) {
    it.set_text(text, format, options, fades_in);
    return it.fade(window.frame_time());
  });
  if (is_fading) window.request_animation_frame();

  EntityId owner = state.id();
  auto area = div().id(id).width(full()).relative();
  if (!scrolls)
    return area
        .child(Renderer(*this, state.read(), owner, window).blocks(state->blocks(), "blocks"))
        .child(text_selection::shown(owner));
  // A copy of the view goes into the list, which makes blocks later in this frame.
  auto build = [view = *this, state, owner](size_t index, Window& it) -> Element {
    const Blocks& all = state->blocks();
    return Renderer(view, state.read(), owner, it)
        .block(all[index], index > 0 ? &all[index - 1] : nullptr, index + 1 == all.size(),
               {"block", index});
  };
  return area.height(full())
      .child(framework::list(state->list(), build).fill())
      .child(text_selection::shown(owner));
}

}  // namespace ui_base::text
