/*
 * Turns lines from the order in which they are read into the order in which they stand, with ICU's
 * bidirectional algorithm. read_as_part_of works on lines still in reading order and puts a
 * direction mark in front where a line alone would be taken the other way. visual_order can then
 * take the direction from that mark, and reordering drops it. When ICU reports an error, the text
 * stays in reading order.
 */
#include "pdf_engine/fonts/visual_order.h"

#include <unicode/ubidi.h>
#include <unicode/unistr.h>
#include <unicode/ushape.h>

#include <algorithm>
#include <memory>

namespace pdf_editor::pdf::fonts {
namespace {

std::string reordered(const icu::UnicodeString& text) {
  UErrorCode error = U_ZERO_ERROR;
  std::unique_ptr<UBiDi, decltype(&ubidi_close)> order(ubidi_open(), &ubidi_close);
  ubidi_setPara(order.get(), text.getBuffer(), text.length(), UBIDI_DEFAULT_LTR, nullptr, &error);
  icu::UnicodeString result;
  UChar* buffer = result.getBuffer(text.length() + 1);
  int32_t length = ubidi_writeReordered(order.get(), buffer, text.length() + 1,
                                        UBIDI_DO_MIRRORING | UBIDI_REMOVE_BIDI_CONTROLS, &error);
  result.releaseBuffer(U_SUCCESS(error) ? length : 0);
  std::string utf8;
  (U_SUCCESS(error) ? result : text).toUTF8String(utf8);
  return utf8;
}

UBiDiDirection direction_of(std::string_view text) {
  const auto all = icu::UnicodeString::fromUTF8({text.data(), static_cast<int32_t>(text.size())});
  return ubidi_getBaseDirection(all.getBuffer(), all.length());
}

}  // namespace

void read_as_part_of(std::string_view paragraph, std::span<std::string> lines) {
  // In UTF-8, 0xd6 is the first byte of U+0580 to U+05BF, so smaller bytes alone mean characters
  // below the Hebrew block, where the first letters that run leftwards stand.
  if (std::ranges::all_of(paragraph, [](char c) { return static_cast<uint8_t>(c) < 0xd6; })) return;
  constexpr std::string_view leftwards = "\u200f", rightwards = "\u200e";
  const bool is_leftwards = direction_of(paragraph) == UBIDI_RTL;
  // A line without letters has no direction and counts as rightwards, so "123" gets the mark in a
  // leftwards paragraph.
  for (std::string& line : lines)
    if (is_leftwards != (direction_of(line) == UBIDI_RTL))
      line.insert(0, is_leftwards ? leftwards : rightwards);
}

VisualOrder visual_order(std::string_view line) {
  auto text = icu::UnicodeString::fromUTF8({line.data(), static_cast<int32_t>(line.size())});
  auto direction = ubidi_getBaseDirection(text.getBuffer(), text.length());
  bool has_right_to_left = direction == UBIDI_RTL;
  // A line that begins with Latin letters may still hold Hebrew or Arabic further on.
  for (int32_t i = 0; !has_right_to_left && i < text.length(); ++i)
    has_right_to_left = text[i] >= 0x590 && text[i] < 0x900;
  if (!has_right_to_left) return {std::string(line), std::string(line)};

  icu::UnicodeString joined;
  UErrorCode error = U_ZERO_ERROR;
  // The letters are shaped in reading order, as the flags say, so this has to come before
  // reordering.
  int32_t length = u_shapeArabic(text.getBuffer(), text.length(),
                                 joined.getBuffer(text.length() + 1), text.length() + 1,
                                 U_SHAPE_LETTERS_SHAPE | U_SHAPE_TEXT_DIRECTION_LOGICAL, &error);
  joined.releaseBuffer(U_SUCCESS(error) ? length : 0);
  return {reordered(text), reordered(U_SUCCESS(error) ? joined : text)};
}

}  // namespace pdf_editor::pdf::fonts
