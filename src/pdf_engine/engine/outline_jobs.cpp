#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "foundation/trim.h"
#include "pdf_engine/engine/jobs.h"
#include "pdf_engine/engine/named_places.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/engine/text_page.h"

namespace pdf_editor::engine::jobs {
namespace {

using PagesByNumber = std::unordered_map<uint32_t, uint64_t>;

/// From the pages as the file's destinations name them to the ids of the pages shown.
PagesByNumber pages_by_number(const EngineDocument& document) {
  PagesByNumber ids;
  for (const auto& entry : *document.pages) ids.emplace(entry.engine_page, entry.key.id);
  for (const auto& entry : *document.pages)
    ids.emplace(document.origin(entry.engine_page), entry.key.id);
  return ids;
}

struct Target {
  std::optional<uint64_t> page_id;
  std::optional<FilePlace> place;
};

std::optional<FilePlace> place_of(FPDF_DEST destination) {
  FPDF_BOOL has_x = 0, has_y = 0, has_zoom = 0;
  float x = 0, y = 0, zoom = 0;
  if (!pdfium.FPDFDest_GetLocationInPage(destination, &has_x, &has_y, &has_zoom, &x, &y, &zoom) ||
      !has_y || !std::isfinite(x) || !std::isfinite(y))
    return std::nullopt;
  return FilePlace{has_x ? x : 0, y};
}

/// Leads to a page of this document, if anywhere.
bool stays_here(FPDF_ACTION action) {
  return !action || pdfium.FPDFAction_GetType(action) == PDFACTION_GOTO;
}

/// Where a bookmark or a link leads, directly or through its action.
Target target_of(const EngineDocument& document, const PagesByNumber& pages, FPDF_DEST destination,
                 FPDF_ACTION action) {
  FPDF_DOCUMENT pdf = document.pdf.document.get();
  // PDFium also gives the places to which an action leads in other files.
  if (!stays_here(action)) return {};
  if (!destination && action) destination = pdfium.FPDFAction_GetDest(pdf, action);
  int number = destination ? pdfium.FPDFDest_GetDestPageIndex(pdf, destination) : -1;
  auto page = pages.find(static_cast<uint32_t>(number));
  if (number < 0 || page == pages.end()) return {};
  return {page->second, place_of(destination)};
}

Target target_of(const std::optional<NamedPlaces::Place>& named, const PagesByNumber& pages) {
  const auto page = named ? pages.find(named->engine_page) : pages.end();
  return page == pages.end() ? Target() : Target{page->second, named->at};
}

/// Scripts, and turns such as "NextPage".
bool is_other_action(FPDF_ACTION action) {
  constexpr unsigned long unsupported = 0;
  return action && pdfium.FPDFAction_GetType(action) == unsupported;
}

/// `position`: of the page that this is asked on, if any.
Target turned(const PageTable& pages, std::string_view turn, std::optional<uint32_t> position) {
  std::optional<size_t> to;
  if (turn == "FirstPage") to = 0;
  if (turn == "LastPage") to = pages->size() - 1;
  if (turn == "NextPage" && position) to = *position + 1;
  if (turn == "PrevPage" && position && *position > 0) to = *position - 1;
  return to && *to < pages->size() ? Target{(*pages)[*to].key.id, {}} : Target();
}

/// Reads bookmarks of damaged and hostile files within firm bounds.
class OutlineWalk {
 public:
  explicit OutlineWalk(EngineDocument& document)
      : document_(document), pages_(pages_by_number(document)) {}

  std::vector<OutlineItem> level(FPDF_BOOKMARK first, int depth = 0) {
    constexpr int deepest = 63;
    std::vector<OutlineItem> items;
    if (depth > deepest) return items;
    FPDF_DOCUMENT pdf = document_.pdf.document.get();
    for (FPDF_BOOKMARK bookmark = first; bookmark && budget_ > 0;
         bookmark = pdfium.FPDFBookmark_GetNextSibling(pdf, bookmark)) {
      if (!visited_.insert(bookmark).second) break;
      --budget_;
      OutlineItem item{.serial = next_serial_++};
      item.title = item.title_as_read = title_of(bookmark);
      FPDF_ACTION action = pdfium.FPDFBookmark_GetAction(bookmark);
      Target target =
          target_of(document_, pages_, pdfium.FPDFBookmark_GetDest(pdf, bookmark), action);
      if (!target.page_id && stays_here(action))
        target = target_of(document_.named_places().of_bookmark(document_, item.serial, item.title),
                           pages_);
      if (is_other_action(action))
        target = turned(
            document_.pages,
            document_.named_places().turn_of_bookmark(document_, item.serial, item.title), {});
      item.page_id = item.page_as_read = target.page_id;
      item.place_as_read = target.place;
      item.children = level(pdfium.FPDFBookmark_GetFirstChild(pdf, bookmark), depth + 1);
      items.push_back(std::move(item));
    }
    return items;
  }

