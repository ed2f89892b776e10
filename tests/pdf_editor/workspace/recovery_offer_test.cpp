#include <gmock/gmock.h>

#include "workspace_fixture.h"

namespace {

namespace journal = shell::journal;

/// A program that starts after another one was killed.
class RecoveryOfferTest : public WorkspaceTest {
 protected:
  RecoveryOfferTest() {
    auto session = *journal::Session::begin();
    auto document = engine::need(engine::test_engine().open_bytes(engine::sample_pdf()).wait());
    security::ProtectionRequest protection{.user_password = "user"};
    engine::need(
        engine::test_engine().protect(document.document, {protection, session->copy(1)}).wait());
    engine::write_file(session->copy(2), "nothing");
    EXPECT_TRUE(session->complete(1, {"plan.pdf", home_ / "work/plan.pdf", 1'800'000'000}));
    EXPECT_TRUE(session->complete(2, {"damaged.pdf", std::nullopt, 1'800'000'001}));
    session.reset();

    view.update([](Workspace& it) { it.offer_recovery(); });
    desktop.wait_until([&] { return desktop.window().has("answer-0"); });
  }
  std::vector<std::string> left() {
    std::vector<std::string> names;
    for (auto& entry : journal::scan()) names.push_back(entry.info.name);
    return names;
  }
};

TEST_F(RecoveryOfferTest, OpensWhatCanBeOpenedAndKeepsTheRest) {
  auto question = desktop.window().find(Role::Alert, "Recover your unsaved changes?");
  ASSERT_TRUE(question);
  EXPECT_THAT(question->access.description.str(), testing::HasSubstr("damaged.pdf, plan.pdf"));
  desktop.window().click("answer-0");
  desktop.wait_until([&] { return desktop.window().has("input-state"); });
  desktop.advance(1s);
  desktop.window().type("user").press("enter");
  desktop.wait_until([&] { return view->tabs().size() == 1; });
  EXPECT_EQ(desktop.window().title(), "*plan (recovered) - Kelvo PDF");
  ASSERT_TRUE(ui::Notice::current());
  EXPECT_EQ(ui::Notice::current()->text,
            "“damaged.pdf” could not be opened because it is not a valid PDF.");

  desktop.advance(1s);
  desktop.window().press("ctrl-w");
  desktop.wait_until([&] { return desktop.window().has("answer-1"); });
  desktop.window().click("answer-1");
  desktop.wait_until([&] { return view->tabs().empty(); });
  EXPECT_EQ(left(), std::vector<std::string>{"damaged.pdf"});
}

TEST_F(RecoveryOfferTest, ComesBeforeTheLastDocument) {
  desktop.window().click("answer-2");
  fs::create_directories(home_ / "work");
  const fs::path plan = file("work/plan.pdf"), other = file("other.pdf");
  view.update([&](Workspace& it) { it.offer_recovery({plan, other}); });
  desktop.wait_until([&] { return desktop.window().has("answer-0"); });
  desktop.advance(1s);
  EXPECT_TRUE(view->tabs().empty());
  desktop.window().click("answer-0");
  enter("user");
  desktop.wait_until([&] { return view->tabs().size() == 2; });
  EXPECT_EQ(view->tabs()[0].document->name(), "plan (recovered)");
  EXPECT_EQ(view->tabs()[1].document->path(), other);
}

TEST_F(RecoveryOfferTest, DiscardsOnlyWhenTold) {
  desktop.window().click("answer-2");
  desktop.advance(1s);
  EXPECT_EQ(left().size(), 2u);
  view.update([](Workspace& it) { it.offer_recovery(); });
  desktop.wait_until([&] { return desktop.window().has("answer-1"); });
  desktop.window().click("answer-1");
  desktop.advance(1s);
  EXPECT_TRUE(fs::is_empty(shell::app_data_dir() / "recovery"));
}

}  // namespace
