#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"
#include "foundation/shared_string.h"
#include "framework/geometry.h"

namespace framework {

/// An immutable picture: B, G, R, A bytes with straight alpha, rows from the top. It may be made on
/// any thread. What drawing keeps of it goes with its last handle.
class Image {
 public:
  /// Takes the bytes over. None if they are too few for the size, or the size is empty.
  static std::shared_ptr<const Image> create(int width, int height, std::vector<uint8_t> bgra,
                                             bool opaque = false);
  ~Image();

  uint64_t id() const { return id_; }
  int width() const { return width_; }
  int height() const { return height_; }
  Size size() const { return {static_cast<float>(width_), static_cast<float>(height_)}; }
  bool is_opaque() const { return opaque_; }  ///< every alpha is 255: drawn without blending
  std::span<const uint8_t> pixels() const { return pixels_; }

 private:
  Image() = default;
  uint64_t id_ = 0;
  int width_ = 0, height_ = 0;
  bool opaque_ = false;
  std::vector<uint8_t> pixels_;
};
using ImagePtr = std::shared_ptr<const Image>;

/// Reads picture files on background threads, in place of the built-in reader of PNG and JPEG.
using ImageDecoder = std::function<Result<ImagePtr, std::string>(std::span<const uint8_t> file)>;
void set_image_decoder(ImageDecoder decoder);
/// SVG files are drawn at their natural size.
Result<ImagePtr, std::string> decode_image(std::span<const uint8_t> file);

/// Whether a file begins as an SVG picture does.
bool is_svg(std::string_view file);
/// Rasterises a full-colour SVG at an exact size in pixels.
Result<ImagePtr, std::string> render_svg(std::string_view svg, int width, int height);
/// The same at its natural size.
Result<ImagePtr, std::string> render_svg(std::string_view svg);

/// Icons, pictures and fonts of the program, by path: "icons/save.svg". The text lives as long as
/// the program.
std::optional<std::string_view> load_asset(std::string_view path);
std::vector<SharedString> list_assets(std::string_view prefix);

/// The shape of a one-colour icon, parsed once and shared; it rasterises itself for each size.
class IconShape;
/// A missing or damaged icon gives none, and one line in the log.
std::shared_ptr<const IconShape> load_icon(const SharedString& asset_path);

}  // namespace framework
