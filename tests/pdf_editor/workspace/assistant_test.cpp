#include <gmock/gmock.h>

#include "pdf_editor/ai/tool_runner.h"
#include "workspace_fixture.h"

namespace {

using shell::ai::ChangeRequest;
using shell::ai::ToolError;
using shell::ai::ToolFailure;
using testing::HasSubstr;

/// What an assistant does in the main window, with a user who allows everything, or nothing.
class AssistantTest : public WorkspaceTest {
 protected:
  shell::ai::ToolReply run(std::string tool, std::string_view arguments = "{}") {
    ai::ToolRunner runner(Entity<tool::OpenDocuments>(view).weak(), desktop.window().handle());
    auto task = app().spawn(runner.run({.tool = std::move(tool),
                                        .arguments = foundation::parse_json(arguments).value(),
                                        .client = "Claude",
                                        .approve = approver()}));
    desktop.wait_until([&] { return task.is_finished(); });
    std::optional<shell::ai::ToolReply> reply;
    auto keep = [](auto task, auto* reply) -> Task<void> { *reply = co_await std::move(task); };
    app().spawn(keep(std::move(task), &reply)).detach();
    desktop.settle();
    return std::move(*reply);
  }
  std::string text(std::string tool, std::string_view arguments = "{}") {
    const auto reply = run(std::move(tool), arguments);
    return reply ? reply->text
                 : fmt::format("{}: {}", name_of(reply.error().kind), reply.error().message);
  }
  shell::ai::Approve approver() {
    return [this](ChangeRequest request) -> Task<shell::ai::Approval> {
      asked.push_back(request);
      shell::ai::Approval answer;
      if (!allows) answer = Err(ToolError{ToolFailure::Denied, "The user did not allow this."});
      return Task<shell::ai::Approval>::ready(std::move(answer));
    };
  }
  std::string summary() { return asked.empty() ? "" : asked.back().summary.str(); }

