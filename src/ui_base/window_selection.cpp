#include "ui_base/window_selection.h"

#include <algorithm>

#include "ui_base/global_state.h"
#include "ui_base/input/text.h"

namespace ui_base::text_selection {

using namespace framework;

/// Lives as long as the window's selection does, so that no drag scrolls a window that is gone.
struct WindowSelection::Ticker : Model {
  explicit Ticker(WindowId id) : window(id) {}
  WindowHandle window;
};

// --- What is painted -----------------------------------------------------------------------------

void WindowSelection::begin_frame(Window& window) {
  settle(window);
  painting_ = {};
  around_.clear();
  ++frame_;
  // Whoever went to another program mostly let the button go there.
  const bool is_active = window.is_active();
  if (std::exchange(was_active_, is_active) && !is_active) end_drag();
  // Texts that scrolled under a resting pointer: it now means another place.
  if (std::exchange(has_moved_, false) && is_dragging_) {
    moved_in_ = frame_;
    extend(pointer_);
  }
}

void WindowSelection::settle(Window& window) {
  if (!std::exchange(is_painted_, false)) return;
  if (anchor_) {
    auto span = ordered();
    if (!span || !shown_.is_kept(span->first, span->last, painting_)) {
      forget();
      window.refresh();
    }
  }
  shown_ = std::exchange(painting_, {});
}

void WindowSelection::add_view(uint64_t view, std::shared_ptr<const Passages> all,
                               std::vector<uint64_t> grounds) {
  painting_.views.push_back(
      {.key = view, .scope = painted_scope, .all = std::move(all), .grounds = std::move(grounds)});
}

void WindowSelection::add(PaintedText painted, Passage passage, Window& window) {
  auto view = std::find_if(painting_.views.rbegin(), painting_.views.rend(),
                           [&](const ViewTexts& it) { return it.key == painted.id.view; });
  if (view == painting_.views.rend()) {
    add_view(painted.id.view, {}, {});
    view = painting_.views.rbegin();
  }
  if (!view->all) view->painted.push_back(std::move(passage));
  if (is_dragging_ || touch_selection::current(window)) {
    const PaintedText* before = shown_.painted_as(painted.id);
    if (!before || before->bounds.origin != painted.bounds.origin) {
      has_moved_ = true;
      window.refresh();
    }
  }
  painting_.painted.push_back(std::move(painted));
}

std::optional<std::pair<size_t, size_t>> WindowSelection::range_in(TextId id,
                                                                   const SharedString& text,
                                                                   Window& window) const {
  if (is_empty() || painted_scope != scope_) return std::nullopt;
  auto span = ordered();
  auto here = shown_.find(id);
  // What is new is known from the next frame on.
  if (!span || !here || !text.view().starts_with(shown_.passage(*here).text.view())) {
    window.refresh();
    return std::nullopt;
  }
  auto place = [](const Spot& spot) { return std::pair(spot.view, spot.passage); };
  if (place(*here) < place(span->first) || place(*here) > place(span->last)) return std::nullopt;
  size_t start = place(*here) == place(span->first) ? span->first.offset : 0;
  size_t end = place(*here) == place(span->last) ? span->last.offset : text.size();
  end = std::min(end, text.size());
  return start < end ? std::optional(std::pair(start, end)) : std::nullopt;
}

// --- What is selected ----------------------------------------------------------------------------

std::optional<WindowSelection::Ordered> WindowSelection::ordered() const {
  if (!anchor_ || !head_) return std::nullopt;
  auto anchor = shown_.find(anchor_->text, anchor_->offset);
  auto head = shown_.find(head_->text, head_->offset);
  if (!anchor || !head) return std::nullopt;
  if (*head < *anchor) return Ordered{*head, *anchor, true};
  return Ordered{*anchor, *head, false};
}

std::string WindowSelection::text(Window& window) {
  settle(window);
  std::string all;
  if (auto span = ordered())
    shown_.each_between(span->first, span->last, scope_,
                        [&](const Passage& text, size_t start, size_t end, const ViewTexts&) {
                          if (!all.empty()) all += text.separator.view();
                          all += text.text.view().substr(start, end - start);
                        });
  return all;
}

std::vector<SelectedPart> WindowSelection::parts_of(const Passages& view, Window& window) {
  settle(window);
  std::vector<SelectedPart> parts;
  if (auto span = ordered())
    shown_.each_between(span->first, span->last, scope_,
                        [&](const Passage& text, size_t start, size_t end, const ViewTexts& it) {
                          if (it.all.get() == &view) parts.push_back({text.key, start, end});
                        });
  return parts;
}

void WindowSelection::forget() {
  end_drag();
  anchor_.reset();
  head_.reset();
}

void WindowSelection::clear(Window& window) {
  if (anchor_) window.refresh();
  forget();
}

void WindowSelection::set_scope(uint64_t scope, Window& window) {
  if (std::exchange(scope_, scope) != scope) clear(window);
}

bool WindowSelection::is_over_text(Point at, Window& window) {
  settle(window);
  return text_at(at, window) != nullptr;
}

void WindowSelection::select_all(uint64_t key, Window& window) {
  settle(window);
  auto view = std::ranges::find(shown_.views, key, &ViewTexts::key);
  if (view == shown_.views.end() || view->texts().empty()) return;
  const Passage &first = view->texts().front(), &last = view->texts().back();
  anchor_ = End{{key, first.key}, 0};
  head_ = End{{key, last.key}, last.text.size()};
  window.refresh();
}

// --- Where the pointer is ------------------------------------------------------------------------

const PaintedText* WindowSelection::text_at(Point at, const Window& window) const {
  auto hit = window.hitboxes_at_pointer();
  for (const PaintedText& text : shown_.painted) {
    auto spot = shown_.find(text.id);
    if (!spot || shown_.views[spot->view].scope != scope_ || !text.visible().contains(at)) continue;
    // Something that lies above it takes the press.
    if (!hit.empty() && std::ranges::find(hit, text.hitbox) == hit.end()) continue;
    return &text;
  }
  return nullptr;
}

const PaintedText* WindowSelection::nearest(Point at) const {
  const PaintedText* best = nullptr;
  // The text in the pointer's row, else the one above it, else the one below.
  auto distance = [at](const Bounds& seen) {
    float beside = std::max({seen.left() - at.x, at.x - seen.right(), 0.f});
    int rank = seen.bottom() <= at.y ? 1 : seen.top() > at.y ? 2 : 0;
    float away = std::max({seen.top() - at.y, at.y - seen.bottom(), 0.f});
    return std::tuple(rank, away, beside);
  };
  for (const PaintedText& text : shown_.painted) {
    auto spot = shown_.find(text.id);
    if (!spot || shown_.views[spot->view].scope != scope_ || text.visible().is_empty()) continue;
    if (!best || distance(text.visible()) < distance(best->visible())) best = &text;
  }
  return best;
}

size_t WindowSelection::offset_at(const PaintedText& text, Point at) const {
  // What is out of sight is not meant.
  at.y = std::clamp(at.y, text.mask.top(), std::max(text.mask.top(), text.mask.bottom() - 1));
  if (at.y < text.bounds.top()) return 0;
  auto spot = shown_.find(text.id);
  size_t length = spot ? shown_.passage(*spot).text.size() : 0;
  return at.y >= text.bounds.bottom() ? length : std::min(text.place->closest_index(at), length);
}

std::pair<size_t, size_t> WindowSelection::unit_at(const PaintedText& text, Point at) const {
  auto spot = shown_.find(text.id);
  size_t offset = offset_at(text, at);
  if (!spot || unit_ == Unit::Character) return {offset, offset};
  input::Text all(shown_.passage(*spot).text.str());
  // The letter's right half counts as well, though a caret would stand behind it.
  offset = all.clip(text.place->index_at(at).value_or(offset));
  input::TextRange unit{offset, offset};
  if (unit_ == Unit::Line) unit = all.line_around(offset);
  if (unit_ == Unit::Word) unit = all.word_at(offset).value_or(unit);
  return {unit.start, unit.end};
}

// --- Dragging ------------------------------------------------------------------------------------

void WindowSelection::begin(const PaintedText& text, Point at, Unit unit) {
  unit_ = unit;
  auto [start, end] = unit_at(text, at);
  origin_ = {text.id, start, end};
  anchor_ = End{text.id, start};
  head_ = End{text.id, end};
}

void WindowSelection::press(const PressEvent& event, Window& window) {
  settle(window);
  bool extends = event.modifiers.shift && anchor_ && event.click_count == 1;
  bool is_taken = global_state::GlobalState::current().pointer_press_taken;
  const PaintedText* text = text_at(event.position, window);
  auto hit = window.hitboxes_at_pointer();
  if (std::ranges::find_first_of(hit, shown_.keepers) != hit.end()) return;
  // A drag may begin between the texts of a view.
  auto is_ground = [&](const ViewTexts& view) {
    return std::ranges::find(view.grounds, hit.front()) != view.grounds.end();
  };
  if (!text && !hit.empty() && std::ranges::any_of(shown_.views, is_ground))
    text = nearest(event.position);
  if (!text || is_taken) return extends ? void() : clear(window);
  // A text that the first click has brought up was not double-clicked.
  const bool goes_on = event.click_count > 1 && anchor_ && origin_.text == text->id;
  pressed_at_ = pointer_ = event.position;
  is_dragging_ = true;
  if (extends)
    extend(event.position);
  else
    begin(*text, event.position,
          !goes_on                 ? Unit::Character
          : event.click_count >= 3 ? Unit::Line
                                   : Unit::Word);
  if (event.is_touch && event.click_count > 1 && !is_empty()) {
    end_drag();
    offer_handles(window);
  }
  window.refresh();
}

void WindowSelection::extend(Point at) {
  const PaintedText* text = nearest(at);
  auto origin = shown_.find(origin_.text, origin_.start);
  if (!text || !origin) return;
  auto [start, end] = unit_at(*text, at);
  auto here = shown_.find(text->id, start);
  if (!here) return;
  // The word or line that the drag began with stays selected.
  if (*here < *origin) {
    anchor_ = End{origin_.text, origin_.end};
    head_ = End{text->id, start};
  } else {
    anchor_ = End{origin_.text, origin_.start};
    head_ = End{text->id, text->id == origin_.text ? std::max(end, origin_.end) : end};
  }
}

void WindowSelection::drag(Point at, Window& window) {
  if (!is_dragging_) return;
  settle(window);
  pointer_ = at;
  extend(at);
  follow(at, window);
  window.refresh();
}

void WindowSelection::end_drag() {
  is_dragging_ = false;
  scrolls_.clear();
  auto_scroll_.stop();
}

void WindowSelection::hold(const TouchEvent& event, Window& window) {
  if (event.phase == GesturePhase::Began) {
    settle(window);
    const PaintedText* text = text_at(event.start, window);
    if (!text) return;
    auto before = std::tuple(anchor_, head_, origin_.text, origin_.start, origin_.end, unit_);
    begin(*text, event.start, Unit::Word);
    if (is_empty() || !window.claim_gesture(EntityId())) {
      std::tie(anchor_, head_, origin_.text, origin_.start, origin_.end, unit_) = before;
      return;
    }
    pressed_at_ = pointer_ = event.start;
    is_dragging_ = is_held_ = true;
    window.stop_propagation();
    window.refresh();
    return;
  }
  if (!is_held_) return;
  if (event.phase == GesturePhase::Moved) return drag(event.position, window);
  is_held_ = false;
  end_drag();
  if (!is_empty()) offer_handles(window);
}

// --- Scrolling on at the edge --------------------------------------------------------------------

bool WindowSelection::aim(Point at) {
  scrolls_.clear();
  const PaintedText* text = nearest(at);
  if (!text) return false;
  // Within a view, code and tables scroll by themselves: the highest area is the view's.
  const PaintedText* highest = text;
  for (const PaintedText& it : shown_.painted)
    if (it.id.view == text->id.view && !it.visible().is_empty() &&
        it.mask.size.height > highest->mask.size.height)
      highest = &it;
  // A drag that begins close to the edge only scrolls when it gets closer.
  auto speed = [](float at, float pressed, float low, float high) {
    float below = at - high + std::clamp(high - pressed, 0.f, 16.f);
    float above = low + std::clamp(pressed - low, 0.f, 16.f) - at;
    float beyond = std::max(below, above);
    if (beyond <= 0) return 0.f;
    return (below > above ? 1.f : -1.f) * (12 + 52 * std::min(beyond / 96, 1.f));
  };
  const Bounds &area = highest->mask, &own = text->mask;
  if (float by = speed(at.y, pressed_at_.y, area.top(), area.bottom()); by != 0)
    scrolls_.push_back({highest->id, {0, by}});
  bool is_cut = text->bounds.left() < own.left() - 1 || text->bounds.right() > own.right() + 1;
  if (float by = speed(at.x, pressed_at_.x, own.left(), own.right()); is_cut && by != 0)
    scrolls_.push_back({text->id, {by, 0}});
  return !scrolls_.empty();
}

void WindowSelection::follow(Point at, Window& window) {
  if (!aim(at)) return auto_scroll_.stop();
  moved_in_ = frame_;
  if (auto_scroll_.is_running()) return;
  if (!ticker_) ticker_ = make_entity<Ticker>(window.id());
  auto_scroll_.run(1, ticker_.weak(), [](Ticker& it, float) {
    bool goes_on = false;
    it.window.update([&](Window& window) { goes_on = of(window).scroll_on(window); });
    return goes_on;
  });
}

bool WindowSelection::scroll_on(Window& window) {
  // After some frames in which nothing moved, this is the end.
  constexpr uint64_t kPatience = 8;
  if (!is_dragging_ || frame_ > moved_in_ + kPatience) return false;
  settle(window);
  if (!aim(pointer_)) return false;
  window.refresh();
  return true;
}

std::optional<Bounds> WindowSelection::wanted_by(TextId id, const Bounds& mask) {
  auto scroll = std::ranges::find(scrolls_, id, &Scroll::text);
  if (scroll == scrolls_.end() || !is_dragging_) return std::nullopt;
  Point by = scroll->by;
  scrolls_.erase(scroll);
  auto place = [](float by, float at, float low, float high) {
    return by > 0   ? high - 1 + by
           : by < 0 ? low + by
                    : std::clamp(at, low, std::max(low, high - 1));
  };
  return Bounds{{place(by.x, pointer_.x, mask.left(), mask.right()),
                 place(by.y, pointer_.y, mask.top(), mask.bottom())},
                {1, 1}};
}

// --- Handles for fingers -------------------------------------------------------------------------

std::optional<Bounds> WindowSelection::caret_at(const End& end) const {
  const PaintedText* text = shown_.painted_as(end.text);
  if (!text) return std::nullopt;
  Bounds caret = text->place->caret(end.offset);
  return text->mask.intersects(caret.expand(1)) ? std::optional(caret) : std::nullopt;
}

std::optional<touch_selection::Ends> WindowSelection::ends() const {
  using touch_selection::Command;
  auto span = ordered();
  if (is_empty() || !span) return std::nullopt;
  touch_selection::Ends ends{
      caret_at(*anchor_), caret_at(*head_), {Command::Copy, Command::SelectAll}};
  if (span->is_reversed) std::swap(ends.start, ends.end);
  return ends;
}

void WindowSelection::offer_handles(Window& window) {
  using namespace touch_selection;
  auto run = [](Command command, Window& it) {
    auto& selection = of(it);
    if (command == Command::SelectAll && selection.anchor_)
      return selection.select_all(selection.anchor_->text.view, it);
    app().platform().write_clipboard({.text = selection.text(it)});
    touch_selection::hide(it);
  };
  show({.ends = [](Window& it) { return of(it).ends(); },
        .move = [](Handle handle, Point to,
                   Window& it) { return of(it).move_handle(handle, to, it); },
        .let_go = [](Window& it) { of(it).end_drag(); },
        .run = run},
       window);
}

touch_selection::Handle WindowSelection::move_handle(touch_selection::Handle handle, Point to,
                                                     Window& window) {
  using touch_selection::Handle;
  settle(window);
  auto span = ordered();
  if (!span) return handle;
  if (!is_dragging_) {
    // The other end stays.
    bool moves_anchor = (handle == Handle::Start) != span->is_reversed;
    if (moves_anchor) std::swap(anchor_, head_);
    origin_ = {anchor_->text, anchor_->offset, anchor_->offset};
    unit_ = Unit::Character;
    pressed_at_ = to;
    is_dragging_ = true;
  }
  auto before = std::pair(anchor_, head_);
  drag(to, window);
  if (is_empty()) std::tie(anchor_, head_) = before;
  span = ordered();
  return span && span->is_reversed ? Handle::Start : Handle::End;
}

}  // namespace ui_base::text_selection
