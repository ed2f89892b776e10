#include "pdf_engine/forms/fill.h"

#include "pdf_engine/acroform/display_text.h"
#include "pdf_engine/fonts/visual_order.h"
#include "pdf_engine/forms/form_file.h"
#include "pdf_engine/forms/list.h"

namespace pdf_editor::forms {
namespace {

using namespace engine;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;
using Kind = EngineError::Kind;

Result<DocumentSnapshot, EngineError> fill(FormFile& form, std::vector<FieldValue> values) {
  return form.edit(FillFields{std::move(values)});
}

TEST(FillFields, ShowsTextOnAllWidgetsOfAField) {
  FormFile form(form_pdf(
      "/Fields [5 0 R 8 0 R] /NeedAppearances true /XFA [(old) 4 0 R]",
      "6 0 R 7 0 R 8 0 R 9 0 R 10 0 R",
      {"<< /FT /Tx /T (name) /V (Ann) /RV (<p>Ann</p>) /Kids [6 0 R 7 0 R] >>",
       widget("/Parent 5 0 R /V (stale) /AP << /N 4 0 R >>"), widget("/T (no field)"),
       widget("/FT /Tx /T (town) /V (Bonn)"),
       widget("/FT /Btn /T (gift) /MK << /BC [0] >> /AP << /N << /Y 4 0 R >> >>"),
       widget("/FT /Btn /T (card) /MK << /BC [0] >> /AP << /N << /Y 4 0 R /Off 4 0 R >> >>")}));
  need(fill(form, {{{6, 0}, "Zoë"}}));
  form.save();
  EXPECT_EQ(form.at(5, "/V"), "Zoë");
  EXPECT_EQ(form.at(5, "/RV"), "none") << "the old text with its fonts and colours";
  EXPECT_EQ(form.at(6, "/V"), "none");
  EXPECT_THAT(form.at(6, "/AP/N"), HasSubstr("<5A6FEB> Tj"));
  EXPECT_THAT(form.at(7, "/AP/N"), HasSubstr("<5A6FEB> Tj"));
  EXPECT_NE(form.at(7, "/Parent"), "none") << "other programs look for it";
  EXPECT_THAT(form.at(8, "/AP/N"), HasSubstr("<426F6E6E> Tj")) << "nobody else would draw it now";
  for (const int box : {9, 10})
    EXPECT_THAT(form.at(box, "/AP/N/Off"), HasSubstr("re S")) << "nor the empty box";
  EXPECT_EQ(form.at(1, "/AcroForm/NeedAppearances"), "false");
  EXPECT_EQ(form.at(1, "/AcroForm/XFA"), "none");

  EXPECT_EQ(fill(form, {{{7, 0}, "Zoë"}}).error(), Kind::NotApplicable);
  EXPECT_EQ(fill(form, {{{7, 0}, true}}).error(), Kind::NotApplicable);
  EXPECT_EQ(fill(form, {{{5, 0}, "Ann"}}).error(), Kind::PageChanged) << "no page shows it";
}

TEST(FillFields, TurnsButtonsOnByTheirOwnNames) {
  FormFile form(
      form_pdf("/Fields [5 0 R 8 0 R]", "6 0 R 7 0 R 8 0 R",
               {"<< /FT /Btn /Ff 49152 /T (size) /V /S /Kids [6 0 R 7 0 R] >>",
                widget("/Parent 5 0 R /AS /S /AP << /N << /S 4 0 R /Off 4 0 R >> >>"),
                widget("/Parent 5 0 R /AS /Off /AP << /N << /Extra#20large 4 0 R /Off 4 0 R >> >>"),
                widget("/FT /Btn /T (gift) /MK << /CA (8) >>", 20)}));
  EXPECT_EQ(fill(form, {{{6, 0}, false}}).error(), Kind::NotApplicable) << "one is always chosen";
  need(fill(form, {{{7, 0}, true}, {{8, 0}, true}}));
  form.save();
  EXPECT_EQ(form.at(5, "/V"), "/Extra#20large");
  EXPECT_EQ(form.at(6, "/AS"), "/Off");
  EXPECT_EQ(form.at(7, "/AS"), "/Extra#20large");
  EXPECT_EQ(form.at(8, "/AS"), "/Yes");
  EXPECT_THAT(form.at(8, "/AP/N/Yes"), HasSubstr(" f\n")) << "it had no appearance";
  EXPECT_THAT(form.at(8, "/AP/N/Off"), Not(HasSubstr(" f\n")));
}

TEST(FillFields, LeavesPicturesThatAnswerTheMouse) {
  FormFile form(form_pdf("/Fields [5 0 R]", "5 0 R",
                         {widget("/FT /Btn /T (logo) /AA << >> /AP << /N 4 0 R >>")}));
  EXPECT_EQ(fill(form, {{{5, 0}, true}}).error(), Kind::NotApplicable);
}

TEST(FillFields, ChoosesFromLists) {
  FormFile form(form_pdf(
      "/Fields [5 0 R 6 0 R 7 0 R]", "5 0 R 6 0 R 7 0 R",
      {widget("/FT /Ch /Ff 131072 /T (town) /Opt [[(b) (Bonn)] [(t) (Trier)]] /I [0] /V (b)"),
       widget("/FT /Ch /Ff 2097152 /T (days) /Opt [(Mo) (Tu) (We)]"),
       widget("/FT /Ch /T (floor) /Opt [(1) (2) (3) (4) (5)]")}));
  need(fill(form, {{{5, 0}, "t"}, {{6, 0}, std::vector<std::string>{"We", "Mo"}}, {{7, 0}, "4"}}));
  form.save();
  EXPECT_EQ(form.at(5, "/V"), "t");
  EXPECT_EQ(form.at(5, "/I"), "none");
  EXPECT_THAT(form.at(5, "/AP/N"), HasSubstr("<5472696572> Tj"));
  EXPECT_EQ(form.at(6, "/V"), "[ <4D6F> <5765> ]");
  EXPECT_THAT(form.at(7, "/AP/N"), HasSubstr("<34> Tj")) << "the others have no room beside it";
}

TEST(FillFields, LeavesAloneWhatASignatureHasLocked) {
  FormFile form(form_pdf("/Fields [5 0 R 6 0 R 7 0 R]", "5 0 R 6 0 R 7 0 R",
                         {widget("/FT /Tx /T (sum)"), widget("/FT /Tx /T (remark)"),
                          widget("/FT /Sig /T (signature) /V << /Type /Sig >> /Lock << /Type "
                                 "/SigFieldLock /Action /Include /Fields [(sum)] >>")}));
  EXPECT_EQ(fill(form, {{{5, 0}, "1000000"}}).error(), Kind::NotApplicable);
  need(fill(form, {{{5, 0}, "1000000"}, {{6, 0}, "paid"}}));
  form.save();
  EXPECT_EQ(form.at(5, "/V"), "none");
  EXPECT_EQ(form.at(6, "/V"), "paid");
}

TEST(FillFields, LaysOutTextAsTheFieldSays) {
  struct Case {
    std::string_view entries, value, drawn;
  };
  const std::string box = "/MK << /BC [0] /BG [1 1 0.5] >> ";
  for (const Case& c : std::vector<Case>{
           {"/DA (/Cour 10 Tf 1 0 0 rg) /Q 2", "ab",
            "/F1 10 Tf 1 0 0 rg\n1 0 0 1 45.998 6.4 Tm <6162> Tj"},
           {"/DA (/Cour 10 Tf 0 g) /Ff 16777216 /MaxLen 3", "abcd",
            "1 0 0 1 7 6.4 Tm <61> Tj\n1 0 0 1 27 6.4 Tm <62> Tj\n1 0 0 1 47 6.4 Tm <63> Tj\nET"},
           {"/DA (/Cour 8 Tf 0 g) /Ff 4096", "a\rb", "Tm <61> Tj\n1 0 0 1 2 1.92 Tm <62> Tj"},
           {"/Ff 8192", "ab", "<9595> Tj"},
           {"/MK << /BC [0] /BG [0.8] >> /BS << /W 2 /S /B >>", "ab",
            "0.4 0.4 0.4 rg 2 2 m 4 4 l"},  // the shadow of a raised field
           {"/AA << /F << /S /JavaScript /JS (AFNumber_Format\\(2, 2\\);) >> >>", "1234.5",
            "<312E3233342C3530> Tj"},
       }) {
    FormFile form(form_pdf("/Fields [5 0 R]", "5 0 R",
                           {widget(fmt::format("/FT /Tx /T (a) {}", c.entries))}));
    need(fill(form, {{{5, 0}, std::string(c.value)}}));
    form.save();
    EXPECT_THAT(form.at(5, "/AP/N"), HasSubstr(c.drawn)) << c.entries;
    EXPECT_EQ(form.at(5, "/V"), c.value);
  }
}

TEST(FillFields, CanBeTakenBack) {
  FormFile form(form_pdf("/Fields [5 0 R]", "5 0 R", {widget("/FT /Tx /T (a) /V (old)")}));
  need(fill(form, {{{5, 0}, "new"}}));
  auto value = [&] { return need(list_fields(test_engine(), form.id()).wait())[0].values; };
  EXPECT_THAT(value(), ElementsAre("new"));
  need(test_engine().undo(form.id()).wait());
  EXPECT_THAT(value(), ElementsAre("old"));
  need(test_engine().redo(form.id()).wait());
  EXPECT_THAT(value(), ElementsAre("new"));
}

TEST(ListFields, HasEachFieldOnceWithTheHiddenOnes) {
  FormFile form(form_pdf(
      "/Fields [5 0 R 8 0 R]", "6 0 R 7 0 R 8 0 R",
      {"<< /FT /Btn /Ff 32768 /T (size) /V /L /Kids [6 0 R 7 0 R] >>",
       widget("/Parent 5 0 R /AP << /N << /S 4 0 R >> >>"),
       widget("/Parent 5 0 R /AP << /N << /L 4 0 R >> >>"),
       "<< /Type /Annot /Subtype /Widget /Parent 8 0 R /F 2 /FT /Tx /T (hidden) /V (x) >>"}));
  auto fields = need(list_fields(test_engine(), form.id()).wait());
  ASSERT_EQ(fields.size(), 2u);
  EXPECT_EQ(fields[0].name, "size");
  EXPECT_THAT(fields[0].values, ElementsAre("L"));
  ASSERT_EQ(fields[0].widgets.size(), 2u);
  EXPECT_EQ(fields[0].widgets[0].on_state, "S");
  EXPECT_EQ(fields[1].name, "hidden") << "though it is its own parent";
}

TEST(VisualOrder, TurnsAndJoinsWhatIsReadFromTheRight) {
  using pdf::fonts::visual_order;
  EXPECT_EQ(visual_order("abc (1)").text, "abc (1)");
  EXPECT_EQ(visual_order("שלום (1)").text, "(1) םולש");
  EXPECT_EQ(visual_order("بب").joined, "\ufe90\ufe91");
  // A paragraph goes on from the right, whatever its next line begins with.
  EXPECT_EQ(visual_order("ab גד").text, "ab דג");
  std::string lines[] = {"ab גד", "גד ab"};
  pdf::fonts::read_as_part_of("אב ab גד", std::span(lines, 1));
  pdf::fonts::read_as_part_of("ab גד ab", std::span(lines + 1, 1));
  for (const std::string& line : lines) EXPECT_EQ(visual_order(line).text, "דג ab");
}

TEST(DisplayText, WritesAmountsAndDates) {
  struct Case {
    std::string_view script, value, shown;
  };
  for (const Case& c : std::vector<Case>{
           {"", "5", "5"},
           {"AFNumber_Format(2, 0, 0, 0, \"$\", true);", "1234.5", "$1,234.50"},
           {"AFNumber_Format(2, 0, 2, 0, \" \\u20AC\", false);", "-12", "(12.00 €)"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "-0.001", "0.00"},
           {"AFNumber_Format(2, 2, 0, 0, \"\", true);", "1.234,5", "1.234,50"},
           {"AFNumber_Format(0, 4, 0, 0, \"\", true);", "1234567", "1'234'567"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "none", "none"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "Flat 12", "Flat 12"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "1,234,567.5", "1,234,567.50"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "12,5", "12,5"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "(500)", "(500)"},
           {"AFNumber_Format(2, 0, 0, 0, \"\", true);", "−500", "−500"},
           {"AFPercent_Format(1, 0);", "-0.5", "-50.0%"},
           {"AFDate_FormatEx(\"mm/dd/yyyy\");", "3/4/21", "03/04/2021"},
           {"AFDate_FormatEx(\"d-mmm-yy\");", "March 4, 2021", "4-Mar-21"},
           {"AFDate_FormatEx(\"dddd, mmmm d, yyyy\");", "1/2/2021", "Monday, February 1, 2021"},
           {"AFDate_FormatEx('yyyy-mm-dd');", "2021-13-01", "2021-13-01"},
           {"AFDate_Format(+3)", "7/99", "07/99"},
           {"AFDate_Format(12)", "7/99", "7/99"},
           {"AFDate_FormatEx(\"dd.mm.yyyy HH:MM\");", "5.3.2024 12:30", "5.3.2024 12:30"},
           {"AFDate_FormatEx(wanted);", "5.3.2024", "5.3.2024"},
           {"AFNumber_Format(2, 0, 0, 0, currency, true);", "1234.5", "1,234.50"},
           {"AFNumber_Format(2, 0", "7", "7"},
       })
    EXPECT_EQ(pdf::acroform::display_text(c.value, c.script), c.shown) << c.script;
}

TEST(AmountToKeep, HasNoMarksBetweenThousands) {
  struct Case {
    std::string_view script, typed, kept;
  };
  const std::string_view comma = "AFNumber_Format(2, 3, 0, 0, \" Ft\", false);",
                         point = "AFNumber_Format(2, 0, 0, 0, \"$\", true);";
  for (const Case& c : std::vector<Case>{
           {comma, "12.500", "12500"},
           {comma, "-1 234 567,5 ", "-1234567,5"},
           {comma, "1234.5", "1234.5"},
           {comma, "0.125", "0.125"},
           {comma, "12.50", "12.50"},
           {comma, "12.500 Ft", "12.500 Ft"},
           {comma, "12.500 €", "12500"},
           {comma, "1.234 567", "1.234 567"},
           {point, "1,234", "1234"},
           {point, "12.500", "12.500"},
           {"AFDate_FormatEx(\"d.m.yyyy\");", "12 500", "12 500"},
           {"", "12 500", "12 500"},
           {"AFPercent_Format(1, 2);", "5,5 %", "0.055"},
           {"AFPercent_Format(1, 2);", "1.200%", "12"},
           {"AFPercent_Format(1, 2);", "0.27", "0.27"},
           {"AFPercent_Format(1, 2);", "no%", "no%"},
       })
    EXPECT_EQ(pdf::acroform::amount_to_keep(c.typed, c.script), c.kept) << c.typed;
}

}  // namespace
}  // namespace pdf_editor::forms
