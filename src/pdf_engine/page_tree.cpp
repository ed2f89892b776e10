/*
 * Turns the page tree of a document into a flat list of pages in document order. read_page_tree
 * finds the root through the catalog and hands it to PageTreeWalk, which goes down with a stack of
 * its own instead of recursion. Stack entries carry the boxes and rotation inherited so far, so a
 * page needs no look back at its parents. Damage is noted in the tree and the walk goes on; it
 * fails only when it found no page. page_entries and page_ids run the same walk and keep a part of
 * its result.
 */
#include "pdf_engine/page_tree.h"

#include <algorithm>
#include <unordered_set>

namespace pdf_editor::pdf {
namespace {

constexpr size_t most_pages = 2'000'000;

class PageTreeWalk {
 public:
  explicit PageTreeWalk(const Reader& reader) : reader_(reader) {}

  Result<PageTree, ReadError> run(Reference root) {
    tree_.root = root;
    waiting_.push_back({.page = root});
    // The inherited values travel in a page entry, down to the page itself.
    while (!waiting_.empty() && tree_.pages.size() + tree_.nodes.size() < most_pages) {
      const PageEntry next = waiting_.back();
      waiting_.pop_back();
      visit(next);
    }
    // Entries still waiting mean that the limit ended the walk, so the list is incomplete.
    tree_.damaged |= !waiting_.empty();
    if (tree_.pages.empty())
      return Err(ReadError{ReadError::Kind::Damaged, "the page tree has no pages", root.number});
    return std::move(tree_);
  }

 private:
  void visit(PageEntry entry) {
    const auto object = reader_.get_object(entry.page);
    const Dictionary* dictionary = object ? object->dictionary() : nullptr;
    if (!dictionary) {
      tree_.damaged = true;
      return;
    }
    // A box that cannot be read leaves the inherited one in place.
    if (const Object* box = dictionary->get("MediaBox"))
      entry.media_box = read_box(reader_, *box).value_or(entry.media_box);
    if (const Object* box = dictionary->get("CropBox"))
      if (auto crop_box = read_box(reader_, *box)) entry.crop_box = crop_box;
    // Clamped before the cast, since turning a double beyond the range of int64_t into an integer
    // is undefined.
    if (const Object* rotate = dictionary->get("Rotate"))
      if (auto number = reader_.resolve(*rotate).number())
        entry.rotate = static_cast<int64_t>(std::clamp(*number, -1e9, 1e9));

    const Object* type = dictionary->get("Type");
    const Object* kids = dictionary->get("Kids");
    // Without /Kids it is a page whatever its /Type says; with /Kids it is one only if /Type is
    // /Page.
    if (!kids || (type && type->is_name("Page"))) {
      tree_.pages.push_back(entry);
      return;
    }
    // A node met a second time is a loop or a shared branch and is not entered again, otherwise a
    // loop would run until the limit. Pages are not checked, so one listed twice appears twice.
    if (!nodes_.insert(entry.page).second) {
      tree_.damaged = true;
      return;
    }
    tree_.nodes.push_back(entry.page);
    if (const Object* resources = dictionary->get("Resources"))
      resources->collect_references(tree_.inherited_resources);
    const Object list = reader_.resolve(*kids);
    if (!list.array()) {
      tree_.damaged = true;
      return;
    }
    // Pushed from last to first because the stack gives back the latest entry: kids A, B, C go in
    // as C, B, A, and A is visited next, with its whole branch before B.
    for (size_t i = list.array()->size(); i > 0; --i) {
      const Reference* kid = (*list.array())[i - 1].value.reference();
      tree_.damaged |= kid == nullptr;
      if (!kid) continue;
      entry.page = *kid;
      waiting_.push_back(entry);
    }
  }

  const Reader& reader_;
  PageTree tree_;
  std::vector<PageEntry> waiting_;
  std::unordered_set<Reference> nodes_;
};

}  // namespace

Result<PageTree, ReadError> read_page_tree(const Reader& reader) {
  const FetchedObject catalog = TRY(reader.catalog());
  const Object* pages = catalog.dictionary()->get("Pages");
  if (!pages || !pages->reference())
    return Err(ReadError{ReadError::Kind::Damaged, "the document catalog names no pages",
                         catalog.id.number});
  return PageTreeWalk(reader).run(*pages->reference());
}

Result<std::vector<PageEntry>, ReadError> page_entries(const Reader& reader) {
  PageTree tree = TRY(read_page_tree(reader));
  return std::move(tree.pages);
}

Result<std::vector<Reference>, ReadError> page_ids(const Reader& reader) {
  const PageTree tree = TRY(read_page_tree(reader));
  std::vector<Reference> ids;
  ids.reserve(tree.pages.size());
  for (const PageEntry& entry : tree.pages) ids.push_back(entry.page);
  return ids;
}

std::optional<Box> read_box(const Reader& reader, const Object& value) {
  const Object list = reader.resolve(value);
  if (!list.array() || list.array()->size() < 4) return std::nullopt;
  Box box;
  for (size_t i = 0; i < box.size(); ++i) {
    const auto number = reader.resolve((*list.array())[i].value).number();
    if (!number) return std::nullopt;
    box[i] = *number;
  }
  return box;
}

// The corners may come in any order: [600 800 0 0] becomes left 0, bottom 0, right 600, top 800. A
// crop box that shares no area with the media box is ignored.
Rect visible_box(const PageEntry& page) {
  const auto normalise = [](const Box& box) {
    return Rect{std::min(box[0], box[2]), std::min(box[1], box[3]), std::max(box[0], box[2]),
                std::max(box[1], box[3])};
  };
  const Rect media = normalise(page.media_box);
  if (!page.crop_box) return media;
  const Rect crop = normalise(*page.crop_box);
  const Rect common{std::max(media.left, crop.left), std::max(media.bottom, crop.bottom),
                    std::min(media.right, crop.right), std::min(media.top, crop.top)};
  return common.width() > 0 && common.height() > 0 ? common : media;
}

std::optional<std::vector<Reference>> references_of(const Reader& reader, const Object& value) {
  const Object list = reader.resolve(value);
  if (!list.array()) return std::nullopt;
  std::vector<Reference> references;
  for (const Spanned& element : *list.array())
    if (const Reference* id = element.value.reference()) references.push_back(*id);
  return references;
}

}  // namespace pdf_editor::pdf
