/*
 * Sets the blocks of a document onto pages, as items with fixed positions. Text, pictures and
 * table rows first become pieces whose items count their height from the piece's own top; a piece
 * gets its place when it is put on the last page, or on a new one if it does not fit. Tables
 * settle their column widths, lay out row by row, and may break inside a row. Headers and footers
 * come last, because they can name the number of pages. Once a limit is passed, a flag stops the
 * work and there is no result.
 */
#include <algorithm>
#include <cmath>
#include <deque>
#include <functional>
#include <map>
#include <numbers>
#include <numeric>

#include "foundation/utf8.h"
#include "pdf_engine/content/marks/drawing.h"
#include "pdf_engine/content/marks/read_image.h"
#include "pdf_engine/conversion/frame_text.h"
#include "pdf_engine/conversion/set_paragraph.h"

namespace pdf_editor::convert {
namespace {

// Heights count downwards from the top of the page. The column is a width, so text reaches from 62
// to 533, and a page without a tall header or footer has 714 for it.
constexpr float left_edge = 62, column = 471, top_margin = 64, bottom_margin = 778;
constexpr size_t most_pages = 5000;
/// What is set before it is placed, a cell or a heading, is never higher than all pages.
constexpr float most_height = most_pages * (bottom_margin - top_margin);
constexpr uint64_t most_pixels = 1'000'000'000;  // of pictures that have to be unpacked
constexpr Color border_color{0.74f, 0.74f, 0.77f};

// Lines have two ends to move, other items one position. The test for y1 decides when compiling.
void move_down(Item& item, float by) {
  std::visit(
      [&](auto& it) {
        if constexpr (requires { it.y1; })
          it.y1 += by, it.y2 += by;
        else
          it.y += by;
      },
      item);
}

/// Paragraphs and pictures alone. A table in a cell becomes a line for each of its rows, unless
/// they hold more: web pages and mails have all their text in such tables.
void flatten(const std::vector<Block>& blocks, std::vector<Block>& flat) {
  for (const Block& block : blocks) {
    if (std::holds_alternative<Paragraph>(block) || std::holds_alternative<Image>(block))
      flat.push_back(block);
    const auto* table = std::get_if<std::shared_ptr<Table>>(&block);
    if (!table) continue;
    // Cells are flattened first, so a row sees paragraphs and pictures only, however deep the
    // tables lie. Rules and page breaks inside cells are dropped.
    for (const TableRow& row : (*table)->rows) {
      std::vector<std::vector<Block>> cells;
      for (const TableCell& cell : row.cells) flatten(cell.blocks, cells.emplace_back());
      // Short is a cell with nothing in it or with a single paragraph that has no list marker.
      const auto is_short = [](const std::vector<Block>& cell) {
        const auto* text = cell.empty() ? nullptr : std::get_if<Paragraph>(&cell.front());
        return cell.empty() || (cell.size() == 1 && text && !text->marker);
      };
      // A row with one cell, or with more in some cell than a short text, is dissolved: its
      // contents follow each other, cell by cell.
      if (cells.size() < 2 || !std::ranges::all_of(cells, is_short)) {
        for (auto& cell : cells) std::ranges::move(cell, std::back_inserter(flat));
        continue;
      }
      Paragraph line;
      for (size_t i = 0; i < cells.size(); ++i) {
        if (i > 0) push_run(line, "  ");
        // The test above leaves nothing but paragraphs here, so std::get cannot throw.
        for (const Block& it : cells[i]) {
          for (const TextRun& run : std::get<Paragraph>(it).runs)
            push_run(line, run.text, run.style, run.link);
          push_run(line, " ");
        }
      }
      trim(line);
      flat.push_back(std::move(line));
    }
  }
}

/// Counts blocks as the readers do.
void count(const std::vector<Block>& blocks, Budget& budget) {
  for (const Block& block : blocks) {
    budget.block();
    if (const auto* paragraph = std::get_if<Paragraph>(&block))
      for (const TextRun& run : paragraph->runs) budget.text(run.text.size());
    // A cell costs a block of its own besides its content, so that many empty cells are counted
    // too.
    if (const auto* table = std::get_if<std::shared_ptr<Table>>(&block))
      for (const TableRow& row : (*table)->rows)
        for (const TableCell& cell : row.cells) budget.block(), count(cell.blocks, budget);
  }
}

// Holds the state of one layout: the last page is the one being filled, and y_ is how far down it
// is used. run() moves the pages out, so an object serves for a single run.
class Flow {
 public:
  Flow(Fonts& fonts, const Document& document, pdf::update::IncrementalUpdate& file)
      : fonts_(fonts), document_(document), file_(file) {
    // The first page has to exist before anything is measured, as the frames ask for the number of
    // pages and the edges depend on it.
    result_.pages.emplace_back();
    measure(document.frame, edges_[1]);
    measure(document.first_frame.value_or(document.frame), edges_[0]);
    y_ = top_edge();
  }