  std::vector<ChangeRequest> asked;
  bool allows = true;
};

TEST_F(AssistantTest, Reads) {
  EXPECT_THAT(text("app_status"), HasSubstr("0 document(s) open. Changes are allowed after"));
  EXPECT_EQ(text("get_page_count"),
            "no_document: No document is open. Ask the user to open one, or use open_file.");
  EXPECT_THAT(text("get_page_count", R"({"document":0})"), HasSubstr("not_found: No open"));
  open({file("report.pdf")});
  const auto id = view->active_document().id().as_u64();
  EXPECT_EQ(text("list_documents"), fmt::format("{}: \"report.pdf\", 4 pages, in view", id));
  EXPECT_EQ(text("get_page_text", R"({"from_page":2,"to_page":3})"),
            "--- Page 2 ---\ntwo\n--- Page 3 ---\nthree\n");
  EXPECT_THAT(text("get_page_text", R"({"from_page":3,"to_page":2})"), HasSubstr("comes before"));
  EXPECT_THAT(text("get_page_text", R"({"from_page":5})"),
              HasSubstr("Page 5 does not exist; the document has 4 pages"));
  EXPECT_EQ(text("search_text", R"({"query":"O"})"),
            "Found 3 time(s):\nPage 1: …one…\nPage 2: …two…\nPage 4: …four…");
  EXPECT_EQ(text("search_text", R"({"query":" five "})"), "\"five\" was not found.");
  EXPECT_EQ(text("get_selection"), "The user is looking at page 1.");
  const auto picture = run("render_page", R"({"page":1,"width":50})");
  EXPECT_EQ(picture->picture->mime, "image/png");
  EXPECT_THAT(picture->text, HasSubstr("200 by "));
  EXPECT_THAT(text("Rotate_pages"), HasSubstr("unknown_tool"));
  EXPECT_TRUE(asked.empty()) << "reading asks nobody";
}

TEST_F(AssistantTest, ChangesWhatTheUserAllows) {
  open({file("report.pdf")});
  allows = false;
  EXPECT_EQ(text("delete_pages", R"({"pages":[2]})"), "denied: The user did not allow this.");
  EXPECT_FALSE(view->active_document()->is_unsaved());
  allows = true;
  EXPECT_EQ(text("delete_pages", R"({"pages":[3,2,3]})"), "Deleted pages 2, 3.");
  EXPECT_EQ(summary(), "Delete pages 2, 3.");
  EXPECT_THAT(text("delete_pages", R"({"pages":[1,2]})"), HasSubstr("At least one page"));
  press("ctrl-z");
  EXPECT_EQ(view->active_document()->page_count(), 4u) << "one step";

  EXPECT_EQ(text("move_pages", R"({"pages":[2,4],"after_page":0})"),
            "Moved pages 2, 4 to the beginning.");
  EXPECT_THAT(text("move_pages", R"({"pages":[1],"after_page":1})"), HasSubstr("is not moved"));
  EXPECT_EQ(text("move_pages", R"({"pages":[2,3],"after_page":1})"),
            "Nothing moved, as this is already the place of pages 2, 3.");
  EXPECT_EQ(text("get_page_text", R"({"from_page":2})"), "--- Page 2 ---\nfour\n");
  EXPECT_EQ(text("rotate_pages", R"({"pages":[1,2,3,4],"direction":"counterclockwise"})"),
            "Turned pages 1, 2, 3, 4 a quarter turn counterclockwise.");
  EXPECT_EQ(summary(), "Turn all 4 pages a quarter turn counterclockwise.");

  const std::pair<const char*, const char*> numberings[] = {
      {"number", "5"}, {"page", "Page 5"}, {"fraction", "5 / 8"}, {"page_of_total", "Page 5 of 8"}};
  for (const auto& [style, example] : numberings)
    EXPECT_EQ(text("add_page_numbers", fmt::format(R"({{"style":"{}","first_number":5}})", style)),
              fmt::format("Added page numbers like \"{}\".", example));
  EXPECT_EQ(text("add_watermark", R"({"text":" DRAFT ","opacity":9})"),
            "Added the watermark \"DRAFT\" to every page.");
  EXPECT_THAT(text("add_header_footer", R"({"header_left":"  "})"), HasSubstr("at least one"));
  EXPECT_THAT(text("add_watermark", R"({"text":"a","color":"#f80"})"), HasSubstr("#rrggbb"));
  EXPECT_THAT(text("search_text", R"({"query":"DRAFT"})"), HasSubstr("Found 4"));
}

TEST_F(AssistantTest, MarksAndRedactsText) {
  open({file("report.pdf")});
  EXPECT_EQ(text("highlight_text", R"({"query":"o"})"), "Highlighted \"o\" on pages 1, 2, 4.");
  EXPECT_EQ(summary(), "Highlight every place where “o” appears, on pages 1, 2, 4.");
  EXPECT_THAT(text("highlight_text", R"({"query":"one","page":2})"),
              HasSubstr("was not found; nothing was highlighted"));
  EXPECT_EQ(text("add_note", R"({"page":1,"x":0,"y":0,"text":"Look","color":"#00ff00"})"),
            "Added a note on page 1.");
  EXPECT_THAT(text("add_text_box", R"({"page":1,"x":-1,"y":0,"text":"Look"})"),
              HasSubstr("That point is off the page, which is "));
  EXPECT_THAT(text("add_note", R"({"page":1,"x":1e39,"y":0,"text":"Look"})"),
              HasSubstr("The x is not a number."));
  EXPECT_EQ(text("add_text_box", R"({"page":1,"x":10,"y":10,"text":"Hello"})"),
            "Added a text box on page 1.");

  EXPECT_EQ(text("redact_text", R"({"query":"two"})"),
            "Blacked out \"two\" in 1 place(s) on page 2. It is removed for good when the document "
            "is saved.");
  ASSERT_EQ(asked.back().items.size(), 1u);
  EXPECT_EQ(asked.back().items[0], "Page 2: …two…");
  EXPECT_EQ(text("get_page_text", R"({"from_page":2})"), "--- Page 2 ---\n\n");

  text("add_header_footer", R"({"size":6,"header_left":")" + std::string(60, 'j') + "\"}");
  text("redact_text", R"({"query":"j"})");
  EXPECT_EQ(asked.back().unlisted, 40u) << "of 240";
}

TEST_F(AssistantTest, SaysWhichPagesItCannotSearch) {
  const std::string page =
      "<< /Type /Page /Parent 2 0 R /Contents {} 0 R /Resources << /Font << /F "
      "<< /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >> >> >> >>";
  open({file("mixed.pdf",
             pdf_editor::pdf::small_pdf(
                 {"<< /Type /Catalog /Pages 2 0 R >>",
                  "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 300 200] >>",
                  fmt::format(fmt::runtime(page), 5), fmt::format(fmt::runtime(page), 6),
                  pdf_editor::pdf::stream_object("", "BT /F 9 Tf 9 9 Td (For Ann) Tj ET"),
                  pdf_editor::pdf::stream_object(
                      "", "300 0 0 200 0 0 cm BI /W 1 /H 1 /BPC 8 /CS /G ID x EI")}))});
  constexpr const char* pages = "as they are pictures without text: page 2.";
  EXPECT_THAT(text("search_text", R"({"query":"Bob"})"), HasSubstr(pages));
  EXPECT_THAT(text("redact_text", R"({"query":"Bob"})"), HasSubstr(pages));
  EXPECT_THAT(text("redact_text", R"({"query":"Ann"})"),
              AllOf(HasSubstr("in 1 place(s) on page 1."), HasSubstr(pages)));
  EXPECT_THAT(asked.back().notes.at(2).str(), HasSubstr("1 page has no text"));
}

TEST_F(AssistantTest, RedactsWhatIsWrittenOverThePages) {
  open({file("form.pdf")});
  text("add_text_box", R"({"page":3,"x":10,"y":10,"text":"Ask Ann or Hanna"})");
  text("add_note", R"({"page":4,"x":10,"y":10,"text":"Joanne knows ann"})");
  asked.clear();
  EXPECT_THAT(text("redact_text", R"({"query":"Ann","whole_word":true,"match_case":true})"),
              HasSubstr("\"Ann\" in 2 place(s) on pages 1, 3."));
  EXPECT_EQ(asked.back().items.at(0), "Page 1, form field: Ann");
  EXPECT_EQ(asked.back().items.at(1), "Page 3, comment: Ask Ann or Hanna");
  EXPECT_THAT(text("list_form_fields"), HasSubstr("\"name\" (text, page 1): \"\""));
  EXPECT_THAT(text("redact_text", R"({"query":"ann","whole_word":true})"),
              HasSubstr("in 1 place(s) on page 4."));
  EXPECT_THAT(text("redact_text", R"({"query":"ann"})"), HasSubstr("in 2 place(s) on pages 3, 4."));
  EXPECT_THAT(text("redact_text", R"({"query":"ann"})"), HasSubstr("nothing was redacted"));

  // The file still has the names.
  open({file("other.pdf")});
  const auto merge =
      fmt::format(R"({{"documents":[{},{}]}})", view->tabs()[0].document.id().as_u64(),
                  view->tabs()[1].document.id().as_u64());
  EXPECT_THAT(text("merge_documents", merge), HasSubstr("Ask the user to save it"));
  press("ctrl-shift-tab ctrl-s");
  EXPECT_THAT(text("merge_documents", merge), HasSubstr("(8 pages) in a new tab"));
}

TEST_F(AssistantTest, QuestionsTellFilesOfOneNameApart) {
  const fs::path report = file("report.pdf"), old = home_ / "old" / "report.pdf";
  fs::create_directory(old.parent_path());
  fs::copy_file(report, old);
  open({old});
  open({report});
  text("rotate_pages", fmt::format(R"({{"document":{},"pages":[1],"direction":"clockwise"}})",
                                   view->tabs()[0].document.id().as_u64()));
  EXPECT_EQ(asked.back().document, "old/report.pdf");
}

TEST_F(AssistantTest, LeavesTheUserWriting) {
  open({file("form.pdf")});
  auto screen = desktop.window();
  desktop.wait_until([&] { return screen.find(Role::TextField, "town").has_value(); });
  screen.request(Role::TextField, "town", {AccessAction::Focus}).type("New ");
  const std::pair<const char*, const char*> changes[] = {
      {"highlight_text", R"({"query":"five"})"},
      {"highlight_text", R"({"query":"two"})"},
      {"redact_text", R"({"query":"three"})"},
      {"fill_form_field", R"({"name":"name","value":"Joan"})"},
      {"add_watermark", R"({"text":"DRAFT"})"},
      {"move_pages", R"({"pages":[4],"after_page":0})"},
      {"rotate_pages", R"({"pages":[4],"direction":"clockwise"})"},
      {"flatten", "{}"},
  };
  for (const auto& [tool, arguments] : changes) {
    EXPECT_TRUE(run(tool, arguments)) << tool;
    screen.type("Y");
  }
  for (const auto& [tool, arguments] : std::initializer_list<std::pair<const char*, const char*>>{
           {"delete_pages", R"({"pages":[3]})"},
           {"redact_text", R"({"query":"new y"})"},
           {"fill_form_field", R"({"name":"town","value":"Ulm"})"}}) {
    EXPECT_THAT(text(tool, arguments), HasSubstr("busy: The user is writing")) << tool;
    screen.type("o");
  }
  EXPECT_EQ(view->active_document()->name(), "form.pdf") << "the copy came behind";
  screen.press("enter");
  wait();
  EXPECT_THAT(text("list_form_fields"), HasSubstr("\"town\" (text, page 3): \"New YYYYYYYYooo\""));
  const auto copy = view->tabs().back().document.id().as_u64();
  EXPECT_THAT(text("get_page_text", fmt::format(R"({{"document":{},"from_page":3}})", copy)),
              HasSubstr("New YYYYYYY"))
      << "with what was being typed";
}

TEST_F(AssistantTest, FillsForms) {
  open({file("form.pdf")});
  EXPECT_THAT(text("list_form_fields"),
              testing::AllOf(HasSubstr("\"name\" (text, page 1): \"Ann\""),
                             HasSubstr("\"town\" (text, page 2): \"\"")));
  EXPECT_EQ(text("fill_form_field", R"({"name":"town","value":"Łódź"})"), "Filled in \"town\".");
  EXPECT_EQ(asked.back().notes.at(0), "New value: Łódź");
  EXPECT_EQ(text("fill_form_field", R"({"name":"town","value":"Łódź"})"),
            "\"town\" has this value already.");
  EXPECT_EQ(asked.size(), 1u);
  EXPECT_EQ(text("fill_form_field", R"({"name":"town","value":true})"),
            "invalid_arguments: The field \"town\" is a text field; give a matching value.");
  EXPECT_THAT(text("fill_form_field", R"({"name":"Town","value":""})"), HasSubstr("not_found: "));
}

TEST_F(AssistantTest, OffersOptionsByTheirNames) {
  const auto box = [](const char* state, bool on) {
    return fmt::format(
        "<< /Subtype /Widget /Parent 4 0 R /Rect [10 10 20 20] /F 4 /AS /{1} /AP << /N << /{0} 8 0 "
        "R /Off 8 0 R >> >> >>",
        state, on ? state : "Off");
  };
  open({file("group.pdf",
             pdf_editor::pdf::small_pdf({
                 "<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [4 0 R 7 0 R 9 0 R] >> >>",
                 "<< /Type /Pages /Kids [3 0 R] /Count 1 /MediaBox [0 0 400 600] >>",
                 "<< /Type /Page /Parent 2 0 R /Annots [5 0 R 6 0 R 7 0 R 9 0 R] >>",
                 "<< /FT /Btn /T (size) /V /large /Kids [5 0 R 6 0 R] >>",
                 box("small", false),
                 box("large", true),
                 "<< /Subtype /Widget /FT /Ch /T (days) /Ff 2097152 /Rect [50 50 200 180] /F 4 "
                 "/Opt [[(1) (Monday)] [(2) (Tuesday)] [(3) (Friday)]] /V [(1) (3)] >>",
                 pdf_editor::pdf::stream_object("/Subtype /Form /BBox [0 0 10 10]", ""),
                 "<< /Subtype /Widget /FT /Tx /T (code) /MaxLen 4 /Rect [50 250 200 280] /F 4 >>",
             }))});
  EXPECT_THAT(text("list_form_fields"),
              testing::AllOf(HasSubstr(R"("size" (check box, page 1): "large")"),
                             HasSubstr(R"("days" (choice, page 1): ["Monday","Friday"])")));
  EXPECT_THAT(text("fill_form_field", R"({"name":"size","value":true})"),
              HasSubstr("name one of its options"));
  EXPECT_THAT(text("fill_form_field", R"({"name":"size","value":"small"})"),
              HasSubstr("Filled in"));
  EXPECT_THAT(text("list_form_fields"), HasSubstr(R"("size" (check box, page 1): "small")"));
  EXPECT_THAT(text("fill_form_field", R"({"name":"code","value":"12345"})"),
              HasSubstr("a text field for at most 4 characters"));
}

TEST_F(AssistantTest, MakesNewDocumentsAndFiles) {
  const fs::path first = file("first.pdf"), second = file("second.pdf");
  open({first});
  const auto id = view->active_document().id().as_u64();
  EXPECT_THAT(text("open_file", R"({"path":"second.pdf"})"), HasSubstr("full path"));
  EXPECT_THAT(text("open_file", fmt::format(R"({{"path":"{}"}})", (home_ / "none.pdf").string())),
              HasSubstr("not_found: "));
  EXPECT_THAT(text("open_file", fmt::format(R"({{"path":"{}"}})", second.string())),
              HasSubstr("Opened \"second.pdf\" (4 pages)"));
  const auto other = view->active_document().id().as_u64();
  EXPECT_THAT(text("merge_documents", fmt::format(R"({{"documents":[{}]}})", id)),
              HasSubstr("Name from 2 to 20"));
  EXPECT_THAT(text("merge_documents", fmt::format(R"({{"documents":[{},{}]}})", other, id)),
              HasSubstr("(8 pages) in a new tab"));
  EXPECT_THAT(text("flatten", fmt::format(R"({{"document":{}}})", id)),
              HasSubstr("Opened \"first flattened\" (4 pages)"));
  EXPECT_TRUE(view->active_document()->is_unsaved());

  desktop.answer_paths({{home_ / "two.pdf"}});
  EXPECT_EQ(text("extract_pages", fmt::format(R"({{"document":{},"pages":[2]}})", id)),
            "Saved page 2 as \"two.pdf\".");
  EXPECT_EQ(saved(home_ / "two.pdf"), "two");
  desktop.answer_paths(std::nullopt);
  EXPECT_THAT(text("extract_pages", R"({"pages":[2]})"), HasSubstr("closed it without"));
  desktop.answer_paths({{home_ / "text.txt"}});
  EXPECT_EQ(text("export_pages", R"({"format":"text"})"), "Saved \"text.txt\".");
}

}  // namespace
