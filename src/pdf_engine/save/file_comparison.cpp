/*
 * Expresses the difference between two renditions of a document as an incremental update of the
 * old one, provided every difference is of a permitted kind. The candidate objects are compared by
 * id; equal ones are skipped, and changed ones must pass both the allowance, collected from the
 * new file, and the field locks. Those that pass are copied in the old file's encryption, and the
 * first one that fails ends the attempt without a result. Comparison goes by meaning rather than
 * bytes, so another order of keys or another compression is no change. A separate check tells
 * whether bookmarks or annotations of the old file are gone.
 */
#include "pdf_engine/save/file_comparison.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <unordered_set>

#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/save/usage_rights.h"

namespace pdf_editor::save {

using namespace pdf;

bool values_match(const Object& a, const Object& b) {
  auto x = a.number(), y = b.number();
  // Comes before the check of kinds, so that numbers stored in different ways can match. The
  // tolerance is a ten-thousandth of the first number, but never less than 0.0001: 0 matches
  // 0.00005, and 1000 matches 1000.05 but not 1000.2.
  if (x && y) return std::abs(*x - *y) <= std::max(std::abs(*x), 1.0) * 0.0001;
  if (a.value().index() != b.value().index()) return false;
  // Names are decoded first, because PDF can write the same character plainly or as a # escape.
  if (a.name()) return decode_name(*a.name()) == decode_name(*b.name());
  if (a.dictionary()) return dictionaries_match(*a.dictionary(), *b.dictionary());
  if (a.array())
    return std::ranges::equal(*a.array(), *b.array(), [](const Spanned& i, const Spanned& j) {
      return values_match(i.value, j.value);
    });
  return values_equal(a, b);
}

bool dictionaries_match(const Dictionary& a, const Dictionary& b,
                        const std::vector<std::string_view>& ignored) {
  // Sorts entries by decoded key, so their order does not matter. An entry that is null counts as
  // absent, as PDF has it, and of a repeated key the first one is kept. The map points into the
  // dictionary, which has to outlive it.
  auto normalised = [&](const Dictionary& dictionary) {
    std::map<std::string, const Object*> entries;
    for (const DictEntry& entry : dictionary.entries) {
      std::string key = decode_name(entry.key);
      if (!entry.value.is_null() && std::ranges::find(ignored, key) == ignored.end())
        entries.emplace(std::move(key), &entry.value);
    }
    return entries;
  };
  return std::ranges::equal(normalised(a), normalised(b), [](const auto& x, const auto& y) {
    return x.first == y.first && values_match(*x.second, *y.second);
  });
}

namespace {

using References = std::unordered_set<Reference>;

/// The outline's root and all its items.
References bookmarks_of(const Reader& reader) {
  References found;
  auto catalog = reader.catalog();
  const Object* root =
      catalog && catalog->dictionary() ? catalog->dictionary()->get("Outlines") : nullptr;
  // A list of open items instead of recursion, so a long chain of Next entries does not deepen the
  // call stack.
  std::vector<Reference> open;
  if (root && root->reference()) open.push_back(*root->reference());
  while (!open.empty()) {
    const Reference id = open.back();
    open.pop_back();
    // An item seen before gives an error here and is skipped, which ends outlines that loop.
    auto item = found.insert(id).second ? reader.get_object(id) : Err(ReadError());
    if (!item || !item->dictionary()) continue;
    for (const char* key : {"First", "Next"})
      if (const Object* next = item->dictionary()->get(key); next && next->reference())
        open.push_back(*next->reference());
  }
  return found;
}

/// Which objects of the new file may differ from the old one's.
class ChangeAllowance {
 public:
  // Gives nothing when the page tree or the catalog cannot be read, because the kinds of objects
  // could not be told apart then.
  static std::optional<ChangeAllowance> collect(const Reader& reader, Allowed allowed) {
    ChangeAllowance allowance;
    allowance.allowed_ = allowed;
    auto tree = read_page_tree(reader);
    auto catalog = reader.catalog();
    if (!tree || !catalog || !catalog->dictionary()) return std::nullopt;
    allowance.catalog_ = catalog->id;
    for (const PageEntry& page : tree->pages) {
      allowance.pages_.insert(page.page);
      auto object = reader.get_object(page.page);
      if (object && object->dictionary()) allowance.add_annotations(reader, *object->dictionary());
    }
    if (const Object* value = catalog->dictionary()->get("AcroForm"))
      allowance.add_form(reader, *value);
    // For other permissions these sets stay empty, so a changed page tree node or bookmark is
    // refused by permits.
    if (allowed == Allowed::Pages) {
      allowance.nodes_.insert(tree->nodes.begin(), tree->nodes.end());
      allowance.bookmarks_ = bookmarks_of(reader);
    }
    return allowance;
  }

