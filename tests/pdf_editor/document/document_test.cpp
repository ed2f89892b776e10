#include "pdf_editor/document/document.h"

#include <gtest/gtest.h>

#include "framework/testing.h"
#include "pdf_editor/document/messages.h"
#include "pdf_editor/document/new_file.h"
#include "pdf_engine/content/pages.h"
#include "platform/folders.h"
#include "support/test_files.h"

namespace {

using namespace pdf_editor;
using document::Document;

struct OpenDocument {
  framework::TestApp desktop;
  engine::Engine engine = *engine::Engine::global();
  framework::Entity<Document> document = framework::make_entity<Document>(
      engine, *engine.open_document(test_file("one-page.pdf")).wait(), "");

  template <class F>
  Document::Reply run(F f) {
    auto task = document.update(f);
    desktop.wait_until([&] { return task.is_finished(); });
    std::optional<Document::Reply> reply;
    auto take = [](Task<Document::Reply> task, std::optional<Document::Reply>* out) -> Task<void> {
      *out = co_await std::move(task);
    };
    auto taking = framework::app().spawn(take(std::move(task), &reply));
    desktop.settle();
    return std::move(*reply);
  }
};

TEST(Document, TakesOverWhatTheEngineChanged) {
  OpenDocument open;
  auto& document = open.document;
  EXPECT_EQ(document->name(), "one-page.pdf");
  EXPECT_FALSE(document->is_unsaved());

  int changes = 0;
  auto watching = framework::subscribe<document::DocumentChanged>(document, [&] { ++changes; });
  uint64_t page = document->pages()->front().key.id;
  auto turning =
      document.update([&](Document& it) { return it.apply(content::RotatePages{{page}}); });
  EXPECT_TRUE(document->is_unsaved()) << "while the change is on its way";
  EXPECT_TRUE(document->is_busy());
  turning = {};  // nobody waits for it; it happens all the same
  open.desktop.wait_until([&] { return !document->is_busy(); });
  EXPECT_EQ(changes, 1);
  EXPECT_TRUE(document->is_unsaved());
  EXPECT_EQ(document->state().undo, engine::EditKind::Rotate);

  EXPECT_TRUE(open.run([](Document& it) { return it.undo(); }));
  EXPECT_FALSE(document->is_unsaved());
  EXPECT_EQ(document->state().redo, engine::EditKind::Rotate);

  auto refused = open.run([&](Document& it) { return it.apply(content::DeletePages{{page}}); });
  EXPECT_FALSE(refused);
  EXPECT_FALSE(document->is_busy());
  EXPECT_EQ(document->position_of(page), 0);
}

TEST(NewFile, KnowsWhatEndsLikeAFile) {
  for (const char* name : {"notes.txt", "Report.PDF", "Contract v2.1.docx"})
    EXPECT_TRUE(document::has_file_ending(name)) << name;
  for (const char* name : {"report", "Contract v2.1", "Offer 1.2 flattened", "Dr. Smith", ".pdf"})
    EXPECT_FALSE(document::has_file_ending(name)) << name;
}

TEST(NewFile, OfASampleGoesToTheDocuments) {
  const auto documents = platform::documents_folder();
  EXPECT_EQ(document::folder_for_new_files(platform::data_folder() / "app/samples"), documents);
  EXPECT_EQ(document::folder_for_new_files({}), documents);
  EXPECT_EQ(document::folder_for_new_files("/srv/letters"), "/srv/letters");
}

TEST(Messages, GiveTheReasonThatTheSystemGives) {
  engine::EngineError full = engine::EngineError::write_failed("The disk is full.");
  EXPECT_EQ(document::with_reason("No copy.", full), "No copy.") << "it is one of our own";
  full.path = "/tmp/copy.pdf";
  EXPECT_EQ(document::with_reason("No copy.", full), "No copy. The disk is full.");
  const auto some = engine::EngineError::partly_written(3, "/tmp/copy.pdf", full);
  EXPECT_EQ(document::with_reason("Three.", some), "Three. The disk is full.");
}

}  // namespace
