/*
 * Removes from a form the fields whose widgets went with removed pages. It sorts the annotations
 * of all pages into those that go and those that stay, notes the fields above the staying ones,
 * and then judges the field tree from the top down. Verdicts are remembered and shared between the
 * field list and the calculation order. Nothing is written to the update until the whole field
 * list has been judged, so giving up leaves the form untouched.
 */
#include "pdf_engine/save/field_pruning.h"

#include <algorithm>
#include <map>
#include <set>

#include "pdf_engine/pdf/write.h"

namespace pdf_editor::save {

using namespace pdf;
using pdf::update::IncrementalUpdate;

namespace {

using References = std::vector<Reference>;

std::vector<std::string> texts_of(const References& references) {
  std::vector<std::string> texts;
  for (Reference id : references) texts.push_back(write::write_reference(id));
  return texts;
}

/// Goes through the fields of a form and decides which still have a place.
class FieldPruner {
 public:
  FieldPruner(const Reader& reader, std::set<Reference> removed, const std::set<Reference>& kept)
      : reader_(reader), removed_(std::move(removed)) {
    // Has to be done before any judging, which relies on the needed fields and missing children
    // noted here.
    for (Reference widget : kept) climb(widget);
  }

  /// Those of `fields` that stay. False when the form is too deep or cannot be read.
  bool judge(const References& fields, int depth, References& staying) {
    for (Reference field : fields) {
      auto verdict = judge(field, depth);
      if (verdict == Verdict::GiveUp) return false;
      // The order of the list is kept, so callers can compare the result with the original to see
      // whether anything changed.
      if (verdict == Verdict::Keep) staying.push_back(field);
    }
    return true;
  }

  const std::map<Reference, References>& new_kids() const { return new_kids_; }
  const References& dropped() const { return dropped_; }

 private:
  // GiveUp travels up through every level and ends the judging of the whole list; Drop concerns
  // one field only.
  enum class Verdict { Keep, Drop, GiveUp };

  /// Notes the fields above a widget that stays, and children that their parents do not list.
  void climb(Reference child) {
    constexpr int highest = 64;
    for (int level = 0; level < highest; ++level) {
      auto object = reader_.get_object(child);
      const Object* parent =
          object && object->dictionary() ? object->dictionary()->get("Parent") : nullptr;
      if (!parent || !parent->reference()) return;
      auto above = reader_.get_object(*parent->reference());
      if (!above || !above->dictionary()) return;
      References kids;
      if (const Object* list = above->dictionary()->get("Kids"))
        kids = references_of(reader_, *list).value_or(References{});
      // Noted before the check for a known parent below, so that a second unlisted child of the
      // same parent is noted too.
      References& missing = missing_kids_[above->id];
      if (std::ranges::find(kids, child) == kids.end() &&
          std::ranges::find(missing, child) == missing.end())
        missing.push_back(child);
      // A parent met before has had its own ancestors climbed already. This also ends chains that
      // loop.
      if (!needed_.insert(above->id).second) return;
      child = above->id;
    }
  }

  Verdict judge(Reference field, int depth) {
    constexpr size_t most_fields = 1'000'000;
    constexpr int deepest = 64;
    // The calculation order names fields that the field list has usually judged already; they get
    // the same verdict, and none is dropped twice.
    if (auto known = verdicts_.find(field); known != verdicts_.end()) return known->second;
    if (depth > deepest || verdicts_.size() > most_fields) return Verdict::GiveUp;
    // A field that contains itself is met again before it is judged.
    verdicts_[field] = Verdict::Keep;
    Verdict verdict = judge_new(field, depth);
    verdicts_[field] = verdict;
    if (verdict == Verdict::Drop) dropped_.push_back(field);
    return verdict;
  }

  Verdict judge_new(Reference field, int depth) {
    // Comes first, so a widget that goes is dropped without its object being read.
    if (removed_.contains(field)) return Verdict::Drop;
    auto object = reader_.get_object(field);
    if (!object || !object->dictionary()) return Verdict::GiveUp;
    References kids, staying;
    if (const Object* list = object->dictionary()->get("Kids")) {
      auto references = references_of(reader_, *list);
      if (!references) return Verdict::GiveUp;
      kids = std::move(*references);
    }
    if (!judge(kids, depth + 1, staying)) return Verdict::GiveUp;
    // Children noted by the climb belong to widgets that stay, so they are added without being
    // judged.
    for (Reference missing : missing_kids_[field]) staying.push_back(missing);
    // Also true for a field without kids, where both lists are empty: it stays. With kids A and B
    // and only A removed, staying is B alone and a new list is noted; with both removed it is
    // empty.
    if (staying == kids) return Verdict::Keep;
    // A field that lost all its kids goes too, unless a widget that stays was found below it.
    if (staying.empty()) return needed_.contains(field) ? Verdict::Keep : Verdict::Drop;
    new_kids_[field] = std::move(staying);
    return Verdict::Keep;
  }

