#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>

#include "pdf_engine/content/marks/read_image.h"
#include "pdf_engine/conversion/page_items.h"

namespace pdf_editor::convert {
namespace {

constexpr float left_edge = 62, column = 471, top_edge = 64, bottom_edge = 778;
constexpr size_t most_pages = 5000;
constexpr Color text_color{0.0784f, 0.0784f, 0.0863f}, link_color{0.08f, 0.33f, 0.75f};
constexpr Color border_color{0.74f, 0.74f, 0.77f};

/// Items that stay together, from the top of the group down.
struct Piece {
  std::vector<Item> items;
  float height = 0;
};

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

struct Look {
  float size, line_height, before, after;
  bool is_mono;
};
Look look_of(const Paragraph& paragraph, bool compact) {
  const float body = compact ? 10 : 11, line = compact ? 13 : 15.18f;
  switch (paragraph.kind) {
    case ParagraphKind::Heading: {
      const float size = compact ? 10 : paragraph.level <= 1 ? 20 : paragraph.level == 2 ? 16 : 13;
      return {size, 1.25f * size, 0.5f * size, 0.35f * size, false};
    }
    case ParagraphKind::Preformatted:
      return {9, 12.6f, 0, 0, true};
    case ParagraphKind::PlainLine:
      return {body, line, 0, 0, false};
    case ParagraphKind::SourceLine:
      return {9, 13.05f, 0, 0, true};
    default:
      return {body, line, 0, (compact ? 0.3f : paragraph.marker ? 0.25f : 0.55f) * body, false};
  }
}

size_t character_length(char first) {
  const auto c = static_cast<uint8_t>(first);
  return c < 0x80 ? 1 : c < 0xe0 ? 2 : c < 0xf0 ? 3 : 4;
}

/// Marks that take no place on paper.
bool is_invisible(std::string_view character) {
  constexpr std::string_view marks[] = {"\u00ad", "\u2060", "\ufeff", "\u200b",
                                        "\u200c", "\u200d", "\u200e", "\u200f"};
  return std::ranges::find(marks, character) != std::end(marks) ||
         (character.size() == 1 && static_cast<uint8_t>(character[0]) < 0x20) ||
         character == "\x7f";
}

/// Breaks one paragraph into lines.
class Setter {
 public:
  Setter(const Fonts& fonts, const Paragraph& paragraph, float x, float width, bool compact,
         const std::function<void(Piece)>& use)
      : fonts_(fonts), paragraph_(paragraph), look_(look_of(paragraph, compact)), use_(use) {
    const float padding = paragraph.kind == ParagraphKind::Preformatted ? 5 : 0;
    const float steps = static_cast<float>(paragraph.indent) +
                        (paragraph.marker ? static_cast<float>(paragraph.list_level) + 1 : 0);
    const float indent = std::min(steps * 18, width / 2);
    box_left_ = x + indent, box_width_ = width - indent;
    left_ = box_left_ + padding;
    width_ = std::max(box_width_ - 2 * padding, 2 * look_.size);
    marker_left_ = x;
  }

  void run() {
    for (const TextRun& run : paragraph_.runs) {
      RunStyle style = run.style;
      style.mono |= look_.is_mono;
      style.bold |= paragraph_.kind == ParagraphKind::Heading;
      const size_t font = Fonts::index_of(style);
      for (size_t i = 0; i < run.text.size();) {
        const size_t length = std::min(character_length(run.text[i]), run.text.size() - i);
        const std::string_view c = std::string_view(run.text).substr(i, length);
        i += length;
        if (c == " ") {
          end_word();
          space({" ", style, &run.link, font, fonts_.width(" ", font, look_.size)});
        } else if (c == "\t") {
          end_word();
          tab();
        } else if (c == "\n" || c == "\u2028" || c == "\u2029") {
          end_word();
          finish_line(true);
        } else if (!is_invisible(c)) {
          if (word_.empty() || word_.back().font != font || word_.back().style != style ||
              *word_.back().link != run.link)
            word_.push_back({"", style, &run.link, font, 0});
          word_.back().text += c;
          word_.back().width += fonts_.width(c, font, look_.size);
          // After these a long word may go on in the next line.
          if ((c == "-" || c == "/" || c == "–" || c == "—") && word_width() > 3 * look_.size &&
              !look_.is_mono)
            end_word();
        }
      }
    }
    end_word();
    if (!entries_.empty() || lines_ == 0) finish_line(true);
  }

