#include "pdf_engine/content/marks/list.h"

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"

#include <algorithm>

#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content::marks {

using pdf::Object;
using pdf::Reader;

namespace {

constexpr std::pair<std::string_view, MarkKind> kinds[] = {{"Highlight", MarkKind::Highlight},
                                                           {"Underline", MarkKind::Underline},
                                                           {"Squiggly", MarkKind::Underline},
                                                           {"StrikeOut", MarkKind::StrikeOut},
                                                           {"FreeText", MarkKind::TextBox},
                                                           {"Text", MarkKind::Note},
                                                           {"Ink", MarkKind::Ink},
                                                           {"Square", MarkKind::Rectangle},
                                                           {"Circle", MarkKind::Ellipse},
                                                           {"Line", MarkKind::Line},
                                                           {"Stamp", MarkKind::Stamp}};

/// Comments of people, too, though this program makes none like them. What is left belongs to the
/// page: films, printers' marks.
constexpr std::string_view other_comments[] = {"Polygon", "PolyLine",       "Caret",
                                               "Redact",  "FileAttachment", "Sound"};

Capabilities capabilities(MarkKind kind, std::string_view subtype, int64_t flags, bool coloured,
                          bool has_text) {
  enum Flags { ReadOnly = 64, Locked = 128, LockedContents = 512 };
  if (flags & (ReadOnly | Locked)) return {};
  if (kind == MarkKind::Other) {
    if (std::ranges::find(other_comments, subtype) == std::end(other_comments)) return {};
    return {.movable = true,
            .resizable = subtype.starts_with("Poly"),
            .recolourable = coloured && subtype.starts_with("Poly")};
  }
  bool on_text = kind <= MarkKind::StrikeOut, is_text = kind == MarkKind::TextBox;
  return {.movable = true,
          .resizable = !on_text && kind != MarkKind::Note,
          .recolourable = coloured || is_text,
          .text_editable = (is_text || kind == MarkKind::Note || (on_text && has_text)) &&
                           !(flags & LockedContents)};
}

MarkKind kind_of_stamp(const Reader& reader, const pdf::Dictionary& annotation) {
  const Object icon = reader.resolve(annotation, "Name");
  if (icon.is_name(signature_icon)) return MarkKind::Signature;
  if (icon.is_name(check_icon)) return MarkKind::Check;
  const bool is_picture =
      icon.is_name(picture_icon) || reader.resolve(annotation, "IT").is_name("StampImage");
  return is_picture ? MarkKind::Picture : MarkKind::Stamp;
}

/// Whether a line has the head of an arrow.
bool points(const Reader& reader, const pdf::Dictionary& annotation) {
  const Object ends = reader.resolve(annotation, "LE");
  return ends.array() && std::ranges::any_of(*ends.array(), [](const pdf::Spanned& end) {
           return end.value.name() && end.value.name()->ends_with("Arrow");
         });
}

/// The lines of text that a highlight and its like lie over.
std::vector<Rect> marked_lines(const Reader& reader, const pdf::Dictionary& annotation,
                               const ShownPage& page) {
  const Object* value = annotation.get("QuadPoints");
  auto numbers = value ? pdf::read_numbers(reader, *value) : std::nullopt;
  std::vector<Rect> lines;
  for (size_t i = 0; numbers && i + 7 < numbers->size(); i += 8) {
    std::vector<Point> corners;
    for (size_t at = i; at < i + 8; at += 2)
      corners.push_back(page.to_shown((*numbers)[at], (*numbers)[at + 1]));
    lines.push_back(bounds_of(corners));
  }
  return lines;
}

std::vector<Stroke> strokes_of(const Reader& reader, const pdf::Dictionary& annotation,
                               const ShownPage& page) {
  std::vector<Stroke> strokes;
  const auto add = [&](const Object* value) {
    const auto numbers = value ? pdf::read_numbers(reader, *value) : std::nullopt;
    Stroke stroke;
    for (size_t i = 0; numbers && i + 1 < numbers->size(); i += 2)
      stroke.push_back(page.to_shown((*numbers)[i], (*numbers)[i + 1]));
    if (!stroke.empty()) strokes.push_back(std::move(stroke));
  };
  const Object subtype = reader.resolve(annotation, "Subtype");
  if (subtype.is_name("Ink")) {
    const Object list = reader.resolve(annotation, "InkList");
    if (list.array())
      for (const pdf::Spanned& element : *list.array()) add(&element.value);
  } else if (subtype.is_name("PolyLine")) {
    add(annotation.get("Vertices"));
  } else if (subtype.is_name("Line") && !annotation.get("LL")) {  // else it is drawn beside them
    add(annotation.get("L"));
  }
  return strokes;
}

/// Some programs give marks an empty box, and only say which points they go through.
Rect box_of_points(const Reader& reader, const pdf::Dictionary& annotation, const ShownPage& page,
                   const Rect& otherwise) {
  Stroke points;
  for (const char* key : {"QuadPoints", "L", "Vertices"}) {
    const Object* value = annotation.get(key);
    const auto numbers = value ? pdf::read_numbers(reader, *value) : std::nullopt;
    for (size_t i = 0; numbers && i + 1 < numbers->size(); i += 2)
      points.push_back(page.to_shown((*numbers)[i], (*numbers)[i + 1]));
  }
  return points.empty() ? otherwise : bounds_of(points);
}

}  // namespace

