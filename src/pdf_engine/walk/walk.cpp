/*
 * Plays the content streams of a page, a form or a letter operator by operator and tells a Visitor
 * what they show. A StreamWalk gathers operands until an operator comes, passes the operation to
 * the visitor, then lets it change the graphics state, from which paths, texts and pictures get
 * their places. Forms, patterns, masks and letters go through enter, which starts a further
 * StreamWalk with a state of its own. Walk holds what these share: the fonts and streams already
 * read, the bytes that may still be spent, and the flags from which the outcome is made.
 */
#include "pdf_engine/walk/walk.h"

#include <algorithm>
#include <set>

#include "pdf_engine/pdf/parse.h"
#include "pdf_engine/pdf/stream_filter.h"

namespace pdf_editor::content::walk {

using lexer::Token;
using pdf::Dictionary;
using pdf::Object;
using pdf::Reader;
using pdf::Reference;
using pdf::Span;
using Kind = Stream::Kind;

namespace {

constexpr int deepest_stream = 24;
/// What one page may have read, forms as often as they are drawn.
constexpr uint64_t most_bytes = uint64_t{1} << 30;
// Taken for each stream on top of its bytes, so that tiny ones drawn over and over come to an end
// too: 2^30 / 4096 allows 262144 at most.
constexpr uint64_t cost_of_a_stream = 4096;
constexpr size_t most_kept_bytes = size_t{64} << 20;
constexpr size_t most_operands = 1 << 20;
constexpr size_t most_marks = 1000;  // open at once

// Asked last in handle: an operator listed here without a branch there, such as "d" or "ri",
// passes quietly, and one not listed is reported as unread.
bool is_known(std::string_view operation) {
  static constexpr std::string_view known[] = {
      "b",  "B",  "b*", "B*", "BDC", "BI",  "BMC", "BT", "BX", "c",  "cm", "CS", "cs", "d",  "d0",
      "d1", "Do", "DP", "EI", "EMC", "ET",  "EX",  "f",  "F",  "f*", "G",  "g",  "gs", "h",  "i",
      "ID", "j",  "J",  "K",  "k",   "l",   "m",   "M",  "MP", "n",  "q",  "Q",  "re", "RG", "rg",
      "ri", "s",  "S",  "SC", "sc",  "SCN", "scn", "sh", "T*", "Tc", "Td", "TD", "Tf", "Tj", "TJ",
      "TL", "Tm", "Tr", "Ts", "Tw",  "Tz",  "v",   "w",  "W",  "W*", "y",  "'",  "\""};
  return std::ranges::find(known, operation) != std::end(known);
}

}  // namespace

// `glyph.at` is measured along the line, with size and scale already in it, so it is x in
// horizontal writing and y in vertical. Vertical glyphs have an origin of their own, given for
// size 1, which is taken off before the matrix brings the point to the page.
Place ShownText::origin(const Glyph& glyph) const {
  const TextState& text = operation.state.text;
  if (!text.font->is_vertical()) return matrix(glyph.at, text.rise);
  auto [x, y] = text.font->vertical_origin(glyph.code.value);
  return matrix(-x * text.size * text.scale, glyph.at - y * text.size + text.rise);
}

// Stays in the space before `matrix`, unlike origin, so callers have to map it themselves. A
// negative size or scale swaps the sides, which min and max put right.
pdf::Rect ShownText::box(const Glyph& glyph) const {
  const TextState& text = operation.state.text;
  double left = glyph.at, low = text.rise;
  if (text.font->is_vertical()) {
    auto [x, y] = text.font->vertical_origin(glyph.code.value);
    left = -x * text.size * text.scale;
    low += glyph.at - y * text.size;
  }
  double right = left + text.font->width(glyph.code.value) * text.size * text.scale;
  double bottom = low + text.font->descent() * text.size;
  double top = low + text.font->ascent() * text.size;
  return {std::min(left, right), std::min(bottom, top), std::max(left, right),
          std::max(bottom, top)};
}

bool Path::is_filled() const {
  std::string_view name = operation.name;
  return name.starts_with('f') || name.starts_with('F') || name.starts_with('B') ||
         name.starts_with('b');
}
bool Path::is_stroked() const {
  std::string_view name = operation.name;
  return name == "S" || name == "s" || name.starts_with('B') || name.starts_with('b');
}
// Control points count as well, so the box may be larger than the curve. Without any points it
// stays inside out, and a clip cut with it has nothing left.
pdf::Rect Path::box() const {
  pdf::Rect box{INFINITY, INFINITY, -INFINITY, -INFINITY};
  for (const PathPart& part : parts)
    for (int i = 0; i < (part.operation == 'c' ? 3 : part.operation == 'h' ? 0 : 1); ++i)
      box = {std::min(box.left, part.points[i].x), std::min(box.bottom, part.points[i].y),
             std::max(box.right, part.points[i].x), std::max(box.top, part.points[i].y)};
  return box;
}

namespace {

/// Readers take data behind a filter that they do not know for what it says.
Result<Reader::Decoded, pdf::ReadError> content_of(const Reader& reader,
                                                   const pdf::FetchedObject& stream) {
  auto content = reader.decode_stream(stream);
  if (content || content.error().kind != pdf::ReadError::Kind::Unsupported) return content;
  // Only a lone filter, also one in an array, can be passed over: with several, the raw bytes may
  // be wrapped in a known one as well. The result is marked as damaged, which makes the outcome
  // doubtful.
  const Object filter = reader.resolve(*stream.dictionary(), "Filter");
  if (filter.array() && filter.array()->size() > 1) return content;
  return Reader::Decoded{.data = TRY(reader.raw_stream(stream)), .damaged = true};
}

}  // namespace

/// One stream; those that it draws get walks of their own.
class StreamWalk {
 public:
  StreamWalk(Walk& walk, Visitor& visitor, const Stream& stream, GraphicsState state)
      : walk_(walk), reader_(*walk.reader_), visitor_(visitor), stream_(stream) {
    state_ = std::move(state);
  }

