/*
 * Describes how an element looks as a set of optional properties, and offers chained calls to fill
 * it in. Three macro lists name the properties; expanding them yields the fields, the bit numbers
 * and the cases of merge(). A chained call writes a value and marks its bit. Then merge() copies
 * marked properties only, and TextStyle::refine() turns marked text properties into pixel values.
 * A field read without asking has() may just hold its initial value.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "foundation/shared_string.h"
#include "framework/color.h"
#include "framework/geometry.h"
#include "framework/input.h"
#include "framework/text_system.h"

namespace framework {

/// A length: a bare number is logical pixels.
struct Length {
  enum class Unit : uint8_t { Auto, Pixels, Rem, Percent };
  float value = 0;
  Unit unit = Unit::Auto;

  constexpr Length() = default;
  constexpr Length(float pixels) : value(pixels), unit(Unit::Pixels) {}
  constexpr Length(double pixels) : Length(static_cast<float>(pixels)) {}
  // Without this one an int would convert equally well to float and to double, and Length(0) would
  // not compile.
  constexpr Length(int pixels) : Length(static_cast<float>(pixels)) {}
  constexpr Length(float value, Unit unit) : value(value), unit(unit) {}
  bool is_auto() const { return unit == Unit::Auto; }
  /// None for auto, and for a percentage of something unknown.
  std::optional<float> resolve(std::optional<float> whole, float rem) const {
    // With a rem of 16, rem(1.5) gives 24; percent(50) of 300 gives 150. Check for none unless
    // both the unit and the whole are known.
    if (unit == Unit::Pixels) return value;
    if (unit == Unit::Rem) return value * rem;
    if (unit == Unit::Percent && whole) return *whole * value / 100;
    return std::nullopt;
  }
  // Compares number and unit as written, so rem(1) and 16 pixels differ even where both resolve to
  // 16.
  bool operator==(const Length&) const = default;
};
constexpr Length automatic() {
  return {};
}
constexpr Length rem(float value) {
  return {value, Length::Unit::Rem};
}
constexpr Length percent(float value) {
  return {value, Length::Unit::Percent};
}
constexpr Length full() {
  return percent(100);
}

struct BoxShadow {
  Point offset;
  float blur = 0;
  float spread = 0;
  Hsla color;
  bool operator==(const BoxShadow&) const = default;
};

enum class Display : uint8_t { Block, Flex, Grid, None };
enum class Direction : uint8_t { Row, Column, RowReverse, ColumnReverse };
enum class Align : uint8_t { Start, Center, End, Stretch, Baseline };
enum class Justify : uint8_t { Start, Center, End, SpaceBetween, SpaceAround, SpaceEvenly };
enum class Overflow : uint8_t { Visible, Hidden, Scroll };
enum class Position : uint8_t { Relative, Absolute };
enum class WhiteSpace : uint8_t { Wrap, NoWrap };

// Every property once: type, name, value when nothing sets it. Text properties are inherited by
// what lies inside; all others are an element's own.
#define KELVO_LAYOUT_PROPERTIES(X)           \
  X(Display, display, Display::Block)        \
  X(Direction, direction, Direction::Row)    \
  X(Position, position, Position::Relative)  \
  X(bool, wraps, false)                      \
  X(uint16_t, grid_columns, 0)               \
  X(Align, align_items, Align::Stretch)      \
  X(Align, align_self, Align::Stretch)       \
  X(Justify, justify, Justify::Start)        \
  X(Overflow, overflow_x, Overflow::Visible) \
  X(Overflow, overflow_y, Overflow::Visible) \
  X(float, grow, 0)                          \
  X(float, shrink, 1)                        \
  X(Length, basis, Length())                 \
  X(Length, width, Length())                 \
  X(Length, height, Length())                \
  X(Length, min_width, Length())             \
  X(Length, min_height, Length())            \
  X(Length, max_width, Length())             \
  X(Length, max_height, Length())            \
  X(float, aspect_ratio, 0)                  \
  X(Length, gap_x, Length(0))                \
  X(Length, gap_y, Length(0))                \
  X(Length, padding_top, Length(0))          \
  X(Length, padding_right, Length(0))        \
  X(Length, padding_bottom, Length(0))       \
  X(Length, padding_left, Length(0))         \
  X(Length, margin_top, Length(0))           \
  X(Length, margin_right, Length(0))         \
  X(Length, margin_bottom, Length(0))        \
  X(Length, margin_left, Length(0))          \
  X(Length, top, Length())                   \
  X(Length, right, Length())                 \
  X(Length, bottom, Length())                \
  X(Length, left, Length())                  \
  X(float, border_top, 0)                    \
  X(float, border_right, 0)                  \
  X(float, border_bottom, 0)                 \
  X(float, border_left, 0)

// In all three lists a type or initial value must hold no comma outside parentheses, or the
// preprocessor would see more than three arguments.
#define KELVO_PAINT_PROPERTIES(X)            \
  X(Fill, background, Fill())                \
  X(Hsla, border_color, Hsla())              \
  X(bool, border_dashed, false)              \
  X(Corners<float>, radii, Corners<float>()) \
  X(std::vector<BoxShadow>, shadows, {})     \
  X(float, opacity, 1)                       \
  X(bool, hidden, false)                     \
  X(Cursor, cursor, Cursor::Arrow)

// This list has to be expanded last and start with font_family, because has_text_properties()
// takes every bit from there upwards for text.
#define KELVO_TEXT_PROPERTIES(X)                     \
  X(SharedString, font_family, ".SystemUIFont")      \
  X(Length, text_size, Length(13))                   \
  X(Length, line_height, percent(140))               \
  X(float, font_weight, 400)                         \
  X(FontSlant, font_slant, FontSlant::Normal)        \
  X(Hsla, text_color, black())                       \
  X(std::optional<Hsla>, text_background, {})        \
  X(std::optional<Underline>, underline, {})         \
  X(std::optional<Strikethrough>, strikethrough, {}) \
  X(TextAlign, text_align, TextAlign::Start)         \
  X(WhiteSpace, white_space, WhiteSpace::Wrap)       \
  X(bool, tabular_figures, false)                    \
  X(bool, truncate, false)                           \
  X(uint16_t, max_lines, 0)

/// A partial style: it knows which properties are set. Laid over another it replaces just those.
struct Style {
  // The place in the lists is the bit number in set_: display is 0, background 38, font_family 46,
  // max_lines 59 and Count 60. An entry added in between shifts those after it.
  enum class Property : uint8_t {
#define X(type, name, initial) name,
    KELVO_LAYOUT_PROPERTIES(X) KELVO_PAINT_PROPERTIES(X) KELVO_TEXT_PROPERTIES(X)
#undef X
        Count
  };

// Fields start with their initial value and a clear bit, so a fresh Style can be read but changes
// nothing when laid over another.
#define X(type, name, initial) type name = initial;
  KELVO_LAYOUT_PROPERTIES(X)
  KELVO_PAINT_PROPERTIES(X)
  KELVO_TEXT_PROPERTIES(X)
#undef X

  bool has(Property property) const { return set_ >> static_cast<int>(property) & 1; }
  bool has_text_properties() const { return set_ >> static_cast<int>(Property::font_family) != 0; }
  // Sets the bit only; the field must be written as well. The one has to be 64 bits wide, since
  // shifting a plain int by 46 is undefined.
  void mark(Property property) { set_ |= uint64_t{1} << static_cast<int>(property); }
  // The field keeps its last value, but merge() and TextStyle::refine() now pass over it.
  void unmark(Property property) { set_ &= ~(uint64_t{1} << static_cast<int>(property)); }
  void merge(const Style& over);

 private:
  // Bit n belongs to the Property with number n; zero means that nothing is set.
  uint64_t set_ = 0;
};
// 60 bits are in use, so four more properties fit before set_ must grow.
static_assert(static_cast<int>(Style::Property::Count) <= 64);

/// The text properties in force at one place, with lengths resolved to pixels.
struct TextStyle {
  Font font;
  // Pixels, like the line height below. Their ratio, 18 / 13, is what a later text_size keeps
  // while the line height is not fixed.
  float size = 13;
  float line_height = 18;
  bool fixed_line_height = false;  ///< else it follows the size of text further in
  Hsla color = black();
  std::optional<Hsla> background;
  std::optional<Underline> underline;
  std::optional<Strikethrough> strikethrough;
  TextAlign align = TextAlign::Start;
  WhiteSpace white_space = WhiteSpace::Wrap;
  bool truncate = false;
  uint16_t max_lines = 0;

  // Size, line height, alignment, wrapping and the line limits are not handed over; a caller that
  // needs them reads them from this TextStyle.
  TextRun run(size_t length) const {
    return {length, font, color, background, underline, strikethrough};
  }
  // Expects this object to hold the values of the surrounding text, so calls must run from the
  // outside in. A text_size of 50 per cent applied twice turns 26 into 13 and then 6.5.
  void refine(const Style& style, float rem);
  // Includes fixed_line_height: two styles with equal pixels can still differ in what they pass on
  // to text of another size.
  bool operator==(const TextStyle&) const = default;
};

/// The words for setting style, shared by containers, icons, pictures and loose styles:
///   row().gap(8).padding(4, 12).background(theme.card).radius(6).hover(style().opacity(0.8))
template <class Self>
class Styled {
 public:
// One expression, so that several can be joined by commas. A value equal to the initial one still
// counts as set: shrink(1) laid over shrink(0) wins.
#define SET(name, value) \
  (self().style_ref().mark(Style::Property::name), self().style_ref().name = (value))

  // Arrangement of what is inside
  Self flex_row() { return SET(display, Display::Flex), SET(direction, Direction::Row), self(); }
  Self flex_column() {
    return SET(display, Display::Flex), SET(direction, Direction::Column), self();
  }
  // Also switches display to Flex, whatever was chosen before; a grid() has to come later to last.
  Self direction(Direction value) {
    return SET(display, Display::Flex), SET(direction, value), self();
  }
  /// Equal columns, filled row by row.
  Self grid(int columns) {
    // The count is kept in 16 bits, so it has to lie between 0 and 65535.
    return SET(display, Display::Grid), SET(grid_columns, static_cast<uint16_t>(columns)), self();
  }
  Self wrap(bool value = true) { return SET(wraps, value), self(); }
  Self align_items(Align value) { return SET(align_items, value), self(); }
  Self align_self(Align value) { return SET(align_self, value), self(); }
  Self justify(Justify value) { return SET(justify, value), self(); }
  /// Both centred.
  Self center() { return SET(align_items, Align::Center), SET(justify, Justify::Center), self(); }
  Self gap(Length value) { return SET(gap_x, value), SET(gap_y, value), self(); }
  Self gap_x(Length value) { return SET(gap_x, value), self(); }
  Self gap_y(Length value) { return SET(gap_y, value), self(); }

  // Size
  Self width(Length value) { return SET(width, value), self(); }
  Self height(Length value) { return SET(height, value), self(); }
  Self size(Length both) { return SET(width, both), SET(height, both), self(); }
  Self size(Length w, Length h) { return SET(width, w), SET(height, h), self(); }
  Self fill() { return size(full()); }
  Self min_width(Length value) { return SET(min_width, value), self(); }
  Self min_height(Length value) { return SET(min_height, value), self(); }
  Self max_width(Length value) { return SET(max_width, value), self(); }
  Self max_height(Length value) { return SET(max_height, value), self(); }
  Self aspect_ratio(float value) { return SET(aspect_ratio, value), self(); }
  Self grow(float value = 1) { return SET(grow, value), self(); }
  Self shrink(float value = 1) { return SET(shrink, value), self(); }
  Self no_shrink() { return SET(shrink, 0), self(); }
  Self basis(Length value) { return SET(basis, value), self(); }
  /// Takes its share of the room, whatever it holds.
  Self flex(float value = 1) {
    // By the flexbox rule a zero basis leaves all the room to be split by grow: flex(1) beside
    // flex(2) in 300 pixels get 100 and 200 when nothing else limits them.
    return SET(grow, value), SET(shrink, 1), SET(basis, Length(0)), self();
  }

  // Space around
  Self padding(Length all) { return padding(all, all); }
  // Vertical comes first: padding(4, 12) puts 4 above and below and 12 at the sides. The Self
  // returned by padding_y() can be dropped because the values are already in this object's style.
  Self padding(Length y, Length x) { return padding_y(y), padding_x(x); }
  Self padding_x(Length value) {
    return SET(padding_left, value), SET(padding_right, value), self();
  }
  Self padding_y(Length value) {
    return SET(padding_top, value), SET(padding_bottom, value), self();
  }
  Self padding_top(Length value) { return SET(padding_top, value), self(); }
  Self padding_right(Length value) { return SET(padding_right, value), self(); }
  Self padding_bottom(Length value) { return SET(padding_bottom, value), self(); }
  Self padding_left(Length value) { return SET(padding_left, value), self(); }
  Self margin(Length all) { return margin(all, all); }
  Self margin(Length y, Length x) { return margin_y(y), margin_x(x); }
  Self margin_x(Length value) { return SET(margin_left, value), SET(margin_right, value), self(); }
  Self margin_y(Length value) { return SET(margin_top, value), SET(margin_bottom, value), self(); }
  Self margin_top(Length value) { return SET(margin_top, value), self(); }
  Self margin_right(Length value) { return SET(margin_right, value), self(); }
  Self margin_bottom(Length value) { return SET(margin_bottom, value), self(); }
  Self margin_left(Length value) { return SET(margin_left, value), self(); }

  // Place outside the row or column, measured from the container's edges
  Self absolute() { return SET(position, Position::Absolute), self(); }
  Self relative() { return SET(position, Position::Relative), self(); }
  // Leaves position as it is; absolute() is a separate call, in either order.
  Self inset(Length all) { return top(all), right(all), bottom(all), left(all); }
  Self top(Length value) { return SET(top, value), self(); }
  Self right(Length value) { return SET(right, value), self(); }
  Self bottom(Length value) { return SET(bottom, value), self(); }
  Self left(Length value) { return SET(left, value), self(); }
  Self overflow(Overflow value) { return SET(overflow_x, value), SET(overflow_y, value), self(); }
  Self clip() { return overflow(Overflow::Hidden); }

  // Look
  Self background(Fill value) { return SET(background, value), self(); }
  Self border(float all) {
    return border_top(all), border_right(all), border_bottom(all), border_left(all);
  }
  Self border_top(float value) { return SET(border_top, value), self(); }
  Self border_right(float value) { return SET(border_right, value), self(); }
  Self border_bottom(float value) { return SET(border_bottom, value), self(); }
  Self border_left(float value) { return SET(border_left, value), self(); }
  Self border_color(Hsla value) { return SET(border_color, value), self(); }
  Self border_dashed(bool value = true) { return SET(border_dashed, value), self(); }
  Self radius(float all) { return SET(radii, Corners<float>::all(all)), self(); }
  Self radii(Corners<float> value) { return SET(radii, value), self(); }
  Self pill() { return radius(9999); }
  /// The first shadow lies on top.
  Self shadow(std::vector<BoxShadow> value) { return SET(shadows, std::move(value)), self(); }
  Self opacity(float value) { return SET(opacity, value), self(); }
  /// Keeps its room and its measuring callbacks, but is neither painted nor touched.
  Self hidden(bool value = true) { return SET(hidden, value), self(); }
  /// Takes no room at all.
  Self removed(bool value = true) {
    // False writes nothing, because display has no single value to go back to:
    // flex_row().removed(false) must stay Flex. For the same reason it does not undo an earlier
    // removed(true).
    if (value) SET(display, Display::None);
    return self();
  }
  Self cursor(Cursor value) { return SET(cursor, value), self(); }

  // Text inside, at any depth
  Self font_family(SharedString value) { return SET(font_family, value), self(); }
  Self text_size(Length value) { return SET(text_size, value), self(); }
  Self line_height(Length value) { return SET(line_height, value), self(); }
  // With pixels or rem for the line, as in text(13, 18), text further in keeps 18 at any size;
  // with percent(140) the line follows the size.
  Self text(Length size, Length line) { return text_size(size), line_height(line); }
  Self font_weight(float value) { return SET(font_weight, value), self(); }
  Self italic() { return SET(font_slant, FontSlant::Italic), self(); }
  Self text_color(Hsla value) { return SET(text_color, value), self(); }
  Self text_background(Hsla value) { return SET(text_background, value), self(); }
  // The optional holds a value after this call, even with the default argument. To take away an
  // underline from outside, mark the property and leave it empty through style_ref().
  Self underline(Underline value = {}) { return SET(underline, value), self(); }
  Self strikethrough(Strikethrough value = {}) { return SET(strikethrough, value), self(); }
  Self text_align(TextAlign value) { return SET(text_align, value), self(); }
  Self no_wrap() { return SET(white_space, WhiteSpace::NoWrap), self(); }
  Self tabular_figures() { return SET(tabular_figures, true), self(); }
  /// One line that ends in "…" when the room is too small.
  Self truncate() { return SET(truncate, true), self(); }
  Self max_lines(int value) { return SET(max_lines, static_cast<uint16_t>(value)), self(); }

  /// Lays a ready style over what is set so far.
  Self refine(const Style& over) { return self().style_ref().merge(over), self(); }
#undef SET

 private:
  // Self must derive from Styled<Self> and offer style_ref(), or the cast is undefined. The calls
  // return Self by value, so copies have to reach the same Style; otherwise a chain on a named
  // object would lose all but its first step.
  Self& self() { return static_cast<Self&>(*this); }
};

/// A loose style, for hover and pressed looks and for styles that are handed around.
class StyleBuilder : public Styled<StyleBuilder> {
 public:
  // One Style serves all copies: a chained call returns a copy of the builder, and the next call
  // goes on filling the same Style.
  StyleBuilder() : style_(std::make_shared<Style>()) {}
  Style& style_ref() { return *style_; }
  // The reference lasts only as long as some copy of the builder lives. Whoever wants to keep the
  // look must copy the Style, not its address.
  operator const Style&() const { return *style_; }

 private:
  // Changing a copied builder changes the first one too. For an independent variant, start from a
  // new style() and refine() it.
  std::shared_ptr<Style> style_;
};
inline StyleBuilder style() {
  return {};
}

}  // namespace framework
