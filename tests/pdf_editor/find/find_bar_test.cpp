#include "pdf_editor/find/find_bar.h"

#include <gmock/gmock.h>

#include "../viewer/sample.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_engine/content/pages.h"
#include "pdf_engine/small_pdf.h"
#include "ui/notice.h"

namespace {

using namespace framework;
using namespace pdf_editor;
using find::FindBar;

/// The bar over the pages of "Page 1", "Page 2" and so on.
struct OpenBar : viewer::OpenViewer {
  explicit OpenBar(size_t pages) : OpenBar(viewer::numbered_pages(pages)) {}
  explicit OpenBar(std::string pdf) : OpenViewer(std::move(pdf)) {
    bar = make_entity<FindBar>(viewer);
    app().keymap().add({{"escape", ::pdf::Dismiss{}, "FindBar"}});
    window = desktop.show([bar = bar, viewer = viewer](Window&) -> Element {
      auto page = div().fill().child(viewer);
      if (bar->is_shown()) page.child(div().absolute().top(10).right(16).child(bar));
      return page;
    });
    show();
  }
  void show() {
    window->update([&](Window& it) { bar.update([&](FindBar& find) { find.show(it); }); });
  }
  /// As the user reads it once the search is over.
  std::string search(std::string_view text) {
    window->press("ctrl-a").type(text);
    desktop.advance(140ms);
    return status();
  }
  std::string status() {
    std::string text;
    desktop.wait_until([&] {
      text = window->has("find-status") ? window->text("find-status") : "";
      return text.empty() || (text.contains(' ') && !text.ends_with('+'));
    });
    return text;
  }
  void step(FindBar::Step direction) {
    bar.update([&](FindBar& it) { it.step(direction); });
    desktop.settle();
  }

  Entity<FindBar> bar;
};

TEST(FindBar, LeadsFromThePageInViewAroundTheDocument) {
  OpenBar open(30);
  open.update([](viewer::PdfViewer& it) { it.scroll_to_page(9); });
  EXPECT_EQ(open.search("page 2"), "2 of 11") << "2, and 20 to 29";
  EXPECT_EQ(open.viewer->current_page(), 19);
  open.window->press("shift-enter");
  EXPECT_EQ(open.status(), "1 of 11");
  EXPECT_EQ(open.viewer->current_page(), 1);
  open.step(FindBar::Step::Back);
  EXPECT_EQ(open.status(), "11 of 11");
  open.window->press("enter");
  EXPECT_EQ(open.status(), "1 of 11");

  open.window->click("find-whole-word");
  EXPECT_EQ(open.status(), "1 of 1");
  open.update([](viewer::PdfViewer& it) { it.scroll_to_page(29); });
  EXPECT_EQ(open.search("  page 3\t"), "1 of 1") << "all matches lie before the page in view";
  EXPECT_EQ(open.viewer->current_page(), 2);
}

TEST(FindBar, SearchesWhatWasTypedAfterAPause) {
  OpenBar open(3);
  EXPECT_EQ(open.search("Page"), "1 of 3");
  open.window->press("ctrl-a").type("x");
  open.desktop.advance(139ms);
  EXPECT_EQ(open.status(), "1 of 3");
  open.window->press("backspace").type("page 3").press("enter");  // which does not wait
  EXPECT_EQ(open.status(), "1 of 1");
  EXPECT_EQ(open.search("nowhere"), "No results");
  EXPECT_TRUE(open.window->element("find-next").access.disabled);
  EXPECT_EQ(open.search("   "), "");
}

TEST(FindBar, TellsOfPagesThatAreOnlyPictures) {
  OpenBar open(pdf_editor::pdf::small_pdf({
      "<< /Type /Catalog /Pages 2 0 R >>",
      "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 300 300] >>",
      "<< /Type /Page /Parent 2 0 R /Contents 4 0 R >>",
      "<< /Length 59 >>\nstream\nq 280 0 0 280 10 10 cm BI /W 1 /H 1 /BPC 8 /CS /G ID 0 EI "
      "Q\nendstream",
  }));
  EXPECT_EQ(open.search("rent"), "No results");
  open.desktop.wait_until([] { return ui::Notice::current() != nullptr; });
  EXPECT_THAT(ui::Notice::current()->text.str(), testing::StartsWith("1 page has no text"));
  ui::Notice::dismiss();
  open.window->press("escape");
  open.show();
  EXPECT_EQ(open.status(), "No results");
  open.desktop.wait_until([] { return ui::Notice::current() != nullptr; });
}

TEST(FindBar, FollowsChangedPages) {
  OpenBar open(6);
  open.search("page");
  for (int i = 0; i < 3; ++i) open.step(FindBar::Step::Forward);
  EXPECT_EQ(open.status(), "4 of 6");
  auto remove = [&](size_t page) {
    content::DeletePages edit{{(*open.document->pages())[page].key.id}};
    auto done = open.document.update([&](auto& it) { return it.apply(edit); });
    open.desktop.wait_until([&] { return !open.document->is_busy(); });
  };
  remove(0);
  EXPECT_EQ(open.status(), "3 of 5") << "still page 4";

  open.window->press("escape");
  EXPECT_FALSE(open.window->has("find-bar"));
  open.window->update([&](Window& it) { EXPECT_TRUE(open.viewer->focus().is_focused(it)); });
  remove(0);
  open.show();
  EXPECT_EQ(open.status(), "2 of 4");
}

TEST(FindBar, EnterShowsWhatAChangeBrought) {
  OpenBar open(10);
  const auto pages = open.document->pages();
  const content::DeletePages edit{{(*pages)[0].key.id, (*pages)[9].key.id}};
  auto done = open.document.update([&](auto& it) { return it.apply(edit); });
  open.desktop.wait_until([&] { return !open.document->is_busy(); });
  EXPECT_EQ(open.search("page 1"), "No results");
  open.update([](viewer::PdfViewer& it) { it.scroll_to_page(4); });
  done = open.document.update([](auto& it) { return it.undo(); });
  open.desktop.wait_until([&] { return !open.document->is_busy(); });
  EXPECT_EQ(open.status(), "1 of 2");
  EXPECT_NE(open.viewer->current_page(), 0) << "the view stays where the user works";
  open.window->press("enter");
  EXPECT_EQ(open.status(), "1 of 2");
  EXPECT_EQ(open.viewer->current_page(), 0);
  open.window->press("enter");
  EXPECT_EQ(open.status(), "2 of 2");
}

TEST(FindBar, MarksMatchesOnThePage) {
  OpenBar open(25);
  open.update([](viewer::PdfViewer& it) { it.scroll_to_page(24); });
  open.search("e");
  open.step(FindBar::Step::Forward);
  open.finish_pictures();
  open.desktop.advance(2s);  // the scrollbar has gone
  EXPECT_TRUE(open.window->matches("find-bar"));
}

}  // namespace
