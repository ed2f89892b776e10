#include "pdf_editor/ai/found_places.h"

#include <fmt/format.h>

#include <algorithm>

namespace pdf_editor::ai {

namespace {
constexpr size_t most_contexts = 200;
constexpr size_t context_width = 40, shown_width = 28;

bool covers(const engine::Rect& area, const engine::Rect& box) {
  const float x = box.x + box.width / 2, y = box.y + box.height / 2;
  return x >= area.x && x <= area.x + area.width && y >= area.y && y <= area.y + area.height;
}
}  // namespace

std::string context_of(const engine::SearchHit& hit, const engine::PageText& text,
                       const std::string& query, size_t width) {
  size_t start = text.chars.size(), end = 0;
  for (size_t i = 0; i < text.chars.size(); ++i) {
    const engine::Rect& box = text.chars[i].box;
    if (box.width <= 0 || box.height <= 0) continue;
    if (!std::ranges::any_of(hit.rects, [&](const auto& area) { return covers(area, box); }))
      continue;
    start = std::min(start, i);
    end = i + 1;
  }
  if (start >= end) return query;
  const size_t before = start - std::min(start, width);
  std::string context = text.text_between(before, end + width);
  std::ranges::replace(context, '\n', ' ');
  std::ranges::replace(context, '\r', ' ');
  return "…" + context + "…";
}

Task<Result<FoundPlaces, ToolError>> find_places(DocumentPtr document, engine::SearchQuery query) {
  const engine::Engine engine = document->engine();
  const engine::DocumentId id = document->engine_id();
  auto hits = co_await engine.find_text(id, query);
  if (!hits)
    co_return Err(ToolError{ToolFailure::Failed,
                            fmt::format("The search failed: {}", hits.error().message())});
  FoundPlaces found{std::move(*hits), {}};
  std::optional<engine::PageText> text;
  for (const engine::SearchHit& hit : found.hits) {
    if (found.contexts.size() == most_contexts) break;
    if (!text || text->position != hit.position) {
      auto read = co_await engine.page_text(id, hit.page);
      text = read ? std::move(*read) : engine::PageText{.position = hit.position};
    }
    found.contexts.push_back({hit.position, context_of(hit, *text, query.text, context_width),
                              context_of(hit, *text, query.text, shown_width)});
  }
  co_return found;
}

}  // namespace pdf_editor::ai
