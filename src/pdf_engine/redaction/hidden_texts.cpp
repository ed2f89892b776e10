/*
 * Takes words out of strings and stream data that lie in the objects of a document rather than in
 * what its pages draw. `elements_of` finds the structure elements that belong to given marked
 * content and drawings. Its result steers `forget_texts`, where a `Forgetter` turns one object at
 * a time into byte edits and `data_without` looks into the streams. `forget_properties` is a pass
 * of its own, which commits its changes itself, while `forget_texts` leaves that to its caller.
 * The spans of edits count in the source of the object they were collected from, so a mended
 * object has to serve both for collecting and for writing.
 */
#include "pdf_engine/redaction/hidden_texts.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "foundation/utf8.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/leaf_entries.h"
#include "pdf_engine/pdf/text_string.h"
#include "pdf_engine/redaction/hidden_streams.h"

namespace pdf_editor::redact {

using pdf::Dictionary;
using pdf::Object;
using pdf::ObjectText;
using pdf::Reader;
using pdf::Reference;

namespace {

// Outline items have no /Type, so two of their entries have to tell.
bool is_bookmark(const Dictionary& dictionary) {
  return dictionary.get("Title") && dictionary.get("Parent");
}
/// Its /Contents are no text.
bool is_signature(const Dictionary& dictionary) {
  return dictionary.get("ByteRange");
}

// Identifiers, dates, digests and settings say nothing to people. Scripts stay, as the question
// before a redaction tells.
constexpr std::string_view no_texts[] = {
    "ID",       "IDS",     "NM",         "Headers",      "Lang", "CreationDate",
    "ModDate",  "M",       "CheckSum",   "LastModified", "Cert", "Registry",
    "Ordering", "CharSet", "Panose",     "FontFamily",   "DA",   "DS",
    "JS",       "State",   "StateModel", "XFA",          "EF",  // told before, as scripts are
    "Names",    "Limits"};                                      // of trees, see file_names.h

// Compares whole keys. The empty key, which a value has when it is an object by itself, counts as
// text, so such a string is searched unless `others_in` has found it under one of the keys above.
bool is_text(std::string_view key) {
  return std::ranges::find(no_texts, key) == std::end(no_texts);
}

/// A list of colours: its last element has their bytes.
bool is_palette(const Object& value) {
  const auto* elements = value.array();
  return elements && !elements->empty() &&
         (elements->front().value.is_name("Indexed") || elements->front().value.is_name("I"));
}

/// Objects with strings that are no texts.
void collect_others(const Object& value, std::string_view key, std::set<Reference>& others,
                    int depth = 0) {
  if (depth > 50) return;
  if (const Reference* id = value.reference()) {
    // An object does not know what it is used for, but the key that leads to it does: /JS 9 0 R
    // puts object 9 into the set, /Alt 9 0 R does not.
    if (!is_text(key)) others.insert(*id);
  } else if (const auto* elements = value.array()) {
    // Elements have no keys and take that of their array. In a palette they get "ID", a key
    // without texts, because the bytes of the colours may be an object of their own.
    for (const pdf::Spanned& element : *elements)
      collect_others(element.value, is_palette(value) ? "ID" : key, others, depth + 1);
  } else if (const Dictionary* dictionary = value.dictionary()) {
    for (const pdf::DictEntry& entry : dictionary->entries) {
      // "EF" is handed down through all levels below, unlike other keys, which the next dictionary
      // replaces. In /EF << /F 12 0 R >> the inner /F would count as text; under "EF" object 12 is
      // kept as it is.
      const bool stays = key == "EF" || (entry.key == "Title" && is_bookmark(*dictionary)) ||
                         (entry.key == "Contents" && is_signature(*dictionary));
      collect_others(entry.value, stays ? "EF" : entry.key, others, depth + 1);
    }
  }
}

// Collects the edits for one object at a time. The word lists and maps are held by reference and
// must outlive it.
class Forgetter {
 public:
  Forgetter(const Reader& reader, const Words& everywhere, const Words& spoken, const Words& labels,
            const Renamed& places, const Renamed& identifiers)
      : reader_(reader),
        everywhere_(everywhere),
        spoken_(spoken),
        labels_(labels),
        places_(places),
        identifiers_(identifiers) {}

