/*
 * Copies an annotation out of a document and writes it into an update of a page, perhaps one that
 * is turned differently. copy_mark finds the annotation on the engine and fills a CopiedMark: its
 * entries and the objects they lead to as text with numbered placeholders for references, and its
 * coordinates as points on the page as shown. write_copy needs no reader: it makes new objects,
 * puts them in place of the placeholders and moves the points to the wanted place. An object's
 * index in the mark's list is what ties the two halves together, so both must keep that order.
 */
#include "pdf_engine/content/marks/copy.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>

#include "pdf_engine/content/appearance_matrix.h"
#include "pdf_engine/content/marks/list.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/object_edits.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content::marks {

using engine::EngineError;
using pdf::Dictionary;
using pdf::Object;
using pdf::ObjectText;
using pdf::Reader;
using pdf::Reference;

namespace {

/// What belongs to the document, or is written anew for each copy.
constexpr std::string_view left_behind[] = {"A",
                                            "AA",
                                            "CreationDate",
                                            "Dest",
                                            "F",
                                            "IRT",
                                            "M",
                                            "NM",
                                            "OC",
                                            "P",
                                            "Parent",
                                            "T",
                                            "Popup",
                                            "RD",
                                            "RT",
                                            "StructParent",
                                            "StructParents"};
// These hold coordinates on the source page, so they are kept as points and written anew by
// write_copy. InkList is treated apart because it is a list of such lists.
constexpr std::string_view place_keys[] = {"Rect", "QuadPoints", "L", "Vertices", "CL"};
// Upper limit on the objects one mark can bring along; references to further ones become null.
constexpr size_t most_objects = 10'000;

bool is_one_of(std::string_view key, std::span<const std::string_view> keys) {
  return std::ranges::find(keys, key) != keys.end();
}

// Turns entries into text and gathers what they refer to. Call entries for the annotation first,
// since that fills the queue which finish then works through.
class Copier {
 public:
  Copier(const Reader& reader, CopiedMark& to) : reader_(reader), to_(to) {}

  void entries(const Dictionary& dictionary, ObjectText& out, bool is_annotation, int depth = 0) {
    for (const pdf::DictEntry& entry : dictionary.entries) {
      // The short keys are dropped only from the annotation itself: further down, the same key can
      // mean something else, such as a font named "F" in the resources. The Struct keys go at
      // every depth.
      if (is_one_of(entry.key, left_behind) && (is_annotation || entry.key.starts_with("Struct")))
        continue;
      if (is_annotation && (is_one_of(entry.key, place_keys) || entry.key == "InkList")) continue;
      if (entry.key == "Length") continue;
      out.literal(fmt::format(" /{} ", entry.key));
      write(entry.value, out, depth + 1);
    }
  }

  /// Writes what was referred to, and what that refers to. `look`: the annotation's appearance.
  void finish(std::optional<Reference> look) {
    // Writing an object can add to the queue, so the loop goes by index and asks for the size each
    // time; iterators would not survive the growth.
    for (size_t i = 0; i < queue_.size(); ++i) {
      auto object = reader_.get_object(queue_[i]);
      // An object that can't be read still takes its place as null, or the indexes of all later
      // ones would be wrong.
      CopiedMark::Part part{"null", {}};
      if (object && object->is_stream && object->dictionary()) {
        if (auto data = reader_.raw_stream(*object)) {
          part = {{}, *data};
          Dictionary dictionary = *object->dictionary();
          if (queue_[i] == look) {
            to_.look = i;
            to_.look_matrix = form_matrix(reader_, dictionary);
            // The matrix is taken out of the text because write_copy adds one that also allows for
            // the page's turn; otherwise the key would be there twice.
            std::erase_if(dictionary.entries,
                          [](const pdf::DictEntry& it) { return it.key == "Matrix"; });
          }
          entries(dictionary, part.text, false);
        }
      } else if (object) {
        part.text = {};
        write(object->value, part.text, 0);
      }
      to_.objects.push_back(std::move(part));
    }
  }

