/*
 * Shows the text input in its many states on one gallery page. A single view owns an input state
 * for each field; the constructor adds the mask, limit, tokens and spell checker that some of them
 * need, and `render` pairs the states with labels, sizes and icons. The `Input` values are built
 * anew in each render but refer to the same states, so what was typed stays.
 */
#include "ui/gallery/gallery.h"
#include "ui_component/icon.h"
#include "ui_component/input/input.h"

namespace ui::gallery {

using namespace framework;
using ui_base::input::CharacterMask;
using ui_base::input::NumberMask;
using ui_component::IconName;
using ui_component::make_icon;
using ui_component::input::Input;
using ui_component::input::InputBaseState;
using ui_component::input::InputMode;
using ui_component::input::Size;
using ui_component::input::TextareaMode;

namespace {

// Keeps the order of the list and minds upper and lower case: "Br" finds Bratislava, Brno and
// Brussels, "br" finds nothing, and empty text gives all nine.
std::vector<SharedString> towns(std::string_view typed) {
  std::vector<SharedString> found;
  for (std::string_view it : {"Aachen", "Aarau", "Bern", "Bologna", "Bratislava", "Brno",
                              "Brussels", "Budapest", "Bucharest"})
    if (it.starts_with(typed)) found.emplace_back(it);
  return found;
}

class TextFields final : public View {
 public:
  // Members are initialised before this body runs, so the states exist here and only need their
  // further settings.
  TextFields() {
    password_.update([](InputBaseState& it) { it.set_masked(true); });
    short_.update([](InputBaseState& it) { it.set_max_length(8); });
    // The range is counted in bytes and excludes its end: 4 to 13 of "see {page 12} now" is "{page
    // 12}". It must be adapted when the text of `calm_` changes.
    calm_.update([](InputBaseState& it) { it.set_tokens({{{4, 13}, "page", "12", "Page 12"}}); });
    growing_.update(
        [](InputBaseState& it) { it.set_spell_checker(ui_base::input::desktop_spell_checker()); });
  }

  Element render(Window& window) override {
    // Taking the focus needs a `Window`, which the constructor does not have, so it waits for the
    // first render. Without the flag, later renders would pull the focus back to this field.
    if (std::exchange(is_new_, false))
      focused_.update([&](InputBaseState& it) { it.focus(window); });
    // Hides the static member `line` inside this method: here it is a row, below it makes a state.
    auto line = [] { return row().gap(12); };
    // Takes the `Input` by value, sets its width and returns it, so a call names just what is
    // special about its field. Named members must come in the order in which `Input` declares
    // them.
    auto field = [](Input input, float width = 170) {
      input.style = style().width(width);
      return input;
    };
    return page()
        .child(section("Text field, focused text field, disabled, read only",
                       line()
                           .child(field({.state = empty_, .placeholder = "Find in document"}))
                           .child(field({.state = focused_, .name = "Word"}))
                           .child(field({.state = disabled_, .name = "Owner", .disabled = true}))
                           .child(field({.state = fixed_, .name = "Path", .read_only = true}))))
        .child(section("Icon and clear button, password, working, unit",
                       line()
                           .child(field({.state = query_,
                                         .placeholder = "Search",
                                         .prefix = make_icon(IconName::Search),
                                         .cleanable = true}))
                           .child(field({.state = password_,
                                         .name = "Password",
                                         .mask_toggle = true,
                                         .purpose = InputPurpose::Password}))
                           .child(field({.state = working_, .name = "Address", .is_loading = true}))
                           .child(field({.state = number_,
                                         .name = "Width",
                                         .suffix = "mm",
                                         .purpose = InputPurpose::Number,
                                         .align = TextAlign::End},
                                        110))))
        .child(section("Sizes", line()
                                    .child(field({.state = sizes_[0], .size = Size::XSmall}, 64))
                                    .child(field({.state = sizes_[1], .size = Size::Small}, 120))
                                    .child(field({.state = sizes_[2], .size = Size::Medium}))
                                    .child(field({.state = sizes_[3], .size = Size::Large}))))
        .child(section(
            "Eight characters at most, date, right to left, with suggestions",
            line()
                .child(field({.state = short_, .placeholder = "Initials"}))
                .child(field({.state = date_, .placeholder = "dd.mm.yyyy"}))
                .child(field({.state = hebrew_, .name = "Hebrew"}))
                .child(
                    field({.state = town_, .placeholder = "Town", .suggestions = {.find = towns}}))
                .child(field({.state = calm_, .name = "Without exclamation marks"}))))
        .child(section("Text areas: of one size, growing with the text",
                       line()
                           .align_items(Align::Start)
                           .child(field({.state = comment_, .placeholder = "Comment"}, 260))
                           .child(field({.state = growing_, .placeholder = "Reply"}, 260))));
  }

 private:
  // Puts the text before the mode, the reverse of the constructor it calls, because most fields
  // need only a text. Without arguments the field starts empty.
  static Entity<InputBaseState> line(std::string_view text = {}, InputMode mode = {}) {
    return make_entity<InputBaseState>(std::move(mode), text);
  }

  // Cleared by the first render, which gives `focused_` the focus.
  bool is_new_ = true;
  Entity<InputBaseState> empty_ = line(), focused_ = line("volunteers"),
                         disabled_ = line("Anna Kovács"), fixed_ = line("/home/anna/Invoice.pdf");
  // The number is given as plain digits and lies within its limits of 0 and 5000. The unit "mm" is
  // not part of the text but a suffix that `render` adds.
  Entity<InputBaseState> query_ = line("invoice"), password_ = line("secret"),
                         working_ = line("kelvo.app"),
                         number_ = line("1250", {.mask = NumberMask{.group_separator = " "},
                                                 .minimum = 0,
                                                 .maximum = 5000});
  // `render` picks these by index, from XSmall at 0 to Large at 3, so their order matters.
  Entity<InputBaseState> sizes_[4] = {line("12+4"), line("236F9E"), line("Medium"), line("Large")};
  // The date passes an empty text just to reach the mode. Its mask has the same shape as the
  // placeholder "dd.mm.yyyy": two, two and four places with dots between them.
  Entity<InputBaseState> short_ = line(), date_ = line({}, {.mask = CharacterMask{"99.99.9999"}}),
                         hebrew_ = line("שלום עולם"), town_ = line(),
                         calm_ = line("see {page 12} now", {.validate = [](std::string_view text) {
                                        // True means that the text is acceptable: "see you"
                                        // passes, "see you!" does not.
                                        return !text.contains('!');
                                      }});
  // The text has four lines, one of them empty, before any wrapping. With four rows it overflows
  // as soon as one line wraps, which the scrollbar needs.
  Entity<InputBaseState> comment_ = make_entity<InputBaseState>(
      TextareaMode{.rows = 4},
      "Árvíztűrő tükörfúrógép: every accent of Hungarian in one word.\n\nThe second part is long "
      "enough to need a scrollbar, which shows while the text moves.\nLast line");
  // Starts with two lines, already more than its single row. The misspelt words are meant for the
  // spell checker set in the constructor; corrected, they would leave it nothing to mark.
  Entity<InputBaseState> growing_ = make_entity<InputBaseState>(
      TextareaMode{.rows = 1, .max_rows = 6}, "Grows up to six lines.\nSpeling is cheked.");
};

}  // namespace

// The factory makes a new view at each call, so the texts and the first focus start afresh.
Page text_fields_page() {
  return {"text-fields", "Text Fields", [](Window&) { return make_entity<TextFields>(); }};
}

}  // namespace ui::gallery
