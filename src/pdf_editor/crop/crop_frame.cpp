#include "pdf_editor/crop/crop_frame.h"

#include <algorithm>
#include <cmath>

namespace pdf_editor::crop {

using framework::Bounds;
using framework::Cursor;
using framework::Point;

CropFrame::CropFrame(framework::Size page) : page_(page) {
  const float inset = std::max(0.06f * std::min(page.width, page.height), 4.f);
  area_ = Bounds::from_edges(inset, inset, page.width - inset, page.height - inset);
}

CropFrame::Grip CropFrame::grip_at(Point at, float reach) const {
  const auto is_near = [&](float a, float b) { return std::abs(a - b) <= reach; };
  const bool in_columns = at.x >= area_.left() - reach && at.x <= area_.right() + reach;
  const bool in_rows = at.y >= area_.top() - reach && at.y <= area_.bottom() + reach;
  Grip grip;
  if (in_columns && in_rows) {
    grip.x = is_near(at.x, area_.left()) ? -1 : is_near(at.x, area_.right()) ? 1 : 0;
    grip.y = is_near(at.y, area_.top()) ? -1 : is_near(at.y, area_.bottom()) ? 1 : 0;
  }
  if (grip.x != 0 || grip.y != 0) return grip;
  grip.moves = in_columns && in_rows;
  grip.is_new = !grip.moves;
  return grip;
}

void CropFrame::press(Point at, float reach) {
  const Grip grip = grip_at(at, reach);
  drag_ = {grip, at, grip.is_new ? Bounds{at, {}} : area_, area_};
}

void CropFrame::drag(Point to) {
  if (!drag_) return;
  const auto& [grip, start, base, before] = *drag_;
  Point by = to - start;
  float left = base.left(), top = base.top(), right = base.right(), bottom = base.bottom();
  if (grip.moves) {
    by.x = std::clamp(by.x, -left, page_.width - right);
    by.y = std::clamp(by.y, -top, page_.height - bottom);
    area_.origin = base.origin + by;
    return;
  }
  if (grip.is_new) {
    left = std::min(to.x, start.x), right = std::max(to.x, start.x);
    top = std::min(to.y, start.y), bottom = std::max(to.y, start.y);
  }
  if (grip.x < 0) left = std::min(left + by.x, right - smallest);
  if (grip.x > 0) right = std::max(right + by.x, left + smallest);
  if (grip.y < 0) top = std::min(top + by.y, bottom - smallest);
  if (grip.y > 0) bottom = std::max(bottom + by.y, top + smallest);
  area_ = Bounds::from_edges(std::max(left, 0.f), std::max(top, 0.f), std::min(right, page_.width),
                             std::min(bottom, page_.height));
}

void CropFrame::release() {
  if (!drag_) return;
  if (area_.size.width < smallest || area_.size.height < smallest) area_ = drag_->before;
  drag_.reset();
}

void CropFrame::step(Point by, bool resizes) {
  const Point at = resizes ? Point{area_.right(), area_.bottom()} : area_.center();
  press(at, 0);
  drag(at + by);
  release();
}

Cursor CropFrame::cursor(Point at, float reach) const {
  const Grip grip = drag_ ? drag_->grip : grip_at(at, reach);
  if (grip.is_new) return Cursor::Crosshair;
  if (grip.moves) return drag_ ? Cursor::ClosedHand : Cursor::OpenHand;
  if (grip.y == 0) return Cursor::ResizeLeftRight;
  if (grip.x == 0) return Cursor::ResizeUpDown;
  return grip.x == grip.y ? Cursor::ResizeUpLeftDownRight : Cursor::ResizeUpRightDownLeft;
}

}  // namespace pdf_editor::crop
