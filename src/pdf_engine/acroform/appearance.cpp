/*
 * Draws form fields as PDF content streams, built up as strings of operators. A text, list or push
 * button look starts with its frame; then, clipped to the inside of the border, come cell lines,
 * bars behind chosen rows and the letters, laid out by a helper that lives for one widget. Such a
 * look is only queued, under an object number already reserved, because its font may serve other
 * widgets too. The last call writes the shared fonts and then the queued looks, which point to
 * them. Check boxes and radio buttons share no font, so both their states are written at once.
 */
#include "pdf_engine/acroform/appearance.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/utf8.h"
#include "pdf_engine/acroform/display_text.h"
#include "pdf_engine/acroform/letter_size.h"
#include "pdf_engine/fonts/composed_text.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/walk/lexer.h"

namespace pdf_editor::pdf::acroform {
namespace {

using fonts::AppearanceFont;
using write::fmt_number;
using write::numbers;
using write::write_reference;

/// Everything but the resources. The content is drawn upright and turned as a whole.
std::string form_entries(const WidgetLook& look) {
  // Width and height are those of the upright drawing, so for a quarter turn the matrix also
  // shifts the result back to positive coordinates. At 90 degrees a point (x, y) goes to (h - y,
  // x): with a box of 100 by 20, (0, 0) lands on (20, 0) and (100, 20) on (0, 100).
  float w = look.width, h = look.height;
  // The pieces join without spaces of their own because numbers leaves one after its last number.
  std::string matrix = look.rotation == 90    ? "/Matrix [0 1 -1 0 " + numbers({h}) + "0] "
                       : look.rotation == 180 ? "/Matrix [-1 0 0 -1 " + numbers({w, h}) + "] "
                       : look.rotation == 270 ? "/Matrix [0 -1 1 0 0 " + numbers({w}) + "] "
                                              : "";
  return fmt::format("/Type /XObject /Subtype /Form /BBox [0 0 {}] {}", numbers({w, h}), matrix);
}

/// The lit and the dark edge of a field that stands out of the page, or lies in it.
struct Relief {
  Colour lit, dark;
};

// Nothing when the look has no relief. Style 'I' gets two fixed greys, the darker one in the lit
// place, so that the field seems to lie in the page. Otherwise the lit edge is white and the dark
// one is the background at half strength: (1, 0.8, 0.6) gives (0.5, 0.4, 0.3). A missing
// background counts as white.
std::optional<Relief> relief_of(const WidgetLook& look) {
  if (!look.has_relief()) return std::nullopt;
  if (look.border_style == 'I') return Relief{{.parts = {0.5f}}, {.parts = {0.75f}}};
  const auto paper = look.background.value_or(Colour{.parts = {1}}).to_rgb();
  return Relief{{.parts = {1}}, Colour::rgb({paper[0] / 2, paper[1] / 2, paper[2] / 2})};
}

/// Inside the border, and as wide.
std::string relief(const WidgetLook& look) {
  // Two filled shapes of six corners, lit along the left and top, dark along the bottom and right,
  // meeting in slanted joints at the lower left and upper right. For 100 by 20 with a border of 2,
  // the lit one runs (2, 2), (4, 4), (4, 16), (96, 16), (98, 18), (2, 18).
  const auto colours = relief_of(look);
  const float in = look.border_width, end = 2 * in, w = look.width, h = look.height;
  // Border and relief together take two border widths on each side. They are left out when that is
  // more than half of the shorter side is needed for both sides, as with a border of 3 in a height
  // of 10, where 12 exceeds 10.
  if (!colours || 2 * end > std::min(w, h)) return "";
  // The upper right joint belongs to both shapes, so its two points are written once and used in
  // each.
  const std::string corners = numbers({w - end, h - end}) + "l " + numbers({w - in, h - in}) + "l ";
  return colours->lit.fill() + " " + numbers({in, in}) + "m " + numbers({end, end}) + "l " +
         numbers({end, h - end}) + "l " + corners + numbers({in, h - in}) + "l f\n" +
         colours->dark.fill() + " " + numbers({in, in}) + "m " + numbers({end, end}) + "l " +
         numbers({w - end, end}) + "l " + corners + numbers({w - in, in}) + "l f\n";
}

// Paints from back to front: background, relief, border. Without a border colour or width only the
// background is left. Colours, line width and dashes stay set afterwards, so callers put the
// result between q and Q.
std::string frame(const WidgetLook& look) {
  float w = look.width, h = look.height, line = look.border_width;
  std::string content;
  if (look.background) content += look.background->fill() + " 0 0 " + numbers({w, h}) + "re f\n";
  if (!look.border || line <= 0) return content;
  content += relief(look) + look.border->stroke() + " " + numbers({line}) + "w ";
  if (look.border_style == 'D') content += "[3] 0 d ";
  // An underline is a single stroke along the bottom edge, raised by half its width so that all of
  // it is inside the box.
  if (look.border_style == 'U')
    return content + "0 " + numbers({line / 2}) + "m " + numbers({w, line / 2}) + "l S\n";
  // A stroke spreads to both sides of its path. The rectangle is therefore moved in by half the
  // line and made one line smaller: a width of 100 with a line of 2 gives a path from 1 to 99. The
  // lower limit of 0 keeps tiny widgets from getting negative sizes.
  return content + numbers({line / 2, line / 2, std::max(w - line, 0.f), std::max(h - line, 0.f)}) +
         "re S\n";
}

// A circle in the middle of the widget, used for the ring of a radio button with factor 1 and for
// its dot with 0.45. In a box of 20 by 20 a border of 1 gives a radius of 9.5, whose stroke just
// reaches the edge; the dot has no border and gets 4.5.
std::string round_frame(const WidgetLook& look, float factor, std::optional<Colour> fill,
                        std::optional<Colour> border) {
  float line = border ? look.border_width : 0;
  float r = factor * std::max(std::min(look.width, look.height) / 2 - line / 2, 0.5f);
  // Four Bezier curves make the circle, one for each quarter. 0.5522848 of the radius is the usual
  // distance of the control points at which such a curve comes very close to an arc.
  float x = look.width / 2, y = look.height / 2, c = 0.5522848f * r;
  bool strokes = border && line > 0;
  if (!fill && !strokes) return "";
  std::string content;
  if (fill) content += fill->fill() + " ";
  if (strokes) content += border->stroke() + " " + numbers({line}) + "w ";
  content += numbers({x + r, y}) + "m " + numbers({x + r, y + c, x + c, y + r, x, y + r}) + "c " +
             numbers({x - c, y + r, x - r, y + c, x - r, y}) + "c " +
             numbers({x - r, y - c, x - c, y - r, x, y - r}) + "c " +
             numbers({x + c, y - r, x + r, y - c, x + r, y}) + "c h ";
  // One operator paints the path, since painting also ends it: B fills and strokes, f only fills,
  // S only strokes. The early return above has ruled out the case of neither.
  return content + (fill && strokes ? "B\n" : fill ? "f\n" : "S\n");
}

/// A radio button's: two halves of a ring, the lit one at the upper left.
std::string round_relief(const WidgetLook& look) {
  const auto colours = relief_of(look);
  // The ring is one line wide and lies directly inside the border. In a box of 20 with a border of
  // 2, the border covers the radii 8 to 10 and the relief 6 to 8, so its middle is at 7.
  const float line = look.border_width, r = std::min(look.width, look.height) / 2 - 1.5f * line;
  if (!colours || r <= line) return "";
  const float c = 0.5522848f * r;
  // Draws a half circle from the right end to the left one, over the top for side 1 and under the
  // bottom for side -1, around the origin.
  const auto half = [&](const Colour& colour, float side) {
    return colour.stroke() + " " + numbers({r, 0}) + "m " +
           numbers({r, side * c, c, side * r, 0, side * r}) + "c " +
           numbers({-c, side * r, -r, side * c, -r, 0}) + "c S\n";
  };
  // The matrix moves the origin to the middle and turns everything 45 degrees to the left, which
  // brings the upper half to the upper left.
  return "q 0.70711 0.70711 -0.70711 0.70711 " + numbers({look.width / 2, look.height / 2}) +
         "cm " + numbers({line}) + "w " + half(colours->lit, 1) + half(colours->dark, -1) + "Q\n";
}

/// The signs that buttons are marked with. Each is named by the character that ZapfDingbats, a font
/// that many machines lack, has it at: so they are drawn. 1000 units are the size of the font.
struct Sign {
  // The key that sign_content looks for. The outlines stop short of a painting operator, which
  // sign_content adds.
  char name;
  float width;
  std::string_view outline;
};
constexpr Sign signs[] = {
    {'4', 760,
     "30 330 m 150 420 l 265 225 l 390 420 530 580 705 700 c 730 665 l "
     "550 480 405 265 305 15 c 225 0 l h"},
    {'8', 776,
     "80 90 m 160 15 l 388 270 l 616 15 l 696 90 l 470 350 l 696 610 l 616 685 l 388 430 l "
     "160 685 l 80 610 l 306 350 l h"},
    {'H', 816,
     "408 700 m 505 425 l 796 418 l 565 241 l 649 -38 l 408 128 l 167 -38 l 251 241 l 20 418 l "
     "311 425 l h"},
    {'n', 761, "35 5 691 691 re"},
    {'u', 788, "394 700 m 744 350 l 394 0 l 44 350 l h"},
};

// The sign takes 0.82 of the shorter side within the border, and at least 1. For '4' in a box of
// 20 by 20 with a border of 1 the size is 18 * 0.82 = 14.76, the width 760 * 14.76 / 1000 = 11.22,
// and x is (20 - 11.22) / 2 = 4.39.
std::string sign_content(const WidgetLook& look, char name) {
  float size = std::max((std::min(look.width, look.height) - 2 * look.border_width) * 0.82f, 1.f);
  const auto* sign = std::ranges::find(signs, name, &Sign::name);
  bool is_drawn = sign != std::end(signs);
  float width = is_drawn ? sign->width : 780;
  float x = (look.width - width * size / 1000) / 2, y = (look.height - 0.7f * size) / 2;
  std::string colour = look.text.colour.fill();
  // Any other character is shown by its code from /ZaDb, with 780 as an assumed width. The name
  // must match the resource that add_state gives the form.
  if (!is_drawn)
    return fmt::format("BT /ZaDb {} Tf {} 1 0 0 1 {}Tm <{:02X}> Tj ET\n", fmt_number(size), colour,
                       numbers({x, y}), static_cast<uint8_t>(name));
  std::string scale = fmt_number(size / 1000, 5);
  // The cm stays in force after the sign, until the Q with which add_state closes the content.
  return fmt::format("{} {} 0 0 {} {}cm {} f\n", colour, scale, scale, numbers({x, y}),
                     sign->outline);
}

/// The option that a list box begins with: the one it says, unless no choice would be in sight.
size_t top_option(const FieldRecord& record, std::span<const std::string> chosen, size_t top,
                  size_t rows) {
  // Options are compared by their exported value, not by the text the reader sees.
  const auto is_chosen = [&](const FieldOption& option) {
    return std::ranges::find(chosen, option.exported) != chosen.end();
  };
  const auto& options = record.options;
  const auto first = std::ranges::find_if(options, is_chosen);
  const auto shown = std::span(options).subspan(std::min(top, options.size()));
  // The given top also stands when nothing is chosen. It may then lie past the last option, which
  // the loop in draw_options copes with by drawing no rows.
  if (first == options.end() ||
      std::ranges::any_of(shown.first(std::min(rows, shown.size())), is_chosen))
    return top;
  const auto position = static_cast<size_t>(first - options.begin());
  // Starts at the first choice, but not so late that rows stay empty at the end. With 10 options
  // and 4 rows, choice 8 gives a top of 6, which shows 6 to 9; choice 3 gives 3.
  return std::min(position, options.size() - std::min(rows, options.size()));
}

/// The text of one widget while it is laid out.
class TextContent {
 public:
  // Both arguments are kept as references and must outlive this object.
  TextContent(const WidgetLook& look, AppearanceFont& font) : look_(look), font_(font) {}

