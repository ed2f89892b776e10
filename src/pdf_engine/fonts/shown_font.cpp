/*
 * Turns a font dictionary into tables that answer, for each character code, what text it stands
 * for, how wide it is and where the pen goes next. ShownFont::read runs the private readers once,
 * in a fixed order, because later ones use what earlier ones stored: the ToUnicode map first, then
 * the encoding, widths and descriptor of a simple or composite font, then the size and height of
 * its letters. After that the font is shared as const and the public methods only look things up.
 * A string is cut into codes by next_code. Each code then goes straight to the 256-entry tables of
 * a simple font, or through the CMap to a glyph number that keys the composite ones.
 */
#include "pdf_engine/fonts/shown_font.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "foundation/read_number.h"
#include "pdf_engine/fonts/appearance_font.h"
#include "pdf_engine/fonts/encodings.h"
#include "pdf_engine/fonts/glyph_names.h"
#include "pdf_engine/fonts/mixed_bytes.h"
#include "pdf_engine/fonts/true_type.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::fonts {
namespace {

// Both texts must be exactly one character, and they must differ, so that signs without case do
// not count: "A" is the capital of "a", but "1" is not the capital of "1".
bool is_capital_of(std::u32string_view capital, std::u32string_view text) {
  return text.size() == 1 && capital.size() == 1 && capital != text &&
         static_cast<char32_t>(u_tolower(static_cast<UChar32>(capital[0]))) == text[0];
}

// Takes the entry unresolved, because a stream can only be fetched by its reference. A name
// selects a predefined map. A missing entry, any other direct object, a failed read and an empty
// stream all give null.
std::shared_ptr<const CMap> read_map(const Reader& reader, const Object* value) {
  if (!value) return nullptr;
  Object map = reader.resolve(*value);
  if (map.name()) return CMap::find(decode_name(*map.name()));
  if (!value->reference()) return nullptr;
  auto stream = reader.get_object(*value->reference());
  auto data = stream && stream->is_stream ? reader.stream_data(*stream)
                                          : Result<SourceBytes, ReadError>(SourceBytes());
  return data && !data->empty() ? CMap::read(*data) : nullptr;
}

/// What the bytes stand for. The two standard fonts of signs lack the letters of all other
/// encodings, whatever a font says.
const Encoding& encoding_of(ShownFont::Kind kind, bool embedded, std::string_view family,
                            const Encoding* said) {
  // The order decides: an embedded font with "symbol" in front of its name passes both tests and
  // may use the encoding it states, while one that is not embedded never gets that far. With
  // nothing stated, only TrueType falls back to WinAnsi.
  if (!embedded && family.starts_with("symbol")) return symbol_encoding();
  if (!embedded && family.starts_with("zapfdingbats")) return dingbats_encoding();
  if (said) return *said;
  return kind == ShownFont::Kind::TrueType ? *find_encoding("WinAnsiEncoding")
                                           : standard_encoding();
}

/// Distiller calls the letters of TeX's bitmap fonts by their own signs, such as "." and "2".
std::u32string text_of_sign(std::string_view name) {
  return name.size() == 1 && name[0] > ' ' ? std::u32string{static_cast<uint8_t>(name[0])}
                                           : std::u32string();
}

/// Where one letter is called "10", another one that is called "2" is no two.
bool is_name_of_number(const Spanned& element) {
  // A single digit is left out since it may be a sign that shows itself: "10" counts as a number
  // here, "2" does not.
  const std::string* name = element.value.name();
  return name && name->size() > 1 && foundation::read_number<uint32_t>(*name);
}

/// The pieces of a pattern, called "0" and "1", are no digits.
bool counts_from_zero(const std::vector<Spanned>& differences) {
  // Matches a list that starts like [0 /0 ...]. The size test also guards the access to the first
  // element, as name stays null for shorter lists.
  const std::string* name = differences.size() > 1 ? differences[1].value.name() : nullptr;
  return name && *name == "0" && differences[0].value.integer() == 0;
}

constexpr std::u32string_view ligatures_of_tex[] = {U"ff", U"fi", U"fl", U"ffi", U"ffl"};

/// "a65" or "C41", for the letter of code 65.
bool repeats_code(std::string_view name, uint32_t code) {
  // One to three characters must precede the first digit. They may include hexadecimal letters: in
  // "cA1" the first digit is at index 2, yet the hexadecimal number starts at index 1 and gives
  // 161.
  const size_t digits = name.find_first_of("0123456789");
  if (digits == 0 || digits == name.npos || digits > 3) return false;
  auto is_code = [&](std::string_view number, int base) {
    return foundation::read_number<uint32_t>(number, base) == code;
  };
  // For "C41" the decimal reading gives 41 and fails for code 65, then the hexadecimal one gives
  // 0x41, which is 65.
  return is_code(name.substr(digits), 10) || is_code(name.substr(1), 16);
}

/// Bitmap fonts have such names, which say nothing but the code. Then it is the letter's own, and
/// that of a ligature where TeX has it: other programs read it the same way.
std::u32string text_of_numbered(std::string_view name, uint32_t code) {
  // Codes 11 to 15 select a ligature, so "a12" at code 12 takes index 1, "fi". Others index the
  // 256 entries of WinAnsi, so the code must be below 256, which read_simple ensures.
  if (!repeats_code(name, code)) return {};
  constexpr const auto& ligatures = ligatures_of_tex;
  constexpr uint32_t first_ligature = 11;
  if (code >= first_ligature && code < first_ligature + std::size(ligatures))
    return std::u32string(ligatures[code - first_ligature]);
  const char32_t character = (*find_encoding("WinAnsiEncoding"))[code];
  return character ? std::u32string{character} : std::u32string();
}

}  // namespace

