#include <gtest/gtest.h>

#include "pdf_editor/tool/tool_type.h"
#include "pdf_engine/engine/sample.h"
#include "pdf_engine/translation/language.h"
#include "pdf_engine/translation/written_page.h"
#include "shell/home.h"
#include "support/test_files.h"
#include "support/tiny_model.h"
#include "ui/empty_window.h"
#include "ui/notice.h"

namespace pdf_editor::translate {

extern const tool::ToolType translate_document;

namespace {

using namespace framework;
using document::Document;
using translation::Language;

const std::string letter = translation::written_page(
    "BT /F 12 Tf 40 250 Td (The library is open and the books are new.) Tj ET "
    "BT /F 12 Tf 40 200 Td (hello red house) Tj ET");

class Translate : public HomeTest {
 protected:
  Translate() {
    open_empty_window(desktop);
    const auto list = list_with("translate-en-de", test_file("models/marian"));
    model = list.models[0];
    shell::ml::use_manifest(list);
    document =
        make_entity<Document>(engine, engine::need(engine.open_bytes(letter).wait()), "Letter.pdf");
  }
  void open_sheet() {
    desktop.window().update([&](Window& it) {
      translate_document.run(tool::ToolContext{.document = document, .window = it});
    });
    desktop.wait_until([&] { return shows("English (detected)"); });
    choose_target(Language::German);
  }
  void choose_target(Language language) {
    desktop.window().click("translate-into");
    desktop.advance(1s);
    desktop.window().press("home");
    for (int i = 0; i < static_cast<int>(language); ++i) desktop.window().press("down");
    desktop.window().press("enter");
  }
  bool shows(std::string_view text) {
    return desktop.window().text().find(text) != std::string::npos;
  }

  TestApp desktop;
  shell::ml::Model model;
  const engine::Engine engine = engine::test_engine();
  Entity<Document> document;
};

TEST_F(Translate, SavesACopyInAnotherLanguage) {
  install_model(model, test_file("models/marian"));
  open_sheet();
  EXPECT_TRUE(shows("Works offline."));
  desktop.answer_paths(std::vector{home_ / "Brief.pdf"});
  desktop.window().click("apply");
  desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_EQ(ui::Notice::current()->text, "Translated into German: 1 page.");
  const auto translated = engine::need(engine.open_document(home_ / "Brief.pdf").wait());
  const std::string text = engine::need(engine.plain_text(translated.document, 0u).wait());
  EXPECT_NE(text.find("Die Bibliothek ist offen und der Bücher sind neuen."), text.npos) << text;
  EXPECT_NE(text.find("hallo rotes haus"), text.npos) << text;
  EXPECT_FALSE(document->state().undo);
}

TEST_F(Translate, AsksBeforeItDownloadsAModel) {
  open_sheet();
  EXPECT_TRUE(shows("The first time,"));
  desktop.answer_paths(std::vector{home_ / "Brief.pdf"});
  desktop.window().click("apply");
  desktop.wait_until([&] { return shows("Download the English → German translation model?"); });
  desktop.window().click("answer-1");
  desktop.advance(1s);
  EXPECT_FALSE(std::filesystem::exists(home_ / "Brief.pdf"));
  EXPECT_TRUE(desktop.window().has("translate-into"));
  choose_target(Language::Romanian);
  EXPECT_TRUE(shows("Translation is not available on this computer."));
}

}  // namespace
}  // namespace pdf_editor::translate
