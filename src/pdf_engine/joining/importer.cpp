/*
 * Copies the chosen pages of one file into a new document, with the objects they refer to, under
 * new object numbers. numbers_ maps old numbers to new ones: 0 means not met yet, and stays_behind
 * means that references become null. choose() and then find_annotations() number pages and
 * annotations before anything is written. While write_pages() runs, a reference to an unmet object
 * gets a number and enters queue_, which drain() works off, though copying may lengthen it. For
 * pages taken more than once, copies_ overrides numbers_ while that page and its annotations are
 * written.
 */
#include "pdf_engine/joining/importer.h"

#include <fmt/format.h>

#include <algorithm>
#include <unordered_set>

#include "pdf_engine/joining/used_resources.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::joining {

using pdf::Box;
using pdf::DictEntry;
using pdf::Dictionary;
using pdf::FetchedObject;
using pdf::Object;
using pdf::PageEntry;
using pdf::Reference;
using pdf::SourceBytes;
using pdf::Spanned;

namespace {

// Differs from 0 in numbers_: 0 lets number_for() start a copy, while this forbids it.
constexpr uint32_t stays_behind = UINT32_MAX;
// In bytes; shorter streams stay uncompressed.
constexpr size_t worth_compressing = 64;

/// Pages, annotations and the document's own structure are copied on purpose or not at all: any of
/// them would bring the whole document along.
bool belongs_elsewhere(const Dictionary& dictionary) {
  const Object* type = dictionary.get("Type");
  const std::string* name = type ? type->name() : nullptr;
  if (name)
    for (const std::string_view left : {"Page", "Pages", "Catalog", "StructTreeRoot", "StructElem",
                                        "Thread", "Bead", "XRef", "ObjStm"})
      if (*name == left) return true;
  const Object* subtype = dictionary.get("Subtype");
  // Annotations often lack /Type, so a subtype together with /Rect gives them away. Popups are let
  // through and copied like ordinary objects.
  return subtype && subtype->name() && dictionary.find("Rect") && (!name || *name == "Annot") &&
         !subtype->is_name("Popup");
}

/// Other readers take the last entry of a key that comes twice.
bool is_repeated_later(const Dictionary& dictionary, const DictEntry& entry) {
  constexpr size_t few = 64;  // in a long list of names nobody would look for it
  // `entry` must be an element of this very dictionary, because the search starts at the address
  // behind it. A copy of the entry would not do.
  const DictEntry* const end = dictionary.entries.data() + dictionary.entries.size();
  return dictionary.entries.size() <= few &&
         std::any_of(&entry + 1, end,
                     [&](const DictEntry& other) { return other.key == entry.key; });
}

/// Numbers, true and false; any other bare word is a mistake of the file.
bool is_plain_word(std::string_view text) {
  if (text == "true" || text == "false") return true;
  // Looks at the characters only: "-.5" passes, while "1e5" does not and is written as null.
  return !text.empty() && text.find_first_not_of("0123456789+-.") == std::string_view::npos;
}

/// "#" begins an escape, unless no digits follow: then only old readers understand it.
void append_name(std::string_view name, std::string& out) {
  out += '/';
  for (size_t i = 0; i < name.size(); ++i) {
    out += name[i];
    // The name still holds its escapes as written: "A#20B" stays as it is, and "A#zz" becomes
    // "A#23zz". The cast is needed because isxdigit() is undefined for negative values.
    if (name[i] == '#' &&
        !(i + 2 < name.size() && std::isxdigit(static_cast<uint8_t>(name[i + 1])) &&
          std::isxdigit(static_cast<uint8_t>(name[i + 2]))))
      out += "23";
  }
}

std::string box_text(const Box& box) {
  return pdf::write::write_numbers(box, 5);
}

/// What the document's relative addresses count from.
std::string address_base(const pdf::Reader& reader) {
  const auto catalog = reader.catalog();
  const Object entries = catalog ? reader.resolve(*catalog->dictionary(), "URI") : Object();
  const Object base =
      entries.dictionary() ? reader.resolve(*entries.dictionary(), "Base") : Object();
  return base.string() ? *base.string() : "";
}

/// "plan.html" beside "http://example.org/garden/index.html".
std::string absolute_address(const std::string& base, const std::string& address) {
  const size_t end = address.find_first_of(":/?#");
  // A colon ahead of any slash, question mark or hash ends a scheme: "mailto:x" is absolute,
  // "a/b:c" is relative.
  const bool is_relative = end == std::string::npos || address[end] != ':';
  const size_t host = base.find("://");
  if (!is_relative || host == std::string::npos || address.starts_with("//")) return address;
  // Where the path of the base begins, or its full length if it has none; in that case a slash has
  // to be put in before the address.
  const size_t path = std::min(base.find('/', host + 3), base.size());
  if (address.starts_with('/')) return base.substr(0, path) + address;
  return path == base.size() ? base + "/" + address : base.substr(0, base.rfind('/') + 1) + address;
}

}  // namespace

