#include "pdf_engine/fonts/subset.h"

#include <algorithm>
#include <bit>

#include "foundation/utf8.h"
#include "pdf_engine/fonts/true_type.h"

namespace pdf_editor::pdf::fonts {

using namespace true_type;

namespace {

void add16(std::string& bytes, uint32_t value) {
  bytes += static_cast<char>(value >> 8);
  bytes += static_cast<char>(value);
}
void add32(std::string& bytes, uint32_t value) {
  add16(bytes, value >> 16);
  add16(bytes, value);
}
void put32(std::string& bytes, size_t at, uint32_t value) {
  for (int i = 0; i < 4; ++i) bytes[at + i] = static_cast<char>(value >> (24 - 8 * i));
}
void pad(std::string& bytes) {
  bytes.resize((bytes.size() + 3) / 4 * 4);
}

std::optional<std::vector<std::string_view>> read_glyphs(const Tables& tables) {
  std::string_view head = table(tables, "head"), maxp = table(tables, "maxp");
  std::string_view loca = table(tables, "loca"), glyf = table(tables, "glyf");
  if (head.size() < 52 || maxp.size() < 6 || !tables.contains("loca") || !tables.contains("glyf"))
    return std::nullopt;
  size_t count = read16(maxp, 4), width = read16(head, 50) == 0 ? 2 : 4;
  std::vector<std::string_view> glyphs(count);
  if (count == 0) return glyphs;
  if (loca.size() < (count + 1) * width) return std::nullopt;
  auto offset = [&](size_t i) {
    return width == 2 ? read16(loca, 2 * i) * uint64_t{2} : uint64_t{read32(loca, 4 * i)};
  };
  for (size_t i = 0; i < count; ++i) {
    uint64_t start = offset(i), end = offset(i + 1);
    if (start > end || end > glyf.size()) return std::nullopt;
    glyphs[i] = glyf.substr(start, end - start);
  }
  return glyphs;
}

/// Adds the glyphs that glyphs of the set are made of.
bool close_over_parts(const std::vector<std::string_view>& glyphs, GlyphSet& set) {
  enum Flags { WideArguments = 1, Scale = 8, More = 0x20, TwoScales = 0x40, Matrix = 0x80 };
  std::vector<uint16_t> open(set.begin(), set.end());
  while (!open.empty()) {
    uint16_t id = open.back();
    open.pop_back();
    if (id >= glyphs.size()) return false;
    std::string_view glyph = glyphs[id];
    if (glyph.size() <= 10 || !(read16(glyph, 0) & 0x8000)) continue;
    uint32_t flags = More;
    for (size_t at = 10; flags & More;) {
      if (at + 4 > glyph.size()) return false;
      flags = read16(glyph, at);
      auto part = static_cast<uint16_t>(read16(glyph, at + 2));
      if (set.insert(part).second) open.push_back(part);
      at += 4 + (flags & WideArguments ? 4 : 2);
      at += flags & Scale ? 2 : flags & TwoScales ? 4 : flags & Matrix ? 8 : 0;
    }
  }
  return true;
}

/// The outline without the instructions that move it on coarse screens.
std::string without_hints(std::string_view glyph) {
  constexpr size_t contours_begin = 10;
  // Those made of other glyphs have next to none.
  if (glyph.size() < contours_begin || read16(glyph, 0) & 0x8000) return std::string(glyph);
  const size_t length_at = contours_begin + 2 * read16(glyph, 0);
  if (length_at + 2 > glyph.size()) return std::string(glyph);
  const size_t outline = length_at + 2 + read16(glyph, length_at);
  if (outline > glyph.size()) return std::string(glyph);
  std::string result(glyph.substr(0, length_at));
  add16(result, 0);
  return result.append(glyph.substr(outline));
}

uint32_t checksum(std::string_view bytes) {
  uint32_t sum = 0;
  for (size_t i = 0; i < bytes.size(); ++i)
    sum += uint32_t{static_cast<uint8_t>(bytes[i])} << (24 - 8 * (i % 4));
  return sum;
}

/// What searches of a table of `count` entries need to know.
void add_search_fields(std::string& bytes, uint32_t count, uint32_t entry_size) {
  auto exponent = static_cast<uint32_t>(std::bit_width(count) - 1);
  uint32_t range = entry_size << exponent;
  add16(bytes, range);
  add16(bytes, exponent);
  add16(bytes, entry_size * count - range);
}

std::string write_font(std::vector<FontTable> tables) {
  std::string file("\0\1\0\0", 4);
  add16(file, static_cast<uint32_t>(tables.size()));
  add_search_fields(file, static_cast<uint32_t>(tables.size()), 16);
  size_t offset = file.size() + 16 * tables.size(), head = 0;
  for (const FontTable& table : tables) {
    if (table.tag == "head") head = offset;
    file += table.tag;
    add32(file, checksum(table.bytes));
    add32(file, static_cast<uint32_t>(offset));
    add32(file, static_cast<uint32_t>(table.bytes.size()));
    offset += (table.bytes.size() + 3) / 4 * 4;
  }
  for (const FontTable& table : tables) {
    file += table.bytes;
    pad(file);
  }
  constexpr uint32_t whole_font = 0xB1B0AFBA;
  put32(file, head + 8, whole_font - checksum(file));
  return file;
}

std::string name_table(const SubsetNames& names) {
  std::string full = std::string(names.family) + " " + std::string(names.style);
  const std::pair<uint32_t, std::string_view> entries[] = {
      {1, names.family}, {2, names.style}, {4, full}, {6, names.postscript}};
  std::string records, strings;
  auto add = [&](uint32_t platform, uint32_t encoding, uint32_t language, uint32_t id,
                 const std::string& text) {
    for (uint32_t field : {platform, encoding, language, id, static_cast<uint32_t>(text.size()),
                           static_cast<uint32_t>(strings.size())})
      add16(records, field);
    strings += text;
  };
  for (auto [id, name] : entries) {
    std::string ascii(name);
    std::erase_if(ascii, [](char c) { return static_cast<uint8_t>(c) > 0x7f; });
    add(1, 0, 0, id, ascii);
  }
  for (auto [id, name] : entries) {
    std::string units;
    while (!name.empty()) {
      char32_t character = take_character(name);
      if (character > 0xffff) {
        add16(units, 0xd7c0 + (character >> 10));
        character = 0xdc00 + (character & 0x3ff);
      }
      add16(units, character);
    }
    add(3, 1, 0x409, id, units);
  }
  std::string table;
  for (size_t field : {size_t{0}, size_t{8}, 6 + records.size()})
    add16(table, static_cast<uint32_t>(field));
  return table + records + strings;
}

}  // namespace

std::string character_table(const CharacterMap& characters) {
  std::string ends, starts, deltas, groups;
  uint32_t segments = 0;
  auto add_segment = [&](uint32_t character, uint32_t delta) {
    add16(ends, character);
    add16(starts, character);
    add16(deltas, delta);
    ++segments;
  };
  for (auto [character, glyph] : characters) {
    if (character < 0xffff) add_segment(character, glyph - character);
    add32(groups, character);
    add32(groups, character);
    add32(groups, glyph);
  }
  add_segment(0xffff, 1);

  std::string basic;
  for (uint32_t field : {4u, 16 + 8 * segments, 0u, 2 * segments}) add16(basic, field);
  add_search_fields(basic, segments, 2);
  basic += ends + std::string(2, '\0') + starts + deltas + std::string(2 * segments, '\0');
  std::string full;
  add16(full, 12);
  add16(full, 0);
  for (size_t field : {16 + groups.size(), size_t{0}, characters.size()})
    add32(full, static_cast<uint32_t>(field));

  std::string table;
  for (uint32_t field : {0u, 2u, 3u, 1u}) add16(table, field);
  add32(table, 20);
  for (uint32_t field : {3u, 10u}) add16(table, field);
  add32(table, static_cast<uint32_t>(20 + basic.size()));
  return table + basic + full + groups;
}

std::optional<std::vector<std::string_view>> glyph_slices(std::string_view font) {
  auto tables = read_tables(font);
  return tables ? read_glyphs(*tables) : std::nullopt;
}

std::optional<std::string> subset_true_type(std::string_view font, const GlyphSet& glyphs,
                                            std::vector<FontTable> extra, Hints hints) {
  auto tables = read_tables(font);
  auto programs = tables ? read_glyphs(*tables) : std::nullopt;
  GlyphSet kept = glyphs;
  if (!programs || !close_over_parts(*programs, kept)) return std::nullopt;

  std::string glyf, loca;
  for (size_t id = 0; id < programs->size(); ++id) {
    add32(loca, static_cast<uint32_t>(glyf.size()));
    if (!kept.contains(static_cast<uint16_t>(id))) continue;
    if (hints == Hints::Keep)
      glyf += (*programs)[id];
    else
      glyf += without_hints((*programs)[id]);
    pad(glyf);
  }
  add32(loca, static_cast<uint32_t>(glyf.size()));
  std::string head(table(*tables, "head"));
  put32(head, 8, 0);
  head[50] = 0, head[51] = 1;  // positions of four bytes

  std::string hmtx(table(*tables, "hmtx"));
  if (std::string_view hhea = table(*tables, "hhea"); tables->contains("hhea") && !hmtx.empty()) {
    if (hhea.size() < 36) return std::nullopt;
    size_t full = read16(hhea, 34);
    for (size_t id = 0; id < programs->size(); ++id) {
      if (kept.contains(static_cast<uint16_t>(id))) continue;
      size_t at = id < full ? 4 * id : 4 * full + 2 * (id - full), length = id < full ? 4 : 2;
      if (at + length <= hmtx.size()) std::fill_n(hmtx.begin() + static_cast<long>(at), length, 0);
    }
  }

  std::vector<FontTable> result = std::move(extra);
  auto add = [&](std::string_view tag, std::string bytes) {
    if (std::ranges::find(result, tag, &FontTable::tag) == result.end())
      result.push_back({std::string(tag), std::move(bytes)});
  };
  add("glyf", std::move(glyf));
  add("loca", std::move(loca));
  add("head", std::move(head));
  if (tables->contains("hmtx")) add("hmtx", std::move(hmtx));
  for (std::string_view tag : {"OS/2", "cmap", "hhea", "maxp"})
    if (tables->contains(tag)) add(tag, std::string(table(*tables, tag)));
  if (hints == Hints::Keep)
    for (std::string_view tag : {"cvt ", "fpgm", "gasp", "prep"})
      if (tables->contains(tag)) add(tag, std::string(table(*tables, tag)));
  std::ranges::stable_sort(result, {}, &FontTable::tag);
  return write_font(std::move(result));
}

std::optional<std::string> build_font_subset(std::string_view font, const GlyphSet& glyphs,
                                             const SubsetNames& names,
                                             const CharacterMap* characters, Hints hints) {
  auto tables = read_tables(font);
  if (!tables) return std::nullopt;
  std::vector<FontTable> extra{{"name", name_table(names)}};
  if (std::string_view post = table(*tables, "post"); post.size() >= 32) {
    std::string without_names(post.substr(0, 32));
    put32(without_names, 0, 0x00030000);
    extra.push_back({"post", std::move(without_names)});
  }
  if (characters) extra.push_back({"cmap", character_table(*characters)});
  return subset_true_type(font, glyphs, std::move(extra), hints);
}

}  // namespace pdf_editor::pdf::fonts
