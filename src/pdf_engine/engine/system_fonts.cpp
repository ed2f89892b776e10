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

constexpr int usual_weight = 400;

/// PDFium reckons the weight of letters from their stems, and gives up above some limit.
int weight_of_stems(double width) {
  constexpr int heaviest = 900;
  const int stems = static_cast<int>(std::clamp(width, 0.0, 1000.0));
  const int weight = stems < 140 ? stems * 5 : stems * 4 + 140;
  return weight == 0 || weight > heaviest ? usual_weight : weight;
}

/// The fonts without files of their own that pages can use.
class MissingFonts {
 public:
  explicit MissingFonts(const pdf::Reader& reader) : reader_(reader) {}

  /// One of them shows more than the letters of Western Europe.
  bool need_more_letters() const { return need_more_letters_; }

  /// PDFium asks for "Verdana" in place of "Verdana-Bold": what all say that it may mean. It
  /// forgets the weight of some.
  FontLook style_of(std::string_view name, int weight) const {
    const auto may_be_meant = [&](const Font& font) { return font.name.starts_with(name); };
    const bool is_weight_known = std::ranges::any_of(
        fonts_, [&](const Font& font) { return may_be_meant(font) && font.weight == weight; });
    std::optional<FontLook> style;
    for (const Font& font : fonts_) {
      if (!may_be_meant(font) || (is_weight_known && font.weight != weight)) continue;
      const FontLook look = classify_font_name(font.name);
      if (!style) style = look;
      style->bold &= look.bold;
      style->italic &= look.italic;
    }
    return style.value_or(FontLook{});
  }

  void add_page(pdf::Reference page) {
    std::optional<Dictionary> node = reader_.resolve_dictionary(Object(page));
    if (!node) return;
    const Object notes = reader_.resolve(*node, "Annots");
    if (const auto* list = notes.array())
      for (const auto& note : *list)
        if (const auto entries = reader_.resolve_dictionary(note.value)) add_looks(*entries);
    constexpr int deepest = 50;
    for (int depth = 0; node && !node->find("Resources") && depth < deepest; ++depth)
      node = reader_.resolve_dictionary(reader_.resolve(*node, "Parent"));
    if (node) add_resources(*node);
  }

 private:
  struct Font {
    std::string name;
    int weight;
    friend auto operator<=>(const Font&, const Font&) = default;
  };

  template <class Use>
  void each(const Dictionary& owner, std::string_view kind, Use use) {
    const Object entries = reader_.resolve(owner, kind);
    if (!entries.dictionary()) return;
    for (const DictEntry& entry : entries.dictionary()->entries) {
      constexpr size_t most = 5000;
      const pdf::Reference* id = entry.value.reference();
      if (seen_.size() > most || (id && !seen_.insert(*id).second)) continue;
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
      need_more_letters_ |= descendant && add_missing(*descendant);
      return;
    }
    if (font.has_name("Subtype", "Type3") || !add_missing(font)) return;
    const Object encoding = reader_.resolve(font, "Encoding");
    if (!encoding.dictionary()) return;
    const Object names = reader_.resolve(*encoding.dictionary(), "Differences");
    if (!names.array()) return;
    for (const auto& element : *names.array())
      if (const std::string* name = element.value.name())
        need_more_letters_ |= std::ranges::any_of(glyph_text(pdf::decode_name(*name)), is_rare);
  }

  /// False for fonts that have their file.
  bool add_missing(const Dictionary& font) {
    const Object descriptor = reader_.resolve(font, "FontDescriptor");
    double stems = 0;
    if (const Dictionary* facts = descriptor.dictionary()) {
      if (facts->find("FontFile") || facts->find("FontFile2") || facts->find("FontFile3"))
        return false;
      stems = reader_.resolve(*facts, "StemV").number().value_or(0);
    }
    const Object name = reader_.resolve(font, "BaseFont");
    if (name.name()) fonts_.insert({pdf::decode_name(*name.name()), weight_of_stems(stems)});
    return true;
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
  std::set<Font> fonts_;
  bool need_more_letters_ = false;
};

/// All for the engine's thread.
struct FontUser {
  std::weak_ptr<const ReadFile> file;
  /// Of all pages: they share their fonts, which would look different depending on which page was
  /// drawn first. Unknown until PDFium asks for a font.
  std::optional<MissingFonts> missing;
};
FontUser user;

FPDF_SYSFONTINFO* system_fonts = nullptr;
std::array<LiberationFont, 12> own_fonts = all_liberation_fonts();

const LiberationFont* own_font(const void* font) {
  const auto own = std::ranges::find_if(own_fonts, [&](const auto& it) { return &it == font; });
  return own == own_fonts.end() ? nullptr : &*own;
}

constexpr int half_bold = 600, light = 300;

/// PDFium takes the bold font for all that is heavier than the usual. It reckons the weight from
/// the letters' stems, and those of Chinese, Japanese and Korean fonts are a bit heavier. Their
/// bold letters it makes bolder by itself, whatever the font.
int weight_to_ask_for(int weight, int charset) {
  enum : int { Japanese = 128, Korean = 129, Chinese = 134, TraditionalChinese = 136 };
  const bool is_eastern = charset == Japanese || charset == Korean || charset == Chinese ||
                          charset == TraditionalChinese;
  return is_eastern || weight < half_bold ? std::min(weight, usual_weight) : weight;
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

const MissingFonts* missing_fonts() {
  const auto file = user.file.lock();
  if (!file) return nullptr;
  if (!user.missing) {
    user.missing.emplace(file->reader);
    for (const auto& page : file->pages.pages) user.missing->add_page(page.page);
  }
  return &*user.missing;
}

void* map_font(FPDF_SYSFONTINFO*, int weight, FPDF_BOOL italic, int charset, int pitch,
               const char* name, FPDF_BOOL* is_exact) {
  if (void* installed = system_fonts->MapFont(system_fonts, weight_to_ask_for(weight, charset),
                                              italic, charset, pitch, name, is_exact))
    return installed;
  FontLook look = look_of_missing(name, pitch);
  const MissingFonts* const missing = missing_fonts();
  const FontLook style = missing ? missing->style_of(name, weight) : FontLook{};
  look.bold |= style.bold;
  // PDFium has good letters for the fonts that no file needs to bring. In place of others, those
  // with serifs are half bold where they ought to be as usual, those of typewriters are no
  // typewriter's, the heaviest of all, such as Arial Black, are thin, and those whose stems are
  // said to be thin are hardly seen.
  const bool is_drawn_badly =
      !pdf::fonts::StandardFont::find(name) &&
      (look.generic != GenericClass::Sans || weight < light || (look.bold && weight < half_bold));
  if (!is_drawn_badly && !(missing && missing->need_more_letters())) return nullptr;
  look.bold |= weight >= half_bold;
  look.italic |= italic != 0 || style.italic;
  const auto font = std::ranges::find(own_fonts, LiberationFont::for_look(look));
  return liberation_font_data(*font).empty() ? nullptr : &*font;
}

unsigned long copy(std::string_view data, void* buffer, unsigned long size) {
  if (buffer && size >= data.size()) std::memcpy(buffer, data.data(), data.size());
  return data.size();
}

}  // namespace

void remember_font_user(const std::shared_ptr<const ReadFile>& file) {
  if (user.file.lock() == file) return;
  user.file = file;
  user.missing.reset();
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
