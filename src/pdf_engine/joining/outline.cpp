/*
 * Copies the bookmarks of a source file into trees of Bookmark values and writes such trees as
 * outline objects, either as a new outline or behind the one a document already has. Importing
 * gives each kept bookmark its new number but drops the entries that tie it to others. Writing
 * derives those ties again from the order and nesting of the vectors, so the trees can be put
 * together freely in between.
 */
#include "pdf_engine/joining/outline.h"

#include <fmt/format.h>

#include <set>

#include "pdf_engine/joining/catalog_value.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::joining {

using pdf::Dictionary;
using pdf::Object;
using pdf::Reference;

namespace {

// Walks the old tree from the bottom up and keeps what still has a use.
class BookmarkImport {
 public:
  explicit BookmarkImport(Importer& importer) : importer_(importer) {}

  std::vector<Bookmark> import(const std::vector<FileTargets::Bookmark>& siblings) {
    std::vector<Bookmark> kept;
    for (const FileTargets::Bookmark& old : siblings) {
      // Children come first, because a bookmark whose own page was not taken stays as a heading
      // when something below it is kept.
      std::vector<Bookmark> children = import(old.children);
      if (importer_.takes_whole_file() || !children.empty() || old.leads_outside ||
          (old.page && importer_.number_of_page(*old.page)))
        copy(old.id, std::move(children), kept);
    }
    return kept;
  }

 private:
  void copy(Reference id, std::vector<Bookmark> children, std::vector<Bookmark>& kept) {
    // The old ties name objects of the source tree, and /Count would be wrong once siblings or
    // children are left out.
    static const EntryChanges without_ties{
        .set = {}, .removed = {"First", "Last", "Next", "Prev", "Parent", "Count", "SE"}};
    const auto object = importer_.reader().get_object(id);
    // A bookmark that cannot be read is dropped together with all that is below it.
    if (!object || !object->dictionary()) return;
    const Dictionary& item = *object->dictionary();
    const uint32_t number = importer_.sink().new_number();
    const std::string text = importer_.write_dictionary(item, {number}, without_ties);
    // Takes off the outer "<<" and ">>", so that the ties can be added later: the 14 characters of
    // "<</Title (A)>>" leave the 10 of "/Title (A)". A positive /Count in the source means that
    // the bookmark was open.
    kept.push_back({number, text.substr(2, text.size() - 4),
                    importer_.reader().resolve(item, "Count").integer().value_or(0) > 0,
                    std::move(children)});
  }

  Importer& importer_;
};

// Counts the lines a viewer shows: all siblings, and the children of the open ones. Two bookmarks,
// the first open with three closed children, give 5.
int64_t shown_below(const std::vector<Bookmark>& bookmarks) {
  int64_t count = static_cast<int64_t>(bookmarks.size());
  for (const Bookmark& bookmark : bookmarks)
    if (bookmark.is_open) count += shown_below(bookmark.children);
  return count;
}

std::string children_entries(const Bookmark& parent) {
  if (parent.children.empty()) return "";
  // The sign of /Count says whether the parent is open: three closed children give 3 below an open
  // bookmark and -3 below a closed one.
  return fmt::format("/First {} /Last {} /Count {}", reference_to(parent.children.front().number),
                     reference_to(parent.children.back().number),
                     (parent.is_open ? 1 : -1) * shown_below(parent.children));
}

/// `before` is the object of the bookmark in front of them, if there is one.
void write_children(const Bookmark& parent, Sink& sink, uint32_t before = 0) {
  const auto& siblings = parent.children;
  for (size_t i = 0; i < siblings.size(); ++i) {
    std::string text =
        fmt::format("<<{}/Parent {}", siblings[i].entries, reference_to(parent.number));
    // Only the first sibling can follow `before`; 0 means that nothing stands in front of it.
    if (const uint32_t previous = i > 0 ? siblings[i - 1].number : before; previous != 0)
      text += " /Prev " + reference_to(previous);
    if (i + 1 < siblings.size()) text += " /Next " + reference_to(siblings[i + 1].number);
    sink.object(siblings[i].number, text + children_entries(siblings[i]) + ">>");
    // Passes no `before`, since the first child of a bookmark has no predecessor.
    write_children(siblings[i], sink);
  }
}

/// All bookmarks at the top.
std::vector<Reference> top_level(const pdf::Reader& reader, const Dictionary& outline) {
  std::vector<Reference> items;
  std::set<Reference> known;  // they may go in a circle
  auto next = outline.reference("First");
  while (next && known.insert(*next).second) {
    const auto object = reader.get_object(*next);
    // What was found up to a broken link is kept.
    if (!object || !object->dictionary()) break;
    items.push_back(*next);
    next = object->dictionary()->reference("Next");
  }
  return items;
}

}  // namespace

std::vector<Bookmark> import_bookmarks(Importer& importer) {
  return BookmarkImport(importer).import(importer.bookmarks());
}

uint32_t write_bookmarks(const std::vector<Bookmark>& bookmarks, Sink& sink) {
  // The outline itself is treated as an open bookmark without entries, so the same functions write
  // its ties and its /Count comes out positive.
  const Bookmark root{sink.new_number(), "", true, bookmarks};
  sink.object(root.number, "<</Type /Outlines " + children_entries(root) + ">>");
  write_children(root, sink);
  return root.number;
}

void append_bookmarks(const std::vector<Bookmark>& bookmarks,
                      pdf::update::IncrementalUpdate& update, Sink& sink) {
  if (bookmarks.empty()) return;
  const CatalogValue outline(update.reader(), {"Outlines"});
  const Dictionary* present = outline.value().dictionary();
  // Not every file says which is the last one.
  const std::vector<Reference> old =
      present ? top_level(update.reader(), *present) : std::vector<Reference>();
  // An outline that is missing, or has no bookmark that can be read, is replaced by a new one.
  if (old.empty()) {
    const auto catalog = update.reader().catalog();
    if (catalog)
      update.set_value(catalog->id, {"Outlines"}, reference_to(write_bookmarks(bookmarks, sink)));
    return;
  }

  const int64_t shown = update.reader().resolve(*present, "Count").integer().value_or(0);
  const std::string last = reference_to(bookmarks.back().number);
  // With 5 lines shown before and 3 closed bookmarks added this is 8. It is used only where the
  // old /Count was positive.
  const std::string count = std::to_string(shown + shown_below(bookmarks));
  Reference root = outline.owner();
  if (outline.is_object()) {
    update.set_value(root, {"Last"}, last);
    if (shown > 0) update.set_value(root, {"Count"}, count);
  } else {
    // It stands in the catalog, where no bookmark can name it as its /Parent.
    root = {sink.new_number(), 0};
    sink.object(root.number, fmt::format("<</Type /Outlines/First {}/Last {}{}>>",
                                         pdf::write::write_reference(old.front()), last,
                                         shown > 0 ? "/Count " + count : ""));
    outline.set(update, reference_to(root.number));
    // The outline has become a new object, so each old bookmark at the top must name that one as
    // its parent.
    for (const Reference id : old) update.set_value(id, {"Parent"}, reference_to(root.number));
  }
  write_children({root.number, "", true, bookmarks}, sink, old.back().number);
  update.set_value(old.back(), {"Next"}, reference_to(bookmarks.front().number));
}

}  // namespace pdf_editor::joining
