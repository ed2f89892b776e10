/*
 * Prepares Markdown so that the parser passes formulas and expressions through untouched.
 * with_fenced_formulas rewrites "$$" lines as code fences and leaves the number of lines alone;
 * with_kept_signs swaps signs inside a line, byte for byte, for control bytes that mean nothing in
 * Markdown. Text that comes back from the parser has to go through written(), which turns those
 * bytes into signs again.
 */
#include "ui_base/text/markdown_signs.h"

#include <algorithm>
#include <cctype>

namespace ui_base::text {

namespace {

/// The parser leaves these bytes alone; afterwards they are signs again. The last one is nothing.
constexpr std::string_view kSigns = "\\&*_`[]<>!~";
// With eleven signs the replacing bytes run from 0x0e to 0x18 and kNothing is 0x19: above the tab
// and the line ends, below the blank. A longer kSigns moves kNothing up.
constexpr char kFirstKept = '\x0e', kNothing = kFirstKept + static_cast<char>(kSigns.size());

char kept(char sign) {
  size_t place = kSigns.find(sign);
  return place == kSigns.npos ? sign : static_cast<char>(kFirstKept + place);
}
bool is_kept(char c) {
  return c >= kFirstKept && c <= kNothing;
}
void keep(std::string& text, size_t start, size_t end) {
  for (size_t i = start; i < end; ++i) text[i] = kept(text[i]);
}

/// Where a run of one sign ends.
size_t end_of_run(std::string_view text, size_t start) {
  return std::min(text.find_first_not_of(text[start], start), text.size());
}
/// Behind the run that closes the one of [start, end) in the same line; 0 if there is none.
size_t end_of_span(std::string_view text, size_t start, size_t end) {
  // For "``a`b``" the single sign at 3 is passed over, as its run is shorter than two, and the run
  // at 5 gives 7.
  const char ends[] = {text[start], '\n'};
  for (size_t at = end; (at = text.find_first_of({ends, 2}, at)) != text.npos && text[at] != '\n';
       at = end_of_run(text, at))
    if (end_of_run(text, at) - at == end - start) return end_of_run(text, at);
  return 0;
}

}  // namespace

std::string_view trimmed_line(std::string_view text, size_t start) {
  std::string_view line = text.substr(start, text.find('\n', start) - start);
  while (!line.empty() && std::isspace(static_cast<unsigned char>(line.front())))
    line.remove_prefix(1);
  while (!line.empty() && std::isspace(static_cast<unsigned char>(line.back())))
    line.remove_suffix(1);
  return line;
}

/// A line that stands far enough to the right of the text around is code by that alone.
class Indentation {
 public:
  bool makes_code(std::string_view whole, std::string_view line) {
    if (line.empty()) {
      after_empty_line_ = true;
      return false;
    }
    size_t blanks = 0, at = 0;
    // `line` is not empty here, so a byte that is no blank stops this loop. A tab goes on to the
    // next multiple of four: a blank and a tab make 4.
    for (; whole[at] == ' ' || whole[at] == '\t'; ++at)
      blanks += whole[at] == '\t' ? 4 - blanks % 4 : 1;
    if (blanks >= text_at_ + 4) return true;
    // What belongs to an item stands below its text.
    size_t digits = std::min(line.find_first_not_of("0123456789"), line.size());
    std::string_view marker = line.substr(digits);
    // "10. a" gives digits 2 and text 2, so the item's text begins at 4 and code below it needs 8
    // blanks. A line of digits alone gives text 0, which keeps marker[0] from being read.
    size_t text = std::min(marker.find_first_not_of(' ', 1), marker.size());
    bool is_item = text > 1 && std::string_view(digits > 0 ? ".)" : "-*+").contains(marker[0]);
    if (is_item)
      text_at_ = blanks + digits + text;
    else if (after_empty_line_)
      text_at_ = std::min(text_at_, blanks);
    after_empty_line_ = false;
    return false;
  }

 private:
  size_t text_at_ = 0;
  bool after_empty_line_ = true;
};

std::string with_fenced_formulas(std::string_view text) {
  if (text.find(kFormula) == text.npos) return std::string(text);
  constexpr std::string_view kFence = "~~~~~~~~";
  std::string result;
  char code = 0;  // the fence of the code around
  bool is_inside = false;
  Indentation indentation;
  for (size_t start = 0; start < text.size();) {
    size_t end = std::min(text.find('\n', start), text.size() - 1) + 1;
    std::string_view line = trimmed_line(text, start), whole = text.substr(start, end - start);
    // Lines inside a fence or a formula do not reach Indentation, so they cannot move the column
    // it compares with.
    bool is_code = code == 0 && !is_inside && indentation.makes_code(whole, line);
    bool is_fence = !is_code && (line.starts_with("```") || line.starts_with("~~~"));
    if (!is_inside && is_fence && (code == 0 || code == line[0])) code = code ? 0 : line[0];
    if (code == 0 && !is_code && line == kFormula) {
      is_inside = !is_inside;
      // The blanks before "$$" stay, so that a formula in an item still belongs to it. Eight
      // tildes let shorter runs inside the formula pass, and the "$$" behind the opening fence
      // tells the reader what the block is.
      result += whole.substr(0, whole.find('$'));
      result += kFence;
      if (is_inside) result += kFormula;
      if (whole.ends_with('\n')) result += '\n';
    } else {
      result += whole;
    }
    start = end;
  }
  return result;
}

std::string with_kept_signs(std::string text, bool has_expressions,
                            FunctionRef<bool(std::string_view)> is_formula) {
  std::ranges::replace_if(text, is_kept, ' ');  // nothing that anybody could read
  const char* const begins = has_expressions ? "\\`${" : "\\`$";
  for (size_t at = 0; (at = text.find_first_of(begins, at)) != text.npos;) {
    if (text[at] == '\\') {
      at += 2;
      continue;
    }
    if (text[at] == '{') {
      constexpr size_t kLongest = 1000;  // or many open braces would each look through all
      size_t end = end_of_expression(std::string_view(text).substr(0, at + kLongest), at);
      if (end > 0) {
        keep(text, at, end);
        // Both braces become kNothing after keep(), so written() gives back the inside alone.
        text[at] = text[end - 1] = kNothing;
      }
      at = std::max(end, at + 1);
      continue;
    }
    bool is_code = text[at] == '`';
    size_t inside = end_of_run(text, at), longest = is_code ? 80 : 2;  // nobody writes more
    size_t end = inside - at > longest ? 0 : end_of_span(text, at, inside);
    // Empty when no run closes this one; then the test below fails and the dollar signs stay plain
    // text.
    std::string_view whole = std::string_view(text).substr(at, std::max(end, at) - at);
    if (!is_code && whole.find_first_of(kSigns) != whole.npos && is_formula(whole))
      keep(text, at, end);
    at = std::max(end, inside);
  }
  return text;
}

std::string written(const char* text) {
  std::string result(text ? text : "");
  // kNothing goes first: it has no place in kSigns, so the loop below would read past the last
  // sign.
  std::erase(result, kNothing);
  for (char& c : result)
    if (is_kept(c)) c = kSigns[static_cast<size_t>(c - kFirstKept)];
  return result;
}

size_t end_of_expression(std::string_view text, size_t start) {
  int depth = 0;
  for (size_t at = start; (at = text.find_first_of("{}\n", at)) != text.npos; ++at) {
    if (text[at] == '\n' && trimmed_line(text, at + 1).empty()) return 0;
    if (text[at] == '{') ++depth;
    if (text[at] == '}' && --depth == 0) return at + 1;
  }
  return 0;
}

}  // namespace ui_base::text