std::u32string without_ligature(char32_t character) {
  // Indexed by the distance from U+FB00: U+FB03 is entry 3, "ffi". The last two entries are equal
  // because U+FB05 only differs by its long s.
  constexpr std::u32string_view ligatures[] = {U"ff", U"fi", U"fl", U"ffi", U"ffl", U"st", U"st"};
  if (character < 0xfb00 || character > 0xfb06) return {character};
  return std::u32string(ligatures[character - 0xfb00]);
}

// Returns null only if the value is no dictionary. Whatever else is absent or unreadable leaves
// the defaults of the members, so a damaged font can still be used. A subtype that is not listed
// stays Type1.
std::shared_ptr<const ShownFont> ShownFont::read(const Reader& reader, const Object& value) {
  auto dictionary = reader.resolve_dictionary(value);
  if (!dictionary) return nullptr;
  auto font = std::make_shared<ShownFont>();
  font->dictionary_ = std::move(*dictionary);
  auto entry = [&](std::string_view key) { return reader.resolve(font->dictionary_, key); };
  Object name = entry("BaseFont"), subtype = entry("Subtype");
  if (name.name()) font->name_ = decode_name(*name.name());
  if (subtype.is_name("Type0"))
    font->kind_ = Kind::Composite;
  else if (subtype.is_name("Type3"))
    font->kind_ = Kind::Type3;
  else if (subtype.is_name("TrueType"))
    font->kind_ = Kind::TrueType;
  // Must come before the simple and composite readers: they ask this map whether texts are known,
  // which letters are line ends and whether the file's own texts are needed.
  font->to_unicode_ = read_map(reader, font->dictionary_.get("ToUnicode"));
  if (font->kind_ == Kind::Composite)
    font->read_composite(reader);
  else
    font->read_simple(reader);
  // Type 3 fonts need no name, but some programs describe them as others.
  if (!name.name() && font->kind_ == Kind::Type3)
    if (const Object said = reader.resolve(font->descriptor_, "FontName"); said.name())
      font->name_ = decode_name(*said.name());
  // Runs once the composite tables are filled. Its result takes precedence over the map in
  // stored_text, and until it is assigned, text() still answers from the map alone.
  if (font->kind_ == Kind::Composite && font->to_unicode_ && font->to_unicode_->may_mix_bytes())
    font->unmixed_texts_ = unmixed_texts(reader, *font);
  // Needs finished texts and widths, since it compares letters with their widths. It must precede
  // read_height, which scales its defaults and limits by em_.
  font->read_em();
  font->read_height(reader);
  return font;
}

// Only looks whether an entry is present. A font whose file cannot be read therefore still counts
// as embedded, though file() and program() return nothing for it.
void ShownFont::read_embedded() {
  for (std::string_view key : {"FontFile", "FontFile2", "FontFile3"})
    embedded_ |= descriptor_.get(key) != nullptr;
}

