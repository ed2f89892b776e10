#include "pdf_engine/joining/outline.h"

#include <fmt/format.h>

#include <unordered_set>

namespace pdf_editor::joining {

using pdf::Dictionary;
using pdf::Object;
using pdf::Reference;

namespace {

constexpr int deepest_level = 63;

class BookmarkReader {
 public:
  explicit BookmarkReader(Importer& importer) : importer_(importer) {}

  std::vector<Bookmark> read_siblings(const Object* first, int depth) {
    std::vector<Bookmark> siblings;
    std::optional<Reference> next;
    if (first && first->reference()) next = *first->reference();
    while (next && depth <= deepest_level && visited_.insert(next->number).second) {
      const auto object = importer_.reader().get_object(*next);
      const Dictionary* item = object ? object->dictionary() : nullptr;
      if (!item) break;
      std::vector<Bookmark> children = read_siblings(item->get("First"), depth + 1);
      if (importer_.takes_whole_file() || !children.empty() || leads_somewhere(*item))
        siblings.push_back(copy(*item, std::move(children)));
      const Object* following = item->get("Next");
      next = following && following->reference() ? std::optional(*following->reference())
                                                 : std::nullopt;
    }
    return siblings;
  }

 private:
  bool leads_somewhere(const Dictionary& item) {
    if (const Object* target = item.get("Dest")) return importer_.destination(*target).has_value();
    const Object action = importer_.reader().resolve(item, "A");
    if (!action.dictionary()) return false;
    const Object* kind = action.dictionary()->get("S");
    const Object* target = action.dictionary()->get("D");
    if (!kind || !kind->is_name("GoTo")) return true;
    return target && importer_.destination(*target);
  }

  Bookmark copy(const Dictionary& item, std::vector<Bookmark> children) {
    static const EntryChanges without_ties{
        .set = {}, .removed = {"First", "Last", "Next", "Prev", "Parent", "Count", "SE"}};
    const uint32_t number = importer_.sink().new_number();
    const std::string text = importer_.write_dictionary(item, {number}, without_ties);
    return {number, text.substr(2, text.size() - 4),
            importer_.reader().resolve(item, "Count").integer().value_or(0) > 0,
            std::move(children)};
  }

  Importer& importer_;
  std::unordered_set<uint32_t> visited_;
};

int64_t shown_below(const std::vector<Bookmark>& bookmarks) {
  int64_t count = static_cast<int64_t>(bookmarks.size());
  for (const Bookmark& bookmark : bookmarks)
    if (bookmark.is_open) count += shown_below(bookmark.children);
  return count;
}

std::string children_entries(const Bookmark& parent) {
  if (parent.children.empty()) return "";
  return fmt::format("/First {} /Last {} /Count {}", reference_to(parent.children.front().number),
                     reference_to(parent.children.back().number),
                     (parent.is_open ? 1 : -1) * shown_below(parent.children));
}

void write_children(const Bookmark& parent, Sink& sink) {
  const auto& siblings = parent.children;
  for (size_t i = 0; i < siblings.size(); ++i) {
    std::string text =
        fmt::format("<<{}/Parent {}", siblings[i].entries, reference_to(parent.number));
    if (i > 0) text += " /Prev " + reference_to(siblings[i - 1].number);
    if (i + 1 < siblings.size()) text += " /Next " + reference_to(siblings[i + 1].number);
    sink.object(siblings[i].number, text + children_entries(siblings[i]) + ">>");
    write_children(siblings[i], sink);
  }
}

}  // namespace

std::vector<Bookmark> import_bookmarks(Importer& importer) {
  const auto catalog = importer.reader().catalog();
  const Object outline =
      catalog ? importer.reader().resolve(*catalog->dictionary(), "Outlines") : Object();
  if (!outline.dictionary()) return {};
  return BookmarkReader(importer).read_siblings(outline.dictionary()->get("First"), 0);
}

uint32_t write_bookmarks(const std::vector<Bookmark>& bookmarks, Sink& sink) {
  const Bookmark root{sink.new_number(), "", true, bookmarks};
  sink.object(root.number, "<</Type /Outlines " + children_entries(root) + ">>");
  write_children(root, sink);
  return root.number;
}

}  // namespace pdf_editor::joining