  void draw_line(std::string_view text) {
    const float size = size_of(text, TextFlow::Line);
    set_font(size);
    show(text, size, baseline(size));
  }

  // Centres each character in its own cell; those beyond the last cell are dropped. The number of
  // cells must not be 0, as the width is divided by it. With a width of 100 and 5 cells, a
  // character 6 wide in the second cell starts at 20 + (20 - 6) / 2 = 27.
  void draw_cells(std::string_view text, uint32_t cells) {
    const float size = size_of(text, TextFlow::Cells);
    set_font(size);
    float cell = look_.width / static_cast<float>(cells);
    for (uint32_t i = 0; i < cells && !text.empty(); ++i) {
      std::string_view rest = text;
      // take_character shortens rest by one character, which may be several bytes long. The
      // difference in length then tells which bytes to show.
      float width = font_.char_width(take_character(rest)) * size / 1000;
      show_at(text.substr(0, text.size() - rest.size()), size,
              cell * static_cast<float>(i) + (cell - width) / 2, baseline(size));
      text = rest;
    }
  }

  void draw_lines(std::string_view text) {
    const float size = size_of(text, TextFlow::Lines);
    set_font(size);
    float y = look_.height - room_.edge() - 0.86f * size;
    for (const std::string& line : font_.wrap(text, size, room_.line_width())) {
      // A line that is only partly below the box is still written, and the clip set by
      // WidgetAppearances::text cuts it. Only when the baseline is more than a whole letter size
      // below the bottom does the loop stop.
      if (y < -size) break;
      show(line, size, y);
      y -= line_spacing * size;
    }
  }