  const Reader& reader_;
  std::set<Reference> removed_, needed_;
  std::map<Reference, References> missing_kids_, new_kids_;
  std::map<Reference, Verdict> verdicts_;
  References dropped_;
};

/// Whether one of the fields, or of those below them, is there to be signed.
bool has_signature_field(const Reader& reader, const References& fields,
                         std::set<Reference>& seen) {
  // The caller puts the dropped fields into seen, so they do not count. The type alone decides, so
  // a signature field that is not yet signed counts as well.
  return std::ranges::any_of(fields, [&](Reference id) {
    if (!seen.insert(id).second) return false;
    const auto field = reader.get_object(id);
    if (!field || !field->dictionary()) return false;
    if (reader.resolve(*field->dictionary(), "FT").is_name("Sig")) return true;
    const Object* kids = field->dictionary()->get("Kids");
    return kids &&
           has_signature_field(reader, references_of(reader, *kids).value_or(References{}), seen);
  });
}

}  // namespace

void prune_removed_page_fields(const Reader& reader, const PageTree& tree,
                               const std::vector<bool>& kept, IncrementalUpdate& update) {
  auto catalog = reader.catalog();
  if (!catalog || !catalog->dictionary()) return;
  const Object* form_value = catalog->dictionary()->get("AcroForm");
  if (!form_value) return;
  auto form = reader.resolve_dictionary(*form_value);
  if (!form || !form->get("Fields")) return;

  std::set<Reference> removed, staying;
  for (size_t i = 0; i < tree.pages.size(); ++i) {
    auto page = reader.get_object(tree.pages[i].page);
    if (!page || !page->dictionary()) return;
    const Object* annotations = page->dictionary()->get("Annots");
    if (!annotations) continue;
    auto references = references_of(reader, *annotations);
    if (references) (kept[i] ? staying : removed).insert(references->begin(), references->end());
  }
  // An annotation listed on both a removed and a kept page stays. Other annotations in these sets
  // do no harm: only objects reached through the form are judged.
  for (Reference id : staying) removed.erase(id);
  if (removed.empty()) return;

  FieldPruner pruner(reader, std::move(removed), staying);
  auto fields = references_of(reader, *form->get("Fields"));
  References left;
  // Up to here the update has not been touched, so returning leaves the form as it was.
  if (!fields || !pruner.judge(*fields, 0, left)) return;

  // The form is an object of its own, or a part of the catalog.
  Reference owner = form_value->reference() ? *form_value->reference() : catalog->id;
  // Gives the path from the owner: "Fields" when the form is its own object, "AcroForm" then
  // "Fields" when it lies in the catalog.
  auto path = [&](std::string key) {
    return form_value->reference() ? edit::KeyPath{std::move(key)}
                                   : edit::KeyPath{"AcroForm", std::move(key)};
  };
  for (const auto& [field, kids] : pruner.new_kids())
    update.set_array(field, {"Kids"}, texts_of(kids));
  if (left != *fields) update.set_array(owner, path("Fields"), texts_of(left));
  if (const Object* order = form->get("CO")) {
    References calculated = references_of(reader, *order).value_or(References{}), still;
    if (pruner.judge(calculated, 0, still) && still.size() < calculated.size())
      update.set_array(owner, path("CO"), texts_of(still));
  }
  // Built after the calculation order, since judging that may have dropped further fields.
  std::set<Reference> gone(pruner.dropped().begin(), pruner.dropped().end());
  if (form->get("SigFlags") && !has_signature_field(reader, left, gone))
    update.remove_value(owner, path("SigFlags"));
  // References to these objects that remain elsewhere then lead to null, which PDF treats as a
  // missing value.
  for (Reference field : pruner.dropped()) update.write_object(field, std::string("null"));
}

}  // namespace pdf_editor::save
