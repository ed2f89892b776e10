#pragma once

#include "pdf_engine/text_edit/line_texts.h"

namespace pdf_editor::text_edit {

enum class Alignment : uint8_t { Left, Center, Right, Justify };
/// How a line that stands alone tells it to those who read the page again.
std::string_view noted_as(Alignment alignment);
Alignment alignment_noted(std::string_view name);
/// The operator that opens a text which was added to the page: its lines take so many rows each.
std::string added_text_mark(Alignment alignment, const std::vector<size_t>& rows);

/// Lines of one flowing text, or a line that stands alone.
struct Paragraph {
  std::vector<size_t> lines;  ///< from the top down
  Alignment alignment = Alignment::Left;
  double leading = 0;       ///< from one line to the next
  double right = 0;         ///< how far its column goes, in the frame of its lines
  bool has_edge = false;    ///< many lines end there
  bool is_formula = false;  ///< or one half of a fraction: it has one line
  double width = 0;         ///< of its longest line
  /// For each line: its writer began the next one on purpose, although a word more would have
  /// fitted.
  std::vector<bool> ends_early;
  /// Or so many empty lines follow it: none where this is empty.
  std::vector<size_t> empty_below;
};

/// Every line that can be edited is in one of them.
std::vector<Paragraph> find_paragraphs(const PageText& page, const PageLines& found);

/// The "=" of a line that stands below or above that of another one, where both begin at different
/// places; or `nothing`. `with`: only of this one.
size_t find_aligned_sign(const PageText& page, const std::vector<Line>& lines, const Line& line,
                         const Line* with = nullptr);

}  // namespace pdf_editor::text_edit