  std::optional<Pages> run() {
    const std::vector<Block>& blocks = document_.blocks;
    for (size_t i = 0; i < blocks.size() && !too_large_; ++i) {
      // A heading at the end of the document or before a page break has nothing to stay with.
      const bool leads = i + 1 < blocks.size() && !std::holds_alternative<PageBreak>(blocks[i + 1]);
      place(blocks[i], leads);
    }
    if (too_large_) return std::nullopt;
    // A page break at the end leaves an empty page. It goes before the frames are drawn, so that
    // it is not in the number of pages either.
    if (result_.pages.size() > 1 && result_.pages.back().empty()) result_.pages.pop_back();
    // What every page repeats makes a large document of a small file.
    Budget frames;
    // The frames are counted once for each page that shows them, before any is drawn: a header of
    // 100 blocks on 5000 pages comes to 500,000.
    for (size_t i = 0; i < result_.pages.size() && !frames.is_spent(); ++i) {
      count(frame_of(i).header, frames);
      count(frame_of(i).footer, frames);
    }
    if (frames.is_spent()) return std::nullopt;
    // Now the number of pages is final.
    for (size_t i = 0; i < result_.pages.size(); ++i) draw_frame(i);
    return std::move(result_);
  }

 private:
  /// Where the text of a page lies.
  struct Edges {
    float top = top_margin, bottom = bottom_margin;
  };
  // The comparison serves as the index: 0 while there is one page, 1 from the second on.
  float top_edge() const { return edges_[result_.pages.size() > 1].top; }
  float bottom_edge() const { return edges_[result_.pages.size() > 1].bottom; }

  // Headers begin here, footers end there.
  static constexpr float frame_top = 30, frame_bottom = page_height - frame_top;

  // The text gives way to a tall frame. A header up to 24 high changes nothing, as 30 + 24 + 10 is
  // just the usual 64; one of 60 moves the text down to 100. Heights above 200 count as 200, so
  // that room for text remains.
  void measure(const PageFrame& frame, Edges& edges) {
    constexpr float tallest = 200, apart = 10;
    const auto height = [&](const std::vector<Block>& blocks) {
      float height = 0;
      for (const Piece& piece : set_frame(blocks, 0)) height += piece.height;
      return std::min(height, tallest);
    };
    edges.top = std::max(top_margin, frame_top + height(frame.header) + apart);
    edges.bottom = std::min(bottom_margin, frame_bottom - height(frame.footer) - apart);
  }

