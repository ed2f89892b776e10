/*
 * Looks up texts by their ids and tells whether a stretch of them survives into another order. A
 * Spot holds indices into the order that made it, so it must be found again by id in any other.
 */
#include "ui_base/text_order.h"

#include <algorithm>

namespace ui_base::text_selection {

std::optional<Spot> TextOrder::find(TextId id, size_t offset) const {
  auto view = std::ranges::find(views, id.view, &ViewTexts::key);
  if (view == views.end()) return std::nullopt;
  const Passages& texts = view->texts();
  // Named passages are counted; others are few.
  size_t place = id.passage - 1;
  if (place >= texts.size() || texts[place].key != id.passage)
    place =
        static_cast<size_t>(std::ranges::find(texts, id.passage, &Passage::key) - texts.begin());
  if (place == texts.size()) return std::nullopt;
  return Spot{static_cast<size_t>(view - views.begin()), place, offset};
}

const PaintedText* TextOrder::painted_as(TextId id) const {
  auto found = std::ranges::find(painted, id, &PaintedText::id);
  return found == painted.end() ? nullptr : &*found;
}

bool TextOrder::is_kept(const Spot& first, const Spot& last, const TextOrder& next) const {
  for (size_t i = first.view; i <= last.view; ++i) {
    const ViewTexts& view = views[i];
    auto now = std::ranges::find(next.views, view.key, &ViewTexts::key);
    if (now == next.views.end()) return false;
    // The same shared list cannot differ. Two views without one would compare equal as null, hence
    // the first check.
    if (view.all && view.all == now->all) continue;
    size_t start = i == first.view ? first.passage : 0;
    size_t end = i == last.view ? last.passage + 1 : view.texts().size();
    // Whole passages are compared, whatever the offsets: "Hello" is kept in "Hello world" but not
    // in "Help".
    for (size_t at = start; at < end; ++at) {
      const Passage& text = view.texts()[at];
      auto spot = next.find({view.key, text.key});
      if (!spot || !next.passage(*spot).text.view().starts_with(text.text.view())) return false;
    }
  }
  return true;
}

}  // namespace ui_base::text_selection
