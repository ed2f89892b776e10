/*
 * Gathers what the signatures of a document forbid to change and tells whether a field, by its
 * full name, falls under that. Reading starts with the certification the catalog points to and
 * goes on through the form's field tree; both ways end in the same step, which goes through a
 * signature's references. All findings go into one shared FieldLocks: rules are only added and the
 * permitted level is only lowered, so reading more can only make the result stricter. The names
 * compared later are the ones joined with points from a field and its parents.
 */
#include "pdf_engine/save/field_locks.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/text_string.h"

namespace pdf_editor::save {

using namespace pdf;

namespace {

// Bounds the walk down through Kids and also the climb up through Parent, where it is what ends a
// chain of parents that loops.
constexpr int deepest = 64;

/// What a /Lock or the /TransformParams of a FieldMDP says.
FieldLocks::Rule rule_of(const Reader& reader, const Dictionary& lock) {
  using enum FieldLocks::Rule::Covers;
  // A fresh rule covers All, so a missing or unknown Action locks every field. With Include and no
  // readable names the rule covers nothing, with Exclude and none it covers everything.
  FieldLocks::Rule rule;
  Object action = reader.resolve(lock, "Action");
  if (action.is_name("Include")) rule.covers = Listed;
  if (action.is_name("Exclude")) rule.covers = AllButListed;
  Object names = reader.resolve(lock, "Fields");
  if (const auto* list = names.array())
    for (const Spanned& name : *list)
      if (Object text = reader.resolve(name.value); text.string())
        rule.names.push_back(decode_text_string(*text.string()));
  return rule;
}

// Walks certification and fields and writes into the caller's FieldLocks, which has to outlive it.
class LockReader {
 public:
  LockReader(const Reader& reader, FieldLocks& locks) : reader_(reader), locks_(locks) {}

  void visit_fields(const Object& list, int depth) {
    auto fields = references_of(reader_, list);
    if (!fields || depth > deepest) return;
    for (Reference id : *fields) {
      // A field listed twice, or among its own descendants, is handled once.
      if (!visited_.insert(id).second) continue;
      auto field = reader_.get_object(id);
      if (!field || !field->dictionary()) continue;
      visit_signature(*field->dictionary());
      if (const Object* kids = field->dictionary()->get("Kids")) visit_fields(*kids, depth + 1);
    }
  }

  /// A certified document may forbid every change.
  void visit_certification(const Dictionary& catalog) {
    const Object* permissions = catalog.get("Perms");
    auto entries = permissions ? reader_.resolve_dictionary(*permissions) : std::nullopt;
    const Object* signature = entries ? entries->get("DocMDP") : nullptr;
    if (signature) visit_references(*signature);
  }

 private:
  void visit_signature(const Dictionary& field) {
    const Object* value = field.get("V");
    // A Lock counts only once its field is signed; until then it is passed over.
    if (!value || !is_signed(*value)) return;
    const Object* lock = field.get("Lock");
    if (auto entries = lock ? reader_.resolve_dictionary(*lock) : std::nullopt)
      locks_.rules.push_back(rule_of(reader_, *entries));
  }

  /// Fields may share a signature, which is long: it is read once.
  bool is_signed(const Object& value) {
    const Reference* id = value.reference();
    if (id)
      if (const auto known = signatures_.find(*id); known != signatures_.end())
        return known->second;
    // Any value that resolves to a dictionary counts as signed; its contents are not looked at
    // here.
    const bool is_signed = reader_.resolve_dictionary(value).has_value();
    if (is_signed) visit_references(value);
    // Only a value with an id can be remembered. One written directly into the field belongs to
    // that field alone.
    if (id) signatures_[*id] = is_signed;
    return is_signed;
  }

  void visit_references(const Object& signature) {
    auto dictionary = reader_.resolve_dictionary(signature);
    Object references = dictionary ? reader_.resolve(*dictionary, "Reference") : Object();
    if (!references.array()) return;
    for (const Spanned& element : *references.array()) {
      auto reference = reader_.resolve_dictionary(element.value);
      const Object* value = reference ? reference->get("TransformParams") : nullptr;
      auto parameters = value ? reader_.resolve_dictionary(*value) : std::nullopt;
      if (!parameters) continue;
      Object method = reader_.resolve(*reference, "TransformMethod");
      if (method.is_name("FieldMDP")) locks_.rules.push_back(rule_of(reader_, *parameters));
      if (!method.is_name("DocMDP")) continue;
      using enum FieldLocks::Certified;
      // A missing P counts as 2. The minimum keeps the strictest level: after a 2 gave Fields, a 3
      // would give Comments and changes nothing.
      const int64_t level = reader_.resolve(*parameters, "P").integer().value_or(2);
      locks_.changes = std::min(locks_.changes, level <= 1   ? Nothing
                                                : level == 2 ? Fields
                                                             : Comments);
      // The empty rule covers All, so from here on cover says yes to every name.
      if (level <= 1) locks_.rules.push_back({});
    }
  }

  const Reader& reader_;
  FieldLocks& locks_;
  std::unordered_set<Reference> visited_;
  std::unordered_map<Reference, bool> signatures_;
};

}  // namespace

FieldLocks FieldLocks::read(const Reader& reader) {
  FieldLocks locks;
  auto catalog = reader.catalog();
  if (!catalog || !catalog->dictionary()) return locks;
  LockReader walk(reader, locks);
  walk.visit_certification(*catalog->dictionary());
  const Object* value = catalog->dictionary()->get("AcroForm");
  auto form = value ? reader.resolve_dictionary(*value) : std::nullopt;
  if (const Object* fields = form ? form->get("Fields") : nullptr) walk.visit_fields(*fields, 0);
  return locks;
}

bool FieldLocks::cover(std::string_view full_name) const {
  return std::ranges::any_of(rules, [&](const Rule& rule) {
    bool listed = std::ranges::any_of(rule.names, [&](const std::string& name) {
      // The rest after the name has to begin with a point: "address" covers "address" and
      // "address.city" but not "address2".
      return full_name == name ||
             (full_name.starts_with(name) && full_name.substr(name.size()).starts_with('.'));
    });
    // Listed wants listed to be true, AllButListed wants it false, so one comparison serves both.
    // One matching rule is enough, and no rules cover nothing.
    return rule.covers == Rule::Covers::All || listed == (rule.covers == Rule::Covers::Listed);
  });
}

std::string full_field_name(const Reader& reader, const Dictionary& field) {
  std::string name;
  std::optional<Dictionary> level = field;
  for (int depth = 0; level && depth <= deepest; ++depth) {
    Object part = reader.resolve(*level, "T");
    // Goes upwards, so each part is put in front: "city", then "address.city". A level without T
    // adds neither a part nor a point.
    if (part.string()) name = decode_text_string(*part.string()) + (name.empty() ? "" : ".") + name;
    const Object* parent = level->get("Parent");
    level = parent ? reader.resolve_dictionary(*parent) : std::nullopt;
  }
  return name;
}

}  // namespace pdf_editor::save
