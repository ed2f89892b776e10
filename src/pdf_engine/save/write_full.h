#pragma once

#include <functional>
#include <optional>
#include <string>

#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::pdf::save {

/// What a stream becomes: its whole dictionary, which tells the /Length, and its data.
struct NewStream {
  std::string dictionary;
  SourceBytes data;
};

/// Offers a smaller form of a stream, a picture or a font for instance. Nothing keeps the stream.
using ShrinkStream = std::function<std::optional<NewStream>(const FetchedObject& stream)>;

/// The same document in a smaller file: plain streams are compressed, and streams with equal
/// contents stored once. `shrink` comes first. Protected documents are refused.
Result<ByteChain, RewriteError> write_full(const Reader& reader, const ShrinkStream& shrink = {});

}  // namespace pdf_editor::pdf::save
