#include <fstream>

#include "framework/testing.h"
#include "pdf_editor/marks/signature/signature_sheet.h"
#include "pdf_engine/picture/encode.h"
#include "shell/home.h"
#include "ui/gallery/gallery.h"
#include "ui_kit/open_window.h"

namespace pdf_editor::marks::signature {
namespace {

using namespace framework;
using content::marks::DrawnSignature;
using content::marks::Image;

struct Blank : View {
  Element render(Window&) override { return div().fill(); }
};

class SignatureTest : public HomeTest {
 protected:
  SignatureTest() {
    delete_saved_signature();  // an earlier test's may still be known
    ui::gallery::init(false);
    ui_kit::open_window({.size = {640, 480}}, [](Window&) { return make_entity<Blank>(); });
    desktop.settle();
  }
  TestWindow window() { return desktop.window(); }
  Task<std::optional<SavedSignature>> open_sheet() {
    auto task = app().spawn(make_signature(window().handle()));
    desktop.wait_until([&] { return window().has("signature-pad"); });
    desktop.advance(1s);  // until it has appeared
    return task;
  }
  void use() {
    window().request(Role::Button, "Use");
    desktop.advance(1s);
    EXPECT_FALSE(window().has("signature-pad"));
  }

  TestApp desktop;
};

TEST_F(SignatureTest, IsDrawnAndRemembered) {
  EXPECT_FALSE(load_saved_signature());
  auto task = open_sheet();
  const Bounds pad = window().bounds("signature-pad");
  EXPECT_EQ(pad.size, (Size{460, 170}));
  auto at = [&](float x, float y) { return pad.origin + Point{x, y}; };
  window().press_at(at(100, 100)).move_to(at(200, 50)).move_to(at(900, 60)).release_at(at(900, 60));
  window().move_to(at(10, 10));  // the button is up
  window().click("signature-remember");
  use();

  const auto kept = load_saved_signature();
  ASSERT_TRUE(kept);
  const auto& drawn = std::get<DrawnSignature>(kept->look);
  ASSERT_EQ(drawn.strokes.size(), 1u);
  EXPECT_EQ(drawn.strokes[0].size(), 3u);
  EXPECT_FLOAT_EQ(drawn.width, 360 + 10.4f) << "it ended at the edge";
  EXPECT_TRUE(saved_signature_exists());
  EXPECT_TRUE(read("signature.json").contains("\"strokes\":[[["));
}

TEST_F(SignatureTest, CanBeAPicture) {
  const std::vector<uint8_t> pixels(4 * 3000 * 10, 200);
  std::ofstream(home_ / "scan.png") << picture::encode_png({pixels, 3000, 10}).value();
  auto task = open_sheet();
  desktop.answer_paths({{home_ / "scan.png"}});
  window().click("signature-choose");
  desktop.wait_until([&] { return !window().find(Role::Button, "Use")->access.disabled; });
  use();
  const auto image = std::get<std::shared_ptr<const Image>>(load_saved_signature()->look);
  EXPECT_EQ(image->width, 2400u);
  EXPECT_EQ(image->height, 8u);
  EXPECT_FALSE(saved_signature_exists());
}

}  // namespace
}  // namespace pdf_editor::marks::signature
