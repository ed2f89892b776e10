#include "pdf_engine/redaction/personal_data.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <functional>
#include <span>

#include "foundation/fatal.h"
#include "foundation/utf8.h"
#include "pdf_engine/engine/askew.h"
#include "pdf_engine/engine/boxes.h"
#include "pdf_engine/redaction/check_digits.h"
#include "pdf_engine/redaction/names.h"

namespace pdf_editor::redact {
namespace {

struct Range {
  size_t start, end;  // bytes
  size_t size() const { return end - start; }
};

/// A pattern that is made once and then shared by all threads.
class Pattern {
 public:
  explicit Pattern(const std::string& text) {
    int error = 0;
    size_t place = 0;
    code_ = pcre2_compile(reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(),
                          PCRE2_UTF | PCRE2_UCP, &error, &place, nullptr);
    expect(code_ != nullptr, "a valid pattern");
  }
  Pattern(const Pattern&) = delete;

  /// Calls `use` for each match; false when the search could not be finished.
  bool each(std::string_view text, const std::function<void(Range)>& use) const {
    return each_from(text, [&](Range match) {
      use(match);
      return match.end;
    });
  }
  /// The same where `use` says from which byte to go on.
  bool each_from(std::string_view text, const std::function<size_t(Range)>& use) const {
    pcre2_match_data* match = pcre2_match_data_create_from_pattern(code_, nullptr);
    size_t at = 0;
    int found = 0;
    while (at <= text.size() &&
           (found = pcre2_match(code_, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), at,
                                at > 0 ? PCRE2_NO_UTF_CHECK : 0, match, nullptr)) > 0) {
      const size_t* ends = pcre2_get_ovector_pointer(match);
      const size_t start = ends[0], end = ends[1];
      at = std::max(end > start ? use({start, end}) : end, start + 1);
      if (at < text.size()) at = foundation::character_end(text, at);
    }
    pcre2_match_data_free(match);
    return found == PCRE2_ERROR_NOMATCH || found > 0;
  }
  bool begins_at(std::string_view text, size_t at) const {
    pcre2_match_data* match = pcre2_match_data_create_from_pattern(code_, nullptr);
    const int found = pcre2_match(code_, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), at,
                                  PCRE2_ANCHORED | PCRE2_NO_UTF_CHECK, match, nullptr);
    pcre2_match_data_free(match);
    return found > 0;
  }
  std::optional<Range> first(std::string_view text) const {
    std::optional<Range> range;
    each(text, [&](Range match) {
      if (!range) range = match;
    });
    return range;
  }

 private:
  pcre2_code* code_;
};

