#include "pdf_engine/joining/layers.h"

#include <fmt/format.h>

#include <algorithm>

#include "pdf_engine/joining/catalog_value.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/pdf/write.h"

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

JoinedLayers::JoinedLayers(const pdf::Reader& target) {
  const CatalogValue shown(target, {"OCProperties", "D"});
  if (shown.value().dictionary()) intents_ = intents_of(target, *shown.value().dictionary());
}

bool JoinedLayers::add(Importer& importer, std::string_view file_name) {
  const pdf::Reader& reader = importer.reader();
  const auto catalog = reader.catalog();
  const Object properties =
      catalog ? reader.resolve(*catalog->dictionary(), "OCProperties") : Object();
  if (!properties.dictionary()) return true;
  // The lists hold references, but names that people read may stand in the order.
  const uint32_t order_number = importer.sink().new_number();
  const Holder holder{order_number};
  const auto text = [&](const Object& value) { return importer.write(value, holder); };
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
  std::string order = importer.sink().string(holder, pdf::text_string(file_name));
  const Object own_order = reader.resolve(configuration, "Order");
  for (const Reference& group : groups) {
    groups_.push_back(reference(group));
    const bool is_off = holds(off, group) || (starts_off && !holds(on, group));
    (is_off ? off_ : on_).push_back(reference(group));
    if (!own_order.array()) order += " " + reference(group);
  }
  if (own_order.array())
    for (const Spanned& element : *own_order.array()) order += " " + text(element.value);
  importer.sink().object(order_number, "[" + order + "]");
  order_.push_back(reference_to(order_number));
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

void JoinedLayers::join(pdf::update::IncrementalUpdate& update) const {
  if (groups_.empty()) return;
  const pdf::Reader& reader = update.reader();
  const CatalogValue existing(reader, {"OCProperties"});
  if (!existing.value().dictionary()) return existing.set(update, text());
  const auto list = [&](const char* key) {
    return CatalogValue(reader, {"OCProperties", "D", key});
  };
  const CatalogValue groups(reader, {"OCProperties", "OCGs"});
  groups.append(update, groups_);
  if (list("BaseState").value().is_name("OFF"))
    list("ON").append(update, on_);
  else
    list("OFF").append(update, off_);
  list("Locked").append(update, locked_);
  list("RBGroups").append(update, radio_);
  list("AS").append(update, usage_);

  std::vector<std::string> order = order_;
  if (!list("Order").value().array())
    for (const Reference& group : references_of(reader, groups.value()).value_or(References{}))
      order.insert(order.end() - static_cast<std::ptrdiff_t>(order_.size()),
                   pdf::write::write_reference(group));
  list("Order").append(update, order);
}

}  // namespace pdf_editor::joining
