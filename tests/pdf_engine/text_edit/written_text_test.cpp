/*
 * Plans an edit of a page with two words and asks shows_planned whether each of seven rewritten
 * pages matches it. Page contents go through `open`, and the model read back is copied out, so the
 * old page survives the later reads. Only the first page carries out the whole plan; each of the
 * others departs from it in one respect.
 */
#include "pdf_engine/text_edit/written_text.h"

#include "pdf_engine/text_edit/edit_page.h"

namespace pdf_editor::text_edit {
namespace {

using WrittenText = EditPage;

TEST_F(WrittenText, IsWhatWasPlanned) {
  const auto read = [&](std::string_view content) {
    open(content);
    return texts->model().page;
  };
  const PageText old = read("BT /F 10 Tf 20 300 Td (one) Tj 0 -20 Td (two) Tj ET");
  // "one" becomes "on it", and "two" goes a little to the right.
  PageChange change;
  change.shown[0].glyphs[2].drop = true;
  change.shown[0].behind = {{.origin = {34, 300}, .text = U"it"}};
  // Glyphs are counted through the page, not from each Tj, so "two" has 3 to 5.
  for (const size_t glyph : {3, 4, 5}) change.shown[1].glyphs[glyph].move = {5, 0};

  const struct {
    const char *what, *content;
    bool is_planned;
  } cases[] = {
      {"all of it", "(on) Tj 14 0 Td (it) Tj -9 -20 Td (two) Tj", true},
      {"another letter", "(on) Tj 14 0 Td (is) Tj -9 -20 Td (two) Tj", false},
      {"in another place", "(on) Tj 16 0 Td (it) Tj -11 -20 Td (two) Tj", false},
      {"one too few", "(on) Tj 14 0 Td (it) Tj -9 -20 Td (tw) Tj", false},
      {"one too many", "(on) Tj 14 0 Td (it) Tj -9 -20 Td (two.) Tj", false},
      {"in red", "(on) Tj 14 0 Td (it) Tj 1 0 0 rg -9 -20 Td (two) Tj", false},
      {"nothing moved", "(on) Tj 14 0 Td (it) Tj -14 -20 Td (two) Tj", false},
  };
  for (const auto& it : cases)
    EXPECT_EQ(
        shows_planned(old, change, read(fmt::format("BT /F 10 Tf 20 300 Td {} ET", it.content))),
        it.is_planned)
        << it.what;
}

}  // namespace
}  // namespace pdf_editor::text_edit