  /// Nothing when the object has more than can be looked through.
  std::optional<std::vector<pdf::edit::ByteEdit>> edits_for(const pdf::FetchedObject& object,
                                                            bool is_element, bool is_picture) {
    // The last call has moved the edits out, which leaves the vector in no particular state.
    edits_.clear();
    object_ = object.id;
    is_picture_ = is_picture;
    is_whole_ = true;
    visit(object.value, object.span, {}, is_element, 0);
    // Edits of an object that was too deep are dropped altogether, so that none is written half
    // searched.
    return is_whole_ ? std::optional(std::move(edits_)) : std::nullopt;
  }

 private:
  void visit(const Object& value, pdf::Span span, std::string_view key, bool is_element,
             int depth) {
    // Ends the recursion on very deep values. Unlike `collect_others`, which just stops, this has
    // to be reported, since words may stand further down.
    if (depth > 50) {
      is_whole_ = false;
      return;
    }
    if (const std::string* bytes = value.string()) {
      // Identifiers are compared as raw bytes and written back the same way, not as decoded text.
      // Both keys are among `no_texts`, so the next check returns before a second edit of the same
      // span can arise. /Headers is a list, whose elements arrive here one by one under its key.
      if (key == "ID" || key == "Headers")
        if (const auto renamed = identifiers_.find(*bytes); renamed != identifiers_.end())
          pdf::edit::push_edit(edits_, span, written(ObjectText().string(renamed->second)));
      if (!is_text(key)) return;
      std::string text = pdf::decode_text_string(*bytes);
      bool changed = everywhere_.take_out_of(text);
      // These entries are read aloud in place of what the page shows. For a covered picture they
      // are emptied whatever they say. For other elements, /ActualText is emptied when neither
      // list of words matched: if "J. Smith" was cut and the entry says "Jay Smyth", all of it
      // goes, while /Alt would stay. An emptied text counts as changed, or it would not be
      // written.
      if (is_element && (key == "ActualText" || key == "Alt" || key == "E")) {
        const bool found = spoken_.take_out_of(text);
        if (is_picture_ || (!found && !changed && key == "ActualText")) text.clear();
        changed |= found || text.empty();
      }
      if (is_element && (key == "T" || key == "TU")) changed |= labels_.take_out_of(text);
      if (!changed) return;
      // Fields are found by their names, which cannot be empty.
      if (key == "T" && text.empty()) text = fmt::format("field {}", ++renamed_);
      // A file specification needs some name, so one that consisted of nothing but the words gets
      // a plain one.
      if ((key == "F" || key == "UF") && text.empty()) text = "file";
      pdf::edit::push_edit(edits_, span, written(ObjectText().text(text)));
    } else if (const auto* elements = value.array()) {
      if (is_palette(value)) return;
      for (const pdf::Spanned& element : *elements)
        visit(element.value, element.span, key, is_element, depth + 1);
    } else if (const Dictionary* dictionary = value.dictionary()) {
      // Tested before anything inside is visited, as the edit covers the whole dictionary and must
      // not overlap with others. The return keeps it the only one here.
      if (is_signature(*dictionary) && names_signer(*dictionary)) {
        // It is broken in any case: the file is written anew. Its field can be signed again.
        pdf::edit::push_edit(edits_, span, "null");
        return;
      }
      // The entry edited here is left out of the loop below, which might otherwise edit the same
      // span again.
      const pdf::DictEntry* place = follow_places(*dictionary);
      // Only where a bookmark leads is brought up to date, not its title. The action may be
      // written into the bookmark. One behind a reference is an object of its own and is treated
      // when that object is visited.
      if (is_bookmark(*dictionary)) {  // they stay as they are
        if (const pdf::DictEntry* action = dictionary->find("A"))
          if (action->value.dictionary()) follow_places(*action->value.dictionary());
        return;
      }
      // Counted after `follow_places`, so that a link whose destination merely got a new name
      // keeps its copies. They go only when a text in one of the other entries has changed.
      const size_t before = edits_.size();
      // In a form field /T is the name of the field, in a comment it is the author. The comment's
      // /T is therefore visited as "Author", which keeps it from being replaced by "field 1" when
      // nothing is left of it.
      const bool is_note = dictionary->get("Rect");
      const Object* kind = dictionary->get("Subtype");
      const bool is_comment = is_note && kind && !kind->is_name("Widget");
      // Some programs keep a copy of the whole note in an entry of their own.
      auto is_copy = [&](const pdf::DictEntry& entry) {
        return is_note && entry.key.find(':') != entry.key.npos;
      };
      // Private data of other programs under /PieceInfo goes without being searched as soon as
      // there are words to remove everywhere. Copies wait until it is known whether the note
      // changes, and the /Contents of a signature are bytes, not text.
      for (const pdf::DictEntry& entry : dictionary->entries)
        if (entry.key == "PieceInfo" && !everywhere_.empty())
          pdf::edit::push_edit(edits_, entry.value_span(), "null");
        else if (&entry != place && !is_copy(entry) &&
                 !(entry.key == "Contents" && is_signature(*dictionary)))
          visit(entry.value, entry.value_span(),
                is_comment && entry.key == "T" ? "Author" : entry.key, is_element, depth + 1);
      if (edits_.size() == before) return;
      for (const pdf::DictEntry& entry : dictionary->entries)
        if (is_copy(entry)) pdf::edit::push_edit(edits_, entry.value_span(), "null");
    }
  }