  // Each word is read into the slot behind the operands, and only a value keeps its slot, by
  // raising `used_`; that of an operator is written over next. The visitor gets the operation
  // before handle applies it, so it sees the state that held until then.
  void run() {
    size_t position = 0;
    bool is_in_array = false;
    std::string_view content = stream_.content;
    while (true) {
      if (used_ == tokens_.size()) tokens_.emplace_back();
      Token& token = tokens_[used_];
      if (!lexer::next_token(content, position, token)) {
        if (position >= content.size()) break;
        // One bad spot does not cost the page.
        walk_.doubtful_ = true;
        // A string is read once more in the forgiving way and goes on as a normal operand;
        // anything else is stepped over byte by byte.
        if (!lexer::next_broken_string(content, position, token)) {
          is_picture_open_ |= content.substr(position).starts_with("BI");
          ++position;
          continue;
        }
      }
      bool is_value = token.kind != Token::Kind::Operator && token.kind != Token::Kind::InlineImage;
      if (token.kind == Token::Kind::ArrayStart) is_in_array = true;
      if (token.kind == Token::Kind::ArrayEnd) is_in_array = false;
      // What stands among the texts of an array is no operator: readers skip it.
      if (is_in_array && !is_value) continue;
      if (is_value || token.text == "true" || token.text == "false" || token.text == "null") {
        if (++used_ > most_operands) used_ = 0;
        continue;
      }
      Span span = token.span;
      if (used_ > 0) span.start = tokens_[0].span.start;
      std::string name = token.kind == Token::Kind::InlineImage ? "BI" : std::move(token.text);
      Operation operation{stream_, name, {tokens_.data(), used_}, span, state_, marks_};
      visitor_.operation(operation);
      handle(operation);
      used_ = 0;
    }
    if (used_ > 0) unread({tokens_[0].span.start, content.size()});
  }

 private:
  struct FontEntry {
    std::shared_ptr<const ShownFont> font;
    std::optional<Reference> object;
  };