 private:
  struct Entry {
    std::string text;
    RunStyle style;
    const std::string* link;
    size_t font;
    float width;
    bool is_tab = false;
  };

  float word_width() const {
    float width = 0;
    for (const Entry& part : word_) width += part.width;
    return width;
  }
  bool holds_text() const {
    return std::ranges::any_of(entries_, [](const Entry& it) { return it.text != " "; });
  }

  void end_word() {
    if (word_.empty()) return;
    const float width = word_width();
    if (x_ + width > width_ + 0.01f && holds_text()) finish_line(false);
    if (x_ + width <= width_ + 0.01f) {
      for (Entry& part : word_) append(std::move(part));
    } else {
      for (const Entry& part : word_)
        for (size_t i = 0; i < part.text.size();) {
          const size_t length = std::min(character_length(part.text[i]), part.text.size() - i);
          Entry piece = part;
          piece.text = part.text.substr(i, length);
          piece.width = fonts_.width(piece.text, part.font, look_.size);
          if (x_ + piece.width > width_ + 0.01f && !entries_.empty()) finish_line(false);
          append(std::move(piece));
          i += length;
        }
    }
    word_.clear();
  }
  void append(Entry entry) {
    x_ += entry.width;
    entries_.push_back(std::move(entry));
  }
  void space(Entry entry) {
    if (x_ + entry.width > width_ + 0.01f)
      finish_line(false);
    else
      append(std::move(entry));
  }
  void tab() {
    const float step = look_.is_mono ? 4 * fonts_.width(" ", 4, look_.size) : 36;
    const float next = (std::floor(x_ / step + 0.001f) + 1) * step;
    if (next > width_) return finish_line(false);
    static const std::string no_link;
    append({"", {}, &no_link, 0, next - x_, true});
  }

  void finish_line(bool forced) {
    while (!forced && !entries_.empty() && entries_.back().text == " ") {
      x_ -= entries_.back().width;
      entries_.pop_back();
    }
    Piece line{.height = look_.line_height};
    const float base = 0.905f * look_.size + (look_.line_height - 1.117f * look_.size) / 2;
    float x = left_, spacing = 0;
    const float free = std::max(width_ - x_, 0.f);
    const auto spaces = std::ranges::count(entries_, " ", &Entry::text);
    if (paragraph_.align == Align::Centre) x += free / 2;
    if (paragraph_.align == Align::Right) x += free;
    if (paragraph_.align == Align::Justified && !forced && spaces > 0)
      spacing = free / static_cast<float>(spaces);

    if (paragraph_.kind == ParagraphKind::Preformatted)
      line.items.push_back(FillItem{box_left_,
                                    lines_ == 0 ? -5.f : 0.f,
                                    box_width_,
                                    look_.line_height + (lines_ == 0 ? 10.f : 5.f),
                                    {0.957f, 0.957f, 0.965f}});
    if (lines_ == 0 && paragraph_.marker && !paragraph_.marker->empty()) {
      const size_t font = look_.is_mono ? 4 : 0;
      const float width = fonts_.width(*paragraph_.marker, font, look_.size);
      line.items.push_back(TextItem{*paragraph_.marker,
                                    std::max(x - 0.5f * look_.size - width, marker_left_), base,
                                    look_.size, text_color, font});
    }
    for (size_t i = 0; i < entries_.size();) {
      if (entries_[i].is_tab) {
        x += entries_[i++].width;
        continue;
      }
      const Entry& first = entries_[i];
      TextItem item{
          "",         x,      base, look_.size, first.link->empty() ? text_color : link_color,
          first.font, spacing};
      float width = 0, visible = 0;
      for (; i < entries_.size() && !entries_[i].is_tab && entries_[i].style == first.style &&
             entries_[i].font == first.font && *entries_[i].link == *first.link;
           ++i) {
        item.text += entries_[i].text;
        width += entries_[i].width + (entries_[i].text == " " ? spacing : 0);
        if (entries_[i].text != " ") visible = width;
      }
      const float thickness = std::max(0.06f * look_.size, 0.5f);
      const Color color = item.color;
      auto rule = [&](float y) {
        if (visible > 0) line.items.push_back(LineItem{x, y, x + visible, y, thickness, color});
      };
      if (first.style.underline || !first.link->empty()) rule(base + 0.13f * look_.size);
      if (first.style.strike) rule(base - 0.28f * look_.size);
      if (!first.link->empty() && visible > 0)
        line.items.push_back(
            LinkItem{*first.link, x, base - look_.size, visible, 1.25f * look_.size});
      line.items.push_back(std::move(item));
      x += width;
    }
    entries_.clear();
    x_ = 0;
    ++lines_;
    use_(std::move(line));
  }