namespace {

/// The programs of Type 3 letters may begin with a box, "22 0 5 -61 17 -1 d1".
std::optional<std::array<double, 4>> read_drawn_box(const Reader& reader, Reference id) {
  constexpr size_t longest = 2048;  // others pack a picture of any size
  const auto program = reader.get_object(id);
  if (!program || !program->is_stream) return std::nullopt;
  // The packed size is checked before anything is unpacked, so a big picture costs no decoding.
  // The unpacked data has its own limit, 32 * 2048 = 65536 bytes, because a short stream can
  // expand a lot.
  const auto packed = reader.raw_stream(*program);
  if (!packed || packed->size() > longest) return std::nullopt;
  const auto data = reader.stream_data(*program);
  if (!data || data->size() > 32 * longest) return std::nullopt;  // no honest letter
  parse::Cursor cursor{data->view()};
  std::vector<double> numbers;
  // Stops at the first thing that is no number. A program that opens with only two numbers before
  // its operator thus ends with two and gives no box.
  for (auto value = parse::parse_value(cursor); value && numbers.size() < 6;
       value = parse::parse_value(cursor)) {
    const auto number = value->value.number();
    if (!number) break;
    numbers.push_back(*number);
  }
  if (numbers.size() != 6) return std::nullopt;
  // The first two numbers are the advance and are skipped: "22 0 5 -61 17 -1" leaves the box 5,
  // -61, 17, -1.
  return std::array{numbers[2], numbers[3], numbers[4], numbers[5]};
}

/// Whether most letters of a Type 3 font lie below the base line.
bool hang_down(const Reader& reader, const Dictionary& font) {
  // Adds bottom and top of the boxes among the first 16 programs, which is twice the height of
  // each box's middle: -61 and -1 add -62. The sign of the sum decides, so a letter far below
  // weighs more than one just above. Programs without a box add nothing, and with none at all the
  // answer is false.
  constexpr size_t enough = 16;
  const auto programs = reader.resolve_dictionary(reader.resolve(font, "CharProcs"));
  double middle = 0;
  for (size_t i = 0; programs && i < std::min(enough, programs->entries.size()); ++i)
    if (const Reference* id = programs->entries[i].value.reference())
      if (const auto box = read_drawn_box(reader, *id)) middle += (*box)[1] + (*box)[3];
  return middle < 0;
}

}  // namespace

// Keys of /CharProcs are stored encoded while names_ holds decoded names, so each key is decoded
// before comparing. The first match ends the search, even if its value is no reference and gives
// nothing.
std::optional<Reference> ShownFont::glyph_program(const Reader& reader, uint32_t code) const {
  const std::string_view name = glyph_name(code);
  if (kind_ != Kind::Type3 || name.empty()) return std::nullopt;
  const auto programs = reader.resolve_dictionary(reader.resolve(dictionary_, "CharProcs"));
  for (size_t i = 0; programs && i < programs->entries.size(); ++i)
    if (const DictEntry& entry = programs->entries[i]; decode_name(entry.key) == name)
      return entry.value.reference() ? std::optional(*entry.value.reference()) : std::nullopt;
  return std::nullopt;
}

std::optional<std::array<double, 4>> ShownFont::drawn_box(const Reader& reader,
                                                          uint32_t code) const {
  const auto program = glyph_program(reader, code);
  return program ? read_drawn_box(reader, *program) : std::nullopt;
}

void ShownFont::read_em() {
  // Type 3 fonts have a matrix of their own for this, and fonts without an embedded file or with a
  // /FontFile2 keep the usual size of 1.
  if (kind_ == Kind::Type3 || !embedded_ || descriptor_.get("FontFile2")) return;
  constexpr double often = 0.85, least = 1.7, most = 2.4;
  constexpr size_t fewest = 3;
  double sum = 0, usual = 0;
  size_t all = 0;
  const auto add = [&](double width) { sum += width, all += width > 0; };
  // What the font lacks tells nothing.
  const Object* missing = descriptor_.get("MissingWidth");
  const double unsaid = missing ? missing->number().value_or(0) / 1000 : 0;
  for (const auto& [glyph, width] : glyph_widths_) add(width);
  for (const double width : widths_)
    if (width != unsaid) add(width);
  if (kind_ == Kind::Composite) add(default_width_);
  // A cheap first test: unless the widths average at least 0.85, they are plausible as they stand,
  // and the built-in font is neither loaded nor compared.
  if (sum < often * static_cast<double>(all)) return;
  const LoadedFont* measures = load_builtin_font({});
  sum = 0, all = 0;
  // Sums the stated and the built-in width of the same letters or digits. A character that the
  // built-in font lacks has glyph 0 and is left out of both sums, as is one without a known width,
  // so that the ratio compares like with like.
  const auto compare = [&](char32_t character, double width) {
    const uint32_t glyph = measures && u_isalnum(static_cast<UChar32>(character)) != 0 && width > 0
                               ? measures->glyph(character)
                               : 0;
    if (glyph != 0) sum += width, usual += double{measures->advance(glyph)} / 1000, ++all;
  };
  if (kind_ == Kind::Composite)
    for (const auto& [character, code] : characters())
      compare(character, tells_width(code.value) ? width(code.value) : 0);
  else
    for (uint32_t code = 0; code < widths_.size(); ++code)
      if (const auto text = this->text(code); text.size() == 1 && width(code) != unsaid)
        compare(text[0], width(code));
  // A letter of 1024 units out of 2048 is half an em wide, but read as thousandths it becomes
  // 1.024, which is 2.048 times as much. The range from 1.7 to 2.4 leaves room for designs that
  // are wider or narrower than the built-in one, and at least three letters must agree on average.
  if (all >= fewest && sum > least * usual && sum < most * usual) em_ = 2.048;
}

