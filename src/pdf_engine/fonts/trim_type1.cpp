#include "pdf_engine/fonts/trim_type1.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "pdf_engine/fonts/type1.h"
#include "pdf_engine/pdf/edit.h"
#include "pdf_engine/pdf/parse.h"

namespace pdf_editor::pdf::fonts {
namespace {

using parse::Cursor;

constexpr uint32_t letter_key = 4330;
/// Each is drawn to see that it stays the same.
constexpr size_t most_letters = 1000;
/// Parts that the font format itself gives a meaning.
constexpr int fixed_parts = 4;

/// One number or operation of a letter's program.
struct Step {
  size_t start = 0, end = 0;
  std::optional<int> number;
  int operation = -1;  ///< 1200 and more: those of two bytes
};
constexpr int call = 10, back = 11, call_other = 1216, take_answer = 1217;

std::vector<Step> steps_of(std::string_view program) {
  std::vector<Step> steps;
  const auto byte = [&](size_t i) {
    return i < program.size() ? static_cast<int>(static_cast<uint8_t>(program[i])) : 0;
  };
  for (size_t at = 0; at < program.size();) {
    Step step{at, at + 1, std::nullopt, -1};
    const int code = byte(at);
    if (code == 12) {
      step.operation = 1200 + byte(at + 1), ++step.end;
    } else if (code < 32) {
      step.operation = code;
    } else if (code < 247) {
      step.number = code - 139;
    } else if (code < 255) {
      const int value = (code - (code < 251 ? 247 : 251)) * 256 + byte(at + 1) + 108;
      step.number = code < 251 ? value : -value, ++step.end;
    } else {
      uint32_t whole = 0;
      for (size_t i = 1; i < 5; ++i) whole = whole << 8 | static_cast<uint32_t>(byte(at + i));
      step.number = static_cast<int32_t>(whole), step.end += 4;
    }
    at = step.end = std::min(step.end, program.size());
    steps.push_back(step);
  }
  return steps;
}

std::string number_text(int value) {
  if (value <= 107) return {static_cast<char>(value + 139)};
  if (value <= 1131)
    return {static_cast<char>(247 + (value - 108) / 256), static_cast<char>((value - 108) % 256)};
  return {'\xff', 0, 0, static_cast<char>(value >> 8), static_cast<char>(value)};
}

bool is_number(const std::vector<Step>& steps, size_t i, size_t back_by, std::optional<int> value) {
  return i >= back_by && steps[i - back_by].number &&
         (!value || steps[i - back_by].number == value);
}

/// "n 1 3 callothersubr pop callsubr": part n says which stems count from here on.
bool changes_stems(const std::vector<Step>& steps, size_t i) {
  return i >= 4 && steps[i - 1].operation == take_answer && steps[i - 2].operation == call_other &&
         is_number(steps, i, 3, 3) && is_number(steps, i, 4, 1);
}

/// "5 15 RD " and 15 bytes.
struct Program {
  Span length, bytes;  // where they stand
  std::string text;    // in the clear, with the meaningless bytes in front
};

class Trimmer {
 public:
  explicit Trimmer(std::string secret) : text_(std::move(secret)) {}

  std::optional<std::string> run() {
    const size_t letters = text_.find("/CharStrings"), parts = text_.find("/Subrs");
    if (letters == text_.npos || parts == text_.npos || parts > letters) return std::nullopt;
    if (const size_t given = text_.find("/lenIV"); given != text_.npos) {
      Cursor cursor{text_, given + 6};
      parse::skip_space(cursor);
      const auto random = parse::read_unsigned(cursor);
      if (!random || *random > 8) return std::nullopt;
      random_ = static_cast<size_t>(*random);
    }
    if (!read_parts(parts, letters) || !read_letters(letters)) return std::nullopt;
    for (const Program& letter : letters_)
      if (!follow(letter)) return std::nullopt;
    if (!draws_flat_curves_) shorten_printer_code();
    for (int part = 0; part < fixed_parts; ++part) {
      if (!parts_.contains(part)) return std::nullopt;
      if (used_.insert(part).second && !follow(parts_.at(part))) return std::nullopt;
    }
    drop_parts();
    if (edits_.empty()) return std::nullopt;
    auto result = edit::apply_edits(std::move(edits_), text_, {0, text_.size()});
    return result ? std::optional(std::move(*result)) : std::nullopt;
  }