  const Fonts& fonts_;
  const Paragraph& paragraph_;
  Look look_;
  const std::function<void(Piece)>& use_;
  float box_left_, box_width_, left_, width_, marker_left_;
  std::vector<Entry> word_, entries_;
  float x_ = 0;
  int lines_ = 0;
};

/// Paragraphs and pictures alone; a table in a cell becomes a line for each of its rows.
void flatten(const std::vector<Block>& blocks, std::vector<Block>& flat) {
  for (const Block& block : blocks) {
    if (std::holds_alternative<Paragraph>(block) || std::holds_alternative<Image>(block))
      flat.push_back(block);
    const auto* table = std::get_if<std::shared_ptr<Table>>(&block);
    if (!table) continue;
    for (const TableRow& row : (*table)->rows) {
      Paragraph line;
      for (size_t i = 0; i < row.cells.size(); ++i) {
        if (i > 0) push_run(line, "  ");
        std::vector<Block> content;
        flatten(row.cells[i].blocks, content);
        for (const Block& it : content)
          if (const auto* paragraph = std::get_if<Paragraph>(&it)) {
            for (const TextRun& run : paragraph->runs)
              push_run(line, run.text, run.style, run.link);
            push_run(line, " ");
          }
      }
      trim(line);
      flat.push_back(std::move(line));
    }
  }
}

class Flow {
 public:
  explicit Flow(const Fonts& fonts) : fonts_(fonts) { result_.pages.emplace_back(); }

  std::optional<Pages> run(const std::vector<Block>& blocks) {
    for (size_t i = 0; i < blocks.size() && !too_long_; ++i) {
      const bool leads = i + 1 < blocks.size() && !std::holds_alternative<PageBreak>(blocks[i + 1]);
      place(blocks[i], leads);
    }
    if (too_long_) return std::nullopt;
    if (result_.pages.size() > 1 && result_.pages.back().empty()) result_.pages.pop_back();
    return std::move(result_);
  }

 private:
  void begin_page() {
    if (result_.pages.size() >= most_pages) return void(too_long_ = true);
    result_.pages.emplace_back();
    y_ = top_edge;
    has_content_ = false;
  }
  void put(Piece piece) {
    if (has_content_ && y_ + piece.height > bottom_edge) begin_page();
    if (too_long_) return;
    put_here(std::move(piece.items), piece.height);
  }
  void put_here(std::vector<Item> items, float height) {
    for (Item& item : items) {
      move_down(item, y_);
      result_.pages.back().push_back(std::move(item));
    }
    y_ += height;
    has_content_ = true;
  }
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
        set(*paragraph, left_edge, column, false,
            [&](Piece line) { lines.push_back(std::move(line)); });
        float height = 30.36f;
        for (const Piece& line : lines) height += line.height;
        if (has_content_ && y_ + height > bottom_edge) begin_page();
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
      if (has_content_) begin_page();
      owed_ = 0;
    } else if (std::holds_alternative<Rule>(block)) {
      leave_room(0);
      put({{LineItem{left_edge, 7, left_edge + column, 7, 0.75f, border_color}}, 14});
      owed_ = 2;
    } else {
      leave_room(4);
      place_table(*std::get<std::shared_ptr<Table>>(block));
      owed_ = 10;
    }
  }

  void set(const Paragraph& paragraph, float x, float width, bool compact,
           const std::function<void(Piece)>& use) {
    Setter(fonts_, paragraph, x, width, compact, use).run();
  }