Importer::Importer(const InputFile& file, Sink& sink)
    : reader_(file.reader),
      tree_(file.tree),
      targets_(file.targets),
      sink_(sink),
      page_numbers_(file.tree.pages.size()),
      address_base_(address_base(file.reader)) {
  // At first no page or tree node may be copied. choose() lifts this for single pages, so a link
  // to any other page becomes null instead of bringing that page along.
  for (const PageEntry& page : tree_.pages) reserve(page.page, 0);
  for (const Reference& node : tree_.nodes) reserve(node, 0);
}

// `page` is an index into the tree and `number` the new object. The first choice of a page becomes
// the target of links from elsewhere; a repeated one is noted only in its own copies. Where one
// page object stands in the tree twice, the entry that index_of names takes precedence for that
// role, whichever is chosen first.
void Importer::choose(uint32_t page, uint32_t number) {
  Page& chosen = pages_.emplace_back(Page{page, number, {}, {}});
  const Reference original = tree_.pages[page].page;
  if (page_numbers_[page] != 0) {
    chosen.copies[original.number] = number;
    return;
  }
  page_numbers_[page] = number;
  ++chosen_pages_;
  // A page may stand in the tree twice.
  if (tree_.index_of.at(original.number) == page || numbers_[original.number] == stays_behind)
    reserve(original, number);
  else
    chosen.copies[original.number] = number;
}

// Numbers the annotations of all chosen pages before any is written, so that they can refer to
// each other in either direction. It walks pages_, so choose() must have been called for every
// page by then.
void Importer::find_annotations() {
  for (Page& page : pages_) {
    const auto object = reader_.get_object(tree_.pages[page.index].page);
    if (!object || !object->dictionary()) continue;
    const Object list = reader_.resolve(*object->dictionary(), "Annots");
    if (!list.array()) continue;
    std::unordered_set<uint32_t> met;
    for (const Spanned& element : *list.array()) {
      const Reference* id = element.value.reference();
      // Annotations written directly into the list have no number to map and are left to
      // annotation_list(). One that is listed twice counts once.
      if (!id || !met.insert(id->number).second) continue;
      const auto annotation = reader_.get_object(*id);
      if (!annotation || !annotation->dictionary() || annotation->is_stream) continue;
      const uint32_t number = sink_.new_number();
      // If annotation 40 became 7 on the first copy of a page, it becomes 9, say, on the second.
      // References written with that second page lead to 9, all others to 7.
      const bool is_copy = id->number < numbers_.size() && numbers_[id->number] != 0;
      if (is_copy)
        page.copies[id->number] = number;
      else
        reserve(*id, number);
      page.annotations.push_back({*id, number});
      if (annotation->dictionary()->has_name("Subtype", "Widget"))
        widgets_.push_back({*id, number, is_copy});
    }
  }
}

// For a page that was taken more than once this is the number of its first copy.
std::optional<uint32_t> Importer::number_of_page(uint32_t page) const {
  if (page >= page_numbers_.size() || page_numbers_[page] == 0) return std::nullopt;
  return page_numbers_[page];
}

std::optional<uint32_t> Importer::number_of_page(Reference page) const {
  const auto index = tree_.index_of.find(page.number);
  if (index == tree_.index_of.end()) return std::nullopt;
  return number_of_page(static_cast<uint32_t>(index->second));
}

void Importer::reserve(Reference id, uint32_t number) {
  // Ids that the file does not have are ignored, which also keeps a wild number from blowing up
  // the table.
  if (!reader_.entry(id.number)) return;
  // At least doubles, so that ids arriving in rising order do not cause a resize each time.
  if (numbers_.size() <= id.number)
    numbers_.resize(std::max<size_t>(id.number + 1, 2 * numbers_.size()));
  numbers_[id.number] = number == 0 ? stays_behind : number;
}