 private:
  bool skip(Cursor& cursor, std::string_view word) const {
    parse::skip_space(cursor);
    const size_t start = cursor.position;
    if (parse::read_token(cursor) == word) return true;
    cursor.position = start;
    return false;
  }

  std::optional<Program> read_program(Cursor& cursor) const {
    parse::skip_space(cursor);
    Program program{.length = {cursor.position, 0}, .bytes = {}, .text = {}};
    const auto length = parse::read_unsigned(cursor);
    if (!length) return std::nullopt;
    program.length.end = cursor.position;
    parse::skip_space(cursor);
    parse::read_token(cursor);  // its name is the font's choice
    const size_t start = cursor.position + 1;
    if (start > text_.size() || *length > text_.size() - start || *length < random_)
      return std::nullopt;
    program.bytes = {start, start + static_cast<size_t>(*length)};
    cursor.position = program.bytes.end;
    program.text = type1_decipher(
        std::string_view(text_).substr(start, static_cast<size_t>(*length)), letter_key);
    return program;
  }

  bool read_parts(size_t start, size_t letters) {
    Cursor cursor{text_, start + 6};
    parse::skip_space(cursor);
    count_.start = cursor.position;
    if (!parse::read_unsigned(cursor)) return false;
    count_.end = cursor.position;
    if (!skip(cursor, "array")) return false;
    parse::skip_space(cursor);
    entries_.start = entries_.end = cursor.position;
    while (cursor.position < letters && skip(cursor, "dup")) {
      const auto number = parse::read_unsigned(cursor);
      auto program = read_program(cursor);
      if (!number || *number > 0xffff || !program) return false;
      // "NP", "|" or "noaccess put"
      skip(cursor, "noaccess");
      parse::skip_space(cursor);
      if (parse::read_token(cursor).empty()) return false;
      ending_ = text_.substr(program->bytes.end, cursor.position - program->bytes.end);
      parse::skip_space(cursor);
      entries_.end = cursor.position;
      reader_ = text_.substr(program->length.end, program->bytes.start - program->length.end);
      constexpr size_t longest = 32;  // they are written again for each part
      if (ending_.size() > longest || reader_.size() > longest) return false;
      if (!parts_.emplace(static_cast<int>(*number), std::move(*program)).second) return false;
    }
    return !parts_.empty();
  }

  bool read_letters(size_t start) {
    Cursor cursor{text_, text_.find('/', start + 1)};
    while (cursor.position < text_.size() && text_[cursor.position] == '/') {
      ++cursor.position;
      parse::read_token(cursor);
      auto program = read_program(cursor);
      if (!program) return false;
      letters_.push_back(std::move(*program));
      if (letters_.size() > most_letters) return false;
      // "ND", "|-" or "noaccess def"
      skip(cursor, "noaccess");
      parse::skip_space(cursor);
      parse::read_token(cursor);
      parse::skip_space(cursor);
    }
    return !letters_.empty();
  }

  std::string_view code_of(const Program& program) const {
    return std::string_view(program.text).substr(random_);
  }

  /// "1 3 callothersubr pop callsubr return" stands in a part of its own in many fonts.
  bool is_stem_change(int part) const {
    constexpr size_t longest = 16;
    const auto found = parts_.find(part);
    if (found == parts_.end() || code_of(found->second).size() > longest) return false;
    const auto steps = steps_of(code_of(found->second));
    return steps.size() == 6 && changes_stems(steps, 4) && steps[4].operation == call &&
           steps[5].operation == back;
  }

  /// The places of the numbers that name parts; nothing when they are computed.
  std::optional<std::vector<Step>> calls_in(const Program& program) {
    const auto steps = steps_of(code_of(program));
    std::vector<Step> calls;
    for (size_t i = 0; i < steps.size(); ++i) {
      if (steps[i].operation == call_other &&
          !(is_number(steps, i, 1, 3) && is_number(steps, i, 2, 1)))
        draws_flat_curves_ = true;
      if (steps[i].operation != call) continue;
      if (is_number(steps, i, 1, std::nullopt)) {
        calls.push_back(steps[i - 1]);
        if (!is_stem_change(*steps[i - 1].number)) continue;
        if (!is_number(steps, i, 2, std::nullopt)) return std::nullopt;
        calls.push_back(steps[i - 2]);
      } else if (!changes_stems(steps, i)) {
        return std::nullopt;
      } else if (is_number(steps, i, 5, std::nullopt)) {
        calls.push_back(steps[i - 5]);
      } else if (i != 4) {
        return std::nullopt;
      }
    }
    return calls;
  }