void ShownFont::read_height(const Reader& reader) {
  auto number = [&](std::string_view key, double otherwise) {
    // Values of 50 thousandths or less say as little as a missing entry, and those from two ems up
    // are implausible. Both yield the default: an /Ascent of 905 gives 0.905, one of 0 gives 0.9
    // when em_ is 1.
    double value = reader.resolve(descriptor_, key).number().value_or(0) / 1000;
    return std::abs(value) > 0.05 && std::abs(value) < 2 * em_ ? value : otherwise;
  };
  // The signs are forced, because some fonts state the descent as a positive number: 212 becomes
  // -0.212. Other code can rely on ascent_ being above the line and descent_ below it, except for
  // Type 3 fonts with a usable box.
  ascent_ = std::abs(number("Ascent", em_ * ascent_));
  descent_ = -std::abs(number("Descent", em_ * descent_));
  if (kind_ != Kind::Type3) return;
  hangs_down_ = hang_down(reader, dictionary_);
  // The box is in glyph units, so the vertical scale of the matrix applies: a top of 750 with
  // 0.001 gives 0.75. A box without height, such as four zeros, is ignored and the values from
  // above remain.
  if (auto box = read_box(reader, reader.resolve(dictionary_, "FontBBox"));
      box && (*box)[3] > (*box)[1]) {
    ascent_ = (*box)[3] * glyph_matrix_[3];
    descent_ = (*box)[1] * glyph_matrix_[3];
  }
}

/// Some programs tell only the texts of letters without a usual name.
bool ShownFont::knows_texts(const Reader& reader) const {
  if (!to_unicode_) return false;
  const auto code = [&](std::string_view key, int64_t otherwise) {
    // Clamped to the codes of one byte, so that a wild /FirstChar or /LastChar cannot make the
    // loop below long. If the first lies behind the last, nothing is checked and the answer is
    // true.
    return static_cast<uint32_t>(std::clamp<int64_t>(
        reader.resolve(dictionary_, key).integer().value_or(otherwise), 0, 255));
  };
  const uint32_t last = code("LastChar", 255);
  for (uint32_t i = code("FirstChar", 0); i <= last; ++i)
    if (to_unicode_->text(i).empty()) return false;
  return true;
}

