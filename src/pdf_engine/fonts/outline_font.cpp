#include "pdf_engine/fonts/outline_font.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf::fonts {
namespace {

constexpr size_t first_code = 33;  // no blank, which word spacing would widen

std::string glyph_name(char32_t character) {
  return fmt::format("{}{:04X}", character > 0xffff ? "u" : "uni", uint32_t{character});
}

// What follows writes the Compact Font Format.

void add16(std::string& bytes, size_t value) {
  bytes += {static_cast<char>(value >> 8), static_cast<char>(value)};
}

void add_number(std::string& program, float value) {
  constexpr char two_bytes = 28;
  constexpr float most = 32000;  // damaged fonts may draw anywhere
  program += two_bytes;
  add16(program, static_cast<uint16_t>(static_cast<int16_t>(std::clamp(value, -most, most))));
}

/// Numbers of one length: places in the file are known only at the end.
void add_entry(std::string& dictionary, std::initializer_list<size_t> values, char operation) {
  constexpr char four_bytes = 29;
  for (const size_t value : values) {
    dictionary += four_bytes;
    add16(dictionary, value >> 16);
    add16(dictionary, value & 0xffff);
  }
  dictionary += operation;
}

std::string index_of(const std::vector<std::string>& items) {
  std::string bytes, data;
  add16(bytes, items.size());
  if (items.empty()) return bytes;
  bytes += '\4';
  const auto add_place = [&] {
    add16(bytes, (data.size() + 1) >> 16);
    add16(bytes, (data.size() + 1) & 0xffff);
  };
  add_place();
  for (const std::string& item : items) data += item, add_place();
  return bytes + data;
}

std::string program_of(const LetterShape& shape) {
  using Kind = LetterShape::Step::Kind;
  constexpr char move = 21, line = 5, curve = 8, end = 14;
  std::string program;
  add_number(program, std::round(1000 * shape.advance));
  bool has_moved = false;
  float x = 0, y = 0;
  for (const LetterShape::Step& step : shape.steps) {
    if (step.kind == Kind::Close) continue;
    // Every contour begins with a move.
    if (!has_moved && step.kind != Kind::Move) add_number(program, 0), add_number(program, 0);
    if (!has_moved && step.kind != Kind::Move) program += move;
    has_moved = true;
    for (size_t i = 0; i < (step.kind == Kind::Curve ? 3 : 1); ++i) {
      const float next_x = std::round(1000 * step.points[i].x),
                  next_y = std::round(1000 * step.points[i].y);
      add_number(program, next_x - x), add_number(program, next_y - y);
      x = next_x, y = next_y;
    }
    program += step.kind == Kind::Move ? move : step.kind == Kind::Line ? line : curve;
  }
  return program + end;
}

std::string compact_font(const std::string& name,
                         const std::vector<std::pair<char32_t, LetterShape>>& letters) {
  constexpr size_t first_own_string = 391;
  constexpr char charset = 15, programs = 17, private_part = 18, default_width = 20, zero = '\x8b';
  std::vector<std::string> names, shapes{{'\x8b', 14}};
  std::string order(1, '\0');
  for (const auto& [character, shape] : letters) {
    add16(order, first_own_string + names.size());
    names.push_back(glyph_name(character));
    shapes.push_back(program_of(shape));
  }
  const std::string widths{zero, default_width};
  const std::string front = std::string("\1\0\4\4", 4) + index_of({name});
  const std::string strings = index_of(names) + index_of({}), glyphs = index_of(shapes);
  const auto top = [&](size_t start) {
    std::string dictionary;
    add_entry(dictionary, {start}, charset);
    add_entry(dictionary, {start + order.size()}, programs);
    add_entry(dictionary, {widths.size(), start + order.size() + glyphs.size()}, private_part);
    return index_of({dictionary});
  };
  const size_t start = front.size() + top(0).size() + strings.size();
  return front + top(start) + strings + order + glyphs + widths;
}

}  // namespace

bool OutlineFont::add(char32_t character, LetterShape shape) {
  constexpr size_t most = 127 - first_code;
  if (letters_.size() == most) return false;
  letters_.emplace_back(character, std::move(shape));
  return true;
}

const LetterShape* OutlineFont::shape(char32_t character) const {
  const auto found =
      std::ranges::find(letters_, character, &std::pair<char32_t, LetterShape>::first);
  return found == letters_.end() ? nullptr : &found->second;
}

std::string OutlineFont::code(char32_t character) const {
  for (size_t i = 0; i < letters_.size(); ++i)
    if (letters_[i].first == character) return {static_cast<char>(first_code + i)};
  return "";
}

std::string OutlineFont::key() const {
  std::string key = "outlines " + name_;
  for (const auto& [character, shape] : letters_) key += fmt::format(" {}", uint32_t{character});
  return key;
}

Reference OutlineFont::write(update::IncrementalUpdate& update) const {
  std::string widths, differences;
  GlyphTexts texts;
  float left = 0, bottom = 0, right = 0, top = 0;
  for (const auto& [character, shape] : letters_) {
    texts.emplace(static_cast<uint16_t>(character), std::u32string{character});
    widths += fmt::format("{:.0f} ", 1000 * shape.advance);
    differences += " /" + glyph_name(character);
    for (const LetterShape::Step& step : shape.steps)
      for (const auto& [x, y] : step.points) {
        left = std::min(left, 1000 * x), right = std::max(right, 1000 * x);
        bottom = std::min(bottom, 1000 * y), top = std::max(top, 1000 * y);
      }
  }
  const std::string tagged = subset_tag(texts) + name_, name = write::write_name(tagged);
  const Reference file =
      update.add_stream("/Subtype /Type1C /Filter /FlateDecode",
                        SourceBytes::own(deflate(compact_font("Letters", letters_))));
  enum Flags { FixedPitch = 1, Serif = 2, Nonsymbolic = 32, Italic = 64, ForceBold = 1 << 18 };
  const int flags = Nonsymbolic | (look_.generic == GenericClass::Monospace ? FixedPitch : 0) |
                    (look_.generic == GenericClass::Serif ? Serif : 0) |
                    (look_.italic ? Italic : 0) | (look_.bold ? ForceBold : 0);
  const Reference descriptor = update.add_object(fmt::format(
      "<< /Type /FontDescriptor /FontName {} /Flags {} /FontBBox [{:.0f} {:.0f} {:.0f} {:.0f}] "
      "/ItalicAngle {} /Ascent {:.0f} /Descent {:.0f} /CapHeight 700 /StemV {} /FontFile3 {} >>",
      name, flags, left, bottom, right, top, look_.italic ? -12 : 0, top, bottom,
      look_.bold ? 140 : 80, write::write_reference(file)));
  return update.add_object(fmt::format(
      "<< /Type /Font /Subtype /Type1 /BaseFont {} /FirstChar {} /LastChar {} /Widths [{}] "
      "/Encoding << /Type /Encoding /Differences [{}{}] >> /FontDescriptor {} >>",
      name, first_code, first_code + letters_.size() - 1, widths, first_code, differences,
      write::write_reference(descriptor)));
}

}  // namespace pdf_editor::pdf::fonts
