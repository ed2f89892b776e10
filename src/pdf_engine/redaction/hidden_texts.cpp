#include "pdf_engine/redaction/hidden_texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "pdf_engine/pdf/leaf_entries.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::redact {

using pdf::Dictionary;
using pdf::Object;
using pdf::ObjectText;
using pdf::Reader;
using pdf::Reference;

namespace {

bool is_bookmark(const Dictionary& dictionary) {
  return dictionary.get("Title") && dictionary.get("Parent");
}
/// Its /Contents are no text.
bool is_signature(const Dictionary& dictionary) {
  return dictionary.get("ByteRange");
}

// Identifiers, dates and digests say nothing.
constexpr std::string_view text_keys[] = {
    "Contents", "RC",       "V",      "DV",          "Opt", "T", "TU",  //
    "TM",       "CA",       "AC",     "ActualText",  "Alt", "E", "RV",  //
    "Subj",     "F",        "UF",     "Desc",                           // of attached files
    "Title",    "Subject",  "Author", "Keywords",                       // of drawings and articles
    "Name",     "Location", "Reason", "ContactInfo",                    // of layers and signatures
    "P"};  // before the numbers of pages

bool is_text(std::string_view key) {
  return std::ranges::find(text_keys, key) != std::end(text_keys);
}

/// Texts that stand in objects of their own, with the key that leads to them.
void collect_outside(const Object& value, std::string_view key,
                     std::map<Reference, std::string>& outside, int depth = 0) {
  if (depth > 50) return;
  if (const Reference* id = value.reference()) {
    if (is_text(key)) outside.emplace(*id, key);
  } else if (const auto* elements = value.array()) {
    for (const pdf::Spanned& element : *elements)
      collect_outside(element.value, key, outside, depth + 1);
  } else if (const Dictionary* dictionary = value.dictionary();
             dictionary && !is_bookmark(*dictionary) && !is_signature(*dictionary)) {
    for (const pdf::DictEntry& entry : dictionary->entries)
      collect_outside(entry.value, entry.key, outside, depth + 1);
  }
}

class Forgetter {
 public:
  Forgetter(const Reader& reader, const Words& everywhere, const Words& spoken, const Words& labels,
            const Renamed& places)
      : reader_(reader),
        everywhere_(everywhere),
        spoken_(spoken),
        labels_(labels),
        places_(places) {}

  std::vector<pdf::edit::ByteEdit> edits_for(const pdf::FetchedObject& object, std::string_view key,
                                             bool is_element) {
    edits_.clear();
    object_ = object.id;
    visit(object.value, object.span, key, is_element, 0);
    return std::move(edits_);
  }

 private:
  void visit(const Object& value, pdf::Span span, std::string_view key, bool is_element,
             int depth) {
    if (depth > 50) return;
    if (const std::string* bytes = value.string()) {
      if (!is_text(key)) return;
      std::string text = pdf::decode_text_string(*bytes);
      bool changed = everywhere_.take_out_of(text);
      if (is_element && (key == "ActualText" || key == "Alt" || key == "E")) {
        const bool found = spoken_.take_out_of(text);
        if (!found && !changed && key == "ActualText") text.clear();
        changed |= found || text.empty();
      }
      if (is_element && (key == "T" || key == "TU")) changed |= labels_.take_out_of(text);
      if (!changed) return;
      // Fields are found by their names, which cannot be empty.
      if (key == "T" && text.empty()) text = fmt::format("field {}", ++renamed_);
      if ((key == "F" || key == "UF") && text.empty()) text = "file";
      pdf::edit::push_edit(edits_, span, written(ObjectText().text(text)));
    } else if (const auto* elements = value.array()) {
      for (const pdf::Spanned& element : *elements)
        visit(element.value, element.span, key, is_element, depth + 1);
    } else if (const Dictionary* dictionary = value.dictionary()) {
      follow_places(*dictionary);
      if (is_bookmark(*dictionary)) {  // they stay as they are
        if (const pdf::DictEntry* action = dictionary->find("A"))
          if (action->value.dictionary()) follow_places(*action->value.dictionary());
        return;
      }
      const size_t before = edits_.size();
      const bool is_note = dictionary->get("Rect");
      // Some programs keep a copy of the whole note in an entry of their own.
      auto is_copy = [&](const pdf::DictEntry& entry) {
        return is_note && entry.key.find(':') != entry.key.npos;
      };
      for (const pdf::DictEntry& entry : dictionary->entries)
        if (entry.key == "PieceInfo" && !everywhere_.empty())
          pdf::edit::push_edit(edits_, entry.value_span(), "null");
        else if (!is_copy(entry) && !(entry.key == "Contents" && is_signature(*dictionary)))
          visit(entry.value, entry.value_span(), entry.key, is_element, depth + 1);
      if (edits_.size() == before) return;
      for (const pdf::DictEntry& entry : dictionary->entries)
        if (is_copy(entry)) pdf::edit::push_edit(edits_, entry.value_span(), "null");
    }
  }