std::vector<Listed> page_annotations(const Reader& reader, pdf::Reference page) {
  std::vector<Listed> result;
  auto holder = reader.get_object(page);
  const Object* value =
      holder && holder->dictionary() ? holder->dictionary()->get("Annots") : nullptr;
  if (!value) return result;
  Object list = *value;
  if (value->reference()) {
    holder = reader.get_object(*value->reference());
    if (!holder) return result;
    list = holder->value;
  }
  if (!list.array()) return result;
  for (const pdf::Spanned& element : *list.array()) {
    Listed& listed = result.emplace_back();
    if (element.value.reference()) listed.id = *element.value.reference();
    listed.text = listed.id ? pdf::write::write_reference(*listed.id)
                            : pdf::text_for(reader, *holder, element.value, element.span, page);
    listed.annotation = reader.resolve_dictionary(element.value);
  }
  return result;
}

std::optional<MarkEntry> mark_entry(const Reader& reader, const Listed& listed,
                                    const ShownPage& page) {
  if (!listed.annotation) return std::nullopt;
  const pdf::Dictionary& annotation = *listed.annotation;
  Object subtype = reader.resolve(annotation, "Subtype");
  for (std::string_view other : {"Link", "Popup", "Widget"})
    if (!subtype.name() || subtype.is_name(other)) return std::nullopt;

  MarkEntry entry;
  auto kind =
      std::ranges::find(kinds, *subtype.name(), &std::pair<std::string_view, MarkKind>::first);
  if (kind != std::end(kinds)) entry.kind = kind->second;
  entry.subtype = *subtype.name();
  if (entry.kind == MarkKind::Stamp) entry.kind = kind_of_stamp(reader, annotation);
  if (entry.kind == MarkKind::Line && points(reader, annotation)) entry.kind = MarkKind::Arrow;
  const bool is_plain_note = entry.kind == MarkKind::Note && !annotation.get("AP");
  if (const Object* box = annotation.get("Rect"))
    if (auto edges = pdf::read_box(reader, *box)) {
      // Without a look it is drawn as a small sheet, however small or large its place.
      constexpr double sheet = 20;
      if (is_plain_note) {
        const double left = std::min(edges->at(0), edges->at(2));
        const double top = std::max(edges->at(1), edges->at(3));
        edges = {left, top - sheet, left + sheet, top};
      }
      entry.box = page.to_shown(*edges);
    }
  constexpr float no_size = 0.1f;
  if (std::max(entry.box.width, entry.box.height) < no_size)
    entry.box = box_of_points(reader, annotation, page, entry.box);
  for (const char* key : {"IC", "C"})  // without a border, a shape has the colour that fills it
    if (auto colour = read_colour(reader, annotation, key)) entry.colour = to_colour(*colour);
  auto text = [&](std::string_view key) {
    Object value = reader.resolve(annotation, key);
    return value.string() ? text_of_annotation(*value.string()) : std::string();
  };
  entry.text = text("Contents");
  entry.author = text("T");
  entry.modified = pdf::date::parse_pdf_date(text("M"));
  if (const Object* answered = annotation.get("IRT"); answered && answered->reference())
    entry.reply_to = answered->reference()->number;
  int64_t flags = reader.resolve(annotation, "F").integer().value_or(0);
  enum Flags { Hidden = 2, NoView = 32 };
  entry.hidden = flags & (Hidden | NoView);
  if (listed.id) {
    entry.id.object = listed.id->number;
    entry.can = capabilities(entry.kind, entry.subtype, flags, entry.colour || is_plain_note,
                             !entry.text.empty());
  }
  if (entry.kind <= MarkKind::StrikeOut) entry.lines = marked_lines(reader, annotation, page);
  entry.strokes = strokes_of(reader, annotation, page);
  if (entry.kind == MarkKind::TextBox)
    if (auto mark = read_annotation(reader, annotation, page)) {
      const auto& text_box = std::get<TextBox>(mark->shape);
      entry.style = text_box.style;
      entry.text_box = text_box.box;
      if (!text_box.callout.empty()) entry.strokes = {text_box.callout};
      entry.text_turns = text_box.turns;
      entry.colour = mark->colour;
    }
  return entry;
}

std::vector<MarkEntry> list_marks(const Reader& reader, const std::vector<pdf::PageEntry>& pages,
                                  const std::vector<engine::PageEntry>& shown,
                                  std::optional<uint32_t> only_position) {
  std::vector<MarkEntry> marks;
  for (uint32_t position = 0; position < shown.size(); ++position) {
    if (only_position && *only_position != position) continue;
    const pdf::PageEntry& page = pages[shown[position].engine_page];
    for (const Listed& listed : page_annotations(reader, page.page)) {
      auto entry = mark_entry(reader, listed, ShownPage(page));
      if (!entry) continue;
      entry->position = position;
      entry->id.page_id = shown[position].key.id;
      marks.push_back(std::move(*entry));
    }
  }
  return marks;
}

engine::Ticket<std::vector<MarkEntry>> marks_of(const engine::Engine& engine, engine::DocumentId id,
                                                std::optional<engine::PageSelector> page) {
  using Reply = Result<std::vector<MarkEntry>, engine::EngineError>;
  return engine.submit<std::vector<MarkEntry>>(
      engine::Priority::Soon,
      [=](engine::EngineState& state, const engine::EngineRequest&) -> Reply {
        engine::EngineDocument* document = TRY(state.document(id));
        std::optional<uint32_t> position;
        if (page) position = TRY(engine::resolve_page(document->pages, *page)).position;
        const auto objects = TRY(document->objects());
        return list_marks(objects->reader, objects->pages.pages, *document->pages, position);
      });
}

}  // namespace pdf_editor::content::marks
