/*
 * Makes up one frame that is the same in each run and paints it with QPainter. Content holds the
 * shapes; PlainPainter prepares pictures, shadow and glyph runs from them in its constructor, so
 * that paint only has to draw. PlainPainter refers to the Content and to its pixels instead of
 * owning them, so the Content must outlive it and stay unchanged. The paint order is fixed, with
 * the clips last.
 */
#pragma once

#include <QGlyphRun>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>
#include <QSvgRenderer>
#include <algorithm>
#include <chrono>
#include <random>

#include "figures/figures.h"
#include "framework/image.h"
#include "framework/renderer.h"
#include "framework/scene.h"

// One busy window, drawn by one plain QPainter: what other drawing is compared with. Ratios say
// more than times on a machine that others use too.

namespace busy_window {

using namespace framework;

inline constexpr int width = 1920, height = 1080;
inline constexpr int clips = 10;

struct Label {
  std::string text;
  Point at;
  Hsla color;
};

/// What both draw: 1500 rounded boxes, 20 shadows, 6000 glyphs, 12 pictures, 60 icons, and ten
/// rounded clips inside each other.
struct Content {
  std::vector<Quad> boxes;
  std::vector<Shadow> shadows;
  std::vector<Label> labels;
  std::vector<Bounds> pictures, icons;
  std::vector<ContentMask> masks;
  std::vector<uint8_t> pixels = std::vector<uint8_t>(512 * 512 * 4, 255);

  Content() {
    // The fixed seed makes the content repeatable. The loops below draw from one sequence, so
    // adding or moving a call of below shifts what comes after it.
    std::mt19937 random(7);
    auto below = [&](int limit) {
      return static_cast<float>(random() % static_cast<uint32_t>(limit));
    };
    // Each fourth byte keeps its 255. The others rise slowly and wrap at 256: byte 512 is 7, byte
    // 1024 is 14.
    for (size_t i = 0; i < pixels.size(); ++i)
      if (i % 4 != 3) pixels[i] = static_cast<uint8_t>(i * 7 / 512);
    for (int i = 0; i < 20; ++i) {
      Bounds card{{below(1500), below(800)}, {350, 240}};
      shadows.push_back({card, Corners<float>::all(10), {0, 8}, 24, 0, black(0.2f)});
    }
    for (int i = 0; i < 1500; ++i) {
      // The ranges keep the boxes inside the window: at most 1759 + 160 = 1919 across and 1049 +
      // 24 = 1073 down.
      Quad box{.bounds = {{below(1760), below(1050)}, {160, 24}},
               .fill = hsla(below(100) / 100, 0.4f, 0.8f, 1),
               .radii = Corners<float>::all(6)};
      if (i % 2) {
        box.border_widths = Edges<float>::all(1);
        box.border_color = black(0.2f);
      }
      // These are even numbers, so the 150 boxes with a gradient have no border, while the 750 odd
      // ones have a border and a plain fill.
      if (i % 10 == 0) box.fill = Fill::linear(180, {white(), 0}, {rgb(0xd0d0e0), 1});
      boxes.push_back(box);
    }
    for (int i = 0; i < 400; ++i)
      labels.push_back(
          {"Open document " + std::to_string(i % 10), {below(1800), below(1050)}, black(0.9f)});
    // Numbers 0, 4 and 8 are scaled down to 300; the other nine are drawn at their own size of
    // 512.
    for (int i = 0; i < 12; ++i)
      pictures.push_back({{below(1400), below(560)}, i % 4 ? Size{512, 512} : Size{300, 300}});
    for (int i = 0; i < 60; ++i) icons.push_back({{below(1900), below(1060)}, {16, 16}});
    for (int i = 0; i < clips; ++i) {
      // Each clip is 12 smaller on every side than the one before. The last has an inset of 108
      // and measures 504 by 304.
      auto inset = static_cast<float>(i) * 12;
      masks.push_back({{{600 + inset, 200 + inset}, {720 - 2 * inset, 520 - 2 * inset}},
                       Corners<float>::all(12)});
    }
  }
};

inline QColor to_color(Hsla color) {
  Rgba c = to_rgba(color);
  return QColor::fromRgbF(c.r, c.g, c.b, c.a);
}
inline QRectF to_rect(const Bounds& b) {
  return {b.left(), b.top(), b.size.width, b.size.height};
}

class PlainPainter {
 public:
  PlainPainter(const Content& content, Renderer& renderer) : content_(content) {
    // QImage uses this memory without copying it.
    picture_ = QImage(content.pixels.data(), 512, 512, QImage::Format_RGB32);
    icon_ = QImage(16, 16, QImage::Format_ARGB32_Premultiplied);
    icon_.fill(Qt::transparent);
    std::string_view svg = *load_asset("icons/save.svg");
    QSvgRenderer icon(QByteArray(svg.data(), static_cast<qsizetype>(svg.size())));
    QPainter icon_painter(&icon_);
    icon.render(&icon_painter);

    // The same baked shadow; here it is stretched from nine parts of a picture.
    Scene scene;
    scene.masks.push_back({{{{}, {500, 400}}, {}}, -1});
    // One shadow is enough for all cards, as they differ only in position.
    Shadow shadow = content.shadows[0];
    // Leaves 60 pixels around the card for the blur: 60 + 350 + 60 = 470 across and 60 + 240 + 60
    // = 360 down. paint_shadow takes the 60 off again.
    shadow.bounds.origin = {60, 60};
    scene.items.push_back({shadow, 0, 1});
    shadow_ = QImage(470, 360, QImage::Format_ARGB32_Premultiplied);
    Bounds all{{}, {470, 360}};
    renderer.render(scene, {shadow_.bits(), 470, 360, static_cast<int>(shadow_.bytesPerLine()), 1},
                    {&all, 1});

    QFont font("Inter");
    font.setPixelSize(13);
    font.setHintingPreference(QFont::PreferNoHinting);
    QRawFont raw = QRawFont::fromFont(font);
    for (const Label& label : content.labels) {
      QGlyphRun run;
      run.setRawFont(raw);
      QList<quint32> glyphs = raw.glyphIndexesForString(QString::fromStdString(label.text));
      QList<QPointF> places;
      qreal x = 0;
      // A glyph starts where the advances before it end: advances of 8, 7 and 9 give the places 0,
      // 8 and 15.
      for (QPointF advance : raw.advancesForGlyphIndexes(glyphs)) {
        places.append({x, 0});
        x += advance.x();
      }
      run.setGlyphIndexes(glyphs);
      run.setPositions(places);
      runs_.push_back(run);
    }
  }

