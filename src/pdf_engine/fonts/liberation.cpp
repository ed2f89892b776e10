/*
 * Reads font files from the system's folders and keeps them in memory until the program ends. A
 * font is its three fields: index_of turns them into a place in the cache, and
 * all_liberation_fonts counts back from the place to the fields, so both must keep the same order.
 * The PostScript name is the file's name as well as the key by which a font is found again.
 */
#include "pdf_engine/fonts/liberation.h"

#include <algorithm>
#include <mutex>

#include "foundation/log.h"

namespace pdf_editor::pdf::fonts {
namespace {

// Bold counts 1, italic 2 and the family 4: a bold italic Serif gives 1 * 4 + 2 + 1 = 7.
size_t index_of(const LiberationFont& font) {
  return static_cast<size_t>(font.family) * 4 + font.italic * 2 + font.bold;
}

SourceBytes read_font(const LiberationFont& font) {
  std::string name = liberation_postscript_name(font) + ".ttf";
  for (std::string_view folder :
       {"/usr/share/fonts/truetype/liberation2/", "/usr/share/fonts/truetype/liberation/"})
    if (auto bytes = SourceBytes::read_file(std::string(folder) + name)) return std::move(*bytes);
  log_warn("pdf_editor::fonts", "{} is not installed", name);
  return {};
}

}  // namespace

std::string_view LiberationFont::family_name() const {
  constexpr std::string_view names[] = {"Liberation Sans", "Liberation Serif", "Liberation Mono"};
  return names[static_cast<size_t>(family)];
}

std::string_view LiberationFont::style_name() const {
  constexpr std::string_view names[] = {"Regular", "Bold", "Italic", "Bold Italic"};
  return names[italic * 2 + bold];
}

std::array<LiberationFont, 12> all_liberation_fonts() {
  std::array<LiberationFont, 12> fonts;
  for (size_t i = 0; i < fonts.size(); ++i)
    fonts[i] = {(i & 1) != 0, (i & 2) != 0, static_cast<LiberationFamily>(i / 4)};
  return fonts;
}

const SourceBytes& liberation_font_data(const LiberationFont& font) {
  static std::array<std::once_flag, 12> read;
  // They stay to the very end: the engine's thread may still draw with one.
  static auto& files = *new std::array<SourceBytes, 12>;
  size_t index = index_of(font);
  // Threads that want the same font wait until one has read it. An empty result is kept, too, so a
  // font installed later is not noticed.
  std::call_once(read[index], [&] { files[index] = read_font(font); });
  return files[index];
}

const SourceBytes& many_scripts_font_data(bool bold) {
  static const auto read = [](const char* file) {
    auto bytes = SourceBytes::read_file(std::string("/usr/share/fonts/truetype/dejavu/") + file);
    return new SourceBytes(bytes ? std::move(*bytes) : SourceBytes());
  };
  // Each weight has its own static, so that the other is not read before somebody asks for it.
  if (bold) {
    static const SourceBytes* data = read("DejaVuSans-Bold.ttf");
    return *data;
  }
  static const SourceBytes* data = read("DejaVuSans.ttf");
  return *data;
}

std::string liberation_postscript_name(const LiberationFont& font) {
  std::string name = std::string(font.family_name()) + "-" + std::string(font.style_name());
  // "LiberationSans-BoldItalic", for one. read_font only adds ".ttf", so another spelling here
  // would miss the files.
  std::erase(name, ' ');
  return name;
}

std::optional<LiberationFont> liberation_font_by_postscript_name(std::string_view name) {
  for (const LiberationFont& font : all_liberation_fonts())
    if (liberation_postscript_name(font) == name) return font;
  return std::nullopt;
}

}  // namespace pdf_editor::pdf::fonts