 private:
  // Arrays and dictionaries nested deeper than max_depth match no branch and end as null, which
  // bounds the recursion. References don't recurse: they are only queued.
  void write(const Object& value, ObjectText& out, int depth) {
    if (const std::string* name = value.name()) {
      out.literal("/" + *name);
    } else if (const Reference* reference = value.reference()) {
      refer(*reference, out);
    } else if (const std::string* string = value.string()) {
      out.string(*string);
    } else if (const auto* elements = value.array(); elements && depth < pdf::parse::max_depth) {
      out.literal("[");
      for (const pdf::Spanned& element : *elements) {
        out.literal(" ");
        write(element.value, out, depth + 1);
      }
      out.literal(" ]");
    } else if (const Dictionary* dictionary = value.dictionary();
               dictionary && depth < pdf::parse::max_depth) {
      out.literal("<<");
      entries(*dictionary, out, false, depth);
      out.literal(" >>");
    } else if (auto integer = value.integer()) {
      // Tried before number, so that whole numbers are written as such.
      out.literal(std::to_string(*integer));
    } else if (auto number = value.number()) {
      out.literal(pdf::write::fmt_number(*number, 6));
    } else if (auto yes = value.boolean()) {
      out.literal(*yes ? "true" : "false");
    } else {
      out.literal("null");
    }
  }

  // Writes the index of the object in the queue as a placeholder. The id is noted before the
  // object itself is read, so a shared object is copied once and a circle of references comes to
  // an end.
  void refer(Reference id, ObjectText& out) {
    auto known = places_.find(id);
    if (known == places_.end()) {
      // Nothing leads from a mark's look to pages, but files may say so.
      auto dictionary = reader_.resolve_dictionary(Object(Object::Value(id)));
      const Object type = dictionary ? reader_.resolve(*dictionary, "Type") : Object();
      // Following one of these would pull in large parts of the document.
      for (std::string_view other : {"Page", "Pages", "Catalog", "StructTreeRoot"})
        if (type.is_name(other)) return void(out.literal("null"));
      if (queue_.size() >= most_objects) return void(out.literal("null"));
      known = places_.emplace(id, queue_.size()).first;
      queue_.push_back(id);
    }
    out.new_ref(known->second);
  }

  const Reader& reader_;
  CopiedMark& to_;
  // Index in queue_ for each object met; finish gives its part the same index in the mark's
  // objects.
  std::map<Reference, size_t> places_;
  std::vector<Reference> queue_;
};

// Takes the numbers in pairs, and a last one without a partner is dropped: five numbers give two
// points. Nothing readable gives no points.
Stroke shown_points(const Reader& reader, const Object& value, const ShownPage& page) {
  auto numbers = pdf::read_numbers(reader, value);
  Stroke points;
  for (size_t i = 0; numbers && i + 1 < numbers->size(); i += 2)
    points.push_back(page.to_shown((*numbers)[i], (*numbers)[i + 1]));
  return points;
}

CopiedMarkPtr copied(const Reader& reader, const Dictionary& annotation, const MarkEntry& entry,
                     const ShownPage& page) {
  auto mark = std::make_shared<CopiedMark>();
  mark->kind = entry.kind;
  mark->box = entry.box;
  for (std::string_view key : place_keys)
    if (const Object* value = annotation.get(key))
      mark->places.emplace_back(key, shown_points(reader, *value, page));
  if (Object strokes = reader.resolve(annotation, "InkList"); strokes.array())
    for (const pdf::Spanned& stroke : *strokes.array())
      mark->strokes.push_back(shown_points(reader, stroke.value, page));
  Copier copier(reader, *mark);
  copier.entries(annotation, mark->entries, true);
  // Only an "N" that is a reference can be the look. It was queued through the "AP" entry, or will
  // be while finish runs.
  const auto looks = reader.resolve_dictionary(reader.resolve(annotation, "AP"));
  copier.finish(looks ? looks->reference("N") : std::nullopt);
  mark->turns = page.turns();
  if (const Object* insets = annotation.get("RD"))
    mark->insets = pdf::read_numbers(reader, *insets).value_or(std::vector<double>());
  return mark;
}

}  // namespace

