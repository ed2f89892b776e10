#include "framework/renderer.h"

#include <gtest/gtest.h>

#include <random>

#include "framework/image.h"
#include "framework/path.h"
#include "framework/text_system.h"

using namespace framework;

namespace {

constexpr int width = 300, height = 200;

struct Canvas {
  explicit Canvas(float scale = 1) : scale(scale) {
    pixels.resize(static_cast<size_t>(columns() * rows()));
  }
  int columns() const { return static_cast<int>(width * scale); }
  int rows() const { return static_cast<int>(height * scale); }
  RenderTarget target() {
    return {reinterpret_cast<uint8_t*>(pixels.data()), columns(), rows(), columns() * 4, scale};
  }
  void draw(Renderer& renderer, const Scene& scene) {
    Bounds all{{}, {static_cast<float>(columns()), static_cast<float>(rows())}};
    renderer.render(scene, target(), {&all, 1});
  }
  uint32_t at(int x, int y) const { return pixels[static_cast<size_t>(y * columns() + x)]; }

  float scale;
  std::vector<uint32_t> pixels;
};

class RendererTest : public testing::Test {
 protected:
  RendererTest() {
    scene_.background = white();
    scene_.masks.push_back({{{{}, {width, height}}, {}}, -1});
  }
  void add(Primitive primitive, uint32_t mask = 0) {
    scene_.items.push_back({std::move(primitive), mask, 1});
  }
  uint32_t pixel(int x, int y) {
    canvas_.draw(*renderer_, scene_);
    return canvas_.at(x, y);
  }
  std::unique_ptr<Renderer> renderer_ = make_raster_renderer();
  Scene scene_;
  Canvas canvas_;
};

TEST_F(RendererTest, BoxesOfAlmostOneSizeKeepTheirEdges) {
  add(Quad{.bounds = {{10, 10}, {1.98f, 8}}, .fill = rgb(0xff0000)});
  add(Quad{.bounds = {{20, 10}, {2.02f, 8}}, .fill = rgb(0xff0000)});
  EXPECT_EQ(pixel(21, 12), 0xffff0000);
  EXPECT_GT(pixel(22, 12) & 0xff, 0xf0u) << "it covers a fiftieth of this one";
}

TEST_F(RendererTest, BoxWithBorderAndRoundCorners) {
  add(Quad{.bounds = {{10, 10}, {40, 40}},
           .fill = rgb(0x00ff00),
           .radii = Corners<float>::all(9999),
           .border_widths = Edges<float>::all(2),
           .border_color = rgb(0xff0000)});
  EXPECT_EQ(pixel(10, 10), 0xffffffff);  // outside the round corner
  EXPECT_EQ(pixel(30, 11), 0xffff0000);
  EXPECT_EQ(pixel(30, 30), 0xff00ff00);
  EXPECT_EQ(pixel(50, 30), 0xffffffff);
}

TEST_F(RendererTest, ShadowSparesItsOwnBox) {
  Shadow shadow{.bounds = {{50, 50}, {60, 40}}, .offset = {0, 4}, .blur = 12, .color = black()};
  add(shadow);
  EXPECT_EQ(pixel(80, 70), 0xffffffff);
  EXPECT_LT(pixel(80, 92) & 255, 160u);   // dark just below the box
  EXPECT_GT(pixel(80, 105) & 255, 200u);  // and fading out
  EXPECT_EQ(pixel(80, 120), 0xffffffff);
}

TEST_F(RendererTest, MasksCutWhatLiesInside) {
  scene_.masks.push_back({{{{20, 20}, {60, 60}}, Corners<float>::all(20)}, 0});
  scene_.masks.push_back({{{{0, 0}, {50, 200}}, {}}, 1});
  add(Quad{.bounds = {{0, 0}, {200, 200}}, .fill = black()}, 2);
  EXPECT_EQ(pixel(21, 21), 0xffffffff);  // the round corner
  EXPECT_EQ(pixel(40, 40), 0xff000000);
  EXPECT_EQ(pixel(51, 40), 0xffffffff);  // the inner mask
}

TEST_F(RendererTest, PicturesKeepTheirColours) {
  std::vector<uint8_t> half_red = {0, 0, 255, 128};  // B, G, R, A, not premultiplied
  add(PaintedImage{Image::create(1, 1, half_red), {{0, 0}, {10, 10}}});
  std::vector<uint8_t> yellow = {0, 255, 255, 255};
  add(Quad{.bounds = {{20, 0}, {10, 10}}, .fill = rgb(0x0080ff)});
  add(PaintedImage{
      .image = Image::create(1, 1, yellow, true), .bounds = {{20, 0}, {10, 10}}, .multiply = true});
  EXPECT_EQ(pixel(5, 5), 0xffff7f7f);
  EXPECT_EQ(pixel(25, 5), 0xff008000);
  EXPECT_EQ(Image::create(2, 2, yellow), nullptr);
}

TEST_F(RendererTest, OnePictureInSeveralSizes) {
  auto image = Image::create(64, 64, std::vector<uint8_t>(64 * 64 * 4, 255), true);
  add(Quad{.bounds = {{}, {width, height}}, .fill = black()});
  for (float size : {64.f, 32.f, 16.f, 8.f, 4.f})
    add(PaintedImage{image, {{size, 0}, {size, size}}});
  for (int size : {64, 32, 16, 8, 4}) EXPECT_EQ(pixel(size + 1, 1), 0xffffffff) << size;
}

Primitive random_primitive(std::mt19937& random, TextSystem& text) {
  auto below = [&](int limit) {
    return static_cast<float>(random() % static_cast<uint32_t>(limit));
  };
  Bounds box{{below(width) - 20, below(height) - 20}, {below(120) + 1, below(60) + 1}};
  Hsla color = hsla(below(100) / 100, 0.7f, 0.5f, 0.2f + below(80) / 100);
  switch (random() % 8) {
    case 0:
      return Shadow{box,  Corners<float>::all(below(20)), {below(9), below(9)}, below(30), below(5),
                    color};
    case 1:
      return MultiplyQuad{box, color, below(9)};
    case 2:
      return PaintedIcon{load_icon("icons/save.svg"), box, color, below(2) * 33};
    case 3: {
      static const ImagePtr image = Image::create(16, 16, std::vector<uint8_t>(1024, 99));
      return PaintedImage{image, box, Corners<float>::all(below(20))};
    }
    case 4: {
      PathBuilder path = PathBuilder::stroke({.width = 3, .round = true});
      path.move_to({0, 0}).cubic_to({20, 40}, {40, -40}, {below(80), below(80)});
      return PaintedPath{std::move(path).build(), box.origin, color};
    }
    case 5: {
      std::optional<Primitive> glyphs;
      TextRun run{.length = 9, .color = color};
      add_line(text.shape_line("Text 中 😀", 9 + below(20), {&run, 1}), box.origin, 20, 1,
               [&](Primitive primitive) { glyphs = std::move(primitive); });
      return *glyphs;
    }
    default:
      return Quad{box,
                  Fill::linear(below(360), {color, 0}, {white(), 1}),
                  Corners<float>::all(below(30)),
                  Edges<float>::all(below(3)),
                  color,
                  random() % 8 == 0};
  }
}

// The rule behind every partial repaint: what lies outside the damage looks the same anyway.
TEST_F(RendererTest, RepaintingTheDamageGivesTheWholePicture) {
  auto text = make_text_system(FontSource::Own);
  std::mt19937 random(3);
  scene_.masks.push_back({{{{30, 30}, {200, 120}}, Corners<float>::all(25)}, 0});
  for (int i = 0; i < 60; ++i) add(random_primitive(random, *text), random() % 2);
  for (float scale : {1.f, 1.5f, 2.f}) {
    Canvas kept(scale);
    kept.draw(*renderer_, scene_);
    for (int round = 0; round < 60; ++round) {
      Scene next = scene_;
      auto place = next.items.begin() + static_cast<ptrdiff_t>(random() % next.items.size());
      if (round % 3 == 0)
        next.items.erase(place);
      else if (round % 3 == 1)
        next.items.insert(
            place, {random_primitive(random, *text), static_cast<uint32_t>(random() % 2), 1});
      else
        place->primitive = random_primitive(random, *text);
      std::vector<Bounds> damage = DamageFinder().compare(scene_, next, {width, height}, scale);
      renderer_->render(next, kept.target(), damage);
      Canvas fresh(scale);
      fresh.draw(*renderer_, next);
      ASSERT_EQ(kept.pixels, fresh.pixels) << "round " << round << " at scale " << scale;
      scene_ = std::move(next);
    }
  }
}

TEST_F(RendererTest, DamageIsSmallAndNoneWithoutChange) {
  for (int i = 0; i < 100; ++i)
    add(Quad{
        .bounds = {{static_cast<float>(i % 10) * 30, static_cast<float>(i / 10) * 20}, {20, 10}},
        .fill = black()});
  Scene next = scene_;
  DamageFinder finder;
  EXPECT_TRUE(finder.compare(scene_, next, {width, height}, 2).empty());
  std::get<Quad>(next.items[11].primitive).fill = white();
  next.items.erase(next.items.begin() + 99);
  std::vector<Bounds> damage = finder.compare(scene_, next, {width, height}, 2);
  float pixels = 0;
  for (const Bounds& bounds : damage) pixels += bounds.size.width * bounds.size.height;
  EXPECT_EQ(pixels, 2 * 40 * 20);
}

// Numbers from broken layouts or files must not harm.
TEST_F(RendererTest, OddNumbersAreHarmless) {
  float odd[] = {0, -5, NAN, INFINITY, -INFINITY, 1e30f, 1e-30f};
  auto text = make_text_system(FontSource::Own);
  for (float a : odd)
    for (float b : odd) {
      Bounds box{{a, 10}, {b, 20}};
      add(Quad{box, hsla(a, b, a, 1), Corners<float>::all(b), Edges<float>::all(a), black()});
      add(Quad{box, Fill::linear(a, {black(), b}, {white(), a})});
      add(Shadow{box, Corners<float>::all(a), {b, a}, a, b, black()});
      add(PaintedIcon{load_icon("icons/save.svg"), box, black(), a});
      add(PaintedImage{Image::create(1, 1, {1, 2, 3, 4}), box, Corners<float>::all(b)});
      add(MultiplyQuad{box, black(), a});
      TextRun run{.length = 1, .color = black()};
      add_line(text->shape_line("x", b, {&run, 1}), {a, b}, a, 1,
               [&](Primitive primitive) { add(std::move(primitive)); });
      scene_.masks.push_back({{box, Corners<float>::all(b)}, 0});
      add(Quad{.bounds = {{0, 0}, {50, 50}}, .fill = black()},
          static_cast<uint32_t>(scene_.masks.size()) - 1);
      PathBuilder path = PathBuilder::stroke({.width = a, .dash = b, .gap = 1});
      path.line_to({a, b}).line_to({b, 5});
      add(PaintedPath{std::move(path).build(), {a, b}, black()});
    }
  canvas_.draw(*renderer_, scene_);
  DamageFinder().compare(Scene(), scene_, {width, height}, 1);
}

}  // namespace
