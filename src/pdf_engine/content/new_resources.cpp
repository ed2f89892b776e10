#include "pdf_engine/content/new_resources.h"

#include <fmt/format.h>

#include <algorithm>
#include <set>

#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::content {

using pdf::FetchedObject;
using pdf::Object;
using pdf::Reference;

namespace {

using Fetched = Result<FetchedObject, pdf::ReadError>;

/// The object that an entry leads to, or the holder itself with the value in its place.
Fetched follow(const pdf::Reader& reader, const FetchedObject& holder, const Object& value) {
  if (value.reference()) return reader.get_object(*value.reference());
  Fetched same = holder;
  same->value = value;
  return same;
}

}  // namespace

NewResources::NewResources(const pdf::Reader& reader, Reference holder, Reference page,
                           Reference target)
    : reader_(reader), target_(target) {
  std::set<Reference> met;
  Fetched node = reader.get_object(holder);
  const Object* value = nullptr;
  while (node && node->dictionary() && !(value = node->dictionary()->get("Resources"))) {
    const Object* parent = node->is_stream ? nullptr : node->dictionary()->get("Parent");
    Reference next = parent && parent->reference() ? *parent->reference() : page;
    if (!met.insert(next).second) return;
    node = reader.get_object(next);
  }
  if (!node || !value) return;
  Fetched resources = follow(reader, *node, *value);
  if (!resources || !resources->dictionary()) return;
  for (Entry& entry : pdf::entry_texts(reader, *resources, resources->value, target))
    categories_.push_back({std::move(entry.key), std::move(entry.value), {}, false});
}

NewResources::Category& NewResources::open(std::string_view name) {
  auto category = std::ranges::find(categories_, name, &Category::key);
  if (category == categories_.end())
    category = categories_.insert(category, {std::string(name), "", {}, true});
  if (category->is_open) return *category;
  category->is_open = true;
  pdf::parse::Cursor cursor{category->value};
  auto value = pdf::parse::parse_value(cursor);
  if (!value) return *category;
  if (value->value.reference()) {
    if (Fetched object = reader_.get_object(*value->value.reference()))
      category->entries = pdf::entry_texts(reader_, *object, object->value, target_);
  } else if (value->value.dictionary()) {
    for (const pdf::DictEntry& entry : value->value.dictionary()->entries)
      category->entries.push_back(
          {entry.key,
           category->value.substr(entry.value_start, entry.value_end - entry.value_start)});
  }
  return *category;
}

std::string NewResources::add(std::string_view category, std::string_view prefix,
                              const std::string& value) {
  auto& entries = open(category).entries;
  for (const Entry& entry : entries)
    if (entry.value == value) return entry.key;
  int number = 1;
  auto name = [&] { return fmt::format("{}{}", prefix, number); };
  while (std::ranges::find(entries, name(), &Entry::key) != entries.end()) ++number;
  entries.push_back({name(), value});
  changed_ = true;
  return entries.back().key;
}

void NewResources::remove(std::string_view category, std::string_view name) {
  changed_ |= std::erase_if(open(category).entries,
                            [&](const Entry& entry) { return entry.key == name; }) > 0;
}

std::vector<std::string> NewResources::names(std::string_view category) {
  std::vector<std::string> names;
  for (const Entry& entry : open(category).entries) names.push_back(entry.key);
  return names;
}

std::string NewResources::text() const {
  std::string text = "<<";
  for (const Category& category : categories_) {
    text += " /" + category.key + " ";
    if (!category.is_open) {
      text += category.value;
      continue;
    }
    text += "<<";
    for (const Entry& entry : category.entries) text += " /" + entry.key + " " + entry.value;
    text += " >>";
  }
  return text + " >>";
}

}  // namespace pdf_editor::content
