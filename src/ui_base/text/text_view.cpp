/*
 * Turns the blocks that a text state holds into elements, anew at each render. TextView::render
 * first hands text and options to the state, which lives on between frames, and then lets a
 * Renderer read the blocks: one by one as a list asks for them if the view scrolls, else all at
 * once. Renderer::block chooses by kind, and kinds that hold other blocks come back to it through
 * blocks(). Paragraphs, headings and table cells pass through line_of(), which makes looks and
 * links of their marks. Passage numbers from the state tie each text to its marked parts, its
 * fades and the selection.
 */
#include "ui_base/text/text_view.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "framework/elements.h"
#include "ui_base/highlight_theme.h"
#include "ui_base/scroll_bounce.h"
#include "ui_base/scrollbar.h"
#include "ui_base/text/inline_flow.h"
#include "ui_base/text/whole_lines.h"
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
  // Text size and colour are read from the window here, so a renderer has to be made where the
  // style around the view is in force.
  Renderer(const TextView& view, const TextViewState& state, Window& window)
      : view_(view),
        state_(state),
        window_(window),
        size_(window.text_style().size),
        text_color_(window.text_style().color),
        color_(text_color_),
        now_(window.frame_time()) {
    // As bright as people see it.
    auto brightness = [](const Hsla& color) { return std::cbrt(luminance(color)); };
    // Text that is far from the theme's foreground must stand on a ground of its own, where the
    // theme's greys may not be legible. With luminances of 1 and 0.027 the cube roots are 1 and
    // 0.3, and 0.7 is over the limit. color_of() then fades the text colour instead.
    is_on_other_ground_ = std::abs(brightness(text_color_) - brightness(theme().foreground)) > 0.6f;
  }

  /// Filled with where all texts stand, if somebody wants to know.
  AllLines lines = {};

  // `before` decides the space above headings and rules, and `is_last` drops the space below, so
  // that the view ends flush with its last block.
  Element block(const Node& node, const Node* before, bool is_last, ElementId id) const {
    float below = is_last ? 0 : view_.looks.gap * size_;
    auto box = div().width(full()).padding_bottom(below);
    // Where the block stands is known only after layout, so the scrolling to it waits for the
    // callback.
    if (state_.take_wanted(node))
      box.on_layout([](const Bounds& bounds, Window& window) { window.reveal(bounds); });
    // Kinds with children call blocks() again with an id below their own, which keeps ids apart at
    // any depth.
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
      // An item draws nothing by itself: list() goes through the items and draws their children
      // beside the marker.
      case Kind::ListItem:
        return {};
      case Kind::Custom:
        return box.child(custom(node, id));
      case Kind::CodeBlock:
        return box.child(code(node, id));
      case Kind::Table:
        return box.child(table(node, id));
      case Kind::ThematicBreak:
        // Replaces the gap set above with space of its own: at size 16 there are 13.6 above and
        // 25.6 below. heading() counts on the 1.6 here when a rule stands before it, so change
        // both together.
        return box.padding(before ? size_ * 0.85f : 0, 0)
            .padding_bottom(is_last ? 0 : 1.6f * size_)
            .child(div().width(full()).height(1).background(border()));
    }
    return {};
  }

  // Ids come from the position among the siblings, so text added at the end leaves the ids of
  // earlier blocks as they are.
  Element blocks(const Blocks& all, const ElementId& id) const {
    auto inside = div().width(full());
    for (size_t i = 0; i < all.size(); ++i)
      inside.child(block(all[i], i > 0 ? &all[i - 1] : nullptr, i + 1 == all.size(),
                         id.child(SharedString(std::to_string(i)))));
    return inside;
  }

 private:
  static const theme::Theme& theme() { return theme::Theme::current(); }
  // A colour set by the owner wins, then a faded text colour on a foreign ground, and the theme
  // comes last. A part of 1, as for links, means the full text colour.
  Hsla color_of(const std::optional<Hsla>& own, const Hsla& of_theme, float part_of_text) const {
    return own ? *own : is_on_other_ground_ ? text_color_.faded(part_of_text) : of_theme;
  }
  Hsla muted() const { return color_of(view_.looks.muted, theme().muted_foreground, 0.7f); }
  Hsla border() const { return color_of(view_.looks.border, theme().border, 0.2f); }
  Hsla link_color() const { return color_of(view_.looks.link, theme().link, 1); }
  Hsla code_ground() const { return color_of(view_.looks.code_background, theme().border, 0.12f); }

  /// What all texts of the view have in common.
  SelectableText selectable(ElementId id, SharedString text, uint64_t passage) const {
    SelectableText made{.id = std::move(id),
                        .text = std::move(text),
                        .passage = passage,
                        .selectable = view_.selectable};
    // The callback shares ownership of the list, since it runs at layout, when the renderer may be
    // gone. `lines` has to be set before any text is made, or the text reports nothing.
    if (lines)
      made.on_layout = [all = lines](const Bounds& bounds, const auto& place) {
        all->push_back({bounds, place});
      };
    return made;
  }

  /// A text between blocks: words, links and pictures.
  struct Line {
    InlineItem words;
    std::vector<Highlight> looks = {};
    std::vector<text_selection::Link> links = {};
    uint64_t passage = 0;
  };

  // Without a handler no link is followed, so its words look like the rest. A resolver can also
  // refuse a single link by returning nothing, with the same effect.
  std::optional<LinkTarget> target_of(const LinkTarget& link) const {
    if (!view_.on_link) return std::nullopt;
    return view_.resolve_link ? view_.resolve_link(link) : link;
  }

  Line line_of(const InlineContent& content) const {
    // The passage is looked up by the address of the content, so callers pass on the reference
    // into the state's blocks and never a copy.
    Line line{.words = as_words(content), .passage = state_.passage_of(&content)};
    for (const TextMark& mark : line.words.marks) {
      Highlight look{.start = mark.start, .end = mark.end};
      if (mark.bold) look.weight = 700;
      if (mark.italic) look.slant = FontSlant::Italic;
      if (mark.strikethrough) look.strikethrough = Strikethrough();
      if (mark.underline) look.underline = Underline();
      if (mark.code) {
        look.family = theme().mono_font_family;
        look.scale = kCodeScale;
        look.background = code_ground();
      }
      if (mark.highlight) mark_with(look, *mark.highlight);
      // Comes after code and highlight on purpose: a link inside a marker keeps the marker's
      // background but takes the link colour.
      if (auto target = mark.link ? target_of(*mark.link) : std::nullopt) {
        look.color = link_color();
        look.underline = Underline{.color = link_color().with_alpha(0.4f)};
        line.links.push_back({mark.start, mark.end, target->url, target->title});
      }
      line.looks.push_back(std::move(look));
    }
    // Both count in bytes of the joined words, as the marks do, and are added behind the looks of
    // the marks.
    add_marked(line.passage, line.looks);
    add_fades(line.passage, line.words.text.size(), line.looks);
    return line;
  }

  /// What can be read on a marker, whatever the theme.
  static void mark_with(Highlight& look, const Hsla& color) {
    look.background = color;
    // A transparent mark covers nothing, so the text keeps the colour it had.
    if (color.is_transparent()) return;
    // The mark may let the theme's background through, so the blend of both is judged. Black has
    // the better contrast where the square of `light` exceeds 1.05 * 0.05. Luminance 0.5 gives
    // 0.55 squared, 0.3025, and black text; 0.1 gives 0.0225 and white.
    float light = luminance(blend(theme().background, color)) + 0.05f;
    look.color = light * light > 0.0525f ? black() : white();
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
    for (const auto& fade : *fades) {
      // A fade takes 0.28 seconds: after 0.07 `done` is 0.25. The clamp holds it at 0 before the
      // beginning and at 1 when a frame comes late.
      float done =
          std::clamp(std::chrono::duration<float>(now_ - fade.begins).count() / 0.28f, 0.f, 1.f);
      // The end is cut to the length of the text, as a fade may reach further than the words that
      // are there now.
      looks.push_back(
          {.start = fade.start, .end = std::min(fade.end, length), .fade_out = 1 - ease_out(done)});
    }
  }

  // Plain text goes out as one selectable text. With pictures or drawn links an InlineFlow does
  // the placing and drawing, while the selectable text still holds all the words, their looks and
  // links.
  Element words(const InlineContent& content, const ElementId& id) const {
    Line line = line_of(content);
    SelectableText text = selectable(id.child("0"), line.words.text, line.passage);
    text.looks = std::move(line.looks);
    text.links = std::move(line.links);
    text.on_link = view_.on_link;
    text.link_hover = view_.looks.link_hover;
    text.link_tip = view_.link_tip;
    if (InlineFlow flow = flow_of(content, line.words.text); !flow.parts.empty()) {
      text.place = flow.place;
      // The flow is captured by value, and each call replaces its looks before a copy goes out. So
      // it can be drawn again with other looks.
      text.draw = [flow](std::vector<Highlight> looks) mutable -> Element {
        flow.looks = std::move(looks);
        return flow;
      };
    }
    return text;
  }

  /// Empty if there is only text to show: that is laid out as a whole.
  InlineFlow flow_of(const InlineContent& content, const SharedString& all) const {
    // `all` must be the words of the items joined in order, because `at` is an offset into it.
    // Each stretch becomes exactly one part, which keeps the offsets of parts and text equal.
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
        // If there is no picture to be had, `at` stays put and the words of the item are added as
        // text below.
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
          // Skips a link that begins before the end of the one drawn last, or its words would show
          // twice. For an item at 10 with "see the docs now" and a link at 8 to 12, the parts are
          // "see the ", the drawn "docs" up to 22, and " now".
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
    // Text alone needs no flow, and an empty one tells words() and widths_of() to take the plain
    // way.
    if (!has_more) flow.parts.clear();
    return flow;
  }

  float heading_size(int level) const {
    constexpr float factors[] = {1.8f, 1.3333334f, 1.1333333f, 1, 0.93333334f, 0.8666667f};
    // Levels outside 1 to 6 count as the nearest one, so the index stays inside the table. At size
    // 15 a level 2 heading is 20 high.
    return size_ * factors[std::clamp(level, 1, 6) - 1];
  }

  Element heading(const Node& node, const Node* before, bool is_last, const ElementId& id) const {
    float size = heading_size(node.level), above = 0;
    // `room` is the whole distance wanted to the block before, which has already left some space
    // below itself. Only the rest is added: at size 15, level 2 wants 32; after a rule, which
    // leaves 24, that makes 8. Two headings in a row stay close together instead.
    float room = size * (node.level == 1 ? 1.1f : node.level == 2 ? 1.6f : 1.4f);
    if (before && before->kind == Kind::Heading)
      above = size * 0.25f;
    else if (before)
      above = std::max(
          0.f, room - (before->kind == Kind::ThematicBreak ? 1.6f : view_.looks.gap) * size_);
    // Put back below, so that a muted level 6 does not dim the headings that follow.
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
    // Runs last, so what the owner sets on the box comes after the settings made here.
    if (view_.looks.heading) view_.looks.heading(box, node.level);
    return box;
  }

  Element quotation(const Node& node, const ElementId& id) const {
    // Headings set their colour themselves and would not take over the muted one from the box, so
    // it is passed on in `color_` while the children are made.
    Hsla around = std::exchange(color_, muted());
    auto box =
        div().padding_left(size_).border_left(2).border_color(border()).text_color(muted()).child(
            blocks(node.children, id));
    color_ = around;
    return box;
  }

  Element custom(const Node& node, const ElementId& id) const {
    // An owner who draws nothing for this node returns an empty element, and its text is then
    // shown as it is, still selectable.
    if (view_.custom)
      if (Element drawn = view_.custom(node)) return drawn;
    return selectable(id.child("text"), node.code, state_.passage_of(&node.code));
  }

  Element list(const Node& node, const ElementId& id) const {
    auto rows = column().gap(size_ * 0.25f);
    uint32_t number = node.first_number;
    for (size_t i = 0; i < node.children.size(); ++i) {
      const Node& item = node.children[i];
      ElementId item_id = id.child(SharedString(std::to_string(i)));
      Element marker = SharedString(node.is_ordered ? fmt::format("{}.", number) : "•");
      // Stops at the largest number instead of starting again at 0.
      if (number < UINT32_MAX) ++number;
      // The box takes the place of the number, but the item still counts: a list from 3 with a
      // task second shows "3.", a box and "5.".
      if (item.checked) marker = task(item, item_id.child("task-toggle"));
      rows.child(row()
                     .align_items(Align::Start)
                     .child(div().no_shrink().min_width(size_ * 1.6f).child(marker))
                     .child(div().flex().min_width(0).child(blocks(item.children, item_id))));
    }
    return rows;
  }

  Element task(const Node& item, ElementId id) const {
    // `checked` must have a value, which list() makes sure of.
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
    // A click only reports the wanted state and the place of the box. The tick changes when the
    // owner brings a new text.
    if (view_.on_task && item.box)
      box.focusable().on_click(
          [f = view_.on_task, is_done, place = *item.box] { f(!is_done, place); });
    return box;
  }

  Element code(const Node& node, const ElementId& id) const {
    uint64_t passage = state_.passage_of(&node.code);
    SelectableText text = selectable(id.child("code"), node.code, passage);
    // Words whose kind has no style in the theme stay in the colour of the text around them.
    for (const input::CodeWord& word : state_.words_of(node))
      if (auto look = theme::syntax_style(word.kind)) {
        look->start = word.start, look->end = word.end;
        text.looks.push_back(std::move(*look));
      }
    add_marked(passage, text.looks);
    add_fades(passage, node.code.size(), text.looks);
    const bool names_language = view_.shows_language && !node.name.empty();
    const bool has_corner = names_language || view_.code_actions;
    auto frame = column().width(full()).radius(theme().radius).border(1).border_color(border());
    if (has_corner) {
      // A line of its own: long lines of code would go on below it.
      auto corner = row().justify(Justify::End).padding_top(7).padding_x(12).gap(8);
      if (names_language)
        corner.child(div().text(size_ * 0.8f, size_).text_color(muted()).child(node.name));
      if (view_.code_actions) corner.child(view_.code_actions(node));
      frame.child(corner);
    }
    // Lines of code are not wrapped, so they scroll sideways inside the frame, and the corner
    // above stays where it is.
    return frame.child(div()
                           .id(id.child("codeblock-scroll"))
                           .width(full())
                           .scroll_x()
                           .padding(10, 14)
                           .padding_top(has_corner ? 4 : 10)
                           .text(size_ * 0.9f, size_ * 1.4f)
                           .font_family(theme().mono_font_family)
                           .no_wrap()
                           .child(std::move(text)));
  }

  /// Each column is as wide as its text, and gives way down to its longest word.
  struct Column {
    // The starting values are also the lower limit, so an empty column is still 48 wide.
    float width = 48, least = 48;
  };
  // Rows may differ in length, and the longest one sets the number of columns. The result is empty
  // if no row has a cell.
  std::vector<Column> columns_of(const Node& table, float size) const {
    // The padding covers the 12 on each side in cell() and 1 to spare. The other limit keeps one
    // endless word from claiming the table.
    constexpr float kPadding = 25, kLongest = 240;
    size_t count = 0;
    for (const auto& row : table.rows) count = std::max(count, row.size());
    std::vector<Column> columns(count);
    for (size_t i = 0; i < table.rows.size(); ++i)
      for (size_t column = 0; column < table.rows[i].size(); ++column) {
        // The first row is measured at 600, the weight that table() draws it with. The two must
        // agree, or headers wrap too early.
        auto [width, least] = widths_of(table.rows[i][column], size, i == 0 ? 600 : 400);
        Column& it = columns[column];
        // A cell 400.2 wide with a longest word of 300 gives a width of 401 + 25 = 426, and a
        // least width of 240 + 25 = 265.
        it.width = std::max(it.width, std::ceil(width) + kPadding);
        it.least = std::max(it.least, std::min(std::ceil(least), kLongest) + kPadding);
      }
    return columns;
  }
  /// In one line, and as narrow as it gets.
  std::pair<float, float> widths_of(const InlineContent& cell, float size, float weight) const {
    // Measured with the same looks that words() will draw, since bold, code and its scale change
    // the width.
    Line line = line_of(cell);
    if (InlineFlow flow = flow_of(cell, line.words.text); !flow.parts.empty()) {
      flow.looks = std::move(line.looks);
      auto width = [&](AvailableSpace room) {
        // Lays out a copy of the flow by itself, once with all the room it likes and once with as
        // little as it can take.
        return Element(flow).layout_as_root({room, AvailableSpace::max_content()}, window_).width;
      };
      return {width(AvailableSpace::max_content()), width(AvailableSpace::min_content())};
    }
    TextRun run = window_.text_style().run(line.words.text.size());
    run.font.weight = weight;
    auto& system = app().text_system();
    auto runs = merge_highlights(run.length, run, line.looks);
    auto layout = system.layout(line.words.text, size, runs, {});
    return {layout->size().width, system.longest_word(*layout)};
  }

  Element cell(const Node& table, size_t row, size_t column, const Column& width,
               const ElementId& id) const {
    // Columns without an alignment of their own begin at the left.
    ColumnAlign align = column < table.aligns.size() ? table.aligns[column] : ColumnAlign::None;
    // Written with its namespace because the parameter `column` hides the function. Basis, growth
    // and minimum are the same in each row, which is what lines the cells up. Widths of 100 and
    // 300 in a room of 600 share the 200 left over as 50 and 150.
    auto box = framework::column()
                   .basis(width.width)
                   .grow(width.width)
                   .min_width(width.least)
                   .clip()
                   .padding(7, 12)
                   .align_items(align == ColumnAlign::Center  ? Align::Center
                                : align == ColumnAlign::Right ? Align::End
                                                              : Align::Start);
    // A short row still gets its empty boxes, or its cells would spread out and no longer stand
    // under the headers.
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
    // Below the sum of the least widths the rows stop shrinking, and the box around them scrolls
    // sideways.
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
    // Placed in the frame and not in the scrolling box, so the actions stay in the corner while
    // the table moves.
    if (view_.table_actions)
      frame.child(div().absolute().top(4).right(4).child(view_.table_actions(node)));
    return frame;
  }

  static constexpr float kCodeScale = 0.875f;

  // Held by reference: a renderer must not outlive the call that made it, and callbacks take
  // copies of what they need.
  const TextView& view_;
  const TextViewState& state_;
  Window& window_;
  float size_;
  Hsla text_color_;
  // Mutable because const methods change it while they build children; each puts the old value
  // back before it returns.
  mutable Hsla color_;  ///< of the text that is being made
  bool is_on_other_ground_ = false;
  Instant now_;
};

}  // namespace

