#include "pdf_engine/text_edit/letter_program.h"

#include "pdf_engine/picture/picture.h"
#include "pdf_engine/walk/inline_picture.h"

namespace pdf_editor::text_edit {
namespace {

using content::Matrix;
using content::Place;
using content::walk::InlinePicture;
using content::walk::Path;
using content::walk::PathPart;
using content::walk::Picture;
using pdf::fonts::LetterShape;
using Kind = LetterShape::Step::Kind;

constexpr int64_t longest = 2000;

/// Black and white as fax machines pack them, a bit for each dot: the library for TIFF files knows
/// how, so it gets one.
std::optional<std::string> unpack_fax(const pdf::Reader& reader, const InlinePicture& picture,
                                      int64_t width, int64_t height) {
  const auto settings =
      reader.resolve_dictionary(reader.resolve(picture.dictionary, "DecodeParms"));
  const bool is_fax = picture.packing == "CCITTFaxDecode" || picture.packing == "CCF";
  if (!is_fax || !settings || reader.resolve(*settings, "K").integer().value_or(0) >= 0 ||
      reader.resolve(*settings, "Columns").integer().value_or(1728) != width ||
      reader.resolve(*settings, "EncodedByteAlign").boolean().value_or(false))
    return std::nullopt;
  std::string file("II*\0", 4);
  const auto add = [&](uint64_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> 8 * i);
  };
  constexpr int entries = 9, data = 8 + 2 + 12 * entries + 4;
  add(8, 4), add(entries, 2);
  const auto entry = [&](int tag, uint64_t value) {
    add(tag, 2), add(4, 2), add(1, 4), add(value, 4);
  };
  entry(256, static_cast<uint64_t>(width));
  entry(257, static_cast<uint64_t>(height));
  entry(258, 1);     // bit for each dot
  entry(259, 4);     // packed as by fax machines
  entry(262, 0);     // white is 0
  entry(273, data);  // where it begins
  entry(277, 1);     // colour
  entry(278, static_cast<uint64_t>(height));
  entry(279, picture.data.size());
  add(0, 4);
  const auto decoded = picture::decode(file + picture.data);
  if (!decoded || decoded->width != width || decoded->height != height) return std::nullopt;
  const bool black_is_one = reader.resolve(*settings, "BlackIs1").boolean().value_or(false);
  const size_t row_bytes = (static_cast<size_t>(width) + 7) / 8;
  std::string bits(row_bytes * static_cast<size_t>(height), '\0');
  for (size_t y = 0, dot = 0; y < decoded->height; ++y)
    for (size_t x = 0; x < decoded->width; ++x, ++dot)
      if ((decoded->bgra[4 * dot] < 0x80) == black_is_one)
        bits[y * row_bytes + x / 8] =
            static_cast<char>(bits[y * row_bytes + x / 8] | 0x80 >> x % 8);
  return bits;
}

class Drawing : public content::walk::Visitor {
 public:
  explicit Drawing(const pdf::Reader& reader) : reader_(reader) {}

  void path(const Path& path) override {
    if (path.is_stroked()) is_known_ = false;
    if (!path.is_filled()) return;
    for (const PathPart& part : path.parts) {
      const auto at = [&](size_t i) { return point(part.points[i]); };
      if (part.operation == 'c')
        add(Kind::Curve, {at(0), at(1), at(2)});
      else if (part.operation == 'h')
        add(Kind::Close);
      else
        add(part.operation == 'm' ? Kind::Move : Kind::Line, {at(0)});
    }
  }

  bool enter(const content::walk::Stream&) override { return true; }

  void picture(const Picture& picture) override {
    auto read = picture.object ? read_picture(*picture.object)
                               : content::walk::read_inline(reader_, picture.operation.text());
    if (!read || !add_dots(*read, picture.operation.state.matrix)) is_known_ = false;
  }

  void text(const content::walk::ShownText&) override { is_known_ = false; }

  LetterShape shape() && { return is_known_ ? std::move(shape_) : LetterShape(); }

