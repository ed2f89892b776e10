#include "ui_base/input/code_editor.h"

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui_component/actions.h"
#include "ui_component/init.h"
#include "ui_component/input/input.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace ui_component::input;
using namespace ui_base::input;

namespace {

struct Page : View {
  explicit Page(Entity<InputBaseState> state) : state(std::move(state)) {}
  Element render(Window&) override {
    return column().height(full()).child(
        Input{.state = state,
              .name = "Source",
              .searchable = true,
              .style = style().height(260).font_family("monospace")});
  }
  Entity<InputBaseState> state;
};

class CodeEditorTest : public testing::Test {
 protected:
  void open(std::string_view text, EditorMode mode = {}) {
    ui_component::init();
    editor = make_entity<CodeEditor>(std::move(mode), text);
    ui_kit::open_window<Page>({.size = {500, 400}},
                              [&](Window&) { return make_entity<Page>(editor); });
    desktop.settle();
    window().update([&](Window& it) { editor.update([&](CodeEditor& e) { e.focus(it); }); });
    desktop.settle();
  }
  TestWindow window() { return desktop.window(); }
  /// The text with | at the caret and at the other end of the selection.
  std::string marked() {
    auto [start, end] = editor->selection();
    std::string result = editor->value();
    if (start != end) result.insert(end, "|");
    return result.insert(start, "|");
  }
  void select(size_t start, size_t end) {
    editor.update([&](CodeEditor& it) { it.select({start, end}); });
  }
  void update(const std::function<void(CodeEditor&)>& f) {
    editor.update(f);
    desktop.settle();
  }