  /// Whether a word stands in the certificates of a signature.
  bool names_signer(const Dictionary& signature) const {
    // Resolved, because the contents may stand behind a reference.
    const Object contents = reader_.resolve(signature, "Contents");
    return contents.string() && has_name(everywhere_, *contents.string());
  }

  /// Of a link, a bookmark or an action. Answers the entry that has changed.
  const pdf::DictEntry* follow_places(const Dictionary& from) {
    if (places_.empty()) return nullptr;
    const Object* kind = from.get("S");
    // A GoTo action has its target in /D, links and bookmarks have it in /Dest. The /D of other
    // actions is not looked at: that of GoToR names a place in another file, which keeps its
    // names.
    const pdf::DictEntry* place = from.find(kind && kind->is_name("GoTo") ? "D" : "Dest");
    if (!place) return nullptr;
    // Destinations may be strings or names, and the new one takes the same form: (old) becomes a
    // string again, /old a slash with the new name, which `Renamed` holds as it is to be written.
    const std::string* text = place->value.string();
    const std::string* name = text ? text : place->value.name();
    const auto renamed = name ? places_.find(*name) : places_.end();
    if (renamed == places_.end()) return nullptr;
    pdf::edit::push_edit(
        edits_, place->value_span(),
        text ? written(ObjectText().string(renamed->second)) : "/" + renamed->second);
    return place;
  }

  /// Encrypted where the document is.
  std::string written(const ObjectText& text) const {
    // The key for a string may depend on the number of its object, so `object_` has to be set
    // before anything is visited.
    return text.render(reader_.security(), object_);
  }

