#include "pdf_editor/protect/protect.h"

#include <gmock/gmock.h>

#include "pdf_engine/engine/sample.h"
#include "shell/home.h"
#include "ui/empty_window.h"
#include "ui/notice.h"

namespace {

using namespace framework;
using namespace pdf_editor;
using document::Document;
using engine::need;

class ProtectTest : public HomeTest {
 protected:
  ProtectTest() {
    open_empty_window(desktop, {800, 800});
    engine::write_file(file, engine::sample_pdf());
  }

  void open(std::optional<std::string> password = {}) {
    open(need(engine.open_document(file, password).wait()));
  }
  void open(engine::DocumentSnapshot opened) {
    document = make_entity<Document>(engine, std::move(opened), "");
    window().update([&](Window& it) {
      protect::protect.run(tool::ToolContext{.document = document, .window = it});
    });
    desktop.settle();
  }
  /// Fills in the fields in order, from the one that has the focus, and presses the button.
  std::string save(std::vector<std::string> texts) {
    for (size_t i = 0; i < texts.size(); ++i)
      window().press(i ? "tab" : "").press("ctrl-a").type(texts[i]);
    return press("apply");
  }
  /// What is wrong then; nothing once the sheet has closed.
  std::string press(const char* button) {
    window().click(button);
    desktop.wait_until([&] { return !document->is_busy(); });
    desktop.settle();
    if (!window().has("apply")) return "";
    return window().has("error") ? window().text("error") : "no error";
  }
  std::string encryption(const std::string& password) {
    const std::string command =
        fmt::format("qpdf --show-encryption --password='{}' '{}' 2>&1", password, file.string());
    std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), pclose);
    std::string text(4096, '\0');
    text.resize(fread(text.data(), 1, text.size(), output.get()));
    return text;
  }
  TestWindow window() { return desktop.window(); }

  TestApp desktop;
  engine::Engine engine = engine::test_engine();
  engine::TestFolder folder;
  std::filesystem::path file = folder / "letter.pdf";
  Entity<Document> document;
};

TEST_F(ProtectTest, ChecksThePasswordsInOrder) {
  open();
  EXPECT_EQ(save({"short", "short"}), "Use at least 6 characters.");
  EXPECT_EQ(save({"éééééé", "eeeeee"}), "The passwords do not match.");
  window().type("é");
  EXPECT_FALSE(window().has("error")) << "that was about another password";
  EXPECT_EQ(save({"éééééé"}), "");  // the focus was at the field that was wrong

  open("éééééé");
  window().type("open me").press("tab").type("open me").click("protect-restrict");
  EXPECT_EQ(save({"short"}), "Use at least 6 characters.");
  EXPECT_EQ(save({"open me"}), "Use a different password than the one to open.");
}

TEST_F(ProtectTest, KeepsWhatAnotherProgramWrote) {
  open();
  engine::write_file(file, "new");
  EXPECT_THAT(save({"open me", "open me"}), testing::HasSubstr("changed by another program"));
  EXPECT_EQ(std::filesystem::file_size(file), 3u);
}

TEST_F(ProtectTest, NeverWritesOverAnotherOpenDocument) {
  const auto other = need(engine.open_document(file).wait());
  const std::string before = engine::read_file(file);
  open(need(engine.open_bytes(engine::sample_pdf()).wait()));
  desktop.answer_paths({{file}});
  save({"open me", "open me"});
  desktop.wait_until([&] { return window().has("error"); });
  EXPECT_THAT(window().text("error"), testing::HasSubstr("is open in another tab"));
  EXPECT_EQ(engine::read_file(file), before);
}

TEST_F(ProtectTest, WritesWhatTheSheetSays) {
  struct Case {
    const char* box;
    std::vector<std::string> forbidden;
  } cases[] = {
      {"allow-print", {"print low resolution: not allowed", "print high resolution: not allowed"}},
      {"allow-copy", {"extract for any purpose: not allowed"}},
      {"allow-change", {"modify document assembly: not allowed", "modify other: not allowed"}},
      {"allow-annotate", {"modify forms: not allowed", "modify annotations: not allowed"}},
  };
  for (const auto& [box, forbidden] : cases) {
    engine::write_file(file, engine::sample_pdf());
    open();
    window().type("open me").press("tab").type("open me").click("protect-restrict");
    window().type("owner only").click(box);
    EXPECT_EQ(press("apply"), "");
    const std::string said = encryption("open me");
    for (const std::string& line : forbidden) EXPECT_THAT(said, testing::HasSubstr(line)) << box;
    for (const Case& other : cases)
      for (const std::string& line : other.forbidden)
        if (other.box != box) EXPECT_THAT(said, testing::Not(testing::HasSubstr(line))) << box;
  }
}

TEST_F(ProtectTest, ANewPasswordKeepsWhatWasForbidden) {
  open();
  window().type("open me").press("tab").type("open me").click("protect-restrict");
  window().type("owner only").click("allow-copy");
  EXPECT_EQ(press("apply"), "");
  window().update([&](Window& it) {
    protect::protect.run(tool::ToolContext{.document = document, .window = it});
  });
  desktop.settle();
  EXPECT_TRUE(window().has("allow-copy")) << "as the document is still open";
  window().press("escape");

  open("owner only");
  window().type("open it").press("tab").type("open it").press("tab tab").type("owner only");
  EXPECT_EQ(press("apply"), "");
  const std::string said = encryption("open it");
  EXPECT_THAT(said, testing::HasSubstr("extract for any purpose: not allowed"));
  EXPECT_THAT(said, testing::HasSubstr("modify forms: allowed"));
}

TEST_F(ProtectTest, OnlyTheOwnerChangesWhatTheyRestricted) {
  open();
  window().type("open me").press("tab").type("open me").click("protect-restrict");
  window().type("owner only").click("allow-change");
  EXPECT_EQ(press("apply"), "");
  EXPECT_EQ(ui::Notice::current()->text, "“letter.pdf” is now protected with a password.");

  open("open me");
  EXPECT_EQ(press("protect-remove"), "That is not the owner password.");
  window().type("open me").click("protect-remove");
  EXPECT_EQ(press("answer-0"), "That is not the owner password.");
  window().press("ctrl-a").type("owner only").click("protect-remove");
  EXPECT_EQ(press("answer-0"), "");
  EXPECT_EQ(ui::Notice::current()->text, "“letter.pdf” no longer has a password.");
  EXPECT_THAT(encryption(""), testing::HasSubstr("not encrypted"));
}

}  // namespace
