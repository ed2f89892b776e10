#include <zip.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstring>

#include "pdf_engine/conversion/readers.h"
#include "pdf_engine/conversion/word_styles.h"

namespace pdf_editor::convert {
namespace {

using namespace word;
using pugi::xml_node;

constexpr int deepest = 32;
constexpr zip_int64_t most_entries = 20000;

/// The files in a package.
class Package {
 public:
  static Result<Package, Failure> open(std::string_view bytes) {
    zip_error_t error;
    zip_source_t* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error);
    zip_t* archive = source ? zip_open_from_source(source, ZIP_RDONLY, &error) : nullptr;
    if (!archive) {
      if (source) zip_source_free(source);
      return Err(Failure::Damaged);
    }
    Package package(archive);
    if (zip_get_num_entries(archive, 0) > most_entries) return Err(Failure::TooLarge);
    return package;
  }

  /// Nothing when there is no such file.
  Result<std::optional<std::string>, Failure> read(const std::string& name, size_t limit) const {
    zip_stat_t facts;
    if (zip_stat(archive_.get(), name.c_str(), 0, &facts) != 0) return std::nullopt;
    if (facts.size > limit) return Err(Failure::TooLarge);
    zip_file_t* file = zip_fopen(archive_.get(), name.c_str(), 0);
    if (!file) return Err(Failure::Damaged);
    std::string bytes(facts.size, '\0');
    const zip_int64_t got = zip_fread(file, bytes.data(), bytes.size());
    zip_fclose(file);
    if (got != static_cast<zip_int64_t>(bytes.size())) return Err(Failure::Damaged);
    return std::optional(std::move(bytes));
  }

 private:
  struct Close {
    void operator()(zip_t* archive) const { zip_discard(archive); }
  };
  explicit Package(zip_t* archive) : archive_(archive) {}
  std::unique_ptr<zip_t, Close> archive_;
};

/// "word/../media/a.png" is "media/a.png".
std::string resolved(const std::string& folder, std::string_view target) {
  const std::filesystem::path path =
      target.starts_with('/') ? std::filesystem::path(target.substr(1))
                              : std::filesystem::path(folder) / std::filesystem::path(target);
  return path.lexically_normal().string();
}

size_t depth_of(xml_node node) {
  size_t most = 0, depth = 0;
  for (xml_node it = node.first_child(); it;) {
    most = std::max(most, ++depth);
    if (it.first_child()) {
      it = it.first_child();
      continue;
    }
    --depth;
    while (it && !it.next_sibling()) {
      it = it.parent();
      if (it == node) return most;
      --depth;
    }
    it = it.next_sibling();
  }
  return most;
}

class WordReader {
 public:
  explicit WordReader(Package package) : package_(std::move(package)) {}

  Result<Document, Failure> read() {
    std::string main = "word/document.xml";
    pugi::xml_document part;
    if (TRY(load("_rels/.rels", part)))
      each_element(part, [&](xml_node it) {
        const char *type = attribute(it, "Type"), *target = attribute(it, "Target");
        if (type && target && std::string_view(type).ends_with("/officeDocument"))
          main = resolved("", target);
      });
    pugi::xml_document body_part, styles, numbering;
    if (!TRY(load(main, body_part))) return Err(Failure::Damaged);
    if (depth_of(body_part) > 256) return Err(Failure::TooLarge);
    folder_ = std::filesystem::path(main).parent_path().string();
    const std::string name = std::filesystem::path(main).filename().string();
    if (TRY(load(resolved(folder_, "styles.xml"), styles))) styles_.read(styles);
    if (TRY(load(resolved(folder_, "numbering.xml"), numbering))) numbering_.read(numbering);
    if (TRY(load(resolved(folder_, "_rels/" + name + ".rels"), part)))
      each_element(part, [&](xml_node it) {
        const char *id = attribute(it, "Id"), *target = attribute(it, "Target");
        const char* mode = attribute(it, "TargetMode");
        if (id && target)
          targets_[id] = mode && std::string_view(mode) == "External" ? std::string(target)
                                                                      : resolved(folder_, target);
      });
    Document document;
    if (TRY(load("docProps/core.xml", part)))
      each_element(part, [&](xml_node it) {
        if (document.title.empty() && local_name(it.name()) == "title")
          document.title = it.text().get();
      });
    xml_node body;
    each_element(body_part, [&](xml_node it) {
      if (!body && local_name(it.name()) == "body") body = it;
    });
    if (!body) return Err(Failure::Damaged);
    read_blocks(body, document.blocks, 0);
    if (error_) return Err(*error_);
    if (budget_.is_spent()) return Err(Failure::TooLarge);
    return document;
  }

