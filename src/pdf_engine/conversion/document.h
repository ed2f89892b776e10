#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// What every reader makes of a file, and the layout puts on pages.

namespace pdf_editor::convert {

struct RunStyle {
  bool bold = false, italic = false, underline = false, strike = false, mono = false;
  bool operator==(const RunStyle&) const = default;
};

/// May hold "\n", a line break inside the paragraph, and "\t". Never empty.
struct TextRun {
  std::string text;
  RunStyle style = {};
  std::string link = {};  ///< an address; empty: none
};

enum class ParagraphKind : uint8_t { Body, Heading, Preformatted, PlainLine, SourceLine };
enum class Align : uint8_t { Left, Centre, Right, Justified };

/// Without runs and marker it is a blank line.
struct Paragraph {
  std::vector<TextRun> runs;
  std::optional<std::string> marker;  ///< of a list: "•", "1.", "a)"
  uint8_t list_level = 0;
  ParagraphKind kind = ParagraphKind::Body;
  uint8_t level = 0;  ///< of a heading, 1 to 3
  Align align = Align::Left;
  uint8_t indent = 0;                  ///< steps
  std::optional<bool> leftwards = {};  ///< read from right to left; none: as its letters are
};

/// What is not shown of a picture, as parts of it: left, top, right, bottom.
using Crop = std::array<float, 4>;
/// Nothing is cut when little would be left.
Crop sound(const Crop& crop);

struct Image {
  std::shared_ptr<const std::string> data;           ///< a picture file
  std::optional<std::pair<float, float>> size = {};  ///< points
  Crop crop = {};                                    ///< of the pixels as they are stored
  /// Clockwise, of the pixels as they are stored; none: upright as cameras mark their pictures.
  std::optional<float> degrees = {};
  bool mirrored = false;  ///< left and right, before it is turned
};
struct PageBreak {};
struct Rule {};
struct Table;
using Block = std::variant<Paragraph, Image, PageBreak, Rule, std::shared_ptr<Table>>;

struct TableCell {
  std::vector<Block> blocks;
  uint16_t columns = 1;
};
struct TableRow {
  std::vector<TableCell> cells;
  bool is_header = false;
};
struct Table {
  std::vector<TableRow> rows;
  std::vector<float> column_widths;  ///< relative; empty: as the content wants
  bool leftwards = false;            ///< the first column is the right one
};

/// What stands above and below the text of a page.
struct PageFrame {
  std::vector<Block> header, footer;
};
/// In a frame's texts these stand for the number of the page and for how many there are.
inline constexpr char page_number = '\x01', page_count = '\x02';

struct Document {
  std::vector<Block> blocks;
  std::string title;
  PageFrame frame;
  std::optional<PageFrame> first_frame = {};  ///< of the first page, when it has another one
};

enum class Failure : uint8_t { Unsupported, Damaged, TooLarge, Protected, Gone };

/// The one way runs are added: equal neighbours are one run.
void push_run(Paragraph& paragraph, std::string_view text, RunStyle style = {},
              std::string_view link = "");
std::string plain_text(const Paragraph& paragraph);
/// Takes so many bytes off the beginning, or white space off both ends.
void remove_front(Paragraph& paragraph, size_t bytes);
void trim(Paragraph& paragraph);

/// Counts what a reader makes of a file: a hostile one is given up before it fills the memory.
class Budget {
 public:
  /// Every line of a linked text has the link.
  void text(size_t bytes, size_t link = 0) {
    constexpr size_t line = 50;
    text_ += bytes + link * (bytes / line + 1);
  }
  void block() { text_ += 64; }
  void picture(size_t bytes) { pictures_ += bytes; }
  bool is_spent() const { return text_ > size_t{64} << 20 || pictures_ > size_t{256} << 20; }

 private:
  size_t text_ = 0, pictures_ = 0;
};

/// Throughout, as names of columns are.
bool is_all_bold(const TableRow& row);
/// "•" for what begins like an item of a list, with that beginning taken off.
void detect_list_marker(Paragraph& paragraph);
/// Of a style's name: "Heading 2", "Überschrift 2", "Címsor 2".
std::optional<uint8_t> heading_level_of_style(std::string_view name);
/// "3.", "c.", "iii."; `format` by Word's names or HTML's letters.
std::string format_list_number(uint32_t number, std::string_view format);
bool is_link_target(std::string_view text);
/// What a field shows that people click to fill it in: "Your name" for "MACROBUTTON None Your
/// name".
std::string_view button_text(std::string_view code);
std::string in_capitals(std::string_view text);
enum class Height : uint8_t { OnLine, Raised, Lowered };
/// Digits and signs of calculation as letters of that height: 10² is not 102.
std::string at_height(std::string_view text, Height height);
/// "2.3" belongs to the text of a heading: others refer to it.
void number_heading(Paragraph& heading, std::string_view number);
/// "¹²" for 12.
std::string raised_number(size_t number);
/// Puts the notes of a document behind its text. Each has its number in front.
void append_notes(std::vector<Block>& blocks, std::vector<std::vector<Block>> notes);

}  // namespace pdf_editor::convert
