#include "pdf_editor/sidebar/outline.h"

#include <gtest/gtest.h>

namespace {

using namespace pdf_editor::sidebar;
using pdf_editor::engine::OutlineItem;

OutlineItem item(std::string title, std::vector<OutlineItem> children = {}) {
  OutlineItem it;
  it.title = std::move(title);
  it.children = std::move(children);
  return it;
}

std::string titles(const OutlineTree& tree) {
  std::string text;
  for (const auto& row : tree.rows()) text += std::string(row.depth(), '-') + row.title.str() + " ";
  return text;
}

TEST(OutlineTree, OpensTheFirstLevelAndKeepsWhatTheUserOpened) {
  OutlineTree tree;
  std::vector<OutlineItem> book{item("A", {item("b", {item("c")})}), item("D")};
  tree.set(book);
  EXPECT_EQ(titles(tree), "A -b D ");
  tree.toggle({0, 0});
  EXPECT_EQ(titles(tree), "A -b --c D ");
  tree.set(book);
  EXPECT_EQ(titles(tree), "A -b --c D ") << "read again after a save";
  tree.toggle({0});
  EXPECT_EQ(titles(tree), "A D ");
  book[1].title = "E";
  tree.set(book);
  EXPECT_EQ(titles(tree), "A -b E ");
}

}  // namespace