  const Reader& reader_;
  const Words &everywhere_, &spoken_, &labels_;
  const Renamed &places_, &identifiers_;
  Reference object_;
  bool is_picture_ = false, is_whole_ = true;
  std::vector<pdf::edit::ByteEdit> edits_;
  // Not reset between objects, so each emptied field name gets a number of its own: "field 1",
  // "field 2".
  int renamed_ = 0;
};

/// With other data, or the same. `readable` is the stream's own dictionary, or what was mended of
/// it.
bool write_stream(engine::ObjectEdits& objects, const pdf::FetchedObject& stream,
                  const pdf::FetchedObject& readable, std::vector<pdf::edit::ByteEdit> edits,
                  std::optional<std::string> data) {
  const Dictionary& entries = *readable.dictionary();
  const auto raw =
      data ? Result<pdf::SourceBytes, pdf::ReadError>(pdf::SourceBytes::own(std::move(*data)))
           : objects.reader().raw_stream(stream);
  if (!raw) return false;
  // New data is not encoded, so the entries that describe the old encoding and length go with it.
  // When the data stays, its filters must stay too, and just /Length, the one key here with an L
  // in front, is taken out.
  for (const char* key : {"Length", "Filter", "DecodeParms", "DL"})
    if (const pdf::DictEntry* entry = entries.find(key); entry && (data || key[0] == 'L'))
      edits.push_back({entry->entry_start, entry->entry_end, " "});
  const auto text =
      pdf::edit::apply_edits(std::move(edits), readable.source.view(), entries.span());
  // `add_stream` gets the entries without the brackets around them: "<</A 1>>" has 8 characters,
  // of which the 4 from the third on are passed, "/A 1". Anything shorter than the brackets is a
  // failure.
  if (!text || text->size() < 4) return false;
  objects.update().add_stream(stream.id, text->substr(2, text->size() - 4), *raw);
  return true;
}

/// Strings and streams that stay as they are, or are read elsewhere: properties, scripts, what
/// pages draw.
std::set<Reference> others_in(const engine::ObjectEdits& objects) {
  // Only references are gathered, since `forget_texts` asks about whole objects. A list behind a
  // reference is opened as well: when /Contents is 7 0 R and object 7 is [8 0 R 9 0 R], the
  // streams 8 and 9 are found too.
  const Reader& reader = objects.reader();
  std::vector<Reference> found;
  const auto add = [&](const Object* value) {
    if (!value) return;
    value->collect_references(found);
    if (const Object list = reader.resolve(*value); list.array()) list.collect_references(found);
  };
  const Object* info = reader.trailer().get("Info");
  if (const auto properties = info ? reader.resolve_dictionary(*info) : std::nullopt)
    for (const pdf::DictEntry& entry : properties->entries) add(&entry.value);
  if (const auto catalog = reader.catalog()) add(catalog->dictionary()->get("Metadata"));
  for (const pdf::PageEntry& page : objects.pages())
    if (const auto entries = reader.resolve_dictionary(Object(page.page)))
      add(entries->get("Contents"));
  std::set<Reference> others(found.begin(), found.end());
  // Every live object is gone through, as the key that makes a string or stream no text may stand
  // in another object than the string itself.
  for (Reference id : reader.live_object_ids())
    if (auto object = reader.get_object(id)) collect_others(object->value, {}, others);
  return others;
}

/// Marked content of a page or form, or a whole object.
using Part = std::pair<Reference, std::optional<int64_t>>;

/// What an element of the structure tree stands for, with those elements that are written into it.
class Parts {
 public:
  explicit Parts(const Reader& reader) : reader_(reader) {}
  std::vector<Part> found;

  void element(const Dictionary& element, std::optional<Reference> page, int depth = 0) {
    const Object* kids = element.get("K");
    if (!kids || depth > 50) return;
    // Numbers of marked content mean nothing without their page. An element without /Pg takes that
    // of the nearest one above it, unless the caller knows the page already. Steps upwards count
    // towards `depth`, which also ends a circle of parents.
    for (std::optional<Dictionary> above = element; !page && above && depth < 50; ++depth) {
      page = reference(*above, "Pg");
      const Object* parent = above->get("P");
      above = parent ? reader_.resolve_dictionary(*parent) : std::nullopt;
    }
    kid(*kids, reference(element, "Pg").value_or(page.value_or(Reference())), depth + 1);
  }