  /// The rows of a list box.
  void draw_options(const FieldRecord& record, std::span<const std::string> chosen,
                    std::string& behind) {
    float size = look_.text.size > 0 ? look_.text.size : 12;
    float row = size * line_spacing, frame = look_.frame_width(), y = look_.height - frame;
    set_font(size);
    // Counts the rows that fit completely, at least one, so that top_option can judge what is in
    // sight. With 48 of height and rows of 15 that is 3; the loop below still draws a fourth,
    // which is cut off at the frame.
    const auto rows = static_cast<size_t>(std::max((y - frame) / row, 1.f));
    size_t i = top_option(record, chosen, look_.top_index, rows);
    for (; i < record.options.size() && y > frame; ++i, y -= row) {
      const FieldOption& option = record.options[i];
      // The bars are collected apart from the text, because a rectangle may not be painted between
      // BT and ET and has to come before the letters to lie behind them.
      if (std::ranges::find(chosen, option.exported) != chosen.end())
        behind += "0.6 0.757 0.855 rg " + numbers({frame, y - row, look_.width - 2 * frame, row}) +
                  "re f\n";
      show(option.shown, size, y - 0.86f * size);
    }
  }

  // Moves the content out, so it is to be called once, after drawing.
  std::string take() { return std::move(content_); }

