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
  for (int i = 0; i < 10'000; ++i) tags += "<div>";
  read_html(tags + "x");
}

TEST(Markdown, KnowsWhereThingsStand) {
  std::string text = "first\n\n- [ ] task\n\nlast";
  Blocks blocks = read_markdown(text, {}, 100);
  ASSERT_EQ(blocks.size(), 3u);
  EXPECT_EQ(blocks[2].source, (SourceRange{119, 123}));
  EXPECT_EQ(blocks[1].children[0].box, (SourceRange{109, 112}));
}

TEST(Markdown, TagsAndNotes) {
  Blocks blocks = read_markdown("a <b>bold</b> and <mark>marked</mark><br>next");
  const InlineItem& item = blocks.at(0).content.at(0);
  EXPECT_EQ(item.text, "a bold and marked\nnext");
  ASSERT_EQ(item.marks.size(), 2u);
  EXPECT_TRUE(item.marks[0].bold);
  EXPECT_EQ(item.marks[1].highlight, kMarker);

  Blocks notes = read_markdown("> [!note]\n> Careful.", {.elements = {"NOTE"}});
  EXPECT_EQ(notes.at(0).kind, Kind::Element);
  EXPECT_EQ(plain_text(notes[0]), "Careful.\n");
  EXPECT_EQ(read_markdown("> [!note]\n> Careful.").at(0).kind, Kind::BlockQuote);
}

TEST(Html, BecomesBlocks) {
  Blocks blocks = read_html(
      "<style>p{}</style>loose <h2>Title</h2><ul><li>one<li>two</ul>"
      "<pre><code class='x language-toml'>a = 1\n</code></pre>"
      "<table><thead><tr><th>A</th></tr></thead><tr><td> b  c </td></tr></table>");
  std::vector<Kind> kinds;
  for (const Node& node : blocks) kinds.push_back(node.kind);
  EXPECT_THAT(kinds, testing::ElementsAre(Kind::Paragraph, Kind::Heading, Kind::List,
                                          Kind::CodeBlock, Kind::Table));
  EXPECT_EQ(plain_text(blocks[0]), "loose\n");
  EXPECT_EQ(blocks[3].name, "toml");
  EXPECT_EQ(blocks[3].code, "a = 1");
  EXPECT_EQ(plain_text(blocks[4]), "A\nb c\n");
  std::string deep;
  for (int i = 0; i < 5'000; ++i) deep += "<div>";
  EXPECT_TRUE(read_html(deep + "x").empty());
}

class TextViewTest : public testing::Test {
 protected:
  struct Page : View {
    TextView view{.id = "answer"};
    Element render(Window&) override { return div().padding(20).child(view); }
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
  EXPECT_EQ(desktop.clipboard(), "milk\n\ntea");
}

}  // namespace
