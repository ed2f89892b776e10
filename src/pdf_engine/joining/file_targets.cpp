/*
 * Finds the pages that a file's destinations lead to, and reads its outline and name tree into
 * plain lists. bookmarks and names both find pages through page_of, which relies on resolve. Each
 * list, and the table of named destinations, is built at most once and then kept, so all calls on
 * one object must pass the reader and tree of the same file.
 */
#include "pdf_engine/joining/file_targets.h"

#include <unordered_set>

#include "pdf_engine/pdf/leaf_entries.h"

namespace pdf_editor::joining {

using pdf::Dictionary;
using pdf::Object;
using pdf::PageTree;
using pdf::Reader;
using pdf::Reference;

std::optional<pdf::dests::Destination> FileTargets::resolve(const Reader& reader,
                                                            const Object& target) {
  // An array needs no names, so it is resolved against this empty table and does not cause the
  // real one to be built.
  static const pdf::dests::NamedDests none;
  const bool is_named = !target.array();
  if (is_named && !named_) named_ = pdf::dests::NamedDests::build(reader);
  return pdf::dests::resolve_destination(reader, is_named ? *named_ : none, target);
}

// A page reference is looked up by its object number; failing a reference, the index counts if it
// is in range. In a file of 5 pages index 4 is accepted, while 5 or a missing index, taken as -1,
// gives nothing.
std::optional<uint32_t> FileTargets::page_of(const Reader& reader, const PageTree& tree,
                                             const Object& target) {
  const auto destination = resolve(reader, target);
  if (!destination) return std::nullopt;
  if (destination->page) {
    const auto index = tree.index_of.find(destination->page->number);
    return index == tree.index_of.end() ? std::nullopt
                                        : std::optional(static_cast<uint32_t>(index->second));
  }
  const int64_t index = destination->index.value_or(-1);
  return index >= 0 && index < static_cast<int64_t>(tree.pages.size())
             ? std::optional(static_cast<uint32_t>(index))
             : std::nullopt;
}

// Made for a single walk through an outline: visited_ is never cleared, so a second walk would
// stop at items already seen.
class BookmarkReader {
 public:
  BookmarkReader(FileTargets& targets, const Reader& reader, const PageTree& tree)
      : targets_(targets), reader_(reader), tree_(tree) {}

  // Goes along Next in a loop and down First by recursion, for levels 0 to 63.
  std::vector<FileTargets::Bookmark> read_siblings(const Object* first, int depth) {
    constexpr int deepest_level = 63;
    std::vector<FileTargets::Bookmark> siblings;
    std::optional<Reference> next;
    if (first && first->reference()) next = *first->reference();
    // visited_ is shared by all levels, so an item is read only where it is met first. If item 12
    // names itself as Next, the list ends after it.
    while (next && depth <= deepest_level && visited_.insert(next->number).second) {
      const auto object = reader_.get_object(*next);
      const Dictionary* item = object ? object->dictionary() : nullptr;
      // An item that cannot be read ends its list, but those before it are kept.
      if (!item) break;
      FileTargets::Bookmark& bookmark = siblings.emplace_back(*next);
      find_target(*item, bookmark);
      bookmark.children = read_siblings(item->get("First"), depth + 1);
      next = item->reference("Next");
    }
    return siblings;
  }

 private:
  // Dest wins over the action in A. An action other than GoTo, or without a kind, leads outside
  // and gets no page; a GoTo that cannot be resolved has neither mark nor page.
  void find_target(const Dictionary& item, FileTargets::Bookmark& bookmark) {
    const Object* target = item.get("Dest");
    const Object action = target ? Object() : reader_.resolve(item, "A");
    if (const Dictionary* entries = action.dictionary()) {
      const Object* kind = entries->get("S");
      bookmark.leads_outside = !kind || !kind->is_name("GoTo");
      if (!bookmark.leads_outside) target = entries->get("D");
    }
    if (target) bookmark.page = targets_.page_of(reader_, tree_, *target);
  }

  FileTargets& targets_;
  const Reader& reader_;
  const PageTree& tree_;
  std::unordered_set<uint32_t> visited_;
};

const std::vector<FileTargets::Bookmark>& FileTargets::bookmarks(const Reader& reader,
                                                                 const PageTree& tree) {
  if (bookmarks_) return *bookmarks_;
  const auto catalog = reader.catalog();
  const Object outline = catalog ? reader.resolve(*catalog->dictionary(), "Outlines") : Object();
  // A file without an outline stores an empty list, so it is not searched again.
  bookmarks_ =
      outline.dictionary()
          ? BookmarkReader(*this, reader, tree).read_siblings(outline.dictionary()->get("First"), 0)
          : std::vector<Bookmark>();
  return *bookmarks_;
}

const std::vector<FileTargets::Name>& FileTargets::names(const Reader& reader,
                                                         const PageTree& tree) {
  if (names_) return *names_;
  // The list exists before anything is read, so the early return below is remembered as empty,
  // too.
  names_.emplace();
  const auto catalog = reader.catalog();
  const Object names = catalog ? reader.resolve(*catalog->dictionary(), "Names") : Object();
  const Object* root = names.dictionary() ? names.dictionary()->get("Dests") : nullptr;
  if (!root) return *names_;
  // Names whose target is on no page of the tree are left out.
  for (const auto& [key, value] : leaf_entries(reader, *root, "Names"))
    if (const auto page = key.string() ? page_of(reader, tree, value) : std::nullopt)
      names_->push_back({*key.string(), value, *page});
  return *names_;
}

}  // namespace pdf_editor::joining
