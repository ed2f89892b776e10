#include "pdf_engine/engine/system_fonts.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <set>

#include "pdf_engine/engine/pdfium.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/fonts/liberation.h"

namespace pdf_editor::engine {
namespace {

using namespace pdf::fonts;
using pdf::DictEntry;
using pdf::Dictionary;
using pdf::Object;

/// Looks through all fonts that pages can use.
class PageFonts {
 public:
  explicit PageFonts(const pdf::Reader& reader) : reader_(reader) {}

  /// There is one without a file of its own that shows more than the letters of Western Europe.
  bool need_more_letters(pdf::Reference page) {
    std::optional<Dictionary> node = reader_.resolve_dictionary(Object(page));
    if (!node) return false;
    const Object notes = reader_.resolve(*node, "Annots");
    if (const auto* list = notes.array())
      for (const auto& note : *list)
        if (const auto entries = reader_.resolve_dictionary(note.value)) add_looks(*entries);
    constexpr int deepest = 50;
    for (int depth = 0; node && !node->find("Resources") && depth < deepest; ++depth)
      node = reader_.resolve_dictionary(reader_.resolve(*node, "Parent"));
    if (node) add_resources(*node);
    return found_;
  }

 private:
  template <class Use>
  void each(const Dictionary& owner, std::string_view kind, Use use) {
    const Object entries = reader_.resolve(owner, kind);
    if (!entries.dictionary()) return;
    for (const DictEntry& entry : entries.dictionary()->entries) {
      constexpr size_t most = 5000;
      const pdf::Reference* id = entry.value.reference();
      if (found_ || seen_.size() > most || (id && !seen_.insert(*id).second)) continue;
      if (const auto value = reader_.resolve_dictionary(entry.value)) use(*value);
    }
  }

  void add_looks(const Dictionary& note) {
    const Object looks = reader_.resolve(note, "AP");
    if (!looks.dictionary()) return;
    each(note, "AP", [&](const Dictionary& look) { add_resources(look); });
    each(*looks.dictionary(), "N", [&](const Dictionary& look) { add_resources(look); });
  }

  void add_resources(const Dictionary& owner) {
    const Object resources = reader_.resolve(owner, "Resources");
    if (!resources.dictionary() || depth_ == deepest_form) return;
    ++depth_;
    each(*resources.dictionary(), "Font", [&](const Dictionary& font) { add_font(font); });
    for (const char* kind : {"XObject", "Pattern"})
      each(*resources.dictionary(), kind, [&](const Dictionary& form) { add_resources(form); });
    --depth_;
  }

  void add_font(const Dictionary& font) {
    if (font.has_name("Subtype", "Type0")) {
      const Object fonts = reader_.resolve(font, "DescendantFonts");
      if (!fonts.array() || fonts.array()->empty()) return;
      const auto descendant = reader_.resolve_dictionary(fonts.array()->front().value);
      found_ |= descendant && !is_embedded(*descendant);
      return;
    }
    const Object encoding = reader_.resolve(font, "Encoding");
    if (!encoding.dictionary() || font.has_name("Subtype", "Type3") || is_embedded(font)) return;
    const Object names = reader_.resolve(*encoding.dictionary(), "Differences");
    if (!names.array()) return;
    for (const auto& element : *names.array())
      if (const std::string* name = element.value.name())
        found_ |= std::ranges::any_of(glyph_text(pdf::decode_name(*name)), is_rare);
  }

  bool is_embedded(const Dictionary& font) const {
    const Object descriptor = reader_.resolve(font, "FontDescriptor");
    return descriptor.dictionary() &&
           std::ranges::any_of(std::array{"FontFile", "FontFile2", "FontFile3"},
                               [&](const char* key) { return descriptor.dictionary()->find(key); });
  }

  static bool is_rare(char32_t letter) {
    constexpr std::u32string_view common = U"ıŁłŒœŠšŸŽžƒ";
    return (letter >= 0x100 && letter < 0x250 && !common.contains(letter)) ||
           (letter >= 0x370 && letter < 0x530) || (letter >= 0x1e00 && letter < 0x2000);
  }