  /// What stands above or below the text of a page.
  std::vector<Piece> set_frame(const std::vector<Block>& blocks, size_t page) {
    // Used for measuring as well as for drawing. The items are placed across the page, but their
    // heights still start at the top of each piece.
    std::vector<Piece> pieces;
    for (const Block& block : with_numbers(blocks, page + 1, result_.pages.size())) {
      if (const auto* image = std::get_if<Image>(&block)) {
        if (auto piece = picture(*image, left_edge, column, true))
          pieces.push_back(std::move(*piece));
      } else if (const auto* paragraph = std::get_if<Paragraph>(&block)) {
        const size_t first = pieces.size();
        // The parts of a tabbed line are set one after another over the same width, and lines with
        // the same index are joined into one piece. So left, middle and right stand beside each
        // other, also when one of them wraps.
        for (const Paragraph& part : divide_at_tabs(*paragraph)) {
          size_t line = first;
          set_paragraph(fonts_, part, left_edge, column, true, [&](Piece piece) {
            if (line == pieces.size())
              pieces.push_back(std::move(piece));
            else
              std::ranges::move(piece.items, std::back_inserter(pieces[line].items));
            ++line;
            return true;
          });
        }
      } else if (const auto* table = std::get_if<std::shared_ptr<Table>>(&block)) {
        // Such tables only put things beside each other.
        const std::vector<float> edges = edges_of(**table);
        for (const TableRow& row : (*table)->rows) {
          const Row cells = lay_out_row(row, edges, (*table)->leftwards);
          // Row heights include 8 for the padding of bordered cells. These rows are drawn without
          // borders and start at 0, so it is taken off.
          pieces.push_back({content_of(cells, 0), cells.height() - 8});
        }
      }
    }
    while (!pieces.empty() && pieces.back().items.empty()) pieces.pop_back();
    return pieces;
  }

  const PageFrame& frame_of(size_t page) const {
    return page == 0 && document_.first_frame ? *document_.first_frame : document_.frame;
  }

  void draw_frame(size_t page) {
    const PageFrame& frame = frame_of(page);
    const auto draw = [&](std::vector<Piece> pieces, float y) {
      for (Piece& piece : pieces) {
        for (Item& item : piece.items) {
          move_down(item, y);
          result_.pages[page].push_back(std::move(item));
        }
        y += piece.height;
      }
    };
    draw(set_frame(frame.header, page), frame_top);
    std::vector<Piece> footer = set_frame(frame.footer, page);
    float height = 0;
    // A footer is placed by its end: its whole height is needed before its first piece can be
    // drawn.
    for (const Piece& piece : footer) height += piece.height;
    draw(std::move(footer), frame_bottom - height);
  }

  void begin_page() {
    // At the limit no page is added and y_ stays, so callers have to look at the flag before they
    // go on.
    if (result_.pages.size() >= most_pages) return void(too_large_ = true);
    result_.pages.emplace_back();
    // Comes after the page was added, since the second page may have another top edge than the
    // first.
    y_ = top_edge();
    has_content_ = false;
  }
  void put(Piece piece) {
    // A piece higher than a page goes onto an empty page all the same. Without the test for
    // content, an empty page would be left before it.
    if (has_content_ && y_ + piece.height > bottom_edge()) begin_page();
    if (too_large_) return;
    put_here(std::move(piece.items), piece.height);
  }
  // Does not look whether there is room; that is up to the caller. Takes the items as they stand
  // and moves them to y_.
  void put_here(std::vector<Item> items, float height) {
    for (Item& item : items) {
      move_down(item, y_);
      result_.pages.back().push_back(std::move(item));
    }
    y_ += height;
    has_content_ = true;
  }
  // Of the room below the last block and above the next the larger counts, not the sum: 10 owed
  // and 4 wanted give 10. At the top of a page there is none.
  void leave_room(float before) {
    if (has_content_) y_ += std::max(owed_, before);
    owed_ = 0;
  }

