// framework-demo: a bit of everything that the framework does, in a real window. For developers.

#include <fmt/format.h>

#include "framework/demo/field.h"
#include "framework/framework.h"

namespace {

using namespace framework;

namespace actions {
KELVO_ACTION(demo, CloseMenu);
KELVO_ACTION(demo, Count);
}  // namespace actions

// `press` is `auto` so that a plain function such as open_demo fits as well as listeners with or
// without event arguments.
Element button(ElementId id, SharedString label, auto press) {
  return row()
      .id(std::move(id))
      .height(30)
      .padding_x(12)
      .center()
      .radius(6)
      .background(white())
      .border(1)
      .border_color(black(0.15))
      .hover(style().background(rgb(0xf0f4ff)))
      .pressed(style().background(rgb(0xdbe6ff)))
      .focused(style().border_color(rgb(0x3574f0)))
      .focusable()
      .role(Role::Button)
      .child(std::move(label))
      .on_click(std::move(press));
}

Element section(SharedString title, std::vector<Element> children) {
  return column()
      .gap(8)
      .child(row().text_size(11).font_weight(600).text_color(black(0.5)).child(std::move(title)))
      .children(std::move(children));
}

// What a drag carries. Bins accept drops by this type, so dragged files, which have a type of
// their own, don't match them.
struct Card {
  int number;
};

/// What follows the pointer while a card is dragged.
class CardView final : public View {
 public:
  explicit CardView(int number) : number_(number) {}
  Element render(Window&) override {
    return row()
        .size(64, 36)
        .center()
        .radius(6)
        .background(rgb(0xffe9a8))
        .shadow({{.offset = {0, 4}, .blur = 12, .color = black(0.25)}})
        .child(fmt::format("Card {}", number_));
  }

 private:
  int number_;
};

// Declared early because the title bar's button opens further windows with it.
void open_demo();

// Holds the state of one demo window. The tree is built from these fields, so a listener changes a
// field and then calls notify(), directly or through count(), open_menu() or say(); a new listener
// must do the same for its change to show.
class Demo final : public View {
 public:
  Demo() {
    // Registered with the application and not on an element, unlike CloseMenu in render(). Each
    // Demo adds a listener of its own and keeps no handle to it.
    app().on_action<actions::Count>(listener([this] { count(); })).detach();
  }

  // The title bar keeps its height and the row below takes the rest. That row's min_height(0) lets
  // it get smaller than its content, so the long list doesn't stretch it. CloseMenu is handled at
  // the root, which covers the whole window.
  Element render(Window& window) override {
    return column()
        .fill()
        .background(rgb(0xf7f7f5))
        .on_action<actions::CloseMenu>(listener([this] { open_menu(false); }))
        .child(title_bar(window))
        .child(row()
                   .flex()
                   .min_height(0)
                   .align_items(Align::Stretch)
                   .padding(16)
                   .gap(24)
                   .child(column()
                              .width(360)
                              .no_shrink()
                              .gap(20)
                              .child(buttons())
                              .child(section("TEXT", {field_, other_field_}))
                              .child(cards())
                              .child(files())
                              .child(motion()))
                   .child(rows()));
  }

 private:
  // The flexible title takes the free width and so pushes the buttons to the right. The close
  // button has no click listener: it works through its WindowArea::Close, as the bar around it
  // does through Drag.
  Element title_bar(Window& window) {
    return row()
        .height(44)
        .no_shrink()
        .padding_x(16)
        .gap(8)
        .background(window.is_active() ? rgb(0xe4e9f5) : rgb(0xececec))
        .window_area(WindowArea::Drag)
        .child(row().flex().font_weight(600).child("Framework demo"))
        .child(button("new-window", "New window", open_demo))
        .child(row()
                   .id("close")
                   .size(28)
                   .center()
                   .radius(14)
                   .hover(style().background(black(0.1)))
                   .window_area(WindowArea::Close)
                   .role(Role::Button)
                   .label("Close")
                   .child(svg("icons/window-close.svg").size(14)));
  }

  Element buttons() {
    // This local hides the method of the same name, hence `this->menu()` below. One button both
    // opens and closes, as the flag is negated at the time of the click.
    auto menu = row()
                    .relative()
                    .child(button("menu", "Menu", listener([this] { open_menu(!menu_open_); })))
                    .child_if(menu_open_, [&] { return this->menu(); });
    return section("BUTTONS",
                   {row()
                        .gap(8)
                        .child(button("count", fmt::format("Pressed {}", count_),
                                      listener([this] { count(); })))
                        .child(menu)
                        .child(button("prompt", "Ask",
                                      listener([this](const ClickEvent&, Window& w) { ask(w); })))
                        .child(button("save", "Save as",
                                      listener([this](const ClickEvent&, Window& w) { save(w); }))),
                    row()
                        .id("answer")
                        .text_color(black(0.6))
                        .role(Role::Alert)
                        .tooltip([](Window&) -> Element {
                          return row()
                              .padding(4, 8)
                              .radius(4)
                              .background(black(0.8))
                              .text_color(white())
                              .child("What the last dialog said");
                        })
                        .child(answer_)});
  }

