#include "pdf_editor/document/distinct_names.h"

#include <gtest/gtest.h>

namespace pdf_editor::document {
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

TEST(DistinctNames, TellFoldersOfFilesNamedAlike) {
  EXPECT_EQ(names_with_folders({"a.pdf", "a.pdf", "b.pdf", "a.pdf", "a.pdf"},
                               {"/home/x/2025", "/home/x/2026", "/home/x/2025", "", "/y/2026"}),
            (Names{"2025/a.pdf", "x/2026/a.pdf", "b.pdf", "a.pdf", "y/2026/a.pdf"}));
  // One way is a part of the other.
  EXPECT_EQ(names_with_folders({"a.pdf", "a.pdf", "a.pdf"}, {"/x", "/y/x", "/"}),
            (Names{"x/a.pdf", "y/x/a.pdf", "a.pdf"}));
}

}  // namespace
}  // namespace pdf_editor::document
