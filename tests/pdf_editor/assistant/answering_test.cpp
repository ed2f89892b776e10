#include "pdf_editor/assistant/answering.h"

#include <gmock/gmock.h>

#include "pdf_editor/assistant/page_reading.h"
#include "pdf_engine/engine/sample.h"

namespace pdf_editor::assistant {
namespace {

using shell::ai::chat::ChatModel;
using shell::ai::chat::Message;
using shell::ml::Error;
using ::testing::ElementsAre;
using ::testing::HasSubstr;

TEST(Assistant, ReadsCitations) {
  const std::pair<const char*, std::optional<PageNumbers>> lists[] = {
      {"3", PageNumbers{3}},
      {"3, 7", PageNumbers{3, 7}},
      {"p. 3, p. 5; 5", PageNumbers{3, 5}},
      {"Seite 3–5", PageNumbers{3, 4, 5}},
      {"5-3", std::nullopt},
      {"3-60", std::nullopt},
      {"see page 3", std::nullopt},
      {"a", std::nullopt},
      {"3,", std::nullopt},
      {"4294967295", PageNumbers{4294967295}},
  };
  for (const auto& [text, pages] : lists) EXPECT_EQ(read_page_list(text), pages) << text;

  const PageNumbers known{1, 2, 3, 4};
  const std::string text =
      without_foreign_citations("One [3]. Two [12]. Three [3, 12], [x] and [see [4]].", known);
  EXPECT_EQ(text, "One [3]. Two. Three, [x] and [see [4]].");
  EXPECT_THAT(cited_pages(text, known), ElementsAre(3, 4));
}

TEST(Assistant, CutsLongPagesWhereSomethingEnds) {
  EXPECT_EQ(tidy_text("  One  two \r\n\n\n three\t\n"), "One two\n\nthree");
  const auto count = [](std::string_view text) { return text.size(); };
  const std::vector<PageText> pages{{1, "Short page."}, {2, "A sentence here. Another one there."}};
  std::vector<std::string> texts;
  for (const Part& part : parts_of(pages, 40, count)) texts.push_back(part.text);
  EXPECT_THAT(texts, ElementsAre("[Page 1]\nShort page.\n\n", "[Page 2]\nA sentence here.\n\n",
                                 "[Page 2]\nAnother one there.\n\n"));
}

/// A token for each word; says what it was asked.
class Parrot : public ChatModel {
 public:
  explicit Parrot(uint32_t size) : size_(size) {}
  uint32_t context_size() const override { return size_; }
  size_t count_tokens(std::string_view text) const override {
    return static_cast<size_t>(
               std::ranges::count_if(text, [](char c) { return c == ' ' || c == '\n'; })) +
           1;
  }
  Result<std::string, Error> generate(const std::vector<Message>& messages, size_t most_tokens,
                                      const OnText& on_text, const JobControl&) override {
    size_t used = most_tokens;
    for (const Message& message : messages) used += count_tokens(message.content);
    EXPECT_LE(used, size_);
    asked.push_back(messages.back().content);
    const std::string answer =
        asked.back().starts_with("Below is one part") ? "- A note [1]." : "Answer [2] [9].";
    if (on_text) on_text(answer);
    return answer;
  }
  std::vector<std::string> asked;

 private:
  uint32_t size_;
};

struct Heard {
  std::string text;
  int parts = 0;
  std::optional<Outcome> outcome;
};

Heard ask(const std::shared_ptr<Parrot>& model, const std::string& pdf, Question question) {
  const engine::Engine engine = engine::test_engine();
  const auto document = engine::need(engine.open_bytes(pdf).wait());
  Work work{.engine = engine,
            .document = document.document,
            .page_count = static_cast<uint32_t>(document.pages->size()),
            .question = std::move(question),
            .language = "German",
            .model = {},
            .slot = std::make_shared<shell::ai::chat::ModelSlot>()};
  work.slot->put(model);
  auto [events, receiver] = channel<Event>();
  answer_question(work, events, {});
  Heard heard;
  while (const auto event = receiver.try_receive()) {
    if (const auto* piece = std::get_if<TextPiece>(&*event)) heard.text += piece->text;
    if (const auto* progress = std::get_if<Progress>(&*event))
      heard.parts += std::holds_alternative<ReadingPart>(*progress);
    if (const auto* outcome = std::get_if<Outcome>(&*event)) heard.outcome = *outcome;
  }
  return heard;
}

std::string book(int pages, const std::string& text) {
  std::vector<std::string> objects{"<< /Type /Catalog /Pages 2 0 R >>", ""};
  std::string kids;
  for (int i = 0; i < pages; ++i) {
    kids += fmt::format("{} 0 R ", 4 + 2 * i);
    const std::string content = fmt::format("BT /F 5 Tf 10 50 Td ({}) Tj ET", text);
    if (i == 0) objects.push_back("<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>");
    objects.push_back(
        fmt::format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 2000 80] /Contents "
                    "{} 0 R /Resources << /Font << /F 3 0 R >> >> >>",
                    5 + 2 * i));
    objects.push_back(
        fmt::format("<< /Length {} >>\nstream\n{}\nendstream", content.size(), content));
  }
  objects[1] = fmt::format("<< /Type /Pages /Kids [{}] /Count {} >>", kids, pages);
  return pdf::small_pdf(objects);
}

TEST(Assistant, AsksOnceWhenTheDocumentFits) {
  const auto model = std::make_shared<Parrot>(4000);
  const Heard heard =
      ask(model, book(3, "The library opened on many days."), {Question::Kind::Own, " When? "});
  ASSERT_TRUE(heard.outcome && *heard.outcome);
  EXPECT_EQ((*heard.outcome)->text, "Answer [2].");
  EXPECT_THAT((*heard.outcome)->cited, ElementsAre(2));
  ASSERT_EQ(model->asked.size(), 1u);
  EXPECT_THAT(model->asked[0], HasSubstr("[Page 3]\nThe library opened"));
  EXPECT_THAT(model->asked[0], HasSubstr("Question: When?\n"));
  EXPECT_THAT(model->asked[0], HasSubstr("Write in German."));
}

TEST(Assistant, TakesNotesFromALongDocument) {
  const auto model = std::make_shared<Parrot>(2000);
  std::string text;
  for (int i = 0; i < 200; ++i) text += "word ";
  const Heard heard = ask(model, book(12, text), {Question::Kind::Summary});
  ASSERT_TRUE(heard.outcome && *heard.outcome);
  EXPECT_GT(heard.parts, 1);
  EXPECT_THAT(model->asked.back(), HasSubstr("Notes from pages 1 to"));
  EXPECT_EQ(ask(std::make_shared<Parrot>(500), book(1, text), {}).outcome->error().text,
            "the model's context is too small");
}

TEST(Assistant, SaysWhenThereIsNothingToRead) {
  const Heard heard = ask(std::make_shared<Parrot>(4000), book(2, "12"), {});
  EXPECT_EQ(heard.outcome->error().text, no_text);
}

}  // namespace
}  // namespace pdf_editor::assistant
