#pragma once

#include <span>

#include "pdf_engine/text_edit/attached.h"

// A formula is read as several texts: what stands in its line, the halves of its fractions, large
// brackets and sums. Each of them can be changed, as long as all of them keep their place beside
// the others.

namespace pdf_editor::text_edit {

/// What holds a text to the other parts of its formula.
class Bonds {
 public:
  /// `attached`: lines that go with the text.
  Bonds(const PageText& page, const std::vector<Line>& lines, const Paragraph& paragraph,
        std::span<const Attached> attached);

  /// Whether it is half of a fraction, stands above its limit, or is that of a sum.
  bool stands_in_middle() const { return stands_in_middle_; }
  /// Whether another part stands right in front of the text, or right behind it.
  bool begins_there() const;
  bool ends_there() const;
  /// Whether rows end elsewhere than next to the parts that they stood beside.
  bool are_torn(std::span<const Row> rows) const;
  /// The same for a line that goes with the text, which may be the one of a fraction.
  bool are_torn(const Attached& line, std::span<const pdf::Rect> places) const;
  /// Whether the line of a fraction stays as long as it was: its other half is there still, and
  /// what stands beside it.
  bool keeps_length(const Attached& line, std::span<const pdf::Rect> places) const;
  pdf::Rect place_of(const Attached& line) const;
  /// Whether the line of a root would stay when its sign goes.
  bool leaves_root(std::span<const size_t> dropped) const;

 private:
  struct Part {
    pdf::Rect ink;
    double base, size;
    bool hangs;               ///< a large sign, or the line of a fraction
    bool is_sign;             ///< that goes on with a formula
    bool has_limits = false;  ///< a sum, an integral and the like
  };
  /// In that of the text's first line.
  pdf::Rect in_frame(const pdf::Rect& box) const;
  bool is_fraction(const Attached& line) const;
  bool is_in_middle(const pdf::Rect& box) const;
  bool is_side_of_frame(const pdf::Rect& rule) const;
  bool has_twin(const pdf::Rect& rule) const;
  void add_root(const pdf::Rect& bar);
  void add_blank(const pdf::Rect& rule);
  bool lies_on_blank(const Row& row) const;
  void find_host();
  bool passes_neighbours(const Row& row) const;
  void add_fraction(const pdf::Rect& bar);
  bool has_half(const pdf::Rect& bar) const;
  std::optional<double> part_beside(const pdf::Rect& ink, double base, bool behind) const;
  std::optional<double> part_beside(size_t line, bool behind) const;
  bool breaks_bracket(size_t letter, double place) const;
  bool has_exponent(size_t line) const;

  const PageText& page_;
  const std::vector<Line>& lines_;
  const Paragraph& paragraph_;
  double size_;
  bool stands_in_middle_ = false;
  /// The text is the small limit, index or exponent of something larger: how far down and up the
  /// lines of what stands beside that are.
  double lowest_ = INFINITY, highest_ = -INFINITY;
  std::vector<Part> parts_;  // of other texts, close to this one
  std::vector<pdf::Rect> blanks_;
  std::vector<pdf::Rect> bars_;       // of fractions
  std::optional<pdf::Rect> half_of_;  // the one whose half the text is
  std::optional<pdf::Rect> root_;     // the line over the text
  std::vector<size_t> others_;        // their lines
};

}  // namespace pdf_editor::text_edit