struct Patterns {
  Pattern email{R"([A-Za-z0-9._%+\-]+@[A-Za-z0-9\-]+(?:\.[A-Za-z0-9\-]+)*\.[A-Za-z]{2,})"};
  Pattern iban{R"(\b[A-Z]{2}\d{2}(?:[ ]?[A-Z0-9]){11,30}\b)"};
  Pattern bank_account{R"(\b\d{8}[ \-]\d{8}(?:[ \-]\d{8})?\b)"};
  Pattern tax_number{R"(\b\d{8}-\d-\d{2}\b)"};
  Pattern tax_identifier{R"(\b8\d{9}\b)"};
  Pattern taj{R"(\b\d{3}[ \-]?\d{3}[ \-]?\d{3}\b)"};
  Pattern cnp{R"(\b[1-8]\d{12}\b)"};
  Pattern cui{R"(\b(?:RO[ ]?)?\d{6,10}\b)"};
  Pattern id_number{R"(\b(?:\d{6}[A-Z]{2}|[A-Z]{2}[ ]?\d{6,7})\b)"};
  // Not right behind what makes it a piece of a longer number or of a date.
  Pattern phone{
      R"((?<![\d,.\-/])(?:\+\d{1,3}[ \-/]?(?:\(\d{1,4}\)|\d{1,4})|\b06[ \-/]?\d{1,2}|\b0[2-9]\d{1,3}))"
      R"((?:[ \-/]?\d{2,4}){2,3}\b)"};
  Pattern hungarian_address{
      R"((?:\b[1-9]\d{3}[ ]+\p{Lu}[\p{L}\-]+(?:[ ]\p{Lu}[\p{L}\-]+)?,?[ ]*)?)"
      R"((?:\b\p{Lu}[\p{L}\.\-]*[ ]){1,4}(?:utca|u\.|útja|út|tere|tér|körút|krt\.|sugárút|sor|köz|)"
      R"(fasor|sétány|rakpart|park|lakótelep|liget|dűlő)[ ]*\d+(?:[/\-]?[A-Za-z])?\.?)"
      R"((?:[ ,]*(?:\d+[/\.]\s?\d+\.?|\d+\.[ ]?emelet(?:[ ]\d+\.?)?|fsz\.?[ ]?\d*\.?))?)"
      R"((?:,?[ ]*[1-9]\d{3}[ ]+\p{Lu}[\p{L}\-]+)?)"};
  Pattern romanian_address{
      R"(\b(?:Str\.|Strada|Bd\.|B-dul|Bulevardul|Calea|Șos\.|Șoseaua|Sos\.|Aleea|Piața|Splaiul|)"
      R"(Intrarea)[ ]+(?:\p{L}[\p{L}\.\-]*[ ]?){1,4},?[ ]*nr\.?[ ]*\d+\w*)"
      R"((?:,?[ ]*(?:bl|sc|et|ap)\.?[ ]*\w+)*(?:,?[ ]*\d{6}[ ]+\p{Lu}[\p{L}\-]+(?:-\p{Lu}[\p{L}]+)?)?)"};
  const std::string months =
      "január|február|március|április|május|június|július|augusztus|szeptember|október|november|"
      "december|ianuarie|februarie|martie|aprilie|mai|iunie|iulie|august|septembrie|octombrie|"
      "noiembrie|decembrie|january|february|march|april|may|june|july|september|october";
  Pattern date{
      R"((?i)\b(?:\d{4}\.[ ]?\d{1,2}\.[ ]?\d{1,2}\.?|\d{4}\.?[ ](?:)" + months +
      R"()[ ]\d{1,2}\.?|\d{1,2}[./\-]\d{1,2}[./\-]\d{4}|\d{4}-\d{2}-\d{2}|\d{1,2}\.?[ ](?:)" +
      months + R"()[ ]\d{4}))"};
  Pattern birth_keyword{
      R"((?i)(?:született|születési[ ](?:idő|dátum|hely(?:[ ]és[ ]idő)?)|szül\.|date[ ]of[ ]birth|)"
      R"(birth[ ]?date|\bborn\b|\bDOB\b|data[ ]nașterii|data[ ]nasterii|născut|născută|geboren|)"
      R"(geburtsdatum))"};
  Pattern taj_keyword{R"((?i)\bTAJ\b|társadalombiztosítási)"};
  Pattern id_keyword{
      R"((?i)személyi|igazolvány|\bszig\b|útlevél|passport|identity[ ]card|\bID[ ]card|)"
      R"(carte[ ]de[ ]identitate|buletin|\bseria\b|\bCI\b|pașaport|paşaport|ausweis|reisepass)"};
  Pattern cui_keyword{R"((?i)\bCUI\b|\bCIF\b|cod[ ]fiscal|cod[ ]unic)"};
  Pattern word{R"(\b\p{Lu}\p{Ll}+(?:-\p{Lu}\p{Ll}+)*\b)"};
};
const Patterns& patterns() {
  static const auto* all = new Patterns;
  return *all;
}

struct Finding {
  Range range;
  SensitiveKind kind;
};

