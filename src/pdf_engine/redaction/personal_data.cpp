#include "pdf_engine/redaction/personal_data.h"

#define PCRE2_CODE_UNIT_WIDTH 8
#include <pcre2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <functional>

#include "foundation/fatal.h"
#include "pdf_engine/pdf/text_string.h"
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
    pcre2_match_data* match = pcre2_match_data_create_from_pattern(code_, nullptr);
    size_t at = 0;
    int found = 0;
    while (at <= text.size() &&
           (found = pcre2_match(code_, reinterpret_cast<PCRE2_SPTR>(text.data()), text.size(), at,
                                at > 0 ? PCRE2_NO_UTF_CHECK : 0, match, nullptr)) > 0) {
      const size_t* ends = pcre2_get_ovector_pointer(match);
      if (ends[1] > ends[0]) use({ends[0], ends[1]});
      at = std::max(ends[1], at + 1);
      while (at < text.size() && (text[at] & 0xc0) == 0x80) ++at;
    }
    pcre2_match_data_free(match);
    return found == PCRE2_ERROR_NOMATCH || found > 0;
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

using Digits = std::vector<int>;

Digits digits_of(std::string_view text) {
  Digits digits;
  for (char c : text)
    if (c >= '0' && c <= '9') digits.push_back(c - '0');
  return digits;
}

int weighted(const Digits& digits, size_t first, size_t count, std::initializer_list<int> weights) {
  int sum = 0;
  for (size_t i = 0; i < count; ++i) sum += digits[first + i] * weights.begin()[i % weights.size()];
  return sum;
}

/// The part of a match that is an account number, if its check digits are right.
std::optional<size_t> iban_length(std::string_view text) {
  constexpr std::pair<std::string_view, size_t> lengths[] = {
      {"HU", 28}, {"RO", 24}, {"SK", 24}, {"CZ", 24}, {"ES", 24},
      {"DE", 22}, {"GB", 22}, {"AT", 20}, {"FR", 27}, {"IT", 27}};
  auto country = std::ranges::find(lengths, text.substr(0, 2), [](auto& it) { return it.first; });
  const bool is_known = country != std::end(lengths);
  std::string number;
  size_t end = 0;
  for (size_t i = 0; i < text.size() && !(is_known && number.size() == country->second); ++i) {
    if (text[i] == ' ') continue;
    number += text[i];
    end = i + 1;
  }
  if (number.size() < 15 || number.size() > 34 || (is_known && number.size() != country->second))
    return std::nullopt;
  std::ranges::rotate(number, number.begin() + 4);
  int rest = 0;
  for (char c : number) {
    if (c >= '0' && c <= '9')
      rest = (rest * 10 + c - '0') % 97;
    else if (c >= 'A' && c <= 'Z')
      rest = (rest * 100 + c - 'A' + 10) % 97;
    else
      return std::nullopt;
  }
  return rest == 1 ? std::optional(end) : std::nullopt;
}

bool is_bank_account(const Digits& d) {
  return (d.size() == 16 || d.size() == 24) && weighted(d, 0, 8, {9, 7, 3, 1}) % 10 == 0 &&
         weighted(d, 8, d.size() - 8, {9, 7, 3, 1}) % 10 == 0 &&
         std::ranges::any_of(d, [](int digit) { return digit != 0; });
}

bool is_tax_number(const Digits& d) {
  if (d.size() != 11) return false;
  const int check = (10 - weighted(d, 0, 7, {9, 7, 3, 1}) % 10) % 10, area = d[9] * 10 + d[10];
  return check == d[7] && d[8] >= 1 && d[8] <= 5 &&
         ((area >= 1 && area <= 20) || area == 22 || (area >= 41 && area <= 44) || area == 51);
}

bool is_tax_identifier(const Digits& d) {
  return d.size() == 10 && weighted(d, 0, 9, {1, 2, 3, 4, 5, 6, 7, 8, 9}) % 11 == d[9];
}

bool is_taj(const Digits& d) {
  return d.size() == 9 && weighted(d, 0, 8, {3, 7}) % 10 == d[8] &&
         std::ranges::any_of(d, [](int digit) { return digit != 0; });
}

bool is_cnp(const Digits& d) {
  if (d.size() != 13 || d[0] == 0 || d[0] == 9) return false;
  const int month = d[3] * 10 + d[4], day = d[5] * 10 + d[6], county = d[7] * 10 + d[8];
  const int rest = weighted(d, 0, 12, {2, 7, 9, 1, 4, 6, 3, 5, 8, 2, 7, 9}) % 11;
  return month >= 1 && month <= 12 && day >= 1 && day <= 31 && county >= 1 && county <= 52 &&
         (rest == 10 ? 1 : rest) == d[12];
}

