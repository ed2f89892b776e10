/*
 * Builds the stamp tool's panel from the tool's fields: render() picks the part for the kind, and
 * the show_ methods append their sections to the container they are given. The handlers of
 * choices, sliders and switches write the new value into a field and call notify(), so that the
 * panel can be drawn again. Choices are kept as indexes into small tables, and settings() and
 * numbering() read the same indexes, so the order of the tables matters. The margin texts and the
 * page numbers share the controls for the font size and the first number.
 */
#include "framework/elements.h"
#include "pdf_editor/stamps/stamp_tool.h"
#include "ui/color/rgb.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui/segmented.h"
#include "ui/slider.h"
#include "ui/tip.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"
#include "ui_component/input/input.h"
#include "ui_component/switch.h"

// How the panel looks.

namespace pdf_editor::stamps {

using namespace framework;
using ui::components::segmented::SegmentedControl;
using ui::components::segmented::SegmentOption;
using ui::components::slider::Slider;
using ui_component::button::Button;
using ui_component::input::Input;

namespace {

// A segment's index leads back to its size here, so 9, the size a new tool starts with, is segment
// 1.
constexpr float font_sizes[] = {8, 9, 10, 11, 12, 14};

// The title gives up its own side padding because the column already insets everything by 8.
Container section(SharedString title) {
  return column()
      .padding_x(8)
      .gap(8)
      .align_items(Align::Stretch)
      .child(ui::panel::title(std::move(title)).padding_x(0));
}

/// One of several choices beside each other; `mark` stands before its name.
Container choice(ElementId id, const SharedString& name, bool is_chosen, Element mark = {}) {
  // The caller adds the click handler; the cell itself just shows and announces whether it is
  // chosen. min_width(0) lets it shrink below the width of a long name.
  const auto& colors = ui::palette();
  auto cell = row()
                  .id(std::move(id))
                  .flex()
                  .min_width(0)
                  .height(24)
                  .center()
                  .gap(6)
                  .radius(5)
                  .text(12, 16)
                  .focusable()
                  .focused(style().shadow(ui_component::focus_ring()))
                  .role(Role::RadioButton)
                  .label(name)
                  .selected(is_chosen)
                  .child(std::move(mark))
                  .child(name);
  // Only the chosen cell gets a background and a ring; behind the others the background of
  // choices() shows through.
  if (is_chosen)
    cell.background(colors.segment_selected_background)
        .font_weight(500)
        .shadow({{.spread = 1, .color = colors.card_ring}});
  return cell;
}

/// What choices lie in.
Container choices(Container content) {
  return content.padding(2).radius(7).background(ui::palette().control_background);
}

}  // namespace

void StampTool::show_watermark(Container& panel) {
  // The hint gets "{d}" and "{f}" as its values, so the user reads the very placeholders that
  // settings() replaces.
  panel.child(section(tr("stamps.text"))
                  .child(Input{.state = text_, .name = tr("stamps.text")})
                  .child(ui::panel::note(tr("stamps.text_hint", {{"date", "{d}"}, {"file", "{f}"}}))
                             .padding_x(0)));

  // `colors` is the tool's own table here and color_ an index into it: 1, the start value, is red.
  auto all = choices(row());
  for (size_t i = 0; i < std::size(colors); ++i) {
    const auto [red, green, blue] = colors[i].color;
    auto dot = div().size(10).pill().background(ui::color::Rgb{red, green, blue}.fill());
    all.child(
        choice({"wm-color", i}, tr(colors[i].name), i == color_, dot).on_click(listener([this, i] {
          color_ = i, notify();
        })));
  }
  panel.child(section(tr("mark.color")).child(all));

  auto look = column().padding_x(8).gap(8).align_items(Align::Stretch);
  // Both sliders work in per cent, and settings() divides by 100: a strength of 18 becomes an
  // opacity of 0.18, a size of 80 a scale of 0.8.
  look.child(Slider{.id = "wm-strength",
                    .label = tr("stamps.strength"),
                    .unit = "%",
                    .value = strength_,
                    .min = 5,
                    .max = 60,
                    .default_value = 18,
                    .marks_default = false,
                    .on_change = listener([this](double it) { strength_ = it, notify(); })})
      .child(Slider{.id = "wm-size",
                    .label = tr("stamps.size"),
                    .unit = "%",
                    .value = size_,
                    .min = 30,
                    .max = 100,
                    .default_value = 80,
                    .marks_default = false,
                    .on_change = listener([this](double it) { size_ = it, notify(); })})
      .child(row()
                 .min_height(28)
                 .child(div().flex().child(tr("stamps.diagonal")))
                 .child(ui_component::switches::Switch{
                     .id = "wm-diagonal",
                     .checked = is_diagonal_,
                     .name = tr("stamps.diagonal"),
                     .on_change = listener([this](bool on) { is_diagonal_ = on, notify(); })}))
      .child(ui::panel::note(tr("stamps.every_page")).padding_x(0));
  panel.child(look);
}

// Lays out the six boxes of header and footer, then the chips that insert placeholders into the
// box used last. Every input event of a box notifies the tool, so the note about missing text
// comes and goes while the user types.
void StampTool::show_margins(Container& panel) {
  constexpr foundation::TextKey sides[] = {"stamps.left"_text, "stamps.centre"_text,
                                           "stamps.right"_text};
  for (size_t half = 0; half < 2; ++half) {
    const SharedString title = half == 0 ? tr("stamps.header") : tr("stamps.footer");
    auto group = section(title);
    // boxes_ holds the header first, then the footer, each from the left: the footer's centre is 3
    // * 1 + 1 = 4. settings() reads them in this order. The input's name joins both titles, since
    // the side alone would fit two boxes.
    for (size_t i = 0; i < 3; ++i)
      group.child(row()
                      .gap(8)
                      .child(div()
                                 .width(60)
                                 .no_shrink()
                                 .truncate()
                                 .text(12, 16)
                                 .text_color(ui::palette().text_secondary)
                                 .child(tr(sides[i])))
                      .child(div().flex().min_width(0).child(Input{
                          .state = boxes_[3 * half + i],
                          .name = SharedString(fmt::format("{}, {}", title, tr(sides[i])))})));
    panel.child(group);
  }

  // `name` is what the user reads, `text` what goes into the box. "{n}" and "{N}" differ by case
  // alone: the page's number and the page count.
  struct Chip {
    const char* id;
    foundation::TextKey name;
    const char* text;
  };
  auto chips = row().wrap().gap(6);
  for (const Chip& chip : {Chip{"chip-page", "stamps.page_number"_text, "{n}"},
                           {"chip-count", "stamps.page_count"_text, "{N}"},
                           {"chip-date", "stamps.date"_text, "{d}"},
                           {"chip-file", "stamps.file_name"_text, "{f}"}})
    chips.child(Button{.id = SharedString(std::string_view(chip.id)),
                       .label = tr(chip.name),
                       .icon = "icons/plus.svg",
                       .size = ui_component::button::Size::Small,
                       .on_click = listener([this, text = std::string_view(chip.text)](
                                                const ClickEvent& click, Window& it) {
                         if (click.click_count > 1) return;  // nobody means "{n}{n}"
                         // target_ changes only when a box gets the focus, so it still names the
                         // right box after a click on the chip; it starts at 4, the footer's
                         // centre. The box gets the focus back so that the user can go on typing
                         // there.
                         boxes_[target_].update([&](ui_base::input::InputBaseState& box) {
                           box.focus(it);
                           box.insert(text);
                         });
                       })});
  panel.child(section(tr("stamps.insert")).child(chips));
  show_font_size(panel);
  show_numbering(panel);
  // settings() gives nothing when all six boxes are blank after trimming; can_apply() asks the
  // same, so the tool cannot be applied then either.
  if (!settings()) panel.child(ui::panel::note(tr("stamps.empty")));
}

// Sets two indexes that settings() combines: the numbering in style_ goes into the margin text at
// position_, and the other five texts stay empty.
void StampTool::show_numbers(Container& panel) {
  const auto& colors = ui::palette();
  // In the order of the margin texts in settings(): 0 to 2 are the header, 3 to 5 the footer, so
  // position_ 4 is the bottom centre.
  constexpr foundation::TextKey names[] = {"stamps.top_left"_text,      "stamps.top_centre"_text,
                                           "stamps.top_right"_text,     "stamps.bottom_left"_text,
                                           "stamps.bottom_centre"_text, "stamps.bottom_right"_text};
  // A small page. Each spot reacts around itself as well, to be easy to hit.
  auto spots = [&](size_t first) {
    // Three spots of 26 with two gaps of 1 make 80, which fits the page's width of 94. The bar
    // drawn in a spot is only 22 by 8; the rest of the spot takes clicks too.
    auto line = row().justify(Justify::Center).gap(1);
    for (size_t i = first; i < first + 3; ++i)
      line.child(row()
                     .id({"numbers-spot", i})
                     .size(26, 24)
                     .center()
                     .focusable()
                     .focused(style().shadow(ui_component::focus_ring()))
                     .radius(4)
                     .cursor(Cursor::PointingHand)
                     .role(Role::RadioButton)
                     .label(tr(names[i]))
                     .selected(i == position_)
                     .tooltip(ui::Tip{tr(names[i])})
                     .on_click(listener([this, i] { position_ = i, notify(); }))
                     .child(div().size(22, 8).radius(2).background(
                         i == position_ ? colors.primary : rgb(0x8e8e93))));
    return line;
  };
  // Takes the height left between the two rows of spots: 118 - 2 * 24 = 70. Five bars of 3, four
  // gaps of 9 and 16 of padding need 67.
  auto lines = column().flex().gap(9).padding(8, 8).align_items(Align::Start);
  // Stand for lines of text. The widest, 76, fits into the 78 that the padding leaves of the
  // page's 94.
  for (float width : {62, 76, 70, 76, 40})
    lines.child(div().size(width, 3).pill().background(rgb(0xe9e9ec)));
  auto page = column()
                  .no_shrink()
                  .size(94, 118)
                  .radius(4)
                  .background(white())
                  .align_items(Align::Stretch)
                  .shadow({{.spread = 1, .color = colors.card_ring}, {{0, 1}, 3, 0, black(0.2f)}})
                  .child(spots(0))
                  .child(lines)
                  .child(spots(3));
  panel.child(section(tr("stamps.position"))
                  .child(row().gap(14).child(page).child(
                      div().flex().min_width(0).child(tr(names[position_])))));

  // The samples show real numbers, not placeholders. With 12 pages counted from 5, the last is 5 +
  // 12 - 1 = 16. A document without pages counts as one page, so that the last number equals the
  // first and 0 - 1 cannot wrap around.
  const uint64_t first = first_number();
  const std::string number = std::to_string(first),
                    last =
                        std::to_string(first + std::max<uint64_t>(document_->page_count(), 1) - 1);
  auto styles = choices(column().gap(2).align_items(Align::Stretch));
  for (size_t line = 0; line < 2; ++line) {
    auto pair = row().gap(2);
    for (size_t i = 2 * line; i < 2 * line + 2; ++i)
      pair.child(choice({"numbers-style", i}, SharedString(numbering(i, number, last)), i == style_)
                     .on_click(listener([this, i] { style_ = i, notify(); })));
    styles.child(pair);
  }
  panel.child(section(tr("stamps.style")).child(styles));
  show_font_size(panel);
  show_numbering(panel);
}

void StampTool::show_font_size(Container& panel) {
  std::vector<SegmentOption> options;
  // Stays at the first segment if font_size_ is none of the offered sizes.
  size_t selected = 0;
  for (size_t i = 0; i < std::size(font_sizes); ++i) {
    options.push_back({.label = SharedString(fmt::format("{:g}", font_sizes[i]))});
    // A tolerance instead of an exact comparison; it is far below 1, the smallest step between two
    // sizes, so at most one segment matches.
    if (std::abs(font_sizes[i] - font_size_) < 0.01f) selected = i;
  }
  panel.child(section(tr("mark.font_size"))
                  .child(SegmentedControl{.id = "stamp-size",
                                          .options = std::move(options),
                                          .selected = selected,
                                          .compact = true,
                                          .full_width = true,
                                          .name = tr("mark.font_size"),
                                          .on_change = listener([this](size_t i) {
                                            font_size_ = font_sizes[i], notify();
                                          })}));
}

// The input holds free text and nothing is checked here: first_number() makes a number of it
// whenever one is needed.
void StampTool::show_numbering(Container& panel) {
  panel.child(column()
                  .padding_x(8)
                  .gap(10)
                  .align_items(Align::Stretch)
                  .child(row()
                             .child(div().flex().min_width(0).child(tr("stamps.first_number")))
                             .child(Input{.state = first_number_,
                                          .name = tr("stamps.first_number"),
                                          .purpose = InputPurpose::Number,
                                          .style = style().width(64)}))
                  .child(ui_component::checkbox::Checkbox{
                      .id = "stamp-skip-first",
                      .state = ui_component::checkbox::checked(skips_first_),
                      .label = tr("stamps.skip_first"),
                      .on_change = listener([this](bool on) { skips_first_ = on, notify(); })}));
}

// kind_ is set in the constructor, so a tool shows the same part for as long as it lives.
Element StampTool::render(Window&) {
  auto panel = column().gap(20).align_items(Align::Stretch);
  switch (kind_) {
    case Kind::Watermark:
      show_watermark(panel);
      break;
    case Kind::HeaderFooter:
      show_margins(panel);
      break;
    case Kind::PageNumbers:
      show_numbers(panel);
  }
  return panel;
}

// Removal takes no account of the kind: the edit carries nothing but the ids of all pages, and
// these are gathered on the click, not when the button is drawn.
Element StampTool::at_the_end(Window&) const {
  // Held weakly, so that the handler does not keep the tool alive. update() also hands it a tool
  // it may change, which `this` is not in a const method.
  auto remove = [self = weak(this)] {
    self.update([](StampTool& it) {
      it.spawn(it.change(content::RemoveStamps{it.all_pages()}, "stamps.removed"_text)).detach();
    });
  };
  // Long in some languages: it may take two lines.
  auto button = row()
                    .id("stamps-remove")
                    .min_height(28)
                    .padding(4, 8)
                    .gap(8)
                    .radius(6)
                    .text(12, 16)
                    .font_weight(500)
                    .role(Role::Button)
                    .label(tr("stamps.remove"))
                    .disabled(is_working_)
                    .child(svg("icons/trash.svg").size(14))
                    .child(div().flex().min_width(0).child(tr("stamps.remove")));
  // Returned before the click handler is attached, so the button cannot start a second change
  // while one is running.
  if (is_working_) return button.opacity(0.5f);
  return button.focusable()
      .focused(style().shadow(ui_component::focus_ring()))
      .hover(style().background(ui::palette().control_hover_background))
      .on_click(remove);
}

}  // namespace pdf_editor::stamps
