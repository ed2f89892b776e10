#pragma once

#include "ui_base/auto_scroll.h"
#include "ui_base/text_order.h"
#include "ui_base/touch_selection.h"

namespace ui_base::text_selection {

/// What is selected in a window, and the drag that selects it. Frames only report what they paint;
/// the order of texts is taken over between two of them.
class WindowSelection {
 public:
  using Point = framework::Point;
  using Window = framework::Window;
  static WindowSelection& of(Window& window) { return window.value<WindowSelection>(); }

  // --- While a frame is made -------------------------------------------------------------------

  void begin_frame(Window& window);
  void begin_paint() { is_painted_ = true; }
  /// Around each phase of a view's content.
  void enter(uint64_t view) { around_.push_back(view); }
  void leave() { around_.pop_back(); }
  bool is_in_view() const { return !around_.empty(); }
  void add_view(uint64_t view, std::shared_ptr<const Passages> all, std::vector<uint64_t> grounds);
  /// The text that is being made now. One outside of all views is a view of its own.
  TextId id_of(uint64_t passage) const {
    return {around_.empty() ? passage : around_.back(), passage};
  }
  void add_keeper(uint64_t hitbox) { painting_.keepers.push_back(hitbox); }
  void add(PaintedText painted, Passage passage, Window& window);
  /// The part of it that is selected. `text` is what it says now.
  std::optional<std::pair<size_t, size_t>> range_in(TextId id, const SharedString& text,
                                                    Window& window) const;
  /// What the areas around the text should show in this frame, since a drag rests at their edge.
  std::optional<framework::Bounds> wanted_by(TextId id, const framework::Bounds& mask);

  uint64_t painted_scope = 0;     ///< of what is being painted
  std::vector<uint64_t> grounds;  ///< of the view that is being laid out, see `ground`

  // --- What others ask -------------------------------------------------------------------------

  std::string text(Window& window);
  std::vector<SelectedPart> parts_of(const Passages& view, Window& window);
  void clear(Window& window);
  void set_scope(uint64_t scope, Window& window);
  bool is_over_text(Point at, Window& window);
  void select_all(uint64_t view, Window& window);
  bool is_empty() const { return !anchor_ || *anchor_ == *head_; }

  // --- The pointer -----------------------------------------------------------------------------

  void press(const framework::PressEvent& event, Window& window);
  void drag(Point at, Window& window);
  void end_drag();
  bool is_dragging() const { return is_dragging_; }
  /// A finger that rests on a word selects it, and more when it moves on; then the ends have
  /// handles.
  void hold(const framework::TouchEvent& event, Window& window);

 private:
  enum class Unit : uint8_t { Character, Word, Line };
  struct End {
    TextId text;
    size_t offset = 0;
    bool operator==(const End&) const = default;
  };
  struct Ordered {
    Spot first, last;
    bool is_reversed = false;
  };
  /// Asks the areas around a text to scroll on.
  struct Scroll {
    TextId text;
    Point by;  ///< pixels; positive goes right and down
  };
  struct Ticker;

  void settle(Window& window);
  std::optional<Ordered> ordered() const;
  void forget();

  const PaintedText* text_at(Point at, const Window& window) const;
  const PaintedText* nearest(Point at) const;
  size_t offset_at(const PaintedText& text, Point at) const;
  std::pair<size_t, size_t> unit_at(const PaintedText& text, Point at) const;
  void begin(const PaintedText& text, Point at, Unit unit);
  void extend(Point at);

  bool aim(Point at);
  void follow(Point at, Window& window);
  bool scroll_on(Window& window);

  std::optional<framework::Bounds> caret_at(const End& end) const;
  std::optional<touch_selection::Ends> ends() const;
  void offer_handles(Window& window);
  touch_selection::Handle move_handle(touch_selection::Handle handle, Point to, Window& window);

  TextOrder shown_, painting_;  ///< by the last whole frame, and by the one that is being made
  bool is_painted_ = false, has_moved_ = false;
  uint64_t frame_ = 0;
  std::vector<uint64_t> around_;
  uint64_t scope_ = 0;

  std::optional<End> anchor_, head_;
  Unit unit_ = Unit::Character;
  struct {
    TextId text;
    size_t start = 0, end = 0;
  } origin_;  ///< the word or line that a drag began with
  bool was_active_ = false;
  bool is_dragging_ = false, is_held_ = false;  ///< by a finger
  Point pressed_at_, pointer_;
  std::vector<Scroll> scrolls_;
  uint64_t moved_in_ = 0;  ///< the last frame in which scrolling moved the texts
  auto_scroll::AutoScroll auto_scroll_;
  framework::Entity<Ticker> ticker_;
};

}  // namespace ui_base::text_selection
