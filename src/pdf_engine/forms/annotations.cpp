#include "pdf_engine/forms/annotations.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/content/marks/shown_page.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::forms {

using namespace engine;
using pdf::ObjectText;
using pdf::Reference;
using pdf::write::write_reference;
using Kind = EngineError::Kind;

std::string box_text(const pdf::Box& box) {
  return pdf::write::write_numbers(box, 3);
}

Result<pdf::Box, EngineError> page_box(const ObjectEdits& objects, uint32_t engine_page,
                                       const Rect& shown) {
  constexpr float smallest = 6;
  if (!(shown.width >= smallest && shown.height >= smallest))
    return Err(EngineError(Kind::NotApplicable));
  auto box = content::marks::ShownPage(objects.pages().at(engine_page)).to_page(shown);
  if (!std::ranges::all_of(box, [](double edge) { return std::isfinite(edge); }))
    return Err(EngineError(Kind::NotApplicable));
  return box;
}

namespace {

/// What addresses may not hold is written as its code.
std::string address(std::string_view text) {
  std::string result;
  for (char byte : text) {
    if (byte >= 33 && byte <= 126)
      result += byte;
    else
      result += fmt::format("%{:02X}", static_cast<uint8_t>(byte));
  }
  return result;
}

}  // namespace

Result<LinkEntry, EngineError> link_entry(const ObjectEdits& objects,
                                          const EngineDocument& document,
                                          const LinkTarget& target) {
  if (const auto* uri = std::get_if<std::string>(&target))
    return LinkEntry{"A", ObjectText("<< /S /URI /URI ").string(address(*uri)).literal(" >>")};
  const auto* id = std::get_if<uint64_t>(&target);
  auto page = std::ranges::find_if(
      *document.pages, [&](const PageEntry& entry) { return id && entry.key.id == *id; });
  if (page == document.pages->end()) return Err(EngineError(Kind::PageChanged));
  return LinkEntry{
      "Dest",
      fmt::format("[{} /Fit]", write_reference(objects.pages().at(page->engine_page).page))};
}

Result<FoundAnnotation, EngineError> find_annotation(const ObjectEdits& objects, Reference id) {
  auto on_page = [&](uint32_t page) -> std::optional<FoundAnnotation> {
    auto list = content::marks::page_annotations(objects.reader(), objects.pages()[page].page);
    auto found = std::ranges::find(list, id, &content::marks::Listed::id);
    if (found == list.end()) return std::nullopt;
    auto index = static_cast<size_t>(found - list.begin());
    return FoundAnnotation{page, index, std::move(list)};
  };
  // It says itself where it stands, mostly.
  auto annotation = objects.reader().get_object(id);
  const pdf::Object* hint =
      annotation && annotation->dictionary() ? annotation->dictionary()->get("P") : nullptr;
  auto page = std::ranges::find_if(objects.pages(), [&](const pdf::PageEntry& entry) {
    return hint && hint->reference() && entry.page == *hint->reference();
  });
  if (page != objects.pages().end())
    if (auto found = on_page(static_cast<uint32_t>(page - objects.pages().begin()))) return *found;
  for (uint32_t i = 0; i < objects.pages().size(); ++i)
    if (auto found = on_page(i)) return *found;
  return Err(EngineError(Kind::PageChanged));
}

void set_annotations(ObjectEdits& objects, uint32_t engine_page,
                     const std::vector<std::string>& texts) {
  Reference page = objects.pages().at(engine_page).page;
  if (texts.empty())
    objects.remove(page, "Annots");
  else
    objects.set(page, "Annots", fmt::format("[{}]", fmt::join(texts, " ")));
}

}  // namespace pdf_editor::forms