  // Choosing an item, pressing outside and the CloseMenu action all close the menu through
  // open_menu(false). The items are added to the list before it is wrapped for its place below the
  // button.
  Element menu() {
    auto list = column()
                    .id("menu-items")
                    .role(Role::Menu)
                    .padding(4)
                    .width(180)
                    .radius(8)
                    .background(white())
                    .border(1)
                    .border_color(black(0.1))
                    .shadow({{.offset = {0, 6}, .blur = 20, .color = black(0.2)}})
                    .block_pointer()
                    .on_press_outside(listener([this] { open_menu(false); }));
    for (const char* name : {"Apple", "Pear", "Plum"}) {
      // One string serves as id, caption and answer, so the names must differ. The listener
      // captures it by value because it runs after the loop has ended.
      SharedString label{std::string(name)};
      list.child(row()
                     .id(label)
                     .height(28)
                     .padding_x(8)
                     .radius(4)
                     .role(Role::MenuItem)
                     .hover(style().background(rgb(0x3574f0)).text_color(white()))
                     .child(label)
                     .on_click(listener([this, label] {
                       // open_menu() notifies for both changes, so the answer needs no notify() of
                       // its own.
                       answer_ = label;
                       open_menu(false);
                     })));
    }
    return deferred(anchored({.offset = {0, 34}}, list), 100);
  }

  Element cards() {
    std::vector<Element> bins;
    for (size_t bin = 0; bin < cards_.size(); ++bin) {
      auto place = row()
                       .id({"bin", bin})
                       .flex()
                       .min_height(52)
                       .padding(8)
                       .gap(6)
                       .wrap()
                       .radius(8)
                       .border(1)
                       .border_dashed()
                       .border_color(black(0.25))
                       .drag_over<Card>(style().background(rgb(0xfff6d8)))
                       .on_drop<Card>(listener([this, bin](const Card& card) {
                         // Taking the number out of each bin first keeps a card in one place only.
                         // From {1, 2} and {3}, dropping card 1 on the second bin gives {2} and
                         // {3, 1}; dropping it on its own bin moves it to the end, {2, 1}.
                         for (auto& cards : cards_) std::erase(cards, card.number);
                         cards_[bin].push_back(card.number);
                         notify();
                       }));
      // The drag gets a function that makes the CardView, not a finished view. `number` is
      // captured by value, as the loop variable is gone by then.
      for (int number : cards_[bin])
        place.child(row()
                        .id({"card", static_cast<uint64_t>(number)})
                        .size(64, 36)
                        .center()
                        .radius(6)
                        .background(rgb(0xffe9a8))
                        .cursor(Cursor::OpenHand)
                        .role(Role::Label)
                        .drag(Card{number}, [number] { return make_entity<CardView>(number); })
                        .child(fmt::format("Card {}", number)));
      bins.push_back(place);
    }
    return section("DRAG AND DROP", {row().align_items(Align::Stretch).gap(8).children(bins)});
  }

  Element files() {
    return row()
        .id("files")
        .height(52)
        .center()
        .radius(8)
        .border(1)
        .border_dashed()
        .border_color(black(0.25))
        .role(Role::Label)
        .drag_over<DraggedFiles>(style().background(rgb(0xdff5df)))
        .on_drop<DraggedFiles>(listener([this](const DraggedFiles& files) {
          // Names only the first file, without its folder, however many were dropped. The files
          // are not opened.
          dropped_ = fmt::format("{} dropped", files.paths.front().filename().string());
          notify();
        }))
        .child(dropped_);
  }

  Element motion() {
    auto bar = row()
                   .height(6)
                   .radius(3)
                   .background(black(0.1))
                   .clip()
                   .role(Role::Group)
                   .label("Bar")
                   .value_text(moving_ ? "It moves." : "It rests.");
    // The sliding part is in the tree only while moving_ is set, so a resting bar has no animation
    // at all.
    if (moving_) {
      bar.child(animated("slide", {.duration = 1200ms, .repeats = true, .easing = ease_in_out},
                         [](float t) -> Element {
                           // As `t` goes from 0 to 1, the left edge goes from -20% to 80%. In a
                           // bar 360 wide, 20% is 72, the slider's own width: it starts just
                           // outside the left edge, hidden by clip(), and ends flush with the
                           // right one.
                           return row()
                               .absolute()
                               .left(percent(100 * t - 20))
                               .size(72, 6)
                               .radius(3)
                               .background(rgb(0x3574f0));
                         }));
    }
    return section(
        "ANIMATION",
        {bar, row().child(button("move", SharedString(std::string(moving_ ? "Stop" : "Start")),
                                 listener([this] {
                                   moving_ = !moving_;
                                   notify();
                                 })))});
  }