  /// Nothing for a picture that cannot be read.
  std::optional<Piece> picture(const Image& image, float x, float width, bool compact) {
    auto [known, is_new] = images_.try_emplace(image.data.get());
    if (is_new)
      if (auto read = content::marks::read_image(*image.data)) {
        known->second = result_.images.size();
        sizes_.emplace_back(read->width, read->height);
        result_.images.push_back(std::move(*read));
      }
    if (!known->second) return std::nullopt;
    const auto [pixels_x, pixels_y] = sizes_[*known->second];
    float w = 0.75f * static_cast<float>(pixels_x), h = 0.75f * static_cast<float>(pixels_y);
    if (image.size && image.size->first > 1 && image.size->second > 1) std::tie(w, h) = *image.size;
    constexpr float highest = 656.88f;
    const float scale = std::min({1.f, width / std::max(w, 1.f), highest / std::max(h, 1.f)});
    const float padding = compact ? 2 : 6;
    return Piece{{ImageItem{*known->second, x, padding, w * scale, h * scale}},
                 h * scale + 2 * padding};
  }

  struct Cell {
    std::vector<Piece> pieces;
    float x, width;
  };
  struct Row {
    std::vector<Cell> cells;
    bool is_header;
    float height() const {
      float most = 0;
      for (const Cell& cell : cells)
        most = std::max(most, std::accumulate(cell.pieces.begin(), cell.pieces.end(), 0.f,
                                              [](float sum, auto& it) { return sum + it.height; }));
      return most + 8;
    }
  };

  std::vector<float> edges_of(const Table& table) {
    size_t columns = 0;
    for (const TableRow& row : table.rows) {
      size_t here = 0;
      for (const TableCell& cell : row.cells) here += std::max<size_t>(cell.columns, 1);
      columns = std::max(columns, here);
    }
    if (columns == 0) return {};
    std::vector<float> widths = table.column_widths;
    if (widths.size() != columns ||
        !std::ranges::all_of(widths, [](float w) { return w > 0 && std::isfinite(w); }))
      widths = measured_widths(table, columns);
    const float sum = std::accumulate(widths.begin(), widths.end(), 0.f);
    std::vector<float> edges{left_edge};
    for (float width : widths) edges.push_back(edges.back() + column * width / sum);
    return edges;
  }

