#include "pdf_editor/viewer/page_images.h"

#include <gtest/gtest.h>

#include "sample.h"

namespace pdf_editor::viewer::images {
namespace {

using engine::Priority;

struct Pictures {
  explicit Pictures(uint64_t budget = PageImages::default_budget)
      : snapshot(*engine.open_bytes(numbered_pages(6)).wait()),
        images(framework::make_entity<PageImages>(engine, snapshot.document, snapshot.pages,
                                                  budget)) {}

  ImageKey preview(size_t page) const { return ImageKey::preview((*snapshot.pages)[page].key); }
  void request(const ImageKey& key, Requester requester = Requester::Viewer) {
    images.update([&](PageImages& it) { it.request(key, Priority::Soon, requester); });
  }
  void give_up(Requester requester) {
    images.update([&](PageImages& it) { it.retain_wanted(requester, {}); });
  }
  void finish() {
    desktop.wait_until([&] { return images->pending_count() == 0; });
  }
  framework::ImagePtr find(const ImageKey& key) {
    return images.update([&](PageImages& it) { return it.find(key); });
  }

  framework::TestApp desktop;
  engine::Engine engine = *engine::Engine::global();
  engine::DocumentSnapshot snapshot;
  framework::Entity<PageImages> images;
};

TEST(PageImages, KeepsTheLastUsedPicturesWithinItsBudget) {
  constexpr uint64_t size = 320 * 320 * 4;
  Pictures it(3 * size);
  for (size_t page : {0, 1, 2}) it.request(it.preview(page)), it.finish();
  EXPECT_TRUE(it.find(it.preview(0)));
  it.request(it.preview(3)), it.finish();
  EXPECT_EQ(it.images->used(), 3 * size);
  EXPECT_TRUE(it.find(it.preview(0))) << "used a moment ago";
  EXPECT_FALSE(it.find(it.preview(1)));
  it.request(it.preview(4));
  it.images.update([](PageImages& images) { images.rest(); });
  EXPECT_EQ(it.images->pending_count(), 0);
  EXPECT_TRUE(it.find(it.preview(0))) << "there at once when the document comes back";
}

TEST(PageImages, RendersAsLongAsSomebodyWaits) {
  Pictures it;
  it.request(it.preview(0), Requester::Viewer);
  it.request(it.preview(0), Requester::Sidebar);
  EXPECT_EQ(it.images->pending_count(), 1);
  it.give_up(Requester::Viewer);
  EXPECT_EQ(it.images->pending_count(), 1);
  it.give_up(Requester::Sidebar);
  EXPECT_EQ(it.images->pending_count(), 0);
}

TEST(PageImages, CutsThePageIntoTiles) {
  Pictures it;
  ImageKey last{it.preview(0).page, 2000};
  last.row = last.col = 1;  // 612 points are 1224 pixels
  it.request(last), it.finish();
  ASSERT_TRUE(it.find(last));
  EXPECT_EQ(it.find(last)->size(), (framework::Size{200, 200}));
  last.col = 2;
  it.request(last);
  EXPECT_EQ(it.images->pending_count(), 0) << "beside the page";
}

}  // namespace
}  // namespace pdf_editor::viewer::images
