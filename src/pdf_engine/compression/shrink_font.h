#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf_engine/compression/usage.h"
#include "pdf_engine/fonts/subset.h"
#include "pdf_engine/save/pack_stream.h"

namespace pdf_editor::compression {

/// What an embedded TrueType font is needed for.
struct KeptGlyphs {
  pdf::fonts::GlyphSet glyphs;
  /// Of fonts with one byte a letter. Readers look for its glyph in different ways.
  struct Letter {
    uint8_t code;
    std::u32string text;  ///< as the font's encoding has it
    std::string name;     ///< that the document gives it; often empty
  };
  std::vector<Letter> letters;
  std::vector<pdf::Reference> fonts;  ///< that show it
};

/// By font program. Programs that somebody may need whole are not there.
std::unordered_map<pdf::Reference, KeptGlyphs> find_glyphs(const pdf::Reader& reader,
                                                           const Usage& usage);

/// The font program with these glyphs alone; nothing when that gains too little. Any thread.
std::optional<pdf::save::NewStream> shrink_font(const KeptGlyphs& kept,
                                                const pdf::save::StoredStream& stream);

/// Where the parts of a Type 1 font end.
struct Type1Lengths {
  size_t clear = 0, secret = 0;

  /// Nothing for other streams.
  static std::optional<Type1Lengths> read(const pdf::Reader& reader,
                                          const pdf::FetchedObject& stream);
};

/// The same font in another format, or without what none of its letters uses. Any thread.
std::optional<pdf::save::NewStream> trim_font(const Type1Lengths& lengths,
                                              const pdf::save::StoredStream& stream);

}  // namespace pdf_editor::compression
