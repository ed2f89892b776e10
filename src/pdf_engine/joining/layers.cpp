#include "pdf_engine/joining/layers.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::joining {

using pdf::Dictionary;
using pdf::Object;
using pdf::Reference;
using pdf::Spanned;

namespace {

using References = std::vector<Reference>;

References references(const pdf::Reader& reader, const Dictionary& dictionary,
                      std::string_view key) {
  const Object* value = dictionary.get(key);
  return value ? references_of(reader, *value).value_or(References{}) : References{};
}

std::vector<std::string> intents_of(const pdf::Reader& reader, const Dictionary& configuration) {
  const Object intent = reader.resolve(configuration, "Intent");
  std::vector<std::string> intents;
  if (intent.name()) intents.push_back(*intent.name());
  if (intent.array())
    for (const Spanned& element : *intent.array())
      if (const std::string* name = element.value.name()) intents.push_back(*name);
  return intents.empty() ? std::vector<std::string>{"View"} : intents;
}

/// Another configuration that viewers may choose could show what the default one hides.
bool has_other_views(const pdf::Reader& reader, const Dictionary& properties) {
  const Object others = reader.resolve(properties, "Configs");
  if (!others.array()) return false;
  return std::ranges::any_of(*others.array(), [&](const Spanned& element) {
    const auto configuration = reader.resolve_dictionary(element.value);
    if (!configuration || !configuration->find("Intent")) return false;
    return std::ranges::any_of(intents_of(reader, *configuration), [](const std::string& intent) {
      return intent == "View" || intent == "All";
    });
  });
}

}  // namespace

bool JoinedLayers::add(Importer& importer, std::string_view file_name) {
  const pdf::Reader& reader = importer.reader();
  const auto catalog = reader.catalog();
  const Object properties =
      catalog ? reader.resolve(*catalog->dictionary(), "OCProperties") : Object();
  if (!properties.dictionary()) return true;
  const auto text = [&](const Object& value) { return importer.write(value, holder_); };
  const auto reference = [&](Reference id) { return text(Object(id)); };

  const Object shown = reader.resolve(*properties.dictionary(), "D");
  const Dictionary none;
  const Dictionary& configuration = shown.dictionary() ? *shown.dictionary() : none;
  const auto intents = intents_of(reader, configuration);
  if (has_other_views(reader, *properties.dictionary())) return false;
  if (!intents_.empty() && intents != intents_) return false;
  intents_ = intents;

  References groups;
  for (const Reference& group : references(reader, *properties.dictionary(), "OCGs"))
    if (std::ranges::find(groups, group) == groups.end()) groups.push_back(group);
  const References on = references(reader, configuration, "ON");
  const References off = references(reader, configuration, "OFF");
  const bool starts_off = reader.resolve(configuration, "BaseState").is_name("OFF");
  const auto holds = [](const References& list, Reference group) {
    return std::ranges::find(list, group) != list.end();
  };
  std::string order = importer.sink().string(holder_, pdf::text_string(file_name));
  const Object own_order = reader.resolve(configuration, "Order");
  for (const Reference& group : groups) {
    groups_.push_back(reference(group));
    if (holds(off, group) || (starts_off && !holds(on, group))) off_.push_back(reference(group));
    if (!own_order.array()) order += " " + reference(group);
  }
  if (own_order.array())
    for (const Spanned& element : *own_order.array()) order += " " + text(element.value);
  order_.push_back("[" + order + "]");
  for (const Reference& group : references(reader, configuration, "Locked"))
    locked_.push_back(reference(group));
  for (const auto& [key, list] : {std::pair("RBGroups", &radio_), std::pair("AS", &usage_)})
    if (const Object entries = reader.resolve(configuration, key); entries.array())
      for (const Spanned& element : *entries.array()) list->push_back(text(element.value));
  return true;
}

std::string JoinedLayers::text() const {
  if (groups_.empty()) return "";
  const auto list = [](const std::vector<std::string>& items) {
    return fmt::format("[{}]", fmt::join(items, " "));
  };
  std::string text =
      fmt::format("<</OCGs {}/D <</Order {}/OFF {}", list(groups_), list(order_), list(off_));
  if (!locked_.empty()) text += "/Locked " + list(locked_);
  if (!radio_.empty()) text += "/RBGroups " + list(radio_);
  if (!usage_.empty()) text += "/AS " + list(usage_);
  if (intents_ != std::vector<std::string>{"View"})
    text += fmt::format("/Intent [/{}]", fmt::join(intents_, " /"));
  return text + ">>>>";
}

}  // namespace pdf_editor::joining