 private:
  // Centres a letter 0.72 of the size high: a height of 20 and a size of 10 give (20 - 7.2) / 2 =
  // 6.4.
  float baseline(float size) const { return (look_.height - 0.72f * size) / 2; }

  // Also sets the flow of room_, which letter_size needs when the look leaves the size open with
  // 0.
  float size_of(std::string_view text, TextFlow flow) {
    room_.flow = flow;
    return look_.text.size > 0 ? look_.text.size : letter_size(font_, text, room_);
  }

  void set_font(float size) {
    content_ += fmt::format("/F1 {} Tf {}\n", fmt_number(size), look_.text.colour.fill());
  }
  // The room left over is split for alignment 1 and put in front for 2. It is negative for a line
  // that is too long, which then sticks out on both sides when centred and on the left when
  // aligned right.
  void show(std::string_view line, float size, float y) {
    float left = room_.line_width() - font_.line_width(line, size);
    show_at(line, size,
            room_.edge() + (look_.alignment == 1   ? left / 2
                            : look_.alignment == 2 ? left
                                                   : 0),
            y);
  }
  // Tm sets the position outright rather than relative to the last one, so pieces can be placed in
  // any order.
  void show_at(std::string_view text, float size, float x, float y) {
    if (!text.empty())
      content_ += fmt::format("1 0 0 1 {}Tm {}", numbers({x, y}), font_.show(text, size));
  }

