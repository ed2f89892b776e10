/*
 * Answers questions about the open documents without changing them: status, text, pictures, search
 * results and what the user has selected. Most answers come twice, as sentences in text and as the
 * same facts in data. Tools that take a document resolve it first, and those that give away page
 * content also require the right to copy before they read anything. Page numbers are turned into
 * positions from 0 on the way in and back into numbers from 1 on the way out.
 */
#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/base64.h"
#include "foundation/lanes.h"
#include "foundation/trim.h"
#include "pdf_editor/ai/actions.h"
#include "pdf_editor/ai/checks.h"
#include "pdf_editor/ai/found_places.h"
#include "pdf_editor/tool/tool_host.h"
#include "pdf_engine/picture/encode.h"
#include "shell/identity.h"

// Tools that only look.

namespace pdf_editor::ai {

namespace {

// Compared with the size of the text answer after a page was added, so an answer can exceed it by
// up to a page.
constexpr size_t longest_answer = 400'000;  // bytes
constexpr uint32_t most_pages_read = 50;

ToolError failed(std::string message) {
  return {ToolFailure::Failed, std::move(message)};
}

/// Without the signs that only say where lines and words were divided.
std::string readable(std::string text) {
  std::erase_if(text, [](char it) { return it == '\r' || it == '\x02'; });
  return text;
}

std::string quoted(const SharedString& name) {
  return fmt::format("\"{}\"", name);
}

}  // namespace

// Tells the assistant where it stands before it acts: what is open, what is in view, and whether
// changes need approval one by one. It takes no document and works with none open.
Task<ToolReply> app_status(RunPtr run, NoArgs) {
  const size_t count = run->documents->documents().size();
  const DocumentPtr shown = run->documents->active_document();
  const bool free = run->call.edits_allowed;
  const auto& app = shell::app();
  std::string text =
      fmt::format("{} {} is running. {} document(s) open", app.display_name, app.version, count);
  if (shown)
    text += fmt::format("; the user is looking at {} ({} pages)", quoted(shown->name()),
                        shown->page_count());
  text += ". Changes are ";
  text += free ? "allowed: the user allowed changes without asking for this session, except "
                 "deleting pages, redacting and anything that writes or opens a file, which they "
                 "still approve each time."
               : "allowed after the user approves each one.";
  // Stays null if no document is in view, so the "active" key is present either way.
  Json active;
  if (shown)
    active = {{"id", number_of(shown)},
              {"name", shown->name().str()},
              {"pages", shown->page_count()},
              {"unsaved", shown->is_unsaved()}};
  co_return ToolOutput{.text = std::move(text),
                       .data = Json{{"app", app.display_name},
                                    {"version", app.version},
                                    {"edits_allowed_for_session", free},
                                    {"documents", count},
                                    {"active", std::move(active)}}};
}

Task<ToolReply> list_documents(RunPtr run, NoArgs) {
  const DocumentPtr shown = run->documents->active_document();
  std::string text;
  Json list = Json::array();
  // The text collected so far tells whether a line break is due, and if it is still empty after
  // the loop, no document is open.
  for (const DocumentPtr& document : run->documents->documents()) {
    text += fmt::format("{}{}: {}, {} pages{}{}", text.empty() ? "" : "\n", number_of(document),
                        quoted(document->name()), document->page_count(),
                        document == shown ? ", in view" : "",
                        document->is_unsaved() ? ", unsaved changes" : "");
    list.push_back({{"id", number_of(document)},
                    {"name", document->name().str()},
                    {"pages", document->page_count()},
                    {"active", document == shown},
                    {"unsaved", document->is_unsaved()},
                    {"saved_to_a_file", document->path().has_value()},
                    {"protected", document->state().encrypted}});
  }
  if (text.empty()) text = "No documents are open.";
  Json data;
  data["documents"] = std::move(list);
  co_return ToolOutput{.text = std::move(text), .data = std::move(data)};
}

Task<ToolReply> get_page_count(RunPtr run, DocArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  Json data;
  data["pages"] = document->page_count();
  co_return ToolOutput{.text = fmt::format("{} pages.", document->page_count()),
                       .data = std::move(data)};
}

Task<ToolReply> get_page_text(RunPtr run, PageTextArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  CO_TRY(allow_copying(document));
  const uint32_t first = CO_TRY(pick_page(document, args.from_page));
  // Without to_page, the single page from_page is read.
  const uint32_t last = CO_TRY(pick_page(document, args.to_page.value_or(args.from_page)));
  if (last < first) co_return Err(invalid("to_page comes before from_page."));
  // Comes after the order test, as the unsigned difference would wrap otherwise. Pages 1 to 50
  // differ by 49 and pass; 1 to 51 differ by 50 and are refused.
  if (last - first >= most_pages_read)
    co_return Err(invalid(fmt::format("At most {} pages per call.", most_pages_read)));

  std::string text;
  Json pages = Json::array();
  for (uint32_t page = first; page <= last; ++page) {
    // One unreadable page fails the whole call, and the pages read before it are not returned.
    auto read = co_await document->engine().plain_text(document->engine_id(), page);
    if (!read)
      co_return Err(
          failed(fmt::format("Page {} could not be read: {}", page + 1, read.error().message())));
    std::string page_text = readable(std::move(*read));
    std::string_view shown = page_text;
    // Cuts white space at the end and keeps it at the start, since the first line may be indented:
    // "  a \n" becomes "  a". The data below gets the page text without this cut.
    shown = shown.substr(0, static_cast<size_t>(foundation::trimmed(shown).end() - shown.begin()));
    text += fmt::format("--- Page {} ---\n{}\n", page + 1, shown);
    pages.push_back({{"page", page + 1}, {"text", std::move(page_text)}});
    // Tested after adding, so that even a very long first page is returned. The pages in data end
    // at the same page as the text.
    if (text.size() > longest_answer) {
      text += "\n(Stopped here: the answer is long. Ask for fewer pages.)";
      break;
    }
  }
  Json data;
  data["pages"] = std::move(pages);
  co_return ToolOutput{.text = std::move(text), .data = std::move(data)};
}

Task<ToolReply> render_page(RunPtr run, RenderArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  CO_TRY(allow_copying(document));
  const uint32_t page = CO_TRY(pick_page(document, args.page));
  const engine::PageEntry& entry = (*document->pages())[page];
  // A width outside 200 to 1024 is pulled to the nearer bound rather than refused, and the reply
  // names the size really used.
  const uint32_t width = std::clamp(args.width.value_or(768), 200u, 1024u);
  // The max guards against dividing by a page width of 0. A page of 595 by 842 has a ratio of
  // about 1.415, so the default width of 768 gives a height of 1087. The height is capped at 2048,
  // so a very long page does not keep its proportions.
  const float ratio = entry.height / std::max(entry.width, 1.0f);
  const auto height = static_cast<uint32_t>(
      std::clamp(std::round(static_cast<float>(width) * ratio), 1.0f, 2048.0f));

  auto drawn = co_await document->engine().render_page(document->engine_id(),
                                                       {.page = page,
                                                        .target_width = width,
                                                        .target_height = height,
                                                        .priority = engine::Priority::Soon});
  if (!drawn)
    co_return Err(
        failed(fmt::format("Page {} could not be drawn: {}", args.page, drawn.error().message())));
  // Encoding is heavy work and runs on the compute lane, with the bitmap moved into the task so
  // that the pixels live as long as it does. An empty string stands for a failed encoding, as a
  // real PNG is never empty.
  auto png = co_await lanes.run(Lane::Compute, [bitmap = std::move(*drawn)] {
    auto file = picture::encode_png({bitmap.pixels, bitmap.width, bitmap.height});
    return file ? foundation::to_base64(*file) : std::string();
  });
  if (png.empty()) co_return Err(failed("The picture could not be made."));
  co_return ToolOutput{.text = fmt::format("Page {} of {}, {} by {} pixels.", args.page,
                                           quoted(document->name()), width, height),
                       .picture = shell::ai::ToolPicture{"image/png", std::move(png)}};
}

Task<ToolReply> search_text(RunPtr run, SearchArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  // Needed for a search too, because the contexts hand out pieces of the page text.
  CO_TRY(allow_copying(document));
  const std::string query = CO_TRY(require_text(args.query, "search text"));
  const FoundPlaces found = CO_TRY(co_await find_places(
      document, {.text = query, .whole_word = args.whole_word, .match_case = args.match_case}));
  // Looked up whether or not there are hits, so that a miss is not taken as proof that a scanned
  // page lacks the words.
  const std::string unsearched = tell_unsearched(co_await unsearched_pages(document));
  Json data;
  data["hits"] = found.hits.size();
  if (found.hits.empty())
    co_return ToolOutput{.text = fmt::format("\"{}\" was not found.{}", query, unsearched),
                         .data = std::move(data)};
  std::string text = fmt::format("Found {} time(s):{}", found.hits.size(), unsearched);
  Json results = Json::array();
  for (const FoundPlaces::Context& it : found.contexts) {
    text += fmt::format("\nPage {}: {}", it.position + 1, it.text);
    results.push_back({{"page", it.position + 1}, {"context", it.text}});
  }
  // Hits beyond the limit on contexts are counted but not shown: 250 hits leave 50 to mention.
  if (const size_t left_out = found.hits.size() - found.contexts.size(); left_out > 0)
    text += fmt::format("\n({} more not listed.)", left_out);
  data["results"] = std::move(results);
  co_return ToolOutput{.text = std::move(text), .data = std::move(data)};
}

// Concerns the document in view and takes no other, since a selection belongs to its viewer.
Task<ToolReply> get_selection(RunPtr run, NoArgs) {
  const DocumentPtr document = run->documents->active_document();
  const auto viewer = run->documents->active_viewer();
  if (!document || !viewer)
    co_return Err(ToolError{ToolFailure::NoDocument, "No document is open."});
  const size_t page = viewer->current_page() + 1;
  std::string text = fmt::format("The user is looking at page {}.", page);

  Json pages = Json::array();
  const auto host = run->documents->tool_host(document);
  // Without a tool host, or with no tool active, there are no chosen pages and the list stays
  // empty.
  const auto chosen = host && host->tool() ? host->tool()->command_pages() : std::nullopt;
  std::string list;
  // Ids are turned into current page numbers, and an id without a position in the document is
  // skipped.
  for (const uint64_t id : chosen.value_or(engine::PageIds()))
    if (const auto place = document->position_of(id)) {
      list += fmt::format("{}{}", list.empty() ? "" : ", ", *place + 1);
      pages.push_back(*place + 1);
    }
  if (!list.empty()) text += fmt::format("\nSelected pages: {}.", list);

  // What may not be copied is not given away here either.
  Json selected;
  // If copying is not allowed, the answer looks the same as with nothing selected: no line in the
  // text and null in data. The page numbers above are told regardless, as they give away no
  // content.
  if (viewer->has_selection() && document->allows(engine::Right::Copy)) {
    std::string words = co_await viewer->selected_text();
    text += fmt::format("\nSelected text: {}", words);
    selected = std::move(words);
  }
  co_return ToolOutput{.text = std::move(text),
                       .data = Json{{"page", page},
                                    {"selected_pages", std::move(pages)},
                                    {"selected_text", std::move(selected)}}};
}

}  // namespace pdf_editor::ai