 private:
  static std::string title_of(FPDF_BOOKMARK bookmark) {
    unsigned long bytes = pdfium.FPDFBookmark_GetTitle(bookmark, nullptr, 0);
    std::u16string title(bytes / 2, u'\0');
    pdfium.FPDFBookmark_GetTitle(bookmark, title.data(), bytes);
    if (!title.empty()) title.pop_back();  // the final zero
    return std::string(foundation::trimmed(to_utf8(title)));
  }

  EngineDocument& document_;
  PagesByNumber pages_;
  std::unordered_set<FPDF_BOOKMARK> visited_;
  int budget_ = 20000;
  uint32_t next_serial_ = 0;
};

/// Where the file's own bookmarks lead now, by their serials.
using Targets = std::unordered_map<uint32_t, uint64_t>;

void add_targets(const std::vector<OutlineItem>& items, Targets& to) {
  for (const auto& item : items) {
    if (item.page_id) to.emplace(item.serial, *item.page_id);
    add_targets(item.children, to);
  }
}

/// A bookmark whose page has gone leads to a copy of it, as it will in the saved file, or nowhere.
void leave_missing_pages(std::vector<OutlineItem>& items, const std::unordered_set<uint64_t>& ids,
                         const Targets& targets) {
  for (auto& item : items) {
    if (item.page_id && !ids.contains(*item.page_id)) {
      const bool is_as_read = item.stored && item.page_id == item.page_as_read;
      const auto copy = is_as_read ? targets.find(item.serial) : targets.end();
      item.page_id.reset();
      if (copy != targets.end()) item.page_id = item.page_as_read = copy->second;
    }
    leave_missing_pages(item.children, ids, targets);
  }
}

}  // namespace

Reply<std::vector<OutlineItem>> outline(EngineState& state, DocumentId id) {
  EngineDocument* document = TRY(state.document(id));
  FPDF_DOCUMENT pdf = document->pdf.document.get();
  FPDF_BOOKMARK first = pdfium.FPDFBookmark_GetFirstChild(pdf, nullptr);
  // PDFium looks for the page of each bookmark from the beginning, slowly where it knows no page
  // yet. Asked for one after the other, it knows them all at once.
  for (uint32_t page = 0; first && page < document->pdf.page_count(); ++page) page_size(pdf, page);
  auto in_file = OutlineWalk(*document).level(first);
  if (!document->outline) return in_file;
  std::unordered_set<uint64_t> ids;
  for (const auto& entry : *document->pages) ids.insert(entry.key.id);
  Targets targets;
  add_targets(in_file, targets);
  auto items = *document->outline;
  leave_missing_pages(items, ids, targets);
  return items;
}

Reply<std::vector<PageLink>> page_links(EngineState& state, DocumentId id,
                                        const PageSelector& selector) {
  EngineDocument* document = TRY(state.document(id));
  auto found = TRY(resolve_page(document->pages, selector));
  FPDF_PAGE page = TRY(document->page(found.entry.engine_page));
  PageTransform transform = TRY(page_transform(page));
  FPDF_DOCUMENT pdf = document->pdf.document.get();
  PagesByNumber pages = pages_by_number(*document);

  std::vector<PageLink> links;
  int next = 0;
  FPDF_LINK link = nullptr;
  for (size_t number = 0; pdfium.FPDFLink_Enumerate(page, &next, &link); ++number) {
    FS_RECTF box;
    if (!pdfium.FPDFLink_GetAnnotRect(link, &box)) continue;
    PageLink result{.box = to_display(transform, box.left, box.bottom, box.right, box.top)};
    FPDF_ACTION action = pdfium.FPDFLink_GetAction(link);
    Target target = target_of(*document, pages, pdfium.FPDFLink_GetDest(pdf, link), action);
    if (!target.page_id && stays_here(action))
      target = target_of(
          document->named_places().of_link(*document, found.entry.engine_page, number, box), pages);
    if (is_other_action(action))
      target = turned(
          document->pages,
          document->named_places().turn_of_link(*document, found.entry.engine_page, number, box),
          found.position);
    result.page_id = target.page_id;
    result.place = target.place;
    if (action && pdfium.FPDFAction_GetType(action) == PDFACTION_URI) {
      unsigned long length = pdfium.FPDFAction_GetURIPath(pdf, action, nullptr, 0);
      result.uri.resize(length);
      pdfium.FPDFAction_GetURIPath(pdf, action, result.uri.data(), length);
      if (!result.uri.empty()) result.uri.pop_back();  // the final zero
    }
    links.push_back(std::move(result));
  }
  return links;
}

Reply<Rect> shown_place(EngineState& state, DocumentId id, uint64_t page_id, FilePlace place) {
  EngineDocument* document = TRY(state.document(id));
  auto found = std::ranges::find_if(*document->pages,
                                    [&](const auto& entry) { return entry.key.id == page_id; });
  if (found == document->pages->end()) return Err(EngineError(EngineError::Kind::PageChanged));
  const PageTransform transform = TRY(page_transform(TRY(document->page(found->engine_page))));
  return to_display(transform, place.x, place.y, place.x, place.y);
}

}  // namespace pdf_editor::engine::jobs
