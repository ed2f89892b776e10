#include "pdf_editor/crop/crop_sheet.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_engine/content/page_unit.h"
#include "ui/palette.h"
#include "ui_component/button.h"
#include "ui_component/checkbox.h"

namespace pdf_editor::crop {

using namespace framework;
using document::Document;

namespace {

constexpr Size room = {460, 440};
constexpr float around = 318;  ///< the height of the window's and the sheet's other parts
constexpr float reach = 8;

const engine::PageEntry& first_page(const Document& document, const engine::PageIds& pages) {
  return (*document.pages())[document.position_of(pages.front()).value_or(0)];
}

}  // namespace

CropSheet::CropSheet(Entity<Document> document, engine::PageIds pages)
    : pages_(std::move(pages)),
      page_{first_page(*document.operator->(), pages_).width,
            first_page(*document.operator->(), pages_).height},
      scale_(std::min(room.width / page_.width, room.height / page_.height)),
      frame_(page_) {
  const engine::PageKey page = first_page(document.read(), pages_).key;
  drawing_ = spawn(draw_page(std::move(document), page));
}

Task<void> CropSheet::draw_page(Entity<Document> document, engine::PageKey page) {
  if (const auto unit =
          co_await content::page_unit(document->engine(), document->engine_id(), page))
    unit_ = *unit;
  const auto pixels = [&](float points) {
    return static_cast<uint32_t>(std::max(1.f, std::round(points * scale_ * 2)));
  };
  auto drawn = co_await document->engine().render_page(
      document->engine_id(),
      {.page = page, .target_width = pixels(page_.width), .target_height = pixels(page_.height)});
  if (!drawn) co_return;
  picture_ = Image::create(static_cast<int>(drawn->width), static_cast<int>(drawn->height),
                           std::move(drawn->pixels), true);
  notify();
}

content::CropPages CropSheet::edit() const {
  const Bounds& area = frame_.area();
  return {takes_all_ ? pages_ : engine::PageIds{pages_.front()},
          {area.left(), area.top(), area.size.width, area.size.height}};
}

SharedString CropSheet::title() const {
  return tr("organizer.crop");
}
SharedString CropSheet::detail() const {
  return tr("crop.hint").str() + " " + tr("crop.keys").str();
}
SharedString CropSheet::button() const {
  return tr("crop.run");
}

Point CropSheet::on_page(Point in_window) const {
  const Point at = (in_window - place_->origin) * (1 / scale_);
  return {std::clamp(at.x, 0.f, page_.width), std::clamp(at.y, 0.f, page_.height)};
}

/// Also beside the page, and outside the window.
void CropSheet::follow_pointer(Window& window) {
  if (!frame_.is_dragged()) return;
  window.on_event<MoveEvent>(listener([this](const MoveEvent& event, Phase phase) {
    if (phase != Phase::Capture) return;
    frame_.drag(on_page(event.position));
    notify();
  }));
  window.on_event<ReleaseEvent>(listener([this](const ReleaseEvent&, Phase phase) {
    if (phase != Phase::Capture) return;
    frame_.release();
    notify();
  }));
}

bool CropSheet::step(const KeyStroke& stroke) {
  const float millimetre = 72 / 25.4f / unit_;
  Point by;
  if (stroke.key == "left") by.x = -millimetre;
  if (stroke.key == "right") by.x = millimetre;
  if (stroke.key == "up") by.y = -millimetre;
  if (stroke.key == "down") by.y = millimetre;
  if (by == Point()) return false;
  frame_.step(by, stroke.modifiers.shift);
  notify();
  return true;
}

SharedString CropSheet::size_text() const {
  const auto millimetres = [&](float units) {
    return fmt::format("{:.0f}", units * unit_ * 25.4f / 72);
  };
  return tr("crop.size", {{"width", millimetres(frame_.area().size.width)},
                          {"height", millimetres(frame_.area().size.height)}});
}

Element CropSheet::preview(Window& window) {
  const Size size = page_ * scale_;
  const Bounds area{frame_.area().origin * scale_, frame_.area().size * scale_};
  auto page = div()
                  .id("crop-view")
                  .relative()
                  .size(size.width, size.height)
                  .no_shrink()
                  .background(white())
                  .cursor(frame_.cursor(on_page(window.pointer()), reach / scale_))
                  .on_layout([place = place_](const Bounds& bounds, Window&) { *place = bounds; })
                  .on_move(listener([this] { notify(); }))  // the pointer's shape
                  .on_press(listener([this](const PressEvent& event) {
                    frame_.press(on_page(event.position), reach / scale_);
                    notify();
                  }));
  if (picture_) page.child(picture(picture_).fit(Fit::Stretch).fill());

  const auto shade = [&](float left, float top, float right, float bottom) {
    page.child(div()
                   .absolute()
                   .left(left)
                   .top(top)
                   .size(std::max(right - left, 0.f), std::max(bottom - top, 0.f))
                   .background(black(0.45f)));
  };
  shade(0, 0, size.width, area.top());
  shade(0, area.bottom(), size.width, size.height);
  shade(0, area.top(), area.left(), area.bottom());
  shade(area.right(), area.top(), size.width, area.bottom());
  page.child(div()
                 .id("crop-frame")
                 .absolute()
                 .left(area.left())
                 .top(area.top())
                 .size(area.size.width, area.size.height)
                 .border(1)
                 .border_color(white())
                 .track_focus(frame_focus_)
                 .focused(style().shadow(ui_component::button::focus_ring()))
                 .role(Role::Group)
                 .label(size_text())
                 .description(tr("crop.keys"))
                 .on_key_down(listener([this](const KeyDownEvent& event, Window& it) {
                   if (step(event.stroke)) it.stop_propagation();
                 })));
  constexpr float grip = 8;
  for (const float x : {area.left(), area.center().x, area.right()})
    for (const float y : {area.top(), area.center().y, area.bottom()}) {
      if (x == area.center().x && y == area.center().y) continue;
      page.child(div()
                     .absolute()
                     .left(x - grip / 2)
                     .top(y - grip / 2)
                     .size(grip)
                     .background(white())
                     .border(1)
                     .border_color(black(0.65f)));
    }
  page.child(canvas([](const Bounds&, Window&) {},
                    [self = weak(this)](const Bounds&, Window& it) {
                      self.update([&](CropSheet& sheet) { sheet.follow_pointer(it); });
                    })
                 .absolute()
                 .inset(0));
  return page;
}

Element CropSheet::render(Window& window) {
  const auto& colors = ui::palette();
  // In a low window the whole page stays in view.
  const float height = std::clamp(window.viewport_size().height - around, 140.f, room.height);
  scale_ = std::min(room.width / page_.width, height / page_.height);
  auto below = framework::row().min_height(24).gap(12);
  Element all = div();
  if (pages_.size() > 1)
    all = ui_component::checkbox::Checkbox{.id = "crop-all",
                                           .state = ui_component::checkbox::checked(takes_all_),
                                           .label = tr_count("crop.all", pages_.size()),
                                           .on_change = listener([this](bool on) {
                                             takes_all_ = on;
                                             notify();
                                           })};
  below.child(div().flex().min_width(0).child(all))
      .child(div()
                 .id("crop-size")
                 .no_shrink()
                 .text_color(colors.text_muted)
                 .tabular_figures()
                 .child(size_text()));
  return column()
      .gap(12)
      .child(framework::row()
                 .height(height)
                 .center()
                 .radius(8)
                 .background(colors.surface_deep)
                 .child(preview(window)))
      .child(below);
}

}  // namespace pdf_editor::crop
