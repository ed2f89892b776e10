#pragma once

#include "pdf_engine/text_edit/new_letters.h"
#include "pdf_engine/text_edit/room.h"

// Words on rows, old ones that keep their letters and new ones, and how they make room for each
// other. Places are those of the frame of the paragraph's lines.

namespace pdf_editor::text_edit {

/// A letter of the page, or a new one.
struct Letter {
  size_t glyph = nothing;
  std::optional<NewLetter> fresh;
  size_t anchor = nothing;       ///< fresh: it is written in front of this letter of the page,
  bool behind = false;           ///< or right behind it
  size_t character = nothing;    ///< its place in the paragraph's text; none: a hyphen that divides
  bool is_same = false;          ///< fresh: what the letter in front of which it is written said
  size_t in_place_of = nothing;  ///< fresh: the letter of the old word whose marks it takes
  /// Fresh: letters at a third and two thirds of the text that went for it. What somebody marked
  /// over both was most of that.
  std::array<size_t, 2> passage = {nothing, nothing};
  double x = 0;     ///< from the left end of its word
  double lift = 0;  ///< above the base line
  double width = 0;
};

struct Word {
  std::vector<Letter> letters;
  std::u32string text;
  double gap = 0;   ///< in front of it
  double left = 0;  ///< where it stands, once its row is set
  double width = 0;
  double front = 0;  ///< of its width: what is drawn in front of its letters, as in "__init__"
  bool tab = false;  ///< the gap is a tab: it stays where it is, whatever comes before
  /// Behind a tab: the text in front of it ends here, as others above and below.
  std::optional<double> column_end = {};
  bool in_column = true;   ///< behind a tab: others above and below begin or end there, too
  bool keeps_gap = false;  ///< as behind a bullet
  bool leader = false;     ///< dots that lead over to a page number: some may go
  bool is_new = false;     ///< other letters than before
  bool goes_on = false;    ///< the next row has the rest of it: "Addison-" and "Wesley"
  bool bound = false;      ///< no blank in front either, but a line as in "a_b": they stay together
  bool joined = false;     ///< no blank in front: East Asian letters may begin a row all the same
};

struct Row {
  std::vector<Word> words;
  size_t index = nothing;      ///< which of the paragraph's lines it was; none: it is new
  size_t old_letters = 0;      ///< how many it had then
  double left = 0, right = 0;  ///< what it took before
  double hangs = 0;            ///< how far an East Asian stop reaches over `right`
  double base = 0;
  double behind_marker = 0;  ///< the gap between the "•" or "12." it began with and its words
  bool ends_early = true;    ///< the next row begins on purpose
  bool ends_cell = false;    ///< what stands behind its last tab ends at `right`, as a page number
  bool edited = false;       ///< not what it was, and not set yet
  bool changed = false;      ///< stands in another place than before, or with other words
};

class WordDivision;

/// How a paragraph is set.
struct Setting {
  Alignment alignment = Alignment::Left;
  double right = 0;   ///< of its column
  double top = 0;     ///< the base of its first line
  double raised = 0;  ///< how much higher that is than it was
  double bottom = 0;  ///< and of its last
  double leading = 0;
  double size = 0;               ///< of its letters
  double blank = 0;              ///< between words that nothing stretched
  size_t lines = 1;              ///< that it had
  bool is_numbering = false;     ///< a number above or below others
  bool ends_header = false;      ///< it stands by itself at the right end of a header or footer
  bool is_page_title = false;    ///< in a header or footer, away from the left edge
  bool is_in_stack = false;      ///< several lines around begin at the same place
  bool has_edge = false;         ///< its column is known for sure
  bool wraps = false;            ///< some of its rows were full; else each is a line by itself
  bool by_hand = false;          ///< each row ends where its writer wanted, not at the margin
  bool is_program = false;       ///< set in letters of one width
  bool is_sentence = false;      ///< that surely goes on behind its first row
  bool may_overlap = false;      ///< whatever lies beside and below it
  bool is_formula = false;       ///< no row of it goes on below
  bool moves = false;            ///< all of it goes to another place afterwards
  bool stays_in_middle = false;  ///< of its place, however close it comes to others
  bool is_label = false;         ///< in the middle of a box: no row of it stays empty
  bool anew = false;  ///< all of it, whatever its rows were: in another width, size or alignment
  double left = 0;    ///< anew: of its column
  std::optional<double> rest_left = {};  ///< of rows behind the first, where that is indented
  WordDivision* division = nullptr;      ///< at the ends of full rows, which else had holes
};

enum class LayoutError : uint8_t { NoRoom };

/// Sets the edited rows, and those that their words push on or pull up. What fits stays where it
/// is. Letters that fall away, hyphens of words that are whole again for example, are added to
/// `dropped`. Without room for all words, both are of no use any more.
Result<void, LayoutError> set_rows(std::vector<Row>& rows, const Setting& setting, const Room& room,
                                   std::vector<size_t>& dropped);

/// The gap behind the "•" or "12." of a list, however wide, does not make cells of the row.
bool is_behind_marker(const Row& row, size_t word);

/// "[12]", in front of what it stands for.
bool is_bracketed(std::u32string_view text);

bool is_number(const Word& word);

/// What leads over from a title to its page number.
inline constexpr std::u32string_view leader_signs = U".·…_";

/// Tells tabs and dots from words, by the gaps of the row. Only lines that fill their column have
/// wide gaps between words.
void mark_gaps(std::vector<Word>& words, double size, bool fills);

}  // namespace pdf_editor::text_edit