// Returns the new number of an old object, or 0 if the reference must be written as null. An
// object met for the first time is numbered at once but copied only in drain().
uint32_t Importer::number_for(Reference id) {
  if (copies_)
    if (const auto copy = copies_->find(id.number); copy != copies_->end()) return copy->second;
  if (id.number < numbers_.size() && numbers_[id.number] != 0)
    return numbers_[id.number] == stays_behind ? 0 : numbers_[id.number];
  using Kind = pdf::reader::XrefEntry::Kind;
  const auto entry = reader_.entry(id.number);
  // A reference with the wrong generation points to an object that is gone, just like a free
  // entry.
  if (!entry || entry->kind == Kind::Free || entry->generation != id.generation) return 0;
  const uint32_t number = sink_.new_number();
  // Recorded before the object is copied, so that objects which refer to each other find their
  // numbers and none is queued twice.
  reserve(id, number);
  queue_.emplace_back(id, number);
  return number;
}

std::string Importer::write(const Object& value, Holder holder) {
  std::string text;
  write(value, holder, text, 0);
  return text;
}

std::string Importer::write_dictionary(const Dictionary& dictionary, Holder holder,
                                       const EntryChanges& changes) {
  std::string text;
  write(dictionary, holder, text, 0, &changes);
  return text;
}

void Importer::write(const Object& value, Holder holder, std::string& out, int depth) {
  if (const std::string* name = value.name()) {
    append_name(*name, out);
  } else if (const Reference* reference = value.reference()) {
    const uint32_t number = number_for(*reference);
    if (number == 0)
      out += "null";
    else
      fmt::format_to(std::back_inserter(out), "{} 0 R", number);
  } else if (const auto integer = value.integer()) {
    fmt::format_to(std::back_inserter(out), "{}", *integer);
  } else if (const std::string* string = value.string()) {
    out += sink_.string(holder, *string);
  } else if (const auto* elements = value.array()) {
    out += '[';
    // Below the greatest depth an array is written empty and a dictionary as null, which bounds
    // the recursion.
    if (depth < pdf::parse::max_depth)
      for (const Spanned& element : *elements) {
        if (out.back() != '[') out += ' ';
        write(element.value, holder, out, depth + 1);
      }
    out += ']';
  } else if (const Dictionary* dictionary = value.dictionary()) {
    if (depth < pdf::parse::max_depth)
      write(*dictionary, holder, out, depth, nullptr);
    else
      out += "null";
  } else {
    const std::string& word = std::get<Object::Other>(value.value()).text;
    out += is_plain_word(word) ? std::string_view(word) : "null";
  }
}

// `changes` applies to this dictionary alone; nested ones get none. Its texts are put in as they
// are, so they must already be valid PDF with new numbers.
void Importer::write(const Dictionary& dictionary, Holder holder, std::string& out, int depth,
                     const EntryChanges* changes) {
  const bool goes_to_page = dictionary.has_name("S", "GoTo");
  // /Dest is a destination only in annotations, known by /Subtype, and in outline items, known by
  // /Title. Elsewhere it is copied like any other entry.
  const bool may_lead_somewhere = dictionary.find("Subtype") || dictionary.find("Title");
  const size_t start = out.size();
  out += "<<";
  for (const DictEntry& entry : dictionary.entries) {
    const std::string& key = entry.key;
    if (is_repeated_later(dictionary, entry)) continue;
    // Replaced keys are skipped here and appended after the loop, so that no key appears twice.
    if (changes && (changes->set.contains(key) ||
                    std::ranges::find(changes->removed, key) != changes->removed.end()))
      continue;
    if (key == "StructParent" || key == "StructParents") {
      if (const auto number = structure_key(entry.value))
        fmt::format_to(std::back_inserter(out), "/{} {}", key, *number);
      continue;
    }
    // Two marks are kept: one to see whether the value came out as null, the other to cut off key
    // and value together. Thus /Parent with a reference to something left behind disappears. In
    // arrays null stays, because positions count there.
    const size_t before = out.size();
    append_name(key, out);
    out += ' ';
    const size_t value = out.size();
    if ((goes_to_page && key == "D") || (may_lead_somewhere && key == "Dest")) {
      const auto explicit_one = destination(entry.value);
      // The whole dictionary is taken back, not just /D. The entry that holds the action then sees
      // null and vanishes as well.
      if (!explicit_one && goes_to_page) {
        // An action that leads nowhere is none.
        out.resize(start);
        out += "null";
        return;
      }
      out += explicit_one.value_or("null");
    } else if (key == "DA" && !renamed_fonts.empty() && entry.value.string()) {
      out += write_appearance(*entry.value.string(), holder);
    } else if (key == "URI" && !address_base_.empty() && entry.value.string()) {
      out += sink_.string(holder, absolute_address(address_base_, *entry.value.string()));
    } else {
      write(entry.value, holder, out, depth + 1);
    }
    // An entry that is null is one that is not there.
    if (std::string_view(out).substr(value) == "null") out.resize(before);
  }
  if (changes)
    for (const auto& [key, text] : changes->set)
      fmt::format_to(std::back_inserter(out), "/{} {}", key, text);
  out += ">>";
}