  bool follow(const Program& first) {
    std::vector<const Program*> waiting{&first};
    while (!waiting.empty()) {
      const Program& program = *waiting.back();
      waiting.pop_back();
      const auto calls = calls_in(program);
      if (!calls) return false;
      for (const Step& named : *calls) {
        const auto part = parts_.find(*named.number);
        if (part == parts_.end()) return false;
        if (used_.insert(part->first).second) waiting.push_back(&part->second);
      }
    }
    return true;
  }

  /// With the new numbers of the parts that it calls.
  std::string renumbered(const Program& program) {
    std::string code(code_of(program));
    auto calls = calls_in(program).value();
    std::ranges::sort(calls, std::greater(), &Step::start);
    for (const Step& named : calls)
      code.replace(named.start, named.end - named.start, number_text(numbers_.at(*named.number)));
    return type1_encipher(program.text.substr(0, random_) + code, letter_key);
  }

  void drop_parts() {
    if (used_.size() == parts_.size()) return;
    for (const int part : used_) numbers_.emplace(part, static_cast<int>(numbers_.size()));
    std::string entries;
    for (const auto& [part, number] : numbers_) {
      const std::string bytes = renumbered(parts_.at(part));
      entries += fmt::format("dup {} {}{}{}{}\n", number, bytes.size(), reader_, bytes, ending_);
    }
    edits_.push_back({count_.start, count_.end, std::to_string(numbers_.size())});
    edits_.push_back({entries_.start, entries_.end, std::move(entries)});
    for (const Program& letter : letters_) {
      std::string bytes = renumbered(letter);
      edits_.push_back({letter.length.start, letter.length.end, std::to_string(bytes.size())});
      edits_.push_back({letter.bytes.start, letter.bytes.end, std::move(bytes)});
    }
  }

  /// What fonts without flat curves give to printers: the shortest that all of them take.
  void shorten_printer_code() {
    constexpr std::string_view name = "/OtherSubrs",
                               short_code =
                                   "[{}{}{}{systemdict/internaldict known not{pop 3}{1183615869 "
                                   "systemdict/internaldict get "
                                   "exec dup/startlock known{/startlock get exec}{dup/strtlck "
                                   "known{/strtlck get exec}{pop "
                                   "3}ifelse}ifelse}ifelse}executeonly]";
    const size_t found = text_.find(name);
    if (found == text_.npos || found > count_.start) return;
    const size_t start = found + name.size();
    int depth = 0;
    for (size_t at = start; at < count_.start; ++at) {
      const char byte = text_[at];
      if (byte == '%') at = std::min(text_.find_first_of("\r\n", at), count_.start);
      if (byte == '(') return;
      if (depth == 0 && byte != '[' && byte != '%' && !parse::is_space(byte)) return;
      if (byte == '[') ++depth;
      if (byte != ']' || --depth > 0) continue;
      if (at + 1 - start > short_code.size())
        edits_.push_back({start, at + 1, std::string(short_code)});
      return;
    }
  }

  const std::string text_;
  size_t random_ = 4;
  Span count_, entries_;
  std::string reader_, ending_;  // of an entry: " RD " and " NP"
  std::map<int, Program> parts_;
  std::vector<Program> letters_;
  std::set<int> used_;
  std::map<int, int> numbers_;
  bool draws_flat_curves_ = false;
  std::vector<edit::ByteEdit> edits_;
};

}  // namespace

std::optional<std::string> trim_type1(std::string_view clear, std::string_view secret) {
  constexpr uint32_t key = 55665;
  constexpr size_t random = 4;
  const std::string old = type1_decipher(secret, key);
  if (old.size() < random) return std::nullopt;
  const auto trimmed = Trimmer(old.substr(random)).run();
  if (!trimmed) return std::nullopt;
  std::string result = type1_encipher(old.substr(0, random) + *trimmed, key);
  const auto before = Type1Letters::read(std::string(clear) + std::string(secret));
  const auto after = Type1Letters::read(std::string(clear) + result);
  if (!before || !after || !before->looks_like(*after)) return std::nullopt;
  return result;
}

}  // namespace pdf_editor::pdf::fonts
