#include "pdf_engine/pdf/edit.h"

#include <gmock/gmock.h>

#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::edit {
namespace {

using ::testing::Optional;

TEST(ByteEdits, ApplyInOrderOrNotAtAll) {
  const std::string source = "0123456789";
  const struct {
    std::vector<ByteEdit> edits;
    std::optional<std::string> result;
  } cases[] = {
      {{}, "12345678"},
      {{{5, 6, "b"}, {2, 4, "a"}}, "1a4b678"},
      {{{3, 3, "x"}, {3, 3, "y"}}, "12xy345678"},
      {{{0, 2, "outside"}, {8, 10, "outside"}}, "12345678"},
      {{{2, 4, "a"}, {2, 4, "b"}}, std::nullopt},
      {{{2, 5, "a"}, {4, 6, "b"}}, std::nullopt},
  };
  for (const auto& [edits, result] : cases)
    EXPECT_EQ(apply_edits(edits, source, {1, 9}), result) << result.value_or("overlap");
}

std::string entries_after(std::string_view source, const std::vector<EntryEdit>& edits) {
  parse::Cursor cursor{source};
  return replace_entries(source, *parse::parse_value(cursor)->value.dictionary(), edits);
}

TEST(ReplaceEntries, LeavesTheRestAsWritten) {
  EXPECT_EQ(entries_after("<< /A 1 /B 2 >>", {{"B", "3"}, {"C", "4"}}), "<< /A 1 /B 3 /C 4 >>");
  EXPECT_EQ(entries_after("<</A#20B/c /D[ 1.50 ]>>", {{"D2", std::nullopt}}),
            "<< /A#20B/c /D[ 1.50 ] >>");
  EXPECT_EQ(entries_after("<< /A 1 /A 2 /B 3 >>", {{"A", std::nullopt}}), "<< /B 3 >>");
  EXPECT_EQ(entries_after("<<>>", {{"A", "1"}, {"A", "2"}}), "<< /A 1 >>");
  EXPECT_EQ(entries_after("<<>>", {}), "<< >>");
}

TEST(RewriteValue, FollowsKeyPaths) {
  const struct {
    std::string source;
    std::vector<PathEdit> edits;
    std::optional<std::string> result;
  } cases[] = {
      {"<</Type/Annot  /F 4>>", {{{"F"}, "28"}}, "<< /Type/Annot /F 28 >>"},
      {"<< /AP << /N 1 0 R /D 2 0 R >> >>",
       {{{"AP", "N"}, "9 0 R"}},
       "<< /AP << /N 9 0 R /D 2 0 R >> >>"},
      {"<< /AP 5 0 R >>", {{{"AP", "N"}, "9 0 R"}}, "<< /AP 5 0 R >>"},
      {"<< /F 4 >>",
       {{{"AP", "N"}, "9 0 R"}, {{"AP", "D"}, "8 0 R"}},
       "<< /F 4 /AP << /N 9 0 R /D 8 0 R >> >>"},
      {"<< /F 4 >>", {{{"AP", "N"}, std::nullopt}, {{"G"}, std::nullopt}}, "<< /F 4 >>"},
      {"<< /F 4 >>", {{{"F"}, "1"}, {{"F"}, "2"}}, "<< /F 1 >>"},
      {"<< /F 4 >>", {{{}, "[1 2]"}}, "[1 2]"},
      {"<< /F 4 >>", {{{}, std::nullopt}}, std::nullopt},
      {"[1 2]", {{{"F"}, "1"}}, "[1 2]"},
  };
  for (const auto& [source, edits, result] : cases) {
    parse::Cursor cursor{source};
    EXPECT_EQ(rewrite_value(source, *parse::parse_value(cursor), edits), result) << source;
  }
}

TEST(StreamLength, IsMadeRight) {
  const struct {
    std::string source, result;
  } cases[] = {
      {"<< /Length 12 >>", "<< /Length 12 >>"},
      {"<</Length 7 0 R/A 1>>", "<</Length  12/A 1>>"},
      {"<</A 1>>", "<</A 1 /Length 12 >>"},
  };
  for (const auto& [source, result] : cases) {
    parse::Cursor cursor{source};
    std::vector<ByteEdit> edits;
    set_stream_length(*parse::parse_value(cursor)->value.dictionary(), 12, edits);
    EXPECT_THAT(apply_edits(edits, source, {0, source.size()}), Optional(result));
  }
}

}  // namespace
}  // namespace pdf_editor::pdf::edit