  void place(const Block& block, bool leads) {
    if (const auto* paragraph = std::get_if<Paragraph>(&block)) {
      const Look look = look_of(*paragraph, false);
      leave_room(look.before);
      if (paragraph->kind == ParagraphKind::Heading && leads) {
        // It stays with what it is the heading of.
        std::vector<Piece> lines;
        // The start value is room for the beginning of what follows. A heading 24 high thus needs
        // 54.36 on the page, or it moves to the next.
        float height = 30.36f;
        set(*paragraph, left_edge, column, false,
            [&](Piece line) { collect(std::move(line), lines, height); });
        // The lines still go through put(), so a heading that is higher than a whole page breaks
        // like other text.
        if (has_content_ && y_ + height > bottom_edge()) begin_page();
        for (Piece& line : lines) put(std::move(line));
      } else {
        set(*paragraph, left_edge, column, false, [&](Piece line) { put(std::move(line)); });
      }
      owed_ = look.after;
    } else if (const auto* image = std::get_if<Image>(&block)) {
      leave_room(0);
      if (auto piece = picture(*image, left_edge, column, false)) put(std::move(*piece));
      owed_ = 4;
    } else if (std::holds_alternative<PageBreak>(block)) {
      // On a page without content a break does nothing, so two in a row do not make an empty page.
      if (has_content_) begin_page();
      owed_ = 0;
    } else if (std::holds_alternative<Rule>(block)) {
      leave_room(0);
      // The line lies in the middle of a piece 14 high, with 7 above and below.
      put({{LineItem{left_edge, 7, left_edge + column, 7, 0.75f, border_color}}, 14});
      owed_ = 2;
    } else {
      // What is none of the kinds above is taken for a table. Another kind of block needs its own
      // branch before this one, or std::get throws.
      leave_room(4);
      place_table(*std::get<std::shared_ptr<Table>>(block));
      owed_ = 10;
    }
  }

  // Gathers pieces that are not placed yet. Page numbers cannot limit them, so their height does:
  // past most_height nothing more is kept and the whole layout is given up.
  void collect(Piece piece, auto& pieces, float& height) {
    height += piece.height;
    too_large_ |= height > most_height;
    if (!too_large_) pieces.push_back(std::move(piece));
  }

  // Wraps set_paragraph so that its callback answers false as soon as the document has become too
  // large.
  void set(const Paragraph& paragraph, float x, float width, bool compact,
           const std::function<void(Piece)>& use) {
    set_paragraph(fonts_, paragraph, x, width, compact, [&](Piece line) {
      use(std::move(line));
      return !too_large_;
    });
  }

  /// Its place among the pictures; nothing when it cannot be read.
  std::optional<size_t> add_picture(const std::string& data) {
    const auto facts = picture::read_facts(data);
    if (!facts || too_large_) return std::nullopt;
    // It may be a photo over the whole width, or a drawing with small print.
    const auto read = content::marks::read_image(data, {.shrink_to = 4000});
    if (!read) return std::nullopt;
    // A JPEG that is taken over byte for byte costs nothing here. Others count with the size they
    // had before shrinking, added up in 64 bits: forty pictures of 5000 by 5000 just reach the
    // limit, the next one passes it.
    if (read->jpeg != data) pixels_ += uint64_t{facts->width} * facts->height;
    too_large_ |= pixels_ > most_pixels;
    const auto written = content::marks::add_image(*read, file_);
    if (!written) return std::nullopt;
    result_.images.push_back(*written);
    // How far the marks of cameras, 1 to 8, turn a picture.
    constexpr uint8_t quarters[] = {0, 0, 0, 2, 2, 1, 1, 3, 3};
    // Grows together with result_.images, so that one index fits both. The orientation has to be
    // from 0 to 8 to stay inside the table.
    sizes_.push_back(
        {static_cast<float>(read->width), read->shown_height(), quarters[facts->orientation]});
    return sizes_.size() - 1;
  }

