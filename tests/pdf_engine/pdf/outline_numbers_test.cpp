#include "pdf_engine/pdf/outline_numbers.h"

#include <gmock/gmock.h>

#include "pdf_engine/small_pdf.h"

namespace pdf_editor::pdf::outline {
namespace {

TEST(OutlineNumbers, ItemsKeepTheirObjectsWhileTheirLettersStay) {
  const std::vector<StoredItem> stored = {{{5, 0}, "1. Première page"}, {{6, 0}, "Second"}};
  const std::vector<EditedItem> edited = {
      {.stored = 0, .title = "1 Première\npage", .children = {{.stored = 1, .title = "Zweite"}}},
      {.stored = 0, .title = "1. Première page"},
      {.stored = 1, .title = "Second"},
      {.title = "New"},
  };
  uint32_t next = 20;
  const NumberedOutline outline = number_outline_items(edited, stored, [&] {
    return Reference{next++, 0};
  });
  std::vector<uint32_t> numbers;
  for (const FlatItem& item : outline.items) numbers.push_back(item.id.number);
  EXPECT_THAT(numbers, testing::ElementsAre(5, 20, 21, 6, 22));
  EXPECT_THAT(outline.top, testing::ElementsAre(0, 2, 3, 4));
  EXPECT_EQ(outline.items[1].parent, 0);
}

TEST(OutlineNumbers, ClosedItemsHideTheirChildren) {
  const Reader reader = open_pdf(small_pdf({"<< /Type /Catalog >>", "<< /Count -3 >>"}));
  const std::vector<EditedItem> three = {{}, {}, {}};
  for (const auto& [id, count] : {std::pair(Reference{2, 0}, 1), {Reference{1, 0}, 4}}) {
    const std::vector<EditedItem> edited = {{.stored = 0, .title = "", .children = three}};
    NumberedOutline outline =
        number_outline_items(edited, std::vector<StoredItem>{{id, ""}}, [] { return Reference{}; });
    mark_closed_items(reader, outline);
    EXPECT_EQ(visible_count_of(outline, outline.top), count);
  }
}

}  // namespace
}  // namespace pdf_editor::pdf::outline