  std::vector<float> measured_widths(const Table& table, size_t columns) {
    constexpr float narrowest = 24, padding = 10, widest_word = 160;
    std::vector<float> least(columns, narrowest), most(columns, narrowest);
    for (const TableRow& row : table.rows) {
      size_t at = 0;
      for (const TableCell& cell : row.cells) {
        const size_t span = std::max<size_t>(cell.columns, 1);
        std::vector<Block> content;
        if (span == 1 && at < columns) flatten(cell.blocks, content);
        for (const Block& block : content) {
          const auto* paragraph = std::get_if<Paragraph>(&block);
          if (!paragraph) continue;
          const Look look = look_of(*paragraph, true);
          float line = 0, word = 0;
          for (const TextRun& run : paragraph->runs) {
            RunStyle style = run.style;
            style.bold |= row.is_header || paragraph->kind == ParagraphKind::Heading;
            style.mono |= look.is_mono;
            const size_t font = Fonts::index_of(style);
            for (size_t i = 0; i < run.text.size();) {
              const size_t end = std::min(run.text.find_first_of(" \n", i), run.text.size());
              const float width =
                  fonts_.width(std::string_view(run.text).substr(i, end - i), font, look.size);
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
    const float all_most = std::accumulate(most.begin(), most.end(), 0.f);
    const float all_least = std::accumulate(least.begin(), least.end(), 0.f);
    if (all_most <= column) return most;
    if (all_least >= column) return least;
    for (size_t i = 0; i < columns; ++i)
      least[i] +=
          (column - all_least) * (most[i] - least[i]) / std::max(all_most - all_least, 0.001f);
    return least;
  }

  Row lay_out_row(const TableRow& row, const std::vector<float>& edges) {
    Row result{.is_header = row.is_header};
    size_t at = 0;
    for (const TableCell& cell : row.cells) {
      if (at + 1 >= edges.size()) break;
      const size_t end = std::min(at + std::max<size_t>(cell.columns, 1), edges.size() - 1);
      Cell out{{}, edges[at], edges[end] - edges[at]};
      const float x = out.x + 5, width = std::max(out.width - 10, 8.f);
      std::vector<Block> content;
      flatten(cell.blocks, content);
      float pending = 0;
      for (Block& block : content) {
        if (auto* paragraph = std::get_if<Paragraph>(&block)) {
          if (row.is_header)
            for (TextRun& run : paragraph->runs) run.style.bold = true;
          if (!out.pieces.empty() && pending > 0) out.pieces.push_back({{}, pending});
          set(*paragraph, x, width, true,
              [&](Piece line) { out.pieces.push_back(std::move(line)); });
          pending = paragraph->kind == ParagraphKind::Body      ? 3
                    : paragraph->kind == ParagraphKind::Heading ? 3.5f
                                                                : 0;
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

  void draw_row(const Row& row, float height) {
    std::vector<Item> items;
    for (const Cell& cell : row.cells) {
      if (row.is_header)
        items.push_back(FillItem{cell.x, 0, cell.width, height, {0.945f, 0.945f, 0.955f}});
      float y = 4;
      for (const Piece& piece : cell.pieces) {
        for (Item item : piece.items) {
          move_down(item, y);
          items.push_back(std::move(item));
        }
        y += piece.height;
      }
    }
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
    std::vector<Row> headers;
    float header_height = 0;
    bool in_headers = true;
    for (const TableRow& source : table.rows) {
      Row row = lay_out_row(source, edges);
      in_headers &= row.is_header;
      if (in_headers) {
        headers.push_back(row);
        header_height += row.height();
      }
      const bool repeats = !in_headers && !headers.empty() && header_height < 178.5f;
      const float height = row.height(), left = bottom_edge - y_;
      if (height > left && has_content_ &&
          (left < 107.1f || height <= bottom_edge - top_edge - (repeats ? header_height : 0))) {
        begin_page();
        if (repeats && !too_long_)
          for (const Row& header : headers) draw_row(header, header.height());
      }
      while (!too_long_) {
        if (row.height() <= bottom_edge - y_) {
          draw_row(row, row.height());
          break;
        }
        // The page ends inside the row.
        const float room = bottom_edge - y_ - 8;
        Row part{.is_header = row.is_header};
        bool is_done = true;
        for (Cell& cell : row.cells) {
          size_t count = 0;
          for (float sum = 0; count < cell.pieces.size(); ++count)
            if ((sum += cell.pieces[count].height) > room) break;
          if (count == 0 && !cell.pieces.empty() && !has_content_) count = 1;
          const auto end = cell.pieces.begin() + static_cast<ptrdiff_t>(count);
          part.cells.push_back(
              {{std::make_move_iterator(cell.pieces.begin()), std::make_move_iterator(end)},
               cell.x,
               cell.width});
          cell.pieces.erase(cell.pieces.begin(), end);
          is_done &= cell.pieces.empty();
        }
        draw_row(part, part.height());
        if (is_done) break;
        begin_page();
      }
      if (too_long_) return;
    }
  }

  const Fonts& fonts_;
  Pages result_;
  float y_ = top_edge, owed_ = 0;
  bool has_content_ = false, too_long_ = false;
  std::map<const std::string*, std::optional<size_t>> images_;
  std::vector<std::pair<uint32_t, uint32_t>> sizes_;
};

}  // namespace

Fonts::Fonts() {
  using pdf::fonts::AppearanceFont;
  using pdf::fonts::GenericClass;
  for (bool italic : {false, true})
    for (bool bold : {false, true})
      fonts_.push_back(AppearanceFont::embedded({.bold = bold, .italic = italic}));
  for (bool bold : {false, true})
    fonts_.push_back(AppearanceFont::embedded({.bold = bold, .generic = GenericClass::Monospace}));
}

float Fonts::width(std::string_view text, size_t font, float size) const {
  return fonts_[font].text_width(text, size);
}

std::optional<Pages> lay_out(const std::vector<Block>& blocks, const Fonts& fonts) {
  return Flow(fonts).run(blocks);
}

}  // namespace pdf_editor::convert