int priority(SensitiveKind kind) {
  constexpr int priorities[sensitive_kinds] = {1, 2, 3, 5, 4, 9, 8, 6, 7};
  return priorities[static_cast<size_t>(kind)];
}

class Finder {
 public:
  Finder(std::string_view text, const std::vector<size_t>& line_ends)
      : text_(text), line_ends_(line_ends) {}

  std::optional<std::vector<Finding>> run() {
    using enum SensitiveKind;
    const Patterns& p = patterns();
    search(p.email, EmailAddresses, [](auto) { return true; });
    // Lists have one number behind the other, and a match may reach into the next one.
    ok_ &= p.iban.each_from(text_, [&](Range match) {
      const auto length = iban_length(part(match));
      if (length) found_.push_back({{match.start, match.start + *length}, BankAccounts});
      return match.start + length.value_or(4);
    });
    auto checked = [&](bool (*is_right)(const Digits&)) {
      return [this, is_right](Range match) { return is_right(digits_of(part(match))); };
    };
    ok_ &= p.bank_account.each_from(text_, [&](Range match) {
      constexpr size_t block = 8, two_blocks = 17;
      std::vector<size_t> ends{match.end, match.start + two_blocks};
      // "-" within the numbers, " " between them
      if (match.size() > two_blocks && part(match)[block] != part(match)[two_blocks])
        std::ranges::reverse(ends);
      for (size_t end : ends)
        if (is_bank_account(digits_of(part({match.start, end})))) {
          found_.push_back({{match.start, end}, BankAccounts});
          return end;
        }
      return match.start + two_blocks;
    });
    search(p.tax_number, TaxNumbers, checked(is_tax_number));
    search(p.tax_identifier, TaxNumbers, checked(is_tax_identifier));
    search(p.taj, SocialSecurityNumbers, [&](Range match) {
      return is_taj(digits_of(part(match))) && follows(p.taj_keyword, match, 60);
    });
    search(p.cnp, IdNumbers, checked(is_cnp));
    search(p.cui, TaxNumbers, [&](Range match) {
      return is_cui(digits_of(part(match))) &&
             (part(match).starts_with("RO") || follows(p.cui_keyword, match, 30));
    });
    search(p.id_number, IdNumbers, [&](Range match) { return follows(p.id_keyword, match, 60); });
    ok_ &= p.phone.each_from(text_, [&](Range match) {
      match.end = end_of_phone(match);
      const size_t digits = digits_of(part(match)).size();
      auto date = p.date.first(part(match));
      if (digits >= 8 && digits <= 15 && !(date && date->size() + 1 >= match.size()))
        found_.push_back({match, PhoneNumbers});
      return match.end;
    });
    search(p.hungarian_address, Addresses, [](auto) { return true; });
    search(p.romanian_address, Addresses, [](auto) { return true; });
    ok_ &= p.birth_keyword.each(text_, [&](Range keyword) {
      if (auto date = p.date.first(text_.substr(keyword.end, forward(keyword.end, 48))))
        found_.push_back({{keyword.end + date->start, keyword.end + date->end}, BirthDates});
    });
    find_names();
    if (!ok_) return std::nullopt;
    settle_overlaps();
    return std::move(found_);
  }

 private:
  std::string_view part(Range range) const { return text_.substr(range.start, range.size()); }
  template <class Accept>
  void search(const Pattern& pattern, SensitiveKind kind, Accept accept) {
    ok_ &= pattern.each(text_, [&](Range match) {
      if (accept(match)) found_.push_back({match, kind});
    });
  }
  /// The bytes of the next characters.
  size_t forward(size_t from, size_t characters) const {
    return foundation::first_characters(text_.substr(from), characters).size();
  }
  bool follows(const Pattern& keyword, Range match, size_t characters) const {
    size_t start = match.start;
    for (; start > 0 && characters > 0; --characters)
      start = foundation::character_start(text_, start - 1);
    return keyword.first(text_.substr(start, match.start - start)).has_value();
  }

