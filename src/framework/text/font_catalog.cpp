/*
 * Keeps a catalogue of fonts, from fontconfig or handed over as bytes, and picks the face that
 * fits a wanted style and text. Each usable font becomes an entry whose index is listed under its
 * lower-case family names; entries are only appended, so those indices stay right. match() and
 * find() walk lists of names, family() turns a name into entries, best() scores them, and open()
 * loads the winner and keeps its face for the next time.
 */
#include "framework/text/font_catalog.h"

#include <fontconfig/fontconfig.h>

// Needs the one above.
#include <fontconfig/fcfreetype.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

#include "foundation/log.h"
#include "foundation/lower_case.h"

namespace framework {
namespace {

constexpr const char* log_target = "framework::text";

// Names that other systems or style sheets use, and what stands for them here.
struct Substitute {
  // The name must be in lower case, since family() compares it with a lower-case key.
  std::string_view name, family;
};
constexpr Substitute substitutes[] = {
    {".systemuifont", "Inter"},
    {"system-ui", "Inter"},
    {"sans-serif", "Inter"},
    {"segoe ui", "Inter"},
    {"segoe ui variable", "Inter"},
    {"monospace", "Liberation Mono"},
    {"consolas", "Liberation Mono"},
    {"cascadia mono", "Liberation Mono"},
    {"cascadia code", "Liberation Mono"},
    {"menlo", "Liberation Mono"},
    {"courier", "Liberation Mono"},
    {"courier new", "Liberation Mono"},
    {"serif", "Liberation Serif"},
    {"times", "Liberation Serif"},
    {"times new roman", "Liberation Serif"},
    {"arial", "Liberation Sans"},
    {"helvetica", "Liberation Sans"},
    {"segoe ui emoji", "Noto Color Emoji"},
};

// Asked in this order when nothing else is named.
constexpr std::string_view system_families[] = {"Inter", "Noto Sans", "Liberation Sans",
                                                "DejaVu Sans"};

// Han characters look different in each language: the script around them decides.
std::span<const std::string_view> families_for(std::u32string_view characters) {
  static constexpr std::string_view japanese[] = {"Noto Sans CJK JP", "Noto Sans JP"};
  static constexpr std::string_view korean[] = {"Noto Sans CJK KR", "Noto Sans KR"};
  static constexpr std::string_view chinese[] = {"Noto Sans CJK SC", "Noto Sans SC"};
  for (char32_t c : characters) {
    // Kana lies inside the wide range tested last, so it has to come first, or it would count as
    // Chinese. The first character that falls in a range decides for the whole text.
    if (c >= 0x3040 && c < 0x3100) return japanese;
    if ((c >= 0x1100 && c < 0x1200) || (c >= 0xac00 && c < 0xd7b0)) return korean;
    if ((c >= 0x2e80 && c < 0xa4d0) || (c >= 0xf900 && c < 0xfb00) || (c >= 0xfe30 && c < 0xfe50) ||
        (c >= 0xff00 && c < 0xfff0) || (c >= 0x20000 && c < 0x40000))
      return chinese;
  }
  return {};
}

// The order in which CSS tries weights: 400 and 500 stand in for each other, lighter fonts are
// replaced by lighter ones, bolder by bolder.
float weight_distance(float wanted, float offered) {
  float distance = std::abs(wanted - offered);
  // Wanted 400: 500 costs 100, 300 costs 1100 and 600 costs 2200, so the penalties keep the three
  // groups apart.
  if (wanted >= 400 && wanted <= 500) {
    if (offered >= wanted && offered <= 500) return distance;
    return distance + (offered < wanted ? 1000.f : 2000.f);
  }
  // Wanted 700: 900 costs 200, while 600 costs 1100 although it is nearer.
  bool right_way = wanted < 400 ? offered <= wanted : offered >= wanted;
  return right_way ? distance : distance + 1000;
}

}  // namespace

FontCatalog::FontCatalog(std::string_view fontconfig) {
  if (fontconfig.empty()) {
    config_ = FcConfigReference(nullptr);  // shared with Qt: whoever comes first reads it
  } else {
    config_ = FcConfigCreate();
    // The parser needs a terminated string, which a string_view does not promise.
    std::string text(fontconfig);
    FcConfigParseAndLoadFromMemory(config_, reinterpret_cast<const FcChar8*>(text.c_str()), FcTrue);
    FcConfigBuildFonts(config_);
  }
  FcFontSet* fonts = config_ ? FcConfigGetFonts(config_, FcSetSystem) : nullptr;
  for (int i = 0; fonts && i < fonts->nfont; ++i) add_pattern(fonts->fonts[i], nullptr);
  if (entries_.empty()) log_error(log_target, "no fonts found: texts cannot be shown");
}

FontCatalog::~FontCatalog() {
  // Gives back what FcCharSetCopy() took in add_pattern(). For the shared configuration, the last
  // call drops only this object's reference.
  for (Entry& entry : entries_)
    if (entry.characters) FcCharSetDestroy(entry.characters);
  if (config_) FcConfigDestroy(config_);
}

void FontCatalog::add_pattern(FcPattern* pattern,
                              std::shared_ptr<const std::vector<uint8_t>> memory) {
  Entry entry;
  FcChar8* file = nullptr;
  FcBool variable = FcFalse, scalable = FcTrue, colored = FcFalse;
  double weight = FC_WEIGHT_REGULAR, width = FC_WIDTH_NORMAL;
  int slant = FC_SLANT_ROMAN;
  // A getter that finds nothing leaves its variable alone, so the values above serve as defaults.
  FcPatternGetBool(pattern, FC_VARIABLE, 0, &variable);
  FcPatternGetBool(pattern, FC_SCALABLE, 0, &scalable);
  FcPatternGetBool(pattern, FC_COLOR, 0, &colored);
  if (variable || (!scalable && !colored)) return;
  if (!memory && FcPatternGetString(pattern, FC_FILE, 0, &file) != FcResultMatch) return;
  FcPatternGetInteger(pattern, FC_INDEX, 0, &entry.index);
  FcPatternGetDouble(pattern, FC_WEIGHT, 0, &weight);
  FcPatternGetDouble(pattern, FC_WIDTH, 0, &width);
  FcPatternGetInteger(pattern, FC_SLANT, 0, &slant);
  FcPatternGetCharSet(pattern, FC_CHARSET, 0, &entry.characters);
  // The pattern owns the set it hands out and may be destroyed soon after, as in add(), so the
  // entry takes a reference of its own.
  if (entry.characters) entry.characters = FcCharSetCopy(entry.characters);
  if (file) entry.file = reinterpret_cast<const char*>(file);
  // fontconfig has its own scale: its regular 80 becomes 400 and its bold 200 becomes 700.
  entry.weight = static_cast<float>(FcWeightToOpenTypeDouble(weight));
  entry.width = static_cast<int>(width);
  entry.slanted = slant != FC_SLANT_ROMAN;
  entry.colored = colored;
  entry.memory = std::move(memory);

  FcChar8* name = nullptr;
  // A font may carry several family names. All lead to the entry, but only the first can get into
  // names_, and only when its family is new.
  for (int i = 0; FcPatternGetString(pattern, FC_FAMILY, i, &name) == FcResultMatch; ++i) {
    std::string_view text = reinterpret_cast<const char*>(name);
    std::vector<size_t>& family = by_family_[foundation::lower_case(text)];
    if (family.empty() && i == 0) names_.emplace_back(text);
    // entries_.size() is the index the entry gets below. Without the look at back(), two names
    // alike in lower case would list it twice.
    if (family.empty() || family.back() != entries_.size()) family.push_back(entries_.size());
  }
  entries_.push_back(std::move(entry));
}

std::vector<SharedString> FontCatalog::families() const {
  std::vector<SharedString> names = names_;
  std::sort(names.begin(), names.end());
  return names;
}

bool FontCatalog::add(std::vector<uint8_t> file) {
  auto memory = std::make_shared<const std::vector<uint8_t>>(std::move(file));
  bool added = false;
  // The number of faces is known only once the first is open, so count starts at 1 and is
  // corrected inside the loop. Faces added before a failure stay.
  for (int index = 0, count = 1; index < count && index < 64; ++index) {
    FontFacePtr face = FontFace::from_memory(memory, index, {});
    if (!face) return added;
    count = static_cast<int>(face->drawing()->num_faces);
    FcPattern* pattern = FcFreeTypeQueryFace(face->drawing(), reinterpret_cast<const FcChar8*>(""),
                                             static_cast<unsigned>(index), nullptr);
    if (!pattern) return added;
    size_t before = entries_.size();
    add_pattern(pattern, memory);
    FcPatternDestroy(pattern);
    added |= entries_.size() > before;
  }
  return added;
}

// A family in the catalogue wins over the table: Arial stands for itself if present, otherwise for
// Liberation Sans. Null means that neither is there.
const std::vector<size_t>* FontCatalog::family(std::string_view name) const {
  std::string key = foundation::lower_case(name);
  auto found = by_family_.find(key);
  if (found != by_family_.end()) return &found->second;
  for (const Substitute& substitute : substitutes) {
    if (substitute.name != key) continue;
    found = by_family_.find(foundation::lower_case(substitute.family));
    if (found != by_family_.end()) return &found->second;
  }
  return nullptr;
}

// An entry holds one face for each mix of synthetic bold and slant. Wanted 700 from an entry of
// 400 is emboldened, from an entry of 500 it is not; coloured fonts get neither.
FontFacePtr FontCatalog::open(Entry& entry, const Font& font) {
  SyntheticStyle style{
      .bold = font.weight >= 600 && entry.weight < 500 && !entry.colored,
      .slanted = font.slant != FontSlant::Normal && !entry.slanted && !entry.colored};
  for (const FontFacePtr& face : entry.faces)
    if (face->synthetic() == style) return face;
  if (entry.damaged) return nullptr;
  FontFacePtr face = entry.memory ? FontFace::from_memory(entry.memory, entry.index, style)
                                  : FontFace::open(entry.file, entry.index, style);
  if (!face) {
    log_warn(log_target, "cannot read the font {}", entry.file);
    // Makes best() pass over this entry from now on, which its repeated search relies on.
    entry.damaged = true;
    return nullptr;
  }
  entry.faces.push_back(face);
  return face;
}

FontFacePtr FontCatalog::best(const std::vector<size_t>& entries, const Font& font,
                              std::u32string_view characters) {
  Entry* chosen = nullptr;
  float least = 0;
  for (size_t index : entries) {
    Entry& entry = entries_[index];
    if (entry.damaged) continue;
    if (!characters.empty() &&
        !(entry.characters && std::all_of(characters.begin(), characters.end(), [&](char32_t c) {
            return FcCharSetHasChar(entry.characters, c);
          })))
      continue;
    // The lowest sum wins. For an upright 400, a bold of 700 costs 2300, a slanted 400 costs 10000
    // and a width of 75 costs 25000. The half point only settles ties for fonts added from memory.
    float distance = weight_distance(font.weight, entry.weight) +
                     (entry.slanted != (font.slant != FontSlant::Normal) ? 10000.f : 0.f) +
                     static_cast<float>(std::abs(entry.width - 100)) * 1000 -
                     (entry.memory ? 0.5f : 0);  // the program's own choice
    if (chosen && distance >= least) continue;
    chosen = &entry;
    least = distance;
  }
  if (!chosen) return nullptr;
  if (FontFacePtr face = open(*chosen, font)) return face;
  // This ends because each failed open() leaves one entry fewer to choose from.
  return best(entries, font, characters);  // the damaged one is marked now
}

FontFacePtr FontCatalog::match(const Font& font) {
  auto from = [&](std::string_view name) -> FontFacePtr {
    const std::vector<size_t>* entries = family(name);
    return entries ? best(*entries, font, {}) : nullptr;
  };
  if (FontFacePtr face = from(font.family)) return face;
  for (const SharedString& name : font.fallbacks)
    if (FontFacePtr face = from(name)) return face;
  for (std::string_view name : system_families)
    if (FontFacePtr face = from(name)) return face;
  // No named family could be used: take whatever has at least a Latin A. The result is null if no
  // readable font does.
  return find(font, U"A", false);
}

FontFacePtr FontCatalog::find(const Font& font, std::u32string_view characters, bool emoji,
                              char32_t neighbour) {
  auto from = [&](std::string_view name) -> FontFacePtr {
    const std::vector<size_t>* entries = family(name);
    return entries ? best(*entries, font, characters) : nullptr;
  };
  // Reads characters[0], so the text must not be empty. The rest may be joiners or selectors and
  // is not looked up; the first font that opens is taken without scoring.
  if (emoji)
    for (Entry& entry : entries_)
      if (entry.colored && entry.characters && FcCharSetHasChar(entry.characters, characters[0]))
        if (FontFacePtr face = open(entry, font)) return face;
  for (const SharedString& name : font.fallbacks)
    if (FontFacePtr face = from(name)) return face;
  std::span<const std::string_view> eastern = families_for(characters);
  // A Han character alone counts as Chinese, but beside kana it gets the Japanese fonts. A
  // neighbour from none of these scripts empties the list, and the search goes on below.
  if (!eastern.empty() && neighbour) eastern = families_for({&neighbour, 1});
  for (std::string_view name : eastern)
    if (FontFacePtr face = from(name)) return face;
  for (std::string_view name : system_families)
    if (FontFacePtr face = from(name)) return face;
  // Last, every entry competes; best() still demands all the characters and orders by style. Null
  // means that no single font has them.
  std::vector<size_t> all(entries_.size());
  for (size_t i = 0; i < all.size(); ++i) all[i] = i;
  return best(all, font, characters);
}

}  // namespace framework
