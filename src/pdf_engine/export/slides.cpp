/*
 * Builds a presentation with one slide for each page: a picture of the page, with text boxes over
 * it if the text mode asks for them. Pages are collected in small batches, whose pictures are
 * encoded in parallel and whose slides are then added one after another. The first page sets the
 * size of the slides, and later ones are scaled and centred on it. Chosen fonts and stored
 * pictures are remembered from slide to slide. Finishing packs the last batch and then writes the
 * parts that count and list the slides, so it has to come after the last page.
 */
#include "pdf_engine/export/slides.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "foundation/lower_case.h"
#include "foundation/parallel.h"
#include "foundation/utf8.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/export/reading_direction.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/fonts/system_font.h"
#include "pdf_engine/picture/encode.h"

namespace pdf_editor::exports {

namespace fonts = pdf::fonts;

namespace {

// The snippets below use these prefixes without declaring them, so the root element of a part made
// from them has to carry this text.
constexpr std::string_view spaces =
    "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
    "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\" "
    "xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\"";

// A shape tree has to begin with this. It takes id 1, so the picture on a slide has id 2 and the
// texts go on from 3.
constexpr std::string_view group =
    "<p:nvGrpSpPr><p:cNvPr id=\"1\" name=\"\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr>"
    "<a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"0\" cy=\"0\"/><a:chOff x=\"0\" y=\"0\"/>"
    "<a:chExt cx=\"0\" cy=\"0\"/></a:xfrm></p:grpSpPr>";

constexpr std::string_view core_type =
    "http://schemas.openxmlformats.org/package/2006/relationships/metadata/core-properties";

constexpr double emu = 12700;  // a point has as many of the format's units

// Rounds to whole units, so 1.5 points give 19050. Infinity and NaN become 0, as llround has no
// defined result for them.
int64_t units(double points) {
  return std::isfinite(points) ? std::llround(points * emu) : 0;
}
// For widths and heights: whatever is zero, negative or not finite becomes one unit.
int64_t extent(double points) {
  return std::max<int64_t>(1, units(points));
}

/// A part that belongs to another: what it is, and where.
struct Relation {
  // The type is either a whole address or just the last word of an office document relationship,
  // such as "slideLayout".
  std::string type, target;
};

// Ids come from the position in the list: the first is rId1, the second rId2. The XML that refers
// to them has these numbers written into it, so reordering a list at a caller breaks its
// references.
std::string relations(const std::vector<Relation>& all) {
  std::string xml =
      "<Relationships xmlns=\"http://schemas.openxmlformats.org/package/2006/relationships\">";
  for (size_t i = 0; i < all.size(); ++i) {
    const std::string type =
        all[i].type.starts_with("http")
            ? all[i].type
            : "http://schemas.openxmlformats.org/officeDocument/2006/relationships/" + all[i].type;
    xml += fmt::format("<Relationship Id=\"rId{}\" Type=\"{}\" Target=\"{}\"/>", i + 1, type,
                       all[i].target);
  }
  return xml + "</Relationships>";
}

// Default text style for the nine paragraph levels, 18 points in the minor font of the theme. The
// presentation and the three text styles of the master share it.
std::string text_levels() {
  std::string xml;
  for (int level = 1; level <= 9; ++level)
    xml += fmt::format(
        "<a:lvl{0}pPr marL=\"0\" algn=\"l\" defTabSz=\"914400\" rtl=\"0\" eaLnBrk=\"1\" "
        "latinLnBrk=\"0\" hangingPunct=\"1\"><a:defRPr sz=\"1800\" kern=\"1200\"><a:solidFill>"
        "<a:schemeClr val=\"tx1\"/></a:solidFill><a:latin typeface=\"+mn-lt\"/><a:ea "
        "typeface=\"+mn-ea\"/><a:cs typeface=\"+mn-cs\"/></a:defRPr></a:lvl{0}pPr>",
        level);
  return xml;
}

std::string theme() {
  // The format prescribes this order, with dk1 and lt1 before it, so the colors cannot be sorted
  // or regrouped.
  constexpr std::pair<const char*, const char*> colors[] = {
      {"dk2", "44546A"},     {"lt2", "E7E6E6"},     {"accent1", "4472C4"}, {"accent2", "ED7D31"},
      {"accent3", "A5A5A5"}, {"accent4", "FFC000"}, {"accent5", "5B9BD5"}, {"accent6", "70AD47"},
      {"hlink", "0563C1"},   {"folHlink", "954F72"}};
  std::string xml =
      "<a:theme xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" name=\"Office "
      "Theme\"><a:themeElements><a:clrScheme name=\"Office\"><a:dk1><a:sysClr val=\"windowText\" "
      "lastClr=\"000000\"/></a:dk1><a:lt1><a:sysClr val=\"window\" lastClr=\"FFFFFF\"/></a:lt1>";
  for (const auto& [name, color] : colors)
    xml += fmt::format("<a:{0}><a:srgbClr val=\"{1}\"/></a:{0}>", name, color);
  xml += "</a:clrScheme><a:fontScheme name=\"Office\">";
  for (const auto& [kind, font] : {std::pair("major", "Calibri Light"), {"minor", "Calibri"}})
    xml += fmt::format(
        "<a:{0}Font><a:latin typeface=\"{1}\"/><a:ea typeface=\"\"/><a:cs typeface=\"\"/>"
        "</a:{0}Font>",
        kind, font);
  // phClr stands for the color that a shape gives when it refers to the style.
  const std::string fill = "<a:solidFill><a:schemeClr val=\"phClr\"/></a:solidFill>";
  // The format wants at least three entries in each style list, hence the three fills here and the
  // three lines and effects below.
  const std::string fills = fill + fill + fill;
  xml += "</a:fontScheme><a:fmtScheme name=\"Office\"><a:fillStyleLst>" + fills +
         "</a:fillStyleLst><a:lnStyleLst>";
  // Half a point, one point and one and a half.
  for (const int width : {6350, 12700, 19050})
    xml += fmt::format(
        "<a:ln w=\"{}\" cap=\"flat\" cmpd=\"sng\" algn=\"ctr\">{}<a:prstDash val=\"solid\"/>"
        "<a:miter lim=\"800000\"/></a:ln>",
        width, fill);
  xml += "</a:lnStyleLst><a:effectStyleLst>";
  for (int i = 0; i < 3; ++i) xml += "<a:effectStyle><a:effectLst/></a:effectStyle>";
  return xml + "</a:effectStyleLst><a:bgFillStyleLst>" + fills +
         "</a:bgFillStyleLst></a:fmtScheme></a:themeElements><a:objectDefaults/>"
         "<a:extraClrSchemeLst/></a:theme>";
}

/// The fonts that office programs have under one of these names, with the same widths as ours.
OfficeFont common_font(fonts::GenericClass look) {
  // The look is kept beside the name, as fit() measures with the embedded font of that look.
  // Anything neither serif nor monospace becomes Arial.
  return {look == fonts::GenericClass::Serif       ? "Times New Roman"
          : look == fonts::GenericClass::Monospace ? "Courier New"
                                                   : "Arial",
          look};
}

/// Whether Windows, macOS or an office program brings this family, or this computer has it.
bool is_widespread(std::string_view name) {
  // These are beginnings of family keys, so "lucida" also covers a key such as "lucidaconsole". A
  // short entry therefore takes in every family that starts with it.
  constexpr std::string_view families[] = {
      "agency",   "algerian",   "american", "andale",   "aptos",       "arab",     "arial",
      "avenir",   "bahn",       "basker",   "batang",   "bell",        "berlin",   "bodoni",
      "bookanti", "bookman",    "brush",    "calibri",  "californian", "calisto",  "cambria",
      "candara",  "century",    "comicsan", "consolas", "constantia",  "cooper",   "copperplate",
      "corbel",   "david",      "dengxian", "didot",    "ebrima",      "fangsong", "franklin",
      "futura",   "gadugi",     "garamond", "geneva",   "georgia",     "gillsans", "goudy",
      "gulim",    "helvetican", "hoefler",  "impact",   "kaiti",       "leelawad", "lucida",
      "malgun",   "mangal",     "meiryo",   "menlo",    "microsoft",   "mingliu",  "miriam",
      "monaco",   "monotype",   "msgothic", "msmincho", "nirmala",     "optima",   "palatino",
      "papyrus",  "perpetua",   "pmingliu", "rockwell", "sakkal",      "segoe",    "simhei",
      "simsun",   "sitka",      "stencil",  "sylfaen",  "tahoma",      "trebuc",   "twcen",
      "verdana",  "yugothic",   "yumincho", "zapfino"};
  const std::string key = fonts::family_key(name);
  // The fonts of this computer are asked only if the list has no match, so for other names the
  // result can differ between computers.
  return std::ranges::any_of(families, [&](auto it) { return key.starts_with(it); }) ||
         fonts::SystemFont::named(name, fonts::classify_font_name(name));
}

/// Of the fonts without a name, as TeX draws them: whether their letters are as wide beside each
/// other as those of Times, or as those of Arial.
fonts::GenericClass look_of_nameless(const PageContent& page) {
  // The first letter found for each of a to z stands for all of its kind on the page, whichever
  // nameless font it has.
  std::map<char32_t, const Letter*> letters;
  for (const TextLine& line : page.lines)
    for (const Letter& letter : line.letters)
      if (page.fonts[letter.font].name.empty() && letter.code >= 'a' && letter.code <= 'z')
        letters.try_emplace(letter.code, &letter);
  // What remains of the squared differences once the other widths are scaled to match best. Own
  // widths 1 and 2 against 2 and 4 give own = 5, both = 10 and others = 20, so 5 - 100 / 20 = 0:
  // the proportions are the same, though the sizes are not. Smaller means more alike.
  const auto difference = [&](fonts::GenericClass look) {
    const auto font = fonts::AppearanceFont::embedded({.generic = look});
    double own = 0, both = 0, others = 0;
    for (const auto& [code, letter] : letters) {
      // Divided by the size, so that letters taken from texts of different sizes can be compared.
      const double width = letter->width / letter->size;
      const double other = font.text_width(std::string(1, static_cast<char>(code)), 1);
      own += width * width, both += width * other, others += other * other;
    }
    return own - both * both / others;  // with both as large as each other
  };
  constexpr size_t fewest = 8;
  // With fewer than eight different letters nothing is measured, and the result is Sans.
  const bool is_like_times = letters.size() >= fewest && difference(fonts::GenericClass::Serif) <
                                                             difference(fonts::GenericClass::Sans);
  return is_like_times ? fonts::GenericClass::Serif : fonts::GenericClass::Sans;
}

/// Or Japanese and Korean ones.
bool has_chinese_letters(const PageContent& page, uint16_t font) {
  return std::ranges::any_of(page.lines, [&](const TextLine& line) {
    return std::ranges::any_of(line.letters, [&](const Letter& it) {
      // From the CJK radicals up to the compatibility ideographs, with kana and Hangul between
      // them. The end, 0xfb00, is where Latin ligatures such as "ff" begin, which must not count.
      return it.font == font && it.code >= 0x2e80 && it.code < 0xfb00;
    });
  });
}

// Picks the font to name in the slide. The order of the tests matters: names with a known equal in
// width come first, then fonts that readers are unlikely to have, which are replaced by their
// general look, and only what is left keeps its own family name.
OfficeFont find_font(const PageFont& font) {
  std::string_view name = font.name;
  // Fonts embedded in part have a tag of six letters and a plus before the name:
  // "ABCDEF+Calibri-Bold" becomes "Calibri-Bold".
  if (name.size() > 7 && name[6] == '+') name.remove_prefix(7);
  const std::string_view whole = name;
  // Cuts off the style, so "Calibri-Bold" becomes "Calibri". The uncut name is kept for
  // is_widespread(), which classifies by it.
  name = name.substr(0, name.find_first_of(",-~"));
  const std::string lower = foundation::lower_case(name);
  const auto begins = [&](auto... starts) { return (lower.starts_with(starts) || ...); };
  // The test for an empty name has to come first, as lower.back() further down needs at least one
  // character. Helvetica Neue is left to the later tests.
  if (lower.empty() || (lower.contains("helvetica") && !lower.contains("neue")) ||
      fonts::family_key(name) == "arial" || begins("symbol", "zapf"))
    return common_font(fonts::GenericClass::Sans);
  // Liberation has the widths of these, and only Linux has it.
  if (begins("times", "liberationserif")) return common_font(fonts::GenericClass::Serif);
  if (begins("courier", "liberationmono")) return common_font(fonts::GenericClass::Monospace);
  if (begins("liberationsans") && !lower.contains("narrow"))
    return common_font(fonts::GenericClass::Sans);
  // Fonts of TeX have their size in the name. In place of one that nobody has, office programs take
  // any: the text would run into its neighbours.
  if (begins("nimbus", "lm", "texgyre") || (lower.back() >= '0' && lower.back() <= '9') ||
      !is_widespread(whole)) {
    // Some printer drivers have neither names nor true flags for their fonts.
    const bool has_flags = !begins("cidfont+");
    // A name like "CIDFont+F1" still has its prefix here: its plus is the eighth character, so it
    // was not taken for a tag above. Its flags are replaced by 0, and the look comes from the name
    // alone.
    auto look =
        fonts::generic_look({.base_name = std::string(name), .flags = has_flags ? font.flags : 0})
            .generic;
    // For these beginnings the name outweighs what the flags led to.
    if (begins("nimbusrom", "cmmi", "cmsy", "cmex")) look = fonts::GenericClass::Serif;
    if (begins("nimbusmon", "lmmono")) look = fonts::GenericClass::Monospace;
    return common_font(look);
  }
  // "CenturyGothic" is known as "Century Gothic", "GillSansMT" as "Gill Sans MT".
  const bool by_monotype = name.ends_with("MT") && !name.ends_with("PSMT");
  // No common look is given, which tells fit() that the widths of this font cannot be measured.
  return {fonts::display_family_name(name) + (by_monotype ? " MT" : ""), std::nullopt};
}

/// Neighbours on a line that look the same.
struct TextItem {
  // Points into the lines of the page, so an item must not outlive its PageContent. The font,
  // size, color and base of this letter hold for the whole item.
  const Letter* first;
  float left, right;
  std::string text;
  bool leftwards;
};

// Splits the lines into runs that can each be one text box. A run ends where the look or the base
// line changes, where a wide gap follows, or at the end of the line.
std::vector<TextItem> items_of(const PageContent& page) {
  std::vector<TextItem> items;
  for (const TextLine& line : page.lines) {
    // Turns are in quarters. Only lines that are upright once the page is turned go on: 3 on a
    // page with 1 does, 0 on a page with 1 does not.
    if ((line.turn + page.turn) % 4 != 0) continue;
    // Keeps the first letter of a line from joining the last item of the line before.
    const size_t before = items.size();
    const bool leftwards = runs_leftwards(line);
    for (const Letter& letter : line.letters) {
      if (letter.hidden || letter.stays_drawn || letter.size <= least_size) continue;
      const Letter* first = items.size() > before ? items.back().first : nullptr;
      // The base may differ by less than a tenth of the size. The larger of the two distances is
      // the gap on whichever side the letter lies, so this works in both directions; letters that
      // overlap give a negative one and join. At size 10, after a right edge of 50, a letter at 58
      // joins and one at 60 starts a new item.
      const bool goes_on = first && first->font == letter.font && first->size == letter.size &&
                           first->bold == letter.bold && first->italic == letter.italic &&
                           first->color == letter.color && first->opacity == letter.opacity &&
                           std::abs(first->base - letter.base) < 0.1f * letter.size &&
                           std::max(letter.x - items.back().right,
                                    items.back().left - letter.right()) < 0.9f * letter.size;
      if (!goes_on) {
        // Blanks can continue an item but not start one, so a box begins at a visible letter.
        if (letter.is_blank()) continue;
        items.push_back({&letter, letter.x, letter.right(), {}, leftwards});
      }
      TextItem& item = items.back();
      add_character(item.text, letter.code);
      item.left = std::min(item.left, letter.x), item.right = std::max(item.right, letter.right());
    }
  }
  return items;
}

/// How a page lies on its slide.
struct Place {
  // A point p of the page lies at p * scale + (x, y) on the slide, still in points; units() comes
  // last.
  double scale, x, y;
};

/// What makes a text as wide in another font as it is on the page.
struct Fit {
  double size;       ///< of the font, in points
  double apart = 0;  ///< between the letters
};

// Compares the width on the page with the width in the substitute font. A small difference goes
// into the spacing, a text that is much too wide also gets smaller letters, and where neither is
// reasonable the size stays as it is, without spacing.
Fit fit(const TextItem& item, const OfficeFont& office) {
  const Letter& letter = *item.first;
  const double size = letter.size;
  if (!office.common) return {size};  // its widths are unknown here
  const auto font = fonts::AppearanceFont::embedded(
      {.bold = letter.bold, .italic = letter.italic, .generic = *office.common});
  // The embedded font stands in for the office one when measuring, so a text it cannot show has no
  // width to compare.
  if (!font.can_show(item.text)) return {size};
  constexpr double widest = 0.15, narrowest = 0.05, smallest = 0.6;
  const auto count = static_cast<double>(engine::to_utf16(item.text).size());
  const double width = item.right - item.left, own = font.text_width(item.text, letter.size);
  // Size 10, 20 letters, 110 wide on the page and 100 in the font: 0.5 between the letters. That
  // lies between -0.5 and 1.5, so the size stays 10 and the spacing takes it all.
  const double apart = (width - own) / count;
  if (apart > widest * size) return {size};
  if (apart > -narrowest * size) return {size, apart};
  // In place of a narrow font, smaller letters are easier to read than crowded ones.
  const double part = width / (own - narrowest * size * count);
  // In that example, a text less than 54 wide would need a part below 0.6 and so keeps size 10.
  return part < smallest ? Fit{size} : Fit{part * size, -narrowest * part * size};
}

// Writes one item as a box with a single run of text. A box for text that runs leftwards keeps its
// right edge and has its spare room on the left; otherwise the left edge is the fixed one.
std::string text_box(const TextItem& item, const OfficeFont& office, int id, const Place& place) {
  const Letter& letter = *item.first;
  const auto [size, spacing] = fit(item, office);
  const double s = place.scale, width = item.right - item.left;
  // Office programs leave some room behind the text.
  const double box = width * 1.15 + size, left = item.leftwards ? item.right - box : item.left;
  const std::string font = escaped(office.family);
  // In hundredths of a point on the slide, so -0.4 at scale 1 gives -40. If it rounds to 0, the
  // attribute is left out.
  const auto apart = std::llround(100 * s * spacing);
  const std::string color = fmt::format("{:06X}", letter.color);
  // Alpha counts in thousandths of a percent: an opacity of 0.5 gives 50000.
  const std::string ink =
      letter.opacity < 1 ? fmt::format("<a:srgbClr val=\"{}\"><a:alpha val=\"{}\"/></a:srgbClr>",
                                       color, std::lround(100000 * letter.opacity))
                         : fmt::format("<a:srgbClr val=\"{}\"/>", color);
  // The box has neither margins nor wrapping nor fitting, so position and size come from here
  // alone. Its top is 0.93 of the font size above the base line: base 100 and size 10 give 90.7.
  // Font sizes are in hundredths of a point, held to the 1 to 4000 points that the format allows.
  return fmt::format(
      "<p:sp><p:nvSpPr><p:cNvPr id=\"{0}\" name=\"Text {0}\"/><p:cNvSpPr txBox=\"1\"/><p:nvPr/>"
      "</p:nvSpPr><p:spPr><a:xfrm><a:off x=\"{1}\" y=\"{2}\"/><a:ext cx=\"{3}\" cy=\"{4}\"/>"
      "</a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom><a:noFill/></p:spPr><p:txBody>"
      "<a:bodyPr wrap=\"none\" lIns=\"0\" tIns=\"0\" rIns=\"0\" bIns=\"0\" rtlCol=\"0\" "
      "anchor=\"t\"><a:noAutofit/></a:bodyPr><a:lstStyle/><a:p>{12}<a:r><a:rPr lang=\"en-US\" "
      "sz=\"{5}\" b=\"{6:d}\" i=\"{7:d}\"{11} dirty=\"0\"><a:solidFill>{8}"
      "</a:solidFill><a:latin typeface=\"{9}\"/><a:cs typeface=\"{9}\"/></a:rPr><a:t>{10}</a:t>"
      "</a:r></a:p></p:txBody></p:sp>",
      id, units(left * s + place.x), units((letter.base - 0.93 * size) * s + place.y),
      extent(box * s), extent(1.25 * s * size),
      std::clamp<int64_t>(std::llround(s * size * 100), 100, 400000), letter.bold, letter.italic,
      ink, font, escaped(item.text), apart ? fmt::format(" spc=\"{}\"", apart) : std::string(),
      item.leftwards ? "<a:pPr algn=\"r\" rtl=\"1\"/>" : "");
}

}  // namespace

// An error returned here may come from a page added earlier, as pictures are encoded only when the
// batch is full. Up to three pages wait for finish().
Result<void, std::string> SlideWriter::add(DrawnPage page) {
  constexpr size_t at_a_time = 4;  // pictures are large
  drawn_.push_back(std::move(page));
  if (drawn_.size() == at_a_time) TRY(pack_drawn());
  return {};
}

// Does nothing if no pages wait, as when finish() follows a full batch.
Result<void, std::string> SlideWriter::pack_drawn() {
  // Each page has a slot of its own, so the workers need no lock.
  std::vector<Result<std::string, std::string>> packed(drawn_.size());
  for_each_parallel(drawn_.size(), [&](size_t i) {
    const auto& [pixels, width, height] = drawn_[i].picture;
    packed[i] = picture::encode_png({pixels, width, height});
  });
  // Runs on one thread and in page order, since add_slide() counts slides and changes the package
  // and the maps. An error leaves the batch in place with its earlier slides already added, so the
  // writer must not be used after one.
  for (size_t i = 0; i < packed.size(); ++i)
    add_slide(drawn_[i].content, TRY(std::move(packed[i])));
  drawn_.clear();
  return {};
}

void SlideWriter::add_slide(const PageContent& content, std::string png) {
  // After an odd number of quarter turns, width and height change places.
  const bool turned = content.turn % 2;
  // At least one point each, as both are divisors below.
  const double width = std::max(1.f, turned ? content.height : content.width);
  const double height = std::max(1.f, turned ? content.width : content.height);
  if (count_ == 0) {
    // All slides are as large as the first page, between one inch and 56.
    constexpr double least = 72, most = 4032;
    // First enlarges until both sides reach the least size, then shrinks until neither exceeds the
    // most. A page of 36 by 100 becomes 72 by 200. For one of 10 by 1000 the upper limit wins: 72
    // by 7200, then times 0.56, which is about 40 by 4032.
    const double up = std::max({1., least / width, least / height});
    const double down = std::min({1., most / (up * width), most / (up * height)});
    width_ = width * up * down, height_ = height * up * down;
  }
  // Slides count from 1, and the number goes into the names of their parts. It may rise only after
  // the test for the first page.
  ++count_;
  // The smaller ratio lets the whole page fit, and the space left over is split evenly. A page of
  // 600 by 800 on a slide of 960 by 540 gets the scale 0.675, so it is 405 wide with x = 277.5 and
  // y = 0.
  Place place{std::min(width_ / width, height_ / height), 0, 0};
  place.x = (width_ - width * place.scale) / 2, place.y = (height_ - height * place.scale) / 2;

  // The picture comes before the texts in the tree, which puts it behind them.
  std::string xml = fmt::format(
      "<p:sld {}><p:cSld><p:spTree>{}<p:pic><p:nvPicPr><p:cNvPr id=\"2\" name=\"Page {}\"/>"
      "<p:cNvPicPr><a:picLocks noChangeAspect=\"1\"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>"
      "<p:blipFill><a:blip r:embed=\"rId2\"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>"
      "<p:spPr><a:xfrm><a:off x=\"{}\" y=\"{}\"/><a:ext cx=\"{}\" cy=\"{}\"/></a:xfrm>"
      "<a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></p:spPr></p:pic>",
      spaces, group, count_, units(place.x), units(place.y), extent(width * place.scale),
      extent(height * place.scale));
  if (text_ == DrawText::OnlyTurned) {
    int id = 3;
    for (const TextItem& item : items_of(content))
      xml += text_box(item, office_font(content, *item.first), id++, place);
  }
  xml += "</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr></p:sld>";

  // Many pages show the same behind their text, or nothing.
  const auto [known, is_new] = pictures_.try_emplace(foundation::sha256(png), count_);
  // The map holds the number of the first slide that had the picture. If slides 1 and 3 look the
  // same, both refer to image1.png, and there is no image3.png.
  const std::string image = fmt::format("media/image{}.png", known->second);
  if (is_new) package_.add_picture("ppt/" + image, std::move(png));
  package_.add_xml(fmt::format("ppt/slides/slide{}.xml", count_), xml);
  // The picture has to stay second, as the slide refers to it as rId2.
  package_.add_xml(
      fmt::format("ppt/slides/_rels/slide{}.xml.rels", count_),
      relations({{"slideLayout", "../slideLayouts/slideLayout1.xml"}, {"image", "../" + image}}));
}

// Decides once for each font name and keeps the answer for the whole document. Fonts without a
// name share one entry, so the first page that needs it decides for the later ones too.
const OfficeFont& SlideWriter::office_font(const PageContent& page, const Letter& letter) {
  // A copy, as its flags may be changed below.
  PageFont font = page.fonts[letter.font];
  const auto [known, is_new] = fonts_.try_emplace(font.name);
  if (!is_new) return known->second;
  // Chinese characters are all as wide as each other, which makes no typewriter's font.
  constexpr int fixed_pitch = 1;
  if (has_chinese_letters(page, letter.font)) font.flags &= ~fixed_pitch;
  known->second = font.name.empty() ? common_font(look_of_nameless(page)) : find_font(font);
  return known->second;
}

Result<std::string, std::string> SlideWriter::finish(std::string_view title) {
  // Has to come before add_frame(), which lists as many slides as have been counted by then.
  TRY(pack_drawn());
  add_frame(title);
  return package_.pack();
}

// Writes the parts around the slides: content types, relations, presentation, master, layout,
// theme and properties. Slides are listed by number, so their parts have to be in the package
// under the same names.
void SlideWriter::add_frame(std::string_view title) {
  // The defaults go by extension. Parts that end in .xml but have a more precise type need an
  // entry of their own, which the lambda below adds.
  std::string types =
      "<Types xmlns=\"http://schemas.openxmlformats.org/package/2006/content-types\"><Default "
      "Extension=\"rels\" "
      "ContentType=\"application/vnd.openxmlformats-package.relationships+xml\"/>"
      "<Default Extension=\"xml\" ContentType=\"application/xml\"/><Default Extension=\"png\" "
      "ContentType=\"image/png\"/>";
  const auto type = [&](std::string_view part, std::string_view content) {
    types += fmt::format("<Override PartName=\"/{}\" ContentType=\"application/vnd.{}+xml\"/>",
                         part, content);
  };
  const std::string office = "openxmlformats-officedocument.", show = office + "presentationml.";
  type("ppt/presentation.xml", show + "presentation.main");
  type("ppt/slideMasters/slideMaster1.xml", show + "slideMaster");
  type("ppt/slideLayouts/slideLayout1.xml", show + "slideLayout");
  std::string slides;
  // The master comes first and is rId1, so slide i is rId(i + 1). The list has to keep step with
  // the ids written in the loop.
  std::vector<Relation> parts{{"slideMaster", "slideMasters/slideMaster1.xml"}};
  for (int i = 1; i <= count_; ++i) {
    type(fmt::format("ppt/slides/slide{}.xml", i), show + "slide");
    // Slide ids may not be below 256, so the first slide has id 256 and refers to rId2.
    slides += fmt::format("<p:sldId id=\"{}\" r:id=\"rId{}\"/>", 255 + i, i + 1);
    parts.push_back({"slide", fmt::format("slides/slide{}.xml", i)});
  }
  type("ppt/theme/theme1.xml", office + "theme");
  type("ppt/presProps.xml", show + "presProps");
  type("ppt/viewProps.xml", show + "viewProps");
  type("ppt/tableStyles.xml", show + "tableStyles");
  type("docProps/core.xml", "openxmlformats-package.core-properties");
  type("docProps/app.xml", office + "extended-properties");
  package_.add_xml("[Content_Types].xml", types + "</Types>");
  package_.add_xml("_rels/.rels", relations({{"officeDocument", "ppt/presentation.xml"},
                                             {std::string(core_type), "docProps/core.xml"},
                                             {"extended-properties", "docProps/app.xml"}}));

  const std::string levels = text_levels();
  // Ids of masters and layouts start at 2147483648 and share one range, so the layout in the
  // master below has the next number.
  package_.add_xml(
      "ppt/presentation.xml",
      fmt::format("<p:presentation {} saveSubsetFonts=\"1\"><p:sldMasterIdLst><p:sldMasterId "
                  "id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst>{}"
                  "</p:sldIdLst><p:sldSz cx=\"{}\" cy=\"{}\"/><p:notesSz cx=\"6858000\" "
                  "cy=\"9144000\"/><p:defaultTextStyle>{}</p:defaultTextStyle></p:presentation>",
                  spaces, slides, units(width_), units(height_), levels));
  // Added after the slides, so that these keep their numbers. The presentation does not mention
  // these ids; programs find the parts by type.
  parts.insert(parts.end(), {{"presProps", "presProps.xml"},
                             {"viewProps", "viewProps.xml"},
                             {"theme", "theme/theme1.xml"},
                             {"tableStyles", "tableStyles.xml"}});
  package_.add_xml("ppt/_rels/presentation.xml.rels", relations(parts));
  // The color map ties names to the theme: tx1, which the text levels use, is dk1 there, and bg1
  // is lt1. Background 1001 is the first of the theme's background fills.
  package_.add_xml(
      "ppt/slideMasters/slideMaster1.xml",
      fmt::format(
          "<p:sldMaster {0}><p:cSld><p:bg><p:bgRef idx=\"1001\"><a:schemeClr val=\"bg1\"/>"
          "</p:bgRef></p:bg><p:spTree>{1}</p:spTree></p:cSld><p:clrMap bg1=\"lt1\" tx1=\"dk1\" "
          "bg2=\"lt2\" tx2=\"dk2\" accent1=\"accent1\" accent2=\"accent2\" accent3=\"accent3\" "
          "accent4=\"accent4\" accent5=\"accent5\" accent6=\"accent6\" hlink=\"hlink\" "
          "folHlink=\"folHlink\"/><p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" "
          "r:id=\"rId1\"/></p:sldLayoutIdLst><p:txStyles><p:titleStyle>{2}</p:titleStyle>"
          "<p:bodyStyle>{2}</p:bodyStyle><p:otherStyle>{2}</p:otherStyle></p:txStyles>"
          "</p:sldMaster>",
          spaces, group, levels));
  // The layout has to be first, as the master refers to it as rId1.
  package_.add_xml("ppt/slideMasters/_rels/slideMaster1.xml.rels",
                   relations({{"slideLayout", "../slideLayouts/slideLayout1.xml"},
                              {"theme", "../theme/theme1.xml"}}));
  // The layout has no placeholders, so a slide shows nothing but its own picture and texts.
  package_.add_xml(
      "ppt/slideLayouts/slideLayout1.xml",
      fmt::format("<p:sldLayout {} type=\"blank\" preserve=\"1\"><p:cSld name=\"Blank\"><p:spTree>"
                  "{}</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>"
                  "</p:sldLayout>",
                  spaces, group));
  package_.add_xml("ppt/slideLayouts/_rels/slideLayout1.xml.rels",
                   relations({{"slideMaster", "../slideMasters/slideMaster1.xml"}}));
  package_.add_xml("ppt/theme/theme1.xml", theme());
  package_.add_xml("ppt/presProps.xml", fmt::format("<p:presentationPr {}/>", spaces));
  package_.add_xml("ppt/viewProps.xml",
                   fmt::format("<p:viewPr {}><p:normalViewPr><p:restoredLeft sz=\"15620\"/>"
                               "<p:restoredTop sz=\"94660\"/></p:normalViewPr><p:gridSpacing "
                               "cx=\"76200\" cy=\"76200\"/></p:viewPr>",
                               spaces));
  package_.add_xml("ppt/tableStyles.xml",
                   "<a:tblStyleLst xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/"
                   "main\" def=\"{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}\"/>");
  package_.add_xml("docProps/core.xml", core_properties(title));
  package_.add_xml("docProps/app.xml",
                   fmt::format("<Properties xmlns=\"http://schemas.openxmlformats.org/"
                               "officeDocument/2006/extended-properties\"><Slides>{}</Slides>"
                               "<PresentationFormat>Custom</PresentationFormat></Properties>",
                               count_));
}

}  // namespace pdf_editor::exports