  /// The pattern takes three groups of digits: too many where the next number of a list follows,
  /// too few where all of them are pairs.
  size_t end_of_phone(Range match) const {
    auto is_digit = [&](size_t at) {
      return at < text_.size() && text_[at] >= '0' && text_[at] <= '9';
    };
    const size_t gap = text_.find_last_of(" -/", match.end - 1);
    if (gap == text_.npos || gap <= match.start) return match.end;
    if (text_[gap] == ' ' && digits_of(part({match.start, gap})).size() >= 8 &&
        patterns().phone.begins_at(text_, gap + 1))
      return gap;
    size_t end = match.end;
    if (end - gap == 3 && end + 3 <= text_.size() && text_[end] == text_[gap] &&
        is_digit(end + 1) && is_digit(end + 2) && !is_digit(end + 3) &&
        !patterns().phone.begins_at(text_, end + 1))
      end += 3;
    return end;
  }

  void find_names() {
    std::vector<Range> words;
    ok_ &= patterns().word.each(text_, [&](Range word) { words.push_back(word); });
    auto word = [&](size_t i) { return part(words[i]); };
    auto adjacent = [&](size_t i) {  // to the one behind it
      const Range gap{words[i].end, words[i + 1].start};
      return part(gap) == " " || part(gap) == "\u00a0";
    };
    auto ends_line = [&](size_t i) { return std::ranges::binary_search(line_ends_, words[i].end); };
    auto is_family = [&](size_t i) {
      return !is_no_name(word(i)) &&
             (is_family_name(word(i)) || (word(i).size() > 2 && word(i).ends_with("né")));
    };
    auto is_plausible = [&](size_t i) {
      return !is_no_name(word(i)) && foundation::count_characters(word(i)) > 2;
    };
    size_t free = 0;
    for (size_t i = 0; i < words.size(); ++i) {
      if (i < free || !is_given_name(word(i))) continue;
      size_t last = i;
      if (i + 1 < words.size() && adjacent(i) && is_given_name(word(i + 1)) && !is_family(i + 1))
        last = i + 1;
      const bool before = i > free && adjacent(i - 1);
      const bool after = last + 1 < words.size() && adjacent(last);
      size_t first = i;
      if (before && is_family(i - 1)) {
        first = i - 1;
        if (first > free && adjacent(first - 1) && is_family(first - 1)) --first;
      } else if (after && is_family(last + 1)) {
        ++last;
      } else if (after && is_plausible(last + 1) &&
                 (!before || !is_plausible(i - 1) || (ends_line(i - 1) && !ends_line(last)))) {
        ++last;  // a heading's last word is no part of the name below it
      } else if (before && is_plausible(i - 1)) {
        first = i - 1;
      } else {
        continue;
      }
      found_.push_back({{words[first].start, words[last].end}, SensitiveKind::Names});
      free = last + 1;
    }
  }

  void settle_overlaps() {
    std::ranges::stable_sort(found_, [](const Finding& a, const Finding& b) {
      return std::pair(a.range.start, b.range.end) < std::pair(b.range.start, a.range.end);
    });
    std::vector<Finding> kept;
    for (const Finding& finding : found_) {
      auto overlaps = [&](const Finding& other) {
        return finding.range.start < other.range.end && other.range.start < finding.range.end;
      };
      const bool wins = std::ranges::all_of(kept, [&](const Finding& other) {
        if (!overlaps(other)) return true;
        const int mine = priority(finding.kind), theirs = priority(other.kind);
        return mine > theirs || (mine == theirs && finding.range.size() > other.range.size());
      });
      if (!wins) continue;
      std::erase_if(kept, overlaps);
      kept.push_back(finding);
    }
    std::ranges::sort(kept, {}, [](const Finding& finding) { return finding.range.start; });
    found_ = std::move(kept);
  }

  std::string_view text_;
  const std::vector<size_t>& line_ends_;
  std::vector<Finding> found_;
  bool ok_ = true;
};

