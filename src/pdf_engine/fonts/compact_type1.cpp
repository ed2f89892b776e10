/*
 * Turns a Type 1 font into a Compact Font Format file, or gives nothing when something would not
 * carry over. A Recorder runs the program of a letter and its notes go through write_letter, while
 * names, codes and shared hints are gathered from the clear and the private part. A letter's place
 * in the list of names is its glyph number, and charset, encoding and programs keep to that order.
 * The finished file is opened again and its outlines are compared with the source before it is
 * given out.
 */
#include "pdf_engine/fonts/compact_type1.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "pdf_engine/fonts/compact_font.h"
#include "pdf_engine/fonts/compact_writer.h"
#include "pdf_engine/fonts/outlines.h"
#include "pdf_engine/fonts/type1_runner.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::fonts {
namespace {

/// Notes what the program of a letter does.
class Recorder : public Type1Runner<Fixed> {
 public:
  using Type1Runner::Type1Runner;

  CompactLetter letter;

 private:
  using Kind = CompactLetter::Piece::Kind;

  static FixedPoint place(Point at) { return {at.x, at.y}; }
  void move_to(Point to) override { letter.pieces.push_back({Kind::Move, {place(to)}}); }
  void line_to(Point to) override { letter.pieces.push_back({Kind::Line, {place(to)}}); }
  void curve_to(Point first, Point second, Point to) override {
    letter.pieces.push_back({Kind::Curve, {place(first), place(second), place(to)}});
  }
  void set_advance(Fixed advance) override { letter.width = advance; }
  void add_stem(bool is_vertical, Fixed at, Fixed width) override {
    letter.stems.back().insert({is_vertical, at, width});
  }
  // The piece notes the number of the set before that set is added: a letter begins with set 0, so
  // the first call notes 1.
  void start_stems() override {
    letter.pieces.push_back({Kind::Stems, {}, letter.stems.size()});
    letter.stems.emplace_back();
  }
};

/// What stands behind a key: "/StdHW [31] def" or "/FontBBox {0 0 9 9} def".
std::optional<Object> value_of(std::string_view text, std::string_view key) {
  constexpr size_t longest = 1000;
  // A delimiter has to follow the key, so a longer name that begins the same is passed over. The
  // first full match decides: if its value cannot be read, no later one is tried.
  for (size_t at = text.find(key); at != text.npos; at = text.find(key, at + 1)) {
    std::string rest(text.substr(at + key.size(), longest));
    if (rest.empty() || !parse::is_delimiter(rest[0])) continue;
    const size_t start = rest.find_first_not_of(" \r\n\t");
    if (start != rest.npos && rest[start] == '{') {
      rest[start] = '[';
      if (const size_t end = rest.find('}'); end != rest.npos) rest[end] = ']';
    }
    parse::Cursor cursor{rest};
    const auto value = parse::parse_value(cursor);
    return value ? std::optional(value->value) : std::nullopt;
  }
  return std::nullopt;
}

// A lone number gives a list of one, a missing key an empty list. What is not a number within a
// list becomes 0, so that the others keep their places.
std::vector<double> numbers_of(std::string_view text, std::string_view key) {
  std::vector<double> numbers;
  const auto value = value_of(text, key);
  if (!value) return numbers;
  if (const auto single = value->number()) return {*single};
  if (const auto* list = value->array())
    for (const Spanned& number : *list) numbers.push_back(number.value.number().value_or(0));
  return numbers;
}

/// How all letters are to be fitted to pixels.
std::string shared_hints(std::string_view secret, Fixed usual_width) {
  DictionaryWriter result;
  // Stops before the programs, in whose bytes a key could turn up by chance. When neither word is
  // found, the whole text is searched.
  const std::string_view text =
      secret.substr(0, std::min(secret.find("/Subrs"), secret.find("/CharStrings")));
  const struct {
    std::string_view name;
    int key;
    bool counts_on;  ///< each number from the one before
  } entries[] = {
      {"/BlueValues", 6, true},       {"/OtherBlues", 7, true},    {"/FamilyBlues", 8, true},
      {"/FamilyOtherBlues", 9, true}, {"/BlueScale", 1209, false}, {"/BlueShift", 1210, false},
      {"/BlueFuzz", 1211, false},     {"/StdHW", 10, false},       {"/StdVW", 11, false},
      {"/StemSnapH", 1212, true},     {"/StemSnapV", 1213, true},  {"/LanguageGroup", 1217, false}};
  for (const auto& [name, key, counts_on] : entries) {
    std::vector<double> numbers = numbers_of(text, name);
    if (numbers.empty() || numbers.size() > 14) continue;
    // From the back, so that the number before is still unchanged when it is subtracted: -15 0 700
    // 715 becomes -15 15 700 15.
    if (counts_on)
      for (size_t i = numbers.size() - 1; i > 0; --i) numbers[i] -= numbers[i - 1];
    else
      numbers.resize(1);
    result.add(numbers, key);
  }
  if (const auto bold = value_of(text, "/ForceBold"); bold && bold->boolean().value_or(false))
    result.add({1}, 1214);
  // Divides without a rest, as record counts only whole widths and answers 0 if there are none.
  // write_letter gets the same value: it leaves out a width equal to it and writes others as the
  // difference.
  const auto width = static_cast<double>(usual_width / fixed_one);
  result.add({width}, 20);  // of letters that say nothing
  result.add({width}, 21);  // from which the others count
  return result.bytes;
}

/// The outline that is filled, however it was drawn.
std::vector<std::vector<LetterShape::Point>> contours_of(const LetterShape& shape) {
  std::vector<std::vector<LetterShape::Point>> contours;
  using Kind = LetterShape::Step::Kind;
  for (const auto& step : shape.steps) {
    if (step.kind == Kind::Move) contours.emplace_back();
    if (step.kind == Kind::Close || contours.empty()) continue;
    contours.back().insert(contours.back().end(), step.points.begin(),
                           step.points.begin() + (step.kind == Kind::Curve ? 3 : 1));
  }
  // One font may draw a line back to the start where the other leaves that to the closing, so a
  // repeated start is dropped before they are compared.
  for (auto& contour : contours)
    while (contour.size() > 1 && contour.back() == contour.front()) contour.pop_back();
  std::erase_if(contours, [](const auto& contour) { return contour.size() < 2; });
  return contours;
}

bool look_alike(const LetterShape& a, const LetterShape& b) {
  constexpr float tolerance = 0.0006f;
  const auto near = [](LetterShape::Point one, LetterShape::Point other) {
    return std::abs(one.x - other.x) < tolerance && std::abs(one.y - other.y) < tolerance;
  };
  return std::ranges::equal(
      contours_of(a), contours_of(b),
      [&](const auto& one, const auto& other) { return std::ranges::equal(one, other, near); });
}

/// Fonts with other units, outlines in place of areas, or several weights in one stay as they are.
bool is_usual(std::string_view clear, std::vector<double> matrix) {
  const std::vector<double> paint = numbers_of(clear, "/PaintType");
  // The matrix is a copy, so the slant is forgiven here but still written by compact_type1. The
  // comparison also demands six numbers, on which matrix[2] relies there.
  if (matrix.size() == 6) matrix[2] = 0;  // askew
  return matrix == std::vector<double>{0.001, 0, 0, 0.001, 0, 0} &&
         (paint.empty() || paint[0] == 0) && clear.find("/WeightVector") == clear.npos;
}

/// Answers how wide most letters are; nothing when the new format has no word for what they do.
std::optional<Fixed> record(const Type1Letters& font, const std::vector<std::string_view>& names,
                            std::vector<CompactLetter>& letters) {
  std::map<Fixed, size_t> widths;
  for (size_t i = 0; i < names.size(); ++i) {
    const auto program = font.programs().find(names[i]);
    // .notdef may have no program; its letter then stays empty, with a width of 0.
    if (program == font.programs().end()) continue;
    Recorder recorder(font);
    recorder.run(program->second);
    if (!recorder.was_plain()) return std::nullopt;
    letters[i] = std::move(recorder.letter);
    if (const Fixed width = letters[i].width;
        width % fixed_one == 0 && std::abs(width) < INT16_MAX * fixed_one)
      ++widths[width];
  }
  // The map is in order of width and the first maximum wins: if 500 and 600 occur equally often,
  // 500 is taken.
  const auto usual =
      std::ranges::max_element(widths, {}, [](const auto& entry) { return entry.second; });
  return usual == widths.end() ? 0 : usual->first;
}

}  // namespace