  void paint(QImage& target) const {
    QPainter painter(&target);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.fillRect(target.rect(), Qt::white);
    for (const Shadow& shadow : content_.shadows) paint_shadow(painter, shadow.bounds.origin);
    for (const Bounds& place : content_.pictures) painter.drawImage(to_rect(place), picture_);
    for (const Quad& box : content_.boxes) {
      QRectF rect = to_rect(box.bounds);
      QPainterPath path;
      path.addRoundedRect(rect, 6, 6);
      if (box.fill.is_gradient) {
        QLinearGradient gradient(rect.topLeft(), rect.bottomLeft());
        gradient.setColorAt(0, to_color(box.fill.stops[0].color));
        gradient.setColorAt(1, to_color(box.fill.stops[1].color));
        painter.fillPath(path, gradient);
      } else {
        painter.fillPath(path, to_color(box.fill.color));
      }
      if (box.border_widths.top > 0) {
        // The path already has the outer shape. With the inner one added, the odd-even rule of
        // QPainterPath fills only the ring of one pixel between them. The box itself must be
        // filled before this.
        path.addRoundedRect(rect.adjusted(1, 1, -1, -1), 5, 5);
        painter.fillPath(path, to_color(box.border_color));
      }
    }
    // Runs and labels share their index, as the constructor makes one run for each label in order.
    for (size_t i = 0; i < runs_.size(); ++i) {
      painter.setPen(to_color(content_.labels[i].color));
      // A glyph run is placed by its baseline, which is put 14 below the label's position.
      painter.drawGlyphRun({content_.labels[i].at.x, content_.labels[i].at.y + 14}, runs_[i]);
    }
    for (const Bounds& place : content_.icons)
      painter.drawImage(QPointF(place.left(), place.top()), icon_);
    for (const ContentMask& mask : content_.masks) {
      QPainterPath path;
      path.addRoundedRect(to_rect(mask.bounds), 12, 12);
      // Each clip cuts into those before it and stays set on the painter. Anything drawn after
      // this loop would be clipped to the innermost one.
      painter.setClipPath(path, Qt::IntersectClip);
      painter.fillRect(to_rect(mask.bounds), to_color(hsla(0.6f, 0.5f, 0.9f, 0.5f)));
    }
  }

 private:
  void paint_shadow(QPainter& painter, Point at) const {
    // Cuts the 470 by 360 picture at 0, 110, 360, 470 across and 0, 110, 250, 360 down. A corner
    // part holds the margin of 60 and 50 of the card.
    constexpr int edge = 110;
    int columns[] = {0, edge, shadow_.width() - edge, shadow_.width()};
    int rows[] = {0, edge, shadow_.height() - edge, shadow_.height()};
    for (int y = 0; y < 3; ++y)
      for (int x = 0; x < 3; ++x) {
        // A QRect made from two points includes the second one, hence the - 1. Without it
        // neighbouring parts would share a row or column, and the half-transparent shadow would be
        // darker there.
        QRect part(QPoint(columns[x], rows[y]), QPoint(columns[x + 1] - 1, rows[y + 1] - 1));
        painter.drawImage(part.translated(static_cast<int>(at.x) - 60, static_cast<int>(at.y) - 60),
                          shadow_, part);
      }
  }

  const Content& content_;
  QImage picture_, icon_, shadow_;
  std::vector<QGlyphRun> runs_;
};

}  // namespace busy_window
