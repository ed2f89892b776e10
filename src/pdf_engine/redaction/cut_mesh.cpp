/*
 * Takes the colours out of the covered corners of a mesh gradient and stores the result as a new
 * object, leaving the old one as it was. The data is packed in bits, so a single cursor walks
 * through it in the order of the format: flag, places, colours. Places are decoded and led to the
 * page to decide which colours are cleared. Sizes and flags stay, so the layout does not change.
 */
#include "pdf_engine/redaction/cut_mesh.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "pdf_engine/pdf/object_copy.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/stream_filter.h"

namespace pdf_editor::redact {

using content::Place;
using pdf::Reference;

namespace {

/// The data of a mesh, bit by bit.
class MeshData {
 public:
  explicit MeshData(std::string data) : data_(std::move(data)) {}

  // Reading and skipping do not check the end themselves; this must be asked first.
  bool has(size_t bits) const { return at_ + bits <= data_.size() * 8; }
  uint64_t read(size_t bits) {
    uint64_t value = 0;
    for (; bits > 0; --bits, ++at_)
      value = value << 1 | (static_cast<uint8_t>(data_[at_ / 8]) >> (7 - at_ % 8) & 1);
    return value;
  }
  void skip(size_t bits, bool clears) {
    // Colours may begin or end within a byte, so they are cleared bit by bit. Zero then reads as
    // the lower end of the colour's Decode range.
    for (; bits > 0; --bits, ++at_)
      if (clears) data_[at_ / 8] = static_cast<char>(data_[at_ / 8] & ~(0x80 >> at_ % 8));
  }
  // Up to the next whole byte: bit 13 goes to 16, and 16 stays.
  void skip_padding() { at_ = (at_ + 7) / 8 * 8; }
  std::string take() { return std::move(data_); }

 private:
  std::string data_;
  // Counted in bits from the start, the highest bit of a byte first.
  size_t at_ = 0;
};

struct Mesh {
  int64_t kind = 0;
  size_t flag_bits = 0, place_bits = 0, colour_bits = 0;  // of a corner
  std::vector<double> decode;

  static std::optional<Mesh> read(const pdf::Reader& reader, const pdf::Dictionary& shading) {
    auto bits = [&](const char* key) {
      // A missing entry counts as 0. The upper limit keeps a single number within what the
      // reader's 64 bits can hold.
      return static_cast<size_t>(
          std::clamp<int64_t>(reader.resolve(shading, key).integer().value_or(0), 0, 32));
    };
    const auto decode = pdf::read_numbers(reader, reader.resolve(shading, "Decode"));
    const int64_t kind = reader.resolve(shading, "ShadingType").integer().value_or(0);
    if (kind < 4 || kind > 7 || !decode || decode->size() < 6) return std::nullopt;
    // With a function a corner has one value that the function turns into a colour. Otherwise each
    // pair after those for x and y is a component: ten numbers make three.
    const size_t colours = shading.get("Function") ? 1 : (decode->size() - 4) / 2;
    // A lattice, kind 5, has no flags.
    Mesh mesh{kind, kind == 5 ? 0 : bits("BitsPerFlag"), bits("BitsPerCoordinate"),
              colours * bits("BitsPerComponent"), *decode};
    // Without bits for a place the scaling would divide by zero.
    if (mesh.place_bits == 0 || mesh.colour_bits == 0) return std::nullopt;
    return mesh;
  }

  Place place(MeshData& data) const {
    const double most = std::exp2(static_cast<double>(place_bits)) - 1;
    auto number = [&](size_t i) {
      return decode[i] +
             static_cast<double>(data.read(place_bits)) * (decode[i + 1] - decode[i]) / most;
    };
    // Each call moves the cursor, and x comes before y in the data. With 8 bits and a range from 0
    // to 510, a stored 255 becomes 510.
    const double x = number(0);
    return {x, number(2)};
  }
};

}  // namespace

std::optional<Reference> mesh_of(const pdf::Reader& reader,
                                 const content::walk::Operation& operation) {
  if (operation.name != "sh" || operation.operands.empty() || !operation.stream.resources)
    return std::nullopt;
  const auto shadings =
      reader.resolve_dictionary(reader.resolve(*operation.stream.resources, "Shading"));
  const pdf::Object* value = shadings ? shadings->get(operation.operands.back().text) : nullptr;
  // Meshes keep their corners in a stream, and a stream always has a number of its own. A gradient
  // that is a plain dictionary ends here or at the check below.
  if (!value || !value->reference()) return std::nullopt;
  const auto object = reader.get_object(*value->reference());
  return object && object->is_stream ? std::optional(*value->reference()) : std::nullopt;
}

std::optional<Reference> cut_mesh(engine::ObjectEdits& objects, Reference shading,
                                  const content::Matrix& placed, const Areas& areas) {
  const pdf::Reader& reader = objects.reader();
  const auto object = reader.get_object(shading);
  if (!object || !object->is_stream) return std::nullopt;
  const auto mesh = Mesh::read(reader, *object->dictionary());
  const auto plain = reader.decode_stream(*object);
  // Leaves before anything is created, so a mesh that cannot be read changes nothing.
  if (!mesh || !plain) return std::nullopt;

  auto is_covered = [&](Place corner) {
    const Place at = placed(corner);
    return std::ranges::any_of(areas, [&](const Area& area) { return area.holds(at); });
  };
  MeshData data{std::string(plain->data.view())};
  if (mesh->kind <= 5) {
    // A last corner that is cut short is left as it is.
    while (data.has(mesh->flag_bits + 2 * mesh->place_bits + mesh->colour_bits)) {
      data.skip(mesh->flag_bits, false);
      const Place corner = mesh->place(data);
      data.skip(mesh->colour_bits, is_covered(corner));
      data.skip_padding();
    }
  } else {
    // Of a patch that continues another one, the first four places and two colours are known.
    const size_t places = mesh->kind == 6 ? 12 : 16;
    while (data.has(mesh->flag_bits)) {
      // Only the two lowest bits of the flag count; zero begins a patch of its own.
      const bool is_new = data.read(mesh->flag_bits) % 4 == 0;
      const size_t known = is_new ? 0 : 4;
      // For kind 6 a new patch has 24 numbers and 4 colours, a continuing one 16 and 2. Without
      // flag bits this is also what ends the loop.
      if (!data.has((places - known) * 2 * mesh->place_bits + (is_new ? 4 : 2) * mesh->colour_bits))
        break;
      std::vector<Place> outline;
      // All places come before the colours, so they are gathered first.
      for (size_t i = known; i < places; ++i) outline.push_back(mesh->place(data));
      // The corners are places 0, 3, 6 and 9 of the outline. A continuing patch lacks the first
      // four places, so its corners 2 and 3 are at 2 and 5 in the list.
      for (size_t corner = is_new ? 0 : 2; corner < 4; ++corner)
        data.skip(mesh->colour_bits, is_covered(outline[3 * corner - known]));
      data.skip_padding();
    }
  }

  const Reference copy = objects.update().new_object();
  std::string entries;
  // These describe the old packing. Kept parameters would make a reader undo steps that the new
  // data never went through.
  for (const pdf::DictEntry& entry : object->dictionary()->entries)
    if (entry.key != "Length" && entry.key != "Filter" && entry.key != "DecodeParms")
      entries += fmt::format("/{} {} ", entry.key,
                             pdf::text_for(reader, *object, entry.value, entry.value_span(), copy));
  objects.update().add_stream(copy, entries + "/Filter /FlateDecode",
                              pdf::SourceBytes::own(pdf::deflate(data.take())));
  return copy;
}

}  // namespace pdf_editor::redact