 private:
  /// A paragraph while it is read: pictures and page breaks cut it in pieces.
  struct Filling {
    Paragraph paragraph, empty;
    std::vector<Block>& blocks;
    bool has_emitted = false;
    size_t characters = 0;
    float size = 11, largest = 0;
    bool all_bold = true;
  };

  Result<bool, Failure> load(const std::string& name, pugi::xml_document& part) {
    auto text = TRY(package_.read(name, part_bytes_));
    if (!text) return false;
    part_bytes_ -= text->size();
    marks_ += static_cast<size_t>(std::ranges::count(*text, '<') + std::ranges::count(*text, '='));
    if (marks_ > 3'000'000) return Err(Failure::TooLarge);
    // Entities that a document declares for itself can grow without end: they are not read.
    const bool is_fine =
        part.load_buffer(text->data(), text->size(),
                         pugi::parse_default | pugi::parse_ws_pcdata | pugi::parse_doctype)
            .status == pugi::status_ok;
    for (xml_node it : part.children())
      if (it.type() == pugi::node_doctype) return false;
    return is_fine;
  }

  bool must_stop() const { return error_ || budget_.is_spent(); }

  void read_blocks(xml_node container, std::vector<Block>& blocks, int depth) {
    if (depth > deepest) return;
    for (xml_node it : container.children()) {
      if (must_stop()) return;
      const std::string_view name = local_name(it.name());
      if (name == "p") read_paragraph(it, blocks);
      if (name == "tbl") read_table(it, blocks, depth);
      if (name == "sdt") read_blocks(child(it, "sdtContent"), blocks, depth + 1);
      if (name == "ins" || name == "smartTag" || name == "customXml")
        read_blocks(it, blocks, depth + 1);
    }
  }

  void read_paragraph(xml_node element, std::vector<Block>& blocks) {
    const xml_node properties = child(element, "pPr");
    const char* style = child_value(properties, "pStyle");
    const auto chain = styles_.chain(style);
    Paragraph paragraph;
    std::optional<uint8_t> level = style ? heading_level_of_style(style) : std::nullopt;
    auto by_outline = [](std::optional<uint8_t> outline) -> std::optional<uint8_t> {
      if (!outline || *outline >= 9) return std::nullopt;
      return static_cast<uint8_t>(std::min(*outline + 1, 3));
    };
    for (const Style* it : chain) {
      if (!level) level = heading_level_of_style(it->name);
      if (!level) level = by_outline(it->outline_level);
    }
    if (!level) level = by_outline(small_number(child_value(properties, "outlineLvl")));
    if (level) paragraph.kind = ParagraphKind::Heading, paragraph.level = *level;

    for (auto it = chain.rbegin(); it != chain.rend(); ++it)
      if ((*it)->align) paragraph.align = *(*it)->align;
    if (auto align = alignment_of(child_value(properties, "jc"))) paragraph.align = *align;

    const xml_node numbers = child(properties, "numPr");
    std::optional<std::string> list;
    uint8_t list_level = small_number(child_value(numbers, "ilvl")).value_or(0);
    if (const char* id = child_value(numbers, "numId")) list = id;
    for (const Style* it : chain)
      if (!list && it->list) list = it->list, list_level = it->list_level;
    Paragraph first = paragraph;
    if (!level && list && *list != "0") {
      first.marker = numbering_.marker(*list, list_level);
      first.list_level = list_level;
    } else if (!list) {
      const xml_node indent = child(properties, "ind");
      const char* left = attribute(indent, "left");
      if (!left) left = attribute(indent, "start");
      first.indent = paragraph.indent =
          static_cast<uint8_t>(std::clamp(std::round(number(left) / 360), 0.f, 6.f));
    }
    Filling filling{.paragraph = std::move(first), .empty = paragraph, .blocks = blocks};
    read_inline(element, styles_.run_properties(style, styles_.defaults()), "", filling, 1);
    finish(filling, !filling.has_emitted);
  }

