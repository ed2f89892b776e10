#include <gmock/gmock.h>

#include "framework/testing.h"
#include "ui_base/init.h"
#include "ui_base/root.h"
#include "ui_base/text/text_view.h"

namespace {

using namespace framework;
using namespace ui_base::text;
using Kind = Node::Kind;

TEST(Markdown, IsReadAndWrittenAgain) {
  for (const char* text : {
           "# Title\n\nSome *words*, **bold _and_ more** and `code`.\n",
           "- one\n- [x] done\n  - inner\n- [ ] open\n",
           "9. nine\n10. ten\n",
           "> quoted\n> lines\n",
           "```cpp\nint a;\n```\n",
           "| a | b |\n| :-- | --: |\n| 1 \\| 2 | ~~x~~ |\n",
           "[link](https://example.org \"Title\") ![picture](a.png)\n",
           "one\n\n---\n\ntwo\n",
       }) {
    Blocks blocks = read_markdown(text);
    std::string written = to_markdown(blocks);
    EXPECT_EQ(to_markdown(read_markdown(written)), written) << text;
  }
  EXPECT_EQ(to_markdown(read_markdown("**a *b***")), "**a *b***\n");
  EXPECT_EQ(to_markdown(read_markdown("9. a\n1. b")), "9. a\n10. b\n");
}

TEST(Markdown, NestsNoDeeperThanAnybodyWrites) {
  std::string deep(20'000, '>');
  EXPECT_LT(to_markdown(read_markdown(deep + " x")).size(), 20'000u);
  std::string tags;
  for (int i = 0; i < 100'000; ++i) tags += "<div>";
  read_html(tags + "x");
  // Between words, too; many that nobody closes take no time.
  std::string left_open, open, close;
  for (int i = 0; i < 50'000; ++i) left_open += "<i>", open += "<b>", close += "</b>";
  read_markdown("a " + left_open + open + "x" + close);
}

TEST(Markdown, KnowsWhereThingsStand) {
  std::string text = "first\n\n- [ ] task\n\nlast";
  Blocks blocks = read_markdown(text, {}, 100);
  ASSERT_EQ(blocks.size(), 3u);
  EXPECT_EQ(blocks[2].source, (SourceRange{119, 123}));
  EXPECT_EQ(blocks[1].children[0].box, (SourceRange{109, 112}));
}

TEST(Markdown, LinesFormulasAndFacts) {
  auto text = [](std::string_view markdown) { return plain_text(read_markdown(markdown).at(0)); };
  EXPECT_EQ(text("two  words\nand more"), "two words and more\n");
  EXPECT_EQ(text("日本\n語 and\n語"), "日本語 and 語\n");

  Blocks formula = read_markdown("a\n\n$$\nx = 1\n\n- y\n$$\n\nb");
  ASSERT_EQ(formula.size(), 3u);
  EXPECT_EQ(formula[1].kind, Kind::CodeBlock);
  EXPECT_EQ(formula[1].code, "x = 1\n\n- y");
  EXPECT_EQ(formula[1].name, "");
  EXPECT_EQ(formula[2].source, (SourceRange{21, 22}));
  EXPECT_EQ(text("    $$\n    x\n    $$"), "$$\nx\n$$\n") << "that is code already";
  EXPECT_EQ(text("2. - a\n\n     $$\n     x\n     $$"), "a\nx\n");
  EXPECT_EQ(read_markdown("from $$ 5 to $$ 6").at(0).kind, Kind::Paragraph);

  // Between words they stay as they are written, which two prices do not.
  EXPECT_EQ(text("for $\\{x_1\\}$ and \\{y\\}"), "for $\\{x_1\\}$ and {y}\n");
  EXPECT_EQ(text("$5 and *now* $6"), "$5 and now $6\n");

  Blocks facts = read_markdown("---\ntitle: x\n---\n# Text", {.front_matter = true});
  ASSERT_EQ(facts.size(), 2u);
  EXPECT_EQ(facts[0].name, "yml");
  EXPECT_EQ(facts[0].code, "title: x");
  EXPECT_EQ(facts[1].source->start, 17u);

  Blocks nested = read_markdown("2. - [x] done\n   - [ ] open");
  const Node& list = nested.at(0).children.at(0).children.at(0);
  EXPECT_EQ(list.children.at(0).checked, true);
  EXPECT_EQ(list.children.at(0).box, (SourceRange{5, 8}));
  EXPECT_EQ(plain_text(list), "done\nopen\n");
}

TEST(Markdown, OwnersMakeBlocksOfTheirOwn) {
  auto read = [](const MarkdownBlock& block) -> std::optional<CustomBlock> {
    if (block.info != "chart") return std::nullopt;
    return CustomBlock{.name = "chart", .text = SharedString(block.source.substr(9, 3))};
  };
  Blocks blocks =
      read_markdown("> ```chart\n> 1,2\n> ```", {.custom = std::make_shared<CustomReader>(read)});
  const Node& chart = blocks.at(0).children.at(0);
  EXPECT_EQ(chart.kind, Kind::Custom);
  EXPECT_EQ(chart.name, "chart");
}

TEST(Markdown, TagsAndNotes) {
  Blocks blocks = read_markdown("a <b>bold</b> and <mark>marked</mark><br>next");
  const InlineItem& item = blocks.at(0).content.at(0);
  EXPECT_EQ(item.text, "a bold and marked\nnext");
  ASSERT_EQ(item.marks.size(), 2u);
  EXPECT_TRUE(item.marks[0].bold);
  EXPECT_EQ(item.marks[1].highlight, kMarker);
  EXPECT_EQ(to_markdown(read_markdown("<mark>a **b**</mark> c")), "==a **b**== c\n");

  Blocks mdx = read_markdown(
      "<Note kind=\"x\">Read *this*</Note>\n\n{a * b * c}\n\nUp {a*b*c} <b>x</b>", {.mdx = true});
  ASSERT_EQ(mdx.size(), 3u);
  EXPECT_EQ(to_markdown(mdx), "Read *this*\n\n```mdx\na * b * c\n```\n\nUp a*b*c \n");

  Blocks notes = read_markdown("> [!note]\n> Careful.", {.elements = {"NOTE"}});
  EXPECT_EQ(notes.at(0).kind, Kind::Element);
  EXPECT_EQ(plain_text(notes[0]), "Careful.\n");
  EXPECT_EQ(read_markdown("> [!note]\n> Careful.").at(0).kind, Kind::BlockQuote);
}

TEST(Html, BecomesBlocks) {
  Blocks blocks = read_html(
      "<style>p{}</style>loose <h2>Title</h2><ul><li>one<li>two</ul>"
      "<pre><code class='x language-toml'>a = 1\n</code></pre>"
      "<table><thead><tr><th>A</th></tr></thead><tr><td> b  c </td></tr>"
      "<tr><td><p>d</p> <p><b>e</b></p></td></tr></table>");
  std::vector<Kind> kinds;
  for (const Node& node : blocks) kinds.push_back(node.kind);
  EXPECT_THAT(kinds, testing::ElementsAre(Kind::Paragraph, Kind::Heading, Kind::List,
                                          Kind::CodeBlock, Kind::Table));
  EXPECT_EQ(plain_text(blocks[0]), "loose\n");
  EXPECT_EQ(blocks[3].name, "toml");
  EXPECT_EQ(blocks[3].code, "a = 1");
  EXPECT_EQ(plain_text(blocks[4]), "A\nb c\nd\ne\n");
  std::string deep;
  for (int i = 0; i < 5'000; ++i) deep += "<div>";
  EXPECT_TRUE(read_html(deep + "x").empty());
}

class TextViewTest : public testing::Test {
 protected:
  struct Page : View {
    TextView view{.id = "answer"};
    Element render(Window&) override { return div().fill().padding(20).child(view); }
  };
  TextViewTest()
      : window((ui_base::init(), desktop.open([this](Window& it) {
          page = make_entity<Page>();
          return make_entity<ui_base::root::Root>(page, it);
        }))) {}
  void show(std::string text) {
    page.update([&](Page& it) { it.view.text = SharedString(text); });
    window.update([](Window& it) { it.refresh(); });
  }

  TestApp desktop;
  Entity<Page> page;
  TestWindow window;
};

TEST_F(TextViewTest, GrowsWithItsText) {
  show("# Title\n\nfirst wor");
  show("# Title\n\nfirst words\n\n1. item\n2. next");
  EXPECT_THAT(window.text(), testing::HasSubstr("first words"));
  EXPECT_THAT(window.text(), testing::HasSubstr("2. next"));
  std::string longer = "start";
  for (int i = 0; i < 2000; ++i) longer += "\n\nparagraph " + std::to_string(i);
  show(longer);
  desktop.wait_until([&] { return window.text().find("paragraph 1999") != std::string::npos; });
}

TEST_F(TextViewTest, ShowsWhatWasReadWhileMoreComes) {
  auto state = make_entity<TextViewState>();
  std::string text;
  for (int i = 0; i < 2'000; ++i) text += "**some** _words_ and `code`\n";
  desktop.wait_until([&] {
    text += "more ";
    state.update([&](TextViewState& it) { it.set_text(SharedString(text), false, {}, false); });
    return !state->blocks().empty();
  });
  desktop.wait_until([&] { return plain_text(state->blocks().back()).ends_with("more\n"); });
}

TEST_F(TextViewTest, ReadsTheSameInPiecesAsAtOnce) {
  for (std::string text :
       {"a\n\n    code\n\n    more", "  - one\n  - two\n    - inner",
        "[it]: https://a.org\n\nsee [it]", "see [it]\n\nb\n\n[it]: https://a.org",
        "a[^1]\n\n[^1]: note\n\nb", "> a\n\n1. b\n\n   c\n2. d", "a\nb\n===\nc",
        "a\n\nb\nc\n| ---\nd", "| a |\n| - |\n| b |\n\n<div>\n\nc\n\n</div>",
        "```\na\n\nb\n```\nc\n\n$$\na\n\nb\n$$\nc"}) {
    auto state = make_entity<TextViewState>();
    for (size_t end = 1; end <= text.size(); ++end)
      state.update([&](TextViewState& it) {
        it.set_text(SharedString(text.substr(0, end)), false, {}, false);
      });
    EXPECT_EQ(to_markdown(state->blocks()), to_markdown(read_markdown(text))) << text;
  }
}

TEST_F(TextViewTest, TasksAndTextCanBeUsed) {
  std::optional<SourceRange> ticked;
  page.update([&](Page& it) {
    it.view.on_task = [&](bool on, SourceRange box) { ticked = on ? std::optional(box) : ticked; };
  });
  show("- [ ] milk\n- [x] tea");
  window.click("blocks.0.0.task-toggle");
  EXPECT_EQ(ticked, (SourceRange{2, 5}));
  Bounds view = window.bounds("answer");
  window.drag({view.right() - 5, view.top() + 5}, {view.right() - 5, view.bottom() - 5});
  window.press("ctrl-a").press("ctrl-c");
  EXPECT_EQ(desktop.clipboard(), "milk\ntea");
}

/// A view that makes only what is in sight.
class LongTextTest : public TextViewTest {
 protected:
  LongTextTest() {
    page.update([](Page& it) { it.view.scrolls = true; });
    for (int i = 0; i < 200; ++i) text += (i ? "\n\n" : "") + paragraph(i);
    show(text);
    box = window.bounds("answer");
  }
  static std::string paragraph(int number) { return "Paragraph " + std::to_string(number); }
  std::string copied() {
    desktop.set_clipboard("nothing");
    return window.press("ctrl-c"), desktop.clipboard();
  }
  std::string text;
  Bounds box;
};

TEST_F(LongTextTest, CopiesWhatScrolledOutOfSight) {
  window.drag({box.left() + 1, box.top() + 5}, {box.left() + 300, box.top() + 200});
  std::string before = copied();
  EXPECT_THAT(before, testing::StartsWith("Paragraph 0\n\nParagraph 1\n\n"));
  window.wheel("answer", {0, -3000});
  EXPECT_EQ(copied(), before);
  window.press("ctrl-a");
  EXPECT_EQ(copied(), text) << "also what was never in sight";
}

TEST_F(LongTextTest, ADragMayBeginBetweenTexts) {
  for (float y = box.top() + 2; y < box.top() + 40; y += 4) {
    window.drag({box.left() + 1, y}, {box.left() + 300, y + 60});
    EXPECT_NE(copied(), "nothing") << y;
  }
}

TEST_F(LongTextTest, ADragAtTheEdgeScrollsToTheEnd) {
  window.press_at({box.left() + 1, box.top() + 5}).move_to({box.left() + 300, box.bottom() + 30});
  desktop.advance(20s);
  window.release_at({box.left() + 300, box.bottom() + 30});
  EXPECT_EQ(copied(), text);
}

TEST_F(LongTextTest, TheWheelExtendsADrag) {
  window.press_at({box.left() + 1, box.top() + 5}).move_to({box.left() + 300, box.top() + 100});
  std::string before;
  window.update([&](Window& it) { before = ui_base::text_selection::selected_text(it); });
  window.wheel("answer", {0, -3000});
  window.update([&](Window& it) {
    EXPECT_GT(ui_base::text_selection::selected_text(it).size(), 2 * before.size());
  });
}

TEST_F(LongTextTest, ASelectionBelongsToItsText) {
  window.click({box.left() + 1, box.top() + 5}, 2);
  EXPECT_EQ(copied(), "Paragraph");
  show(text + "\n\nMore");
  EXPECT_EQ(copied(), "Paragraph") << "the text goes on";
  show("Paragraph 0 of another text");
  EXPECT_EQ(copied(), "nothing");
}

TEST_F(TextViewTest, CopiesTheSelectedPartAsMarkdown) {
  auto state = make_entity<TextViewState>();
  page.update([&](Page& it) { it.view.state = state; });
  show("# A **bold** title\n\n1. one\n2. two");
  Bounds box = window.bounds("answer");
  window.click({box.left() + 20, box.top() + 10}).press("ctrl-a");
  std::string all;
  window.update([&](Window& it) { all = state->selected_markdown(it); });
  EXPECT_EQ(all, "# A **bold** title\n\n1. one\n2. two\n");
}

TEST_F(TextViewTest, PicturesStandBetweenSelectableWords) {
  std::string followed;
  page.update([&](Page& it) {
    it.view.picture = [](const SharedString&) {
      return Image::create(20, 20, std::vector<uint8_t>(20 * 20 * 4, 255));
    };
    it.view.on_link = [&](const auto& link, Window&) { followed = link.target.str(); };
  });
  show("Press [![Open](a.png)](https://example.org) now");
  Bounds box = window.bounds("answer");
  window.click({box.left() + 5, box.top() + 10}).press("ctrl-a").press("ctrl-c");
  EXPECT_EQ(desktop.clipboard(), "Press Open now");
  window.click({box.left() + 50, box.top() + 10});
  EXPECT_EQ(followed, "https://example.org");
}

TEST_F(TextViewTest, AHeightOfSomeLinesCutsNoneInHalf) {
  page.update([](Page& it) { it.view.max_lines = 2; });
  show("H\n\nH\n\nH");
  Bounds box = window.bounds("answer");
  ImagePtr picture = window.picture();
  auto pixel = [&](int x, int y) {
    return picture->pixels().subspan(static_cast<size_t>((y * 800 + x) * 4), 4);
  };
  int last = 0;  // row with a part of a letter
  for (int y = 0; y < static_cast<int>(box.size.height); ++y)
    for (int x = 20; x < 40; ++x)
      if (!std::ranges::equal(pixel(x, 20 + y), pixel(700, 20 + y))) last = y;
  EXPECT_GT(last, 0);
  EXPECT_LT(last, 18) << "of the second only the upper half would be in view";
}

TEST(MarkedParts, StayWithTheirWords) {
  auto texts = [](std::vector<std::string> all) {
    ui_base::text_selection::Passages passages;
    for (auto& text : all) passages.push_back({passages.size() + 1, SharedString(text)});
    return passages;
  };
  auto before = texts({"one", "some marked words", "three"});
  std::vector<MarkedPart> marked{{.passage = 2, .start = 5, .end = 11}};
  auto place = [&](std::vector<std::string> now) {
    auto kept = carry_over(marked, before, texts(std::move(now)));
    return kept.empty() ? std::pair(uint64_t(0), size_t(0))
                        : std::pair(kept[0].passage, kept[0].start);
  };
  EXPECT_EQ(place({"one", "some marked words", "three", "four"}),
            std::pair(uint64_t(2), size_t(5)));
  EXPECT_EQ(place({"new", "one", "some marked words", "three"}), std::pair(uint64_t(3), size_t(5)));
  EXPECT_EQ(place({"one", "a few marked words", "three"}), std::pair(uint64_t(2), size_t(6)));
  EXPECT_EQ(place({"one", "some marred words", "three"}), std::pair(uint64_t(0), size_t(0)));
}

}  // namespace