  /// Nothing for a picture that cannot be read.
  std::optional<Piece> picture(const Image& image, float x, float width, bool compact) {
    // The address of the data is the key, so a picture shared by many blocks, or repeated in a
    // header on each page, is added once. A failure is remembered as well and not tried again.
    auto [known, is_new] = images_.try_emplace(image.data.get());
    if (is_new) known->second = add_picture(*image.data);
    if (!known->second) return std::nullopt;
    const auto [pixels_x, pixels_y, quarters] = sizes_[*known->second];
    Crop crop = image.crop;
    // The crop belongs to the picture before it was turned. Entries 0 and 2 cut its width, 1 and 3
    // its height; with one quarter the last entry moves to the front and the others go up by one.
    std::ranges::rotate(crop, crop.end() - quarters);
    const float shown_x = pixels_x * (1 - crop[0] - crop[2]),
                shown_y = pixels_y * (1 - crop[1] - crop[3]);
    // Without a usable size a pixel counts 0.75, so 400 pixels become 300 wide. Given sizes are
    // taken only if both numbers are above 1.
    float w = 0.75f * shown_x, h = 0.75f * shown_y;
    if (image.size && image.size->first > 1 && image.size->second > 1) std::tie(w, h) = *image.size;
    // Programs that turn such a photo themselves give the size that it had before.
    if (quarters % 2 == 1 && (w > h) != (shown_x > shown_y)) std::swap(w, h);
    // A given angle contains the turn that was already made for the camera. An angle of 90 with
    // one quarter leaves 0.
    const float degrees = image.degrees ? *image.degrees - 90.f * static_cast<float>(quarters) : 0;
    const float angle = degrees * std::numbers::pi_v<float> / 180;
    const float along = std::abs(std::cos(angle)), across = std::abs(std::sin(angle));
    // The upright box around the turned picture: 200 by 100 at 90 degrees needs 100 by 200.
    const float room_x = w * along + h * across, room_y = w * across + h * along;
    constexpr float highest = 656.88f;
    // Pictures are made smaller, never larger. In a width of 471, one that needs 942 is halved.
    // The 1 in the divisors keeps tiny sizes from blowing up the quotients.
    const float scale =
        std::min({1.f, width / std::max(room_x, 1.f), highest / std::max(room_y, 1.f)});
    const float padding = compact ? 2 : 6;
    // The item keeps its size before turning, with its centre in the centre of the room. For 200
    // by 100 at 90 degrees its x therefore starts 50 left of the room.
    return Piece{
        {ImageItem{*known->second, x + scale * (room_x - w) / 2, padding + scale * (room_y - h) / 2,
                   w * scale, h * scale, crop, degrees, image.mirrored}},
        room_y * scale + 2 * padding};
  }

  struct Cell {
    std::deque<Piece> pieces;  ///< pages take theirs from the front
    float x, width;
  };
  struct Row {
    std::vector<Cell> cells;
    bool is_header;
    // The tallest cell decides. The 8 are 4 above the content, where draw_row begins it, and 4
    // below.
    float height() const {
      float most = 0;
      for (const Cell& cell : cells)
        most = std::max(most, std::accumulate(cell.pieces.begin(), cell.pieces.end(), 0.f,
                                              [](float sum, auto& it) { return sum + it.height; }));
      return most + 8;
    }
  };

  // Gives one edge more than there are columns, or none if no row has a cell. The row with the
  // most columns sets their number, and a span of 0 counts as 1.
  std::vector<float> edges_of(const Table& table) {
    size_t columns = 0;
    for (const TableRow& row : table.rows) {
      size_t here = 0;
      for (const TableCell& cell : row.cells) here += std::max<size_t>(cell.columns, 1);
      columns = std::max(columns, here);
    }
    if (columns == 0) return {};
    std::vector<float> widths = table.column_widths;
    // Widths from the file count only if there is one for each column and all are positive and
    // finite; a zero sum would spoil the division below.
    if (widths.size() != columns ||
        !std::ranges::all_of(widths, [](float w) { return w > 0 && std::isfinite(w); }))
      widths = measured_widths(table, columns);
    else
      make_room_for_words(table, widths);
    // The widths are shares of the full column: 1, 1 and 2 give the edges 62, 179.75, 297.5 and
    // 533.
    const float sum = std::accumulate(widths.begin(), widths.end(), 0.f);
    std::vector<float> edges{left_edge};
    for (float width : widths) edges.push_back(edges.back() + column * width / sum);
    return edges;
  }

