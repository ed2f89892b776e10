#pragma once

#include <array>
#include <optional>
#include <set>
#include <vector>

#include "pdf_engine/engine/glyph_texts.h"
#include "pdf_engine/engine/hidden_letters.h"
#include "pdf_engine/export/frame.h"
#include "pdf_engine/export/page_content.h"

namespace pdf_editor::exports {

/// Puts the letters of a page into lines, in the order in which PDFium finds them.
class LineReader {
 public:
  LineReader(engine::FPDF_TEXTPAGE text, const engine::PageTransform& transform, PageContent& page,
             engine::EngineDocument& document, uint32_t engine_page);
  /// What wrote the text that runs to the right as the page is shown.
  const std::set<engine::FPDF_PAGEOBJECT>& upright_objects() const { return upright_; }
  std::vector<TextLine> read(int from, int end);

 private:
  /// How much lower a recognised line gets for each point to the right.
  float lean();
  void end_line();
  /// PDFium put it between two words: it looks like the letter before it.
  void add_blank();
  /// `more` are letters that the same glyph shows.
  void add(int index, char32_t code, std::u32string_view more, engine::FPDF_PAGEOBJECT object);
  void add_left_out(const engine::GlyphTexts::LeftOut& letter);
  bool joins(const Letter& next) const;
  /// To the line before, when that one goes on here: what came between, such as a watermark, only
  /// lies over it.
  bool go_back_to(const Letter& next);
  /// The same, when what came between stands in a gap of that line.
  bool go_on_behind_gap(const Letter& next);
  /// Letters that were cast as one are told apart again: people will edit them.
  void push(Letter next);
  void read_style(int index, engine::FPDF_PAGEOBJECT object);
  void read_font(int index);
  /// Whether this object has signs that only its own font can show.
  bool has_ornaments(int index, engine::FPDF_PAGEOBJECT object);
  bool is_seen_ahead(int index) const;

  engine::FPDF_TEXTPAGE text_;
  const engine::PageTransform& transform_;
  PageContent& page_;
  std::array<Frame, 4> frames_;
  std::vector<TextLine> lines_;
  TextLine line_;
  int from_ = 0, end_ = 0;     ///< what is being read
  std::optional<float> lean_;  ///< of that; found when there are recognised words
  float lift_ = 0;             ///< what levels its current word
  float top_ = 0, bottom_ = 0;
  engine::GlyphTexts glyphs_;
  engine::HiddenLetters hidden_;
  engine::FPDF_PAGEOBJECT object_ = nullptr;
  std::vector<engine::GlyphTexts::Glyph> ahead_;  ///< of that object; no count: not looked at
  int ahead_from_ = 0;
  std::set<engine::FPDF_PAGEOBJECT> upright_;
  Letter style_;
  int turn_ = 0;
};

/// Puts accents that were printed as letters of their own onto the letters below them.
void place_accents(std::vector<TextLine>& lines);

}  // namespace pdf_editor::exports
