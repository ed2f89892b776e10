#include "ui_base/text/text_view.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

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

/// One render of a view.
class Renderer {
 public:
  Renderer(const TextView& view, const TextViewState& state, Window& window)
      : view_(view),
        state_(state),
        size_(window.text_style().size),
        color_(window.text_style().color),
        now_(window.frame_time()) {}

  Element block(const Node& node, const Node* before, bool is_last, ElementId id) const {
    float below = is_last ? 0 : view_.looks.gap * size_;
    auto box = div().width(full()).padding_bottom(below);
    if (state_.take_wanted(node))
      box.on_layout([](const Bounds& bounds, Window& window) { window.reveal(bounds); });
    switch (node.kind) {
      case Kind::Paragraph:
        return box.child(words(node.content, id.child("text")));
      case Kind::Heading:
        return heading(node, before, is_last, id);
      case Kind::Group:
        return box.child(blocks(node.children, id));
      case Kind::BlockQuote:
        return box.child(quotation(node, id));
      case Kind::Element:
        if (!view_.element) return box.child(blocks(node.children, id));
        return box.child(view_.element(node.name, {blocks(node.children, id)}));
      case Kind::List:
        return box.child(list(node, id));
      case Kind::ListItem:
        return {};
      case Kind::Custom:
        return box.child(custom(node, id));
      case Kind::CodeBlock:
        return box.child(code(node, id));
      case Kind::Table:
        return box.child(table(node, id));
      case Kind::ThematicBreak:
        return box.padding(before ? size_ * 0.85f : 0, 0)
            .padding_bottom(is_last ? 0 : 1.6f * size_)
            .child(div().width(full()).height(1).background(border()));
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
  Hsla muted() const { return view_.looks.muted.value_or(theme().muted_foreground); }
  Hsla border() const { return view_.looks.border.value_or(theme().border); }
  Hsla link_color() const { return view_.looks.link.value_or(theme().link); }

  /// A text between blocks: words, links and pictures.
  struct Line {
    InlineItem words;
    std::vector<Highlight> looks = {};
    std::vector<text_selection::Link> links = {};
    uint64_t passage = 0;
  };

  std::optional<LinkTarget> target_of(const LinkTarget& link) const {
    if (!view_.on_link) return std::nullopt;
    return view_.resolve_link ? view_.resolve_link(link) : link;
  }

  void add_looks(Line& line) const {
    for (const TextMark& mark : line.words.marks) {
      Highlight look{.start = mark.start, .end = mark.end};
      if (mark.bold) look.weight = 700;
      if (mark.italic) look.slant = FontSlant::Italic;
      if (mark.strikethrough) look.strikethrough = Strikethrough();
      if (mark.underline) look.underline = Underline();
      if (mark.code) {
        look.family = theme().mono_font_family;
        look.background = view_.looks.code_background.value_or(theme().border);
      }
      if (mark.highlight) mark_with(look, *mark.highlight);
      if (auto target = mark.link ? target_of(*mark.link) : std::nullopt) {
        look.color = link_color();
        look.underline = Underline{.color = link_color().with_alpha(0.4f)};
        line.links.push_back({mark.start, mark.end, target->url, target->title});
      }
      line.looks.push_back(std::move(look));
    }
    add_marked(line.passage, line.looks);
    add_fades(line.passage, line.words.text.size(), line.looks);
  }

  /// What can be read on a marker, whatever the theme.
  static void mark_with(Highlight& look, const Hsla& color) {
    look.background = color;
    if (color.a > 0.5f) look.color = color.l > 0.45f ? black() : white();
  }
  void add_marked(uint64_t passage, std::vector<Highlight>& looks) const {
    for (const MarkedPart& part : state_.marked())
      if (part.passage == passage)
        mark_with(looks.emplace_back(Highlight{.start = part.start, .end = part.end}), part.color);
  }
  /// New words come up in the colour that they will have.
  void add_fades(uint64_t passage, size_t length, std::vector<Highlight>& looks) const {
    const auto* fades = state_.fades_of(passage);
    if (!fades) return;
    size_t count = looks.size();
    for (const auto& fade : *fades) {
      float done =
          std::clamp(std::chrono::duration<float>(now_ - fade.begins).count() / 0.28f, 0.f, 1.f);
      auto add = [&](size_t start, size_t end, Hsla color) {
        start = std::max(start, fade.start), end = std::min({end, fade.end, length});
        if (start < end)
          looks.push_back(
              {.start = start, .end = end, .color = color.with_alpha(color.a * ease_out(done))});
      };
      add(0, length, color_);
      for (size_t i = 0; i < count; ++i)
        if (looks[i].color) add(looks[i].start, looks[i].end, *looks[i].color);
    }
  }

  Element words(const InlineContent& content, const ElementId& id) const {
    Line line{.words = as_words(content), .passage = state_.passage_of(&content)};
    add_looks(line);
    SelectableText text{.id = id.child("0"),
                        .text = line.words.text,
                        .looks = std::move(line.looks),
                        .links = std::move(line.links),
                        .on_link = view_.on_link,
                        .link_hover = view_.looks.link_hover,
                        .link_tip = view_.link_tip,
                        .passage = line.passage,
                        .selectable = view_.selectable};
    if (InlineFlow flow = flow_of(content, line.words.text); !flow.parts.empty()) {
      text.place = flow.place;
      text.draw = [flow](std::vector<Highlight> looks) mutable -> Element {
        flow.looks = std::move(looks);
        return flow;
      };
    }
    return text;
  }

  /// Empty if there is only text to show: that is laid out as a whole.
  InlineFlow flow_of(const InlineContent& content, const SharedString& all) const {
    InlineFlow flow;
    bool has_more = false;
    size_t at = 0;
    auto add_text = [&](size_t end) {
      if (at < end) flow.parts.push_back({.text = SharedString(all.view().substr(at, end - at))});
      at = end;
    };
    for (const InlineItem& item : content) {
      size_t end = at + words_of(item).size();
      if (item.picture && view_.picture) {
        if (ImagePtr picture = view_.picture(item.picture->source)) {
          flow.parts.push_back({.text = words_of(item),
                                .picture = picture,
                                .width = item.picture->width,
                                .height = item.picture->height});
          has_more = true, at = end;
        }
      } else if (view_.draw_link) {
        size_t start = at;
        for (const TextMark& mark : item.marks) {
          if (!mark.link || start + mark.start < at) continue;
          SharedString text(item.text.view().substr(mark.start, mark.end - mark.start));
          Element drawn = view_.draw_link(*mark.link, text);
          if (!drawn) continue;
          add_text(start + mark.start);
          flow.parts.push_back({.text = text, .element = drawn});
          has_more = true, at = start + mark.end;
        }
      }
      add_text(end);
    }
    if (!has_more) flow.parts.clear();
    return flow;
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
      above = std::max(
          0.f, room - (before->kind == Kind::ThematicBreak ? 1.6f : view_.looks.gap) * size_);
    Hsla around = color_;
    if (node.level == 6) color_ = muted();
    auto box = div()
                   .width(full())
                   .padding_top(above)
                   .padding_bottom(is_last ? 0 : size * 0.35f)
                   .text(size, size * (node.level == 1 ? 1.25f : 1.35f))
                   .font_weight(600)
                   .text_color(color_)
                   .role(Role::Heading)
                   .child(words(node.content, id.child("heading")));
    color_ = around;
    if (view_.looks.heading) view_.looks.heading(box, node.level);
    return box;
  }

  Element quotation(const Node& node, const ElementId& id) const {
    Hsla around = std::exchange(color_, muted());
    auto box =
        div().padding_left(size_).border_left(2).border_color(border()).text_color(muted()).child(
            blocks(node.children, id));
    color_ = around;
    return box;
  }

  Element custom(const Node& node, const ElementId& id) const {
    if (view_.custom)
      if (Element drawn = view_.custom(node)) return drawn;
    return SelectableText{.id = id.child("text"),
                          .text = node.code,
                          .passage = state_.passage_of(&node.code),
                          .selectable = view_.selectable};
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
    auto box =
        row()
            .id(std::move(id))
            .size(size_)
            .margin_top(size_ * 0.2f)
            .center()
            .radius(3)
            .border(1)
            .border_color(is_done ? theme().link : theme().muted_foreground)
            .role(Role::CheckBox)
            .label(item.children.empty() ? SharedString() : as_words(item.children[0].content).text)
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
    uint64_t passage = state_.passage_of(&node.code);
    std::vector<Highlight> colors;
    if (view_.highlight_code) colors = state_.colors_of(node, view_.highlight_code);
    add_marked(passage, colors);
    add_fades(passage, node.code.size(), colors);
    auto frame =
        div().relative().width(full()).radius(theme().radius).border(1).border_color(border());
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
                                          .passage = passage,
                                          .selectable = view_.selectable}));
    bool names_language = view_.shows_language && !node.name.empty();
    if (!names_language && !view_.code_actions) return frame;
    auto corner = row().absolute().top(7).right(12).gap(8);
    if (names_language)
      corner.child(div().text(size_ * 0.8f, size_).text_color(muted()).child(node.name));
    if (view_.code_actions) corner.child(view_.code_actions(node));
    return frame.child(corner);
  }

  /// Each column is as wide as its text, and gives way down to its longest word.
  struct Column {
    float width = 48, least = 48;
  };
  std::vector<Column> columns_of(const Node& table, float size) const {
    constexpr float kPadding = 25, kLongest = 240;
    size_t count = 0;
    for (const auto& row : table.rows) count = std::max(count, row.size());
    std::vector<Column> columns(count);
    auto& system = app().text_system();
    Font font{.family = theme().font_family};
    for (size_t i = 0; i < table.rows.size(); ++i)
      for (size_t column = 0; column < table.rows[i].size(); ++column) {
        font.weight = i == 0 ? 600 : 400;
        SharedString text = as_words(table.rows[i][column]).text;
        TextRun run{.length = text.size(), .font = font};
        auto layout = system.layout(text, size, {&run, 1}, {});
        Column& it = columns[column];
        it.width = std::max(it.width, std::ceil(layout->size().width) + kPadding);
        it.least = std::max(it.least,
                            std::min(std::ceil(system.longest_word(*layout)), kLongest) + kPadding);
      }
    return columns;
  }

  Element cell(const Node& table, size_t row, size_t column, const Column& width,
               const ElementId& id) const {
    ColumnAlign align = column < table.aligns.size() ? table.aligns[column] : ColumnAlign::None;
    auto box = framework::column()
                   .basis(width.width)
                   .grow(width.width)
                   .min_width(width.least)
                   .clip()
                   .padding(7, 12)
                   .align_items(align == ColumnAlign::Center  ? Align::Center
                                : align == ColumnAlign::Right ? Align::End
                                                              : Align::Start);
    if (column < table.rows[row].size() && !table.rows[row][column].empty())
      box.child(words(table.rows[row][column],
                      id.child(SharedString(fmt::format("cell-{}-{}", row, column)))));
    return box;
  }

  Element table(const Node& node, const ElementId& id) const {
    float size = size_ * 14 / 15, least = 0;
    auto columns = columns_of(node, size);
    if (columns.empty()) return {};
    for (const Column& column : columns) least += column.least;
    auto rows = framework::column().width(full()).min_width(least).text(size, size * 1.5f);
    for (size_t i = 0; i < node.rows.size(); ++i) {
      auto line = row().width(full()).align_items(Align::Stretch);
      if (i == 0) line.font_weight(600);
      if (i > 0) line.border_top(1).border_color(border());
      for (size_t column = 0; column < columns.size(); ++column)
        line.child(cell(node, i, column, columns[column], id));
      rows.child(line);
    }
    auto frame =
        div()
            .relative()
            .width(full())
            .radius(theme().radius)
            .border(1)
            .border_color(border())
            .child(div().id(id.child("table-scroll")).width(full()).scroll_x().child(rows));
    if (view_.table_actions)
      frame.child(div().absolute().top(4).right(4).child(view_.table_actions(node)));
    return frame;
  }

  const TextView& view_;
  const TextViewState& state_;
  float size_;
  mutable Hsla color_;  ///< of the text that is being made
  Instant now_;
};

}  // namespace

