/*
 * Builds, at compile time, the table of tools that an assistant can call, and looks tools up in
 * it. Each entry is made by `tool<function>`, which pairs the texts and the class with two
 * functions from `Bound`: one gives the JSON schema of the arguments, the other turns the JSON of
 * a call into the typed arguments and starts the function. Both come from the same `Arguments`
 * type, so what is announced and what is read cannot drift apart. Callers reach the table through
 * `tools` and `find_tool`, which hand out views into it and never copies.
 */
#include "pdf_editor/ai/catalog.h"

#include <algorithm>

#include "pdf_editor/ai/actions.h"

namespace pdf_editor::ai {

using shell::ai::ToolClass;

namespace {

// Left undefined on purpose of the match below: a function with another signature does not compile
// as a tool, instead of failing when it is called.
template <auto function>
struct Bound;
// Takes the `Arguments` type out of the function's own signature, so a table entry names the
// function and nothing more. A new tool needs a function that takes a RunPtr and one arguments
// struct, and returns a Task<ToolReply>.
template <class Arguments, Task<ToolReply> (*function)(RunPtr, Arguments)>
struct Bound<function> {
  static Json schema() { return schema_of<Arguments>(); }
  static Task<ToolReply> run(RunPtr run) {
    // Tools without arguments take whatever comes.
    if constexpr (std::is_same_v<Arguments, NoArgs>) return function(std::move(run), {});
    // The arguments are read while `run` is still held here; the call at the end moves it away.
    // There is no `else` above, so this part must compile for NoArgs too, though it is not reached
    // then.
    auto arguments = read_arguments<Arguments>(run->call.arguments);
    // Arguments that do not fit end the call here with a finished task, so the tool's function
    // never starts with half-read values.
    if (!arguments) return Task<ToolReply>::ready(ToolReply(Err(std::move(arguments).error())));
    return function(std::move(run), std::move(*arguments));
  }
};

// Makes one table entry. The views keep pointing at the texts they are given, so those must live
// as long as the table; string literals do.
template <auto function>
constexpr Tool tool(ToolClass tool_class, std::string_view name, std::string_view title,
                    std::string_view description) {
  // The schema goes in as a function and not as a Json value: the table is constexpr, and the
  // schema is built when somebody asks for it.
  return {{name, title, description, tool_class, Bound<function>::schema}, Bound<function>::run};
}

// Short names for the table. There, Remove marks the tools that take content away (delete_pages,
// redact_text), and File those that open files, or lead to copies or new documents, rather than
// edit in place.
constexpr auto Read = ToolClass::Read, Edit = ToolClass::Edit, Remove = ToolClass::Remove,
               File = ToolClass::File;

// The order here is the order that `tools` gives out. The function in the angle brackets and the
// name in quotes are not compared by the compiler, so a new entry must get both right, and a name
// used twice would hide the later entry from `find_tool`. Limits in the texts, such as 50 pages or
// 200 results, are mere words at this place: whoever changes a limit in a tool has to change its
// text too.
constexpr Tool all[] = {
    tool<app_status>(
        Read, "app_status", "App status",
        "What the app is doing: its name and version, whether the user allowed changes for the "
        "session, how many documents are open and which one the user is looking at."),
    tool<list_documents>(
        Read, "list_documents", "List open documents",
        "Every open document with its id, name, number of pages, whether it is the one in view and "
        "whether it has unsaved changes. File locations are not shown."),
    tool<get_page_count>(Read, "get_page_count", "Count pages",
                         "The number of pages of a document."),
    tool<get_page_text>(
        Read, "get_page_text", "Read page text",
        "The text of one page or a range of pages (at most 50 per call). Scanned pages without a "
        "text layer return nothing until recognise_text has run."),
    tool<render_page>(
        Read, "render_page", "See a page",
        "A picture (PNG) of one page as it looks, with comments and form fields, for checking "
        "layout, scans or the result of a change."),
    tool<search_text>(Read, "search_text", "Search text",
                      "Finds text in a document and returns each page it is on with the words "
                      "around it (at most 200 results)."),
    tool<get_selection>(Read, "get_selection", "Get selection",
                        "What the user has selected: the page in view, the pages selected in "
                        "Manage Pages, and selected text."),
    tool<list_form_fields>(Read, "list_form_fields", "List form fields",
                           "The fillable fields of a document: name, kind, current value and the "
                           "options of lists."),
    tool<rotate_pages>(Edit, "rotate_pages", "Rotate pages",
                       "Turns pages a quarter turn. One undo step."),
    tool<delete_pages>(Remove, "delete_pages", "Delete pages",
                       "Deletes pages. At least one page must stay. The user is asked every time. "
                       "One undo step."),
    tool<move_pages>(Edit, "move_pages", "Move pages",
                     "Moves pages to another place in the document, keeping their order. One undo "
                     "step."),
    tool<extract_pages>(File, "extract_pages", "Extract pages",
                        "Saves a copy of some pages as a new PDF file. The user picks where it is "
                        "saved; the answer gives its file name."),
    tool<merge_documents>(File, "merge_documents", "Merge documents",
                          "Combines open documents, as last saved, into a new unsaved document in "
                          "a new tab."),
    tool<add_watermark>(Edit, "add_watermark", "Add watermark",
                        "Adds a text watermark to every page. One undo step."),
    tool<add_page_numbers>(Edit, "add_page_numbers", "Add page numbers",
                           "Adds page numbers to every page. One undo step."),
    tool<add_header_footer>(Edit, "add_header_footer", "Add header and footer",
                            "Adds header and footer text to every page. One undo step."),
    tool<highlight_text>(Edit, "highlight_text", "Highlight text",
                         "Highlights every place a text appears, on one page or on every page it "
                         "is on, as one undo step."),
    tool<add_text_box>(Edit, "add_text_box", "Add text box",
                       "Adds a text box comment to a page. One undo step."),
    tool<add_note>(Edit, "add_note", "Add note",
                   "Adds a sticky note comment to a page. One undo step."),
    tool<fill_form_field>(Edit, "fill_form_field", "Fill form field",
                          "Fills in one form field by its name: text, a check box (true or false) "
                          "or a choice. One undo step."),
    tool<flatten>(File, "flatten", "Flatten",
                  "Makes a copy in a new tab where form fields and comments are part of the pages "
                  "and can no longer be changed."),
    tool<compress>(File, "compress", "Compress",
                   "Saves a smaller copy of a document. The user picks where; the answer gives the "
                   "sizes."),
    tool<recognise_text>(Edit, "recognise_text", "Recognise text (OCR)",
                         "Opens Recognise Text for scanned pages without text. The user picks the "
                         "language and starts it in the app; the text then becomes searchable. One "
                         "undo step."),
    tool<export_pages>(File, "export_pages", "Export pages",
                       "Saves pages as pictures (one file per page, the user picks the folder) or "
                       "their text as a text, Word or spreadsheet file (the user picks where)."),
    tool<protect_with_password>(File, "protect_with_password", "Protect with password",
                                "Opens Protect in the app, where the user types the password. "
                                "Passwords never pass through the assistant."),
    tool<redact_text>(Remove, "redact_text", "Redact text",
                      "Blacks out every place a text appears in a document. The user sees every "
                      "match before allowing it. The text is removed for good when saved. One undo "
                      "step."),
    tool<open_file>(File, "open_file", "Open file",
                    "Opens a file in the app. The user sees the file's name and folder before "
                    "allowing it."),
};

}  // namespace

// The span looks at a constant with static storage, so it stays valid for the whole run of the
// program and may be kept.
std::span<const Tool> tools() {
  return all;
}

// Compares the names one by one, with upper and lower case distinct: "flatten" is found, "Flatten"
// is not, since that is its title.
const Tool* find_tool(std::string_view name) {
  const auto found =
      std::ranges::find_if(all, [&](const Tool& it) { return it.spec.name == name; });
  // The iterator of a plain array is a pointer, so it can be returned as it is. The end must
  // become null, as it points behind the last tool.
  return found == std::end(all) ? nullptr : found;
}

}  // namespace pdf_editor::ai
