#include "ui/field.h"

#include <gtest/gtest.h>

#include "framework/elements.h"
#include "framework/testing.h"
#include "ui_component/init.h"

namespace {

using namespace framework;

TEST(Field, TabShowsAllThatIsSaidAboutIt) {
  TestApp desktop;
  ui_component::init();
  auto window = desktop.show(
      [](Window&) {
        return column()
            .id("page")
            .fill()
            .scroll_y()
            .child(div().no_shrink().height(260))
            .child(div().id("field").no_shrink().child(
                ui::Field{.label = "Name",
                          .control = div().id("control").size(100, 20).focusable(),
                          .hint = "Only this password changes the protection, and nobody can read "
                                  "or print the document without it."}))
            .child(div().no_shrink().height(300));
      },
      {200, 300});
  window.press("tab");
  EXPECT_FLOAT_EQ(window.bounds("field").bottom(), 300);
}

}  // namespace
