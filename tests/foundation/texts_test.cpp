/*
 * Checks the translated texts and the way numbers, file sizes and locale names are handled. The
 * language is one setting for the whole program, so tests change it with set_language and the
 * fixture puts English back after each of them. Expected texts are written out in full, which ties
 * these tests to the translations.
 */
#include "foundation/texts.h"

#include <gtest/gtest.h>

namespace foundation {
namespace {

struct Texts : testing::Test {
  ~Texts() override { set_language(Language::English); }
};

TEST_F(Texts, SpeakTheLanguageThatIsSet) {
  // The value itself contains a placeholder, which must stay as it is and not be filled in again.
  EXPECT_EQ(tr("document.unsaved", {{"name", "a {name}.pdf"}}),
            "“a {name}.pdf” has unsaved changes.");
  set_language(Language::German);
  EXPECT_EQ(tr("document.unsaved", {{"name", std::string("b.pdf")}}),
            "„b.pdf“ hat nicht gespeicherte Änderungen.");
  EXPECT_EQ(tr("common.cancel"_text), "Abbrechen");
}

// French treats 0 as singular. Slovak has a form for 2 to 4 that 22 does not take. Romanian adds
// "de" at 20 but not at 101.
TEST_F(Texts, TakeThePluralOfTheLanguage) {
  struct Case {
    Language language;
    uint64_t count;
    std::string_view text;
  } cases[] = {
      {Language::English, 0, "0 pages"},        {Language::English, 1, "1 page"},
      {Language::French, 0, "0 page"},          {Language::French, 2, "2 pages"},
      {Language::Slovak, 1, "1 strana"},        {Language::Slovak, 4, "4 strany"},
      {Language::Slovak, 5, "5 strán"},         {Language::Slovak, 22, "22 strán"},
      {Language::Romanian, 1, "1 pagină"},      {Language::Romanian, 0, "0 pagini"},
      {Language::Romanian, 20, "20 de pagini"}, {Language::Romanian, 101, "101 pagini"},
  };
  for (const Case& c : cases) {
    set_language(c.language);
    EXPECT_EQ(tr_count("pages.count", c.count), c.text);
  }
}

TEST_F(Texts, SayHowLargeAFileIs) {
  // Units are steps of 1000. Small files count as 1 KB, 999'999 rounds up without changing its
  // unit, and 99.96 MB rounds to 100 and loses its decimal.
  const std::pair<uint64_t, std::string_view> cases[] = {
      {300, "1\u00a0KB"},          {999'999, "1000\u00a0KB"},    {1'500'000, "1.5\u00a0MB"},
      {99'960'000, "100\u00a0MB"}, {250'000'000, "250\u00a0MB"},
  };
  for (const auto& [bytes, text] : cases) EXPECT_EQ(size_text(bytes), text);
  set_language(Language::German);
  EXPECT_EQ(size_text(1'500'000), "1,5\u00a0MB");
  EXPECT_EQ(decimal_text(11.97), "12");
  EXPECT_EQ(decimal_text(10.5), "10,5");
}

TEST_F(Texts, KnowTheLanguageOfALocale) {
  EXPECT_EQ(language_of_locale("DE_at.UTF-8@euro"), Language::German);
  EXPECT_EQ(language_of_locale("sk"), Language::Slovak);
  // Three letters are not cut down to a known two.
  for (auto other : {"", "C.UTF-8", "deu", "pl_PL"})
    EXPECT_EQ(language_of_locale(other), std::nullopt);
}

}  // namespace
}  // namespace foundation
