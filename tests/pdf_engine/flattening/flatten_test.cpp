#include "pdf_engine/flattening/flatten.h"

#include "pdf_engine/content/marks/edits.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/sample.h"
#include "pdf_engine/forms/fill.h"

namespace pdf_editor::flattening {
namespace {

using namespace engine;
using content::marks::Highlight;
using content::marks::Note;
using content::marks::TextBox;

TEST(Flatten, CommentsAndFieldsBecomePartOfThePages) {
  const Engine engine = test_engine();
  auto document = need(engine.open_bytes(sample_pdf()).wait());
  auto edit = [&](DocumentEdit change) {
    document = need(engine.apply_edit(document.document, std::move(change)).wait());
  };
  const auto form = need(engine.form_fields(document.document).wait());
  edit(forms::FillFields{{{form->pages[0].fields.at(0).widget, std::string("Bela")}}});
  const uint64_t first = (*document.pages)[0].key.id, last = (*document.pages)[3].key.id;
  edit(content::AddMarks{{{last, TextBox{"Approved", {50, 50, 200, 20}}},
                          {last, Highlight{{{{50, 260, 100, 50}}}}, {255, 214, 10}},
                          {first, Note{"see below", {100, 100}}}}});
  edit(content::MovePages{{InsertPosition::Place::Start}, {last}});
  const auto look = [&](const DocumentSnapshot& of, uint32_t page) {
    return need(engine
                    .render_page(of.document,
                                 {.page = page, .target_width = 300, .target_height = 300})
                    .wait())
        .pixels;
  };

  auto bytes = need(flatten_document(engine, document.document));
  EXPECT_EQ(bytes.find("/Widget"), std::string::npos);
  const auto flat = need(engine.open_bytes(std::move(bytes)).wait());
  EXPECT_EQ(words(flat), "four one two three") << "the order shown";
  for (uint32_t page : {0u, 1u, 2u}) {
    const auto now = look(flat, page), before = look(document, page);
    size_t different = 0;
    for (size_t i = 0; i < now.size(); ++i) different += std::abs(now[i] - before[i]) > 60;
    EXPECT_LT(different, 30u) << "page " << page;
  }
  EXPECT_THAT(need(engine.plain_text(flat.document, 0u).wait()), testing::HasSubstr("Approved"));
  EXPECT_THAT(need(engine.plain_text(flat.document, 1u).wait()), testing::HasSubstr("Bela"));
  EXPECT_TRUE(need(engine.form_fields(flat.document).wait())->pages[1].fields.empty());
  EXPECT_EQ(need(engine.page_links(flat.document, 1u).wait()).size(), 1u) << "links stay";
  engine.close_document(flat.document);
  engine.close_document(document.document);
}

TEST(Flatten, WorksWhereTheFileBeginsWithSomethingElse) {
  const Engine engine = test_engine();
  const auto document = need(engine.open_bytes("by mail\n" + sample_pdf()).wait());
  const auto flat =
      need(engine.open_bytes(need(flatten_document(engine, document.document))).wait());
  EXPECT_EQ(words(flat), "one two three four");
}

TEST(Flatten, DrawsCommentsWithoutALookButKeepsFiles) {
  const Engine engine = test_engine();
  const auto document = need(
      engine
          .open_bytes(pdf::small_pdf(
              {"<< /Type /Catalog /Pages 2 0 R >>",
               "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 99 99] >>",
               "<< /Type /Page /Parent 2 0 R /Annots [<< /Type /Annot /Subtype /FileAttachment "
               "/Rect [9 9 30 30] /AP << /N 5 0 R >> /FS << /F (a.txt) /EF << /F 4 0 R >> >> >> "
               "6 0 R 7 0 R 8 0 R] >>",
               pdf::stream_object("/Type /EmbeddedFile", "kept"),
               pdf::stream_object("/Subtype /Form /BBox [0 0 9 9]", "0 0 9 9 re f"),
               "<< /Type /Annot /Subtype /FreeText /Rect [9 40 90 60] /Contents (Seen) /DA (0 g) "
               ">>",
               "<< /Type /Annot /Subtype /Widget /FT /Tx /T (a) /V (typed) /Rect [9 70 90 90] >>",
               "<< /Type /Annot /Subtype /Square /Rect [50 9 60 19] /IC [1 0 0] /BS << /W 0 >> "
               ">>"}))
          .wait());
  const std::string flat = need(flatten_document(engine, document.document));
  EXPECT_THAT(flat, testing::HasSubstr("/EmbeddedFile"));
  const auto copy = need(engine.open_bytes(flat).wait());
  EXPECT_THAT(need(engine.plain_text(copy.document, 0u).wait()),
              testing::AllOf(testing::HasSubstr("Seen"), testing::HasSubstr("typed")));
  for (const auto& mark : need(content::marks::marks_of(engine, copy.document).wait()))
    EXPECT_NE(mark.subtype, "Square") << "it needs no border to be drawn";
}

}  // namespace
}  // namespace pdf_editor::flattening
