#include <gmock/gmock.h>

#include "pdf_editor/ai/tool_runner.h"
#include "workspace_fixture.h"

namespace {

using shell::ai::ChangeRequest;
using shell::ai::ToolError;
using shell::ai::ToolFailure;
using testing::ElementsAre;
using testing::HasSubstr;

/// What an assistant does in the main window, with a user who allows everything, or nothing.
class AssistantTest : public WorkspaceTest {
 protected:
  shell::ai::ToolReply run(std::string tool, std::string_view arguments = "{}") {
    ai::ToolRunner runner(Entity<tool::OpenDocuments>(view).weak(), desktop.window().handle());
    auto task = app().spawn(runner.run({.tool = std::move(tool),
                                        .arguments = foundation::parse_json(arguments).value(),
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
  EXPECT_EQ(text("get_page_text", R"({"from_page":2})"), "--- Page 2 ---\nfour\n");
  EXPECT_EQ(text("rotate_pages", R"({"pages":[1,2,3,4],"direction":"counterclockwise"})"),
            "Turned pages 1, 2, 3, 4 a quarter turn counterclockwise.");
  EXPECT_EQ(summary(), "Turn all 4 pages a quarter turn counterclockwise.");

  EXPECT_EQ(text("add_page_numbers", R"({"style":"page_of_total","first_number":5})"),
            "Added page numbers like \"5 of 4\".");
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
