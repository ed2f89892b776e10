#include "pdf_engine/fonts/compact_font.h"

#include <algorithm>
#include <array>

#include "foundation/read_number.h"
#include "pdf_engine/fonts/true_type.h"

namespace pdf_editor::pdf::fonts {
namespace {

using true_type::read16;

constexpr std::string_view standard_names =
    ".notdef space exclam quotedbl numbersign dollar percent ampersand quoteright parenleft "
    "parenright asterisk plus comma hyphen period slash zero one two three four five six seven "
    "eight nine colon semicolon less equal greater question at A B C D E F G H I J K L M N O P Q "
    "R S T U V W X Y Z bracketleft backslash bracketright asciicircum underscore quoteleft a b c "
    "d e f g h i j k l m n o p q r s t u v w x y z braceleft bar braceright asciitilde exclamdown "
    "cent sterling fraction yen florin section currency quotesingle quotedblleft guillemotleft "
    "guilsinglleft guilsinglright fi fl endash dagger daggerdbl periodcentered paragraph bullet "
    "quotesinglbase quotedblbase quotedblright guillemotright ellipsis perthousand questiondown "
    "grave acute circumflex tilde macron breve dotaccent dieresis ring cedilla hungarumlaut "
    "ogonek caron emdash AE ordfeminine Lslash Oslash OE ordmasculine ae dotlessi lslash oslash "
    "oe germandbls onesuperior logicalnot mu trademark Eth onehalf plusminus Thorn onequarter "
    "divide brokenbar degree thorn threequarters twosuperior registered minus eth multiply "
    "threesuperior copyright Aacute Acircumflex Adieresis Agrave Aring Atilde Ccedilla Eacute "
    "Ecircumflex Edieresis Egrave Iacute Icircumflex Idieresis Igrave Ntilde Oacute Ocircumflex "
    "Odieresis Ograve Otilde Scaron Uacute Ucircumflex Udieresis Ugrave Yacute Ydieresis Zcaron "
    "aacute acircumflex adieresis agrave aring atilde ccedilla eacute ecircumflex edieresis "
    "egrave iacute icircumflex idieresis igrave ntilde oacute ocircumflex odieresis ograve otilde "
    "scaron uacute ucircumflex udieresis ugrave yacute ydieresis zcaron exclamsmall "
    "Hungarumlautsmall dollaroldstyle dollarsuperior ampersandsmall Acutesmall parenleftsuperior "
    "parenrightsuperior twodotenleader onedotenleader zerooldstyle oneoldstyle twooldstyle "
    "threeoldstyle fouroldstyle fiveoldstyle sixoldstyle sevenoldstyle eightoldstyle nineoldstyle "
    "commasuperior threequartersemdash periodsuperior questionsmall asuperior bsuperior "
    "centsuperior dsuperior esuperior isuperior lsuperior msuperior nsuperior osuperior rsuperior "
    "ssuperior tsuperior ff ffi ffl parenleftinferior parenrightinferior Circumflexsmall "
    "hyphensuperior Gravesmall Asmall Bsmall Csmall Dsmall Esmall Fsmall Gsmall Hsmall Ismall "
    "Jsmall Ksmall Lsmall Msmall Nsmall Osmall Psmall Qsmall Rsmall Ssmall Tsmall Usmall Vsmall "
    "Wsmall Xsmall Ysmall Zsmall colonmonetary onefitted rupiah Tildesmall exclamdownsmall "
    "centoldstyle Lslashsmall Scaronsmall Zcaronsmall Dieresissmall Brevesmall Caronsmall "
    "Dotaccentsmall Macronsmall figuredash hypheninferior Ogoneksmall Ringsmall Cedillasmall "
    "questiondownsmall oneeighth threeeighths fiveeighths seveneighths onethird twothirds "
    "zerosuperior foursuperior fivesuperior sixsuperior sevensuperior eightsuperior ninesuperior "
    "zeroinferior oneinferior twoinferior threeinferior fourinferior fiveinferior sixinferior "
    "seveninferior eightinferior nineinferior centinferior dollarinferior periodinferior "
    "commainferior Agravesmall Aacutesmall Acircumflexsmall Atildesmall Adieresissmall Aringsmall "
    "AEsmall Ccedillasmall Egravesmall Eacutesmall Ecircumflexsmall Edieresissmall Igravesmall "
    "Iacutesmall Icircumflexsmall Idieresissmall Ethsmall Ntildesmall Ogravesmall Oacutesmall "
    "Ocircumflexsmall Otildesmall Odieresissmall OEsmall Oslashsmall Ugravesmall Uacutesmall "
    "Ucircumflexsmall Udieresissmall Yacutesmall Thornsmall Ydieresissmall 001.000 001.001 "
    "001.002 001.003 Black Bold Book Light Medium Regular Roman Semibold ";

uint32_t read_number(std::string_view bytes, size_t at, size_t length) {
  uint32_t value = 0;
  for (size_t i = 0; i < length; ++i)
    value = value << 8 | (at + i < bytes.size() ? static_cast<uint8_t>(bytes[at + i]) : 0);
  return value;
}

/// A list of byte strings; `at` moves behind it.
std::vector<std::string_view> read_list(std::string_view font, size_t& at) {
  std::vector<std::string_view> items;
  size_t count = read16(font, at), width = read_number(font, at + 2, 1);
  if (count == 0 || width < 1 || width > 4) return at += 2, items;
  size_t offsets = at + 3, data = offsets + (count + 1) * width - 1;
  if (data >= font.size()) return at = font.size(), items;
  uint64_t start = read_number(font, offsets, width);
  for (size_t i = 1; i <= count; ++i) {
    uint64_t end = read_number(font, offsets + i * width, width);
    if (end < start || data + end > font.size()) return at = font.size(), items;
    items.push_back(font.substr(data + start, end - start));
    start = end;
  }
  at = data + start;
  return items;
}

/// A number in half bytes: digits, a point, exponents and a minus.
double read_real(std::string_view bytes, size_t& at) {
  constexpr std::array<std::string_view, 16> signs = {"0", "1", "2", "3", "4",  "5", "6", "7",
                                                      "8", "9", ".", "e", "e-", "",  "-", ""};
  constexpr uint8_t end = 15;
  std::string text;
  for (bool is_done = false; !is_done && at < bytes.size(); ++at)
    for (const int half : {4, 0}) {
      const auto sign = static_cast<uint8_t>(static_cast<uint8_t>(bytes[at]) >> half & 15);
      is_done |= sign == end;
      if (!is_done) text += signs[sign];
    }
  return foundation::read_number<double>(text).value_or(0);
}

/// Calls `take` with each operator, of those with two bytes 1200 and the second, with its operands
/// and where it ends.
template <class Take>
void read_operators(std::string_view bytes, Take take) {
  std::vector<double> operands;
  for (size_t at = 0; at < bytes.size();) {
    auto first = static_cast<uint8_t>(bytes[at++]);
    int64_t value = 0;
    if (first <= 21) {
      uint32_t operation = first;
      if (first == 12) operation = 1200 + read_number(bytes, at++, 1);
      take(operation, operands, at);
      operands.clear();
      continue;
    }
    if (first == 28) {
      value = static_cast<int16_t>(read16(bytes, at)), at += 2;
    } else if (first == 29) {
      value = static_cast<int32_t>(read_number(bytes, at, 4)), at += 4;
    } else if (first == 30) {
      operands.push_back(read_real(bytes, at));
      continue;
    } else if (first >= 32 && first <= 246) {
      value = first - 139;
    } else if (first >= 247 && first <= 250) {
      value = (first - 247) * 256 + static_cast<int64_t>(read_number(bytes, at++, 1)) + 108;
    } else if (first >= 251 && first <= 254) {
      value = -(first - 251) * 256 - static_cast<int64_t>(read_number(bytes, at++, 1)) - 108;
    }
    operands.push_back(static_cast<double>(value));
  }
}

/// The first operand of each operator, as a whole number.
std::map<uint32_t, int64_t> read_dictionary(std::string_view bytes) {
  constexpr double largest = 0xffffffff;
  std::map<uint32_t, int64_t> entries;
  read_operators(bytes, [&](uint32_t operation, const std::vector<double>& operands, size_t) {
    const double first = operands.empty() ? 0 : operands[0];
    entries[operation] = static_cast<int64_t>(std::clamp(first, -largest, largest));
  });
  return entries;
}

/// From its outlines to a size of 1, if the dictionary says it.
std::vector<double> matrix_in(std::string_view dictionary) {
  constexpr uint32_t matrix = 1207;
  constexpr size_t size = 6;
  std::vector<double> found;
  read_operators(dictionary, [&](uint32_t operation, const std::vector<double>& operands, size_t) {
    if (operation == matrix) found = operands, found.resize(size);
  });
  return found;
}

}  // namespace

const std::vector<std::string_view>& standard_strings() {
  static const auto strings = [] {
    std::vector<std::string_view> strings;
    for (std::string_view rest = standard_names; !rest.empty();) {
      size_t end = rest.find(' ');
      strings.push_back(rest.substr(0, end));
      rest.remove_prefix(end + 1);
    }
    return strings;
  }();
  return strings;
}

std::optional<FontProgram> read_compact_font(std::string_view font) {
  enum Operator { Charset = 15, Encoding = 16, CharStrings = 17, Collection = 1230, Parts = 1236 };
  size_t at = read_number(font, 2, 1);
  if (font.size() < 8 || font[0] != 1) return std::nullopt;
  read_list(font, at);  // names
  auto dictionaries = read_list(font, at);
  auto strings = read_list(font, at);
  if (dictionaries.empty()) return std::nullopt;
  auto top = read_dictionary(dictionaries[0]);
  at = static_cast<size_t>(top[CharStrings]);
  size_t count = at < font.size() ? read_list(font, at).size() : 0;
  if (count == 0) return std::nullopt;

  auto name = [&](uint32_t number) -> std::string_view {
    const auto& standard = standard_strings();
    if (number < standard.size()) return standard[number];
    number -= static_cast<uint32_t>(standard.size());
    return number < strings.size() ? strings[number] : std::string_view();
  };
  // What each glyph is called, or numbered: a list, or runs of neighbours.
  std::vector<uint32_t> charset{0};
  auto offset = static_cast<size_t>(top[Charset]);
  if (offset <= 2) {
    for (uint32_t i = 1; i < count; ++i) charset.push_back(i);
  } else {
    uint32_t format = read_number(font, offset++, 1);
    while (charset.size() < count && offset < font.size()) {
      uint32_t first = read16(font, offset), more = 0;
      offset += 2;
      if (format > 0) more = read_number(font, offset, format), offset += format;
      for (uint32_t i = 0; i <= more && charset.size() < count; ++i) charset.push_back(first + i);
    }
  }

  FontProgram program;
  at = static_cast<size_t>(top[Parts]);
  std::vector<double> of_parts;
  if (const auto parts =
          at > 0 && at < font.size() ? read_list(font, at) : std::vector<std::string_view>();
      !parts.empty())
    of_parts = matrix_in(parts[0]);
  const std::vector<double> of_all = matrix_in(dictionaries[0]);
  const double unit = of_all.empty() ? of_parts.empty() ? program.unit : 1 : of_all[0];
  if (const double all = unit * (of_parts.empty() ? 1 : of_parts[0]); all > 0) program.unit = all;
  for (const auto& matrix : {of_all, of_parts})
    if (!matrix.empty() && matrix[0] > 0 && matrix[3] > 0) {
      program.height *= std::clamp(matrix[3] / matrix[0], 0.5, 2.);
      program.slant += std::clamp(matrix[2] / matrix[3], -1., 1.);
    }
  if (top.contains(Collection)) {
    program.glyphs = FontProgram::Glyphs::Numbered;
    program.numbers.insert(charset.begin(), charset.end());
    return program;
  }
  for (uint32_t number : charset) program.names.emplace(name(number));
  for (uint32_t glyph = 0; glyph < charset.size(); ++glyph) {
    program.names_of.emplace(glyph, name(charset[glyph]));
    program.numbers.insert(glyph);
  }
  offset = static_cast<size_t>(top[Encoding]);
  if (offset <= 1) return program;
  uint32_t format = read_number(font, offset++, 1), entries = read_number(font, offset++, 1);
  uint32_t glyph = 1;
  auto encode = [&](uint32_t code) {
    if (glyph < charset.size() && code < 256)
      program.encoding[static_cast<uint8_t>(code)] = name(charset[glyph]);
    ++glyph;
  };
  for (uint32_t i = 0; i < entries; ++i) {
    uint32_t code = read_number(font, offset++, 1);
    uint32_t more = (format & 0x7f) == 1 ? read_number(font, offset++, 1) : 0;
    for (uint32_t k = 0; k <= more; ++k) encode(code + k);
  }
  if (format & 0x80)
    for (uint32_t i = read_number(font, offset++, 1); i > 0; --i, offset += 3)
      program.encoding[static_cast<uint8_t>(read_number(font, offset, 1))] =
          name(read16(font, offset + 1));
  return program;
}

std::optional<std::string> keep_glyphs(std::string_view font, const std::set<uint32_t>& glyphs) {
  constexpr uint32_t char_strings = 17;
  size_t at = read_number(font, 2, 1);
  if (font.size() < 8 || font[0] != 1) return std::nullopt;
  read_list(font, at);  // names
  const auto dictionaries = read_list(font, at);
  if (dictionaries.empty()) return std::nullopt;
  const auto start = static_cast<size_t>(read_dictionary(dictionaries[0])[char_strings]);
  size_t end = start;
  const auto programs =
      start < font.size() ? read_list(font, end) : std::vector<std::string_view>();
  if (programs.empty() || programs.size() != read16(font, start) ||
      read_number(font, start + 3, read_number(font, start + 2, 1)) != 1)
    return std::nullopt;

  // The list stays where it is and becomes shorter: all places behind it stay right.
  constexpr char finish = 14;
  const size_t width = read_number(font, start + 2, 1);
  std::string result(font), data;
  const auto write_offset = [&](size_t i) {
    for (size_t byte = 0; byte < width; ++byte)
      result[start + 3 + i * width + byte] =
          static_cast<char>((data.size() + 1) >> (8 * (width - 1 - byte)));
  };
  for (uint32_t i = 0; i < programs.size(); ++i) {
    if (glyphs.contains(i) || programs[i].empty())
      data += programs[i];
    else
      data += finish;
    write_offset(i + 1);
  }
  const size_t place = start + 3 + (programs.size() + 1) * width;
  data.resize(end - place);
  result.replace(place, data.size(), data);
  return result;
}

std::string without_underlines(std::string_view font) {
  enum Operator { Position = 1203, Thickness = 1204, Fonts = 1236 };
  constexpr char font_name = 38;
  std::string result(font);
  size_t at = read_number(font, 2, 1);
  read_list(font, at);  // names
  const auto dictionaries = read_list(font, at);
  if (dictionaries.empty()) return result;
  at = static_cast<size_t>(read_dictionary(dictionaries[0])[Fonts]);
  if (at == 0 || at >= font.size()) return result;
  for (const std::string_view part : read_list(font, at))
    read_operators(part, [&](uint32_t operation, const auto&, size_t end) {
      if ((operation == Position || operation == Thickness) && end <= part.size())
        result[static_cast<size_t>(part.data() - font.data()) + end - 1] = font_name;
    });
  return result;
}

}  // namespace pdf_editor::pdf::fonts
