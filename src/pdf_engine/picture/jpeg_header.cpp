/*
 * Reads facts and the colour profile from a JPEG file's segments without decoding it. Both public
 * functions walk the segments through one helper and stop at the frame header, so only what stands
 * before it counts. Broken lengths end the walk quietly, and the caller judges what was gathered
 * until then.
 */
#include "pdf_engine/picture/jpeg_header.h"

#include <map>

#include "foundation/function_ref.h"

namespace pdf_editor::picture {
namespace {

uint32_t byte(std::string_view text, size_t at) {
  return static_cast<uint8_t>(text[at]);
}

/// Up to the picture itself: `visit(marker, content)` ends it by returning false.
void for_each_segment(std::string_view jpeg, FunctionRef<bool(uint32_t, std::string_view)> visit) {
  if (!jpeg.starts_with("\xff\xd8")) return;
  for (size_t at = 2; at + 4 <= jpeg.size();) {
    if (byte(jpeg, at) != 0xff) return;
    const uint32_t marker = byte(jpeg, at + 1);
    if (marker == 0xff) {  // filling
      ++at;
      continue;
    }
    // The length counts its own two bytes but not the marker's: 16 means 14 bytes of content, and
    // the next segment starts 18 bytes on.
    const size_t length = byte(jpeg, at + 2) << 8 | byte(jpeg, at + 3);
    if (length < 2 || at + 2 + length > jpeg.size()) return;
    if (!visit(marker, jpeg.substr(at + 4, length - 2))) return;
    at += 2 + length;
  }
}

// The three left out lie within the range of frame markers but hold coding tables or are reserved.
bool is_frame(uint32_t marker) {
  return marker >= 0xc0 && marker <= 0xcf && marker != 0xc4 && marker != 0xc8 && marker != 0xcc;
}

}  // namespace

std::optional<JpegHeader> read_jpeg_header(std::string_view jpeg) {
  std::optional<JpegHeader> header;
  bool adobe = false;
  for_each_segment(jpeg, [&](uint32_t marker, std::string_view content) {
    if (marker == 0xee && content.starts_with("Adobe")) adobe = true;
    if (!is_frame(marker) || content.size() < 6) return true;
    // A frame starts with the sample precision, then height before width with two bytes each, then
    // the number of components.
    header = {byte(content, 3) << 8 | byte(content, 4), byte(content, 1) << 8 | byte(content, 2),
              byte(content, 5), false};
    header->inverted = adobe && header->components == 4;
    return false;
  });
  if (!header || !header->width || !header->height) return std::nullopt;
  const uint32_t components = header->components;
  return components == 1 || components == 3 || components == 4 ? header : std::nullopt;
}

std::string colour_profile_of(std::string_view jpeg) {
  constexpr std::string_view mark("ICC_PROFILE\0", 12);
  std::map<uint32_t, std::string_view> parts;  // by their number; then comes how many there are
  uint32_t count = 0, components = 0;
  for_each_segment(jpeg, [&](uint32_t marker, std::string_view content) {
    if (marker == 0xe2 && content.starts_with(mark) && content.size() > 14) {
      // A profile too large for one segment is split; the map puts the parts in order whatever
      // their order in the file.
      parts[byte(content, 12)] = content.substr(14);
      count = byte(content, 13);
    }
    if (is_frame(marker) && content.size() >= 6) components = byte(content, 5);
    return components == 0;
  });
  std::string profile;
  for (const auto& [number, part] : parts) profile += part;
  const std::string_view colours = components == 1 ? "GRAY" : components == 3 ? "RGB " : "CMYK";
  // Without parts, 0 equals 0 here, and the size check turns that down. The profile's header names
  // its colour space at byte 16 and its signature at 36.
  const bool is_whole = parts.size() == count && profile.size() > 128 &&
                        profile.compare(16, 4, colours) == 0 && profile.compare(36, 4, "acsp") == 0;
  return is_whole ? profile : std::string();
}

}  // namespace pdf_editor::picture
