#include "framework/layout.h"

#include <fmt/format.h>
#include <gtest/gtest.h>

#include <algorithm>

namespace framework {
namespace {

/// A tree of boxes; `words` are the widths of the words of a text, 10 high.
struct Tree {
  StyleBuilder style;
  std::vector<Tree> children;
  std::vector<float> words;
};
Tree box(StyleBuilder style, std::vector<Tree> children = {}) {
  return {style, std::move(children), {}};
}
Tree words(std::vector<float> widths, StyleBuilder style = {}) {
  return {style, {}, std::move(widths)};
}

Size wrap(const std::vector<float>& words, float room) {
  Size size{0, 10};
  float x = 0;
  for (float word : words) {
    if (x > 0 && x + word > room) x = 0, size.height += 10;
    x += word;
    size.width = std::max(size.width, x);
  }
  return size;
}

LayoutId add(LayoutTree& layout, const Tree& tree, std::vector<LayoutId>& all) {
  size_t place = all.size();
  all.emplace_back();
  std::vector<LayoutId> children;
  for (const Tree& child : tree.children) children.push_back(add(layout, child, all));
  if (tree.words.empty()) return all[place] = layout.add(tree.style, children, 16);
  auto measure = [&tree](std::optional<float> width, std::optional<float>, AvailableSize room) {
    bool narrow = room.width.kind == AvailableSpace::Kind::MinContent;
    return wrap(tree.words, width.value_or(room.width.definite().value_or(narrow ? 0 : 1e9f)));
  };
  return all[place] = layout.add_measured(tree.style, measure, 16, 8);
}

/// "x,y width*height" of all boxes but the root, as the tree is written.
std::string places(const Tree& tree) {
  LayoutTree layout;
  std::vector<LayoutId> all;
  LayoutId root = add(layout, tree, all);
  layout.compute(root, {300, AvailableSpace::max_content()});
  std::string text;
  for (LayoutId id : all) {
    if (id.index == root.index) continue;
    Bounds b = layout.bounds_in_root(id);
    text += fmt::format("{}{:g},{:g} {:g}*{:g}", text.empty() ? "" : "  ", b.left(), b.top(),
                        b.size.width, b.size.height);
  }
  return text;
}

// The expected places are those of a browser.
TEST(Layout, PlacesBoxesAsCssDoes) {
  auto row = [] { return style().flex_row().width(100).height(40); };
  auto column = [] { return style().flex_column().width(100).height(100); };
  Tree small = box(style().size(20, 10)), fill = box(style().grow());
  struct {
    const char* what;
    Tree tree;
    const char* places;
  } cases[] = {
      {"blocks stack and are as wide as their parent",
       box(style().width(100).padding(5), {words({30, 30, 30, 30}), box(style().height(10).margin(4))}),
       "5,5 90*20  9,29 82*10"},
      {"growing shares the rest by factor",
       box(row(), {small, fill, box(style().grow(3))}), "0,0 20*10  20,0 20*40  40,0 60*40"},
      {"text in a row wraps, but not inside its words",
       box(row(), {words({40, 50}), words({60})}), "0,0 50*40  50,0 60*40"},
      {"clipping lets an item get smaller than its content",
       box(row(), {words({80}, style().clip()), box(style().width(60).no_shrink())}),
       "0,0 40*40  40,0 60*40"},
      {"flex() ignores the content while there is room",
       box(row(), {words({10}, style().flex()), words({30}, style().flex())}),
       "0,0 50*40  50,0 50*40"},
      {"lines wrap and share the height",
       box(row().wrap().gap(5), {box(style().width(60)), box(style().width(60))}),
       "0,0 60*17.5  0,22.5 60*17.5"},
      {"space between, centred", box(row().justify(Justify::SpaceBetween).align_items(Align::Center),
                                     {small, small, small}),
       "0,15 20*10  40,15 20*10  80,15 20*10"},
      {"reversed", box(row().direction(Direction::RowReverse), {small, fill}),
       "80,0 20*10  0,0 80*40"},
      {"baselines meet", box(row().align_items(Align::Baseline), {words({10}, style().padding_top(7)), words({10})}),
       "0,0 10*17  10,7 10*10"},
      {"automatic margins take the free room",
       box(row(), {small, box(style().size(20, 10).margin_left(automatic()))}),
       "0,0 20*10  80,0 20*10"},
      {"a column gives its text the width, and the rest to who grows",
       box(column(), {words({60, 60}), fill}), "0,0 100*20  0,20 100*80"},
      {"percentages of a stretched item",
       box(row(), {box(style().width(percent(50)), {box(style().size(full(), percent(25)))})}),
       "0,0 50*40  0,0 50*10"},
      {"insets count from the padding box",
       box(row().border(2).padding(10), {box(style().absolute().inset(0)),
                                         box(style().absolute().size(10).right(5).bottom(percent(50)))}),
       "2,2 96*36  83,10 10*10"},
      {"an absolute box without insets stands as the only child would",
       box(row().center(), {small, box(style().absolute().size(10))}), "40,15 20*10  45,15 10*10"},
      {"equal columns, rows as high as their highest cell",
       box(style().grid(2).width(100).gap(10), {small, words({30, 30}), words({10})}),
       "0,0 20*10  55,0 45*20  0,30 45*10"},
      {"a ratio gives the missing side",
       box(row().align_items(Align::Start), {box(style().width(50).aspect_ratio(2.5))}), "0,0 50*20"},
      {"what is not displayed takes no gap",
       box(row().gap(10), {small, [] {
                             Tree none = box(style().size(50));
                             none.style.style_ref().display = Display::None;
                             return none;
                           }(),
                           small}),
       "0,0 20*10  0,0 0*0  30,0 20*10"},
  };
  for (const auto& test : cases) EXPECT_EQ(places(test.tree), test.places) << test.what;
}

TEST(Layout, MeasuresInsideMeasuring) {
  LayoutTree layout;
  // The tooltip is laid out while the text that it belongs to is being measured.
  LayoutId outer = layout.add_measured(
      Style(),
      [&](std::optional<float>, std::optional<float>, AvailableSize) {
        std::vector<LayoutId> many;
        for (int i = 0; i < 1000; ++i) many.push_back(layout.add(style().size(3, 2), {}, 16));
        LayoutId inner = layout.add(style().flex_column(), many, 16);
        layout.compute(inner, {AvailableSpace::max_content(), AvailableSpace::max_content()});
        return layout.bounds(inner).size;
      },
      16);
  LayoutId root = layout.add(style().flex_row(), {&outer, 1}, 16);
  layout.compute(root, {100, 100});
  EXPECT_EQ(layout.bounds(outer).size, (Size{3, 2000}));
}

TEST(Layout, KnowsHowFarContentReaches) {
  LayoutTree layout;
  LayoutId deep = layout.add(style().size(30, 400), {}, 16);
  LayoutId child = layout.add(style().size(50, 60).no_shrink(), {&deep, 1}, 16);
  LayoutId root = layout.add(style().flex_column().size(80).padding(10).overflow(Overflow::Scroll),
                             {&child, 1}, 16);
  layout.compute(root, {100, 100});
  EXPECT_EQ(layout.content_size(root), (Size{80, 410}));
}

}  // namespace
}  // namespace framework