Element TextView::render(Window& window) const {
  // Without a state from the owner, one is kept under the id of the view, so the id has to stay
  // the same between frames.
  auto state = this->state ? this->state : window.keyed_entity<TextViewState>(id.child("state"));
  // The text goes in before the fades are asked for, so that words new in this frame are counted.
  // While any fade is running, another frame is requested.
  bool is_fading = state.update([&](TextViewState& it) {
    it.set_text(text, format == Format::Html, options, fades_in);
    return it.fade(window.frame_time());
  });
  if (is_fading) window.request_animation_frame();

  auto area = div().width(full()).relative();
  if (scrolls) {
    // A copy of the view goes into the list, which makes blocks later in this frame.
    auto build = [view = *this, state](size_t index, Window& it) -> Element {
      // Blocks are read from the state at the time of the call, and the index belongs to that
      // state. The renderer is new for each block, as the window's style is read when it is made.
      const Blocks& all = state->blocks();
      Element block = Renderer(view, state.read(), it)
                          .block(all[index], index > 0 ? &all[index - 1] : nullptr,
                                 index + 1 == all.size(), {"block", index});
      return div().width(full()).on_layout(text_selection::ground).child(block);
    };
    // One handle serves the bounce and the scrollbar, so both follow the same position in the
    // list.
    ScrollHandle scroll(state->list());
    area.height(full())
        .child(scroll_bounce::ScrollBounce{.id = "bounce",
                                           .scroll = scroll,
                                           .content = framework::list(state->list(), build).fill(),
                                           .style = style().fill()})
        .child(scrollbar::Scrollbar{.id = "scrollbar", .scroll = scroll});
  } else {
    Renderer renderer(*this, state.read(), window);
    // Has to come before the blocks are made, since each text looks for the list only then. The
    // entries arrive later, at layout.
    if (max_lines > 0) renderer.lines = std::make_shared<std::vector<PlacedLines>>();
    Element blocks = renderer.blocks(state->blocks(), "blocks");
    if (max_lines > 0) {
      auto scroll =
          window.with_state<ScrollHandle>(id.child("scroll"), [](auto& it) { return it; });
      float line = std::round(window.text_style().line_height);
      // `max_lines` counts only in a view that does not scroll as a list. A line height of 22.4
      // rounds to 22, so 5 lines allow 110.
      area.max_height(line * static_cast<float>(max_lines)).scroll_y().track_scroll(scroll);
      blocks = whole_lines(std::move(blocks), scroll, renderer.lines);
    }
    area.child(std::move(blocks));
  }
  if (!selectable) return area.id(id);
  return text_selection::together(id, area, state->passages(), state->version());
}

}  // namespace ui_base::text