  /// The last `count`: what stands before them belongs to nothing.
  static std::vector<double> numbers(const Operation& operation, size_t count) {
    // From "9 1 2 Td" with a count of 2 come 1 and 2. Fewer come back when fewer are there, so
    // callers have to look at the size or fill up.
    std::vector<double> numbers;
    for (const Token& operand : operation.operands)
      if (operand.kind == Token::Kind::Number) numbers.push_back(operand.number);
    if (numbers.size() > count)
      numbers.erase(numbers.begin(), numbers.end() - static_cast<ptrdiff_t>(count));
    return numbers;
  }
  /// Those that are missing in front are 0, as they are when the page is drawn.
  static Matrix matrix(const Operation& operation) {
    auto n = numbers(operation, 6);
    n.insert(n.begin(), 6 - n.size(), 0);
    return {n[0], n[1], n[2], n[3], n[4], n[5]};
  }
  double number(const Operation& operation, double otherwise = 0) const {
    for (size_t i = operation.operands.size(); i-- > 0;)
      if (operation.operands[i].kind == Token::Kind::Number) return operation.operands[i].number;
    return otherwise;
  }
  // The last name. It points into `tokens_` and stays good while a stream is entered, since the
  // walk of that one has tokens of its own.
  static const std::string* name_operand(const Operation& operation) {
    for (size_t i = operation.operands.size(); i-- > 0;)
      if (operation.operands[i].kind == Token::Kind::Name) return &operation.operands[i].text;
    return nullptr;
  }

  /// An entry of the resources, as it stands there: mostly a reference.
  const Object* resource(std::string_view category, std::string_view name) {
    // Each category is resolved once and then kept, even when it is missing. Entries found further
    // out are copied in, so the next search ends here. Such a copy may move the others, so a
    // pointer from this method is good only until the next call for the same category.
    auto [known, is_new] = categories_.try_emplace(std::string(category));
    if (is_new)
      if (auto found = reader_.resolve_dictionary(reader_.resolve(*stream_.resources, category)))
        known->second = std::move(*found);
    if (const Object* value = known->second.get(name)) return value;
    for (const pdf::DictEntry& entry : known->second.entries)  // written in another way
      if (entry.key.size() != name.size() && pdf::decode_name(entry.key) == pdf::decode_name(name))
        return &entry.value;
    // Forms should have all that they use, but viewers look in what is around them, too.
    for (const Stream* around = stream_.parent; around; around = around->parent) {
      if (!around->resources) continue;
      auto found = reader_.resolve_dictionary(reader_.resolve(*around->resources, category));
      const Object* value = found ? found->get(name) : nullptr;
      if (!value) continue;
      pdf::DictEntry& entry = known->second.entries.emplace_back();
      entry.key = name;
      entry.value = *value;
      return &entry.value;
    }
    return nullptr;
  }

  void handle(const Operation& operation) {
    std::string_view name = operation.name;
    if (name == "q") {
      if (saved_.size() < most_operands) saved_.push_back(state_);
    } else if (name == "Q") {
      if (saved_.empty()) return;
      state_ = std::move(saved_.back());
      saved_.pop_back();
    } else if (name == "cm") {
      state_.matrix = matrix(operation).then(state_.matrix);
    } else if (name == "w") {
      state_.line_width = number(operation);
    } else if (name == "gs") {
      set_graphics_state(operation);
    } else if (name == "Do") {
      draw(operation);
    } else if (name == "BI") {
      visitor_.picture({operation, std::nullopt});
    } else if (name == "g" || name == "rg" || name == "k" || name == "cs") {
      state_.fill = operation.text();
    } else if (name == "sc" || name == "scn" || name == "SCN") {
      if (name != "SCN") add_colour(operation);
      // The pattern hangs on the matrix that the stream began with, so an earlier "cm" does not
      // shift it.
      if (const std::string* pattern = name_operand(operation))
        if (const Object* value = resource("Pattern", *pattern); value && value->reference())
          enter(Kind::Pattern, *value->reference(), *pattern, stream_.matrix, operation.span);
    } else if (name == "BMC" || name == "BDC") {
      open_mark(operation);
    } else if (name == "EMC") {
      if (!marks_.empty()) marks_.pop_back();
    } else if (!handle_path(operation) && !handle_text(operation) && !is_known(name)) {
      unread(operation.span);
    }
  }
  void unread(const Span& span) {
    // The data of a picture without an end looks like anything.
    if (!is_picture_open_) visitor_.unread(stream_, span);
  }