// Fills texts_ in layers, each overwriting or completing the one before: the encoding, the
// embedded file's own encoding, /Differences, TeX's ligatures and finally the line ends. Widths
// come last because those of standard fonts are found by these texts.
void ShownFont::read_simple(const Reader& reader) {
  if (auto descriptor = reader.resolve_dictionary(reader.resolve(dictionary_, "FontDescriptor")))
    descriptor_ = std::move(*descriptor);
  read_embedded();

  std::string family = family_key(name_);
  // Stays null unless the font names an encoding that is known. That is more than a default: only
  // then may the embedded file's own encoding replace the texts further down.
  const Encoding* base = nullptr;
  Object encoding = reader.resolve(dictionary_, "Encoding");
  auto choose = [&](const Object& name) {
    if (const Encoding* found = name.name() ? find_encoding(*name.name()) : nullptr) base = found;
  };
  choose(encoding);
  if (encoding.dictionary()) choose(reader.resolve(*encoding.dictionary(), "BaseEncoding"));
  const Encoding& certain = encoding_of(kind_, embedded_, family, base);
  for (size_t code = 0; code < 256; ++code)
    if (certain[code]) texts_[code] = certain[code];
  // Reading the font file is costly, so it is skipped when ToUnicode already has a text for every
  // code in the font's range.
  if (!base && embedded_ && kind_ != Kind::Type3 && !knows_texts(reader))
    if (auto file = program(reader))
      for (const auto& [code, name] : file->encoding) texts_[code] = glyph_text(name);
  if (encoding.dictionary()) {
    Object differences = reader.resolve(*encoding.dictionary(), "Differences");
    size_t code = 0;
    // Names that merely count the pieces would read as digits, so they are not taken as signs.
    // Without a ToUnicode map the texts can then only be guessed from the codes, which
    // guesses_texts_ tells the callers.
    const bool is_counted =
        kind_ == Kind::Type3 && differences.array() && counts_from_zero(*differences.array());
    guesses_texts_ = is_counted && !to_unicode_;
    const bool has_signs = kind_ == Kind::Type3 && differences.array() && !is_counted &&
                           std::ranges::none_of(*differences.array(), is_name_of_number);
    if (differences.array())
      for (const Spanned& element : *differences.array()) {
        Object item = reader.resolve(element.value);
        // A number sets the code for the names after it, and each name moves on by one: [65 /A /B
        // 97 /a] names codes 65, 66 and 97. The upper limit of 256 lies one past the tables, so
        // names after a larger number are skipped and not written to code 255.
        if (auto number = item.integer())
          code = static_cast<size_t>(std::clamp<int64_t>(*number, 0, 256));
        if (!item.name() || code >= 256) continue;
        std::string& name = names_[static_cast<uint32_t>(code)] = decode_name(*item.name());
        // Assigned even when the name is unknown, which clears the letter of the base encoding:
        // that one no longer belongs to this code. The fallbacks below each act only on a text
        // that is still empty, from the most to the least specific.
        texts_[code] = glyph_text(name);
        if (texts_[code].empty() && has_signs) texts_[code] = text_of_sign(name);
        if (texts_[code].empty())
          texts_[code] = text_of_numbered(name, static_cast<uint32_t>(code));
        // Names that were made up, for letters that are pictures: viewers take the code.
        if (texts_[code].empty() && kind_ == Kind::Type3 && code > ' ' && code < 0x7f)
          texts_[code] = {static_cast<char32_t>(code)};
        ++code;
      }
  }
  // Other fonts of TeX have their ligatures here.
  constexpr size_t first_ligature = 27;
  const auto has_text = [](const std::u32string& text) { return !text.empty(); };
  // If codes 11 to 15 have any text, the ligatures are already there or the places are taken
  // otherwise. If not, codes 27 to 31 are tried, but only those whose name repeats the code: "a28"
  // at code 28 becomes "fi".
  if (kind_ == Kind::Type3 && std::none_of(texts_.begin() + 11, texts_.begin() + 16, has_text))
    for (size_t i = 0; i < std::size(ligatures_of_tex); ++i)
      if (const auto name = names_.find(static_cast<uint32_t>(first_ligature + i));
          name != names_.end() && texts_[name->first].empty() &&
          repeats_code(name->second, name->first))
        texts_[name->first] = ligatures_of_tex[i];

  // Has to come before find_capitals. A line end at the code of a letter becomes a blank, which
  // that method skips; otherwise it would be a mismatch and end the whole search.
  read_line_ends();
  find_capitals();
  if (kind_ == Kind::Type3)
    if (auto matrix = read_numbers(reader, reader.resolve(dictionary_, "FontMatrix"));
        matrix && matrix->size() >= 6)
      std::copy_n(matrix->begin(), 6, glyph_matrix_.begin());
  // Widths of Type 3 fonts are in glyph units, so the matrix must be read by now. A width of 30
  // with a horizontal scale of 0.02 gives 0.6, where other fonts would have 0.03.
  double unit = kind_ == Kind::Type3 ? glyph_matrix_[0] : 0.001;

  if (auto widths = read_numbers(reader, reader.resolve(dictionary_, "Widths"))) {
    // Filled first, so that codes outside /Widths keep the missing width. The list counts from
    // /FirstChar: with 32, its item 33 belongs to code 65. Items that fall outside 0 to 255 are
    // dropped.
    widths_.fill(reader.resolve(descriptor_, "MissingWidth").number().value_or(0) * unit);
    int64_t first = reader.resolve(dictionary_, "FirstChar").integer().value_or(0);
    for (size_t i = 0; i < widths->size(); ++i)
      if (int64_t code = first + static_cast<int64_t>(i); code >= 0 && code < 256)
        widths_[static_cast<size_t>(code)] = (*widths)[i] * unit;
    return;
  }
  // One of the standard fonts: the built-in ones have the same widths.
  const Widths* symbols = family.starts_with("symbol")         ? &symbol_widths()
                          : family.starts_with("zapfdingbats") ? &dingbats_widths()
                                                               : nullptr;
  // Some programs give the signs codes of their own.
  const auto code_of_sign = [&](size_t code) {
    // The width tables follow the built-in order of the signs. A code that /Differences renamed is
    // therefore looked up by its text in that encoding, and keeps its own place if the sign is not
    // found there.
    if (!names_.contains(static_cast<uint32_t>(code)) || texts_[code].empty()) return code;
    const Encoding& signs = encoding_of(kind_, false, family, nullptr);
    const auto sign = std::ranges::find(signs, texts_[code][0]);
    return sign == signs.end() ? code : static_cast<size_t>(sign - signs.begin());
  };
  const LoadedFont* measures =
      load_builtin_font(LiberationFont::for_look(classify_font_name(name_)));
  for (size_t code = 0; code < 256; ++code) {
    // What a font lacks is as wide as its blank.
    const char32_t letter = texts_[code].empty() ? U' ' : texts_[code][0];
    if (symbols)
      widths_[code] = (*symbols)[code_of_sign(code)] * unit;
    else
      widths_[code] = measures ? double{measures->advance(measures->glyph(letter))} * unit : 0.5;
  }
}