 private:
  static LetterShape::Point point(Place at) {
    return {static_cast<float>(at.x), static_cast<float>(at.y)};
  }
  void add(Kind kind, std::array<LetterShape::Point, 3> points = {}) {
    shape_.steps.push_back({kind, points});
  }

  std::optional<InlinePicture> read_picture(pdf::Reference id) const {
    const auto object = reader_.get_object(id);
    auto decoded = object && object->is_stream
                       ? reader_.decode_stream(*object)
                       : Result<pdf::Reader::Decoded, pdf::ReadError>(pdf::Reader::Decoded());
    if (!decoded || decoded->damaged || decoded->data.size() == 0) return std::nullopt;
    InlinePicture picture{.dictionary = *object->dictionary(),
                          .kept = {},
                          .data = std::string(decoded->data.view()),
                          .packing = decoded->picture_filter};
    std::erase_if(picture.dictionary.entries,
                  [](const pdf::DictEntry& it) { return it.key == "DecodeParms"; });
    picture.dictionary.entries.push_back(
        {.key = "DecodeParms", .value = decoded->picture_parameters});
    return picture;
  }

  /// A box for all dots side by side, and for rows below each other that are the same.
  bool add_dots(InlinePicture& picture, const Matrix& place) {
    const auto number = [&](std::string_view key) {
      return reader_.resolve(picture.dictionary, key).integer().value_or(0);
    };
    const int64_t width = number("Width"), height = number("Height");
    if (!reader_.resolve(picture.dictionary, "ImageMask").boolean().value_or(false) || width < 1 ||
        height < 1 || width > longest || height > longest)
      return false;
    if (!picture.packing.empty()) {
      auto plain = unpack_fax(reader_, picture, width, height);
      if (!plain) return false;
      picture.data = std::move(*plain);
    }
    const size_t row_bytes = (static_cast<size_t>(width) + 7) / 8;
    if (picture.data.size() < row_bytes * static_cast<size_t>(height)) return false;
    const pdf::Object* decode = picture.dictionary.get("Decode");
    if (!decode) decode = picture.dictionary.get("D");
    const bool one_is_ink = decode && decode->array() && !decode->array()->empty() &&
                            decode->array()->front().value.number().value_or(0) > 0.5;
    const auto row = [&](int64_t y) {
      return std::string_view(picture.data).substr(static_cast<size_t>(y) * row_bytes, row_bytes);
    };
    const auto has_ink = [&](int64_t x, int64_t y) {
      const auto byte = static_cast<uint8_t>(row(y)[static_cast<size_t>(x / 8)]);
      return ((byte >> (7 - x % 8) & 1) != 0) == one_is_ink;
    };
    shape_.is_dotted = true;
    for (int64_t top = 0, bottom; top < height; top = bottom) {
      for (bottom = top + 1; bottom < height && row(bottom) == row(top);) ++bottom;
      for (int64_t left = 0, right; left < width; left = right) {
        const bool is_inked = has_ink(left, top);
        for (right = left + 1; right < width && has_ink(right, top) == is_inked;) ++right;
        if (!is_inked) continue;
        const auto corner = [&](int64_t x, int64_t y) {
          const auto part = [](int64_t a, int64_t b) {
            return static_cast<double>(a) / static_cast<double>(b);
          };
          return point(place(part(x, width), 1 - part(y, height)));
        };
        add(Kind::Move, {corner(left, top)});
        add(Kind::Line, {corner(right, top)});
        add(Kind::Line, {corner(right, bottom)});
        add(Kind::Line, {corner(left, bottom)});
        add(Kind::Close);
      }
    }
    return true;
  }

  const pdf::Reader& reader_;
  LetterShape shape_;
  bool is_known_ = true;
};

}  // namespace

LetterShape program_shape(const pdf::Reader& reader, const pdf::fonts::ShownFont& font,
                          uint32_t code) {
  const auto program = font.glyph_program(reader, code);
  if (!program) return {};
  Drawing drawing(reader);
  content::walk::Walk(reader).letter(font, *program, drawing);
  LetterShape shape = std::move(drawing).shape();
  shape.advance = static_cast<float>(font.width(code));
  return shape;
}

}  // namespace pdf_editor::text_edit