// No result means that the entry is dropped: without a starting key, and for pages written with
// copies_, since two objects must not share one key.
std::optional<int64_t> Importer::structure_key(const Object& value) {
  const auto old = reader_.resolve(value).integer();
  if (!old || !next_structure_key || copies_) return std::nullopt;
  // With 100 as the next key, old key 3 becomes 100 and 7 becomes 101; if 3 comes again, it is 100
  // once more.
  const auto [key, is_new] = structure_keys.try_emplace(*old, *next_structure_key);
  if (is_new) ++*next_structure_key;
  return key->second;
}

// Turns a destination into an explicit array with the new page number, so that it does not depend
// on the old file's table of names. Fails if the page was not chosen.
std::optional<std::string> Importer::destination(const Object& value) {
  const auto target = targets_->resolve(reader_, value);
  if (!target) return std::nullopt;
  uint32_t number = 0;
  if (target->page) {
    const auto index = tree_.index_of.find(target->page->number);
    // Goes through number_for() so that a link within a copied page leads to that copy; a target
    // given by index leads to the first one.
    if (index != tree_.index_of.end()) number = number_for(*target->page);
  } else if (*target->index >= 0 && *target->index < static_cast<int64_t>(tree_.pages.size())) {
    number = page_numbers_[static_cast<size_t>(*target->index)];
  }
  if (number == 0) return std::nullopt;
  std::string text = "[" + reference_to(number);
  for (const Object& part : target->view) {
    // Numbers may stand behind references.
    const Object plain = reader_.resolve(part);
    text += ' ';
    // Such values have no place in a view. Strings must be kept out in any case, because write()
    // gets an empty holder here.
    if (plain.string() || plain.array() || plain.dictionary())
      text += "null";
    else
      write(plain, {}, text, 0);
  }
  // A destination that gives only a page shows the whole page.
  if (target->view.empty()) text += " /Fit";
  return text + "]";
}

// With "Helv" renamed to "Helv_2", "/Helv 12 Tf" becomes "/Helv_2 12 Tf". Each name in the string
// is looked up, whether or not an operator for fonts follows.
std::string Importer::with_renamed_fonts(const std::string& appearance) const {
  if (renamed_fonts.empty()) return appearance;
  std::string text;
  for (size_t position = 0; position < appearance.size();) {
    if (appearance[position] != '/') {
      text += appearance[position++];
      continue;
    }
    size_t end = ++position;
    while (end < appearance.size() && !pdf::parse::is_delimiter(appearance[end])) ++end;
    const std::string name = appearance.substr(position, end - position);
    const auto found = renamed_fonts.find(name);
    text += "/" + (found == renamed_fonts.end() ? name : found->second);
    position = end;
  }
  return text;
}

void Importer::write_pages(Reference parent) {
  for (const Page& page : pages_) {
    copies_ = page.copies.empty() ? nullptr : &page.copies;
    write_page(page, parent);
    for (const Annotation& annotation : page.annotations) write_annotation(annotation);
    // Objects copied from the queue are shared by all pages, so they must not be written with the
    // numbers of one page's copies.
    copies_ = nullptr;
  }
}

