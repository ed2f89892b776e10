/*
 * Decodes a PNG or JPEG file in memory with Qt into an Image, or returns the reader's error text.
 */
#include "framework/drawing/decode.h"

#include <QBuffer>
#include <QImageReader>

namespace framework {

Result<ImagePtr, std::string> decode_png_or_jpeg(std::span<const uint8_t> file) {
  auto bytes = QByteArray::fromRawData(reinterpret_cast<const char*>(file.data()),
                                       static_cast<qsizetype>(file.size()));
  // Named, so that no other of the readers that Qt finds gets to see the file.
  QImageReader reader;
  QBuffer buffer(&bytes);
  reader.setDevice(&buffer);
  reader.setAutoDetectImageFormat(false);
  reader.setFormat(bytes.startsWith("\x89PNG") ? "png" : "jpeg");
  reader.setAutoTransform(true);
  QImage image = reader.read();
  if (image.isNull()) return Err(reader.errorString().toStdString());
  // Asked before the conversion, which gives every image an alpha channel.
  bool opaque = !image.hasAlphaChannel();
  // Four bytes a pixel leave no padding between rows, so the bytes can be copied in one piece.
  image.convertTo(QImage::Format_ARGB32);
  std::vector<uint8_t> pixels(image.constBits(), image.constBits() + image.sizeInBytes());
  return Image::create(image.width(), image.height(), std::move(pixels), opaque);
}

}  // namespace framework
