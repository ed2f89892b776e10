#include <gtest/gtest.h>

#include "sample.h"

namespace pdf_editor::viewer {
namespace {

TEST(PdfViewer, ScrollsByKeysAndWheel) {
  OpenViewer open(numbered_pages(6));
  auto& window = *open.window;
  window.click("pdf-viewer").press("pagedown");
  EXPECT_EQ(window.bounds("page-1").top(), 24 - 552);
  window.wheel("pdf-viewer", {0, 100});
  EXPECT_EQ(window.bounds("page-1").top(), 24 - 452);
  window.press("end");
  EXPECT_EQ(open.viewer->current_page(), 5);
  EXPECT_EQ(window.bounds("page-6").bottom(), 600 - 24);
  window.press("home");
  EXPECT_EQ(open.viewer->current_page(), 0);
}

}  // namespace
}  // namespace pdf_editor::viewer