using Boxes = std::span<const engine::Rect>;

struct Place {
  float x, y;
};
Place middle_of(const engine::Rect& box) {
  return {box.x + box.width / 2, box.y + box.height / 2};
}

/// High and low letters take turns in any line, so their middles go up and down. In one that is not
/// askew, neighbours share the line that they stand on, or the one that they reach up to.
bool has_common_edges(Boxes letters) {
  const Place first = middle_of(letters.front()), last = middle_of(letters.back());
  const bool is_across = std::abs(last.x - first.x) > std::abs(last.y - first.y);
  const float rise =
      is_across ? (last.y - first.y) / (last.x - first.x) : (last.x - first.x) / (last.y - first.y);
  float off_level = 0, off_askew = 0;
  for (size_t i = 1; i < letters.size(); ++i) {
    const engine::Rect &left = letters[i - 1], &right = letters[i];
    const Place from = middle_of(left), to = middle_of(right);
    const float near = is_across ? right.y - left.y : right.x - left.x;
    const float far = near + (is_across ? right.height - left.height : right.width - left.width);
    const float risen = rise * (is_across ? to.x - from.x : to.y - from.y);
    off_level += std::min(std::abs(near), std::abs(far));
    off_askew += std::min(std::abs(near - risen), std::abs(far - risen));
  }
  return off_level <= off_askew;
}

/// How many of the first letters run askew together, if any. Those of a ligature share its box, and
/// lie somewhat beside the line.
size_t count_askew(Boxes letters) {
  constexpr size_t fewest = 3;
  if (letters.size() < fewest) return 0;
  const Place first = middle_of(letters[0]), second = middle_of(letters[1]);
  const float x = second.x - first.x, y = second.y - first.y, length = std::hypot(x, y);
  if (!engine::is_askew(x, y)) return 0;
  size_t count = 1;
  for (float last = 0; count < letters.size(); ++count) {
    const Place at = middle_of(letters[count]);
    const float along = ((at.x - first.x) * x + (at.y - first.y) * y) / length;
    const float beside = ((at.y - first.y) * x - (at.x - first.x) * y) / length;
    const float sides = letters[count].width + letters[count].height;
    if (along < last - sides / 4 || along > last + sides || std::abs(beside) > sides / 5) break;
    last = along;
  }
  return count < fewest || has_common_edges(letters.first(count)) ? 0 : count;
}

std::vector<engine::Rect> boxes_askew(Boxes letters) {
  const Place first = middle_of(letters.front()), last = middle_of(letters.back());
  const float x = last.x - first.x, y = last.y - first.y, length = std::hypot(x, y);
  const auto count = static_cast<float>(letters.size());
  // The upright box around a letter says how wide and high that is together.
  float sides = 0;
  for (const engine::Rect& box : letters) sides += (box.width + box.height) / count;
  const float wide = length / (count - 1);
  const float high = sides * length / (std::abs(x) + std::abs(y)) - wide;
  const float end = wide / 2 / length;  // the middles of letters lie within the text
  return engine::boxes_along(Place{first.x - end * x, first.y - end * y},
                             Place{last.x + end * x, last.y + end * y}, std::max(high, wide));
}

