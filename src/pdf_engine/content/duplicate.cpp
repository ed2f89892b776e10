#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "pdf_engine/content/pages.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content {

using namespace engine;
using pdf::FetchedObject;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
using pdf::update::IncrementalUpdate;

namespace {

/// Copies pages inside one file. A copy shares content, pictures and fonts with its original;
/// links, comments and field widgets are its own.
class PageCopies {
 public:
  explicit PageCopies(ObjectEdits& objects)
      : reader_(objects.reader()), root_(objects.page_root()), update_(objects.update()) {}

  std::optional<Reference> add(Reference page) {
    auto original = reader_.get_object(page);
    if (!original || !original->dictionary()) return std::nullopt;
    Reference copy = update_.new_object();
    write_copy(*original, copy);
    place_below_root(reader_, page, copy, root_, update_);
    // The structure tree and article threads know the original alone.
    update_.remove_value(copy, {"StructParents"});
    update_.remove_value(copy, {"B"});
    if (const Object* annotations = original->dictionary()->get("Annots"))
      copy_annotations(*original, *annotations, copy);
    return copy;
  }

  /// Adds the widgets of the copies to the form.
  void join_form() {
    for (const auto& [field, widgets] : new_kids_) append(field, {"Kids"}, widgets);
    auto catalog = reader_.catalog();
    const Object* value = catalog ? catalog->dictionary()->get("AcroForm") : nullptr;
    auto form = value ? reader_.resolve_dictionary(*value) : std::nullopt;
    const Object* fields = form ? form->get("Fields") : nullptr;
    if (!fields) return;
    // A widget that its form does not know stays unknown in the copy.
    auto listed = references_of(reader_, *fields).value_or(std::vector<Reference>{});
    std::vector<std::string> joining;
    for (const auto& [original, copy] : new_fields_)
      if (std::ranges::find(listed, original) != listed.end())
        joining.push_back(pdf::write::write_reference(copy));
    if (joining.empty()) return;
    if (value->reference())
      append(*value->reference(), {"Fields"}, joining);
    else
      append(catalog->id, {"AcroForm", "Fields"}, joining);
  }

 private:
  void write_copy(const FetchedObject& original, Reference copy) {
    update_.write_object(copy, text_for(reader_, original, original.value, original.span, copy));
  }

  void copy_annotations(const FetchedObject& page, const Object& value, Reference page_copy) {
    // The array is a part of the page or an object of its own.
    std::optional<FetchedObject> list;
    if (value.reference()) {
      auto object = reader_.get_object(*value.reference());
      if (!object) return;
      list = std::move(*object);
    }
    const auto* elements = (list ? list->value : value).array();
    if (!elements) return;

    std::map<Reference, Reference> copies;
    std::vector<std::string> items;
    for (const auto& element : *elements) {
      if (!element.value.reference()) {
        items.push_back(
            text_for(reader_, list ? *list : page, element.value, element.span, page_copy));
        continue;
      }
      auto original = reader_.get_object(*element.value.reference());
      if (!original || !original->dictionary()) continue;
      Reference copy = update_.new_object();
      copies[original->id] = copy;
      write_copy(*original, copy);
      update_.set_value(copy, {"P"}, pdf::write::write_reference(page_copy));
      update_.remove_value(copy, {"StructParent"});
      const Object* subtype = original->dictionary()->get("Subtype");
      if (subtype && subtype->is_name("Widget")) note_widget(*original, copy);
      items.push_back(pdf::write::write_reference(copy));
    }
    // Notes, their windows and the answers to them refer to each other.
    for (auto [original, copy] : copies) {
      auto object = reader_.get_object(original);
      for (const char* key : {"Popup", "IRT", "Parent"}) {
        const Object* other = object->dictionary()->get(key);
        auto found = other && other->reference() ? copies.find(*other->reference()) : copies.end();
        if (found != copies.end())
          update_.set_value(copy, {key}, pdf::write::write_reference(found->second));
      }
    }
    update_.set_array(page_copy, {"Annots"}, items);
  }

  void note_widget(const FetchedObject& widget, Reference copy) {
    const Object* parent = widget.dictionary()->get("Parent");
    if (parent && parent->reference())
      new_kids_[*parent->reference()].push_back(pdf::write::write_reference(copy));
    else if (widget.dictionary()->get("T") || widget.dictionary()->get("FT"))
      new_fields_.emplace_back(widget.id, copy);
  }

  /// Adds references at the end of an array, which may be an object of its own.
  void append(Reference owner, const pdf::edit::KeyPath& path,
              const std::vector<std::string>& references) {
    auto object = reader_.get_object(owner);
    if (!object) return;
    Object value = object->value;
    for (const auto& key : path) {
      auto dictionary = reader_.resolve_dictionary(value);
      const Object* next = dictionary ? dictionary->get(key) : nullptr;
      value = next ? *next : Object();
    }
    std::vector<std::string> items;
    for (Reference id : references_of(reader_, value).value_or(std::vector<Reference>{}))
      items.push_back(pdf::write::write_reference(id));
    items.insert(items.end(), references.begin(), references.end());
    update_.set_array(owner, path, items);
  }

  const Reader& reader_;
  Reference root_;
  IncrementalUpdate& update_;
  std::vector<std::pair<Reference, Reference>> new_fields_;  // the widget and its copy
  std::map<Reference, std::vector<std::string>> new_kids_;
};

}  // namespace

Result<uint32_t, EngineError> copy_pages(EngineDocument& document,
                                         const std::vector<uint32_t>& originals) {
  const uint32_t first = document.pdf.page_count();
  auto objects = TRY(ObjectEdits::begin(document));
  PageCopies copies(*objects);
  for (uint32_t number : originals) {
    auto copy = number < first ? copies.add(objects->pages()[number].page) : std::nullopt;
    if (!copy) return Err(EngineError::failed("the page could not be copied"));
    document.origin_of[objects->add_page(*copy)] = number;
  }
  copies.join_form();
  TRY(std::move(*objects).commit(document));
  return first;
}

EditResult DuplicatePages::apply(EngineState& state, EngineDocument& document) const {
  auto positions = TRY(page_positions(document.pages, this->pages));
  const auto& pages = *document.pages;
  std::vector<uint32_t> originals;
  for (uint32_t position : positions) originals.push_back(pages[position].engine_page);
  uint32_t copy = TRY(copy_pages(document, originals));

  Edited edited;
  auto next = positions.begin();
  for (uint32_t i = 0; i < pages.size(); ++i) {
    edited.pages.push_back(pages[i]);
    if (next == positions.end() || *next != i) continue;
    edited.pages.push_back(state.new_page(document, copy++));
    ++next;
  }
  return with_right_numbers(state, document, std::move(edited));
}

}  // namespace pdf_editor::content
