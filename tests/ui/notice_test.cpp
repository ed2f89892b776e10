#include <gtest/gtest.h>

#include "framework/testing.h"
#include "ui/message_banner.h"
#include "ui_component/init.h"

using namespace framework;
using ui::Notice;

namespace {

TEST(Notice, StandsInTheWindowUntilItIsOverOrUsed) {
  TestApp desktop;
  ui_component::init();
  auto window = desktop.show(
      [](Window&) -> Element { return div().fill().child(ui::NoticeBanner{}); }, {500, 300});
  auto shown = [&] { return static_cast<bool>(window.find(Role::Alert, "Not saved")); };

  Notice::show({.text = "Another"});
  desktop.advance(5s);
  Notice::show({.text = "Not saved"});
  desktop.advance(7s);
  EXPECT_TRUE(shown());  // the first one's time is over, not its own
  desktop.advance(2s);
  EXPECT_FALSE(shown());

  int runs = 0;
  Notice::show({.text = "Not saved",
                .action = Notice::Action{"Show", [&] { ++runs; }},
                .kind = Notice::Kind::Lasting});
  desktop.advance(60s);
  Bounds banner = window.find(Role::Alert, "Not saved")->bounds;
  EXPECT_EQ(banner.center().x, 250);
  EXPECT_EQ(banner.bottom(), 300 - 16);
  window.click("action");
  EXPECT_EQ(runs, 1);
  EXPECT_FALSE(shown());
}

}  // namespace
