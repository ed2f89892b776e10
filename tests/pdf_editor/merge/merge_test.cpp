#include "pdf_editor/merge/merge_sheet.h"

#include <gmock/gmock.h>

#include "framework/testing.h"
#include "pdf_engine/engine/sample.h"
#include "pdf_engine/pdf/protection.h"
#include "pdf_engine/picture/encode.h"
#include "pdf_engine/save/rewrite.h"
#include "ui/gallery/gallery.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::merge {
namespace {

namespace fs = std::filesystem;
using engine::OpenError;
using testing::ElementsAre;

class MergeTest : public testing::Test {
 protected:
  MergeTest() {
    ui::gallery::init(false);
    char name[] = "/tmp/merge-XXXXXX";
    folder = mkdtemp(name);
    engine::write_file(folder / "four.pdf", engine::sample_pdf());
    engine::write_file(folder / "locked.pdf", locked());
    engine::write_file(folder / "plan.dwg", "AC1015");
    const std::array<uint8_t, 4> pixel = {0, 0, 255, 255};
    engine::write_file(folder / "cover.png", picture::encode_png({pixel, 1, 1}).value());
    ui_kit::open_window({.size = {700, 800}},
                        [](framework::Window&) { return framework::make_entity<Backdrop>(); });
    desktop.advance(1s);
  }
  ~MergeTest() override { fs::remove_all(folder); }

  struct Backdrop : framework::View {
    framework::Element render(framework::Window&) override { return framework::div().fill(); }
  };

  static std::string locked() {
    const auto reader = pdf::open_pdf(engine::sample_pdf());
    const auto protection =
        security::new_protection(security::build_password_protection({.user_password = "secret"}));
    return pdf::save::rewrite(reader, protection.get())->to_string();
  }
  std::vector<std::string> names(const MergeSheet& sheet) {
    std::vector<std::string> all;
    for (const auto& file : sheet.files()) all.push_back(file.path.stem());
    return all;
  }

  framework::TestApp desktop;
  fs::path folder;
};

TEST_F(MergeTest, FilesAreOrderedUnlockedAndRemoved) {
  auto sheet = ui::open_sheet<MergeSheet>(desktop.window().handle());
  desktop.advance(1s);
  auto screen = desktop.window();
  EXPECT_EQ(screen.text("merge-status"), "No files yet");
  sheet.update([&](MergeSheet& it) {
    it.add({folder / "four.pdf", folder / "locked.pdf", folder / "plan.dwg", folder / "cover.png"});
  });
  desktop.wait_until([&] { return screen.text().find("Checking") == std::string::npos; });
  EXPECT_THAT(screen.text("merge-item-0"), testing::HasSubstr("4 pages"));
  EXPECT_THAT(screen.text("merge-item-2"), testing::HasSubstr("Not a PDF or picture"));
  EXPECT_THAT(screen.text("merge-item-3"), testing::HasSubstr("Picture, 1 × 1"));
  EXPECT_EQ(screen.text("merge-status"), "Unlock or remove the files marked in red to merge.");

  const auto unlock = [&](const char* password, const char* answer) {
    screen.click(screen.find(framework::Role::TextField, "Enter password…")->bounds.center());
    screen.press("ctrl-a").type(password).press("enter");
    desktop.wait_until(
        [&] { return screen.text("merge-item-1").find(answer) != std::string::npos; });
  };
  unlock("wrong", "That password is incorrect. Try again.");
  unlock("secret", "4 pages, unlocked, joined without password");
  screen.click("merge-remove-2").click("merge-up-1");
  EXPECT_EQ(screen.text("merge-status"), "9 pages, 3 files");
  EXPECT_THAT(names(*sheet.operator->()), ElementsAre("locked", "four", "cover"));
  screen.drag("merge-item-0", "merge-item-2");
  EXPECT_THAT(names(*sheet.operator->()), ElementsAre("four", "cover", "locked"));
  EXPECT_TRUE(sheet->is_complete());

  const auto merged = joining::merge_files(sheet->files());
  ASSERT_TRUE(merged);
  EXPECT_EQ(pdf::page_ids(pdf::open_pdf(*merged))->size(), 9u);

  screen.click("merge-remove-0", 2);
  EXPECT_THAT(names(*sheet.operator->()), ElementsAre("cover", "locked")) << "not the next file";

  sheet.update([&](MergeSheet& it) { it.add({folder / "new" / "cover.png"}); });
  desktop.advance(1s);
  EXPECT_THAT(screen.text("merge-item-2"), testing::HasSubstr("new/cover.png"));
}

TEST_F(MergeTest, PasswordsAreTypedOneAfterAnother) {
  auto sheet = ui::open_sheet<MergeSheet>(desktop.window().handle());
  desktop.advance(1s);
  sheet.update([&](MergeSheet& it) { it.add({folder / "locked.pdf", folder / "locked.pdf"}); });
  auto screen = desktop.window();
  desktop.wait_until([&] { return screen.text().find("Checking") == std::string::npos; });
  screen.type("secret").press("enter");
  desktop.wait_until([&] { return screen.text().find("unlocked") != std::string::npos; });
  screen.type("secret").press("enter");
  desktop.wait_until([&] { return sheet->is_complete(); });
}

TEST_F(MergeTest, FilesGoFarInLongLists) {
  auto sheet = ui::open_sheet<MergeSheet>(desktop.window().handle());
  desktop.advance(1s);
  std::vector<fs::path> files;
  for (char name = 'a'; name <= 'z'; ++name) {
    files.push_back(folder / (std::string(1, name) + ".png"));
    fs::copy_file(folder / "cover.png", files.back());
  }
  sheet.update([&](MergeSheet& it) { it.add(files); });
  auto screen = desktop.window();
  desktop.wait_until([&] { return screen.text().find("Checking") == std::string::npos; });
  const auto place_of = [&](const char* name) {
    const auto all = names(*sheet.operator->());
    return std::ranges::find(all, name) - all.begin();
  };

  screen.request(framework::Role::Button, "Move down", {framework::AccessAction::Focus});
  screen.press("enter enter enter");
  EXPECT_EQ(place_of("a"), 3) << "the keys stay with the file";

  const framework::Point edge{screen.bounds("merge-item-1").center().x,
                              screen.bounds("merge-status").top() - 36};
  screen.press_at(screen.bounds("merge-item-1").center()).move_to(edge);
  desktop.advance(5s);  // the list scrolls on
  screen.release_at(edge);
  EXPECT_EQ(place_of("c"), 25);
}

}  // namespace
}  // namespace pdf_editor::merge