  // Points go into `parts_` already mapped to the page, since "cm" may change the matrix before
  // the path is painted. A painting operator hands the parts over and clears them. False means
  // that the operator is not one for paths or lacks what it needs.
  bool handle_path(const Operation& operation) {
    std::string_view name = operation.name;
    auto add = [&](char kind, std::initializer_list<Place> points) {
      PathPart part{kind, {}};
      std::ranges::copy(points, part.points.begin());
      parts_.push_back(part);
    };
    const size_t count = name == "m" || name == "l"                   ? 2
                         : name == "v" || name == "y" || name == "re" ? 4
                         : name == "c"                                ? 6
                                                                      : 0;
    auto n = count > 0 ? numbers(operation, count) : std::vector<double>();
    // An "m" or "l" with too few numbers is passed over; the others are filled up with zeros in
    // front: "5 6 re" counts as 0 0 5 6.
    if (name != "m" && name != "l") n.insert(n.begin(), count - n.size(), 0);
    auto at = [&](size_t i) { return state_.matrix(n[i], n[i + 1]); };
    if ((name == "m" || name == "l") && n.size() >= 2) {
      add(name[0], {at(0)});
    } else if (name == "c" && n.size() >= 6) {
      add('c', {at(0), at(2), at(4)});
    } else if (name == "v" && n.size() >= 4 && !parts_.empty()) {
      // The first control point of "v" is the place reached so far: the third point of a curve,
      // the first of any other part.
      const PathPart& last = parts_.back();
      add('c', {last.points[last.operation == 'c' ? 2 : 0], at(0), at(2)});
    } else if (name == "y" && n.size() >= 4) {
      add('c', {at(0), at(2), at(2)});
    } else if (name == "re" && n.size() >= 4) {
      const Matrix& m = state_.matrix;
      add('m', {m(n[0], n[1])});
      add('l', {m(n[0] + n[2], n[1])});
      add('l', {m(n[0] + n[2], n[1] + n[3])});
      add('l', {m(n[0], n[1] + n[3])});
      add('h', {m(n[0], n[1])});
    } else if (name == "h") {
      add('h', {parts_.empty() ? Place() : parts_.back().points[0]});
    } else if (name == "W" || name == "W*") {
      // Only noted: the clip is cut by the next painting operator, and the path can still grow
      // until then. The span of this word does not join `construction_`.
      clips_ = true;
      return true;
    } else if (name == "n" || name == "S" || name == "s" || name == "f" || name == "F" ||
               name == "f*" || name == "B" || name == "B*" || name == "b" || name == "b*") {
      Path path{operation, parts_, construction_, clips_};
      visitor_.path(path);
      // Cut only after the visitor has seen the path, and to its box, not its shape: a clip from 0
      // to 100 and a path from 50 to 150 leave 50 to 100.
      if (clips_) state_.clip = common_part(state_.clip, path.box());
      parts_.clear();
      construction_.clear();
      clips_ = false;
      return true;
    } else {
      return false;
    }
    construction_.push_back(operation.span);
    return true;
  }

  bool handle_text(const Operation& operation) {
    std::string_view name = operation.name;
    TextState& text = state_.text;
    if (name == "Tj" || name == "TJ") {
      show(operation);
    } else if (name == "'" || name == "\"") {
      if (auto n = numbers(operation, 2); name == "\"" && n.size() >= 2)
        text.word_spacing = n[0], text.char_spacing = n[1];
      move(0, -text.leading);
      show(operation);
    } else if (name == "Tf") {
      text.size = number(operation);
      if (const std::string* font = name_operand(operation)) set_font(*font);
    } else if (name == "Td" || name == "TD") {
      auto n = numbers(operation, 2);
      n.insert(n.begin(), 2 - n.size(), 0);
      // "0 -12 TD" sets a leading of 12, so a "T*" behind it goes down by 12 again.
      if (name == "TD") text.leading = -n[1];
      move(n[0], n[1]);
    } else if (name == "Tm") {
      place(matrix(operation));
    } else if (name == "BT") {
      place({});
    } else if (name == "T*") {
      move(0, -text.leading);
    } else if (name == "Tc") {
      text.char_spacing = number(operation);
    } else if (name == "Tw") {
      text.word_spacing = number(operation);
    } else if (name == "Tz") {
      text.scale = number(operation, 100) / 100;
    } else if (name == "TL") {
      text.leading = number(operation);
    } else if (name == "Ts") {
      text.rise = number(operation);
    } else if (name == "Tr") {
      text.mode = static_cast<int>(std::clamp(number(operation), 0., 7.));
    } else {
      return false;
    }
    return true;
  }

