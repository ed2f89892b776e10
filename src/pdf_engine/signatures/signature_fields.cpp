/*
 * Gathers the filled signature fields of a document, each with its full name, its value and the
 * page it shows on. The annotations of all pages are indexed first, because a field is matched to
 * its page through that index. The form's tree is walked next, then the indexed annotations that
 * the walk did not reach. Both passes share one set of visited references, which keeps a field
 * from being listed twice and stops cycles.
 */
#include "pdf_engine/signatures/signature_fields.h"

#include <unordered_map>
#include <unordered_set>

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::sign {

using namespace pdf;

namespace {

// Good for one collect(), which moves the result out and leaves the visited set filled.
class Collector {
 public:
  explicit Collector(const Reader& reader) : reader_(reader) {
    const auto pages = page_ids(reader);
    if (!pages) return;
    for (uint32_t i = 0; i < pages->size(); ++i) {
      const auto page = reader.get_object((*pages)[i]);
      const Object* annotations =
          page && page->dictionary() ? page->dictionary()->get("Annots") : nullptr;
      const auto widgets = annotations ? references_of(reader, *annotations) : std::nullopt;
      if (!widgets) continue;
      // The first page that lists a widget wins. A later mention fails to insert, so widgets_
      // holds no duplicates and keeps page order.
      for (const Reference widget : *widgets)
        if (page_of_.emplace(widget, i).second) widgets_.push_back(widget);
    }
  }

  std::vector<SignatureField> collect() {
    if (const auto catalog = reader_.catalog(); catalog && catalog->dictionary()) {
      const auto form =
          reader_.resolve_dictionary(reader_.resolve(*catalog->dictionary(), "AcroForm"));
      if (form) visit_all(reader_.resolve(*form, "Fields"), {}, {}, 0);
    }
    // These start with no inherited type or name, so an annotation counts only if it carries FT
    // itself. Others, such as links, drop out at the type check.
    for (const Reference widget : widgets_) visit(Object(widget), {}, {}, 0);
    return std::move(fields_);
  }

 private:
  // Bounds the recursion for kids written directly into their parent, which have no reference for
  // visited_ to catch.
  static constexpr int deepest = 32;
  static constexpr size_t most = 10'000;

  void visit_all(const Object& list, const std::string& type, const std::string& parent,
                 int depth) {
    if (const auto* elements = list.array())
      for (const Spanned& element : *elements) visit(element.value, type, parent, depth);
  }

  // Type and name are handed down the tree: a kid without FT takes its parent's type, and a part
  // "signature" below "contract" becomes "contract.signature". A node without a T keeps the
  // parent's name unchanged.
  void visit(const Object& node, std::string type, const std::string& parent, int depth) {
    if (depth > deepest || fields_.size() >= most) return;
    if (node.reference() && !visited_.insert(*node.reference()).second) return;
    const auto field = reader_.resolve_dictionary(node);
    if (!field) return;
    if (const Object own = reader_.resolve(*field, "FT"); own.name()) type = *own.name();
    std::string name = parent;
    if (const Object part = reader_.resolve(*field, "T"); part.string() && !part.string()->empty())
      name += (name.empty() ? "" : ".") + decode_text_string(*part.string());

    const Object kids = reader_.resolve(*field, "Kids");
    // A node whose kids are fields is only a branch: a V of its own is not reported. If the kids
    // are mere widgets, the node itself is the field.
    if (kids.array() && has_fields(*kids.array())) return visit_all(kids, type, name, depth + 1);
    const Object* value = field->get("V");
    if (type != "Sig" || !value || value->is_null()) return;
    // Taken out; one that is lost or unreadable is a broken signature.
    if (value->reference())
      if (const auto held = reader_.get_object(*value->reference()); held && held->value.is_null())
        return;
    fields_.push_back({name, *value, page_of(node, kids)});
  }

  /// Kids can also be the places on pages where one field is shown.
  bool has_fields(const std::vector<Spanned>& kids) const {
    for (const Spanned& kid : kids)
      if (const auto entries = reader_.resolve_dictionary(kid.value);
          entries && (entries->find("T") || entries->find("FT")))
        return true;
    return false;
  }

  // Marks the field's widgets as visited, so that the later pass over the pages does not take them
  // up again. The loop therefore runs to the end even once a page is found. The node comes before
  // its kids, and the first place with a known page decides: kids on pages 2 and 0 give 2.
  std::optional<uint32_t> page_of(const Object& node, const Object& kids) {
    std::vector<Reference> places;
    if (node.reference()) places.push_back(*node.reference());
    kids.collect_references(places);
    std::optional<uint32_t> page;
    for (const Reference place : places) {
      visited_.insert(place);
      if (const auto found = page_of_.find(place); !page && found != page_of_.end())
        page = found->second;
    }
    return page;
  }

  const Reader& reader_;
  std::unordered_map<Reference, uint32_t> page_of_;
  std::vector<Reference> widgets_;
  std::unordered_set<Reference> visited_;
  std::vector<SignatureField> fields_;
};

}  // namespace

std::vector<SignatureField> collect_signature_fields(const Reader& reader) {
  return Collector(reader).collect();
}

}  // namespace pdf_editor::sign