  /// The columns of a file were made for its own fonts, which may be narrower: where others have
  /// room to spare, no number is broken.
  void make_room_for_words(const Table& table, std::vector<float>& widths) {
    const float sum = std::accumulate(widths.begin(), widths.end(), 0.f);
    const std::vector<float> least = measure(table, widths.size(), 0).least;
    float lacking = 0, spare = 0;
    for (size_t i = 0; i < widths.size(); ++i) {
      // Brings the widths to the full column first, so that they can be compared with the room the
      // words need.
      widths[i] *= column / sum;
      (widths[i] < least[i] ? lacking : spare) += std::abs(widths[i] - least[i]);
    }
    // If the others cannot spare enough, the proportions of the file stay as they are.
    if (lacking <= 0 || lacking > spare) return;
    // Widths 100 and 371 with words of 130 and 200 lack 30 and can spare 171, so they become 130
    // and 341. The sum stays the same, and no column that gives falls below its own words.
    for (size_t i = 0; i < widths.size(); ++i)
      widths[i] =
          widths[i] < least[i] ? least[i] : widths[i] - (widths[i] - least[i]) * lacking / spare;
  }

  struct Widths {
    std::vector<float> least, most;  ///< for the longest word, for the longest line
  };

  Widths measure(const Table& table, size_t columns, float narrowest) {
    constexpr float padding = 10.1f, widest_word = 160;
    std::vector<float> least(columns, narrowest), most(columns, narrowest);
    for (const TableRow& row : table.rows) {
      size_t at = 0;
      for (const TableCell& cell : row.cells) {
        const size_t span = std::max<size_t>(cell.columns, 1);
        std::vector<Block> content;
        // A cell over several columns does not say which of them needs the room, so it is passed
        // over. It still moves the column index on.
        if (span == 1 && at < columns) flatten(cell.blocks, content);
        for (const Block& block : content) {
          const auto* paragraph = std::get_if<Paragraph>(&block);
          if (!paragraph) continue;
          const Look look = look_of(*paragraph, true);
          float line = 0, word = 0;
          for (const TextRun& run : paragraph->runs) {
            RunStyle style = run.style;
            // Cells of header rows are set in bold later, so they have to be measured in bold, or
            // their words would come out wider than their columns.
            style.bold |= row.is_header || paragraph->kind == ParagraphKind::Heading;
            style.mono |= look.is_mono;
            size_t font = fonts_.index_for(' ', style);
            // The run is measured in one font. A visible character that the font lacks changes it
            // for the run as a whole.
            for (std::string_view rest = run.text; !rest.empty();)
              if (const char32_t c = take_character(rest); !fonts_.has(c, font) && c >= 0x20)
                font = fonts_.index_for(c, style);
            for (size_t i = 0; i < run.text.size();) {
              const size_t end = std::min(run.text.find_first_of(" \n", i), run.text.size());
              const float width =
                  fonts_.width(std::string_view(run.text).substr(i, end - i), font, look.size);
              // A longer word may be broken. Without this cap a long address would take the room
              // of all other columns; so no column asks for more than 170.1 on account of a word.
              word = std::max(word, std::min(width, widest_word));
              line += width + (end < run.text.size() ? fonts_.width(" ", font, look.size) : 0);
              i = end + 1;
            }
          }
          least[at] = std::max(least[at], word + padding);
          most[at] = std::max(most[at], std::max(line, word) + padding);
        }
        at += span;
      }
    }
    return {std::move(least), std::move(most)};
  }

  /// Columns whose words are too wide together: the widest of them give way, so that the others
  /// keep their words whole.
  static std::vector<float> cut_widest(std::vector<float> widths) {
    // Goes from the narrowest up and shares what is left evenly among the rest, until one is wider
    // than its share. For 100, 200 and 400 the shares are 157, then 185.5, where it stops: the
    // result is 100, 185.5 and 185.5, together 471.
    std::vector<float> sorted = widths;
    std::ranges::sort(sorted);
    float left = column, most = column;
    for (size_t i = 0; i < sorted.size(); left -= sorted[i++]) {
      most = left / static_cast<float>(sorted.size() - i);
      if (sorted[i] > most) break;
    }
    for (float& width : widths) width = std::min(width, most);
    return widths;
  }

