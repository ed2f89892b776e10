#pragma once

#include "pdf_engine/text_edit/room.h"
#include "pdf_engine/text_edit/text_change.h"

namespace pdf_editor::text_edit {

/// Numbers above or below end at the same place, as in front of the lines of a program.
bool is_numbering(const PageModel& model, const Line& line);

/// No other text begins at the same place or goes much further to the right, and the line is a
/// short one in the right half of the page: a page number, a date.
bool ends_header(const PageModel& model, const Line& line);

/// By itself above or below all other texts, and no part of them: no line of it goes on below.
bool is_page_title(const PageModel& model, const Line& line, Alignment alignment);

/// Goes on below the number of the page, or begins where no other text does.
bool leaves_header(const PageModel& model, const Line& line, std::span<const Row> rows);

/// Of an address with much white between its lines, all begin at the same place.
bool is_in_stack(const PageModel& model, const Line& line);

/// Where most lines behind the first begin. One may stand a little further in, as a name on a
/// ground of its own does.
double left_of_rest(const PageModel& model, const Paragraph& paragraph);

/// Where the second lines of paragraphs begin whose first ones begin here. That of the nearest one
/// counts, and only if it has an indent, or is an item whose second line has none.
std::optional<double> left_below(const PageModel& model, const Line& line);

/// Two or three lines hardly tell where their column ends, but a frame or the page's margin does:
/// all words that went on below would have come too close to it.
double right_in_column(const PageModel& model, const Paragraph& paragraph, const Room& room,
                       double blank);

/// No margin ended its lines: others around it that begin there have room for the word that stands
/// on its next line, too. Cells of a table are narrower than the text around them.
bool is_broken_by_hand(const PageModel& model, const Paragraph& paragraph, double blank);

/// Two short lines far from the page's margin, and no other line tells of a column.
bool are_two_by_themselves(const PageModel& model, const Paragraph& paragraph, const Room& room);

/// The line above has a bullet, and its words begin where this one does.
bool hangs_behind_marker(const PageModel& model, const Line& line);

/// The beginning of a text may stand on the page before: nobody would see a shorter one.
bool leaves_page(const PageModel& model, const Line& first, const std::vector<Row>& rows);

/// Bullets and formulas have fonts of their own, whose blanks are no measure.
size_t usual_letter(const PageText& page, const Line& line);

/// Where the justified text around ends that a line by itself looks like.
std::optional<double> right_of_justified(const PageModel& model, const Line& line);

}  // namespace pdf_editor::text_edit