  // Start of the line and pen fall together here; only show moves the pen on alone. Text shown
  // next does not continue the one before.
  void place(const Matrix& matrix) {
    line_ = pen_ = matrix;
    continues_ = false;
  }
  // Counts from the start of the line and not from the pen: after text of width 40, "0 -12 Td"
  // still goes back to the left edge.
  void move(double x, double y) { place(Matrix{1, 0, 0, 1, x, y}.then(line_)); }

  void set_font(const std::string& name) {
    auto [known, is_new] = fonts_.try_emplace(name);
    if (is_new) {
      const Object* value = resource("Font", name);
      // Readers draw the text all the same, in a font of their own.
      static const Object none = Object(Dictionary());
      known->second.font = walk_.font(value ? *value : none);
      if (!known->second.font) known->second.font = walk_.font(none);
      if (value && value->reference()) known->second.object = *value->reference();
    }
    state_.text.font = known->second.font;
    state_.text.font_object = known->second.object;
    state_.text.font_name = name;
  }

  // Lays the glyphs out along the line, with `shown.end` as the running sum, then tells the
  // visitor and moves the pen by that sum. Size and scale are already in the sum, so the matrix of
  // the text must not apply them again.
  void show(const Operation& operation) {
    const TextState& text = state_.text;
    if (!text.font) {
      walk_.doubtful_ = true;
      unread(operation.span);
      return;
    }
    const ShownFont& font = *text.font;
    bool vertical = font.is_vertical();
    double scale = vertical ? 1 : text.scale;
    ShownText shown{operation, pen_.then(state_.matrix), {}, 0, continues_};
    for (uint32_t i = 0; i < operation.operands.size(); ++i) {
      const Token& operand = operation.operands[i];
      // In thousandths of the size, against the direction of writing: 120 at size 10 and scale 1
      // takes 1.2 off.
      if (operand.kind == Token::Kind::Number && operation.name == "TJ")
        shown.end -= operand.number / 1000 * text.size * scale;
      if (operand.kind != Token::Kind::String) continue;
      std::string_view bytes = operand.text;
      for (uint32_t byte = 0; byte < bytes.size();) {
        ShownFont::Code code = font.next_code(bytes.substr(byte));
        double spacing = text.char_spacing;
        // Word spacing goes to the one-byte code 32 alone, not to a longer code with that value.
        if (code.length == 1 && code.value == ' ') spacing += text.word_spacing;
        Glyph glyph{
            code,           i, byte, shown.end, font.advance(code.value) * text.size * scale,
            spacing * scale};
        shown.end += glyph.advance + glyph.spacing;
        shown.glyphs.push_back(glyph);
        byte += code.length;
      }
    }
    visitor_.text(shown);
    if (font.kind() == ShownFont::Kind::Type3) draw_letters(shown);
    // The shift goes in front of the pen's matrix, so it follows the slant and size in there.
    // `line_` stays where it is, for the next "Td" to count from.
    pen_ =
        (vertical ? Matrix{1, 0, 0, 1, 0, shown.end} : Matrix{1, 0, 0, 1, shown.end, 0}).then(pen_);
    continues_ = true;
  }

  void draw_letters(const ShownText& shown) {
    const TextState text = state_.text;
    auto programs =
        reader_.resolve_dictionary(reader_.resolve(text.font->dictionary(), "CharProcs"));
    if (!programs) return;
    std::set<uint32_t> drawn;
    for (const Glyph& glyph : shown.glyphs) {
      // Each code is entered once for each text shown, at the place where it comes first; repeats
      // add no further streams.
      if (!drawn.insert(glyph.code.value).second) continue;
      std::string_view name = text.font->glyph_name(glyph.code.value);
      for (const pdf::DictEntry& entry : programs->entries) {
        if (name.empty() || pdf::decode_name(entry.key) != name || !entry.value.reference())
          continue;
        // The font's matrix brings a letter to size 1, this one to its size and place on the line,
        // and `shown.matrix` to the page. With a font matrix of 0.001 and size 10, 500 units
        // become 5.
        Matrix size{text.size * text.scale, 0, 0, text.size, glyph.at, text.rise};
        enter(Kind::Glyph, *entry.value.reference(), entry.key,
              Matrix::of(text.font->glyph_matrix()).then(size).then(shown.matrix),
              shown.operation.span, &text.font->dictionary());
        break;
      }
    }
  }

