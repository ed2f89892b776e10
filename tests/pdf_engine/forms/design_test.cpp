/*
 * Edits form fields and links through the engine and checks the outcome in two ways: as lists of
 * the open document, and as values of the saved file, looked up by object number and path. Boxes
 * are given from the top left of the page as it is seen, while the file measures from the bottom,
 * so expected rectangles are turned over. Edits stay pending until save is called, which is why it
 * comes before the lookups with at.
 */
#include "pdf_engine/forms/design.h"

#include "pdf_engine/forms/form_file.h"
#include "pdf_engine/forms/list.h"

namespace pdf_editor::forms {
namespace {

using namespace engine;
using pdf::acroform::FieldFlag;
using pdf::acroform::FieldKind;
using ::testing::HasSubstr;
using ::testing::Not;
using Kind = EngineError::Kind;

std::vector<NamedField> fields(const FormFile& form) {
  return need(list_fields(test_engine(), form.id()).wait());
}

// The page is object 3 and takes its size, 400 by 600, from the object above it. There is no form
// at all, so adding the first field has to create one.
std::string plain_pdf() {
  return pdf::small_pdf({"<< /Type /Catalog /Pages 2 0 R >>",
                         "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 400 600] >>",
                         "<< /Type /Page /Parent 2 0 R >>"});
}

TEST(AddField, MakesAFormOfAPlainPage) {
  FormFile form(plain_pdf());
  // The result is handed back unopened, so that a refusal can be checked as well as a success.
  auto add = [&](AddField field) {
    field.page_id = form.page_id();
    return form.edit(std::move(field));
  };
  need(add({.box = {10, 20, 100, 20},
            .kind = NewText{},
            .name = " Name ",
            .max_length = 4,
            .comb = true}));
  need(add({.box = {10, 50, 14, 14}, .kind = NewCheckBox{}, .name = "Gift", .required = true}));
  // The blank option is dropped and the spaces around the last one go, which leaves two.
  need(add({.box = {10, 80, 90, 20},
            .kind = NewChoice{{{"BN", "Bonn"}, {" ", " "}, {"K", " Köln "}}},
            .name = "Town"}));
  need(add({.box = {10, 110, 14, 14}, .kind = NewRadioButton{}, .name = "Size"}));
  need(add({.box = {10, 140, 50, 20}, .kind = NewLink{"example.org/a b"}}));
  // A box 5 wide is too small for a field, and refusing it must leave nothing behind: the counts
  // below don't include it.
  EXPECT_EQ(add({.box = {10, 20, 5, 20}, .kind = NewText{}}).error(), Kind::NotApplicable);
  auto links = need(list_links(test_engine(), form.id()).wait());
  ASSERT_EQ(links.size(), 1u);
  EXPECT_EQ(links[0].box, (Rect{10, 140, 50, 20}));
  EXPECT_EQ(links[0].target, LinkTarget("example.org/a%20b"));

  auto made = fields(form);
  // Five things were added, but the link is an annotation and not a field.
  ASSERT_EQ(made.size(), 4u);
  // Naming a widget of an existing group adds the button to that group instead of starting a new
  // one.
  need(add({.box = {40, 110, 14, 14}, .kind = NewRadioButton{made[3].widgets[0].id}}));
  made = fields(form);
  ASSERT_EQ(made.size(), 4u) << "it joins the group";
  EXPECT_EQ(made[3].widgets[1].on_state, "Choice2");
  EXPECT_EQ(made[0].name, "Name");
  EXPECT_EQ(made[0].flags, uint32_t{FieldFlag::Comb});
  EXPECT_EQ(made[2].options, (std::vector<FieldOption>{{"BN", "Bonn"}, {"K", "Köln"}}));

  form.save();
  // The top edge is at 600 - 20 = 580 and the bottom one 20 below it, at 560.
  EXPECT_EQ(form.at(3, "/Annots/0/Rect"), "[ 10 560 110 580 ]");
  EXPECT_THAT(form.at(3, "/Annots/0/AP/N"), HasSubstr(" l S")) << "lines between the cells";
  EXPECT_EQ(form.at(3, "/Annots/4/A/URI"), "example.org/a%20b");
  EXPECT_EQ(form.at(1, "/AcroForm/DR/Font/ZaDb/BaseFont"), "/ZapfDingbats");
  EXPECT_EQ(form.at(1, "/AcroForm/Fields/4"), "none");
}

TEST(AddField, StandsUprightOnATurnedPage) {
  FormFile form(form_pdf("/Fields []", "", {}, 90));
  need(form.edit(AddField{.page_id = form.page_id(), .box = {0, 0, 100, 20}, .kind = NewText{}}));
  form.save();
  // The page is turned by 90 degrees, so width and height change places in the file, and the
  // widget itself is turned to make its text upright.
  EXPECT_EQ(form.at(3, "/Annots/0/Rect"), "[ 0 0 20 100 ]");
  EXPECT_EQ(form.at(3, "/Annots/0/MK/R"), "90");
}

TEST(RemoveField, TakesTheFieldWithItsLastWidget) {
  FormFile form(form_pdf("/Fields [5 0 R 8 0 R] /CO [8 0 R]", "6 0 R 7 0 R 8 0 R",
                         {"<< /FT /Tx /T (a) /Kids [6 0 R 7 0 R] >>", widget("/Parent 5 0 R"),
                          widget("/Parent 5 0 R"), widget("/FT /Tx /T (b)")}));
  // Field a still has its other widget, so the number of fields stays at two. It goes with widget
  // 7.
  need(form.edit(RemoveField{{6, 0}}));
  EXPECT_EQ(fields(form).size(), 2u);
  need(form.edit(RemoveField{{7, 0}}));
  need(form.edit(RemoveField{{8, 0}}));
  EXPECT_EQ(fields(form).size(), 0u);
  EXPECT_EQ(form.edit(RemoveField{{8, 0}}).error(), Kind::PageChanged);
  // Two steps back bring b and then a with widget 7, but not widget 6.
  need(test_engine().undo(form.id()).wait());
  need(test_engine().undo(form.id()).wait());
  EXPECT_EQ(fields(form).size(), 2u);
}

TEST(RemoveField, TakesTheChoiceOfItsGroupAlong) {
  FormFile form(form_pdf("/Fields [5 0 R]", "6 0 R 7 0 R",
                         {"<< /FT /Btn /Ff 32768 /T (a) /V /One /Kids [6 0 R 7 0 R] >>",
                          widget("/Parent 5 0 R /AS /One /AP << /N << /One null >> >>"),
                          widget("/Parent 5 0 R /AS /Off /AP << /N << /Two null >> >>")}));
  need(form.edit(RemoveField{{6, 0}}));
  // The chosen value belonged to the button that went. The remaining one can't show it, so the
  // group falls back to Off.
  EXPECT_EQ(fields(form)[0].values, std::vector<std::string>{"Off"});
}

TEST(RemoveField, SaysThatASignatureGoes) {
  FormFile form(form_pdf("/Fields [5 0 R 6 0 R]", "5 0 R 6 0 R",
                         {widget("/FT /Tx /T (a)"),
                          widget("/FT /Sig /T (b) /V << /Type /Sig /ByteRange [0 1 2 3] >>")}));
  // The answer is about the present state of the document: it turns false when the signature goes
  // and true again when that is undone.
  EXPECT_TRUE(need(form.edit(RemoveField{{5, 0}})).signatures_stay_valid);
  EXPECT_FALSE(need(form.edit(RemoveField{{6, 0}})).signatures_stay_valid);
  EXPECT_TRUE(need(test_engine().undo(form.id()).wait()).signatures_stay_valid);
}

TEST(MoveField, DrawsTextAnewWhenItsBoxChanges) {
  FormFile form(form_pdf("/Fields [5 0 R]", "5 0 R", {widget("/FT /Tx /T (a) /V (Hi) /Q 2")}));
  need(form.edit(MoveField{{5, 0}, {50, 60, 200, 30}}));
  form.save();
  EXPECT_EQ(form.at(5, "/Rect"), "[ 50 510 250 540 ]");
  // The look is drawn for the new size, not stretched from the old one, so its clip is 200 by 30.
  EXPECT_THAT(form.at(5, "/AP/N"), HasSubstr("0 0 200 30 re W n"));
}

// The widget has neither a length nor a tooltip of its own and inherits both. Clearing them has to
// take effect nonetheless, and a second attempt finds nothing left to change.
TEST(ChangeField, TakesAwayWhatAFieldHasFromTheOneAboveIt) {
  FormFile form(form_pdf(
      "/Fields [5 0 R]", "6 0 R",
      {"<< /FT /Tx /T (a) /MaxLen 3 /TU (Who?) /Kids [6 0 R] >>", widget("/Parent 5 0 R /T (b)")}));
  need(form.edit(ChangeField{{6, 0}, SetMaxLength{}}));
  need(form.edit(ChangeField{{6, 0}, SetTooltip{}}));
  EXPECT_EQ(form.edit(ChangeField{{6, 0}, SetMaxLength{}}).error(), Kind::NotApplicable);
  EXPECT_EQ(form.edit(ChangeField{{6, 0}, SetTooltip{}}).error(), Kind::NotApplicable);
}

TEST(ChangeField, ChangesOneThingAtATime) {
  FormFile form(form_pdf(
      "/Fields [5 0 R 6 0 R 7 0 R]", "5 0 R 6 0 R 7 0 R 8 0 R",
      {widget("/FT /Tx /T (a) /V (Hi) /MaxLen 5"),
       widget("/FT /Ch /Ff 131072 /T (b) /Opt [[(x) (Bonn)] (Trier)]"), widget("/FT /Btn /T (c)"),
       "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /A << /S /URI /URI (old) >> >>"}));
  struct Case {
    uint32_t widget;
    FieldChange change;
    std::string_view at, value;
  };
  // The cases run in order on one form and build on each other. Required gives 2, and Comb adds
  // 16777216. Removing the length takes Comb away again, since cells need a number of letters. A
  // size of 1000 is held at 300, which the change of colour keeps. Bonn retains its old export
  // value x, written as 78.
  for (const Case& c : std::vector<Case>{
           {5, Rename{"person.name"}, "/T", "name"},
           {5, Rename{"Tel.-No. 7."}, "/T", "Tel-No 7"},
           {5, SetTooltip{" Who? "}, "/TU", "Who?"},
           {5, SetDefaultValue{"me"}, "/DV", "me"},
           {5, SetFlag{FieldFlag::Required}, "/Ff", "2"},
           {5, SetFlag{FieldFlag::Comb}, "/Ff", "16777218"},
           {5, SetMaxLength{}, "/Ff", "2"},
           {5, SetFontSize{1000}, "/DA", "/Helv 300 Tf 0 g"},
           {5, SetTextColour{{1, 0, 0}}, "/DA", "/Helv 300 Tf 1 0 0 rg"},
           {5, SetAlignment{FieldAlignment::Right}, "/Q", "2"},
           {6, SetOptions{{"Bonn", "Ulm"}}, "/Opt", "[ [ <78> <426F6E6E> ] <556C6D> ]"},
           {7, SetFlag{FieldFlag::ReadOnly}, "/Ff", "1"},
           {8, SetTarget{"https://example.org"}, "/A/URI", "https://example.org"},
       }) {
    need(form.edit(ChangeField{{c.widget, 0}, c.change}));
    form.save();
    EXPECT_EQ(form.at(c.widget, c.at), c.value);
    // Making the same change twice must be refused, so that no empty step is recorded. The link is
    // left out of this check.
    if (c.widget != 8)
      EXPECT_EQ(form.edit(ChangeField{{c.widget, 0}, c.change}).error(), Kind::NotApplicable)
          << c.at << " has it already";
  }
  EXPECT_THAT(form.at(5, "/AP/N"), HasSubstr("1 0 0 rg"));
  EXPECT_EQ(form.edit(ChangeField{{7, 0}, SetFontSize{9}}).error(), Kind::NotApplicable);
}

}  // namespace
}  // namespace pdf_editor::forms