/// One box for each line, and several for one that is askew.
std::vector<engine::Rect> boxes_of(const engine::PageText& page, size_t start, size_t end) {
  std::vector<engine::Rect> letters, lines, askew;
  for (size_t i = start; i < end; ++i)
    if (const engine::Rect& box = page.chars[i].box; box.width > 0 && box.height > 0)
      letters.push_back(box);
  float tallest = 0;  // letter of the last line
  for (size_t i = 0; i < letters.size(); ++i) {
    if (const size_t count = count_askew(Boxes(letters).subspan(i))) {
      for (const engine::Rect& box : boxes_askew(Boxes(letters).subspan(i, count)))
        askew.push_back(box);
      i += count - 1;
      continue;
    }
    const engine::Rect& box = letters[i];
    if (!lines.empty()) {
      engine::Rect& line = lines.back();
      const float down = std::abs(line.y + line.height / 2 - box.y - box.height / 2);
      const float across = std::abs(line.x + line.width / 2 - box.x - box.width / 2);
      const float gap = std::max(box.y - line.y - line.height, line.y - box.y - box.height);
      // Words of a line that runs up or down are less than its own width apart.
      const bool is_turned = across < std::min(line.width, box.width) / 2 && gap < box.width &&
                             line.width < 2 * box.width;
      tallest = std::max(tallest, box.height);
      const engine::Rect both = united(line, box);
      if (is_turned || (down < std::max(line.height, box.height) / 2 && box.x >= line.x - 1 &&
                        both.height < 1.5f * tallest)) {
        line = both;
        continue;
      }
    }
    lines.push_back(box);
    tallest = box.height;
  }
  lines.insert(lines.end(), askew.begin(), askew.end());
  constexpr float margin = 0.8f;
  for (engine::Rect& line : lines)
    line = {line.x - margin, line.y - margin, line.width + 2 * margin, line.height + 2 * margin};
  return lines;
}

}  // namespace

namespace {

/// Romanian letters have a comma below. Many documents have a cedilla there, which is as long.
std::string with_commas(std::string_view text) {
  std::string result(text);
  for (const auto& [cedilla, comma] :
       {std::pair("Ş", "Ș"), std::pair("ş", "ș"), std::pair("Ţ", "Ț"), std::pair("ţ", "ț")})
    for (size_t at = result.find(cedilla); at != result.npos; at = result.find(cedilla, at + 2))
      result.replace(at, 2, comma);
  return result;
}

}  // namespace

std::optional<std::vector<SensitiveMatch>> find_sensitive_text(
    std::string_view text, const std::vector<size_t>& line_ends) {
  const std::string searched = with_commas(text);
  auto found = Finder(searched, line_ends).run();
  if (!found) return std::nullopt;
  std::vector<SensitiveMatch> matches;
  size_t at = 0, characters = 0;
  auto count_to = [&](size_t byte) {
    for (; at < byte; ++at) characters += !foundation::continues_character(text[at]);
    return characters;
  };
  for (const Finding& finding : *found) {
    std::string_view part = text.substr(finding.range.start, finding.range.size());
    while (!part.empty() && part.front() == ' ') part.remove_prefix(1);
    while (!part.empty() && part.back() == ' ') part.remove_suffix(1);
    const size_t start = count_to(finding.range.start);
    matches.push_back({std::string(part), start, count_to(finding.range.end), finding.kind});
  }
  return matches;
}

