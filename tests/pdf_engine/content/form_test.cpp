#include "pdf_engine/acroform/default_appearance.h"
#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/sample.h"

namespace pdf_editor::content {
namespace {

using namespace engine;

using pdf::acroform::DefaultAppearance;
using ::testing::ElementsAre;

TEST(DefaultAppearance, IsReadAsFarAsItMakesSense) {
  struct Case {
    std::string_view text, font;
    float size;
    std::array<float, 3> colour;
  };
  for (const Case& c : std::vector<Case>{
           {"/Helv 0 Tf 0 g", "Helv", 0, {0, 0, 0}},
           {"/F1 12 Tf 1 0 0 rg", "F1", 12, {1, 0, 0}},
           {"1 0 0 rg/F1 12 Tf", "F1", 12, {1, 0, 0}},
           {"12 Tf", "", 12, {0, 0, 0}},
           {"Tf /Helv 9 Tf", "", 0, {0, 0, 0}},
           {"/Helv -3 Tf 0 0 1 rg 0.5 g", "Helv", 0, {0.5, 0.5, 0.5}},
           {"0 1 0 0.5 k x rg", "", 0, {0.5, 0, 0.5}},
           {"", "", 0, {0, 0, 0}},
       }) {
    auto look = DefaultAppearance::parse(c.text);
    EXPECT_EQ(look.font, c.font) << c.text;
    EXPECT_EQ(look.size, c.size) << c.text;
    EXPECT_EQ(look.colour.to_rgb(), c.colour) << c.text;
  }
}

TEST(Form, ListsTheFieldsOfEachPage) {
  auto widget = [](int x, int y, std::string_view rest) {
    return fmt::format("<< /Type /Annot /Subtype /Widget /Rect [{} {} {} {}] {} >>", x, y, x + 50,
                       y + 20, rest);
  };
  const std::string file = pdf::small_pdf({
      "<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [5 0 R 8 0 R 9 0 R 10 0 R 11 0 R] "
      "/DA (/Helv 12 Tf 1 0 0 rg) /Q 1 >> >>",
      "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 400 600] >>",
      "<< /Type /Page /Parent 2 0 R /Annots [6 0 R 7 0 R 10 0 R] >>",
      "<< /Type /Page /Parent 2 0 R /Rotate 90 /Annots [8 0 R 9 0 R 11 0 R] >>",
      "<< /FT /Tx /T (person) /Kids [6 0 R 7 0 R] >>",
      widget(100, 503, "/Parent 5 0 R /T (town) /V (Bonn) /MaxLen 9"),
      widget(10, 500, "/Parent 5 0 R /T (name) /V <FEFF01510151> /TU (Who?) /Ff 4097"),
      widget(10, 10, "/FT /Btn /T (yes) /AS /On /AP << /N << /Off 2 0 R /On 2 0 R >> >>"),
      widget(10, 50, "/FT /Ch /T (city) /Ff 2228224 /Opt [[(b) (Bonn)] (Trier)] /V (b)"),
      widget(10, 10, "/FT /Tx /T (secret) /F 2"),
      widget(10, 90, "/T (nothing)"),
  });
  Engine engine = test_engine();
  auto document = need(engine.open_bytes(file).wait());
  auto form = need(engine.form_fields(document.document).wait());
  EXPECT_EQ(need(engine.form_fields(document.document).wait()), form);

  ASSERT_EQ(form->pages.size(), 2u);
  const auto& first = form->pages[0].fields;
  ASSERT_EQ(first.size(), 2u) << "hidden fields are left out";
  EXPECT_EQ(first[0].name, "person.name") << "the one further left on the same row";
  EXPECT_EQ(first[0].value, "őő");
  EXPECT_EQ(first[0].tooltip, "Who?");
  EXPECT_TRUE(first[0].read_only && first[0].multiline && !first[0].locked);
  EXPECT_EQ(first[0].box, (Rect{10, 80, 50, 20}));
  EXPECT_EQ(first[0].text_colour, (std::array<float, 3>{1, 0, 0}));
  EXPECT_EQ(first[0].alignment, FieldAlignment::Centre);
  EXPECT_EQ(first[1].max_length, 9u);

  const auto& second = form->pages[1].fields;
  ASSERT_EQ(second.size(), 2u) << "a widget without a type is no field";
  EXPECT_EQ(second[0].box, (Rect{10, 10, 20, 50})) << "shown a quarter turned";
  EXPECT_TRUE(second[0].checked);
  EXPECT_EQ(second[0].on_state, "On");
  EXPECT_THAT(second[1].options,
              ElementsAre(FieldOption{"b", "Bonn"}, FieldOption{"Trier", "Trier"}));
  EXPECT_TRUE(second[1].combo && !second[1].multi_select);

  auto id = document.pages->front().key.id;
  need(engine.apply_edit(document.document, DeletePages{{id}}).wait());
  EXPECT_EQ(need(engine.form_fields(document.document).wait())->pages.size(), 1u);
}

}  // namespace
}  // namespace pdf_editor::content