 private:
  static std::optional<Reference> reference(const Dictionary& from, const char* key) {
    const Object* value = from.get(key);
    return value && value->reference() ? std::optional(*value->reference()) : std::nullopt;
  }
  // A kid may be a plain number, a list or a dictionary. With page 5, /K [0 3] gives the parts (5,
  // 0) and (5, 3). A dictionary may point to a whole object with /Obj, or to marked content with
  // /MCID, which lies in the form /Stm if there is one, else on its own /Pg, else on the page
  // handed down.
  void kid(const Object& value, Reference page, int depth) {
    if (depth > 50) return;
    const Object it = reader_.resolve(value);
    if (const auto id = it.integer()) {
      found.emplace_back(page, *id);
    } else if (const auto* kids = it.array()) {
      for (const pdf::Spanned& each : *kids) kid(each.value, page, depth + 1);
    } else if (const Dictionary* entries = it.dictionary()) {
      if (const auto object = reference(*entries, "Obj")) found.emplace_back(*object, std::nullopt);
      if (const auto id = reader_.resolve(*entries, "MCID").integer())
        found.emplace_back(
            reference(*entries, "Stm").value_or(reference(*entries, "Pg").value_or(page)), *id);
      if (!value.reference()) element(*entries, page, depth + 1);  // others come by themselves
    }
  }

