/*
 * Checks the translator from its text rules up to whole runs of a small English-German model. The
 * helpers for sentences, languages and lost signs are tested without a model; the other tests load
 * one through Translator::load and compare complete answers. The files come from model_files(), or
 * from plain_files() with another decoder, and both have to lead to the same words. Files and
 * vocabularies that do not fit have to be refused with an error.
 */
#include "pdf_engine/translation/translator.h"

#include <gtest/gtest.h>

#include "pdf_engine/translation/sentences.h"
#include "support/test_files.h"

namespace pdf_editor::translation {
namespace {

Translator::ModelFiles model_files() {
  Translator::ModelFiles files;
  for (const auto& file : std::filesystem::directory_iterator(test_file("models/marian")))
    files.push_back(file.path());
  return files;
}

/// The same with a decoder that keeps nothing from token to token.
Translator::ModelFiles plain_files() {
  auto files = model_files();
  // Any file whose name begins with "decoder" gives way to the plain one; the rest of the model
  // stays the same.
  for (auto& file : files)
    if (file.filename().string().starts_with("decoder"))
      file = test_file("models/plain/decoder_model.onnx");
  return files;
}

TEST(Translation, KnowsWhatMustNotGetLost) {
  EXPECT_TRUE(has_words("12 km"));
  // Single letters do not count as words, so a formula has none, while "km" is enough.
  EXPECT_FALSE(has_words("a b c = 12"));
  // Signs may change places, as the currency signs do here. They are counted, though: two "≤" in
  // the text and one in the answer is a loss.
  EXPECT_FALSE(has_lost_signs("It costs €5, or £4.", "Es kostet 5 €, oder 4 £."));
  EXPECT_TRUE(has_lost_signs("where a ≤ b ≤ c", "wobei a ≤ b c"));
}

TEST(Translation, CutsTextIntoSentences) {
  using Sentences = std::vector<std::string_view>;
  // Blanks belong to the sentence before them, or to the first one if they lead the line, so the
  // pieces joined together give the line again. A full stop behind an abbreviation or a bare
  // number ends nothing, nor does a mark followed by a small letter.
  const Sentences cases[] = {
      {"Dr. Smith arrived. ", "He left."},
      {"See fig. 3 for that; and more."},
      {"It costs 5. Then we go."},
      {"Version 2.0 is out! ", "“Good.” ", "(Yes.)"},
      {"Really! he said."},
      {"He said “no.” ", "Then he went."},
      {"  Ende der z.B. Liste… ", "Ök."},
  };
  for (const Sentences& sentences : cases) {
    std::string line;
    for (const std::string_view sentence : sentences) line += sentence;
    EXPECT_EQ(sentences_of(line), sentences);
  }
  EXPECT_FALSE(has_words("12:30 a"));
}

TEST(Translation, TellsLanguages) {
  // Two words are too few to tell a language by, even if both are German, and figures tell
  // nothing.
  const std::pair<const char*, std::optional<Language>> cases[] = {
      {"der Vertrag ist gültig", Language::German},
      {"The money went to the library.", Language::English},
      {"Ez a könyv nagyon jó, és ő is szereti.", Language::Hungarian},
      {"Aceasta este o carte şi nu un ziar.", Language::Romanian},
      {"Nous allons à la plage avec les enfants.", Language::French},
      {"El niño está en la casa con su madre.", Language::Spanish},
      {"der die", std::nullopt},
      {"12 34 56 78", std::nullopt},
  };
  for (const auto& [text, language] : cases) EXPECT_EQ(detect_language(text), language) << text;
}

TEST(Translation, RunsAModel) {
  auto translator = Translator::load({model_files()}, Language::German);
  ASSERT_TRUE(translator) << translator.error().reason;
  // The texts include a repeated one, one without words, and one with an empty line inside and
  // blanks at its end. Answers come back in the same order, one for each text, with all of that
  // spacing kept.
  const std::vector<std::string> texts{"hello red house",
                                       "The library grew.\n\nWhere is 12:30? Zürich!  ", "12:30",
                                       "hello red house"};
  const JobControl job = JobControl::watched();
  const auto answer = translator->translate(texts, job);
  ASSERT_TRUE(answer) << answer.error().reason;
  EXPECT_EQ(*answer, (std::vector<std::string>{
                         "hallo rotes haus", "Die Bibliothek wuchs.\n\nWohin ist 12:30? Zürich!  ",
                         "12:30", "hallo rotes haus"}));
  EXPECT_EQ(job.progress().done, 1);

  // The job is cancelled only after its first run has been checked; the next run with it must then
  // end as cancelled and not as some other failure.
  job.cancel();
  EXPECT_TRUE(translator->translate({"the red house"}, job).error().is_cancelled);

  auto plain = Translator::load({plain_files()}, Language::German);
  ASSERT_TRUE(plain) << plain.error().reason;
  // Keeping state between tokens may only save work, so a decoder without it has to give exactly
  // the same answers.
  EXPECT_EQ(plain->translate(texts), *answer);
}

TEST(Translation, LosesNothingOfLongSentences) {
  auto translator = Translator::load({model_files()}, Language::German);
  ASSERT_TRUE(translator);
  const std::pair<const char*, const char*> words[] = {
      {"the ", "der "},      {"red ", "rotes "},          {"house, ", "haus, "}, {"and ", "und "},
      {"books ", "Bücher "}, {"library ", "Bibliothek "}, {"grew ", "wuchs "}};
  std::string text, expected;
  // 420 words are sixty rounds of the seven pairs. There is no full stop among them, so the text
  // offers no end of a sentence to cut at. Each word brings its own blank, so the expected answer
  // is simply the translations in a row.
  for (int i = 0; i < 420; ++i) {
    text += words[i % 7].first;
    expected += words[i % 7].second;
  }
  EXPECT_EQ(translator->translate({text})->front(), expected);

  EXPECT_EQ(translator->translate({"The income was 1,000,000,000."})->front(),
            "Die Einkommen war 1,000,000,000.");

  // Nor of words that stand further apart.
  std::string wide;
  // Doubles each blank. How many blanks come back is left open: they are removed from both sides,
  // and only the letters and their order are compared. This changes `expected`, so it has to
  // follow the exact comparison above.
  for (const char c : text) wide += c == ' ' ? "  " : std::string(1, c);
  std::string answer = translator->translate({wide})->front();
  std::erase(answer, ' ');
  std::erase(expected, ' ');
  EXPECT_EQ(answer, expected);
}

TEST(Translation, RefusesFilesThatAreNoModel) {
  EXPECT_EQ(Translator::load({{}}, Language::German).error().reason,
            "the model could not run: source.spm is missing");
  auto files = model_files();
  // The model's own decoder goes first, so the path added next is the only one whose name begins
  // like a decoder.
  std::erase_if(files,
                [](const auto& it) { return it.filename().string().starts_with("decoder"); });
  files.push_back(test_file("one-page.pdf").parent_path() / "models" / "decoder-missing");
  EXPECT_FALSE(Translator::load({files}, Language::German));

  // Each vocabulary gets one step further than the one before: no object, no entries, a number
  // outside the range of its single entry (only 0 would fit), and finally good numbers but no
  // "<pad>".
  const std::pair<const char*, const char*> vocabularies[] = {
      {"[]", "the vocabulary is no object"},
      {"{}", "vocabulary size"},
      {R"({"</s>": 1})", "vocabulary numbers"},
      {R"({"</s>": 0})", "<pad>"}};
  // The literal is in two parts because "a" is a hexadecimal digit: written together, it would
  // become part of the escape before it.
  const std::string piece(
      "\x0a\x03\x0a\x01"
      "a");
  for (const auto& [vocabulary, reason] : vocabularies)
    EXPECT_EQ(SentencePieces::read(piece, vocabulary).error().reason,
              std::string("word pieces: ") + reason);
  EXPECT_FALSE(SentencePieces::read("\x0a\x7f", R"({"</s>": 0})"));
}

}  // namespace
}  // namespace pdf_editor::translation
