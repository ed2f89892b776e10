#pragma once

#include <optional>

#include "pdf_engine/compression/level.h"
#include "pdf_engine/compression/usage.h"
#include "pdf_engine/save/pack_stream.h"

namespace pdf_editor::compression {

/// A picture that may lose what nobody sees.
struct Picture {
  uint32_t width, height;
  uint32_t colors;
  std::optional<Usage::Drawn> drawn;
};

/// What the picture's dictionary says; nothing for one that has to stay as it is, because of its
/// colours for instance.
std::optional<Picture> read_picture(const pdf::Reader& reader, const pdf::FetchedObject& stream,
                                    const Usage& usage);

/// By how much the picture is made smaller, at most 1.
double picture_scale(const Picture& picture, Level level);

/// The picture with fewer pixels, stored more compactly; nothing when that gains too little. Any
/// thread.
std::optional<pdf::save::NewStream> shrink_picture(const Picture& picture,
                                                   const pdf::save::StoredStream& stream,
                                                   Level level);

/// A JPEG picture, or a scan in black and white, with the same pixels in fewer bytes.
std::optional<pdf::save::NewStream> repack_picture(const pdf::save::StoredStream& stream);

}  // namespace pdf_editor::compression