  const Reader& reader_;
};

std::vector<Part> parts_of(const Reader& reader, const Dictionary& element) {
  Parts parts(reader);
  // A root that is written into the catalog has no object of its own, so its kids are counted as
  // the catalog's. Dictionaries without /K give no parts, which lets this be called for any
  // object.
  const Object* root = element.get("StructTreeRoot");  // of the catalog
  parts.element(root && root->dictionary() ? *root->dictionary() : element, std::nullopt);
  return std::move(parts.found);
}

}  // namespace

// Looks things up in two ways. The /ParentTree leads from the number of a page, form or drawing
// straight to its elements. What it does not list is then searched for from the other side,
// through the kids of all live objects.
Elements elements_of(const Reader& reader, const std::set<MarkedContent>& texts,
                     const std::set<MarkedContent>& pictures, const std::set<Reference>& drawings) {
  Elements elements;
  const auto catalog = reader.catalog();
  const auto root =
      catalog ? reader.resolve_dictionary(reader.resolve(*catalog->dictionary(), "StructTreeRoot"))
              : std::nullopt;
  if (!root || (texts.empty() && pictures.empty() && drawings.empty())) return elements;
  const auto number_of = [&](Reference id, const char* key) {
    const auto holder = reader.get_object(id);
    return holder && holder->dictionary() ? reader.resolve(*holder->dictionary(), key).integer()
                                          : std::nullopt;
  };
  // Adds the element and those above it, whose texts may repeat what it says. The climb stops at
  // an element that is in the set already: those above it came with it, and circles end there.
  // Only the element itself counts as a picture.
  const auto add = [&](const Object& element, bool is_picture) {
    const Object* parent = &element;
    Object above;
    if (is_picture && parent->reference()) elements.pictures.insert(*parent->reference());
    while (parent->reference() && elements.texts.insert(*parent->reference()).second) {
      const auto entries = reader.resolve_dictionary(*parent);
      const Object* next = entries ? entries->get("P") : nullptr;
      if (!next) break;
      // A copy is needed, since `next` points into `entries`, which ends with this round of the
      // loop.
      above = *next;
      parent = &above;
    }
  };

  struct Wanted {
    Part part;
    bool is_picture = false;
    bool is_found = false;
  };
  // One key may have many entries, as all marked content of a page shares the page's
  // /StructParents.
  std::multimap<int64_t, Wanted> wanted;  // by the key of the tree
  std::map<Part, bool> unlisted;          // with `is_picture`
  std::map<Reference, std::optional<int64_t>> numbers;
  for (const auto* list : {&texts, &pictures})
    for (const auto& [holder, id] : *list) {
      // Looks up the number of a page or form just once, however many parts it has.
      const auto [known, is_new] = numbers.try_emplace(holder);
      if (is_new) known->second = number_of(holder, "StructParents");
      const Part part{holder, id};
      if (known->second)
        wanted.emplace(*known->second, Wanted{part, list == &pictures});
      else
        unlisted[part] |= list == &pictures;
    }
  for (const Reference id : drawings)
    if (const auto number = number_of(id, "StructParent")) {
      // Not checked again: `number_of` found a number, so the object exists and has a dictionary.
      const auto object = reader.get_object(id);
      const bool is_picture = reader.resolve(*object->dictionary(), "Subtype").is_name("Image");
      wanted.emplace(*number, Wanted{{id, std::nullopt}, is_picture});
    }
  for (const auto& [key, value] :
       pdf::leaf_entries(reader, reader.resolve(*root, "ParentTree"), "Nums")) {
    const auto [first, last] = wanted.equal_range(key.integer().value_or(-1));
    if (first == last) continue;
    const Object list = reader.resolve(value);
    for (auto it = first; it != last; ++it) {
      auto& [part, is_picture, is_found] = it->second;
      // For marked content the tree has a list, in which the number of the mark is the index: with
      // /StructParents 4 and mark 2, the entry 4 [10 0 R 11 0 R 12 0 R] leads to element 12. A
      // negative number becomes huge in the cast and fails the comparison with the size. For a
      // drawing the value itself is the element, and it is passed unresolved because `add` needs
      // the reference.
      const auto at = static_cast<size_t>(part.second.value_or(0));
      is_found = !part.second || (list.array() && at < list.array()->size());
      if (is_found) add(part.second ? (*list.array())[at].value : value, is_picture);
    }
  }
  // Parts whose key is missing from the tree, or whose list is too short, join those that had no
  // number at all.
  for (const auto& [key, it] : wanted)
    if (!it.is_found) unlisted[it.part] |= it.is_picture;
  if (unlisted.empty()) return elements;
  // Broken or missing lists do not keep screen readers from going through the tree.
  for (const Reference id : reader.live_object_ids())
    if (const auto object = reader.get_object(id); object && object->dictionary())
      for (const Part& part : parts_of(reader, *object->dictionary()))
        if (const auto found = unlisted.find(part); found != unlisted.end())
          add(Object(id), found->second);
  return elements;
}

// Goes through all live objects, or, without words for everywhere, just through the elements. It
// stops at the first object that fails, and the update may then hold some of the changes, so the
// caller must not commit after false.
bool forget_texts(engine::ObjectEdits& objects, content::walk::Walk& walk, const Words& everywhere,
                  const Words& spoken, const Words& labels, const Elements& elements,
                  const Renamed& places, const Renamed& identifiers) {
  const Reader& reader = objects.reader();
  Forgetter forgetter(reader, everywhere, spoken, labels, places, identifiers);
  const std::set<Reference> others =
      everywhere.empty() ? std::set<Reference>() : others_in(objects);
  const auto stays = [&](const pdf::FetchedObject& object) {
    // Being in `others` protects strings, lists and streams, but not dictionaries, whose own keys
    // tell which of their strings are texts. The dictionary of the encryption must stay in any
    // case: its strings are what the document is opened with.
    const bool is_dictionary = object.dictionary() && !object.is_stream;
    return (!is_dictionary && others.contains(object.id)) ||
           std::ranges::any_of(std::array{"Info", "Encrypt"}, [&](const char* key) {
             const Object* value = reader.trailer().get(key);
             return value && value->reference() && *value->reference() == object.id;
           });
  };
  const auto forget = [&](Reference id) {
    const auto object = reader.get_object(id);
    // True means that nothing failed, not that something changed. Objects this update has written
    // before keep that version.
    if (!object || stays(*object) || objects.update().written_objects().contains(id)) return true;
    const auto mended = pdf::edit::mend(*object);  // without the data of a stream
    const pdf::FetchedObject& readable = mended ? *mended : *object;
    auto edits =
        forgetter.edits_for(readable, elements.texts.contains(id), elements.pictures.contains(id));
    if (!edits) return false;
    auto data = object->is_stream ? data_without(everywhere, walk, *object) : std::nullopt;
    // Untouched objects are not written again.
    if (edits->empty() && !data) return true;
    return object->is_stream
               ? write_stream(objects, *object, readable, std::move(*edits), std::move(data))
               : objects.update().write_edited(readable, std::move(*edits));
  };
  return everywhere.empty() ? std::ranges::all_of(elements.texts, forget)
                            : std::ranges::all_of(reader.live_object_ids(), forget);
}

namespace {

// Changes strings only below an entry /Properties. Others are left alone, though the whole object
// has to be walked to find these entries.
class PropertyLists {
 public:
  PropertyLists(const Reader& reader, const Words& everywhere, const std::set<std::string>& spoken)
      : reader_(reader), everywhere_(everywhere), spoken_(spoken) {}

