/*
 * Hashes, compares and prints element ids; a path is a chain of nodes walked from the innermost id
 * outwards.
 */
#include "framework/element_id.h"

#include <fmt/format.h>

namespace framework {

void ElementId::rehash() {
  // The number goes in inverted, so 0 becomes all ones, while no number goes in as 1: "row" and
  // "row" with number 0 hash differently.
  hash_ = mix_hash(std::hash<std::string_view>()(name_), has_number_ ? ~number_ : 1);
}

ElementId ElementId::child(SharedString name) const {
  return ElementId(SharedString(fmt::format("{}.{}", text(), name)));
}

std::string ElementId::text() const {
  return has_number_ ? fmt::format("{}-{}", name_, number_) : name_.str();
}

std::string GlobalElementId::text() const {
  std::string text;
  for (const Node* node = node_.get(); node; node = node->parent.get())
    text = text.empty() ? node->id.text() : node->id.text() + "/" + text;
  return text;
}

uint64_t GlobalElementId::hash() const {
  return node_ ? node_->hash : 0;
}

bool GlobalElementId::operator==(const GlobalElementId& other) const {
  const Node *a = node_.get(), *b = other.node_.get();
  for (; a != b; a = a->parent.get(), b = b->parent.get())
    if (!a || !b || a->hash != b->hash || !(a->id == b->id)) return false;
  return true;
}

}  // namespace framework
