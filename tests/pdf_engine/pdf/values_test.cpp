#include <fmt/format.h>
#include <gtest/gtest.h>

#include <cmath>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::pdf {
namespace {

/// What a value was understood as, in one notation for each kind.
std::string describe(const Object& value) {
  if (const auto* id = value.reference()) return "ref " + write::write_reference(*id);
  if (value.integer()) return fmt::format("int {}", *value.integer());
  if (value.name()) return "name " + *value.name();
  if (value.string()) return "text " + *value.string();
  std::string text;
  if (const auto* list = value.array()) {
    for (const Spanned& element : *list) text += describe(element.value) + ", ";
    return "[" + text + "]";
  }
  if (const auto* entries = value.dictionary()) {
    for (const DictEntry& entry : entries->entries)
      text += entry.key + ": " + describe(entry.value) + ", ";
    return "{" + text + "}";
  }
  return "other " + std::get<Object::Other>(value.value()).text;
}

std::string parsed(std::string_view source, parse::Syntax syntax = parse::Syntax::Strict) {
  parse::Cursor cursor{source, 0, syntax};
  const auto value = parse::parse_value(cursor);
  return value ? describe(value->value) : "nothing";
}

TEST(Values, AreReadAsTheyAreWritten) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"12 0 R", "ref 12 0 R"},
      {"12 % comment\n0 R", "ref 12 0 R"},
      {"12 70000 R", "int 12"},
      {"-3 0 R", "int -3"},
      {"4294967296 0 R", "int 4294967296"},
      {"99999999999999999999", "other 99999999999999999999"},
      {".5", "other .5"},
      {"/A#20B", "name A#20B"},
      {"(x(y)\\(z)", "text x(y)(z"},
      {"(a\\\nb\r\nc\\101\\0053\\777)",
       "text ab\ncA\x05"
       "3\xFF"},
      {"<41 4>", "text A@"},
      {"[1 2 0 R [true]]", "[int 1, ref 2 0 R, [other true, ], ]"},
      {"<</Type/Page/Type/Pages>>", "{Type: name Page, Type: name Pages, }"},
      {"[1 2", "nothing"},
      {"<< /A 1 /B >>", "nothing"},
      {"<< A 1 >>", "nothing"},
      {"<4G>", "nothing"},
      {"(never ends", "nothing"},
  };
  for (const auto& [source, expected] : cases) EXPECT_EQ(parsed(source), expected) << source;
}

TEST(Values, OfAKeyThatStandsTwiceTheLastCounts) {
  parse::Cursor cursor{"<< /A 1 /B 2 /A 3 >>"};
  EXPECT_EQ(parse::parse_value(cursor)->value.dictionary()->get("A")->integer(), 3);
}

TEST(Values, ThatAreDamagedGiveWhatCanBeRead) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"<< /A 1 /B >>", "{A: int 1, B: other null, }"},
      {"<< A 1 /C 2 >>", "{C: int 2, }"},
      {"<< /A [1 2 endobj 3 0 obj", "{A: [int 1, int 2, ], }"},
      {"<< /A 1 \n3 0 obj\n<< /B 2 >> stream", "{A: int 1, }"},
      {"<< /A (never ends endobj", "{A: text never ends , }"},
      {"<< /A << /L 0 >>stream\nendstream /B [<< >> stream\nx endstream] /C 2 >>",
       "{A: {L: int 0, }, B: [{}, ], C: int 2, }"},
      {"<< /A << /L 0 >> stream\n/B 1 >> endstream endobj", "{A: {L: int 0, }, }"},
  };
  for (const auto& [source, expected] : cases)
    EXPECT_EQ(parsed(source, parse::Syntax::Forgiving), expected) << source;
}

TEST(Values, NestedTooDeeplyAreRefused) {
  const auto nested = [](int levels) {
    return std::string(levels, '[') + std::string(levels, ']');
  };
  EXPECT_NE(parsed(nested(65)), "nothing");
  EXPECT_EQ(parsed(nested(66)), "nothing");
}

TEST(Values, KnowTheirSourceText) {
  const std::string source = " << /ID [<01> <02>] /N 0.50 >> ";
  parse::Cursor cursor{source};
  const auto value = parse::parse_value(cursor);
  ASSERT_TRUE(value);
  const Dictionary& dictionary = *value->value.dictionary();
  EXPECT_EQ(dictionary.entry_text(source, "ID"), "/ID [<01> <02>]");
  EXPECT_EQ(dictionary.get("N")->number(), 0.5);
  EXPECT_EQ(value->span, (Span{1, source.size() - 1}));
}

TEST(TextStrings, AreOneByteACharacterWhereReadersAgree) {
  using namespace std::string_literals;
  const std::pair<std::string, std::string> cases[] = {
      {"", ""},
      {"Café", "Caf\xE9"},
      {"a\tb", "\xFE\xFF\0a\0\t\0b"s},
      {"€", "\xFE\xFF\x20\xAC"},
      {"\u00A0", "\xFE\xFF\0\xA0"s},
      {"🙂", "\xFE\xFF\xD8\x3D\xDE\x42"},
  };
  for (const auto& [text, bytes] : cases) {
    EXPECT_EQ(text_string(text), bytes) << text;
    EXPECT_EQ(decode_text_string(bytes), text);
  }
}

TEST(TextStrings, OfOtherProgramsAreUnderstood) {
  EXPECT_EQ(decode_text_string("\x97\x9B\xA0\x8D"), "Šł€“");
  EXPECT_EQ(decode_text_string("\xEF\xBB\xBFő"), "ő");
  EXPECT_EQ(decode_text_string("\xFF\xFE\x51\x01"), "ő");
  EXPECT_EQ(decode_text_string("\xFE\xFF\xD8\x3D!"), "\uFFFD");
}

TEST(Names, AreEscapedOnce) {
  EXPECT_EQ(write::write_name("A B#1,é"), "/A#20B#231,#C3#A9");
  EXPECT_EQ(decode_name("A#20B#231#4"), "A B#1#4");
}

TEST(Numbers, HaveThreeDecimalsAtMost) {
  const std::pair<float, std::string_view> cases[] = {
      {1, "1"},          {0.5, "0.5"},    {12.3456f, "12.346"}, {-0.0004f, "0"},
      {0.0625, "0.062"}, {2.0005f, "2"},  {100, "100"},         {-0.0f, "0"},
      {NAN, "0"},        {INFINITY, "0"}, {1234567, "1234567"},
  };
  for (const auto& [number, text] : cases) EXPECT_EQ(write::fmt_number(number), text);
}

TEST(Arrays, TakeAnotherReference) {
  EXPECT_EQ(write::append_reference("[1 0 R 2 0 R]", 7), "[1 0 R 2 0 R 7 0 R]");
  EXPECT_EQ(write::append_reference("[ \n]", 7), "[7 0 R]");
  EXPECT_EQ(write::append_reference("1 0 R", 7), std::nullopt);
}

TEST(Dates, AreWrittenWithTheirZone) {
  EXPECT_EQ(date::format_pdf_date(0, 120), "D:19700101020000+02'00'");
  EXPECT_EQ(date::format_pdf_date(1'709'164'800, -90), "D:20240228223000-01'30'");
  EXPECT_EQ(date::parse_pdf_date("D:20240228223000-01'30'"), 1'709'164'800);
  EXPECT_EQ(date::parse_pdf_date("D:1970"), 0);
  EXPECT_EQ(date::parse_pdf_date("D:20241331"), std::nullopt);
  EXPECT_EQ(date::parse_pdf_date("yesterday"), std::nullopt);
}

}  // namespace
}  // namespace pdf_editor::pdf
