/*
 * Shows the Markdown view in its variants: a full sample, a long text that scrolls or is cut, one
 * that cannot be selected, one on another ground, and one that grows. The free functions draw what
 * the sample leaves to its owner, such as pictures, notes and page links. The buttons above the
 * sample reach it through state_, which they share with the view. text_ changes when a task is
 * ticked and answer_ while write() runs, and notify() then brings the new text to the screen.
 */
#include "framework/elements.h"
#include "ui/gallery/gallery.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_base/text/text_view.h"
#include "ui_component/button.h"

namespace ui::gallery {

using namespace framework;
using ui_base::text::Node;
using ui_base::text::TextView;
using ui_base::text::TextViewState;
using ui_component::button::Button;
using ui_component::button::Size;

namespace {

// The front matter has to be the very first thing in the text, so --- follows the opening
// parenthesis directly. Some words here are keys for the code below: "red" and "blue" for
// square(), "page:" for page_link(), and NOTE for the elements option in markdown().
constexpr std::string_view kSample = R"(---
title: The second edition
---
# The second edition

Words may be **bold**, *italic*, ~~gone~~, `code` or a [link](https://example.org "Where it leads"),
and <mark>marked</mark> where they matter. A picture ![red](red) stands between words, and
[![blue](blue)](https://example.org "A picture that leads somewhere") may be a link. So may
[page 12](page:12), which the owner draws. Formulas such as $\{x_1, x_2\}$ stay as they are written.

## What is new

1. Numbers go on by themselves
2. - [x] Tasks are ticked
   - [ ] or still open

> A quotation stands back a little.

> [!NOTE]
> The owner draws notes.

| Item | Price | What it is made of |
| :-- | --: | :-- |
| Reading table, oak | 1,480.00 | Wood that grew for two hundred years |
| Bench | 390.00 | Donaudampfschifffahrtsgesellschaft |
| `shelf-2` ![red](red) | 95.00 | Pine |

```toml
[page]
size = "A4"  # long lines scroll and do not wrap, whatever they have to say about the page
```

$$
e^{i \pi} + 1 = 0
$$

---

###### Small print

Runs   of   blanks become one, and a break between 中文
汉字 none. A word beside a picture ![red](red) is cut where it must be:
Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft.

The end.
)";

ImagePtr square(const SharedString& source) {
  std::vector<uint8_t> pixels;
  // Four bytes a pixel, 24 * 24 * 4 = 2304 in all, in the order blue, green, red, alpha. "red"
  // gives 40, 60, 220, 255 and "blue" gives 220, 60, 40, 255; another source gives a dark green.
  for (int i = 0; i < 24 * 24; ++i)
    for (uint8_t value : {source == "blue" ? 220 : 40, 60, source == "red" ? 220 : 40, 255})
      pixels.push_back(value);
  return Image::create(24, 24, std::move(pixels));
}

Element note(const SharedString& name, std::vector<Element> inside) {
  // The content arrives as finished elements, so only the card and the name as its heading are
  // added.
  auto card = column().padding(10, 14).radius(8).background(palette().info_tint);
  card.child(div().font_weight(600).child(name));
  for (Element& it : inside) card.child(it);
  return card;
}

/// Draws links to pages as chips.
Element page_link(const ui_base::text::LinkTarget& link, const SharedString& text) {
  // Other links get an empty element and no chip. In the sample only [page 12](page:12) passes
  // this test.
  if (!link.url.view().starts_with("page:")) return {};
  return div()
      .padding(0, 6)
      .radius(6)
      .background(palette().primary_tint)
      .text_color(palette().primary_text)
      .child(text);
}

Element copy_button(const Node& node) {
  // Serves code blocks and tables alike. The block's offset in the source tells several buttons
  // apart, and a node without a source counts as 0. The Markdown is made here and not at the
  // click, so the handler owns its text and does not refer to the node later.
  return Button{
      .id = {"copy-block", node.source ? node.source->start : 0},
      .icon = "icons/copy.svg",
      .size = Size::Small,
      .name = "Copy",
      .on_click = [text = to_markdown(node)] { app().platform().write_clipboard({.text = text}); }};
}

class RichText : public View {
 public:
  Element render(Window&) override {
    // Two of the views show the same long_, so it is their ids that tell them apart.
    return page()
        .child(section("Markdown", markdown()))
        .child(section(
            "A long text that scrolls by itself",
            div().height(240).child(TextView{.id = "long", .text = long_, .scrolls = true})))
        .child(
            section("At most three lines", TextView{.id = "three", .text = long_, .max_lines = 3}))
        .child(section("Text that cannot be selected",
                       TextView{.id = "fixed", .text = "Only *read* it.", .selectable = false}))
        .child(section("On a ground of its own", on_other_ground()))
        .child(section("An answer that is being written", answer()));
  }

 private:
  Element markdown() {
    // Each handler is a lambda with a type of its own, so f is auto and one helper can take them
    // all.
    auto button = [&](ElementId id, SharedString label, auto f) {
      return Button{
          .id = std::move(id), .label = std::move(label), .size = Size::Small, .on_click = f};
    };
    auto buttons =
        row()
            .wrap()
            .gap(8)
            .relative()
            .child(ui_base::text_selection::keeper())
            .child(button("mark", "Mark the selection",
                          [this](const ClickEvent&, Window& window) {
                            state_.update([&](TextViewState& it) {
                              it.mark(it.selected(window, ui_base::text::kMarker));
                            });
                          }))
            .child(button("copy-markdown", "Copy as Markdown",
                          [this](const ClickEvent&, Window& window) {
                            app().platform().write_clipboard(
                                {.text = state_->selected_markdown(window)});
                          }))
            .child(button("show-end", "Show the end", [this](const ClickEvent&, Window&) {
              // The offset just past the last byte. It also fits text_ after tasks have been
              // ticked, since a tick replaces one character and leaves the length as it was.
              state_.update([&](TextViewState& it) { it.show_source(kSample.size()); });
            }));
    // This value is built anew in each render. What has to last is kept outside it, the text in
    // text_ and the selection in state_.
    TextView view{.id = "sample",
                  .text = text_,
                  .options = {.front_matter = true, .elements = {"NOTE"}},
                  .looks = {.link_hover = palette().primary_text},
                  .state = state_,
                  .on_link = [](const auto&, Window&) {},
                  .draw_link = page_link,
                  .link_tip = [](const auto& link, Window& it) { return Tip{link.title}(it); },
                  .on_task = listener([this](bool checked, ui_base::text::SourceRange box) {
                    // The box starts at its opening bracket, so start + 1 is the character between
                    // the two. For "[ ]" at offset 100, byte 101 becomes x or a blank again. The
                    // text is changed in a copy, which then replaces text_ as a whole.
                    std::string text = text_.str();
                    text[box.start + 1] = checked ? 'x' : ' ';
                    text_ = SharedString(text);
                    notify();
                  }),
                  .picture = square,
                  .element = note,
                  .code_actions = copy_button,
                  .table_actions = copy_button};
    return column().gap(12).child(buttons).child(view);
  }

  static Element on_other_ground() {
    // The ground is the opposite of the theme's: light with black text in the dark theme, dark
    // with white text in the light one. The view is given no colours, so it has to take them from
    // the text colour around it.
    bool is_dark = palette().is_dark;
    return div()
        .padding(12, 16)
        .radius(8)
        .background(is_dark ? rgb(0xf5f5f7) : rgb(0x1d1d1f))
        .text_color(is_dark ? black() : white())
        .child(TextView{.id = "ground",
                        .text = "Colours follow the text: `code`, a [link](https://example.org)\n\n"
                                "> and a quotation.",
                        .on_link = [](const auto&, Window&) {}});
  }

  Element answer() {
    return column()
        .align_items(Align::Start)
        .gap(8)
        .child(Button{
            .id = "write", .label = "Write", .size = Size::Small, .on_click = listener([this] {
                                                                    // The task is kept in the view because write() uses
                                                                    // the view's members. A second press puts a new task
                                                                    // in the place of the old one, and write() begins by
                                                                    // clearing the answer.
                                                                    writing_ = spawn(write());
                                                                  })})
        .child(TextView{.id = "answer",
                        .text = SharedString(answer_),
                        .fades_in = true,
                        .options = {.front_matter = true}});
  }
  Task<void> write() {
    // The answer is its own counter: its size goes 0, 12, 24 and so on in bytes, one step every 40
    // ms. substr() stops at the end of the sample, so the last step may be shorter, and the sizes
    // are then equal, which ends the loop.
    for (answer_.clear(); answer_.size() < kSample.size();) {
      answer_ = kSample.substr(0, answer_.size() + 12);
      notify();
      co_await sleep_for(40ms);
    }
  }

  static SharedString long_text() {
    std::string text;
    // The blank line after each sentence makes it a paragraph; with a single line break Markdown
    // would join them all into one.
    for (int i = 1; i <= 300; ++i)
      text += "Paragraph " + std::to_string(i) + " of a text that is longer than its view.\n\n";
    return SharedString(text);
  }

  // long_ is built once for each view and not in render(), which would put the 300 paragraphs
  // together on each repaint.
  SharedString text_{kSample}, long_ = long_text();
  std::string answer_;
  Entity<TextViewState> state_ = make_entity<TextViewState>();
  // Declared last and so destroyed first: the task goes before answer_, which it writes to.
  Task<void> writing_;
};

}  // namespace

Page rich_text_page() {
  return {"rich-text", "Rich text", [](Window&) { return make_entity<RichText>(); }};
}

}  // namespace ui::gallery
