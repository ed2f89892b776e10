#include "pdf_editor/preferences/preferences.h"

#include <gtest/gtest.h>

namespace {

using namespace pdf_editor::preferences;

TEST(Preferences, KeepEverythingThatCanBeRead) {
  auto it = Preferences::read(R"({
    "appearance": "dark", "language": "hu", "open_zoom": "from the future", "dim_pages": 1,
    "recent_limit": 50, "backup_on_save": true, "recent_colors": [null, [1, 2, 300]],
    "new_setting": {"a": 1}})");
  EXPECT_EQ(it.appearance, shell::preferences::Appearance::Dark);
  EXPECT_EQ(it.language, shell::preferences::Language::Hungarian);
  EXPECT_EQ(it.open_zoom, OpenZoom::Automatic);
  EXPECT_FALSE(it.dim_pages);
  EXPECT_EQ(it.recent_limit, 20);
  EXPECT_TRUE(it.backup_on_save);
  EXPECT_EQ(Preferences::read(it.text()), it) << "settings of a newer version are written back";
  EXPECT_NE(it.text().find("new_setting"), std::string::npos);
  EXPECT_EQ(Preferences::read("{ broken"), Preferences());
}

TEST(Preferences, TheShellChangesOnlyWhatItKnows) {
  Preferences it;
  it.dim_pages = true;
  it.recent_colors[2] = {1, 2, 3};
  auto whole = record(it);
  auto view = whole->shell();
  view.appearance = shell::preferences::Appearance::Light;
  auto changed = whole->with_shell(view);
  EXPECT_FALSE(changed->same_as(*whole));
  it.appearance = shell::preferences::Appearance::Light;
  EXPECT_EQ(Preferences::read(changed->text()), it);
}

}  // namespace