// The page gets a new parent and loses what it inherited in the old tree. Boxes, rotation and
// resources are therefore written into the page itself where it lacks them.
void Importer::write_page(const Page& page, Reference parent) {
  const PageEntry& entry = tree_.pages[page.index];
  const auto object = reader_.get_object(entry.page);
  const Dictionary none;
  // A page that cannot be read becomes an empty one of the right size, so that the number given
  // out for it is not left dangling.
  const Dictionary& dictionary = object && object->dictionary() ? *object->dictionary() : none;

  const Holder holder{page.number};
  EntryChanges changes{.set = {{"Type", "/Page"}, {"Parent", pdf::write::write_reference(parent)}},
                       .removed = {"Annots", "B"}};
  if (!dictionary.find("MediaBox")) changes.set["MediaBox"] = box_text(entry.media_box);
  // A page without any crop box may still inherit one from its new parent. Its media box is then
  // written as the crop box, which shows the page in full; rotation is likewise set to 0.
  if (entry.crop_box ? !dictionary.find("CropBox") : inherits_from_target)
    changes.set["CropBox"] = box_text(entry.crop_box.value_or(entry.media_box));
  if (entry.rotate ? !dictionary.find("Rotate") : inherits_from_target)
    changes.set["Rotate"] = std::to_string(entry.rotate.value_or(0));
  changes.set["Resources"] = resources_of(dictionary, entry.page, holder);
  if (const Object* annotations = dictionary.get("Annots"))
    changes.set["Annots"] = annotation_list(page, *annotations);
  sink_.object(page.number, write_dictionary(dictionary, holder, changes));
}

std::string Importer::annotation_list(const Page& page, const Object& value) {
  const Object list = reader_.resolve(value);
  std::string text = "[";
  // Moves in step with the list, in the order that find_annotations() recorded. For [5 5 8] it
  // recorded 5 and 8: the second 5 does not match 8 and drops out, then 8 matches.
  auto next = page.annotations.begin();
  if (list.array())
    for (const Spanned& element : *list.array()) {
      if (element.value.dictionary())
        text += write(element.value, {page.number}) + " ";
      else if (next != page.annotations.end() && element.value.reference() &&
               *element.value.reference() == next->original)
        text += reference_to(next++->number) + " ";
    }
  return text + "]";
}

void Importer::write_annotation(const Annotation& annotation) {
  const auto object = reader_.get_object(annotation.original);
  // Looked up by the new number, so copies of one widget can be changed differently.
  // FormImport::plan() must have run before this.
  const auto changes = changed_annotations.find(annotation.number);
  static const EntryChanges none;
  sink_.object(annotation.number,
               write_dictionary(*object->dictionary(), {annotation.number},
                                changes == changed_annotations.end() ? none : changes->second));
}

std::string Importer::resources_of(const Dictionary& page, Reference id, Holder holder) {
  const Object* own = page.get("Resources");
  std::optional<Reference> node;
  Object inherited;
  if (!own) {
    node = node_with_resources(id);
    // Used unchecked, because node_with_resources() returns only nodes whose dictionary was seen
    // to have /Resources.
    if (node) inherited = *reader_.get_object(*node)->dictionary()->get("Resources");
  }
  const Object& resources = own ? *own : inherited;
  if (changes_resources())
    if (const auto content = page_content(page))
      if (auto changed = changed_resources(resources, *content))
        return write(Object(std::move(*changed)), holder);
  // An explicit empty dictionary keeps the page from inheriting the resources of its new parent.
  if (!own && !node) return "<<>>";
  if (own || resources.reference()) return write(resources, holder);
  // Many pages share them.
  uint32_t& shared = node_resources_[node->number];
  // A direct dictionary in a tree node is written once as an object of its own, and later pages
  // below that node refer to it. Zero means not written yet.
  if (shared == 0) {
    shared = sink_.new_number();
    sink_.object(shared, write(resources, {shared}));
  }
  return reference_to(shared);
}

// No result means that the resources are kept as they are. In a repaired file replacing lost fonts
// comes first; leaving out unused entries is only tried when part of the file is taken.
std::optional<Dictionary> Importer::changed_resources(const Object& resources,
                                                      std::string_view content) const {
  if (reader_.was_repaired())
    if (auto readable = replaced_lost_fonts(reader_, resources, content)) return readable;
  return takes_whole_file() ? std::nullopt : used_resources(reader_, resources, content);
}