bool is_cui(const Digits& d) {
  constexpr int weights[] = {7, 5, 3, 2, 1, 7, 5, 3, 2};
  if (d.size() < 6 || d.size() > 10) return false;
  int sum = 0;
  for (size_t i = 0; i + 1 < d.size(); ++i) sum += d[i] * weights[9 - (d.size() - 1) + i];
  return sum * 10 % 11 % 10 == d.back();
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
  explicit Finder(std::string_view text) : text_(text) {}

  std::optional<std::vector<Finding>> run() {
    using enum SensitiveKind;
    const Patterns& p = patterns();
    search(p.email, EmailAddresses, [](auto) { return true; });
    ok_ &= p.iban.each(text_, [&](Range match) {
      if (auto length = iban_length(part(match)))
        found_.push_back({{match.start, match.start + *length}, BankAccounts});
    });
    auto checked = [&](bool (*is_right)(const Digits&)) {
      return [this, is_right](Range match) { return is_right(digits_of(part(match))); };
    };
    search(p.bank_account, BankAccounts, checked(is_bank_account));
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
    search(p.phone, PhoneNumbers, [&](Range match) {
      const size_t digits = digits_of(part(match)).size();
      auto date = p.date.first(part(match));
      return digits >= 8 && digits <= 15 && !(date && date->size() + 1 >= match.size());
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
    size_t at = from;
    for (; at < text_.size() && characters > 0; --characters) do
        ++at;
      while (at < text_.size() && (text_[at] & 0xc0) == 0x80);
    return at - from;
  }
  bool follows(const Pattern& keyword, Range match, size_t characters) const {
    size_t start = match.start;
    for (; start > 0 && characters > 0; --characters) do
        --start;
      while (start > 0 && (text_[start] & 0xc0) == 0x80);
    return keyword.first(text_.substr(start, match.start - start)).has_value();
  }

  void find_names() {
    std::vector<Range> words;
    ok_ &= patterns().word.each(text_, [&](Range word) { words.push_back(word); });
    auto word = [&](size_t i) { return part(words[i]); };
    auto adjacent = [&](size_t i) {  // to the one behind it
      const Range gap{words[i].end, words[i + 1].start};
      return part(gap) == " " || part(gap) == "\u00a0";
    };
    auto is_family = [&](size_t i) {
      return !is_no_name(word(i)) &&
             (is_family_name(word(i)) || (word(i).size() > 2 && word(i).ends_with("né")));
    };
    auto is_plausible = [&](size_t i) {
      return !is_no_name(word(i)) &&
             std::ranges::count_if(word(i), [](char c) { return (c & 0xc0) != 0x80; }) > 2;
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
      } else if (before && is_plausible(i - 1)) {
        first = i - 1;
      } else if (after && is_plausible(last + 1)) {
        ++last;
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
  std::vector<Finding> found_;
  bool ok_ = true;
};

/// One box for each line.
std::vector<engine::Rect> boxes_of(const engine::PageText& page, size_t start, size_t end) {
  std::vector<engine::Rect> lines;
  for (size_t i = start; i < end; ++i) {
    const engine::Rect& box = page.chars[i].box;
    if (!(box.width > 0 && box.height > 0)) continue;
    if (!lines.empty()) {
      engine::Rect& line = lines.back();
      const float distance = std::abs(line.y + line.height / 2 - box.y - box.height / 2);
      if (distance < std::max(line.height, box.height) / 2 && box.x >= line.x - 1) {
        const float right = std::max(line.x + line.width, box.x + box.width);
        const float bottom = std::max(line.y + line.height, box.y + box.height);
        line.x = std::min(line.x, box.x), line.y = std::min(line.y, box.y);
        line.width = right - line.x, line.height = bottom - line.y;
        continue;
      }
    }
    lines.push_back(box);
  }
  constexpr float margin = 0.8f;
  for (engine::Rect& line : lines)
    line = {line.x - margin, line.y - margin, line.width + 2 * margin, line.height + 2 * margin};
  return lines;
}

}  // namespace

std::optional<std::vector<SensitiveMatch>> find_sensitive_text(std::string_view text) {
  auto found = Finder(text).run();
  if (!found) return std::nullopt;
  std::vector<SensitiveMatch> matches;
  size_t at = 0, characters = 0;
  auto count_to = [&](size_t byte) {
    for (; at < byte; ++at) characters += (text[at] & 0xc0) != 0x80;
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

std::optional<std::vector<RedactHit>> find_on_page(const engine::PageText& page) {
  std::string text;
  std::vector<size_t> sources;
  bool after_break = false;
  for (size_t i = 0; i < page.chars.size(); ++i) {
    char32_t c = page.chars[i].codepoint;
    if (c == engine::CharBox::no_character) continue;
    if (c == 2 || c == 0xfffe) c = '-';  // a hyphen that a line break has added
    if (c == 0xa0 || c == 0x2009 || c == 0x202f) c = ' ';
    const bool is_break = c == '\n' || c == '\r';
    if (is_break) {
      if (after_break || text.ends_with(' ') || text.ends_with('-')) continue;
      c = ' ';
    }
    after_break = is_break;
    pdf::add_character(text, c);
    sources.push_back(i);
  }
  auto matches = find_sensitive_text(text);
  if (!matches) return std::nullopt;
  std::vector<RedactHit> hits;
  for (SensitiveMatch& match : *matches) {
    if (match.start >= sources.size() || match.end < 1 || match.end > sources.size()) continue;
    auto boxes = boxes_of(page, sources[match.start], sources[match.end - 1] + 1);
    if (!boxes.empty())
      hits.push_back({std::move(match.text), std::move(boxes), page.position, true, match.kind});
  }
  return hits;
}

}  // namespace pdf_editor::redact
