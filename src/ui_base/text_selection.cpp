#include "ui_base/text_selection.h"

#include <algorithm>

#include "foundation/function_ref.h"
#include "ui_base/actions.h"
#include "ui_base/global_state.h"
#include "ui_base/theme.h"
#include "ui_base/window_selection.h"

namespace ui_base::text_selection {

using namespace framework;

namespace {

/// A plain text, as the framework lays it out.
struct LaidOut final : TextPlace {
  std::shared_ptr<RichText::Placed> text = std::make_shared<RichText::Placed>();

  std::optional<size_t> index_at(Point point) const override {
    return text->layout ? text->layout->index_at(point - text->origin) : std::nullopt;
  }
  size_t closest_index(Point point) const override {
    return text->layout ? text->layout->closest_index(point - text->origin) : 0;
  }
  Bounds caret(size_t index) const override {
    if (!text->layout) return {};
    return {text->origin + text->layout->position(index), {0, text->layout->line_height()}};
  }
  /// One box in a row, more where directions change.
  std::vector<Bounds> boxes(size_t start, size_t end) const override {
    std::vector<Bounds> boxes;
    if (!text->layout) return boxes;
    Point at = text->origin;
    for (const TextLayout::Row& row : text->layout->rows()) {
      for (auto [left, right] : spans(row.line, row.start, start, end))
        boxes.push_back({{at.x + row.x + left, at.y}, {right - left, text->layout->line_height()}});
      at.y += text->layout->line_height();
    }
    return boxes;
  }
};

/// Where the pointer is on a link, from frame to frame.
struct PointedLink {
  std::shared_ptr<std::optional<size_t>> start = std::make_shared<std::optional<size_t>>();
};

const Link* link_at(const std::vector<Link>& links, const TextPlace& place, Point at) {
  auto index = place.index_at(at);
  if (!index) return nullptr;
  auto link = std::ranges::find_if(
      links, [&](const Link& it) { return it.start <= *index && *index < it.end; });
  return link == links.end() ? nullptr : &*link;
}

/// Tells the window which view its content belongs to; it takes no room of its own.
class ViewNode final : public ElementNode {
 public:
  ViewNode(ElementId id, Container content, std::shared_ptr<const Passages> all, uint64_t version)
      : id_(std::move(id)), all_(std::move(all)), version_(version) {
    auto key = key_;
    content.id(id_)
        .focusable()
        .tab_stop(false)
        .key_context("TextView")
        .on_layout(ground)
        .on_action<::input::Copy>(copy)
        .on_action<::input::SelectAll>([key](const ::input::SelectAll&, Window& window) {
          WindowSelection::of(window).select_all(*key, window);
        });
    content_ = content;
  }
  static void copy(const ::input::Copy&, Window& window) {
    std::string text = selected_text(window);
    if (text.empty()) return window.propagate();
    app().platform().write_clipboard({.text = text});
  }

  LayoutId request_layout(Window& window) override {
    *key_ = (window.global_id().hash() ^ id_.hash()) + version_ * 0x9E3779B97F4A7C15;
    LayoutId box;
    inside(window, [&] { box = content_.request_layout(window); });
    return box;
  }
  void prepaint(const Bounds&, Window& window) override {
    auto around = std::exchange(WindowSelection::of(window).grounds, {});
    inside(window, [&] { content_.prepaint(window); });
    grounds_ = std::exchange(WindowSelection::of(window).grounds, std::move(around));
  }
  void paint(const Bounds&, Window& window) override {
    WindowSelection::of(window).add_view(*key_, all_, std::move(grounds_));
    inside(window, [&] { content_.paint(window); });
  }

 private:
  void inside(Window& window, FunctionRef<void()> f) {
    auto& selection = WindowSelection::of(window);
    selection.enter(*key_);
    f();
    selection.leave();
  }

