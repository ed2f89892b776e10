#include "pdf_engine/fonts/cmap.h"

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <map>
#include <mutex>

#include "foundation/read_number.h"
#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/source_bytes.h"

namespace pdf_editor::pdf::fonts {
namespace {

using parse::Cursor;

/// The package poppler-data installs the tables that the format names but no file brings.
const std::filesystem::path installed = "/usr/share/poppler";

uint32_t code_of(std::string_view bytes) {
  uint32_t code = 0;
  for (char byte : bytes.substr(0, 4)) code = code << 8 | static_cast<uint8_t>(byte);
  return code;
}

std::u32string decode_utf16(std::string_view bytes) {
  if (bytes.size() == 1) return {static_cast<uint8_t>(bytes[0])};
  std::u32string text;
  for (size_t at = 0; at + 1 < bytes.size(); at += 2) {
    uint32_t unit = code_of(bytes.substr(at, 2));
    if (unit >= 0xd800 && unit < 0xdc00 && at + 3 < bytes.size())
      unit = 0x10000 + ((unit & 0x3ff) << 10) + (code_of(bytes.substr(at += 2, 2)) & 0x3ff);
    text += static_cast<char32_t>(unit);
  }
  // "ffi" as 66 00 CF 00: its last two letters were added up.
  if (text.size() == 2 && text[0] == U'f' << 8)
    for (const char32_t last : {U'i', U'l'})
      if (text[1] == (U'f' + last) << 8) return {U'f', U'f', last};
  // "ti" as 74 00 69 00.
  if (text.size() > 1 && std::ranges::all_of(text, is_turned_letter))
    for (char32_t& letter : text) letter >>= 8;
  return text;
}

/// "R18"
bool is_numbered(std::string_view name) {
  return name.starts_with('R') && foundation::read_number<uint32_t>(name.substr(1)).has_value();
}

/// The next word: a value, or an operator of the language that the table is written in.
std::optional<Object> next(Cursor& cursor) {
  while (true) {
    parse::skip_space(cursor);
    if (cursor.at_end()) return std::nullopt;
    char first = cursor.rest().front();
    if (first == '<' || first == '[' || first == '/' || first == '(')
      if (auto value = parse::parse_value(cursor)) return std::move(value->value);
    std::string_view word = parse::read_token(cursor);
    if (word.empty()) {
      ++cursor.position;
      continue;
    }
    if (const auto number = foundation::read_number<int64_t>(word)) return Object(*number);
    return Object(Object::Other{std::string(word)});
  }
}

}  // namespace

bool CMap::CodeSpace::holds(uint32_t code) const {
  for (size_t shift = 0; shift < 8 * length; shift += 8) {
    uint32_t byte = code >> shift & 0xff;
    if (byte < (first >> shift & 0xff) || byte > (last >> shift & 0xff)) return false;
  }
  return true;
}

std::shared_ptr<const CMap> CMap::read(std::string_view source) {
  auto map = std::make_shared<CMap>();
  map->parse(source, 0);
  map->sort();
  return map;
}

std::shared_ptr<const CMap> CMap::identity(bool vertical) {
  auto map = std::make_shared<CMap>();
  map->vertical_ = vertical;
  map->spaces_ = {{0, 0xffff, 2}};
  map->glyphs_ = {{0, 0xffff, 0}};
  return map;
}

std::shared_ptr<const CMap> CMap::find(std::string_view name) {
  return load(name, 0);
}

std::shared_ptr<const CMap> CMap::load(std::string_view name, int depth) {
  if (name == "Identity-H" || name == "Identity-V") return identity(name.ends_with('V'));
  static std::recursive_mutex mutex;
  static std::map<std::string, std::shared_ptr<const CMap>, std::less<>> known;
  std::lock_guard lock(mutex);
  if (auto found = known.find(name); found != known.end()) return found->second;
  if (depth > 8 || name.empty() || name.find('/') != name.npos || name.starts_with('.'))
    return nullptr;
  std::shared_ptr<CMap> map;
  std::error_code error;
  for (const auto& folder : std::filesystem::directory_iterator(installed / "cMap", error)) {
    auto path = folder.path() / name;
    if (!std::filesystem::is_regular_file(path, error)) continue;
    auto source = SourceBytes::read_file(path);
    if (!source) break;
    map = std::make_shared<CMap>();
    map->parse(*source, depth);
    map->sort();
    break;
  }
  return known[std::string(name)] = map;
}

void CMap::parse(std::string_view source, int depth) {
  Cursor cursor{source};
  std::vector<Object> operands;
  auto bytes = [&](size_t index) {
    return index < operands.size() ? operands[index].string() : nullptr;
  };
  auto each = [&](size_t width, auto use) {
    for (size_t i = 0; i + width <= operands.size(); i += width)
      if (bytes(i) && (width == 2 || bytes(i + 1))) use(i);
  };
  while (auto word = next(cursor)) {
    const auto* operation = std::get_if<Object::Other>(&word->value());
    if (!operation) {
      operands.push_back(std::move(*word));
      continue;
    }
    const std::string& name = operation->text;
    if (name == "usecmap" && !operands.empty() && operands.back().name()) {
      if (auto base = load(*operands.back().name(), depth + 1)) *this = *base;
    } else if (name == "def" && operands.size() >= 2 &&
               operands[operands.size() - 2].is_name("WMode")) {
      vertical_ = operands.back().integer() == 1;
    } else if (name == "def" && operands.size() >= 2 &&
               operands[operands.size() - 2].is_name("CMapName")) {
      is_of_ghostscript_ = operands.back().name() && is_numbered(*operands.back().name());
    } else if (name == "endcodespacerange") {
      each(2, [&](size_t i) {
        if (bytes(i + 1))
          spaces_.push_back({code_of(*bytes(i)), code_of(*bytes(i + 1)),
                             std::clamp<size_t>(bytes(i)->size(), 1, 4)});
      });
    } else if (name == "endcidrange") {
      each(3, [&](size_t i) {
        if (auto glyph = operands[i + 2].integer())
          glyphs_.push_back(
              {code_of(*bytes(i)), code_of(*bytes(i + 1)), static_cast<uint32_t>(*glyph)});
      });
    } else if (name == "endcidchar") {
      each(2, [&](size_t i) {
        uint32_t code = code_of(*bytes(i));
        if (auto glyph = operands[i + 1].integer())
          glyphs_.push_back({code, code, static_cast<uint32_t>(*glyph)});
      });
    } else if (name == "endbfchar") {
      each(2, [&](size_t i) {
        uint32_t code = code_of(*bytes(i));
        if (bytes(i + 1)) add_text(code, code, decode_utf16(*bytes(i + 1)));
      });
    } else if (name == "endbfrange") {
      each(3, [&](size_t i) {
        uint32_t first = code_of(*bytes(i)), last = code_of(*bytes(i + 1));
        if (const auto* list = operands[i + 2].array()) {
          for (const Spanned& element : *list)
            if (element.value.string() && first <= last)
              add_text(first, first, decode_utf16(*element.value.string())), ++first;
        } else if (const std::string* text = operands[i + 2].string()) {
          add_text(first, last, decode_utf16(*text));
        }
      });
    }
    operands.clear();
  }
}

void CMap::add_text(uint32_t first, uint32_t last, std::u32string text) {
  if (text.empty() || last < first) return;
  if (first == last && text == std::u32string(1, 0)) return;
  constexpr size_t longest = 64;  // a letter stands for a word, but for no book
  if (text.size() > longest) text.resize(longest);
  if (first == last)
    texts_.insert_or_assign(first, std::move(text));
  else
    text_ranges_.push_back({first, last, std::move(text)});
}

void CMap::sort() {
  std::ranges::stable_sort(glyphs_, {}, &GlyphRange::first);
  std::ranges::stable_sort(text_ranges_, {}, &TextRange::first);
}

size_t CMap::code_length(std::string_view bytes) const {
  uint32_t code = 0;
  size_t longest = std::min<size_t>(4, bytes.size());
  for (size_t length = 1; length <= longest; ++length) {
    code = code << 8 | static_cast<uint8_t>(bytes[length - 1]);
    for (const CodeSpace& space : spaces_)
      if (space.length == length && space.holds(code)) return length;
  }
  // Nothing fits: the shortest code that there is.
  size_t shortest = spaces_.empty() ? 1 : 4;
  for (const CodeSpace& space : spaces_) shortest = std::min(shortest, space.length);
  return std::clamp<size_t>(shortest, 1, std::max<size_t>(bytes.size(), 1));
}

namespace {
/// The last one that has the code. Small ranges may change a part of a larger one before them.
template <class Range>
const Range* range_of(const std::vector<Range>& ranges, uint32_t code) {
  auto at = std::ranges::upper_bound(ranges, code, {}, &Range::first);
  for (int steps = 0; at != ranges.begin() && steps < 100; ++steps)
    if (code <= (--at)->last) return &*at;
  return nullptr;
}
}  // namespace

uint32_t CMap::glyph(uint32_t code) const {
  const GlyphRange* range = range_of(glyphs_, code);
  return range ? range->glyph + (code - range->first) : 0;
}

std::u32string CMap::text(uint32_t code) const {
  if (auto known = texts_.find(code); known != texts_.end()) return known->second;
  const TextRange* range = range_of(text_ranges_, code);
  if (!range) return {};
  std::u32string text = range->text;
  text.back() += code - range->first;
  return text == std::u32string(1, 0) ? std::u32string() : text;
}

const std::vector<char32_t>& CMap::characters_of(std::string_view ordering) {
  static std::mutex mutex;
  static std::map<std::string, std::vector<char32_t>, std::less<>> known;
  std::lock_guard lock(mutex);
  if (auto found = known.find(ordering); found != known.end()) return found->second;
  std::vector<char32_t> characters;
  if (ordering == "Japan1" || ordering == "GB1" || ordering == "CNS1" || ordering == "Korea1")
    if (auto source = SourceBytes::read_file(installed / "cidToUnicode" /
                                             ("Adobe-" + std::string(ordering)))) {
      for (std::string_view rest = *source; !rest.empty();) {
        uint32_t character = 0;
        std::from_chars(rest.data(), rest.data() + rest.size(), character, 16);
        characters.push_back(character);
        rest.remove_prefix(std::min(rest.size(), rest.find('\n')));
        if (!rest.empty()) rest.remove_prefix(1);
      }
    }
  return known[std::string(ordering)] = std::move(characters);
}

}  // namespace pdf_editor::pdf::fonts