  static constexpr int deepest_form = 20;
  const pdf::Reader& reader_;
  std::set<pdf::Reference> seen_;
  int depth_ = 0;
  bool found_ = false;
};

/// All for the engine's thread.
struct FontUser {
  std::weak_ptr<const ReadFile> file;
  /// On any page: others share its fonts, and would look different depending on which page was
  /// drawn first. Unknown until PDFium asks for a font.
  std::optional<bool> needs_more_letters;
};
FontUser user;

FPDF_SYSFONTINFO* system_fonts = nullptr;
std::array<LiberationFont, 12> own_fonts = all_liberation_fonts();

const LiberationFont* own_font(const void* font) {
  const auto own = std::ranges::find_if(own_fonts, [&](const auto& it) { return &it == font; });
  return own == own_fonts.end() ? nullptr : &*own;
}

constexpr int half_bold = 600;

/// PDFium takes the bold font for all that is heavier than the usual. It reckons the weight from
/// the letters' stems, and those of Chinese, Japanese and Korean fonts are a bit heavier. Their
/// bold letters it makes bolder by itself, whatever the font.
int weight_to_ask_for(int weight, int charset) {
  enum : int { Japanese = 128, Korean = 129, Chinese = 134, TraditionalChinese = 136 };
  constexpr int usual = 400;
  const bool is_eastern = charset == Japanese || charset == Korean || charset == Chinese ||
                          charset == TraditionalChinese;
  return is_eastern || weight < half_bold ? std::min(weight, usual) : weight;
}

FontLook look_of_missing(const char* name, int pitch) {
  constexpr int roman = 16;  // of `pitch`; a font of digits alone is said to have a fixed one
  const FontLook named = pdf::fonts::generic_look({.base_name = name});
  FontLook look = classify_font_name(name);
  look.bold |= named.bold;
  if (named.generic == GenericClass::Monospace)
    look.generic = named.generic;
  else if (look.generic == GenericClass::Sans && pitch & roman)
    look.generic = GenericClass::Serif;
  return look;
}

bool needs_more_letters() {
  if (!user.needs_more_letters) {
    user.needs_more_letters = false;
    if (const auto file = user.file.lock()) {
      PageFonts fonts(file->reader);
      user.needs_more_letters = std::ranges::any_of(
          file->pages.pages, [&](const auto& page) { return fonts.need_more_letters(page.page); });
    }
  }
  return *user.needs_more_letters;
}

void* map_font(FPDF_SYSFONTINFO*, int weight, FPDF_BOOL italic, int charset, int pitch,
               const char* name, FPDF_BOOL* is_exact) {
  if (void* installed = system_fonts->MapFont(system_fonts, weight_to_ask_for(weight, charset),
                                              italic, charset, pitch, name, is_exact))
    return installed;
  FontLook look = look_of_missing(name, pitch);
  // PDFium has good letters for the fonts that no file needs to bring. In place of others, those
  // with serifs are half bold where they ought to be as usual, those of typewriters are no
  // typewriter's, and the heaviest of all, such as Arial Black, are thin.
  const bool is_drawn_badly =
      !pdf::fonts::StandardFont::find(name) &&
      (look.generic != GenericClass::Sans || (look.bold && weight < half_bold));
  if (!is_drawn_badly && !needs_more_letters()) return nullptr;
  look.bold |= weight >= half_bold;
  look.italic |= italic != 0;
  const auto font = std::ranges::find(own_fonts, LiberationFont::for_look(look));
  return liberation_font_data(*font).empty() ? nullptr : &*font;
}

unsigned long copy(std::string_view data, void* buffer, unsigned long size) {
  if (buffer && size >= data.size()) std::memcpy(buffer, data.data(), data.size());
  return data.size();
}

}  // namespace

void remember_font_user(const std::shared_ptr<const ReadFile>& file) {
  if (user.file.lock() != file) user = {file, {}};
}

void provide_system_fonts() {
  system_fonts = pdfium.FPDF_GetDefaultSystemFontInfo();
  if (!system_fonts) return;
  static FPDF_SYSFONTINFO fonts{
      .version = 1,
      .Release = nullptr,
      .EnumFonts = [](FPDF_SYSFONTINFO*,
                      void* mapper) { system_fonts->EnumFonts(system_fonts, mapper); },
      .MapFont = map_font,
      .GetFont = [](FPDF_SYSFONTINFO*,
                    const char* name) { return system_fonts->GetFont(system_fonts, name); },
      .GetFontData =
          [](FPDF_SYSFONTINFO*, void* font, unsigned table, uint8_t* buffer, unsigned long size) {
            if (!own_font(font))
              return system_fonts->GetFontData(system_fonts, font, table, buffer, size);
            // It asks for a table only to see whether the file is a collection.
            return table ? 0 : copy(liberation_font_data(*own_font(font)).view(), buffer, size);
          },
      .GetFaceName =
          [](FPDF_SYSFONTINFO*, void* font, char* buffer, unsigned long size) {
            if (!own_font(font)) return system_fonts->GetFaceName(system_fonts, font, buffer, size);
            const std::string name(own_font(font)->family_name());
            return copy({name.c_str(), name.size() + 1}, buffer, size);
          },
      .GetFontCharset =
          [](FPDF_SYSFONTINFO*, void* font) {
            return own_font(font) ? 0 : system_fonts->GetFontCharset(system_fonts, font);
          },
      .DeleteFont =
          [](FPDF_SYSFONTINFO*, void* font) {
            if (!own_font(font)) system_fonts->DeleteFont(system_fonts, font);
          }};
  pdfium.FPDF_SetSystemFontInfo(&fonts);
}

}  // namespace pdf_editor::engine
