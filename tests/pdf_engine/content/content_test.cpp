#include <gmock/gmock.h>

#include "pdf_engine/content/analysis.h"

namespace pdf_editor::content {
namespace {

using analysis::ContentAnalysis;
using analysis::PdfiumObject;
using lexer::tokenize;
using ::testing::ElementsAre;
using ::testing::Optional;
using Kind = lexer::Token::Kind;

TEST(ContentWords, KnowTheirBytes) {
  std::string_view content = "[(a\\(\\053) -.5]TJ /A#42 1e3 <414> % end\n<</K true>>BDC";
  auto tokens = tokenize(content);
  ASSERT_TRUE(tokens);
  std::vector<std::string_view> words;
  for (const auto& token : *tokens)
    words.push_back(content.substr(token.span.start, token.span.size()));
  EXPECT_THAT(words, ElementsAre("[", "(a\\(\\053)", "-.5", "]", "TJ", "/A#42", "1e3", "<414>",
                                 "<<", "/K", "true", ">>", "BDC"));
  EXPECT_EQ((*tokens)[1].text, "a(+");
  EXPECT_EQ((*tokens)[2].number, -0.5);
  EXPECT_EQ((*tokens)[5].text, "A#42");
  EXPECT_EQ((*tokens)[6].kind, Kind::Operator);
  EXPECT_EQ((*tokens)[7].text, "A@");
  for (const char* broken : {"(a", "<4", "<4x>", ")", "}", "a > b", "BI /W 1 ID x"})
    EXPECT_FALSE(tokenize(broken)) << broken;
}

TEST(ContentWords, StepOverInlineImages) {
  for (const char* image : {"BI /W 4 /H 2 /BPC 8 /CS /RGB ID 0123 EI 0123456789ABCDEF EI",
                            "BI /IM true /W 9 /H 1 ID ab\nEI", "BI /F /Fl /W 9 /H 1 ID abcdEIfg EI",
                            "BI /L 6 /F /Fl ID a EI b\nEI"}) {
    auto tokens = tokenize(std::string(image) + " Q");
    ASSERT_TRUE(tokens) << image;
    ASSERT_EQ(tokens->size(), 2u) << image;
    EXPECT_EQ((*tokens)[0].span.end, std::string_view(image).size());
  }
}

std::optional<ContentAnalysis> analyse(std::string_view content) {
  auto tokens = tokenize(content);
  return tokens ? analysis::analyse_objects(*tokens) : std::nullopt;
}

TEST(ContentObjects, KnowTheirState) {
  std::string_view content =
      "q 2 0 0 2 10 10 cm 0 0 50 40 re W n 5 5 m 9 9 l S Q "
      "BT /F1 12 Tf 50 Tz (a) Tj [(b) 20] TJ 1 0 Td (c) ' 1 2 (d) \" ET /Im Do";
  auto page = analyse(content);
  ASSERT_TRUE(page);
  ASSERT_EQ(page->objects.size(), 6u);
  const auto& line = page->objects[0];
  EXPECT_EQ(line.matrix, (analysis::Matrix{2, 0, 0, 2, 10, 10}));
  ASSERT_TRUE(line.clip);
  EXPECT_EQ(line.clip->right, 110);
  EXPECT_EQ(line.block, (pdf::Span{0, content.find("Q ") + 1}));
  const auto& first = page->objects[1];
  EXPECT_EQ(first.text->successor, 2u);
  EXPECT_FALSE(page->objects[2].text->successor) << "the text was moved";
  EXPECT_EQ(first.after, content.find("ET") + 2);
  EXPECT_EQ(first.text->font, "F1");
  EXPECT_EQ(first.text->horizontal_scale, 0.5);
  EXPECT_TRUE(page->objects[4].text->spacing);
  EXPECT_FALSE(first.clip);

  using enum PdfiumObject;
  EXPECT_THAT(match_objects(page->objects, {Path, Text, Text, Text, Text, Image}),
              Optional(ElementsAre(0, 1, 2, 3, 4, 5)));
  EXPECT_THAT(match_objects(page->objects, {Path, Text, Text, Text, Text}),
              Optional(ElementsAre(0, 1, 2, 3, 4)));
  EXPECT_FALSE(match_objects(page->objects, {Path, Path}));
  EXPECT_FALSE(match_objects(page->objects, {Path}));

  auto unbalanced = analyse("Q Q q BT");
  EXPECT_EQ(unbalanced->final_depth, -1);
  EXPECT_EQ(unbalanced->min_depth, -2);
  EXPECT_TRUE(unbalanced->open_text);
  for (const char* broken : {"W n", "1 2 cm", "Tj", "[/N] TJ", "(a) \""})
    EXPECT_FALSE(analyse(broken)) << broken;
}

}  // namespace
}  // namespace pdf_editor::content
