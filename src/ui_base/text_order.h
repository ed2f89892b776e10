#pragma once

#include <compare>
#include <optional>

#include "ui_base/text_selection.h"

// Which texts a window shows, and in which order they are read.

namespace ui_base::text_selection {

struct TextId {
  uint64_t view = 0, passage = 0;
  bool operator==(const TextId&) const = default;
};

/// The texts of a view. Their order is the view's own and stays when some scroll out of sight.
struct ViewTexts {
  uint64_t key = 0, scope = 0;
  std::shared_ptr<const Passages> all;  ///< as the view names them
  Passages painted = {};                ///< else
  std::vector<uint64_t> grounds = {};   ///< hitboxes of the room between them

  const Passages& texts() const { return all ? *all : painted; }
};

/// A text as it stands on the screen.
struct PaintedText {
  TextId id;
  std::shared_ptr<const TextPlace> place;
  framework::Bounds bounds, mask;  ///< of itself, and of what it lies in
  uint64_t hitbox = 0;

  framework::Bounds visible() const { return bounds.intersect(mask); }
};

struct Spot {
  size_t view = 0, passage = 0, offset = 0;
  auto operator<=>(const Spot&) const = default;
};

class TextOrder {
 public:
  std::vector<ViewTexts> views;
  std::vector<PaintedText> painted;
  std::vector<uint64_t> keepers;  ///< hitboxes of areas whose presses select nothing

  std::optional<Spot> find(TextId id, size_t offset = 0) const;
  const Passage& passage(const Spot& spot) const { return views[spot.view].texts()[spot.passage]; }
  const PaintedText* painted_as(TextId id) const;
  /// Whether all between the two still says in `next` what it says here. It may have grown.
  bool is_kept(const Spot& first, const Spot& last, const TextOrder& next) const;
  /// `f(passage, start, end, spot)` for what lies between the two in a layer.
  template <class F>
  void each_between(const Spot& first, const Spot& last, uint64_t scope, F f) const {
    for (Spot at = first; at.view <= last.view && at.view < views.size(); at = {at.view + 1}) {
      const ViewTexts& view = views[at.view];
      if (view.scope != scope) continue;
      for (; at.passage < view.texts().size(); ++at.passage) {
        bool is_last = at.view == last.view && at.passage == last.passage;
        const Passage& text = view.texts()[at.passage];
        size_t start = at.view == first.view && at.passage == first.passage ? first.offset : 0;
        size_t end = is_last ? last.offset : text.text.size();
        if (end = std::min(end, text.text.size()); start < end) f(text, start, end, view);
        if (is_last) return;
      }
    }
  }
};

}  // namespace ui_base::text_selection