  TestApp desktop;
  Entity<CodeEditor> editor;
};

TEST_F(CodeEditorTest, BracketsCloseThemselvesAndLinesIndent) {
  open("", {.language = "python"});
  window().type("f").type("(").type("\"").type("a").type("\"").type(")");
  EXPECT_EQ(marked(), "f(\"a\")|") << "what closed itself is typed over";
  window().type("'");
  EXPECT_EQ(marked(), "f(\"a\")'|'");
  window().press("backspace");
  EXPECT_EQ(marked(), "f(\"a\")|");
  window().type(":").press("enter").type("x").press("enter");
  EXPECT_EQ(marked(), "f(\"a\"):\n  x\n  |");
  window().type("[").press("enter");
  EXPECT_EQ(marked(), "f(\"a\"):\n  x\n  [\n    |\n  ]");
  window().press("ctrl-z");
  EXPECT_EQ(marked(), "f(\"a\"):\n  x\n  [|]");

  update([](CodeEditor& it) { it.set_value("don"); });
  window().press("ctrl-end").type("'").type("t");
  EXPECT_EQ(marked(), "don't|") << "an apostrophe has no partner";
}

TEST_F(CodeEditorTest, LongerPairsCloseThemselvesToo) {
  add_language("notes", {.auto_close_pairs = {{"/*", "*/"}}});
  open("", {.language = "notes"});
  window().type("/").type("*");
  EXPECT_EQ(marked(), "/*|*/");
  window().type("a").type("*").type("/");
  EXPECT_EQ(marked(), "/*a*/|");
}

TEST_F(CodeEditorTest, FoldsHideLinesAndFollowEdits) {
  open("a\nb:\n  c\n  d\ne");
  using Fold = CodeEditor::FoldRange;
  EXPECT_EQ(editor->foldable_ranges(), (std::vector<Fold>{{1, 4}}));
  update([](CodeEditor& it) { it.set_folded(1, true); });
  window().press("down down");
  EXPECT_EQ(marked(), "a\nb:\n  c\n  d\n|e") << "the caret steps over what is hidden";
  window().press("left");
  EXPECT_EQ(marked(), "a\nb:|\n  c\n  d\ne");
  window().press("right");
  EXPECT_EQ(marked(), "a\nb:\n  c\n  d\n|e");
  EXPECT_TRUE(editor->is_folded(1));
  window().press("ctrl-home enter");
  EXPECT_TRUE(editor->is_folded(2)) << "it moves with its line";
  update([](CodeEditor& it) { it.select({8, 8}); });
  EXPECT_FALSE(editor->is_folded(2)) << "nobody writes in the dark";
}

TEST_F(CodeEditorTest, FindsAndReplaces) {
  open("one two One twone");
  select(0, 3);
  window().press("ctrl-h");
  ASSERT_TRUE(editor->search().open);
  EXPECT_EQ(editor->search().matches.size(), 3u);
  window().press("enter tab").type("1");
  window().click("replace-one");
  EXPECT_EQ(editor->value(), "one two 1 twone");
  window().click("replace-all");
  EXPECT_EQ(editor->value(), "1 two 1 tw1");
  window().press("escape");
  EXPECT_FALSE(editor->search().open);
  window().press("ctrl-z ctrl-z");
  EXPECT_EQ(editor->value(), "one two One twone");

  window().press("ctrl-f");
  update([&](CodeEditor& it) { window().update([&](Window& at) { it.focus(at); }); });
  window().click("replace-mode").type("3").click("replace-one");
  EXPECT_EQ(editor->value(), "3 two One twone") << "the caret goes where something is missing";
}

TEST_F(CodeEditorTest, ReplacingByCommandLeavesTheTextInPlace) {
  std::string lines;
  for (int i = 0; i < 100; ++i) lines += "a line\n";
  open(lines);
  auto send = [&](const auto& action) {
    window().update([&](Window& it) { it.dispatch(action); });
    desktop.settle();
  };
  window().press("ctrl-f").type("line");
  send(::input::ReplaceAll{});
  EXPECT_EQ(editor->value(), lines) << "nobody sees with what";
  window().press("ctrl-h").type("row");
  update([](CodeEditor& it) { it.reveal({500, 500}); });
  send(::input::ReplaceAll{});
  EXPECT_EQ(editor->value().find("line"), std::string::npos);
  EXPECT_TRUE(editor->bounds_of({430, 430}));
}

TEST_F(CodeEditorTest, AddedCaretsComeIntoView) {
  std::string lines;
  for (int i = 0; i < 40; ++i) lines += "a line\n";
  open(lines);
  for (int i = 0; i < 30; ++i) window().press("ctrl-alt-down");
  EXPECT_TRUE(editor->bounds_of({30 * 7, 30 * 7}));
}

TEST_F(CodeEditorTest, StylesFollowTheText) {
  struct Case {
    TextShift edit;
    TextRange before, after;
  };
  // Nothing of a range left: it is empty.
  for (const Case& it : std::vector<Case>{{{10, 10, 3}, {10, 20}, {13, 23}},
                                          {{10, 10, 3}, {5, 15}, {5, 18}},
                                          {{10, 10, 3}, {2, 10}, {2, 10}},
                                          {{10, 20, 0}, {12, 18}, {10, 10}},
                                          {{10, 20, 0}, {15, 30}, {10, 20}},
                                          {{10, 20, 4}, {12, 25}, {10, 19}},
                                          {{10, 20, 4}, {5, 15}, {5, 14}}})
    EXPECT_EQ(it.edit.follow(it.before), it.after) << it.before.start << " " << it.before.end;
  RangeList<StyleDecoration> list({{{20, 30}, {}}, {{0, 100}, {}}, {{5, 6}, {}}});
  auto found_in = [&](TextRange range) {
    std::vector<size_t> found;
    list.for_each_in(range, [&](const StyleDecoration& it) { found.push_back(it.range.start); });
    return found;
  };
  EXPECT_EQ(found_in({25, 26}), (std::vector<size_t>{0, 20}));
  list.follow({10, 10, 200});
  EXPECT_EQ(found_in({225, 226}), (std::vector<size_t>{0, 220}));
  EXPECT_EQ(found_in({295, 400}), (std::vector<size_t>{0}));
}

TEST_F(CodeEditorTest, TokensStayWhole) {
  open("see , which says more");
  const Bounds plain = editor->bounds_of({0, 21}).value();
  int activated = 0;
  auto set = [&](CodeEditor& it) {
    it.set_tokens({{{4, 13}, "page", "12", "Page 12"}});
    it.set_token_presenter(
        {.render = [&](const InlineToken& token, bool) -> Element {
           return editor->value().empty() ? SharedString() : token.label;
         },
         .on_activate = [&](const auto&, const Bounds&, Window&) { ++activated; }});
  };
  update([&](CodeEditor& it) {
    it.set_value("see {page 12}, which says more");
    set(it);
    it.select({13, 13});
  });
  window().press("backspace");
  EXPECT_EQ(editor->bounds_of({0, 21}), plain) << "it leaves no gap";

  update([&](CodeEditor& it) {
    it.set_value("see {page 12} now");
    set(it);
  });
  select(4, 4);
  window().press("right");
  EXPECT_EQ(marked(), "see {page 12}| now");
  window().press("shift-left");
  EXPECT_EQ(marked(), "see |{page 12}| now");
  window().press("home").click(window().find(Role::Button, "Page 12").value().bounds.center());
  EXPECT_EQ(activated, 1);
  window().click(window().find(Role::Button, "Page 12").value().bounds.center(), 2);
  EXPECT_EQ(activated, 2) << "a double click is one";
  window().press("right backspace");
  EXPECT_EQ(marked(), "see | now");
  window().press("ctrl-z");
  ASSERT_EQ(editor->tokens().size(), 1u);
  EXPECT_EQ(editor->tokens()[0].range, (TextRange{4, 13}));
  window().press("ctrl-shift-z");
  EXPECT_TRUE(editor->tokens().empty());
}

Task<std::vector<CompletionItem>> two_words() {
  std::vector<CompletionItem> items(2);
  items[0].label = "print";
  items[1].label = "private";
  co_return items;
}

TEST_F(CodeEditorTest, OffersCompletionsAndTakesTheChosenOne) {
  open("x = ");
  LanguageSupport support;
  support.completions = [](std::string, size_t, std::string) { return two_words(); };
  update([&](CodeEditor& it) { it.set_support(support); });
  window().press("ctrl-end").type("p").type("r");
  desktop.settle();
  ASSERT_EQ(editor->completions().size(), 2u);
  window().press("down enter");
  EXPECT_EQ(marked(), "x = private|");
  EXPECT_TRUE(editor->completions().empty());
  // Offered for one place, they go when the caret does.
  for (const char* keys : {"backspace", "left", "home"}) {
    window().press("ctrl-end").type(" ").type("p");
    desktop.settle();
    ASSERT_FALSE(editor->completions().empty());
    window().press(keys);
    EXPECT_TRUE(editor->completions().empty()) << keys;
  }
}

Task<std::string> rest_of_line() {
  co_return " = 1";
}

TEST_F(CodeEditorTest, TabTakesASuggestionAndEscapeDropsIt) {
  open("");
  LanguageSupport support;
  support.inline_suggestion = [](std::string, size_t) { return rest_of_line(); };
  update([&](CodeEditor& it) { it.set_support(support); });
  auto type = [&](std::string_view text) {
    window().type(text);
    desktop.advance(1s);
  };
  type("a");
  window().press("tab");
  EXPECT_EQ(marked(), "a = 1|");
  type("b");
  window().press("escape tab");
  EXPECT_EQ(marked(), "a = 1b  |");
  type("c");
  window().press("left right tab");
  EXPECT_EQ(marked(), "a = 1b  c  |") << "it belonged to another moment";
  type("d");
  window().press("ctrl-enter tab");
  EXPECT_EQ(marked(), "a = 1b  c  d  |") << "whoever sends a text wants no more of it";
}

Task<std::optional<HoverResult>> long_answer() {
  std::string text;
  for (int i = 0; i < 100; ++i) text += "A paragraph.\n\n";
  co_return HoverResult{SharedString(text)};
}

TEST_F(CodeEditorTest, WhatToolsSayLeavesWithThePointer) {
  open("first\n\n\n\n\n\nword\n");
  LanguageSupport support;
  support.hover = [](std::string, size_t) { return long_answer(); };
  update([&](CodeEditor& it) { it.set_support(support); });
  Bounds word = editor->bounds_of({7 + 4, 11 + 4}).value();
  window().move_to(word.center());
  desktop.advance(1s);
  ASSERT_TRUE(window().has("hover-text"));
  Bounds text = window().bounds("hover-text");
  EXPECT_TRUE(text.bottom() <= word.top() || text.top() >= word.bottom()) << "the word stays seen";
  EXPECT_LE(text.bottom(), 400);
  window().move_to(text.center());
  EXPECT_TRUE(window().has("hover-text"));
  window().move_to({word.left(), 395});
  EXPECT_FALSE(window().has("hover-text"));

  update([&](CodeEditor& it) {
    it.set_diagnostics({{.range = {11, 15}, .message = "It is wrong."}});
  });
  window().move_to(word.center());
  EXPECT_EQ(window().text("hover-text"), "It is wrong.");
  desktop.advance(1s);
  EXPECT_TRUE(window().text("hover-text").starts_with("It is wrong. A paragraph.")) << "it stays";
  window().press("escape");
  EXPECT_FALSE(window().has("hover-text"));
}

TEST_F(CodeEditorTest, ScrollsPastTheLastLineAndWrapsBelowTheIndentation) {
  std::string lines = "  one", word = " wrapped";
  for (int i = 0; i < 30; ++i) lines += word;
  for (int i = 0; i < 40; ++i) lines += "\nline";
  open(lines, {.wraps = true});
  auto place = [&](size_t at) { return editor->bounds_of({at, at + 1}).value().origin; };
  size_t second = 5;
  while (place(second).y == place(2).y) ++second;
  EXPECT_EQ(place(second).x, place(2).x);

  window().wheel("input-state", {0, -5000});
  desktop.advance(1s);
  Bounds last = editor->bounds_of({lines.size(), lines.size()}).value();
  EXPECT_LT(last.bottom(), window().bounds("input-state").bottom() - 3 * last.size.height);
}

TEST_F(CodeEditorTest, BlocksGoBeyondTheEndsOfLines) {
  const std::string_view text = "ab\n\nabcdef\nabcd";
  open(text);
  auto at = [&](size_t offset) { return editor->bounds_of({offset, offset}).value().center(); };
  const Point from{at(8).x, at(0).y}, to{at(8).x, at(15).y};
  auto select_column = [&] { window().hold({.alt = true}).drag(from, to).hold({}); };
  select_column();
  window().type("(").type("x");
  EXPECT_EQ(editor->value(), "ab  (x\n    (x\nabcd(xef\nabcd(x");
  window().press("ctrl-z");
  EXPECT_EQ(editor->value(), text);

  select_column();
  window().press("backspace").type("x");
  EXPECT_EQ(editor->value(), "ab x\n   x\nabcxef\nabcx");
  window().press("ctrl-z ctrl-z");
  EXPECT_EQ(editor->value(), text);
}

TEST_F(CodeEditorTest, LanguagesCanBeAdded) {
  add_language("MyLang", {.words = [](std::string_view code) {
                 return std::vector<CodeWord>{{0, code.find(' '), "keyword"}};
               }});
  struct {
    const char *name, *canonical;
  } names[] = {{"MD", "markdown"}, {"C++", "cpp"},       {"Makefile", "make"},
               {"go", "go"},       {"MyLang", "MyLang"}, {"mylang", "mylang"}};
  for (auto& it : names) EXPECT_EQ(canonical_language_name(it.name), it.canonical);

  open("let x", {.language = "MyLang"});
  std::string seen;
  LanguageSupport support;
  support.token_style = [&](const SharedString& kind) {
    seen = kind.str();
    return std::optional<Highlight>();
  };
  update([&](CodeEditor& it) { it.set_support(support); });
  desktop.advance(100ms);
  desktop.wait_until([&] { return seen == "keyword"; });
}

}  // namespace
