#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "pdf_engine/fonts/cmap.h"
#include "pdf_engine/fonts/font_program.h"
#include "pdf_engine/pdf/reader.h"

namespace pdf_editor::pdf::fonts {

/// The letters that people look for: "fi" for U+FB01.
std::u32string without_ligature(char32_t character);

/// A font of a document as the text operators of its pages use it: how their strings fall into
/// letters, how wide these are and what they say. Read without the page renderer.
class ShownFont {
 public:
  enum class Kind : uint8_t { Type1, TrueType, Type3, Composite };

  /// `font` is its dictionary, possibly behind a reference; null when it is none.
  static std::shared_ptr<const ShownFont> read(const Reader& reader, const Object& font);

  struct Code {
    uint32_t value;
    uint32_t length;  ///< bytes
  };
  /// The first code of a string that is not empty.
  Code next_code(std::string_view shown) const;
  /// The bytes that show it.
  std::string bytes_of(Code code) const;

  /// How far the pen goes on, for a size of 1: to the right, or down in vertical text.
  double advance(uint32_t code) const;
  /// How wide the letter itself is; in vertical text that is another matter.
  double width(uint32_t code) const;
  /// Composite fonts may leave that out: then all letters are one em wide, and the text pulls them
  /// together by hand.
  bool tells_width(uint32_t code) const;
  /// Vertical text: where the letter's own origin lies, seen from the pen.
  std::array<double, 2> vertical_origin(uint32_t code) const;
  /// Empty when nothing tells.
  std::u32string text(uint32_t code) const;
  /// Its letters are only counted, "0", "1", "2": their texts are what other programs take them
  /// for, mostly nonsense.
  bool guesses_texts() const { return guesses_texts_; }

  /// Simple fonts: what /Differences calls the code's glyph; empty for the others.
  std::string_view glyph_name(uint32_t code) const;
  /// What a simple font's encoding calls the letter, by which its file knows it. Its text may be
  /// another one.
  std::u32string_view encoded_text(uint32_t code) const;

  /// Type 3 fonts: what draws the code's letter, if that is an object of its own.
  std::optional<Reference> glyph_program(const Reader& reader, uint32_t code) const;
  /// And the box around what it draws, as the program itself states it: left, bottom, right and top
  /// among glyphs, see glyph_matrix.
  std::optional<std::array<double, 4>> drawn_box(const Reader& reader, uint32_t code) const;

  /// Composite fonts: every character that has a code of its own.
  std::map<char32_t, Code> characters() const;
  /// The glyph's number in an embedded composite font.
  uint32_t glyph_number(uint32_t code) const;
  std::optional<SourceBytes> file(const Reader& reader) const;  ///< when it is embedded
  /// What the embedded file says; nothing when there is none that can be understood.
  std::optional<FontProgram> program(const Reader& reader) const;

  Kind kind() const { return kind_; }
  bool is_vertical() const { return map_ && map_->is_vertical(); }
  bool is_embedded() const { return embedded_; }
  /// "ABCDEF+Arial-BoldMT"
  const std::string& name() const { return name_; }
  const Dictionary& dictionary() const { return dictionary_; }
  /// Of a simple font itself, of a composite one its only descendant's; empty when there is none.
  const Dictionary& descriptor() const { return descriptor_; }
  /// From glyphs to text of size 1. Only Type 3 fonts choose their own.
  const std::array<double, 6>& glyph_matrix() const { return glyph_matrix_; }
  /// Of a Type 3 font: most of its letters lie below their base line.
  bool hangs_down() const { return hangs_down_; }
  /// How large its letters are for a size of 1. Ghostscript writes some fonts that count in 2048
  /// units as if these were thousandths, and chooses half of the size.
  double em() const { return em_; }
  /// Above and below the line, for a size of 1.
  double ascent() const { return ascent_; }
  double descent() const { return descent_; }

 private:
  std::u32string stored_text(uint32_t code) const;
  [[nodiscard]] bool knows_texts(const Reader& reader) const;
  void read_simple(const Reader& reader);
  void read_line_ends();
  void find_capitals();
  void read_composite(const Reader& reader);
  void read_composite_widths(const Reader& reader, const Dictionary& descendant);
  void read_embedded();
  void read_program_texts(const Reader& reader);
  void read_em();
  void read_height(const Reader& reader);
  uint32_t glyph(uint32_t code) const { return map_ ? map_->glyph(code) : code; }

  Kind kind_ = Kind::Type1;
  bool embedded_ = false;
  std::string name_;
  Dictionary dictionary_, descriptor_;
  std::array<double, 6> glyph_matrix_ = {0.001, 0, 0, 0.001, 0, 0};
  bool hangs_down_ = false, guesses_texts_ = false, calls_capitals_small_ = false;
  double em_ = 1, ascent_ = 0.9, descent_ = -0.2;

  std::shared_ptr<const CMap> to_unicode_;            // null: none
  std::map<uint32_t, std::u32string> unmixed_texts_;  // see mixed_bytes.h
  // Simple fonts.
  std::array<std::u32string, 256> texts_;
  std::unordered_map<uint32_t, std::string> names_;
  std::array<double, 256> widths_{};
  // Composite fonts. What follows is by glyph number.
  std::shared_ptr<const CMap> map_;
  const std::vector<char32_t>* characters_ = nullptr;  // of the collection
  bool codes_are_unicode_ = false;
  double default_width_ = 1;
  std::unordered_map<uint32_t, double> glyph_widths_;
  SourceBytes glyph_numbers_;  // two bytes for each glyph of the collection; empty: the same
  std::map<uint32_t, std::u32string> program_texts_;     // by the number in the embedded file
  std::array<double, 2> default_vertical_ = {0.88, -1};  // origin, advance
  std::unordered_map<uint32_t, std::array<double, 3>> verticals_;  // advance, origin
};

}  // namespace pdf_editor::pdf::fonts
