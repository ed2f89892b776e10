/*
 * Lists a document's named form fields and its link annotations as jobs on the engine's queue.
 * Both public calls go through ask, whose job looks the document up by its id and passes it to
 * fields_of or links_of. Each of these begins an edit merely to read through it and never finishes
 * it. Results give a page as its position in the document's page table while the edits go by
 * engine_page, so both functions translate between the two.
 */
#include "pdf_engine/forms/list.h"

#include <algorithm>
#include <map>

#include "pdf_engine/forms/annotations.h"
#include "pdf_engine/forms/form_edits.h"
#include "pdf_engine/pdf/named_dests.h"

namespace pdf_editor::forms {

using namespace engine;
using pdf::acroform::FieldRecord;

namespace {

// Buttons without stored values get the name of their state: on_state when checked, otherwise Off.
// Other kinds keep an empty list.
std::vector<std::string> values_of(const FieldRecord& record) {
  if (!record.is_button() || !record.values.empty()) return record.values;
  return {record.is_checked() ? record.on_state : "Off"};
}

Result<std::vector<NamedField>, EngineError> fields_of(EngineDocument& document) {
  auto edits = TRY(FormEdits::begin(document));
  // From engine_page to the place in the page table; widgets on pages outside the table are
  // skipped below.
  std::map<uint32_t, uint32_t> positions;
  for (uint32_t i = 0; i < document.pages->size(); ++i)
    positions[(*document.pages)[i].engine_page] = i;

  std::vector<NamedField> fields;
  std::map<pdf::Reference, size_t> known;
  for (const PlacedWidget& widget : edits->widgets()) {
    auto position = positions.find(widget.engine_page);
    if (position == positions.end()) continue;
    const FieldRecord& record = widget.record;
    // The index stored here is the one the new entry is about to get, so the push_back has to
    // follow at once. For a field that is known already, emplace changes nothing and returns the
    // old index.
    auto [field, is_new] = known.emplace(record.field, fields.size());
    if (is_new)
      fields.push_back({.name = record.name,
                        .kind = record.kind,
                        .values = values_of(record),
                        .options = record.options,
                        .flags = record.flags,
                        .position = position->second});
    NamedField& entry = fields[field->second];
    entry.position = std::min(entry.position, position->second);
    // The first widget of a button may be off and a later one on. With on states A and B and only
    // B checked, values starts as Off and becomes B here.
    if (record.values.empty() && record.is_checked()) entry.values = {record.on_state};
    entry.widgets.push_back({record.widget, record.on_state});
  }
  // Fields that begin on the same page stay in the order in which their widgets were met.
  std::ranges::stable_sort(fields, {}, &NamedField::position);
  return fields;
}

using PagesById = std::map<pdf::Reference, uint64_t>;

// Dest wins over the action in A. A URI action gives its text, a GoTo action is followed like a
// Dest, and whatever leads to no page of the table gives an empty LinkTarget.
LinkTarget target_of(const pdf::Reader& reader, const pdf::dests::NamedDests& names,
                     const PagesById& pages, const pdf::Dictionary& link) {
  const pdf::Object* destination = link.get("Dest");
  pdf::Object action = reader.resolve(link, "A");
  if (!destination && action.dictionary()) {
    pdf::Object kind = reader.resolve(*action.dictionary(), "S");
    pdf::Object uri = reader.resolve(*action.dictionary(), "URI");
    if (kind.is_name("URI") && uri.string()) return *uri.string();
    // This points into action, which therefore has to live until the destination is resolved.
    if (kind.is_name("GoTo")) destination = action.dictionary()->get("D");
  }
  auto found =
      destination ? pdf::dests::resolve_destination(reader, names, *destination) : std::nullopt;
  auto page = found && found->page ? pages.find(*found->page) : pages.end();
  return page == pages.end() ? LinkTarget() : LinkTarget(page->second);
}

Result<std::vector<ListedLink>, EngineError> links_of(EngineDocument& document) {
  auto objects = TRY(ObjectEdits::begin(document));
  const pdf::Reader& reader = objects->reader();
  PagesById pages;
  for (const PageEntry& entry : *document.pages)
    pages.emplace(objects->pages().at(entry.engine_page).page, entry.key.id);

  std::vector<ListedLink> links;
  std::optional<pdf::dests::NamedDests> names;  // few documents need them
  for (uint32_t position = 0; position < document.pages->size(); ++position) {
    const pdf::PageEntry& page = objects->pages()[(*document.pages)[position].engine_page];
    for (const auto& listed : content::marks::page_annotations(reader, page.page)) {
      if (!listed.id || !listed.annotation ||
          !reader.resolve(*listed.annotation, "Subtype").is_name("Link"))
        continue;
      const pdf::Object* rect = listed.annotation->get("Rect");
      auto box = rect ? pdf::read_box(reader, *rect) : std::nullopt;
      // A link whose Rect cannot be read is left out of the list.
      if (!box) continue;
      if (!names) names = pdf::dests::NamedDests::build(reader);
      links.push_back({position, *listed.id, content::marks::ShownPage(page).to_shown(*box),
                       target_of(reader, *names, pages, *listed.annotation)});
    }
  }
  return links;
}

template <class T>
Ticket<T> ask(const Engine& engine, DocumentId document,
              Result<T, EngineError> (*answer)(EngineDocument&)) {
  // The job captures the id and the function pointer by value, since it may run after ask has
  // returned.
  return engine.submit<T>(Priority::Now, [=](EngineState& state, const EngineRequest&) {
    auto found = state.document(document);
    return found ? answer(**found) : Result<T, EngineError>(Err(found.error()));
  });
}

}  // namespace

Ticket<std::vector<ListedLink>> list_links(const Engine& engine, DocumentId document) {
  return ask(engine, document, links_of);
}

Ticket<std::vector<NamedField>> list_fields(const Engine& engine, DocumentId document) {
  return ask(engine, document, fields_of);
}

}  // namespace pdf_editor::forms