  std::vector<float> measured_widths(const Table& table, size_t columns) {
    auto [least, most] = measure(table, columns, 24);
    const float all_most = std::accumulate(most.begin(), most.end(), 0.f);
    const float all_least = std::accumulate(least.begin(), least.end(), 0.f);
    // All lines fit unbroken; edges_of stretches these widths to the full column.
    if (all_most <= column) return most;
    if (all_least >= column) return cut_widest(std::move(least));
    // Each column gets its words, and the rest is shared by how much more its longest line wants.
    // Least 100 and 100 with most 150 and 550 leave 271, which gives 127.1 and 343.9.
    for (size_t i = 0; i < columns; ++i)
      least[i] +=
          (column - all_least) * (most[i] - least[i]) / std::max(all_most - all_least, 0.001f);
    return least;
  }

  Row lay_out_row(const TableRow& row, const std::vector<float>& edges, bool leftwards) {
    Row result{.is_header = row.is_header};
    size_t at = 0;
    for (const TableCell& cell : row.cells) {
      // Also ends the row at once when there are no edges, as for a table without cells.
      if (at + 1 >= edges.size()) break;
      const size_t end = std::min(at + std::max<size_t>(cell.columns, 1), edges.size() - 1);
      Cell out{{}, edges[at], edges[end] - edges[at]};
      // Mirrors the cell between the outer edges: one from 62 to 179.75 starts at 415.25 instead.
      if (leftwards) out.x = edges.front() + edges.back() - edges[end];
      const float x = out.x + 5, width = std::max(out.width - 10, 8.f);
      std::vector<Block> content;
      // Afterwards there are only paragraphs and pictures, which the std::get below relies on.
      flatten(cell.blocks, content);
      // Room between blocks waits here until another paragraph follows, so none is left at the end
      // of a cell.
      float pending = 0, height = 0;
      for (Block& block : content) {
        if (auto* paragraph = std::get_if<Paragraph>(&block)) {
          if (row.is_header)
            for (TextRun& run : paragraph->runs) run.style.bold = true;
          const Look look = look_of(*paragraph, true);
          if (paragraph->kind == ParagraphKind::Preformatted)
            pending = std::max(pending, out.pieces.empty() ? 2 : look.before);
          // The room is a piece without items, so a row that breaks across pages can also break
          // there.
          if (pending > 0) out.pieces.push_back({{}, pending});
          set(*paragraph, x, width, true,
              [&](Piece line) { collect(std::move(line), out.pieces, height); });
          pending = look.after;
        } else if (auto piece = picture(std::get<Image>(block), x, width, true)) {
          out.pieces.push_back(std::move(*piece));
          pending = 2;
        }
      }
      result.cells.push_back(std::move(out));
      at = end;
    }
    return result;
  }

  /// Everything in the cells of a row.
  static std::vector<Item> content_of(const Row& row, float top) {
    std::vector<Item> items;
    for (const Cell& cell : row.cells) {
      float y = top;
      for (const Piece& piece : cell.pieces) {
        // Items are copied, not moved, because header rows are drawn again on later pages.
        for (Item item : piece.items) {
          move_down(item, y);
          items.push_back(std::move(item));
        }
        y += piece.height;
      }
    }
    return items;
  }

  void draw_row(const Row& row, float height) {
    std::vector<Item> items;
    // Backgrounds go in before text and borders, so that they lie beneath them.
    for (const Cell& cell : row.cells)
      if (row.is_header)
        items.push_back(FillItem{cell.x, 0, cell.width, height, {0.945f, 0.945f, 0.955f}});
    std::ranges::move(content_of(row, 4), std::back_inserter(items));
    for (const Cell& cell : row.cells) {
      const float right = cell.x + cell.width;
      for (const LineItem& line : {LineItem{cell.x, 0, right, 0, 0.6f, border_color},
                                   LineItem{cell.x, height, right, height, 0.6f, border_color},
                                   LineItem{cell.x, 0, cell.x, height, 0.6f, border_color},
                                   LineItem{right, 0, right, height, 0.6f, border_color}})
        items.push_back(line);
    }
    put_here(std::move(items), height);
  }

