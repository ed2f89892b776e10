#include "pdf_editor/workspace/distinct_names.h"

#include <gtest/gtest.h>

namespace pdf_editor::workspace {
namespace {

using Names = std::vector<SharedString>;

TEST(DistinctNames, ShowWhereLongNamesDiffer) {
  EXPECT_EQ(distinct_names({"Annual report of the library, draft.pdf", "Annual report 2025.pdf",
                            "Annual report of the library, draft 2.pdf"}),
            (Names{"Annual r…draft.pdf", "Annual report 2025.pdf", "Annual r…draft 2.pdf"}));
  // They differ in the second byte of one letter.
  EXPECT_EQ(distinct_names({"éééééééééééééééééééééééééé.pdf", "ééééééééééééééééééééééééèé.pdf"}),
            (Names{"éééééééé…éé.pdf", "éééééééé…èé.pdf"}));
  const SharedString same = "The same name in two different folders.pdf";
  EXPECT_EQ(distinct_names({same, same}), (Names{same, same}));
}

}  // namespace
}  // namespace pdf_editor::workspace
