/*
 * Shows pictures and icons as elements. A picture from a file or asset is read in the background
 * by a LoadedPicture, which all elements with the same source share; once it is there, the model
 * notifies and a later layout picks it up. Prepaint then places the picture in its box and, for an
 * SVG, asks for a rendering in exactly the device pixels needed, showing the natural size
 * meanwhile. Icons are simpler: their shape is loaded during layout and painted in one color.
 */
#include <algorithm>
#include <cmath>

#include "foundation/log.h"
#include "framework/container_node.h"
#include "framework/elements.h"
#include "framework/global.h"
#include "platform/read_file.h"

// Pictures and icons.

namespace framework {

namespace {

/// Measured in device pixels.
struct PixelSize {
  int width = 0, height = 0;
  bool operator==(const PixelSize&) const = default;
};

/// A picture file or asset that is being read, or was. Everybody who shows it shares it.
class LoadedPicture : public Model {
 public:
  LoadedPicture(std::filesystem::path file, SharedString asset)
      : work_(spawn(load(std::move(file), std::move(asset)))) {}
  /// In its natural size; none until it is read.
  const ImagePtr& image() const { return image_; }

  /// The sharpest there is for this size. Drawings are rendered anew for it in the background.
  ImagePtr image_for(PixelSize size) const {
    // Only an exact match counts; otherwise the natural size is returned, which is null until
    // loading has succeeded.
    auto found = std::ranges::find(renderings_, size, [](auto& it) { return pixel_size(*it); });
    return found == renderings_.end() ? image_ : *found;
  }
  // True only for an SVG, with no rendering under way, for a size from 1 to 4096 each way that is
  // neither at hand nor the last one refused. The check of svg_ must come first: it is filled
  // together with image_, so image_for cannot be null when it is dereferenced.
  bool should_render(PixelSize size) const {
    return !svg_.empty() && !rendering_ && size.width > 0 && size.height > 0 &&
           size.width <= kLargest && size.height <= kLargest &&
           pixel_size(*image_for(size)) != size && size != refused_;
  }
  void render(PixelSize size) {
    // Set before the task starts, so that another element that asks in the same frame is turned
    // away. Its size gets its turn in a later prepaint.
    rendering_ = true;
    work_ = spawn(render_anew(size));
  }

 private:
  static constexpr int kLargest = 4096;
  static PixelSize pixel_size(const Image& image) { return {image.width(), image.height()}; }

  struct File {
    Result<ImagePtr, std::string> image;
    std::string svg;  ///< empty for other pictures
  };
  // Runs in the background, and is static so that it cannot touch the model. A source that cannot
  // be read becomes empty bytes, which are left to decode_image to judge.
  static File read(const std::filesystem::path& file, const SharedString& asset) {
    std::string bytes = asset.empty() ? platform::read_file(file).value_or("")
                                      : std::string(load_asset(asset).value_or(""));
    auto image = decode_image({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
    // Only drawings keep their source. Without it should_render stays false, so other pictures are
    // never rendered again.
    if (!is_svg(bytes)) bytes.clear();
    return {std::move(image), std::move(bytes)};
  }

  Task<void> load(std::filesystem::path file, SharedString asset) {
    // The lambda copies both names, because the coroutine needs them again for the log message.
    File loaded = co_await app().background([file, asset] { return read(file, asset); });
    if (loaded.image) {
      image_ = *loaded.image;
      svg_ = std::move(loaded.svg);
      notify();
    } else {
      log_warn("framework::picture", "{} cannot be shown: {}",
               asset.empty() ? file.string() : asset.str(), loaded.image.error());
    }
  }

  Task<void> render_anew(PixelSize size) {
    // Works on a copy of the source, so the background job does not depend on the model.
    auto image = co_await app().background(
        [svg = svg_, size] { return render_svg(svg, size.width, size.height); });
    rendering_ = false;
    // A rendering of another size would never be found by image_for and would be requested again
    // in each prepaint. Such a size is therefore remembered in refused_, as is one that failed.
    if (image && pixel_size(**image) == size) {
      // A picture is seldom shown in more than a few sizes at a time.
      if (renderings_.size() == 4) renderings_.erase(renderings_.begin());
      renderings_.push_back(*image);
      notify();
    } else {
      refused_ = size;
    }
  }

  ImagePtr image_;
  // Empty until loaded, and for pictures that are not drawings.
  std::string svg_;
  std::vector<ImagePtr> renderings_;
  bool rendering_ = false;
  // Only the latest refusal is kept. The initial 0x0 matches no valid size.
  PixelSize refused_;
  Task<void> work_;
};

/// Pictures in use, by where they come from.
struct PicturesInUse {
  // Weak, so that the table keeps no picture alive; the elements that show it do.
  std::unordered_map<std::string, WeakEntity<LoadedPicture>> by_source;

  Entity<LoadedPicture> get(const std::filesystem::path& file, const SharedString& asset) {
    // Drops entries whose picture is gone, so the table does not grow with each source ever shown.
    // This comes before the lookup, which adds an entry that is still empty.
    std::erase_if(by_source, [](const auto& entry) { return !entry.second; });
    // The prefix keeps a file and an asset of the same name apart.
    auto& known = by_source[asset.empty() ? "file:" + file.string() : "asset:" + asset.str()];
    if (auto picture = known.upgrade()) return picture;
    auto picture = make_entity<LoadedPicture>(file, asset);
    known = picture.weak();
    return picture;
  }
};

/// Where a picture of `natural` size stands in its box.
Bounds fitted(Fit fit, Size natural, const Bounds& box) {
  if (fit == Fit::Stretch || natural.width <= 0 || natural.height <= 0) return box;
  float x = box.size.width / natural.width, y = box.size.height / natural.height;
  float scale = fit == Fit::Contain ? std::min(x, y) : fit == Fit::Cover ? std::max(x, y) : 1;
  Size size = natural * scale;
  return {{box.center().x - size.width / 2, box.center().y - size.height / 2}, size};
}

}  // namespace

struct Picture::Node : ElementNode {
  LayoutId request_layout(Window& window) override {
    if (!image && (!file.empty() || !asset.empty())) {
      // Kept by the element, so that it lasts from frame to frame.
      std::string source = asset.empty() ? file.string() : asset.str();
      // The source is part of the id, so an element that changes its file or asset gets a new
      // state instead of the old picture.
      loaded = window.with_state<Entity<LoadedPicture>>(
          ElementId("picture:" + source), [&](Entity<LoadedPicture>& kept) {
            if (!kept)
              kept = update_global<PicturesInUse>(
                  [&](PicturesInUse& pictures) { return pictures.get(file, asset); });
            return kept;
          });
      image = loaded->image();
    }
    Size natural = image ? image->size() : Size();
    // A side that layout leaves open follows from the proportions: a 200x100 picture given a width
    // of 50 becomes 25 high. Until the picture is read, its natural size is 0x0 and so is the
    // answer.
    return window.request_measured_layout(
        style,
        [natural](std::optional<float> width, std::optional<float> height, AvailableSize,
                  Window&) -> Size {
          if (natural.width <= 0 || natural.height <= 0) return {};
          if (width && height) return {*width, *height};
          if (width) return {*width, *width * natural.height / natural.width};
          if (height) return {*height * natural.width / natural.height, *height};
          return natural;
        });
  }
  void prepaint(const Bounds& bounds, Window& window) override {
    if (!image) return;
    mask = inner_mask(style, bounds);
    place = fitted(fit, image->size(), mask.bounds);
    if (!loaded) return;
    // Renderings are compared by whole device pixels, so the size is scaled and rounded first:
    // 33.4 wide at a scale of 1.5 is 50.1, thus 50.
    float scale = window.scale_factor();
    PixelSize pixels{static_cast<int>(std::lround(place.size.width * scale)),
                     static_cast<int>(std::lround(place.size.height * scale))};
    // The result arrives in a later frame; until then the next line yields the natural size.
    if (loaded->should_render(pixels)) loaded.update([&](LoadedPicture& it) { it.render(pixels); });
    image = loaded->image_for(pixels);
  }
  void paint(const Bounds& bounds, Window& window) override {
    if (style.hidden || style.display == Display::None) return;
    paint_box(style, bounds, window, [&] {
      if (!image) return;
      // Only a picture that sticks out of its box needs the mask, which then also rounds it. One
      // that fills the box exactly gets the radii itself, and one that lies within it keeps square
      // corners.
      bool overflows = place.intersect(mask.bounds) != place;
      bool inside = place != mask.bounds;
      auto paint = [&] {
        window.paint(PaintedImage{image, place, inside ? Corners<float>() : mask.radii});
      };
      if (overflows)
        window.with_content_mask(mask, paint);
      else
        paint();
    });
  }