  Element rows() {
    constexpr size_t count = 10'000;
    // Makes only the rows from `start` up to but not including `end`, so the 10,000 rows needn't
    // exist at once. It captures `this` and no locals, so it may be called after rows() has
    // returned.
    auto build = [this](size_t start, size_t end, Window&) {
      std::vector<Element> rows;
      for (size_t i = start; i < end; ++i) rows.push_back(list_row(i));
      return rows;
    };
    return uniform_list("rows", count, build)
        .flex()
        .radius(8)
        .background(white())
        .border(1)
        .border_color(black(0.1))
        .role(Role::List);
  }

  // The height must not depend on `i`, since the list is a uniform one. While nothing is chosen,
  // chosen_ is an empty optional and equals no index. Indices start at 0 but captions at 1, so
  // index 0 reads "Row 1".
  Element list_row(size_t i) {
    return row()
        .id({"row", i})
        .height(32)
        .padding_x(12)
        .gap(8)
        .background(chosen_ == i ? rgb(0xdbe6ff) : transparent())
        .hover(style().background(rgb(0xf0f4ff)))
        .role(Role::ListItem)
        .child(svg("icons/file-text.svg").size(16))
        .child(fmt::format("Row {}", i + 1))
        .on_click(listener([this, i] {
          chosen_ = i;
          notify();
        }));
  }

  void count() {
    ++count_;
    notify();
  }
  void open_menu(bool open) {
    menu_open_ = open;
    notify();
  }
  void say(std::string text) {
    answer_ = std::move(text);
    notify();
  }

  void ask(Window& window) {
    using Kind = PromptOptions::Button::Kind;
    // The Demo owns the task that holds a raw pointer back to it. Both ask() and save() use this
    // one slot, so a new question replaces the one before.
    question_ = spawn(
        wait_for_prompt(this, window.prompt({.level = PromptOptions::Level::Warning,
                                             .message = "Save the changes to “Report.pdf”?",
                                             .detail = "They are lost if you don't save them.",
                                             .buttons = {{Kind::Cancel, "Cancel"},
                                                         {Kind::Normal, "Don't save"},
                                                         {Kind::Default, "Save"}}})));
  }
  // Static, with all it needs as parameters, because a coroutine keeps its parameters in its own
  // frame, whereas the captures of a lambda would go with the lambda.
  static Task<void> wait_for_prompt(Demo* self, Task<std::optional<size_t>> prompt) {
    auto button = co_await std::move(prompt);
    // Tests the optional and not the number, since button 0 is an answer too.
    self->say(button ? fmt::format("Button {}", *button) : "No answer");
  }
  void save(Window& window) {
    question_ = spawn(wait_for_path(
        this,
        window.prompt_for_new_path(
            {.title = "Save as", .name = "copy.pdf", .filters = {{"PDF documents", {"*.pdf"}}}})));
  }
  static Task<void> wait_for_path(Demo* self, Task<std::optional<std::filesystem::path>> prompt) {
    auto path = co_await std::move(prompt);
    // Only shows the chosen name; nothing is written to the path.
    self->say(path ? path->filename().string() : "No file");
  }

  int count_ = 0;
  bool menu_open_ = false;
  bool moving_ = false;
  SharedString answer_ = "Nothing asked yet";
  std::string dropped_ = "Drop files here";
  std::optional<size_t> chosen_;
  // The outer index is the bin, and the inner lists give the order in which cards are shown.
  // Numbers must be unique across bins, as cards are erased by number and take their ids from it.
  std::vector<std::vector<int>> cards_ = {{1, 2}, {3}};
  // Entities held here and not made in render(), so that text, caret and focus outlast each
  // rebuild of the tree.
  Entity<demo::Field> field_ = make_entity<demo::Field>();
  Entity<demo::Field> other_field_ = make_entity<demo::Field>();
  Task<void> question_;
};

void open_demo() {
  app().open_window({.title = "Framework demo", .size = {900, 640}},
                    [](Window&) { return make_entity<Demo>(); });
}

}  // namespace

int main(int argc, char** argv) {
  auto ended = framework::run({.name = "Framework demo", .argc = argc, .argv = argv}, [] {
    // Keys only name actions; the listeners in Demo decide what happens. Both Count keys therefore
    // do the same as the Count button.
    app().keymap().add({{"ctrl-k", actions::Count{}},
                        {"ctrl-8", actions::Count{}},
                        {"escape", actions::CloseMenu{}}});
    app()
        .on_window_closed([] {
          // The title bar can open more windows, so closing one ends the program only if it was
          // the last.
          if (app().windows().empty()) app().quit();
        })
        .detach();
    open_demo();
  });
  if (!ended) fmt::print(stderr, "{}\n", ended.error());
  // A failed run has no exit code of its own, so 1 stands in after its message is printed.
  return ended.value_or(1);
}