namespace {

/// The number at the start of the next line is no part of a phone number that is complete.
void end_with_line(SensitiveMatch& match, const engine::PageText& page,
                   const std::vector<size_t>& sources) {
  size_t digits = 0;
  for (size_t i = 0; i < match.text.size() && match.start + i < match.end; ++i) {
    const char32_t source = page.chars[sources[match.start + i]].codepoint;
    if ((source == '\n' || source == '\r') && digits >= 8) {
      match.end = match.start + i;
      match.text.resize(i);
      return;
    }
    digits += match.text[i] >= '0' && match.text[i] <= '9';
  }
}

/// The words before a field say what is in it: "Date of birth".
std::string label_of(const engine::FormField& field, const engine::PageText& page) {
  constexpr size_t longest = 60;
  std::u32string label;
  for (const engine::CharBox& letter : page.chars) {
    const float middle = letter.box.y + letter.box.height / 2;
    const bool is_before = letter.box.x < field.box.x && middle > field.box.y &&
                           middle < field.box.y + field.box.height;
    if (letter.codepoint == ' ' ? !label.empty() && label.back() != ' ' : is_before)
      label += static_cast<char32_t>(letter.codepoint);
  }
  if (label.size() > longest) label.erase(0, label.size() - longest);
  return label.empty() ? field.tooltip : foundation::to_utf8(label);
}

std::string shown_value(const engine::FormField& field) {
  std::string text;
  const std::vector<std::string> one{field.value};
  for (const std::string& value : field.values.empty() ? one : field.values) {
    const auto option = std::ranges::find(field.options, value, &engine::FieldOption::exported);
    text += (text.empty() ? "" : " ") + (option == field.options.end() ? value : option->shown);
  }
  std::ranges::replace_if(
      text, [](char c) { return c == '\n' || c == '\r'; }, ' ');
  return text;
}

bool add_from_field(const engine::FormField& field, const engine::PageText& page,
                    std::vector<RedactHit>& hits) {
  using enum engine::FieldKind;
  const std::string value = shown_value(field);
  if ((field.kind != Text && field.kind != Choice) || field.password || value.empty()) return true;
  const std::string before = label_of(field, page) + ": ";
  const auto matches = find_sensitive_text(before + value);
  if (!matches) return false;
  const size_t length = foundation::count_characters(before);
  for (const SensitiveMatch& match : *matches)
    if (match.start >= length)
      hits.push_back({match.text, {field.box}, page.position, true, match.kind});
  return true;
}

bool add_from_comment(const content::marks::MarkEntry& comment, const engine::PageText& page,
                      std::vector<RedactHit>& hits) {
  using enum content::marks::MarkKind;
  // Others lie over what is printed, which would go with them.
  if (comment.kind != TextBox && comment.kind != Note) return true;
  const auto matches = find_sensitive_text(comment.text);
  if (!matches) return false;
  for (const SensitiveMatch& match : *matches)
    hits.push_back({match.text, {comment.box}, page.position, true, match.kind});
  return true;
}

}  // namespace

std::optional<std::vector<RedactHit>> find_on_page(
    const engine::PageText& page, const std::vector<engine::FormField>& fields,
    const std::vector<content::marks::MarkEntry>& comments) {
  std::string text;
  std::vector<size_t> sources, line_ends;
  bool after_break = false;
  for (size_t i = 0; i < page.chars.size(); ++i) {
    char32_t c = page.chars[i].codepoint;
    if (c == engine::CharBox::no_character) continue;
    if (c == 2 || c == 0xfffe) c = '-';  // a hyphen that a line break has added
    if (c == 0xa0 || c == 0x2009 || c == 0x202f) c = ' ';
    if (c >= 0x2010 && c <= 0x2013) c = '-';  // numbers are set with dashes of any length
    const bool is_break = c == '\n' || c == '\r';
    if (is_break) {
      if (!after_break && text.ends_with(' ')) line_ends.push_back(text.size() - 1);
      if (after_break || text.ends_with(' ') || text.ends_with('-')) continue;
      line_ends.push_back(text.size());
      c = ' ';
    }
    after_break = is_break;
    add_character(text, c);
    sources.push_back(i);
  }
  auto matches = find_sensitive_text(text, line_ends);
  if (!matches) return std::nullopt;
  std::vector<RedactHit> hits;
  for (SensitiveMatch& match : *matches) {
    if (match.start >= sources.size() || match.end < 1 || match.end > sources.size()) continue;
    if (match.kind == SensitiveKind::PhoneNumbers) end_with_line(match, page, sources);
    auto boxes = boxes_of(page, sources[match.start], sources[match.end - 1] + 1);
    if (!boxes.empty())
      hits.push_back({std::move(match.text), std::move(boxes), page.position, true, match.kind});
  }
  for (const engine::FormField& field : fields)
    if (!add_from_field(field, page, hits)) return std::nullopt;
  for (const content::marks::MarkEntry& comment : comments)
    if (!add_from_comment(comment, page, hits)) return std::nullopt;
  return hits;
}

}  // namespace pdf_editor::redact