/// A title that was typed in small letters and is shown in capitals: they are still called "a", but
/// never "b". Where codes are numbers, one of them may meet its letter by accident.
void ShownFont::find_capitals() {
  // Compares the encoding with ToUnicode for codes from "A" to "z". If codes A, B and C are called
  // "a", "b" and "c", three agree and at least one is small, so the flag is set. A single letter
  // with an unrelated text ends the search with the flag off.
  if (!to_unicode_ || kind_ == Kind::Type3) return;
  constexpr size_t fewest = 3;
  size_t same = 0;
  bool is_small = false;
  for (uint32_t code = 'A'; code <= 'z'; ++code) {
    const std::u32string text = to_unicode_->text(code);
    if (text.empty() || texts_[code].empty() || !u_isalpha(static_cast<UChar32>(texts_[code][0])))
      continue;
    const bool is_capital = is_capital_of(texts_[code], text);
    if (!is_capital && text != texts_[code]) return;
    is_small |= is_capital;
    ++same;
  }
  calls_capitals_small_ = is_small && same >= fewest;
}

/// Some programs end each line with a letter that is nothing but a line feed. In other fonts, all
/// texts are numbers.
void ShownFont::read_line_ends() {
  // Collects the codes first and changes texts_ only at the end, because any other control
  // character shows that the map holds numbers, and then no text may be touched. The map itself
  // still says line feed: stored_text prefers the blank stored here to a control character.
  if (!to_unicode_) return;
  std::vector<uint32_t> ends;
  for (uint32_t code = 0; code < 256; ++code) {
    const std::u32string text = to_unicode_->text(code);
    if (text.size() != 1 || text[0] >= ' ') continue;
    if (text[0] != '\n' && text[0] != '\r' && text[0] != '\t') return;
    // The letter that fonts of TeX call "CR" is none.
    const std::u32string& encoded = texts_[code];
    if (text[0] == '\r' && !encoded.empty() && u_isalpha(static_cast<UChar32>(encoded[0])))
      continue;
    ends.push_back(code);
  }
  for (const uint32_t code : ends) texts_[code] = U" ";
}

// The descriptor, the CMap and the character tables all come from different dictionaries, the
// font's own and that of its first descendant. The CMap must be set before the widths are read,
// since these depend on the writing direction.
void ShownFont::read_composite(const Reader& reader) {
  Object descendants = reader.resolve(dictionary_, "DescendantFonts");
  if (descendants.array() && !descendants.array()->empty())
    descendants = reader.resolve(descendants.array()->front().value);
  Dictionary descendant;
  if (descendants.dictionary()) descendant = *descendants.dictionary();
  if (auto descriptor = reader.resolve_dictionary(reader.resolve(descendant, "FontDescriptor")))
    descriptor_ = std::move(*descriptor);

  read_embedded();

  Object encoding = reader.resolve(dictionary_, "Encoding");
  map_ = read_map(reader, dictionary_.get("Encoding"));
  // An unknown or unreadable encoding is read as two-dimensional only if its name ends in "-V";
  // the identity map also keeps map_ set for read_composite_widths, which uses it without a test.
  if (!map_) map_ = CMap::identity(encoding.name() && encoding.name()->ends_with("-V"));
  Object to_unicode = reader.resolve(dictionary_, "ToUnicode");
  codes_are_unicode_ = to_unicode.name() && to_unicode.name()->starts_with("Identity");
  codes_are_unicode_ |= encoding.name() && (encoding.name()->find("UCS2") != std::string::npos ||
                                            encoding.name()->find("UTF16") != std::string::npos);
  if (auto system = reader.resolve_dictionary(reader.resolve(descendant, "CIDSystemInfo")))
    if (Object ordering = reader.resolve(*system, "Ordering"); ordering.string())
      characters_ = &CMap::characters_of(*ordering.string());
  // Only a stream holds a table. A name here leaves glyph_numbers_ empty, which glyph_number takes
  // to mean that both numbers are the same.
  if (const Object* numbers = descendant.get("CIDToGIDMap"); numbers && numbers->reference())
    if (auto stream = reader.get_object(*numbers->reference()); stream && stream->is_stream)
      if (auto data = reader.stream_data(*stream)) glyph_numbers_ = std::move(*data);
  read_composite_widths(reader, descendant);
  // The font file is parsed for texts only as a last resort, when neither ToUnicode, the codes
  // themselves nor the character collection can tell any.
  const bool has_texts = to_unicode_ && to_unicode_->has_texts();
  if (!has_texts && !codes_are_unicode_ && (!characters_ || characters_->empty()))
    read_program_texts(reader);
}

/// A text that nothing describes may still be known to the font's own file.
void ShownFont::read_program_texts(const Reader& reader) {
  // Since emplace keeps what is there, the file's character table wins over glyph names, and the
  // first character listed for a glyph wins over later ones. The keys are numbers of the file, not
  // those of the collection.
  auto file = program(reader);
  if (!file) return;
  for (auto [character, glyph] : file->unicode)
    program_texts_.emplace(glyph, std::u32string{static_cast<char32_t>(character)});
  for (const auto& [glyph, name] : file->names_of)
    if (auto text = glyph_text(name); !text.empty()) program_texts_.emplace(glyph, text);
}

