#include "pdf_engine/engine/saving/page_order.h"

#include <algorithm>
#include <array>
#include <unordered_map>
#include <unordered_set>

#include "pdf_engine/engine/saving/arrange_page_tree.h"
#include "pdf_engine/engine/saving/page_labels.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/incremental_update.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/field_pruning.h"

namespace pdf_editor::save {

using engine::EngineError;
using namespace pdf;
using pdf::update::IncrementalUpdate;

namespace {

EngineError failure(std::string reason) {
  return EngineError::failed("the pages could not be put in order: " + std::move(reason));
}

/// An explicit destination that names its page by its place in the file: [3 /Fit]. That page may
/// stand elsewhere now.
bool names_page_by_place(const Object& value) {
  const auto* parts = value.array();
  if (!parts || parts->size() < 2 || !(*parts)[0].value.integer()) return false;
  const std::string* view = (*parts)[1].value.name();
  constexpr std::array<std::string_view, 8> views = {"XYZ",  "Fit",  "FitH",  "FitV",
                                                     "FitR", "FitB", "FitBH", "FitBV"};
  return view && std::ranges::find(views, *view) != views.end();
}

using TakenOver = std::unordered_map<Reference, Reference>;

/// Makes everything in the file refer to the pages as they will be.
class PageReferences {
 public:
  PageReferences(const Reader& reader, const std::vector<PageEntry>& pages,
                 const std::vector<uint32_t>& order, const TakenOver& taken_over)
      : reader_(reader), pages_(pages), taken_over_(taken_over) {
    for (const PageEntry& page : pages) removed_.insert(page.page);
    for (uint32_t number : order)
      if (number < pages.size()) removed_.erase(pages[number].page);
    for (const auto& [copy, original] : taken_over) replaced_.insert(original);
  }

  void update_all(IncrementalUpdate& update) {
    for (Reference id : reader_.live_object_ids()) {
      auto object = reader_.get_object(id);
      if (!object || object->is_stream || replaced_.contains(id)) continue;
      edits_.clear();
      visit(object->value, object->span);
      forget_words(object->value);
      auto original = taken_over_.find(id);
      Reference target = original == taken_over_.end() ? id : original->second;
      if (edits_.empty() && target == id) continue;
      // A page that moves to another object number needs strings encrypted for that one.
      if (target != id && reader_.is_encrypted())
        edit::replace_strings(
            object->value, object->span,
            [&](std::string_view text) {
              return security::encrypt_string(reader_.security(), target, text);
            },
            edits_);
      if (auto text = edit::apply_edits(std::move(edits_), object->source, object->span))
        update.write_object(target, std::move(*text));
    }
  }

 private:
  void visit(const Object& value, Span span) {
    if (const Reference* reference = value.reference()) {
      auto original = taken_over_.find(*reference);
      if (original != taken_over_.end())
        edit::push_edit(edits_, span, write::write_reference(original->second));
    } else if (names_page_by_place(value)) {
      const Spanned& place = value.array()->front();
      int64_t number = *place.value.integer();
      if (number >= 0 && static_cast<size_t>(number) < pages_.size())
        edit::push_edit(edits_, place.span, write::write_reference(pages_[number].page));
    } else if (const auto* elements = value.array()) {
      for (const Spanned& element : *elements) visit(element.value, element.span);
    } else if (const Dictionary* dictionary = value.dictionary()) {
      // Other files' pages keep their numbers.
      const Object* action = dictionary->get("S");
      if (action && (action->is_name("GoToR") || action->is_name("GoToE"))) return;
      for (const DictEntry& entry : dictionary->entries) visit(entry.value, entry.value_span());
    }
  }

  /// The structure tree repeats words of the pages, for screen readers.
  void forget_words(const Object& element) {
    const Object* page = element.dictionary() ? element.dictionary()->get("Pg") : nullptr;
    if (!page || !page->reference() || !removed_.contains(*page->reference())) return;
    for (const DictEntry& entry : element.dictionary()->entries)
      if (entry.key == "ActualText" || entry.key == "Alt" || entry.key == "E")
        edit::push_edit(edits_, entry.entry_span(), "");
  }

  const Reader& reader_;
  const std::vector<PageEntry>& pages_;
  const TakenOver& taken_over_;
  std::unordered_set<Reference> replaced_, removed_;
  std::vector<edit::ByteEdit> edits_;
};

}  // namespace

bool is_file_order(const std::vector<uint32_t>& order, uint32_t pages) {
  if (order.size() != pages) return false;
  for (uint32_t i = 0; i < pages; ++i)
    if (order[i] != i) return false;
  return true;
}

Result<SourceBytes, EngineError> apply_page_order(const SourceBytes& file,
                                                  const std::optional<std::string>& password,
                                                  const PageOrder& page_order) {
  const std::vector<uint32_t>& order = page_order.pages;
  auto reader = Reader::open(file, {.password = password.value_or("")});
  if (!reader) return Err(failure(reader.error().message()));
  auto tree = read_page_tree(*reader);
  if (!tree) return Err(failure(tree.error().message()));
  auto update = IncrementalUpdate::open(*reader);
  if (!update) return Err(failure(update.error().message()));

  const auto& pages = tree->pages;
  TakenOver taken_over;
  for (auto [copy, original] : page_order.stand_ins)
    if (copy < pages.size() && original < pages.size())
      taken_over[pages[copy].page] = pages[original].page;
  PageReferences(*reader, pages, order, taken_over).update_all(*update);

  std::vector<bool> kept(pages.size());
  std::vector<Reference> targets;
  std::unordered_set<Reference> kept_objects;
  for (uint32_t number : order) {
    if (number >= kept.size() || kept[number]) return Err(failure("a page is missing"));
    kept[number] = true;
    auto original = taken_over.find(pages[number].page);
    targets.push_back(original == taken_over.end() ? pages[number].page : original->second);
    kept_objects.insert(targets.back());
  }
  arrange_page_tree(*reader, *tree, order, targets, *update);
  write_page_labels(*reader, page_order.labelled_as, *update);
  if (order.size() < pages.size()) prune_removed_page_fields(*reader, *tree, kept, *update);
  for (const PageEntry& page : pages)
    if (!kept_objects.contains(page.page)) update->write_object(page.page, std::string("null"));

  auto result = std::move(*update).append();
  if (!result) return Err(failure(result.error().message()));
  return std::move(*result);
}

}  // namespace pdf_editor::save