engine::Ticket<CopiedMarkPtr> copy_mark(const engine::Engine& engine, engine::DocumentId id,
                                        MarkId mark) {
  using Reply = Result<CopiedMarkPtr, EngineError>;
  // Answers PageChanged when the page or the annotation is no longer there, or when mark_entry
  // gives nothing for it.
  return engine.submit<CopiedMarkPtr>(
      engine::Priority::Now,
      [=](engine::EngineState& state, const engine::EngineRequest&) -> Reply {
        const EngineError gone(EngineError::Kind::PageChanged);
        engine::EngineDocument* document = TRY(state.document(id));
        auto shown = std::ranges::find(*document->pages, mark.page_id,
                                       [](const engine::PageEntry& page) { return page.key.id; });
        if (shown == document->pages->end()) return Err(gone);
        auto objects = TRY(engine::DocumentObjects::read(*document));
        const pdf::PageEntry& page = objects.pages()[shown->engine_page];
        for (const Listed& listed : page_annotations(objects.reader, page.page)) {
          // Marks are known by object number, so an annotation without an id of its own can't be
          // meant.
          if (!listed.id || listed.id->number != mark.object) continue;
          if (auto entry = mark_entry(objects.reader, listed, ShownPage(page)))
            return copied(objects.reader, *listed.annotation, *entry, ShownPage(page));
        }
        return Err(gone);
      });
}

Reference write_copy(const CopiedMark& mark, Point at, const ShownPage& page,
                     const ObjectText& more, pdf::update::IncrementalUpdate& update) {
  // Quarter turns between the two pages, from 0 to 3 even if the difference is negative: 0 - 3 =
  // -3, and -3 & 3 = 1.
  const int turns = (page.turns() - mark.turns) & 3;
  // Turns the look against the page's additional turn, so that it appears upright as before. For
  // one quarter, (1, 0) goes to (0, 1).
  constexpr Matrix against[] = {{}, {0, 1, -1, 0}, {-1, 0, 0, -1}, {0, -1, 1, 0}};
  const Matrix look = mark.look_matrix.then(against[turns]);
  std::vector<Reference> objects;
  // All references are made before any object is written, since a part may refer to a later one or
  // to itself.
  for (size_t i = 0; i < mark.objects.size(); ++i) objects.push_back(update.new_object());
  for (size_t i = 0; i < objects.size(); ++i) {
    const CopiedMark::Part& part = mark.objects[i];
    ObjectText text = part.text;
    if (i == mark.look)
      text.literal(" /Matrix " + number_list({look.a, look.b, look.c, look.d, look.e, look.f}));
    if (part.data)
      update.add_stream(objects[i], text, *part.data, objects);
    else
      update.add_object(objects[i], text, objects);
  }

  auto numbers = [&](const Stroke& points) {
    std::vector<double> list;
    for (Point point : points) {
      // Moves the point while still in shown coordinates: with the box at x = 100 and at.x = 20, a
      // point at 130 goes to 50. Only then is it converted for the target page, whose turn is thus
      // allowed for.
      const Point there =
          page.to_page(Point{point.x - mark.box.x + at.x, point.y - mark.box.y + at.y});
      list.insert(list.end(), {there.x, there.y});
    }
    return list;
  };
  ObjectText text("<<");
  text.append(mark.entries).append(more);
  for (const auto& [key, points] : mark.places) {
    std::vector<double> list = numbers(points);
    if (key == "Rect" && list.size() == 4) {
      // On a page with another turn, the two corners may come out as other corners. 50 10 20 40
      // becomes 20 10 50 40, with the smaller values first.
      if (list[0] > list[2]) std::swap(list[0], list[2]);
      if (list[1] > list[3]) std::swap(list[1], list[3]);
    }
    text.literal(fmt::format(" /{} {}", key, number_list(list)));
  }
  if (mark.insets.size() == 4) {
    std::vector<double> insets = mark.insets;
    // The insets are distances, so they aren't moved, but each belongs to a side and goes round
    // with the turn: 1 2 3 4 becomes 4 1 2 3 after one quarter.
    std::rotate(insets.begin(), insets.end() - turns, insets.end());
    text.literal(" /RD " + number_list(insets));
  }
  if (!mark.strokes.empty()) {
    text.literal(" /InkList [");
    for (const Stroke& stroke : mark.strokes) text.literal(number_list(numbers(stroke)));
    text.literal("]");
  }
  // The annotation comes last and uses the same list, so its placeholders lead to the objects
  // written above.
  return update.add_object(text.literal(" >>"), objects);
}

}  // namespace pdf_editor::content::marks
