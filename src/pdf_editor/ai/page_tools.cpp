/*
 * Rotates, deletes and moves whole pages. Each tool resolves the document and the pages asked for,
 * rules out what cannot be done, and passes change an edit that names pages by id, with one text
 * for the user and another for the assistant. Positions inside count from 0, while the numbers in
 * arguments and replies count from 1. Rotating and deleting also pass a check, made by
 * nobody_writes_on, for the pages concerned.
 */
#include <fmt/format.h>

#include <algorithm>

#include "foundation/texts.h"
#include "pdf_editor/ai/actions.h"
#include "pdf_editor/ai/change.h"
#include "pdf_engine/content/pages.h"

namespace pdf_editor::ai {

Task<ToolReply> rotate_pages(RunPtr run, RotateArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const PagePick pick = CO_TRY(pick_pages(document, args.pages));
  const bool clockwise = args.direction == Direction::Clockwise;
  const SharedString pages = describe_pages(pick.places, document->page_count());
  ChangeRequest request{.summary = clockwise ? tr("ai.rotate_right", {{"pages", pages}})
                                             : tr("ai.rotate_left", {{"pages", pages}})};
  co_return co_await change(run, document, std::move(request),
                            content::RotatePages{pick.ids, clockwise},
                            fmt::format("Turned {} a quarter turn {}.", list_pages(pick.places),
                                        clockwise ? "clockwise" : "counterclockwise"),
                            nobody_writes_on(run, document, pick.ids));
}

Task<ToolReply> delete_pages(RunPtr run, PagesArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const PagePick pick = CO_TRY(pick_pages(document, args.pages));
  // Refused before the user is asked anything, as a document cannot lose its last page.
  if (pick.places.size() >= document->page_count())
    co_return Err(invalid("At least one page must stay."));
  const SharedString pages = describe_pages(pick.places, document->page_count());
  co_return co_await change(run, document, {.summary = tr("ai.delete", {{"pages", pages}})},
                            content::DeletePages{pick.ids},
                            fmt::format("Deleted {}.", list_pages(pick.places)),
                            nobody_writes_on(run, document, pick.ids));
}

Task<ToolReply> move_pages(RunPtr run, MoveArgs args) {
  using Place = engine::InsertPosition::Place;
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const PagePick pick = CO_TRY(pick_pages(document, args.pages));
  const SharedString pages = describe_pages(pick.places, document->page_count());
  const std::string list = list_pages(pick.places);
  // Relies on the places being ascending and free of repeats. Places 3, 4, 5 span 5 - 3 + 1 = 3
  // and are one run; 3 and 5 span 3 but are two pages, so they are not.
  const bool is_one_run = pick.places.back() - pick.places.front() + 1 == pick.places.size();
  // One side counts from 0 and the other from 1, so equal numbers mean that the run already
  // follows that page: pages 4 to 6 start at place 3, right after page 3. The same holds for
  // after_page 0 and a run at the very beginning.
  if (is_one_run && pick.places.front() == args.after_page)
    co_return ToolOutput{
        .text = fmt::format("Nothing moved, as this is already the place of {}.", list)};
  // 0 stands for the beginning and is no page, so it is handled before pick_page looks the number
  // up.
  if (args.after_page == 0)
    co_return co_await change(run, document,
                              {.summary = tr("ai.move_to_start", {{"pages", pages}})},
                              content::MovePages{{.place = Place::Start}, pick.ids},
                              fmt::format("Moved {} to the beginning.", list));

  const uint32_t after = CO_TRY(pick_page(document, args.after_page));
  // A page that moves along cannot serve as the anchor. The binary search needs the places in
  // ascending order.
  if (std::ranges::binary_search(pick.places, after))
    co_return Err(invalid("after_page must be a page that is not moved."));
  const uint64_t id = (*document->pages())[after].key.id;
  co_return co_await change(
      run, document,
      {.summary = tr("ai.move_after", {{"pages", pages}, {"page", args.after_page}})},
      content::MovePages{{Place::After, id}, pick.ids},
      fmt::format("Moved {} after page {}.", list, args.after_page));
}

}  // namespace pdf_editor::ai
