#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/sample.h"

namespace pdf_editor::content {
namespace {

using namespace engine;

using Place = InsertPosition::Place;

class PageEdits : public ::testing::Test {
 protected:
  PageEdits() : document(need(engine.open_bytes(sample_pdf()).wait())) {
    for (const auto& page : *document.pages) ids.push_back(page.key.id);
  }
  void edit(DocumentEdit change) {
    document = need(engine.apply_edit(document.document, change).wait());
  }
  std::string refused(DocumentEdit change) {
    auto reply = engine.apply_edit(document.document, change).wait();
    return reply ? "" : reply.error().message();
  }

  Engine engine = test_engine();
  DocumentSnapshot document;
  PageIds ids;
};

TEST_F(PageEdits, OtherPagesOfADamagedFileStayAsTheyWereShown) {
  // The third page's text has the number of a later object as well, and the table that tells them
  // apart is broken.
  std::string file = sample_pdf();
  file[file.find("\n21 0 obj") + 1] = '1';
  const size_t table = file.find('\n', file.find("\nxref\n") + 6) + 1;
  file[table + 19 * 20 + 17] = ')';
  document = need(engine.open_bytes(file).wait());
  ASSERT_EQ(words(document), "one two three four");
  edit(RotatePages{{document.pages->back().key.id}});
  EXPECT_EQ(words(document), "one two three four");
}

TEST_F(PageEdits, PassOverPagesThatADamagedFileHasLost) {
  document =
      need(engine
               .open_bytes(pdf::small_pdf(
                   {"<< /Type /Catalog /Pages 2 0 R >>",
                    "<< /Type /Pages /Kids [9 0 R 3 0 R] /Count 2 /MediaBox [0 0 200 100] >>",
                    "<< /Type /Page /Parent 2 0 R >>"}))
               .wait());
  const PageIds all{(*document.pages)[0].key.id, (*document.pages)[1].key.id};
  edit(RotatePages{all});
  edit(CropPages{all, {0, 0, 50, 60}});
  EXPECT_EQ((*document.pages)[1].width, 50);
  edit(RemoveCrop{all});
  EXPECT_EQ((*document.pages)[1].height, 200);
  EXPECT_EQ(refused(RotatePages{{all[0]}}), "the change does not apply to these pages");
}

TEST_F(PageEdits, AreTakenBackAndDoneAgain) {
  struct State {
    std::string words;
    float width;
  };
  std::vector<State> states;
  auto state = [&] { return State{words(document), document.pages->front().width}; };
  states.push_back(state());
  for (const DocumentEdit& change : std::vector<DocumentEdit>{
           RotatePages{{ids[0], ids[0]}}, MovePages{{Place::Start}, {ids[1], ids[3]}},
           DeletePages{{ids[2]}}, DuplicatePages{{ids[0], ids[1]}},
           InsertBlankPage{{Place::After, ids[1]}, 100, 200}, CropPages{{ids[1]}, {10, 10, 90, 50}},
           RemoveCrop{{ids[1]}}}) {
    edit(change);
    states.push_back(state());
  }
  EXPECT_EQ(states[1].width, 400) << "a quarter turn swaps the sides";
  EXPECT_EQ(states[2].words, "two four one three");
  EXPECT_EQ(states[3].words, "two four one");
  EXPECT_EQ(states[4].words, "two two four one one");
  EXPECT_EQ(states[5].words, "two  two four one one");
  EXPECT_EQ(states[6].width, 90);
  EXPECT_EQ(states[7].width, 600);

  for (size_t i = states.size() - 1; i-- > 0;) {
    document = need(engine.undo(document.document).wait());
    EXPECT_EQ(words(document), states[i].words);
    EXPECT_EQ(document.pages->front().width, states[i].width);
  }
  EXPECT_FALSE(document.undo);
  EXPECT_EQ(document.redo, EditKind::Rotate);
  for (size_t i = 1; i < states.size(); ++i) {
    document = need(engine.redo(document.document).wait());
    EXPECT_EQ(words(document), states[i].words);
    EXPECT_EQ(document.pages->front().width, states[i].width);
  }
  EXPECT_EQ(document.undo, EditKind::RemoveCrop);
}

TEST_F(PageEdits, AreRefusedWithoutATrace) {
  auto before = document.pages;
  EXPECT_EQ(refused(DeletePages{ids}), "a document needs at least one page");
  EXPECT_EQ(refused(DeletePages{}), "the change does not apply to these pages");
  EXPECT_EQ(refused(RotatePages{{99999999}}), "the page changed or no longer exists");
  EXPECT_EQ(refused(MovePages{{Place::Start}, {ids[0]}}),
            "the change does not apply to these pages");
  EXPECT_EQ(refused(MovePages{{Place::After, 99999999}, {ids[0]}}),
            "the page changed or no longer exists");
  EXPECT_EQ(refused(CropPages{ids, {0, 0, 500, 19.9f}}), "the crop area is too small");
  EXPECT_EQ(refused(RemoveCrop{ids}), "the change does not apply to these pages");
  document = need(engine.snapshot(document.document).wait());
  EXPECT_EQ(document.pages, before);
  EXPECT_FALSE(document.undo);
}

}  // namespace
}  // namespace pdf_editor::content
