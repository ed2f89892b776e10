#include "pdf_editor/crop/crop_layer.h"

#include <algorithm>

#include "foundation/texts.h"
#include "framework/elements.h"
#include "pdf_editor/document/change.h"
#include "pdf_engine/content/pages.h"
#include "ui_component/button.h"

namespace pdf_editor::crop {

using namespace framework;

void CropLayer::select(std::optional<engine::PageKey> page) {
  asking_ = {};
  if (std::exchange(selected_, page) != page) notify();
}

void CropLayer::leave() {
  left_ = selected_;
  select(std::nullopt);
}

bool CropLayer::dismiss(Window&) {
  const bool was_selected = selected_.has_value();
  select(std::nullopt);
  return was_selected;
}

bool CropLayer::click(const viewer::PagePress& at, Window&) {
  const auto& document = viewer_->document();
  const auto& pages = *document->pages();
  const auto left = std::exchange(left_, std::nullopt);
  // Who reads a signed document does not want to break it.
  if (at.page >= pages.size() || !document->allows(engine::Right::Change) || document->is_signed())
    return false;
  const engine::PageKey page = pages[at.page].key;
  if (left != page) asking_ = spawn(select_cropped(page));
  return true;
}

Task<void> CropLayer::select_cropped(engine::PageKey page) {
  const auto& document = viewer_->document();
  const auto is_cropped =
      co_await content::is_cropped(document->engine(), document->engine_id(), page);
  if (!is_cropped || !*is_cropped) co_return;
  selected_ = page;
  notify();
}

Element CropLayer::over_page(const viewer::PagePlace& place, Window&) {
  if (selected_ != place.key) return {};
  // The button stays in sight, whatever part of the page that is.
  const Bounds view = viewer_->view_bounds();
  const Bounds page =
      viewer_->window_bounds(place.page, {0, 0, place.size.width, place.size.height});
  constexpr float from_edge = 8;
  const float top = std::max(view.top() - page.top(), 0.f) + from_edge;
  const float right = std::max(page.right() - view.right(), 0.f) + from_edge;
  auto button = ui_component::button::Button{
      .id = "remove-crop",
      .label = tr("menu.remove_crop"),
      .icon = "icons/frame.svg",
      .size = ui_component::button::Size::Small,
      .on_click = listener([this, id = place.key.id] {
        spawn(document::change(viewer_->document(), content::RemoveCrop{{id}}, window())).detach();
      })};
  return div()
      .absolute()
      .inset(0)
      .child(div().absolute().inset(-1).ignore_pointer().border(1).border_color(
          rgb(0xd70a0f)))  // pages stay white in the dark
      .child(div().absolute().top(top).right(right).block_pointer().child(std::move(button)));
}

tool::LayerPtr make_layer(const Entity<viewer::PdfViewer>& viewer, Window& window);
tool::LayerPtr make_layer(const Entity<viewer::PdfViewer>& viewer, Window&) {
  return make_entity<CropLayer>(viewer);
}

}  // namespace pdf_editor::crop
