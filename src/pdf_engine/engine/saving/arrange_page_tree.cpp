#include "pdf_engine/engine/saving/arrange_page_tree.h"

#include <fmt/ranges.h>

#include <algorithm>
#include <unordered_set>

#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::save {

using namespace pdf;

namespace {

/// A node of the tree with the pages [first, end).
struct Branch {
  Reference node;
  size_t first, end;
};

/// All but the root, each before those inside it; none for a tree that cannot be trusted.
class Branches {
 public:
  Branches(const Reader& reader, const PageTree& tree) : reader_(reader), tree_(tree) {
    nodes_.insert(tree.nodes.begin(), tree.nodes.end());
    if (tree.damaged || tree.guessed || !visit(tree.root, 0) || next_ != tree.pages.size())
      found_.clear();
  }
  /// Those that begin with this page, the largest first.
  std::vector<Branch> beginning_with(size_t page) const {
    std::vector<Branch> result;
    auto [from, to] = std::ranges::equal_range(by_first(), page, {}, &Branch::first);
    result.assign(from, to);
    return result;
  }

 private:
  bool visit(Reference node, int depth) {
    constexpr int deepest = 64;
    auto object = reader_.get_object(node);
    const Object* kids =
        object && object->dictionary() ? object->dictionary()->get("Kids") : nullptr;
    auto list = kids ? references_of(reader_, *kids) : std::nullopt;
    if (!list || depth > deepest) return false;
    const size_t place = found_.size();
    if (depth > 0) found_.push_back({node, next_, next_});
    for (Reference kid : *list) {
      if (nodes_.contains(kid)) {
        if (!visit(kid, depth + 1)) return false;
      } else if (next_ >= tree_.pages.size() || tree_.pages[next_++].page != kid) {
        return false;
      }
    }
    if (depth > 0) found_[place].end = next_;
    return true;
  }
  /// They are found in this order already.
  const std::vector<Branch>& by_first() const { return found_; }

  const Reader& reader_;
  const PageTree& tree_;
  std::unordered_set<Reference> nodes_;
  std::vector<Branch> found_;
  size_t next_ = 0;
};

/// In place of one that a damaged file has lost: other programs show no page behind a missing one.
std::string blank_page(const PageTree& tree, uint32_t page) {
  return fmt::format("<< /Type /Page /Parent {} /Resources << >> /MediaBox [ {} ] >>",
                     write::write_reference(tree.root), fmt::join(tree.pages[page].media_box, " "));
}

}  // namespace

void arrange_page_tree(const Reader& reader, const PageTree& tree,
                       const std::vector<uint32_t>& order, const std::vector<Reference>& targets,
                       update::IncrementalUpdate& update) {
  const Branches branches(reader, tree);
  // How many pages from each place on follow one another as they always did.
  std::vector<size_t> run(order.size(), 1);
  for (size_t i = order.size(); i-- > 1;)
    if (order[i] == order[i - 1] + 1) run[i - 1] = run[i] + 1;

  std::vector<std::string> kids;
  for (size_t i = 0; i < order.size();) {
    const Reference page = tree.pages[order[i]].page;
    if (targets[i] == page && !reader.resolve_dictionary(Object(page))) {
      kids.push_back(write::write_reference(update.add_object(blank_page(tree, order[i]))));
      ++i;
      continue;
    }
    Reference kid = targets[i], original = page;
    size_t pages = 1;
    for (const Branch& branch : branches.beginning_with(order[i])) {
      const size_t size = branch.end - branch.first;
      if (size == 0 || size > run[i]) continue;
      kid = original = branch.node;
      pages = size;
      break;
    }
    place_below_root(reader, original, kid, tree.root, update);
    kids.push_back(write::write_reference(kid));
    i += pages;
  }
  update.set_array(tree.root, {"Kids"}, kids);
  update.set_value(tree.root, {"Count"}, std::to_string(order.size()));
}

}  // namespace pdf_editor::save