  bool permits(Reference id, const Object& before, const Object& after) const {
    // Objects in these two sets may change completely, whatever they hold. All others are compared
    // entry by entry, apart from the entries named free.
    if (annotation_objects_.contains(id)) return true;
    if (bookmarks_.contains(id)) return true;
    if (!before.dictionary() || !after.dictionary()) return false;
    std::vector<std::string_view> free;  // entries that may change
    const bool whole_pages = allowed_ == Allowed::Pages;
    if (pages_.contains(id)) {
      free = {"Annots"};
      if (whole_pages) free.insert(free.end(), {"Rotate", "CropBox", "Parent"});
    } else if (nodes_.contains(id)) {
      free = {"Kids", "Count", "Parent"};
    } else if (id == catalog_) {
      free = {"AcroForm"};
      if (whole_pages) free.insert(free.end(), {"Outlines", "PageLabels"});
    } else {
      // An object that is no page, node, catalog, annotation part or bookmark must not change at
      // all.
      return false;
    }
    // A page that moves takes along what it had from the nodes above it.
    if (whole_pages && id != catalog_)
      for (std::string_view key : {"MediaBox", "CropBox", "Resources", "Rotate"})
        if (!before.dictionary()->find(key)) free.push_back(key);
    // With whole pages allowed, a page that had no Resources of its own may gain them, but one
    // that had them must keep them equal.
    return dictionaries_match(*before.dictionary(), *after.dictionary(), free);
  }

 private:
  void add(const Object& value) {
    // A value written directly has no id; it is compared as part of the object that holds it.
    if (value.reference()) annotation_objects_.insert(*value.reference());
  }
  const Object* add(const Dictionary& dictionary, std::string_view key) {
    const Object* value = dictionary.get(key);
    if (value) add(*value);
    return value;
  }

  void add_annotations(const Reader& reader, const Dictionary& page) {
    // An Annots list that is an object of its own becomes free as a whole here. One inside the
    // page is covered by the free Annots entry of the page.
    const Object* value = add(page, "Annots");
    Object list = value ? reader.resolve(*value) : Object();
    if (!list.array()) return;
    for (const Spanned& element : *list.array()) {
      add(element.value);
      auto annotation = reader.resolve_dictionary(element.value);
      if (!annotation) continue;
      add(*annotation, "Popup");
      const Object* appearance = add(*annotation, "AP");
      auto looks = appearance ? reader.resolve_dictionary(*appearance) : std::nullopt;
      if (!looks) continue;
      // Each entry of AP is either one appearance or a dictionary of appearances by state, as
      // check boxes have, so both levels are noted.
      for (const DictEntry& look : looks->entries) {
        add(look.value);
        if (const Dictionary* states = look.value.dictionary())
          for (const DictEntry& state : states->entries) add(state.value);
      }
    }
  }

  void add_form(const Reader& reader, const Object& value) {
    add(value);
    auto form = reader.resolve_dictionary(value);
    if (!form) return;
    const Object* resources = add(*form, "DR");
    if (auto entries = resources ? reader.resolve_dictionary(*resources) : std::nullopt)
      add(*entries, "Font");
    if (const Object* fields = add(*form, "Fields")) add_fields(reader, *fields, 0);
  }