  /// Behind the colour space, which stays the first of the two.
  void add_colour(const Operation& operation) {
    // "/Cs1 cs 0.2 scn" followed by "0.7 scn" becomes "/Cs1 cs 0.7 scn": the text is cut behind "
    // cs" before the new colour joins. After "0 g" there is no colour space to keep, and the
    // colour stands alone.
    size_t space = state_.fill.find(" cs");
    if (space != std::string::npos)
      state_.fill.resize(space + 3);
    else
      state_.fill.clear();
    state_.fill.append(state_.fill.empty() ? "" : " ").append(operation.text());
  }

  void set_graphics_state(const Operation& operation) {
    const std::string* name = name_operand(operation);
    const Object* value = name ? resource("ExtGState", *name) : nullptr;
    auto settings = value ? reader_.resolve_dictionary(*value) : std::nullopt;
    if (!settings) return;
    if (auto width = reader_.resolve(*settings, "LW").number()) state_.line_width = *width;
    Object font = reader_.resolve(*settings, "Font");
    if (font.array() && font.array()->size() == 2)
      if (auto found = walk_.font(font.array()->front().value)) {
        state_.text.font = found;
        state_.text.font_name.clear();
        state_.text.font_object.reset();
        if (const Reference* id = font.array()->front().value.reference())
          state_.text.font_object = *id;
        state_.text.size = reader_.resolve(font.array()->back().value).number().value_or(0);
      }
    // The mask is laid out by the matrix that holds at this "gs"; a later "cm" does not move it. A
    // mask given as a name, such as /None, is no dictionary and enters nothing.
    if (auto mask = reader_.resolve_dictionary(reader_.resolve(*settings, "SMask")))
      if (const Object* group = mask->get("G"); group && group->reference())
        enter(Kind::Mask, *group->reference(), *name, state_.matrix, operation.span);
  }

  void draw(const Operation& operation) {
    const std::string* name = name_operand(operation);
    const Object* value = name ? resource("XObject", *name) : nullptr;
    if (!value || !value->reference()) return;
    auto object = reader_.get_object(*value->reference());
    if (!object || !object->is_stream) return;
    Object kind = reader_.resolve(*object->dictionary(), "Subtype");
    if (kind.is_name("Image"))
      visitor_.picture({operation, *value->reference()});
    else if (kind.is_name("Form"))
      enter(Kind::Form, *value->reference(), *name, state_.matrix, operation.span);
  }

  void open_mark(const Operation& operation) {
    MarkedContent mark{.span = operation.span};
    const auto& operands = operation.operands;
    if (!operands.empty() && operands[0].kind == Token::Kind::Name) mark.tag = operands[0].text;
    if (operands.size() == 2 && operands[1].kind == Token::Kind::Name) {
      if (const Object* value = resource("Properties", operands[1].text)) {
        if (auto found = reader_.resolve_dictionary(*value)) mark.properties = std::move(*found);
        if (value->reference()) mark.object = *value->reference();
      }
    } else if (operands.size() > 2 && operands[1].kind == Token::Kind::DictStart) {
      // The operands are a flat row of words, so the dictionary is parsed once more from its bytes
      // in the stream, beginning at "<<".
      pdf::parse::Cursor cursor{stream_.content, operands[1].span.start};
      auto value = pdf::parse::parse_value(cursor);
      if (value && value->value.dictionary()) mark.properties = *value->value.dictionary();
    }
    if (marks_.size() < most_marks) marks_.push_back(std::move(mark));
  }