std::optional<std::string> compact_type1(std::string_view font) {
  const std::string_view clear = font.substr(0, font.find("eexec"));
  const auto program = FontProgram::read(font);
  const auto letters = Type1Letters::read(font);
  const std::vector<double> matrix = numbers_of(clear, "/FontMatrix");
  if (!program || !letters || !is_usual(clear, matrix)) return std::nullopt;

  // Letters with a code of their own come first.
  std::map<std::string_view, std::vector<uint8_t>> codes;
  std::vector<std::string_view> names{".notdef"};
  for (const auto& [code, name] : program->encoding)
    if (name != ".notdef" && letters->programs().contains(name)) {
      if (!codes.contains(name)) names.push_back(name);
      codes[name].push_back(code);
    }
  // The encoding lists the codes of glyphs 1 to `encoded` without naming the glyphs, which is why
  // letters with codes must stand in front.
  const size_t encoded = names.size() - 1;
  for (const auto& [name, text] : letters->programs())
    if (name != ".notdef" && !codes.contains(name)) names.push_back(name);
  if (names.size() > UINT16_MAX || encoded > UINT8_MAX) return std::nullopt;

  std::vector<CompactLetter> drawn(names.size());
  const auto usual_width = record(*letters, names, drawn);
  if (!usual_width) return std::nullopt;
  std::vector<std::string> programs;
  for (const CompactLetter& letter : drawn) {
    auto written = write_letter(letter, *usual_width);
    if (!written) return std::nullopt;
    programs.push_back(std::move(*written));
  }

  std::vector<std::string> strings;
  const auto& standard = standard_strings();
  // New strings are numbered on from the standard ones: with n of those, the first is n and the
  // next n + 1. All calls must come before `whole`, which writes the strings and whose length
  // depends on them.
  const auto number_of = [&](std::string_view text) {
    const auto known = std::ranges::find(standard, text);
    if (known == standard.end()) strings.emplace_back(text);
    return known != standard.end() ? static_cast<size_t>(known - standard.begin())
                                   : standard.size() + strings.size() - 1;
  };
  // The zero byte is the format of the charset: a plain row of two-byte name numbers, from glyph 1
  // on.
  std::string charset(1, '\0'), encoding, more_codes;
  for (size_t i = 1; i < names.size(); ++i) {
    const size_t number = number_of(names[i]);
    add_bytes(charset, number, 2);
    if (i > encoded) continue;
    const auto& own = codes[names[i]];
    // The first code goes into the row, further ones into a supplement of three bytes each. A
    // letter with the codes 32 and 160 puts 32 here, and 160 with the number of its name there.
    encoding += static_cast<char>(own[0]);
    for (size_t k = 1; k < own.size(); ++k)
      add_bytes(more_codes, own[k], 1), add_bytes(more_codes, number, 2);
  }
  if (!program->encoding.empty()) {
    std::string head{static_cast<char>(more_codes.empty() ? 0 : 0x80), static_cast<char>(encoded)};
    encoding.insert(0, head);
    if (!more_codes.empty()) encoding += static_cast<char>(more_codes.size() / 3) + more_codes;
  }

  const auto name = value_of(clear, "/FontName");
  const auto notice = value_of(clear, "/Notice");
  std::optional<size_t> notice_number;
  if (notice && notice->string()) notice_number = number_of(*notice->string());
  const std::vector<double> box = numbers_of(clear, "/FontBBox");
  const std::string hints = shared_hints(type1_private_part(font), *usual_width);
  const std::string list = write_list(programs);
  // Its length does not depend on the places in it.
  const auto whole = [&](size_t start) {
    // `start` is where the charset begins. Encoding, programs and private dictionary follow it,
    // and the places below hold only if the parts are joined in this order.
    DictionaryWriter top;
    if (notice_number) top.add({static_cast<double>(*notice_number)}, 1);
    if (matrix[2] != 0) top.add(matrix, 1207);
    if (box.size() == 4) top.add(box, 5);
    if (!encoding.empty()) top.add_places({start + charset.size()}, 16);
    top.add_places({start}, 15);
    top.add_places({start + charset.size() + encoding.size()}, 17);
    top.add_places({hints.size(), start + charset.size() + encoding.size() + list.size()}, 18);
    // The length is given because the second byte is zero, which would otherwise end the string. A
    // name that is missing or has 128 bytes or more is replaced by "Font".
    return std::string("\1\0\4\4", 4) +
           write_list(
               {name && name->name() && name->name()->size() < 128 ? *name->name() : "Font"}) +
           write_list({top.bytes}) + write_list(strings) + write_list({});
  };
  // The inner call only measures: if it gives 120 bytes, the outer one is told that the charset
  // begins at 120.
  std::string result = whole(whole(0).size()) + charset + encoding + list + hints;

  const auto check = Outlines::open(SourceBytes::own(std::string(result)));
  if (!check) return std::nullopt;
  // Glyph i has to look like the letter names[i]; a single difference gives up the whole font.
  for (size_t i = 0; i < names.size(); ++i)
    if (!look_alike(letters->letter(names[i]), check->glyph(static_cast<uint32_t>(i))))
      return std::nullopt;
  return result;
}

}  // namespace pdf_editor::pdf::fonts