std::optional<SourceBytes> ShownFont::file(const Reader& reader) const {
  // An entry that is missing, no stream or unreadable does not end the search: the next key is
  // tried, and the first file that can be decoded is returned.
  for (std::string_view key : {"FontFile", "FontFile2", "FontFile3"}) {
    const Object* value = descriptor_.get(key);
    auto stream = value && value->reference() ? reader.get_object(*value->reference())
                                              : Result<FetchedObject, ReadError>(FetchedObject());
    if (!stream || !stream->is_stream) continue;
    if (auto file = reader.stream_data(*stream)) return std::move(*file);
  }
  return std::nullopt;
}

std::optional<FontProgram> ShownFont::program(const Reader& reader) const {
  const auto file = this->file(reader);
  return file ? FontProgram::read(*file) : std::nullopt;
}

void ShownFont::read_composite_widths(const Reader& reader, const Dictionary& descendant) {
  default_width_ = reader.resolve(descendant, "DW").number().value_or(1000) / 1000;
  if (auto vertical = read_numbers(reader, reader.resolve(descendant, "DW2"));
      vertical && vertical->size() >= 2)
    default_vertical_ = {(*vertical)[0] / 1000, (*vertical)[1] / 1000};

  // "first [w w w]" or "first last w"; for vertical text each w is three numbers.
  auto read = [&](std::string_view key, size_t numbers, auto set) {
    // With one number per glyph, "10 [500 600]" sets glyph 10 to 0.5 and 11 to 0.6 and moves on by
    // two items, while "20 22 300" sets 20, 21 and 22 to 0.3 and moves on by three.
    Object list = reader.resolve(descendant, key);
    if (!list.array()) return;
    const auto& items = *list.array();
    constexpr int64_t most = 0xffff;
    for (size_t i = 0; i + 1 < items.size();) {
      int64_t first = reader.resolve(items[i].value).integer().value_or(-1);
      Object second = reader.resolve(items[i + 1].value);
      if (second.array()) {
        auto values = read_numbers(reader, second).value_or(std::vector<double>());
        // Takes whole groups only, so a rest of one or two numbers at the end of a vertical list
        // is dropped and set never reads past the values.
        for (size_t k = 0; k + numbers <= values.size(); k += numbers, ++first)
          if (first >= 0 && first <= most) set(static_cast<uint32_t>(first), &values[k]);
        i += 2;
        continue;
      }
      // A range whose numbers are cut off at the end of the list stops the reading; what was set
      // before remains.
      if (i + 1 + numbers >= items.size()) return;
      std::array<double, 3> values{};
      for (size_t k = 0; k < numbers; ++k)
        values[k] = reader.resolve(items[i + 2 + k].value).number().value_or(0);
      // The limit keeps a huge last number from filling the table with billions of entries.
      // Anything that is no integer becomes -1, which makes the loop below empty.
      int64_t last = std::min(second.integer().value_or(-1), most);
      for (; first >= 0 && first <= last; ++first) set(static_cast<uint32_t>(first), values.data());
      i += 2 + numbers;
    }
  };
  read("W", 1, [&](uint32_t glyph, const double* w) { glyph_widths_[glyph] = w[0] / 1000; });
  // Horizontal text never asks for these, so the list is not even read then.
  if (map_->is_vertical())
    read("W2", 3, [&](uint32_t glyph, const double* w) {
      verticals_[glyph] = {w[0] / 1000, w[1] / 1000, w[2] / 1000};
    });
}

ShownFont::Code ShownFont::next_code(std::string_view shown) const {
  size_t length = map_ ? map_->code_length(shown) : 1;
  Code code{0, static_cast<uint32_t>(length)};
  // The first byte is the highest: 0x12 0x34 becomes 0x1234. bytes_of reverses this and needs the
  // length, without which 0x0041 would lose its leading zero byte.
  for (char byte : shown.substr(0, length))
    code.value = code.value << 8 | static_cast<uint8_t>(byte);
  return code;
}

std::string ShownFont::bytes_of(Code code) const {
  std::string bytes;
  for (uint32_t i = code.length; i-- > 0;) bytes += static_cast<char>(code.value >> (8 * i));
  return bytes;
}

std::string_view ShownFont::glyph_name(uint32_t code) const {
  auto known = names_.find(code);
  return known == names_.end() ? std::string_view() : known->second;
}

std::u32string_view ShownFont::encoded_text(uint32_t code) const {
  return kind_ != Kind::Composite && code < 256 ? texts_[code] : std::u32string_view();
}