  std::set<Reference> apart;  ///< those that are objects of their own

  std::vector<pdf::edit::ByteEdit> edits_for(const pdf::FetchedObject& object) {
    edits_.clear();
    object_ = object.id;
    visit(object.value, object.span, apart.contains(object.id), 0);
    return std::move(edits_);
  }

 private:
  void visit(const Object& value, pdf::Span span, bool is_inside, int depth) {
    if (depth > 50) return;
    if (const std::string* bytes = value.string(); bytes && is_inside) {
      std::string text = pdf::decode_text_string(*bytes);
      // Ligatures and hyphens are said everywhere, and tell nothing.
      constexpr size_t telling = 3;
      // Compared as a whole, not word by word. "fi" has 2 characters and falls through to the
      // search for words, "Anna" has 4 and is replaced by null if it was spoken.
      if (spoken_.contains(text) && foundation::count_characters(text) >= telling)
        pdf::edit::push_edit(edits_, span, "null");
      else if (everywhere_.take_out_of(text))
        pdf::edit::push_edit(edits_, span,
                             ObjectText().text(text).render(reader_.security(), object_));
    } else if (const auto* elements = value.array()) {
      for (const pdf::Spanned& element : *elements)
        visit(element.value, element.span, is_inside, depth + 1);
    } else if (const Dictionary* dictionary = value.dictionary()) {
      for (const pdf::DictEntry& entry : dictionary->entries) {
        const bool is_list = entry.key == "Properties";
        // The value behind the reference cannot be visited from here. It is remembered for the
        // second round, in which `edits_for` treats everything in it as inside.
        if (is_list && entry.value.reference()) apart.insert(*entry.value.reference());
        visit(entry.value, entry.value_span(), is_inside || is_list, depth + 1);
      }
    }
  }

  const Reader& reader_;
  const Words& everywhere_;
  const std::set<std::string>& spoken_;
  Reference object_;
  std::vector<pdf::edit::ByteEdit> edits_;
};

}  // namespace

Result<void, engine::EngineError> forget_properties(engine::EngineDocument& document,
                                                    const Words& everywhere,
                                                    const std::set<std::string>& spoken) {
  if (everywhere.empty() && spoken.empty()) return {};
  // The edits begin afresh on the document as it is now, so resources written earlier are read in
  // their new state.
  const auto objects = TRY(engine::ObjectEdits::begin(document));
  PropertyLists lists(objects->reader(), everywhere, spoken);
  const auto visit = [&](Reference id) {
    const auto object = objects->reader().get_object(id);
    if (!object || !object->dictionary()) return true;
    const auto mended = pdf::edit::mend(*object);
    const pdf::FetchedObject& readable = mended ? *mended : *object;
    auto edits = lists.edits_for(readable);
    if (edits.empty()) return true;
    return object->is_stream
               ? write_stream(*objects, *object, readable, std::move(edits), std::nullopt)
               : objects->update().write_edited(readable, std::move(edits));
  };
  // The first round fills `apart`, perhaps after the object in question has had its turn, hence
  // the second. That goes over a copy, as visiting may add to the set. It finds all edits of the
  // first round again, since there every string counts as inside.
  const bool is_done = std::ranges::all_of(objects->reader().live_object_ids(), visit) &&
                       std::ranges::all_of(std::set(lists.apart), visit);
  // Returns before the commit, so the document is left as it was.
  if (!is_done) return Err(engine::EngineError(engine::EngineError::Kind::RedactionUnsure));
  if (objects->update().empty()) return {};
  return std::move(*objects).commit(document);
}

}  // namespace pdf_editor::redact