  void add_fields(const Reader& reader, const Object& list, int depth) {
    constexpr int deepest = 64;
    auto fields = references_of(reader, list);
    if (!fields || depth > deepest) return;
    for (Reference id : *fields) {
      // Needs a set of its own: widgets are already among the annotation objects from the pages,
      // and testing that set would skip their kids.
      if (!fields_.insert(id).second) continue;
      annotation_objects_.insert(id);
      auto field = reader.get_object(id);
      if (field && field->dictionary())
        if (const Object* kids = add(*field->dictionary(), "Kids"))
          add_fields(reader, *kids, depth + 1);
    }
  }

  Allowed allowed_{};
  References pages_, nodes_, annotation_objects_, fields_, bookmarks_;
  Reference catalog_;
};

// Both objects have to be streams, since their dictionaries are used without a check. Data that
// cannot be read counts as different.
bool streams_match(const Reader& old_file, const FetchedObject& before, const Reader& new_file,
                   const FetchedObject& after) {
  auto old_data = old_file.raw_stream(before), new_data = new_file.raw_stream(after);
  if (!old_data || !new_data) return false;
  const Dictionary &x = *before.dictionary(), &y = *after.dictionary();
  // With equal stored bytes the filters still have to agree, because the same bytes mean something
  // else under another filter. Length may differ in how it is written.
  if (old_data->view() == new_data->view()) return dictionaries_match(x, y, {"Length"});
  // The stored bytes differ, so how they were packed is left aside and the unpacked data decides.
  // This catches a stream that was merely compressed anew.
  if (!dictionaries_match(x, y, {"Length", "Filter", "DecodeParms"})) return false;
  auto old_plain = old_file.stream_data(before), new_plain = new_file.stream_data(after);
  return old_plain && new_plain && old_plain->view() == new_plain->view();
}

bool touches_locked_field(const Reader& reader, const Object& before, const Object& after,
                          const FieldLocks& locks) {
  if (locks.rules.empty() || !before.dictionary() || !after.dictionary()) return false;
  const Object* subtype = after.dictionary()->get("Subtype");
  // A field kept apart from its widgets has no Subtype and goes on to the check.
  if (subtype && !subtype->is_name("Widget")) return false;  // a comment, which has no field
  auto same = [&](std::string_view key) {
    const Object *x = before.dictionary()->get(key), *y = after.dictionary()->get(key);
    // A missing entry stands as null, so one missing on both sides is the same, and one that was
    // added or removed is a change.
    return values_match(x ? *x : Object(), y ? *y : Object());
  };
  // Only the value and the look count here: a widget whose Rect alone changed does not touch a
  // lock.
  if (same("V") && same("AP") && same("AS")) return false;
  return locks.cover(full_field_name(reader, *after.dictionary()));
}

/// The new rendition of an object as it stands in the old file, encrypted as that one is.
bool take_over(const Reader& new_file, const FetchedObject& object,
               update::IncrementalUpdate& update) {
  // The security is that of the old file, which the update extends; strings and data written
  // without it would not be readable there.
  auto& security = update.reader().security();
  // The edits refer to places in the original source, so they are collected first and applied
  // together.
  std::vector<edit::ByteEdit> edits;
  if (security.is_encrypted())
    edit::replace_strings(
        object.value, object.span,
        [&](std::string_view text) { return security::encrypt_string(security, object.id, text); },
        edits);
  if (!object.is_stream) {
    update.write_object(object.id, edit::apply_edits(edits, object.source, object.span).value());
    return true;
  }
  auto data = new_file.raw_stream(object);
  if (!data) return false;
  // Encryption may change the size, so it has to come before the length is set below.
  if (security.is_encrypted())
    data = SourceBytes::own(security::encrypt_stream(security, object.id, *data));
  edit::set_stream_length(*object.dictionary(), data->size(), edits);
  ByteChain text(edit::apply_edits(edits, object.source, object.span).value() + "\nstream\n");
  text.append(*data);
  text.append("\nendstream");
  update.write_object(object.id, std::move(text));
  return true;
}

// Object streams and cross-reference streams hold the layout of a file rather than its content,
// and are written anew by each program that saves.
bool is_structure(const FetchedObject& object) {
  const Object* type = object.is_stream ? object.dictionary()->get("Type") : nullptr;
  return type && (type->is_name("ObjStm") || type->is_name("XRef"));
}

}  // namespace

bool has_deletions(const Reader& old_file, const Reader& new_file) {
  auto annotations = [](const Reader& reader, Reference page) {
    auto object = reader.get_object(page);
    const Object* list =
        object && object->dictionary() ? object->dictionary()->get("Annots") : nullptr;
    // A list that is missing or cannot be read counts as empty.
    return (list ? references_of(reader, *list) : std::nullopt).value_or(std::vector<Reference>());
  };
  const auto lacks = [](const References& now, const auto& before) {
    // Only what is gone counts; additions and a new order do not.
    return std::ranges::any_of(before, [&](Reference id) { return !now.contains(id); });
  };
  if (lacks(bookmarks_of(new_file), bookmarks_of(old_file))) return true;
  auto pages = page_ids(old_file);
  return pages && std::ranges::any_of(*pages, [&](Reference page) {
           const auto before = annotations(old_file, page);
           // Without old annotations nothing can be missing, so the new file need not be read. A
           // page that is gone counts only through the annotations it had.
           if (before.empty()) return false;
           const auto now = annotations(new_file, page);
           // Equal lists are the usual case and are settled before a set is built.
           return now != before && lacks(References(now.begin(), now.end()), before);
         });
}

std::optional<ByteChain> resave_by_comparison(const Reader& old_file, const Reader& new_file,
                                              Allowed allowed, const FieldLocks& locks,
                                              const std::vector<Reference>& candidates) {
  const Object *old_root = old_file.trailer().get("Root"),
               *new_root = new_file.trailer().get("Root");
  // Objects are matched by id, which makes sense only when both files number them alike. Different
  // catalog references show that they do not.
  if (!old_root || !new_root || !values_match(*old_root, *new_root)) return std::nullopt;
  auto allowance = ChangeAllowance::collect(new_file, allowed);
  auto update = update::IncrementalUpdate::open(old_file);
  if (!allowance || !update) return std::nullopt;

  // Only the candidates are compared, so the caller has to name every object that may have
  // changed.
  for (Reference id : candidates) {
    auto after = new_file.get_object(id);
    if (!after) return std::nullopt;
    // The objects packed inside are compared under their own ids, so the container itself is not
    // carried over.
    if (is_structure(*after)) continue;
    // An id the old file lacks has nothing to be compared with and goes straight to being taken
    // over.
    if (auto before = old_file.get_object(id)) {
      if (is_structure(*before)) return std::nullopt;  // other objects may be inside
      // A stream and a plain object under the same id are never the same.
      bool same = before->is_stream || after->is_stream
                      ? before->is_stream && after->is_stream &&
                            streams_match(old_file, *before, new_file, *after)
                      : values_match(before->value, after->value);
      if (same) continue;
      // Both checks are needed: the allowance lets every form field change, and only the locks
      // hold back those a signature covers.
      if (!allowance->permits(id, before->value, after->value) ||
          touches_locked_field(new_file, before->value, after->value, locks))
        return std::nullopt;
    }
    if (!take_over(new_file, *after, *update)) return std::nullopt;
  }
  ByteChain unchanged;
  unchanged.append(old_file.data());
  // Without changes the old bytes are returned exactly, with no empty update behind them.
  if (update->empty()) return unchanged;
  // The change breaks them; where there are signatures, nothing but the change may differ.
  if (allowed == Allowed::Pages) remove_usage_rights(*update);
  auto result = std::move(*update).finish();
  if (!result) return std::nullopt;
  return std::move(result->bytes);
}

}  // namespace pdf_editor::save