  Style style;
  ImagePtr image;
  Entity<LoadedPicture> loaded;  ///< empty for a ready image
  ContentMask mask;
  Bounds place;
  std::filesystem::path file;
  SharedString asset;
  Fit fit = Fit::Contain;
};

Picture::Picture(ImagePtr image) : node_(make_node<Node>()) {
  node_->image = std::move(image);
}
Picture::Picture(std::filesystem::path file) : node_(make_node<Node>()) {
  node_->file = std::move(file);
}
Picture Picture::asset(SharedString path) {
  auto* node = make_node<Node>();
  node->asset = std::move(path);
  return Picture(node);
}
// Returns a copy that points to the same node, so the setting holds for both.
Picture Picture::fit(Fit fit) {
  node_->fit = fit;
  return *this;
}
Picture::operator Element() const {
  return Element(node_);
}
Style& Picture::style_ref() {
  return node_->style;
}

// --- Icons ---------------------------------------------------------------------------------------

struct Svg::Node : ElementNode {
  LayoutId request_layout(Window& window) override {
    // A shape passed to the constructor is used as it is; only a path needs loading.
    if (!shape && !path.empty()) shape = load_icon(path);
    // As tall as the text, unless told otherwise.
    if (style.width.is_auto() && style.height.is_auto()) {
      // Applies the element's own text style first, so that a text size set on the icon counts
      // before the inherited one.
      with_text_style_of(style, window,
                         [&] { style.width = style.height = window.text_style().size; });
    }
    return window.request_layout(style, {});
  }
  void prepaint(const Bounds&, Window&) override {}
  void paint(const Bounds& bounds, Window& window) override {
    if (style.hidden || style.display == Display::None) return;
    paint_box(style, bounds, window, [&] {
      if (!shape) return;
      // The icon's own text color wins; without one it takes the color of the text around it.
      Hsla color =
          style.has(Style::Property::text_color) ? style.text_color : window.text_style().color;
      window.paint(PaintedIcon{shape, inner_mask(style, bounds).bounds, color, rotation});
    });
  }

  Style style;
  SharedString path;
  std::shared_ptr<const IconShape> shape;
  float rotation = 0;
};

Svg::Svg(SharedString asset_path) : node_(make_node<Node>()) {
  node_->path = std::move(asset_path);
}
Svg::Svg(std::shared_ptr<const IconShape> shape) : node_(make_node<Node>()) {
  node_->shape = std::move(shape);
}
Svg Svg::rotation(float degrees) {
  node_->rotation = degrees;
  return *this;
}
Svg::operator Element() const {
  return Element(node_);
}
Style& Svg::style_ref() {
  return node_->style;
}

}  // namespace framework