  const WidgetLook& look_;
  AppearanceFont& font_;
  // Initialised from look_, and so must stay declared after it.
  TextRoom room_{look_.width, look_.height, look_.margin()};
  std::string content_;
};

// Replaces each character by itself, so a carriage return with a line feed becomes two spaces.
std::string on_one_line(std::string text) {
  std::ranges::replace_if(
      text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return text;
}

/// A point for each character.
std::string hidden(std::string_view text) {
  std::string points;
  while (!text.empty())
    if (take_character(text) != '\n') points += "\u2022";
  return points;
}

// The text that decides on the font and, except in a list box, is drawn. A list box returns all
// its options run together, only so that one font is found for all of them; draw_options writes
// the rows from the record.
std::string shown_text(const FieldRecord& record, const WidgetLook& look,
                       std::span<const std::string> values) {
  if (record.kind == FieldKind::PushButton) return on_one_line(look.caption);
  if (record.is_list_box()) {
    std::string all;
    for (const FieldOption& option : record.options) all += option.shown;
    return all;
  }
  if (values.empty()) return "";
  if (record.kind == FieldKind::Choice) {
    // The value holds what is exported, while the option's shown text is what belongs on the page.
    // A value that matches no option is shown as it is.
    auto chosen = std::ranges::find(record.options, values.front(), &FieldOption::exported);
    return on_one_line(chosen == record.options.end() ? values.front() : chosen->shown);
  }
  // Comes before display_text, so a password is never run through the format script.
  if (record.has(Password)) return hidden(values.front());
  std::string text = display_text(values.front(), look.format_script);
  return record.has(Multiline) ? text : on_one_line(std::move(text));
}

/// How many cells the characters are spread over; 0: none.
uint32_t cells_of(const FieldRecord& record) {
  bool is_comb = record.kind == FieldKind::Text && record.has(Comb) && !record.has(Multiline) &&
                 !record.has(Password);
  return is_comb ? record.max_length.value_or(0) : 0;
}

std::string cell_lines(const WidgetLook& look, uint32_t cells) {
  constexpr uint32_t most_cells = 1000;
  // A single cell has nothing to divide. The upper limit bounds the length of the content, as
  // max_length comes from the document; the characters themselves are still spread by draw_cells.
  if (cells < 2 || cells > most_cells || !look.border || look.border_width <= 0) return "";
  std::string content = look.border->stroke() + " " + numbers({look.border_width}) + "w ";
  // Draws only the lines between cells, one fewer than there are cells: 5 cells in a width of 100
  // give lines at 20, 40, 60 and 80.
  for (uint32_t i = 1; i < cells; ++i) {
    float x = look.width / static_cast<float>(cells) * static_cast<float>(i);
    content += numbers({x, look.frame_width()}) + "m " +
               numbers({x, look.height - look.frame_width()}) + "l ";
  }
  return content + "S\n";
}

}  // namespace

// Tries a built-in font first, then the form's own font, then whatever AppearanceFont::choose
// finds. Text that needs its neighbours goes straight to the last. The result may still lack
// characters, which is why can_show asks it again.
AppearanceFont WidgetAppearances::choose_font(const WidgetLook& look, std::string_view text) const {
  if (!fonts::needs_neighbours(text)) {
    auto font = AppearanceFont::choose_built_in(look.font, text);
    if (font.can_show(text)) return font;
    if (auto other = AppearanceFont::of_file(reader_, look.form_font, text)) return *other;
  }
  return AppearanceFont::choose(look.font, text);
}

bool WidgetAppearances::can_show(const FieldRecord& record, const WidgetLook& look,
                                 std::span<const std::string> values) const {
  std::string shown = shown_text(record, look, values);
  return choose_font(look, shown).can_show(shown);
}

// Returns an index, not a reference, since adding a font can move the others in memory. Fonts are
// only ever appended, so the index kept in a Drawing stays right until finish.
size_t WidgetAppearances::font_for(const WidgetLook& look, std::string_view text) {
  auto font = choose_font(look, text);
  auto same = std::ranges::find_if(fonts_, [&](auto& known) { return known.is_like(font); });
  if (same == fonts_.end()) same = fonts_.insert(same, std::move(font));
  return static_cast<size_t>(same - fonts_.begin());
}

std::string WidgetAppearances::text(const FieldRecord& record, const WidgetLook& look,
                                    std::span<const std::string> values) {
  std::string shown = shown_text(record, look, values);
  size_t font = font_for(look, shown);
  uint32_t cells = cells_of(record);
  std::string behind;
  // Holds a reference into fonts_, so font_for must not be called while this object is in use.
  TextContent text(look, fonts_[font]);
  if (record.is_list_box())
    text.draw_options(record, values, behind);
  else if (cells > 0)
    text.draw_cells(shown, cells);
  else if (record.kind == FieldKind::Text && record.has(Multiline))
    text.draw_lines(shown);
  else
    text.draw_line(shown);

  float margin = look.frame_width();
  // The frame has its own q and Q, so its colours and dashes do not reach the text. /Tx BMC to EMC
  // marks the variable part of the field, and the rectangle with W n clips it to the inside of the
  // border.
  std::string content = "q\n" + frame(look) + "Q\n/Tx BMC\nq\n" +
                        numbers({margin, margin, std::max(look.width - 2 * margin, 0.f),
                                 std::max(look.height - 2 * margin, 0.f)}) +
                        "re W n\n" + cell_lines(look, cells) + behind;
  if (!shown.empty()) content += "BT\n" + text.take() + "ET\n";
  Reference id = update_.new_object();
  // The stream waits for finish, which alone knows the font's reference. Until then the returned
  // /AP names an object that has no content.
  drawings_.push_back({id, form_entries(look), content + "Q\nEMC\n", font});
  return fmt::format("<< /N {} >>", write_reference(id));
}

Reference WidgetAppearances::add_state(const WidgetLook& look, const FieldRecord& record,
                                       bool is_on) {
  bool is_round = record.kind == FieldKind::RadioButton;
  // The first character of the caption names the sign. Without a caption a radio button gets 'l',
  // which is drawn as a dot below, and a check box '4'.
  char sign = !look.caption.empty() ? look.caption.front() : is_round ? 'l' : '4';
  std::string content =
      "q\n" + (is_round ? round_frame(look, 1, look.background, look.border) + round_relief(look)
                        : frame(look));
  if (is_on) {
    if (is_round && sign == 'l')
      content += round_frame(look, 0.45f, look.text.colour, std::nullopt);
    else
      content += sign_content(look, sign);
  }
  return update_.add_stream(
      form_entries(look) +
          "/Resources << /Font << /ZaDb << /Type /Font /Subtype /Type1 /BaseFont /ZapfDingbats >> "
          ">> >>",
      SourceBytes::own(content + "Q\n"));
}

// Adds two streams to the update each time it is called. The on state must bear the name from the
// record, because the widget picks its look by that name.
std::string WidgetAppearances::button(const FieldRecord& record, const WidgetLook& look) {
  Reference on = add_state(look, record, true), off = add_state(look, record, false);
  return fmt::format("<< /N << {} {} /Off {} >> >>", write::write_name(record.on_state),
                     write_reference(on), write_reference(off));
}

namespace {

/// Some writers put "q Q" where nothing is to be seen.
bool draws(std::string_view content) {
  using content::lexer::Token;
  // Operators that put something on the page. Those that only set colours, build paths or clip are
  // missing on purpose, so a stream of "q Q" counts as drawing nothing.
  constexpr std::string_view drawing[] = {"S",  "s",  "f",  "F",  "f*", "B", "B*", "b",
                                          "b*", "Do", "sh", "Tj", "TJ", "'", "\""};
  Token token;
  for (size_t position = 0; content::lexer::next_token(content, position, token);)
    if (token.kind == Token::Kind::InlineImage ||
        (token.kind == Token::Kind::Operator &&
         std::ranges::find(drawing, token.text) != std::end(drawing)))
      return true;
  return false;
}

/// Writers that leave the fields to every program give some boxes a look that draws nothing.
bool shows_empty_box(const Reader& reader, const FieldRecord& record) {
  // Has to come first: the lines below take the AP, N and Off entries for granted.
  if (!record.has_off_look) return false;
  const auto widget = reader.get_object(record.widget);
  const Object looks = reader.resolve(*widget->dictionary(), "AP");
  const Object states = reader.resolve(*looks.dictionary(), "N");
  const Reference* off = states.dictionary()->get("Off")->reference();
  const auto look = off ? reader.get_object(*off) : Result<FetchedObject, ReadError>();
  const auto content = look && look->is_stream ? reader.stream_data(*look) : Err(ReadError());
  return content && draws(content->view());
}

}  // namespace

std::optional<std::string> WidgetAppearances::undrawn(const FormTree& tree,
                                                      const FieldRecord& record) {
  if (record.kind == FieldKind::Signature) return std::nullopt;
  const auto look = WidgetLook::read(tree, record);
  if (record.is_button())
    return record.has_on_look && (!look.has_frame() || shows_empty_box(tree.reader(), record))
               ? std::nullopt
               : std::optional(button(record, look));
  // A push button counts as having no value, so its caption is drawn only if it has no look yet. A
  // field with a value is drawn again even when it has a look.
  const bool has_value = (record.kind != FieldKind::PushButton && !record.values.empty()) ||
                         (record.is_list_box() && !record.options.empty());
  if ((!has_value && record.has_look) || !can_show(record, look, record.values))
    return std::nullopt;
  return text(record, look, record.values);
}

// Fonts go first, in the order of fonts_, so that the index in each Drawing also finds its
// reference. If one fails, no drawing is written and the reserved objects stay empty. The contents
// are moved out, so a second call would not have them.
bool WidgetAppearances::finish() {
  std::vector<std::string> references;
  for (const AppearanceFont& font : fonts_) {
    auto written = font.write(update_);
    if (!written) return false;
    references.push_back(std::move(*written));
  }
  for (Drawing& drawing : drawings_)
    update_.add_stream(drawing.id,
                       fmt::format("{}/Resources << /Font << /F1 {} >> >>", drawing.entries,
                                   references[drawing.font]),
                       SourceBytes::own(std::move(drawing.content)));
  return true;
}

}  // namespace pdf_editor::pdf::acroform