  ElementId id_;
  Element content_;
  std::shared_ptr<const Passages> all_;
  uint64_t version_;
  std::shared_ptr<uint64_t> key_ = std::make_shared<uint64_t>();
  std::vector<uint64_t> grounds_;
};

/// One text in one frame.
struct Area {
  Hitbox hitbox;
  TextId id;
  Bounds mask;
  std::optional<std::pair<size_t, size_t>> selected;
};

bool has_ground(const Highlight& look) {
  return look.background.has_value();
}

/// Grounds and pictures cover what is painted below the text.
Element selection_above(std::vector<Highlight> looks, bool covers_all,
                        std::shared_ptr<const TextPlace> place, std::shared_ptr<const Area> area) {
  if (covers_all) looks = {{.start = 0, .end = SIZE_MAX, .background = black()}};
  auto paint = [looks = std::move(looks), place, area](const Bounds&, Window& window) {
    if (!area->selected) return;
    Hsla color = theme::Theme::current().selection;
    for (const Highlight& look : looks) {
      if (!has_ground(look)) continue;
      auto [start, end] = *area->selected;
      for (const Bounds& box : place->boxes(std::max(start, look.start), std::min(end, look.end)))
        window.paint(Quad{.bounds = box, .fill = color.with_alpha(std::min(color.a, 0.35f))});
    }
  };
  return canvas([](const Bounds&, Window&) {}, std::move(paint)).absolute().inset(0);
}

}  // namespace

std::vector<std::pair<float, float>> spans(const ShapedLine& line, size_t first, size_t start,
                                           size_t end) {
  std::vector<std::pair<float, float>> all;
  for (const ShapedGlyph& glyph : line.glyphs())
    if (size_t at = first + glyph.index; at >= start && at < end)
      all.emplace_back(glyph.x, glyph.x + glyph.width);
  std::ranges::sort(all);
  std::vector<std::pair<float, float>> joined;
  for (auto [left, right] : all) {
    if (joined.empty() || left > joined.back().second + 0.5f)
      joined.emplace_back(left, right);
    else
      joined.back().second = std::max(joined.back().second, right);
  }
  return joined;
}

Element SelectableText::render(Window& window) const {
  auto laid_out = std::make_shared<LaidOut>();
  std::shared_ptr<const TextPlace> where = place ? place : laid_out;
  std::shared_ptr<std::optional<size_t>> pointed;
  std::vector<Highlight> styles = looks;
  if (!links.empty()) {
    pointed = window.with_state<PointedLink>(id.child("link"), [](auto& it) { return it.start; });
    // On a ground of its own the colour might not be readable.
    auto has_own_ground = [&](const Link& link) {
      return std::ranges::any_of(looks, [&](const Highlight& it) {
        return has_ground(it) && it.start < link.end && link.start < it.end;
      });
    };
    for (const Link& link : links)
      if (link_hover && *pointed == link.start && !has_own_ground(link))
        styles.push_back({.start = link.start, .end = link.end, .color = link_hover});
  }

  auto area = std::make_shared<Area>();
  auto prepaint = [passage = passage, area, where, tell = on_layout](const Bounds& bounds,
                                                                     Window& window) {
    if (tell) tell(bounds, where);
    auto& selection = WindowSelection::of(window);
    *area = {window.insert_hitbox(bounds),
             selection.id_of(passage ? passage : window.global_id().hash()), window.content_mask()};
    if (auto wanted = selection.wanted_by(area->id, area->mask)) window.reveal(*wanted);
  };
  auto paint = [text = text, separator = separator, links = links, where, selectable = selectable,
                draws = draw != nullptr, area](const Bounds& bounds, Window& window) {
    bool is_on_link = window.is_hovered(area->hitbox) && link_at(links, *where, window.pointer());
    if (is_on_link || selectable)
      window.set_cursor(area->hitbox, is_on_link ? Cursor::PointingHand : Cursor::Text);
    if (!selectable) return;
    auto& selection = WindowSelection::of(window);
    area->selected = selection.range_in(area->id, text, window);
    if (auto range = area->selected; range && !draws)
      for (const Bounds& box : where->boxes(range->first, range->second))
        window.paint(Quad{.bounds = box, .fill = theme::Theme::current().selection});
    selection.add({area->id, where, bounds, area->mask, area->hitbox.id},
                  {area->id.passage, text, separator}, window);
  };

  auto box =
      div()
          .id(id)
          .relative()
          .on_touch([selectable = selectable](const TouchEvent& event, Window& window) {
            if (event.is_hold && selectable) WindowSelection::of(window).hold(event, window);
          })
          .child(canvas(prepaint, paint).absolute().inset(0))
          .child(
              draw ? draw(styles)
                   : Element(framework::text(text).highlights(styles).keep_layout(laid_out->text)));
  if (selectable && (draw || std::ranges::any_of(styles, &has_ground)))
    box.child(selection_above(std::move(styles), draw != nullptr, where, area));
  // By itself it is a view of its own.
  if (selectable && passage == 0 && !WindowSelection::of(window).is_in_view()) {
    auto key = std::make_shared<uint64_t>();
    box.focusable()
        .tab_stop(false)
        .key_context("TextView")
        .on_layout([key](const Bounds&, Window& window) { *key = window.global_id().hash(); })
        .on_action<::input::Copy>(ViewNode::copy)
        .on_action<::input::SelectAll>([key](const ::input::SelectAll&, Window& window) {
          WindowSelection::of(window).select_all(*key, window);
        });
  }
  if (links.empty()) return box;

  auto point = [pointed](const Link* link, Window& window) {
    auto now = link ? std::optional(link->start) : std::nullopt;
    if (std::exchange(*pointed, now) != now) window.refresh();
  };
  box.on_move([point, where, links = links](const MoveEvent& event, Window& window) {
       point(link_at(links, *where, event.position), window);
     })
      .on_hover([point](bool is_inside, Window& window) {
        if (!is_inside) point(nullptr, window);
      })
      .on_release(
          [where, links = links, on_link = on_link](const ReleaseEvent& event, Window& window) {
            const Link* link = link_at(links, *where, event.position);
            if (link && on_link && WindowSelection::of(window).is_empty()) on_link(*link, window);
          });
  if (link_tip)
    box.child(canvas(
                  [where, links = links, tip = link_tip](const Bounds&, Window& window) {
                    for (const Link& link : links)
                      if (!link.title.empty())
                        for (const Bounds& part : where->boxes(link.start, link.end))
                          window.request_tooltip(window.insert_hitbox(part),
                                                 [tip, link](Window& it) { return tip(link, it); });
                  },
                  [](const Bounds&, Window&) {})
                  .absolute()
                  .inset(0));
  return box;
}

void ground(const Bounds& bounds, Window& window) {
  WindowSelection::of(window).grounds.push_back(window.insert_hitbox(bounds).id);
}

Element together(ElementId id, Container content, std::shared_ptr<const Passages> all,
                 uint64_t version) {
  return Element(static_cast<ElementNode*>(
      make_node<ViewNode>(std::move(id), std::move(content), std::move(all), version)));
}

std::string selected_text(Window& window) {
  return WindowSelection::of(window).text(window);
}

std::vector<SelectedPart> selected_parts(const Passages& view, Window& window) {
  return WindowSelection::of(window).parts_of(view, window);
}

Element keeper() {
  return canvas([](const Bounds& bounds, Window& window) { return window.insert_hitbox(bounds); },
                [](const Bounds&, const Hitbox& hitbox, Window& window) {
                  WindowSelection::of(window).add_keeper(hitbox.id);
                })
      .absolute()
      .inset(0);
}

void clear(Window& window) {
  WindowSelection::of(window).clear(window);
}

bool is_selectable_at(Window& window, Point position) {
  return WindowSelection::of(window).is_over_text(position, window);
}

void set_scope(Window& window, uint64_t layer) {
  WindowSelection::of(window).set_scope(layer, window);
}

Element in_scope(uint64_t layer, Element content) {
  auto set = [](uint64_t scope) {
    return canvas([](const Bounds&, Window&) {},
                  [scope](const Bounds&, Window& window) {
                    WindowSelection::of(window).painted_scope = scope;
                  })
        .absolute();
  };
  return div().fill().child(set(layer)).child(std::move(content)).child(set(0));
}

Element listener(Window& window) {
  WindowSelection::of(window).begin_frame(window);
  auto listen = [](const Bounds&, Window& window) {
    WindowSelection::of(window).begin_paint();
    window.on_event<PressEvent>([](const PressEvent& event, Phase phase, Window& it) {
      if (phase != Phase::Bubble || event.button != PointerButton::Left) return;
      // A press beside everything else is done with what a finger has selected.
      if (!global_state::GlobalState::current().pointer_press_taken) touch_selection::hide(it);
      WindowSelection::of(it).press(event, it);
    });
    window.on_event<MoveEvent>([](const MoveEvent& event, Phase phase, Window& it) {
      auto& selection = WindowSelection::of(it);
      if (phase != Phase::Capture || !selection.is_dragging()) return;
      if (event.held == PointerButton::Left)
        selection.drag(event.position, it);
      else
        selection.end_drag();
    });
    window.on_event<ReleaseEvent>([](const ReleaseEvent&, Phase phase, Window& it) {
      if (phase == Phase::Bubble) WindowSelection::of(it).end_drag();
    });
    window.on_event<TouchEvent>([](const TouchEvent& event, Phase phase, Window& it) {
      if (phase == Phase::Capture)
        touch_selection::set_scrolling(!event.is_hold && event.phase < GesturePhase::Ended, it);
    });
    // What a finger scrolls by itself ends as a wheel does.
    window.on_event<WheelEvent>([](const WheelEvent& event, Phase phase, Window& it) {
      if (phase == Phase::Capture && event.phase >= GesturePhase::Ended)
        touch_selection::set_scrolling(false, it);
    });
  };
  return canvas([](const Bounds&, Window&) {}, listen).absolute();
}

}  // namespace ui_base::text_selection