Element TextView::render(Window& window) const {
  auto state = this->state ? this->state : window.keyed_entity<TextViewState>(id.child("state"));
  bool is_fading = state.update([&](TextViewState& it) {
    it.set_text(text, format == Format::Html, options, fades_in);
    return it.fade(window.frame_time());
  });
  if (is_fading) window.request_animation_frame();

  auto area = div().width(full()).relative();
  if (scrolls) {
    // A copy of the view goes into the list, which makes blocks later in this frame.
    auto build = [view = *this, state](size_t index, Window& it) -> Element {
      const Blocks& all = state->blocks();
      return Renderer(view, state.read(), it)
          .block(all[index], index > 0 ? &all[index - 1] : nullptr, index + 1 == all.size(),
                 {"block", index});
    };
    area.height(full())
        .child(framework::list(state->list(), build).fill())
        .child(scrollbar::Scrollbar{.id = "scrollbar", .scroll = ScrollHandle(state->list())});
  } else {
    if (max_lines > 0)
      area.max_height(std::round(window.text_style().line_height) * static_cast<float>(max_lines))
          .scroll_y();
    area.child(Renderer(*this, state.read(), window).blocks(state->blocks(), "blocks"));
  }
  if (!selectable) return area.id(id);
  return text_selection::together(id, area, state->passages(), state->version());
}

}  // namespace ui_base::text
