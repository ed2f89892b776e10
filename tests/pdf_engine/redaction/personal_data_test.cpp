#include "pdf_engine/redaction/personal_data.h"

namespace pdf_editor::redact {
namespace {

using enum SensitiveKind;

TEST(PersonalData, IsFoundWhereItIsRight) {
  struct Case {
    std::string text;
    std::vector<std::pair<std::string, SensitiveKind>> found;
  };
  for (const Case& c : std::vector<Case>{
           {"write to a.b@example.org today", {{"a.b@example.org", EmailAddresses}}},
           {"HU42 1177 3016 1111 1018 0000 0000",
            {{"HU42 1177 3016 1111 1018 0000 0000", BankAccounts}}},
           {"HU42 1177 3016 1111 1018 0000 0001", {}},
           {"00000000-00000000", {}},
           {"született: 1980. március 5.", {{"1980. március 5.", BirthDates}}},
           {"on 1980. március 5.", {}},
           {"Kovács Anna", {{"Kovács Anna", Names}}},
           {"Anna Mária Kovács", {{"Anna Mária Kovács", Names}}},
           {"Kovácsné Anna", {{"Kovácsné Anna", Names}}},
           {"Budapest Anna", {}},
           {"Frau Anna Mustermann", {{"Anna Mustermann", Names}}},
           {"tel. +36 30 123 4567", {{"+36 30 123 4567", PhoneNumbers}}},
           {"from 03.12.2019 to 05.12.2019", {}},
           {"CUI 14399840", {{"14399840", TaxNumbers}}},
           {"14399840", {}},
           {"RO 14399840", {{"RO 14399840", TaxNumbers}}},
           {"1052 Budapest, Váci utca 12.", {{"1052 Budapest, Váci utca 12.", Addresses}}},
           // One behind the other, as lists have them
           {"06 30 123 4567 06 20 765 4321",
            {{"06 30 123 4567", PhoneNumbers}, {"06 20 765 4321", PhoneNumbers}}},
           {"+33 1 23 45 67 89", {{"+33 1 23 45 67 89", PhoneNumbers}}},
           {"NL91 ABNA 0417 1643 00 BIC ABNANL2A", {{"NL91 ABNA 0417 1643 00", BankAccounts}}},
           {"DE89370400440532013000 HU42 1177 3016 1111 1018 0000 0000",
            {{"DE89370400440532013000", BankAccounts},
             {"HU42 1177 3016 1111 1018 0000 0000", BankAccounts}}},
           {"Data naşterii: 5 martie 1980", {{"5 martie 1980", BirthDates}}},
           {"", {}},
       }) {
    auto matches = find_sensitive_text(c.text);
    ASSERT_TRUE(matches) << c.text;
    std::vector<std::pair<std::string, SensitiveKind>> found;
    for (const SensitiveMatch& match : *matches) found.emplace_back(match.text, match.kind);
    EXPECT_EQ(found, c.found) << c.text;
  }
}

TEST(PersonalData, PlacesAreCountedInCharacters) {
  auto matches = find_sensitive_text("éé Kovács Anna");
  ASSERT_EQ(matches->size(), 1u);
  EXPECT_EQ(matches->front().start, 3u);
  EXPECT_EQ(matches->front().end, 14u);
}

TEST(PersonalData, NamesDoNotBeginInTheHeadingAboveThem) {
  engine::PageText page;
  float x = 50, y = 100;
  for (const char c :
       std::string("Agreement with Hill\r\nAnna Berg lives here. Write to Hill\r\nAnna")) {
    x += 6;
    if (c == '\n') x = 50, y += 20;
    const bool is_seen = c > ' ';
    page.chars.push_back(
        {is_seen ? engine::Rect{x, y, 5, 12} : engine::Rect(), static_cast<uint32_t>(c)});
  }
  const auto hits = find_on_page(page, {});
  ASSERT_TRUE(hits && hits->size() == 2);
  EXPECT_EQ(hits->front().text, "Anna Berg");
  EXPECT_EQ(hits->back().text, "Hill Anna") << "over the end of a line";
}

TEST(PersonalData, BoxesOfAWatermarkLeaveTheTextBehindItAlone) {
  engine::PageText page;
  float at = 500;
  for (const char c : std::string("Kovacs Anna")) {
    at -= 23;
    const float less = c == 'c' ? 5 : 0;  // on each side of a narrow letter
    const engine::Rect box{600 - at + less, at + less, 70 - 2 * less, 70 - 2 * less};
    page.chars.push_back({c == ' ' ? engine::Rect() : box, static_cast<uint32_t>(c)});
  }
  const auto hits = find_on_page(page, {});
  ASSERT_TRUE(hits && hits->size() == 1);
  const std::vector<engine::Rect>& boxes = hits->front().rects;
  ASSERT_GT(boxes.size(), 3u);
  for (size_t i = 1; i < boxes.size(); ++i) {
    EXPECT_LT(boxes[i].height, 110);
    EXPECT_EQ(boxes[i].height, boxes[0].height) << "tells nothing of its letter";
    EXPECT_NEAR(boxes[i].x - boxes[i - 1].x, boxes[1].x - boxes[0].x, 0.01);
  }
}

TEST(PersonalData, HasOneBoxInEachLineWhateverWayItRuns) {
  for (const bool is_turned : {false, true}) {
    engine::PageText page;
    float at = 50;
    for (const char c : std::string("Kovacs Anna")) {
      at += 6;
      if (c == ' ') at += 3;
      const float low = c >= 'a' ? 4 : 0;  // what small letters lack at the top
      const engine::Rect box = c == ' '    ? engine::Rect()
                               : is_turned ? engine::Rect{100, at, 12 - low, 5}
                                           : engine::Rect{at, 100 + low, 5, 12 - low};
      page.chars.push_back({box, static_cast<uint32_t>(c)});
    }
    page.chars[3].codepoint = 0xe1;
    const auto hits = find_on_page(page, {});
    ASSERT_TRUE(hits && hits->size() == 1);
    EXPECT_EQ(hits->front().rects.size(), 1u) << is_turned;
  }
}

TEST(PersonalData, IsFoundInFieldsByTheWordsBeforeThem) {
  engine::PageText page;
  float x = 50;
  for (const char c : std::string("Date of birth"))
    page.chars.push_back({{x += 6, 100, 5, 10}, static_cast<uint32_t>(c)});
  engine::FormField born{.value = "05.03.1980", .box = {200, 95, 100, 20}};
  engine::FormField sent = born, hidden = born;
  sent.box.y = 300;  // beside no words
  hidden.password = true;
  const auto hits = find_on_page(page, {born, sent, hidden});
  ASSERT_TRUE(hits);
  ASSERT_EQ(hits->size(), 1u);
  EXPECT_EQ(hits->front().text, "05.03.1980");
  EXPECT_EQ(hits->front().rects, std::vector{born.box});
  EXPECT_EQ(hits->front().kind, BirthDates);
}

TEST(PersonalData, IsFoundInTextBoxesAndNotes) {
  using content::marks::MarkKind;
  std::vector<content::marks::MarkEntry> comments;
  for (const MarkKind kind : {MarkKind::TextBox, MarkKind::Note, MarkKind::Highlight})
    comments.push_back({.kind = kind, .box = {50, 50, 90, 20}, .text = "ask anna@example.org"});
  const auto hits = find_on_page({}, {}, comments);
  ASSERT_TRUE(hits);
  ASSERT_EQ(hits->size(), 2u) << "what a highlight lies over stays";
  EXPECT_EQ(hits->front().text, "anna@example.org");
  EXPECT_EQ(hits->front().rects, std::vector{comments.front().box});
}

}  // namespace
}  // namespace pdf_editor::redact
