#include "framework/qt/placement.h"

#include <QGuiApplication>
#include <QRegion>
#include <QScreen>

namespace framework::qt {

QRect to_rect(const Bounds& b) {
  return QRect(qRound(b.left()), qRound(b.top()), qRound(b.size.width), qRound(b.size.height));
}

Bounds to_bounds(const QRect& r) {
  return {{static_cast<float>(r.x()), static_cast<float>(r.y())},
          {static_cast<float>(r.width()), static_cast<float>(r.height())}};
}

QRect place_window(const WindowOptions& options) {
  QSize minimum(qRound(options.minimum_size.width), qRound(options.minimum_size.height));
  QRect wanted = to_rect(options.bounds.value_or(Bounds{{}, options.size}));
  wanted.setSize(wanted.size().expandedTo(minimum));

  const auto screens = QGuiApplication::screens();
  if (screens.isEmpty()) return QRect({}, wanted.size());

  QRegion covered;
  QRect nearest;
  auto shared_area = [&](const QRect& area) {
    QRect shared = area & wanted;
    return shared.isEmpty() ? 0 : int64_t{shared.width()} * shared.height();
  };
  for (const QScreen* screen : screens) {
    QRect area = screen->availableGeometry();
    covered += area;
    if (shared_area(area) > shared_area(nearest)) nearest = area;
  }
  if (!options.bounds || nearest.isEmpty()) {
    QRect area = QGuiApplication::primaryScreen()->availableGeometry();
    QRect centred({}, wanted.size().boundedTo(area.size()));
    centred.moveCenter(area.center());
    return centred;
  }
  if (QRegion(wanted).subtracted(covered).isEmpty()) return wanted;
  wanted.setSize(wanted.size().boundedTo(nearest.size()));
  wanted.moveLeft(qBound(nearest.left(), wanted.left(), nearest.right() + 1 - wanted.width()));
  wanted.moveTop(qBound(nearest.top(), wanted.top(), nearest.bottom() + 1 - wanted.height()));
  return wanted;
}

}  // namespace framework::qt