  static float number(const char* text) {
    float value = 0;
    if (text) std::from_chars(text, text + std::strlen(text), value);
    return std::isfinite(value) ? value : 0;
  }

  void read_inline(xml_node container, const RunProps& base, const std::string& link,
                   Filling& filling, int depth) {
    if (depth > deepest) return;
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "r") {
        read_run(it, base, link, filling);
      } else if (name == "hyperlink") {
        const char* id = attribute(it, "id");
        auto target = targets_.find(id ? id : "");
        const bool leads = target != targets_.end() && is_link_target(target->second);
        read_inline(it, base, leads ? target->second : link, filling, depth + 1);
      } else if (name == "sdt") {
        read_inline(child(it, "sdtContent"), base, link, filling, depth + 1);
      } else if (name == "ins" || name == "bdo" || name == "dir" || name == "smartTag" ||
                 name == "customXml" || name == "fldSimple") {
        read_inline(it, base, link, filling, depth + 1);
      }
    }
  }

  void read_run(xml_node element, const RunProps& base, const std::string& link, Filling& filling) {
    const xml_node properties = child(element, "rPr");
    const RunProps run = read_run_properties(properties)
                             .over(styles_.run_properties(child_value(properties, "rStyle"), {}))
                             .over(base);
    if (run.hidden.value_or(false)) return;
    const RunStyle style{run.bold.value_or(false), run.italic.value_or(false),
                         run.underline.value_or(false), run.strike.value_or(false),
                         run.mono.value_or(false)};
    filling.size = run.size.value_or(11);
    auto add = [&](std::string_view text) {
      budget_.text(text.size());
      push_run(filling.paragraph, text, style, link);
      const size_t visible = static_cast<size_t>(std::ranges::count_if(
          text, [](char c) { return c != ' ' && c != '\t' && c != '\n' && (c & 0xc0) != 0x80; }));
      if (visible == 0) return;
      filling.characters += visible;
      filling.largest = std::max(filling.largest, filling.size);
      filling.all_bold &= style.bold;
    };
    for (xml_node it : element.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "t") {
        add(it.text().get());
      } else if (name == "br" || name == "cr") {
        const char* type = attribute(it, "type");
        if (name == "br" && type && std::string_view(type) == "page") {
          finish(filling, false);
          emit(filling, PageBreak{});
        } else {
          add("\n");
        }
      } else if (name == "tab" || name == "ptab") {
        add("\t");
      } else if (name == "sym") {
        add("•");
      } else if (name == "noBreakHyphen") {
        add("-");
      } else if (name == "drawing" || name == "pict" || name == "object") {
        read_picture(it, filling);
      } else if (name == "AlternateContent") {
        // The same drawing, once for new programs and once for old ones.
        read_run_content(child(it, "Choice"), filling);
      }
    }
  }
  void read_run_content(xml_node container, Filling& filling) {
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (name == "drawing" || name == "pict" || name == "object") read_picture(it, filling);
    }
  }

  void emit(Filling& filling, Block block) {
    budget_.block();
    filling.has_emitted = true;
    filling.blocks.push_back(std::move(block));
  }

  void finish(Filling& filling, bool force) {
    Paragraph paragraph = std::exchange(filling.paragraph, filling.empty);
    detect_list_marker(paragraph);
    if (paragraph.kind != ParagraphKind::Heading && !paragraph.marker && filling.characters > 0 &&
        filling.characters <= 160) {
      const int level = filling.largest >= 19.5f                    ? 1
                        : filling.largest >= 15                     ? 2
                        : filling.largest >= 13 && filling.all_bold ? 3
                                                                    : 0;
      if (level > 0)
        paragraph.kind = ParagraphKind::Heading, paragraph.level = static_cast<uint8_t>(level);
    }
    filling.characters = 0, filling.largest = 0, filling.all_bold = true;
    if (force || !paragraph.runs.empty() || paragraph.marker) emit(filling, std::move(paragraph));
  }

  void read_picture(xml_node element, Filling& filling) {
    const char* id = nullptr;
    xml_node extent;
    each_element(element, [&](xml_node it) {
      const std::string_view name = local_name(it.name());
      if (!id && name == "imagedata") id = attribute(it, "id");
      if (!id && name == "blip") id = attribute(it, "embed");
      if (!extent && name == "extent") extent = it;
    });
    auto target = targets_.find(id ? id : "");
    if (target == targets_.end()) return;
    auto [picture, is_new] = pictures_.try_emplace(target->second);
    if (is_new) {
      auto bytes = package_.read(target->second, 64 << 20);
      if (!bytes) {
        if (!error_) error_ = bytes.error();
      } else if (*bytes) {
        budget_.picture((*bytes)->size());
        picture->second = std::make_shared<const std::string>(std::move(**bytes));
      }
    }
    if (!picture->second) return;
    Image image{picture->second};
    constexpr float units = 12700;  // in a point
    if (const float w = number(attribute(extent, "cx")), h = number(attribute(extent, "cy"));
        w > 0 && h > 0)
      image.size = {w / units, h / units};
    finish(filling, false);
    emit(filling, std::move(image));
  }

  void read_table(xml_node element, std::vector<Block>& blocks, int depth) {
    auto table = std::make_shared<Table>();
    for (xml_node it : child(element, "tblGrid").children())
      if (local_name(it.name()) == "gridCol")
        table->column_widths.push_back(number(attribute(it, "w")));
    read_rows(element, *table, depth);
    if (!table->rows.empty() && !table->rows.front().is_header)
      table->rows.front().is_header = is_all_bold(table->rows.front());
    blocks.push_back(std::move(table));
  }

  static bool is_all_bold(const TableRow& row) {
    bool any = false;
    for (const TableCell& cell : row.cells)
      for (const Block& block : cell.blocks)
        if (const auto* paragraph = std::get_if<Paragraph>(&block))
          for (const TextRun& run : paragraph->runs) {
            if (run.text.find_first_not_of(" \t\n") == run.text.npos) continue;
            if (!run.style.bold) return false;
            any = true;
          }
    return any;
  }

  void read_rows(xml_node container, Table& table, int depth) {
    for (xml_node it : container.children()) {
      const std::string_view name = local_name(it.name());
      if (must_stop()) return;
      if (name == "tbl") continue;
      if (name != "tr") {
        read_rows(it, table, depth);
        continue;
      }
      budget_.block();
      TableRow row{.is_header = on_off(child(child(it, "trPr"), "tblHeader")).value_or(false)};
      for (xml_node cell_element : it.children()) {
        if (local_name(cell_element.name()) != "tc") continue;
        const xml_node properties = child(cell_element, "tcPr");
        TableCell cell;
        const auto span = small_number(child_value(properties, "gridSpan")).value_or(1);
        cell.columns = static_cast<uint16_t>(std::clamp<int>(span, 1, 64));
        const xml_node merged = child(properties, "vMerge");
        const char* merge = attribute(merged, "val");
        if (!merged || (merge && std::string_view(merge) == "restart"))
          read_blocks(cell_element, cell.blocks, depth + 1);
        budget_.block();
        row.cells.push_back(std::move(cell));
      }
      table.rows.push_back(std::move(row));
    }
  }

  Package package_;
  std::string folder_;
  size_t part_bytes_ = 48 << 20, marks_ = 0;
  Styles styles_;
  Numbering numbering_;
  std::map<std::string, std::string, std::less<>> targets_;
  std::map<std::string, std::shared_ptr<const std::string>> pictures_;
  Budget budget_;
  std::optional<Failure> error_;
};

}  // namespace

Result<Document, Failure> read_word(std::string_view package) {
  return WordReader(TRY(Package::open(package))).read();
}

}  // namespace pdf_editor::convert