// A composite font that states a default of 1000 looks the same as one that states none, so both
// count as silent unless the glyph has a width of its own.
bool ShownFont::tells_width(uint32_t code) const {
  return kind_ != Kind::Composite || default_width_ != 1 || glyph_widths_.contains(glyph(code));
}

double ShownFont::width(uint32_t code) const {
  if (kind_ != Kind::Composite) return code < 256 ? widths_[code] : 0;
  auto known = glyph_widths_.find(glyph(code));
  return known == glyph_widths_.end() ? default_width_ : known->second;
}

double ShownFont::advance(uint32_t code) const {
  if (!is_vertical()) return width(code);
  auto known = verticals_.find(glyph(code));
  return known == verticals_.end() ? default_vertical_[1] : known->second[0];
}

std::array<double, 2> ShownFont::vertical_origin(uint32_t code) const {
  auto known = verticals_.find(glyph(code));
  if (known != verticals_.end()) return {known->second[1], known->second[2]};
  // Without an entry the letter is centred on the line of writing: one that is 1 wide has its pen
  // position at 0.5, 0.88 with the usual defaults.
  return {width(code) / 2, default_vertical_[0]};
}

std::u32string ShownFont::text(uint32_t code) const {
  std::u32string text = stored_text(code);
  if (text.size() == 1) return without_ligature(text[0]);
  // One letter may be "ﬀ" and "i".
  std::u32string plain;
  for (const char32_t character : text) plain += without_ligature(character);
  return plain;
}

// Asks the sources in order of trust and stops at the first that answers: the separated texts,
// ToUnicode, then the encoding of a simple font or, for a composite one, the code itself, the
// character collection and the embedded file.
std::u32string ShownFont::stored_text(uint32_t code) const {
  const bool is_simple = kind_ != Kind::Composite;
  if (const auto unmixed = unmixed_texts_.find(code); unmixed != unmixed_texts_.end())
    return unmixed->second;
  if (to_unicode_)
    if (auto text = to_unicode_->text(code); !text.empty()) {
      // Some programs write numbers of glyphs there, or they take "a97", the letter of code 97, for
      // the 97th ornament.
      const auto is_ornament = [&] {
        // Applies only if the symbol from ToUnicode lies from U+2190 up to U+27BF and the glyph's
        // name repeats its code, as "a97" does at 97. A real ornament under another name is kept.
        const auto name = names_.find(code);
        return kind_ == Kind::Type3 && text[0] >= 0x2190 && text[0] < 0x27c0 &&
               name != names_.end() && name->second.starts_with('a') &&
               repeats_code(name->second, code);
      };
      if (calls_capitals_small_ && code < 256 && is_capital_of(texts_[code], text))
        return texts_[code];
      // Control characters and mistaken ornaments are passed over only where a simple font's own
      // table has something better. Otherwise the doubtful text is still returned, as it is for
      // every composite font.
      const bool is_letter = text.size() > 1 || (text[0] >= ' ' && !is_ornament());
      if (is_letter || !is_simple || code >= 256 || texts_[code].empty()) return text;
    }
  if (is_simple) return code < 256 ? texts_[code] : std::u32string();
  if (codes_are_unicode_) return {static_cast<char32_t>(code)};
  // Two numberings meet here: the collection's table is indexed by the number from the CMap, where
  // a zero entry means no character, while program_texts_ needs the number in the file, which
  // glyph_number derives from it.
  uint32_t number = glyph(code);
  if (characters_ && number < characters_->size() && (*characters_)[number])
    return {(*characters_)[number]};
  auto known = program_texts_.find(glyph_number(code));
  return known == program_texts_.end() ? std::u32string() : known->second;
}

uint32_t ShownFont::glyph_number(uint32_t code) const {
  uint32_t number = glyph(code);
  if (glyph_numbers_.empty()) return number;
  // Each glyph has two bytes, so number 5 is read at offset 10.
  return true_type::read16(glyph_numbers_, 2 * size_t{number});
}

std::map<char32_t, ShownFont::Code> ShownFont::characters() const {
  std::map<char32_t, Code> characters;
  // Tables with more than one length of codes are those of Asian languages.
  std::string longest(4, '\0');
  // Four zero bytes serve as a sample that is long enough for any code; only codes of the length
  // found for it are listed.
  auto length = static_cast<uint32_t>(map_ ? map_->code_length(longest) : 1);
  uint32_t end = length == 1 ? 0x100 : 0x10000;
  // Goes up from zero and emplace keeps the first entry, so a character with several codes gets
  // the lowest. Texts of several characters, including split ligatures, are left out. Composite
  // fonts may take 65536 lookups here, so callers should keep the result.
  for (uint32_t value = 0; value < end; ++value)
    if (auto text = this->text(value); text.size() == 1)
      characters.emplace(text[0], Code{value, length});
  return characters;
}

}  // namespace pdf_editor::pdf::fonts
