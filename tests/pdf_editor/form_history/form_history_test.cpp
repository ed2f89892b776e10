#include "pdf_editor/form_history/form_history.h"

#include <gmock/gmock.h>

namespace pdf_editor::forms::history {
namespace {

using ::testing::ElementsAre;

TEST(FieldNames, OfOneMeaningHaveOneKey) {
  struct Case {
    std::string_view name, tooltip, key;
  };
  for (const Case& c : std::vector<Case>{
           {"topmostSubform[0].Page1[0].EmailCim[0]", "", "email"},
           {"form.E-Mail", "", "email"},
           {"Születési idő", "", "birth-date"},
           {"Straße", "", "address"},
           {"Tel.", "", "phone"},
           {"Hotel", "", "hotel"},
           {"company name", "", "company"},
           {"lastName2", "", "last-name"},
           {"Text1", "City", "city"},
           {"Name of father", "", "name father"},
           {"Mothers name", "", "mother"},
           {"ID card number", "", "personal-id"},
           {"Text1", "", "none"},
           {"Password", "", "none"},
           {"a", "Your PIN", "none"},
           {"Číslo účtu", "", "none"},
           {"Kontonummer", "", "none"},
       }) {
    auto key = field_key(c.name, c.tooltip);
    EXPECT_EQ(key ? key->key : "none", c.key) << c.name;
  }
  EXPECT_TRUE(field_key("Verification code", "")->short_numbers_are_secret);
  EXPECT_FALSE(field_key("Zip code", "")->short_numbers_are_secret);
}

TEST(FieldNames, TellPaymentNumbersByTheirCheckDigits) {
  for (const char* number : {"4111 1111 1111 1111", "gb82 west-1234 5698 7654 32"})
    EXPECT_TRUE(is_payment_number(number)) << number;
  for (const char* number :
       {"4111 1111 1111 1112", "GB82 WEST 1234 5698 7654 33", "0612345678", ""})
    EXPECT_FALSE(is_payment_number(number)) << number;
}

TEST(History, OffersWhatWasUsedMost) {
  History history = History::read("");
  history.add("name", "Anna Müller", 5);
  history.add("name", "Muriel", 5);
  history.add("name", "Muriel", 0);
  history.add("name", "Hamburg", 5);
  history.add("city", "Murcia", 5);
  EXPECT_THAT(history.suggestions("name", " MU"), ElementsAre("Muriel", "Anna Müller"));
  EXPECT_THAT(history.suggestions("name", "anna m"), ElementsAre("Anna Müller"));
  EXPECT_THAT(history.suggestions("name", "muriel"), ElementsAre());
  history.add("address", "Hafenweg 2\nBremen", 5);
  EXPECT_THAT(history.suggestions("address", "bre"), ElementsAre("Hafenweg 2\nBremen"));
  EXPECT_EQ(history.suggestions("name", "").size(), 3u);
  EXPECT_TRUE(history.remove("name", "Muriel"));
  EXPECT_FALSE(history.remove("name", "Muriel"));
}

TEST(History, KeepsTheNewestOfEachKind) {
  History history = History::read("");
  for (int i = 0; i < 25; ++i) history.add("name", std::to_string(i), 100 - i);
  ASSERT_EQ(history.entries().size(), 20u);
  EXPECT_EQ(history.entries().front().value, "5") << "though the clock ran backwards";
}

TEST(History, SurvivesABadEntryAndDropsSecrets) {
  History history = History::read(R"({"new": 1, "entries": [
    {"key": "name", "value": "Anna", "used": 2, "last": 7, "colour": "red"},
    {"key": "name", "value": "Bert", "used": "often", "last": 7},
    {"key": "bank code", "value": "1", "used": 1, "last": 8},
    {"key": "name", "value": "4111111111111111", "used": 1, "last": 9}]})");
  ASSERT_EQ(history.entries().size(), 1u);
  EXPECT_EQ(History::read(history.text()).entries().front().last, 7);
  EXPECT_EQ(History::read("{").text(), "{\n  \"entries\": []\n}");
}

}  // namespace
}  // namespace pdf_editor::forms::history