  void place_table(const Table& table) {
    const std::vector<float> edges = edges_of(table);
    if (edges.empty()) return;
    // Only the header rows at the very start of a table are repeated; one further down is an
    // ordinary row.
    std::vector<Row> headers;
    float header_height = 0;
    bool in_headers = true;
    for (const TableRow& source : table.rows) {
      Row row = lay_out_row(source, edges, table.leftwards);
      in_headers &= row.is_header;
      if (in_headers) {
        // A copy, since the loop below may take the pieces out of the row.
        headers.push_back(row);
        header_height += row.height();
      }
      // Tall headers are not repeated, as they would leave too little of each page.
      const bool repeats = !in_headers && !headers.empty() && header_height < 178.5f;
      const float height = row.height(), left = bottom_edge() - y_;
      // A row that does not fit moves to the next page if little is left here, or if it fits there
      // whole, below repeated headers too. Otherwise it starts here and is broken.
      if (height > left && has_content_ &&
          (left < 107.1f || height <= bottom_edge() - top_edge() - (repeats ? header_height : 0))) {
        begin_page();
        if (repeats && !too_large_)
          for (const Row& header : headers) draw_row(header, header.height());
      }
      while (!too_large_) {
        // Asked again for what remains of the row on each new page.
        if (row.height() <= bottom_edge() - y_) {
          draw_row(row, row.height());
          break;
        }
        // The page ends inside the row.
        const float room = bottom_edge() - y_ - 8;
        Row part{.is_header = row.is_header};
        bool is_done = true;
        for (Cell& cell : row.cells) {
          size_t count = 0;
          for (float sum = 0; count < cell.pieces.size(); ++count)
            if ((sum += cell.pieces[count].height) > room) break;
          // On an empty page at least one piece is taken, even if it is too high. Otherwise
          // nothing would ever be removed from the row and the loop would not end.
          if (count == 0 && !cell.pieces.empty() && !has_content_) count = 1;
          const auto end = cell.pieces.begin() + static_cast<ptrdiff_t>(count);
          part.cells.push_back(
              {{std::make_move_iterator(cell.pieces.begin()), std::make_move_iterator(end)},
               cell.x,
               cell.width});
          // These pieces were moved into the part; what stays begins the next page.
          cell.pieces.erase(cell.pieces.begin(), end);
          is_done &= cell.pieces.empty();
        }
        draw_row(part, part.height());
        if (is_done) break;
        begin_page();
      }
      if (too_large_) return;
    }
  }

  Fonts& fonts_;
  const Document& document_;
  pdf::update::IncrementalUpdate& file_;
  std::array<Edges, 2> edges_;  ///< of the first page and of all others
  Pages result_;
  // Room that a block wants below itself is owed until the next one comes, and is forgotten at a
  // new page.
  float y_ = top_margin, owed_ = 0;
  bool has_content_ = false, too_large_ = false;
  // Keys are addresses inside the document, which has to outlive this object.
  std::map<const std::string*, std::optional<size_t>> images_;
  struct PictureSize {
    float width, height;
    uint8_t quarters;  ///< that it was turned clockwise, from how the camera was held
  };
  // Has the same indexes as the images of the result.
  std::vector<PictureSize> sizes_;
  uint64_t pixels_ = 0;
};

}  // namespace

// Gives nothing when the document is too large. Pictures go into the file while the blocks are
// placed, so some may have been added by then.
std::optional<Pages> lay_out(const Document& document, Fonts& fonts,
                             pdf::update::IncrementalUpdate& file) {
  return Flow(fonts, document, file).run();
}

}  // namespace pdf_editor::convert