  // Walks one further stream in place. The checks go from cheap to dear: a stream within itself,
  // depth, budget, the visitor's word, and only then loading. The nested walk has its own copy of
  // the state, so nothing it changes there comes back here.
  void enter(Kind kind, Reference id, const std::string& name, const Matrix& around, Span drawn_by,
             const Dictionary* font = nullptr) {
    int depth = 0;
    // A stream that is already open further up is left out quietly, or it would draw itself
    // without end. The count includes this stream: with 24 open one more may begin, with 25 the
    // walk is marked as stopped.
    for (const Stream* above = &stream_; above; above = above->parent, ++depth)
      if (above->object == id) return;
    if (depth > deepest_stream || walk_.bytes_left_ < cost_of_a_stream) {
      walk_.stopped_ = true;
      return;
    }
    walk_.bytes_left_ -= cost_of_a_stream;
    Stream stream{kind, id, around, &stream_, drawn_by, name};
    if (!visitor_.enter(stream)) return;
    // Holding the shared pointer keeps content and dictionary alive while nested walks load more,
    // as load may empty its store in the meantime.
    auto loaded = walk_.load(id);
    if (!loaded || loaded->content.size() > walk_.bytes_left_) {
      (loaded ? walk_.stopped_ : walk_.doubtful_) = true;
      return;
    }
    // Charged on each entry, also when the bytes come from the store.
    walk_.bytes_left_ -= loaded->content.size();

    GraphicsState state = state_;
    std::optional<Dictionary> own;
    stream.content = loaded->content;
    stream.dictionary = loaded->object.dictionary();
    // Its own resources come first, then for a letter those of the font, then those around. `own`
    // has to outlive run, as the stream only points to it.
    stream.resources = loaded->resources ? &*loaded->resources : stream_.resources;
    if (font && !loaded->resources)
      if ((own = reader_.resolve_dictionary(reader_.resolve(*font, "Resources"))))
        stream.resources = &*own;
    if (kind != Kind::Glyph) stream.matrix = form_matrix(reader_, *stream.dictionary).then(around);
    if (kind == Kind::Pattern) state = GraphicsState();
    if (state.fill.find('/') != std::string::npos) state.fill.clear();  // named elsewhere
    state.matrix = stream.matrix;
    // The box cuts the clip for forms only, and is mapped to the page first, as the clip is kept
    // there.
    if (auto box = pdf::read_box(reader_, reader_.resolve(*stream.dictionary, "BBox")))
      if (kind == Kind::Form) {
        auto [x0, y0, x1, y1] = *box;
        state.clip = common_part(state.clip, bounds(stream.matrix, {x0, y0, x1, y1}));
      }
    visitor_.begin(stream);
    StreamWalk(walk_, visitor_, stream, std::move(state)).run();
    visitor_.end(stream);
  }