std::optional<Reference> Importer::node_with_resources(Reference page) {
  // Built on the first call and kept for later pages. If a kid is listed under two nodes, the
  // first one stays its parent.
  if (parents_.empty())
    for (const Reference& node : tree_.nodes) {
      const auto object = reader_.get_object(node);
      const Object* kids = object ? object->dictionary()->get("Kids") : nullptr;
      if (kids)
        for (const Reference& kid :
             references_of(reader_, *kids).value_or(std::vector<Reference>{}))
          parents_.try_emplace(kid.number, node);
      if (object && object->dictionary()->find("Resources")) with_resources_.insert(node.number);
    }
  uint32_t number = page.number;
  // The limit ends the climb in a damaged tree whose nodes contain each other.
  for (int level = 0; level < pdf::parse::max_depth; ++level) {
    const auto parent = parents_.find(number);
    if (parent == parents_.end()) return std::nullopt;
    number = parent->second.number;
    if (with_resources_.contains(number)) return parent->second;
  }
  return std::nullopt;
}

// Empty text means that the page draws nothing; no result means that a stream could not be read.
// The caller then keeps all resources, as it cannot tell which are used.
std::optional<std::string> Importer::page_content(const Dictionary& page) {
  const Object* contents = page.get("Contents");
  if (!contents) return "";
  std::vector<Reference> streams;
  // A reference may lead to a single stream or to an array of them, which only resolving tells.
  if (contents->reference() && !reader_.resolve(*contents).array())
    streams.push_back(*contents->reference());
  else
    streams = references_of(reader_, *contents).value_or(std::vector<Reference>{});
  std::string text;
  for (const Reference& id : streams) {
    const auto stream = reader_.get_object(id);
    const auto data = stream ? reader_.stream_data(*stream) : Err(stream.error());
    if (!data) return std::nullopt;
    text += data->view();
    // Without the line break the last word of one stream and the first of the next would run
    // together.
    text += '\n';
  }
  return text;
}

// Copying may queue further objects, so the loop goes on until none is left. A queue instead of
// recursion keeps long chains of references from exhausting the stack.
void Importer::drain() {
  while (!queue_.empty()) {
    const auto [id, number] = queue_.back();
    queue_.pop_back();
    copy(id, number);
  }
}

void Importer::copy(Reference id, uint32_t number) {
  const auto object = reader_.get_object(id);
  const Dictionary* dictionary = object ? object->dictionary() : nullptr;
  // The number may already stand in other objects, so something is written under it even if it is
  // only null.
  if (!object || (dictionary && belongs_elsewhere(*dictionary)))
    sink_.object(number, "null");
  else if (object->is_stream)
    copy_stream(*object, number);
  else
    sink_.object(number, write(object->value, {number}));
}

void Importer::copy_stream(const FetchedObject& stream, uint32_t number) {
  const Dictionary& dictionary = *stream.dictionary();
  // The data is taken still encoded, so existing filters stay valid and nothing is compressed
  // twice.
  auto data = reader_.raw_stream(stream);
  if (!data) return sink_.object(number, "null");

  const Holder holder{number, true};
  // The length is dropped because compression below may change it.
  EntryChanges changes{.set = {}, .removed = {"Length"}};
  // Forms and patterns draw with resources of their own, which can be cut down in the same way as
  // those of a page.
  const bool has_content =
      dictionary.has_name("Subtype", "Form") || dictionary.find("PatternType") != nullptr;
  const Object* resources = dictionary.get("Resources");
  if (has_content && resources && changes_resources())
    if (const auto content = reader_.stream_data(stream))
      if (auto changed = changed_resources(*resources, *content))
        changes.set["Resources"] = write(Object(std::move(*changed)), holder);

  const Object filter = reader_.resolve(dictionary, "Filter");
  // An empty list of filters means the same as none.
  const bool is_plain = filter.is_null() || (filter.array() && filter.array()->empty());
  // With /F the data lies in another file, and a filter for the bytes here would be wrong.
  // Metadata stays plain so that programs can find it without decoding.
  if (is_plain && data->size() >= worth_compressing && !dictionary.find("F") &&
      !dictionary.has_name("Type", "Metadata")) {
    changes.set["Filter"] = "/FlateDecode";
    // Old parameters would otherwise be applied to the new filter.
    changes.removed.push_back("DecodeParms");
    data = SourceBytes::own(pdf::deflate(*data, pdf::DeflateEffort::Less));
  }
  std::string entries = write_dictionary(dictionary, holder, changes);
  // Cuts off the "<<" and ">>" around the entries: "<</Filter /FlateDecode>>" is passed on as
  // "/Filter /FlateDecode".
  sink_.stream(number, entries.substr(2, entries.size() - 4), *data);
}

}  // namespace pdf_editor::joining
