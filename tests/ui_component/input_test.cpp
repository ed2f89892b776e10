/*
 * Tests the text field and the text area through a window with a form: typing, moving, undo,
 * clipboard, composition, masks, suggestions, touch and scrolling. `open` creates the state, hands
 * it to a `Form` and focuses the field; tests then send keys or pointer events and compare
 * `marked`, which shows the selection as bars in the text. The form counts the keys and presses
 * that get past its fields and records the field's events. Offsets are in bytes. Settings of the
 * field change through `change`, which redraws and waits until the desktop has settled.
 */
#include "ui_component/input/input.h"

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui_component/init.h"
#include "ui_kit/open_window.h"

using namespace framework;
using namespace ui_component::input;
using ui_base::input::NumberMask;
using Kind = InputEvent::Kind;

namespace {

/// A field, with another one after it.
struct Form : View {
  explicit Form(Entity<InputBaseState> state) : look{.state = std::move(state), .name = "Field"} {
    // Uses `look.state` because the parameter has been moved from. The subscription is made before
    // `open` gives the focus, so the first Focus event is heard.
    subscribe<InputEvent>(look.state, [this](const InputEvent& it) { events.push_back(it.kind); });
  }
  // The handlers sit on the column around the fields, so they count what a field lets through. The
  // block 500 high pushes "Far" below a window of 300, where it must be scrolled to.
  Element render(Window&) override {
    look.style = style().width(width);
    return column()
        .id("form")
        .height(full())
        .scroll_y()
        .padding(20)
        .gap(10)
        .key_context("Dialog")
        .on_action<ui::Confirm>([this] { ++confirms; })
        .on_action<::input::Escape>([this] { ++escapes; })
        .on_press([this] { ++presses; })
        .child(look)
        .child(Input{.state = other, .name = "Other"})
        .child(div().height(500).no_shrink())
        .child(Input{.state = far, .name = "Far"});
  }
  // `look` outlasts a drawing, so a setting made here stays; `notify` makes it show.
  void change(const std::function<void(Input&)>& f) {
    f(look);
    notify();
  }
  void focus_other() const {
    window().update(
        [&](Window& it) { Entity(other).update([&](auto& state) { state.focus(it); }); });
  }
  Input look;
  Entity<InputBaseState> other = make_entity<InputBaseState>();
  Entity<InputBaseState> far = make_entity<InputBaseState>();
  float width = 200;
  std::vector<Kind> events;
  int escapes = 0, confirms = 0, presses = 0;
};

class InputTest : public testing::Test {
 protected:
  // The order matters: the library is set up before the window is made, and the field is drawn
  // before it gets the focus. Focus given by code leaves the caret where it is, while Tab selects
  // the text.
  void open(ui_base::input::Mode mode = InputMode{}, std::string_view text = {}) {
    ui_component::init();
    state = make_entity<InputBaseState>(std::move(mode), text);
    form = ui_kit::open_window<Form>({.size = {400, 300}},
                                     [&](Window&) { return make_entity<Form>(state); });
    desktop.settle();
    window().update([&](Window& it) { state.update([&](InputBaseState& s) { s.focus(it); }); });
  }
  TestWindow window() { return desktop.window(); }
  std::string text() { return state->value(); }
  /// The text with | at the caret and at the other end of the selection.
  std::string marked() {
    auto [start, end] = state->selection();
    std::string result = text();
    // The end goes in first, because a bar at the start would shift the end by one: {2, 4} in
    // "geheim" gives "gehe|im", then "ge|he|im".
    if (start != end) result.insert(end, "|");
    return result.insert(start, "|");
  }
  void change(const std::function<void(Input&)>& f) {
    form.update([&](Form& it) { it.change(f); });
    desktop.settle();
  }
  // Finds single-line fields only; a text area has the role TextArea and is looked up by the tests
  // themselves.
  Bounds area() { return window().find(Role::TextField, "Field").value().bounds; }
  TestWindow press(std::string_view keys) { return window().press(keys); }