  friend class Walk;
  Walk& walk_;
  const Reader& reader_;
  Visitor& visitor_;
  const Stream& stream_;
  GraphicsState state_;
  std::vector<GraphicsState> saved_;
  std::vector<MarkedContent> marks_;
  std::vector<Token>
      tokens_;  // the operands, then whatever older ones left: their memory serves again
  size_t used_ = 0;
  Matrix line_, pen_;
  bool continues_ = false;
  bool is_picture_open_ = false;
  std::vector<PathPart> parts_;
  std::vector<Span> construction_;
  bool clips_ = false;
  std::map<std::string, Dictionary, std::less<>> categories_;
  std::map<std::string, FontEntry, std::less<>> fonts_;
};

std::shared_ptr<const ShownFont> Walk::font(const Object& value) {
  // Only fonts behind a reference are kept, under that reference; others are read anew each time.
  // One that cannot be read is kept as null and not tried again.
  if (!value.reference()) return ShownFont::read(*reader_, value);
  auto [known, is_new] = fonts_.try_emplace(*value.reference());
  if (is_new) known->second = ShownFont::read(*reader_, value);
  return known->second;
}

std::shared_ptr<const Walk::Loaded> Walk::load(Reference id) {
  if (auto known = streams_.find(id); known != streams_.end()) return known->second;
  auto object = reader_->get_object(id);
  if (!object || !object->is_stream) return nullptr;
  auto content = content_of(*reader_, *object);
  if (!content || !content->picture_filter.empty()) return nullptr;
  if (content->damaged) doubtful_ = true;
  auto loaded = std::make_shared<Loaded>();
  loaded->content = std::move(content->data);
  loaded->resources =
      reader_->resolve_dictionary(reader_->resolve(*object->dictionary(), "Resources"));
  loaded->object = std::move(*object);
  // The whole store goes at once when the next stream would take it beyond the bound; walks under
  // way hold pointers of their own. A single stream larger than the bound is still kept.
  if (kept_bytes_ + loaded->content.size() > most_kept_bytes) streams_.clear(), kept_bytes_ = 0;
  kept_bytes_ += loaded->content.size();
  streams_[id] = loaded;
  return loaded;
}

Outcome Walk::outcome() const {
  return stopped_ ? Outcome::Stopped : doubtful_ ? Outcome::Doubtful : Outcome::Complete;
}

Outcome Walk::page(Reference page, Visitor& visitor) {
  bytes_left_ = most_bytes;
  stopped_ = false;
  Stream stream{.object = std::nullopt, .drawn_by = {}, .name = {}};
  if (!visitor.enter(stream)) return Outcome::Complete;
  PageContent content = page_content(*reader_, page);
  doubtful_ = !content.complete;
  stream.content = content.bytes;
  stream.resources = &content.resources;
  visitor.begin(stream);
  StreamWalk(*this, visitor, stream, {}).run();
  visitor.end(stream);
  return outcome();
}

Outcome Walk::form(Reference form, const Matrix& matrix, Visitor& visitor) {
  bytes_left_ = most_bytes;
  doubtful_ = stopped_ = false;
  static const Dictionary nothing;
  // An empty stream goes around the form, so that enter applies the same checks and charges as for
  // a form drawn by a page. Its resources must not be null, as a form without its own falls back
  // on them.
  Stream around{.object = std::nullopt, .matrix = matrix, .drawn_by = {}, .name = {}};
  around.resources = &nothing;
  StreamWalk(*this, visitor, around, {}).enter(Kind::Form, form, "", matrix, {});
  return outcome();
}

Outcome Walk::letter(const ShownFont& font, Reference program, Visitor& visitor) {
  bytes_left_ = most_bytes;
  doubtful_ = stopped_ = false;
  static const Dictionary nothing;
  // Goes only from glyph space to size 1, so the visitor gets places in units of the font size.
  // Resources come from the font when the program has none.
  const Matrix matrix = Matrix::of(font.glyph_matrix());
  Stream around{.object = std::nullopt, .matrix = matrix, .drawn_by = {}, .name = {}};
  around.resources = &nothing;
  StreamWalk(*this, visitor, around, {})
      .enter(Kind::Glyph, program, "", matrix, {}, &font.dictionary());
  return outcome();
}

PageContent page_content(const Reader& reader, Reference page) {
  PageContent content;
  std::set<Reference> met;
  auto node = reader.get_object(page);
  if (!node || !node->dictionary()) return content.complete = false, content;

  const Object* value = node->dictionary()->get("Contents");
  std::vector<Reference> streams;
  if (value) {
    Object contents = reader.resolve(*value);
    if (contents.array())
      streams = pdf::references_of(reader, contents).value_or(std::vector<Reference>());
    else if (value->reference())
      streams = {*value->reference()};
  }
  for (Reference id : streams) {
    if (content.bytes.size() > pdf::default_decoded_limit) {  // the same stream, over and over
      content.complete = false;
      break;
    }
    auto stream = reader.get_object(id);
    auto data = stream && stream->is_stream
                    ? content_of(reader, *stream)
                    : Result<Reader::Decoded, pdf::ReadError>(Reader::Decoded());
    if (!data || !data->picture_filter.empty() || data->damaged) content.complete = false;
    // The line feed keeps the last word of one stream apart from the first of the next.
    if (data && data->picture_filter.empty()) content.bytes.append(data->data.view()).append("\n");
  }

  // Goes up from the page until a node has resources; the nearest count whole, and nothing is
  // merged. `met` ends a chain of parents that runs in a circle.
  while (node && node->dictionary()) {
    if (auto found = reader.resolve_dictionary(reader.resolve(*node->dictionary(), "Resources"))) {
      content.resources = std::move(*found);
      break;
    }
    const Object* parent = node->dictionary()->get("Parent");
    if (!parent || !parent->reference() || !met.insert(*parent->reference()).second) break;
    node = reader.get_object(*parent->reference());
  }
  return content;
}

}  // namespace pdf_editor::content::walk