  /// Of a link, a bookmark or an action.
  void follow_places(const Dictionary& from) {
    if (places_.empty()) return;
    const Object* kind = from.get("S");
    const pdf::DictEntry* place = from.find(kind && kind->is_name("GoTo") ? "D" : "Dest");
    if (!place) return;
    const std::string* text = place->value.string();
    const std::string* name = text ? text : place->value.name();
    const auto renamed = name ? places_.find(*name) : places_.end();
    if (renamed != places_.end())
      pdf::edit::push_edit(
          edits_, place->value_span(),
          text ? written(ObjectText().string(renamed->second)) : "/" + renamed->second);
  }

  /// Encrypted where the document is.
  std::string written(const ObjectText& text) const {
    return text.render(reader_.security(), object_);
  }

  const Reader& reader_;
  const Words &everywhere_, &spoken_, &labels_;
  const Renamed& places_;
  Reference object_;
  std::vector<pdf::edit::ByteEdit> edits_;
  int renamed_ = 0;
};

/// Fields and notes may keep what they say in a stream.
void forget_long_text(engine::ObjectEdits& objects, const pdf::FetchedObject& stream,
                      const Words& words) {
  const auto data = objects.reader().decode_stream(stream);
  if (!data) return;
  std::string text(data->data.view());
  const bool is_wide = text.starts_with("\xfe\xff");
  if (is_wide) text = pdf::decode_text_string(text);
  if (!words.take_out_of(text)) return;
  objects.update().add_stream(
      stream.id, "", pdf::SourceBytes::own(is_wide ? pdf::text_string(text) : std::move(text)));
}

}  // namespace

std::set<Reference> elements_of(const Reader& reader, Reference page,
                                const std::set<int64_t>& marked_content) {
  std::set<Reference> elements;
  auto catalog = reader.catalog();
  auto holder = reader.get_object(page);
  if (marked_content.empty() || !catalog || !holder || !holder->dictionary()) return elements;
  auto root = reader.resolve_dictionary(reader.resolve(*catalog->dictionary(), "StructTreeRoot"));
  auto number = reader.resolve(*holder->dictionary(), "StructParents").integer();
  if (!root || !number) return elements;
  const Object tree = reader.resolve(*root, "ParentTree");
  for (const auto& [key, value] : pdf::leaf_entries(reader, tree, "Nums")) {
    if (key.integer() != number) continue;
    const Object list = reader.resolve(value);
    if (!list.array()) continue;
    for (int64_t id : marked_content) {
      if (id < 0 || static_cast<size_t>(id) >= list.array()->size()) continue;
      const Object* parent = &(*list.array())[static_cast<size_t>(id)].value;
      Object above;
      while (parent && parent->reference() && elements.insert(*parent->reference()).second) {
        auto element = reader.resolve_dictionary(*parent);
        const Object* next = element ? element->get("P") : nullptr;
        if (!next) break;
        above = *next;
        parent = &above;
      }
    }
  }
  return elements;
}

void forget_texts(engine::ObjectEdits& objects, const Words& everywhere, const Words& spoken,
                  const Words& labels, const std::set<Reference>& elements, const Renamed& places) {
  if (everywhere.empty() && elements.empty()) return;
  const Reader& reader = objects.reader();
  auto info = reader.trailer().get("Info");
  Forgetter forgetter(reader, everywhere, spoken, labels, places);
  std::map<Reference, std::string> outside;
  if (!everywhere.empty())
    for (Reference id : reader.live_object_ids())
      if (auto object = reader.get_object(id); object && !object->is_stream)
        collect_outside(object->value, {}, outside);
  auto forget = [&](Reference id) {
    if (info && info->reference() && *info->reference() == id) return;
    auto object = reader.get_object(id);
    if (!object || objects.update().written_objects().contains(id)) return;
    auto key = outside.find(id);
    if (object->is_stream) {
      constexpr std::string_view long_texts[] = {"V", "DV", "RV", "RC"};
      if (key != outside.end() &&
          std::ranges::find(long_texts, key->second) != std::end(long_texts))
        forget_long_text(objects, *object, everywhere);
      return;
    }
    auto edits = forgetter.edits_for(*object, key == outside.end() ? "" : key->second,
                                     elements.contains(id));
    if (!edits.empty()) (void)objects.update().write_edited(*object, std::move(edits));
  };
  if (everywhere.empty())
    std::ranges::for_each(elements, forget);
  else
    std::ranges::for_each(reader.live_object_ids(), forget);
}

}  // namespace pdf_editor::redact