  TestApp desktop;
  Entity<InputBaseState> state;
  Entity<Form> form;
};

TEST_F(InputTest, TypesMovesAndDeletes) {
  open();
  window().type("Árvíztűrő 👨‍👩‍👧 tükörfúrógép");
  press("ctrl-left");
  EXPECT_EQ(marked(), "Árvíztűrő 👨‍👩‍👧 |tükörfúrógép");
  // Left steps over the space; Backspace then removes three joined emoji as one, and the spaces on
  // both sides remain.
  press("left backspace");
  EXPECT_EQ(marked(), "Árvíztűrő | tükörfúrógép") << "an emoji goes as a whole";
  press("shift-home");
  EXPECT_EQ(marked(), "|Árvíztűrő | tükörfúrógép");
  // Right drops the selection at its right end. Delete takes the space, the first Ctrl+Delete the
  // word, and the second finds nothing.
  press("right delete ctrl-delete ctrl-delete");
  EXPECT_EQ(marked(), "Árvíztűrő |");
  // One press takes the trailing space together with the word, so the x stands alone.
  press("ctrl-backspace").type("x");
  press("end shift-left left");
  EXPECT_EQ(marked(), "|x");
  press("ctrl-shift-right");
  window().type("y");
  EXPECT_EQ(text(), "y");
}

TEST_F(InputTest, UndoTakesBackWhatBelongsTogether) {
  open();
  window().type("one");
  press("backspace backspace");
  window().type("!");
  // Typing, deleting and typing again are three steps: "one", then "o", then "o!". Each undo goes
  // back by a whole run, not by a letter.
  press("ctrl-z");
  EXPECT_EQ(marked(), "o|");
  press("ctrl-z");
  EXPECT_EQ(marked(), "one|");
  press("ctrl-z");
  EXPECT_EQ(marked(), "|");
  // The undo at the beginning does nothing, so two redos lead to "one" and then "o".
  press("ctrl-z ctrl-y ctrl-y");
  EXPECT_EQ(marked(), "o|");
  window().type("k");
  // Typing after an undo drops what could be redone, so this key changes nothing.
  press("ctrl-y");
  EXPECT_EQ(text(), "ok");
}

TEST_F(InputTest, DeadKeysAndCompositionEndInOneUndoStep) {
  open(InputMode{}, "ab");
  press("left");
  window().compose("´");
  EXPECT_EQ(text(), "a´b");
  // The finished letter takes the place of the accent, and one undo removes both.
  window().type("é");
  EXPECT_EQ(marked(), "aé|b");
  press("ctrl-z");
  EXPECT_EQ(marked(), "a|b");

  press("ctrl-a");
  // The second composition replaces the first, and with the selected text it forms a single undo
  // step.
  window().compose("に").compose("にほん");
  EXPECT_EQ(text(), "にほん");
  window().click(area().center());  // pointing elsewhere keeps what was composed
  EXPECT_EQ(text(), "にほん");
  press("ctrl-z");
  EXPECT_EQ(text(), "ab");

  window().compose("x");
  // Escape takes back the composition and must not reach the form as well.
  press("escape");
  EXPECT_EQ(text(), "ab");
  EXPECT_EQ(form->escapes, 0);
}

TEST_F(InputTest, ADoubleClickTakesTheWordUnderIt) {
  open(InputMode{}, "m m");
  // In its right half a point is nearer to the place after the letter, but the word there must
  // still be found.
  for (float x : {3, 9}) {  // both halves of the letter
    window().click({area().left() + x, area().center().y}, 2);
    EXPECT_EQ(marked(), "|m| m") << x;
  }
}

TEST_F(InputTest, ThePointerSelects) {
  open(InputMode{}, "first second third");
  Point middle = area().center(), left{area().left() + 2, middle.y};
  window().click(left, 2);
  EXPECT_EQ(marked(), "|first| second third");
  window().click(left, 3);
  EXPECT_EQ(marked(), "|first second third|");
  // The first click sets one end, and the click with Shift moves the other to the end of the text.
  window().click(left).hold({.shift = true}).click({area().right() - 2, middle.y}).hold({});
  EXPECT_EQ(marked(), "|first second third|");
  // The drag ends 30 pixels left of the field, which counts as the beginning of the text.
  window().drag({area().right() - 2, middle.y}, {area().left() - 30, middle.y});
  EXPECT_EQ(marked(), "|first second third|");
  window().click({area().right() - 2, middle.y});
  EXPECT_EQ(marked(), "first second third|");
}

TEST_F(InputTest, ClipboardAndMenu) {
  open(InputMode{}, "cut me");
  press("ctrl-shift-left ctrl-x");
  EXPECT_EQ(text(), "cut ");
  EXPECT_EQ(desktop.clipboard(), "me");
  // The tab and the line break are both dropped, leaving "abc".
  desktop.set_clipboard("a\tb\r\nc");
  press("ctrl-v");
  EXPECT_EQ(marked(), "cut abc|") << "a single line takes no breaks";

  // The right click falls on selected text and must leave it selected, or Copy would have nothing
  // to take.
  press("ctrl-a");
  window().click(area().center(), 1, PointerButton::Right);
  size_t blurs = static_cast<size_t>(std::ranges::count(form->events, Kind::Blur));
  EXPECT_EQ(blurs, 0u) << "a menu of its own does not end the editing";
  auto copy = window().find(Role::MenuItem, "Copy");
  ASSERT_TRUE(copy);
  window().click(copy->bounds.center());
  EXPECT_EQ(desktop.clipboard(), "cut abc");
  EXPECT_EQ(marked(), "|cut abc|");
  window().type("x");
  EXPECT_EQ(text(), "x");
}

TEST_F(InputTest, TheMiddleButtonPastesWhatIsSelected) {
  open(InputMode{}, "twice");
  // The double click selects "twice"; the middle button then inserts it at the end without a copy
  // command.
  window().click({area().left() + 10, area().center().y}, 2);
  Point end{area().right() - 2, area().center().y};
  window().click(end, 1, PointerButton::Middle);
  EXPECT_EQ(marked(), "twicetwice|");
}

TEST_F(InputTest, TabSelectsTheTextAndBringsItIntoView) {
  open(InputMode{}, "old");
  EXPECT_EQ(marked(), "old|");
  press("tab shift-tab");
  EXPECT_EQ(marked(), "|old|");
  // Two more stops lead to "Far", which starts below the window. Its lower edge must lie within
  // the height of 300, and within 200 after the resize.
  press("tab tab");
  EXPECT_LT(window().find(Role::TextField, "Far")->bounds.bottom(), 300);
  window().resize({400, 200});
  EXPECT_LT(window().find(Role::TextField, "Far")->bounds.bottom(), 200);
}

/// Knows that "teh" is wrong.
struct Pedant : ui_base::input::SpellChecker {
  std::vector<ui_base::input::TextRange> find_misspellings(std::string_view text) override {
    // Reports the first "teh" as a byte range, or nothing once a word has been learned, whichever
    // word that was.
    size_t at = knows_better ? text.npos : text.find("teh");
    if (at == text.npos) return {};
    return {{at, at + 3}};
  }
  std::vector<SharedString> suggestions(std::string_view) override { return {"the", "tea"}; }
  void learn_word(std::string_view) override { knows_better = true; }
  bool knows_better = false;
};

TEST_F(InputTest, TheMenuMendsMisspelledWords) {
  open(InputMode{}, "teh end");
  state.update([](InputBaseState& it) { it.set_spell_checker(std::make_shared<Pedant>()); });
  // The assertion inside leaves just this lambda: after a failure the test goes on with its next
  // line.
  auto choose = [&](std::string_view entry) {
    window().click({area().left() + 12, area().center().y}, 1, PointerButton::Right);
    auto found = window().find(Role::MenuItem, entry);
    ASSERT_TRUE(found) << entry;
    window().click(found->bounds.center());
  };
  choose("the");
  EXPECT_EQ(marked(), "the| end");
  // With everything selected, the correction must still replace three letters and not the whole
  // text.
  press("ctrl-z ctrl-a");
  choose("the");
  EXPECT_EQ(marked(), "the| end") << "the word under the pointer, whatever is selected";
  press("ctrl-z");
  EXPECT_EQ(text(), "teh end");
  choose("Learn Spelling");
  EXPECT_FALSE(state->misspelling_at_caret());
}

TEST_F(InputTest, MaskedTextStaysSecret) {
  open(InputMode{}, "geheim wörter");
  state.update([](InputBaseState& it) {
    // Offsets refer to the real text, also when it is masked.
    it.select({2, 4});
    it.set_masked(true);
  });
  EXPECT_EQ(marked(), "ge|he|im wörter");
  desktop.set_clipboard("before");
  // Copy and cut do nothing on a masked field: the clipboard keeps "before" and the text stays
  // whole.
  press("ctrl-a ctrl-c ctrl-x");
  EXPECT_TRUE(window().find(Role::TextField, "Field")->access.is_secret);
  EXPECT_EQ(desktop.clipboard(), "before");
  EXPECT_EQ(text(), "geheim wörter");
  EXPECT_EQ(window().tree().find("geheim"), std::string::npos);
  window().click({area().left() + 1, area().center().y}, 2);
  EXPECT_EQ(marked(), "|geheim wörter|") << "a double click does not tell where words end";
  // Moving by words goes to the very start, as a stop before "wörter" would betray the space.
  press("ctrl-left");
  EXPECT_EQ(marked(), "|geheim wörter");
}

TEST_F(InputTest, KeepsToItsLength) {
  open();
  state.update([](InputBaseState& it) { it.set_max_length(4); });
  desktop.set_clipboard("ab👨‍👩‍👧cd");
  // After "ab" the emoji does not fit into the limit of 4. It is left out, and "cd" behind it too,
  // so there is still room for two letters.
  press("shift-insert");
  EXPECT_EQ(text(), "ab") << "no half emoji";
  window().type("xyz");
  EXPECT_EQ(text(), "abxy");
  window().request(Role::TextField, "Field", {AccessAction::SetValue, "123456"});
  EXPECT_EQ(text(), "1234");
}

TEST_F(InputTest, NumbersKeepToTheirMaskAndLimits) {
  open(InputMode{.mask = NumberMask{","}, .maximum = 5000});
  // The x is refused and the separator is put in by the mask. The value may exceed the maximum
  // while it is being typed.
  window().type("12x345");
  EXPECT_EQ(marked(), "12,345|");
  press("left left left backspace");
  EXPECT_EQ(marked(), "12|,345") << "a separator is stepped over";
  press("backspace");
  EXPECT_EQ(marked(), "1|,345");
  window().type("9");
  // Leaving the field cuts 19,345 to 5,000. This is an undo step of its own, so the typed number
  // can be brought back.
  press("tab");
  EXPECT_EQ(text(), "5,000");
  press("shift-tab ctrl-z");
  EXPECT_EQ(text(), "19,345");
}

TEST_F(InputTest, NumbersMayHaveADecimalComma) {
  open(InputMode{.mask = NumberMask{}});
  // The default mask takes a typed comma as the decimal point.
  window().type("12,5");
  EXPECT_EQ(text(), "12.5");
}

TEST_F(InputTest, ArrowsFollowTheDirectionOfTheLine) {
  open(InputMode{}, "שלום");
  press("home");
  EXPECT_EQ(marked(), "|שלום");
  // The line runs from right to left, so Left goes forward. These letters take two bytes: offset 2
  // first, then 6 after two more.
  press("left");
  EXPECT_EQ(state->selection().start, 2u);
  press("shift-left shift-left");
  EXPECT_EQ(state->selection(), (ui_base::input::TextRange{2, 6}));
}

TEST_F(InputTest, LongTextFollowsTheCaret) {
  open(InputMode{}, std::string(200, 'w') + "END");
  press("end").type("x");
  // The caret is at the right edge now: a click there does not move it, one at the left does.
  window().click({area().right() - 3, area().center().y});
  EXPECT_EQ(state->selection().start, text().size());
  window().click({area().left() + 1, area().center().y});
  // The left edge now shows a place far inside the text, since the row has scrolled to its end.
  EXPECT_GT(state->selection().start, 150u);
  press("home");
  window().click({area().left() + 1, area().center().y});
  EXPECT_EQ(state->selection().start, 0u);

  // Somebody who writes sees the edge from afar, unless the text stands there.
  auto room = [&] {
    // The distance from the caret to the right edge of the field.
    return area().right() - state->bounds_of(state->caret_range()).value().left();
  };
  press("end").type("x");
  const float from_left = room();
  change([](Input& it) { it.align = TextAlign::End; });
  // Going away and back makes the field choose its scroll position anew under the new alignment.
  press("home end");
  EXPECT_EQ(from_left - room(), 8);
}

TEST_F(InputTest, LettersInPrintedCellsStayThere) {
  open(InputMode{}, "ab");
  const float width = area().size.width - 16;  // without what is around the text
  state.update([&](InputBaseState& it) {
    // Returns a single row that ends with the text. Its second letter stands so near the right
    // edge that a field which kept room for the caret would scroll, and the first letter would
    // move.
    it.set_row_breaker([=](std::string_view text) {
      return std::vector<ui_base::input::TextRows::BrokenRow>{
          {.end = text.size(), .letters = {{1, width - 14}}}};
    });
  });
  press("home");
  const Bounds first = state->bounds_of({0, 1}).value();
  press("end");
  EXPECT_EQ(state->bounds_of({0, 1}), first);
}

TEST_F(InputTest, ScreenReadersHearWhatLiesAroundTheCaretOfAVeryLongText) {
  std::string long_text;
  while (long_text.size() <= 1 << 20) long_text += std::string(999, '.') + "\n";
  open(TextareaMode{.rows = 3}, long_text + "here ");
  press("ctrl-end").type("and there");
  // The reader is given an excerpt of the text of over a million bytes, cut to less than 10,000
  // around the caret.
  const std::string told = window().find(Role::TextArea, "Field")->access.value.str();
  EXPECT_TRUE(told.ends_with("\nhere and there"));
  EXPECT_LT(told.size(), 10'000u);

  const size_t place = told.find("and");
  // These offsets count within the excerpt. The field must translate them, or the selection would
  // land near the start of the whole text.
  window().request(
      Role::TextArea, "Field",
      {.action = AccessAction::SetSelection, .selection_start = place, .selection_end = place + 3});
  EXPECT_EQ(text().substr(state->selection().start), "and there");
}

TEST_F(InputTest, TextAreasWrapGrowAndScroll) {
  open(TextareaMode{.rows = 1, .max_rows = 3});
  auto height = [&] { return window().find(Role::TextArea, "Field")->bounds.size.height; };
  float one_row = height();
  window().type("one two three four five six seven");
  // The text takes two rows now, and a row is 18 high.
  EXPECT_EQ(height(), one_row + 18);
  press("up");
  // The caret has gone up by a row of the wrapped line, so the mark lands inside the text and not
  // at its end.
  window().type("!");
  EXPECT_NE(text().back(), '!');
  // First to the edge of the row, then to that of the line.
  press("ctrl-end home");
  // The first offset of the last row, by which the stops of Home and End are judged below.
  size_t row = state->selection().start;
  EXPECT_TRUE(row > 10 && row < text().size());
  press("home");
  EXPECT_EQ(state->selection().start, 0u);
  press("end");
  // End stops before the space at the break: the offset after it belongs to the next row.
  EXPECT_EQ(state->selection().start, row - 1) << "what is typed now does not join the next word";
  press("end");
  EXPECT_EQ(state->selection().start, text().size());
  press("ctrl-end").type("\na\nb\nc");
  // Three more lines make five rows, but the height stops at three: 2 times 18 more than one.
  EXPECT_EQ(height(), one_row + 36);
  press("up up shift-up delete");
  press("ctrl-home shift-down shift-down shift-down shift-down shift-down ctrl-x");
  EXPECT_EQ(text(), "");
  EXPECT_EQ(height(), one_row);
}

TEST_F(InputTest, DeletesSpacesThenTheWordAndLineBreaksWhole) {
  open(TextareaMode{}, "a \u3000 bc\r\nd");
  // The first press takes the spaces, the wide one among them, and leaves "bc"; the next takes the
  // word, and the last both characters of the line break.
  press("right ctrl-delete");
  EXPECT_EQ(text(), "abc\r\nd");
  press("ctrl-delete");
  EXPECT_EQ(text(), "a\r\nd");
  press("ctrl-delete");
  EXPECT_EQ(text(), "ad");
}

TEST_F(InputTest, ATextThatAScreenReaderSetsBeginsAtItsStart) {
  open(TextareaMode{}, "one");
  press("ctrl-end").type("!");
  // The new value is a single undo step, and the caret goes to 0 instead of staying at its old
  // offset.
  window().request(Role::TextArea, "Field", {AccessAction::SetValue, "two\nthree"});
  EXPECT_EQ(marked(), "|two\nthree");
  press("ctrl-z");
  EXPECT_EQ(text(), "one!");
}

TEST_F(InputTest, TypingGoesOnInAFieldThatHasNotBeenDrawnSinceItGotTheFocus) {
  open();
  press("a");
  // No redraw is asked for between this and the keys, which must already go to the other field.
  form->focus_other();
  press("b c");
  EXPECT_EQ(text(), "a");
  EXPECT_EQ(form->other->value(), "bc");
}

TEST_F(InputTest, DraggingBeyondTheEdgeScrollsOn) {
  std::string lines;
  for (int i = 0; i < 60; ++i) lines += "line\n";
  open(TextareaMode{}, lines);
  Bounds field = window().find(Role::TextArea, "Field")->bounds;
  TestWindow pointer = window();
  pointer.press_at({field.left() + 10, field.top() + 10});
  pointer.move_to({field.left() + 10, field.bottom() + 20});
  size_t at_once = state->selection().end;
  EXPECT_LT(at_once, 60u);
  // The pointer rests below the field, and the selection must grow with time alone. Twenty bytes
  // are four lines of "line" and its break.
  desktop.advance(300ms);
  size_t later = state->selection().end;
  EXPECT_GT(later, at_once + 20);
  desktop.advance(5s);
  EXPECT_EQ(state->selection().end, lines.size());
  pointer.release_at({field.left() + 10, field.bottom() + 20});
  // The wheel moves the text, not the caret.
  window().click({field.left() + 10, field.top() + 10});
  size_t caret = state->selection().start;
  // The same point is clicked before and after the wheel. The first click hits an offset beyond
  // 200, the second the first line, because the text moved under it.
  window()
      .wheel("input-" + std::to_string(state.id().as_u64()), {0, 5000})
      .click({field.left() + 10, field.top() + 10});
  EXPECT_GT(caret, 200u);
  EXPECT_LT(state->selection().start, 5u);
}

TEST_F(InputTest, AResizeEndsADrag) {
  open(InputMode{}, "one two three");
  const Point start = area().origin + Point{10, 10};
  TestWindow pointer = window();
  pointer.press_at(start).move_to(start + Point{40, 0});
  const auto selected = state->selection();
  EXPECT_FALSE(selected.empty());
  // The button is still down, but the place where the drag began no longer fits the new layout, so
  // the move must leave the selection alone.
  pointer.resize({380, 300}).move_to(start + Point{80, 0});
  EXPECT_EQ(state->selection(), selected);
}

TEST_F(InputTest, SeveralCaretsEditTogether) {
  open(TextareaMode{}, "a\nb\nc");
  // Each press adds a caret one line below, and typing then happens at three places.
  press("ctrl-alt-down ctrl-alt-down").type("-");
  EXPECT_EQ(text(), "-a\n-b\n-c");
  press("shift-right ctrl-x");
  EXPECT_EQ(text(), "-\n-\n-");
  // Three pieces were cut at three carets, and each caret gets its own back.
  press("ctrl-v");
  EXPECT_EQ(text(), "-a\n-b\n-c");
  // An edit at several carets is one step: paste, cut and typing take three undos.
  press("ctrl-z ctrl-z ctrl-z");
  EXPECT_EQ(text(), "a\nb\nc");
  // Escape drops the additional carets first; the selected lines then move in by two spaces.
  press("escape ctrl-a ctrl-]");
  EXPECT_EQ(text(), "  a\n  b\n  c");
  press("ctrl-[");
  EXPECT_EQ(text(), "a\nb\nc");
}

TEST_F(InputTest, TellsItsOwner) {
  open(InputMode{}, "x");
  change([](Input& it) { it.cleanable = true; });
  press("enter");
  EXPECT_EQ(form->confirms, 1) << "Enter goes on to the dialog around it";
  // With `cleanable` the first Escape empties the field and is used up. The second finds it empty
  // and goes on to the form, so one Escape event is recorded.
  press("escape");
  EXPECT_EQ(text(), "");
  EXPECT_EQ(form->escapes, 0);
  press("escape tab");
  EXPECT_EQ(form->escapes, 1);
  EXPECT_EQ(form->events,
            (std::vector{Kind::Focus, Kind::Enter, Kind::Change, Kind::Escape, Kind::Blur}));
}

TEST_F(InputTest, ReadOnlyTextCanBeCopiedDisabledTextNothing) {
  open(InputMode{}, "fixed");
  change([](Input& it) { it.read_only = true; });
  window().type("x");
  // Neither Backspace nor cut may change the text, while copying works.
  press("backspace ctrl-a ctrl-x ctrl-c");
  EXPECT_EQ(text(), "fixed");
  EXPECT_EQ(desktop.clipboard(), "fixed");

  change([](Input& it) { it.disabled = true; });
  // The clicks must neither focus the field nor reach the form, whose count of presses stays 0.
  window().click(area().center(), 2).type("x");
  EXPECT_EQ(text(), "fixed");
  EXPECT_FALSE(window().find(Role::TextField, "Field")->access.focusable);
  EXPECT_EQ(form->presses, 0) << "nor is it for what lies behind";
}

TEST_F(InputTest, OnlyAFocusedCaretBlinks) {
  open();
  uint64_t before = window().frames();
  // Four redraws in 2100 ms mean that the caret changes about twice a second, and nothing else
  // draws.
  desktop.advance(2100ms);
  EXPECT_EQ(window().frames() - before, 4u);
  window().update([](Window& it) { it.clear_focus(); });
  // Read again after the focus is cleared, so that the redraw for that is not counted.
  before = window().frames();
  desktop.advance(2s);
  EXPECT_EQ(window().frames(), before);
}

TEST_F(InputTest, SuggestionsAreChosenByKeysAndPointer) {
  open();
  form.update([](Form& it) {
    it.change([](Input& look) {
      look.suggestions.find = [](std::string_view typed) {
        std::vector<SharedString> found;
        for (std::string_view name : {"Anna", "Anton", "Berta"})
          if (name.starts_with(typed)) found.emplace_back(name);
        return found;
      };
    });
  });
  desktop.settle();
  auto shown = [&] {
    // Gives the list time to finish sliding, or to go away, before it is read.
    desktop.advance(200ms);
    return window().has("input-list") ? window().text("input-list") : "";
  };
  window().type("A");
  // Taken before time passes; `shown` then advances the clock, and the list ends 8 lower.
  const float top = window().bounds("input-list").top();
  EXPECT_EQ(shown(), "Anna Anton");
  EXPECT_EQ(window().bounds("input-list").top() - top, 8) << "it slides in";
  // The second entry is chosen, and Enter is used up by the list instead of confirming the form.
  window().press("down down enter");
  EXPECT_EQ(text(), "Anton");
  EXPECT_EQ(shown(), "");
  EXPECT_EQ(form->confirms, 0);

  // Down opens the list in an empty field, where nothing has been typed yet.
  window().press("ctrl-a backspace down");
  EXPECT_EQ(shown(), "Anna Anton Berta");
  window().press("escape");
  EXPECT_EQ(shown(), "");
  EXPECT_EQ(form->escapes, 0);
  window().press("down").click("suggestion-2");
  EXPECT_EQ(text(), "Berta");
  window().type("x").press("enter");  // nothing to choose: the key is for the form
  EXPECT_EQ(form->confirms, 1);
  for (int i = 0; i < 2; ++i) {
    // The text is emptied by code, so the same "B" is a fresh search, although Escape has just
    // dismissed its list.
    state.update([](InputBaseState& it) { it.set_value(""); });
    window().type("B");
    EXPECT_EQ(shown(), "Berta") << "also when the same is typed again";
    window().press("escape");
  }
  window().press("ctrl-a").type("A").press("tab");
  EXPECT_EQ(shown(), "");
}

TEST_F(InputTest, AFingerSelectsAndMovesBothEnds) {
  open(InputMode{}, "one two three");
  using Finger = TestWindow::Finger;
  Bounds box = area();
  Point two{box.left() + 36, box.top() + box.size.height / 2};
  window().touch(two, two, Finger::Holds);
  EXPECT_EQ(marked(), "one |two| three");
  EXPECT_TRUE(window().has("touch-menu"));
  // Each goes where the finger takes it, and passes the other.
  Point end = window().bounds("touch-end").center();
  window().touch(end, end + Point{200, 0});
  EXPECT_EQ(marked(), "one |two three|");
  end = window().bounds("touch-end").center();
  // The end handle is pulled past the start at 4. That place stays fixed and becomes the end,
  // giving {0, 4}.
  window().touch(end, end - Point{300, 0});
  EXPECT_EQ(marked(), "|one |two three");
  // This command copies what is selected; the one used at the end pastes it again.
  window().click("touch-command-1");
  EXPECT_EQ(desktop.clipboard(), "one ");
  EXPECT_FALSE(window().has("touch-menu"));
  // A selection changed by the keyboard belongs to no finger, so handles left standing would be
  // out of place.
  window().touch(two, two, Finger::Holds).press("left");
  EXPECT_FALSE(window().has("touch-start")) << "another selection has no handles";
  window().touch(two, two, Finger::Holds).tap({box.left(), 250});
  EXPECT_FALSE(window().has("touch-menu")) << "a tap on nothing is done with it";

  window().touch(two, two, Finger::Holds).press("escape");
  EXPECT_FALSE(window().has("touch-start"));
  EXPECT_EQ(form->escapes, 0) << "first the handles go";
  window().tap(two, 2);
  EXPECT_EQ(marked(), "one |two| three");
  EXPECT_TRUE(window().has("touch-start"));
  window().tap(two);
  EXPECT_EQ(marked(), "one |two| three") << "a tap on it is for the menu";
  EXPECT_TRUE(window().has("touch-menu"));
  // Behind the text and between two words a finger places the caret, to paste there.
  Point behind{box.right() - 10, two.y};
  // No word lies under the finger, so there is a caret instead of a selection, and the paste
  // replaces nothing.
  window().touch(behind, behind, Finger::Holds);
  EXPECT_EQ(marked(), "one two three|");
  window().click("touch-command-2");
  EXPECT_EQ(text(), "one two threeone ");
}

TEST_F(InputTest, AHandleAtTheEdgeScrollsOn) {
  std::string lines = "word";
  for (int i = 0; i < 40; ++i) lines += "\nline";
  open(TextareaMode{}, lines);
  const Point word = state->bounds_of({0, 4}).value().center();
  window().touch(word, word, TestWindow::Finger::Holds);
  const Point end = window().bounds("touch-end").center();
  // The callback runs while the finger is still down: two seconds at the edge let the text scroll
  // to its end.
  window().touch(end, end + Point{10, 200}, TestWindow::Finger::Pans, [&] { desktop.advance(2s); });
  EXPECT_EQ(marked(), "|" + lines + "|");
  EXPECT_TRUE(window().has("touch-end") && window().has("touch-menu"));
}

TEST_F(InputTest, ALatePasteIsDroppedWhenTheUserWentOn) {
  open();
  desktop.set_clipboard("late");
  desktop.slow_down_clipboard(300ms);
  press("ctrl-v");
  desktop.advance(400ms);
  EXPECT_EQ(text(), "late");
  // The clipboard answers after 300 ms, but the "!" comes first. Typing, moving the caret or
  // leaving the field each cancel the waiting paste.
  press("ctrl-v").type("!");
  desktop.advance(400ms);
  EXPECT_EQ(text(), "late!");
  press("ctrl-v left");
  desktop.advance(400ms);
  EXPECT_EQ(text(), "late!");
  press("ctrl-v tab");
  desktop.advance(400ms);
  EXPECT_EQ(text() + form->other->value(), "late!");
  // Coming back by Shift+Tab selects the text, so the paste replaces "late!" as a whole.
  press("shift-tab ctrl-v");
  desktop.set_clipboard("another");
  desktop.advance(400ms);
  EXPECT_EQ(text(), "late") << "what was copied when the key was pressed";
}

TEST_F(InputTest, ARefusedLetterMovesNothing) {
  open(InputMode{.validate = [](std::string_view it) { return !it.contains('?'); }}, "see [1]");
  state.update([](InputBaseState& it) {
    // Bytes 4 to 7 are "[1]". The refused "?" must leave this range alone, and the accepted "!"
    // moves it by one to {5, 8}.
    it.set_tokens({{{4, 7}, "page", "1", "Page 1"}});
    it.select({0, 0});
  });
  desktop.settle();
  window().type("?").type("!");
  EXPECT_EQ(text(), "!see [1]");
  EXPECT_EQ(state->tokens().at(0).range, (ui_base::input::TextRange{5, 8}));
}

/// A field at the lower edge: its list opens above.
struct LowField : View {
  Element render(Window&) override {
    return column()
        .height(full())
        .child(div().flex())
        .child(Input{.state = field, .name = "Field", .suggestions = {.find = [](std::string_view) {
                                                        std::vector<SharedString> all;
                                                        for (int i = 0; i < 20; ++i)
                                                          all.emplace_back(std::to_string(i));
                                                        return all;
                                                      }}});
  }
  Entity<InputBaseState> field = make_entity<InputBaseState>();
};

TEST_F(InputTest, AListAboveItsFieldBeginsAtItsStart) {
  // Does not go through `open`, as it shows another view, so the library is set up here.
  ui_component::init();
  auto view = ui_kit::open_window<LowField>({.size = {400, 300}},
                                            [](Window&) { return make_entity<LowField>(); });
  desktop.settle();
  window().click(window().find(Role::TextField, "Field")->bounds.center()).type("a").type("b");
  Bounds list = window().bounds("input-list");
  EXPECT_LT(list.bottom(), window().find(Role::TextField, "Field")->bounds.top());
  EXPECT_GT(window().bounds("suggestion-0").top(), list.top());
  // Moves within the list first, then types: the new list must show its first entry again and not
  // keep the old position.
  window().press("up").type("c");
  EXPECT_GT(window().bounds("suggestion-0").top(), list.top()) << "a new list, a new beginning";
}

TEST_F(InputTest, ALongTextKeepsTheWheelAtItsEnd) {
  std::string lines;
  for (int i = 0; i < 60; ++i) lines += "line\n";
  open(TextareaMode{}, lines);
  std::string field = "input-" + std::to_string(state.id().as_u64());
  float top = window().bounds(field).top();
  for (int i = 0; i < 3; ++i) {
    // The form around the field scrolls too. If the wheel were passed on at the end of the text,
    // the field itself would move.
    window().wheel(field, {0, -5000});
    desktop.advance(1s);
  }
  EXPECT_EQ(window().bounds(field).top(), top);
  // There it gives way a little, and comes back.
  auto last_line = [&] { return state->bounds_of({300, 300}).value().top(); };
  float rest = last_line();
  window().wheel(field, {0, -200});
  desktop.advance(50ms);
  EXPECT_LT(last_line(), rest);
  desktop.advance(1s);
  EXPECT_EQ(last_line(), rest);
  // A short text has nothing to scroll, so the wheel now moves the form, and the field goes up
  // with it.
  state.update([](InputBaseState& it) { it.set_value("short"); });
  desktop.advance(1s);
  window().wheel(field, {0, -50});
  EXPECT_LT(window().bounds(field).top(), top);
}

TEST_F(InputTest, ADisabledTextAreaCanStillBeReadToItsEnd) {
  open(TextareaMode{}, std::string(60, '\n') + "end");
  change([](Input& it) { it.disabled = true; });
  window().wheel("input-" + std::to_string(state.id().as_u64()), {0, -5000});
  // `bounds_of` yields nothing for text out of view, so a result for "end" shows that the wheel
  // got there.
  EXPECT_TRUE(state->bounds_of({60, 63}));
}

TEST_F(InputTest, ANewSizeKeepsTheCaretInViewOnlyIfItWas) {
  open(TextareaMode{.rows = 4}, std::string(40, '\n'));
  auto sees_caret = [&] { return state->bounds_of(state->caret_range()).has_value(); };
  auto resize = [&](float width) {
    form.update([&](Form& it) { it.width = width; });
    // Changes no setting, but draws the new width and waits for it.
    change([](Input&) {});
  };
  press("ctrl-end");
  resize(180);
  EXPECT_TRUE(sees_caret());
  // The wheel takes the caret out of view without moving it. The next resize must respect that and
  // not jump back.
  window().wheel("input-" + std::to_string(state.id().as_u64()), {0, 400});
  desktop.advance(1s);
  ASSERT_FALSE(sees_caret());
  resize(200);
  EXPECT_FALSE(sees_caret());
}

TEST_F(InputTest, APlaceholderWithoutRoomIsCutInSight) {
  open();
  const std::string all = "Find in the whole document";
  change([&](Input& it) { it.placeholder = SharedString(all); });
  const auto shown = [&](float width) {
    form.update([&](Form& it) { it.width = width; });
    change([](Input&) {});
    return window().text("input-" + std::to_string(state.id().as_u64()));
  };
  EXPECT_EQ(shown(300), all);
  // The sign at the end is part of the drawn text; the placeholder itself stays whole, as the last
  // check shows with the old width.
  const std::string cut = shown(120);
  EXPECT_TRUE(cut.starts_with("Find in") && cut.ends_with("…") && cut.size() < all.size()) << cut;
  EXPECT_EQ(shown(300), all);
}

TEST_F(InputTest, AltSelectsABlockOfColumns) {
  open(TextareaMode{}, "aaaaaa\naaaaaa\naaaaaa");
  Bounds field = window().find(Role::TextArea, "Field")->bounds;
  // 18 is the height of a row, and 14 leads from the upper edge of the field into the first one.
  auto at = [&](float x, int row) { return Point{field.left() + x, field.top() + 14 + 18 * row}; };
  window().hold({.alt = true}).drag(at(8 + 8, 0), at(8 + 30, 2)).hold({});
  press("delete");
  std::string left = text();
  EXPECT_LT(left.size(), 20u);
  // With n letters left in each of three rows, the size is 3n + 2 and the first break is at n: for
  // n = 3, 11 bytes.
  EXPECT_EQ(left.find('\n') * 3 + 2, left.size()) << left << ": as much of each row";
}

}  // namespace
